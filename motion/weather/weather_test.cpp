/*
 * Tests the day clock, the conversion of times and the way a weather reaches lights, fog,
 * materials, shaders and clouds. The fixture builds a scene whose manager has one plain weather. A
 * typical test fills in that weather, marks the scene as rendered, moves the time with
 * SetTimeRemapped while the clock stands still, and reads the result from the scene. Until the
 * scene is rendered, setting the time moves the clock but makes no look.
 */
#include "function/day_time.h"
#include "function/weather.h"
#include "motion/test_scene.h"
#include "motion/weather/day_time.h"
#include "motion/weather/manager_weathers.h"
#include "motion/weather/weather.h"
#include "motion/weather/weather_look.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/tree_light.h"
#include "plug/shading/gpu/file_psh.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/chunk_words.h"
#include "tests/installation.h"
#include "tests/nearly.h"

namespace {

// One pixel for each period of the day, as blue, green, red and, if there are 16 values, alpha.
CPlugFileImg* Gradient(std::vector<u8> pixels)
{
    auto* const image = new CPlugFileImg;
    // 12 values make three channels and 16 make four. The times 0.125 and 0.625 used below fall on
    // the middle of the first and the third pixel, night and day.
    const u32 channelCount = u32(pixels.size() / 4);
    image->SetPixels({ EPlugImgFormat::Bgra, channelCount, 4, 1 }, std::move(pixels));
    return image;
}

struct MotionWeather : testing::Test {
    MotionWeather()
    {
        Manager.FuncWeathers = { Weather };
        Ambient.SetMainGxLight(new GxLightAmbient);
        Sun.SetMainGxLight(new GxLightDirectional);
        for (CHmsLight* light : { &Ambient, &Sun }) light->PlaceInZone(Scene.Zone.Get(), {});
    }
    CMwNodRef<CPlugMaterial> SavedMaterial(const char16_t* name)
    {
        const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(new CPlugShaderApply);
        // Saving gives the material its Fid. Weathers refer to materials by Fid, and IsLoadedFrom
        // never matches a material without one.
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(Files.Disk.Path + u"user\\" + name + u".Material.kvz", *material));
        return material;
    }

    // The order of these members matters: Mobil and Manager are initialised from Scene, and Timer
    // from Manager.
    CInstallation Files;
    CTestScene Scene;
    CTestMobil Mobil{ Scene };
    CHmsLight Ambient, Sun;
    const CMwNodRef<CFuncWeather> Weather = new CFuncWeather;
    CMotionManagerWeathers& Manager =
        static_cast<CMotionManagerWeathers&>(*Scene.GetMotionManager(ClassIdOf<CMotionManagerWeathers>));
    CMotionTimerLoop& Timer = *Manager.GetTimer();
};

} // namespace

TEST_F(MotionWeather, DayClockCanOnlyBeSetWhileStopped)
{
    Timer.SetTimeIn01(0.5f);
    EXPECT_EQ(Timer.GetTimeMs(), 43'200'000u);
    Scene.Core->IsSimulationEnabled = true;
    Timer.Start(0.05f);
    // Ignored, because the clock runs. 1000 frames of 16 ms at a rate of 0.05 add 800 ms. That is
    // 0.8 ms per frame, which would be lost if the time were kept in whole milliseconds.
    Timer.SetTimeIn01(0);
    for (u32 frame = 0; frame < 1000; ++frame) Scene.Frame(16);
    EXPECT_EQ(Timer.GetTimeMs(), 43'200'800u);
    EXPECT_NEAR(Timer.GetPhysicsTimeMs(), 43'200'800, 1);

    Timer.Stop();
    Timer.SetTimeIn01(0);
    // 10 ms at this rate take 20 ms off midnight, so the clock must wrap to the end of the day.
    Timer.Start(-2);
    Scene.Frame(10);
    EXPECT_EQ(Timer.GetTimeMs(), 86'399'980u);

    Timer.Stop();
    Timer.SetMode(CMotionTimerLoop::kFollowsClock);
    // The frames so far and the one below add up to 16,020 ms. With the phase this is 86,406,020,
    // which is 6,020 ms past a full day. The rate given to Start plays no part in this mode.
    Timer.SetRealTimePhase(86'390'000);
    Timer.Start(1);
    Scene.Frame(10);
    EXPECT_EQ(Timer.GetTimeMs(), 6020u);
}

TEST(MotionTimeOfDay, RemapsEachPeriodOfTheDayToAQuarter)
{
    // For 0.26 the sun has covered 0.01 / 0.5 = 0.02 of its path, which is 0.48 of the dawn, so
    // the remapped time is 1.48 / 4 = 0.37. The bounds 0.25 and 0.75 count as dawn and dusk, not
    // as night.
    const std::tuple<float, float, float> cases[] = {
        { 0, 0.125f, 0 }, { 0.25f, 0.25f, 0 }, { 0.26f, 0.37f, 0.48f }, { 0.5f, 0.625f, 1 }, { 0.75f, 1, 0 },
    };
    for (const auto& [fraction, remapped, dayFactor] : cases) {
        EXPECT_NEAR(SMotionTimeOfDay(fraction).TimeRemapped, remapped, 1e-5f);
        EXPECT_NEAR(SMotionTimeOfDay(fraction).GetDayFactor(), dayFactor, 1e-4f);
    }
    // The loop leaves out 0 because it would not come back: it means sunset, which
    // SMotionTimeOfDay reports as 1, the end of dusk.
    for (float time = 0.001f; time < 1; time += 0.001f)
        ASSERT_NEAR(SMotionTimeOfDay(GetDayFraction(time)).TimeRemapped, time, 1e-5f);
}

TEST_F(MotionWeather, SettingTheTimeWithoutARendererOnlyMovesTheClock)
{
    // The order matters, as infinity must leave the time of the case before it. 1e30 is a whole
    // number, so its remainder is 0, the sunset at 0.75. -0.875 wraps to 0.125, the middle of the
    // night, and midnight comes out as 1 here.
    const std::pair<float, float> cases[] = {
        { 0.625f, 0.5f }, { 0.5f, 0.2708f }, { 1e30f, 0.75f }, { 1.5f, 0.2708f }, { INFINITY, 0.2708f }, { -0.875f, 1 },
    };
    for (const auto& [remapped, fraction] : cases) {
        Manager.SetTimeRemapped(remapped, true);
        EXPECT_NEAR(Timer.GetTimeIn01(), fraction, 1e-4f) << remapped;
    }
    EXPECT_TRUE(Timer.IsRunning());
    // No look has been made, so the manager reports 0 although its clock has moved.
    ExpectMembers(Manager, "TimeRemapped=0");
    EXPECT_FALSE(Manager.SelectWeather(Weather.Get()));
}

TEST_F(MotionWeather, LightsAndFogFollowTheDay)
{
    // In blue, green, red order, the ambient light is blue by night and red by day. The sun is
    // black by night, yellow by day and red at dawn and dusk. The moon is blue by night and black
    // otherwise.
    Weather->ImageLightAmb.Nod = Gradient({ 255, 0, 0, 0, 0, 0, 0, 0, 255, 0, 0, 0 });
    Weather->ImageLightDirSun.Nod = Gradient({ 0, 0, 0, 0, 0, 255, 0, 255, 255, 0, 0, 255 });
    Weather->ImageLightDirMoon.Nod = Gradient({ 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 });
    Weather->BitmapFlareSun.Nod = new CPlugBitmap;
    Weather->Fog.End = 100;
    Weather->DayFog.End = 500;
    Weather->LDirSpecPower = { 2, 6 };
    Manager.SetSiteLatitude(30);
    Manager.SetTimeRemapped(0.625f, false);
    const GxLight& light = *Sun.GetMainGxLight();
    Scene.IsRendered = true; // once a renderer shows the scene, the weather appears, although the clock stands still
    Manager.UpdateFrame();
    EXPECT_NEAR(Manager.GetTimeRemapped(), 0.625f, 1e-5f);
    EXPECT_EQ(Scene.CameraFarZ, Weather->CameraFarZ);
    EXPECT_EQ(Ambient.GetMainGxLight()->Color, GmColor({ 1, 0, 0 }));
    EXPECT_EQ(light.Color, GmColor({ 1, 1, 0 }));
    // It is noon, so the sun would shine straight down; the latitude of 30 degrees tilts it by
    // that angle.
    EXPECT_NEARLY(Sun.GetTargetLocation().GetAxisZ(), GmVec3({ 0, -std::cos(kPi / 6), 0.5f }));
    EXPECT_TRUE(light.Flags.HasLensFlare);

    Manager.SetTimeRemapped(0.3125f, false); // a quarter into the dawn
    EXPECT_NEAR(Scene.Zone->FogDesc.End, 200, 0.01f);
    SMotionWeatherLook::s_FogDistanceScale = 2; // as if the player moved the slider in the settings
    Manager.UpdateFrame();
    EXPECT_NEAR(Scene.Zone->FogDesc.End, 400, 0.01f);
    // The scale is static and would otherwise carry over into other tests. The specular power does
    // not depend on it: 2 * 0.75 + 6 * 0.25 = 3.
    SMotionWeatherLook::s_FogDistanceScale = 1;
    EXPECT_NEAR(light.SpecularPower, 3, 0.001f);

    Manager.SetTimeRemapped(0.125f, false);
    // The blue moon now outshines the black sun. The weather has no flare image for the moon, so
    // the lens flare goes as well.
    EXPECT_EQ(light.Color, GmColor({ 0, 0, 1 }));
    EXPECT_FALSE(light.Flags.HasLensFlare);

    Manager.FuncWeathers.clear();
    Manager.SetTimeRemapped(0.625f, false);
    // With no weather left to show, the light keeps its last colour instead of turning yellow
    // again.
    EXPECT_EQ(light.Color, GmColor({ 0, 0, 1 }));
}

TEST_F(MotionWeather, SkiesLampsAndStarsFollowThePeriod)
{
    const CMwNodRef<CPlugMaterial> night = SavedMaterial(u"Night"), day = SavedMaterial(u"Day"),
                                   lit = SavedMaterial(u"Lit");
    // The skies of dawn and dusk stay unset, so the test uses times in the middle of the night and
    // of the day.
    Weather->MaterialSky_Night = night->Fid;
    Weather->MaterialSky_Day = day->Fid;
    Weather->BitmapFlareSun.Nod = new CPlugBitmap;
    CPlugTree &dome = Mobil.AddTree("Dome"), &window = Mobil.AddTree("Window"), &stars = Mobil.AddTree("Stars");
    dome.SetMaterial(night.Get());
    window.SetMaterial(lit.Get());
    CPlugTreeLight& lamp = Mobil.AddTree<CPlugTreeLight>("Lamp");
    lamp.OnCreate();
    Scene.IsRendered = true;
    Manager.SetTimeRemapped(0.625f, false);

    auto* const switcher = new CMotionDayTime;
    switcher->MaterialFids[CMotionDayTime::kNight] = lit->Fid;
    const std::vector<CMwNodRef<CMotion>> motions = { Mobil.AddMotion<CMotion>(new CMotionWeather),
                                                      Mobil.AddMotion<CMotion>(switcher) };
    EXPECT_EQ(dome.Material, day); // a motion sets the material as soon as it joins the manager
    // The window shows the material registered for the night, so by day it is hidden, and the lamp
    // loses its specular light.
    EXPECT_FALSE(window.Flags.IsVisible || lamp.Light->Flags.DoSpecular);
    EXPECT_TRUE(Mobil.Item->VIdFlags & kVIdBackground);
    Manager.UpdateNow();
    EXPECT_FALSE(stars.Flags.IsVisible);

    Manager.SetTimeRemapped(0.125f, false);
    EXPECT_EQ(dome.Material, night);
    EXPECT_TRUE(window.Flags.IsVisible && stars.Flags.IsVisible && lamp.Light->Flags.HasLensFlare);

    // The motions still hold links to the deleted trees. The next change of time must pass over
    // them without touching freed memory.
    Mobil.GetTree()->DeleteChilds();
    Manager.SetTimeRemapped(0.625f, false);
}

TEST_F(MotionWeather, TheSeaIsColoredByTheTimeOfDay)
{
    const CMwNodRef<CPlugMaterial> material = SavedMaterial(u"Sea"), stormy = SavedMaterial(u"StormySea");
    for (const CMwNodRef<CPlugMaterial>& each : { material, stormy }) {
        const CMwNodRef<CPlugFilePsh> program = new CPlugFilePsh;
        // The comments in this text declare the shader's values by name, register and default.
        // Without them there would be nothing for valueOf to find.
        program->Text = "ps_2_0\n// LoadFx(RgbWaterColor, c0, 1, 1, 1)\n// LoadFx(ReflecIntens, c1.r, 1)\n"
                        "// LoadFx(ReflecIntensTM, c2.r, 1)\n";
        static_cast<CPlugShaderApply*>(each->GetShader())->SetPassPixelShader(0, program.Get());
    }
    const auto expectSea = [](CPlugMaterial& sea, const GmColor& color, float reflection, float reflectionTM) {
        const auto valueOf = [&](const char* name) {
            return sea.GetShader()->CollectPassGpuParams(CMwId(name)).at(0)[0];
        };
        const GmVec4 water = valueOf("WaterColor");
        EXPECT_NEARLY(GmVec3({ water.x, water.y, water.z }), GmVec3({ color.r, color.g, color.b }));
        EXPECT_NEAR(valueOf("ReflecIntens").x, reflection, 1e-5f);
        EXPECT_NEAR(valueOf("ReflecIntensTM").x, reflectionTM, 1e-5f);
    };
    Weather->MaterialSea0 = material->Fid;
    Weather->SeaTwkWaterColor_Night = { 0, 0, 0.5f };
    Weather->SeaTwkWaterColor_Day = { 0.25f, 0.5f, 0.75f };
    Weather->SeaTwkReflecIntensDay = 0.8f;
    Weather->SeaTwkReflecIntensTMNight = 0.4f;
    const CMwNodRef<CFuncWeather> storm = new CFuncWeather;
    storm->MaterialSea0 = stormy->Fid;
    // Only the third pixel, the day, has a value: blue with an alpha of 51 / 255 = 0.2, which
    // becomes ReflecIntens.
    storm->ImageSeaColor.Nod = Gradient({ 0, 0, 0, 0, 0, 0, 0, 0, 255, 0, 0, 51, 0, 0, 0, 0 });
    Manager.FuncWeathers = { Weather, storm };
    Scene.IsRendered = true;
    Manager.SetTimeRemapped(0.625f, false);

    CPlugTree& water = Mobil.AddTree("Water");
    water.SetMaterial(material.Get());
    const CMwNodRef<CMotion> motion = Mobil.AddMotion<CMotion>(new CMotionWeather);
    expectSea(*material, { 0.25f, 0.5f, 0.75f }, 0.8f, 1); // although the clock stands still
    Manager.SetTimeRemapped(0.3125f, false);
    // The day factor is 0.25. ReflecIntensTM is 0.4 at night and 1 by day, hence 0.3 + 0.25 =
    // 0.55, and blue is 0.375 + 0.1875 = 0.5625.
    expectSea(*material, { 0.0625f, 0.125f, 0.5625f }, 0.2f, 0.55f);
    Manager.SetTimeRemapped(0.34375f, false); // the same part of the day
    // It is still dawn, so the sky's period has not changed, yet the sea must take new values: the
    // factor is now 0.375.
    expectSea(*material, { 0.09375f, 0.1875f, 0.59375f }, 0.3f, 0.625f);
    Manager.SetTimeRemapped(0.625f, false);
    EXPECT_TRUE(Manager.SelectWeather(storm.Get()));
    // The tree now has the other material, so the values must be in that one's shader. Colour and
    // ReflecIntens come from the image, while ReflecIntensTM is still the blended day value.
    expectSea(*stormy, { 0, 0, 1 }, 0.2f, 1);

    EXPECT_TRUE(stormy->GetShader()->GetPixelProgram()->Compile()); // arranges the shader's values anew
    // The defaults must come from the program's text, even though ColorSea has written other
    // values for the same shader.
    storm->SeaTwkResetToShaderDefaults();
    EXPECT_EQ(storm->SeaTwkReflecIntensDay, 1) << "not the weather's 0.2";
}

TEST_F(MotionWeather, CloudsRainAndEffectComeAndGoWithTheirWeather)
{
    // Stands for an object that can show clouds and records how many solids it was given. It has
    // no sky or sea trees, so ApplyWeather takes the path that calls SetClouds.
    struct CCloudLayer : CTestMobil {
        using CTestMobil::CTestMobil;
        void SetClouds(const SMotionClouds& clouds) override { Solids = clouds.Solids.size(); }
        size_t Solids = 0;
    } ownLayer(Scene);
    const CMwNodRef<CMotion> motion = ownLayer.AddMotion<CMotion>(new CMotionWeather);
    const CMwNodRef<CFuncWeather> storm = new CFuncWeather;
    storm->FuncClouds->Solids = new CFuncCloudsSolids;
    // The solid is set directly as the node, so the test needs no file for it.
    storm->FuncClouds->Solids->SolidFids.emplace_back().Nod = new CPlugSolid;
    storm->BitmapRainFid.Nod = new CPlugBitmap;
    storm->SceneFxFid.Nod = new CMwNod;
    Manager.FuncWeathers = { Weather, storm };
    Manager.ClearColor = { 1, 0, 0 };
    Scene.IsRendered = true;
    // These two are not opposites: if just one of clouds, rain and effect is left over, both are
    // false and the test fails.
    const auto isStormy = [&] { return Scene.Clouds.size() == 1 && Scene.Rain && Scene.Fx; };
    const auto isClear = [&] { return Scene.Clouds.empty() && !Scene.Rain && !Scene.Fx; };

    Manager.UpdateNow();
    EXPECT_TRUE(isClear());
    EXPECT_EQ(Scene.ClearColor, Manager.ClearColor);
    EXPECT_TRUE(Manager.SelectWeather(storm.Get()));
    EXPECT_TRUE(isStormy());
    EXPECT_EQ(ownLayer.Solids, 1u);
    // changes the weather as a tool does: this must show at once, although no time passes
    Manager.SetMemberText("FuncWeathers[1].CameraFarZ", u"500");
    EXPECT_EQ(Scene.CameraFarZ, 500);
    Manager.SetMemberText("FuncWeathers[1].BitmapRainFid", u"");
    EXPECT_FALSE(Scene.Rain);
    // Puts the rain back, as isStormy needs it again below.
    storm->BitmapRainFid.Nod = new CPlugBitmap;
    // Leaving the zone must take down clouds, rain and effect, but the manager keeps its choice of
    // weather: after the return, UpdateNow shows the storm without another SelectWeather.
    Manager.SetZone(nullptr);
    EXPECT_TRUE(isClear());
    Manager.SetZone(Scene.Zone.Get());
    Manager.UpdateNow();
    EXPECT_TRUE(isStormy());
    EXPECT_TRUE(Manager.SelectWeather(Weather.Get()));
    EXPECT_TRUE(isClear());
}

TEST_F(MotionWeather, TakesOnlyASpecularBitmapThatIsGeneratedForADirection)
{
    for (const u32 kind : { 0, 26 }) {
        const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
        auto* const image = new CPlugFileGen;
        image->Kind = CPlugFileGen::EKind(kind);
        bitmap->SetImage(image);
        Manager.SetBitmapSpecularDir(bitmap.Get());
        // The local reference counts as one. A second one means that the manager has kept the
        // bitmap, which it must do for kind 26 and not for kind 0.
        EXPECT_EQ(bitmap->GetRefCount() > 1, kind == 26);
    }
}

TEST_F(MotionWeather, IsSavedIntoTheFileOfItsModel)
{
    // Without a model there is no file to save into.
    EXPECT_FALSE(Manager.SaveInModelFid());
    Manager.Model = new CMotionManagerWeathers;
    // This gives the model its Fid. The model has no weathers of its own, so those found after
    // loading must come from the manager.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(Files.Disk.Path + u"user\\Sky.kvz", *Manager.Model));
    const CMwNodRef<CSystemFid> fid = Manager.Model->Fid;
    Manager.SetFuncDayTime(new CFuncDayTime);
    EXPECT_TRUE(Manager.SaveInModelFid());
    // Saving must leave the file tied to the model. The manager itself does not become the node of
    // that file.
    EXPECT_EQ(fid->Nod, Manager.Model.Get());
    EXPECT_FALSE(Manager.Fid);

    // Drops the model, so that loading has to read the file instead of finding the node still in
    // memory.
    Manager.Model = nullptr;
    const auto loaded = LoadNodRefFromFid<CMotionManagerWeathers>(*fid);
    ExpectMembers(*loaded, "FuncWeathers[0].CameraFarZ=31000 FuncDayTime.HdrSunPower=25000");
}
