#pragma once

#include "core/nod_link.h"
#include "plug/file/file.h"
#include "system/file_fallback.h"

// Samples from any place of a file on; zeros where there are none. The file must outlive it.
class CPlugSndStream {
public:
    explicit CPlugSndStream(u32 size) : m_Size(size) {}
    virtual ~CPlugSndStream() = default;

    void Read(u32 position, std::span<u8> samples);

private:
    virtual u32 ReadSome(u32 position, std::span<u8> samples) = 0; // the number of bytes

    const u32 m_Size;
};

// Samples as a sound plays them: 8 bits without a sign or 16 with one. They stay where they are until somebody reads.
class CPlugFileSnd : public CPlugFile, public CSystemFileWithFallback {
    MW_CLASS(CPlugFileSnd, CPlugFile)

    virtual std::unique_ptr<CPlugSndStream> OpenStream() = 0; // null when the samples are not to be had
    virtual u32 GetStreamBufferSize() const { return 0; }     // that a player keeps ready
    bool SaveToFid(CSystemFid& fid) override;                 // as a sound that plays this file
    bool SaveAsWav(std::u16string_view path);                 // a failure leaves the old file

    bool HasFormat() const { return FormatTag != 0; }
    u32 GetSampleCount() const { return HasFormat() && BlockAlign ? DataSize / BlockAlign : 0; } // frames
    float GetDuration() const { return SamplesPerSec ? float(GetSampleCount()) / float(SamplesPerSec) : 0; }
    CMwNodRef<CMwNod> CreateFallback() const override; // a moment of silence

    u32 FormatTag = 0; // 1: plain samples, 0: nothing usable
    u32 Channels = 0;
    u32 SamplesPerSec = 0;
    u32 AvgBytesPerSec = 0;
    u32 BlockAlign = 0; // bytes of a frame: one sample for each channel
    u32 BitsPerSample = 0;
    u32 DataSize = 0;
    u32 LoopStart = 0xFFFFFFFF, LoopEnd = 0xFFFFFFFF; // none
    CMwNodLink<CMwNod> Keeper; // who has its samples ready to be played

protected:
    void SetPcmFormat(u32 channels, u32 bitsPerSample, u32 samplesPerSec);

private:
    bool IsSmall() const { return HasFormat() && DataSize < 0x25A000; } // enough to look at every sample
    float GetVolumeRms() const;
    u32 GetCrc32() const;
};

// Samples made in memory. A new one is a moment of silence.
class CPlugFileSndGen : public CPlugFileSnd {
    MW_CLASS(CPlugFileSndGen, CPlugFileSnd)

    CPlugFileSndGen() { AllocPcm(32, 1, true, 22050); }

    // Zeros, for the caller to fill. False above 2 GiB.
    bool AllocPcm(u64 sampleCount, u32 channels, bool is16Bit, u32 samplesPerSec);

    bool ReadFromBuffer(CClassicBuffer&) override { return false; }
    std::unique_ptr<CPlugSndStream> OpenStream() override;

    std::vector<u8> Samples;
};

// Samples that lie in memory, as the bytes of a file or made by the engine.
std::unique_ptr<CPlugSndStream> OpenMemoryStream(std::span<const u8> samples);
