/*
 * Checks that a CPlugLight and the GxLight it holds stay in step through changes of kind, a round
 * trip through a file, the reading of a projector image and use by a CPlugTreeLight. A change of
 * kind puts a new GxLight in place of the old one, so the tests ask for it again with GetLight.
 * The last test compares pointers to tell a shared light from a copy.
 */
#include "plug/light.h"

#include "core/class_registry.h"
#include "gx/light_frustum.h"
#include "plug/file/bitmap.h"
#include "plug/file/block_compression.h"
#include "plug/geometry/tree_light.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(PlugLight, ChangingTheKindKeepsColorIntensityAndFlags)
{
    CPlugLight resource;
    resource.MakeSpot();
    EXPECT_FALSE(resource.GetLight()->Flags.DoLighting);
    resource.GetLight()->Color = { 1, 0.5f, 0 };
    resource.GetLight()->Intensity = -0.4f;
    // The pattern mixes set and clear bits, so a flag that is lost or moved shows up in the
    // comparison below.
    resource.GetLight()->Flags = std::bit_cast<GxLight::SFlags>(0x5B5u);

    // The light is a spot at first, so with the spot last in this list each call really changes
    // the kind.
    const std::pair<void (CPlugLight::*)(), GxLight::EKind> kinds[] = { { &CPlugLight::MakePoint, GxLight::Point },
                                                                        { &CPlugLight::MakeBall, GxLight::Ball },
                                                                        { &CPlugLight::MakeFrustum, GxLight::Frustum },
                                                                        { &CPlugLight::MakeSpot, GxLight::Spot } };
    for (const auto& [make, kind] : kinds) {
        (resource.*make)();
        const GxLight& light = *resource.GetLight();
        EXPECT_EQ(light.GetLightKind(), kind);
        EXPECT_EQ(light.Color, (GmColor{ 1, 0.5f, 0 }));
        EXPECT_EQ(light.Intensity, -0.4f);
        EXPECT_EQ(std::bit_cast<u32>(light.Flags), 0x5B5u);
    }
}

TEST(PlugLight, GxLightPointsToTheResourceThatHoldsIt)
{
    CPlugLight saved;
    saved.OnCreate();
    CMwNodRef<CPlugLight> resource = LoadFile<CPlugLight>(SaveFile(saved));
    // This reference keeps the replaced light alive, so that its pointer back to the resource can
    // still be read after MakePoint.
    const CMwNodRef<GxLight> first = resource->GetLight();
    EXPECT_EQ(first->PlugLight, resource.Get());
    resource->MakePoint();
    const CMwNodRef<GxLight> second = resource->GetLight();
    EXPECT_EQ(first->PlugLight, nullptr);
    EXPECT_EQ(second->PlugLight, resource.Get());
    // Only the light is held from here on, and its pointer must not outlive the resource.
    resource = {};
    EXPECT_EQ(second->PlugLight, nullptr);
}

TEST(PlugLight, LightsOfOldFilesAreNotReflectedByTheGround)
{
    CPlugLight resource;
    ASSERT_TRUE(
        Load(resource, "01 D0 01 09  FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF  06 00 00 00  01 DE CA FA"));
    EXPECT_EQ(std::bit_cast<u32>(resource.ResourceFlags), 4u);
}

TEST(PlugLight, ProjectorImageSetsTheColorExceptForFrustumLights)
{
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    // The bytes of a pixel are blue, green, red. Both pixels are full red, with blue 0 and 102, so
    // the mean blue is 51, and 51 / 255 gives the 0.2 expected below.
    image->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 3, .Width = 2, .Height = 1 },
                     { 0, 0, 255, 102, 0, 255 });
    image->BuildMips();
    CPlugLight resource;
    resource.BitmapProjector = new CPlugBitmap;
    resource.BitmapProjector->SetImage(image);
    resource.MakeFrustum();
    resource.OnArchiveRead();
    EXPECT_EQ(resource.GetLight()->Color, (GmColor{ 1, 1, 1 }));
    resource.MakeBall();
    resource.OnArchiveRead();
    EXPECT_EQ(resource.GetLight()->Color, (GmColor{ 1, 0, 0.2f }));

    // The mean is now pure red, but no smaller levels are built, so the color must stay as the
    // last read left it.
    image->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 3, .Width = 2, .Height = 1 },
                     { 0, 0, 255, 0, 0, 255 });
    resource.OnArchiveRead();
    EXPECT_EQ(resource.GetLight()->Color, (GmColor{ 1, 0, 0.2f })) << "without smaller levels";
    // A single pixel is its own smallest level. Pure red survives the 5:6:5 colors of BC1 exactly,
    // so no tolerance is needed.
    image->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 3, .Width = 1, .Height = 1 }, { 0, 0, 255 });
    ASSERT_TRUE(CompressToBlocks(*image, EPlugImgFormat::Bc1Dxt1, *image));
    resource.OnArchiveRead();
    EXPECT_EQ(resource.GetLight()->Color, (GmColor{ 1, 0, 0 }));
}

TEST(PlugLight, TreesCopyLightsThatFlickerOrAreToBeDuplicated)
{
    CPlugTreeLight tree;
    tree.OnCreate();
    const CMwNodRef<CPlugLight> resource = tree.PlugLight;
    EXPECT_EQ(tree.Light.Get(), resource->GetLight());

    resource->MakeFrustum();
    resource->GetLight()->Intensity = 3;
    resource->ResourceFlags.DuplicateGxLight = true;
    resource->ProjectorExtra = { 1, 2, 3 };
    // MakeFrustum has replaced the light of the resource, so the tree must take the resource
    // again.
    tree.SetLight(resource.Get());
    ASSERT_EQ(tree.Light->GetLightKind(), GxLight::Frustum);
    EXPECT_NE(tree.Light.Get(), resource->GetLight());
    EXPECT_EQ(tree.Light->Intensity, 3);
    // ProjectorExtra was set on the resource, not on its light, so SetLight must bring it into the
    // copy. The assertion on the kind makes the cast valid.
    EXPECT_EQ(static_cast<GxLightFrustum&>(*tree.Light).ProjectorExtra, resource->ProjectorExtra);
    EXPECT_EQ(LoadFile<CPlugTreeLight>(SaveFile(tree))->Light->Intensity, 3);

    resource->ResourceFlags.DuplicateGxLight = false;
    resource->FuncLight.SetNod(CreateNodByClassId(ClassIdOf<CFuncLightColor>)); // a flickering light is never shared
    tree.SetLight(resource.Get());
    EXPECT_NE(tree.Light.Get(), resource->GetLight());
}
