#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/physics/surface_geom.h"

// Settings for particles that leave decals where they have fallen: how many there are, how they move, and which decal
// each leaves. No code here uses these settings.
class CGameCtnPrecalcPartParams : public CMwNod {
    MW_CLASS(CGameCtnPrecalcPartParams, CMwNod)

    const GmSurf* GetCollSurfShape() const { return CollSurf ? CollSurf->Surf.get() : nullptr; }

    // Files do not store the next three values.
    GmIso4 EmitLoc;
    GmVec3 EmitZoneSize{ 1, 1, 1 };
    u32 EmitCount = 100;

    u32 IterCount = 500;
    float TimeStep = 0.01f;
    u32 RandValSeed = 15000;
    float Mass = 1, FluidFriction = 0.5f, Restitution = 0.2f, Friction = 0.8f;
    u32 CollGroupFlags = 8;
    bool LeafMotion = true;
    float LeafMotionScale = 1, LeafMotionFreq = 10;
    CMwNodRef<CPlugSurfaceGeom> CollSurf;
    GmVec3 PhyZoneWind{ 0, 0, 2 }, PhyZoneGravity{ 0, -4, 0 };
    CMwNodRef<CPlugDecalModel> DecalModel;
    float DecalSizeBase = 0.3f, DecalSizeVar = 0.1f, DecalBoxDepth = 0.05f;
};

// Names a model of particles. No file stores the name.
class CGameCtnParticleParam : public CMwNod {
    MW_CLASS(CGameCtnParticleParam, CMwNod)

    CMwId ParticleModelId;
};
