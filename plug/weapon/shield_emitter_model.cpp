/*
 * Holds the material of a shield and keeps the two radii of its shape consistent. The class table
 * sends edits of either radius through its setter, so they obey the same limit as calls from code.
 */
#include "plug/weapon/shield_emitter_model.h"

#include "core/archive.h"
#include "core/gm/gm_angles.h"

// clang-format off
MW_CLASS_TABLE(CPlugShieldEmitterModel) = {
    .ClassId = 0x090CC000,
    .Factory = MwNew<CPlugShieldEmitterModel>,
    .Members = {
        NODE(Material, CPlugMaterial),
        FIELD(SphereRadius, SET(SetSphereRadius)),
        FIELD(CapRadius, SET(SetCapRadius)),
        FIELD(Duration),
        FIELD(AnimFps),
        VALUE(float, HalfAngle, .Access = kRead, GET(GetHalfAngleDeg)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& shield, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodRef(&shield.Material);
        }},
    },
};
// clang-format on

void CPlugShieldEmitterModel::SetSphereRadius(float radius)
{
    SphereRadius = radius;
    // A cap of 3 shrinks to 0.5 when the sphere does; a larger sphere leaves the cap alone.
    CapRadius = std::min(CapRadius, radius);
}

void CPlugShieldEmitterModel::SetCapRadius(float radius)
{
    CapRadius = radius;
    SphereRadius = std::max(SphereRadius, radius);
}

float CPlugShieldEmitterModel::GetHalfAngle() const
{
    // With no sphere there is no ratio to take, and 1 gives 90 degrees. A cap of 1 on a sphere of
    // 2 gives asin(0.5), or 30 degrees.
    return ClampedAsin(SphereRadius == 0 ? 1 : CapRadius / SphereRadius);
}

float CPlugShieldEmitterModel::GetHalfAngleDeg() const { return GetHalfAngle() / kPi * 180; }
