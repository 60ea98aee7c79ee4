/*
 * Checks when sound blocks and music volume blocks of a clip are heard, and how loudly. The audio
 * clock only moves when a test advances it, so cursor positions and loudness can be compared with
 * worked-out numbers. In the fixture tests SeeAt moves that clock first and then shows the clip at
 * a time. Loudness is read from a member of the port, and needs one more advance after the clip
 * has set its volumes.
 */
#include "game/clips/blocks/sound.h"

#include "audio/port.h"
#include "game/clips/blocks/music_effect.h"
#include "game/clips/blocks/time.h"
#include "game/current_game.h"
#include "game/resources.h"
#include "hms/sound_source.h"
#include "hms/zone.h"
#include "plug/sound/audio_balance.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

namespace {

// The usual sound, which blocks without a file play, lasts two seconds.
struct MediaSound : testing::Test {
    MediaSound()
    {
        // 2000 samples at 1000 a second give the two seconds on which the times in the tests rest.
        const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
        file->AllocPcm(2000, 1, true, 1000);
        Model->PlugFile = file.Get();
        Resources->DefaultMTBlockSoundFid.Nod = Model;
        CurrentGame().Resources = Resources.Get();
        Port->SetFixedTime(1000);
        Clip.Context->AudioPort = Port.Get();
        Block->PlayCount = 3;
        Block->SetEnd(100);
        // The block now begins at 10, so its three repetitions fill 10 to 16, long before the
        // block itself ends.
        Block->MoveTo(10);
        Clip.Add(*Block);
    }

    // Needs at least one sound in the port. The reference is to the first one, which is the
    // block's own only if no other sound was made before it.
    const CAudioSound& SeeAt(float time)
    {
        Port->AdvanceFixedTime(100);
        Clip.SeeAt(time);
        return *Port->Sounds[0];
    }

    const CMwNodRef<CPlugSound> Model = new CPlugSound;
    const CMwNodRef<CGameResources> Resources = new CGameResources;
    const CMwNodRef<CAudioPort> Port = new CAudioPortNull;
    const CMwNodRef<CGameCtnMediaBlockSound> Block = new CGameCtnMediaBlockSound;
    // Declared last and so destroyed first, while the port, the resources and the block are still
    // held by the members above.
    SPlayedClip Clip;
};

} // namespace

TEST_F(MediaSound, PlaysAsOftenAsPlayCountSays)
{
    Clip.Start(1);
    // The sound already exists when the clip starts, although the block only begins at 10. SeeAt
    // relies on this.
    ASSERT_EQ(Port->Sounds.size(), 1u);
    EXPECT_FALSE(SeeAt(9).IsPlaying());
    // 13.5 is 3.5 s into the block: one full repetition of 2 s and 1.5 s of the next, hence cursor
    // 1.5 and PlayIndex 1.
    EXPECT_FLOAT_EQ(SeeAt(13.5f).Voice->GetPlayCursor(), 1.5f);
    EXPECT_EQ(Block->PlayIndex, 1u);
    EXPECT_EQ(SeeAt(10).Voice->GetPlayCursor(), 0) << "the film has begun again";
    // 10 + 3 * 2 = 16 is the first moment after the last repetition.
    EXPECT_FALSE(SeeAt(16).IsPlaying());
    EXPECT_EQ(SeeAt(10.05f).Voice->GetPlayCursor(), 0) << "so near the start, all of it is heard";
    // PlayCount is still 3, so at 60 only this flag can keep the sound going.
    Block->IsLooping = true;
    EXPECT_TRUE(SeeAt(60).IsPlaying());
    Clip.Player = nullptr;
    EXPECT_TRUE(Port->Sounds.empty());
    EXPECT_FALSE(Model->IsLooping) << "each block has a copy";
}

TEST_F(MediaSound, FollowsTheSpeedOfTheClip)
{
    const CMwNodRef<CGameCtnMediaBlockTime> time = new CGameCtnMediaBlockTime;
    // The time block gets its keys in OnCreate, not in a constructor, so this comes before SetEnd.
    time->OnCreate();
    time->SetEnd(100);
    Clip.Add(*time);
    Clip.Start(2);
    EXPECT_EQ(SeeAt(11).Pitch, 2);
    Clip.Player->SetPlaySpeed(0);
    // A clip that stands still must silence the sound, not just lower its pitch to 0.
    EXPECT_FALSE(SeeAt(11).IsPlaying());
}

TEST_F(MediaSound, EndsWithItsLastRepetition)
{
    Clip.Start(1);
    Block->PlayCount = 2;
    Block->OnParamsModified();
    // Two repetitions of 2 s from 10 on end at 14.
    EXPECT_EQ(Block->GetEnd(), 14);

    Block->Keys.Keys = { { 10, 1 }, { 16, 0 }, { 30, 0 } };
    Block->OnParamsModified();
    ASSERT_EQ(Block->GetKeyCount(), 2u) << "none lies behind the end";
    EXPECT_EQ(Block->GetEnd(), 14);
    // Before the cut, 13 was halfway from volume 1 at 10 to volume 0 at 16. The last key, now at
    // 14, has to hold 1/3, so that three quarters of the way to it still gives 1 - 0.75 * 2/3 =
    // 0.5.
    EXPECT_NEAR(Block->GetKeyAt(13).Volume, 0.5f, 1e-6f) << "as loud as before";
}

// New keys lie in the corner of the map, which counts as no place. So a sound with new keys is heard at full volume
// everywhere.
TEST_F(MediaSound, PlaysAtFullVolumeUntilItHasAPosition)
{
    const CMwNodRef<CHmsZone> zone = new CHmsZone;
    const CMwNodRef<CHmsListener> ear = new CHmsListener;
    GmIso4 middle;
    // Far from the corner at 0, 0, 0, so a sound wrongly placed there would be clearly fainter.
    middle.Transl = { 500, 0, 500 };
    ear->PlaceInZone(zone.Get(), middle);
    Port->AddHmsListener(ear.Get());
    Clip.Start(1);
    const auto listen = [&] {
        SeeAt(12);
        // SeeAt advances the port before it shows the clip, so the new volumes only count after
        // this second advance.
        Port->AdvanceFixedTime(100);
        return Member<float>(*Port, "CurSoundVolumeRms");
    };
    const auto hear = [&](float pan, GmVec3 position) {
        for (SMediaSoundKey& key : Block->Keys.Keys) key.Pan = pan, key.Position = position;
        return listen();
    };
    const float loud = hear(0, {});
    EXPECT_GT(loud, 0.5f);
    EXPECT_EQ(hear(0.5f, { -0.5f, 0, 0 }), loud) << "as old files have it";
    // The position counts x towards the left, the sound counts Pan the other way: -0.5 becomes
    // 0.5.
    EXPECT_EQ(Port->Sounds[0]->Pan, 0.5f);
    EXPECT_EQ(hear(0, middle.Transl), loud);
    // The first key still has a place and the last has none. Blending the two would draw the sound
    // away from the listener.
    Block->Keys.Keys.back().Position = {};
    EXPECT_EQ(listen(), loud) << "its user has given it one place, and stays there";
    EXPECT_LT(hear(0, { 10, 0, 10 }), loud / 2);
}

// The music of the game is heard again when that of the film ends. Two pieces of a film may overlap.
TEST_F(MediaSound, MusicOfAFilmReplacesThatOfTheGame)
{
    const CMwNodRef<CPlugSound> song = new CPlugSound;
    song->PlugFile = Model->PlugFile;
    song->IsLooping = true;
    song->Volume = 0.5f;
    Port->CreateSound(song.Get(), EAudioBalanceGroup::Music)->Play();
    const CMwNodRef<CGameCtnMediaBlockSound> next = new CGameCtnMediaBlockSound;
    next->PlayCount = 3;
    next->SetEnd(100);
    next->MoveTo(14);
    Clip.Add(*next);
    Block->IsMusic = next->IsMusic = true;
    Clip.Start(1);
    // The first block sounds from 10 to 16 and the second from 14 to 20. At 15 both play at volume
    // 1, and the root of 1 + 1 is expected. At 9 and 25 only the song is left, at its volume of
    // 0.5.
    for (const auto& [time, loudness] :
         { std::pair(9.f, 0.5f), { 12, 1 }, { 15, std::sqrt(2.f) }, { 18, 1 }, { 25, 0.5f } }) {
        SeeAt(time);
        Port->AdvanceFixedTime(100);
        EXPECT_FLOAT_EQ(Member<float>(*Port, "CurSoundVolumeRms"), loudness) << time;
    }
}

TEST(MediaMusic, VolumeIsSeparateFromOtherSounds)
{
    const CMwNodRef<CAudioPort> port = new CAudioPortNull;
    port->SetFixedTime(1000);
    const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
    file->AllocPcm(60000, 1, true, 1000);
    const CMwNodRef<CPlugSound> resource = new CPlugSound;
    resource->PlugFile = file.Get();
    SPlayedClip clip;
    clip.Context->AudioPort = port.Get();
    const CMwNodRef<CGameCtnMediaBlockMusicEffect> volumes = new CGameCtnMediaBlockMusicEffect;
    clip.Add(*volumes);
    clip.Start(1);
    using enum EAudioBalanceGroup;
    for (const u32 frameMs : { 50, 500 }) // 500 ms, because videos may have only two pictures a second
        for (const bool isMusicHeard : { true, false })
            for (const EAudioBalanceGroup group : { Music, Menus, GameUI, Player, Ambiance }) {
                for (SMediaVolumesKey& key : volumes->Keys.Keys)
                    key.MusicVolume = isMusicHeard, key.GlobalSoundVolume = !isMusicHeard;
                CAudioSound* const sound = port->CreateSound(resource.Get(), group);
                sound->Play();
                for (u32 i = 0; i < 3; ++i) {
                    // Going back before each frame keeps the clip within one frame of its start,
                    // however long the frames are.
                    clip.Player->SetTimeFromOutside(0);
                    clip.Frame(float(frameMs) * 0.001f);
                    port->AdvanceFixedTime(frameMs);
                }
                // Menus follows the music volume as well; the other three groups follow
                // GlobalSoundVolume.
                const bool isMusic = group == Music || group == Menus;
                // Compares two truths: a Player sound while music is off gives false == false, so
                // it must be heard.
                EXPECT_EQ(Member<float>(*port, "CurSoundVolumeRms") > 0, isMusic == isMusicHeard)
                    << u32(group) << " " << frameMs;
                // Otherwise this sound would add to the loudness measured for the next group.
                port->DestroySound(sound);
            }
}

TEST(MediaMusic, InterpolatesItsVolumeBetweenKeys)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockMusicEffect> music = new CGameCtnMediaBlockMusicEffect;
    // At 1, halfway, the music volume is (1 + 0) / 2 = 0.5 and the other (1 + 0.5) / 2 = 0.75.
    music->Keys.Keys = { { 0 }, { 2, 0, 0.5f } };
    clip.Add(*music);
    clip.Start(1);
    clip.SeeAt(1);
    const CPlugAudioBalance& balance = *clip.Player->GetBlockContext().AudioBalance;
    EXPECT_EQ(balance.Focused[CPlugAudioBalance::IndexOf(EAudioBalanceGroup::Menus)].Volume, 0.5f);
    EXPECT_EQ(balance.SceneVolume, 0.75f);
}
