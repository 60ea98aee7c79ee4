/*
 * Checks how clips are edited and searched as data, without a viewer or a player. The first tests
 * cut, move and sort blocks, tracks and clips and compare them with fixed numbers. The later ones
 * place groups of triggers on a map and compare the results with a plain calculation done cell by
 * cell. Random cells come from generators with fixed seeds, so a failing round can be repeated.
 */
#include "core/class_registry.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip_group.h"
#include "game/clips/trigger_hits.h"
#include "game/map/cells.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// A block that, like some kinds of blocks, can be moved in time only by MoveTo, not by ShiftBy.
class CTestText : public CGameCtnMediaBlockRange<> {
    void ShiftBy(float) override {}
};

template <class T = CTestText> CMwNodRef<T> MakeBlock(float start, float end)
{
    const CMwNodRef<T> block = new T;
    block->StartTime = start;
    block->EndTime = end;
    return block;
}

CMwNodRef<CGameCtnMediaTrack> MakeTrack(std::initializer_list<CMwNodRef<CGameCtnMediaBlock>> blocks)
{
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    for (const auto& block : blocks) track->InsertBlock(CGameCtnMediaTrack::kNone, *block);
    return track;
}

std::vector<std::pair<float, float>> GetTimes(const CGameCtnMediaTrack& track)
{
    std::vector<std::pair<float, float>> times;
    for (const auto& block : track.Blocks) times.emplace_back(block->GetStart(), block->GetEnd());
    return times;
}
using CTimes = std::vector<std::pair<float, float>>;

} // namespace

TEST(MediaTrack, CropsShiftsAndExtends)
{
    const auto track = MakeTrack({ MakeBlock(0, 1).Get(), MakeBlock(1, 3).Get(), MakeBlock(4, 9).Get() });
    // The first block ends before 2 and goes, { 1, 3 } is cut to { 2, 3 }, and { 4, 9 } to { 4, 5
    // }.
    track->CropBlocksToRange(2, 5);
    EXPECT_EQ(GetTimes(*track), (CTimes{ { 2, 3 }, { 4, 5 } }));
    // ShiftBy does nothing for these blocks, so the track has to move them with MoveTo.
    track->ShiftBlocks(30);
    EXPECT_EQ(GetTimes(*track), (CTimes{ { 32, 33 }, { 34, 35 } }));
    track->ExtendLastBlockTo(40);
    // An end before the present one is ignored: the last block stays at 40 and is not shortened.
    track->ExtendLastBlockTo(20);
    EXPECT_EQ(GetTimes(*track), (CTimes{ { 32, 33 }, { 34, 40 } }));
    // The track has two blocks, so index 2 is out of range and nothing is removed.
    track->RemoveBlock(2);
    EXPECT_EQ(track->Blocks.size(), 2u);

    // The end of a block still belongs to it, while 33.5 lies in the gap between 33 and 34.
    EXPECT_EQ(track->FindBlockAt(33), 0u);
    EXPECT_EQ(track->FindBlockAt(33.5f), CGameCtnMediaTrack::kNone);
    // The block that starts exactly at 32 does not count as being after 32.
    EXPECT_EQ(track->FindBlockAfter(32), 1u);
    EXPECT_TRUE(track->CanExtendBlockTo(0, 33.5f));
    EXPECT_FALSE(track->CanExtendBlockTo(0, 33.05f)) << "so near to a key";
    EXPECT_FALSE(track->CanExtendBlockTo(0, 34.5f)) << "over the next block";
}

TEST(MediaBlock, KeysKeepTheirValuesWhenCut)
{
    const CMwNodRef<CGameCtnMediaBlockTime> block = new CGameCtnMediaBlockTime;
    EXPECT_EQ(block->GetStart(), 0);
    EXPECT_EQ(block->GetEnd(), 1);
    // Without keys, the index of the last key wraps around to the largest u32, and the range check
    // in SetTime rejects it.
    block->SetEnd(5);
    EXPECT_EQ(block->GetEnd(), 1) << "without keys";
    // Cropping reports success but adds no keys, because CropKeys returns early for an empty list.
    EXPECT_TRUE(block->CropToRange(0.5f, 2));
    EXPECT_EQ(block->GetKeyCount(), 0u);

    block->Keys.Keys = { { 0, 0 }, { 10, 10 } };
    // Both old keys lie outside of 2 to 6. Their values at the cuts are read before they are
    // erased, which leaves the keys { 2, 2 } and { 6, 6 }, and halfway between them the value is
    // still 4.
    EXPECT_TRUE(block->CropToRange(2, 6));
    EXPECT_EQ(block->GetKeyCount(), 2u);
    EXPECT_EQ(block->GetKeyAt(4).TimeValue, 4);
    // SetTime ignores a time that is not a valid number, so the keys stay in order.
    block->SetStart(NAN);
    EXPECT_EQ(block->GetStart(), 2);
    EXPECT_EQ(block->GetEnd(), 6);

    // The new key takes the value that the block had at 3, so inserting it does not change the
    // curve.
    EXPECT_EQ(block->InsertKeyAt(3), 1);
    EXPECT_EQ(block->Keys.Keys[1].TimeValue, 3);
    // The keys at 2, 3 and 6 move by 28 to 30, 31 and 34. The time 32 is a third of the way from
    // value 3 to value 6, which gives 4.
    block->MoveTo(30);
    EXPECT_EQ(block->GetKeyAt(32).TimeValue, 4);
    // The key added at 50 repeats the last value, so the block holds 6 from 34 on.
    block->ExtendTo(50);
    EXPECT_EQ(block->GetKeyAt(45).TimeValue, 6);
}

TEST(MediaClip, SortsItsTracksByTheirKind)
{
    // The reference keeps the new node alive until the track holds it. The cast needs an id of a
    // block class.
    const auto make = [](u32 classId) {
        const CMwNodRef<CMwNod> block = CreateNodByClassId(classId);
        return MakeTrack({ static_cast<CGameCtnMediaBlock*>(block.Get()) });
    };
    const auto ghost = make(ClassIdOf<CGameCtnMediaBlockGhost>), camera = make(ClassIdOf<CGameCtnMediaBlockCameraGame>),
               time = make(ClassIdOf<CGameCtnMediaBlockTime>), own = MakeTrack({ MakeBlock(0, 7).Get() }),
               camera2 = make(ClassIdOf<CGameCtnMediaBlockCameraGame>);
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    for (const auto& track : { ghost, camera, time, own }) clip->AddTrack(track.Get());
    // The result is the place of the new track after sorting. It comes behind the camera track
    // that was there before.
    EXPECT_EQ(clip->AddTrackSorted(camera2.Get()), 2u);
    EXPECT_EQ(clip->Tracks, (CFastBuffer<CMwNodRef<CGameCtnMediaTrack>>{ time, camera, camera2, own, ghost }));
    // The longest track decides, here the one with the block from 0 to 7, until StopTime sets a
    // shorter limit.
    EXPECT_EQ(clip->GetDuration(), 7);
    clip->StopTime = 3;
    EXPECT_EQ(clip->GetDuration(), 3);
    EXPECT_TRUE(clip->HasCameraBlock());
    EXPECT_EQ(clip->AddTrack(nullptr), CGameCtnMediaClip::kNone);
}

TEST(MediaClipGroup, KeepsItsMainClipWhileOthersGo)
{
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    for (u32 i = 0; i < 5; ++i) {
        EXPECT_EQ(group->AddClip(new CGameCtnMediaClip), i);
        if (i < 4) group->Clips[i]->AddTrack(new CGameCtnMediaTrack); // the last clip is still new
    }
    group->ExcludedClipIndex = 2;
    // The old clips 1 to 4 move down by one, and the excluded index has to follow its clip from 2
    // to 1. Of the others, index 3 has no tracks and is passed over, so the search finds index 2.
    group->RemoveClip(0);
    EXPECT_EQ(group->ExcludedClipIndex, 1u);
    EXPECT_EQ(group->FindTriggeredClip({}), 2u) << "the last that starts anywhere";
    group->RemoveClip(2);
    EXPECT_EQ(group->FindTriggeredClip({}), 0u);
    // This removes the excluded clip itself, so no index may remain that would point to another
    // clip.
    group->RemoveClip(1);
    EXPECT_EQ(group->ExcludedClipIndex, CGameCtnMediaClipGroup::kNone);
}

namespace {

// A block that only holds a point of the scene. The point shows how the contents of its clip were moved and turned.
class CTestPoint : public CGameCtnMediaBlock {
public:
    void TransformPositions(const SMediaPlacement& place) override
    {
        Point.MultIso4(BuildLocation(place.Position, place.Angles, place.RotatesFirst));
    }
    GmVec3 Point;
};

} // namespace

// When a macroblock is placed in another direction, its trigger cells turn. The contents of a clip turn with them if
// its trigger has a reference cell.
TEST(MediaClipGroup, TriggersTurnWithTheirMacroblock)
{
    // Three different sizes, so that a mix-up of two axes shows in the results.
    constexpr GmNat3 kSize{ 7, 5, 9 };
    std::mt19937 random(7);
    const auto pick = [&] { return GmNat3{ u32(random() % 7), u32(random() % 5), u32(random() % 9) }; };
    for (u32 round = 0; round < 16; ++round) {
        // Sixteen rounds cover the four directions, each with and without mirroring, twice.
        const u32 dir = round % 4;
        const bool isMirrored = round % 8 >= 4;
        const GmNat3 moved{ 3, 1, 2 };
        const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
        std::vector<std::vector<GmNat3>> cells(3);
        for (auto& list : cells) {
            SGameCtnMediaClipTrigger& trigger = group->Triggers[group->AddClip(new CGameCtnMediaClip)];
            for (u32 i = 0; i < 20; ++i) trigger.Coords.push_back(pick());
            trigger.UpdateBox();
            // Copied before the transformation, because the expected results are worked out from
            // the original cells.
            list = trigger.Coords;
        }
        // A point a quarter of a cell north of the centre of its cell.
        const CMwNodRef<CTestPoint> point = new CTestPoint;
        const GmNat3 pointCell = pick();
        point->Point = GetBlockCellCenter(pointCell, 32, 8) + GmVec3{ 0, 0, 8 };
        group->Clips[0]->AddTrack(MakeTrack({ point.Get() }).Get());
        // Only clip 0 gets a reference cell, so its contents turn. The cell is random, and the
        // expected position of the point does not depend on it.
        group->Triggers[0].Coord = pick();

        group->TransformTriggers({ moved, dir, kSize, isMirrored }, 32, 8);
        // Mirrors first, then makes `dir` quarter turns, then moves. In direction 1, the cell { 1,
        // 0, 2 } becomes { 9 - 1 - 2, 0, 1 } = { 6, 0, 1 } and ends at { 9, 1, 3 }.
        const auto turn = [&](GmNat3 cell) {
            if (isMirrored) cell.x = 6 - cell.x;
            // `length` is the size along z before each turn. It alternates between 9 and 7, since
            // a quarter turn swaps the two sides.
            for (u32 i = 0, length = kSize.z; i < dir; ++i, length = length == kSize.z ? kSize.x : kSize.z)
                cell = { length - 1 - cell.z, cell.y, cell.x };
            return GmNat3{ cell.x + 3, cell.y + 1, cell.z + 2 };
        };
        for (u32 i = 0; i < 200; ++i) {
            const GmNat3 cell = pick();
            u32 expected = CGameCtnMediaClipGroup::kNone;
            // Counts down, so the clip with the lowest index wins where triggers overlap.
            for (u32 clip = 3; clip-- > 0;)
                if (FindCell(cells[clip], cell) != kNoDir) expected = clip;
            EXPECT_EQ(group->FindTriggeredClip(turn(cell)), expected);
        }
        if (isMirrored) continue;
        // Where the offset of 8 to the north points after 0 to 3 quarter turns, in agreement with
        // `turn`, which makes a step along +z one along -x.
        constexpr GmVec3 kNorths[] = { { 0, 0, 8 }, { -8, 0, 0 }, { 0, 0, -8 }, { 8, 0, 0 } };
        const GmVec3 expected = GetBlockCellCenter(turn(pointCell), 32, 8) + kNorths[dir];
        EXPECT_NEAR(point->Point.x, expected.x, 0.01f);
        EXPECT_NEAR(point->Point.y, expected.y, 0.01f);
        EXPECT_NEAR(point->Point.z, expected.z, 0.01f);
    }
}

TEST(MediaClipGroup, MovesTriggersAndBlocksWithTheMap)
{
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    for (const bool hasReferenceCell : { false, true }) {
        const CMwNodRef<CTestPoint> point = new CTestPoint;
        point->Point = { 100, 10, 100 };
        const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
        clip->AddTrack(MakeTrack({ point.Get() }).Get());
        SGameCtnMediaClipTrigger& trigger = group->Triggers[group->AddClip(clip.Get())];
        trigger.Coords = { { 5, 3, 5 } };
        if (hasReferenceCell) trigger.Coord = { 5, 3, 5 };
    }
    group->MoveWithMap({ 2, 1, 2 }, 64, 8);
    // The move is 2 * 64 along x and z and 1 * 8 along y, so { 100, 10, 100 } becomes { 228, 18,
    // 228 }. Unlike turning, it applies with and without a reference cell.
    for (u32 i = 0; i < 2; ++i) {
        const GmVec3 shown = static_cast<CTestPoint&>(*group->Clips[i]->Tracks[0]->Blocks[0]).Point;
        EXPECT_LT(Length(shown - GmVec3{ 228, 18, 228 }), 0.01f) << i;
        EXPECT_EQ(group->Triggers[i].Coords[0], (GmNat3{ 7, 4, 7 }));
    }
}

TEST(MediaTriggerHits, EqualTheResultsOfASimpleSearch)
{
    constexpr GmNat3 kMapSize{ 16, 4, 16 };
    const SCellGeometry grid;
    std::mt19937 random(11);
    const auto pick = [&] { return GmNat3{ u32(random() % 16), u32(random() % 4), u32(random() % 16) }; };
    for (u32 round = 0; round < 20; ++round) {
        std::vector<SGameCtnMediaClipTrigger> triggers(8);
        for (auto& trigger : triggers) {
            for (u32 i = 0; i < 40; ++i) trigger.Coords.push_back(pick());
            trigger.UpdateBox();
        }
        // An excluded index of 8 matches none of the eight triggers. In odd rounds, points outside
        // of the triggers belong to clip 8, in even rounds to no clip.
        const u32 excluded = round % 9, elsewhere = round % 2 ? 8 : kNoTriggeredClip;
        std::vector<SMediaPathPoint> path;
        std::vector<SMediaTriggerHit> expected;
        for (u32 i = 0; i < 300; ++i) {
            const GmNat3 cell = pick();
            path.push_back({ float(i), grid.CellCenterToWorld(cell) });
            u32 clip = 0;
            while (clip < triggers.size() && (clip == excluded || !triggers[clip].Contains(cell))) ++clip;
            if (clip == triggers.size()) clip = elsewhere;
            // A hit is recorded only when the clip differs from that of the last hit. Points
            // without a clip are skipped, so the clips 3, none, 3, 5 give hits for 3 and 5 only.
            if (clip != kNoTriggeredClip && (expected.empty() || expected.back().Clip != clip))
                expected.push_back({ float(i), clip });
        }
        // Makes sure that the comparison below does not pass on nearly empty lists.
        EXPECT_GT(expected.size(), 10u);
        EXPECT_EQ(FindTriggerHits(triggers, path, grid, kMapSize, excluded, elsewhere), expected);
    }
}
