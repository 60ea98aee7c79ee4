#pragma once

#include "core/nod_link.h"
#include "plug/file/file.h"
#include "system/file_fallback.h"

// Reads the samples of a CPlugFileSnd from any position, in bytes, and zeros where there are none. The
// CPlugFileSnd must outlive the stream.
class CPlugSndStream {
public:
    explicit CPlugSndStream(u32 size) : m_Size(size) {}
    virtual ~CPlugSndStream() = default;

    void Read(u32 position, std::span<u8> samples);

private:
    virtual u32 ReadSome(u32 position, std::span<u8> samples) = 0; // returns the number of bytes read

    const u32 m_Size;
};

// The samples that a sound plays: 8 bits unsigned, or 16 bits signed. They need not be in memory: OpenStream can also
// read them from the file.
class CPlugFileSnd : public CPlugFile, public CSystemFileWithFallback {
    MW_CLASS(CPlugFileSnd, CPlugFile)

    virtual std::unique_ptr<CPlugSndStream> OpenStream() = 0; // null if the samples cannot be read
    // Returns how many bytes to keep ready while the file is played. No code calls this.
    virtual u32 GetStreamBufferSize() const { return 0; }
    SResult SaveToFid(CSystemFid& fid) override; // saves a sound that plays this file
    bool SaveAsWav(std::u16string_view path);    // if this fails, the old file stays

    bool HasFormat() const { return FormatTag != 0; }
    u32 GetSampleCount() const { return HasFormat() && BlockAlign ? DataSize / BlockAlign : 0; } // the number of frames
    float GetDuration() const { return SamplesPerSec ? float(GetSampleCount()) / float(SamplesPerSec) : 0; }
    CMwNodRef<CMwNod> CreateFallback() const override; // returns a moment of silence
    bool IsFallback() const; // true for the silence that stands in for a file that could not be decoded

    u32 FormatTag = 0; // 1: plain samples, 0: nothing usable
    u32 Channels = 0;
    u32 SamplesPerSec = 0;
    u32 AvgBytesPerSec = 0;
    u32 BlockAlign = 0; // the bytes of a frame, which has one sample for each channel
    u32 BitsPerSample = 0;
    u32 DataSize = 0;
    u32 LoopStart = 0xFFFFFFFF, LoopEnd = 0xFFFFFFFF; // always 0xFFFFFFFF, for no loop
    CMwNodLink<CMwNod> Keeper;                        // the object that has the samples ready to be played

protected:
    void SetPcmFormat(u32 channels, u32 bitsPerSample, u32 samplesPerSec);

private:
    // whether the sound is small enough to look at every sample
    bool CanAnalyzeSamples() const { return HasFormat() && DataSize < 0x25A000; }
    float GetVolumeRms() const;
    u32 GetCrc32() const;
};

// Samples made in memory. A new one is a moment of silence.
class CPlugFileSndGen : public CPlugFileSnd {
    MW_CLASS(CPlugFileSndGen, CPlugFileSnd)

    CPlugFileSndGen() { AllocPcm(32, 1, true, 22050); }

    // Makes `sampleCount` frames of zeros, for the caller to fill. Returns false above 2 GiB.
    bool AllocPcm(u64 sampleCount, u32 channels, bool is16Bit, u32 samplesPerSec);

    bool ReadFromBuffer(CClassicBuffer&) override { return false; }
    std::unique_ptr<CPlugSndStream> OpenStream() override;

    std::vector<u8> Samples;
};

// Opens a stream of samples that lie in memory, without the header of a file. The memory must outlive the stream.
std::unique_ptr<CPlugSndStream> OpenMemoryStream(std::span<const u8> samples);
