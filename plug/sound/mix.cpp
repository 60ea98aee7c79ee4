#include "plug/sound/mix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

class CMixSource {
public:
    explicit CMixSource(SPlugMixEntry& entry) : m_Entry(entry), m_File(*entry.File), m_Stream(m_File.OpenStream()) {}
    bool IsHeard() const { return m_Stream && m_File.SamplesPerSec; }

    void TrimSilence()
    {
        constexpr s32 kSilence = 1146; // samples up to this size count as silence; the largest possible size is 32768
        u32 frame = 0;
        for (; frame < m_File.GetSampleCount(); ++frame) {
            const u8* samples = ReadTwoFrames(frame);
            if (std::abs(GetSample(samples, 0)) > kSilence) break;
            if (m_File.Channels == 2 && std::abs(GetSample(samples, 1)) > kSilence) break;
        }
        m_Entry.Start -= float(double(frame) / m_File.SamplesPerSec);
    }

    void AddTo(std::span<double> mixed, double time)
    {
        const double place = (time - m_Entry.Start) * m_File.SamplesPerSec;
        if (!(place >= 0 && place < m_File.GetSampleCount() - 1.)) return;
        const u32 frame = u32(place);
        // The share of the next sample in the result. It is rounded to a float, so that it is exactly 0.5 halfway
        // between two samples. A sample that lies at `time` stays as it is.
        const float weight = float((1 - std::cos((place - frame) * std::numbers::pi)) * 0.5);
        const u8* const now = ReadTwoFrames(frame);
        const u8* const next = now + m_File.BlockAlign;
        for (u32 channel = 0; channel < mixed.size(); ++channel) {
            const s32 from = GetValue(now, channel, mixed.size()), to = GetValue(next, channel, mixed.size());
            mixed[channel] += double(to - from) * weight + from;
        }
    }

private:
    const u8* ReadTwoFrames(u32 frame)
    {
        const u64 position = u64(frame) * m_File.BlockAlign;
        if (position < m_WindowStart || position + 2 * m_File.BlockAlign > m_WindowStart + m_Window.size()) {
            m_Window.resize(0x10000);
            m_WindowStart = position;
            m_Stream->Read(u32(position), m_Window);
        }
        return &m_Window[position - m_WindowStart];
    }

    s32 GetSample(const u8* frame, u32 channel) const
    {
        if (m_File.BitsPerSample == 8) return (frame[channel] - 128) * 256;
        return s16(frame[2 * channel] | frame[2 * channel + 1] << 8);
    }

    // Returns a sample for a channel of the mix. If the mix has one channel, a file's two channels are added up.
    s32 GetValue(const u8* frame, u32 channel, size_t channelCount) const
    {
        if (m_File.Channels == 1) return GetSample(frame, 0);
        return channelCount == 1 ? GetSample(frame, 0) + GetSample(frame, 1) : GetSample(frame, channel);
    }

    SPlugMixEntry& m_Entry;
    CPlugFileSnd& m_File;
    std::unique_ptr<CPlugSndStream> m_Stream;
    std::vector<u8> m_Window; // the part of the sound that was read last; it begins at m_WindowStart
    u64 m_WindowStart = 0;
};

u8* StoreSample(u8* out, double value, bool is16Bit)
{
    if (!is16Bit) {
        *out = u8(std::clamp(value / 256 + 128, 0., 255.));
        return out + 1;
    }
    const s32 sample = s32(std::clamp(value, -32768., 32767.));
    out[0] = u8(sample);
    out[1] = u8(sample >> 8);
    return out + 2;
}

} // namespace

CMwNodRef<CPlugFileSndGen> MixSoundFiles(std::span<SPlugMixEntry> entries, float start, float end,
                                         const SPlugMixOptions& options)
{
    const u32 samplesPerSec = options.SamplesPerSec;
    const double duration = double(end) - start, frameCount = duration * samplesPerSec;
    if (!(duration > 0 && frameCount < 0x80000000)) return {};
    const CMwNodRef<CPlugFileSndGen> sound(new CPlugFileSndGen);
    if (!sound->AllocPcm(u64(frameCount), options.IsStereo ? 2 : 1, options.Is16Bit, samplesPerSec)) return {};

    std::vector<CMixSource> sources;
    sources.reserve(entries.size());
    for (SPlugMixEntry& entry : entries) {
        if (!entry.File) continue;
        if (!sources.emplace_back(entry).IsHeard())
            sources.pop_back();
        else if (options.TrimsSilentStartOfEachFile)
            sources.back().TrimSilence();
    }
    u8* out = sound->Samples.data();
    for (u32 frame = 0; frame < sound->GetSampleCount(); ++frame) {
        double mixed[2] = {};
        const std::span<double> channels(mixed, sound->Channels);
        for (CMixSource& source : sources) source.AddTo(channels, start + double(frame) / samplesPerSec);
        for (double value : channels) out = StoreSample(out, value, options.Is16Bit);
    }
    return sound;
}
