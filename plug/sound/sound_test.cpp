/*
 * Pins down how sounds and their relatives are stored, read from older files, shown to tools and
 * combined at run time. Most checks compare against literal bytes or numbers, so a change of a
 * default, a chunk layout or the order of members shows up here. Loading and saving go through the
 * fixtures, on objects in memory.
 */
#include "plug/file/file_gen.h"
#include "plug/file/file_video.h"
#include "plug/sound/audio_balance.h"
#include "plug/sound/audio_environment.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/located_sound.h"
#include "plug/sound/sound_multi.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Sound, KeepsItsStoredForm)
{
    CPlugSound sound;
    const std::vector<u8> file = Save(sound);
    // Only the first 48 bytes are compared below; the size guards the rest against added or lost
    // fields.
    EXPECT_EQ(file.size(), 208u);
    EXPECT_EQ(ToHex(std::span(file).first(48)), ToHex(Hex(R"(
        01 10 00 09  03 00 00 00  FF FF FF FF
        00 A0 01 09  FF FF FF FF
        0E A0 01 09  06 00 00 00  02 00 00 00  00 00 00 3F
        00 00 00 00  00 00 00 00  00 00 80 3F)")));
}

TEST(Sound, ShowsItsVolumeInDecibels)
{
    CPlugSound sound;
    // The exact value for a volume of 0.5 is -6.0206; the member shows whole hundredths of a
    // decibel.
    EXPECT_FLOAT_EQ(Member<float>(sound, "VolumedB"), -6.02f);
    sound.SetMemberText("VolumedB", u"-60");
    // At -60 dB a sound counts as silent and reads back as -327.67, that is -32767 hundredths.
    EXPECT_FLOAT_EQ(Member<float>(sound, "VolumedB"), -327.67f);
    CPlugAudioEnvironment environment;
    EXPECT_FLOAT_EQ(Member<float>(environment, "RoomFxLowGain"), -20);
    EXPECT_FLOAT_EQ(Member<float>(environment, "LowPassGainHF"), -3.09f);
    // Each hundredth of a decibel from -59.99 to 5.99 must survive the way to a linear factor and
    // back. Truncating instead of rounding could lose one.
    for (s32 centibels = -5999; centibels < 600; ++centibels)
        EXPECT_EQ(LinearToCentibels(DecibelsToLinear(float(centibels) * 0.01f)), centibels);
    // Not even infinity or NaN may come out as something that isn't finite.
    for (float wild : { INFINITY, -INFINITY, NAN, 1e30f }) {
        EXPECT_TRUE(std::isfinite(LinearToDecibels(wild)));
        EXPECT_TRUE(std::isfinite(DecibelsToLinear(wild)));
    }
}

// Older files store priorities, angles and factors in other forms.
TEST(Sound, ReadsOldFiles)
{
    // Each case is one chunk as little-endian hex, with the member to check. A stored priority of
    // 0A, which is 10, must read as 1000, and 05 as 1.
    const struct {
        const char* Chunk;
        const char* Name;
        float Value;
    } cases[] = {
        { "0A A0 01 09  0000803F 0000803F 01000000  00000000 00000000 00000000 00000000"
          "  00000000 00000000 00000000 00000000",
          "DopplerFactor", 1 },
        { "09 A0 01 09  02000000 0000003F 00000000 00000000  0A000000", "Priority", 1000 },
        { "09 A0 01 09  02000000 0000003F 00000000 00000000  05000000", "Priority", 1 },
    };
    for (const auto& [chunk, name, value] : cases) {
        SCOPED_TRACE(chunk);
        CPlugSound sound;
        // The word 01 DE CA FA, 0xFACADE01, ends the list of chunks.
        ASSERT_TRUE(Load(sound, std::string(chunk) + " 01 DE CA FA"));
        EXPECT_EQ(Member<float>(sound, name), value);
    }
    CPlugSound directional;
    // The stored angles are 5A, which is 90 and must come out as 180, and C8, which is 200 and
    // stays so.
    ASSERT_TRUE(Load(directional, "0B A0 01 09  01000000 5A000000 C8000000 0000803F 0000803F  01 DE CA FA"));
    EXPECT_EQ(directional.InsideConeAngle, 180u);
    EXPECT_EQ(directional.OutsideConeAngle, 200u);
}

TEST(Sound, SubSourcesTakeOverItsSettings)
{
    CPlugSound sound;
    sound.Pitch = 2;
    sound.Volume = 1;
    // The null entry checks that gaps in the list are passed over.
    sound.SubSources = { new CPlugSound, nullptr };
    sound.FillInSubSources();
    EXPECT_EQ(sound.SubSources[0]->Pitch, 2);
    EXPECT_EQ(sound.SubSources[0]->Volume, 0.5f);
}

TEST(SoundVideo, HoldsEitherAVideoOrAnImage)
{
    const CMwNodRef<CPlugSoundVideo> sound = new CPlugSoundVideo;
    const CMwNodRef<CPlugFileVideo> film = new CPlugFileVideo;
    const CMwNodRef<CPlugFileGen> picture = new CPlugFileGen;
    sound->SetImage(picture.Get());
    EXPECT_EQ(sound->ImageNonVideo.Nod(), picture.Get());
    // The new nod goes to the member that fits its type, and the other member is emptied.
    sound->SetImage(film.Get());
    EXPECT_EQ(sound->Video.Nod(), film.Get());
    EXPECT_FALSE(sound->ImageNonVideo);
}

TEST(SoundMulti, PicksFilesAtRandomByWeight)
{
    const CMwNodRef<CPlugFileSnd> a(new CPlugFileSndGen), b(new CPlugFileSndGen);
    CPlugSoundMulti sound;
    sound.PlugFile = a;
    sound.AdditionalSounds = { b };
    sound.OnArchiveRead();
    for (u32 i = 0; i < 100; ++i) {
        // The index given first is not drawn again, so with two files the result is certain.
        EXPECT_EQ(sound.PickIndex(0, 0), 1u);
        EXPECT_EQ(sound.PickIndex(1, 0), 0u);
    }
    // Now `a` is listed twice, as PlugFile and here. GetFiles names it once, but it weighs double.
    sound.AdditionalSounds = { a, b };
    sound.OnArchiveRead();
    EXPECT_EQ(sound.GetFiles(), (std::vector<CPlugFileSnd*>{ a.Get(), b.Get() }));
    u32 drawn[2] = {};
    // 5 is the index of no file, so both can be drawn: `a` in two of three cases, about 20000 of
    // 30000.
    for (u32 i = 0; i < 30000; ++i) ++drawn[sound.PickIndex(5, 0)];
    EXPECT_NEAR(drawn[0], 20000, 500);
}

TEST(AudioBalance, HasMembersForEveryAudioGroup)
{
    const std::span members(CPlugAudioBalance::ClassInfo.Members.begin(), CPlugAudioBalance::ClassInfo.Members.size());
    ASSERT_EQ(members.size(), 137u);
    EXPECT_STREQ(members[7].Name, "Focused_Music_VolumedB");
    EXPECT_STREQ(members[32].Name, "Others_Custom2_VolumedB");
    EXPECT_STREQ(members[136].Name, "Others_Custom2_DopplerFactor");
    CPlugAudioBalance balance;
    EXPECT_FLOAT_EQ(Member<float>(balance, "Focused_OtherPlayers_VolumedB"), -327.67f);
    EXPECT_FLOAT_EQ(Member<float>(balance, "Others_OtherPlayers_VolumedB"), 0);
    EXPECT_EQ(Save(balance).size(), 12 + 4 + 540 + 4 + 20 + 4u);
}

TEST(AudioEnvironment, BlendsIntoAnother)
{
    CPlugAudioEnvironment environment, target;
    target.DecayTime = 2.49f;
    target.DecayHFLimit = false;
    EXPECT_TRUE(environment.BlendTowards(target, 0.5f));
    // Halfway from the default 1.49 to 2.49. A flag can't be halfway, and keeps its value until
    // the factor is 1.
    EXPECT_FLOAT_EQ(environment.DecayTime, 1.99f);
    EXPECT_TRUE(environment.DecayHFLimit);
    EXPECT_TRUE(environment.BlendTowards(target, 1));
    // Nothing is left to change, so the result is false.
    EXPECT_FALSE(environment.BlendTowards(target, 1));
    EXPECT_FALSE(environment.DecayHFLimit);
}
