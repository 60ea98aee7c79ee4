/*
 * Checks that lights, zones and the corpus lights between them stay in step. Most tests put a
 * light into zones, change or move it there, and read the result back from the zone or the light.
 * The last one needs no zone and sends the light through a file.
 */
#include "hms/light.h"

#include "gx/light_frustum.h"
#include "gx/light_spot.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

static GmIso4 At(float x, float y = 0, float z = 0) { return { {}, { x, y, z } }; }

TEST(HmsLight, ZoneListsOnlyTheNewestAmbientLight)
{
    CHmsZone zone;
    CHmsLight first, second;
    // `first` returns in the last pass, after `second` has displaced it, and keeps the GxLight it
    // already had.
    for (CHmsLight* light : { &first, &second, &first }) {
        if (!light->GetMainGxLight()) light->SetMainGxLight(new GxLightAmbient);
        zone.AddCorpusLight(*light, {});
        ASSERT_EQ(zone.CorpusLights.size(), 1u);
        EXPECT_EQ(zone.CorpusLights[GxLight::Ambient][0]->Light, light);
        EXPECT_EQ(light->CorpusLights.size(), 1u);
    }
    zone.RemoveCorpusLight(second);
    EXPECT_EQ(zone.CorpusLights.size(), 1u);
}

TEST(HmsLight, MovingALightMovesItInAllItsZones)
{
    CHmsZone zones[3];
    CHmsLight light;
    light.SetMainGxLight(new GxLightBall);
    light.HasMirrorCompanion = true;
    light.MirrorPlane.D = 2;
    light.PlaceInZone(&zones[0], At(0));
    zones[1].AddCorpusLight(light, At(10));
    zones[2].AddCorpusLight(light, At(20));
    light.SetTargetLocation(At(1));
    EXPECT_EQ(light.FindCorpusLight(&zones[1])->Location, At(11));

    zones[0].RemoveCorpusLight(light);
    ASSERT_EQ(light.Zone, &zones[2]);
    // The light stands at 21 in zones[2], so this is a step of 4, which takes zones[1] from 11 to
    // 15.
    light.SetTargetLocation(At(25));
    EXPECT_EQ(light.FindCorpusLight(&zones[2])->Location, At(25));
    EXPECT_EQ(light.FindCorpusLight(&zones[1])->Location, At(15));
    // The mirror plane lies at y = -2, so the image of y = 0 is at -4.
    EXPECT_EQ(light.FindCorpusLight(&zones[1])->Companion->Location.Transl, (GmVec3{ 15, -4, 0 }));
    EXPECT_EQ(zones[0].CompanionLightCount, 0u);
    EXPECT_EQ(zones[1].CompanionLightCount, 1u);
}

TEST(HmsLight, InfluenceBoxDependsOnTheKindOfLight)
{
    CHmsZone zone;
    CHmsLight light;
    light.PlaceInZone(&zone, At(100));
    // SetMainGxLight() must keep this corpus light, because the reference is used after each swap
    // below.
    const CHmsCorpusLight& placed = *light.CorpusLights[0];
    light.SetMainGxLight(new GxLightDirectional);
    EXPECT_FALSE(placed.GetInfluenceBox(CHmsCorpusLight::kDiffuse));
    EXPECT_EQ(placed.GetDirection(), (GmVec3{ 0, 0, 1 }));

    GxLightBall* const ball = new GxLightBall;
    light.SetMainGxLight(ball);
    ball->RadiusShadow = 30;
    EXPECT_EQ(placed.GetInfluenceBox(CHmsCorpusLight::kFlare), (GmBoxAligned{ { 100, 0, 0 }, { 40, 40, 40 } }));
    // The shadow's 30 wins although the flare has 40, so the flare does not count here.
    EXPECT_EQ(placed.GetInfluenceBox(CHmsCorpusLight::kLargestInUse)->HalfDiag.x, 30);
    ball->Flags.IsShadowGen = false;
    EXPECT_EQ(placed.GetInfluenceBox(CHmsCorpusLight::kLargestInUse)->HalfDiag.x, 10);

    for (GxLight* cone : std::initializer_list<GxLight*>{ new GxLightSpot, new GxLightFrustum }) {
        light.SetMainGxLight(cone);
        const GmBoxAligned box = *placed.GetInfluenceBox(CHmsCorpusLight::kDiffuse);
        // The cone opens from x = 100 along +z, so at z = 9 a point 5 aside is outside, and z = -1
        // is behind the light.
        EXPECT_TRUE(box.ContainsPoint({ 102, 0, 9 }));
        EXPECT_FALSE(box.ContainsPoint({ 105, 0, 9 }) || box.ContainsPoint({ 100, 0, -1 }));
    }
}

TEST(HmsLight, OnlyAProjectorSavesItsProjectedImage)
{
    CHmsLight light;
    light.UpdateType = CHmsLight::Static;
    // Both fields share one bitmap, so the kind of light must decide that the sprite is saved and
    // the projected image is not.
    light.BitmapProjector = light.BitmapSprite = new CPlugBitmap;
    for (GxLight* kind : std::initializer_list<GxLight*>{ new GxLightSpot, new GxLightFrustum }) {
        light.SetMainGxLight(kind);
        const CMwNodRef<CHmsLight> loaded = LoadFile<CHmsLight>(SaveFile(light));
        EXPECT_EQ(bool(loaded->BitmapProjector), kind->GetLightKind() == GxLight::Frustum);
        EXPECT_TRUE(loaded->BitmapSprite && !loaded->BitmapFlare);
        EXPECT_EQ(loaded->UpdateType, CHmsLight::Static);
    }
}
