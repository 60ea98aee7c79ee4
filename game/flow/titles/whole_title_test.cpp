// A title as its player has it, also after the program has been started again.
#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/scoped_value.h"
#include "game/application/drova_sphere.h"
#include "game/application/maps/load.h"
#include "game/application/menu_sounds.h"
#include "game/application/settings.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/blocks/depth_of_field.h"
#include "game/clips/blocks/music_effect.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/blocks/stereo.h"
#include "game/clips/blocks/time.h"
#include "game/clips/blocks/tone_mapping.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/clip_group.h"
#include "game/clips/tracker_context.h"
#include "game/flow/quick_save.h"
#include "game/flow/titles/compute_shadows.h"
#include "game/flow/titles/install.h"
#include "game/flow/titles/load.h"
#include "game/local_game.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/selection/off_zone.h"
#include "game/map_editor/tools/tools.h"
#include "game/map_editor/traffic/traffic_preview.h"
#include "game/media_tracker/editor.h"
#include "game/media_tracker/shoot_params.h"
#include "game/online/server_info.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/replays/replay_record.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "game/session/network.h"
#include "game/session/rounds/map_file.h"
#include "hms/lightmap/cache/container.h"
#include "hms/lightmap/light_map.h"
#include "hms/physics/coll_zone.h"
#include "platform/files.h"
#include "plug/container/file_zip.h"
#include "plug/skin/game_skin.h"
#include "plug/sound/audio_balance.h"
#include "plug/sound/file_wav.h"
#include "plug/sound/sound_multi.h"
#include "plug/traffic/spline_3d.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/super_sample.h"
#include "scene/pocs/camera.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/map_editor_screen.h"
#include "tests/plain_codec.h"
#include "tests/played_clip.h"
#include "tests/recording_renderer.h"
#include "tests/short_race.h"
#include "tests/title_game.h"
#include "tests/video_viewport.h"
#include "tests/web_server.h"

#include <gtest/gtest.h>

namespace {

// The core of a title about races.
class CRacingCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CShortRace; }
    // The save comes after the usual loop and before the result is passed on, so whoever waits for
    // this routine finds the replay already written. The result itself is not changed by the save.
    CMwRoutineOf<CGameFlow::SPlayed> LocalLoopAfterPlay(CGameFlow& flow) override
    {
        // The qualified name calls the version of CGameFlow itself and bypasses virtual dispatch,
        // even if the flow is of a derived class that overrides this method.
        const CGameFlow::SPlayed played = co_await flow.CGameFlow::LocalLoopAfterPlay();
        if (SavesBestRuns) co_await QuickSavePlayerBestGhost(flow.App, false, false);
        co_return played;
    }
    // The puzzle test switches this between its races, to compare solutions that the player saves
    // with those that the best run brings along. The other tests leave it on.
    bool SavesBestRuns = true;
};

// The tests share one pattern. They first write maps and settings into Environment, then call Open
// to start the program and Launch to load the title, and then act through menus, keys and dialogs.
// Pages, Dialogs and OnCreate have to be set before Open. Calling Open a second time gives a new
// program on the same disk, which is how tests look at what was really stored.
struct WholeTitle : testing::Test, STitleGame {
    WholeTitle() : STitleGame(new CRacingCore) {}

    // Returns false if the first page does not come in time, for example because a question about
    // unsaved changes is still open. A test that expects success therefore also checks that the
    // editor sees nothing to lose.
    bool LeaveEditor()
    {
        static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod()).Press(EMapAction::Menu);
        return RunUntil([&] { return GetPage() == "FrameMain"; });
    }
    // Drives on a map, in a car that can be seen. `prepare` changes the map before it is saved.
    void DriveOnOasis(const std::function<void(CGameCtnChallenge&)>& prepare = [](auto&) {})
    {
        // Both models have to be in place before the program opens and builds a car from them.
        Car->PhyModel = new STestCarModel;
        Car->VisModel = new CPlugVehicleVisModel;
        const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"Oasis");
        prepare(*map);
        // SaveRaceMap has already written the map once. It is written again here, because the
        // changes that `prepare` makes would otherwise exist in memory only.
        CSystemArchiveNod::SaveNodToFile(u"Maps\\Oasis.Map.Kvz", *map, Environment.Files->GetUserFolder());
        Open();
        ASSERT_TRUE(Launch()) << GetState();
        ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
        ASSERT_TRUE(Drive()) << GetState();
    }
    void ChooseReplay(const char16_t* replay, const char* button)
    {
        // After a race or a film the game may still be on its way back, so the menus are awaited
        // before a replay is chosen.
        ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, replay);
        ASSERT_TRUE(file) << ToUtf8(replay);
        Game->Menus->ChosenReplays = { &ReplayRecordInfos().GetOrCreateReplayInfo(*file, false) };
        Choose(EMenuResult::WatchReplays);
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        // The button must be named in the text of Dialogs. Tests therefore add
        // FrameDialogViewReplay2 with the buttons they need before the program opens.
        Answer(Game->Menus->Dialogs, button);
    }
    static CMwNodRef<CPlugFileImg> NewImage(u32 side)
    {
        const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
        // A pixel takes four bytes, so an image with a side of 4 has 64 bytes. The vector fills
        // them with zeros, which is enough where only the presence of a picture matters.
        image->SetPixels({ EPlugImgFormat::Bgra, 4, side, side }, std::vector<u8>(4 * side * side));
        return image;
    }
    // Stores a light map for a map, as if a renderer had computed it. Returns the name of the light map's file.
    CFastStringInt StoreLight(const char16_t* path)
    {
        // The title has to be current before the map is loaded, because the map is built from the
        // title's blocks.
        MakeTitleCurrent(*Game, Title);
        CSystemFid* const file = CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(path);
        // The map is started only to learn its light map key and receivers. MayCompute is off, so
        // that the start does not try to compute the light that this method is about to store.
        CMwRoutine start =
            StartChallengeMinimal(*Game, LoadChallengeQuietly(*Game, file).Map, false, { .MayCompute = false });
        while (start.Resume()) Frame();
        const CMwNodRef<CHmsLightMap> light = SetLightMapCacheLocation(*Game, *Game->GetChallenge());
        const CMwNodRef<CHmsLightMapCache> description = new CHmsLightMapCache;
        // Key, parameters and receivers are copied from the map's own light map. A stored light
        // map is found and accepted later only if its description matches the map.
        description->Fill(light->MapKey, light->Param, EHmsLightMapQuality::Default,
                          light->Receivers.CopyListAs<SHmsLightMapReceiver>());
        description->Mapping.Atlas = { 4, 4 };
        description->Mapping.Entries.resize(1);
        // Unless OutsideBlockMode is 1, a stored light map is refused if its OutsideBlockCountX or Y is 0.
        description->Maps[0].OutsideBlockCountX = description->Maps[0].OutsideBlockCountY = 1;
        CHmsLightMapContainerWriter stored;
        stored.AddDescription(*description);
        stored.AddImage(CHmsLightMap::GetCacheFileName(0xFFFFFFFF, false), NewImage(4).Get());
        // The file name is derived from the description, so it can be made only after all of the
        // description's fields are set.
        const CFastStringInt name = CHmsLightMapContainer::MakeFileName(*description);
        if (!stored.Close(*Game->CacheFolder->GetOrCreateFidByPath(name))) throw std::runtime_error(GetState());
        // The map goes before the title whose blocks it uses. After this, the program is as it was
        // before the call, and the test can begin with no map and no title loaded.
        Game->UnloadChallenge();
        UnloadTitle(*Game);
        return name;
    }
    // Throws instead of using ASSERT_TRUE, which needs a function without a result. The cast to a
    // reference throws, too, if the open editor is of another kind, so a caller always gets a
    // tracker or an exception.
    CGameCtnZizuzUzeveda& GetTracker()
    {
        if (!RunUntil([&] { return IsIn(CGameSwitcher::EMode::Editor); })) throw std::runtime_error(GetState());
        Frames(5);
        return dynamic_cast<CGameCtnZizuzUzeveda&>(*Game->Editor.Nod());
    }
    void SaveFilm(const char16_t* name) // saves the film, and leaves the editor
    {
        GetTracker().SetStatus(EEditorStatus::SaveSimple); // does the same as the editor's button for saving
        ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameDialogSaveAs"; })) << GetState();
        Game->BasicDialogs->String = name;
        Answer(Game->BasicDialogs->Dialogs, "ButtonSave");
        // The condition also acts: RunUntil calls it between frames, and it answers the question
        // about replacing a file whenever that turns up. The same wait thus works for new names
        // and for names that are taken.
        const auto isSaved = [&] {
            // If there is a replay of this name already, the game asks whether to replace it.
            if (GetDialog() == "FrameAskYesNo") Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
            return GetMessage() == "Replay saved";
        };
        ASSERT_TRUE(RunUntil(isSaved)) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(5);
        // Escape makes the editor ask whether to leave, even though the film has just been saved,
        // so the question is awaited and confirmed.
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameAskYesNo"; })) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
    }
};

} // namespace

TEST_F(WholeTitle, ScoresMedalsAndReplaysSurviveARestart)
{
    const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"Cup\\A\\Oasis");
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    // Two files now hold the same map. The one in the folder A has normal times, and this one in
    // Cup has an author time of 1, which no run can reach. The campaign must take the right file,
    // or the medal below would be missing.
    map->SetAuthorResult(1, 0);
    CSystemArchiveNod::SaveNodToFile(u"Maps\\Cup\\Oasis.Map.Kvz", *map, user);
    Open();
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(user->GetFolderByPath(u"Maps\\Cup\\"), {}, Title->Id);
    ASSERT_TRUE(Launch()) << GetState();
    EXPECT_EQ(Game->LoadedCore.Nod(), Core.Nod());
    Do("MenuDrovaSphere_OnCardSolo");
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameSolo"; })) << GetState();
    ASSERT_TRUE(Game->TitleCampaign);
    ASSERT_TRUE(Game->CurrentCampaign);
    ASSERT_EQ(Game->CurrentCampaign->GetMapCount(), 1u);

    ChooseMap(Game->CurrentCampaign->GetMapByGlobalIndex(0));
    ASSERT_TRUE(Drive()) << GetState();
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    // Gives null in two cases: the profile has no scores at all, or it has none for this map. The
    // pointer is asked for anew each time, since the second program has another profile object.
    const auto findScore = [&] {
        const auto& scores = Game->Game.Profile->GameScores;
        return scores ? scores->Maps.Find(map->Identifier.Id) : nullptr;
    };
    ASSERT_TRUE(findScore());
    // The time is kept in a local variable because the profile it comes from is gone after Quit.
    // It is compared below with what the next program reads from the disk.
    const u32 time = findScore()->BestTime;
    EXPECT_GT(time, 500u);
    EXPECT_EQ(findScore()->Medal, u32(EMedal::Author)) << "only the other file has times that nobody can reach";
    EXPECT_EQ(Game->CurrentCampaign->NbGoldMedals, 1u);

    CSystemFid* const replay = UserFolders().FindFid(kReplaysFolder, u"Autosaves\\ann_Oasis.Replay.kvz");
    ASSERT_TRUE(replay && replay->Exists());
    // The replay is opened as a file, as if from outside the program, and must lead to the same
    // dialog as one that is chosen in the menus.
    OpenFile(*replay);
    ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
    Answer(Game->Menus->Dialogs, "ButtonWatch");
    ASSERT_TRUE(RunUntil([&] { return bool(Game->ClipViewer); })) << GetState();
    Frames(20);
    Press(SDL_SCANCODE_ESCAPE);
    ASSERT_TRUE(RunUntil([&] { return !Game->ClipViewer && Game->Menus->Menus->IsDisplayed; })) << GetState();
    ASSERT_TRUE(Quit()) << GetState();

    // A new program starts on the same disk. It must find exactly one profile: two would mean that
    // the start had created another player instead of loading the old one.
    Open();
    ASSERT_EQ(Game->PlayerProfiles.size(), 1u);
    ASSERT_TRUE(Launch()) << GetState();
    ASSERT_TRUE(findScore());
    EXPECT_EQ(findScore()->BestTime, time);
    EXPECT_EQ(Game->TitleCampaign->NbGoldMedals, 1u);
    EXPECT_TRUE(UserFolders().FindFid(kReplaysFolder, u"Autosaves\\ann_Oasis.Replay.kvz")->Exists());
}

TEST_F(WholeTitle, SaysWhyAnOpenedFileCannotBePlayed)
{
    const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"Draft");
    map->SetAuthorResult(kNoScore, 0); // nobody has validated it
    CSystemFids* const user = Environment.Files->GetUserFolder();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Maps\\Draft.Map.Kvz", *map, user));
    Environment.Files.Disk.Write("user/Replays/Damaged.Replay.Kvz", "hello");
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    // Only the first element spells out std::pair, and the braces after it take their type from
    // there. Both files are opened in the same program, so a refused file must not hinder the next
    // one.
    for (const auto& [file, message] : { std::pair(u"Maps\\Draft.Map.Kvz", "Map must be validated first."),
                                         { u"Replays\\Damaged.Replay.Kvz", "Invalid file format" } }) {
        OpenFile(*user->GetOrCreateFidByPath(file));
        EXPECT_TRUE(RunUntil([&] { return GetMessage() == message; })) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        // The frames give a wrong reaction time to show, such as a race that starts although the
        // message has refused it.
        Frames(10);
        EXPECT_EQ(GetPage(), "FrameMain");
    }
}

TEST_F(WholeTitle, ARunThatIsGivenUpIsNotKept)
{
    Environment.SaveRaceMap(u"Oasis");
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    bool hasFinished = false;
    // The order matters. A run that is given up first must create no replay, the finished run
    // creates one, and the last run, given up again, must neither delete nor replace it.
    for (const bool isFinished : { false, true, false }) {
        // Becomes true in the second pass and stays true, so the file is expected to exist in the
        // passes two and three.
        hasFinished |= isFinished;
        ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
        if (isFinished)
            ASSERT_TRUE(Drive()) << GetState();
        else {
            ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
            Frames(20);
            Press(SDL_SCANCODE_ESCAPE);
        }
        ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, u"Autosaves\\ann_Oasis.Replay.kvz");
        ASSERT_EQ(file && file->Exists(), hasFinished);
        // A replay of an abandoned run would have no time. A real time in the third pass shows
        // that the file still holds the finished run.
        if (file) EXPECT_NE(ReplayRecordInfos().GetOrCreateReplayInfo(*file, false).Summary.BestTime, kNoScore);
    }
}

// The player may play a map although items are missing here, but the course may be easier without them.
TEST_F(WholeTitle, ARunOnAnIncompleteMapIsNotKept)
{
    const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"Oasis");
    // The environment only makes an identifier for "Wall" and has no item for it. The map
    // therefore refers to something that cannot be found when it is loaded.
    map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject)->Identifier = Environment.Ident(CMwId("Wall"));
    CSystemArchiveNod::SaveNodToFile(u"Maps\\Oasis.Map.Kvz", *map, Environment.Files->GetUserFolder());
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
    ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameAskYesNo"; })) << GetState();
    // With "Yes" the player accepts the incomplete map, so the race itself goes on normally to its
    // finish.
    Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
    ASSERT_TRUE(Drive()) << GetState();
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    const auto& scores = Game->Game.Profile->GameScores;
    // Either there are no scores at all or none for this map. Both outcomes are right, so they are
    // checked in one expression.
    EXPECT_FALSE(scores && scores->Maps.Find(map->Identifier.Id));
    const CSystemFid* const replay = UserFolders().FindFid(kReplaysFolder, u"Autosaves\\ann_Oasis.Replay.kvz");
    EXPECT_FALSE(replay && replay->Exists());
}

// The author of a map drives two cars for its cut scenes, one after the other.
TEST_F(WholeTitle, CutScenesCanShowAllRunsOfTheGhostEditor)
{
    Environment.SaveRaceMap(u"Oasis");
    // The cards and dialogs that the test uses must exist before Open, because the menus of the
    // tests are built from these texts.
    Pages += "\nFrameEditors: Button CardGhostEditor\nFramePlayChallenge2: Button CardBack";
    Dialogs += "\nFrameDialogEditorMTSequences: Button ButtonBack";
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    // Each pass makes one ghost for the same map. The second must be added to the first and not
    // replace it, as the count of 2 at the end shows.
    for (int run = 0; run < 2; ++run) {
        Game->Menus->ShowPage(EMenuPage::Editors);
        Answer(Game->Menus->Menus, "CardGhostEditor");
        ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
        ASSERT_TRUE(Drive()) << GetState();
        ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    }
    // The page decides what choosing a map means: from the page of editors the map opens for
    // editing and is not raced.
    Game->Menus->CurrentPage = EMenuPage::Editors;
    ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Editor); })) << GetState();
    Frames(10);
    static_cast<CGameCtnEditor&>(*Game->Editor.Nod()).SetStatus(EEditorStatus::EditEndRaceReplay);
    // The dialog is not clicked but its action is run directly, which opens the tracker on top of
    // the map editor.
    Do("DialogEditCutScenes_OnInGameEdit");
    EXPECT_EQ(GetTracker().GhostList.size(), 2u);
}

// At the next start, the program still knows the player and the scores, although the player gave no name when asked for
// it.
TEST_F(WholeTitle, KeepsTheScoresOfAPlayerWithoutAName)
{
    // The first pass expects no score, drives and quits. The second starts a new program and must
    // find the score, which works only if the nameless profile was stored and is recognised.
    PlayerName.clear();
    const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"Oasis");
    for (const bool hasPlayed : { false, true }) {
        Open();
        ASSERT_TRUE(Launch()) << GetState();
        const auto& scores = Game->Game.Profile->GameScores;
        EXPECT_EQ(scores && scores->Maps.Find(map->Identifier.Id), hasPlayed);
        // The second program has answered the question by now, so no further race is needed.
        if (hasPlayed) break;
        ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
        ASSERT_TRUE(Drive()) << GetState();
        ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        ASSERT_TRUE(Quit()) << GetState();
    }
}

// After the finish, the next race begins. The player restarts it at once, and can still save the first run.
TEST_F(WholeTitle, TheLastRunCanBeSavedDuringTheNextOnes)
{
    // Added before DriveOnOasis, which opens the program.
    Dialogs += "\nFrameDialogInGameMenu: Button ButtonRestart";
    DriveOnOasis();
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
    // In both passes the last finished run is the one that DriveOnOasis has made, because the
    // races of this loop are broken off by a restart. An abandoned race must not push the finished
    // run out of memory.
    for (const char16_t* const name : { u"First", u"Second" }) {
        ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
        Frames(30);
        Press(SDL_SCANCODE_ESCAPE);
        Game->Menus->RunAction("DialogInGameMenuAdvanced_OnSavePrevReplay");
        ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameDialogSaveAs"; })) << GetState();
        Game->BasicDialogs->String = name;
        Answer(Game->BasicDialogs->Dialogs, "ButtonSave");
        ASSERT_TRUE(RunUntil([&] { return GetMessage() == "Replay saved"; })) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, CFastStringInt(name) + u".Replay.Kvz");
        // The saved file must hold a finish time. A recording of the race that is still going on
        // would have none.
        EXPECT_NE(ReplayRecordInfos().GetOrCreateReplayInfo(*file, false).Summary.BestTime, kNoScore);
        Frames(10);
        Press(SDL_SCANCODE_ESCAPE);
        Game->Menus->RunAction("DialogInGameMenu_OnRestart");
        Frames(10);
    }
}

// The opponent and the cars on the lanes start in the same way in each race, and are gone on the next map.
TEST_F(WholeTitle, RunOfAReplayAndTrafficDriveAlongWithThePlayer)
{
    Dialogs += "\nFrameDialogViewReplay2: Button ButtonPlay\nFrameDialogInGameMenu: Button ButtonRestart";
    Environment.SaveRaceMap(u"Bay");
    DriveOnOasis([](CGameCtnChallenge& map) {
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        // The lane is a straight line along z, from 10 to 200 at x 100 and y 90. Traffic on it
        // moves far enough in one race to be told from traffic that stands still.
        for (const float z : { 10, 100, 200 }) lane->AddPoint({ 100, 90, z });
        map.Traffic.Graph->AddSpline(lane.Get(), CMwNodRef(new CPlugTrafficFlowDescriptor).Get());
    });
    ChooseReplay(u"Autosaves\\ann_Oasis.Replay.kvz", "ButtonPlay");
    // Gives an empty list both if there is no traffic manager and if it has no cars. The end of
    // the test relies on this, as the map Bay has no lanes.
    const auto getTraffic = [&] {
        std::vector<GmVec3> places;
        const CSceneMgrTrafficPhy* const traffic = GetTraffic(*Game->GameScene);
        for (size_t i = 0; traffic && i < traffic->GetElements().size(); ++i)
            places.push_back(traffic->GetElements()[i]->Pose.Trans);
        return places;
    };
    std::vector<GmVec3> first;
    CMwNodRef<CGameCtnReplayRecord> former;
    for (u32 race = 0; race < 3; ++race) {
        SCOPED_TRACE(race);
        // After a restart the old race may still be there for some frames. A race counts as new
        // only when its record differs from the former one. `former` is null at first, so the
        // first race counts as soon as it has a record.
        const auto hasBegun = [&] {
            return IsIn(CGameSwitcher::EMode::Playground) && Game->CurrentPlayground->ReplayRecord != former;
        };
        ASSERT_TRUE(RunUntil(hasBegun)) << GetState();
        former = Game->CurrentPlayground->ReplayRecord;
        // Read in the very frame in which the race is seen to begin, because the traffic would
        // have moved a little later, and the comparison between races is exact.
        const std::vector<GmVec3> start = getTraffic();
        ASSERT_FALSE(start.empty());
        if (race == 0) first = start;
        EXPECT_EQ(start, first);
        Frames(2);
        // A reference to the live list and not a copy, so the loop below notices when the
        // opponent's car is taken out.
        const auto& cars = Game->GameScene->GetGameMobils();
        ASSERT_EQ(cars.size(), 2u);
        const auto getLead = [&] {
            return Length(cars[1]->SceneMobil->GetLocation().Transl - cars[0]->SceneMobil->GetLocation().Transl);
        };
        EXPECT_LT(getLead(), 2);
        // Keeps the last distance that was measured while both cars were there. No key is pressed,
        // so the player's car stays near the start and the opponent has to get more than 25 ahead.
        float lead = 0;
        while (cars.size() == 2) lead = getLead(), Frame();
        EXPECT_GT(lead, 25);
        EXPECT_GT(Length(getTraffic()[0] - start[0]), 1);
        Press(SDL_SCANCODE_ESCAPE);
        Game->Menus->RunAction("DialogInGameMenu_OnRestart");
    }
    Frames(5);
    // The start speed makes the player faster than the replay, whose driver began from rest. The
    // message about the beaten score depends on this.
    static_cast<CTestPlayground&>(*Game->CurrentPlayground).Car->GetCarPhy()->Body->LinearVelocity.z = 20; // to win
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(RunUntil([&] { return GetMessage() == "You beat the score of Ann!"; })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    // Messages after the race would keep the menus closed, so the condition confirms each one that
    // it meets while it waits.
    const auto isInMenus = [&] {
        if (GetDialog() == "FrameMessage") Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        return Game->Menus->Menus->IsDisplayed;
    };
    ASSERT_TRUE(RunUntil(isInMenus)) << GetState();
    ChooseMap(MapInfoCache().FindByStrippedName(u"Bay"));
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    Frames(2);
    // The one car left is the player's: neither the opponent nor the traffic of the former map may
    // follow to the next one.
    EXPECT_EQ(Game->GameScene->GetGameMobils().size(), 1u);
    EXPECT_TRUE(getTraffic().empty());
}

// After a finished race, the game shows the run with the clip that the map has for this, until a key ends it.
TEST_F(WholeTitle, ClipForTheEndOfARaceFollowsTheRace)
{
    const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
    camera->OnCreate();
    camera->SetEnd(9);
    // No other camera comes near a height of 700, so the height alone tells later whether the
    // clip's camera is the one in use.
    for (auto& key : camera->Keys.Keys) key.Value.Pos = { 0, 700, 0 };
    const CMwNodRef<CGameCtnMediaClipGroup> clips = new CGameCtnMediaClipGroup;
    clips->AddClip(MakeClip(*camera).Get());
    OnCreate = [this] { Game->CommandLine.Options.push_back({ "/silent", u"" }); }; // must only skip slides
    DriveOnOasis([&](CGameCtnChallenge& map) { map.ClipGroupEndRace = clips; });
    // Ten frames after the finish, the clip must be running already and the menus still closed.
    Frames(10);
    EXPECT_FALSE(Game->Menus->Menus->IsDisplayed);
    EXPECT_NEAR(Game->GameCamera->SceneCamera->GetLocation().Transl.y, 700, 1);
    Press(SDL_SCANCODE_RETURN);
    // The limit of 20 frames is far below the clip's length, so the wait can only succeed if the
    // key ends the clip and not if the clip runs out.
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; }, 20)) << GetState();
    EXPECT_FALSE(Game->ClipViewer || Game->GetChallenge());
}

// A film keeps the cuts that were made in the simple editor, whether it is opened there again or in the full editor.
TEST_F(WholeTitle, CutsOfTheSimpleEditorReopenInBothEditors)
{
    Dialogs += "\nFrameDialogViewReplay2: Button ButtonEdit, Button ButtonSimpleEdit";
    DriveOnOasis();
    ChooseReplay(u"Autosaves\\ann_Oasis.Replay.kvz", "ButtonSimpleEdit");
    // The track of a new film has one block. The first pass cuts at 0.4 and gets 2 blocks, the
    // second cuts at 0.8 and gets 3. `cuts` is raised in the check itself, after it was used for
    // the time.
    size_t cuts = 1;
    for (const char16_t* const name : { u"One", u"Two" }) {
        GetTracker().SetTime(0.4f * float(cuts));
        // Writing null to this member has the effect of pressing the editor's button, as for the
        // other commands that the tests write this way.
        WriteMember(GetTracker(), "CameraKeyInsert", static_cast<CMwNod*>(nullptr));
        Frames(3);
        EXPECT_EQ(GetTracker().EditedClip->Tracks[0]->Blocks.size(), ++cuts);
        SaveFilm(name);
        for (const char* const editor : { "ButtonEdit", "ButtonSimpleEdit" }) {
            ChooseReplay((CFastStringInt(u"Autosaves\\") + name + u".Replay.Kvz").c_str(), editor);
            EXPECT_EQ(GetTracker().EditedClip->Tracks[0]->Blocks.size(), cuts) << editor;
            // Index 6 is the first letter after "Button", so 'S' marks the simple editor. It is
            // left open at this point, because the next pass goes on cutting there.
            if (editor[6] == 'S') break;
            Press(SDL_SCANCODE_ESCAPE);
            ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameAskYesNo"; })) << GetState();
            Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
        }
    }
}

TEST_F(WholeTitle, SimpleEditorOffersANewFilmIfItCannotEditOne)
{
    Dialogs += "\nFrameDialogViewReplay2: Button ButtonEdit, Button ButtonSimpleEdit";
    DriveOnOasis();
    ChooseReplay(u"Autosaves\\ann_Oasis.Replay.kvz", "ButtonEdit");
    // The simple editor works on this track, so a film without it can be opened in the full editor
    // only.
    GetTracker().RemoveTrack(0); // removes the track of the game's cameras
    SaveFilm(u"One");
    ChooseReplay(u"Autosaves\\One.Replay.Kvz", "ButtonSimpleEdit");
    // "No" must lead back to the dialog of the replay, from where the test tries again. "Yes"
    // starts a new film in the simple editor.
    for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
        ASSERT_TRUE(RunUntil([&] { return GetMessage().starts_with("This film can only be edited in the full"); }));
        Answer(Game->BasicDialogs->Dialogs, answer);
        // Made into a string first, because comparing two char pointers would compare addresses
        // and not letters.
        if (answer == std::string("ButtonYes")) break;
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        Answer(Game->Menus->Dialogs, "ButtonSimpleEdit");
    }
    EXPECT_TRUE(GetTracker().IsSimpleMode);
    EXPECT_FALSE(GetTracker().EditedClip->GetGhosts().empty());
    GetTracker().SetStatus(EEditorStatus::SaveSimple);
    ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameDialogSaveAs"; })) << GetState();
    // The offered name must differ from the film that could not be opened. Otherwise, simply
    // accepting the name would replace it.
    EXPECT_NE(Game->BasicDialogs->String, u"One") << "the former film is there";
}

// A replay in the folder of intro slides plays when the game starts. The title of its map is loaded for that, and is
// unloaded again before the menus open.
TEST_F(WholeTitle, PlaysReplaysFromTheIntroSlidesFolderAtStart)
{
    DriveOnOasis();
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    ASSERT_TRUE(Quit()) << GetState();
    CTemporaryFolder& disk = Environment.Files.Disk;
    // The replay is copied while no program runs, between Quit and the next Open, so it is already
    // in the folder when the new start looks there.
    disk.Write("app/GameData/IntroSlides/a.Replay.kvz", disk.Read("user/Replays/Autosaves/ann_Oasis.Replay.kvz"));
    // Counts the frames in which a clip is shown. Game is checked first, because the command also
    // runs at times during Open when the game object may not exist yet.
    struct SAudience {
        void Look() { FrameCount += Title.Game && Title.Game->ClipViewer; }
        const WholeTitle& Title;
        u32 FrameCount = 0;
    } audience{ *this };
    // Open returns only when the start is over, so the test cannot look at the slides from
    // outside. A command that runs in each frame's update does the looking in the meantime.
    const CMwNodRef<CMwCmdFastCall> look = new CMwCmdFastCall(MwBind<&SAudience::Look>(audience));
    look->SelectBuffer(kMomentUpdate);
    look->Start();
    Open();
    look->Stop();
    EXPECT_GT(audience.FrameCount, 50u);
    // The clip needed its title, but the menus must open without one.
    EXPECT_FALSE(Game->LoadedDrovaTitle);
}

// The player makes a film of the best run, and watches it later.
TEST_F(WholeTitle, FilmOfAReplayCanBeEditedSavedAndWatched)
{
    Dialogs += "\nFrameDialogViewReplay2: Button ButtonEdit, Button ButtonView";
    DriveOnOasis();
    // Checks two things at once for every caller: that exactly one car is in the scene, and that
    // the camera is within 12 of it. The z alone is enough to measure progress.
    const auto getPlace = [&] { // the z of the car, which the camera follows
        const auto& seen = Game->GameScene->GetGameMobils();
        if (seen.size() != 1) throw std::runtime_error("his car is not there");
        const GmVec3 place = seen[0]->SceneMobil->GetLocation().Transl;
        EXPECT_LT(Length(Game->GameCamera->SceneCamera->GetLocation().Transl - place), 12);
        return place.z;
    };

    ChooseReplay(u"Autosaves\\ann_Oasis.Replay.kvz", "ButtonEdit");
    // The result is not used. The call waits until the editor is open, and before that the scene
    // may not hold the car.
    GetTracker();
    const float start = getPlace();
    // The clip jumps to 1 s, and the car must have moved with it. The frames after it let the
    // scene follow the new time.
    GetTracker().SetTime(1);
    Frames(3);
    EXPECT_GT(getPlace(), start + 3);
    SaveFilm(u"Film");

    ChooseReplay(u"Autosaves\\Film.Replay.Kvz", "ButtonView");
    ASSERT_TRUE(RunUntil([&] { return bool(Game->ClipViewer); })) << GetState();
    Frames(100);
    EXPECT_GT(getPlace(), start + 3);
    EXPECT_FALSE(Game->GameScene->Hud3d) << "no names stand over the cars of a film";
}

// All ghosts that the player drives for a map go into one replay. If this is a film, it shows the new ones, too.
TEST_F(WholeTitle, FilmOfOwnGhostsShowsLaterOnesToo)
{
    Dialogs += "\nFrameDialogViewReplay2: Button ButtonEdit";
    DriveOnOasis();
    // The first pass drives one ghost, opens the replay of the ghosts and saves it as a film. The
    // second adds a ghost to that same file, and the film's clip must then show both.
    for (const size_t count : { 1, 2 }) {
        ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        // Maps that are chosen from this page are driven for a ghost, which goes to the folder
        // CreatedGhosts and not to Autosaves.
        Game->Menus->CurrentPage = EMenuPage::GhostMaps;
        ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
        ASSERT_TRUE(Drive()) << GetState();
        ChooseReplay(u"CreatedGhosts\\Oasis.Replay.kvz", "ButtonEdit");
        EXPECT_EQ(GetTracker().EditedClip->GetGhosts().size(), count);
        // Uses the name of the replay that is open, so SaveFilm has to confirm that the file is
        // replaced.
        SaveFilm(u"Oasis");
    }
}

// The player saves a film of the best run under the name that the editor offers. The replay of the next best run must
// not replace this film.
TEST_F(WholeTitle, NewBestReplayDoesNotOverwriteASavedFilm)
{
    Dialogs += "\nFrameDialogViewReplay2: Button ButtonEdit";
    DriveOnOasis();
    ChooseReplay(u"Autosaves\\ann_Oasis.Replay.kvz", "ButtonEdit");
    // The same name as the replay of the best run, so the film takes the place of that file.
    SaveFilm(u"ann_Oasis");
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    // The key is pressed shortly after the race begins, which makes this run faster than the
    // first, so that a new best replay is due.
    Frames(5);
    Key(SDL_SCANCODE_UP, true);
    const auto isBack = [&] {
        // A message tells that the player was faster than before.
        if (GetDialog() == "FrameMessage") Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        return Game->Menus->Menus->IsDisplayed;
    };
    ASSERT_TRUE(RunUntil(isBack)) << GetState();
    Key(SDL_SCANCODE_UP, false);
    // The old file must still have a clip, which marks it as the film. The new run must be in a
    // second file with a number behind the name, and without a clip.
    for (const auto& [name, isFilm] : { std::pair(u"ann_Oasis", true), { u"ann_Oasis 2", false } }) {
        CSystemFid* const file =
            UserFolders().FindFid(kReplaysFolder, CFastStringInt(u"Autosaves\\") + name + u".Replay.Kvz");
        const auto replay = file ? LoadNodRefFromFid<CGameCtnReplayRecord>(*file) : nullptr;
        ASSERT_TRUE(replay) << ToUtf8(name);
        EXPECT_EQ(bool(replay->Clip), isFilm) << ToUtf8(name);
    }
}

namespace {

// The films of a title, on a renderer that supports everything. The tests check what is drawn and heard.
struct FilmOfTitle : WholeTitle {
    FilmOfTitle()
    {
        Dialogs += "\nFrameDialogViewReplay2: Button ButtonEdit, Button ButtonSimpleEdit, Button ButtonView"
                   "\nFrameDialogShootVideo: Button ButtonOk, Button ButtonSharpen, Button ButtonVideoHqMB, "
                   "Button ButtonVideoHqDOF, Button ButtonVideoHqCarReflects, Button ButtonVideoReflectSubSample, "
                   "Button ButtonVideoReflectRayCast, Button ButtonShootAudio, Button ButtonTileSplit";
        Display.Device.EffectLevel = 768;
        Display.Device.Caps = 0xFFFFFFFF;
        for (CMwNodRef<CPlugBitmap>& bitmap : Display.SceneBitmaps) bitmap = new CPlugBitmap;
        GraphicsAdapter.VideoMemoryMB = 1024;
        Config->Display->PostFxEnable = true;
        // The scene file carries the super sampling effect. Look reads the effect's settings from
        // the running scene, and they would not exist without this node.
        const auto scene = NewScene<CScene3d>();
        scene->AddObject(*new CSceneLight);
        const CMwNodRef<CSceneFxNod> samples = new CSceneFxNod;
        samples->SetFx(CMwNodRef<CSceneFxSuperSample>(new CSceneFxSuperSample).Get());
        scene->SetFxRoot(samples.Get());
        CSystemArchiveNod::SaveNodToFile(u"Day.Scene3d.Kvz", *scene, Environment.Files->GetDataFolder());

        const CMwNodRef<CPlugFileSndGen> second = new CPlugFileSndGen;
        second->AllocPcm(20000, 1, true, 1000);
        // Sound blocks without a sound of their own play this one. Look recognises the film's
        // sounds by comparing their file with it.
        Sound->PlugFile = second.Get();
        OnCreate = [this] {
            Game->Viewport = &Display;
            const CMwNodRef<CGameResources> resources = new CGameResources;
            resources->DefaultMTBlockSoundFid.Nod = Sound;
            Game->SetResources(resources.Get());
        };
    }
    // Display is a member of this class and is destroyed before the base class is. The program
    // holds a pointer to it, so the program has to be closed while Display still exists.
    ~FilmOfTitle() override
    {
        Close();
        GraphicsAdapter = {};
    }
    template <class Block> static CMwNodRef<Block> NewBlock()
    {
        // OnCreate comes first, because it makes the keys that SetEnd moves and that the tests
        // then change in their loops.
        const CMwNodRef<Block> block = new Block;
        block->OnCreate();
        block->SetEnd(9);
        return block;
    }
    // MakeClip wraps the block in a track and a clip. Only the track is taken over into the open
    // film, and the clip around it is dropped.
    void Add(CGameCtnMediaBlock& block) { GetTracker().AddTrack(MakeClip(block)->Tracks[0].Get()); }

    // Takes a picture or a video by `command`. Before that, presses the button `box` of the dialog, which switches an
    // option on or off. Returns the options that the renderer got, as a text.
    std::string Shoot(const char* command, const char* box)
    {
        CGameCtnZizuzUzeveda& tracker = GetTracker();
        WriteMember(tracker, command, static_cast<CMwNod*>(nullptr));
        const CMwNodRef<CGameMenu>& menu = Game->Menus->Dialogs;
        if (!RunUntil([&] { return menu->IsDisplayed && menu->GetCurrentFrame(); })) return GetState();
        // An empty text presses nothing, so the first row of a table can test the options as they
        // stand.
        if (*box) Answer(menu, box);
        Answer(menu, "ButtonOk");
        Display.Video = {};
        // Cleared just before shooting, so the signs belong to this call alone.
        Seen.clear(), Pictures.clear();
        std::string orders;
        using enum CHmsViewport::ECapture;
        // Ends three frames after the forced resolution is gone, which leaves time to finish the
        // shot, or after 2000 frames at the latest. `last` rises only once `orders` has text, so
        // the wait for the start is not taken for the end.
        for (u32 i = 0, last = 0; i < 2000 && last < 3; ++i) {
            Frame();
            // A frame counts as a picture if the video has received one or a capture was
            // requested. The counter is set to zero in the same step, so no picture counts twice.
            const bool isTaken = std::exchange(Display.FrameCount, 0) != 0 || Display.CaptureKind != None;
            Display.Frame();
            if (Display.ScreenShotForceRes) Look(isTaken, &orders);
            // The test display has to take back the request itself, or the next frame would seem
            // to be a picture, too.
            Display.CaptureKind = None;
            last += !Display.ScreenShotForceRes && !orders.empty();
        }
        return orders;
    }
    // Called for each frame of a shot. The options are written anew every time, so Shoot returns
    // those of the last frame. The rest is recorded only for frames that are really taken, as the
    // frames between them may show an unfinished state.
    void Look(bool isTaken, std::string* orders)
    {
        const CHmsCamera& camera = Game->GameCamera->SceneCamera->GetHmsCamera();
        const CScene3d& scene = *Game->GameScene->GetScene();
        const auto& effect = static_cast<CSceneFxSuperSample&>(*scene.GetSceneFx(ClassIdOf<CSceneFxSuperSample>));
        const SSceneFxSuperSampleSettings& samples = effect.GetSettings();
        const CVideoOutput::SShotOptions& options = Display.ShotOptions;
        *orders = Format("%ux%u%s%s%s%s%s%s%s", samples.Grid.x, samples.Grid.y,
                         samples.FilterKind == EGxFilter::CatmullRom ? " sharp" : "", samples.Progressive ? " MB" : "",
                         samples.Lens ? " DOF" : "", options.HqCarReflects ? " cars" : "",
                         options.ReflectSubSample ? " sub" : "", options.ReflectRayCast ? " ray" : "",
                         Display.Video.HasSound ? " sound" : "");
        // The cast holds because the test display is a recording viewport, which creates targets
        // of this type. A picture is marked '-' if its target did not get all of its samples.
        const auto* const target = static_cast<const CRecordingViewport::STarget*>(camera.TextureTarget.get());
        if (isTaken) Pictures += target && target->LacksSamples ? '-' : '+';
        if (!isTaken) return;
        const CSceneMobil& car = *Game->GameScene->GetGameMobils().at(0)->SceneMobil;
        Seen += car.Item->Groups.IsVisible ? 'o' : 'i'; // whether the car is seen from outside or inside
        Exposure = camera.Exposure.AddedStops;
        // Rebuilt for each picture. With one music block and one voice the text is "music voice ",
        // and " far away " would show that a sound was placed in the scene by mistake.
        Playing.clear();
        for (const auto& sound : Game->AudioPort->Sounds)
            if (sound->PlugSound->PlugFile == Sound->PlugFile && sound->IsPlaying())
                Playing += std::string(sound->BalanceGroup == EAudioBalanceGroup::Music ? "music" : "voice") +
                           (sound->PlugSound->Mode == EPlugSoundMode::Dynamic2d ? " " : " far away ");
        const CPlugAudioBalance* const balance = Game->AudioPort->CurBalance.Get();
        // The value -1 stands for a missing balance, which no real volume can be mistaken for.
        MusicVolume = balance ? balance->Others[CPlugAudioBalance::IndexOf(EAudioBalanceGroup::Music)].Volume : -1;
    }

    CVideoViewport Display;
    const CMwNodRef<CPlugSound> Sound = new CPlugSound;
    // `Pictures` and `Seen` have a sign for each picture that was taken. `Playing` lists the film's sounds during the
    // last picture.
    std::string Pictures, Seen, Playing;
    float Exposure = 0, MusicVolume = 0;
};

} // namespace

// The film has music, a voice and a clip of its map. Its cameras were edited in the simple editor and in the full one.
TEST_F(FilmOfTitle, VideosAndPicturesUseTheChosenOptions)
{
    const auto bright = NewBlock<CGameCtnMediaBlockToneMapping>();
    for (SMediaToneKey& key : bright->Keys.Keys) key.Exposure = 2;
    const CMwNodRef<CGameCtnMediaClipGroup> clips = new CGameCtnMediaClipGroup;
    // AddClip returns the index of the new clip, and the trigger for it has the same index.
    SGameCtnMediaClipTrigger& trigger = clips->Triggers[clips->AddClip(MakeClip(*bright).Get())];
    // Lists every cell of a box of 8 by 16 by 8, that is 1024 cells, so the car is inside wherever
    // it drives. For example, 100 gives x 4, y 1 and z 4. The box of the trigger is updated
    // afterwards, because it is derived from these cells.
    for (u32 i = 0; i < 8 * 16 * 8; ++i) trigger.Coords.push_back({ i % 8, i / 64, i / 8 % 8 });
    trigger.UpdateBox();
    DriveOnOasis([&](CGameCtnChallenge& map) { map.ClipGroupInGame = clips; });

    ChooseReplay(u"Autosaves\\ann_Oasis.Replay.kvz", "ButtonEdit");
    const auto music = NewBlock<CGameCtnMediaBlockSound>();
    music->IsMusic = true;
    const auto volumes = NewBlock<CGameCtnMediaBlockMusicEffect>();
    // A quarter of the volume differs from silence and from the full volume, so the check shows
    // that the effect is really applied.
    for (SMediaVolumesKey& key : volumes->Keys.Keys) key.MusicVolume = 0.25f;
    Add(*music), Add(*NewBlock<CGameCtnMediaBlockSound>()), Add(*volumes), Add(*NewBlock<CGameCtnMediaBlockDOF>());
    SaveFilm(u"One");
    ChooseReplay(u"Autosaves\\One.Replay.Kvz", "ButtonSimpleEdit");
    // The cut at 0.25 s makes a second camera block. The first person view is set for this block
    // alone further down, which makes the change from 'o' to 'i' in the pictures.
    GetTracker().SetTime(0.25f);
    WriteMember(GetTracker(), "CameraKeyInsert", static_cast<CMwNod*>(nullptr));
    SaveFilm(u"Two");
    const auto params = CGameCtnMediaShootParams::GetVideoParamsOfProfile(Game->Game.Profile.Get());
    // At 10 pictures a second, 0.4 s has pictures at 0, 0.1, 0.2, 0.3 and 0.4 s, three before the
    // cut at 0.25 s and two after it: "oooii". With motion blur a picture covers one of the four
    // intervals between them, so there are four: "ooii".
    params->VideoFps = 10, params->Duration = 0.4f, params->HqSampleCountPerAxe = 3;
    ChooseReplay(u"Autosaves\\Two.Replay.Kvz", "ButtonEdit");
    GetTracker().Select(0, 1);
    WriteMember(GetTracker(), "CamGameCur", kCameraFirstPerson);

    // A box switches its option and the setting stays for the rows after it, so the rows build on
    // each other and must keep their order. ButtonVideoHqMB switches motion blur off, since it is
    // on at first.
    const struct {
        const char *Box, *Orders, *Pictures, *Seen;
    } boxes[] = { { "", "3x3 MB", "++++", "ooii" },
                  { "ButtonSharpen", "3x3 sharp MB", "++++", "ooii" },
                  { "ButtonVideoHqDOF", "3x3 sharp MB DOF", "++++", "ooii" },
                  { "ButtonVideoHqMB", "3x3 sharp DOF", "+++++", "oooii" },
                  { "ButtonVideoHqCarReflects", "3x3 sharp DOF cars", "+++++", "oooii" },
                  { "ButtonVideoReflectSubSample", "3x3 sharp DOF cars sub", "+++++", "oooii" },
                  { "ButtonVideoReflectRayCast", "3x3 sharp DOF cars sub ray", "+++++", "oooii" },
                  { "ButtonShootAudio", "3x3 sharp DOF cars sub ray sound", "+++++", "oooii" } };
    for (const auto& [box, orders, pictures, seen] : boxes) {
        SCOPED_TRACE(box);
        EXPECT_EQ(Shoot("ButShootVideo", box), orders);
        EXPECT_EQ(Pictures, pictures);
        EXPECT_EQ(Seen, seen);
        EXPECT_EQ(Exposure, 2);
        EXPECT_EQ(Playing, "music voice ");
        EXPECT_EQ(MusicVolume, 0.25f);
    }

    // Single pictures do not use the settings of videos, but their own. A single picture shows the moment at which the
    // clip stands in the editor.
    GetTracker().SetTime(0.3f);
    // The moment 0.3 s lies after the cut at 0.25 s, so the one picture is from inside the car.
    // The rows build on each other here, too, but start from the settings for pictures.
    for (const auto& [box, orders] : { std::pair("", "3x3 cars sub"),
                                       { "ButtonSharpen", "3x3 sharp cars sub" },
                                       { "ButtonVideoHqMB", "3x3 sharp MB cars sub" },
                                       { "ButtonVideoHqDOF", "3x3 sharp MB DOF cars sub" },
                                       { "ButtonVideoReflectRayCast", "3x3 sharp MB DOF cars sub ray" } }) {
        SCOPED_TRACE(box);
        EXPECT_EQ(Shoot("ButShootScreen", box), orders);
        EXPECT_EQ(Pictures, "+");
        EXPECT_EQ(Seen, "i");
        // From now on, pictures with motion blur are taken like a long exposure of 0.1 s.
        GetTracker().ZizuzUzevedaContext->DefaultPictureParams->Duration = 0.1f;
    }
}

// The player's film is dark and silent, and time nearly stands still in it. The player also cancels whatever takes
// long. Later races must look and sound as before.
TEST_F(FilmOfTitle, DoesNotChangeHowLaterRacesLookAndSound)
{
    DriveOnOasis();
    // Drives the same map for 30 frames and puts all that a film could have changed into one text.
    // Comparing the texts of two races then covers everything, and a failure shows which value
    // differs.
    const auto race = [&] {
        ChooseMap(MapInfoCache().FindByStrippedName(u"Oasis"));
        EXPECT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
        Frames(30);
        const CHmsCamera& camera = Game->GameCamera->SceneCamera->GetHmsCamera();
        const CAudioPort& port = *Game->AudioPort;
        // Without a balance of its own the port has the usual one, so default values stand in and
        // the text stays comparable.
        const CPlugAudioBalance usual, &mix = port.CurBalance ? *port.CurBalance : usual;
        std::string state =
            Format("%g %g %g %g, fov %g, lens %g %g, %g %g %g, ", camera.DrawRect.XMin, camera.DrawRect.YMin,
                   camera.DrawRect.XMax, camera.DrawRect.YMax, camera.GetFov(), camera.DofFocusZ, camera.DofLensSize,
                   camera.StereoScreenDist, camera.Desaturate01, camera.Exposure.GetStops());
        state +=
            Format("screen %d %u %u, %g %g %g, overlays %zu, ", Display.ScreenShotForceRes, Display.ScreenShotWidth,
                   Display.ScreenShotTileX, Display.Stereo.GetStereoSeparation(), CHmsViewport::s_LodCoarseness,
                   CHmsCamera::s_AsyncPrevDeltaTimeMax, Display.GetLayerSet().Overlays.size());
        state += Format("heard %g %g %g %g %g, ears %zu, ", port.SoundVolume, port.MusicVolume, port.MaxMusicVolume,
                        mix.SceneVolume, mix.Others[CPlugAudioBalance::IndexOf(EAudioBalanceGroup::Music)].Volume,
                        port.HmsListeners.size());
        state += Format("speed %g, ", CMwCmdBufferCore::s_Instance->GetSimulationRelativeSpeed());
        for (const auto& mobil : Game->GameScene->GetGameMobils())
            state += mobil->SceneMobil->Item->Groups.IsVisible ? "seen " : "hidden ";
        Press(SDL_SCANCODE_ESCAPE);
        EXPECT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        return state;
    };
    const std::string before = race();

    const auto tones = NewBlock<CGameCtnMediaBlockToneMapping>();
    // The blocks use extreme values, so that anything left over from the film would be plain in
    // the later race.
    for (SMediaToneKey& key : tones->Keys.Keys) key.Exposure = -3;
    const auto volumes = NewBlock<CGameCtnMediaBlockMusicEffect>();
    for (SMediaVolumesKey& key : volumes->Keys.Keys) key.MusicVolume = key.GlobalSoundVolume = 0;
    const auto slow = NewBlock<CGameCtnMediaBlockTimeSpeed>();
    for (SMediaTimeSpeedKey& key : slow->Keys.Keys) key.Speed = 0.01f;
    ChooseReplay(u"Autosaves\\ann_Oasis.Replay.kvz", "ButtonEdit");
    Add(*tones), Add(*volumes), Add(*slow), Add(*NewBlock<CGameCtnMediaBlock3dStereo>()),
        Add(*NewBlock<CGameCtnMediaBlockDOF>());
    GetTracker().Select(0, 0);
    // The view from inside hides the car, the high quality changes the render settings, and the
    // preview turns on stereo. Each leaves a trace in the text of `race` if it is not undone.
    WriteMember(GetTracker(), "CamGameCur", kCameraFirstPerson);
    WriteMember(GetTracker(), "RenderHq", true);
    WriteMember(GetTracker(), "But3dPreview", static_cast<CMwNod*>(nullptr));
    Frames(10);
    for (const char* const command : { "ButShootVideo", "ButShootScreen" }) {
        WriteMember(GetTracker(), command, static_cast<CMwNod*>(nullptr));
        const CMwNodRef<CGameMenu>& menu = Game->Menus->Dialogs;
        ASSERT_TRUE(RunUntil([&] { return menu->IsDisplayed && menu->GetCurrentFrame(); })) << GetState();
        Answer(menu, "ButtonOk");
        Frames(5);
        // Escape is pressed only during a shot, which it cancels. Without a shot, the editor would
        // take it as the wish to leave.
        if (Display.ScreenShotForceRes) Press(SDL_SCANCODE_ESCAPE);
        Frames(50);
        // A shot may end with a message, which has to be closed before the next command can open
        // its dialog.
        if (GetDialog() == "FrameMessage") Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(50);
    }
    SaveFilm(u"One");
    ChooseReplay(u"Autosaves\\One.Replay.Kvz", "ButtonView");
    ASSERT_TRUE(RunUntil([&] { return bool(Game->ClipViewer); })) << GetState();
    Frames(20);
    Press(SDL_SCANCODE_ESCAPE);
    // The film is also opened in the simple editor and left without saving, so all three ways to
    // show a film are covered before the last race.
    ChooseReplay(u"Autosaves\\One.Replay.Kvz", "ButtonSimpleEdit");
    GetTracker();
    Press(SDL_SCANCODE_ESCAPE);
    ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameAskYesNo"; })) << GetState();
    Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    EXPECT_EQ(race(), before);
}

TEST_F(WholeTitle, SeveralMapsArePlayedInTurn)
{
    for (const char16_t* const name : { u"Bay", u"Oasis" }) Environment.SaveRaceMap(name);
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    for (const char16_t* const file : { u"Bay.Map.Kvz", u"Oasis.Map.Kvz" })
        Game->Flow->Playlist.push_back(MapInfoCache().GetOrCreateForFid(*UserFolders().FindFid(kMapsFolder, file)));
    // The kind of game is set by hand, because the test fills the playlist itself and does not go
    // through the pages that would set it.
    Game->LocalGame.Kind = kLocalHotSeat;
    Choose(EMenuResult::PlayOn);
    // The mode alone is not enough: between two maps the old one may still be in the playground,
    // so the name is compared as well.
    const auto isOn = [&](const char16_t* name) {
        return RunUntil([&] {
            return IsIn(CGameSwitcher::EMode::Playground) && Game->GetChallenge() &&
                   Game->GetChallenge()->MapName == name;
        });
    };
    for (const char16_t* const name : { u"Bay", u"Oasis" }) {
        ASSERT_TRUE(isOn(name)) << GetState();
        ASSERT_TRUE(Drive()) << GetState();
    }
    // After the last map the list begins again from the front, and Escape ends it.
    ASSERT_TRUE(isOn(u"Bay")) << GetState();
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
}

// A title without an environment is refused each time the player chooses it.
TEST_F(WholeTitle, WithoutAnEnvironmentIsRefused)
{
    // Taken away before Open, so the title has no environment from the start.
    Title->CollectionFids.clear();
    Open();
    // The second pass shows that the first refusal has left nothing behind that would make the
    // title count as loaded.
    for (int i = 0; i < 2; ++i) {
        static_cast<CGameCtnMenusDrovaSphere&>(*Game->Menus).TitleToLaunch = Title;
        Choose(EMenuResult::UseTitle);
        ASSERT_TRUE(RunUntil([&] { return GetMessage() == "This title isn't playable."; })) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        ASSERT_TRUE(RunUntil([&] { return !Game->LoadedDrovaTitle; })) << GetState();
        Frames(10);
        EXPECT_FALSE(Game->LoadedCore);
        // The core must have been detached again, or it would keep pointing to the program after
        // the title is gone.
        EXPECT_FALSE(Core->DrovaSphere);
    }
}

TEST_F(WholeTitle, MapsAreBuiltAndDriven)
{
    using enum CGameSwitcher::EMode;
    // A race needs a start and a finish, so these two blocks take the roles, and the road between
    // them joins the course.
    Environment.House->WayPointType = EWayPointType::Start;
    Environment.Tower->WayPointType = EWayPointType::Finish;
    Environment.Ground.Collection->DefaultDecoration.Set(Environment.Decoration.Get());
    // the collection of items, which the player cannot choose as an environment
    const CMwNodRef<CGameCtnCollection> items = new CGameCtnCollection;
    const CMwNodRef<CGameCtnChapter> common = CGameCtnChapter::CreateForCollectionId(CMwId("Common"));
    common->CollectionFid = Attach(*items, u"Common.Collection.Kvz").Fid.Get();
    Core->CollectionCommonFid.Set(items.Get());
    Open();
    // Can be done only after Open, because the catalog belongs to the running program. The test
    // then makes sure that the editor opens with the other environment, although this chapter is
    // listed.
    Game->GlobalCatalog->Chapters.push_back(common);
    ASSERT_TRUE(Launch()) << GetState();
    Do("MenuCreateChallenge_OnAdvanced");
    ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
    Frames(10);
    {
        auto& editor = static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod());
        const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
        map->ChallengeParameters->MapType = u"Race";
        // Raises the cursor, so that the next blocks are placed in the air.
        for (int i = 0; i < 3; ++i) Press(SDL_SCANCODE_PAGEUP);
        // Places start, road and finish one behind the other, with two steps of the cursor after
        // each. The list names its type, because the three models may be pointers to different
        // classes.
        for (CGameCtnBlockInfo* const model : std::initializer_list<CGameCtnBlockInfo*>{
                 Environment.House.Get(), Environment.Road.Get(), Environment.Tower.Get() }) {
            editor.SelectBlockModel(model);
            Press(SDL_SCANCODE_SPACE);
            EXPECT_TRUE(std::ranges::any_of(map->Blocks, [=](const auto& each) { return each->BlockInfo == model; }))
                << GetState();
            Press(SDL_SCANCODE_UP);
            Press(SDL_SCANCODE_UP);
        }
        editor.Press(EMapAction::Validate);
        ASSERT_TRUE(RunUntil([&] { return IsIn(Playground); })) << GetState();
        Game->LinkHandler->SetCmdLineUrl("#score=a:b:1:1"); // a link is opened while the player drives
        ASSERT_TRUE(Drive()) << GetState();
        ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameAskYesNo"; })) << GetState();
        // Checked while the question about the link is still open: the finish must validate the
        // map at once, whatever the player answers.
        EXPECT_TRUE(map->IsValidated());
        Answer(Game->BasicDialogs->Dialogs, "ButtonNo"); // the player wants to go on editing, so the link is forgotten
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        ASSERT_TRUE(SaveMap(u"Built")) << GetState();
    }
    // Starts a new program, so the map comes from its file and not from the memory of the editor.
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    CGameCtnChallengeInfo* const info = MapInfoCache().FindByStrippedName(u"Built");
    ASSERT_TRUE(info);
    EXPECT_EQ(info->TitleId, Title->Id);
    ChooseMap(info);
    EXPECT_TRUE(Drive()) << GetState();

    // Records belong to the course. They stay after a change of looks, but not after a change of the course.
    const auto isMainPage = [&] { return GetPage() == "FrameMain"; };
    ASSERT_TRUE(RunUntil(isMainPage)) << GetState();
    // The id and the time are the reference for both passes below. The entry in the cache stays
    // the same object, so `info` shows each change directly.
    const CMwId id = info->MapIdent.Id;
    const u32 time = info->BestTime;
    EXPECT_NE(time, kNoScore);
    for (const bool isNewCourse : { false, true }) {
        SCOPED_TRACE(isNewCourse);
        Game->Menus->CurrentPage = EMenuPage::Editors;
        ChooseMap(info);
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        auto& editor = static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod());
        const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
        if (isNewCourse) {
            editor.SelectBlockModel(Environment.Road.Get());
            // Moves the cursor three cells up and to the left, away from the existing blocks, so
            // the road can be placed there.
            for (int i = 0; i < 3; ++i) Press(SDL_SCANCODE_PAGEUP), Press(SDL_SCANCODE_LEFT);
            Press(SDL_SCANCODE_SPACE);
            EXPECT_FALSE(map->IsValidated());
            // Saving the changed course gives the map a new id and takes away the record. After
            // undoing and saving again, both the old id and the old record must come back.
            for (const bool isThere : { true, false }) { // the author saves the change, and then undoes it
                if (!isThere) editor.UndoRedo(true);
                ASSERT_TRUE(SaveMap(u"Built")) << GetState();
                EXPECT_EQ(info->MapIdent.Id == id, !isThere);
                EXPECT_EQ(info->BestTime, isThere ? kNoScore : time);
            }
            editor.UndoRedo(false);
            // The redone change leaves the map without validation, so it has to be driven again
            // before the check behind this branch can hold.
            editor.Press(EMapAction::Validate);
            ASSERT_TRUE(Drive()) << GetState();
            ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
            Frames(10);
        } else {
            const CMwNodRef<CGameCtnBlockSkin> skin = new CGameCtnBlockSkin;
            skin->PackDesc = &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(u"Skins\\Any\\Red.tga", {});
            SetBlockSkin(editor, *map->GetFirstStartBlock(), skin);
            // Undo and redo leave the map with its new skin. Neither step may cost the validation,
            // since the course is the same.
            for (const bool isUndo : { true, false }) editor.UndoRedo(isUndo);
        }
        EXPECT_TRUE(map->IsModified && map->IsValidated());
        ASSERT_TRUE(SaveMap(u"Built")) << GetState();
        ASSERT_TRUE(LeaveEditor()) << GetState();
        // The cache must update its entry and not add a second one, or the pointer that the menus
        // hold would go stale.
        EXPECT_EQ(MapInfoCache().FindByStrippedName(u"Built"), info);
        EXPECT_EQ(info->MapIdent.Id == id, !isNewCourse);
        EXPECT_EQ(info->BestTime, isNewCourse ? kNoScore : time);
        EXPECT_EQ(info->Medal == EMedal::None, isNewCourse);
        EXPECT_NE(info->AuthorTime, kNoScore);
    }
}

// Old puzzles are solved with the blocks in their stock. Only the file of the screen says which buttons save and load
// the solution. The player builds on after each save.
TEST_F(WholeTitle, PuzzlesKeepTheBlocksThatThePlayerHasDriven)
{
    using enum CGameSwitcher::EMode;
    // A reference into the core, so a change takes effect in the next race without restarting the
    // program.
    bool& savesBestRuns = static_cast<CRacingCore&>(*Core).SavesBestRuns;
    const CMwNodRef<CScene2d> screen = NewEditorScreen("Button ButtonTest Button ButtonKeep Button ButtonBringBack");
    const auto find = [&](const char* name) {
        return FindControlByName(static_cast<CControlBase*>(screen->GetInterfaceRoot()), name);
    };
    // The binding is all that connects a button to the action. The names of the buttons themselves
    // mean nothing to the program.
    find("ButtonKeep")->BindMember(nullptr, "ButtonSaveOnClick"); // as the file does
    find("ButtonBringBack")->BindMember(nullptr, "ButtonLoadOnClick");
    OnCreate = [&] {
        Game->SetResources(new CGameResources);
        Game->Resources->InterfaceEditorFid.Nod = screen;
    };
    const auto savePuzzle = [&](const CFastString& name) {
        const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(Widen(name));
        map->BlockStock = new CGameCtnCollectorList;
        map->BlockStock->SetCount(Environment.Road->Ident, 5);
        // Without compression the bytes of the file can be searched and changed in place.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*map->Fid, *map, kSaveEmbedded)); // not compressed
        // Only old programs have saved puzzles, so the kind of the map is changed in the file. The next chunk follows.
        const std::string path = "user/Maps/" + name + ".Map.Kvz";
        std::string file = Environment.Files.Disk.Read(path);
        // The length of 8 is given because the pattern contains zero bytes, which would end the
        // text otherwise. The first byte of the match is the one to change, and the rest makes the
        // place unique.
        const size_t kind = file.find(std::string("\x08\0\0\0\x17\x30\x04\x03", 8));
        ASSERT_NE(kind, file.npos);
        file[kind] = char(EMapKind::OldPuzzle);
        Environment.Files.Disk.Write(path, file);
        // Drops the object from memory, so the program reads the changed file instead.
        map->Fid->UnlinkNod();
    };
    for (const char* const name : { "Oasis", "Bay" }) savePuzzle(name);

    const auto open = [&](const char16_t* name) {
        Game->Menus->CurrentPage = EMenuPage::Editors;
        ChooseMap(MapInfoCache().FindByStrippedName(name));
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        ASSERT_EQ(static_cast<CGameEditorModule*>(Game->Editor.Nod())->GetMapEditor(),
                  CGameEditorModule::EMapEditor::Puzzle);
        for (int i = 0; i < 3; ++i) Press(SDL_SCANCODE_PAGEUP); // roads are only built in the air
    };
    const auto click = [&](const char* button) {
        find(button)->OnAction();
        Frames(10);
    };
    // Returns the text that the player sees, so one helper serves for both the success and the
    // refusal. The message is closed before it returns, as it would block the next click.
    const auto save = [&] {
        click("ButtonKeep");
        const CFastString message = GetMessage();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(10);
        return message;
    };
    // Each call places one road a step further on, so the first call of a visit gives one road and
    // the second gives two.
    const auto build = [&] {
        Press(SDL_SCANCODE_1);
        Press(SDL_SCANCODE_UP);
        Press(SDL_SCANCODE_SPACE);
    };
    const auto countRoads = [&] {
        return std::ranges::count(Game->GetChallenge()->Blocks, Environment.Road->Ident, &CGameCtnBlock::Identifier);
    };
    constexpr const char* kSaved = "Solution saved.";
    constexpr const char* kMustFinish = "You must finish the map before its solution can be saved.";
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    // Oasis comes twice. On the second visit a solution is already stored, but the map must still
    // open empty, with one road after the first build.
    for (const char16_t* const name : { u"Oasis", u"Bay", u"Oasis" }) {
        // The automatic save is on for Bay only. There the player never presses the button after
        // the drive, and the solution has to be stored all the same.
        savesBestRuns = std::u16string_view(name) == u"Bay";
        open(name);
        build();
        EXPECT_EQ(countRoads(), 1);
        EXPECT_EQ(save(), kMustFinish);
        click("ButtonTest");
        ASSERT_TRUE(Drive()) << GetState();
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        if (!savesBestRuns) EXPECT_EQ(save(), kSaved);

        build();
        // A second road makes a course that has not been driven, so the finish of the first one
        // must no longer count.
        EXPECT_EQ(countRoads(), 2);
        EXPECT_EQ(save(), kMustFinish);
        click("ButtonTest");
        ASSERT_TRUE(RunUntil([&] { return IsIn(Playground); })) << GetState();
        Frames(20);
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        EXPECT_EQ(save(), kMustFinish) << "the run was given up";

        click("ButtonBringBack");
        // Loading brings back the one road that was driven. It counts as finished without another
        // drive, and saving it again is allowed.
        EXPECT_EQ(countRoads(), 1);
        EXPECT_EQ(save(), kSaved);
        ASSERT_TRUE(LeaveEditor()) << "nothing is lost: " << GetState();
    }
    Close();
    savePuzzle("Bay"); // with a new id, as after each change that its author saves
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    savesBestRuns = true;
    // Bay has a new id by now, and its former solution must still be found. Both maps are first
    // raced from the main page with the automatic save on, which must not touch the solutions.
    for (const char16_t* const name : { u"Oasis", u"Bay" }) {
        Game->Menus->CurrentPage = EMenuPage::Main;
        ChooseMap(MapInfoCache().FindByStrippedName(name));
        ASSERT_TRUE(Drive()) << GetState();
        ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
        open(name);
        EXPECT_EQ(countRoads(), 0);
        click("ButtonBringBack");
        EXPECT_EQ(countRoads(), 1) << "the race has not replaced the solution";
        // Drives a second solution with two roads to the finish. As a solution with one road is
        // already stored, it stays until the player saves the other one.
        build();
        click("ButtonTest");
        ASSERT_TRUE(Drive()) << GetState();
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        click("ButtonBringBack");
        EXPECT_EQ(countRoads(), 1) << "the player has not saved the other solution";
        EXPECT_EQ(save(), kSaved);
        ASSERT_TRUE(LeaveEditor()) << GetState();
    }
}

// A link that comes during a race is followed after the race. During the race, nothing is seen of the link.
TEST_F(WholeTitle, OpensALinkOnlyAfterTheRace)
{
    Environment.SaveRaceMap(u"Oasis");
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    // The numbers place the link at different moments: right at the beginning, during loading, and
    // when the race is well under way.
    for (const u32 frames : { 1, 4, 40 }) {
        SCOPED_TRACE(frames);
        Frames(10);
        Game->Menus->ShowPageFrame(Game->Menus->FindPage("FrameSolo"));
        Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Oasis");
        ASSERT_TRUE(Game->Menus->RunAction("MenuChooseChallenge_OnOk"));
        Frames(frames);
        Game->LinkHandler->SetCmdLineUrl("#score=a:b:1:1"); // this link names no title
        Frames(3);
        // The main page would show that the program had left the race to follow the link.
        EXPECT_NE(GetPage(), "FrameMain");
        ASSERT_TRUE(Drive()) << GetState();
        ASSERT_TRUE(RunUntil([&] { return GetMessage() == "Could not determine the title to use."; })) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
    }
}

// Every player sees what the author saw, however often the map was opened and changed.
TEST_F(WholeTitle, PlayedMapShowsAsManyBlocksAsTheEditor)
{
    using enum CGameSwitcher::EMode;
    Environment.Ground.Collection->DefaultDecoration.Set(Environment.Decoration.Get());
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    const auto choose = [&](EMenuPage page) {
        Game->Menus->CurrentPage = page;
        ChooseMap(MapInfoCache().FindByStrippedName(u"Hill"));
    };
    // The ten frames let the stage take in the last changes before its blocks are counted.
    const auto countShown = [&] {
        Frames(10);
        return Game->GameScene->Stage->GetBlockCount();
    };
    // The hill is not a block that the author places directly. It belongs to the zone "Cliff" and
    // is set through the terrain mode.
    CGameCtnBlockInfo& hill = *Environment.Ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo();
    // The visits alternate: 0 makes a hill on a new map, 1 replaces it by the house, 2 brings the
    // hill back, and 3 the house again. Each visit starts from the file that the last one saved.
    for (int visit = 0; visit < 4; ++visit) {
        SCOPED_TRACE(visit);
        visit == 0 ? Do("MenuCreateChallenge_OnAdvanced") : choose(EMenuPage::Editors);
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        auto& editor = static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod());
        const bool hasHill = visit % 2 == 0; // on every other visit, there is a hill in place of the house
        const auto change = [&](EMapAction action) {
            editor.Press(action);
            Frames(5);
        };
        const auto shape = [&] {
            editor.SetPlaceMode(EPlaceMode::Terraform);
            editor.SelectTerrainBlockModel(&hill);
            change(hasHill ? EMapAction::CursorPlace : EMapAction::CursorDelete);
        };
        const auto build = [&] {
            editor.SelectBlockModel(Environment.House.Get());
            change(hasHill ? EMapAction::CursorDelete : EMapAction::CursorPlace);
        };
        // What stands there from the last visit is removed first, as both need the same place. On
        // visit 0 the map is new, and there is nothing to remove.
        if (visit != 0) hasHill ? build() : shape();
        hasHill ? shape() : build();
        const size_t shown = countShown();

        ASSERT_TRUE(SaveMap(u"Hill")) << GetState();
        ASSERT_TRUE(LeaveEditor()) << GetState();

        choose(EMenuPage::Main);
        ASSERT_TRUE(RunUntil([&] { return IsIn(Playground); })) << GetState();
        // Counted in the playground after the map was loaded from its file, and compared with the
        // number that the editor showed just before saving.
        EXPECT_EQ(countShown(), shown);
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
    }
}

// Water, changed ground and all else that follows from the author's blocks is there as soon as the author drives, and
// not only once the map is opened again.
TEST_F(WholeTitle, TestDriveFromTheEditorMatchesTheSavedMap)
{
    using enum CGameSwitcher::EMode;
    const SEnvironment& ground = Environment.Ground;
    // Two zones get water, so raising the ground changes the water cells, and the description can
    // notice it.
    for (const char* const zone : { "Cliff", "Rock" })
        ground.Collection->FindZone(CMwId(zone))->WaterType = EZoneWaterType::Shallow;
    ground.Collection->DefaultDecoration.Set(Environment.Decoration.Get());
    Environment.House->WayPointType = EWayPointType::Start;
    Environment.Tower->WayPointType = EWayPointType::Finish;
    Environment.Tower->VariantBaseAir->BlockUnitInfos[0]->TerrainModifierId = CMwId("Snow");
    Dialogs += "\nFrameDialogEditorSetChallengeType: Button ButtonOk";
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    // The name serves as the content, so the two songs differ as files and get different
    // descriptions.
    const auto getSong = [&](const char16_t* name) {
        CSystemFid& file = *user.GetOrCreateFidByPath(CFastStringInt(u"Media\\Musics\\") + name);
        EXPECT_TRUE(file.WriteContent(ToUtf8(name)));
        return &CSystemPackManager::s_Instance->GetPackDescForFid(file);
    };
    Open();
    ASSERT_TRUE(Launch()) << GetState();

    const auto describe = [&] { // describes the loaded map: its water, blocks, music and more
        Frames(10);
        const CGameCtnChallenge& map = *Game->GetChallenge();
        const CHmsCollZone& touched = *Game->GameScene->GetMgrCollision();
        const CMapStage& stage = *Game->GameScene->Stage;
        std::vector<std::string> all{ "water " + ToHex(touched.WaterGrid.Cells),
                                      "type " + ToUtf8(map.GetMapType()) + Format(" %u", map.NbLaps),
                                      Format("vertices %u", map.VertexCount),
                                      Format("shown %u", u32(stage.GetBlockCount())),
                                      Format("off-zone %u", u32(map.OutOfZoneVolume.Boxes.size())) +
                                          (stage.OffZoneMesh ? " shown" : ""),
                                      Format("music %u ", Game->Sounds->GetSlot()) };
        if (map.CustomMusic && map.CustomMusic->PlugFile)
            all.back() += ToUtf8(map.CustomMusic->PlugFile->Fid->FileName);
        for (const auto& block : map.Blocks)
            all.push_back(Format("%s %u %u %u ", block->Identifier.Id.GetText().c_str(), block->Coord.x, block->Coord.y,
                                 block->Coord.z) +
                          block->AppliedTerrainModifierId.GetText(true) + (block->Mobil ? " shown" : ""));
        // The blocks may come in another order after loading, so the lines are sorted. The
        // comparison at the end also requires sorted lists.
        std::ranges::sort(all);
        return all;
    };
    Do("MenuCreateChallenge_OnAdvanced");
    ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
    Frames(10);
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    map->ChallengeParameters->MapType = u"Race";
    // Asked for anew on each use, because the test drive leaves the editor, and a kept reference
    // might point to a former one.
    const auto getEditor = [&]() -> CGameCtnEditorCommon& {
        return static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod());
    };
    // CommitChange closes the change as one step of the history, which the undo steps further down
    // count on.
    const auto build = [&](CGameCtnBlockInfo& model, const GmNat3& cell) {
        EXPECT_TRUE(getEditor().Map.PlaceBlock(model, cell, kNorth));
        getEditor().CommitChange();
    };
    const auto raiseGround = [&] {
        const CMwNodRef<CGameCtnBlockInfo> hill = ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo();
        EXPECT_TRUE(PlaceTerrainBlocks(getEditor().Map, *hill, { 3, 2, 3 }, { 5, 2, 5 }, false).HasChanged);
        getEditor().CommitChange();
    };
    const auto chooseType = [&](std::initializer_list<const char16_t*> types) {
        getEditor().SetStatus(EEditorStatus::ChooseMapType); // as if the user had pressed the button for the map type
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        // The types are set one after the other, with frames between them, so the dialog passes
        // through "Hunt" before it settles on "Race".
        for (const char16_t* const type : types) map->ChallengeParameters->MapType = type, Frames(3);
        Answer(Game->Menus->Dialogs, "ButtonOk");
        Frames(5);
    };
    // Each step works on the map as the former one left it, so they cannot be reordered. Undo and
    // redo are mixed with new changes, because there the state in memory is most likely to differ
    // from the saved file.
    const std::function<void()> steps[] = {
        [&] {
            build(*Environment.House, { 2, 8, 2 }), build(*Environment.Tower, { 5, 8, 5 });
        },
        raiseGround,
        [&] {
            getEditor().SetMapMusicPackDesc(getSong(u"A.ogg")), build(*Environment.Road, { 2, 8, 5 });
        },
        [&] { getEditor().UndoRedo(true), getEditor().UndoRedo(true); },
        [&] { getEditor().SetMapMusicPackDesc(getSong(u"B.ogg")), getEditor().UndoRedo(false); },
        [&] {
            ToggleOffZoneInDraggedBox(getEditor(), { { 0, 2, 0 }, {} }, { { 1, 4, 1 }, {} });
        },
        [&] {
            chooseType({ u"Hunt", u"Race" }), build(*Environment.Tower, { 2, 10, 6 });
        },
        [&] { getEditor().SetMapMusicPackDesc(nullptr), getEditor().Sweep(ESweep::Terrain, true); },
        [&] { getEditor().UndoRedo(true), getEditor().Sweep(ESweep::OffZone, true); },
    };
    std::vector<std::vector<std::string>> driven;
    for (const auto& change : steps) {
        SCOPED_TRACE(driven.size());
        change();
        getEditor().Press(EMapAction::Validate);
        ASSERT_TRUE(RunUntil([&] { return IsIn(Playground); })) << GetState();
        driven.push_back(describe());
        // Each step must change the description, or it would test nothing. The first has no
        // predecessor and is exempt.
        EXPECT_TRUE(driven.size() == 1 || driven.back() != driven.end()[-2]);
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return IsIn(Editor); })) << GetState();
        Frames(10);
        // Saved directly after the drive, so the file "Step 1" belongs to driven[0], "Step 2" to
        // driven[1], and so on.
        ASSERT_TRUE(SaveMap((u"Step " + Widen(std::to_string(driven.size()))).c_str())) << GetState();
    }
    ASSERT_TRUE(LeaveEditor()) << GetState();
    for (size_t i = 0; i < driven.size(); ++i) {
        SCOPED_TRACE(i);
        ChooseMap(MapInfoCache().FindByStrippedName(u"Step " + Widen(std::to_string(i + 1))));
        ASSERT_TRUE(RunUntil([&] { return IsIn(Playground); })) << GetState();
        std::vector<std::string> differences;
        // Collects the lines that are in only one of the two descriptions. An empty result means
        // that they are equal, and otherwise the failure shows just the lines that differ.
        std::ranges::set_symmetric_difference(driven[i], describe(), std::back_inserter(differences));
        EXPECT_EQ(differences, std::vector<std::string>());
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
    }
}

TEST_F(WholeTitle, CancelledLoadingLeavesNothingBehind)
{
    Open();
    const CMwNodRef<CPlugMusic> music = Game->Sounds->SlotThreeOverride;
    bool isOver = false;
    // Each pass lets the loading get one wait further and then cancels it, until it finishes. So
    // every point at which it can be suspended is cancelled once. The limit of 20 ends the test if
    // it never finishes.
    for (int waits = 1; !isOver && waits < 20; ++waits) {
        {
            // The routine is destroyed at the end of this block, which cancels it if it is not
            // done. The checks stand outside the block for this reason.
            CMwRoutineOf<bool> loading = Game->LoadTitle(Title);
            for (int i = 0; !isOver && i < waits; ++i) isOver = !loading.Resume();
        }
        // Title and core must be there exactly if the loading got to its end. No state in between
        // is allowed.
        EXPECT_EQ(bool(Game->LoadedDrovaTitle), isOver) << waits;
        EXPECT_EQ(bool(Core->DrovaSphere), isOver) << waits;
        EXPECT_FALSE(Game->BasicDialogs->IsDialogShown()) << waits;
        EXPECT_EQ(Game->Sounds->SlotThreeOverride, music);
    }
    EXPECT_TRUE(isOver);
}

// The script of the home page goes on while the player is on another page. It must not lead the player back.
TEST_F(WholeTitle, HomePageScriptDoesNotPullThePlayerBack)
{
    // Gives the same page to every request. Its script opens a link in an endless loop and yields
    // after each round, so it keeps trying to lead the player away.
    CScriptedWebServer proxy([](const std::string&) {
        return WebAnswer("200 OK", "<drovalink version='1'><script>main() { while (True) { OpenLink("
                                   "\"http://home.example/on\", CYvScript::LinkType::Goto); yield; } }</script>"
                                   "</drovalink>");
    });
    Environment.SaveRaceMap(u"Cup\\A\\Oasis");
    Title->MenuMainDrovalinkUrl = "http://home.example/";
    Pages += "\nFrameMenuCustom: Frame FrameDrovalinkPageContainer";
    Open();
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(user->GetFolderByPath(u"Maps\\Cup\\"), {}, Title->Id);
    // Sends the requests of the program to the local server, so the made-up host name is never
    // looked up. It has to be set before the title's page is loaded.
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    static_cast<CGameCtnMenusDrovaSphere&>(*Game->Menus).TitleToLaunch = Title;
    Choose(EMenuResult::UseTitle);
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMenuCustom"; })) << GetState();
    // Kept outside the lambda, because the requests are taken from the list when they are read.
    // One that was seen must still count in later calls.
    bool hasLedOn = false;
    const auto leadsOn = [&] {
        for (const std::string& request : proxy.TakeRequests()) hasLedOn |= request.find("/on") != request.npos;
        return hasLedOn;
    };
    EXPECT_TRUE(RunUntil(leadsOn)) << GetState();
    Do("MenuDrovaSphere_OnCardSolo");
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameSolo"; })) << GetState();
    // Gives the script many more chances to open its link while another page is shown.
    Frames(100);
    EXPECT_EQ(GetPage(), "FrameSolo");
    // The variable belongs to the whole process and would otherwise affect the tests that run
    // later.
    unsetenv("http_proxy");
}

// The title's look and music last until the player goes back to the start page, and come again with the title.
TEST_F(WholeTitle, MenusUseTheMusicAndHeaderPictureOfTheTitle)
{
    const CMwNodRef<CPlugFileWav> song = new CPlugFileWav;
    Title->MenuMusicFid = Attach(*song, u"Song.wav");
    const CMwNodRef<CPlugFileImg> picture = new CPlugFileImg;
    Title->MenuHeaderFid = Attach(*picture, u"Header.dds");
    const CMwNodRef<CControlStyle> header = new CControlStyle;
    header->Id = CMwId("BgMainMenuTitleHeader");
    Open();
    // The style sheet is given to the game after Open, since the game object does not exist
    // before.
    Game->TitleMainDefaultStyleSheet = new CControlStyleSheet;
    Game->TitleMainDefaultStyleSheet->SetBuffer(new CMwRefBuffer);
    Game->TitleMainDefaultStyleSheet->GetBuffer()->Add(header.Get());
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(Launch()) << GetState();
        ASSERT_TRUE(Game->Sounds->SlotThreeOverride);
        EXPECT_EQ(Game->Sounds->SlotThreeOverride->PlugFile.Nod(), song.Nod());
        ASSERT_TRUE(header->ButtonDefaultIcons);
        EXPECT_EQ(static_cast<CPlugBitmap&>(*header->ButtonDefaultIcons->Values[0]).Image, picture);
        Choose(EMenuResult::LeaveTitle);
        // Leaving resets the music and the picture, although the title itself stays loaded. The
        // second pass must therefore set them again without a fresh load.
        EXPECT_FALSE(Game->Sounds->SlotThreeOverride || header->ButtonDefaultIcons);
        EXPECT_TRUE(Game->LoadedDrovaTitle);
    }
}

// Before the player joins a server, the program loads the title of this server.
TEST_F(WholeTitle, JoiningAServerFirstLoadsItsTitle)
{
    Open();
    const CMwNodRef<CGameNetServerInfo> server = Game->Network->CreateServerInfo();
    // Returns when the request has been taken up, which does not mean that the player is
    // connected. The messages checked afterwards tell how it went.
    const auto join = [&](const char* title) {
        server->TitleIdName = title;
        Game->Network->PendingJoin = { CGameNetwork::EMenuAction::Join, server };
        return RunUntil([&] { return !Game->Network->PendingJoin; });
    };
    ASSERT_TRUE(join("Nowhere"));
    EXPECT_EQ(GetMessage(), "Could not find the title Nowhere.");
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    // A title that is unknown must stop the joining before anything is loaded.
    EXPECT_FALSE(Game->LoadedDrovaTitle);
    ASSERT_TRUE(join("Racing")) << GetState();
    EXPECT_EQ(Game->LoadedDrovaTitle, Title);

    // No server is running, so the attempt has to fail. That it was made at all shows that the
    // joining went on after the title was loaded.
    ASSERT_TRUE(RunUntil([&] { return GetMessage().starts_with("Could not connect"); })) << GetState();
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    EXPECT_TRUE(Game->LinkHandler->SetCmdLineUrl("#join=127.0.0.1::0@Other"));
    ASSERT_TRUE(RunUntil([&] { return GetMessage().ends_with("is not installed into a station."); })) << GetState();
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    Choose(EMenuResult::UseTitle);
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown()) << "the player goes on with the loaded title: " << GetState();
}

TEST_F(WholeTitle, NewCoreIsAttachedBeforeTheOldOneIsDetached)
{
    // Both cores write to one shared text, each after the work of the base class, so the text
    // shows the order of calls across the two objects.
    struct CCore : CGameDrovaTitleCore {
        explicit CCore(CFastString& log) : Log(log) {}
        void Attach(CGameDrovaSphere& app) override { CGameDrovaTitleCore::Attach(app), Log += DisplayName + '+'; }
        void Detach(CGameDrovaSphere& app) override { CGameDrovaTitleCore::Detach(app), Log += DisplayName + '-'; }
        CFastString& Log;
    };
    CFastString log;
    Open();
    for (const char* const name : { "a", "b" }) {
        const CMwNodRef<CCore> core = new CCore(log);
        core->DisplayName = name;
        const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
        title->TitleCoreFid = Attach(*core, (Widen(name) + u".TitleCore.Kvz").c_str());
        title->GeneratedCampaign = new CGameCtnCampaign;
        MakeTitleCurrent(*Game, title);
        // The campaign in use is that of the title. Unloading must let go of it, as the last check
        // shows.
        Game->CurrentCampaign = Game->TitleCampaign;
    }
    UnloadTitle(*Game);
    // The title b is attached while a is still there, and only then is a detached. The last entry
    // comes from UnloadTitle.
    EXPECT_EQ(log, "a+b+a-b-");
    EXPECT_FALSE(Game->CurrentCampaign);
}

// This test has no renderer that could compute light. So existing light maps are packed, and the report has a line for
// each map without a light map.
TEST_F(WholeTitle, PacksExistingLightMapsAndReportsFailedOnes)
{
    const CRecordingRenderer renderer;
    Environment.Decoration->DecoMood->HmsLightMap.Nod = new CHmsLightMap;
    Config->Display->LightMapQuality = 3;
    const CMwNodRef<CPlugFileWav> song = new CPlugFileWav;
    Title->MenuMusicFid = Attach(*song, u"Song.wav");
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    for (const char16_t* const path : { u"Maps\\Dark.Map.Kvz", u"Maps\\Lit.Map.Kvz" }) {
        const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
        map->CreateUid();
        // Index 5 is the first letter after "Maps\", so only Dark gets a house. This makes its
        // light differ from that of Lit, and the light map stored for Lit cannot serve for both.
        if (path[5] == 'D') Environment.AddBlock(*map, CMwId("House"), { 3, 2, 3 });
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *map, user));
    }
    Open();
    // Has to follow Open, because it needs the running program, and precede the computation, which
    // looks for the stored file.
    const CFastStringInt name = StoreLight(u"Maps\\Lit.Map.Kvz");

    Game->CommandLine.Options.push_back({ "/user", u"" });
    SGameProgram::Core->SetFixedStep(true, 100);
    CMwRoutine run;
    bool isReported = false;
    // The routine is started afresh in each pass and gets one wait further, so it is cancelled at
    // each of its waits. The checks at the top of the next pass make sure that no dialog, title,
    // map, scene or music is left.
    for (u32 waits = 0; !isReported && waits < 200; ++waits) {
        run = {}; // cancels the routine, which gets one wait further in each pass, until it shows its report
        ASSERT_FALSE(Game->BasicDialogs->IsDialogShown() || Game->BasicDialogs->KeepsAnsweredWaitMessages) << waits;
        ASSERT_FALSE(Game->LoadedDrovaTitle || Game->GetChallenge() || Game->GameScene) << waits;
        ASSERT_FALSE(Game->Sounds->SlotThreeOverride) << waits;
        run = ComputeAllChallengeShadowsByTitle(*Game);
        for (u32 i = 0; i < waits && !isReported; ++i, Frame()) {
            run.Resume();
            // The lines of the report begin with the name of a map in quotation marks, which tells
            // the report from the messages about progress.
            isReported = GetMessage().starts_with("\"");
        }
    }
    ASSERT_TRUE(isReported) << GetState();
    EXPECT_TRUE(GetMessage().find("Dark.Map.Kvz\" LightMap compute failed : ") != CFastString::npos) << GetMessage();
    EXPECT_TRUE(GetMessage().find("Lit.Map.Kvz") == CFastString::npos) << GetMessage();
    CPlugFileZip zip;
    CSystemFid* const file = user->GetFidByPath(u"LightmapsCopy\\Racing_Lightmaps.zip");
    ASSERT_TRUE(file && zip.LoadFromFid(*file) && zip.Install(user, true));
    // One file only, and its name is the one that StoreLight returned: Lit was packed, and Dark
    // had nothing to pack.
    ASSERT_EQ(zip.ListFids().size(), 1u);
    EXPECT_EQ(zip.ListFids()[0]->FileName, name);
}

// Players who get only the file of a map see its light, too, because the file holds a small copy of the light map.
TEST_F(WholeTitle, ComputingShadowsRenewsTheFilesOfMaps)
{
    // Gives each bitmap a picture of 8 by 8, so there is something to make a thumbnail from
    // without real drawing.
    struct CPaintingViewport : CRecordingViewport {
        void CreateBitmap(CPlugBitmap& bitmap, SHmsNat2) override { bitmap.Image = NewImage(8); }
    } viewport;
    const CPlainCodec webP(EImageCodec::WebP), jpeg(EImageCodec::Jpeg), png(EImageCodec::Png);
    const CRecordingRenderer renderer;
    float& saturation = CHmsLightMap::s_SampledSaturation; // changes with the light map that is shown
    // The variable is static, so a change that stayed would reach the other tests.
    const CScopedValue formerSaturation(saturation, saturation);
    const CMwNodRef<CHmsLightMap> light = new CHmsLightMap;
    light->LightMap = new CPlugBitmap;
    Environment.Decoration->DecoMood->HmsLightMap.Nod = light;
    Config->Display->LightMapQuality = 3;
    const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
    map->CreateUid();
    // The block stock has to outlast the saving, and the check in `compute` looks for it in the
    // renewed file.
    map->CreatedWithEditorSimple = true;
    map->BlockStock = new CGameCtnCollectorList;
    map->BlockStock->SetCount(Environment.House->Ident, 5);
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Maps\\Lit.Map.Kvz", *map, Environment.Files->GetUserFolder()));
    Open();
    StoreLight(u"Maps\\Lit.Map.Kvz");

    const auto compute = [&](const char* option) {
        Game->CommandLine.Options.push_back({ option, u"" });
        // Runs the routine to its end, with one frame after each step. A message would mean that a
        // map had failed, so none may appear.
        for (CMwRoutine run = ComputeAllChallengeShadowsByTitle(*Game); run.Resume(); Frame())
            ASSERT_NE(GetDialog(), "FrameMessage") << GetMessage();
        CSystemFid& file = *Environment.Files->GetUserFolder()->GetFidByPath(u"Maps\\Lit.Map.Kvz");
        // Without this, loading would return the object that is still in memory, and the check
        // would say nothing about the file.
        file.UnlinkNod();
        const auto saved = LoadNodRefFromFid<CGameCtnChallenge>(file);
        EXPECT_TRUE(saved->HasLightMapCache());
        EXPECT_EQ(saved->BlockStock->Stocks.size(), 1u) << "the simple editor still offers the same blocks";
        // A thumbnail is expected only with its option. Both sides are negative, so the check also
        // fails if a picture is made without being asked for.
        EXPECT_EQ(saved->ThumbnailJpeg.empty(), option != CFastString("/thumbnail"));
    };
    const CFastStringInt path = Environment.Files.Disk.Path + u"user\\Maps\\Lit.Map.Kvz";
    // The file must be renewed although it is write-protected, and be protected again afterwards.
    SetReadOnly(path, true);
    compute("/user");
    EXPECT_TRUE(GetFileStatus(path).IsReadOnly) << "as before";
    const u64 date = GetFileStatus(path).LastWriteTime;
    // The second run finds the light already in the file. It must leave the file untouched, which
    // the unchanged date shows.
    compute("/user");
    EXPECT_EQ(GetFileStatus(path).LastWriteTime, date) << "nothing has changed";
    Game->Viewport = &viewport;
    compute("/thumbnail");
    // The viewport is a local variable and ends with the test, while the program is closed later.
    // The pointer has to be taken back first.
    Game->Viewport = {};
}

TEST_F(WholeTitle, HasTheSkinsOfItsCarsAndNoOtherEnvironments)
{
    Car->Skin = new CPlugGameSkin;
    Car->Skin->DirName = "Vehicles\\Car";
    Car->Skin->AddEntry(nullptr, "Diffuse", ClassIdOf<CPlugFileImg>);
    CSystemFid& skin =
        *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Skins\\Vehicles\\Car\\Red.tga");
    ASSERT_TRUE(skin.WriteContent("red"));
    Open();
    const CMwNodRef<CGameCtnChapter> other = CGameCtnChapter::CreateForCollectionId(CMwId("Desert"));
    // Any existing file will do here, because the chapter is only meant to be seen and refused,
    // and never loaded.
    other->CollectionFid = &skin;
    Game->GlobalCatalog->Chapters.push_back(other);
    ASSERT_TRUE(Launch()) << GetState();
    const CGameCtnChapter* const chapter = Game->GlobalCatalog->FindChapterByCollection(CMwId("Moon"));
    CMwNodRef<CGameCtnArticle> car = chapter ? chapter->FindArticle(Car->Ident) : nullptr;
    ASSERT_TRUE(car);
    EXPECT_EQ(car->SkinPackDescs.size(), 1u);
    // The title unlocks the chapter of its own environment, while the one of another environment
    // must stay locked.
    EXPECT_TRUE(chapter->Unlocked);
    EXPECT_FALSE(other->Unlocked);

    // When a pack goes, its skins go, too.
    CSystemFid& packed = *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Packs\\A.Title.Pack.Kvz");
    // The pack brings a second skin for the same car under the name Blue. The player's own skin
    // Red stays on the disk beside it.
    CPlugFilePack pack;
    ASSERT_TRUE(pack.OpenForWriting(packed) && pack.AddFile(skin, u"Skins\\Vehicles\\Car\\Blue.tga") &&
                pack.CloseWriting());
    CSystemFid* const packs[] = { &packed };
    // Opens and unloads the pack twice. After each round only Red may be left: a skin that stayed
    // would raise the count to 2, and one that was removed too eagerly would lower it to 0.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(Game->Packs.OpenTitle(packs));
        const std::vector<CSystemFid*> files = Game->Packs.GetFilesInOpenTitle();
        AddTitleContentToLists(*Game, { true, { files.begin(), files.end() } });
        UnloadTitle(*Game);
        EXPECT_EQ(car->SkinPackDescs.size(), 1u);
    }
    ASSERT_TRUE(skin.DeleteOnDisk(true));
    ASSERT_TRUE(Launch()) << GetState();
    // Looked up again, because the launch may have made a new article for the car.
    car = chapter->FindArticle(Car->Ident);
    EXPECT_TRUE(car && car->SkinPackDescs.empty());
}

// The author changes a song, but does not save the maps with this song anew. These maps play the new song. Maps of
// other authors play the old one, if it is still to be found.
TEST_F(WholeTitle, MapsFindTheirSongAfterItsFileChanges)
{
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    using FMap = CMwNodRef<CGameCtnChallenge>;
    // The map uses the song in three places, for the music, the mod and a sign. All three must
    // lead to the same description, so it is enough to return the file of one. A map that could
    // not be loaded gives null.
    const auto songOf = [](const FMap& map) -> const CSystemFid* {
        if (!map) return nullptr;
        const CMwNodRef<CSystemPackDesc>& song = map->CustomMusicPackDesc;
        EXPECT_TRUE(map->ModPackDesc == song && map->Blocks[0]->Skin->PackDesc == song) << "that all name one file";
        return song->GetFid();
    };
    const auto load = [&](const CFastStringInt& map) {
        return LoadChallengeQuietly(*Game, user.GetFidByPath(u"Maps\\" + map + u".Map.Kvz")).Map;
    };
    Open();
    CSystemFid& song = *user.GetOrCreateFidByPath(u"Media\\Musics\\Song.ogg");
    ASSERT_TRUE(song.WriteContent("old"));
    const CFastString me = GetAuthorIdentity(*Game).Login;
    // The two maps differ in their author only, which is what decides about the song later.
    for (const auto& [name, author] : { std::pair(u"Own", me), { u"Other", "somebody" } }) {
        const FMap map = Environment.NewMap();
        map->CreateUid();
        map->SetAuthorInfo({ .Login = author });
        map->CustomMusicPackDesc = map->ModPackDesc = &packs.GetPackDescForFid(song);
        const CMwNodRef<CGameCtnBlockSkin> sign = new CGameCtnBlockSkin;
        sign->PackDesc = map->ModPackDesc;
        Environment.AddBlock(*map, CMwId("House"), { 3, 2, 3 }).Skin = sign;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(CFastStringInt(u"Maps\\") + name + u".Map.Kvz", *map, &user));
    }
    const CMwNodRef<CGameCtnReplayRecord> recorded = new CGameCtnReplayRecord;
    // The replay holds its own copy of the map, so it must find the song in the same way as a map
    // file does.
    recorded->SetChallenge(load(u"Other").Get());
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Replays\\Last.Replay.Kvz", *recorded, &user));
    recorded->Fid->UnlinkNod();
    ASSERT_TRUE(song.WriteContent("new"));
    packs.ClearPackDescs(); // as if the program had been started again
    // Only the new version exists now, so both maps take it, whoever made them.
    EXPECT_EQ(songOf(load(u"Own")), &song);
    EXPECT_EQ(songOf(load(u"Other")), &song);
    const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(*user.GetFidByPath(u"Replays\\Last.Replay.Kvz"));
    ASSERT_TRUE(replay);
    EXPECT_EQ(songOf(replay->GetChallenge()), &song);
    // the old version of the song, as if it had been downloaded
    CSystemFid& former = *user.GetOrCreateFidByPath(u"Former.ogg");
    ASSERT_TRUE(former.WriteContent("old"));
    // The entry has the checksum of the old content, and by this the map of the other author can
    // find its version. The own map still follows the file with the name, which now holds the new
    // song.
    packs.FindOrCreatePackDesc(ComputeSha256("old"), u"Media\\Musics\\Song.ogg", &former);
    EXPECT_EQ(songOf(load(u"Own")), &song);
    EXPECT_EQ(songOf(load(u"Other")), &former);

    // The old version cannot be found any more. Maps in a pack then find the new one only if it lies in the same pack,
    // whether they are played alone or on a server.
    struct {
        const CFastString Author;
        const char16_t* const Folder;
    } const authors[] = { { me, u"A" }, { "somebody", u"B" } };
    for (const auto& [author, folder] : authors) {
        CPlugFilePack pack;
        pack.Header.AuthorLogin = author;
        ASSERT_TRUE(
            pack.OpenForWriting(*user.GetOrCreateFidByPath(CFastStringInt(u"Packs\\") + folder + u".Pack.Kvz")));
        // Only the pack A contains the song. B has the same maps without it.
        if (author == me) ASSERT_TRUE(pack.AddFile(song, u"Media\\Musics\\Song.ogg"));
        for (const char16_t* const name : { u"Own", u"Other" })
            ASSERT_TRUE(pack.AddFile(*user.GetFidByPath(CFastStringInt(u"Maps\\") + name + u".Map.Kvz"),
                                     CFastStringInt(u"Maps\\") + folder + u"\\" + name + u".Map.Kvz"));
        ASSERT_TRUE(pack.CloseWriting());
    }
    // Without the loose file, the packs are the only places left where the song can be found.
    ASSERT_TRUE(song.DeleteOnDisk(true));
    packs.ClearPackDescs();
    for (const char16_t* const pack : { u"Packs\\A.Pack.Kvz", u"Packs\\B.Pack.Kvz" })
        ASSERT_TRUE(Game->MountPack(*user.GetFidByPath(pack)));
    // Both maps in A follow the song, because it lies in the same pack. In B neither does, not
    // even the own map, although A is mounted as well.
    for (const auto& [map, isFollowing] :
         { std::pair(u"A\\Own", true), { u"A\\Other", true }, { u"B\\Own", false }, { u"B\\Other", false } }) {
        CSystemFid* const file = user.GetFidByPath(CFastStringInt(u"Maps\\") + map + u".Map.Kvz");
        EXPECT_EQ(songOf(load(map)) != nullptr, isFollowing) << ToUtf8(map);
        EXPECT_EQ(songOf(ReadMapFile(file, 1 << 20).Map) != nullptr, isFollowing) << ToUtf8(map);
    }
}

// The player may have an own version of one of the title's files. While the title is loaded, the title's version
// counts.
TEST_F(WholeTitle, TitleFilesTakePrecedenceOverThePlayersFiles)
{
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    lamp->Ident = Environment.Ident(CMwId("Lamp"));
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Blocks\\Moon\\Lamp.ObjectInfo.kvz", *lamp, &user));
    const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Maps\\A.Map.Kvz", *map, &user));
    // The player's own files are remembered here, before the title brings files of the same names.
    CSystemFid *const own = &lamp->Fid->GetMaster(), *const ownMap = &map->Fid->GetMaster();
    CPlugFilePack pack;
    Title->Pack.Fid = user.GetOrCreateFidByPath(u"Packs\\A.Title.Pack.Kvz");
    ASSERT_TRUE(pack.OpenForWriting(*Title->Pack.Fid) && pack.AddFile(*own, u"Blocks\\Moon\\Lamp.ObjectInfo.kvz") &&
                pack.AddFile(*ownMap, u"Maps\\A.Map.Kvz") && pack.CloseWriting());
    Open();
    const auto find = [&]() -> CSystemFid* {
        const CGameCtnArticle* const article = Game->GlobalCatalog->FindArticle(lamp->Ident);
        return article ? article->CollectorFid.Get() : nullptr;
    };
    // Two rounds show that unloading restores the former state completely, so that the title can
    // be loaded over it again.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(Launch()) << GetState();
        // The bytes of the title's file lie in the pack, which tells it from the player's file on
        // the disk.
        EXPECT_TRUE(find() && find()->HasBytesElsewhere());
        EXPECT_FALSE(MapInfoCache().FindByFid(ownMap)) << "maps are listed once";
        UnloadTitle(*Game);
        // After unloading, the item must lead to the player's file again, and the player's map
        // must be back in the list.
        EXPECT_EQ(find(), own);
        EXPECT_TRUE(MapInfoCache().FindByFid(ownMap));
    }
}

TEST_F(WholeTitle, KeepsChatAndStereoscopyOptionsAfterARestart)
{
    Pages += "\nFrameProfileAdvanced: Button CardBack, Button ButtonEnableChat";
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    Game->Menus->RunAction("MenuProfileAdvanced");
    Frames(10);
    // The button switches the chat, which is on at first, so one press turns it off.
    Answer(Game->Menus->Menus, "ButtonEnableChat");
    Game->Game.Profile->GetGameSettings().StereoscopyStrength01 = 0.6f;
    EXPECT_FALSE(CanDisplayChat(*Game));
    ASSERT_TRUE(Quit()) << GetState();

    Open();
    // The new program has not loaded the title yet, so the option must not apply. It comes back
    // only with the title.
    EXPECT_TRUE(CanDisplayChat(*Game)) << "in this title alone";
    ASSERT_TRUE(Launch()) << GetState();
    EXPECT_FALSE(CanDisplayChat(*Game));
    // The strength was set in the profile's settings alone. The program must have carried it over
    // to its own stereoscopy options after the restart.
    EXPECT_EQ(Game->Stereoscopy.Strength, 0.6f);
}
