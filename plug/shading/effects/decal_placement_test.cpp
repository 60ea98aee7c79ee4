/*
 * Checks how decals are validated, counted, stored and given keys, through the functions' results
 * alone. Tests that need a decal take a valid one from MakeDecal and change one thing.
 */
#include "plug/shading/effects/decal_placement.h"

#include "core/log.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

// The sizes are set to 1 and the id matches the only sprite of the atlas, so the decal has no
// fault until a case adds one.
SDecalPlacement MakeDecal()
{
    SDecalPlacement decal;
    decal.Model = new CPlugDecalModel;
    decal.Model->DiffuseA = new CPlugBitmap;
    decal.Model->DiffuseA->Atlas = new CPlugBitmapAtlas;
    decal.Model->DiffuseA->Atlas->Sprites.resize(1);
    decal.Model->DiffuseA->Atlas->Sprites[0].Id = decal.Id = CMwId("Arrow");
    decal.SizeX = decal.SizeY = decal.SizeZ = 1;
    return decal;
}

} // namespace

TEST(DecalPlacement, FaultsAreNamedAndCounted)
{
    // An empty text stands for a decal that must stay valid. The first two cases enclose the
    // tolerance for positions: 1.00005 passes, 1.0002 fails.
    const struct {
        void (*Spoil)(SDecalPlacement&);
        const char* Text;
    } cases[] = {
        { [](SDecalPlacement& decal) { decal.U = 1.00005f; }, "" },
        { [](SDecalPlacement& decal) { decal.U = 1.0002f; }, "2 Invalid Position" },
        { [](SDecalPlacement& decal) { decal.SizeZ = 1e-16f; }, "2 Null Size" },
        { [](SDecalPlacement& decal) { decal.SizeY = std::numeric_limits<float>::quiet_NaN(); }, "2 Invalid Size" },
        { [](SDecalPlacement& decal) { decal.Id = CMwId("Bow"); }, "2 Can't find AtlasId \"Bow\"" },
        { [](SDecalPlacement& decal) { decal.Model->Flags.IsObsolete = true; }, "2 Invalid Model" },
        { [](SDecalPlacement& decal) { decal.Model = {}; }, "2 Null Model" },
    };
    for (const auto& [spoil, text] : cases) {
        SDecalPlacement decal = MakeDecal();
        spoil(decal);
        const EDecalFault fault = ValidateDecalPlacement(decal);
        std::vector<SDecalError> errors;
        // Two reports of the same fault must end up in one entry with a count of 2.
        for (int i = 0; i < 2 && fault != EDecalFault::None; ++i) ReportDecalError(errors, decal, fault);
        ASSERT_EQ(errors.size(), *text ? 1u : 0u) << text;
        if (*text) {
            EXPECT_EQ(errors[0].GetText(), text);
        }
    }
}

TEST(DecalPlacement, NamesItsModelByItsPlace)
{
    std::vector<SDecalPlacement> decals(2, MakeDecal()), loaded;
    // The unused first model makes the expected index 1, so a reader that falls back to the first
    // model would be caught.
    const CMwNodRef<CPlugDecalModel> models[] = { new CPlugDecalModel, decals[0].Model };
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);
    ArchiveDecalPlacements(models, decals, writer, 0);
    file.Close();
    CClassicArchive reader(file, CClassicArchive::Reads);
    ArchiveDecalPlacements(models, loaded, reader, 0);
    ASSERT_EQ(loaded.size(), 2u);
    EXPECT_EQ(loaded[1].Model, models[1]);
    // The matrix was written with the version 0 and read with it, and L1C1 comes back negated.
    EXPECT_EQ(loaded[1].Orientation.RotL1C1, -1) << "older ones are mirrored";

    const CLogCapture log;
    file.SetPosition(0);
    CClassicArchive again(file, CClassicArchive::Reads);
    // With a list of one model, the second model named in the file no longer exists, so reading
    // must throw.
    EXPECT_THROW(ArchiveDecalPlacements({ models, 1 }, loaded, again, 0), CClassicBufferException);
}

TEST(DecalPlacement, KeysFollowThePosition)
{
    // Bits of u and v alternate, with u on the highest bit: 0xA is 1010 and 0x5 is 0101.
    EXPECT_EQ(DecalMortonKey(1, 0), 0xAAAAAAAAu);
    EXPECT_EQ(DecalMortonKey(0, 1), 0x55555555u);
}
