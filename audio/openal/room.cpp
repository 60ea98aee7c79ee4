/*
 * Adds reverberation and muffling to sources through OpenAL's EFX extension. One effect, one slot
 * and one filter serve all sources: SetReverb fills the effect and loads it into the slot, and the
 * two filter setters decide for a single source what goes straight to the listener and what goes
 * to the slot. The constructor must find the EFX functions by name before it can make these
 * objects.
 */
#include "audio/openal/room.h"

#include "core/gm/gm_real.h"
#include "plug/sound/audio_environment.h"

COalRoom::COalRoom(const SOal& oal) : m_Oal(oal)
{
#define OAL_FIND(type, name) name = reinterpret_cast<type>(m_Oal.alGetProcAddress(#name));
    OAL_EFFECTS(OAL_FIND)
#undef OAL_FIND
    alGenEffects(1, &m_Effect);
    // A new effect has no type and takes no reverb values, so the type comes first. The same holds
    // for the filter below.
    alEffecti(m_Effect, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);
    alGenAuxiliaryEffectSlots(1, &m_Slot);
    alGenFilters(1, &m_Filter);
    alFilteri(m_Filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
}

COalRoom::~COalRoom()
{
    // OpenAL refuses to delete a slot that a source still sends to, so the sources must be gone or
    // detached by now.
    alDeleteAuxiliaryEffectSlots(1, &m_Slot);
    alDeleteEffects(1, &m_Effect);
    alDeleteFilters(1, &m_Filter);
}

void COalRoom::SetReverb(const CPlugAudioEnvironment& e)
{
    // Each value is clamped into its range, because OpenAL ignores a value outside of it and keeps the former one.
    const struct {
        int Parameter;
        float Value, Min, Max;
    } values[] = {
        { AL_EAXREVERB_DENSITY, e.Density, 0, 1 },
        { AL_EAXREVERB_DIFFUSION, e.Diffusion, 0, 1 },
        { AL_EAXREVERB_GAIN, e.Gain, 0, 1 },
        { AL_EAXREVERB_GAINHF, e.GainHF, 0, 1 },
        { AL_EAXREVERB_GAINLF, e.GainLF, 0, 1 },
        { AL_EAXREVERB_DECAY_TIME, e.DecayTime, 0.1f, 20 },
        { AL_EAXREVERB_DECAY_HFRATIO, e.DecayHFRatio, 0.1f, 2 },
        { AL_EAXREVERB_DECAY_LFRATIO, e.DecayLFRatio, 0.1f, 2 },
        { AL_EAXREVERB_REFLECTIONS_GAIN, e.ReflectionsGain, 0, 3.16f },
        { AL_EAXREVERB_REFLECTIONS_DELAY, e.ReflectionsDelay, 0, 0.3f },
        { AL_EAXREVERB_LATE_REVERB_GAIN, e.LateReverbGain, 0, 10 },
        { AL_EAXREVERB_LATE_REVERB_DELAY, e.LateReverbDelay, 0, 0.1f },
        { AL_EAXREVERB_ECHO_TIME, e.EchoTime, 0.075f, 0.25f },
        { AL_EAXREVERB_ECHO_DEPTH, e.EchoDepth, 0, 1 },
        { AL_EAXREVERB_MODULATION_TIME, e.ModulationTime, 0.04f, 4 },
        { AL_EAXREVERB_MODULATION_DEPTH, e.ModulationDepth, 0, 1 },
        { AL_EAXREVERB_AIR_ABSORPTION_GAINHF, e.AirAbsorptionGainHF, 0.892f, 1 },
        { AL_EAXREVERB_HFREFERENCE, e.HFReference, 1000, 20000 },
        { AL_EAXREVERB_LFREFERENCE, e.LFReference, 20, 1000 },
        { AL_EAXREVERB_ROOM_ROLLOFF_FACTOR, e.ReverbRoomRolloffFactor, 0, 10 },
    };
    for (const auto& [parameter, value, min, max] : values) alEffectf(m_Effect, parameter, ClampReal(value, min, max));
    alEffecti(m_Effect, AL_EAXREVERB_DECAY_HFLIMIT, e.DecayHFLimit);
    // The slot takes a copy of the effect, so new values are heard only after the effect is
    // attached again. This has to stay the last step.
    alAuxiliaryEffectSloti(m_Slot, AL_EFFECTSLOT_EFFECT, s32(m_Effect));
}

// Returns a filter with these gains, which is only valid until the next call. A source copies the gains when it gets
// the filter, so one filter serves all sources.
s32 COalRoom::GetFilter(const SAudioFilter& gains) const
{
    // The exact comparison is enough because COalVoice rounds to hundredths first: 0.998 becomes 1
    // and needs no filter.
    if (gains.Gain == 1 && gains.HighGain == 1) return AL_FILTER_NULL;
    alFilterf(m_Filter, AL_LOWPASS_GAIN, ClampReal(gains.Gain, 0, 1));
    alFilterf(m_Filter, AL_LOWPASS_GAINHF, ClampReal(gains.HighGain, 0, 1));
    return s32(m_Filter);
}

void COalRoom::SetDirectFilter(u32 source, const SAudioFilter& gains) const
{
    m_Oal.alSourcei(source, AL_DIRECT_FILTER, GetFilter(gains));
}

void COalRoom::SetReverbFilter(u32 source, const SAudioFilter& gains) const
{
    // With a gain of 0 the source is taken off the slot, instead of being sent there in silence.
    const bool isSent = gains.Gain > 0;
    m_Oal.alSource3i(source, AL_AUXILIARY_SEND_FILTER, isSent ? s32(m_Slot) : AL_EFFECTSLOT_NULL, 0,
                     isSent ? GetFilter(gains) : AL_FILTER_NULL);
}
