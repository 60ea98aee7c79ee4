/*
 * Runs the recorder on a clock that the tests step by hand, then checks the ghosts and the clip
 * that come out. A Session owns the scene, the clock, the map and the replay. Players have to be
 * added before a recording begins, because StartRecord goes through its list of players once.
 * Frames then move the clock on by 50 ms at a time, and the samples are compared with positions
 * worked out from the time. The first test hands samples over as network messages instead, and the
 * last one turns a recording into a clip.
 */
#include "core/commands/cmd_buffer_core.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip_group.h"
#include "game/clips/replay_clip.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/players/player.h"
#include "game/replays/ghost_frame.h"
#include "game/replays/net_ghost_recorder.h"
#include "game/replays/replay_record.h"
#include "game/scene/game_mobil.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "tests/car_scene.h"
#include "tests/character_model.h"
#include "tests/fixtures.h"
#include "tests/played_clip.h"

namespace {

// A player that a test can take out of the race, so that StartRecord passes over it.
struct CDriver : CGamePlayer {
    bool IsParticipating() const override { return Participates; }
    bool Participates = true;
};

// A session in which cars stand at 100 m, 200 m and so on.
struct Session : testing::Test {
    Session()
    {
        Core->IsEnabled = true;
        Core->StartSimulation(true);
        Core->IsSimulationEnabled = true;
        // A single step of 99 ms takes the clock from 1 to 100. The steps of 50 ms that follow
        // then meet each multiple of 100.
        Core->SetFixedStep(true, 99);
        Core->Frame(); // the clock began at 1, and now shows a moment at which ghosts take samples
        Core->SetFixedStep(true, 50);
        Map->Collection = new CGameCtnCollection;
        Map->Collection->VehicleIdent.Id = CMwId("Truck");
        Map->Decoration = new CGameCtnDecoration;
        Map->Decoration->OnCreate();
        Map->Size = { 32, 32, 32 };
    }
    CDriver& AddPlayer(const char* login)
    {
        CDriver& player = *Players.emplace_back(new CDriver);
        const CMwNodRef<CGamePlayerInfo> info = Infos.emplace_back(new CGamePlayerInfo);
        info->SetLogin(login);
        info->Name = Widen(login) + u" the Great";
        // The info is in the list by now, so the first player gets number 1 and, below, a car at
        // 100 m.
        info->SetPlayerId(u8(Infos.size()));
        player.SetUser(info.Get());
        player.Mobil = new CGameMobil;
        const auto car = Cars.AddCar();
        car->SetLocation({ {}, { 0, 0, 100 * float(Infos.size()) } });
        player.Mobil->SceneMobil = car.Get();
        return player;
    }
    void Record(u32 ms, bool onlyHumans)
    {
        std::vector<CGamePlayer*> players;
        for (const auto& player : Players) players.push_back(player.Get());
        // 0xFFFFFFFF stands for "no time given", so the replay picks the next sample time itself.
        // With the clock at 100, that is 200.
        Replay->StartRecord(Map.Get(), players, 0xFFFFFFFF, onlyHumans);
        EXPECT_EQ(Replay->GetRecordStartTime(), Core->GetGameTime() + 100) << "the first sample counts as the start";
        // The end is fixed before the first frame. Record(1000) at clock 100 runs 20 frames and
        // leaves the clock at 1100, again a multiple of 100, so that a second recording can start
        // in the same way.
        for (const u32 end = Core->GetGameTime() + ms; Core->GetGameTime() < end;) {
            // The dynamics get the time that the clock will show after this frame, not the one it
            // shows now.
            Cars.Scene->ScenePhy->MgrDynamics->Time = Core->GetGameTime() + 50;
            Core->Frame();
        }
        Replay->StopRecord();
    }

    // Members are destroyed from the last to the first, so the players and the replay let go of
    // their objects before the clock and the scene are gone.
    SCarScene Cars;
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CGameCtnChallenge> Map = new CGameCtnChallenge;
    const CMwNodRef<CGameCtnReplayRecord> Replay = new CGameCtnReplayRecord;
    std::vector<CMwNodRef<CGamePlayerInfo>> Infos;
    std::vector<CMwNodRef<CDriver>> Players;
};

} // namespace

TEST_F(Session, RecordsAPlayerWhoseStatesComeAsMessages)
{
    CGamePlayer* const players[] = { &AddPlayer("bob") };
    Replay->StartRecord(Map.Get(), players, 0xFFFFFFFF, false);
    const u32 start = Replay->GetRecordStartTime();
    CNetGhostRecorder recorder;
    recorder.Start(*Replay);
    // The number 7 ties this ghost to the messages below, which carry the same number.
    recorder.AddGhost(7, *Replay->Ghosts.at(0), ClassIdOf<CSceneVehicleCar>, 12, 50);
    // Both ends are included, so 1000 ms in steps of 50 give 20 intervals and 21 samples.
    for (u32 time = start; time <= start + 1000; time += 50) {
        // A message arrives before the clock has reached its time; the frames after it catch up.
        recorder.OnNetworkSample(time, 7, std::vector<u8>(4));
        while (Core->GetGameTime() < time) Core->Frame();
    }
    EXPECT_EQ(Replay->Ghosts[0]->GetSamples().GetCount(), 21u);
    EXPECT_EQ(Replay->GetDuration(), 1000u);
}

// The recording has each event of the character once.
TEST_F(Session, RecordsAWalkingCharacterAndItsEvents)
{
    CScene3d& scene = *Cars.Scene;
    auto& characters = static_cast<CSceneMgrCharVis&>(*scene.CreateManager(ClassIdOf<CSceneMgrCharVis>));
    const CMwNodRef<CPlugCharVisModel> look = MakeCharVisModel();
    const CMwNodRef<CSceneToyCharacter> runner = new CSceneToyCharacter;
    runner->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*look);
    CDriver& player = AddPlayer("ann");
    // The runner takes the place of the car that AddPlayer made, so this is what the ghost
    // records.
    player.Mobil->SceneMobil = runner.Get();
    scene.AddObject(*runner);
    SSceneCharVisState& state = runner->GetCharVis()->State;
    // The event posted later carries this same Id, which links it to the character.
    state.Id = 1 << 20;
    CGamePlayer* const players[] = { &player };
    Replay->StartRecord(Map.Get(), players, 0xFFFFFFFF, true);
    const u32 start = Replay->GetRecordStartTime();
    for (u32 frame = 0; frame < 40; ++frame) {
        const u32 now = Core->GetGameTime();
        // The character moves at 5 m/s, so its place at a given moment can be worked out again
        // when the ghost is checked.
        state.Pos.z = float(now) * 0.005f;
        // Frame 20 begins at clock 1100. The recording starts at 200, so the event lies 900 ms
        // into it, well within the span that is played back below.
        if (frame == 20) characters.PostEvent({ .Type = 4, .Time = now, .Id = state.Id });
        // The state has to be set and the scene updated before the frame in which the ghost may
        // take its sample.
        scene.Update(now, 0.05f);
        Core->Frame();
    }
    Replay->StopRecord();
    runner->RemoveFromScene();

    const CGameCtnGhost& ghost = *Replay->Ghosts.at(0);
    EXPECT_EQ(ghost.GetSamples().ClassId, ClassIdOf<CSceneToyCharacter>);
    EXPECT_EQ(ghost.GetSamples().GetStartTime(), 0u) << "a film about the replay begins without the character";
    EXPECT_GT(ghost.GetDuration(), 1500u);
    SGameGhostRecordFormat format;
    // The samples are decoded with the format that the ghost itself carries.
    format.ReadFromGhost(ghost);
    SGameGhostFrame shown;
    // Carried from one SampleAt to the next, so that each call knows which moment was shown before
    // it.
    s64 last = SGameGhostFrame::kUnset;
    size_t events = 0;
    for (u32 ms = 100; ms < 1500; ms += 20) {
        shown.SampleAt(ghost.GetSamples(), format, ms * kNsPerMs, &last);
        ASSERT_EQ(shown.Characters.size(), 1u);
        // At 100 ms, for example, the clock showed 200 + 100, so the character should be at 1.5 m.
        EXPECT_NEAR(shown.Characters[0].Pos.z, float(start + ms) * 0.005f, 0.01f) << ms;
        // The 70 steps of 20 ms are shorter than the time between samples. An event shown again in
        // a later step would raise the sum above 1.
        events += shown.CharacterEvents.Events.size();
    }
    EXPECT_EQ(events, 1u);
}

TEST_F(Session, RecordsTheCarsOfParticipatingPlayers)
{
    AddPlayer("ann");
    AddPlayer("bob").Participates = false;
    AddPlayer("bot").GetUser()->PlayerType = CGameNetPlayerInfo::EPlayerType::Computer;
    AddPlayer("eve").Mobil->SceneMobil->RemoveFromScene(); // eve leaves before the first sample
    Record(1000, true);
    // These are ann and eve. Bob does not participate and the bot is not human, but eve still has
    // a Mobil when the recording starts, so she gets a ghost that stays empty.
    ASSERT_EQ(Replay->Ghosts.size(), 2u);
    const CGameCtnGhost& ghost = *Replay->FindGhostByLogin("ann");
    EXPECT_EQ(ghost.Driver.Nickname, u"ann the Great");
    EXPECT_EQ(ghost.Driver.Vehicle.Id, CMwId("Truck"));
    EXPECT_EQ(ghost.Driver.MobilId, CMwId("ann"));
    // The kind is the player's number, and ann was added first.
    EXPECT_EQ(ghost.GhostKind, 1);
    EXPECT_TRUE(ghost.GhostUid.IsAssigned());
    // The samples are those at 200, 300 and so on up to 1100.
    EXPECT_EQ(ghost.GetSamples().GetCount(), 10u);
    EXPECT_NEAR(ghost.GetSamples().GetPosition(5).z, 100, 0.01f);
    EXPECT_EQ(Replay->FindGhostByLogin("eve")->GetSamples().GetCount(), 0u);
    EXPECT_FALSE(ghost.GetIsRecording());

    Record(500, false);
    EXPECT_EQ(Replay->Ghosts.size(), 3u) << "anew, with the computer";
}

// The map has a clip that starts in the cell at 600 m, which the car reaches after 6 s.
TEST_F(Session, ReplayClipContainsTheTriggeredClipsOfTheMap)
{
    const CMwNodRef<CGameCtnMediaBlockTimeSpeed> slowMotion = new CGameCtnMediaBlockTimeSpeed;
    // The slow motion begins 1 s after the start of the clip, which adds 1 s to the expected time
    // below.
    slowMotion->Keys.Keys = { { 1, 0.5f }, { 2, 0.5f } };
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(*slowMotion);
    Map->ClipGroupInGame = new CGameCtnMediaClipGroup;
    Map->ClipGroupInGame->AddClip(clip.Get());
    const std::shared_ptr<CMapGrid> grid = std::make_shared<CMapGrid>(*Map);
    Map->ClipGroupInGame->Triggers[0].Coords = { grid->WorldToCoord({ 0, 0.6f, 600 }) };
    // The box follows from the coordinates, so it has to be updated after they change.
    Map->ClipGroupInGame->Triggers[0].UpdateBox();
    Map->ClipGroupEndRace = new CGameCtnMediaClipGroup; // an editor may leave an empty clip in the map
    Map->ClipGroupEndRace->AddClip(new CGameCtnMediaClip);

    CSceneMobil& car = *AddPlayer("ann").Mobil->SceneMobil;
    struct SDrive {
        // 0.1 m per ms is 100 m/s, so the car reaches 600 m after 6 s.
        void Tick() { Car.SetLocation({ {}, { 0, 0, float(CMwCmdBufferCore::s_Instance->SimulationTimeMs) * 0.1f } }); }
        CSceneMobil& Car;
    } drive{ car };
    Core->GetBuffer(128).AddFastCall(MwBind<&SDrive::Tick>(drive));
    // In 10 s the car covers about 1000 m, so it passes right through the trigger and leaves it
    // again.
    Record(10000, false);

    EXPECT_FALSE(GetReplayClip(*Replay, {})) << "the map is not open";
    Map->Grid = grid;
    const CMwNodRef<CGameCtnMediaClip> shown = GetReplayClip(*Replay, { .WithCamera = true });
    const auto blocks = shown->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockTimeSpeed>);
    // The empty clip of ClipGroupEndRace must not add a block or stop the clip from being built.
    ASSERT_EQ(blocks.size(), 1u);
    EXPECT_NEAR(blocks[0]->GetStart(), 6 + 1, 0.4f) << "a cell takes 0.32 s";
    EXPECT_EQ(shown->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockGhost>).size(), 1u);
    Replay->Clip = clip;
    // A clip that the replay has already is returned itself, and none is built.
    EXPECT_EQ(GetReplayClip(*Replay, {}), clip);
}
