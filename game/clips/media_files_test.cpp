/*
 * Checks which bytes saving produces, and that clips, tracks, groups and blocks load from several
 * file layouts. Most tests write a file by hand as 32-bit words: the id of a chunk, its content,
 * further chunks and at last kEnd. They load it into an object and compare the members with the
 * numbers in the words. Some files have invalid content, such as a missing clip or a NaN, and must
 * make the load fail.
 */
#include "core/class_registry.h"
#include "game/clips/block_kinds.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip_group.h"
#include "game/replays/race_ghost.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(MediaFiles, NewClipGroupsKeepTheirFileLayout)
{
    // An empty group consists of two chunks. 0x0307A003 holds an empty list of clips and no
    // triggers, 0x0307A004 the index of the excluded clip, where FF FF FF FF means none. The end
    // mark 0xFACADE01 follows. Numbers are stored with their lowest byte first, so any change of
    // these bytes changes the format of new files.
    EXPECT_EQ(
        ToHex(Save(*CMwNodRef(new CGameCtnMediaClipGroup))),
        ToHex(Hex("03 A0 07 03 0A 00 00 00 00 00 00 00 00 00 00 00 04 A0 07 03 50 49 4B 53 04 00 00 00 FF FF FF FF "
                  "01 DE CA FA")));
}

// Each class of blocks needs a row in the list of kinds, otherwise the editor has no name and no panel for them. Each
// kind needs a class, because files with a block of an unknown class do not load.
TEST(MediaFiles, EachBlockClassHasAKindAndCanBeLoaded)
{
    // Classes whose names start with CTest are skipped, because they exist for tests only and need
    // no row in the list.
    for (const CMwClassInfo* const info : CollectCreatableClasses(CGameCtnMediaBlock::ClassInfo))
        if (!std::string_view(info->Name).starts_with("CTest"))
            EXPECT_EQ(GetMediaBlockKind(info->ClassId).ClassId, info->ClassId) << info->Name;
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        // this class is only a base, and has no blocks
        if (kind.ClassId == ClassIdOf<CGameCtnMediaBlockTriangles>) continue;
        const CMwNodRef<CMwNod> block = CreateNodByClassId(kind.ClassId);
        ASSERT_TRUE(block) << std::hex << kind.ClassId;
        block->OnCreate();
        const std::vector<u8> file = SaveFile(*block);
        const CMwNodRef<CMwNod> loaded = LoadFile(file, kind.ClassId);
        ASSERT_TRUE(loaded) << block->GetClassInfo().Name;
        // Saving the loaded copy again must give the same bytes. This finds members that are
        // written but read back differently, though not members that are missing from the file
        // altogether.
        EXPECT_EQ(ToHex(SaveFile(*loaded)), ToHex(file));
    }
}

namespace {

// kEnd closes the chunks of one object, so a file with nested objects has several. kNothing takes
// the place of an object, an index or a coordinate that is absent.
constexpr u32 kEnd = 0xFACADE01, kNothing = 0xFFFFFFFF;

// Returns the bytes of a file that consists of `words`. Texts in it have four letters, which make one word.
std::vector<u8> Words(std::initializer_list<u32> words)
{
    // The words are copied as they lie in memory, which matches the files only on a machine that
    // stores the lowest byte first.
    const auto* const bytes = reinterpret_cast<const u8*>(words.begin());
    return { bytes, bytes + words.size() * sizeof(u32) };
}
// 'T' is in the lowest byte, so the word 0x74786554 is stored as the letters T, e, x, t in this
// order. A text in a file has its length before it, hence the pairs `4, kText`.
constexpr u32 kText = 'T' | 'e' << 8 | 'x' << 16 | 't' << 24;
constexpr u32 F(float value) { return std::bit_cast<u32>(value); }

// The words of a list with one object of the class `classId`. The object has no chunks.
#define ONE(classId) 10, 1, 1, classId, kEnd

} // namespace

TEST(MediaFiles, OldTrackLayoutsAreRead)
{
    // The same chunks can occur under two class ids, and both must lead to the same track.
    for (const u32 id : { 0x03078000u, 0x24060000u })
        for (const u32 version : { 0, 1 }) {
            SCOPED_TRACE(id | version);
            const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
            std::vector<u8> file = Words({ id | version, 4, kText, ONE(ClassIdOf<CGameCtnMediaBlockTime>) });
            // Version 1 has one more word after the blocks. It must be consumed although nothing
            // here depends on its value; otherwise the 7 would be taken for the id of the next
            // chunk.
            for (const u8 byte : version == 1 ? Words({ 7 }) : Words({})) file.push_back(byte);
            // Chunks 2 and 3 carry one flag each. Both are set, so the track must end up with
            // IsKeepPlaying and IsReadOnly.
            for (const u8 byte : Words({ id | 2, 1, id | 3, 1, kEnd })) file.push_back(byte);
            EXPECT_TRUE(Load(*track, file));
            EXPECT_EQ(track->Name, u"Text");
            ASSERT_EQ(track->Blocks.size(), 1u);
            EXPECT_TRUE(track->Blocks[0]->IsKindOf(ClassIdOf<CGameCtnMediaBlockTime>));
            EXPECT_TRUE(track->IsKeepPlaying && track->IsReadOnly);
        }
    // Tracks of these two classes store a single ghost instead of a list of blocks. Loading turns
    // it into a block for ghosts, even if the file has no ghost.
    for (const u32 id : { 0x0307B000u, 0x24061000u }) {
        const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
        EXPECT_TRUE(Load(*track, Words({ id, kNothing, kEnd })));
        ASSERT_EQ(track->Blocks.size(), 1u);
        EXPECT_TRUE(track->Blocks[0]->IsKindOf(ClassIdOf<CGameCtnMediaBlockGhost>));
        EXPECT_TRUE(track->IsReadOnly);

        const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
        ghost->Driver.Nickname = u"Ann";
        // The two samples are 7500 ms apart, from which the end of the block at 7.5 seconds
        // follows.
        for (const u32 time : { 0, 7500 }) ghost->AppendSample(time, {});
        std::vector<u8> file = Words({ id, 1, ClassIdOf<CGameCtnGhost> });
        for (const u8 byte : Save(*ghost)) file.push_back(byte);
        for (const u8 byte : Words({ kEnd })) file.push_back(byte);
        // The track still has the block without a ghost from the first load. Block 0 must show the
        // new ghost afterwards.
        ASSERT_TRUE(Load(*track, file));
        EXPECT_EQ(track->Name, u"Ghost:Ann");
        EXPECT_FLOAT_EQ(track->Blocks[0]->GetEnd(), 7.5f);
    }
}

TEST(MediaFiles, OldClipLayoutsAreRead)
{
    constexpr u32 kClip = ClassIdOf<CGameCtnMediaClip>;
    // Version 0 has only the tracks, version 1 adds a name, and version 2 adds one more word. In
    // the last file, further chunks follow that of version 3, and they must not disturb the tracks
    // or the name.
    const std::vector<u8> files[] = {
        Words({ kClip | 0, ONE(ClassIdOf<CGameCtnMediaTrack>), kEnd }),
        Words({ kClip | 1, ONE(ClassIdOf<CGameCtnMediaTrack>), 4, kText, kEnd }),
        Words({ kClip | 2, ONE(ClassIdOf<CGameCtnMediaTrack>), 4, kText, 7, kEnd }),
        Words({ kClip | 3, ONE(ClassIdOf<CGameCtnMediaTrack>), 4, kText, kClip | 4, kNothing, kClip | 6, 3, kNothing,
                kEnd }),
    };
    for (const std::vector<u8>& file : files) {
        SCOPED_TRACE(ToHex(file));
        const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
        EXPECT_TRUE(Load(*clip, file));
        EXPECT_EQ(clip->Tracks.size(), 1u);
        // Only the first file has no name. The comparison of addresses works because `file` refers
        // to the element of the array itself.
        EXPECT_EQ(clip->Name, &file == &files[0] ? u"" : u"Text");
    }
}

TEST(MediaFiles, OldClipGroupLayoutsAreRead)
{
    constexpr u32 kGroup = ClassIdOf<CGameCtnMediaClipGroup>;
    constexpr GmNat3 kNoCoord{ kNothing, kNothing, kNothing };
    // The oldest layout gives a trigger just one cell. The next one stores a count before the
    // cells, here 2 for (9, 9, 9) and (5, 6, 7). The last one adds a coordinate and a direction,
    // here (1, 2, 3) and 1. `kGroup - 0x1000` is the class of the clips.
    const struct {
        std::vector<u8> File;
        u32 Cells;
        GmNat3 Coord;
        u32 Dir;
    } cases[] = {
        { Words({ kGroup | 0, ONE(kGroup - 0x1000), 1, 5, 6, 7, kEnd }), 1, kNoCoord, 0 },
        { Words({ kGroup | 1, ONE(kGroup - 0x1000), 1, 2, 9, 9, 9, 5, 6, 7, kEnd }), 2, {}, 0 },
        { Words({ kGroup | 2, ONE(kGroup - 0x1000), 1, 2, 9, 9, 9, 5, 6, 7, 1, 2, 3, 1, kEnd }), 2, { 1, 2, 3 }, 1 },
    };
    for (const auto& [file, cells, coord, dir] : cases) {
        SCOPED_TRACE(ToHex(file));
        const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
        ASSERT_TRUE(Load(*group, file));
        ASSERT_EQ(group->Triggers.size(), 1u);
        EXPECT_EQ(group->Triggers[0].Coords.size(), cells);
        EXPECT_EQ(group->Triggers[0].Coord, coord);
        EXPECT_EQ(group->Triggers[0].Dir, dir);
        // Cell (5, 6, 7) belongs to the trigger in each of the cases. Its neighbour differs in one
        // number and must not trigger anything.
        EXPECT_EQ(group->FindTriggeredClip({ 5, 6, 7 }), 0u);
        EXPECT_EQ(group->FindTriggeredClip({ 5, 6, 8 }), CGameCtnMediaClipGroup::kNone);
    }
}

TEST(MediaFiles, GroupsHaveATriggerForEachClip)
{
    constexpr u32 kGroup = ClassIdOf<CGameCtnMediaClipGroup>;
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    // The file has one clip but no triggers, and excludes clip 3, which does not exist. Loading
    // must add a trigger and drop the index, because FindTriggerHits reads `Triggers[i]` for the
    // clips of a group by their number.
    ASSERT_TRUE(
        Load(*group, Words({ kGroup | 3, ONE(ClassIdOf<CGameCtnMediaClip>), 0, kGroup | 4, 0x534B4950, 4, 3, kEnd })));
    EXPECT_EQ(group->Triggers.size(), 1u);
    EXPECT_EQ(group->ExcludedClipIndex, CGameCtnMediaClipGroup::kNone);
    EXPECT_FALSE(Load(*group, Words({ kGroup | 3, 10, 1, kNothing, 0, kEnd }))) << "a clip is missing";
    EXPECT_FALSE(Load(*group, Words({ kGroup | 3, ONE(ClassIdOf<CGameCtnMediaTrack>), 0, kEnd }))) << "no clip";
}

TEST(MediaFiles, OldGameCameraLayoutsAreRead)
{
    constexpr u32 kCamera = ClassIdOf<CGameCtnMediaBlockCameraGame>;
    // The first two files choose the camera by the index 1, the other two by the name "Text".
    // Files 1 and 3 also end with the number of a ghost, 4. File 2 has a second text in that
    // place.
    const std::vector<u8> files[] = {
        Words({ kCamera | 0, F(2), F(3), 1, kEnd }),
        Words({ kCamera | 1, F(2), F(3), 1, 4, kEnd }),
        Words({ kCamera | 2, F(2), F(3), 3, 0x40000000, 4, kText, 0x40000000, 4, kText, kEnd }),
        Words({ kCamera | 3, F(2), F(3), 3, 0x40000000, 4, kText, 4, kEnd }),
    };
    for (const std::vector<u8>& file : files) {
        SCOPED_TRACE(ToHex(file));
        const CMwNodRef<CMwNod> camera = CreateNodByClassId(kCamera);
        ASSERT_TRUE(Load(*camera, file));
        EXPECT_EQ(Member<float>(*camera, "Start"), 2);
        EXPECT_EQ(Member<float>(*camera, "End"), 3);
        EXPECT_EQ(Member<CMwId>(*camera, "GameCamId"), CMwId(&file < &files[2] ? "<Default>" : "Text"));
        // The remainder is 1 for files 1 and 3, which store the ghost 4. The others leave the
        // number at 0.
        EXPECT_EQ(Member<u32>(*camera, "GhostId"), (&file - files) % 2 ? 4u : 0u);
        // The index of a camera is saved, too, as long as no clip player has replaced it by a name.
        const std::vector<u8> saved = Save(*camera), index = Words({ kCamera | 1, F(2), F(3), 1 });
        // The search looks for a whole chunk 1 with the same times and the index 1. It must be
        // found for the files with an index, and must be absent for those with a name.
        EXPECT_EQ(!std::ranges::search(saved, index).empty(), &file < &files[2]);
    }
}

// A track from a file holds each block only once. Otherwise, a small file could make a clip of any size.
TEST(MediaFiles, TracksLoadRepeatedBlocksOnlyOnce)
{
    constexpr u32 kTrack = ClassIdOf<CGameCtnMediaTrack>;
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    // The list announces three entries. The first one contains object 1 in full, the other two
    // only repeat its number.
    ASSERT_TRUE(Load(
        *track, Words({ kTrack | 1, 4, kText, 10, 3, 1, ClassIdOf<CGameCtnMediaBlockTime>, kEnd, 1, 1, 0, kEnd })));
    EXPECT_EQ(track->Blocks.size(), 1u);
}

// A CGameCtnMediaBlockTimeSpeed sets the speed of its clip. So its file is refused if the time or the speed of a key is
// NaN.
TEST(MediaFiles, SpeedKeysWithInvalidNumbersAreRefused)
{
    // 0x7FC00000 is the bit pattern of a NaN. It is written as a word, so no conversion of a float
    // can change it.
    constexpr u32 kSpeed = 0x03085000, kNoNumber = 0x7FC00000;
    const CMwNodRef<CGameCtnMediaBlockTimeSpeed> block = new CGameCtnMediaBlockTimeSpeed;
    EXPECT_TRUE(Load(*block, Words({ kSpeed, 1, F(0), F(2), kEnd })));
    EXPECT_FALSE(Load(*block, Words({ kSpeed, 1, kNoNumber, F(2), kEnd })));
    EXPECT_FALSE(Load(*block, Words({ kSpeed, 1, F(0), kNoNumber, kEnd })));
    // The count promises 268435456 keys, but the file has data for one. The load must fail instead
    // of filling up the rest.
    EXPECT_FALSE(Load(*block, Words({ kSpeed, 0x10000000, F(0), F(2), kEnd })));
}
