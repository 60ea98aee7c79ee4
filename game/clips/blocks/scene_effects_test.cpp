/*
 * Plays clips with effect blocks in a small scene and checks what reaches the effects, the camera,
 * the viewport and the colouring manager. Each test builds a film, adds and edits blocks, starts
 * the player and then looks at chosen times. The expected numbers follow from the keys, and times
 * beyond the end of a block check that its changes are undone. The last test does this for every
 * registered kind of block that can be created, without knowing what the block does.
 */
#include "core/class_registry.h"
#include "game/cameras/game_camera.h"
#include "game/clips/block_kinds.h"
#include "game/clips/blocks/bloom_hdr.h"
#include "game/clips/blocks/camera_blend.h"
#include "game/clips/blocks/coloring.h"
#include "game/clips/blocks/depth_of_field.h"
#include "game/clips/blocks/fx_bloom.h"
#include "game/clips/blocks/fx_blur.h"
#include "game/clips/blocks/fx_colors.h"
#include "game/clips/blocks/stereo.h"
#include "game/clips/blocks/tone_mapping.h"
#include "game/clips/cameras/camera_simple.h"
#include "game/scene/game_scene.h"
#include "scene/effects/camera_blend.h"
#include "scene/effects/colour/bloom.h"
#include "scene/effects/colour/bloom_hdr.h"
#include "scene/effects/colour/colors.h"
#include "scene/effects/colour/tone_mapping.h"
#include "scene/effects/depth/depth_of_field.h"
#include "scene/effects/depth/motion_blur.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"
#include "tests/played_clip.h"

namespace {

// A clip in a scene whose pictures go through one effect.
struct SFilmWithFx : SPlayedClip {
    // The members are initialised in the order of their declaration: Effects has to exist before
    // SetChain is called on it, and Fx holds the new effect before the chain gets it. Tests that
    // do not look at the effect chain use the default effect.
    explicit SFilmWithFx(CSceneFx* fx = new CSceneFxDepthOfField) : Fx(fx), Nod(Effects.SetChain({ fx })[0])
    {
        Context->GameScene = new CGameScene;
        Context->GameScene->Setup(Effects.Scene.Get(), {}, {});
        Context->Viewport = &Effects.Viewport;
        Context->Camera = new CGameCamera;
    }
    template <class Block> CMwNodRef<Block> AddNew()
    {
        const CMwNodRef<Block> block = new Block;
        // OnCreate comes before the caller sees the block, so a test can edit the keys that it
        // sets up.
        block->OnCreate();
        Add(*block);
        return block;
    }

    SEffectsScene Effects;
    const CMwNodRef<CSceneFx> Fx;
    CSceneFxNod* const Nod;
};

} // namespace

// Two focus blocks follow each other on one track, with a gap between them and their end before
// that of the film.
TEST(MediaFocus, ChangesWithTheBlocksOfItsTrack)
{
    SFilmWithFx film;
    film.Fx->SetLevel(CSceneFxDepthOfField::AfterOtherEffects);
    const auto first = film.AddNew<CGameCtnMediaBlockDOF>();
    first->Keys.Keys[1].FocusZ = 20;
    const CMwNodRef<CGameCtnMediaBlockDOF> second = new CGameCtnMediaBlockDOF;
    second->MoveTo(1.5f);
    film.Clip->Tracks[0]->InsertBlock(1, *second);
    // This block lasts until 4, so the film still has something to show at 3, when both focus
    // blocks are over.
    film.AddNew<CGameCtnMediaBlockCameraSimple>()->SetEnd(4);
    film.Start(1);
    // At 0.25 the blend is eased: 3 * 0.25² - 2 * 0.25³ = 0.15625, and 10 + 0.15625 * (20 - 10) =
    // 11.5625. At 2 the second block, whose keys were not edited, gives 10.
    for (const auto& [time, focus] : { std::pair{ 0.25f, 11.5625f }, { 2.f, 10.f } }) {
        film.SeeAt(time);
        EXPECT_TRUE(film.Nod->GetIsActive());
        EXPECT_EQ(film.Player->GetBlockContext().CameraShot.Desc.Lens.DofFocusZ, focus);
    }
    film.SeeAt(3);
    EXPECT_FALSE(film.Nod->GetIsActive());
    EXPECT_FALSE(film.Player->GetBlockContext().HasFocus);
}

// The end of one block must not switch off an effect that a block of another track still uses.
TEST(MediaFocus, StaysActiveWhileAnotherTrackNeedsIt)
{
    SFilmWithFx film;
    film.Fx->SetLevel(CSceneFxDepthOfField::AfterOtherEffects);
    film.AddNew<CGameCtnMediaBlockDOF>();
    film.AddNew<CGameCtnMediaBlockDOF>()->SetEnd(4);
    film.Start(1);
    // Both blocks have to be running first, so that going to 2 ends just the first of them.
    film.SeeAt(0.5f);
    film.SeeAt(2);
    EXPECT_TRUE(film.Nod->GetIsActive());
}

TEST(MediaBlur, FadesInAndOut)
{
    SFilmWithFx film(new CSceneFxMotionBlur);
    film.AddNew<CGameCtnMediaBlockFxBlurMotion>()->EndTime = 4;
    film.Start(1);
    // The block lasts from 0 to 4 and fades for one second at each end: 0.5 is halfway in, 2 is at
    // full strength, and 3.75 is 0.25 before the end.
    for (const auto& [time, intensity] : { std::pair{ 0.5f, 0.5f }, { 2.f, 1.f }, { 3.75f, 0.25f } }) {
        film.SeeAt(time);
        EXPECT_EQ(film.Fx->Intensity, intensity);
    }
    // Going back into the block first makes sure that the jump to 5 has a running effect to end.
    film.SeeAt(2);
    film.SeeAt(5);
    EXPECT_EQ(film.Fx->Intensity, CSystemConfig::s_Instance->ActiveDisplay().FxMotionBlurIntens) << "the player's";
}

TEST(MediaColors, GoFromKeyToKey)
{
    SFilmWithFx film(new CSceneFxColors);
    const auto colors = film.AddNew<CGameCtnMediaBlockFxColors>();
    colors->Keys.Keys = { { 0, 0 }, { 2, 1 } };
    colors->Keys.Keys[1].Colors.Modulate = { 1, 0, 1 };
    colors->Keys.Keys[1].FarStopZ = 3000;
    film.Start(1);
    // The keys are at 0 and 2, so 0.5 is a quarter of the way. The blend is linear here: the
    // intensity is 0.25, green falls from 1 to 0.75, and 1500 is a quarter of the way from 1000 to
    // 3000.
    film.SeeAt(0.5f);
    const auto& fx = static_cast<const CSceneFxColors&>(*film.Fx);
    EXPECT_EQ(fx.UserIntensity, 0.25f);
    EXPECT_EQ(fx.UserParams.Modulate, (GmColor{ 1, 0.75f, 1 }));
    EXPECT_EQ(fx.ParamZFar_StopZ, 1500);

    // Cropping must not change the curve inside the range that is kept: at 0.75 the uncropped keys
    // give 0.75 / 2 = 0.375 as well.
    colors->CropToRange(0.5f, 1);
    EXPECT_EQ(colors->GetKeyAt(0.75f).Intensity, 0.375f);
    film.SeeAt(3);
    EXPECT_EQ(fx.UserIntensity, 0) << "the weather may go on with the effect";
}

TEST(MediaBloom, TakesItsIntensityFromItsKeys)
{
    SFilmWithFx film(new CSceneFxBloom);
    film.AddNew<CGameCtnMediaBlockFxBloom>();
    film.Start(1);
    film.SeeAt(0.125f);
    EXPECT_EQ(film.Fx->Intensity, 0.5f);
    film.SeeAt(2);
    EXPECT_EQ(film.Fx->Intensity, 1);
}

// Two blocks change different values of the same effect, and each value has to return to its own
// former state.
TEST(MediaBloom, RestoresTheFormerBloomWhenItEnds)
{
    SFilmWithFx film(new CSceneFxBloomHdr);
    const auto bloom = film.AddNew<CGameCtnMediaBlockBloomHdr>();
    bloom->Keys.Keys[1].Intensity = 1.01f;
    film.AddNew<CGameCtnMediaBlockDirtyLens>();
    film.Start(1);
    film.SeeAt(0.25f);
    const auto& fx = static_cast<const CSceneFxBloomHdr&>(*film.Fx);
    // The eased blend at 0.25 is 0.15625, so the intensity is 0.01 + 0.15625 * (1.01 - 0.01) =
    // 0.16625. The comparison allows for rounding, since these numbers have no exact binary form.
    EXPECT_FLOAT_EQ(fx.BloomIntensity, 0.16625f);
    EXPECT_EQ(fx.LensDirtIntens, 1);
    film.SeeAt(2);
    EXPECT_EQ(fx.BloomIntensity, CSceneFxBloomHdr::s_BloomIntensity);
    EXPECT_EQ(fx.LensDirtIntens, 0);
}

TEST(MediaToneMapping, SetsExposureAndCurve)
{
    SFilmWithFx film(new CSceneFxToneMapping);
    const auto tones = film.AddNew<CGameCtnMediaBlockToneMapping>();
    // Setting the member by its name has to reach the keys, which the next line checks on the
    // second key.
    EXPECT_EQ(tones->SetMemberText("Exposure", u"2"), 0);
    EXPECT_EQ(tones->Keys.Keys[1].Exposure, 2);
    tones->Keys.Keys[0].FilmCurve = EMediaFilmCurve::Preset2;
    film.Start(1);
    film.SeeAt(0.5f);
    // A reference, so that the check after the end of the block reads the current value.
    const float& exposure = film.Context->Camera->SceneCamera->GetHmsCamera().Exposure.AddedStops;
    EXPECT_EQ(exposure, 2);
    // A curve cannot be blended: halfway between the keys, the curve of the first key still holds.
    EXPECT_EQ(static_cast<const CSceneFxToneMapping&>(*film.Fx).GetFilmCurve(), 2u);
    film.SeeAt(2);
    EXPECT_EQ(exposure, 0);
    EXPECT_EQ(static_cast<const CSceneFxToneMapping&>(*film.Fx).GetFilmCurve(), 3u);
}

TEST(MediaCameraBlend, BlendsFromThePreviousPicture)
{
    SFilmWithFx film(new CSceneFxCameraBlend);
    film.AddNew<CGameCtnMediaBlockFxCameraBlend>();
    const auto& fx = static_cast<const CSceneFxCameraBlend&>(*film.Fx);
    film.Start(1);
    EXPECT_TRUE(fx.CaptureEnable);
    film.SeeAt(0.25f);
    // The captured picture fades out as the new one fades in: 1 - 0.15625 = 0.84375 with the eased
    // blend at 0.25.
    EXPECT_EQ(fx.CaptureWeight, 0.84375f);
    EXPECT_TRUE(fx.ShowsCapture);
    const auto other = film.AddNew<CGameCtnMediaBlockFxCameraBlend>();
    // The second block is installed before the first one is removed, so two blocks need the
    // capture for a while. Removing one must leave it enabled, and only UninstallAll may switch it
    // off.
    film.Player->InstallBlockAndCollect(*other);
    film.Clip->RemoveTrack(0);
    film.Player->CollectBlocks();
    film.SeeAt(0.25f);
    EXPECT_TRUE(fx.CaptureEnable && film.Nod->GetIsActive()) << "the other one is still there";
    film.Player->UninstallAll();
    EXPECT_FALSE(fx.CaptureEnable);
    EXPECT_FALSE(film.Nod->GetIsActive());
}

TEST(MediaStereo, RestoresTheFormerSettingsWhenItEnds)
{
    SFilmWithFx film;
    const auto stereo = film.AddNew<CGameCtnMediaBlock3dStereo>();
    // The strength of 1.5 and the convergence of 0 are both outside the accepted range; the checks
    // below expect them to arrive as 1 and 1e-7.
    for (SMediaStereoKey& key : stereo->Keys.Keys) key = { key.Time, 1.5f, 0 };
    // A value that differs from the strength during the block, so that the check at the end can
    // tell whether it was restored.
    film.Effects.Viewport.Stereo.SetStereoStrength(0.25f);
    film.Start(1);
    film.SeeAt(0.5f);
    const CHmsStereo& shown = film.Effects.Viewport.Stereo;
    const CHmsCamera& camera = film.Effects.Camera->GetHmsCamera();
    EXPECT_EQ(shown.GetStereoStrength(), 1);
    EXPECT_EQ(shown.GetStereoConvergence(camera), 1e-7f);
    film.SeeAt(2);
    EXPECT_EQ(shown.GetStereoConvergence(camera), 8);
    EXPECT_EQ(shown.GetStereoStrength(), 0.25f);
}

TEST(MediaColoring, IsAppliedAfterTheSceneUpdate)
{
    SFilmWithFx film;
    CScene3d& scene = *film.Effects.Scene;
    auto& colors = static_cast<CSceneMgrMapColoring&>(*scene.CreateManager(ClassIdOf<CSceneMgrMapColoring>));
    CSceneMobil* const nobody = nullptr;
    // Two base states and one mobil, which is null: the manager gets one capturable state without
    // a real object.
    colors.Init(2, std::span(&nobody, 1));
    const auto pole = film.AddNew<CGameCtnMediaBlockColoringCapturable>();
    pole->Keys.Keys = { { 0, { 0, 0, 3 } }, { 1, { 0.5f, 1, 7 } } };
    const auto base = film.AddNew<CGameCtnMediaBlockColoringBase>();
    base->BaseIndex = 1;
    base->Keys.Keys[1].State.Hue = 0.5f;
    // Index 99 is beyond the two base states. This block must be ignored and must not disturb the
    // others.
    film.AddNew<CGameCtnMediaBlockColoringBase>()->BaseIndex = 99;
    film.Start(1);
    film.Player->SetTimeFromOutside(0.5f);
    film.Player->Update(0);
    scene.Update(10, 0.01f); // clears the colours, so that ApplyRest has to set them again
    film.Player->ApplyRest();
    // Halfway between the keys, hue and intensity are blended, 0.5 / 2 = 0.25 and 1 / 2 = 0.5,
    // while the emblem stays that of the first key, 3, and does not become 5.
    EXPECT_EQ(colors.CapturableStates[0].Hue, 0.25f);
    EXPECT_EQ(colors.CapturableStates[0].Intensity, 0.5f);
    EXPECT_EQ(colors.CapturableStates[0].EmblemIndex, 3);
    EXPECT_EQ(colors.BaseStates[1].Hue, 0.25f);
}

// The effects depend only on the time, and not on the way in which the clip has reached it.
TEST(MediaBlocks, EffectsDependOnTimeAloneAndAreUndone)
{
    SFilmWithFx film;
    const CMwNodRef<CSceneFxMotionBlur> blur = new CSceneFxMotionBlur;
    const CMwNodRef<CSceneFxBloomHdr> glow = new CSceneFxBloomHdr;
    const auto nodes = film.Effects.SetChain({ new CSceneFxColors, new CSceneFxBloom, new CSceneFxToneMapping,
                                               glow.Get(), new CSceneFxDepthOfField, blur.Get() });
    // The settings are applied before `before` is taken, so they belong to the state to which each
    // block has to return.
    blur->ApplyIntensitySetting();
    glow->ApplyStaticIntensities();
    // Turns the visible state into text, so that two moments can be compared as a whole and a
    // failure shows what differs.
    const auto see = [&] {
        std::string seen = std::to_string(film.Effects.Viewport.Stereo.GetStereoStrength());
        for (CSceneFxNod* const nod : nodes)
            seen += '\n' + (nod->GetIsActive() ? ToHex(Save(*nod->GetFx())) : "off") + ' ' +
                    // the intensity is compared even if the effect is off, because the weather may switch it on
                    std::to_string(nod->GetFx()->Intensity);
        return seen;
    };
    const std::string before = see();
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(kind.ClassId);
        if (!nod) continue; // an abstract base class
        SCOPED_TRACE(nod->GetClassInfo().Name);
        auto& block = static_cast<CGameCtnMediaBlock&>(*nod);
        block.OnCreate();
        block.MoveTo(1);
        film.Add(block);
        film.Start(1);
        film.SeeAt(0.5f);
        // Ten frames of 0.0625 lead from 0.5 to 1.125, into the block that starts at 1. The step
        // has an exact binary form, so the sum is exactly the time to which SeeAt jumps below.
        for (u32 i = 0; i < 10; ++i) film.Frame(0.0625f);
        const std::string played = see();
        // One time after the block and one before it: leaving in either direction must undo the
        // changes, and coming back must give the same picture as playing did.
        for (const float time : { 5.f, 0.5f }) {
            film.SeeAt(time);
            EXPECT_EQ(see(), before) << time;
            film.SeeAt(1.125f);
            EXPECT_EQ(see(), played) << "after " << time;
        }
        film.Player->UninstallAll();
        EXPECT_EQ(see(), before);
        // The next kind of block starts with the same empty film, so the blocks cannot influence
        // each other.
        film.Clip->RemoveTrack(0);
    }
}
