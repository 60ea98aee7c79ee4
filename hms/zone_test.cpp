/*
 * Checks zones, overlays, sound sources and fog planes through their members, their lists and
 * their stored form. The small tests compare worked results for saving, member values, water,
 * surface mapping, lighting and old chunks. The random test drives CRandomScene, whose Step()
 * changes real objects and, beside them, its own sets of expected zones; Check() then compares the
 * two. An action added there has to update the matching set as well, or the check fails without a
 * fault in the zone.
 */
#include "hms/zone_overlay.h"

#include "gx/light_spot.h"
#include "hms/fog_plane.h"
#include "hms/item.h"
#include "hms/sound_source.h"
#include "plug/file/bitmap_render.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader_apply.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

#include <random>
#include <set>

namespace {

// A level triangle at a height of 1, which samples a rendered bitmap. The bitmap covers 2 m along x and 4 m along z.
CMwNodRef<CHmsItem> ItemSampling(CPlugBitmapRender::EKind kind)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->SetVertexCount(3);
    visual->AddTexCoordLayer();
    visual->GetIndices() = { 0, 1, 2 };
    // The corner with texture coordinates (1, 2) lies at (2, 1, 8). No corner has the coordinates
    // (0, 0), so a mapping has to work out its origin rather than take it from a vertex.
    const GmVec2 corners[] = { { 1, 1 }, { 1, 2 }, { 2, 1 } };
    for (u32 i = 0; i < 3; ++i) {
        visual->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0)[i] = corners[i];
        visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position)[i] = { corners[i].x * 2, 1, corners[i].y * 4 };
    }
    visual->ComputeBBox();

    const CMwNodRef<CPlugShader> shader = new CPlugShaderApply;
    shader->SetMemberText("VertexSpace", u"PlaneY");
    shader->BitmapApply = { new CPlugBitmapApply };
    shader->BitmapApply[0]->Bitmap = new CPlugBitmap;
    shader->BitmapApply[0]->Bitmap->Render = new CPlugBitmapRender(kind);

    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(visual.Get(), shader.Get());
    const CMwNodRef<CHmsItem> item = new CHmsItem;
    // The solid has to exist before the tree can be hung into it.
    item->CreateDefaultSolid();
    item->GetSolid()->AddChildTree(tree.Get());
    return item;
}

} // namespace

TEST(HmsZone, WritesTheExpectedBytesForANewZone)
{
    CHmsZone zone;
    // The notes at the ends of the lines are part of the raw string, so Hex() has to skip them.
    // Both sides are compared as text, which makes a difference readable when the test fails.
    EXPECT_EQ(ToHex(Save(zone, CClassicArchive::E)), ToHex(Hex(R"(
        02 40 00 06  0A 00 00 00  00 00 00 00
        00 00 80 3F  00 00 80 3F  00 00 80 3F  00 00 00 00  00 00 80 3F  00 00 80 3F  06 00 00 00 // fog
        03 40 00 06  00 00 00 00                                                                  // MRIsForced
        05 40 00 06  0A 00 00 00  00 00 00 00                                                     // PrecalcRenders
        07 40 00 06  08 40 00 06  FF FF FF FF  FF FF FF FF                                        // cube maps
        01 DE CA FA)")));
    EXPECT_FALSE(zone.Fog->Enabled);
}

TEST(HmsZone, CorrectsInvalidMemberValues)
{
    CHmsZone zone;
    // ParamSetByPath() receives only an address, so the type of `value` has to suit the member: an
    // int for the enums, a bool for a flag.
    const auto write = [&](const char* name, auto value) {
        SMwMemberPath path;
        path.SetFromText(zone, name);
        EXPECT_EQ(zone.ParamSetByPath(path, &value), kParamDone);
    };
    // The zone limits values that are too high to the last enumerator: 7 becomes 3 (Linear) and 5
    // becomes 1 (World). The normal (2, 0, 0) is brought to length 1.
    write("FogFormula", 7);
    write("FogSpace", 5);
    write("MRNormal", GmVec3{ 2, 0, 0 });
    write("SVIdRefVehicle", true);
    ExpectMembers(zone, "FogFormula=3 FogSpace=1 MRNormal.x=1 IVIdMaskHideAlways=1 IVIdRefVehicle=0");
    // A zero vector has no direction, so the normal falls back to pointing up.
    write("MRNormal", GmVec3());
    EXPECT_EQ(zone.MRNormal, (GmVec3{ 0, 1, 0 }));
    EXPECT_EQ(zone.ItemFilter.Mask, 0x8338);
    // The flag written above arrives in StaticFilter, while IVIdRefVehicle, checked before, stays
    // 0.
    EXPECT_EQ(zone.StaticFilter.Ref, 0x2000);
    // Fixed ids: a change to the member table that gives these members other ids fails here.
    EXPECT_EQ(zone.ClassInfo.FindMember("SVIdRefInvisibleStopBounce")->Id(), 0x06004000u + 85);
    EXPECT_EQ(zone.ClassInfo.FindMember("GeomInstancingCorpus")->Id(), 0x06004000u + 103);
}

TEST(HmsZone, WaterAtNearlyTheSameHeightSharesAPlane)
{
    CHmsZone zone;
    std::vector<CMwNodRef<CHmsItem>> items;
    const auto addWater = [&](float height) {
        // The triangle lies 1 above the origin of its item, so an item at `height` - 1 has its
        // water at `height`. The list keeps the items alive, which the zone does not do.
        zone.AddItem(*items.emplace_back(ItemSampling(CPlugBitmapRender::Water)), { {}, { 0, height - 1, 0 } });
        return zone.WaterPlanes.size();
    };
    // MRTileH is still -1, so the zone records no water yet. SetMRTileH() then has to catch up on
    // this item.
    EXPECT_EQ(addWater(10), 0u);
    zone.SetMRTileH(0.5f);
    // Points on a plane satisfy normal * point + distance = 0, so water at a height of 10 has the
    // distance -10.
    EXPECT_EQ(zone.WaterPlanes, (std::vector<GmPlane>{ { { 0, 1, 0 }, -10 } }));
    // Water 0.05 above the first plane shares it; water 0.2 above it gets a plane of its own.
    EXPECT_EQ(addWater(10.05f), 1u);
    EXPECT_EQ(addWater(10.2f), 2u);
}

TEST(HmsZone, MapsARenderedBitmapOntoAnItemsSurface)
{
    CHmsZone zone;
    const CMwNodRef<CHmsItem> item = ItemSampling(CPlugBitmapRender::SurfaceMapped);
    zone.AddItem(*item, {});
    ASSERT_EQ(zone.SurfaceMappedCorpora.size(), 1u);
    const GmIso4& uvToVisual = zone.SurfaceMappedCorpora[0]->VisCst->SurfaceMapping->UvToVisual;
    // u = 3 gives x = 3 * 2 = 6, and v = 5 gives z = 5 * 4 = 20. The third coordinate leads away
    // from the surface: 1 above the triangle's height of 1 is y = 2.
    EXPECT_NEARLY((GmVec3{ 3, 5, 1 }.MultIso4(uvToVisual)), (GmVec3{ 6, 2, 20 }));
    // The new default solid replaces the one with the sampling tree, so the corpus has to leave
    // the list while its item stays in the zone.
    item->CreateDefaultSolid();
    EXPECT_TRUE(zone.SurfaceMappedCorpora.empty());
}

TEST(HmsZone, LightingTransitionFollowsLevelAndTime)
{
    // Elapsed counts from the first frame, at 5000. A frame 50 ms into a transition of 100 ms
    // expects 0.25, the square of one half, both on the way up (5150) and on the way down (5450).
    // At 5001 + 2^24, 16,777,217 ms after the start, the count begins again at 0, and so it does
    // at 10, which lies before the start.
    const struct {
        u32 Now;
        float Level;
        u32 Elapsed;
        float Weight;
    } frames[] = { { 5000, 0, 0, 0 },       { 5100, 0, 100, 0 }, { 5150, 2, 150, 0.25f },       { 5400, 2, 400, 1 },
                   { 5450, 0, 450, 0.25f }, { 5900, 0, 900, 0 }, { 5001 + (1 << 24), 2, 0, 0 }, { 10, 0, 0, 0 } };
    CHmsZone zone;
    SHmsLightingState& state = zone.LightingState;
    state.Transition = { .Duration = 100 };
    for (const auto& [now, level, elapsed, weight] : frames) {
        state.Level = level;
        zone.UpdateTime(now, 0.05f);
        EXPECT_EQ(state.ElapsedTime, elapsed) << now;
        EXPECT_EQ(state.Transition->Weight, weight) << now;
    }
    // A duration of 0 must not be divided by. The weight has to reach 1 at once, although neither
    // `now` nor `dt` advances.
    state.Transition->Duration = 0;
    state.Level = 2;
    zone.UpdateTime(10, 0);
    EXPECT_EQ(state.Transition->Weight, 1);
}

TEST(HmsZoneOverlay, ListsOnlyVisibleCorpora)
{
    CHmsZoneOverlay overlay;
    CHmsItem items[3];
    for (CHmsItem& item : items) {
        item.CreateDefaultSolid();
        item.SetReflected(true);
        overlay.AddItem(item, {});
    }
    // The list fills a gap with its last entry: hiding item 0 turns 0, 1, 2 into 2, 1. When item 2
    // leaves as well, item 1 moves to place 0, and its OverlayIndex has to follow.
    items[0].SetIsVisible(false);
    ExpectMembers(overlay, "CorpusVisibles[0].ClipRectIndex=4294967295");
    EXPECT_EQ(overlay.CorpusVisibles, (CFastBuffer<CHmsCorpus*>{ items[2].GetCorpora()[0], items[1].GetCorpora()[0] }));
    overlay.RemoveItem(items[2]);
    EXPECT_EQ(items[1].GetCorpora()[0]->OverlayIndex, 0u);
    // The items are reflected, but an overlay keeps no lists for render passes.
    EXPECT_TRUE(overlay.ReflectedCorpora.empty());

    // The half size starts as 1 along each axis. With y set to 3, the vector (2, 2, 2) becomes (2,
    // 6, 2).
    overlay.SetMemberText("FurstrumHfDiag.y", u"3");
    GmVec3 size{ 2, 2, 2 };
    EXPECT_TRUE(overlay.ApplyZoneScale(size));
    EXPECT_EQ(size, (GmVec3{ 2, 6, 2 }));
}

TEST(HmsZone, ReadsOldChunksOfOverlaysAndSoundSources)
{
    CHmsZoneOverlay overlay;
    // In order: the orthographic flag, centre (0, 0, 5), half size (1, 2, 3), the adaptation flag,
    // two numbers that are skipped (9, 9), UseZBuffer, the colour and its alpha. The adaptation
    // flag turns into AdaptRatio 1, which is ReSizeX.
    ASSERT_TRUE(Load(overlay, MakeStoredObject(0x06009000, { 1, 0.f, 0.f, 5.f, 1.f, 2.f, 3.f, 1, 9.f, 9.f, 1, 0.f, .5f,
                                                             0.f, 1.f })));
    ExpectMembers(overlay, "AdaptRatio=1 FrustumCenter.z=5 FurstrumHfDiag.y=2 UseZBuffer=1 DescClearColor.g=0.5");
    CHmsSoundSource source;
    // Stored values are converted on loading: the priority -1 becomes e, about 2.718, and the
    // balance group 3 comes from a stored 1.
    ASSERT_TRUE(Load(source, MakeStoredObject(0x0600D002, { -1, 1, 1 })));
    ExpectMembers(source, "PriorityAdjustement=2.7182818 UseLowQuality=1 BalanceGroup=3");
}

TEST(HmsFogPlane, ScalesItsPlaneByTheStoredFactor)
{
    CHmsFogPlane saved, fog;
    // The plane (0, 1, 0, 2) is followed by the factor 3, which multiplies the distance as well:
    // (0, 3, 0, 6).
    ASSERT_TRUE(Load(fog, MakeStoredObject(0x06017002, { 0.f, 1.f, 0.f, 2.f, 3.f, 1.f, 1.f, 1.f, 1.f, 4, 5 })));
    EXPECT_EQ(fog.ScaledPlane, (GmVec4{ 0, 3, 0, 6 }));
    // Loading into the same object again shows that the factor 3 does not linger.
    ASSERT_TRUE(Load(fog, Save(saved)));
    EXPECT_EQ(fog.ScaledPlane, (GmVec4{ 0, 1, 0, 0 }));
    // The two NaN values after the plane must not find their way into the result.
    ASSERT_TRUE(Load(fog, MakeStoredObject(0x06017001, { 1.f, 0.f, 0.f, 0.f, NAN, NAN, 1.f, 1.f, 1.f })));
    EXPECT_EQ(fog.ScaledPlane, (GmVec4{ 1, 0, 0, 0 }));
}

namespace {

// Three zones and their elements, all of which come and go at random. The scene also notes which items, lights and
// sounds should be in which zone.
class CRandomScene {
public:
    // Picks a zone and an element, then one of four kinds of change. A zone that was ended is
    // created anew when it is next picked, so the functions called here can rely on m_Zones[z],
    // but not on the other zones. One in 80 steps on average ends a zone.
    void Step()
    {
        const u32 z = Below(kZones), i = Below(kElements);
        if (!m_Zones[z]) m_Zones[z] = new CHmsZone;
        switch (Below(4)) {
        case 0:
            return Below(20) ? m_Listeners[i].PlaceInZone(m_Zones[z].Get(), {}) : EndZone(z);
        case 1:
            return ChangeItem(i, z);
        case 2:
            return ChangeLight(i, z);
        default:
            return ChangeSound(i, z);
        }
    }

    void Check()
    {
        for (u32 z = 0; z < kZones; ++z) {
            if (!m_Zones[z]) continue;
            CheckItems(z);
            CheckLightsAndSounds(z);
        }
        // A listener that still points to a destroyed zone is found by comparing addresses,
        // without following the pointer.
        for (const CHmsListener& listener : m_Listeners)
            EXPECT_TRUE(!listener.Zone || std::ranges::count(m_Zones, listener.Zone, &CMwNodRef<CHmsZone>::Get));
    }

private:
    static constexpr u32 kZones = 3, kElements = 6;
    using SPlaces = std::set<u32>[kElements];

    // `count` must not be 0. The plain remainder gives the same numbers with every standard
    // library, which the standard distributions do not promise.
    u32 Below(u32 count) { return u32(m_Random() % count); }
    GmIso4 Anywhere() { return { {}, { float(Below(100)), 0, 0 } }; }

    void EndZone(u32 z)
    {
        // Elements that are in the zone stay alive, so the zone's destructor has to undo their
        // links. The sets forget the zone at the same time.
        m_Zones[z] = {};
        for (SPlaces* places : { &m_ItemZones, &m_LightZones, &m_SoundZones })
            for (std::set<u32>& zones : *places) zones.erase(z);
    }

    void ChangeItem(u32 i, u32 z)
    {
        // Even items sample a hemisphere bitmap and odd ones a light occlusion bitmap.
        // CheckItems() relies on this when it sorts them by i % 2.
        if (!m_Items[i]) m_Items[i] = ItemSampling(i % 2 ? CPlugBitmapRender::LightOcc : CPlugBitmapRender::Hemisphere);
        CHmsItem& item = *m_Items[i];
        const u32 action = Below(12);
        if (action < 4) m_Zones[z]->AddItem(item, Anywhere());
        // A third zone is refused by AddItem(), so the set does not grow beyond two.
        if (action < 4 && m_ItemZones[i].size() < 2) m_ItemZones[i].insert(z);
        if (action == 4) m_Zones[z]->RemoveItem(item), m_ItemZones[i].erase(z);
        // The item may not be in this zone. No set changes here, so the call must not add it.
        if (action == 5) item.SetLocation(Anywhere(), m_Zones[z].Get());
        if (action == 6) item.SetVisionStatic(Below(2));
        if (action == 7) item.SetShadowTexCast(Below(2), true);
        if (action == 8) item.SetIsBackground(!Below(3));
        if (action == 9) item.SetVIdFlags(u16(m_Random()));
        // Holds on to a corpus, so that it can outlive its place in the zone and even its item.
        // CheckItems() looks at what it then refers to.
        if (action == 10) m_HeldCorpus = item.FindCorpus(nullptr);
        if (action == 11) m_Items[i] = {}, m_ItemZones[i].clear();
    }

    void ChangeLight(u32 i, u32 z)
    {
        if (!m_Lights[i]) m_Lights[i] = new CHmsLight;
        CHmsLight& light = *m_Lights[i];
        const u32 action = Below(8);
        if (action < 2) m_Zones[z]->AddCorpusLight(light, Anywhere()), m_LightZones[i].insert(z);
        if (action == 2) {
            // PlaceInZone() moves the placement that light.Zone names, so that zone has to be
            // dropped from the set before the call changes light.Zone. A light in zones 0 and 1
            // whose Zone is 0, placed in 1, ends up with the set {1} and a single placement.
            std::erase_if(m_LightZones[i], [&](u32 other) { return m_Zones[other].Get() == light.Zone; });
            light.PlaceInZone(m_Zones[z].Get(), light.GetTargetLocation());
            m_LightZones[i].insert(z);
        }
        if (action == 3) m_Zones[z]->RemoveCorpusLight(light), m_LightZones[i].erase(z);
        if (action == 4) light.SetTargetLocation(Anywhere());
        // A light that is already placed may change its kind here, and then has to move to another
        // list in its zones.
        if (action == 5) light.SetMainGxLight(Below(2) ? new GxLightSpot : new GxLightBall);
        if (action == 6) light.HasMirrorCompanion = Below(2);
        if (action == 7) m_Lights[i] = {}, m_LightZones[i].clear();
    }

    void ChangeSound(u32 i, u32 z)
    {
        if (!m_Sounds[i]) m_Sounds[i] = new CHmsSoundSource;
        const u32 action = Below(6);
        // A sound is in one zone at most, so adding it replaces the whole set, where items and
        // lights insert into theirs.
        if (action < 3) m_Zones[z]->AddSound(*m_Sounds[i]), m_SoundZones[i] = { z };
        if (action == 3) m_Zones[z]->RemoveSound(*m_Sounds[i]), m_SoundZones[i].erase(z);
        if (action == 4) m_Sounds[i]->PlaceInZone(nullptr, {}), m_SoundZones[i].clear();
        if (action == 5) m_Sounds[i] = {}, m_SoundZones[i].clear();
    }

    using SElements = std::multiset<const CMwNod*>;
    // The result is a multiset, so a corpus that is listed twice does not pass as one. The order
    // within a list is ignored.
    static SElements ItemsOf(const auto& corpora)
    {
        SElements items;
        for (const auto& corpus : corpora) items.insert(corpus->Item);
        return items;
    }

    void CheckItems(u32 z)
    {
        SElements categories[kCategoryCount], reflected, vehicles, sampling[2];
        for (u32 i = 0; i < kElements; ++i) {
            CHmsItem* const item = m_Items[i].Get();
            if (item) {
                // An item has one corpus for each zone that it is in. A failed ASSERT leaves only
                // this function; the loop in the test then ends the run.
                ASSERT_EQ(item->GetCorpora().size(), m_ItemZones[i].size());
            }
            if (!m_ItemZones[i].contains(z)) continue;
            categories[item->GetCategory()].insert(item);
            if (item->VIdFlags & kVIdReflected) reflected.insert(item);
            // The lists below hold only corpora that may move, whereas reflected ones count either
            // way and are noted before this line.
            if (item->Flags.IsVisionStatic) continue;
            if (item->VIdFlags & kVIdVehicle) vehicles.insert(item);
            sampling[i % 2].insert(item);
        }
        CHmsZone& zone = *m_Zones[z];
        for (u32 category = 0; category < kCategoryCount; ++category)
            EXPECT_EQ(ItemsOf(zone.CorpusCats[category]), categories[category]);
        EXPECT_EQ(ItemsOf(zone.ReflectedCorpora), reflected);
        EXPECT_EQ(ItemsOf(zone.VehicleCorpora), vehicles);
        EXPECT_EQ(ItemsOf(zone.HemisphereCorpora), sampling[0]);
        EXPECT_EQ(ItemsOf(zone.LightOccCorpora), sampling[1]);
        // A held corpus that still names an item has to be the one this item has for that zone.
        // One that was taken out passes only if its Item is null.
        if (m_HeldCorpus && m_HeldCorpus->Item) {
            EXPECT_EQ(m_HeldCorpus->Item->FindCorpus(m_HeldCorpus->Zone), m_HeldCorpus.Get());
        }
    }

    void CheckLightsAndSounds(u32 z)
    {
        CHmsZone& zone = *m_Zones[z];
        SElements lights[GxLight::Spot + 1], sounds;
        u32 companions = 0;
        for (u32 i = 0; i < kElements; ++i) {
            if (m_SoundZones[i].contains(z)) sounds.insert(m_Sounds[i].Get());
            const CHmsLight* light = m_Lights[i].Get();
            if (light) {
                ASSERT_EQ(light->CorpusLights.size(), m_LightZones[i].size());
            }
            if (!m_LightZones[i].contains(z)) continue;
            const CHmsCorpusLight* placed = light->FindCorpusLight(&zone);
            // A light with placements also has to have one in the zone that its own Zone names.
            ASSERT_TRUE(placed && light->FindCorpusLight(light->Zone));
            // Counted from the companions that exist, not from HasMirrorCompanion, which the scene
            // may have switched since.
            companions += bool(placed->Companion);
            if (light->GetMainGxLight()) lights[light->GetMainGxLight()->GetLightKind()].insert(placed);
        }
        for (u32 kind = 0; kind <= GxLight::Spot; ++kind)
            EXPECT_EQ(SElements(zone.CorpusLights[kind].begin(), zone.CorpusLights[kind].end()), lights[kind]);
        EXPECT_EQ(zone.CompanionLightCount, companions);
        EXPECT_EQ(SElements(zone.Sounds.begin(), zone.Sounds.end()), sounds);
    }

    // The fixed seed repeats the same steps in each run, so a failing step number can be
    // reproduced.
    std::mt19937 m_Random{ 1 };
    // Declared first and so destroyed last: at the end, the elements go before their zones.
    // EndZone() covers the opposite order.
    CMwNodRef<CHmsZone> m_Zones[kZones];
    CMwNodRef<CHmsItem> m_Items[kElements];
    CMwNodRef<CHmsLight> m_Lights[kElements];
    CMwNodRef<CHmsSoundSource> m_Sounds[kElements];
    CHmsListener m_Listeners[kElements];
    CMwNodRef<CHmsCorpus> m_HeldCorpus;
    SPlaces m_ItemZones, m_LightZones, m_SoundZones;
};

} // namespace

TEST(HmsZone, ListsMatchItsItemsLightsAndSounds)
{
    CRandomScene scene;
    // Stops at the first failure, since later steps would build on a scene that is already wrong.
    // The trace adds the step number to the message.
    for (u32 step = 0; step < 3000 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        scene.Step();
        scene.Check();
    }
}
