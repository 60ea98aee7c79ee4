/*
 * Gives scene objects their motion and keeps it in step with the scene. SetMotion turns a node
 * into a motion and either replaces the present one or gathers both in a CMotions list; entering
 * and leaving the scene are passed on to whichever motion is set. A motion that was read from an
 * archive is bound to its object separately, in OnArchiveRead. Location and zone are answered
 * through GetSector and GetLocationPtr, either of which may yield null.
 */
#include "scene/objects/object.h"

#include "core/chunk_rows.h"
#include "motion/from_node.h"
#include "scene/scene.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CSceneObject) = {
    .ClassId = 0x0A005000,
    .Members = {
        NODE(Scene, CScene, .Access = kRead),
        ROW(SetLocation, EMwParam::Proc, .Access = kWrite, .Call = CallOf<&Self::PlaceAt>(&Self::PlaceAt),
            .ArgNames = {"Location", "Sector"}),
        NODE(Motion, CMotion, .Target = ClassIdOf<CMwNod>, SET(ReplaceMotion)),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kSaved, STORES(it.Id)},
        {0x002, kReadOnly, STORES(u32())},
        {0x003, kSaved, RUNS(it.ArchiveMotion(archive))},
        {0x004, kReadOnly, STORES(u32())},
    },
};
// clang-format on

void CSceneObject::ArchiveMotion(CClassicArchive& archive)
{
    CMwNodRef<CMotion> motion = Motion;
    // Only the local reference is cleared: a motion that is not archived is written as null, while
    // the object keeps it.
    if (archive.IsWriting && motion && !motion->IsArchived()) motion = nullptr;
    archive.DoNodRef(&motion);
    if (!archive.IsWriting) Motion = std::move(motion);
}

void CSceneObject::OnArchiveRead()
{
    if (!Motion) return;
    Motion->SetSceneObject(this);
    Motion->ApplyPlayState();
}

SSceneLocation CSceneObject::GetSceneLocation() const
{
    CSceneSector* const sector = GetSector();
    const GmIso4* const location = sector ? GetLocationPtr(sector) : nullptr;
    return location ? SSceneLocation{ *location, sector } : SSceneLocation();
}

void CSceneObject::OnAddedToScene()
{
    IsInScene = true;
    if (Motion) Motion->OnAddedToScene(*Scene);
}

static void LeaveScene(CMotion& motion)
{
    motion.OnRemovedFromScene();
    motion.Stop();
}

void CSceneObject::OnRemovedFromScene()
{
    if (Motion) LeaveScene(*Motion);
    IsInScene = false;
}

void CSceneObject::RemoveFromScene()
{
    if (Scene) Scene->RemoveObject(*this);
}

CMotion* CSceneObject::SetMotion(CMwNod* nod, bool keepsPresent)
{
    const CMwNodRef<CMotion> motion = CreateMotionFromNode(this, nod);
    // Setting the present motion again changes nothing; otherwise it would leave the scene and
    // enter it anew, or be put in a list beside itself.
    if (motion == Motion) return motion.Get();
    auto* list = NodAs<CMotions>(Motion.Get());
    if (!keepsPresent || !motion || !Motion || (list && motion->IsKindOf(ClassIdOf<CMotions>))) {
        if (Motion && IsInScene) LeaveScene(*Motion);
        Motion = motion;
    } else {
        if (!list) {
            // The present motion moves into a new list and, being in the scene already, is not
            // told again; only the new motion is, below.
            const CMwNodRef<CMotions> both = new CMotions;
            both->SetSceneObject(this);
            both->AddMotion(Motion.Get());
            Motion = list = both.Get();
        }
        list->AddMotion(motion.Get());
    }
    if (motion && IsInScene) motion->OnAddedToScene(*Scene);
    return motion.Get();
}

CMotion* CSceneObject::GetMotion() const { return Motion.Get(); }
CMotion* CSceneObject::FindMotionById(CMwId id) const { return Motion ? Motion->FindById(id) : nullptr; }

SMotionScene* CSceneObject::GetMotionScene() const { return Scene; }

CHmsZone* CSceneObject::GetZone() const
{
    const CSceneSector* const sector = GetSector();
    return sector ? sector->GetZone() : nullptr;
}

GmIso4 CSceneObject::GetLocation() const
{
    const GmIso4* const location = GetLocationPtr();
    return location ? *location : GmIso4();
}
