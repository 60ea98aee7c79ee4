/*
 * Keeps a mobil and a list of emitters in step with a scene. CMotionManaged calls AddManaged and
 * RemoveManaged when an emitter joins or leaves. The manager passes this on to the scene's
 * SMotionLeaves, where each emitter is registered under the manager's mobil. The mobil itself is
 * in the scene only while the manager is active and has a zone.
 */
#include "motion/emitters/emitter_leaves.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "hms/zone.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CMotionManagerLeaves) = {
    .ClassId = 0x0804D000,
    .Factory = MwNew<CMotionManagerLeaves>,
    .Members = {
        NODE(MobilLeaves, CSceneMobilLeaves, .Access = kRead, SET(SetMobilLeaves)),
        FIELD(IsActive, SET(SetIsActive)),
    },
    // The chunk has the class id of CMotionEmitterLeaves, because files have always stored it so.
    .Chunks = {{0x0804C000, kSaved, STORES(it.MobilLeaves)}},
};

MW_CLASS_TABLE(CMotionEmitterLeaves) = {
    .ClassId = 0x0804C000,
    .Factory = MwNew<CMotionEmitterLeaves>,
    .Members = {
        NODE(ManagerModel, CMotionManagerLeaves, SET(SetManagerModel)),
        FIELD(Pos),
        FIELD(Radius),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& emitter, CClassicArchive& archive) {
            DoFields(archive, emitter.ManagerModel, emitter.Pos);
            // Chunk 0 stores one number for all three axes: a stored 4 gives Radius {4, 4, 4}.
            emitter.Radius = GmVec3{1, 1, 1} * ReadField<float>(archive);
        }},
        {0x001, kSaved, STORES(it.ManagerModel, it.Pos, it.Radius)},
    },
};
// clang-format on

CMotionManagerLeaves::CMotionManagerLeaves()
{
    MobilLeaves.SetNod(CreateNodByClassId(ClassIdOf<CSceneMobilLeaves>));
    CMotionManagerLeaves::OnArchiveRead();
}

void CMotionManagerLeaves::OnArchiveRead()
{
    if (MobilLeaves) MobilLeaves.Nod()->SetIdName("ManagerLeaves");
}

void CMotionManagerLeaves::AddManaged(CMotionManaged& motion)
{
    auto* const emitter = NodAs<CMotionEmitterLeaves>(&motion);
    if (!emitter) return;
    m_Emitters.push_back(emitter);
    // Without a scene or a mobil, the emitter is only listed. SetMobilLeaves() registers the
    // listed emitters later.
    if (SMotionLeaves* leaves = GetLeaves()) leaves->AddEmitter(*MobilLeaves.Nod(), *emitter);
}

void CMotionManagerLeaves::RemoveManaged(CMotionManaged& motion)
{
    SMotionLeaves* const leaves = GetLeaves();
    // The erase comes first, so the list shrinks even if there is no SMotionLeaves. An emitter
    // that was not listed is not passed on. The cast holds because AddManaged() lists nothing but
    // CMotionEmitterLeaves.
    if (std::erase(m_Emitters, &motion) && leaves)
        leaves->RemoveEmitter(*MobilLeaves.Nod(), static_cast<CMotionEmitterLeaves&>(motion));
}

CHmsZone* CMotionManagerLeaves::GetZone() const { return m_Zone.Get(); }

void CMotionManagerLeaves::SetZone(CHmsZone* zone)
{
    m_Zone = zone;
    AddOrRemoveMobil();
}

void CMotionManagerLeaves::SetIsActive(bool isActive)
{
    IsActive = isActive;
    AddOrRemoveMobil();
}

void CMotionManagerLeaves::AddOrRemoveMobil()
{
    if (!HasMobilAndScene()) return;
    if (IsActive && m_Zone)
        Scene->AddManagerObject(*MobilLeaves.Nod());
    else
        Scene->RemoveManagerObject(*MobilLeaves.Nod());
}

// The new mobil replaces the old one in the scene, and gets its emitters.
void CMotionManagerLeaves::SetMobilLeaves(CMwNod* mobil)
{
    // RemoveManaged() erases from m_Emitters, so the loops need a copy.
    const std::vector<CMotionEmitterLeaves*> emitters = m_Emitters;
    for (CMotionEmitterLeaves* emitter : emitters) RemoveManaged(*emitter);
    // The emitters and the old mobil must leave while MobilLeaves still refers to that mobil,
    // because both removals name it.
    if (HasMobilAndScene()) Scene->RemoveManagerObject(*MobilLeaves.Nod());
    MobilLeaves.SetNod(mobil);
    AddOrRemoveMobil();
    for (CMotionEmitterLeaves* emitter : emitters) AddManaged(*emitter);
}

void CMotionEmitterLeaves::SetManagerModel(CMotionManagerLeaves* model)
{
    ManagerModel = model;
    // OnAddedToScene() leaves the former manager before it looks for the new one. With a null
    // model, the emitter therefore ends up without a manager.
    if (SMotionScene* scene = GetScene()) OnAddedToScene(*scene);
}
