/*
 * Tests the stored forms of small nodes that blocks and their variants use: waypoint properties,
 * terrains and mobil entries. Old records are given as hex text and must load into the current
 * fields, while default objects must save to fixed bytes. A failure of the latter means that the
 * file format has changed.
 */
#include "game/map/blocks/auto_terrain.h"
#include "game/map/blocks/block_info_mobil.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>
#include <zlib.h>

TEST(WaypointSpecialProperty, TurnsOldSpawnNumbersIntoTags)
{
    CGameWaypointSpecialProperty property;
    // The words after the chunk number are version 1, spawn 3 and order 7. Saving must give
    // version 2 with the six letters of "Spawn3" and the same order.
    ASSERT_TRUE(Load(property, "00 B0 13 03  01 00 00 00  03 00 00 00  07 00 00 00  01 DE CA FA"));
    EXPECT_EQ(ToHex(Save(property)), ToHex(Hex("00 B0 13 03  02 00 00 00  06 00 00 00  53 70 61 77 6E 33"
                                               "07 00 00 00  01 DE CA FA")));
    // This record holds no order, so the 7 of the first load must stay. The test therefore uses
    // the same object again.
    ASSERT_TRUE(Load(property, "00 B0 13 03  00 00 00 00  01 DE CA FA"));
    EXPECT_EQ(property.Order, 7u);
}

TEST(AutoTerrain, KeepsItsStoredForm)
{
    CGameCtnAutoTerrain terrain;
    // A new terrain has -1 for all three coordinates and an empty reference to its zones, hence
    // four words of FF.
    EXPECT_EQ(ToHex(Save(terrain)), ToHex(Hex("01 00 12 03  FF FF FF FF  FF FF FF FF  FF FF FF FF  FF FF FF FF"
                                              "01 DE CA FA")));
}

// Old files may name one zone in place of a stack of zones.
TEST(AutoTerrain, ReadsTheSingleZoneOfOldFiles)
{
    CGameCtnAutoTerrain terrain;
    // The word FF FF FF FF after the offset is the empty stack. The reader must then build a
    // genealogy from what follows: the zone "Dirt", index 4 and direction 1, kEast.
    ASSERT_TRUE(Load(terrain, "00 00 12 03  01 00 00 00  00 00 00 00  02 00 00 00  FF FF FF FF"
                              "03 00 00 00  00 00 00 40  04 00 00 00 44 69 72 74  04 00 00 00  01 00 00 00"
                              "01 DE CA FA"));
    EXPECT_EQ(terrain.Offset, (GmInt3{ 1, 0, 2 }));
    ASSERT_TRUE(terrain.Genealogy);
    EXPECT_EQ(terrain.Genealogy->CurrentZoneId, CMwId("Dirt"));
    EXPECT_EQ(terrain.Genealogy->CurrentIndex, 4u);
    EXPECT_EQ(terrain.Genealogy->Dir, kEast);
}

TEST(BlockInfoMobil, KeepsItsStoredForm)
{
    CGameCtnBlockInfoMobil mobil;
    const std::vector<u8> bytes = Save(mobil);
    EXPECT_EQ(bytes.size(), 40u);
    // The checksum stands for the 40 bytes, so a changed default or order of fields shows up here
    // even if the size stays the same.
    EXPECT_EQ(crc32(0, bytes.data(), u32(bytes.size())), 0x18EEA89Au);

    // In files, AlternativeNode can take the place of the mobil. AlternativeNode must be loaded again, and so must
    // SolidFrequency, which follows in the file.
    mobil.AlternativeNode = new CGameWaypointSpecialProperty;
    mobil.SolidFrequency = 5;
    CGameCtnBlockInfoMobil loaded;
    ASSERT_TRUE(Load(loaded, Save(mobil)));
    EXPECT_TRUE(loaded.AlternativeNode);
    EXPECT_EQ(loaded.SolidFrequency, 5u);
}

TEST(BlockInfoMobil, ReadsOldDecals)
{
    CGameCtnBlockInfoMobil mobil;
    ASSERT_TRUE(
        Load(mobil, "01 20 12 03  0A 00 00 00  01 00 00 00  01 00 00 00  00 10 12 03  01 DE CA FA  01 DE CA FA"));
    EXPECT_EQ(mobil.FindDecals({}, CGameCtnBlockInfoMobil::kAnyIntensity).size(), 1u);
}

TEST(BlockInfoMobil, FindsDecalsByTypeAndIntensity)
{
    const CMwId moss("Moss"), rust("Rust");
    CGameCtnBlockInfoMobil mobil;
    const struct {
        CMwId TypeId;
        u32 Intensity;
    } sets[] = { { moss, 1 }, { moss, 2 }, { rust, 1 } };
    for (const auto& [typeId, intensity] : sets) {
        mobil.SolidDecals.push_back(new CGameCtnSolidDecals);
        mobil.SolidDecals.back()->TypeId = typeId;
        mobil.SolidDecals.back()->TypeIntensity = intensity;
    }
    constexpr u32 any = CGameCtnBlockInfoMobil::kAnyIntensity;
    // An empty type and kAnyIntensity each match everything, and both conditions must hold.
    // Intensity 1 alone finds moss and rust, but rust with 2 finds nothing, although each value
    // occurs in some set.
    EXPECT_EQ(mobil.FindDecals({}, any).size(), 3u);
    EXPECT_EQ(mobil.FindDecals(moss, any).size(), 2u);
    EXPECT_EQ(mobil.FindDecals({}, 1).size(), 2u);
    EXPECT_EQ(mobil.FindDecals(rust, 2).size(), 0u);
}
