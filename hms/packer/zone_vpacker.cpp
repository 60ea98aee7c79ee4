// The packer's set-up, and how corpora and lights come into its cells and leave them.
#include "hms/packer/zone_vpacker.h"

#include "hms/item.h"
#include "hms/zone.h"

#include <map>

using EShadowCasters = CHmsZoneVPacker::EShadowCasters;

// Unknown takes the value of the first item, an equal value stays, and a differing one gives Some.
// After that Some remains, since `own` is only All or None: All, None, None gives All, Some, Some.
// Removing an item does not undo this; only Build() counts afresh.
static void CountIn(EShadowCasters& summary, const CHmsItem& item)
{
    const EShadowCasters own = item.Flags.CountShadowTexCasted ? EShadowCasters::All : EShadowCasters::None;
    summary = summary == own || summary == EShadowCasters::Unknown ? own : EShadowCasters::Some;
}

CHmsZoneVPacker::CHmsZoneVPacker(const SHmsVPackerParams& params)
    : GmLooseOctree(params.CellCountExponents, params.GridBox)
{
}

// The light map may outlive the packer, so its receivers and its pointer back to the packer have
// to go first. This walks the corpora of the zone, which must still exist if a light map is set.
CHmsZoneVPacker::~CHmsZoneVPacker() { SetLightMap(nullptr); }

void CHmsZoneVPacker::SetZone(CHmsZone& zone)
{
    // A second call with the same zone must not add another batch item.
    if (m_Zone == &zone) return;
    m_Zone = &zone;
    m_BatchItem = new CHmsItem;
    m_BatchItem->CreateDefaultSolid();
    m_BatchItem->SetIsVisible(false);
    zone.AddItem(*m_BatchItem, {});
}

void CHmsZoneVPacker::SetParams(const SHmsVPackerParams& params)
{
    m_Params = params;
    // The light map is held by `m_LightMap` alone, and SetLightMap() below may refuse the new one.
    m_Params.LightMap = nullptr;
    const float min = m_Params.ColorVertexMin = ClampReal(params.ColorVertexMin, 0, 1);
    const float max = m_Params.ColorVertexMax = ClampReal(params.ColorVertexMax, 0, 1);
    // The range is kept as offset and scale: limits of 0.25 and 0.75 give { 0.25, 0.5 }. It is
    // static, so the packer that was set up last decides for all.
    GlobalVertexColorRange = { min, max - min };
    SetVertexLighting(params.VertexLighting, params.KeepsPlainLightingOnNewDevices);
    // Null leaves the present light map in place; only SetLightMap(nullptr) takes it away.
    if (params.LightMap) SetLightMap(params.LightMap);
}

void CHmsZoneVPacker::SetLightMap(CHmsVPackerLightMap* lightMap)
{
    if (lightMap == m_LightMap.Get() || (lightMap && !lightMap->CanComputeOnDevice(m_Zone))) return;
    // Goes over all static corpora of the zone, not just the packed ones. The new map gets no
    // receivers here: AddCorpus() adds them as corpora are packed.
    if (m_LightMap && m_Zone)
        for (CHmsCorpus* corpus : m_Zone->GetStaticCorpora()) m_LightMap->RemoveReceiver(*corpus);
    // Another packer may have taken over this map in the meantime, and its pointer must stay. This
    // comes before the assignment below, which may release the map.
    if (m_LightMap && m_LightMap->ZoneVPacker == this) m_LightMap->ZoneVPacker = nullptr;
    m_LightMap = lightMap;
    if (m_LightMap) m_LightMap->ZoneVPacker = this;
    ClearPickCaches();
}

void CHmsZoneVPacker::Build(const GmNat3& exponents, const GmBoxAligned* box)
{
    // The hash maps have no fixed order. Sorting by `Order` packs everything in the order in which
    // it came, so the same scenery gives the same cells and batches.
    std::map<u64, SPackedCorpus*> corpora;
    std::map<u64, CHmsCorpusLight*> lights;
    GmBoxAligned around;
    for (auto& [corpus, packed] : m_Corpora) corpora[packed.Order] = &packed;
    for (const auto& [light, packed] : m_Lights) lights[packed.Order] = packed.Light;
    for (const auto& [order, packed] : corpora)
        for (const SHmsVPackerObject& object : packed->Objects) around.AddBox(object.Box);
    // Returns before anything is cleared, so that the old grid and its lights stay intact. Lights
    // alone do not span a grid, as only the boxes of objects count.
    if (!box && around.IsEmpty()) return;

    Clear();
    // AddLight() ignores lights that it already knows, so they have to be forgotten before they
    // are added again. The corpora stay in their map, because `corpora` points into it.
    m_Lights.clear();
    ShadowCasters = ShadowCastersInGrid = EShadowCasters::Unknown;
    GmLooseOctree::Build(exponents, box ? box : &around);
    // Uses the objects that were collected before. AddCorpus() would skip these corpora, and the
    // light map still has them as receivers.
    for (const auto& [order, packed] : corpora) AddCorpusObjects(*packed);
    for (const auto& [order, light] : lights) AddLight(*light);
    ClearPickCaches();
}

// AddLight() enlarges the cells that exist above a light at that time. A coarser cell that is
// created later has to catch up here, or its box would miss the lights further down.
void CHmsZoneVPacker::OnCellCreated(GmOctreeCell& coarseCell)
{
    GmLooseOctree::OnCellCreated(coarseCell);
    DescendFrom(coarseCell.Key, [&](const GmOctreeCell& below) {
        if (&below == &coarseCell) return true;
        const GmBoxAligned& lightInfluenceBox = static_cast<const CHmsVPackerCell&>(below).LightInfluenceBox;
        static_cast<CHmsVPackerCell&>(coarseCell).LightInfluenceBox.AddBox(lightInfluenceBox);
        // A box that is not empty already covers the cells below it, so the walk goes deeper only
        // under empty ones.
        return lightInfluenceBox.IsEmpty();
    });
}

void CHmsZoneVPacker::AddCorpus(CHmsCorpus& corpus)
{
    CHmsItem& item = *corpus.Item;
    if (m_Corpora.contains(&corpus)) return;
    if (item.GetCallback(0)) return item.SetVisionStatic(false);
    // Packs an item only if its flags equal `Ref` in all bits of `Mask`. With Ref 01 and Mask 11,
    // the flags 101 pass, as the differing bit is not in the mask, while 111 do not.
    if ((item.VIdFlags ^ PackedItemFilter.Ref) & PackedItemFilter.Mask) return;

    // Elements of an unordered_map keep their address when it grows, so the cells and
    // `m_MovingCorpora` can point to this one.
    SPackedCorpus& packed = m_Corpora[&corpus];
    packed.Order = m_NextOrder++;
    CollectObjects(corpus, packed);
    if (!packed.MovingNodes.empty()) m_MovingCorpora.emplace_back(&corpus, &packed);
    AddCorpusObjects(packed);
    if (m_LightMap) m_LightMap->AddReceiver(corpus);
    ClearPickCaches();
}

void CHmsZoneVPacker::AddCorpusObjects(SPackedCorpus& packed)
{
    // Also guards the access to the first object below.
    if (packed.Objects.empty()) return;
    // Build() comes here again with nodes that still hold their places in the old grid.
    for (const auto& node : packed.LodNodes) node->OctreeKeys.clear();
    bool isInGrid = true;
    // Insert() has to run for every object, which `&=` ensures and `&&` would not. One object
    // outside of the grid is enough to keep the item out of ShadowCastersInGrid.
    for (SHmsVPackerObject& object : packed.Objects) isInGrid &= Insert(object).Key.IsInGrid();
    // A node is also listed in the cell that fits its whole box, which may differ from the cells
    // of its objects. That cell and those above it grow to contain the box.
    for (const auto& node : packed.LodNodes) {
        CHmsVPackerCell& cell = CellAt(FindSlot(node->Box));
        cell.AddLodNode(*node);
        GrowWithAncestors(cell, node->Box);
    }

    const CHmsItem& item = *packed.Objects[0].Corpus->Item;
    CountIn(ShadowCasters, item);
    if (isInGrid) CountIn(ShadowCastersInGrid, item);
    if (item.Flags.CountShadowTexCasted && item.Groups.CastShadowGrp1)
        for (const SHmsVPackerObject& object : packed.Objects) ShadowCasterBox.AddBox(object.Box);
}

// All objects that belong to the coarsest level of detail of one node go into the same cell.
CHmsVPackerCell& CHmsZoneVPacker::Insert(SHmsVPackerObject& object)
{
    // With a box here, the cell is chosen by it instead of the object's own box.
    const GmBoxAligned* const box = object.LodNode ? &object.LodNode->CoarsestBox : nullptr;
    auto& cell = static_cast<CHmsVPackerCell&>(GmLooseOctree::Insert({ object.Box, object.Tree.Get() }, box));
    if (MarksChangedCells) MarkSubtreeVisible(cell.Key);
    if (object.LodNode) cell.AddLodNode(*object.LodNode);
    // std::bit_cast compiles only if the flags are exactly 16 bits wide.
    PropagateFlags(cell, std::bit_cast<u16>(object.Shader->VIdFlags));
    cell.Pack(object);
    return cell;
}

void CHmsZoneVPacker::RemoveCorpus(CHmsCorpus& corpus)
{
    if (!m_Corpora.contains(&corpus)) return;
    // Comes first, while GetObjects() still finds the corpus.
    if (m_LightMap) m_LightMap->RemoveReceiver(corpus);
    std::erase_if(m_MovingCorpora, [&](const auto& moving) { return moving.first == &corpus; });
    // The extracted element keeps the objects and nodes alive to the end of the function, as cells
    // still point to them.
    const auto removed = m_Corpora.extract(&corpus);
    for (SHmsVPackerObject& object : removed.mapped().Objects) RemoveObject(object);
    // A node may be listed in several cells, and `OctreeKeys` names them. If removing the objects
    // has already deleted such a cell, CellAt() adds it again and DeleteCellIfUnused() drops it.
    for (const auto& node : removed.mapped().LodNodes)
        for (GmOctreeKey place : node->OctreeKeys) {
            std::erase(CellAt(place).LodNodes, node.get());
            DeleteCellIfUnused(place);
        }
    ClearPickCaches();
}

void CHmsZoneVPacker::RemoveObject(SHmsVPackerObject& object)
{
    // The key must be read before Remove(), after which the octree no longer knows the tree.
    const GmOctreeKey place = GetKey(object.Tree.Get());
    if (MarksChangedCells) MarkSubtreeVisible(place);
    CellAt(place).Unpack(object);
    Remove(object.Tree.Get());
}

void CHmsZoneVPacker::SetSolidObjectsVisible(const CHmsItem& item, bool isVisible)
{
    for (const CHmsCorpus* corpus : item.GetCorpora()) {
        const auto found = m_Corpora.find(corpus);
        if (found == m_Corpora.end()) continue;
        for (const auto& node : found->second.LodNodes) node->IsVisible = isVisible;
        for (SHmsVPackerObject& object : found->second.Objects) {
            object.IsVisible = isVisible;
            if (object.Batch) object.Batch->UpdateVisibility();
        }
    }
}

void CHmsZoneVPacker::AddLight(CHmsCorpusLight& light)
{
    const std::optional<GmBoxAligned> box = light.GetInfluenceBox(CHmsCorpusLight::kLargestInUse);
    if (!box || m_Lights.contains(&light)) return;
    GxLight* const description = light.Light->GetMainGxLight();
    const GxLight::EKind kind = description->GetLightKind();
    if (kind != GxLight::Ball && kind != GxLight::Spot) return;

    CHmsVPackerCell& cell = CellAt(FindSlot(*box));
    // Keeps the box and the cell as they are now. RemoveLight() relies on them, so it finds the
    // right cell even if the light has moved since.
    m_Lights[&light] = { m_NextOrder++, &light, *box, cell.Key };
    if (MarksChangedCells) MarkVisibleInBox(*box);
    // The cell gets copies of the position and direction, so a light that moves has to be removed
    // and added again. Spots shine along their negative z axis: without rotation, the direction is
    // (0, 0, -1).
    const GmIso4& location = light.Location;
    if (kind == GxLight::Ball)
        cell.BallLights.push_back({ &light, static_cast<GxLightBall*>(description), location.Transl });
    else
        cell.SpotLights.push_back(
            { &light, static_cast<GxLightSpot*>(description), location.Transl, -location.GetAxisZ() });
    // The box of a cell covers its own lights and those of all cells below it.
    cell.LightInfluenceBox.AddBox(*box);
    for (GmOctreeCell* above : GetAncestors(cell.Key))
        static_cast<CHmsVPackerCell*>(above)->LightInfluenceBox.AddBox(*box);
}

void CHmsZoneVPacker::RemoveLight(const CHmsCorpusLight& light)
{
    const auto removed = m_Lights.extract(&light);
    if (!removed) return;
    const SPackedLight& packed = removed.mapped();
    if (MarksChangedCells) MarkVisibleInBox(packed.InfluenceBox);
    CellAt(packed.Place).RemoveLight(light);
    DeleteCellIfUnused(packed.Place);
}

std::vector<CHmsVPackerCell*> CHmsZoneVPacker::GetCells() const
{
    std::vector<CHmsVPackerCell*> cells;
    for (GmOctreeCell* cell : GetGridCells()) cells.push_back(static_cast<CHmsVPackerCell*>(cell));
    if (GetOutsideCell()) cells.push_back(static_cast<CHmsVPackerCell*>(GetOutsideCell()));
    return cells;
}

// The span is empty for a corpus that is not packed. It points into the packer's own list and must
// not be used after RemoveCorpus().
std::span<const SHmsVPackerObject> CHmsZoneVPacker::GetObjects(const CHmsCorpus& corpus) const
{
    const auto found = m_Corpora.find(&corpus);
    return found == m_Corpora.end() ? std::span<const SHmsVPackerObject>() : found->second.Objects;
}

SHmsVPackerUsageStats CHmsZoneVPacker::GetUsageStats() const
{
    SHmsVPackerUsageStats usage;
    for (const CHmsVPackerCell* cell : GetCells()) {
        (cell->Key.IsInGrid() ? usage.ObjectInside : usage.ObjectOutside) += u32(cell->Objects.size());
        usage.BatchCount += u32(cell->Batches.size());
        for (const auto& batch : cell->Batches) usage.PackedVertexCount += batch->GetVertexCount();
        for (const SHmsVPackerObject* object : cell->SingleObjects) usage.NbUnpackableVSpace += object->NeedsOwnSpace();
    }
    u32 slotCount = 0;
    for (u32 level = 0; level < GetLevelCount(); ++level) {
        // Each level halves the cells along an axis, but never below one, as a zero would wipe out
        // the product. Exponents of 3, 1 and 3 give 8 * 2 * 8 = 128 cells at level 0, 4 * 1 * 4 =
        // 16 at level 1 and 2 * 1 * 2 = 4 at level 2.
        const auto cellsAlong = [&](u32 power) { return std::max(1u << power >> level, 1u); };
        slotCount += cellsAlong(GetCellCountExponents().x) * cellsAlong(GetCellCountExponents().y) *
                     cellsAlong(GetCellCountExponents().z);
    }
    // Gives 0 for an empty grid or a packer without batches, where the division would have no
    // result.
    const auto ratio = [](u32 a, u32 b) { return b ? float(a) / float(b) : 0; };
    usage.PercentCellUsed = 100 * ratio(GetGridCellCount(), slotCount);
    usage.AverageObjectPerCell = ratio(usage.ObjectInside, GetGridCellCount());
    usage.AveragePackPerCell = ratio(usage.BatchCount, GetGridCellCount());
    // In units of 1024 vertices: 3 batches with 6144 vertices in all give 2.
    usage.AverageKVertPerPack = ratio(usage.PackedVertexCount, usage.BatchCount) / 1024;
    usage.PercentObjectOutside = 100 * ratio(usage.ObjectOutside, usage.ObjectInside + usage.ObjectOutside);
    return usage;
}
