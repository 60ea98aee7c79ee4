#pragma once

#include "platform/types.h"

#include <span>

// A recording that is played in a loop, with two layers of samples. Whoever owns it keeps it between blocks.
struct SEngineLoopBuffer {
    const s16* Samples[2] = {}; // by layer: one more than the length, the last as the first
    u32 Length = 0;
    u32 Position = 0;     // in 1/256 samples
    s32 Gain[2] = {};     // by layer, in 1/2048; it follows the volume
    float RateFactor = 0; // by how much the position grows with each sample of output, at pitch 1
};

// What the filter remembers of a stream, the newest last.
struct SEngineMixFilter {
    float In[6] = {}, Out[6] = {};
};

// Mixes the loops of an engine. Only the loudest count, so that any number of loops costs as much as a few:
// Reset, AddVoice for each loop, Mix.
class CAudioSoundEngine_Mixer {
public:
    virtual ~CAudioSoundEngine_Mixer() = default;

    virtual void Reset() = 0;
    virtual void AddVoice(float volume, float pitch, SEngineLoopBuffer& buffer, u32 layer) = 0;
    virtual void Mix(std::span<s16> out, SEngineMixFilter& filter) = 0;
};

// Shared by all engines. The full one has four voices and a steeper filter, the other two voices.
enum class EMixerGains { Integer, Real };
CAudioSoundEngine_Mixer& GetEngineMixer(EMixerGains gains, bool isFull);
