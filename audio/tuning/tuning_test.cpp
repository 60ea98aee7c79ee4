/*
 * Checks the tuning actions of the audio port against real files of a test installation. Tests run
 * the actions by name through SetMemberText. The first two change members, save, change them back
 * and reload, so that only the XML can bring the tuned values back. The last one replaces a
 * recording by its neighbours and tells them apart by their length.
 */
#include "audio/port.h"
#include "audio/sound_engine.h"
#include "plug/sound/sound_engine.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

namespace {

struct SoundTuning : testing::Test {
    void Run(const char* action) { EXPECT_EQ(Port->SetMemberText(action, u""), 0) << action; }

    // Declared before Port, so the installation exists first and is destroyed last.
    const CInstallation Installation;
    const CMwNodRef<CAudioPort> Port = new CAudioPortNull;
};

} // namespace

TEST_F(SoundTuning, SavesAndReloadsChangedSoundParameters)
{
    const CMwNodRef<CPlugSoundEngine> made = new CPlugSoundEngine;
    made->Components.push_back(new CPlugSoundEngineComponent);
    CSystemFid& fid = *Installation->GetUserFolder()->GetOrCreateFidByPath(u"Sounds\\Motor.Sound.kvz");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(fid, *made));
    // The sound is loaded from its file because saving needs a path to name it by. A sound without
    // a separate file would be skipped.
    const CMwNodRef<CPlugSoundEngine> motor = LoadNodRefFromFid<CPlugSoundEngine>(fid);
    ASSERT_TRUE(motor);
    Port->CreateSound(motor.Get(), EAudioBalanceGroup::Player);

    Run("SaveExternalSoundParam");
    EXPECT_FALSE(std::filesystem::exists(Installation.Disk.Host / "user/SoundParams.xml"));
    Installation.Disk.Write("user/SoundParams.xml", "<KvzSounds/>");
    motor->Volume = 0.123f;
    motor->Components[0]->MaxPitch = 3;
    Run("SaveExternalSoundParam");
    const std::string saved = Installation.Disk.Read("user/SoundParams.xml");
    // Shows that a curve is written too, with the brackets of Reals[2] turned into hyphens.
    EXPECT_NE(saved.find("Reals-2-=\"1\""), saved.npos) << saved;
    // A second save must find the elements of the first one again and not add others.
    Run("SaveExternalSoundParam");
    EXPECT_EQ(Installation.Disk.Read("user/SoundParams.xml"), saved);

    motor->Volume = 1;
    motor->Components[0]->MaxPitch = 1;
    Run("LoadExternalSoundParam");
    EXPECT_NEAR(motor->Volume, 0.123f, 0.001f);
    EXPECT_EQ(motor->Components[0]->MaxPitch, 3);

    // The engine's component moves to a file of its own, but keeps its element in SoundParams.xml.
    CSystemFid& part = *Installation->GetUserFolder()->GetOrCreateFidByPath(u"Sounds\\Part.kvz");
    // The component now has a name, but as a part it is still matched by its index 0.
    part.AttachNod(*motor->Components[0]);
    motor->Components[0]->MaxPitch = 4;
    Run("SaveExternalSoundParam");
    motor->Components[0]->MaxPitch = 1;
    Run("LoadExternalSoundParam");
    EXPECT_EQ(motor->Components[0]->MaxPitch, 4);
    part.UnlinkNod();
    Run("LoadAndApplyExternalSoundParam");
    EXPECT_NEAR(static_cast<CPlugSound&>(*LoadFile(SaveFile(*motor), ClassIdOf<CPlugSound>)).Volume, 0.123f, 0.001f);
}

// Changed values are also kept for sounds among the game's own data, such as horns and engines.
TEST_F(SoundTuning, AlsoSavesParametersOfTheGamesOwnSounds)
{
    Installation.Disk.Write("user/SoundParams.xml", "<KvzSounds/>");
    CSystemFid& fid = *Installation->GetDataFolder()->GetOrCreateFidByPath(u"Sounds\\Horn.Sound.kvz");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(fid, *CMwNodRef<CPlugSound>(new CPlugSound)));
    const CMwNodRef<CPlugSound> horn = LoadNodRefFromFid<CPlugSound>(fid);
    ASSERT_TRUE(horn);
    Port->CreateSound(horn.Get(), EAudioBalanceGroup::Player);
    horn->Volume = 0.123f;
    Run("SaveExternalSoundParam");
    horn->Volume = 1;
    Run("LoadExternalSoundParam");
    EXPECT_NEAR(horn->Volume, 0.123f, 0.001f);
}

// The designer tries the recordings a and c of a folder. Each one is written over b, which the horn plays.
TEST_F(SoundTuning, AudioEditorReplacesARecordingByItsVariants)
{
    std::filesystem::create_directories(Installation.Disk.Host / "user/Horn");
    const CMwNodRef<CPlugFileSndGen> recording = new CPlugFileSndGen;
    for (const char16_t* name : { u"a", u"b", u"c" }) {
        // For b the factor is 2, which gives 88200 samples at 44100 per second.
        recording->AllocPcm(44100 * (name[0] - u'a' + 1), 1, true, 44100); // lasts 1, 2 or 3 seconds
        ASSERT_TRUE(recording->SaveAsWav(Installation.Disk.Path + u"user\\Horn\\" + name + u".wav"));
    }
    const std::string original = Installation.Disk.Read("user/Horn/b.wav");
    const CMwNodRef<CPlugSound> horn = new CPlugSound;
    horn->PlugFile = LoadNodRefFromFid<CPlugFileSnd>(*Installation->GetUserFolder()->GetFidByPath(u"Horn\\b.wav"));
    ASSERT_TRUE(horn->PlugFile);
    Port->CreateSound(horn.Get(), EAudioBalanceGroup::Player);

    Run("AudioEditor_PrevVariant"); // does nothing, because no sound is edited yet
    EXPECT_EQ(horn->PlugFile->GetDuration(), 2);
    Run("AudioEditor_Start");
    // The files are sorted as a, b, c. Stepping back from place 0 wraps to c with 3 seconds. The
    // next step skips b, the edited file, and reaches a with 1 second.
    for (const float seconds : { 3, 1 }) {
        Run("AudioEditor_PrevVariant");
        EXPECT_EQ(horn->PlugFile->GetDuration(), seconds);
    }
    // The backup is made just once, so the second replacement has not overwritten it with c.
    EXPECT_EQ(Installation.Disk.Read("user/Horn/b.wav.bak"), original);
    Run("AudioEditor_DeleteVariant");
    EXPECT_FALSE(std::filesystem::exists(Installation.Disk.Host / "user/Horn/a.wav"));
    // Deleting a first moves on to c, again past b.
    EXPECT_EQ(horn->PlugFile->GetDuration(), 3);
    for (int i = 0; i < 3; ++i) Run("AudioEditor_DeleteVariant");
    EXPECT_TRUE(std::filesystem::exists(Installation.Disk.Host / "user/Horn/b.wav")) << "it is no variant of itself";
    std::filesystem::remove(Installation.Disk.Host / "user/Horn/b.wav");
    // With its file gone, the recording has no variants, so nothing may be written in its place.
    Run("AudioEditor_NextVariant");
    EXPECT_FALSE(std::filesystem::exists(Installation.Disk.Host / "user/Horn/b.wav"));
}
