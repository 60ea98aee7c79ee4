#pragma once

#include "core/nod.h"

class CGameScene;

// What a game scene follows in each frame.
struct SGameSceneEntry {
    static constexpr u8 kNobody = 0xFF;

    u8 FirstPersonOwner = kNobody; // who sees with its eyes
};

// How the surroundings of vehicles sound.
class CGameEnvironmentManager : public CMwNod {
    MW_CLASS(CGameEnvironmentManager, CMwNod)

    virtual void Update(CGameScene&, std::span<const SGameSceneEntry>) {}
    virtual void ResetVehicleAcoustics(SGameSceneEntry&) {}
    void ResetObjectsEnvironment(std::span<SGameSceneEntry* const> entries); // null ones are passed over
};
