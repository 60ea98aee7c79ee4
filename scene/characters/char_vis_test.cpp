/*
 * Tests how shown characters look, sound and move the view, and how the toy character places and
 * reads itself. Most tests build an SStage, a scene of its own with one character, write to the
 * character's State, advance the clock with Step or Happen, and then look at the scene's sounds,
 * visuals or particles. Model handles and skeleton bindings are global and outlive a single scene,
 * so the tests on them compare counts from before and after.
 */
#include "audio/engine.h"
#include "core/stream.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/zone.h"
#include "plug/character/char_phy_model.h"
#include "plug/sound/sound.h"
#include "scene/characters/animation/mgr_anim.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/scene3d.h"
#include "system/config/config.h"
#include "tests/character_model.h"
#include "tests/fixtures.h"

#include <algorithm>

namespace {

// A scene with one character that looks like `model`.
struct SStage {
    // The managers exist before the toy joins the scene, and the toy has its models by then. Char
    // is fetched last, since it is the scene's record of a toy that has been added.
    explicit SStage(CPlugCharVisModel& model)
    {
        Scene->OnCreate();
        for (const u32 id : { ClassIdOf<CSceneSoundManager>, ClassIdOf<CSceneMgrParticle>, ClassIdOf<CSceneMgrAnim>,
                              ClassIdOf<CSceneMgrCharVis> })
            Scene->CreateManager(id);
        Manager = Scene->GetManager<CSceneMgrCharVis>();
        Toy->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(model);
        Toy->CharPhyModel = new CMwRefBuffer;
        Toy->CharPhyModel->Add(new CPlugCharPhyModel);
        Scene->AddObject(*Toy);
        Char = Toy->GetCharVis();
        // Happen sends its events to this id.
        Char->State.Id = 7;
    }
    ~SStage()
    {
        // A test may have removed the toy itself, in which case there is nothing left to undo.
        if (Toy->Scene) Scene->RemoveObject(*Toy);
    }

    void Step(u32 stepMs = 25) { Scene->Update(Time += stepMs, float(stepMs) * 0.001f); }
    // Runs one frame by hand, because the event has to be put in between BeginFrame and UpdateSim.
    // A delay stamps the event with an earlier time, as if it had arrived late.
    void Happen(u32 type, GmVec3 vector = {}, u32 delay = 0)
    {
        Scene->BeginFrame(Time += 25, 0.025f);
        Manager->Events.Events.push_back({ .Type = type, .Time = Time - delay, .Id = 7, .Vectors = { vector } });
        Scene->UpdateSim();
        Scene->UpdateVis();
    }
    u32 CountPlaying(const CPlugSound& sound) const
    {
        return u32(std::ranges::count_if(Scene->Sounds, [&](const auto& source) {
            return source->GetSound() == &sound && source->GetHmsSource().Play;
        }));
    }
    // Clears only the Play flags and leaves the sources in the scene, so that a later count shows
    // what has started since.
    void Silence() const
    {
        for (const auto& source : Scene->Sounds) source->GetHmsSource().Play = false;
    }

    const CMwNodRef<CScene3d> Scene = new CScene3d;
    const CMwNodRef<CSceneToyCharacter> Toy = new CSceneToyCharacter;
    CSceneMgrCharVis* Manager;
    SCharVisInstance* Char;
    u32 Time = 10000;
};

// The skin number begins at bit 6 of VisFlags, so this bit alone means skin 1 and twice its value
// means skin 2.
constexpr u32 kEvolutionBit = 1 << 6;

} // namespace

// Two scenes use one handle at the same time, yet each shows the skin that its own character's
// state asks for. Removing a character must also clear its lights, visuals, animation and sounds.
TEST(CharVis, ScenesShareAModelHandleButNotTheChosenSkin)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CSceneGlobalMgrCharVis& handles = CSceneGlobalMgrCharVis::Get();
    const size_t handleCount = handles.GetHandles().size();
    const size_t bindingCount = CSceneGlobalMgrAnim::Get().GetSkelBindings().size();
    {
        SStage first(*model), second(*model);
        EXPECT_EQ(first.Toy->CharVisModelHandle, second.Toy->CharVisModelHandle);
        EXPECT_EQ(handles.GetHandles().size(), handleCount + 1);
        // One binding for each of the three skins, not six, because both scenes share the handle.
        EXPECT_EQ(CSceneGlobalMgrAnim::Get().GetSkelBindings().size(), bindingCount + 3);
        first.Char->State.VisFlags |= kEvolutionBit;
        second.Char->State.VisFlags |= 2 * kEvolutionBit;
        for (SStage* stage : { &first, &second }) stage->Step();
        const auto getShown = [](const SStage& stage) {
            CHmsMgrVisDyna& visuals = stage.Scene->GetDefaultZone()->GetMgrVisDyna();
            return visuals.GetModels()[visuals.FindInstance(stage.Char->VisualId)->ModelRow].Source.Get();
        };
        EXPECT_EQ(getShown(first), model->SkinnedPlayerModel->Evolutions[1].Model.Get());
        EXPECT_EQ(getShown(second), model->SkinnedPlayerModel->Evolutions[2].Model.Get());
        EXPECT_EQ(first.Char->GetAnimLink()->Binding, first.Toy->CharVisModelHandle->SkelBindings[1]);

        CHmsZone& zone = *first.Scene->GetDefaultZone();
        EXPECT_EQ(zone.DynamicLightArrays.size(), 1u);
        first.Scene->RemoveObject(*first.Toy);
        EXPECT_TRUE(zone.DynamicLightArrays.empty());
        EXPECT_TRUE(
            std::ranges::none_of(zone.GetMgrVisDyna().GetModels(), [](const auto& row) { return bool(row.Source); }));
        EXPECT_TRUE(first.Scene->GetManager<CSceneMgrAnim>()->GetAnimChars().empty());
        EXPECT_EQ(std::ranges::count_if(first.Scene->Sounds, [](const auto& source) { return source->IsBusy(); }), 0);
    }
    // Both stages have ended with the block above, and with them the last references to the
    // handle.
    EXPECT_EQ(handles.GetHandles().size(), handleCount);
    EXPECT_EQ(CSceneGlobalMgrAnim::Get().GetSkelBindings().size(), bindingCount);
}

// A character can get new clips while it is shown, because items that are placed on the map can bring clips of their
// own.
TEST(CharVis, ShownCharactersGetNewCinematicClips)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CMwNodRef<CPlugAnimFile> library = new CPlugAnimFile;
    library->AppendSkel(MakeHumanoidOfFile());
    SStage stage(*model);
    // The second round adds a clip to a library that is already in use and sets the same library
    // again. The check covers the clips of both rounds, so the earlier ones must stay baked too.
    for (const char* const clip : { "Sit", "Lie" }) {
        library->AddPhasedClip(clip);
        stage.Manager->SetCinematicLibrary(library.Get());
        for (const SPlugAnimClip& phase : library->Clips) EXPECT_NE(phase.BakedClip, kNoAnimIndex) << clip;
    }
}

TEST(CharVis, SoundsStayLoadedUntilTheLastHandleIsGone)
{
    CMwEngineMain engines;
    // The handle keeps its sounds loaded through the audio engine, so the test needs one, though
    // with a port that stands in for real output.
    engines.RegisterEngine(std::make_unique<CAudioEngine>()).Port = new CAudioPortNull;
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CMwNodRef<CPlugSound> jump = new CPlugSound;
    model->Sound_Notice_Jump = jump;
    auto first = CSceneGlobalMgrCharVis::Get().GetHandle(*model),
         second = CSceneGlobalMgrCharVis::Get().GetHandle(*model);
    const u32 loaded = jump->GetRefCount();
    model->Sound_Notice_Jump = nullptr; // a tool may change this while the model is in use
    first = nullptr;
    // Only the model's own reference is gone. The handle still holds the sound, although the model
    // no longer names it and one of the two users has let go.
    EXPECT_EQ(jump->GetRefCount(), loaded - 1);
    second = nullptr;
    // What remains is the reference of the local variable.
    EXPECT_EQ(jump->GetRefCount(), 1u);
}

// A recording can hold any number for a skin, a weapon, a ground or a state. An unknown skin is shown as the first one.
TEST(CharVis, UnknownSkinNumberShowsTheFirstSkin)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    SStage stage(*model);
    // With all bits set the skin number reads as 15, which GetEvolutionIndex turns into 0 because
    // it is not below 3.
    stage.Char->State.VisFlags = 0xFFFFFFFF;
    stage.Char->State.WeaponInfo = 0xFFFFFFFF;
    stage.Char->State.State = 0xFFFFFFFF;
    stage.Char->State.Pos = { NAN, 0, 0 };
    for (u32 type = 0; type < 30; ++type) stage.Happen(type, { INFINITY, 0, 0 });
    EXPECT_EQ(stage.Char->VisualEvolutionIndex, 0u);
    // The NaN position must have been replaced by the origin.
    EXPECT_EQ(stage.Char->State.Pos, GmVec3());
}

// Walks for 10 s at 2 m/s in frames of 50 ms and of 5 ms. About 20 steps are expected from both,
// one for each metre; the tolerance of 1 allows for a step at either end.
TEST(CharVis, StepSoundsDependOnDistanceNotOnFrameRate)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    model->Sound_WalkBody = new CPlugSound;
    // Without a delay, the body sound belongs to the update in which the foot comes down.
    model->WalkImpactBodyDelay = 0;
    const auto countSteps = [&](u32 stepMs, float speed) {
        SStage stage(*model);
        stage.Char->State.Vel = { 0, 0, speed };
        u32 count = 0;
        bool wasLeft = false;
        for (u32 time = 0; time < 10000; time += stepMs) {
            const float before = stage.Char->StepPhase;
            stage.Step(stepMs);
            const float after = stage.Char->StepPhase;
            // A left step shows as the phase passing 0.5, a right step as the phase falling back
            // when it wraps at 1. The two must take turns, beginning with the left because wasLeft
            // starts as false.
            const bool isLeft = before < 0.5f && after >= 0.5f;
            if (isLeft || after < before) {
                EXPECT_NE(isLeft, wasLeft);
                wasLeft = isLeft;
            }
            // Silencing after each update keeps a sound from being counted twice.
            count += stage.CountPlaying(*model->Sound_WalkBody) > 0;
            stage.Silence();
        }
        return count;
    };
    const u32 slow = countSteps(50, 2), fast = countSteps(5, 2);
    EXPECT_NEAR(float(slow), 20, 1);
    EXPECT_NEAR(float(slow), float(fast), 1);
    EXPECT_EQ(countSteps(25, 0), 0u);
}

TEST(CharVis, CharacterIsSilentWithoutABodyModel)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    model->Sound_Swimming = new CPlugSound;
    model->SkinnedPlayerModel->Evolutions[1].Model = nullptr;
    SStage stage(*model);
    stage.Char->State.State = u32(ECharPhyState::Swim);
    // The skin changes after each check, so the rounds show skin 0, then skin 1, which has no
    // body, then skin 0 again. The sound must come back in the last round.
    for (const u32 count : { 1, 0, 1 }) {
        stage.Step();
        EXPECT_EQ(stage.CountPlaying(*model->Sound_Swimming), count);
        stage.Char->State.VisFlags ^= kEvolutionBit;
    }
}

TEST(CharVis, HiddenCharactersAreSilent)
{
    constexpr u32 kDisplayMode = 1 << 28;
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    model->Sound_Swimming = new CPlugSound;
    model->Sound_Breathe = new CPlugSound;
    SStage stage(*model);
    stage.Step();
    EXPECT_EQ(stage.CountPlaying(*model->Sound_Breathe), 0u) << "who has just come is rested";
    stage.Char->State.StaminaRatio = 0;
    stage.Char->State.State = u32(ECharPhyState::Swim);
    for (const u32 count : { 1, 0, 1 }) {
        // 20 steps make 500 ms, longer than the pause of 300 ms between breaths at stamina 0, so a
        // breath has time to start again once the character is back.
        for (u32 i = 0; i < 20; ++i) stage.Step();
        EXPECT_EQ(stage.CountPlaying(*model->Sound_Swimming), count);
        EXPECT_EQ(stage.CountPlaying(*model->Sound_Breathe), count);
        // Switches the display mode between 0 and 1, where 1 hides the character.
        stage.Char->State.VisFlags ^= kDisplayMode;
    }
}

TEST(CharVis, ShadowsAndOcclusionFollowTheSettings)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    SStage stage(*model);
    CSystemConfig config;
    CSystemConfig::s_Instance = &config;
    auto& counts = stage.Scene->GetDefaultZone()->GetMgrVisDyna().OwnAndOthersShadowTexCounts;
    // The two counts differ so that the test can tell which one is used: the expected 1 is the
    // second entry.
    counts[0] = 3, counts[1] = 1;
    const CHmsItem& item = *stage.Toy->Item;
    for (const u32 setting : { 0u, 1u, 2u }) {
        config.PlayerShadow = config.PlayerOcclusion = setting;
        stage.Step();
        EXPECT_EQ(item.Flags.CountShadowTexCasted, setting == 2 ? 1u : 0u) << setting;
        EXPECT_EQ(item.Flags.CanFakeShadow, setting == 2) << setting;
    }
    // config is destroyed before stage, so the global pointer must not be left pointing at it.
    CSystemConfig::s_Instance = nullptr;
}

TEST(CharVis, WalkingForwardCountsAsMovementInput)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    SStage stage(*model);
    for (const float speed : { 3.f, 0.f }) {
        stage.Char->State.Vel = { 0, 0, speed };
        // 2.5 s give the smoothed motion time to settle. The second round starts from a walking
        // character, so it also shows that the input dies away.
        for (u32 i = 0; i < 100; ++i) stage.Step();
        const float input = stage.Char->GetAnimLink()->Motion.InputMagnitude;
        EXPECT_EQ(input > 0.5f, speed > 0) << input;
    }
}

// The second taunt comes 3025 ms after the first and is silent. The third comes 6050 ms after the
// first but only 3025 ms after the second, and is heard, so a silent taunt does not start the wait
// anew.
TEST(CharVis, TauntsSoonAfterAnotherMakeNoSound)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    model->Sound_Notice_GestureTaunt = new CPlugSound;
    SStage stage(*model);
    constexpr u32 kTaunt = 13;
    const auto taunt = [&](u32 pause) {
        stage.Silence();
        // Only the clock leaps; the frame that follows still lasts 25 ms.
        stage.Time += pause;
        stage.Happen(kTaunt);
        return stage.CountPlaying(*model->Sound_Notice_GestureTaunt);
    };
    EXPECT_EQ(taunt(0), 1u);
    EXPECT_EQ(taunt(3000), 0u);
    EXPECT_EQ(taunt(3000), 1u);
}

TEST(CharVis, EachHitMovesTheView)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    model->HurtViewOffsetDuration = 10000;
    model->HurtViewOffsetPos = 1;
    SStage stage(*model);
    constexpr u32 kHit = 18;
    const GmVec3 directions[] = { { 1, 0, 0 }, { 0, 0, 1 }, { -2, 0, 0 }, { 0, 0, -3 } };
    // Four hits fill HurtRing. Their sum is (1 - 2, 0, 1 - 3) = (-1, 0, -2), so every hit has to
    // count, and with its full length: unit directions would cancel out to zero.
    for (const GmVec3& direction : directions) stage.Happen(kHit, direction);
    // After 1500 ms, the hits move the view furthest.
    const GmVec3 view = stage.Manager->ComputeViewOffset(*stage.Char, 0, stage.Time + 1500).Pos;
    // The tolerance is needed because the hits are 25 ms apart and do not all reach their peak at
    // the same moment.
    EXPECT_NEAR(view.x, -1, 0.05f);
    EXPECT_NEAR(view.z, -2, 0.05f);
}

TEST(CharVis, ViewSinksGraduallyWhenACharacterCrouches)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    SStage stage(*model);
    stage.Step();
    const float standing = stage.Char->View.Pos.y;
    EXPECT_NEAR(standing, 1.8f, 0.001f);
    stage.Char->State.State = u32(ECharPhyState::Crouch);
    stage.Step();
    // In the first frame of the new state the old view still has its full weight.
    EXPECT_NEAR(stage.Char->View.Pos.y, standing, 0.001f);
    // After 8 more steps, or 200 ms, the old view has faded out completely.
    for (u32 i = 0; i < 8; ++i) stage.Step();
    EXPECT_NEAR(stage.Char->View.Pos.y, 0.3f, 0.001f);
}

TEST(CharVis, ExhaustedCharactersBreatheLoudly)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    model->Sound_Breathe = new CPlugSound;
    SStage stage(*model);
    // This is below the limit of 0.01 for exhaustion. Just above that limit, the volume would be
    // 0.8 and the pitch slightly less than 1.
    stage.Char->State.StaminaRatio = 0.005f;
    stage.Step();
    const CHmsSoundSource& source = stage.Char->Sounds[SCharVisInstance::Breathe].Get()->GetHmsSource();
    EXPECT_TRUE(source.Play);
    EXPECT_EQ(source.Volume, 1);
    EXPECT_EQ(source.Pitch, 1.075f);
}

// A shot flashes exactly once, however late its event arrives.
TEST(CharVis, EachShotFlashesOnce)
{
    constexpr u32 kFire = 10;
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CMwNodRef<CPlugParticleEmitterModel> flash = new CPlugParticleEmitterModel;
    const CMwNodRef<CPlugParticleEmitterSubModel> burst = new CPlugParticleEmitterSubModel;
    // The flash is a short burst with a life of 0.1 s, so the 250 ms of steps before each shot are
    // enough for the last one to vanish.
    burst->SpawnEndTime = 0;
    burst->Life = 0.1f;
    burst->SplashModel = new CPlugParticleSplashModel;
    flash->ParticleEmitterSubModels = { burst };
    SStage stage(*model);
    stage.Manager->SetWeapons({ { .Emitter = flash } });
    stage.Char->State.WeaponInfo = 1;
    const auto countFlashes = [&] {
        return stage.Scene->GetManager<CSceneMgrParticle>()->FindGroup(*burst)->GetShownCount();
    };
    // The longest delay exceeds the life of the burst, yet that flash must still be seen.
    for (const u32 delay : { 0, 10, 40, 200 }) {
        for (u32 i = 0; i < 10; ++i) stage.Step();
        ASSERT_EQ(countFlashes(), 0u);
        stage.Happen(kFire, {}, delay);
        EXPECT_EQ(countFlashes(), 1u) << delay;
    }
    // The clock now stands before the last shots, which must not be shown a second time.
    stage.Time -= 3000; // a replay jumps back by 3 s
    for (u32 i = 0; i < 3; ++i) {
        stage.Step();
        EXPECT_EQ(countFlashes(), 0u);
    }
}

TEST(CharVis, WeaponEmitterFollowsTheRightHand)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CMwNodRef<CPlugParticleEmitterModel> smoke = new CPlugParticleEmitterModel;
    SStage stage(*model);
    stage.Manager->SetWeapons({ { .Emitter = smoke } });
    stage.Char->State.WeaponInfo = 1;
    // The character is both moved and turned, so an emitter that ignored either would end up in a
    // different place.
    stage.Toy->SetLocation({ GmMat3().RotateY(1), { 1, 2, 3 } });
    for (u32 i = 0; i < 3; ++i) stage.Step();
    const u16 hand = model->SkinnedPlayerModel->Evolutions[0].RightHandJoint;
    GmIso4 place = *stage.Char->GetJoint(hand);
    // GetJoint is relative to State.Pos but already along the axes of the world, so adding the
    // position is enough.
    place.Transl += stage.Char->State.Pos;
    EXPECT_EQ(stage.Char->Emitters[SCharVisInstance::Weapon].Get()->Loc, place);
    // Makes sure that the hand is turned at all; otherwise the check above would not show that the
    // emitter takes on the rotation.
    EXPECT_NE(place, (GmIso4{ {}, place.Transl }));
}

// Older scenes contain characters in this form.
TEST(ToyCharacter, ReadsTheLayoutOfOldScenes)
{
    const CMwNodRef<CSceneToyCharacter> toy = new CSceneToyCharacter;
    EXPECT_TRUE(Load(*toy, "00 10 40 0A 00 00 00 00 00 10 40 0A 02 00 00 00 FF FF FF FF FF FF FF FF 01 DE CA FA"));
}

TEST(ToyCharacter, FeetAndViewFollowItsLocation)
{
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    SStage stage(*model);
    GmIso4 place;
    place.RotateX(0.3f).RotateY(1);
    place.Transl = { 1, 2, 3 };
    stage.Toy->SetLocation(place);
    EXPECT_EQ(stage.Toy->GetLocation().Transl, place.Transl);
    EXPECT_TRUE(stage.Toy->GetFeetLocationWithAim().IsNearlyEqual(place));
    stage.Step();
    const GmIso4 view = stage.Toy->GetEyeLocation();
    // The feet are at height 2 and the eyes 1.8 above them.
    EXPECT_NEAR(view.Transl.y, 3.8f, 0.01f);
    EXPECT_TRUE(view.GetAxisZ().IsNearlyEqual(place.GetAxisZ()));

    GmBoxAligned box;
    stage.Toy->GetBBox(&box);
    // The box is relative to the toy, so its top is at 1.8 and not at 3.8.
    EXPECT_NEAR(box.Max().y, 1.8f, 1e-6f);
    const CMwNodRef<CSceneToyCharacter> bare = new CSceneToyCharacter;
    // The box still holds the values from above, so this also shows that a toy without models
    // empties it.
    bare->GetBBox(&box);
    EXPECT_TRUE(box.IsEmpty());
}

// ReadState takes two samples of the same version and must move through exactly the size of that
// version in both streams.
TEST(ToyCharacter, SkipsRecordedSamplesOfEachVersion)
{
    constexpr u32 kSizes[] = { 26, 60, 40, 34, 18 };
    for (u32 version = 0; version < std::size(kSizes); ++version) {
        // 17 bytes are one less than the smallest sample, so the cut stream is too short for every
        // version.
        CClassicBufferMemory first(std::vector<u8>(100)), second(std::vector<u8>(100)), cut(std::vector<u8>(17));
        EXPECT_TRUE(CSceneToyCharacter::ReadState(first, second, version));
        EXPECT_EQ(first.GetPosition(), kSizes[version]);
        EXPECT_EQ(second.GetPosition(), kSizes[version]);
        EXPECT_FALSE(CSceneToyCharacter::ReadState(first, cut, version));
    }
}
