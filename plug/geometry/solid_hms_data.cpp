/*
 * Flattens the visible, light-mapped triangles of a hierarchy into one list of vertices and one of
 * triangles, and builds a tree of boxes over them. Build empties the lists, CollectTree walks down
 * with the location gathered so far, and AddVisual appends what qualifies. The items of the box
 * tree are positions in Triangles, so reordering that list requires a new Build.
 */
#include "plug/geometry/solid_hms_data.h"

#include "plug/geometry/solid.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

// 0.5 gives 32767.5, which rounds to 32768. Clamping comes before the cast, since 1.5 would
// otherwise not fit into 16 bits.
static u16 QuantizeTexCoord(float x) { return u16(std::lrint(ClampReal(x * 65536 - 0.5f, 0, 65535))); }

CPlugSolid_HmsData::CPlugSolid_HmsData(const CPlugSolid& solid) { Build(solid.GetTree()); }

void CPlugSolid_HmsData::Build(const CPlugTree* root)
{
    Vertices.clear();
    Triangles.clear();
    if (root) CollectTree(*root, {});

    std::vector<GmBoxTreeItem> items;
    items.reserve(Triangles.size());
    for (const auto& [plane, indices] : Triangles) {
        const GmVec3 &a = Vertices[indices[0]].Position, &b = Vertices[indices[1]].Position,
                     &c = Vertices[indices[2]].Position;
        items.push_back({ GmBoxAligned().SetMinMax(Min(Min(a, b), c), Max(Max(a, b), c)), u32(items.size()) });
    }
    constexpr u32 kMaxUnsplitItems = 2;
    TriangleTree.Build(items, kMaxUnsplitItems);
}

// `place` is passed by value, so the location of one branch does not leak into its siblings. A
// hidden tree hides its whole branch.
void CPlugSolid_HmsData::CollectTree(const CPlugTree& tree, GmIso4 place)
{
    if (!tree.Flags.IsVisible) return;
    if (tree.Flags.UseLocation) place.MultRight(tree.Location);
    for (const CMwNodRef<CPlugTree>& child : tree.GetChilds()) CollectTree(*child, place);
    if (const auto* const mip = NodAs<CPlugTreeVisualMip>(&tree); mip && !mip->GetLevels().empty())
        CollectTree(*mip->GetLevels()[0], place); // only the finest level of detail counts
    if (tree.Visual && tree.GetShader()) AddVisual(*tree.Visual, place, *tree.GetShader());
}

void CPlugSolid_HmsData::AddVisual(const CPlugVisual& visual, const GmIso4& place, const CPlugShader& shader)
{
    const CPlugBitmapApply* const sampler = shader.GetPreLightGenSampler();
    if (!visual.IsKindOf(ClassIdOf<CPlugVisualIndexedTriangles>) || !sampler) return;
    // The cast turns -1 into a huge number, so the next test rejects it as well.
    const u32 layer = u32(sampler->TexCoordIndex);
    if (layer >= kMaxTexCoordLayers) return;
    const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    const auto uvs = visual.FindVertexData<GmVec2>(TexCoordUsage(layer));
    if (!positions || uvs.Count < positions.Count) return;

    // Indices of a visual count from its own first vertex. After 3 earlier vertices, index 1
    // becomes 4.
    const u32 first = u32(Vertices.size());
    for (u32 i = 0; i < positions.Count; ++i)
        Vertices.push_back(
            { GmVec3(positions[i]).MultIso4(place), QuantizeTexCoord(uvs[i].x), QuantizeTexCoord(uvs[i].y) });

    const std::span<const u16> indices = visual.GetIndexArray();
    // Leftover indices that form no full triangle are skipped: 7 indices give two triangles.
    for (size_t i = 0; i + 3 <= indices.size(); i += 3) {
        const u32 a = first + indices[i], b = first + indices[i + 1], c = first + indices[i + 2];
        Triangles.push_back({ {}, { a, b, c } });
        Triangles.back().Plane.SetFromPoints(Vertices[a].Position, Vertices[b].Position, Vertices[c].Position);
    }
}
