/*
 * Tests the port and its kinds of sounds without a device, by advancing a fixed time and looking
 * at what is playing and how loud it would be. The AudioPort fixture supplies a port and a
 * resource that lasts one second. HeardScene adds a zone with a listener and a sound source, for
 * sounds that depend on a place. Most changes take effect in an update, so a test first changes
 * sounds, sources or balances, then calls AdvanceFixedTime, and then checks. Loudness is read from
 * the member CurSoundVolumeRms.
 */
#include "audio/port.h"

#include "audio/sound_engine.h"
#include "audio/sound_kinds.h"
#include "core/commands/cmd_buffer_core.h"
#include "hms/sound_source.h"
#include "hms/zone.h"
#include "plug/sound/audio_balance.h"
#include "plug/sound/sound_engine.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

// A port without a device. Its time only goes on when a test says so.
struct AudioPort : testing::Test {
    // From here on the port ignores the computer's clock, so the results do not depend on how fast
    // a test runs.
    AudioPort() { Port->SetFixedTime(1000); }

    // Makes a sound of the given duration. At 1000 samples per second, one sample lasts one
    // millisecond, so `ms` serves as the number of samples. A caller can pass an object of a
    // derived class to have it filled in.
    static CMwNodRef<CPlugSound> MakeResource(u32 ms, CPlugSound* resource = new CPlugSound)
    {
        const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
        file->AllocPcm(ms, 1, true, 1000);
        resource->PlugFile = file.Get();
        // A sound of this mode is heard without a listener. HeardScene::Play changes the mode to
        // In3d.
        resource->Mode = EPlugSoundMode::Static2d;
        return resource;
    }
    // Dereferences the result of CreateSound, so it is meant for resources that the port accepts.
    CAudioSound& Create(CPlugSound& resource) { return *Port->CreateSound(&resource, EAudioBalanceGroup::Menus); }
    // Counts by IsPlaying(), which for an ordinary sound stays true after its file has ended, but
    // becomes false for one-shots.
    u32 CountPlaying() const
    {
        return u32(std::ranges::count_if(Port->Sounds, [](const auto& sound) { return sound->IsPlaying(); }));
    }

    const CMwNodRef<CAudioPort> Port = new CAudioPortNull;
    const CMwNodRef<CPlugSound> Second = MakeResource(1000);
};

} // namespace

// The file lasts 1000 ms, and the checks are made after 900 and 1100 ms. They separate what was
// asked for, IsPlaying(), from what is heard, IsActuallyPlaying().
TEST_F(AudioPort, SoundEndsAfterTheDurationOfItsFile)
{
    CAudioSound& sound = Create(*Second);
    sound.Play();
    Port->AdvanceFixedTime(900);
    EXPECT_TRUE(sound.IsActuallyPlaying());
    EXPECT_NEAR(Member<float>(sound, "PlayCursorUi"), 0.9f, 0.01f);
    Port->AdvanceFixedTime(200);
    EXPECT_FALSE(sound.IsActuallyPlaying());
    EXPECT_TRUE(sound.IsPlaying()) << "nobody stopped it";
}

TEST_F(AudioPort, SoundIgnoresPlayCallsInQuickSuccession)
{
    CAudioSound& sound = Create(*Second);
    sound.Play(1);
    // The second call comes 40 ms after the first and is ignored. The third comes 60 ms after the
    // first and takes effect.
    Port->AdvanceFixedTime(40);
    sound.Play(2);
    EXPECT_EQ(sound.PlayParam, 1);
    Port->AdvanceFixedTime(20);
    sound.Play(3);
    EXPECT_EQ(sound.PlayParam, 3);
    Port->SetFixedTime(0); // sets the clock back, as the start of a video does
    // The time is now 0, before the last start at 1060. The call must still be accepted, or the
    // sound would refuse to play until the clock caught up. The next call comes at the same time
    // and is ignored again.
    sound.Play(4);
    sound.Play(5);
    EXPECT_EQ(sound.PlayParam, 4);
    EXPECT_TRUE(sound.IsPlaying());
    sound.Stop();
    EXPECT_EQ(sound.PlayParam, -1);
}

TEST_F(AudioPort, ShowsVolumesInDecibels)
{
    CAudioSound& sound = Create(*Second);
    // 10 to the power of -42 / 20 is about 0.00794.
    sound.SetMemberText("VolumedB", u"-42");
    EXPECT_NEAR(sound.Volume, 0.00794f, 0.00001f);
    // By the formula, this would be about -66 dB, but so small a volume is shown as the lowest
    // value, which stands for silence.
    sound.Volume = 0.0005f;
    EXPECT_FLOAT_EQ(Member<float>(sound, "VolumedB"), -327.67f);
}

TEST_F(AudioPort, TheVolumeSlidersEndInSilence)
{
    Create(*MakeResource(5000)).Play();
    // At -40, the lower end of its range, the slider has to give true silence and not a hundredth
    // of the volume. One step higher, the sound is heard.
    for (const char16_t* const volume : { u"-40", u"-39" }) {
        Port->SetMemberText("SoundVolume", volume);
        Port->AdvanceFixedTime(10);
        // The character at index 2 tells the two texts apart: it is 9 in -39 and 0 in -40.
        EXPECT_EQ(Member<float>(*Port, "CurSoundVolumeRms") > 0, volume[2] == u'9');
    }
}

TEST_F(AudioPort, SevenOneShotsOfAKindPlayAtOnce)
{
    // The resource sets no limit of its own, so the usual limit of seven applies and the eighth
    // request is dropped.
    for (int i = 0; i < 8; ++i) Port->PlayOneShot2d(Second.Get(), EAudioBalanceGroup::Menus);
    EXPECT_EQ(CountPlaying(), 7u);
    Port->AdvanceFixedTime(1100);
    EXPECT_EQ(CountPlaying(), 0u);
    Port->PlayOneShot2d(Second.Get(), EAudioBalanceGroup::Menus);
    EXPECT_EQ(CountPlaying(), 1u);
    EXPECT_EQ(Port->Sounds.size(), 7u) << "those that ended play again";
    // Six of the seven are idle by now and are destroyed. The one that was just started stays.
    Port->DestroyOneShotSounds(false);
    EXPECT_EQ(Port->Sounds.size(), 1u);
}

// The music of the menus stands first in the play list, although a page added its own music earlier.
TEST_F(AudioPort, OnlyTheLastPlayingSoundOfThePlayListIsHeard)
{
    CAudioSound &menus = Create(*MakeResource(5000)), &page = Create(*Second);
    Port->InsertInPlayList(&page);
    // Position 0 puts the menus before the page, so the page is the last entry while it plays.
    Port->InsertInPlayList(&menus, 0);
    const auto getLoudness = [&] {
        Port->AdvanceFixedTime(10);
        return Member<float>(*Port, "CurSoundVolumeRms");
    };
    // The different volumes show which of the two is heard: the page alone gives `loud`, and the
    // menus alone a quarter of it.
    menus.Volume = 0.25f;
    menus.Play(), page.Play();
    const float loud = getLoudness();
    EXPECT_GT(loud, 0);
    // The file of the page lasts 1000 ms. Nobody stops the page, so this also checks that a sound
    // whose file has ended no longer hides the entries before it.
    Port->AdvanceFixedTime(1100); // long enough for the music of the page to end
    EXPECT_FLOAT_EQ(getLoudness(), loud / 4);
}

TEST_F(AudioPort, FadeInDoesNotCancelAFadeOut)
{
    CAudioSound& sound = Create(*MakeResource(5000));
    Port->FadeIn(&sound, 1);
    Port->AdvanceFixedTime(500);
    EXPECT_NEAR(sound.Fade.Level, 0.5f, 0.01f);
    // A fade-out starts from level 1, wherever the fade-in had got to, so the level is back at 0.5
    // after another 500 ms.
    Port->FadeOut(&sound, 1);
    Port->AdvanceFixedTime(500);
    Port->FadeIn(&sound, 1); // makes the sound very quiet at once, but does not stop its fading out
    EXPECT_NEAR(sound.Fade.Level, 0.001f, 0.0001f);
    // At one level per second, the remaining 0.001 is used up long before 100 ms have passed. The
    // sound stops, and its level returns to 1 for the next play.
    Port->AdvanceFixedTime(100);
    EXPECT_FALSE(sound.IsPlaying());
    EXPECT_EQ(sound.Fade.Level, 1);

    // The port destroys the sound when it has faded out. The music of the menus ends like this when a race begins.
    sound.Play();
    Port->FadeOut(&sound, 1, true);
    // Halfway through the fade the sound must still exist. After 1100 ms in all it is gone, and
    // `sound` must not be used any more.
    Port->AdvanceFixedTime(500);
    EXPECT_EQ(Port->Sounds.size(), 1u);
    Port->AdvanceFixedTime(600);
    EXPECT_TRUE(Port->Sounds.empty());
}

TEST_F(AudioPort, SoundClassDependsOnTheResource)
{
    const CMwNodRef<CPlugMusic> music = new CPlugMusic;
    MakeResource(1000, music.Get());
    EXPECT_EQ(Create(*music).GetClassId(), ClassIdOf<CAudioSound>);
    // The file of the resource and two additional tracks make three tracks, of which only the
    // first is enabled at the start.
    music->AdditionalTracks.resize(2);
    CAudioSound& tracks = Create(*music);
    ASSERT_EQ(tracks.GetClassId(), ClassIdOf<CAudioMusic>);
    EXPECT_EQ(static_cast<CAudioMusic&>(tracks).TracksEnabled, (CFastArray<u32>{ 1, 0, 0 }));

    const CMwNodRef<CPlugSoundSurface> surface = new CPlugSoundSurface;
    surface->MaxSpeed = 200;
    CAudioSound& rolling = Create(*surface);
    rolling.SetMemberText("SpeedNormalised", u"0.5");
    // Half of the maximum speed of 200.
    EXPECT_EQ(Member<float>(rolling, "Speed"), 100);
    // With a maximum of 0, the division for the normalised speed has to be avoided, and 0 is
    // returned.
    surface->MaxSpeed = 0;
    EXPECT_EQ(Member<float>(rolling, "SpeedNormalised"), 0);

    const CMwNodRef<CPlugSoundEngine> engine = new CPlugSoundEngine;
    engine->MaxRpm = 8000;
    CAudioSound& motor = Create(*engine);
    motor.SetMemberText("RpmNormalised", u"0.25");
    // A quarter of 8000.
    EXPECT_EQ(Member<float>(motor, "Rpm"), 2000);
}

TEST_F(AudioPort, MoodPlaysEventSoundsAtTheirMeanPeriod)
{
    const CMwNodRef<CPlugSoundMood> mood = new CPlugSoundMood;
    MakeResource(1000, mood.Get());
    // The mood itself must outlast its file of one second, because the test runs for 100 seconds.
    mood->IsLooping = true;
    mood->EventSounds.push_back(Second->PlugFile);
    mood->EventPeriods.push_back(2);
    Create(*mood).Play();
    u32 heard = 0;
    for (u32 i = 0; i < 1000; ++i) {
        const u32 before = CountPlaying();
        Port->AdvanceFixedTime(100);
        // A rise in the number of playing sounds counts as one event. With a mean period of 2
        // seconds, about 50 are expected. As the events come at random, a deviation of 10 is
        // allowed.
        heard += CountPlaying() > before;
    }
    EXPECT_NEAR(heard, 50, 10) << "within 100 seconds";
}

// The volume and the pitch of an engine's component follow from the engine's revolutions per minute.
TEST_F(AudioPort, EngineRpmSetsTheGainAndPitchOfComponents)
{
    CPlugSoundEngineComponent component;
    component.MaxVolume = 0.8f;
    // With the values of a new component, the gain is full at 5000 and half of that at 1000 and
    // 9000. The pitch at 5000, 1.25, lies halfway between 0.5 and 2, and is held at these ends
    // where the gain falls to 0.
    for (const auto& [rpm, gain, pitch] : { std::tuple(0.f, 0.f, 0.5f),
                                            { 1000, 0.4f, 0.5f },
                                            { 5000, 0.8f, 1.25f },
                                            { 9000, 0.4f, 2 },
                                            { 12000, 0, 2 } }) {
        const SAudioTrack track = TrackOfComponent(&component, rpm);
        EXPECT_FLOAT_EQ(track.Gain, gain) << rpm;
        EXPECT_FLOAT_EQ(track.Pitch, pitch) << rpm;
    }
}

TEST_F(AudioPort, SoundSourceHasASoundOnlyWhileItPlays)
{
    const CMwNodRef<CHmsZone> zone = new CHmsZone;
    const CMwNodRef<CHmsListener> ear = new CHmsListener;
    CMwNodRef<CHmsSoundSource> source = new CHmsSoundSource;
    // The listener and the source have to be in the same zone for the source to be heard.
    ear->PlaceInZone(zone.Get(), {});
    Port->AddHmsListener(ear.Get());
    source->PlugSound = Second;
    source->PlaceInZone(zone.Get(), {});
    zone->AddSound(*source);
    source->Play = true;
    Port->AdvanceFixedTime(10);
    ASSERT_TRUE(source->AudioSoundMain);
    EXPECT_TRUE(source->IsBusy && source->AudioSoundMain->IsActuallyPlaying());
    Port->AdvanceFixedTime(1100);
    // The file runs out in the update before this one. Another update is made before the source is
    // expected to have given up its sound.
    Port->AdvanceFixedTime(10);
    EXPECT_FALSE(source->IsBusy || source->AudioSoundMain);

    // A looping sound does not end by itself, so the next checks show that the loss of the source
    // is what ends it.
    Second->IsLooping = true;
    source->Play = true;
    Port->AdvanceFixedTime(10);
    EXPECT_EQ(Port->Sounds.size(), 1u);
    source = {};
    Port->AdvanceFixedTime(10);
    EXPECT_TRUE(Port->Sounds.empty()) << "a vehicle that is gone falls silent";
}

// If AudioGroupIdOfInterrest of the listener names one car, the balance can make the other cars quieter. If it names
// none, all cars are equally loud.
TEST_F(AudioPort, BalanceCanQuietenAllButTheListenersAudioGroup)
{
    const CMwNodRef<CPlugAudioBalance> balance = new CPlugAudioBalance;
    constexpr u32 kPlayer = CPlugAudioBalance::IndexOf(EAudioBalanceGroup::Player);
    // Others holds the volumes for sounds outside the group that the listener is interested in.
    balance->Others[kPlayer].Volume = 0.25f;
    Port->PushBalance(balance.Get());
    const CMwNodRef<CHmsListener> ear = new CHmsListener;
    Port->AddHmsListener(ear.Get());
    CAudioSound* const sound = Port->CreateSound(Second.Get(), EAudioBalanceGroup::Player, 7);
    // The sound has the group 7. Without an interest, or with an interest in 7, it keeps its full
    // volume, and with 8 it gets a quarter.
    for (const auto& [wanted, share] : { std::pair(CHmsSoundSource::kNone, 1.f), { 7, 1 }, { 8, 0.25f } }) {
        ear->AudioGroupIdOfInterrest = wanted;
        // The later calls come 10 ms after the last one and are ignored. The sound simply goes on
        // while the interest of the listener changes.
        sound->Play();
        Port->AdvanceFixedTime(10);
        EXPECT_FLOAT_EQ(Member<float>(*Port, "CurSoundVolumeRms"), share * Second->Volume) << wanted;
    }
}

// During a pause, the sounds of the cars are silent, but the fanfare for a medal and the menus are heard.
TEST_F(AudioPort, PauseSilencesTheSceneButNotTheMenus)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->SetGamePaused(true);
    for (const auto group : { EAudioBalanceGroup::Player, EAudioBalanceGroup::GameUI, EAudioBalanceGroup::Menus }) {
        CAudioSound* const sound = Port->CreateSound(Second.Get(), group);
        sound->Play();
        Port->AdvanceFixedTime(10);
        EXPECT_EQ(Member<float>(*Port, "CurSoundVolumeRms") > 0, group != EAudioBalanceGroup::Player) << u32(group);
        // Otherwise this sound would still count in the loudness that is measured for the next
        // group.
        sound->Stop();
    }
}

// SkidIntensity decides how loud the tyres squeal, and the speed does not. With the values that a new component gets,
// the tyres are silent up to a SkidIntensity of 0.3 and loudest from 0.9.
TEST_F(AudioPort, TyreSquealDependsOnSkidIntensityNotOnSpeed)
{
    const CMwNodRef<CPlugSoundSurface> surface = new CPlugSoundSurface;
    const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
    WriteMember(*surface, "Skid[0]", file.Nod());
    // Built directly and not through the port, so it has no voice. GetTracks() works without one.
    CAudioSoundSurface sound(*surface, *Port);
    for (const float speed : { 1.f, 20.f, 250.f }) {
        sound.Speed = speed;
        // 0.25 lies below the start of the squeal and 1 above its maximum, so the gains are
        // exactly 0 and 1 at any of the speeds.
        for (const auto& [skid, gain] : { std::pair(0.25f, 0.f), { 1, 1 } }) {
            sound.SkidIntensity = skid;
            std::vector<SAudioTrack> tracks;
            // The track at index 1 is the one that follows SkidIntensity.
            sound.GetTracks(&tracks);
            EXPECT_FLOAT_EQ(tracks.at(1).Gain, gain) << speed;
        }
    }
}

// Recordings for forward gears alone cannot follow negative revolutions, so -3000 becomes 3000.
// The components are looked at in each CopyFurtherValues() call, so that the change to the
// component below affects a sound that exists already.
TEST_F(AudioPort, EngineWithoutAReverseLoopUsesPositiveRpm)
{
    const CMwNodRef<CPlugSoundEngine> engine = new CPlugSoundEngine;
    const CMwNodRef<CPlugSoundEngineComponent> component = new CPlugSoundEngineComponent;
    engine->Components = { component };
    CAudioSoundEngine sound(*engine, *Port);
    CHmsSoundSource source;
    source.RpmOrSpeed = -3000;
    sound.CopyFurtherValues(source);
    EXPECT_EQ(sound.Rpm, 3000);
    component->FadeInEndRpm = -1; // now the sound has a loop for reverse gear
    sound.CopyFurtherValues(source);
    EXPECT_EQ(sound.Rpm, -3000);
}

// A listener at the origin, and a source in the same zone.
struct HeardScene : AudioPort {
    HeardScene()
    {
        Ear->PlaceInZone(Zone.Get(), {});
        Port->AddHmsListener(Ear.Get());
    }
    // Places the source, starts it with the given resource and returns how loud the port is
    // afterwards. It changes the mode of the resource, and the change stays.
    float Play(CPlugSound& resource, const GmIso4& place, u32 variant = CHmsSoundSource::kNone)
    {
        resource.Mode = EPlugSoundMode::In3d;
        Source->PlugSound = &resource;
        Source->Variant = variant;
        Source->PlaceInZone(Zone.Get(), place);
        Zone->AddSound(*Source);
        Source->Play = true;
        // 60 ms are enough for the next Play to be accepted and not ignored as a repetition in
        // quick succession.
        Port->AdvanceFixedTime(60);
        return Member<float>(*Port, "CurSoundVolumeRms");
    }

    const CMwNodRef<CHmsZone> Zone = new CHmsZone;
    const CMwNodRef<CHmsListener> Ear = new CHmsListener;
    const CMwNodRef<CHmsSoundSource> Source = new CHmsSoundSource;
};

TEST_F(HeardScene, SoundsUseTheirConeRelativePosAndSubSources)
{
    // Without a loss over distance, a change in loudness can come only from the cone or from
    // additional sounds.
    Second->RolloffFactor = 0;
    const float loud = Play(*Second, {});
    Second->SoundKind = EPlugSoundKind::Directional;
    // Equal angles leave no transition between inside and outside: a listener gets either the full
    // volume or a quarter of it.
    Second->InsideConeAngle = Second->OutsideConeAngle = 60;
    Second->ConeOutsideAttenuation = 0.25f;
    // The sound is heard from 50 m in front of the source. With the source at the ear and facing
    // ahead, the ear is behind the sound and outside its cone.
    Second->RelativePos = { 0, 0, 50 };
    EXPECT_FLOAT_EQ(Play(*Second, {}), loud / 4) << "it sounds ahead, away from the ear";
    EXPECT_FLOAT_EQ(Source->AudioSoundMain->Distance, 50);
    GmIso4 turned;
    // After half a turn, the offset of 50 m points back towards the ear: 100 - 50 leaves a
    // distance of 50 again, but now the ear is inside the cone.
    turned.RotateY(kPi);
    turned.Transl.z = 100; // the source stands 100 m ahead of the ear and faces it
    EXPECT_FLOAT_EQ(Play(*Second, turned), loud);
    EXPECT_NEAR(Source->AudioSoundMain->Distance, 50, 0.001f);

    Second->SubSources = { MakeResource(1000), MakeResource(1000) };
    Second->FillInSubSources();
    EXPECT_GT(Play(*Second, turned), loud * 1.1f);
    // One sound for the resource itself and one for each of its two subsources. With one subsource
    // removed, the next play leaves two.
    EXPECT_EQ(Port->Sounds.size(), 3u);
    Second->SubSources.pop_back();
    Play(*Second, turned);
    EXPECT_EQ(Port->Sounds.size(), 2u);
    Source->Stop = true;
    Port->AdvanceFixedTime(10);
    Port->AdvanceFixedTime(10);
    EXPECT_TRUE(Port->Sounds.empty());
}

TEST_F(HeardScene, ARiverIsHeardFromItsNearestPoint)
{
    GmIso4 place;
    place.RotateY(kPi / 2); // the river runs along the x axis of its source, which now is the z axis
    place.Transl.z = 50;
    // The length is spread evenly around the centre, which is 50 m away. A length of 20 reaches
    // from 40 to 60, and 200 reaches past the ear, so its distance is 0. A negative length and NaN
    // count as a single point.
    for (const auto& [length, distance] : { std::pair(0.f, 50.f), { 20, 40 }, { 200, 0 }, { -20, 50 }, { NAN, 50 } }) {
        Source->VolumicSize = { length, 0, 0 };
        Play(*Second, place);
        EXPECT_NEAR(Source->AudioSoundMain->Distance, distance, 1e-4f) << length;
    }
}

TEST_F(HeardScene, BalanceDecidesHowFarSoundsCarry)
{
    const float loud = Play(*Second, {});
    const CMwNodRef<CPlugAudioBalance> balance = new CPlugAudioBalance, other = new CPlugAudioBalance;
    // With a factor of 0, distance no longer matters, so a sound 100 m away is as loud as one at
    // the ear.
    balance->RolloffFactor = 0;
    Port->PushBalance(balance.Get());
    EXPECT_FLOAT_EQ(Play(*Second, { {}, { 0, 0, 100 } }), loud);
    Port->TriggerBalance(other.Get());
    EXPECT_FLOAT_EQ(Play(*Second, { {}, { 0, 0, 100 } }), loud) << "`other` changes nothing, because its factor is 1";
}

// A car can have another sound for the player who drives it. The sound changes when the camera goes to another car.
TEST_F(HeardScene, AFollowedObjectPlaysItsFocusedSound)
{
    Second->IsLooping = true;
    Second->Exprimental_FocusedSound = MakeResource(1000);
    Second->Exprimental_FocusedSound->IsLooping = true;
    Source->AudioGroupId = 7;
    Ear->AudioGroupIdOfInterrest = 8;
    Play(*Second, {});
    // The plain sound plays while the listener follows group 8, and the focused one while it
    // follows 7, the group of the source. The single entry in Sounds shows that one replaces the
    // other and does not join it.
    for (const u32 followed : { 8, 7, 8 }) {
        Ear->AudioGroupIdOfInterrest = followed;
        Port->AdvanceFixedTime(10);
        EXPECT_EQ(Source->AudioSoundMain->PlugSound == Second, followed == 8);
        EXPECT_TRUE(Source->AudioSoundMain->IsActuallyPlaying());
        EXPECT_EQ(Port->Sounds.size(), 1u);
    }
    // Both changes reach the port in the same update. The switch must not start a focused sound
    // that would then go on looping.
    Ear->AudioGroupIdOfInterrest = 7;
    Source->Stop = true;
    Port->AdvanceFixedTime(10);
    EXPECT_TRUE(Port->Sounds.empty()) << "the sound has stopped, although the camera has just come back to the car";
}

TEST_F(HeardScene, DistanceDecidesWhichRecordingPlays)
{
    const CMwNodRef<CPlugSoundMulti> multi = new CPlugSoundMulti;
    MakeResource(1000, multi.Get());
    multi->AdditionalSounds.emplace_back(new CPlugFileSndGen);
    multi->PreferedDistances = { { 0, 20, 1 }, { 100, 300, 1 } };
    multi->UseDistances = true;
    // Otherwise the sound would avoid the file it played last, and could not choose the same one
    // ten times.
    multi->AvoidDuplicates = false;
    // At 200 m, the range from 100 to 300 fits, which belongs to the second file. At 10 m, the
    // first range fits. Going back to 200 shows that the choice follows the distance at each play.
    for (const auto& [distance, file] : { std::pair(200.f, 1u), { 10.f, 0u }, { 200.f, 1u } }) {
        u32 count = 0;
        for (u32 i = 0; i < 10; ++i) {
            Play(*multi, { {}, { 0, 0, distance } });
            std::vector<SAudioTrack> tracks;
            Source->AudioSoundMain->GetTracks(&tracks);
            count += tracks.at(0).File == multi->GetFiles()[file];
        }
        EXPECT_GE(count, 9u) << distance << ": the other one plays once in 25,000 times";
    }
}

// A variant below 0x10000 is the number of the file that is played. If the sound has fewer files, the last one is
// played. With any other variant, such as the one for a hit on grass, a file is chosen at random, and so it is with
// ForceUseRandom.
TEST_F(HeardScene, RecordingIsRandomUnlessAVariantSelectsIt)
{
    const CMwNodRef<CPlugSoundMulti> multi = new CPlugSoundMulti;
    MakeResource(1000, multi.Get());
    for (u32 i = 0; i < 2; ++i) multi->AdditionalSounds.emplace_back(new CPlugFileSndGen);
    multi->OnArchiveRead();
    // Returns how many different files were heard in 50 plays. Even with independent and equal
    // chances for three files, a given file would be missing only about twice in a billion runs.
    const auto countFiles = [&](u32 variant) {
        std::map<const CPlugFileSnd*, u32> plays;
        for (u32 i = 0; i < 50; ++i) {
            Play(*multi, {}, variant);
            std::vector<SAudioTrack> tracks;
            Source->AudioSoundMain->GetTracks(&tracks);
            ++plays[tracks.at(0).File];
        }
        return plays.size();
    };
    // Variant 0 names the first file, and 7 is beyond the last of the three, so one file is heard
    // in both cases.
    EXPECT_EQ(countFiles(0), 1u);
    EXPECT_EQ(countFiles(7), 1u);
    EXPECT_EQ(countFiles(u32(ESurfaceId::Grass) << 16 | 1), 3u);
    // Now even variant 0, which selected one file above, leads to a random choice.
    multi->ForceUseRandom = true;
    EXPECT_EQ(countFiles(0), 3u);
}

// The sound of an engine gets the vehicle's speed in km/h, like the sounds of the tyres and the wind.
TEST_F(HeardScene, EngineSoundGetsTheVehicleSpeedInKmh)
{
    const CMwNodRef<CPlugSoundEngine> engine = new CPlugSoundEngine;
    MakeResource(1000, engine.Get());
    // The velocity is given in metres per second, and 27.8 m/s are 100 km/h.
    Source->Vel = { 0, 0, 100 / 3.6f };
    Play(*engine, {});
    EXPECT_NEAR(Member<float>(*Source->AudioSoundMain, "VehicleSpeed"), 100, 0.01f);
}

// High tones are lost under water, and wherever the curves of the resource say so.
TEST_F(HeardScene, AnEngineIsMuffledUnderWater)
{
    const CMwNodRef<CPlugSoundEngine> engine = new CPlugSoundEngine;
    const CMwNodRef<CPlugSoundEngineComponent> component = new CPlugSoundEngineComponent;
    engine->Components = { component };
    const CMwNodRef<CPlugFileSndGen> whistle = new CPlugFileSndGen;
    whistle->AllocPcm(44100, 1, true, 44100);
    const std::span samples(reinterpret_cast<s16*>(whistle->Samples.data()), 44100);
    for (u32 i = 0; i < samples.size(); ++i) samples[i] = s16(8000 * std::sin(i * 2 * kPi / 15)); // a tone of 2940 Hz
    component->PlugFile = whistle.Get();
    // Returns the sum of the squared samples as a measure of loudness. Each call uses a new sound,
    // so that nothing from an earlier rendering affects the result.
    const auto getPower = [&](float alpha) {
        CAudioSoundEngine sound(*engine, *Port);
        // At 5000, a component with the initial values has its full gain, so that muffling is what
        // makes the difference.
        sound.Rpm = 5000;
        sound.Alpha = alpha;
        std::vector<s16> heard(20000);
        sound.Render(heard);
        double power = 0;
        // Only the second half is summed, so the way in which the sound starts does not matter.
        for (size_t i = heard.size() / 2; i < heard.size(); ++i) power += double(heard[i]) * heard[i];
        return power;
    };
    // This reference also has to be above 0, because the comparisons below would mean nothing for
    // a silent engine.
    const double clear = getPower(-1);
    EXPECT_GT(clear, 0);
    EXPECT_LT(getPower(1), clear / 10);
    // The curve of the resource gives 1 at any revolutions, which has to muffle the engine even
    // though the sound's own Alpha is still -1.
    engine->Alpha_Rpm = FlatCurve(1);
    EXPECT_LT(getPower(-1), clear / 10);
}

// An engine whose recordings were all made with an open throttle is also heard while the throttle is closed.
TEST_F(HeardScene, EngineLoopsForOpenThrottleAlsoPlayWithoutThrottle)
{
    const CMwNodRef<CPlugSoundEngine2> engine = new CPlugSoundEngine2;
    engine->Loops = { { 3000, CPlugSoundEngine2::Engine, 1, new CPlugFileSndGen } };
    // The loops are filled in by hand here, so the range that covers them has to be set by hand as
    // well.
    engine->AllLoopsRpmRange.Add(3000);
    CAudioSoundEngine sound(*engine, *Port);
    // The engine turns exactly at the revolutions of its one loop, so that loop gets the full gain
    // with an open and a closed throttle.
    for (const float throttle : { 0.f, 1.f }) {
        sound.Rpm = 3000;
        sound.Accel = throttle;
        std::vector<SAudioTrack> tracks;
        sound.GetTracks(&tracks);
        EXPECT_EQ(tracks.at(0).Gain, 1) << throttle;
    }
}

// A new sound is created for each play, but the same file is never played twice in a row.
TEST_F(AudioPort, MultiSoundDoesNotRepeatItsLastRecording)
{
    // With two files, they have to alternate. With three, there is a choice between the two
    // others.
    for (const u32 count : { 2u, 3u }) {
        const CMwNodRef<CPlugSoundMulti> multi = new CPlugSoundMulti;
        MakeResource(1000, multi.Get());
        for (u32 i = 1; i < count; ++i) multi->AdditionalSounds.emplace_back(new CPlugFileSndGen);
        multi->OnArchiveRead();
        std::map<const CPlugFileSnd*, u32> plays;
        const CPlugFileSnd* last = nullptr;
        for (u32 i = 0; i < 200; ++i) {
            // The sound lasts for one pass of the loop, so the file played last has to be
            // remembered outside it.
            CAudioSoundMulti sound(*multi, *Port);
            sound.OnStart();
            std::vector<SAudioTrack> tracks;
            sound.GetTracks(&tracks);
            // In the first pass `last` is null, so any file is accepted.
            EXPECT_NE(tracks.at(0).File, last);
            last = tracks[0].File;
            ++plays[last];
        }
        // Avoiding repetition must not leave out a file: each of them is heard within the 200
        // plays.
        EXPECT_EQ(plays.size(), count);
    }
}

TEST_F(AudioPort, SoundsObeyDuplicatesIntervalMinAndFadeStopDuration)
{
    Second->DuplicatesIntervalMin = 500;
    // The requests come at 1000, 1060, 1120, 1180 and 1240, and those after the first fall within
    // its 500 ms and are dropped.
    for (int i = 0; i < 5; ++i)
        Port->PlayOneShot2d(Second.Get(), EAudioBalanceGroup::Menus), Port->AdvanceFixedTime(60);
    EXPECT_EQ(CountPlaying(), 1u);
    // The next request comes at 1600, 600 ms after the first start. It is accepted while the first
    // sound still plays, which makes two.
    Port->AdvanceFixedTime(300);
    Port->PlayOneShot2d(Second.Get(), EAudioBalanceGroup::Menus);
    EXPECT_EQ(CountPlaying(), 2u);
    // The one-shots would otherwise add to the loudness measured below.
    Port->DestroyOneShotSounds(true);

    const CMwNodRef<CHmsZone> zone = new CHmsZone;
    const CMwNodRef<CHmsListener> ear = new CHmsListener;
    ear->PlaceInZone(zone.Get(), {});
    Port->AddHmsListener(ear.Get());
    const CMwNodRef<CHmsSoundSource> source = new CHmsSoundSource;
    Second->IsLooping = true;
    Second->FadeStopDuration = 1;
    source->PlugSound = Second;
    source->PlaceInZone(zone.Get(), {});
    zone->AddSound(*source);
    const auto getLoudness = [&](u32 ms) {
        Port->AdvanceFixedTime(ms);
        return Member<float>(*Port, "CurSoundVolumeRms");
    };
    source->Play = true;
    const float loud = getLoudness(10);
    source->Stop = true;
    getLoudness(500);
    // After 510 ms of a fade that lasts one second, about half of the loudness is left.
    EXPECT_NEAR(getLoudness(10), loud / 2, loud / 10);
    EXPECT_FALSE(source->NeedsUpdate()) << "a car that brakes again asks for it";
    // A new start during the fade brings back the full volume at once.
    source->Play = true;
    EXPECT_NEAR(getLoudness(10), loud, loud / 10);
    source->Stop = true;
    // The two steps make 1100 ms, which is longer than the fade, so silence is expected
    // afterwards.
    getLoudness(500);
    getLoudness(600);
    EXPECT_EQ(getLoudness(10), 0);
}

TEST_F(AudioPort, RemoveBalanceRemovesTheLastPushedCopy)
{
    const CMwNodRef<CPlugAudioBalance> menu = new CPlugAudioBalance, race = new CPlugAudioBalance;
    // The same balance stands at the bottom and at the top. Removing the top copy makes `race`
    // current, while removing the bottom one would leave `menu` in force.
    for (CPlugAudioBalance* balance : { menu.Get(), race.Get(), menu.Get() }) Port->PushBalance(balance);
    Port->RemoveBalance(menu.Get());
    Port->AdvanceFixedTime(1);
    EXPECT_EQ(Port->CurBalance, race);
    Port->TriggerBalance(menu.Get());
    Port->AdvanceFixedTime(1);
    // While a triggered balance is in force, CurBalance is not the pushed object. When it is over,
    // the pushed object itself is current again.
    EXPECT_NE(Port->CurBalance, race);
    Port->AdvanceFixedTime(5000);
    EXPECT_EQ(Port->CurBalance, race);
}

TEST_F(AudioPort, TriggeredBalanceScalesOrReplacesThePushedBalance)
{
    const CMwNodRef<CPlugAudioBalance> title = new CPlugAudioBalance, clip = new CPlugAudioBalance;
    constexpr u32 kMusic = CPlugAudioBalance::IndexOf(EAudioBalanceGroup::Music);
    title->Others[kMusic].Volume = title->SceneVolume = 0.5f;
    clip->Others[kMusic].Volume = 0.25f;
    for (const bool isAbsolute : { false, true }) {
        clip->IsAbsolute = isAbsolute;
        Port->PushBalance(title.Get());
        // PushBalance ended the triggered balance of the previous pass, so `clip` starts afresh in
        // the second pass.
        Port->TriggerBalance(clip.Get());
        Port->AdvanceFixedTime(500);
        // A relative balance multiplies: 0.5 times 0.25 is 0.125, and the scene keeps 0.5 times 1.
        // An absolute one replaces both values with its own, 0.25 and 1.
        EXPECT_FLOAT_EQ(Port->CurBalance->Others[kMusic].Volume, isAbsolute ? 0.25f : 0.125f);
        EXPECT_FLOAT_EQ(Port->CurBalance->SceneVolume, isAbsolute ? 1 : 0.5f);
    }
}

TEST_F(AudioPort, ClockSetBackEndsTriggeredBalancesButNoCapture)
{
    Port->SetFixedTime(1000000);
    const CMwNodRef<CPlugAudioBalance> race = new CPlugAudioBalance;
    Port->TriggerBalance(race.Get());
    Port->StartCapture(u"");
    // The balance was triggered at 1000000, which now lies in the future, so it counts as over.
    // The capture keeps the time it had left, because SetFixedTime moves its end.
    Port->SetFixedTime(0);
    Port->AdvanceFixedTime(20);
    // No balance was pushed, so none is left once the triggered one is over.
    EXPECT_FALSE(Port->CurBalance);
    EXPECT_TRUE(Member<u32>(*Port, "IsCapturing"));
}

TEST_F(AudioPort, SoundSourceIsHeardByTheListenerInItsZone)
{
    const CMwNodRef<CHmsZone> zones[] = { new CHmsZone, new CHmsZone };
    const CMwNodRef<CHmsListener> ears[] = { new CHmsListener, new CHmsListener };
    for (int i = 0; i < 2; ++i) {
        GmIso4 place;
        // The first ear stands at the source's position but in the other zone. The second is 10 m
        // away in the right zone, and it has to be the one that counts.
        place.Transl.x = float(i) * 10;
        ears[i]->PlaceInZone(zones[i].Get(), place);
        Port->AddHmsListener(ears[i].Get());
    }
    const CMwNodRef<CHmsSoundSource> source = new CHmsSoundSource;
    source->PlugSound = Second;
    Second->Mode = EPlugSoundMode::In3d;
    source->PlaceInZone(zones[1].Get(), {});
    zones[1]->AddSound(*source);
    source->Play = true;
    Port->AdvanceFixedTime(10);
    EXPECT_GT(Member<float>(*Port, "CurSoundVolumeRms"), 0) << "the nearest ear is in another zone";
}

TEST_F(AudioPort, SoundWithAnInvalidPitchStillEnds)
{
    CAudioSound& sound = Create(*Second);
    // If NaN got into the play position, no comparison with the end would ever be true, and the
    // sound would last for ever.
    sound.Pitch = NAN;
    sound.Play();
    Port->AdvanceFixedTime(1100);
    EXPECT_FALSE(sound.IsActuallyPlaying());
}

// A piece of music that cannot be decoded is refused, so that the menus play their next piece.
TEST_F(AudioPort, RefusesMusicThatCannotBeDecoded)
{
    const CMwNodRef<CPlugSound> music = new CPlugMusic;
    EXPECT_FALSE(Port->CreateSound(music.Get(), EAudioBalanceGroup::Music)) << "without a file";
    MakeResource(1000, music.Get());
    EXPECT_TRUE(Port->CreateSound(music.Get(), EAudioBalanceGroup::Music));
    const CInstallation installation;
    // The file has the first four bytes of an Ogg stream and nothing else. Loading still yields an
    // object, a fallback, so a check for null would not be enough to refuse it.
    installation.Disk.Write("user/Song.ogg", "OggS");
    music->PlugFile = LoadNodRefFromFid<CPlugFileSnd>(*installation->GetUserFolder()->GetFidByPath(u"Song.ogg"));
    ASSERT_TRUE(music->PlugFile) << "a moment of silence";
    EXPECT_FALSE(Port->CreateSound(music.Get(), EAudioBalanceGroup::Music));
}

// Mixes calls that add, remove, reorder or end sounds, and checks the indices after each step. An
// index that is wrong even once would make a later DestroySound remove another sound.
TEST_F(AudioPort, IndexInPortMatchesThePositionInSounds)
{
    // The fixed seed repeats the same sequence in each run, so that a failure can be reproduced.
    std::mt19937 random(1);
    const CMwNodRef<CPlugSound> resources[] = { Second, MakeResource(50), MakeResource(300) };
    for (u32 step = 0; step < 5000; ++step) {
        // Null while there are no sounds, which avoids a division by 0. The methods that get it
        // have to accept null.
        CAudioSound* const any = Port->Sounds.empty() ? nullptr : Port->Sounds[random() % Port->Sounds.size()].Get();
        CPlugSound* const resource = resources[random() % 3].Get();
        switch (random() % 9) {
        case 0:
        case 1:
            Port->CreateSound(resource, EAudioBalanceGroup::Music)->Play();
            break;
        case 2:
            Port->DestroySound(any);
            break;
        case 3:
            Port->FadeOut(any, 0.1f);
            break;
        case 4:
            Port->InsertInPlayList(any, random() % 3);
            break;
        case 5:
            Port->PlayOneShot2d(resource, EAudioBalanceGroup::Menus);
            break;
        case 6:
            Port->DestroyOneShotSounds(random() % 2);
            break;
        case 7:
            // The sound may be destroyed in a later step, and DestroySound then has to clear this
            // link.
            Port->MuteAllSoundsExpectThis = any;
            break;
        case 8:
            Port->AdvanceFixedTime(random() % 100);
            break;
        }
        for (u32 i = 0; i < Port->Sounds.size(); ++i) ASSERT_EQ(Port->Sounds[i]->IndexInPort, i);
    }
}
