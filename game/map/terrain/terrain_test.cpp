/*
 * Checks the terrain classes from outside: the bytes they save, the old files they read, and how
 * columns compute heights, keep ids and mirror their ground. Archives are written out as hex or
 * built word by word, then loaded into new objects. The column tests share SGround, a small set of
 * linked zones with known heights. The mirror tests compare whole shapes instead of table entries,
 * and a long run of random calls looks for states in which the buffers of a column disagree.
 */
#include "core/members/member_path.h"
#include "game/map/patterns.h"
#include "game/map/terrain/block_unit_info.h"
#include "game/map/terrain/zone_transition.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>
#include <random>
#include <zlib.h>

// New objects must be saved as the bytes that other programs save for them.
TEST(Terrain, NewObjectsKeepTheirStoredForm)
{
    CGameCtnZoneGenealogy genealogy;
    // Only chunk 0x002 is written, because the other two are read-only. It holds an empty list of
    // ids, then kNoIndex, the direction 0 and an unassigned CurrentZoneId. The word 0xFACADE01
    // closes the object.
    EXPECT_EQ(ToHex(Save(genealogy)), ToHex(Hex("02 D0 11 03  00 00 00 00  FF FF FF FF  00 00 00 00"
                                                "03 00 00 00  FF FF FF FF  01 DE CA FA")));
    CGameCtnBlockUnitInfo unit;
    CGameCtnZoneFlat flat;
    CGameCtnZoneFrontier frontier;
    CGameCtnZoneTransition transition;
    // Size and CRC-32 stand in for the full bytes of these longer objects. A wrong size points to
    // a field that was added or lost, and a wrong CRC alone to a changed value.
    const struct {
        CMwNod& Nod;
        size_t Size;
        u32 Crc;
    } cases[] = {
        { unit, 224, 0xA70977EB },
        { flat, 116, 0x4DB3CDBB },
        { frontier, 152, 0xF1420DDF },
        { transition, 244, 0xD3EA544A },
    };
    for (const auto& [nod, size, crc] : cases) {
        const std::vector<u8> bytes = Save(nod);
        EXPECT_EQ(bytes.size(), size) << nod.GetClassInfo().Name;
        EXPECT_EQ(u32(crc32(0, bytes.data(), u32(bytes.size()))), crc) << nod.GetClassInfo().Name;
    }
}

TEST(Zones, ReadOldFiles)
{
    // These archives hold a number where the id of the zone belongs, and loading has to turn it
    // into a name: 7 into ToyWater and 12 into Orvast.
    const struct {
        const char* Place;
        const char* Name;
    } cases[] = { { "07 00 00 00", "ToyWater" }, { "0C 00 00 00", "Orvast" } };
    for (const auto& [place, name] : cases) {
        CGameCtnZone zone;
        ASSERT_TRUE(Load(zone, "00 C0 05 03  00 00 00 00 " + std::string(place) +
                                   "00 00 00 00  0A 00 00 00  00 00 00 00  01 DE CA FA"));
        EXPECT_EQ(zone.GetIdName(), name);
        EXPECT_EQ(zone.SurfaceId, zone.ZoneId);
    }

    // Old files tell by how many levels the ground rises or sinks. Sinking only counts if the ground does not rise.
    const struct {
        const char* Raise;
        s32 Change;
    } frontiers[] = { { "00 00 00 00", -3 }, { "02 00 00 00", 2 } };
    // Both archives hold a sinking of 3, which has to be ignored in the second one, where the
    // ground rises by 2.
    for (const auto& [raise, change] : frontiers) {
        CGameCtnZoneFrontier frontier;
        ASSERT_TRUE(Load(frontier, "03 C0 05 03 " + std::string(raise) +
                                       "03 00 00 00  FF FF FF FF  FF FF FF FF  03 C0 05 03"
                                       "04 C0 05 03  50 49 4B 53  08 00 00 00  03 00 00 00  00 00 00 00  01 DE CA FA"));
        EXPECT_EQ(frontier.ParentToChildHeightChange, change);
    }
}

TEST(Zones, BlocksOfDescendingFrontiersLieLower)
{
    CGameCtnZoneFrontier frontier;
    // A rise of 2 leaves the block at the height of the parent, with an offset of 0. A change of
    // -2 moves it down by 2, so that its bottom meets the lower ground.
    for (const s32 change : { 2, -2 }) {
        ASSERT_EQ(frontier.SetMemberText("ParentToChildHeightChange", change > 0 ? u"2" : u"-2"), 0);
        EXPECT_EQ(frontier.GetHeightChange(), change);
        EXPECT_EQ(frontier.GetBlockYOffset(), std::min(change, 0));
        EXPECT_EQ(frontier.GetAbsHeightChange(), 2u);
    }
}

TEST(BlockUnitInfo, ReadsOldFiles)
{
    // The second word after the chunk id is the old flag. Alone, a flag of 1 has to give 255, with
    // all eight bits set; if chunk 0x03036004 follows, its value of 5 replaces that.
    const std::string flag = "00 60 03 03  00 00 00 00  01 00 00 00  00 00 00 00"
                             "00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00 ";
    CGameCtnBlockUnitInfo unit;
    ASSERT_TRUE(Load(unit, flag + "01 DE CA FA"));
    EXPECT_EQ(unit.AcceptPylons, 255u);
    ASSERT_TRUE(Load(unit, flag + "04 60 03 03  05 00 00 00  01 DE CA FA"));
    EXPECT_EQ(unit.AcceptPylons, 5u);
}

TEST(BlockUnitInfo, AlwaysHasFourSides)
{
    // The counts cover an empty list, one that is too short and one that is too long. Loading has
    // to bring each to four sides.
    for (const u32 count : { 0u, 2u, 7u }) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        for (u32 word : { 0x03036000u, 0u, 0u, 0u, 0u, 0u, 0u, count }) writer.DoNat32(&word);
        // Each entry is 0xFFFFFFFF, a reference to no object, so the archive needs no clips of its
        // own.
        for (u32 i = 0, none = 0xFFFFFFFF; i < count; ++i) writer.DoNat32(&none);
        u32 end = 0xFACADE01;
        writer.DoNat32(&end);
        CGameCtnBlockUnitInfo unit;
        ASSERT_TRUE(Load(unit, buffer.Bytes));
        EXPECT_EQ(unit.Clips.size(), 4u);
    }
}

// Returns an object of another class as if it were a clip.
static CMwNodRef<CGameCtnBlockInfoClip> MakeClip()
{
    CMwNodRef<CGameCtnBlockInfoClip> clip;
    // SetNod takes a plain CMwNod here, which is enough for tests that only compare which object
    // comes back.
    clip.SetNod(new CMwNod);
    return clip;
}

TEST(BlockUnitInfo, TurnsWithItsBlock)
{
    CGameCtnBlockUnitInfo unit;
    const auto west = MakeClip(), top = MakeClip();
    unit.SetClip(kWest, west);
    unit.SetClip(kUp, top);
    // When the block faces east, its west side has turned to the north. The clip on top stays
    // where it is.
    EXPECT_EQ(unit.GetClipForDir(kNorth, kEast), west);
    EXPECT_EQ(unit.GetClip(kUp), top);
    // The index 6 lies behind the last side and has to give an empty reference.
    EXPECT_FALSE(unit.GetClip(6));
}

TEST(BlockUnitInfo, CopyingAlsoCopiesTheOriginalBlockUnitInfo)
{
    CMwNodRef<CGameCtnBlockUnitInfo> unit = new CGameCtnBlockUnitInfo, original = new CGameCtnBlockUnitInfo;
    unit->OriginalBlockUnitInfo = original;
    unit->TerrainZoneIndex = 9;
    original->Offset = { 1, 2, 3 };
    const CMwNodRef<CGameCtnBlockUnitInfo> copy = new CGameCtnBlockUnitInfo(*unit);
    // Copying does not keep every index: 9 becomes 5 in the copy.
    EXPECT_EQ(copy->TerrainZoneIndex, 5u);
    ASSERT_TRUE(copy->OriginalBlockUnitInfo);
    EXPECT_NE(copy->OriginalBlockUnitInfo, original);
    EXPECT_EQ(copy->OriginalBlockUnitInfo->Offset, original->Offset);

    // A unit must not be the original of its own original, because the two units would keep each other alive.
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*original, "OriginalBlockUnitInfo"), 0);
    original->ParamSetByPath(path, static_cast<CMwNod*>(unit.Get()));
    EXPECT_FALSE(original->OriginalBlockUnitInfo);
}

namespace {

// Two kinds of flat ground. The second one lies two levels higher.
struct SGround {
    SGround()
    {
        // Ids and pointers are both filled in, because a column uses both: flat ground is matched
        // to the last frontier by id, but frontiers are matched by the pointers to their zones.
        Low->ZoneId = CMwId("Grass");
        High->ZoneId = CMwId("Hill");
        FromVoid->ParentZoneId = CMwId("Void");
        FromVoid->ChildZoneId = Low->ZoneId;
        FromVoid->ChildZone = Low.Get();
        Slope->ZoneId = CMwId("Slope");
        Slope->ParentZoneId = Low->ZoneId;
        Slope->ParentZone = Low.Get();
        Slope->ChildZoneId = High->ZoneId;
        Slope->ChildZone = High.Get();
        Slope->SetHeightChange(2);
        Slope->Height = 1;
    }

    // The references own the zones, while a column holds plain pointers to them, so a test has to
    // keep its SGround alive as long as its columns use it.
    CMwNodRef<CGameCtnZoneFlat> Low = new CGameCtnZoneFlat, High = new CGameCtnZoneFlat;
    CMwNodRef<CGameCtnZoneFrontier> FromVoid = new CGameCtnZoneFrontier, Slope = new CGameCtnZoneFrontier;
};

} // namespace

TEST(ZoneGenealogy, KnowsTheHeightsOfItsColumn)
{
    const SGround ground;
    CGameCtnZoneGenealogy column;
    column.AddZone(*ground.FromVoid);
    column.AddZone(*ground.Slope);
    column.ComputeHeights(0);
    EXPECT_EQ(column.ZoneHeights, (CFastBuffer<s32>{ 0, 2 }));
    EXPECT_EQ(column.BottomHeight, -1);
    // The slope starts at its parent's height of 0 and is 1 high. The hill lies at the last
    // height, 2, and its top is at 3. Without an index both heights are unknown and stay -1.
    const struct {
        CGameCtnZone* Zone;
        u32 Index;
        s32 Bottom, Top;
    } cases[] = {
        { ground.Slope.Get(), 0, 0, 1 },
        { ground.High.Get(), 0, 2, 3 },
        { ground.High.Get(), CGameCtnZoneGenealogy::kNoIndex, -1, -1 },
    };
    for (const auto& [zone, index, bottom, top] : cases) {
        EXPECT_TRUE(column.SetCurrentZone(zone, index, kNorth));
        EXPECT_EQ(column.BottomHeight, bottom);
        EXPECT_EQ(column.TopHeight, top);
    }
    // Low is not the ground to which Slope leads, so the call returns false. The column shows it
    // all the same and still has one id for each of its two frontiers.
    EXPECT_FALSE(column.SetCurrentZone(ground.Low.Get(), 0, kNorth));
    EXPECT_EQ(column.ZoneIds.size(), 2u);
}

TEST(ZoneGenealogy, AddZoneIdRestoresTheLastRemovedId)
{
    CGameCtnZoneGenealogy column;
    column.AppendZoneId(CMwId("Grass"));
    column.AppendZoneId(CMwId("Slope"));
    // The two actions are private, so the test calls them by name through the member path, as
    // ACTION in the class table allows.
    const auto call = [&](const char* action) {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(column, action), 0);
        ASSERT_EQ(column.ParamSetByPath(path, nullptr), 0);
    };
    call("RemoveLastZoneId");
    EXPECT_EQ(column.ZoneIds.size(), 1u);
    const std::vector<u8> saved = Save(column);
    call("AddZoneId");
    EXPECT_EQ(column.ZoneIds.back(), CMwId("Slope"));
    // Puts Slope back among the removed ids, so that loading has something to forget. Without
    // OnArchiveRead, the next AddZoneId would bring back an id from before the load.
    call("RemoveLastZoneId");
    ASSERT_TRUE(Load(column, saved));
    call("AddZoneId");
    EXPECT_FALSE(column.ZoneIds.back().IsAssigned());
}

// A mirrored piece must show the mirror image of the piece.
TEST(ZoneGenealogy, MirrorsFrontiers)
{
    const SGround ground;
    CGameCtnZoneGenealogy column;
    column.AddZone(*ground.Slope);
    for (u32 piece = 0; piece < 14; ++piece)
        for (u32 dir = 0; dir < 4; ++dir) {
            column.SetCurrentZone(ground.Slope.Get(), piece, dir);
            column.Mirror(true);
            const Pattern3x3 before = Pattern3x3GetRotated(piece, dir);
            const Pattern3x3 after = Pattern3x3GetRotated(column.CurrentIndex, column.Dir);
            // Mirroring swaps slot 1 with 7, 2 with 6 and 3 with 5, and leaves 0 and 4 in place.
            // The formula holds only without the half turn, hence Mirror(true).
            for (u32 slot = 0; slot < 8; ++slot)
                EXPECT_EQ(Pattern3x3GetSlot(after, slot), Pattern3x3GetSlot(before, (8 - slot) % 8))
                    << piece << ' ' << dir;
        }
}

TEST(ZoneGenealogy, MirrorsTransitions)
{
    using enum EZoneTransitionBorder;
    const SGround ground;
    CMwNodRef<CGameCtnZoneTransition> whole = new CGameCtnZoneTransition, pieces[12];
    for (u32 i = 0; i < 3; ++i) whole->FrontierIds[i] = CMwId::FromNumber(i);
    for (u32 i = 0; i < 12; ++i) {
        // The type has to be set before InitFromModel, so that pieces 0 to 8 are made from three
        // zones and pieces 9 to 11 from an overlap.
        whole->TransitionType = i < 9 ? EZoneTransitionType::TriZone : EZoneTransitionType::Overlap;
        pieces[i] = new CGameCtnZoneTransition;
        pieces[i]->InitFromModel(*whole, i, CMwId("Grass"));
    }
    CGameCtnZoneGenealogy column;
    column.AddZone(*ground.FromVoid);
    for (u32 i = 0; i < 12; ++i)
        for (u32 dir = 0; dir < 4; ++dir) {
            SCOPED_TRACE(testing::Message() << i << ' ' << dir);
            // Set again for each piece, because the loop above leaves the type at Overlap, and
            // Mirror skips an index that does not belong to the type.
            whole->TransitionType = i < 9 ? EZoneTransitionType::TriZone : EZoneTransitionType::Overlap;
            column.SetCurrentZone(whole.Get(), i, dir);
            column.Mirror(true);
            ASSERT_LT(column.CurrentIndex, 12u);
            for (u32 side = 0; side < 4; ++side) {
                // Finds the border of the unturned piece that now lies on `side`: with a direction
                // of 1, side 0 shows border 3, since the unsigned 0 - 1 leaves a remainder of 3.
                const auto& before = pieces[i]->Borders[(side - dir) % 4];
                const u32 mirrored = SideInSymmetry(EBlockSymmetry::MirrorX, side);
                const auto& after = pieces[column.CurrentIndex]->Borders[(mirrored - column.Dir) % 4];
                // Seen in a mirror, a border that runs from parent to child runs from child to
                // parent. The zones along it stay the same, so the ids must not change.
                EXPECT_EQ(after.Border, before.Border == ParentToChild   ? ChildToParent
                                        : before.Border == ChildToParent ? ParentToChild
                                                                         : before.Border);
                EXPECT_EQ(after.Genealogy->ZoneIds, before.Genealogy->ZoneIds);
            }
        }
}

TEST(ZoneGenealogy, RandomCallsDoNotCrashIt)
{
    const SGround ground;
    CMwNodRef<CGameCtnZoneTransition> transition = new CGameCtnZoneTransition;
    CGameCtnZone* const zones[] = { nullptr, ground.Low.Get(), ground.Slope.Get(), transition.Get() };
    CGameCtnZoneFrontier* const frontiers[] = { ground.FromVoid.Get(), ground.Slope.Get() };
    CGameCtnZoneGenealogy columns[2];
    // The fixed seed repeats the same calls in each run, so a failure can be reproduced.
    std::mt19937 random(1);
    // Half of the numbers are below 16 and often hit real pieces. The others span all 32 bits, to
    // reach wrapping heights, indices without a piece and directions above 3.
    const auto number = [&] { return random() % 2 ? random() % 16 : random(); };
    for (u32 i = 0; i < 20000; ++i) {
        // Both names can stand for the same column, which also tests copying a column to itself.
        CGameCtnZoneGenealogy &a = columns[random() % 2], &b = columns[random() % 2];
        // Also changes the slope in columns that already hold it, so their stored heights need not
        // fit its new height change.
        ground.Slope->SetHeightChange(s32(number()));
        transition->TransitionType = EZoneTransitionType(random() % 4);
        switch (random() % 18) {
        case 0:
            a.Reset();
            break;
        case 1:
            a.ClearZones();
            break;
        case 2:
        case 3:
            a.AddZone(*frontiers[random() % 2]);
            break;
        case 4:
            a.RemoveLastZone();
            break;
        case 5:
            a.ReplaceFirstZone(*frontiers[random() % 2]);
            break;
        case 6:
            a.RemoveFirstZone(random() % 2);
            break;
        case 7:
            a.EnterLastChildZone();
            break;
        case 8:
            a.ComputeHeights(s32(number()));
            break;
        case 9:
        case 10:
            a.SetCurrentZone(zones[random() % 4], number(), number());
            break;
        case 11:
            a.SetCurrentState({}, number(), number());
            break;
        case 12:
            a.UpdateZoneIds(random() % 2);
            break;
        case 13:
            a.CopyFrom(b);
            break;
        case 14:
            a.CopyZonesFrom(b);
            break;
        case 15:
            a.CopyIdsFrom(b);
            break;
        case 16:
            a.Mirror(random() % 2);
            break;
        case 17:
            CGameCtnZoneGenealogy::IsSameShape(a, b, number());
            break;
        }
        // These calls read the last entries of the buffers and would reach outside them if Zones
        // and ZoneHeights were out of step.
        a.GetLastHeight();
        a.GetParentHeight();
        a.GetLevel();
        // A round adds at most one zone, so more heights than rounds would mean that a buffer has
        // a broken size.
        ASSERT_LE(a.ZoneHeights.size(), 20000u);
    }
}

TEST(ZoneTransition, HasOnlyTheFrontierMembersOfItsType)
{
    CGameCtnZoneTransition transition;
    transition.TransitionType = EZoneTransitionType::TriZone;
    ASSERT_EQ(transition.SetMemberText("FrontierId_0To2", u"Slope"), 0);
    // setting FrontierId_Overlap has no effect, because this member belongs to another TransitionType
    transition.SetMemberText("FrontierId_Overlap", u"Cliff");
    EXPECT_EQ(Member<CMwId>(transition, "FrontierId_0To2"), CMwId("Slope"));
    EXPECT_FALSE(Member<CMwId>(transition, "FrontierId_Overlap").IsAssigned());
    // For a transition of three zones, ReplacementZoneId is taken from FrontierId_0To2. A column
    // compares it with its last frontier to see whether the transition fits.
    transition.UpdateReplacementZoneId();
    EXPECT_EQ(transition.ReplacementZoneId, CMwId("Slope"));
}

TEST(BlockUnitInfo, TakesNoClipOfAnotherClass)
{
    CGameCtnBlockUnitInfo unit;
    unit.SetClip(kUp, MakeClip());
    CGameCtnBlockUnitInfo loaded;
    // Saving accepts the plain CMwNod in place of a clip, but loading has to fail, because the
    // class of the stored object is wrong.
    EXPECT_FALSE(Load(loaded, Save(unit)));
}
