#pragma once

#include "core/nod.h"
#include "plug/sound/file_snd.h"

// The samples of a sound file, ready to be played. They are dropped when nothing uses them any more, unless
// SetPlugSoundLoaded keeps them.
class CAudioBufferKeeper : public CMwNod {
    MW_CLASS(CAudioBufferKeeper, CMwNod)

    explicit CAudioBufferKeeper(CPlugFileSnd& file);

    virtual void Prepare() {} // loads the samples now, so that the first sound starts without a delay
    virtual void Forget()     // drops the samples, because the file has changed; no voice may be playing them
    {
        m_MonoLoop.clear();
        m_MuffledLoop.clear();
    }
    // The samples of the first channel as a loop: the first sample is repeated at the end. Vehicle engines are mixed
    // from such loops.
    const std::vector<s16>& GetMonoLoop();
    const std::vector<s16>& GetMuffledLoop(); // the same loop without its high tones
    u32 GetAllocSize() const { return AllocSize + u32((m_MonoLoop.size() + m_MuffledLoop.size()) * sizeof(s16)); }

    CMwNodRef<CPlugFileSnd> PlugFileSnd;
    float VolumeRms = 0;
    u32 AllocSize = 0;

private:
    bool IsStreaming() const { return false; }
    u32 GetPreBufferingSize() const { return 0; }

    std::vector<s16> m_MonoLoop, m_MuffledLoop;
};
