#pragma once

#include "core/nod_link.h"

#include <map>

class CGameScene;
class CVehicleAcoustics;

// What a screen shows, as a game scene is told in each frame: eyes, ears and rooms follow from it.
struct SGameSceneEntry {
    static constexpr u8 kNobody = 0xFF;

    u8 FirstPersonOwner = kNobody;        // who sees with its eyes
    u32 FollowedMobilId = 0xFFFFFFFF;     // by the camera, which hears it from close
    const CSceneCamera* Camera = nullptr; // of the screen; null: there is one alone
    u32 FirstPersonMobilId = 0xFFFFFFFF;  // out of which it looks
};

// Of the screen that a camera serves; null for none.
const SGameSceneEntry* FindSceneEntry(std::span<const SGameSceneEntry> entries, const CSceneCamera& camera);

// How the surroundings of vehicles sound: cameras hear the room of the one that they follow.
class CGameEnvironmentManager : public CMwNod {
    MW_CLASS(CGameEnvironmentManager, CMwNod)

    CGameEnvironmentManager();
    ~CGameEnvironmentManager() override;

    void Update(CGameScene& scene, std::span<const SGameSceneEntry> entries); // each frame
    void Reset();                                                             // after a restart

private:
    const CMwNodRef<CGameCtnDecorationAudio> m_UsualAudio;     // of places that have none
    std::map<u32, std::unique_ptr<CVehicleAcoustics>> m_Heard; // by the ids of mobils
};
