/*
 * Tests reading, writing, replacing and mixing of uncompressed sounds. The WAV tests assemble
 * small files from hexadecimal pieces and check what the reader keeps of them. The FileSnd tests
 * work on files in a CInstallation and cover the silent fallback, round trips and a write that
 * fails halfway. The mixing tests use rates of 1 or 2 Hz, so that single samples can be worked out
 * by hand.
 */
#include "core/log.h"
#include "plug/sound/file_wav.h"
#include "plug/sound/mix.h"
#include "plug/sound/sound.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <csignal>
#include <cstring>

#include <sys/resource.h>

static bool Read(CPlugFileSnd& sound, std::vector<u8> bytes)
{
    CClassicBufferMemory buffer(std::move(bytes));
    return sound.ReadFromBuffer(buffer);
}

// The size in this header is FFFFFFFF, so these files only load if the reader does not rely on it.
static const std::string kRiff = "52494646 FFFFFFFF 57415645 ";
// Two channels of 16 bits at 44100 Hz
static const std::string kStereo = "666D7420 10000000 0100 0200 44AC0000 10B10200 0400 1000 ";
// Ten bytes of samples are two frames of 4 bytes and half a frame, which is why the tests expect
// 8.
static const std::string kTenBytes = "64617461 0A000000 0102030405060708090A";

TEST(FileWav, DropsAnIncompleteLastFrame)
{
    CPlugFileWav sound;
    ASSERT_TRUE(Read(sound, Hex(kRiff + kStereo + kTenBytes)));
    EXPECT_EQ(Member<u32>(sound, "DataSize"), 8u);
    // The checksum is that of the bytes 01 to 08 alone.
    EXPECT_EQ(Member<u32>(sound, "Crc32"), 0x3FCA88C5u);
    // The nines show that Read really writes the zeros after the last sample.
    u8 samples[6] = { 9, 9, 9, 9, 9, 9 };
    sound.OpenStream()->Read(5, samples);
    EXPECT_EQ(ToHex(samples), ToHex(Hex("06 07 08 00 00 00")));
}

TEST(FileWav, ReadsCutOffFilesAndRefusesUnsupportedFormats)
{
    // The format fields are, in order: tag, channels, rate, bytes per second, bytes per frame and
    // bits. The first case has zeros for both byte counts and is still accepted. The remark of odd
    // size is followed by a padding byte that its size does not count.
    const struct {
        const char* Name;
        std::string File;
        u32 DataSize; // how many bytes of samples are read; 0 if the file is refused
    } cases[] = {
        { "no bytes in a frame", "666D7420 10000000 0100 0200 44AC0000 00000000 0000 1000 " + kTenBytes, 8 },
        { "a recording that was cut off", kStereo + "64617461 FFFFFFFF 0102030405060708090A", 8 },
        { "a remark of odd size", "4C495354 01000000 4100 " + kStereo + kTenBytes, 8 },
        { "floats", "666D7420 10000000 0300 0200 44AC0000 10B10200 0400 1000 " + kTenBytes, 0 },
        { "24 bits", "666D7420 10000000 0100 0200 44AC0000 10B10200 0600 1800 " + kTenBytes, 0 },
        { "three channels", "666D7420 10000000 0100 0300 44AC0000 10B10200 0600 1000 " + kTenBytes, 0 },
        { "no channel", "666D7420 10000000 0100 0000 44AC0000 10B10200 0400 1000 " + kTenBytes, 0 },
        { "a short format", "666D7420 0E000000 0100 0200 44AC0000 10B10200 0400 " + kTenBytes, 0 },
    };
    for (const auto& [name, file, dataSize] : cases) {
        SCOPED_TRACE(name);
        CPlugFileWav sound;
        EXPECT_EQ(Read(sound, Hex(kRiff + file)), dataSize != 0);
        EXPECT_EQ(sound.DataSize, dataSize);
        EXPECT_EQ(sound.HasFormat(), dataSize != 0);
        EXPECT_FLOAT_EQ(sound.GetDuration(), float(dataSize / 4) / 44100);
    }
    const CLogCapture quiet;
    const std::vector<u8> whole = Hex(kRiff + kStereo + kTenBytes);
    // Cuts the file at every length. The headers take 44 bytes, so 47 bytes give no samples, 48
    // give one frame and 52 give two.
    for (size_t size = 0; size < whole.size(); ++size) {
        CPlugFileWav sound;
        Read(sound, std::vector<u8>(whole.begin(), whole.begin() + ptrdiff_t(size)));
        EXPECT_EQ(sound.DataSize, size < 44 ? 0 : (size - 44) / 4 * 4);
    }
}

// A sound still loads, and keeps the name of its file, if the file cannot be played.
TEST(FileSnd, SoundFilesThatFailToLoadBecomeSilence)
{
    const CLogCapture quiet;
    CInstallation files;
    CSystemFids& data = *files->GetDataFolder();
    for (const std::string name : { "Horn.wav", "Music.ogg" }) {
        SCOPED_TRACE(name);
        files.Disk.Write("app/GameData/" + name, "damaged");
        CSystemFid& file = *data.GetFidByPath(Widen(name));
        CMwNodRef<CPlugSound> sound = new CPlugSound;
        sound->PlugFile = LoadNodRefFromFid<CPlugFileSnd>(file);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"A.Sound.kvz", *sound, &data));
        // Lets go of the sound and its file, so that the load below has to deal with the damaged
        // file again.
        sound = nullptr;
        EXPECT_FALSE(file.HasLoadedNod());

        sound = LoadNodRefFromFid<CPlugSound>(*data.GetFidByPath(u"A.Sound.kvz"));
        ASSERT_TRUE(sound && sound->PlugFile);
        // The fallback has 32 frames at 22050 Hz, which is 0.00145 seconds.
        EXPECT_NEAR(sound->PlugFile->GetDuration(), 0.00145, 0.00001);
        EXPECT_EQ(sound->PlugFile->Fid, &file);
    }
}

TEST(FileSnd, VolumeRmsHandlesSilenceAndEmptyFiles)
{
    CPlugFileSndGen silence;
    ASSERT_TRUE(silence.AllocPcm(44100, 1, true, 44100));
    // The 88200 bytes make 44 blocks. Each adds only 0.501 divided by its number of samples, but
    // the 0.501 at the start of the total counts in full. The sum of 0.5296 divided by 45 is
    // 0.01177, or -19.29 decibels.
    EXPECT_FLOAT_EQ(Member<float>(silence, "VolumeRms"), -19.29f);
    CPlugFileWav none;
    // No file was read, so there is no format and the result is the fixed -100.
    EXPECT_EQ(Member<float>(none, "VolumeRms"), -100);
}

// A written file can be read back, also if it replaces the file that the samples come from.
TEST(FileSnd, IsWrittenAsWav)
{
    CInstallation files;
    const CFastStringInt path = files.Disk.Path + u"user\\A.wav";
    CPlugFileSndGen made;
    ASSERT_TRUE(made.AllocPcm(0, 1, true, 44100));
    files.Disk.Write("user/A.wav");
    ASSERT_TRUE(made.SaveAsWav(path));
    const std::string empty = files.Disk.Read("user/A.wav");
    EXPECT_EQ(empty.size(), 44u);
    // This is the low byte of RiffSize, which is 36 when there are no samples.
    EXPECT_EQ(empty[4], 36);

    // The 600000 bytes take three pieces of 200000 in SaveAsWav, yet stay small enough for the
    // checksum below.
    ASSERT_TRUE(made.AllocPcm(150000, 2, true, 44100));
    // The pattern does not repeat in step with the pieces, so a swapped or repeated piece would
    // show.
    for (size_t i = 0; i < made.Samples.size(); ++i) made.Samples[i] = u8(i * i >> 8);
    ASSERT_TRUE(made.SaveAsWav(path));
    const std::string whole = files.Disk.Read("user/A.wav");
    EXPECT_EQ(whole.size(), 44 + made.Samples.size());
    EXPECT_EQ(std::memcmp(&whole[44], made.Samples.data(), made.Samples.size()), 0);

    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromPath(u":user:\\A.wav");
    auto* const loaded = NodAs<CPlugFileWav>(nod.Get());
    ASSERT_TRUE(loaded);
    EXPECT_EQ(Member<u32>(*loaded, "Crc32"), Member<u32>(made, "Crc32"));
    ASSERT_TRUE(loaded->SaveAsWav(path));
    EXPECT_EQ(files.Disk.Read("user/A.wav"), whole);

    // By default this signal ends the process when a file grows past the limit. When it is
    // ignored, the write fails with an error instead.
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    // Only the soft limit is lowered, because a process may not be allowed to raise its hard limit
    // again. The sound needs 600044 bytes, so writing fails partway.
    const rlimit small = { 4096, old.rlim_max };
    setrlimit(RLIMIT_FSIZE, &small);
    const bool isWritten = made.SaveAsWav(path);
    // The limit and the handler are restored before the checks, so that they do not affect
    // anything that runs later.
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_FALSE(isWritten);
    EXPECT_EQ(files.Disk.Read("user/A.wav"), whole);
}

// A WAV file can be saved as a sound resource, which plays it. The WAV file itself stays as it was.
TEST(FileSnd, WavFileCanBeSavedAsASoundResource)
{
    CInstallation files;
    CPlugFileSndGen made;
    files.Disk.Write("user/A.wav");
    ASSERT_TRUE(made.SaveAsWav(files.Disk.Path + u"user\\A.wav"));
    const CMwNodRef<CMwNod> wav = CSystemArchiveNod::LoadNodFromPath(u":user:\\A.wav");
    ASSERT_TRUE(wav);
    EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\A.Sound.kvz", *wav));
    EXPECT_TRUE(static_cast<CPlugFileWav&>(*wav).OpenStream());
    // `made` has no Fid, and a sound resource can only refer to samples that have a file.
    EXPECT_FALSE(CSystemArchiveNod::SaveNodToFile(u":user:\\B.Sound.kvz", made));

    files.Restart();
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromPath(u":user:\\A.Sound.kvz");
    const auto* const sound = NodAs<CPlugSound>(nod.Get());
    ASSERT_TRUE(sound);
    // These are the 32 frames that the constructor of CPlugFileSndGen makes.
    EXPECT_EQ(sound->PlugFile->GetSampleCount(), 32u);
}

static CMwNodRef<CPlugFileSnd> Make(std::vector<u8> samples, bool is16Bit, u32 samplesPerSec)
{
    const CMwNodRef<CPlugFileSndGen> sound(new CPlugFileSndGen);
    // AllocPcm must come first: it needs the size of `samples` before the move, and it would
    // overwrite Samples with zeros.
    sound->AllocPcm(samples.size() / (is16Bit ? 2 : 1), 1, is16Bit, samplesPerSec);
    sound->Samples = std::move(samples);
    return CMwNodRef<CPlugFileSnd>(sound.Get());
}

static s16 FirstSample(std::vector<SPlugMixEntry> entries, float start)
{
    // At 2 Hz the mix of one second has two samples, and the first lies exactly at `start`.
    const CMwNodRef<CPlugFileSndGen> mixed = MixSoundFiles(entries, start, start + 1, { .SamplesPerSec = 2 });
    return s16(mixed->Samples[0] | mixed->Samples[1] << 8);
}

TEST(MixSoundFiles, AddsUpSamplesAtTheirStartTimes)
{
    EXPECT_EQ(MixSoundFiles({}, 1, 1.5f)->GetSampleCount(), 22050u);
    // The range is refused if it is empty, reversed, not finite or too long to hold.
    for (float end : { 1.f, 0.f, INFINITY, NAN, 1e9f }) EXPECT_FALSE(MixSoundFiles({}, 1, end));

    // Time 0.5 lies halfway between 128, which is silence, and 255, which is 127 / 128. Half of
    // that times 32768 is 16256.
    EXPECT_EQ(FirstSample({ { Make({ 128, 255 }, false, 1) } }, 0.5f), 16256);
    const CMwNodRef<CPlugFileSnd> loud = Make(Hex("FF7F FF7F FF7F"), true, 1);
    // Twice 32767 is held at the largest value instead of wrapping around, and the entry without a
    // sound adds nothing.
    EXPECT_EQ(FirstSample({ { loud }, { loud }, {} }, 0), 32767);
    EXPECT_EQ(FirstSample({ { loud, 1 } }, 0), 0);

    // The 441 silent frames last 0.01 seconds at 44100 Hz. Trimming moves the start of the entry
    // back by that much, so that the loud sample falls on time 0.
    std::vector<u8> late(2 * 441);
    late.insert(late.end(), { 0xFF, 0x7F });
    SPlugMixEntry entry = { Make(late, true, 44100), 0 };
    ASSERT_TRUE(MixSoundFiles({ &entry, 1 }, 0, 1, { .SamplesPerSec = 2, .TrimsSilentStartOfEachFile = true }));
    EXPECT_FLOAT_EQ(entry.Start, -0.01f);
}
