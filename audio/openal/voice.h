#pragma once

#include "audio/openal/port.h"

// Plays each track of a sound on a source of the device, while the port lets the sound have sources.
class COalVoice : public CAudioVoice {
public:
    COalVoice(CAudioSound& sound, COalAudioPort& port) : CAudioVoice(sound), m_Port(port), m_Oal(port.GetLibrary()) {}
    ~COalVoice() override { ReleaseSources(); }

    void Stop() override;
    void SetPlayCursor(float seconds) override;
    void RefreshStaticProperties() override { ReleaseSources(); }
    void SetMix(const SAudioVoiceMix& mix) override;
    virtual void ReleaseSources(); // gives the sources back to the device, for example because other sounds need them

protected:
    bool HasEnded() const override;
    struct SSource {
        u32 Id = 0;
        CMwNodRef<CAudioBufferKeeper> Keeper = {};
        SAudioFilter Direct = {}, Reverb = { 0, 0 }; // the filters that the source has now
    };
    u32 MakeSource(); // returns 0 if no source is left
    void ApplyMix(SSource& source, const SAudioVoiceMix& mix, float gain, float pitch);

    COalAudioPort& m_Port;
    const SOal& m_Oal;

private:
    void PrepareSource(SSource& source, CPlugFileSnd& file);

    std::vector<SSource> m_Sources; // one source for each track of the sound
};

// Plays the sound of an engine, which is computed block by block while it is heard.
class COalEngineVoice : public COalVoice {
public:
    using COalVoice::COalVoice;
    ~COalEngineVoice() override { ReleaseSources(); }

    void SetMix(const SAudioVoiceMix& mix) override;
    void RefreshStaticProperties() override;
    void ReleaseSources() override;

private:
    static constexpr u32 kBlocks = 4, kBlockSize = 1024;
    SSource m_Source;
    u32 m_Buffers[kBlocks] = {};
};
