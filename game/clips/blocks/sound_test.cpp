#include "game/clips/blocks/sound.h"

#include "audio/port.h"
#include "game/clips/blocks/music_effect.h"
#include "game/clips/blocks/time.h"
#include "game/current_game.h"
#include "game/resources.h"
#include "plug/sound/audio_balance.h"
#include "tests/fixtures.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

namespace {

// The sound that blocks have by themselves lasts two seconds.
struct MediaSound : testing::Test {
    MediaSound()
    {
        const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
        file->AllocPcm(2000, 1, true, 1000);
        Model->PlugFile = file.Get();
        Resources->DefaultMTBlockSoundFid.Nod = Model;
        CurrentGame().Resources = Resources.Get();
        Port->SetFixedTime(1000);
        Clip.Context->AudioPort = Port.Get();
        Block->PlayCount = 3;
        Block->SetEnd(100);
        Block->MoveTo(10);
        Clip.Add(*Block);
    }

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
    SPlayedClip Clip;
};

} // namespace

TEST_F(MediaSound, PlaysAsOftenAsItIsTold)
{
    Clip.Start(1);
    ASSERT_EQ(Port->Sounds.size(), 1u);
    EXPECT_FALSE(SeeAt(9).IsPlaying());
    EXPECT_FLOAT_EQ(SeeAt(13.5f).Voice->GetPlayCursor(), 1.5f);
    EXPECT_EQ(Block->PlayIndex, 1u);
    EXPECT_FALSE(SeeAt(16).IsPlaying());
    EXPECT_EQ(SeeAt(10.05f).Voice->GetPlayCursor(), 0) << "so near the start, all of it is heard";
    Block->IsLooping = true;
    EXPECT_TRUE(SeeAt(60).IsPlaying());
    Clip.Player = nullptr;
    EXPECT_TRUE(Port->Sounds.empty());
    EXPECT_FALSE(Model->IsLooping) << "each block has a copy";
}

TEST_F(MediaSound, FollowsTheSpeedOfTheClip)
{
    const CMwNodRef<CGameCtnMediaBlockTime> time = new CGameCtnMediaBlockTime;
    time->OnCreate();
    time->SetEnd(100);
    Clip.Add(*time);
    Clip.Start(2);
    EXPECT_EQ(SeeAt(11).Pitch, 2);
    Clip.Player->SetPlaySpeed(0);
    EXPECT_FALSE(SeeAt(11).IsPlaying());
}

TEST_F(MediaSound, LastsAsLongAsItPlays)
{
    Clip.Start(1);
    Block->PlayCount = 2;
    Block->OnParamsModified();
    EXPECT_EQ(Block->GetEnd(), 14);

    Block->Keys.Keys = { { 10, 1 }, { 16, 0 }, { 30, 0 } };
    Block->OnParamsModified();
    ASSERT_EQ(Block->GetKeyCount(), 2u) << "none lies behind the end";
    EXPECT_EQ(Block->GetEnd(), 14);
    EXPECT_NEAR(Block->GetKeyAt(13).Volume, 0.5f, 1e-6f) << "as loud as before";
}

TEST(MediaMusic, IsAsLoudAsItsKeysSay)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockMusicEffect> music = new CGameCtnMediaBlockMusicEffect;
    music->Keys.Keys = { { 0 }, { 2, 0, 0.5f } };
    clip.Add(*music);
    clip.Start(1);
    clip.SeeAt(1);
    const CPlugAudioBalance& balance = *clip.Player->GetBlockContext().AudioBalance;
    EXPECT_EQ(balance.Focused[CPlugAudioBalance::IndexOf(EAudioBalanceGroup::Menus)].Volume, 0.5f);
    EXPECT_EQ(balance.SceneVolume, 0.75f);
}
