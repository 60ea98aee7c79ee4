/*
 * Mixes a few looped recordings into one signal and sends it through a band-pass filter. AddVoice
 * keeps a list of voices sorted by falling volume and copies the gain and position of each loop
 * into it. Mix advances these copies sample by sample and writes them back at the end, so that the
 * next round goes on where this one stopped. The loops must therefore stay in place from AddVoice
 * to the end of Mix.
 */
#include "audio/mixer/engine_mixer.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace {

constexpr float kFullGain = 2048;

// Band-pass filters: they remove the lowest and the highest frequencies of the signal.
struct SThirdOrder {
    static constexpr float kScale = 0.48725587f;
    // The newest earlier sample is in[5], the oldest in[0]. The weights of the input are 1, -3, 3
    // and -1 for the samples 0, 2, 4 and 6 steps back. Their sum is 0, so a constant signal is
    // removed.
    static float Run(float x, const float* in, const float* out)
    {
        return (x - in[0]) + 3 * (in[2] - in[4]) + 0.216463f * out[0] + 0.397061646f * out[1] - 0.922249436f * out[2] -
               0.841854334f * out[3] + 0.780348539f * out[4] + 1.37022817f * out[5];
    }
};
struct SSecondOrder {
    static constexpr float kScale = 0.71955466f;
    // Works like the filter above with the weights 1, -2 and 1 for the samples 0, 2 and 4 steps
    // back.
    static float Run(float x, const float* in, const float* out)
    {
        return (x + in[2]) - 2 * in[4] - 0.539638758f * out[2] - 0.25827235f * out[3] + 1.18898225f * out[4] +
               0.608285308f * out[5];
    }
};

template <class Gain, u32 kCapacity, class Filter> class CMixer : public CAudioSoundEngine_Mixer {
public:
    void Reset() override { m_Count = 0; }

    void AddVoice(float volume, float pitch, SEngineLoopBuffer& buffer, u32 layer) override
    {
        constexpr float kSilence = 0.001f;
        constexpr s32 kInaudible = 10;
        constexpr u32 kMinLength = 17, kMaxLength = 1 << 24;
        volume = volume > kSilence ? volume : 0;
        const s16* const samples = buffer.Samples[layer];
        s32& gain = buffer.Gain[layer];
        if ((volume == 0 && gain < kInaudible) || !samples) gain = 0;
        // Below 1 << 24 samples, the length in 1/256 samples still fits into 32 bits.
        if (!samples || buffer.Length < kMinLength || buffer.Length >= kMaxLength) return;
        // Next reads one sample ahead, so the loop must end with a copy of its first sample. The
        // negated comparison also rejects a pitch that is not a number.
        if (samples[0] != samples[buffer.Length] || !(pitch >= 0) || !std::isfinite(pitch) || !std::isfinite(volume))
            return;

        SVoice* const end = m_Voices + m_Count;
        // Finds the first quieter voice. Among equal volumes, the one added first stays ahead.
        SVoice* const place = std::find_if(m_Voices, end, [&](const SVoice& voice) { return voice.Volume < volume; });
        if (place == m_Voices + kCapacity) {
            gain = 0;
            return;
        }
        // The last voice is the quietest one and makes room. With its gains at 0, its loop fades
        // in from silence if it is chosen again.
        if (m_Count == kCapacity) {
            SEngineLoopBuffer& dropped = *m_Voices[--m_Count].Buffer;
            dropped.Gain[0] = dropped.Gain[1] = 0;
        }
        std::move_backward(place, m_Voices + m_Count, m_Voices + m_Count + 1);
        const u32 wrap = buffer.Length * 256;
        *place = { &buffer, samples, layer, volume, Gain(gain), buffer.Position % wrap, wrap, StepOf(buffer, pitch) };
        ++m_Count;
    }

    void Mix(std::span<s16> out, SEngineMixFilterState& filter) override
    {
        if (m_Count == 0) {
            std::ranges::fill(out, s16(0));
            return;
        }
        for (s16& sample : out) {
            Sum sum = 0;
            for (u32 i = 0; i < m_Count; ++i) sum += m_Voices[i].Next();
            // The filter runs once for the sum, not once for each voice. Its state keeps the
            // unclamped result, and only the output is limited to 16 bits.
            const float x = float(sum) * Filter::kScale, y = Filter::Run(x, filter.In, filter.Out);
            std::copy(filter.In + 1, std::end(filter.In), filter.In);
            std::copy(filter.Out + 1, std::end(filter.Out), filter.Out);
            filter.In[5] = x;
            filter.Out[5] = y;
            sample = s16(std::clamp(y, -32768.f, 32767.f));
        }
        for (u32 i = 0; i < m_Count; ++i) {
            const SVoice& voice = m_Voices[i];
            voice.Buffer->Gain[voice.Layer] = s32(voice.CurrentGain);
            // Layers of the same loop each write their position here, so they need the same pitch
            // to stay together.
            voice.Buffer->Position = voice.Position;
        }
    }

private:
    static constexpr bool kIsInteger = std::is_integral_v<Gain>;
    using Sum = std::conditional_t<kIsInteger, s64, float>;

    struct SVoice {
        SEngineLoopBuffer* Buffer;
        const s16* Samples;
        u32 Layer;
        float Volume = 0;
        Gain CurrentGain;
        u32 Position, Wrap, Step;
        // AddVoice leaves this field out, so it is computed from the volume: 0.5 gives 1024. The
        // limit keeps the conversion to s32 in range.
        Gain Target = Gain(std::min(Volume * kFullGain, 1e9f));

        Sum Next()
        {
            // Covers an eighth of the distance with each sample, which avoids clicks. The 7 rounds
            // up, so that a rising integer gain arrives: from 2047 to 2048 it adds (1 + 7) / 8 =
            // 1. A real gain settles 7 above its target.
            if constexpr (kIsInteger)
                CurrentGain += (Target - CurrentGain + 7) / 8;
            else
                CurrentGain += (Target - CurrentGain + 7) * 0.125f;
            const s16* const sample = Samples + (Position >> 8);
            // Keeps the upper 5 of the 8 fraction bits. Position 384 lies 16/32 of the way from
            // sample 1 to sample 2. The factor 32 and the full gain of 2048 make up the 65536 that
            // the result is divided by.
            const s32 fraction = s32(Position >> 3 & 31);
            const s32 between = sample[0] * 32 + (sample[1] - sample[0]) * fraction;
            // Compares before adding, because Position + Step could exceed 32 bits. With Wrap
            // 4352, Step 768 and Position 4000, left is 3584 and the new position is 416.
            const u32 left = Wrap - Step;
            Position = Position >= left ? Position - left : Position + Step;
            if constexpr (kIsInteger)
                return s64(between) * CurrentGain / 65536;
            else
                return float(between) * CurrentGain * (1.0f / 65536);
        }
    };

    // Returns how far the position in the loop moves on with each sample of output, in 1/256 samples. Whole lengths of
    // the loop are subtracted, because they lead back to the same position.
    static u32 StepOf(const SEngineLoopBuffer& buffer, float pitch)
    {
        const double step = std::trunc(double(buffer.RateFactor * pitch));
        // A factor of 256 at pitch 20 gives 5120. In a loop of 17 samples, or 4352 units, 768 of
        // it remain. The result is always less than Wrap, as Next requires. A step that is not
        // finite stops the loop at its position.
        return step > 0 && std::isfinite(step) ? u32(std::fmod(step, buffer.Length * 256.0)) : 0;
    }

    SVoice m_Voices[kCapacity];
    u32 m_Count = 0;
};

} // namespace

// The mixers keep their voices between calls, so one engine must finish its Mix before another one
// calls Reset.
CAudioSoundEngine_Mixer& GetEngineMixer(EMixerArithmetic arithmetic, bool isHighQuality)
{
    static CMixer<s32, 4, SThirdOrder> s_HighQualityInteger;
    static CMixer<s32, 2, SSecondOrder> s_LightInteger;
    static CMixer<float, 4, SThirdOrder> s_HighQualityReal;
    static CMixer<float, 2, SSecondOrder> s_LightReal;
    if (arithmetic == EMixerArithmetic::Integer)
        return isHighQuality ? (CAudioSoundEngine_Mixer&)s_HighQualityInteger : s_LightInteger;
    return isHighQuality ? (CAudioSoundEngine_Mixer&)s_HighQualityReal : s_LightReal;
}
