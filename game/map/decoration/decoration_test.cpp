/*
 * Tests how decorations and their parts are stored, and what changes while one is current. The
 * first tests load chunks written out as hex, to check that old files still fill the right members
 * and that missing values get their defaults. The tests with the CurrentDecoration fixture
 * activate decorations against a null audio port and a temporary set of engines and files. They
 * look at the effects from outside: the number of sounds on the port, the load parameters in force
 * and the managers in the scene. Several of them use one object for a row of steps, so the order
 * of the steps is part of the test.
 */
#include "game/map/decoration/decoration.h"

#include "audio/engine.h"
#include "core/members/member_path.h"
#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "hms/lightmap/light_map.h"
#include "motion/weather/manager_weathers.h"
#include "plug/engine.h"
#include "plug/skin/game_skin.h"
#include "plug/sound/sound_multi.h"
#include "scene/environment/mgr_weather.h"
#include "system/config/config_display.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/scenes.h"

#include <algorithm>

// The chunks below must stay as they are, because older programs read them, too.
TEST(DecorationParts, DecorationSizeKeepsItsStoredForm)
{
    // Compares the whole output of a new object, so a changed default, a changed order of fields
    // or a different chunk fails here.
    CGameCtnDecorationSize size;
    EXPECT_EQ(ToHex(Save(size)), ToHex(Hex("00 B0 03 03 00 00 00 00 00 00 00 00 00 00 80 BF 00 00 80 BF 00 00 00 00 "
                                           "02 B0 03 03 00 00 00 00 1E 00 00 00 02 00 00 00 1E 00 00 00 01 00 00 00 "
                                           "FF FF FF FF 01 DE CA FA")));
}

TEST(DecorationParts, MembersAreSavedAndLoaded)
{
    ExpectMembersSurviveFile(CGameCtnDecorationSize::ClassInfo, { "VertexCount" });
    CGameCtnDecorationAudio audio, otherAudio;
    CGameCtnDecorationMood mood, otherMood;
    // The pairs hold references, so the loop fills and loads the four objects themselves.
    for (const auto& [saved, loaded] : { std::pair<CMwNod&, CMwNod&>(audio, otherAudio), { mood, otherMood } }) {
        const auto held = GiveMembersOwnValues(saved, false);
        const std::vector<u8> file = Save(saved);
        ASSERT_TRUE(Load(loaded, file));
        // Saving the loaded object again must give the same bytes. This compares everything that
        // is stored without naming the members one by one.
        EXPECT_EQ(ToHex(Save(loaded)), ToHex(file)) << saved.GetClassInfo().Name;
    }
}

// Old files hold the parts of a decoration directly, and not as objects.
TEST(Decoration, ReadsOldFiles)
{
    // The day time is in milliseconds, with the lowest byte first. 00 2E 93 02 is 43'200'000, half
    // of the 86'400'000 in a day, so the start is 0.5 and it is day. Zero is midnight, and so
    // night.
    const struct {
        const char* DayTime;
        float Start;
        bool IsNight;
    } cases[] = {
        { "00 00 00 00", 0, true },
        { "00 2E 93 02", 0.5f, false },
    };
    for (const auto& [dayTime, start, isNight] : cases) {
        // OnCreate is not called, so there is no mood until chunk 0x00A needs one. Chunk 0x00B
        // then adds its shadows to the same mood.
        CGameCtnDecoration decoration;
        ASSERT_TRUE(Load(decoration, "0A 80 03 03 " + std::string(dayTime) +
                                         "FF FF FF FF  FF FF FF FF" // references to two files that are no longer used
                                         "0B 80 03 03  02 00 00 00  03 00 00 00"
                                         "01 DE CA FA"));
        EXPECT_EQ(decoration.DecoMood->RemappedStartDayTime, start);
        EXPECT_EQ(decoration.DecoMood->IsNight, isNight);
        // Chunk 0x00B holds two numbers and neither is ShadowScene, so the value has to follow
        // from the time of day: no scene shadows at night.
        EXPECT_EQ(decoration.DecoMood->ShadowScene, !isNight);
        EXPECT_EQ(decoration.DecoMood->ShadowCountCarOpponent, 3u);
    }

    CGameCtnDecoration decoration;
    // Chunk 0x008 is skippable, so a marker and the length 4 stand before its value 9. The values
    // of 0x004 and 0x010 are not kept, but if too few or too many bytes were read for them, the
    // chunks after them would fail.
    ASSERT_TRUE(Load(decoration, R"(
        02 80 03 03  FF FF FF FF  05 00 00 00  06 00 00 00  07 00 00 00          // no scene, and three sizes
        03 80 03 03  00 00 80 3F  00 00 80 3F  00 00 00 40  00 00 00 40  00 00 00 00 // the edition zone
        04 80 03 03  00 00 80 3F
        06 80 03 03  00 00 80 3F  00 00 00 40  00 00 40 40  01 00 00 00  02 00 00 00 // latitude, ... sunrise, sunfall
        08 80 03 03  50 49 4B 53  04 00 00 00  09 00 00 00                       // the ground's height
        0E 80 03 03  01 00 00 00  01 00 00 00  00 00 00 3F  01 00 00 00          // car shadows, then ShadowScene
        0C 80 03 03  00 00 00 00  FF FF FF FF  00 00 00 00                       // midnight; no remapping
        10 80 03 03  01 00 00 00
        01 DE CA FA)"));
    const CGameCtnDecorationSize& size = *decoration.DecoSize;
    EXPECT_EQ((GmNat3{ size.SizeX, size.SizeY, size.SizeZ }), (GmNat3{ 5, 6, 7 }));
    EXPECT_EQ(size.EditionZoneMax, (GmVec2{ 2, 2 }));
    EXPECT_EQ(size.BaseHeight, 9u);
    EXPECT_TRUE(size.OffsetBlockY);
    const CGameCtnDecorationMood& mood = *decoration.DecoMood;
    EXPECT_EQ(mood.DeltaGMT, 3);
    EXPECT_EQ(mood.TimeSunFall, 2u);
    EXPECT_EQ(mood.ShadowCarIntensity, 0.5f);
    EXPECT_TRUE(mood.IsNight);
    // Chunk 0x00E stores ShadowScene as 1, and 0x00C sets midnight only afterwards. Night must not
    // switch off what the file states.
    EXPECT_TRUE(mood.ShadowScene) << "the file says it";
}

// A zero size is treated in two ways: a file that holds one fails to load, but a zero typed as
// text is accepted and becomes 1.
TEST(DecorationSize, IsNeverZero)
{
    const std::string sizes = "01 B0 03 03  03 00 00 00  05 00 00 00  06 00 00 00 ", rest = " FF FF FF FF 01 DE CA FA";
    CGameCtnDecorationSize size;
    ASSERT_TRUE(Load(size, sizes + "07 00 00 00" + rest));
    EXPECT_EQ(size.SizeZ, 7u);
    EXPECT_FALSE(size.OffsetBlockY);
    // The same bytes as above except for SizeZ, so nothing else can be the cause of the failure.
    EXPECT_FALSE(Load(size, sizes + "00 00 00 00" + rest));
    ASSERT_EQ(size.SetMemberText("SizeX", u"0"), kParamDone);
    EXPECT_EQ(size.SizeX, 1u);
}

TEST(DecorationMood, ReadsOldFiles)
{
    // Runs of equal numbers, three 1s, two 2s, three 3s and three 4s, so that a value read from
    // the wrong place shows. The 4s are expected in Tech3ToneMapAutoExp.
    const std::string tech3 = "00 00 80 3F 00 00 80 3F 00 00 80 3F  00 00 00 40 00 00 00 40"
                              "00 00 40 40 00 00 40 40 00 00 40 40  00 00 80 40 00 00 80 40 00 00 80 40 ";
    CGameCtnDecorationMood mood;
    ASSERT_TRUE(Load(mood, "0D A0 03 03 " + tech3 + "00 00 A0 40 01 DE CA FA"));
    EXPECT_EQ(mood.Tech3ToneMapAutoExp, (GmVec4{ 4, 4, 4, 5 }));
    ASSERT_TRUE(Load(mood, "0A A0 03 03 " + tech3 + "01 DE CA FA"));
    // The older chunk ends before the fourth number. The same mood held 5 there from the load
    // above, so 0.2 shows that reading sets the default and does not keep the old value.
    EXPECT_EQ(mood.Tech3ToneMapAutoExp, (GmVec4{ 4, 4, 4, 0.2f }));

    // The starts are 0.25, 0.5 and 0.75 of a day: 6:00, noon and 18:00. Both 6:00 and 18:00 count
    // as night.
    const struct {
        const char* Start;
        bool IsNight;
    } cases[] = { { "00 00 80 3E", true }, { "00 00 00 3F", false }, { "00 00 40 3F", true } };
    for (const auto& [start, isNight] : cases) {
        ASSERT_TRUE(Load(mood, "01 A0 03 03 " + std::string(start) + " FF FF FF FF 00 00 00 00 01 DE CA FA"));
        EXPECT_EQ(mood.IsNight, isNight) << start;
    }
}

// The rows share one mood and build on each other. 5:7:9 is 5 * 3600 + 7 * 60 + 9 = 18'429
// seconds. The three texts after it are not valid times, so they must leave that value in place,
// although SetMemberText still returns kParamDone. The last row shows that hours alone are enough.
TEST(DecorationMood, ParsesAndFormatsTimesOfDay)
{
    CGameCtnDecorationMood mood;
    const struct {
        const char16_t* Text;
        u32 Ms;
        const char* Shown;
    } cases[] = {
        { u"7:30:00", 27'000'000, "7:30:00" },  { u"5:7:9", 18'429'000, "5:07:09" },
        { u"99:00:00", 18'429'000, "5:07:09" }, { u"-1:00:00", 18'429'000, "5:07:09" },
        { u"noon", 18'429'000, "5:07:09" },     { u"7", 25'200'000, "7:00:00" },
    };
    for (const auto& [text, ms, shown] : cases) {
        ASSERT_EQ(mood.SetMemberText("TimeSunRise", text), kParamDone);
        EXPECT_EQ(mood.TimeSunRise, ms) << shown;
        // Minutes and seconds are shown with two digits, hours without a leading zero.
        EXPECT_EQ(Member<CFastString>(mood, "TimeSunRise"), shown);
    }
}

TEST(DecorationAudio, SkipsSoundsWithUnknownNames)
{
    // When a file is read, sounds whose names this program does not know are left out.
    const CMwNodRef<CPlugSound> horn = new CPlugSound, woosh = new CPlugSound;
    CGameCtnDecorationAudio audio, other;
    audio.Sounds[kSoundWoosh] = woosh;
    audio.Sounds[kSoundAmbient] = horn;
    audio.Musics[CGameCtnDecorationAudio::MusicReplay] = new CPlugMusic;
    std::vector<u8> bytes = Save(audio);
    // Sounds are stored by name, so the name can be found in the bytes. Changing one letter keeps
    // its length, and the rest of the file stays readable.
    const std::string ambient = "Ambient";
    const auto name = std::ranges::search(bytes, ambient).begin();
    ASSERT_NE(name, bytes.end());
    *name = 'a'; // "ambient" instead of "Ambient": a name that this program does not know
    const CMwNodRef<CPlugSound> kept = new CPlugSound;
    // A sound that is in the slot before loading must survive, because an entry with an unknown
    // name changes no slot.
    other.Sounds[kSoundAmbient] = kept;
    ASSERT_TRUE(Load(other, bytes));
    EXPECT_EQ(other.Sounds[kSoundAmbient], kept);
    // The unknown entry still has to be read to its end, or the other sounds and the music would
    // not load.
    EXPECT_TRUE(other.Sounds[kSoundWoosh]);
    EXPECT_FALSE(other.Sounds[kSoundWooshEnd]);
    EXPECT_TRUE(other.Musics[CGameCtnDecorationAudio::MusicReplay]);
}

// Old files have one sound balance for any number of players, and no sound environments for places below the ground.
TEST(DecorationAudio, ReadsOldFiles)
{
    CGameCtnDecorationAudio audio;
    ASSERT_TRUE(Load(audio, R"(
        01 90 03 03  FF FF FF FF  01 00 00 00 00 90 03 09 01 DE CA FA
        02 90 03 03  00 00 00 00
        03 90 03 03  00 00 00 00  02 00 00 00 00 40 03 09 01 DE CA FA
                     FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF
        05 90 03 03  00 00 00 00  00 00 00 3F  00 00 00 00 00 00 00 00 00 00 00 00  02 00 00 00  00 00 00 3F 00 00 00 3F
        01 DE CA FA)"));
    EXPECT_TRUE(audio.AudioEnvOutsideEnclosed);
    // Both kinds of places below the ground share the object for enclosed places outside, even the
    // open kind.
    EXPECT_EQ(audio.AudioEnvUndergroundOpen, audio.AudioEnvOutsideEnclosed);
    EXPECT_EQ(audio.AudioEnvUndergroundEnclosed, audio.AudioEnvOutsideEnclosed);
    EXPECT_TRUE(audio.AudioBalance_PlaygroundFewPlayers);
    // The single balance of the file is shared by the three members, not copied.
    EXPECT_EQ(audio.AudioBalance_PlaygroundAvgPlayers, audio.AudioBalance_PlaygroundFewPlayers);
    EXPECT_EQ(audio.AudioBalance_PlaygroundManyPlayers, audio.AudioBalance_PlaygroundFewPlayers);
    // The file holds two gains, both 0.5. The list is filled up to 45, and the gains that the file
    // does not give are 1.
    ASSERT_EQ(audio.ReverbMaterialGains.size(), 45u);
    EXPECT_EQ(audio.ReverbMaterialGains[1], 0.5f);
    EXPECT_EQ(audio.ReverbMaterialGains[2], 1);
}

// The member is edited in dB but kept as a factor: 1 is 0 dB, and -6 dB is 10^(-6/20), about
// 0.501. At -60 dB the factor would be 0.001, but the value reads back as -327.67 and not as -60.
TEST(DecorationAudio, ShowsTheWooshInDecibels)
{
    CGameCtnDecorationAudio audio;
    EXPECT_EQ(Member<float>(audio, "CameraWooshVolumedB"), 0);
    ASSERT_EQ(audio.SetMemberText("CameraWooshVolumedB", u"-6"), kParamDone);
    EXPECT_NEAR(audio.CameraWooshGain, 0.501f, 0.0005f);
    ASSERT_EQ(audio.SetMemberText("CameraWooshVolumedB", u"-60"), kParamDone);
    EXPECT_NEAR(Member<float>(audio, "CameraWooshVolumedB"), -327.67f, 0.001f);
}

namespace {

// The null port plays nothing but still lists its sounds, so the tests can count them.
struct CurrentDecoration : testing::Test {
    CurrentDecoration() { Engines.RegisterEngine(std::make_unique<CAudioEngine>()).Port = Port; }

    // A decoration made with new has no parts until OnCreate is called. The scene is given as a
    // file reference and is not loaded before Activate, so the file need not exist. IsNight is set
    // so that the pushed parameter differs from the 0 that is read when nothing is pushed.
    CMwNodRef<CGameCtnDecoration> NewDecoration(const char16_t* sceneFile)
    {
        const CMwNodRef<CGameCtnDecoration> decoration = new CGameCtnDecoration;
        decoration->OnCreate();
        // The audio port creates Woosh as soon as the decoration is current, but RaceFigure only when it is needed.
        decoration->DecoAudio->Sounds[kSoundRaceFigure] = new CPlugSound;
        decoration->DecoAudio->Sounds[kSoundWoosh] = new CPlugSound;
        decoration->DecoMood->IsNight = true;
        decoration->DecoSize->Scene = Files->GetDataFolder()->GetOrCreateFidByPath(sceneFile);
        return decoration;
    }
    // Asks the load parameters in force at the moment, not the mood of a decoration.
    s32 IsNight() const { return CSystemFidParameters::GetCurrent().GetIdParamValue(CMwId("IsNight")); }

    CInstallation Files;
    CMwEngineMain Engines;
    const CMwNodRef<CAudioPort> Port = new CAudioPortNull;
};

} // namespace

TEST_F(CurrentDecoration, ShowsItsMoodInItsScene)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    scene->AddObject(*NewMobil());
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Day.Scene3d.kvz", *scene, Files->GetDataFolder()));
    Files.Restart();

    const CMwNodRef<CGameCtnDecoration> decoration = NewDecoration(u"Day.Scene3d.kvz");
    CGameCtnDecorationMood& mood = *decoration->DecoMood;
    mood.Latitude = 12;
    mood.RemappedStartDayTime = 10 / 24.f;
    decoration->Activate();
    // This reference keeps the scene alive after Reset has released it from DecoSize, so that the
    // test can check that the managers are gone.
    const CMwNodRef<CScene3d> shown = decoration->DecoSize->Scene.Nod;
    ASSERT_TRUE(shown);
    CMotionManager* const weathers = shown->FindMotionManager(ClassIdOf<CMotionManagerWeathers>);
    ASSERT_TRUE(weathers);
    EXPECT_EQ(Member<float>(*weathers, "SiteLatitude"), 12);
    const CMotionTimerLoop& clock = *static_cast<CMotionManagerWeathers*>(weathers)->GetTimer();
    EXPECT_NEAR(clock.GetTimeIn01(), 10 / 24.f, 0.001f);
    EXPECT_FALSE(clock.IsRunning()) << "its baked shadows and lamps are those of that moment";
    EXPECT_TRUE(shown->GetManager<CSceneMgrWeather>());
    EXPECT_EQ(IsNight(), 1);
    // The decoration has two sounds, but RaceFigure waits until it is needed, so the port has one.
    EXPECT_EQ(Port->Sounds.size(), 1u);

    mood.Latitude = 13;
    // The scene is still the same, so its weather is not built again and `weathers` stays valid.
    decoration->ApplyToScene();
    EXPECT_EQ(Member<float>(*weathers, "SiteLatitude"), 13);

    decoration->Reset();
    EXPECT_FALSE(shown->FindMotionManager(ClassIdOf<CMotionManagerWeathers>));
    EXPECT_FALSE(shown->GetManager<CSceneMgrWeather>());
    EXPECT_FALSE(decoration->DecoSize->Scene.Nod) << "it is loaded anew";
    EXPECT_TRUE(decoration->DecoSize->Scene.Fid);
}

// When a decoration ends, so do its sounds and load parameters, even if its parts have been replaced in the meantime.
TEST_F(CurrentDecoration, LeavesNothingBehindWhenItEnds)
{
    // Neither scene is saved in this test, so both decorations also have to work without a scene
    // and its weather.
    const CMwNodRef<CGameCtnDecoration> first = NewDecoration(u"A.Scene3d.kvz");
    CMwNodRef<CGameCtnDecoration> second = NewDecoration(u"Missing.Scene3d.kvz");
    first->Activate();
    second->Activate();
    EXPECT_FALSE(first->IsCurrent());
    EXPECT_TRUE(second->IsCurrent());
    // One sound and not two: activating the second decoration has ended that of the first.
    EXPECT_EQ(Port->Sounds.size(), 1u);
    // From here on, the parts no longer lead to the active sounds. Reset has to find them through
    // m_ActiveAudio.
    second->DecoAudio = new CGameCtnDecorationAudio;
    second->DecoMood = {};
    second->DecoSize = {};
    // Releases the last reference, so the destructor has to end what is still active.
    second = {};
    EXPECT_FALSE(CGameCtnDecoration::GetCurrent());
    EXPECT_EQ(IsNight(), 0);
    EXPECT_TRUE(CSystemFidParameters::GetCurrent().IsDefault());
    EXPECT_TRUE(Port->Sounds.empty());
}

// A decoration may lack all its parts. On a server, which shows nothing, no decoration changes how files are loaded.
TEST_F(CurrentDecoration, WorksWithoutItsParts)
{
    const CMwNodRef<CGameCtnDecoration> empty = new CGameCtnDecoration;
    for (bool isServer : { false, true }) {
        CPlugEngine::s_IsDedicatedServer = isServer;
        empty->Activate();
        // Away from a server, PlugSolidPackBrotherShaders is set even without any parts, so the
        // parameters are not the default. On a server nothing is pushed.
        EXPECT_EQ(CSystemFidParameters::GetCurrent().IsDefault(), isServer);
        CPlugEngine::s_IsDedicatedServer = false;
        empty->Reset();
        EXPECT_TRUE(CSystemFidParameters::GetCurrent().IsDefault());
    }
}

// The loading screen and IsMapLightMapUsable read the header of a decoration's file without loading the decoration.
TEST_F(CurrentDecoration, ItsHeaderTellsOfItsLightMapAndRemapping)
{
    const CMwNodRef<CGameCtnDecoration> decoration = new CGameCtnDecoration;
    CSystemFid& file = *Files->GetDataFolder()->GetOrCreateFidByPath(u"Night.Decoration.kvz");
    // Saves the decoration again on each call, so the result shows its state at that moment. A
    // chunk that was not written gives an empty string.
    const auto header = [&](u32 chunk) {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *decoration));
        const auto data = file.OpenHeaderChunk(CGameCtnDecoration::ClassInfo.ClassId | chunk);
        return data ? ToHex(data->Bytes) : "";
    };
    // Without a mood, the light map chunk is not written at all.
    EXPECT_EQ(header(1), "");
    decoration->OnCreate();
    EXPECT_EQ(header(0), "");
    // A zero byte, then the level as four bytes: 1 without a light map, and 2 further down with
    // one.
    EXPECT_EQ(header(1), ToHex(Hex("00 01 00 00 00")));
    const CMwNodRef<CHmsLightMap> lightMap = new CHmsLightMap;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Night.LightMap.kvz", *lightMap, Files->GetDataFolder()));
    decoration->DecoMood->HmsLightMap.Set(lightMap.Get());
    EXPECT_EQ(header(1), ToHex(Hex("00 02 00 00 00")));
    decoration->DecoMood->Remapping = new CPlugGameSkin;
    decoration->DecoMood->RemapFolder = &Files->GetDataFolder()->GetOrCreateFolderByPath(u"Night\\");
    // Compares the first 11 bytes at three characters each: a zero byte, the length 6 and the six
    // letters of the folder's path. The header of the remapping follows and is not compared.
    EXPECT_EQ(header(0).substr(0, 33), ToHex(Hex("00 06 00 00 00 4E 69 67 68 74 5C")));
}

// A decoration from the catalogue can be shown with a skin that replaces its scene.
TEST_F(CurrentDecoration, ActivatesByIdentifierAndSkin)
{
    CSystemFids& data = *Files->GetDataFolder();
    Files->OnRegistered();
    const CMwNodRef<CGameCtnCatalog> catalog = new CGameCtnCatalog;
    const CMwId collection("Kyrel");
    catalog->Chapters.push_back(CGameCtnChapter::CreateForCollectionId(collection));
    // Saves the object as a decoration file and lists it in the catalogue by its identifier,
    // whatever its class is.
    const auto add = [&](CMwNod& nod, const char* name) {
        const CFastStringInt path = u"Blocks\\Kyrel\\" + Widen(name) + u".Decoration.kvz";
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, nod, &data));
        const SGameCtnIdentifier ident{ CMwId(name), collection, {} };
        EXPECT_TRUE(catalog->AddArticle(*CGameCtnArticle::CreateFromFid(*data.GetFidByPath(path), &ident)));
        return ident;
    };
    const auto saveScene = [&](const char16_t* path, u32 mobils) {
        const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
        while (mobils--) scene->AddObject(*NewMobil());
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *scene, &data));
    };
    // The number of mobils tells the scenes apart: one for Day, two for Snow.
    saveScene(u"Day.Scene3d.kvz", 1);
    saveScene(u"Snow.Scene3d.kvz", 2);
    CMwNodRef<CGameCtnDecoration> day = NewDecoration(u"Day.Scene3d.kvz");
    day->Skin = new CPlugGameSkin;
    day->Skin->AddEntry(data.GetFidByPath(u"Day.Scene3d.kvz"), "*Scene", ClassIdOf<CScene3d>);
    const SGameCtnIdentifier dayIdent = add(*day, "Day");
    // This file can be read but holds a mobil, which tests the check of the class in ActivateById.
    const SGameCtnIdentifier brokenIdent = add(*NewMobil(), "Broken");
    // Lets go of the object in memory, so that the decoration has to come from its file.
    day = {};
    CSystemPackDesc& snow = CSystemPackManager::s_Instance->GetPackDescForFid(*data.GetFidByPath(u"Snow.Scene3d.kvz"));

    EXPECT_FALSE(CGameCtnDecoration::ActivateById(dayIdent, nullptr)) << "no catalogue";
    CurrentGame().Catalog = catalog.Get();
    EXPECT_FALSE(CGameCtnDecoration::ActivateById({ CMwId("Dusk"), collection, {} }, nullptr));

    CMwNodRef<CGameCtnDecoration> shown = CGameCtnDecoration::ActivateById(dayIdent, nullptr);
    ASSERT_TRUE(shown);
    EXPECT_TRUE(shown->IsCurrent());
    CMwNodRef<CScene3d> scene = shown->DecoSize->Scene.Nod;
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->Mobils.size(), 1u);
    // The same decoration with the same skin must not go through Reset, which would release the
    // scene.
    EXPECT_EQ(CGameCtnDecoration::ActivateById(dayIdent, nullptr), shown);
    EXPECT_EQ(shown->DecoSize->Scene.Nod, scene) << "the same again only shows its mood";

    EXPECT_FALSE(CGameCtnDecoration::ActivateById(brokenIdent, nullptr));
    EXPECT_TRUE(shown->IsCurrent());
    // ActivateById drops the parameters before it loads, so after the failure they must have been
    // pushed again.
    EXPECT_EQ(IsNight(), 1);

    scene = {};
    // Both steps change the skin of a decoration that is already current, first to Snow and then
    // back to none. Each must load the scene anew, which gives two mobils and then one.
    for (const auto& [skin, mobils] : { std::pair(&snow, 2u), { nullptr, 1u } }) {
        shown = CGameCtnDecoration::ActivateById(dayIdent, skin);
        ASSERT_TRUE(shown && shown->DecoSize->Scene.Nod);
        EXPECT_EQ(shown->DecoSize->Scene.Nod->Mobils.size(), mobils);
    }
    shown = {};
    // Dropping `shown` is not enough, because the articles still hold what they loaded. Purging
    // them releases the decoration, and its destructor ends it.
    CGameCtnArticle::PurgeAll();
    EXPECT_FALSE(CGameCtnDecoration::GetCurrent());
    EXPECT_TRUE(CSystemFidParameters::GetCurrent().IsDefault());
}

TEST_F(CurrentDecoration, DoesNotSkipPreLightGenIfItHasALightMap)
{
    CSystemConfigDisplay display;
    display.LightMapQuality = 1;
    CHmsLightMap::s_Display = &display;
    const CMwNodRef<CGameCtnDecoration> decoration = NewDecoration(u"Day.Scene3d.kvz");
    // The light map is set as an object without a file, so GetOrLoad has nothing to load.
    decoration->DecoMood->HmsLightMap.Nod = new CHmsLightMap;
    decoration->Activate();
    EXPECT_FALSE(decoration->LoadParameters.GetIdParamValue(CMwId("Skip_PreLightGen")));
    decoration->Reset();
    // `display` is a local variable, so the pointer to it must be cleared before the test returns.
    CHmsLightMap::s_Display = nullptr;
}
