#pragma once

#include "audio/openal/library.h"
#include "plug/sound/audio.h"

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

// The reverberation of the room around the listener. A COalRoom belongs to the device that is open.
class COalRoom {
public:
    COalRoom(const SOal& oal); // the device must have the EFX extension
    ~COalRoom();
    COalRoom(const COalRoom&) = delete;

    void Set(const CPlugAudioEnvironment& environment);
    void Connect(u32 source, EAudioRoomFx send) const;

private:
    static constexpr u32 kSends = 6; // one for each EAudioRoomFx

    const SOal& m_Oal;
#define OAL_MEMBER(type, name) type name = nullptr;
    OAL_EFFECTS(OAL_MEMBER)
#undef OAL_MEMBER
    u32 m_Effect = 0, m_Slot = 0, m_Filters[kSends] = {};
};
