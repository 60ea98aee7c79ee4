// Collects the packer's objects from the trees of a corpus, and prepares their nodes for the way in which they are lit.
#include "hms/item.h"
#include "hms/packer/zone_vpacker.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/load_parameters.h"
#include "system/fid.h"

#include <algorithm>

namespace {

// An empty result stands for no shader, no sampler or an unusable layer. The cast makes a negative
// index a huge number, so the one comparison refuses both ends of the range.
std::optional<u32> GetLightMapLayer(const CPlugShader* shader)
{
    const CPlugBitmapApply* const sampler = shader ? shader->GetPreLightGenSampler() : nullptr;
    if (!sampler || u32(sampler->TexCoordIndex) >= kMaxTexCoordLayers) return {};
    return sampler->TexCoordIndex;
}

// If `shader` was loaded without the sampler of its light map, loads the shader again with this sampler, and returns
// the layer of texture coordinates that the sampler uses.
std::optional<u32> GetSkippedLightMapLayer(const CPlugShader& shader)
{
    const CMwId name("PreLightGen");
    const auto* skip = shader.Fid ? shader.Fid->Parameters.GetParam<SPlugGpuParamSkipSampler>(name.Value) : nullptr;
    if (!skip || !skip->Value) return {};
    CSystemFidParameters parameters;
    parameters.SetParam(SPlugGpuParamSkipSampler(name, false));
    return GetLightMapLayer(ReloadShaderWithParams(shader, parameters).Get());
}

bool IsDrawn(const CPlugTree& node)
{
    return node.Visual && node.GetShader() && !node.GetShader()->VIdFlags.VIdHideAlways;
}

} // namespace

// Walks the trees of one corpus and appends to `m_Packed`. Places are handed down as arguments,
// while `m_Mover` and `m_FixedAncestorLocation` are set and reset during the walk, so a collector
// must finish one walk before it starts another.
class CHmsZoneVPacker::CCollector {
public:
    CCollector(CHmsZoneVPacker& packer, CHmsCorpus& corpus, SPackedCorpus& packed)
        : m_Packer(packer), m_LightMap(packer.GetLightMap()), m_Corpus(corpus), m_Packed(packed)
    {
    }

    void Collect(CPlugTree& node, const GmIso4& parent, SHmsVPackerLodNode* lodNode);

private:
    void AddObject(CPlugTree& node, const GmIso4& parent, const GmIso4& location, SHmsVPackerLodNode* lodNode);
    void AddLodNode(CPlugTreeVisualMip& node, const GmIso4& parent, const GmIso4& location);
    void PrepareFinerLevels(const CPlugTreeVisualMip& node, const GmIso4& location);
    void PrepareNodeLighting(CPlugTree& node, const GmIso4& location);
    void DoWithoutLightMap(CPlugTree& node, const GmIso4& location);
    void CompleteVertices(CPlugVisual3D& visual, const CPlugShader& shader) const;
    void AddMovingNode(CPlugTree& node, const GmIso4& parent);

    CHmsZoneVPacker& m_Packer;
    CHmsVPackerLightMap* const m_LightMap;
    CHmsCorpus& m_Corpus;
    SPackedCorpus& m_Packed;
    // The members are initialized in the order of their declaration, so this one must stay below
    // `m_LightMap` and `m_Corpus`.
    const bool m_IsLightMapped = m_LightMap && m_LightMap->CanLight(m_Corpus);
    const CPlugTree* m_Mover = nullptr; // the topmost node with a FuncTree on the way to the present node
    GmIso4 m_FixedAncestorLocation;
};

void CHmsZoneVPacker::CollectObjects(CHmsCorpus& corpus, SPackedCorpus& packed)
{
    if (CPlugTree* root = corpus.Item->GetTree())
        CCollector(*this, corpus, packed).Collect(*root, corpus.Location, nullptr);
}

// Visits a node, then its levels of detail, then its children. `lodNode` is null outside levels of
// detail; inside them it is handed down, so that the objects know the node they belong to.
void CHmsZoneVPacker::CCollector::Collect(CPlugTree& node, const GmIso4& parent, SHmsVPackerLodNode* lodNode)
{
    // A tree that is packed already, for another item, stays with that item.
    if (!node.Flags.IsVisible || m_Packer.GetKey(&node)) return;
    const GmIso4 location = node.Flags.UseLocation ? GmIso4().SetMult(node.Location, parent) : parent;
    // A mover below another mover is not noted, so the fixed ancestor stays the one above the
    // topmost, and only the node that set `m_Mover` resets it.
    const bool isMover = !m_Mover && node.FuncTree;
    if (isMover) m_Mover = &node, m_FixedAncestorLocation = parent;
    if (IsDrawn(node)) AddObject(node, parent, location, lodNode);
    if (auto* mip = dynamic_cast<CPlugTreeVisualMip*>(&node); mip && !mip->GetLevels().empty()) {
        PrepareFinerLevels(*mip, location);
        // Only an outermost node with two or more levels gets a record of its own. With a single
        // level, or within another node's levels, the coarsest level is collected like a child.
        if (mip->GetLevels().size() > 1 && !lodNode)
            AddLodNode(*mip, parent, location);
        else
            Collect(*mip->GetLevels().back(), location, lodNode);
    }
    for (const CMwNodRef<CPlugTree>& child : node.GetChilds()) Collect(*child, location, lodNode);
    if (isMover) m_Mover = nullptr;
}

void CHmsZoneVPacker::CCollector::AddMovingNode(CPlugTree& node, const GmIso4& parent)
{
    // Without a mover above, the node itself takes its part, as when only its visual is animated.
    // For a mast with a turning hub and a blade below it, the blade is stored with the mast as its
    // fixed ancestor.
    const CPlugTree& mover = m_Mover ? *m_Mover : node;
    m_Packed.MovingNodes.push_back({ &node, mover.GetParent(), m_Mover ? m_FixedAncestorLocation : parent });
}

void CHmsZoneVPacker::CCollector::AddObject(CPlugTree& node, const GmIso4& parent, const GmIso4& location,
                                            SHmsVPackerLodNode* lodNode)
{
    // This must come first, because it can replace the node's shader and add vertex elements, and
    // the record below copies the shader and reads the vertex format.
    PrepareNodeLighting(node, location);
    const CPlugVisual& visual = *node.Visual;
    const std::optional<u32> layer = m_IsLightMapped ? GetLightMapLayer(node.GetShader()) : std::nullopt;
    m_Packed.Objects.push_back({
        .Tree = &node,
        .Visual = node.Visual,
        .Shader = node.GetShader(),
        .Corpus = &m_Corpus,
        .Location = location,
        .ParentLocation = parent,
        .Box = GmBoxAligned(visual.GetBBox()).Transform(location),
        .VertexCount = visual.GetVertexCount(),
        .HasLightMapCoords = layer && VertexElementSize(visual.GetVertexFormat(), TexCoordUsage(*layer)),
        .IsMoving = m_Mover || visual.FuncVisual,
        .LodNode = lodNode,
    });
    // Movement within a level is not listed object by object, because AddLodNode lists the whole
    // node once.
    if (lodNode)
        lodNode->CoarsestBox.AddBox(m_Packed.Objects.back().Box);
    else if (m_Packed.Objects.back().IsMoving)
        AddMovingNode(node, parent);
}

void CHmsZoneVPacker::CCollector::AddLodNode(CPlugTreeVisualMip& node, const GmIso4& parent, const GmIso4& location)
{
    auto lodNode = std::make_unique<SHmsVPackerLodNode>(SHmsVPackerLodNode{ &node, &m_Corpus, location });
    const size_t objectCount = m_Packed.Objects.size();
    Collect(*node.GetLevels().back(), location, lodNode.get());
    // Nothing was added if the level is hidden or packed already. The record can then be dropped,
    // because no object points to it.
    if (m_Packed.Objects.size() == objectCount) return;
    // The box of a tree is in the space of its parent, so `location` would apply the node's own
    // place twice. `CoarsestBox` was filled by AddObject during the walk above.
    lodNode->Box = node.BBox.IsEmpty() ? lodNode->CoarsestBox : GmBoxAligned(node.BBox).Transform(parent);
    const auto moves = [](const CPlugTree* tree) { return bool(tree->FuncTree); };
    // IsMoving is also true if only a tree within one of the levels moves.
    lodNode->IsMoving = m_Mover || std::ranges::any_of(node.GetHierarchy(), moves);
    if (lodNode->IsMoving) AddMovingNode(node, parent);
    m_Packed.LodNodes.push_back(std::move(lodNode));
}

void CHmsZoneVPacker::CCollector::PrepareFinerLevels(const CPlugTreeVisualMip& node, const GmIso4& location)
{
    // The coarsest level is left out because Collect prepares it; with three levels, 0 and 1 are
    // handled here.
    for (size_t level = 0; level + 1 < node.GetLevels().size(); ++level)
        for (CPlugTree* tree : node.GetLevels()[level]->GetHierarchy())
            if (IsDrawn(*tree)) PrepareNodeLighting(*tree, tree->GetLocationToAncestor(&node).MultLeft(location));
}

void CHmsZoneVPacker::CCollector::PrepareNodeLighting(CPlugTree& node, const GmIso4& location)
{
    // The order matters: this step can exchange the shader, and the vertices are then completed
    // for the new one.
    if (!m_IsLightMapped) DoWithoutLightMap(node, location);
    if (auto* visual = dynamic_cast<CPlugVisual3D*>(node.Visual.Get())) CompleteVertices(*visual, *node.GetShader());
    m_Packer.ApplyVertexLitShader(node);
    m_Packer.PrepareVertexLitStreams(node);
}

// The node gets the variant of its shader that does not sample the light map.
void CHmsZoneVPacker::CCollector::DoWithoutLightMap(CPlugTree& node, const GmIso4& location)
{
    const std::optional<u32> sampled = GetLightMapLayer(node.GetShader());
    // The light map also hears of nodes whose shader was loaded without the sampler, although
    // these need no variant.
    if (m_LightMap)
        if (const std::optional<u32> layer = sampled ? sampled : GetSkippedLightMapLayer(*node.GetShader()))
            m_LightMap->OnUnlitNode(node, location, *layer);
    if (!sampled) return;
    const CMwId skipped[] = { CMwId("PreLightGen") };
    if (const auto variant = node.GetShader()->LoadVariantSkippingSamplers(skipped, true)) node.Shader = variant;
}

// Gives the vertices the texture coordinates that `shader` reads, and normals if baked light needs them, even where
// drawing does not.
void CHmsZoneVPacker::CCollector::CompleteVertices(CPlugVisual3D& visual, const CPlugShader& shader) const
{
    visual.AddTexCoordLayersForShader(shader);
    const SShaderCacheEntry* const entry = m_Packer.FindShaderCacheEntry(shader);
    const bool sourceIsLit = entry && m_Packer.GetVertexLighting() != EHmsVertexLighting::None &&
                             entry->Source->GetVertexRequirements() & VertexFormatBit(EPlugVertexUsage::Normal);
    if (sourceIsLit || (m_LightMap && shader.VIdFlags.VIdLightGenP)) visual.SetUseVertexNormal(true);
}
