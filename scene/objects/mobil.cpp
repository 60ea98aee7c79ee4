/*
 * Implements a scene object whose shape is a solid held by an item of the scene graph, and the
 * links that hang other objects on it. Calls about shape, place and shadows go on to the item.
 * `AttachLinkedObject` and `RemoveLink` keep the entry in `Links`, the link's mobil and the
 * object's `Carrier` in step. Linked objects enter and leave the scene with the mobil. Until the
 * item has a solid, `m_PlaceWithoutSolid` stands in for its place in a zone.
 */
#include "scene/objects/mobil.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "hms/item.h"
#include "hms/packer/zone_vpacker.h"
#include "motion/motion.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/objects/link.h"
#include "scene/scene.h"
#include "scene/sector.h"
#include "system/archive_nod.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneMobil) = {
    .ClassId = 0x0A011000,
    .Factory = MwNew<CSceneMobil>,
    .Members = {
        NODE(Model, CSceneMobil, .Access = kRead),
        VALUE(bool, IsVisible, GET(GetIsVisible), SET(SetIsVisible)),
        VALUE(bool, PlayerType, .Access = kRead, GET(GetPlayerType)),
        VALUE(CHmsItem*, Item, .Access = kRead, GET(GetItem)),
        VALUE(CPlugSolid*, Solid, GET(GetSolid), SET(SetSolid)),
        VALUE(CMwNod*, SolidModel, GET(GetSolidModel), SET(SetSolidModel)),
        ACTION(Show),
        ACTION(Hide),
        VALUE(CSceneObject*, LinkedObject, .Access = kHidden, GET(GetNoObject)),
        NODE(Links, CSceneObjectLink, .Access = kRead | kRemove, SUB(RemoveLinkByHand)),
        NODE(MotionSolid, CMotion, .Access = kRead),
        VALUE(u32, CastedShadows, GET(GetShadowTextureCount), SET(SetShadowTextureCount)),
        VALUE(bool, SelfShadow, GET(GetSelfShadow), SET(SetSelfShadow)),
        ROW(SolidObjectsRefresh, EMwParam::Action, .Access = kWrite,
            .Call = ActionOf<&Self::RebuildSolidObjects>(&Self::RebuildSolidObjects)),
        ACTION(LinkForceUpdateAll),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly},
        {0x003, kSaved, RUNS(it.ArchiveLinks(archive, true))},
        {0x004, kReadOnly, STORES(OldNod())},
        {0x005, kSaved, RUNS(it.ArchiveItem(archive)), [](const Self& it) { return it.IsItemSaved(); }},
        {0x006, kReadOnly, STORES(OldNod())},
    },
};
// clang-format on

CSceneMobil::CSceneMobil() : Item(new CHmsItem) { Item->SceneMobil = this; }

CSceneMobil::~CSceneMobil()
{
    // Links and the item may be held elsewhere and outlive the mobil, so both must forget it.
    for (const CMwNodRef<CSceneObjectLink>& link : Links) link->SetMobil(nullptr);
    Item->SceneMobil = nullptr;
}

void CSceneMobil::OnCreate() { Item->OnCreate(); }

void CSceneMobil::ArchiveItem(CClassicArchive& archive)
{
    Item->Archive(archive);
    // The solid is already in the item, so `CSceneMobil::SetSolid` skips the exchange and only
    // rebuilds what the solid asks for. Overrides also learn of the solid this way.
    if (!archive.IsWriting && GetSolid()) SetSolid(GetSolid());
}

// Reads or writes the links that are to be saved. With `ofModelMobil`, these are the links that a copy has from its
// model, or all links of a mobil that is no copy. Otherwise they are the links that a copy got later.
void CSceneMobil::ArchiveLinks(CClassicArchive& archive, bool ofModelMobil)
{
    CFastBuffer<CMwNodRef<CSceneObjectLink>> links;
    // If a copy has two links from its model and got one later, a call with `ofModelMobil` saves
    // the two, and a call without it saves the one.
    for (const CMwNodRef<CSceneObjectLink>& link : Links)
        if (link->GetIsToSave() && (link->IsFromModel == ofModelMobil || (ofModelMobil && !Model)))
            links.push_back(link);
    archive.DoUnversionedNodList(&links);
    if (archive.IsWriting) return;
    for (const CMwNodRef<CSceneObjectLink>& link : links) {
        // A link is dropped if its object is missing, or if attaching it would make the mobil
        // carry itself.
        if (!link || !link->Object || !AttachLinkedObject(*link->Object, link.Get())) continue;
        link->IsFromModel = ofModelMobil;
    }
}

CHmsItem* CSceneMobil::GetItem() const { return Item.Get(); }
CPlugSolid* CSceneMobil::GetSolid() const { return Item->GetSolid(); }
CPlugTree* CSceneMobil::GetTree() const { return Item->GetTree(); }

void CSceneMobil::SetSolid(CPlugSolid* solid)
{
    // Keeps the new solid alive until the item holds it.
    CMwNodRef<CPlugSolid> invisible;
    if (!solid) {
        invisible = solid = new CPlugSolid;
        solid->SetTree(new CPlugTree);
        solid->GetTree()->Flags.IsVisible = false;
    }
    if (solid != GetSolid()) {
        // The solid differs from the mobil's own, so an item here is another one. The mobil then
        // stays as it is.
        if (solid->Item) return;
        // Must be asked before the item gets the solid, because afterwards there is always one.
        const bool isFirst = !GetSolid();
        Item->SetSolid(solid);
        // A mobil that came into the scene without a solid has only a remembered place. Its item
        // joins the zone there now.
        if (isFirst && IsInScene && m_PlaceWithoutSolid.Sector)
            m_PlaceWithoutSolid.Sector->GetZone()->AddItem(*Item, m_PlaceWithoutSolid.Location);
        else if (!isFirst && GetMotion())
            GetMotion()->RebindScene();
    }
    // Also runs if the solid is the same as before, which `ArchiveItem` relies on.
    RebuildSolidObjects();
}

CPlugSolid& CSceneMobil::GetOrCreateSolid()
{
    // `SetTree` creates the solid if there is none, so the reference below is valid.
    if (!GetSolid()) SetTree(new CPlugTree);
    return *GetSolid();
}

void CSceneMobil::SetTree(CPlugTree* tree)
{
    if (GetSolid()) return GetSolid()->SetTree(tree);
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    // the solid gets its tree first, because the zone looks at the tree when the mobil gets the solid
    solid->SetTree(tree);
    // Avoids the overrides of SetSolid: that of a control would take this solid for one that a designer has drawn.
    CSceneMobil::SetSolid(solid.Get());
}

void CSceneMobil::AddTree(CPlugTree* tree) { GetOrCreateSolid().AddChildTree(tree); }

CPlugTree& CSceneMobil::FindOrCreateTree(CMwId name)
{
    CPlugTree* tree = GetTree() ? GetTree()->FindById(name) : nullptr;
    if (tree) return *tree;
    tree = new CPlugTree;
    tree->Name = name;
    AddTree(tree);
    return *tree;
}

CMwNod* CSceneMobil::GetSolidModel() const
{
    CPlugSolid* const solid = GetSolid();
    return solid && solid->Model ? solid->Model.Get() : solid;
}

void CSceneMobil::SetSolidModel(CMwNod* model)
{
    const CMwNodRef<CPlugSolid> solid = CPlugSolid::CreateFromModel(model);
    // A model that gives no solid changes nothing. A null model is passed on, because `SetSolid`
    // takes null as a wish for an invisible solid.
    if (solid || !model) SetSolid(solid.Get());
}

bool CSceneMobil::GetIsVisible() const
{
    const CPlugTree* const tree = GetTree();
    return tree && tree->Flags.IsVisible;
}

void CSceneMobil::SetIsVisible(bool isVisible)
{
    CPlugTree* const tree = GetTree();
    if (!tree || tree->Flags.IsVisible == isVisible) return;
    tree->Flags.IsVisible = isVisible;
    const CHmsZone* const zone = GetZone();
    // The zone's vertex packer is told separately about static items, as the flag of the tree
    // alone does not reach it.
    if (Item->Flags.IsVisionStatic && zone && zone->GetVertexPacker())
        zone->GetVertexPacker()->SetSolidObjectsVisible(*Item, isVisible);
}

bool CSceneMobil::IsAnimated() const
{
    return (GetMotion() && GetMotion()->IsPlaying()) || (MotionSolid && MotionSolid->IsPlaying());
}

u32 CSceneMobil::GetShadowTextureCount() const { return Item->Flags.CountShadowTexCasted; }
void CSceneMobil::SetShadowTextureCount(u32 castShadowCount)
{
    // The item takes both shadow settings at once, so each of the two setters passes on the
    // present value of the other.
    Item->SetShadowTexCast(castShadowCount, Item->Flags.CanSelfShadow);
}
bool CSceneMobil::GetSelfShadow() const { return Item->Flags.CanSelfShadow; }
void CSceneMobil::SetSelfShadow(bool isOn) { Item->SetShadowTexCast(Item->Flags.CountShadowTexCasted, isOn); }

CSceneSector* CSceneMobil::GetSector() const
{
    // An item that is in no zone has no corpora. `GetSceneLocation` then falls back to the
    // remembered place.
    return Item->GetCorpora().empty() ? nullptr : CSceneSector::OfZone(*Item->GetCorpora()[0]->Zone);
}

const GmIso4* CSceneMobil::GetLocationPtr(const CSceneSector* sector) const
{
    return Item->GetLocation(sector ? sector->GetZone() : nullptr);
}

SSceneLocation CSceneMobil::GetSceneLocation() const
{
    return GetSector() ? CSceneObject::GetSceneLocation() : m_PlaceWithoutSolid;
}

void CSceneMobil::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    if (!IsInScene) return;
    // The remembered place belongs to one sector, so a location meant for another sector goes to
    // the item only.
    if (!sector || sector == m_PlaceWithoutSolid.Sector) m_PlaceWithoutSolid.Location = location;
    Item->SetLocation(location, sector ? sector->GetZone() : nullptr);
}

void CSceneMobil::GetBBox(GmBoxAligned* box) const
{
    // Without a tree, `box` keeps what the caller put in it.
    if (const CPlugTree* tree = GetTree()) *box = tree->BBox;
}

void CSceneMobil::AddToSector(CSceneSector& sector, const GmIso4& location)
{
    // Stored even if the item has a solid. If it has none, `SetSolid` later uses this place to add
    // the item to the zone.
    m_PlaceWithoutSolid = { location, &sector };
    sector.GetZone()->AddItem(*Item, location);
}

void CSceneMobil::RemoveFromSector(CSceneSector& sector) { sector.GetZone()->RemoveItem(*Item); }

void CSceneMobil::OnAddedToScene()
{
    CSceneObject::OnAddedToScene();
    const auto links = Links; // a copy, in case an object that comes into the scene changes `Links`
    for (const CMwNodRef<CSceneObjectLink>& link : links) AddLinkedObjectToScene(*link);
    BuildSolidObjects();
}

void CSceneMobil::OnRemovedFromScene()
{
    CSceneObject::OnRemovedFromScene();
    m_PlaceWithoutSolid = {};
    // Comes before the copy of `Links` is made, so that the loop below does not meet links that
    // are removed here.
    RemoveAutoLinks();
    const auto links = Links;
    for (const CMwNodRef<CSceneObjectLink>& link : links) {
        // Stops the link's command before its object leaves. The link stays in `Links`, so the
        // object comes back with the mobil. `Scene` is still needed here, so the base call above
        // must leave it set.
        link->SetScene(nullptr);
        if (link->Object) Scene->RemoveObject(*link->Object);
    }
}

void CSceneMobil::AddLinkedObjectToScene(CSceneObjectLink& link)
{
    if (!link.Object) return;
    // An object can be in one scene only, so it first leaves another one.
    if (link.Object->Scene != Scene) link.Object->RemoveFromScene();
    Scene->AddObject(*link.Object, GetSceneLocation());
    // Comes last, because it may run `Update` at once. That moves the object from the mobil's
    // place to its own, and a linked mobil ignores `SetLocation` until it is in a scene.
    link.SetScene(Scene);
}

CSceneObjectLink* CSceneMobil::AttachLinkedObject(CSceneObject& object, CSceneObjectLink* given)
{
    // `RemoveLink` below may release the last other reference to the given link.
    const CMwNodRef<CSceneObjectLink> link = given;
    // Walks up from this mobil through its carriers. If A carries B, attaching A to B finds A on
    // the way up and is refused.
    for (const CSceneMobil* carrier = this; carrier; carrier = carrier->Carrier.Get()) {
        if (carrier != &object) continue;
        if (&object != this) Log("[Scene] Two mobils cannot hang on each other.");
        return nullptr;
    }
    // Removing the old link may release the last other reference to the object.
    const CMwNodRef<CSceneObject> held = &object;
    if (CSceneMobil* carrier = object.Carrier.Get()) {
        const auto present = std::ranges::find(carrier->Links, held, [](const auto& each) { return each->Object; });
        // The object already hangs on this mobil and no other link was given, so its link stays as
        // it is.
        if (carrier == this && !link) return present->Get();
        carrier->RemoveLink(u32(present - carrier->Links.begin()));
    }
    // `added` refers to the link itself and not to its slot in `Links`, so it stays valid if the
    // list grows later.
    CSceneObjectLink& added = *Links.emplace_back(link ? link : CMwNodRef(new CSceneObjectLink));
    // A new link works at once. A given link keeps its own `IsActive2`, which may come from a
    // file.
    if (!link) added.SetIsActive2(true);
    added.Object = &object;
    added.SetMobil(this);
    object.Carrier = this;
    // Needs the link's object and mobil, so both are set before.
    if (IsInScene) AddLinkedObjectToScene(added);
    return &added;
}

void CSceneMobil::RemoveLink(u32 index)
{
    if (index >= Links.size()) return;
    // Keeps the link alive after it is erased from `Links`, for the steps below.
    const CMwNodRef<CSceneObjectLink> link = Links[index];
    Links.erase(Links.begin() + index);
    link->SetScene(nullptr);
    link->SetMobil(nullptr);
    if (!link->Object) return;
    link->Object->Carrier = nullptr;
    // The link lets go of an object that is in a scene, and `object` keeps it alive while it
    // leaves. Outside a scene, the link keeps its object.
    if (const CMwNodRef<CSceneObject> object = link->Object; object->Scene) {
        link->Object = nullptr;
        object->RemoveFromScene();
    }
}

void CSceneMobil::RemoveLink(CSceneObjectLink& link)
{
    // A link that is not in the list gives the index `Links.size()`, for example 3 of 3, which the
    // other overload ignores.
    RemoveLink(u32(std::ranges::find(Links, &link, &CMwNodRef<CSceneObjectLink>::Get) - Links.begin()));
}

// Removes a link, but not one to a light that the solid asks for.
void CSceneMobil::RemoveLinkByHand(u32 index)
{
    if (index < Links.size() && !(Links[index]->Object && Links[index]->Object->IsFromSolid)) RemoveLink(index);
}

u32 CSceneMobil::FindLinkByObjectId(CMwId id) const
{
    for (u32 i = 0; i < Links.size(); ++i)
        if (Links[i]->Object && Links[i]->Object->Id == id) return i;
    return kNoPlace;
}

void CSceneMobil::LinkForceUpdateAll()
{
    // Also places objects whose links have no running command, such as those on scenery that does
    // not move.
    for (const CMwNodRef<CSceneObjectLink>& link : Links) link->Update();
}

void CSceneMobil::CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const
{
    CPlugSolid* const solid = GetSolid();
    // A mobil of a derived class may change the meshes of its solid. So the mobil and its copies share no meshes,
    // unless the solid has a `Model`.
    const bool isScenery = GetClassId() == ClassIdOf<CSceneMobil>;
    if (!solid || !(solid->Model || isScenery)) return;
    CPlugSolid& model = solid->Model ? *solid->Model : *solid;
    // Without a skin, copies share the whole `model`. With a skin, they share it only if it has a file of its own,
    // because this file was loaded with the skin. Otherwise, copies share only the meshes of `model`. The rest is
    // copied, so that the copies get the materials of the skin.
    if (model.Fid || CSystemFidParameters::GetCurrent().IsDefault()) return sharedWithCopies.push_back(&model);
    if (!model.GetTree()) return;
    for (const CPlugTree* tree : model.GetTree()->GetHierarchy())
        if (tree->Visual) sharedWithCopies.push_back(tree->Visual.Get());
}

CMwNodRef<CSceneMobil> CSceneMobil::Duplicate(CFileBudget* budget)
{
    std::vector<CMwNod*> shared;
    CollectReferencedNods(shared);
    // Copies by writing the mobil and reading it back. The nodes in `shared` are referred to
    // instead of copied.
    const CMwNodRef<CSceneMobil> copy = CloneNodViaArchive(*this, shared, budget);
    // From now on `ArchiveLinks` tells links of the model from links that the copy gets later.
    if (copy) copy->Model = this;
    return copy;
}

void CSceneMobil::ArchiveState(CClassicArchive& archive)
{
    constexpr u32 kNoClass = 0xFFFFFFFF;
    u32 version = 2;
    if (!CheckChunkVersion(archive, &version)) return;
    if (version >= 2 && archive.IsWriting) {
        // Goes from the mobil's own class up to `CSceneMobil`, which is left out because its state
        // follows below. Each class with a state stores its id, its version and its data.
        for (const CMwClassInfo* info = &GetClassInfo(); info->ClassId != ClassIdOf<CSceneMobil>; info = info->Base) {
            u32 classId = info->ClassId, ofClass = GetStateVersion(classId);
            if (ofClass == 0) continue;
            archive.DoNat32Hex(&classId);
            archive.DoNat32(&ofClass);
            // A class that gives a version must also accept its id in `ArchiveClassState`. The
            // result is not looked at here, but reading fails if it is false.
            ArchiveClassState(archive, classId, ofClass);
        }
        u32 end = kNoClass;
        // Marks the end of the list, so a reader needs no count of the classes.
        archive.DoNat32Hex(&end);
    } else if (version >= 2)
        for (u32 classId = 0;;) {
            archive.DoNat32Hex(&classId);
            if (classId == kNoClass) break;
            u32 ofClass = 0;
            archive.DoNat32(&ofClass);
            // A class that the mobil does not know ends the reading, because the length of its
            // data is not stored and it cannot be skipped.
            if (!ArchiveClassState(archive, RemapLegacyClassId(classId), ofClass))
                archive.ThrowCorrupted("The stored state belongs to an object of another class");
        }
    // Version 0 holds only this id, version 1 adds the links, and version 2 puts the states of the
    // classes before both.
    DoFields(archive, Id);
    if (version >= 1) ArchiveLinks(archive, false);
}
