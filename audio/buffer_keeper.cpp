/*
 * Turns the first channel of a sound file into 16-bit loops and keeps them until Forget clears
 * them. The clear loop is read at the first request. The muffled loop is computed from it, so
 * asking for that one fills both.
 */
#include "audio/buffer_keeper.h"

#include "core/gm/gm.h"

#include <cmath>

// clang-format off
MW_CLASS_TABLE(CAudioBufferKeeper) = {
    .ClassId = 0x10002000,
    .Members = {
        NODE(PlugFileSnd, CPlugFileSnd, .Access = kRead),
        FIELD(VolumeRms),
        VALUE(u32, AllocSize, .Access = kRead, GET(GetAllocSize)),
        VALUE(bool, IsStreaming, .Access = kRead, GET(IsStreaming)),
        VALUE(u32, PreBufferingSize, .Access = kRead, GET(GetPreBufferingSize)),
    },
};
// clang-format on

CAudioBufferKeeper::CAudioBufferKeeper(CPlugFileSnd& file) : PlugFileSnd(&file) { file.Keeper = this; }

const std::vector<s16>& CAudioBufferKeeper::GetMonoLoop()
{
    // Empty means not loaded yet. A file without readable samples leaves a single 0 here, so it is
    // not opened again before Forget.
    if (!m_MonoLoop.empty()) return m_MonoLoop;
    const CPlugFileSnd& file = *PlugFileSnd;
    const std::unique_ptr<CPlugSndStream> stream = PlugFileSnd->OpenStream();
    const u32 count = stream ? file.GetSampleCount() : 0, bytes = file.BitsPerSample / 8;
    std::vector<u8> samples(size_t(count) * file.BlockAlign);
    if (count) stream->Read(0, samples);
    m_MonoLoop.reserve(count + 1);
    for (u32 i = 0; i < count; ++i) {
        const u8* const sample = &samples[size_t(i) * file.BlockAlign]; // the sample of the first channel
        // 16-bit samples have their low byte first. 8-bit samples are unsigned with silence at
        // 128: 255 becomes 127 * 256 = 32512, and 0 becomes -32768.
        m_MonoLoop.push_back(bytes == 2 ? s16(sample[0] | sample[1] << 8) : s16((sample[0] - 128) * 256));
    }
    m_MonoLoop.push_back(count ? m_MonoLoop[0] : 0);
    return m_MonoLoop;
}

const std::vector<s16>& CAudioBufferKeeper::GetMuffledLoop()
{
    if (!m_MuffledLoop.empty()) return m_MuffledLoop;
    constexpr float kHighest = 400; // in Hz
    const std::vector<s16>& clear = GetMonoLoop();
    // The part of the distance to the next sample that the level covers in one step, about 0.055
    // at 44100 Hz.
    const float share = 1 - std::exp(-2 * kPi * kHighest / float(std::max(PlugFileSnd->SamplesPerSec, 1u)));
    m_MuffledLoop.resize(clear.size());
    float level = 0;
    // Filters the loop twice. The second run begins with the level at the loop's end, so that no click is heard where
    // the loop starts again.
    for (u32 round = 0; round < 2; ++round)
        for (size_t i = 0; i < clear.size(); ++i) m_MuffledLoop[i] = s16(level += (clear[i] - level) * share);
    // The filter has moved on between the two ends, but the mixer refuses a loop whose ends
    // differ.
    m_MuffledLoop.back() = m_MuffledLoop.front();
    return m_MuffledLoop;
}
