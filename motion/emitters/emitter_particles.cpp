/*
 * Holds an emission relative to an object and writes it, moved into the space of the scene, to an
 * emitter of the scene's SMotionParticles. The setters change m_Emission and copy it at once,
 * while m_FollowCommand repeats the copy so that the emitter follows the object. Joining a scene
 * creates the emitter and then starts the command; leaving undoes this in the opposite order. The
 * chunks of all formats fill the same EmitterModel and m_Emission.
 */
#include "motion/emitters/emitter_particles.h"

#include "core/chunk_rows.h"
#include "core/commands/frame_moments.h"
#include "plug/shading/effects/particle_emitter.h"

// clang-format off
MW_CLASS_TABLE(CMotionEmitterParticles) = {
    .ClassId = 0x08058000,
    .Factory = MwNew<CMotionEmitterParticles>,
    .Members = {
        NODE(EmitterModel, CPlugParticleEmitterModel, SET(SetEmitterModel)),
        VALUE(bool, IsActive, GET(GetUnusedSwitch)),
        VALUE(bool, IsEventMode, GET(GetUnusedSwitch)),
        VALUE(bool, UseOwnerLoc, GET(GetUnusedSwitch)),
        FIELD_AS(EmitLoc, m_Emission.Loc, SET(SetLoc)),
        FIELD_AS(EmitHalfSize, m_Emission.HalfSize, SET(SetHalfSize)),
        FIELD_AS(EmitVel, m_Emission.Vel, SET(SetVel)),
        FIELD_AS(EmitIntensity, m_Emission.Intensity, SET(SetIntensity)),
        FIELD_AS(EmitColor, m_Emission.Color, SET(SetColor)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldWithPlace(archive))},
        {0x001, kSaved, STORES(it.EmitterModel, false, true, it.m_Emission)},
        {0x002, kReadOnly, STORES(it.EmitterModel, false, true, it.m_Emission, bool())},
        // In old files, the next chunks have the class id that CMotionEmitterFlock has now.
        {0x0804F000, kReadOnly, RUNS(it.ReadOld(archive, 0))},
        {0x0804F001, kReadOnly, RUNS(it.ReadOld(archive, 1))},
        {0x0804F002, kReadOnly, RUNS(it.ReadOld(archive, 2))},
        {0x0804F003, kReadOnly, STORES(it.EmitterModel, bool(), bool(), OldReals<3>(), it.m_Emission.Intensity,
                                       it.m_Emission.HalfSize, it.m_Emission.Color)},
        {0x0804F004, kReadOnly, RUNS(it.ReadOldWithPlace(archive))},
    },
};
// clang-format on

void SMotionEmission::Archive(CClassicArchive& archive)
{
    // With a version other than 1, no field is read and the members keep their values.
    if (u32 version = 1; CheckChunkVersion(archive, &version) && version == 1)
        DoFields(archive, Loc, HalfSize, Vel, Intensity, Color);
}

CMotionEmitterParticles::CMotionEmitterParticles()
    : m_FollowCommand(new CMwCmdFastCall(MwBind<&CMotionEmitterParticles::CopyEmissionToEmitter>(*this)))
{
    m_FollowCommand->SelectBuffer(kMomentObjects);
}

void CMotionEmitterParticles::ReadOld(CClassicArchive& archive, u32 chunk)
{
    // Each later chunk extends the one before, and values that a chunk lacks keep their defaults.
    // Chunk 2 has 1 + 1 + 3 + 1 + 6 + 1 + 3 + 3 = 19 words.
    DoFields(archive, EmitterModel, bool(), OldReals<3>());
    if (chunk >= 1) DoFields(archive, bool(), OldReals<6>(), m_Emission.Intensity);
    if (chunk >= 2) DoFields(archive, m_Emission.HalfSize, m_Emission.Color);
}

void CMotionEmitterParticles::ReadOldWithPlace(CClassicArchive& archive)
{
    // Of the location, only the translation is stored, so the rotation of Loc stays as it was.
    DoFields(archive, EmitterModel, bool(), bool(), m_Emission.Intensity, m_Emission.Loc.Transl, m_Emission.HalfSize,
             OldReals<6>(), m_Emission.Vel, m_Emission.Color);
}

void CMotionEmitterParticles::OnAddedToScene(SMotionScene& scene)
{
    // SetEmitterModel() calls this function for a motion that is already in the scene. Without the
    // removal, the previous emitter would stay there too.
    OnRemovedFromScene();
    CMotionManaged::OnAddedToScene(scene);
    // GetParticles() finds the scene only after the base class has stored it. The base class does
    // not store it if the motion has no object, and then no emitter is created.
    if (GetParticles() && EmitterModel) m_Emitter = GetParticles()->CreateEmitter(*EmitterModel);
    CopyEmissionToEmitter();
    if (m_Emitter) m_FollowCommand->Start();
}

void CMotionEmitterParticles::CopyEmissionToEmitter()
{
    if (!m_Emitter) return;
    const GmIso4 object = m_Object ? m_Object->GetLocation() : GmIso4();
    *m_Emitter = m_Emission;
    // Each copy starts again from m_Emission, so the transforms do not add up. An emission at {0,
    // 5, 0} on an object at {64, 0, 96} gives {64, 5, 96}. The velocity takes only the 3x3 part,
    // so the place of the object does not change it.
    m_Emitter->Loc.MultLeft(object);
    m_Emitter->Vel.MultMat3(object);
}

void CMotionEmitterParticles::OnRemovedFromScene()
{
    m_FollowCommand->Stop();
    // This must come before the call of the base class, which clears the scene that GetParticles()
    // needs. If the scene is already gone, the emitter is only let go.
    if (m_Emitter && GetParticles()) GetParticles()->DestroyEmitter(*m_Emitter);
    m_Emitter = nullptr;
    CMotionManaged::OnRemovedFromScene();
}

void CMotionEmitterParticles::SetEmitterModel(CPlugParticleEmitterModel* model)
{
    // The former model must live until OnAddedToScene() has removed the emitter that was made from it.
    const CMwNodRef<CPlugParticleEmitterModel> former = std::exchange(EmitterModel, model);
    if (SMotionScene* scene = GetScene()) OnAddedToScene(*scene);
}
