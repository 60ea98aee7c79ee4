#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "game/map/catalog/solid_decals.h"

// One of the objects that may show a piece of a block, and the sets of decals that it may wear.
class CGameCtnBlockInfoMobil : public CMwNod {
    MW_CLASS(CGameCtnBlockInfoMobil, CMwNod)

    CGameCtnBlockInfoMobil() = default;
    CGameCtnBlockInfoMobil(const CGameCtnBlockInfoMobil& source); // shows the same objects

    static constexpr u32 kAnyIntensity = 0xFFFFFFFF;
    // Those of a type, where an unassigned one stands for all, and an intensity.
    std::vector<CGameCtnSolidDecals*> FindDecals(CMwId typeId, u32 intensity) const;

    void SetUpItem(); // of a mobil without a file: still, reflected, and with a shadow on itself

    CMwNodRef<CSceneMobil> Mobil;
    u32 SolidFrequency = 1;   // how often it is drawn among the others
    u32 NoDecalFrequency = 0; // how often no decals are, among their sets
    CFastBuffer<CMwNodRef<CGameCtnSolidDecals>> SolidDecals;
    CMwNodRef<CMwNod> AlternativeNode; // files hold it in place of the mobil
};
