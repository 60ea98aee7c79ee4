/*
 * Tests the edits of clips on small tracks built in memory, then the boxes of triggers, and then
 * clips that go through files. NewBlock and NewTrack build the tracks, and GetTimes reads the keys
 * back, so that one comparison covers a whole block. The tests of files need more around them: one
 * makes maps with a start block, the other restarts a whole installation between saving and
 * loading.
 */
#include "game/media_tracker/clip_edits.h"

#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/blocks/text.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/cameras/camera_game.h"
#include "game/clips/cameras/camera_path.h"
#include "game/media_tracker/clip_files.h"
#include "game/media_tracker/shoot_params.h"
#include "game/media_tracker/trigger_edits.h"
#include "game/replays/replay_merge.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>

namespace {

// Works for blocks that hold a list of keys. Ghosts and game cameras have a StartTime and an
// EndTime instead, which the tests set directly.
template <class Block> CMwNodRef<Block> NewBlock(std::initializer_list<float> times)
{
    const CMwNodRef<Block> block = new Block;
    // Drops any keys that a new block brings along, so that it has exactly the given times. They
    // are not sorted here, so callers list them in ascending order.
    block->Keys.Keys.clear();
    for (const float time : times) block->Keys.Keys.emplace_back().Time = time;
    return block;
}

// Adds the blocks in the order of the arguments, so callers pass them in the order of time.
template <class... Block> CMwNodRef<CGameCtnMediaTrack> NewTrack(const CMwNodRef<Block>&... blocks)
{
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    (track->InsertBlock(track->kNone, *blocks), ...);
    return track;
}

std::vector<float> GetTimes(const CGameCtnMediaBlock& block)
{
    std::vector<float> times;
    for (u32 key = 0; key < block.GetKeyCount(); ++key) times.push_back(block.GetKeyTime(key));
    return times;
}

using CTimes = std::vector<float>;

} // namespace

TEST(ClipEdits, NewBlockEndsAfter3SecondsOrBeforeTheNextBlock)
{
    // The block at 11 cuts the 3 s short and the one at 20 does not. The later times are there for
    // the coarse floats: from 300 on, subtracting the gap of 0.00001 no longer changes the number.
    for (const float next : { 11.f, 20.f, 300.f, 3000.f, 30000.f }) {
        SCOPED_TRACE(next);
        const auto track = NewTrack(NewBlock<CGameCtnMediaBlockTime>({ next, next + 1 }));
        // The late blocks get a start 1 s before them, so 1 s is the expected length for all but
        // 20.
        const float start = next > 100 ? next - 1 : 10;
        const auto block = NewBlock<CGameCtnMediaBlockTime>({ 0, 1 });
        ASSERT_EQ(InsertBlock(*track, *block, start, GetNewBlockEnd(*track, start)), 0u);
        // The tolerance grows with the time, as the spacing of floats does: about 0.03 at 30000.
        EXPECT_NEAR(block->GetEnd() - start, next == 20 ? 3 : 1, next / 1e6f + 2e-5f);
        // Fails if the gap is lost to rounding, since the end would then equal the start of the
        // next block.
        EXPECT_LT(block->GetEnd(), next);
        // Refused twice over: it begins inside the block just inserted and reaches past the start
        // of the next one.
        EXPECT_EQ(InsertBlock(*track, *NewBlock<CGameCtnMediaBlockTime>({ 0, 1 }), start + 0.5f, next + 9),
                  track->kNone);
    }
}

TEST(ClipEdits, InnerKeysSpreadOverANewRange)
{
    const auto track = NewTrack(NewBlock<CGameCtnMediaBlockTime>({ 2.5f, 4 }));
    const auto block = NewBlock<CGameCtnMediaBlockTime>({ 0, 0.5f, 2 });
    // Overlaps the block at 2.5. The refusal must leave the keys at 0, 0.5 and 2, or the next
    // insertion would stretch from wrong times.
    EXPECT_EQ(InsertBlock(*track, *block, 1, 3), track->kNone);
    EXPECT_EQ(InsertBlock(*track, *block, 5, 9), 1u);
    // The middle key was at a quarter of the block, 0.5 of 2, and so goes to 5 + 4 * 0.25 = 6.
    EXPECT_EQ(GetTimes(*block), (CTimes{ 5, 6, 9 }));
}

TEST(ClipEdits, BlocksKeepTheirKeysAndNeighboursInOrder)
{
    const auto path = NewBlock<CGameCtnMediaBlockCameraPath>({ 0, 2, 4 });
    const auto time = NewBlock<CGameCtnMediaBlockTime>({ 5, 6, 8 });
    const auto track = NewTrack(path, time);
    EXPECT_TRUE(SetBlockStart(*track, 0, 1));
    // The inner key of a camera path moves with the start: halfway between 1 and 4 is 2.5.
    EXPECT_EQ(GetTimes(*path), (CTimes{ 1, 2.5f, 4 }));
    // The end may touch the next block, which begins at 5. The check of 4.5 below depends on this
    // new end, since the path ended at 4 before.
    EXPECT_TRUE(SetBlockEnd(*track, 0, 5));
    EXPECT_FALSE(SetBlockEnd(*track, 0, 5.5f)) << "the next one begins";
    EXPECT_FALSE(SetBlockStart(*track, 1, 6.5f)) << "its second key";
    EXPECT_FALSE(SetBlockStart(*track, 1, 4.5f)) << "the one before";
    // Before the inner key at 6, which stays in place in a block that is not a camera path.
    EXPECT_FALSE(SetBlockEnd(*track, 1, 5.5f));
    // Every comparison with NaN is false, so the checks of neighbours and keys would let it pass.
    // Only the test for a valid number stops it.
    EXPECT_FALSE(SetBlockEnd(*track, 1, std::numeric_limits<float>::quiet_NaN()));
    // None of the refused changes may have moved a key.
    EXPECT_EQ(GetTimes(*time), (CTimes{ 5, 6, 8 }));
}

TEST(ClipEdits, FirstKeyCanBeRemovedInSomeKindsOfBlocks)
{
    const auto custom = NewBlock<CGameCtnMediaBlockCameraCustom>({ 0, 1, 2 });
    const CMwNodRef<CGameCtnMediaBlockText> text = new CGameCtnMediaBlockText;
    // The text block has two keys of its own. The third one lies between them, so there is an
    // inner key to remove.
    text->InsertKeyAt(0.5f);
    ASSERT_EQ(text->GetKeyCount(), 3u);
    EXPECT_TRUE(CanRemoveKey(*custom, 0));
    EXPECT_FALSE(CanRemoveKey(*text, 0));
    EXPECT_TRUE(CanRemoveKey(*text, 1));
    RemoveInnerKeys(*custom);
    EXPECT_EQ(GetTimes(*custom), (CTimes{ 0, 2 }));
    // The same key could be removed while there were three. With two left, not even this kind of
    // block gives one up.
    EXPECT_FALSE(CanRemoveKey(*custom, 0));
}

TEST(ClipEdits, NextAndPreviousKeyWrapAround)
{
    const auto block = NewBlock<CGameCtnMediaBlockTime>({ 0, 1, 2 });
    // With a key given, the time is ignored. These two calls go past the last and the first key.
    EXPECT_EQ(GetNextKey(*block, 2, 0), 0u);
    EXPECT_EQ(GetPreviousKey(*block, 0, 0), 2u);
    // Without a selected key the time decides: 1.5 lies between keys 1 and 2.
    EXPECT_EQ(GetNextKey(*block, -1, 1.5f), 2u);
    EXPECT_EQ(GetPreviousKey(*block, -1, 1.5f), 1u);
    // A time exactly on the first key yields that key, not the one after it.
    EXPECT_EQ(GetNextKey(*block, -1, 0), 0u);
    // Outside the keys there is no wrapping: past the end both directions stay at the last key,
    // and before the start at the first one.
    EXPECT_EQ(GetNextKey(*block, -1, 7), 2u);
    EXPECT_EQ(GetPreviousKey(*block, -1, -1), 0u);
}

TEST(ClipEdits, GhostsShowTheSameAfterACut)
{
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    std::vector<CMwNodRef<CGameCtnMediaBlockGhost>> ghosts;
    // The cut at 5 falls inside the first two ghosts and before the third one, which must only
    // shift.
    for (const float start : { 0.f, 2.f, 7.f }) {
        const auto& ghost = ghosts.emplace_back(new CGameCtnMediaBlockGhost);
        ghost->StartTime = start, ghost->EndTime = 20;
        clip->AddTrack(NewTrack(ghost).Get());
    }
    // Computes which moment of its own run each ghost shows at a time of the clip.
    const auto shownAt = [&](float time) {
        CTimes shown;
        for (const auto& ghost : ghosts) shown.push_back(time - ghost->StartTime + ghost->StartOffset);
        return shown;
    };
    // These are 10, 8 and 3. Time 10 becomes 5 after the cut. The second ghost, for example, then
    // starts at 0 with offset 3, and 5 - 0 + 3 is 8 again.
    const CTimes before = shownAt(10);
    CutClipBefore(*clip, 5);
    EXPECT_EQ(shownAt(5), before);
    EXPECT_EQ(ghosts[0]->StartTime, 0);
    EXPECT_EQ(ghosts[2]->StartTime, 2);
    // The old end of 20, less the 5 s cut off.
    EXPECT_EQ(clip->GetBlocksEnd(), 15);
}

TEST(ClipEdits, BeginNewCameraKeepsTheLengthOfTheClip)
{
    const CMwNodRef<CGameCtnMediaBlockCameraGame> camera = new CGameCtnMediaBlockCameraGame;
    camera->EndTime = 10;
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    clip->AddTrack(NewTrack(camera).Get());
    // The first call leaves a camera up to just before 4 and adds one from 4 to 10. The second
    // call splits that one at 7, which makes three.
    for (const float time : { 4.f, 7.f }) BeginNewCamera(*clip, time);
    EXPECT_EQ(clip->Tracks[0]->Blocks.size(), 3u);
    // Exact, because the last camera takes over the former duration as its end.
    EXPECT_EQ(clip->GetDuration(), 10);
}

// Triggers.

TEST(TriggerEdits, BoxesAddOrRemoveTheirCells)
{
    SGameCtnMediaClipTrigger trigger;
    // The corners come in descending order, yet the cells are expected in ascending order.
    ToggleTriggerBox(trigger, { 3, 1, 3 }, { 2, 1, 3 });
    EXPECT_EQ(trigger.Coords, (std::vector<GmNat3>{ { 2, 1, 3 }, { 3, 1, 3 } }));
    // Two of the three cells are set already. The box adds the missing one, and must neither
    // remove those two nor list them twice.
    ToggleTriggerBox(trigger, { 4, 1, 3 }, { 2, 1, 3 });
    EXPECT_EQ(trigger.Coords, (std::vector<GmNat3>{ { 2, 1, 3 }, { 3, 1, 3 }, { 4, 1, 3 } }));
    EXPECT_EQ(trigger.BoxMax, (GmNat3{ 4, 1, 3 }));
    // This time the first corner is a cell of the trigger, and the box takes cells away: 3 and 4
    // go, although most of the box was never set.
    ToggleTriggerBox(trigger, { 3, 1, 3 }, { 9, 2, 3 });
    EXPECT_EQ(trigger.Coords, (std::vector<GmNat3>{ { 2, 1, 3 } }));

    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    for (u32 i = 0; i < 2; ++i) group->AddClip(new CGameCtnMediaClip);
    group->Triggers[0] = trigger;
    // The box holds cell { 2, 1, 3 } of clip 0. Asked on behalf of clip 1, the search finds clip
    // 0. Asked for clip 0 itself, it must skip that clip and finds none.
    EXPECT_EQ(FindOtherClipInBox(*group, 1, { 0, 0, 0 }, { 2, 9, 9 }), 0u);
    EXPECT_EQ(FindOtherClipInBox(*group, 0, { 0, 0, 0 }, { 2, 9, 9 }), group->kNone);

    // The first call sets the reference cell and the other four turn it, which leads back to
    // direction 0.
    for (u32 i = 0; i < 5; ++i) SetOrTurnTriggerReference(trigger, { 2, 1, 3 });
    EXPECT_EQ(trigger.Dir, 0u) << "four turns";
}

// Files of clips.

TEST(ClipFiles, ImportedCamerasKeepTheirPlaceRelativeToTheStart)
{
    SMapEnvironment environment;
    CreateUserFolders();
    // Turns the house into a start block, the place that an intro's positions are relative to.
    environment.House->WayPointType = EWayPointType::Start;
    const auto newMap = [&](const GmNat3& coord, u32 dir) {
        const auto map = environment.NewMap();
        environment.AddBlock(*map, CMwId("House"), coord, dir);
        map->InitChallenge({}, false);
        return map;
    };
    // The starts differ in both cell and direction, so an import that only moves the camera, or
    // only turns it, fails.
    const auto from = newMap({ 2, 2, 3 }, kEast), to = newMap({ 6, 2, 1 }, kSouth);
    // Gives the view of the first camera key in the frame of the map's start block. That must be
    // the same on both maps, while the positions in the world differ.
    const auto seenFromStart = [](const CGameCtnChallenge& map, const CGameCtnMediaClip& clip) {
        const auto& camera = static_cast<CGameCtnMediaBlockCameraCustom&>(*clip.Tracks[0]->Blocks[0]);
        const GmIso4 view = camera.Keys.Keys[0].GetDesc(nullptr, nullptr).Location;
        return GmIso4(view).MultLeftInverse(map.GetFirstStartBlock()->GetLocation(map.Grid->GetCellGeometry()));
    };

    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip, other = new CGameCtnMediaClip;
    const auto camera = NewBlock<CGameCtnMediaBlockCameraCustom>({ 0, 1 });
    // The yaw makes the camera look along no axis, so that the check of the direction means
    // something.
    camera->Keys.Keys[0].Value = { .Pos = { 100, 20, 150 }, .Yaw = 0.5f };
    clip->AddTrack(NewTrack(camera).Get());
    const GmIso4 before = seenFromStart(*from, *clip);

    const auto file = MakeClipForFile(*clip, FindClipOrigin(from.Get(), EMapClip::Intro));
    // One name brings its own extension, in capitals, and is kept. The other has none and gets the
    // usual one, under which it is loaded again.
    for (const char16_t* const name : { u"A.CLIP.KVZ", u"B" }) {
        ASSERT_TRUE(SaveClipFile(*file, *GetClipFile(u"Clips\\", name)));
        const CFastStringInt full = name == std::u16string_view(u"B") ? u"B.Clip.Kvz" : name;
        const auto loaded = LoadClipFile(u"Clips\\", full);
        ASSERT_TRUE(loaded) << ToUtf8(full);
        // Both names share this clip, and the check looks at its first track, which would still be
        // that of the file before.
        other->Tracks.clear();
        for (const auto& track :
             CopyTracksOfFile(static_cast<CGameCtnMediaClip&>(*loaded), FindClipOrigin(to.Get(), EMapClip::Intro)))
            other->AddTrack(track.Get());
        const GmIso4 after = seenFromStart(*to, *other);
        EXPECT_LT(Length(after.Transl - before.Transl), 1e-3f);
        EXPECT_LT(Length(after.GetAxisZ() - before.GetAxisZ()), 1e-3f);
    }
    // The file of an intro has positions relative to the start. The file of a replay's clip may have positions in the
    // world. An intro can be imported as a clip of a replay, and the other way round.
    const std::optional<SClipOrigin> none, start = FindClipOrigin(from.Get(), EMapClip::Intro);
    // Both ways stay on the same map, so the camera must come back to its original position in the
    // world. In the second case no origin is given for the import, and the map has to supply the
    // start.
    for (const bool isOfReplay : { true, false }) {
        const auto made = MakeClipForFile(*clip, isOfReplay ? none : start);
        const auto tracks = CopyTracksOfFile(*made, isOfReplay ? start : none, from.Get());
        const auto& view = static_cast<CGameCtnMediaBlockCameraCustom&>(*tracks[0]->Blocks[0]).Keys.Keys[0].Value;
        EXPECT_LT(Length(view.Pos - camera->Keys.Keys[0].Value.Pos), 1e-3f);
    }
    // This map has no podium, so there is no origin.
    EXPECT_FALSE(FindClipOrigin(to.Get(), EMapClip::Podium));
    EXPECT_FALSE(LoadClipFile(u"Clips\\", u"C.Clip.Kvz"));
}

// Clips and ghosts from files use sounds and skins as they are now, not as they were when the file was saved. Authors
// may change sounds and skins with other programs, so that the former content exists nowhere any more.
TEST(ClipFiles, LoadedFilesUseTheCurrentSoundsAndSkins)
{
    // In the second round the program ends without saving its cache of packs, so the next start
    // has to cope with a cache that knows nothing of the last session.
    for (const bool isKilled : { false, true }) {
        SCOPED_TRACE(isKilled);
        CInstallation program;
        CMwNodRef<CSystemPackManager> packs;
        // Plays one start of the program. The old pack manager goes before the restart, and the
        // files are written while none exists, so the new one meets the changed content only when
        // it starts.
        const auto start = [&](const char* bytes) {
            packs = nullptr;
            for (const char* const name : { "Media/Sounds/Horn.wav", "Skins/Vehicles/Car/Blue.zip" })
                program.Disk.Write(std::string("user/") + name, bytes);
            program.Restart();
            CreateUserFolders();
            packs = new CSystemPackManager;
            packs->SetStdFolders(UserFolders(), kMediaFolder);
            packs->SetCacheFolder(&program->GetUserFolder()->GetOrCreateFolderByPath(u"Cache"), 1000);
            packs->LoadCache();
        };
        // Uses whichever pack manager is current, so the same path gives a description of the new
        // content after the second start.
        const auto describe = [&](const char16_t* path) {
            return &packs->GetPackDescForFid(*program->GetUserFolder()->GetFidByPath(path));
        };
        start("old");
        {
            // This scope releases the clip, the replay and the ghost before the restart. Nothing
            // loaded later can then share nodes with them.
            const CMwNodRef<CGameCtnMediaBlockSound> horn = new CGameCtnMediaBlockSound;
            horn->SoundFile = describe(u"Media\\Sounds\\Horn.wav");
            const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
            clip->AddTrack(NewTrack(horn).Get());
            const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
            // The same ghost goes into a file of its own and into the replay, so that both ways of
            // loading it are covered.
            const CMwNodRef<CGameCtnGhost> ghost = replay->Ghosts.emplace_back(new CGameCtnGhost);
            ghost->Driver.SetSkin(describe(u"Skins\\Vehicles\\Car\\Blue.zip"));
            replay->Clip = clip.Get();
            const auto save = [](const char16_t* name, CMwNod& nod) {
                CSystemFid& file = *UserFolders().FindFid(kReplaysFolder, name, true);
                SResult saved = CSystemArchiveNod::SaveNodToFid(file, nod);
                file.UnlinkNod(); // otherwise the replay would refer to the ghost's file, and not hold the ghost
                return saved;
            };
            ASSERT_TRUE(SaveClipFile(*clip, *GetClipFile(u"", u"A")) && save(u"A.Ghost.Kvz", *ghost) &&
                        save(u"A.Replay.Kvz", *replay));
        }
        if (!isKilled) packs->SaveCache();
        // Same paths, other content: references from the saved files now meet files with another
        // checksum.
        start("made anew");

        std::vector<CMwNodRef<CSystemPackDesc>> ofClip, ofGhost, ofFilm;
        const auto clip = LoadClipFile(u"", u"A.Clip.Kvz"), ghost = LoadClipFile(u"", u"A.Ghost.Kvz");
        ASSERT_TRUE(clip && ghost);
        for (const auto& track : CopyTracksOfFile(static_cast<CGameCtnMediaClip&>(*clip), {}))
            for (const auto& block : track->Blocks) block->CollectFileRefs(ofClip);
        for (const auto& copy : CopyGhostsOfFile(*ghost)) copy->CollectFileRefs(ofGhost);
        // Merging replays is a third way into the files, beside loading a clip and loading a
        // ghost.
        CSystemFid* const films[] = { UserFolders().FindFid(kReplaysFolder, u"A.Replay.Kvz") };
        const auto film = MergeReplays(films);
        ASSERT_TRUE(film) << ToUtf8(film.Why);
        film->CollectFileRefs(ofFilm);

        // Taken after the restart. The lists below compare references, so the loaded nodes must
        // point to these very descriptions, not to others with the same path.
        const CMwNodRef<CSystemPackDesc> horn = describe(u"Media\\Sounds\\Horn.wav"),
                                         skin = describe(u"Skins\\Vehicles\\Car\\Blue.zip");
        // Makes sure that the description itself is of the new content. Otherwise the comparisons
        // below could agree on the old one.
        EXPECT_EQ(horn->Checksum, ComputeSha256("made anew"));
        EXPECT_EQ(ofClip, std::vector{ horn });
        EXPECT_EQ(ofGhost, std::vector{ skin });
        // The order counts: the skin of the ghost comes before the sound of the clip.
        EXPECT_EQ(ofFilm, (std::vector{ skin, horn }));
    }
}
