#pragma once

#include "audio/openal/library.h"
#include "audio/voice.h"

#include <AL/efx.h>

class CPlugAudioEnvironment;

// clang-format off
#define OAL_EFFECTS(X) \
    X(LPALGENEFFECTS, alGenEffects) X(LPALDELETEEFFECTS, alDeleteEffects) X(LPALEFFECTI, alEffecti) \
    X(LPALEFFECTF, alEffectf) X(LPALGENFILTERS, alGenFilters) X(LPALDELETEFILTERS, alDeleteFilters) \
    X(LPALFILTERI, alFilteri) X(LPALFILTERF, alFilterf) \
    X(LPALGENAUXILIARYEFFECTSLOTS, alGenAuxiliaryEffectSlots) \
    X(LPALDELETEAUXILIARYEFFECTSLOTS, alDeleteAuxiliaryEffectSlots) \
    X(LPALAUXILIARYEFFECTSLOTI, alAuxiliaryEffectSloti)
// clang-format on

// The ways of each sound to the listener: straight through the air, and by the reverberation of the room around the
// listener. A COalRoom belongs to the device that is open.
class COalRoom {
public:
    COalRoom(const SOal& oal); // the device must have the EFX extension
    ~COalRoom();
    COalRoom(const COalRoom&) = delete;

    void SetReverb(const CPlugAudioEnvironment& environment);
    void SetDirectFilter(u32 source, const SAudioFilter& gains) const;
    void SetReverbFilter(u32 source, const SAudioFilter& gains) const;

private:
    s32 GetFilter(const SAudioFilter& gains) const;

    const SOal& m_Oal;
#define OAL_MEMBER(type, name) type name = nullptr;
    OAL_EFFECTS(OAL_MEMBER)
#undef OAL_MEMBER
    u32 m_Effect = 0, m_Slot = 0, m_Filter = 0;
};
