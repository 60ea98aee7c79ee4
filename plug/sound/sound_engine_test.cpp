/*
 * Checks sounds by saving and loading them: that an engine sound finds its loops by file name and
 * refuses folders outside the data folder, and that a gauge shares its filling curve by default.
 */
#include "plug/sound/sound_engine.h"
#include "plug/sound/sound_gauge.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(SoundEngine2, FindsItsLoopsByName)
{
    CInstallation files;
    const std::u16string folder = files.Disk.Path + u"app\\GameData\\Loops\\";
    // Only "loop_3000_acc_eng" and "Loop_50Hz_rel_exh" should become loops. The second gives its
    // speed in turns per second: 50 * 60 = 3000 rpm.
    for (const char* name : { "engine_3000_acc_eng", "loop_3000_acc_eng", "Loop_50Hz_rel_exh", "loop_3000_acc_turbo",
                              "loop_x_acc_eng", "loop_2000_thr_bod" }) {
        CPlugFileSndGen sound;
        sound.AllocPcm(1, name == std::string_view("loop_2000_thr_bod") ? 2 : 1, true, 44100);
        files.Disk.Write("app/GameData/Loops/" + std::string(name) + ".wav");
        ASSERT_TRUE(sound.SaveAsWav(folder + Widen(name) + u".wav"));
    }
    // If this file counted as a loop, the highest speed checked below would be 9000 instead of
    // 3000.
    files.Disk.Write("app/GameData/Loops/loop_9000_acc_eng.wav", "damaged");
    CPlugSoundEngine2 sound;
    sound.LoopsFolder = files->GetDataFolder()->GetFolderByPath(u"Loops");
    const std::vector<u8> file = Save(sound);
    CPlugSoundEngine2 loaded;
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));

    ASSERT_EQ(loaded.Loops.size(), 2u);
    for (const CPlugSoundEngine2::SLoop& loop : loaded.Loops) {
        EXPECT_EQ(loop.Rpm, 3000);
        EXPECT_EQ(loop.Kind, loop.Throttle == 1 ? CPlugSoundEngine2::Engine : CPlugSoundEngine2::Exhaust);
    }
    EXPECT_NE(loaded.Loops[0].Throttle, loaded.Loops[1].Throttle);
    EXPECT_EQ(Member<float>(loaded, "LoopMaxRpmAll"), 3000);
    // 1e7 is the starting value of Min, so it shows that no loop was added for this perspective.
    EXPECT_EQ(loaded.LoopRpmRanges[CPlugSoundEngine2::Body].Min, 1e7f);
}

TEST(SoundEngine2, RefusesLoopFoldersOutsideTheDataFolder)
{
    CInstallation files;
    const struct {
        std::string_view Folder;
        bool Loads;
    } cases[] = { { "a\\x\\", true },       { "a\\x", true },   { "", true },      { "..\\x", false },
                  { "a\\..\\..\\", false }, { "a\\..", false }, { "../x", false }, { "C:\\x", false } };
    for (const auto& [folder, loads] : cases) {
        SCOPED_TRACE(folder);
        std::vector<u8> file = Hex("00 90 02 09  00000000");
        // The length takes four bytes, lowest first. Only the lowest is filled in, which is enough
        // for folders shorter than 256 characters.
        file.insert(file.end(), { u8(folder.size()), 0, 0, 0 });
        file.insert(file.end(), folder.begin(), folder.end());
        CPlugSoundEngine2 sound;
        EXPECT_EQ(Load(sound, ToHex(file) + " 01 DE CA FA"), loads);
        EXPECT_EQ(bool(sound.LoopsFolder), loads && !folder.empty());
    }
}

TEST(SoundGauge, EmptyingUsesTheFillingCurveByDefault)
{
    CPlugSoundGauge gauge;
    const std::vector<u8> file = Save(gauge);
    CPlugSoundGauge loaded;
    ASSERT_TRUE(Load(loaded, file));
    for (CPlugSoundGauge* each : { &gauge, &loaded }) {
        const SPlugSoundGaugeCurves& pitch = each->PitchFromRate;
        for (const auto& curve :
             { pitch.Emptying, pitch.OnStopFilling, pitch.OnStopEmptying, pitch.OnStartFilling, pitch.OnStartEmptying })
            EXPECT_EQ(curve, pitch.Filling);
        EXPECT_FALSE(pitch.OnFullOrEmpty);
        // The default curves of two families hold the same key but must be separate objects, or a
        // change to one family would alter the other.
        EXPECT_FALSE(each->PitchFromRatio.Filling == pitch.Filling);
    }
    const std::span members(CPlugSoundGauge::ClassInfo.Members.begin(), CPlugSoundGauge::ClassInfo.Members.size());
    // 16 members come before the curves, then 4 families of 9 follow: 16 + 36 = 52. The third
    // family therefore starts at 16 + 2 * 9 = 34.
    ASSERT_EQ(members.size(), 52u);
    EXPECT_STREQ(members[34].Name, "VolumeFromRateFilling");
}
