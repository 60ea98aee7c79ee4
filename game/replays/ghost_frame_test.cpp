/*
 * Tests the way from a recorded scene through ghosts to the frames that a replay shows. The
 * fixture converts a small recording, and the tests read the resulting ghosts with SampleAt and
 * compare positions, models and events. Since the players walk 1 m in 100 ms, an expected position
 * follows directly from the time. The last test plays a ghost through a clip block in a scene with
 * its managers, where ids, times and bullet models must become those of the scene.
 */
#include "game/replays/ghost_frame.h"

#include "core/archive.h"
#include "game/clips/block_context.h"
#include "game/clips/blocks/ghost.h"
#include "game/players/player_info.h"
#include "game/replays/ghosts_of_players.h"
#include "game/replays/replay_record.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "hms/item.h"
#include "scene/bullets/mgr_bullet_vis.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/mobil_owner.h"
#include "scene/scene3d.h"
#include "tests/character_model.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

constexpr u32 kNever = 0xFFFFFFFF, kNotice = 4; // kNotice: a kind of event that has only a time and an id
const CMwId kTypes[] = { CMwId("A"), CMwId("B") };
// Bits 20 and up hold the player, and bits 8 to 11 the index of a bullet model, here 1. Player 2
// gets 0x200105.
constexpr u32 IdOf(u32 player) { return player << 20 | 0x105; }

// A recording of the players 2 and 3: 5 frames, 100 ms apart, from 1000 ms on. Both players walk 1 m per frame, have
// guns and bullets of both types, and make an event 50 ms before each frame.
SSceneRecording MakeRecording()
{
    SSceneRecording recording;
    for (u32 i = 0; i < 5; ++i) {
        const u32 time = 1000 + 100 * i;
        SSceneRecording::SFrame& frame = recording.Frames.emplace_back();
        frame.Time = time;
        for (const u32 player : { 2u, 3u }) {
            SSceneCharVisState& character = frame.Characters.emplace_back();
            character.Id = IdOf(player);
            // x tells the players apart, so a record in the wrong ghost shows up at once, and z
            // tells the frame.
            character.Pos = { float(player), 0, float(i) };
            for (const u32 type : { 0u, 1u }) {
                frame.Guns.push_back({ .Id = IdOf(player), .ModelAndHue = type, .Time = time });
                frame.Bullets.push_back({ .Id = IdOf(player), .ModelAndHue = type });
            }
            // The events are at 950, 1050, 1150, 1250 and 1350 ms. The first one comes before the
            // first frame, so a ghost that begins at 1000 ms is expected to show only the other
            // four.
            recording.CharacterEvents.push_back({ .Type = kNotice, .Time = time - 50, .Id = IdOf(player) });
        }
    }
    return recording;
}

// Holds the players 2 and 3, the same as in MakeRecording. `Players` owns the objects, while
// `Infos` has plain pointers to them in the form that the conversion takes.
struct GhostsOfPlayers : testing::Test {
    GhostsOfPlayers()
    {
        for (u8 player = 2; player < 4; ++player) {
            Players.emplace_back(new CGamePlayerInfo)->SetPlayerId(player);
            Infos.push_back(Players.back().Get());
        }
    }
    void Convert(const SSceneRecording& recording, u32 startTime = kNever)
    {
        ConvertReplayToGhosts(recording, Infos, {}, kTypes, startTime, *Replay);
    }

    std::vector<CMwNodRef<CGamePlayerInfo>> Players;
    std::vector<CGamePlayerInfo*> Infos;
    const CMwNodRef<CGameCtnReplayRecord> Replay = new CGameCtnReplayRecord;
};

} // namespace

TEST(GhostFrame, FormatStoresTheNamesOfItsRecordTypes)
{
    SGameGhostRecordFormat format;
    format.SetFromBulletModels(kTypes);
    const CMwNodRef<CGameGhost> ghost = new CGameGhost;
    format.WriteToGhost(*ghost);
    // These bytes fix the order and width of the fields in SGameGhostRecordFormat::Archive, with
    // each name stored as its length and its text. If this fails, ghosts saved before can no
    // longer be read.
    EXPECT_EQ(ToHex(ghost->ExtraData.Bytes),
              ToHex(Hex("00 00 00 00 03 00 00 00 09 00 00 00 02 00 00 00 01 00 00 00 41 01 00 00 00 42")));

    CClassicBufferMemory empty;
    CClassicArchive archive(empty, CClassicArchive::Writes);
    SGameGhostFrame().Archive(archive, format);
    // An empty frame is five empty lists, and each takes a count of four bytes.
    EXPECT_EQ(empty.Bytes, std::vector<u8>(20)) << "no ghost of older programs could be read";

    const CMwNodRef<CGameGhost> former = new CGameGhost;
    // This ghost has no ExtraData, so the version must come from Format. `format` still holds the
    // two names from above, which the seven placeholders have to replace.
    former->EditSamples().Format = 2 << 16 | 5;
    format.ReadFromGhost(*former);
    EXPECT_EQ(format.Major, 2u);
    EXPECT_EQ(format.Minor, 5u);
    EXPECT_EQ(format.BulletModels.size(), 7u);
}

TEST(GhostFrame, TintsFitIntoAByte)
{
    // 255 * 0.5 is 127.5, of which the fraction is dropped. The other two hues lie outside 0 to 1
    // and check both ends of the clamp.
    constexpr std::pair<float, u32> kTints[] = { { 0.5f, 127 }, { 2, 255 }, { -1, 0 } };
    for (const auto& [hue, tint] : kTints) {
        SGameGhostFrame frame;
        frame.Guns.push_back({ .ModelAndHue = 0x12FF34 });
        frame.SetTint({ hue, 0 });
        // Only the middle byte may change: for the hue 0.5, 0x12FF34 becomes 0x127F34.
        EXPECT_EQ(frame.Guns[0].ModelAndHue, 0x120034 | tint << 8);
    }
}

TEST_F(GhostsOfPlayers, HoldOnlyTheRecordsOfTheirPlayer)
{
    SSceneRecording recording = MakeRecording();
    // Player 1 has records here but no entry in `Infos`, so his records must not turn up in either
    // ghost.
    for (u8 player = 1; player < 4; ++player)
        for (auto* const records : { &recording.AuxRecords, &recording.AuxTextRecords, &recording.ExtraBlocks })
            records->push_back({ player, { .A = player } });
    Convert(recording);
    ASSERT_EQ(Replay->Ghosts.size(), 2u);
    for (u32 player = 2; player < 4; ++player) {
        SCOPED_TRACE(player);
        const CGameCtnGhost& ghost = *Replay->Ghosts[player - 2];
        ASSERT_TRUE(ghost.AuxRecords.size() == 1 && ghost.AuxTextRecords.size() == 1);
        for (const SGhostRecord* const record : { &ghost.AuxRecords[0], &ghost.AuxTextRecords[0], &ghost.ExtraBlock })
            EXPECT_EQ(record->A, player);
        const SGhostSamples& samples = ghost.GetSamples();
        ASSERT_EQ(samples.GetCount(), 5u);
        // Times in a ghost count from its first sample: 1400 - 1000 = 400.
        EXPECT_EQ(samples.GetTime(4), 400u);
        SGameGhostRecordFormat format;
        format.ReadFromGhost(ghost);
        // Without this call, reading would drop the guns and bullets as unknown, and the counts of
        // 2 below would fail.
        format.BuildRemap(kTypes);
        SGameGhostFrame frame;
        s64 last = SGameGhostFrame::kUnset;
        std::vector<u32> events;
        // Steps of 25 ms fall exactly on the event times. So each event has to appear in the very
        // step whose time it bears, and in no later one.
        for (u32 ms = 0; ms <= 400; ms += 25) {
            frame.SampleAt(samples, format, ms * kNsPerMs, &last);
            ASSERT_EQ(frame.Characters.size(), 1u);
            EXPECT_EQ(frame.Characters[0].Pos.x, float(player));
            EXPECT_NEAR(frame.Characters[0].Pos.z, float(ms) * 0.01f, 1e-4);
            EXPECT_EQ(frame.Guns.size(), 2u);
            EXPECT_EQ(frame.Bullets.size(), 2u);
            for (const SSceneEvent& event : frame.CharacterEvents.Events) {
                EXPECT_EQ(event.Id, IdOf(player));
                EXPECT_EQ(event.Time, ms);
                events.push_back(event.Time);
            }
        }
        EXPECT_EQ(events, (std::vector<u32>{ 50, 150, 250, 350 }));
    }

    Infos.pop_back(); // the last player has left
    Convert(recording);
    // Two ghosts and not four: converting again into the same replay replaces its ghosts. The
    // player who has left still gets one.
    ASSERT_EQ(Replay->Ghosts.size(), 2u);
    EXPECT_EQ(Replay->Ghosts[1]->GhostKind, 3);

    // A single frame is not enough for a ghost.
    recording.Frames.resize(1);
    const CMwNodRef<CGameCtnReplayRecord> none = new CGameCtnReplayRecord;
    ConvertReplayToGhosts(recording, Infos, {}, kTypes, kNever, *none);
    EXPECT_TRUE(none->Ghosts.empty());
}

TEST_F(GhostsOfPlayers, DropObjectsOfUnknownTypes)
{
    // Starting at 1200 ms leaves the frames of 1200, 1300 and 1400 ms.
    Convert(MakeRecording(), 1200);
    const CGameCtnGhost& ghost = *Replay->Ghosts[0];
    EXPECT_EQ(ghost.GetSamples().GetCount(), 3u);
    SGameGhostRecordFormat format;
    format.ReadFromGhost(ghost);
    // A is missing here, so its gun and bullet are dropped. B was number 1 in the recording and is
    // number 2 in this list.
    const CMwId known[] = { CMwId("C"), CMwId("D"), CMwId("B") };
    format.BuildRemap(known);
    SGameGhostFrame frame;
    s64 last = SGameGhostFrame::kUnset;
    frame.SampleAt(ghost.GetSamples(), format, 0, &last);
    EXPECT_EQ(frame.Characters.size(), 1u);
    ASSERT_EQ(frame.Guns.size(), 1u);
    EXPECT_EQ(frame.Guns[0].ModelAndHue, 2u);
    EXPECT_EQ(frame.Bullets.size(), 1u);
}

// A character that is put elsewhere, or starts another life, does not glide to the new place.
TEST_F(GhostsOfPlayers, JumpToANewPlaceInsteadOfGliding)
{
    // The two reasons for a jump are tested apart: a leap of 300 m within the same life, and a new
    // life only 1 m away from the expected place.
    for (const bool isNear : { false, true }) {
        SSceneRecording recording = MakeRecording();
        for (size_t i = 2; i < 5; ++i)
            for (SSceneCharVisState& character : recording.Frames[i].Characters) {
                character.Pos.z += isNear ? 1.f : 300.f;
                if (isNear) character.VisFlags += 1 << 18;
            }
        Convert(recording);
        SGameGhostFrame frame;
        s64 last = SGameGhostFrame::kUnset;
        // The break lies between the samples of 100 and 200 ms, so z stays 1 up to 199 ms. At 250
        // ms, blending works again: halfway between 302 and 303 m, or between 3 and 4 m.
        for (const auto& [ms, z] :
             { std::pair(50, 0.5f), { 150, 1.f }, { 199, 1.f }, { 250, isNear ? 3.5f : 302.5f } }) {
            frame.SampleAt(Replay->Ghosts[0]->GetSamples(), {}, ms * kNsPerMs, &last);
            EXPECT_NEAR(frame.Characters[0].Pos.z, z, 1e-3f) << ms;
        }
    }
}

// A recording may repeat its last sample. The events in that sample still happen only once.
TEST_F(GhostsOfPlayers, TellEachEventOnce)
{
    Convert(MakeRecording());
    CGameCtnGhost& ghost = *Replay->Ghosts[0];
    ghost.EditSamples().RepeatLast();
    SGameGhostFrame frame;
    // Not kUnset, because the first call after kUnset shows no events. From 0 on, the four events
    // of 50 to 350 ms are due; counting the repeated sample would make them five.
    s64 last = 0;
    frame.SampleAt(ghost.GetSamples(), {}, 500 * kNsPerMs, &last);
    EXPECT_EQ(frame.CharacterEvents.Events.size(), 4u);
}

// A clip shows the character of a ghost at its recorded place. In the scene, the character has an id of its own.
TEST_F(GhostsOfPlayers, AreSeenInClips)
{
    Convert(MakeRecording());
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    for (const u32 id : { ClassIdOf<CSceneSoundManager>, ClassIdOf<CSceneMgrParticle>, ClassIdOf<CSceneMgrAnim>,
                          ClassIdOf<CSceneMgrCharVis>, ClassIdOf<CSceneMgrBulletVis> })
        scene->CreateManager(id);
    CSceneMgrBulletVis& bullets = *scene->GetManager<CSceneMgrBulletVis>();
    std::vector<CMwNodRef<CPlugBulletModel>> bulletModels;
    // The scene knows B as number 0 and does not know A, so one gun and one bullet of the
    // recording remain.
    for (const char* const name : { "B", "New" }) bulletModels.emplace_back(new CPlugBulletModel)->Id = CMwId(name);
    bullets.SetModels(bulletModels);
    const auto model = MakeCharVisModel();
    g_SceneGhostServices.CreateMobil = [&](auto&&...) {
        const CMwNodRef<CSceneToyCharacter> toy = new CSceneToyCharacter;
        toy->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*model);
        return CMwNodRef<CSceneMobil>(toy.Get());
    };
    const CMwNodRef<CGameCtnMediaContext> owner = new CGameCtnMediaContext;
    owner->GameScene = new CGameScene;
    owner->GameScene->Setup(scene.Get(), {}, {});
    SMediaBlockContext context;
    context.Owner = owner;
    const CMwNodRef<CGameCtnMediaBlockGhost> block = new CGameCtnMediaBlockGhost;
    block->GhostModel = Replay->Ghosts[1].Get();
    block->AttachContext(context);
    block->Install();
    block->SwitchOn();

    const CMwNodRef<CSceneMobil> toy = block->GetSceneGhost()->SceneMobil;
    const CSceneMgrCharVis& manager = *scene->GetManager<CSceneMgrCharVis>();
    scene->BeginFrame(5000, 0.1f);
    block->Apply({ 0.1f, 1, 0.1f });
    // Drops the shots of the first Apply, so that the counts below are those of the second one
    // alone.
    bullets.BeginFrame();
    block->Apply({ 0.25f, 1, 0.1f });
    ASSERT_TRUE(bullets.Guns.size() == 1 && bullets.Bullets.size() == 1) << "of the kind that is still known";
    EXPECT_EQ(bullets.Bullets[0].FlightModelIndex, 0);
    EXPECT_EQ(bullets.Bullets[0].GetModel(), 0u);
    EXPECT_EQ(bullets.Bullets[0].GetOwner(),
              static_cast<CSceneToyCharacter&>(*block->GetSceneGhost()->SceneMobil).GetCharVis()->State.Id >> 20);
    EXPECT_NEAR(toy->GetLocationPtr()->Transl.z, 2.5f, 1e-4f);
    EXPECT_TRUE(FindVisItemFlags(toy.Get())->IsVisible);
    ASSERT_EQ(manager.Events.Events.size(), 2u);
    // The clip is at 250 ms while the scene is at 5000 ms, so times shift by 4750: the event of
    // 150 ms becomes 4900. The first Apply showed no events, and the second shows those of 150 and
    // 250 ms.
    EXPECT_EQ(manager.Events.Events[0].Time, 4900u);
    SCharVisInstance& shown = *static_cast<CSceneToyCharacter&>(*toy).GetCharVis();
    EXPECT_EQ(manager.Events.Events[0].Id, shown.State.Id);

    // When the clip stops, the character keeps its pose. It ends what it did when the user chooses another moment.
    scene->UpdateSim();
    shown.Times.Fire = 4900;
    // In the first round the scene has only just stopped, so the step of 10 ms still counts as
    // moving on. In the second it already stood, so the step to 390 ms is a jump: Fire is reset,
    // and the event of 350 ms is left out.
    for (const float time : { 0.26f, 0.39f }) {
        scene->BeginFrame(5000, 0);
        block->Apply({ time });
        scene->UpdateSim();
        EXPECT_EQ(shown.Times.Fire, time < 0.3f ? 4900u : 0u);
        EXPECT_TRUE(manager.Events.Events.empty());
    }

    block->SwitchOff();
    block->Apply({ 2, 1, 0.1f });
    EXPECT_FALSE(FindVisItemFlags(toy.Get())->IsVisible);
    block->DetachContext();
    // The hook is global and refers to the local `model`, so it must not outlive this test.
    g_SceneGhostServices = {};
}
