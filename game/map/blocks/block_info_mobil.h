#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "game/map/catalog/solid_decals.h"

// One of the objects that may show a piece of a block, and the sets of decals that it may wear.
class CGameCtnBlockInfoMobil : public CMwNod {
    MW_CLASS(CGameCtnBlockInfoMobil, CMwNod)

    CGameCtnBlockInfoMobil() = default;
    CGameCtnBlockInfoMobil(const CGameCtnBlockInfoMobil& source); // shares the mobil, and copies the decals

    static constexpr u32 kAnyIntensity = 0xFFFFFFFF;
    // Returns the decals of a type and an intensity. An unassigned `typeId` and kAnyIntensity stand for all of them.
    std::vector<CGameCtnSolidDecals*> FindDecals(CMwId typeId, u32 intensity) const;

    void MakeMobilStaticAndReflected(); // if `Mobil` has no file, makes it static, reflected, and able to shadow itself

    CMwNodRef<CSceneMobil> Mobil;
    u32 SolidFrequency = 1;   // weight of this object when one is chosen at random
    u32 NoDecalFrequency = 0; // weight of having no decals when a set is chosen at random
    CFastBuffer<CMwNodRef<CGameCtnSolidDecals>> SolidDecals;
    CMwNodRef<CMwNod> AlternativeNode; // if this is set, files store it instead of `Mobil`
};
