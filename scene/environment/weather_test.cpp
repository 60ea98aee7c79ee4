/*
 * Builds small scenes in memory, steps them with chosen times and checks the positions, colours,
 * counts and private members of clouds, lightning, wind and falling particles. The fixtures carry
 * the shared state: Clouds a scene with cloud settings, ShownWeather a scene with viewport, camera
 * and sun, Particles a single snow mobil with a view. Tests on clouds call Show before they touch
 * the mobil, and tests on particles call Init before they read sprites.
 */
#include "core/class_registry.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_random.h"
#include "curve/keys.h"
#include "function/weather.h"
#include "motion/weather/manager_weathers.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/effects/weather.h"
#include "plug/shading/gpu/file_psh.h"
#include "plug/shading/shader_apply.h"
#include "plug/sound/sound.h"
#include "scene/environment/mgr_weather.h"
#include "scene/environment/mobil_clouds.h"
#include "scene/environment/mobil_leaves.h"
#include "scene/environment/mobil_snow.h"
#include "scene/environment/sky.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/pocs/sound_source.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/recording_viewport.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {

// A cloud of one part, whose shader shows lightning.
CMwNodRef<CPlugSolid> NewCloud()
{
    const CMwNodRef<CPlugFilePsh> program = new CPlugFilePsh;
    program->Text = "ps_2_0\n// LoadFx(LightningPosW, c0, 1, 1, 1)\n// LoadFx(LightningRgb_IRad2, c1, 1, 1, 1)\n";
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetPassPixelShader(0, program.Get());
    const CMwNodRef<CPlugVisualSprite> visual = new CPlugVisualSprite;
    visual->AddSprite({});
    visual->SetBBox({ {}, { 100, 100, 100 } });
    const CMwNodRef<CPlugTree> part = new CPlugTree;
    part->SetVisual(visual.Get(), shader.Get());
    const CMwNodRef<CPlugSolid> solid = NewSolid();
    solid->AddChildTree(part.Get());
    return solid;
}

struct Clouds : testing::Test {
    // Hands the clouds to the sky and fetches the mobil that results. Tests change Func or
    // Lightning before this call, because the description is filled from them here, and use
    // Instances and SetMember after it, because Mobil is null until then.
    void Show(float farZ)
    {
        Scene->SetCameraFarZ(farZ);
        const SMotionClouds clouds{ *Func, { NewCloud() }, Lightning.Get(), false };
        Scene->GetSky().SetClouds(&clouds);
        Mobil = Scene->GetSky().GetClouds();
        ASSERT_TRUE(Mobil);
    }
    const CFastBuffer<CMwNodRef<CPlugTree>>& Instances() const { return Mobil->GetTree()->GetChilds(); }
    void SetMember(const char* name, float value)
    {
        *static_cast<float*>(const_cast<void*>(MemberValue(*Mobil, name))) = value;
    }

    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CFuncClouds> Func = [] {
        const CMwNodRef<CFuncClouds> func = new CFuncClouds;
        func->OnCreate();
        func->CloudsParam->SpeedScale = 1;
        return func;
    }();
    CMwNodRef<CPlugFxLightning> Lightning = new CPlugFxLightning;
    CSceneMobilClouds* Mobil = nullptr;
};

} // namespace

TEST(WeatherFiles, NewCloudsAndSnowKeepTheirStoredLayout)
{
    // Takes over the new nod, which is released after Save. The count is cut to the file size
    // because `last` must not ask for more than the span holds; a file that is too short then
    // simply fails the comparison.
    const auto endOf = [](CMwNod* nod, size_t size, size_t count) {
        const std::vector<u8> file = Save(*CMwNodRef<CMwNod>(nod));
        EXPECT_EQ(file.size(), size);
        return ToHex(std::span(file).last(std::min(count, file.size())));
    };
    EXPECT_EQ(endOf(new CSceneMobilClouds, 74, 16), ToHex(Hex("00 C0 02 0A 0A 00 00 00 00 00 00 00 01 DE CA FA")));
    EXPECT_EQ(endOf(new CSceneMobilSnow, 78, 20),
              ToHex(Hex("00 00 07 0A 05 00 00 00 FF FF FF FF 64 00 00 00 01 DE CA FA")));

    const CMwNodRef<CSceneMobilSnow> rain = new CSceneMobilSnow;
    rain->OnArchiveRead();
    EXPECT_TRUE(rain->GetSolid());
    EXPECT_EQ(Save(*rain).size(), 78u); // the particles are made after loading, and not saved
}

TEST(Weather, LeavesAndCloudsCreateAMissingTree)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    scene->SetCameraFarZ(1000);
    for (const u32 classId : { ClassIdOf<CSceneMobilLeaves>, ClassIdOf<CSceneMobilClouds> }) {
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(classId);
        auto& mobil = static_cast<CSceneMobil&>(*nod);
        // The new solid without a tree is the case under test: a tree must exist once the updates
        // are done.
        mobil.SetSolid(new CPlugSolid);
        scene->AddObject(mobil);
        scene->Update(10, 0.01f);
        if (auto* clouds = dynamic_cast<CSceneMobilClouds*>(&mobil)) clouds->Update(10);
        EXPECT_TRUE(mobil.GetTree());
    }
}

TEST_F(Clouds, FillTheSkyUpToTheFarDistanceInAnyWind)
{
    // Clouds are 16000 apart. The far distance of 50000 expects 8 per side, which span 8 * 16000 =
    // 128000, more than the 100000 from one end of the view to the other.
    for (const auto& [farZ, count] : { std::pair(1000.f, 2u), { 50000.f, 8u } }) {
        Show(farZ);
        Mobil->Update(0);
        EXPECT_EQ(Member<u32>(*Mobil, "InstCountX"), count);
        ASSERT_EQ(Instances().size(), count * count);
        // Counts how many grid widths a wind of one unit a second would cross: 8 clouds are 128000
        // wide, which takes 128,000,000 ms. Fractions stop between two wraps. The largest time,
        // 5.3 * 8 * 16,000,000 = 678,400,000, still fits in a u32.
        for (double layers : { 0., 0.5, 1., 5.3 }) {
            SetMember("WindDir", 0.7f);
            Mobil->Update(u32(layers * count * 16'000'000));
            for (float x = -farZ; x <= farZ; x += farZ / 10)
                for (float z = -farZ; z <= farZ; z += farZ / 10) {
                    // Neighbours 16000 apart meet 8000 from their middles; the extra 1 allows for
                    // rounding at the seam.
                    const auto covers = [&](const CMwNodRef<CPlugTree>& cloud) {
                        const GmVec3 to = Abs(cloud->Location.Transl - GmVec3{ x, 0, z });
                        return to.x <= 8001 && to.z <= 8001;
                    };
                    ASSERT_TRUE(std::ranges::any_of(Instances(), covers)) << layers << ' ' << x << ' ' << z;
                }
        }
    }
}

TEST_F(Clouds, AVortexTurnsThoseNearItsMiddleFaster)
{
    Show(50000);
    SetMember("WindVortexSpeed", 10);
    Mobil->Update(100'000);
    // Reads row 4 of the 8 x 8 grid, whose column 4 is the middle of the vortex. A turned cloud
    // keeps its distance and moves from +x towards -z: 16000 turned by 0.0625 comes to about
    // (15968.8, -999.3).
    const auto expectTurned = [&](u32 column, float x, float angle) {
        const GmVec3 at = Instances()[4 * 8 + column]->Location.Transl;
        EXPECT_NEAR(at.x, x * std::cos(angle), 0.1f);
        EXPECT_NEAR(at.z, -x * std::sin(angle), 0.1f);
    };
    // The angle falls with the square of the distance: 10 * 100 s / 16000 gives 0.0625 in the next
    // column, and twice the distance leaves a quarter of that, 0.015625.
    expectTurned(4, 0, 0);
    expectTurned(5, 16000, 0.0625f);
    expectTurned(6, 32000, 0.015625f);
}

TEST_F(Clouds, SurviveInvalidGridSizesAndSpeeds)
{
    // Neither -1 nor NaN can be a spacing. The 4 clouds expected below are the same 2 x 2 grid
    // that the default spacing gives at a far distance of 1000.
    Func->Solids->GridSizeXZ = { -1, NAN };
    Func->CloudsParam->SpeedScale = INFINITY;
    Show(1000);
    Mobil->Update(1000);
    ASSERT_EQ(Instances().size(), 4u);
    EXPECT_TRUE(std::isfinite(Instances()[0]->Location.Transl.x));
    // A spacing of 1 is valid, but at a far distance of 1e9 it would ask for about 2e9 clouds per
    // side. The expected result is an empty sky, not a huge or overflowing count.
    Func->Solids->GridSizeXZ = { 1, 1 };
    Lightning = nullptr;
    Show(1e9f);
    Mobil->Update(2000);
    EXPECT_TRUE(Instances().empty());
}

TEST(Lightning, PeriodsRepeatWhenTheTimeRunsBackwards)
{
    SLightningChannel channel{ .Seed = 0x28F4AC73 };
    EXPECT_EQ(channel.Advance(16, 2, 30), 10608);
    std::vector<s64> lengths;
    std::map<s32, u32> states;
    for (s64 now = 16; now < 600'000; now += 16) {
        channel.Advance(now, 2, 30);
        states[channel.PeriodIndex] = channel.State;
        // Adds one length per period, as the list is as long as the index only when a period is
        // first met: index 0 fills the empty list, which then waits for index 1.
        if (lengths.size() == size_t(channel.PeriodIndex)) lengths.push_back(channel.PeriodEnd - channel.PeriodStart);
    }
    ASSERT_GE(lengths.size(), 3u);
    EXPECT_EQ(lengths[0], 29207);
    EXPECT_EQ(lengths[1], 6038);
    EXPECT_EQ(lengths[2], 24966);
    // The first time, 600000, lies one step past the forward run and may belong to a period that
    // was not stored, so unknown periods pass. For known ones, the state has to follow from the
    // period and not from the direction of time.
    for (s64 now = 600'000; now >= 16; now -= 16) {
        channel.Advance(now, 2, 30);
        ASSERT_TRUE(!states.contains(channel.PeriodIndex) || states[channel.PeriodIndex] == channel.State) << now;
    }
    channel.Advance(-10608, 2, 30);
    EXPECT_EQ(channel.PeriodIndex, -1);
    EXPECT_EQ(channel.PeriodEnd - channel.PeriodStart, 29484);
}

// The same flashes are seen when the time runs ten minutes forwards, and back again. A flash that a camera sees
// thunders once, when it begins.
TEST_F(Clouds, ThunderOnceForEachFlashThatIsSeen)
{
    Lightning->NodeList = { FlatCurve(1).Get() };
    Lightning->Node = new CPlugSound;
    Lightning->ParamD = 1e5f; // so large that each camera sees the flash
    Show(1000);
    auto& weather = static_cast<CSceneMgrWeather&>(*Scene->CreateManager(ClassIdOf<CSceneMgrWeather>));
    weather.Setup(Lightning.Get(), nullptr, nullptr);
    Lightning->ParamE = 2;
    // An empty slot adds two zeros instead of nothing, so each slot keeps its place and the lists
    // of two times can be compared directly.
    const auto flashesAt = [&](u32 now) {
        Scene->Update(now, 0.016f);
        std::vector<float> flashes;
        for (const auto& flash : Mobil->GetFlashes())
            for (float value : { flash ? flash->Position.x : 0, flash ? flash->Color.r : 0 }) flashes.push_back(value);
        return flashes;
    };
    std::map<u32, std::vector<float>> seen;
    for (u32 now = 0; now <= 600'000; now += 50) {
        seen[now] = flashesAt(now);
        ASSERT_EQ(std::ranges::count_if(Mobil->GetFlashes(), [](const auto& flash) { return bool(flash); }), 2);
    }
    EXPECT_EQ(Scene->Sounds.size(), 0u); // without a camera, nobody could hear thunder
    // The comparison is exact because flashes must depend on the time alone, not on the way to it.
    // The counter is unsigned, so the loop ends before 0; with `>= 0` it would wrap round and
    // never stop.
    for (u32 now = 600'000; now > 0; now -= 50) ASSERT_EQ(flashesAt(now), seen[now]) << now;

    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    Scene->AddObject(*camera);
    camera->Activate();
    // Runs beside the scene to foretell when a flash begins, which works only while the scene's
    // lightning has a channel with this seed.
    SLightningChannel channel{ .Seed = 0x28F4AC73 };
    channel.Advance(0, 2, 30);
    // Advancing to PeriodEnd enters the next period, and the comma then returns its start. The two
    // calls below are evaluated from left to right, so `second` is the earlier one.
    const auto nextPeriod = [&] { return channel.Advance(channel.PeriodEnd, 2, 30), u32(channel.PeriodStart); };
    const u32 second = nextPeriod(), third = nextPeriod();
    Scene->Update(second - 50, 0.05f);
    Scene->Update(second + 150, 0.2f); // the flash is more than 0.1 s old: no thunder
    EXPECT_EQ(Scene->Sounds.size(), 0u);
    Scene->Update(third - 50, 0.05f);
    Scene->Update(third + 20, 0.05f);
    EXPECT_EQ(Scene->Sounds.size(), 1u);
    // At 40 ms the flash is still young enough to thunder, so its age alone would not keep the
    // count at 1.
    Scene->Update(third + 40, 0.05f);
    EXPECT_EQ(Scene->Sounds.size(), 1u);
}

TEST(SceneWeather, WritesTheWindForShaders)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    auto& weather = static_cast<CSceneMgrWeather&>(*scene->CreateManager(ClassIdOf<CSceneMgrWeather>));
    const CMwNodRef<CPlugFxWindOnDecal> wind = new CPlugFxWindOnDecal;
    weather.Setup(nullptr, wind.Get(), nullptr);
    scene->Update(0, 0);
    scene->Update(2000, 0.016f);
    const SHmsLightingState::SWind expected = { 0.5f, 1.88f, 0.1f, 0.1f, 0.5f, 0.5f, 0, 0.1f, 0.0707f, 0.0707f, 2, 1 };
    for (u32 i = 0; i < expected.size(); ++i)
        EXPECT_NEAR(scene->GetDefaultZone()->LightingState.WindOnDecal[i], expected[i], 1e-4f) << i;
}

namespace {

// The weather of a scene that a renderer shows.
struct ShownWeather : testing::Test {
    ShownWeather()
    {
        Camera->SetViewport(&Viewport);
        Scene->AddObject(*Camera);
        Sun->CreateDirectional({ 1, 1, 1 });
        Scene->AddObject(*Sun);
        Manager = static_cast<CMotionManagerWeathers*>(Scene->GetMotionManager(ClassIdOf<CMotionManagerWeathers>));
    }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    // Declared before the camera that is given its address: members are destroyed from last to
    // first, so the viewport outlives the camera.
    CRecordingViewport Viewport;
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneCamera> Camera = new CSceneCamera;
    const CMwNodRef<CSceneLight> Sun = new CSceneLight;
    CMotionManagerWeathers* Manager = nullptr;
};

} // namespace

TEST_F(ShownWeather, AddsAndRemovesCloudsAndRain)
{
    const CMwNodRef<CFuncWeather> wet = new CFuncWeather, dry = new CFuncWeather;
    wet->FuncClouds->OnCreate();
    wet->FuncClouds->Solids->SolidFids.emplace_back().Nod = NewCloud();
    wet->BitmapRainFid.Nod = new CPlugBitmap;
    Manager->FuncWeathers = { wet, dry };

    const auto count = [&](u32 classId) {
        return std::ranges::count_if(Scene->Mobils, [&](const auto& mobil) { return mobil->IsKindOf(classId); });
    };
    // The second `wet` shows that removed objects come back. The list must also end on it, as the
    // search for the rain below uses its result without a check.
    for (const auto& [weather, expected] : { std::pair(wet, 1), { dry, 0 }, { wet, 1 } }) {
        ASSERT_TRUE(Manager->SelectWeather(weather.Get()));
        EXPECT_EQ(count(ClassIdOf<CSceneMobilClouds>), expected);
        EXPECT_EQ(count(ClassIdOf<CSceneMobilSnow>), expected);
    }
    const auto& rain =
        **std::ranges::find_if(Scene->Mobils, [](const auto& m) { return m->IsKindOf(ClassIdOf<CSceneMobilSnow>); });
    EXPECT_EQ(rain.GetTree()->Visual->GetVertexCount(), 400u);
    EXPECT_TRUE(rain.GetTree()->Visual->GetFlags().UseVertexColor) << "drops fade in and out by their colour";
    EXPECT_EQ(Scene->CameraFarZ, wet->CameraFarZ);
}

TEST(SceneWeather, AWindThatFollowsTheTimeOfItsSceneEndsWithIt)
{
    CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodLink<CScene3d> link = scene.Get();
    auto& meteo = static_cast<CMotionManagerMeteo&>(*scene->GetMotionManager(ClassIdOf<CMotionManagerMeteo>));
    // The scene's own manager now holds a clock bound to that scene. If the binding counted as an
    // owner, the two would keep each other alive and the link would still be set at the end.
    meteo.SetClockSource(scene.Get(), MwBind<&CScene::GetTime>(*scene));
    scene = nullptr;
    EXPECT_FALSE(link);
}

// Looks straight down at a puff in a distant tile, at several times of the day.
TEST_F(ShownWeather, ShowsPuffsOnTheWaterByDay)
{
    Manager->FuncWeathers = { new CFuncWeather };
    const CMwNodRef<CSceneMobil> boat = NewMobil();
    boat->SetMotion(new CMotionWindBlocker);
    Scene->AddObject(*boat);
    auto& meteo = static_cast<CMotionManagerMeteo&>(*Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>));
    meteo.SetClockSource(Scene.Get(), MwBind<&CScene::GetTime>(*Scene));
    Scene->Update(500, 0.01f);
    Core->IsEnabled = true;
    Core->Frame();
    EXPECT_EQ(Scene->Mobils.size(), 1u); // nothing is added for a wind without puffs

    const CMwNodRef<CFuncPuffLull> func = new CFuncPuffLull;
    func->Puffs = { { { 0.9f, 0.25f }, 0.1f, 0.5f, 0, 1000 } };
    // Set only after a frame without puffs, so the next frame has to notice the change and add the
    // tiles as the second mobil.
    meteo.MeteoPuffLull->FuncPuffLull = func;
    Core->Frame();
    ASSERT_EQ(Scene->Mobils.size(), 2u);
    CPlugTree& tiles = *Scene->Mobils[1]->GetTree();
    SPlugTreeView view;
    view.Camera.RotateX(kPi / 2);
    view.Camera.Transl = { 3900, 50, -2750 };
    // Finds the puff under the camera and returns its colour value. Corners are relative to their
    // tile, so the tile's location is added before the camera's is subtracted; the middle of
    // corners 0 and 3 must then lie within 0.1 horizontally. Only the first puff of each of the
    // four tiles is tried. The result is 0 if nothing is shown or nothing lies below.
    const auto getDarkness = [&](float time) {
        Manager->SetTimeRemapped(time, false);
        tiles.RenderBefore(view);
        float darkness = 0;
        for (u32 i = 0; view.IsShown && i < 4; ++i) {
            const CPlugTree& tile = *tiles.GetChilds()[i];
            const auto& puffs = static_cast<const CPlugVisualQuads&>(*tile.GetChilds()[0]->Visual);
            const std::span<const SPlugVisual3DVertex> corners = puffs.GetVertexArray();
            const GmVec3 way = (corners[0].Pos + corners[3].Pos) / 2 + tile.Location.Transl - view.Camera.Transl;
            if (std::hypot(way.x, way.z) < 0.1f) darkness = corners[0].Color.x;
        }
        return darkness;
    };
    EXPECT_EQ(getDarkness(0.2f), 0);
    EXPECT_NEAR(getDarkness(0.3f), func->BlendPuff / 2, 1e-4f);
    EXPECT_NEAR(getDarkness(0.6f), func->BlendPuff, 1e-4f);
    EXPECT_NEAR(getDarkness(0.95f), func->BlendPuff / 2, 1e-4f);
    boat->RemoveFromScene();
    EXPECT_TRUE(Scene->Mobils.empty());
}

namespace {

struct Particles : testing::Test {
    Particles()
    {
        Core->IsEnabled = true;
        Core->StartSimulation(false);
        View.Frustum.SetPerspectiveFovY(60, 1.5f, 0.5f, 1000);
    }
    // Above 0, runs one frame of that length before drawing. With 0 no time passes, so the same
    // moment is drawn again, as for a second camera.
    void Draw(u32 ms)
    {
        if (ms) {
            Core->Timer.MaxStepMs = ms;
            Core->SetFixedStep(true, ms, 1);
            Core->Frame();
        }
        Mobil->UpdateParticles(View);
    }
    CPlugVisualSprite& Sprites() const { return static_cast<CPlugVisualSprite&>(*Mobil->GetTree()->Visual); }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CSceneMobilSnow> Mobil = new CSceneMobilSnow;
    SPlugTreeView View;
};

} // namespace

TEST_F(Particles, AreAsManyAsTheIntensitySays)
{
    Mobil->Init(ESceneSnowKind::Rain, nullptr, 100);
    WriteMember(*Mobil, "Intensity", 0.5f);
    Draw(1000);
    EXPECT_TRUE(View.IsShown);
    // An intensity of 0.5 shows indices 0 to 50, which is 51 drops. The rest have no opacity but
    // still need finite positions.
    for (u32 i = 0; i < 100; ++i) {
        EXPECT_EQ(Sprites().GetSprite(i).Color.w > 0, i <= 50) << i;
        EXPECT_TRUE(std::isfinite(Sprites().GetSprite(i).Position.y));
    }
}

// Drops begin exactly on the far side of the space in which they are shown. Rounding must not put them outside while
// the camera stands still.
TEST_F(Particles, RestartEarlyOnlyIfTheyLeaveTheView)
{
    Mobil->Init(ESceneSnowKind::Rain, nullptr, 100);
    View.Camera.RotateX(0.3f).RotateY(0.7f);
    View.Camera.Transl = { 1000.3f, 20, -300.7f };
    SPlugTreeView other = View; // the view of another player at the same screen
    other.Camera.Transl.x += 50;
    // Draws for 200 ms, the life of a drop, and returns how many drops then have another opacity than before.
    const auto countChanged = [&] {
        std::vector<float> before;
        for (u32 i = 0; i < 100; ++i) before.push_back(Sprites().GetSprite(i).Color.w);
        // Four steps of 50 ms make one life, after which an undisturbed drop has its old opacity
        // again. Drawing the other view in between must not disturb it. Draw(0) then refills the
        // sprites for the first view, since both views write to the same ones.
        for (u32 i = 0; i < 4; ++i) {
            Draw(50);
            Mobil->UpdateParticles(other);
            Draw(0);
        }
        u32 changed = 0;
        for (u32 i = 0; i < 100; ++i) changed += std::fabs(Sprites().GetSprite(i).Color.w - before[i]) > 1e-3f;
        return changed;
    };
    GmRandSeed(0); // the first random number is the smallest one, which puts the first drop on an edge of the view
    Draw(1000);
    EXPECT_EQ(countChanged(), 0u);
    // After this leap most drops lie outside the view and begin anew, which shifts them to another
    // point of their life.
    View.Camera.Transl.x += 1000;
    EXPECT_GT(countChanged(), 50u);
}

TEST(ViewNumbers, StayWithTheirCamerasInAnyOrder)
{
    CViewNumbers views;
    const u32 first = views.GetNumber({}, 10), second = views.GetNumber({ 5, 0, 0 }, 10);
    EXPECT_NE(first, second);
    // Both cameras moved by 1 and are asked for in reverse order. x = 6 is 1 away from the old 5
    // but 6 from the old 0, so the nearest earlier position has to decide the number.
    EXPECT_EQ(views.GetNumber({ 6, 0, 0 }, 20), second);
    EXPECT_EQ(views.GetNumber({ 1, 0, 0 }, 20), first);
}

// On a split screen, one camera is drawn after the other in each frame.
TEST_F(Particles, OfRainDoNotLeanFromOneCameraToAnother)
{
    Mobil->Init(ESceneSnowKind::Rain, nullptr, 100);
    const auto getSlant = [&](float x, u32 ms) {
        View.Camera.Transl.x = x;
        Draw(ms);
        return Sprites().GetSpriteParam().GlobalDirection.x;
    };
    getSlant(0, 10);
    // The first camera moves 1 in each 10 ms, so its rain leans against the motion; the second
    // stands still at 500 and is drawn in the same frame. With one shared past position, the jumps
    // of about 500 between them would appear as slant.
    for (const float x : { 1.f, 2.f, 3.f }) {
        EXPECT_NEAR(getSlant(x, 10), -0.196f, 1e-3f);
        EXPECT_EQ(getSlant(500, 0), 0);
    }
}

TEST_F(Particles, OfOneKindShareTheirSettings)
{
    const CMwNodRef<CSceneMobilSnow> other = new CSceneMobilSnow;
    Mobil->Init(ESceneSnowKind::Pollen, nullptr, 5);
    other->Init(ESceneSnowKind::Pollen, nullptr, 5);
    const float before = Member<float>(*Mobil, "FarZ");
    // A write through one mobil reaches the other. For the same reason the test puts the values
    // back: they belong to the kind, not to Mobil alone.
    WriteMember(*Mobil, "FarZ", 123.f);
    EXPECT_EQ(Member<float>(*other, "FarZ"), 123);
    WriteMember(*Mobil, "FarZ", before);
    // A life of 0 must not turn into a division by zero when the positions are worked out.
    WriteMember(*Mobil, "LifeSpan", 0u);
    Draw(100);
    EXPECT_TRUE(std::isfinite(Sprites().GetSprite(3).Position.y));
    WriteMember(*Mobil, "LifeSpan", 4000u);
}

TEST_F(Particles, WithoutAKindShowNothing)
{
    Draw(100);
    EXPECT_FALSE(View.IsShown);
    Mobil->Init(ESceneSnowKind::None, nullptr, 10);
    Draw(100);
    EXPECT_FALSE(View.IsShown);
    EXPECT_EQ(Member<float>(*Mobil, "FarZ"), 0);
}
