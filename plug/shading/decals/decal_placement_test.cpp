/*
 * Checks decals from validation and storage to their boxes and packed draw items. The tests start
 * from MakeDecal, which gives a decal without faults, and then change what they are about; the
 * Morton key test needs no decal. The expected numbers are exact, so they also pin down how values
 * are rounded and clamped.
 */
#include "plug/shading/decals/decal_placement.h"

#include "core/log.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/decals/bitmap_decals.h"
#include "plug/shading/decals/decal_shape.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

// The decal and the one sprite of its atlas share an id, which is what the validation looks for.
// The model, bitmap and atlas are new on each call, so a test may change them without affecting
// another decal made here.
SDecalPlacement MakeDecal()
{
    SDecalPlacement decal;
    decal.Model = new CPlugDecalModel;
    decal.Model->DiffuseA = new CPlugBitmap;
    decal.Model->DiffuseA->Atlas = new CPlugBitmapAtlas;
    decal.Model->DiffuseA->Atlas->Sprites.resize(1);
    decal.Model->DiffuseA->Atlas->Sprites[0].Id = decal.Id = CMwId("Arrow");
    return decal;
}

} // namespace

TEST(DecalPlacement, ReportsEachFaultOnceWithItsCount)
{
    // Each case spoils one property of a valid decal. An empty text means that the decal must stay
    // valid: 1.00005 lies within the tolerance of 0.0001 around the range, 1.0002 does not.
    const struct {
        void (*Spoil)(SDecalPlacement&);
        const char* Text;
    } cases[] = {
        { [](SDecalPlacement& decal) { decal.U = 1.00005f; }, "" },
        { [](SDecalPlacement& decal) { decal.U = 1.0002f; }, "2 Invalid Position" },
        { [](SDecalPlacement& decal) { decal.Size.z = 1e-16f; }, "2 Null Size" },
        { [](SDecalPlacement& decal) { decal.Size.y = std::numeric_limits<float>::quiet_NaN(); }, "2 Invalid Size" },
        { [](SDecalPlacement& decal) { decal.Id = CMwId("Bow"); }, "2 Can't find AtlasId \"Bow\"" },
        { [](SDecalPlacement& decal) { decal.Model->Flags.IsObsolete = true; }, "2 Invalid Model" },
        { [](SDecalPlacement& decal) { decal.Model = {}; }, "2 Null Model" },
    };
    for (const auto& [spoil, text] : cases) {
        SDecalPlacement decal = MakeDecal();
        spoil(decal);
        const EDecalFault fault = ValidateDecalPlacement(decal);
        std::vector<SDecalError> errors;
        // Reporting twice must give one entry with a count of 2, not two entries. None is not
        // reported, so the list stays empty for the valid case.
        for (int i = 0; i < 2 && fault != EDecalFault::None; ++i) ReportDecalError(errors, decal, fault);
        // Stops the test on a mismatch, because errors[0] is read next.
        ASSERT_EQ(errors.size(), *text ? 1u : 0u) << text;
        if (*text) {
            EXPECT_EQ(errors[0].GetText(), text);
        }
    }
}

TEST(DecalPlacement, FilesStoreTheModelByItsIndex)
{
    std::vector<SDecalPlacement> decals(2, MakeDecal()), loaded;
    // The model in use comes second, so that the stored index is 1 and can't be mistaken for a
    // default of 0.
    const CMwNodRef<CPlugDecalModel> models[] = { new CPlugDecalModel, decals[0].Model };
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);
    // Version 0 leaves out FlipU and makes the reader negate the first column of the matrix, which
    // the check of RotL1C1 below relies on.
    ArchiveDecalPlacements(models, decals, writer, 0);
    file.Close();
    CClassicArchive reader(file, CClassicArchive::Reads);
    ArchiveDecalPlacements(models, loaded, reader, 0);
    ASSERT_EQ(loaded.size(), 2u);
    EXPECT_EQ(loaded[1].Model, models[1]);
    EXPECT_EQ(loaded[1].Orientation.RotL1C1, -1) << "older ones are mirrored";

    const CLogCapture log;
    file.SetPosition(0);
    CClassicArchive again(file, CClassicArchive::Reads);
    // The list now holds one model, so the stored index 1 equals its size and must be refused.
    EXPECT_THROW(ArchiveDecalPlacements({ models, 1 }, loaded, again, 0), CClassicBufferException);
}

TEST(BitmapDecals, AreSavedWithTheirBitmap)
{
    SDecalPlacement decal = MakeDecal();
    // Set to the opposite of its default, so that a flag lost on the way shows up.
    decal.FlipU = true;
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->Decals = new CPlugBitmapDecals;
    // An empty set and a decal without a model sit among the others, to show that loading neither
    // drops them nor shifts what follows.
    bitmap->Decals->DecalSets = { {}, { decal, {}, decal } };

    const CMwNodRef<CPlugBitmap> loaded = LoadFile<CPlugBitmap>(SaveFile(*bitmap));
    ASSERT_TRUE(loaded && loaded->Decals);
    const auto& sets = loaded->Decals->DecalSets;
    ASSERT_TRUE(sets.size() == 2 && sets[1].size() == 3);
    EXPECT_FALSE(sets[1][1].Model);
    EXPECT_EQ(ValidateDecalPlacement(sets[1][2]), EDecalFault::None);
    EXPECT_TRUE(sets[1][2].FlipU);
}

TEST(DecalPlacement, MortonKeyInterleavesUAndV)
{
    // A coordinate of 1 sets all 16 of its bits: those of u take the odd bits of the key, those of
    // v the even ones.
    EXPECT_EQ(DecalMortonKey(1, 0), 0xAAAAAAAAu);
    EXPECT_EQ(DecalMortonKey(0, 1), 0x55555555u);
}

TEST(DecalShape, BoxOfAFlatDecalFollowsItsPivot)
{
    SDecalPlacement decal = MakeDecal();
    auto& sprites = decal.Model->DiffuseA->Atlas->Sprites;
    // The centre moves by (0.5 - 0) * 4 = 2 in x and (1 - 0.5) * 1 = 0.5 in y. The half extents
    // are half of the size 4, 1, 1.
    sprites[0].Pivot = { 0, 1 };
    decal.Size.x = 4;
    EXPECT_EQ(GetDecalLocalBox(decal), GmBoxAligned({ { 2, 0.5f, 0 }, { 2, 0.5f, 0.5f } }));
    // Pushes the sprite of the decal to index 255, the last that fits into a byte. One more
    // insertion below makes it 256, and the decal has nothing to show.
    sprites.insert(sprites.begin(), 255, {});
    EXPECT_EQ(MakeAtlasDecal(decal)->AtlasIndex, 255);
    sprites.insert(sprites.begin(), 1, {});
    EXPECT_FALSE(MakeAtlasDecal(decal));
    EXPECT_TRUE(GetDecalLocalBox(decal).IsEmpty());
}

TEST(DecalShape, ASpriteOfASolidIsPackedForDrawing)
{
    SDecalPlacement decal = MakeDecal();
    // Takes the flat picture away, since it would win over the solid in GetDecalLocalBox. The
    // bitmap and its atlas serve the shader instead.
    const CMwNodRef<CPlugBitmap> bitmap = std::exchange(decal.Model->DiffuseA, nullptr);
    const CMwNodRef<CPlugVisualSprite> visual = new CPlugVisualSprite;
    visual->AddSprite({ .Position = {}, .Size = 4, .XYRatio = 0.5f });
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(visual.Get(), shader.Get());
    decal.Model->Solid = new CPlugSolid;
    decal.Model->Solid->SetTree(tree.Get());
    // No tree has the decal's id yet, so there is nothing to find.
    EXPECT_FALSE(Make3dDecal(decal));

    decal.Id = tree->Name = CMwId("Tuft");
    // The size is 1 * 4, so half of it is 2, and the aspect of 0.5 makes the half width 1.
    EXPECT_EQ(GetDecalLocalBox(decal), GmBoxAligned({ { 0, 0, -2 }, { 1, 1, 2 } }));
    EXPECT_EQ(FindDecalSpriteBitmap(*decal.Model, decal.Id).value().Id, CMwId("Arrow"));
    // Without rotation the direction is 0, 0, -1. A 0 maps to 127.5, which rounds to the even 128,
    // and -1 maps to 0.
    const SDecalDrawItem item = PackDecalDrawItem(Make3dDecal(decal).value(), GmIso4());
    EXPECT_EQ(item.Aspect, -0.5f);
    EXPECT_EQ(item.Direction, (std::array<u8, 3>{ 128, 128, 0 }));
    EXPECT_EQ(item.LightMapUv, (std::array<u16, 2>{ 0xFFFF, 0xFFFF }));
    // -1 is clamped to 0, and 0.5 * 65535 = 32767.5 rounds to the even 32768.
    EXPECT_EQ(PackDecalUv({ -1, 0.5f }), (std::array<u16, 2>{ 0, 0x8000 }));
}
