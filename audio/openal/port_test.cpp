/*
 * Plays sounds through the OpenAL port on a device without hardware and measures what would be
 * heard. Most tests take the same path: Init, SetFixedTime(0), start a capture, play, advance the
 * time in steps that add up to the captured length, then Measure a part of it. The others look at
 * the library itself, by counting the free sources or by replacing its functions.
 */
#include "audio/openal/port.h"

#include "hms/sound_source.h"
#include "plug/sound/audio_environment.h"
#include "plug/sound/sound_engine.h"
#include "plug/sound/sound_multi.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// A device without hardware; what it would play is rendered into memory.
struct OalPort : testing::Test {
    OalPort()
    {
        // Has to be set before Init, because OpenAL Soft reads it when it starts.
        setenv("ALSOFT_DRIVERS", "null", 1);
        Resource->Volume = 1;
        SetTone(*Resource, 441);
    }
    // Gives the resource one second of a sine. As `hertz` is a whole number, the second ends at
    // the end of a wave, so a loop has no jump.
    static void SetTone(CPlugSound& resource, u32 hertz)
    {
        const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
        file->AllocPcm(44100, 1, true, 44100);
        s16* const samples = reinterpret_cast<s16*>(file->Samples.data());
        for (u32 i = 0; i < 44100; ++i) samples[i] = s16(8000 * std::sin(i * 2 * M_PI * hertz / 44100));
        resource.PlugFile = file.Get();
    }
    struct SLoudness {
        double Left = 0, Right = 0;
    };
    // Takes the newest capture, so a test can make several in a row. Left and right samples
    // alternate in it.
    const s16* Captured() const
    {
        const auto& captured =
            *static_cast<const CFastBuffer<CMwNodRef<CPlugFileSnd>>*>(MemberValue(*Port, "CapturedFileSnds"));
        return reinterpret_cast<const s16*>(static_cast<const CPlugFileSndGen&>(*captured.back()).Samples.data());
    }
    // Returns the loudness of a part of the capture. `from` and `length` are in milliseconds.
    SLoudness Measure(u32 from, u32 length) const
    {
        const s16* const samples = Captured();
        SLoudness sum;
        // A ms has 44.1 samples: 300 ms from 100 on are 13230 samples from 4410 on. The part must
        // lie within the capture, and `length` must not be 0.
        const u32 begin = from * 441 / 10, count = length * 441 / 10;
        for (u32 i = begin; i < begin + count; ++i) {
            sum.Left += std::pow(samples[i * 2], 2);
            sum.Right += std::pow(samples[i * 2 + 1], 2);
        }
        return { std::sqrt(sum.Left / count), std::sqrt(sum.Right / count) };
    }
    const CMwNodRef<COalAudioPort> Port = new COalAudioPort;
    const CMwNodRef<CPlugSound> Resource = new CPlugSound;
};

} // namespace

TEST_F(OalPort, ListsDevicesWithTheirCapabilities)
{
    EXPECT_EQ(Save(*CMwNodRef<COalDevice>(new COalDevice)).size(), 144u);
    ASSERT_TRUE(Port->Init());
    Port->EnumerateDevices();
    // The second call must not list the device twice.
    Port->EnumerateDevices();
    ASSERT_EQ(Port->OalDevices.size(), 1u);
    const COalDevice& device = *Port->OalDevices[0];
    EXPECT_EQ(device.DeviceSpecifier, "No Output");
    EXPECT_EQ(device.NbMonoSources, 255u);
    EXPECT_EQ(device.NbStereoSources, 1u);
    EXPECT_EQ(device.EFX_VersionMajor, 1u);
}

TEST_F(OalPort, ASoundAtTheLeftIsSilentOnTheRight)
{
    ASSERT_TRUE(Port->Init());
    CAudioSound& sound = *Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Ambiance);
    sound.Position = { 5, 0, 0 };
    Port->SetFixedTime(0);
    Port->StartCapture(u"", 500);
    sound.Play();
    // 25 steps of 20 ms fill the 500 ms, so the capture ends by itself.
    for (int i = 0; i < 25; ++i) Port->AdvanceFixedTime(20);
    const SLoudness heard = Measure(100, 300);
    EXPECT_FALSE(Port->TakeCapturedSoFar()) << "it has ended";
    EXPECT_GT(heard.Left, 1000);
    EXPECT_LT(heard.Right, heard.Left / 100);
}

TEST_F(OalPort, ASoundIsHeardAsSoonAsASourceIsFree)
{
    ASSERT_TRUE(Port->Init());
    const SOal& oal = Port->GetLibrary();
    CAudioSound& sound = *Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Ambiance);
    Port->SetFixedTime(0);
    Port->StartCapture(u"", 500);
    std::vector<u32> taken;
    // Takes sources until OpenAL has none left. The comma runs alGenSources before each look at
    // the error, so a failed call adds nothing to `taken`.
    for (u32 source = 0; oal.alGenSources(1, &source), oal.alGetError() == AL_NO_ERROR;) taken.push_back(source);
    sound.Play();
    for (int i = 0; i < 25; ++i) {
        // This is at 200 ms. COalVoice::SetMix tries again for a track without a source, so the
        // sound is missing in the first measurement and heard in the second.
        if (i == 10) oal.alDeleteSources(s32(taken.size()), taken.data());
        Port->AdvanceFixedTime(20);
    }
    EXPECT_LT(Measure(50, 100).Left, 10);
    EXPECT_GT(Measure(300, 100).Left, 1000);
}

// The sounds of many tyres need more sources than a device has, because each has two recordings.
TEST_F(OalPort, ALoudSoundIsHeardBesideManyQuietOnes)
{
    ASSERT_TRUE(Port->Init());
    const CMwNodRef<CPlugMusic> quiet = new CPlugMusic;
    quiet->PlugFile = Resource->PlugFile;
    // With a second track each sound needs two sources. The 200 sounds want 400, but
    // GetMaxHeardSounds allows only 255 / 2 = 127 sounds.
    quiet->AdditionalTracks = { Resource->PlugFile };
    quiet->IsLooping = true;
    quiet->Volume = 0.0001f;
    Port->SetFixedTime(0);
    Port->StartCapture(u"", 300);
    for (int i = 0; i < 200; ++i) Port->CreateSound(quiet.Get(), EAudioBalanceGroup::Ambiance)->Play();
    // Lets the quiet sounds take the sources first, so that the loud one has to displace some of
    // them.
    Port->AdvanceFixedTime(100);
    Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Ambiance)->Play();
    for (int i = 0; i < 10; ++i) Port->AdvanceFixedTime(20);
    EXPECT_GT(Measure(150, 100).Left, 1000);
}

TEST_F(OalPort, SoundsGiveTheirSourcesBack)
{
    ASSERT_TRUE(Port->Init());
    Port->SetFixedTime(0);
    const SOal& oal = Port->GetLibrary();
    // Takes every free source and gives them all back, so that counting changes nothing for the
    // port.
    const auto countFree = [&] {
        std::vector<u32> taken;
        for (u32 source = 0; oal.alGenSources(1, &source), oal.alGetError() == AL_NO_ERROR;) taken.push_back(source);
        oal.alDeleteSources(s32(taken.size()), taken.data());
        return taken.size();
    };
    const size_t all = countFree();
    const CMwNodRef<CPlugSound> engine = new CPlugSoundEngine;
    engine->Volume = 1;
    // Ended sources are kept for a moment, and the rounds are only 10 ms apart. A round may thus
    // find sources still held for sounds that are gone, and MakeSource then deletes those early.
    for (int round = 0; round < 10; ++round) {
        for (int i = 0; i < 200; ++i)
            Port->CreateSound(i % 2 ? engine.Get() : Resource.Get(), EAudioBalanceGroup::Ambiance)->Play();
        Port->AdvanceFixedTime(10);
        EXPECT_LT(countFree(), all - 100) << "the new sounds are heard at once";
        while (!Port->Sounds.empty()) Port->DestroySound(Port->Sounds.back().Get());
    }
    // Gives the port time to delete the sources that ended last.
    Port->AdvanceFixedTime(100);
    EXPECT_EQ(countFree(), all);
}

// If a wave is cut off, a click is heard.
TEST_F(OalPort, ASoundStopsWithoutAClick)
{
    ASSERT_TRUE(Port->Init());
    Resource->Mode = EPlugSoundMode::Static2d;
    CAudioSound& sound = *Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Menus);
    Port->SetFixedTime(0);
    Port->StartCapture(u"", 300);
    sound.Play();
    for (int i = 0; i < 30; ++i) {
        if (i == 20) sound.Stop();
        Port->AdvanceFixedTime(10);
    }
    EXPECT_GT(Measure(150, 50).Left, 1000);
    EXPECT_LT(Measure(250, 50).Left, 10);
    const s16* const heard = Captured();
    int step = 0;
    // Compares neighbouring samples of the left channel, across the stop at 200 ms, which is
    // sample 8820. A 441 Hz tone with a peak of 8000 changes by at most 8000 * 2 * pi / 100, about
    // 503, from one sample to the next. A wave cut off near its peak would jump by far more.
    for (u32 i = 4410; i < 13000; ++i) step = std::max(step, std::abs(heard[i * 2] - heard[i * 2 - 2]));
    EXPECT_LT(step, 1000);
}

TEST_F(OalPort, AudioEnvironmentAddsReverb)
{
    ASSERT_TRUE(Port->Init());
    const CMwNodRef<CHmsListener> ear = new CHmsListener;
    for (const bool isInRoom : { false, true }) {
        if (isInRoom) ear->AudioEnvironment = new CPlugAudioEnvironment;
        Port->AddHmsListener(ear.Get());
        CAudioSound& sound = *Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Ambiance);
        Port->SetFixedTime(0);
        Port->StartCapture(u"", 500);
        sound.Play();
        for (int i = 0; i < 25; ++i) {
            // The sound stops at 200 ms, so only reverberation can be left between 300 and 400 ms.
            // The round without a room shows that nothing else leaves a tail.
            if (i == 10) sound.Stop();
            Port->AdvanceFixedTime(20);
        }
        EXPECT_EQ(Measure(300, 100).Left > 10, isInRoom) << "what is left after it stopped";
    }
}

// The air takes the high tones of a sound from afar, and a room those of the sounds that it muffles. Two sounds play at
// once here, and only the one at the left is marked to be muffled.
TEST_F(OalPort, FarAndMuffledSoundsAreDull)
{
    ASSERT_TRUE(Port->Init());
    const CMwNodRef<CHmsListener> ear = new CHmsListener;
    Port->AddHmsListener(ear.Get());
    const CMwNodRef<CPlugSound> marked = new CPlugSound;
    marked->Volume = 1;
    marked->UseLowPassFilter = true;
    // Rolloff and reverberation are off, so that only the filters change the loudness. The sounds
    // are destroyed at the end, or they would still be there in the next call.
    const auto listen = [&](u32 hertz, float distance, float airAbsorption) {
        Port->SetFixedTime(0);
        WriteMember(*Port, "IsCapturing", 1u);
        float x = distance;
        for (CPlugSound* resource : { marked.Get(), Resource.Get() }) {
            SetTone(*resource, hertz);
            resource->RolloffFactor = 0;
            resource->RoomFxSend = EAudioRoomFx::None;
            resource->AirAbsorptionFactor = airAbsorption;
            CAudioSound& sound = *Port->CreateSound(resource, EAudioBalanceGroup::Ambiance);
            // The marked sound gets `distance`, at the left, and the exchange leaves the negative
            // value for the other one, at the right.
            sound.Position = { std::exchange(x, -x), 0, 0 };
            sound.Play();
        }
        for (int i = 0; i < 25; ++i) Port->AdvanceFixedTime(20);
        WriteMember(*Port, "IsCapturing", 0u);
        while (!Port->Sounds.empty()) Port->DestroySound(Port->Sounds.back().Get());
        return Measure(100, 300);
    };
    const double loud = listen(8820, 10, 1).Right;
    EXPECT_GT(loud, 1000);
    // Without absorption, 100 m must sound like 10 m. So the losses below come from the air and
    // not from the distance itself.
    EXPECT_NEAR(listen(8820, 100, 0).Right, loud, loud / 100);
    EXPECT_NEAR(listen(8820, 100, 1).Right, loud * 0.36, loud / 20);
    EXPECT_LT(listen(8820, 100, 10).Right, loud / 50);
    EXPECT_NEAR(listen(441, 100, 1).Right, loud, loud / 10);

    ear->AudioEnvironment = new CPlugAudioEnvironment;
    ear->AudioEnvironment->LowPassGainHF = 0.01f;
    // Uses the tone, distance and air of `loud`, so the right side must stay the same and the left
    // side shows what the room's filter takes.
    const SLoudness inRoom = listen(8820, 10, 1);
    EXPECT_LT(inRoom.Left, loud / 50);
    EXPECT_NEAR(inRoom.Right, loud, loud / 100);
}

TEST_F(OalPort, EnginesSoundHigherTheFasterTheyRun)
{
    ASSERT_TRUE(Port->Init());
    const CMwNodRef<CPlugSoundEngine> engine = new CPlugSoundEngine;
    engine->Components.push_back(new CPlugSoundEngineComponent);
    engine->Components[0]->PlugFile = Resource->PlugFile;
    CAudioSound& sound = *Port->CreateSound(engine.Get(), EAudioBalanceGroup::Player);
    sound.Play();
    const auto countWaves = [&](const char16_t* rpm) {
        sound.SetMemberText("Rpm", rpm);
        Port->SetFixedTime(0);
        Port->StartCapture(u"", 1000);
        for (int i = 0; i < 50; ++i) Port->AdvanceFixedTime(20);
        u32 count = 0;
        // Counts where the left channel rises through zero, which happens once a wave. The end at
        // 44000 keeps the look at the next sample inside the capture.
        for (u32 i = 22050; i < 44000; ++i) count += Captured()[i * 2] < 0 && Captured()[i * 2 + 2] >= 0;
        return count;
    };
    // The recording has 441 waves a second. Half a second holds 110 waves at half the speed, and 441 at twice the
    // speed.
    EXPECT_NEAR(countWaves(u"1000"), 110, 3);
    EXPECT_NEAR(countWaves(u"9000"), 440, 5);
}

TEST_F(OalPort, AFadeIsHalfWayThroughAfterHalfItsTime)
{
    ASSERT_TRUE(Port->Init());
    Resource->Mode = EPlugSoundMode::Static2d;
    CAudioSound& sound = *Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Menus);
    Port->SetFixedTime(0);
    Port->StartCapture(u"", 900);
    sound.Play();
    Port->FadeOut(&sound, 1);
    for (int i = 0; i < 90; ++i) Port->AdvanceFixedTime(10);
    // A ratio is compared, so the overall gain of the port doesn't matter. A linear fade of 1 s
    // leaves 0.5 after 500 ms and 0.97 after 30 ms.
    EXPECT_NEAR(Measure(500, 10).Left / Measure(20, 10).Left, 0.5 / 0.97, 0.03);
}

// The player pulls out a headset. OpenAL then ends all sounds on it.
TEST_F(OalPort, AnotherDeviceOpensWhenTheOldOneIsGone)
{
    ASSERT_TRUE(Port->Init());
    SOal& oal = const_cast<SOal&>(Port->GetLibrary());
    // The replacements below become plain function pointers, which can't capture variables, so
    // what they need is static.
    static SOal s_Real = oal;
    static bool s_IsGone = false;
    oal.alcGetIntegerv = [](ALCdevice* device, int what, int count, int* answer) {
        s_Real.alcGetIntegerv(device, what, count, answer);
        if (what == ALC_CONNECTED && s_IsGone) *answer = 0;
    };
    oal.alcOpenDevice = [](const char* name) {
        // Opening a device ends the failure, so s_IsGone is false at the end only if the port has
        // opened one.
        s_IsGone = false;
        return s_Real.alcOpenDevice(name);
    };
    CAudioSound& sound = *Port->CreateSound(Resource.Get(), EAudioBalanceGroup::Menus);
    sound.Play();
    Port->Update();
    s_IsGone = true;
    Port->Update();
    // The port outlives the body of the test and has to close its device with the real functions.
    oal = s_Real;
    EXPECT_FALSE(s_IsGone);
    EXPECT_TRUE(sound.IsActuallyPlaying());
}
