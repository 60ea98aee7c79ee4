/*
 * Rebuilds a collection's working zone list and its lookup table by id from the stored
 * CompleteZoneList, and answers zone queries from them. After a read, OnArchiveRead drops the
 * derived state, splits the stored zones into set-aside and active ones, adds generated void
 * frontiers and transition pieces, links the zones and then completes their block models.
 * Generated zones enter ZoneList but not CompleteZoneList. Block models point back at zones, so
 * ReleaseZones has to run before the lists are refilled or the collection goes away.
 */
#include "core/text/text.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"
#include "game/map/terrain/zone_transition.h"
#include "system/paths.h"

#include <algorithm>

constexpr u32 kMaxLevels = 255; // the most levels that a map can have

const CGameCtnCollection::SZonesOfId& CGameCtnCollection::FindZones(CMwId zoneId) const
{
    // Static because the function returns a reference; for an unknown id its empty slots make the
    // Find methods below return null.
    static const SZonesOfId s_None;
    const auto found = m_ZonesOfIds.find(zoneId.Value);
    return found == m_ZonesOfIds.end() ? s_None : found->second;
}

CGameCtnZone* CGameCtnCollection::FindZone(CMwId zoneId) const { return FindZones(zoneId).Zone; }
CGameCtnZoneFlat* CGameCtnCollection::FindFlatZone(CMwId zoneId) const { return FindZones(zoneId).Flat; }
CGameCtnZoneFrontier* CGameCtnCollection::FindFrontierZone(CMwId zoneId) const { return FindZones(zoneId).Frontier; }
CGameCtnZoneTransition* CGameCtnCollection::FindTransitionZone(CMwId zoneId) const
{
    return FindZones(zoneId).Transition;
}

CGameCtnZoneFlat* CGameCtnCollection::FindFlatZoneOrChild(CMwId zoneId) const
{
    CGameCtnZone* const zone = FindZone(zoneId);
    const auto* const frontier = NodAs<CGameCtnZoneFrontier>(zone);
    // A frontier resolves to the flat zone on its child side, and a flat zone to itself; an
    // unknown id gives null.
    return frontier ? FindFlatZone(frontier->ChildZoneId) : NodAs<CGameCtnZoneFlat>(zone);
}

u32 CGameCtnCollection::GetZoneIndex(CMwId zoneId) const
{
    const auto found = std::ranges::find(ZoneList, FindZone(zoneId), &CMwNodRef<CGameCtnZone>::Get);
    // An id that is not found gives 0, which is also the index of the first zone, so callers that
    // must tell the two apart need FindZone.
    return found == ZoneList.end() ? 0 : u32(found - ZoneList.begin());
}

bool CGameCtnCollection::IsVoidFrontierId(CMwId zoneId) const
{
    const auto* const frontier = NodAs<CGameCtnZoneFrontier>(FindZone(zoneId));
    return frontier && frontier->IsFromVoid();
}

bool CGameCtnCollection::IsGroundOnlyZone(const CGameCtnZone* zone) const
{
    if (const auto* const flat = NodAs<CGameCtnZoneFlat>(zone)) return flat->GroundOnly;
    const auto* const frontier = NodAs<CGameCtnZoneFrontier>(zone);
    if (!frontier) return false;
    const CGameCtnZoneFlat* const parent = FindFlatZone(frontier->ParentZoneId);
    const CGameCtnZoneFlat* const child = FindFlatZone(frontier->ChildZoneId);
    // A frontier counts only if it leads from a zone that is not ground-only to one that is: with
    // both sides ground-only the result is false, as it is when either side is not found.
    return parent && child && child->GroundOnly && !parent->GroundOnly;
}

CMwNodRef<CGameCtnBlockInfoClip> CGameCtnCollection::GetClipBlockInfo(CMwId zoneId, bool useDefault) const
{
    const CGameCtnZoneFlat* const zone = FindFlatZoneOrChild(zoneId);
    if (zone && zone->BlockInfoClip) return zone->BlockInfoClip;
    // The fallback covers both an unknown zone and a known zone that has no clip of its own.
    return useDefault && DefaultZone ? DefaultZone->BlockInfoClip : nullptr;
}

void CGameCtnCollection::OnArchiveRead()
{
    ReleaseZones();
    // Null entries go first because the loops below dereference each zone without a check.
    std::erase(CompleteZoneList, CMwNodRef<CGameCtnZone>());
    SetMissingAuthors();
    for (const auto& zone : CompleteZoneList)
        if (zone->IsSetAside)
            SetAsideZoneList.push_back(zone);
        else
            AddZone(*zone);
    // Generated zones come after the stored ones, so a stored zone keeps its slot if ids coincide,
    // and before LinkZones, which sets the links of generated frontiers too.
    AddGeneratedZones();
    LinkZones();
    FinalizeZones();
    MaxZoneHeightChange = 0;
    for (const auto& zone : ZoneList) MaxZoneHeightChange = std::max(MaxZoneHeightChange, zone->GetAbsHeightChange());
    ParticleEmitterModelIds.clear();
    // An entry without a file still adds an empty name, so that each id keeps the same index as
    // its file.
    for (const auto& file : ParticleEmitterModelsFids)
        ParticleEmitterModelIds.emplace_back(file.Fid ? ToLatin1(PathGetFileNameNoExt(file.Fid->FileName)) : "");
}

// Sets the author and the collection of the zones' block models, except for models that have an author.
void CGameCtnCollection::SetMissingAuthors() const
{
    const auto sign = [&](CMwNodRef<CGameCtnBlockInfo> model) {
        // A model that has an author keeps its collection as well, even if it differs from this
        // one.
        if (!model || model->Ident.Author.IsAssigned()) return;
        model->Ident.Author = kMakerId;
        model->Ident.Collection = CollectionId;
    };
    for (const auto& zone : CompleteZoneList) {
        sign(zone->GetBlockInfo());
        const auto* const flat = NodAs<CGameCtnZoneFlat>(zone.Get());
        if (!flat) continue;
        sign(AsBlockInfoUnchecked(flat->BlockInfoClip.Nod()));
        sign(AsBlockInfoUnchecked(flat->BlockInfoRoad.Nod()));
        sign(AsBlockInfoUnchecked(flat->BlockInfoPylon.Nod()));
    }
}

// The first zone of each kind registered under an id wins, while later ones still join ZoneList.
// If a flat zone and then a frontier share an id, Zone and Flat hold the flat zone and Frontier
// holds the frontier.
void CGameCtnCollection::AddZone(CGameCtnZone& zone)
{
    ZoneList.emplace_back(&zone);
    SZonesOfId& zones = m_ZonesOfIds[zone.ZoneId.Value];
    if (!zones.Zone) zones.Zone = &zone;
    if (!zones.Flat) zones.Flat = NodAs<CGameCtnZoneFlat>(&zone);
    if (!zones.Frontier) zones.Frontier = NodAs<CGameCtnZoneFrontier>(&zone);
    if (!zones.Transition) zones.Transition = NodAs<CGameCtnZoneTransition>(&zone);
}

CMwNodRef<CGameCtnZoneFrontier> CGameCtnCollection::CreateVoidFrontier(CMwId flatZoneId) const
{
    const CMwId id = MakeVoidFrontierId(flatZoneId);
    const CMwNodRef<CGameCtnBlockInfoFrontier> model = new CGameCtnBlockInfoFrontier;
    model->Ident = { id, CollectionId, kMakerId };
    model->HasHeightUnits = true;
    const CMwNodRef<CGameCtnZoneFrontier> zone = new CGameCtnZoneFrontier(id, kVoidZoneId, flatZoneId, model, 1, 0, 0);
    // FinalizeZones walks only CompleteZoneList, so a generated zone's model must get its back
    // link here.
    model->ZoneLink = zone.Get();
    return zone;
}

CMwNodRef<CGameCtnZoneTransition> CGameCtnCollection::CreateTransitionSubZone(CGameCtnZoneTransition& model,
                                                                              u32 slot) const
{
    const CGameCtnZoneFrontier* const replacement = FindFrontierZone(model.ReplacementZoneId);
    // An empty result is normal: custom transitions have no pieces, and without the replacement
    // frontier there is no parent zone to build the void frontier id from.
    if (model.TransitionType == EZoneTransitionType::Custom || !replacement) return {};
    const CMwNodRef<CGameCtnZoneTransition> piece = new CGameCtnZoneTransition;
    piece->InitFromModel(model, slot, MakeVoidFrontierId(replacement->ParentZoneId));
    return piece;
}

void CGameCtnCollection::AddGeneratedZones()
{
    // Iterates over a copy because AddZone appends to ZoneList, which would disturb the loop and
    // feed generated zones back into it.
    const CFastBuffer<CMwNodRef<CGameCtnZone>> stored = ZoneList;
    for (const auto& zone : stored) {
        if (zone->IsKindOf(ClassIdOf<CGameCtnZoneFlat>)) {
            const CMwNodRef<CGameCtnZoneFrontier> frontier = CreateVoidFrontier(zone->ZoneId);
            AddZone(*frontier);
            if (zone.Get() == DefaultZone.Get()) DefaultZoneVoidFrontier = frontier;
        }
        auto* const transition = NodAs<CGameCtnZoneTransition>(zone.Get());
        if (!transition || transition->TransitionType == EZoneTransitionType::Custom) continue;
        // Must precede CreateTransitionSubZone, which looks up the replacement frontier by this
        // id.
        transition->UpdateReplacementZoneId();
        transition->SubTransitions.clear();
        const CMwNodRef<CGameCtnBlockInfo> model = transition->GetBlockInfo();
        if (!model) continue;
        const auto& slots = model->VariantBaseGround->MobilSlots;
        // One entry per slot, filled or not, keeps indices equal to slot numbers: with three slots
        // and the second empty, pieces can stand only at 0 and 2.
        transition->SubTransitions.resize(slots.size());
        for (u32 slot = 0; slot < slots.size(); ++slot) {
            if (slots[slot].empty()) continue;
            const CMwNodRef<CGameCtnZoneTransition> piece = CreateTransitionSubZone(*transition, slot);
            if (piece) AddZone(*piece);
            transition->SubTransitions[slot] = piece.Get();
        }
    }
}

void CGameCtnCollection::LinkZones()
{
    for (const auto& zone : ZoneList)
        if (auto* const frontier = NodAs<CGameCtnZoneFrontier>(zone.Get())) {
            frontier->ParentZone = frontier->IsFromVoid() ? nullptr : FindFlatZone(frontier->ParentZoneId);
            frontier->ChildZone = FindFlatZone(frontier->ChildZoneId);
        }
    // A separate loop, so that all frontiers have their parent and child links before the first
    // genealogy is rebuilt, whatever the order in the list.
    for (const auto& zone : ZoneList) {
        auto* const transition = NodAs<CGameCtnZoneTransition>(zone.Get());
        if (transition && transition->TransitionType == EZoneTransitionType::Custom)
            RebuildTransitionGenealogies(*transition);
    }
}

// Tells terrain blocks their zones. If an old file has no cells for the height of a frontier, adds one for each level
// between its two grounds.
void CGameCtnCollection::FinalizeZones()
{
    for (const auto& zone : CompleteZoneList) {
        const CMwNodRef<CGameCtnBlockInfo> model = zone->GetBlockInfo();
        if (!model) continue;
        model->ZoneLink = zone.Get();
        CGameCtnBlockInfoVariantGround& ground = *model->VariantBaseGround;
        if (zone->IsKindOf(ClassIdOf<CGameCtnZoneFrontier>)) {
            const u32 levels = zone->GetAbsHeightChange();
            // Checked before the loop below, so a damaged height cannot add a huge number of
            // cells; 255 passes and 256 throws.
            if (levels > kMaxLevels) throw CClassicBufferException{ 0, u"A zone is higher than any map" };
            bool& hasHeightUnits = static_cast<CGameCtnBlockInfoFrontier&>(*model).HasHeightUnits;
            if (!hasHeightUnits && ground.BlockUnitInfos.size() <= 1) {
                // Starts at 1 because the base cell is at height 0: a model with one cell and a
                // height change of 3 gets cells at 1, 2 and 3, and the zone's Height becomes 4.
                for (u32 y = 1; y <= levels; ++y) ground.AddUnit({ 0, y, 0 });
                ground.UpdateDerived(model->GetKind());
                hasHeightUnits = true;
            }
        }
        // Read after the cells are added, so that Height includes them.
        zone->Height = u32(ground.BlockUnitInfos.size());
    }
}

// Removes what block models know of the collection's zones, because the models may outlive the collection, in articles
// and on maps.
void CGameCtnCollection::ReleaseZones()
{
    std::unordered_set<const CMwNod*> zones;
    // Both lists still hold the zones of the previous read here. They contain no nulls, so a model
    // without a zone link never matches the set.
    for (const auto* list : { &ZoneList, &SetAsideZoneList })
        for (const auto& zone : *list) zones.insert(zone.Get());
    for (const auto& zone : ZoneList) // other code may hold the zone, which must not refer to other zones any more
        if (auto* const transition = NodAs<CGameCtnZoneTransition>(zone.Get()))
            for (const auto& border : transition->Borders) border.Genealogy->ClearZones();
    const auto isOurs = [&](const CMwNod* zone) { return zones.contains(zone); };
    // Goes through all loaded block models, not just this collection's, since terrain in any of
    // them may refer to these zones.
    for (CGameCtnBlockInfo* model : CGameCtnBlockInfo::GetAll()) {
        if (isOurs(model->ZoneLink.Get())) model->ZoneLink = nullptr;
        for (CGameCtnBlockInfoVariantGround* variant : model->GetVariantsGround())
            for (const auto& terrain : variant->AutoTerrains) {
                CGameCtnZoneGenealogy* const column = terrain->Genealogy.Get();
                // One zone of ours, current or stacked, is enough to clear the whole column.
                if (column && (isOurs(column->CurrentZone) || std::ranges::any_of(column->Zones, isOurs)))
                    column->ClearZones();
            }
    }
    // Emptied last, because these references keep the zones alive while the loops above work on
    // them.
    ZoneList.clear();
    SetAsideZoneList.clear();
    // AddZone does not replace a filled slot, so entries left here would hide the zones of the
    // next read.
    m_ZonesOfIds.clear();
}

CGameCtnCollection::~CGameCtnCollection()
{
    ReleaseZones();
    CompleteZoneList.clear();
    DefaultZone = {};
    DefaultZoneVoidFrontier = {};
    // Runs after the collection has dropped its own references, which would otherwise still keep
    // zones and their models in use.
    CGameCtnBlockInfo::ReleaseUnusedCycles();
}
