/*
 * Gives access to uncompressed samples through streams, and builds on that to write WAV files,
 * measure the volume and compute a checksum. A subclass supplies OpenStream, and the code here
 * reads through CPlugSndStream::Read, which fills whatever is missing with zeros. The format
 * fields and DataSize must be set before, since they decide how many bytes are read and how they
 * are understood. CPlugFileSndGen keeps its samples in memory and also serves as the silent
 * fallback.
 */
#include "plug/sound/file_snd.h"

#include "plug/sound/sound.h"
#include "system/archive_nod.h"
#include "system/file.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include <zlib.h>

// clang-format off
MW_CLASS_TABLE(CPlugFileSnd) = {
    .ClassId = 0x09030000,
    .Members = {
        FIELD(DataSize, .Access = kRead),
        FIELD(LoopStart, .Access = kRead),
        FIELD(LoopEnd, .Access = kRead),
        VALUE(float, Duration, .Access = kRead, GET(GetDuration)),
        FIELD(FormatTag, .Access = kRead),
        FIELD(Channels, .Access = kRead),
        FIELD(SamplesPerSec, .Access = kRead),
        FIELD(AvgBytesPerSec, .Access = kRead),
        FIELD(BlockAlign, .Access = kRead),
        FIELD(BitsPerSample, .Access = kRead),
        VALUE(float, VolumeRms, .Access = kRead, .Min = -60, .Max = 0, GET(GetVolumeRms)),
        VALUE(u32, Crc32, .Access = kRead, GET(GetCrc32)),
        NODE(Keeper, CMwNod, .Access = kRead),
    },
};

// Unlike CPlugFileSnd, which is abstract, this class can be created through its table.
MW_CLASS_TABLE(CPlugFileSndGen) = {
    .ClassId = 0x0908B000,
    .Factory = MwNew<CPlugFileSndGen>,
};
// clang-format on

void CPlugSndStream::Read(u32 position, std::span<u8> samples)
{
    // The comparison comes first because the unsigned subtraction would wrap around past the end.
    // With 8 bytes in all, reading 6 from position 5 gives 3 bytes and 3 zeros. ReadSome thus
    // never gets an empty span or a range beyond the end.
    const size_t there = position < m_Size ? std::min<size_t>(m_Size - position, samples.size()) : 0;
    const u32 read = there ? ReadSome(position, samples.first(there)) : 0;
    std::fill(samples.begin() + read, samples.end(), u8(0));
}

std::unique_ptr<CPlugSndStream> OpenMemoryStream(std::span<const u8> samples)
{
    class CStream : public CPlugSndStream {
    public:
        explicit CStream(std::span<const u8> samples) : CPlugSndStream(u32(samples.size())), m_Samples(samples) {}

    private:
        u32 ReadSome(u32 position, std::span<u8> samples) override
        {
            // Read has already cut the range to the size of the stream, so no check is needed
            // here.
            std::memcpy(samples.data(), &m_Samples[position], samples.size());
            return u32(samples.size());
        }
        const std::span<const u8> m_Samples;
    };
    return std::make_unique<CStream>(samples);
}

void CPlugFileSnd::SetPcmFormat(u32 channels, u32 bitsPerSample, u32 samplesPerSec)
{
    // A FormatTag other than 0 makes HasFormat true. For 2 channels of 16 bits at 44100 Hz, a
    // frame has 4 bytes and a second 176400. DataSize is left to the caller.
    FormatTag = 1;
    Channels = channels;
    SamplesPerSec = samplesPerSec;
    BlockAlign = channels * bitsPerSample / 8;
    AvgBytesPerSec = samplesPerSec * BlockAlign;
    BitsPerSample = bitsPerSample;
}

SResult CPlugFileSnd::SaveToFid(CSystemFid& fid)
{
    if (!Fid) return { u"The sound has no file" }; // a CPlugSound only refers to the file of its samples
    const CMwNodRef<CPlugSound> sound(new CPlugSound);
    sound->PlugFile = this;
    return CSystemArchiveNod::SaveNodToFid(fid, *sound, kSaveWithoutEditorData, true);
}

bool CPlugFileSnd::SaveAsWav(std::u16string_view path)
{
    const std::unique_ptr<CPlugSndStream> stream = OpenStream();
    if (!stream) return false;
    const struct {
        char Riff[4] = { 'R', 'I', 'F', 'F' };
        u32 RiffSize;
        char Wave[8] = { 'W', 'A', 'V', 'E', 'f', 'm', 't', ' ' };
        u32 FormatSize = 16;
        u16 FormatTag, Channels;
        u32 SamplesPerSec, AvgBytesPerSec;
        u16 BlockAlign, BitsPerSample;
        char Data[4] = { 'd', 'a', 't', 'a' };
        // RiffSize counts what follows it: 36 more bytes of header, then the samples. The struct
        // is written as it lies in memory, so it must have no padding.
        u32 DataSize;
    } header = { .RiffSize = DataSize + 36,
                 .FormatTag = u16(FormatTag),
                 .Channels = u16(Channels),
                 .SamplesPerSec = SamplesPerSec,
                 .AvgBytesPerSec = AvgBytesPerSec,
                 .BlockAlign = u16(BlockAlign),
                 .BitsPerSample = u16(BitsPerSample),
                 .DataSize = DataSize };
    static_assert(sizeof header == 44);

    CSystemFile file(path, CSystemFile::Replaces);
    if (!file.IsOpen()) return false;
    bool isWritten = file.WriteAll(&header, sizeof header);
    std::vector<u8> piece(std::min(DataSize, 200000u));
    for (u32 position = 0; isWritten && position < DataSize; position += u32(piece.size())) {
        // The last piece shrinks to what is left, so that position ends exactly at DataSize.
        piece.resize(std::min<size_t>(piece.size(), DataSize - position));
        stream->Read(position, piece);
        isWritten = file.WriteAll(piece.data(), u32(piece.size()));
    }
    if (!isWritten) file.DiscardWrites();
    // Close comes first so that it also runs after a failed write.
    return file.Close() && isWritten;
}

CMwNodRef<CMwNod> CPlugFileSnd::CreateFallback() const { return new CPlugFileSndGen; }

// Silence made in memory has no Fid. The one that stands in for a file keeps the Fid of that file.
bool CPlugFileSnd::IsFallback() const { return Fid && IsKindOf(ClassIdOf<CPlugFileSndGen>); }

// Returns the mean volume in decibels, or -100 if the file is too large or has no format: see CanAnalyzeSamples. For
// quiet sounds the result is too high, because each sum starts with a value of -3 decibels instead of silence.
float CPlugFileSnd::GetVolumeRms() const
{
    if (!CanAnalyzeSamples()) return -100;
    const std::unique_ptr<CPlugSndStream> stream = const_cast<Self*>(this)->OpenStream();
    if (!stream) return LinearToDecibels(0);

    constexpr u32 kBlock = 2048;
    const double reference = CentibelsToLinear(-300);
    double total = reference * reference;
    u32 count = 1;
    u8 block[kBlock];
    // Each block adds its mean square, and a short last block weighs as much as a full one. The
    // count starts at 1 for the reference in `total`, so a sound with a format but no samples
    // gives -3 decibels.
    for (u32 position = 0; position < DataSize; position += kBlock, ++count) {
        const std::span<u8> samples(block, std::min(kBlock, DataSize - position));
        stream->Read(position, samples);
        double sum = reference * reference;
        const u32 bytes = BitsPerSample / 8;
        for (size_t i = 0; i + bytes <= samples.size(); i += bytes) {
            // 16 bits are signed with the low byte first. 8 bits are unsigned around 128, so 255
            // becomes 127 / 128.
            const double sample =
                bytes == 2 ? s16(samples[i] | samples[i + 1] << 8) / 32768. : (samples[i] - 128) / 128.;
            sum += sample * sample;
        }
        total += sum / (double(samples.size()) / bytes);
    }
    return LinearToDecibels(float(std::sqrt(total / count)));
}

// Covers the samples but not the format. The result is also 0 if the sound is too large, has no
// format or cannot be opened.
u32 CPlugFileSnd::GetCrc32() const
{
    const std::unique_ptr<CPlugSndStream> stream =
        CanAnalyzeSamples() ? const_cast<Self*>(this)->OpenStream() : nullptr;
    if (!stream) return 0;
    std::vector<u8> samples(DataSize);
    stream->Read(0, samples);
    return u32(crc32(0, samples.data(), DataSize));
}

bool CPlugFileSndGen::AllocPcm(u64 sampleCount, u32 channels, bool is16Bit, u32 samplesPerSec)
{
    const u32 bits = is16Bit ? 16 : 8;
    // Dividing the limit avoids an overflow of the product: stereo with 16 bits allows 536870911
    // frames. `channels` must not be 0. A refused call leaves the old format and samples in place.
    if (sampleCount > 0x7FFFFFFF / (channels * bits / 8)) return false;
    SetPcmFormat(channels, bits, samplesPerSec);
    DataSize = u32(sampleCount) * BlockAlign;
    Samples.assign(DataSize, 0);
    return true;
}

// The stream points into Samples, so Samples must not be resized or replaced while the stream is
// in use.
std::unique_ptr<CPlugSndStream> CPlugFileSndGen::OpenStream() { return OpenMemoryStream(Samples); }
