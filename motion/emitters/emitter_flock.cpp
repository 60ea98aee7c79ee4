/*
 * Keeps an emitter registered with the scene's flocks while it is in a scene, and passes on
 * changes of its parameters. Where GetFlocks() returns null, these steps are skipped.
 */
#include "motion/emitters/emitter_flock.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CMotionEmitterFlock) = {
    .ClassId = 0x0804F000,
    .Factory = MwNew<CMotionEmitterFlock>,
    .Members = {
        NODE(FlockModel, CPlugFlockModel),
        FIELD(Radius),
        FIELD(Power),
        FIELD(SpawnCount),
        FIELD(IsRepulsor),
        FIELD(IsLandingArea),
        ACTION(UpdateParams),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(2, it.ArchiveParams(archive, version))},
        {0x001, kSaved, VERSIONED(1, archive.DoNodRef(&it.FlockModel))},
    },
};
// clang-format on

void CMotionEmitterFlock::ArchiveParams(CClassicArchive& archive, u32 version)
{
    // The order is that of the stored data, and IsLandingArea follows last because version 1 ends
    // before it.
    DoFields(archive, Radius, Power, SpawnCount, IsRepulsor);
    if (version >= 2)
        DoFields(archive, IsLandingArea);
    else // older files have no IsLandingArea: birds landed where some were released, unless they were repelled there
        IsLandingArea = !IsRepulsor && SpawnCount != 0;
}

void CMotionEmitterFlock::OnAddedToScene(SMotionScene& scene)
{
    // Leaves the former scene first, so that adding twice does not register the emitter twice.
    OnRemovedFromScene();
    CMotionManaged::OnAddedToScene(scene);
    if (SMotionFlocks* flocks = GetFlocks()) flocks->AddEmitter(*this);
}

void CMotionEmitterFlock::OnRemovedFromScene()
{
    // Done before the base class handles the removal, the reverse of the order when adding.
    if (SMotionFlocks* flocks = GetFlocks()) flocks->RemoveEmitter(*this);
    CMotionManaged::OnRemovedFromScene();
}

void CMotionEmitterFlock::UpdateParams()
{
    if (SMotionFlocks* flocks = GetFlocks()) flocks->UpdateEmitter(*this);
}
