// The packer's queries: what to draw, which lights reach a place, and what can be picked.
#include "core/gm/gm_color.h"
#include "hms/item.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"

#include <numbers>

// The first record of a tree wins: a later one is dropped even if its place or corpus differs. The
// set makes this test cheap when one output is kept over many queries.
bool CHmsVPackerOutput::AddIfNew(const SRecord& record)
{
    if (!m_Trees.insert(record.Tree).second) return false;
    m_Records.push_back(record);
    return true;
}

void CHmsVPackerOutput::Clear()
{
    // Both must be emptied together, because a tree left in the set would be refused without
    // having a record.
    m_Records.clear();
    m_Trees.clear();
}

// One query's filter, shape and output. The queries fill it by position, so the order of the
// fields must not change. With neither `Box` nor `Cone` set, everything is met.
struct CHmsZoneVPacker::SQuery {
    void ClearOutput()
    {
        Output.Clear();
        if (Bounds) *Bounds = {};
    }

    bool Admits(const CPlugShader* shader) const
    {
        // A mask of 0 admits any shader. With mask 6 and reference 2, flags 3 pass because 3 & 6
        // is 2, while flags 7 give 6 and fail.
        return shader && (!Filter.Mask || (std::bit_cast<u16>(shader->VIdFlags) & Filter.Mask) == Filter.Ref);
    }

    bool AdmitsAnyOf(CPlugTree& tree) const
    {
        return std::ranges::any_of(tree.GetHierarchy(), [this](const auto* node) { return Admits(node->GetShader()); });
    }

    bool Meets(const GmBoxAligned& box, float radiusScale = 1) const
    {
        if (Box) return box.Intersects(*Box);
        // The cone is tested against the sphere around the box: a half diagonal of (2, 3, 6) gives
        // a radius of 7.
        return !Cone || Cone->IntersectsSphere(box.Center, Length(box.HalfDiag) * radiusScale);
    }

    void Offer(const CHmsVPackerOutput::SRecord& record, const GmBoxAligned& box)
    {
        // The order of the tests matters: a tree that the kept output already holds does not widen
        // `Bounds`.
        if (Meets(box) && Output.AddIfNew(record) && Bounds) Bounds->AddBox(box);
    }

    // Adds what the query meets in the cell. Returns false if the query can meet neither the cell nor any cell below
    // it.
    bool CollectCell(const CHmsVPackerCell& cell)
    {
        // The sphere around the cell is scaled by the root of 2, because the spheres around objects in the cell can
        // reach so far.
        if (!cell.Box.IsEmpty() && !Meets(cell.Box, std::numbers::sqrt2_v<float>)) return false;
        // A batch may hold nothing but objects from levels of detail; its count of drawn entries
        // is then 0 and it is passed over.
        for (const auto& batch : cell.Batches)
            if (batch->GetDrawnEntryCount() && Admits(&batch->GetShader()))
                Offer({ &batch->GetTree(), batch->GetLocation(), BatchCorpus, batch->GetDrawnEntryCount() },
                      batch->GetBox());
        // Objects of levels of detail are offered through their node, and moving ones by
        // QueryMovingNodes. The record takes the parent's place, whereas a node with levels gives
        // its own.
        for (const SHmsVPackerObject* object : cell.SingleObjects)
            if (!object->LodNode && !object->IsMoving && Admits(object->Shader.Get()))
                Offer({ object->Tree.Get(), object->ParentLocation, object->Corpus, 0 }, object->Box);
        for (const SHmsVPackerLodNode* node : cell.LodNodes)
            if (!node->IsMoving && AdmitsAnyOf(*node->Tree))
                Offer({ node->Tree.Get(), node->Location, node->Corpus, 0 }, node->Box);
        return true;
    }

    CHmsVPackerOutput& Output;
    SHmsVIdFilter Filter;
    GmBoxAligned* Bounds;
    CHmsCorpus* BatchCorpus;
    const GmBoxAligned* Box = nullptr;
    const GmCone* Cone = nullptr;
};

CHmsCorpus* CHmsZoneVPacker::GetBatchCorpus() const { return m_BatchItem ? m_BatchItem->FindCorpus(m_Zone) : nullptr; }

void CHmsZoneVPacker::QueryAll(CHmsVPackerOutput& output, SHmsVIdFilter filter, GmBoxAligned* bounds)
{
    SQuery query{ output, filter, bounds, GetBatchCorpus() };
    query.ClearOutput();
    for (const CHmsVPackerCell* cell : GetCells()) query.CollectCell(*cell);
    QueryMovingNodes(query);
}

// Adds the moving nodes that the query admits. The nodes are tested at their present place, because they may have left
// their cell.
void CHmsZoneVPacker::QueryMovingNodes(SQuery& query) const
{
    for (const auto& [corpus, packed] : m_MovingCorpora)
        for (const SMovingNode& node : packed->MovingNodes) {
            CPlugTree& tree = *node.Tree;
            const bool hasLevels = tree.IsKindOf(ClassIdOf<CPlugTreeVisualMip>);
            if (!(hasLevels ? query.AdmitsAnyOf(tree) : query.Admits(tree.GetShader()))) continue;
            const GmIso4 parent = node.GetLocation(false), own = node.GetLocation(true);
            // The tree's box may be out of date, because parts of the tree may have moved.
            if (hasLevels && node.FixedAncestor == tree.GetParent()) tree.UpdateBBox();
            // The two cases cross over: a tree's box is in the space of its parent but the record
            // takes the tree's own place, while a visual's box is in the tree's space and the
            // record takes the parent's place.
            if (hasLevels)
                query.Offer({ &tree, own, corpus, 0 }, GmBoxAligned(tree.BBox).Transform(parent));
            else if (tree.Visual)
                query.Offer({ &tree, parent, corpus, 0 }, GmBoxAligned(tree.Visual->GetBBox()).Transform(own));
        }
}

void CHmsZoneVPacker::QueryBox(bool clearsOutput, CHmsVPackerOutput& output, const GmBoxAligned& box,
                               SHmsVIdFilter filter, GmBoxAligned* bounds)
{
    QueryCells({ output, filter, bounds, GetBatchCorpus(), &box }, clearsOutput);
}

void CHmsZoneVPacker::QueryCone(bool clearsOutput, CHmsVPackerOutput& output, const GmCone& cone, SHmsVIdFilter filter,
                                GmBoxAligned* bounds)
{
    QueryCells({ output, filter, bounds, GetBatchCorpus(), nullptr, &cone }, clearsOutput);
}

void CHmsZoneVPacker::QueryCells(SQuery query, bool clearsOutput)
{
    // If the output is kept, `Bounds` is not reset either and goes on growing.
    if (clearsOutput) query.ClearOutput();
    const auto collect = [&](GmOctreeCell& cell) { return query.CollectCell(static_cast<CHmsVPackerCell&>(cell)); };
    Descend(collect);
    if (GetOutsideCell()) collect(*GetOutsideCell());
    QueryMovingNodes(query);
}

void CHmsZoneVPacker::QueryLights(BallLights& balls, SpotLights* spots, const GmBoxAligned& box, u32 flags,
                                  CHmsCorpusLight::ERadius radius) const
{
    // Each bit of `flags` must be set in the light, so 0 accepts all lights. The reach is tested
    // as a box, so a light can pass whose sphere just misses a corner.
    const auto isWanted = [&](const auto& each) {
        const float reach = CHmsCorpusLight::GetRadius(*each.Light, radius);
        return (std::bit_cast<u32>(each.Light->Flags) & flags) == flags &&
               GmBoxAligned{ each.Position, { reach, reach, reach } }.Intersects(box);
    };
    const auto collect = [&](const GmOctreeCell& visited) {
        const auto& cell = static_cast<const CHmsVPackerCell&>(visited);
        // Cells outside the grid and on the top level are refused only if their influence box is
        // empty; otherwise their lights are tested one by one. With 4 levels, 0 to 2 are below the
        // top.
        const bool isBelowTop = cell.Key.IsInGrid() && cell.Key.GetLevel() + 1 < GetLevelCount();
        if (cell.LightInfluenceBox.IsEmpty() || (isBelowTop && !cell.LightInfluenceBox.Intersects(box))) return false;
        std::ranges::copy_if(cell.BallLights, std::back_inserter(balls), isWanted);
        if (spots) std::ranges::copy_if(cell.SpotLights, std::back_inserter(*spots), isWanted);
        return true;
    };
    if (GetOutsideCell()) collect(*GetOutsideCell());
    Descend(collect);
}

namespace {

// `Boxes` and `Records` grow in step, and each box carries the index of its record.
struct SPickListWriter {
    void Add(const CHmsZoneVPacker::SPickRecord& record, GmBoxAligned box)
    {
        // The index is taken before the record is added; the other way round it would be one too
        // high.
        Boxes.push_back({ box.Transform(record.Location), u32(Records.size()) });
        Records.push_back(record);
    }

    // Adds what is visible of a tree. If a tree has levels of detail, only the finest level is added.
    void AddTree(CHmsCorpus* corpus, CPlugTree& tree, GmIso4 location)
    {
        if (!tree.Flags.IsVisible) return;
        if (tree.Flags.UseLocation) location.MultRight(tree.Location);
        if (tree.Visual) Add({ corpus, &tree, location }, tree.Visual->GetBBox());
        if (auto* mip = dynamic_cast<CPlugTreeVisualMip*>(&tree); mip && !mip->GetLevels().empty())
            AddTree(corpus, *mip->GetLevels()[0], location);
        for (const CMwNodRef<CPlugTree>& child : tree.GetChilds()) AddTree(corpus, *child, location);
    }

    void AddCell(const CHmsVPackerCell& cell, CHmsCorpus* batchCorpus)
    {
        for (const auto& batch : cell.Batches) {
            CPlugTree& tree = batch->GetTree();
            const auto& entries = tree.Visual->SubVisuals;
            // Entries past the drawn count belong to levels of detail, whose finest level is
            // listed below instead.
            for (u32 i = 0; i < batch->GetDrawnEntryCount() && i < entries.size(); ++i)
                Add({ batchCorpus, &tree, batch->GetLocation(), i }, entries[i].Box);
        }
        for (const SHmsVPackerObject* object : cell.SingleObjects)
            if (!object->LodNode)
                Add({ object->Corpus, object->Tree.Get(), object->Location }, object->Visual->GetBBox());
        // Several cells can name the same node, but its finest level is listed once.
        for (const SHmsVPackerLodNode* node : cell.LodNodes)
            if (Listed.insert(node).second) AddTree(node->Corpus, *node->Tree->GetLevels()[0], node->Location);
    }

    std::vector<CHmsZoneVPacker::SPickRecord> Records;
    std::vector<GmBoxTreeItem> Boxes;
    std::unordered_set<const SHmsVPackerLodNode*> Listed;
};

} // namespace

void CHmsZoneVPacker::BuildPickList()
{
    // A filled list is kept, so ClearPickCaches must run before a new one can be built.
    if (!m_Zone || !PickList.empty()) return;
    SPickListWriter writer;
    // Objects in the cell outside the grid are left out of picking.
    for (const CHmsVPackerCell* cell : GetCells())
        if (cell->Key.IsInGrid()) writer.AddCell(*cell, GetBatchCorpus());
    PickList = std::move(writer.Records);
    PickTree.Build(writer.Boxes, kMaxUnsplitItems);
}

void CHmsZoneVPacker::BuildSurfaces()
{
    if (m_Zone && m_LightMap && !HasSurfaces()) SetSurfaces(m_Zone->GetStaticCorpora());
}

void CHmsZoneVPacker::ClearPickCaches()
{
    PickList.clear();
    PickTree.Clear();
    SetSurfaces({});
}

// Dark colours are made greyer, because the image stores their hue too coarsely.
bool CHmsZoneVPacker::GetLightMapColorAt(GmColor* color, const GmVec3& point, float maxDistance, GmVec3* position) const
{
    constexpr float kThird = 0.33333334f, kDarkest = 0.0004f;
    GmVec2 uv;
    // On failure `color` is left as it was.
    if (!m_LightMap || !FindNearestSurface(&uv, point, maxDistance, position)) return false;
    const std::optional<u32> texel = m_LightMap->SampleImage(uv);
    if (!texel) return false;
    const float r = SrgbByteToLinear(u8(*texel >> 16)), g = SrgbByteToLinear(u8(*texel >> 8)),
                b = SrgbByteToLinear(u8(*texel));
    const float grey = r * kThird + g * kThird + b * kThird;
    // With a factor of 4, a grey of 0.1 keeps 0.4 of each channel's distance from grey, and from
    // 0.25 on the whole distance is kept.
    const float saturation = ClampReal(CHmsVPackerLightMap::s_SampledSaturation * grey, 0, 1);
    const auto shown = [&](float c) {
        return (grey + saturation * (c - grey) + kDarkest) * CHmsVPackerLightMap::s_SampledBrightness;
    };
    *color = { shown(r), shown(g), shown(b) };
    return true;
}
