#pragma once

#include "core/nod.h"
#include "plug/sound/file_snd.h"

// The samples of a sound file, ready to be played. It lasts while a sound or a loaded resource needs it.
class CAudioBufferKeeper : public CMwNod {
    MW_CLASS(CAudioBufferKeeper, CMwNod)

    explicit CAudioBufferKeeper(CPlugFileSnd& file);

    virtual void Prepare() {}                     // now, so that the first sound starts without a delay
    virtual void Forget() { m_MonoLoop.clear(); } // the file has changed; nothing may play it now
    const std::vector<s16>& GetMonoLoop();        // for engines: with the first sample once more at the end
    u32 GetAllocSize() const { return AllocSize + u32(m_MonoLoop.size() * sizeof(s16)); }

    CMwNodRef<CPlugFileSnd> PlugFileSnd;
    float VolumeRms = 0;
    u32 AllocSize = 0;

private:
    bool IsStreaming() const { return false; }
    u32 GetPreBufferingSize() const { return 0; }

    std::vector<s16> m_MonoLoop;
};
