/*
 * Keeps an object placed relative to a mobil, or to one tree of the mobil's solid.
 * `RefreshCommand` decides between a command that runs `Update` in each frame and a single
 * `Update`, and only `SetIsActive2` and `SetScene` call it. So a link gets its object and mobil
 * first and its scene last. The tree is held by a watched pointer and, for links that are to be
 * saved, also by name, so that `ResolveTree` can find it again.
 */
#include "scene/objects/link.h"

#include "core/chunk_rows.h"
#include "core/commands/frame_moments.h"
#include "hms/item.h"
#include "hms/view/camera.h"
#include "scene/objects/mobil.h"
#include "scene/objects/mobil_ptr.h"
#include "scene/pocs/poc.h"

// clang-format off
MW_CLASS_TABLE(CSceneObjectLink) = {
    .ClassId = 0x0A014000,
    .Factory = MwNew<CSceneObjectLink>,
    .Members = {
        FIELD(IsToSave, SET(SetIsToSave)),
        FIELD(IsFromModel, .Access = kRead),
        FIELD(UseOnlyMobilPosition),
        FIELD(UseOnlyMobilTreePosition),
        FIELD(UseTreeVisibilityForPoc),
        FIELD(RelativeLocation),
        NODE(Object, CSceneObject, SET(SetObject)),
        NODE(Mobil, CSceneMobil, SET(SetMobilMember)),
        FIELD(MobilTreeId, SET(SetMobilTreeId)),
        FIELD(IsActive2, SET(SetIsActive2)),
        VALUE(bool, IsDynamic, .Access = kRead, GET(GetIsDynamic)),
    },
    .Chunks = {
        {0x0A00F000, kReadOnly, STORES(it.Object, it.RelativeLocation, it.IsActive2)},
        {0x0A00F001, kReadOnly, STORES(std::array<float, 6>(), bool())},
        {0x0A00F002, kReadOnly, STORES(bool())},
        {0x000, kReadOnly, STORES(it.Object, it.RelativeLocation, bool())},
        {0x001, kSaved, RUNS(it.ArchiveObjectAndPlace(archive))},
        {0x002, kSaved, STORES(it.MobilTreeId, it.UseOnlyMobilPosition, it.UseOnlyMobilTreePosition)},
        {0x003, kSaved, STORES(it.m_Unused)},
    },
};
// clang-format on

CSceneObjectLink::CSceneObjectLink() : m_UpdateCmd(new CMwCmdFastCall(MwBind<&CSceneObjectLink::Update>(*this)))
{
    m_UpdateCmd->SelectBuffer(kMomentLinks);
}

// The command is bound to this link and may be held elsewhere, so it must not run once the link is
// gone.
CSceneObjectLink::~CSceneObjectLink() { m_UpdateCmd->Stop(); }

void CSceneObjectLink::ArchiveObjectAndPlace(CClassicArchive& archive)
{
    // Counts only on writing. On reading, the next line replaces it by the stored flag, which
    // tells which kind of reference follows.
    bool isMobil = Object && Object->IsKindOf(ClassIdOf<CSceneMobil>);
    DoFields(archive, isMobil);
    if (isMobil) {
        CMwNodRef<CSceneMobil> mobil;
        if (archive.IsWriting) mobil.SetNod(Object.Nod());
        DoMobilPtr(archive, &mobil, false);
        Object.SetNod(mobil.Nod());
    } else
        archive.DoNodRef(&Object);
    DoFields(archive, RelativeLocation, IsActive2);
}

// Sets `Object` if the link has no mobil. Otherwise does nothing: the link must first be removed from its mobil.
void CSceneObjectLink::SetObject(CMwNod* object)
{
    if (!Mobil) Object.SetNod(object);
}

void CSceneObjectLink::SetMobil(CSceneMobil* mobil)
{
    // The tree belongs to the former mobil. `MobilTreeId` stays, so `ResolveTree` can find a tree
    // of that name in the new one.
    SetTree(nullptr);
    Mobil = mobil;
}

// Sets the mobil, after the link and its object have left the former one.
void CSceneObjectLink::SetMobilMember(CSceneMobil* mobil)
{
    // `RemoveLink` takes the link out of the mobil's list, which may hold the last reference to
    // it.
    const auto held = Hold(this);
    if (Mobil && Mobil.Get() != mobil) Mobil->RemoveLink(*this);
    SetMobil(mobil);
}

void CSceneObjectLink::SetIsToSave(bool isToSave)
{
    IsToSave = isToSave;
    // Sets the same tree again, so that its name is stored if the link is now to be saved.
    SetTree(m_Tree.Get());
}

void CSceneObjectLink::SetTree(CPlugTree* tree)
{
    m_Tree.SetNod(tree);
    if (tree && IsToSave) MobilTreeId = tree->Name;
}

void CSceneObjectLink::SetMobilTreeId(CMwId id)
{
    // Without a mobil only the name is kept. With one, a name that is not found leaves the link
    // without a tree.
    MobilTreeId = id;
    CPlugTree* const root = Mobil ? Mobil->GetTree() : nullptr;
    if (Mobil) SetTree(root ? root->FindById(id) : nullptr);
}

bool CSceneObjectLink::IsTreeInMobil() const
{
    // The tree may still exist but no longer be part of the mobil's solid, so a pointer that is
    // set is not enough.
    const CPlugTree* const root = Mobil ? Mobil->GetTree() : nullptr;
    return m_Tree && root && root->IsAncestorOrSelfOf(*m_Tree);
}

CPlugTree* CSceneObjectLink::ResolveTree()
{
    if (IsTreeInMobil()) return m_Tree.Get();
    if (!IsToSave || !Mobil || !MobilTreeId.IsAssigned()) return nullptr;
    CPlugTree* const root = Mobil->GetTree();
    CPlugTree* const tree = root ? root->FindById(MobilTreeId) : nullptr;
    // Keeps the tree that was found, so that the next call needs no search by name.
    if (tree) SetTree(tree);
    return tree;
}

void CSceneObjectLink::SetIsActive2(bool isActive)
{
    IsActive2 = isActive;
    RefreshCommand();
}

void CSceneObjectLink::SetScene(CScene* scene)
{
    m_Scene = scene;
    RefreshCommand();
}

bool CSceneObjectLink::IsTreeMoving() const
{
    // A function on a parent moves the tree too, so the whole path to the root counts.
    for (const CPlugTree* tree = m_Tree.Get(); tree; tree = tree->GetParent())
        if (tree->FuncTree) return true;
    return false;
}

// Places the object of a link that is active in a scene: in each frame, or only once if neither its mobil nor its tree
// ever moves.
void CSceneObjectLink::RefreshCommand()
{
    const bool isNeeded = m_Scene && IsActive2 && Mobil;
    if (isNeeded && (!Mobil->Item->Flags.IsVisionStatic || IsTreeMoving())) return m_UpdateCmd->Start();
    m_UpdateCmd->Stop();
    if (isNeeded) Update();
}

void CSceneObjectLink::Update()
{
    const GmIso4* const location = Mobil ? Mobil->Item->GetLocation() : nullptr;
    if (!Object || !location) return;
    GmIso4 base;
    if (UseOnlyMobilPosition)
        base.Transl = location->Transl;
    else
        base = *location;

    bool isVisible = true;
    if (CPlugTree* const tree = ResolveTree()) {
        GmIso4 inMobil = tree->GetLocationToAncestor();
        if (UseOnlyMobilTreePosition) static_cast<GmMat3&>(inMobil) = {};
        base.MultRight(inMobil);
        // One hidden tree on the path to the root hides the object, but trees of lights count as
        // visible whatever their flag says.
        for (const CPlugTree* each = tree; each && isVisible; each = each->GetParent())
            isVisible = each->Flags.IsVisible || each->IsKindOf(ClassIdOf<CPlugTreeLight>);
    }
    // Goes from the mobil to the tree to the object. Without rotations, a mobil at x = 10, a tree
    // at 2 and a relative x of 1 give 13. The copy keeps `RelativeLocation` itself unchanged.
    Object->SetLocation(GmIso4(RelativeLocation).MultLeft(base), nullptr);
    Object->SetVelocity(*Mobil->Item->GetVelocity());
    if (auto* const poc = NodAs<CScenePoc>(Object.Get()); poc && UseTreeVisibilityForPoc && m_Tree)
        poc->SetIsActive(isVisible);
}

void CSceneObjectLink::GetCameraDesc(SHmsCameraDesc* viewFromObject) const
{
    if (Object && Object->GetSector()) viewFromObject->Location = Object->GetLocation();
    viewFromObject->Fov = 70;
    viewFromObject->DofFocusZ = 20;
    viewFromObject->DofLensSize = 0.02f;
}

// Called when the tree that the link follows is deleted. Removes the link from its mobil if the link is to be saved,
// and the mobil has no other tree of that name.
void CSceneObjectLink::OnTreeEnds(CMwNod*)
{
    if (!IsToSave || ResolveTree()) return;
    MobilTreeId = {};
    // May release the last reference to this link, so nothing may follow it.
    if (Mobil) Mobil->RemoveLink(*this);
}
