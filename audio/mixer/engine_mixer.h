#pragma once

#include "platform/types.h"

#include <span>

// A recording that is played in a loop. Its layers are one or two versions of the recording, such as a clear and a
// muffled one. The owner keeps this record from one call of `Mix` to the next, because `Mix` goes on at `Position`.
struct SEngineLoopBuffer {
    const s16* Samples[2] = {}; // one pointer for each layer, to `Length` + 1 samples; the last sample equals the first
    u32 Length = 0;
    u32 Position = 0;     // in 1/256 samples
    s32 Gain[2] = {};     // the present gain of each layer, in 1/2048; it moves towards the volume step by step
    float RateFactor = 0; // by how much the position grows with each sample of output, at pitch 1
};

// The last sound samples that went into the filter and came out of it, the newest last.
struct SEngineMixFilterState {
    float In[6] = {}, Out[6] = {};
};

// Mixes the loops of an engine: call Reset, then AddVoice for each layer of each loop, then Mix. Only the loudest
// layers are heard, so that any number of layers costs as much as a few.
class CAudioSoundEngine_Mixer {
public:
    virtual ~CAudioSoundEngine_Mixer() = default;

    virtual void Reset() = 0;
    virtual void AddVoice(float volume, float pitch, SEngineLoopBuffer& buffer, u32 layer) = 0;
    virtual void Mix(std::span<s16> out, SEngineMixFilterState& filter) = 0;
};

enum class EMixerArithmetic { Integer, Real };
// Returns a mixer that all engines share. With `isHighQuality` it has four voices and a steeper filter, otherwise two
// voices.
CAudioSoundEngine_Mixer& GetEngineMixer(EMixerArithmetic arithmetic, bool isHighQuality);
