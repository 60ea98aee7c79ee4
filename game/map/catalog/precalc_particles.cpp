/*
 * Describes two classes to the class system: the members that can be reached by name, and for the
 * first class the chunk that files hold. The order inside the chunk is the file format and differs
 * from the order of the members, so only the latter may be rearranged. The version starts at 2,
 * and `CollSurf` takes part only from that version on. A failed version check leaves the object's
 * fields as they were.
 */
#include "game/map/catalog/precalc_particles.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnPrecalcPartParams) = {
    .ClassId = 0x0311C000,
    .Factory = MwNew<CGameCtnPrecalcPartParams>,
    .Members = {
        FIELD(EmitLoc),
        FIELD(EmitZoneSize),
        FIELD(EmitCount),
        FIELD(IterCount),
        FIELD(TimeStep),
        FIELD(RandValSeed),
        FIELD(Mass),
        FIELD(FluidFriction),
        FIELD(Restitution),
        FIELD(Friction),
        FIELD(CollGroupFlags),
        FIELD(LeafMotion),
        FIELD(LeafMotionScale),
        FIELD(LeafMotionFreq),
        NODE(CollSurf, CPlugSurfaceGeom),
        FIELD(PhyZoneGravity),
        FIELD(PhyZoneWind),
        NODE(DecalModel, CPlugDecalModel),
        FIELD(DecalSizeBase),
        FIELD(DecalSizeVar),
        FIELD(DecalBoxDepth),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.FluidFriction, it.Mass, it.Friction, it.Restitution, it.CollGroupFlags, it.LeafMotion,
                     it.LeafMotionFreq, it.LeafMotionScale);
            if (version >= 2) DoFields(archive, it.CollSurf);
            DoFields(archive, it.IterCount, it.TimeStep, it.RandValSeed, it.PhyZoneGravity, it.PhyZoneWind,
                     it.DecalModel, it.DecalSizeBase, it.DecalSizeVar, it.DecalBoxDepth))},
    },
};

// This table has no `.Chunks`, so a member added here is not saved until a chunk is added too.
MW_CLASS_TABLE(CGameCtnParticleParam) = {
    .ClassId = 0x03046000,
    .Factory = MwNew<CGameCtnParticleParam>,
    .Members = {
        FIELD(ParticleModelId),
    },
};
// clang-format on
