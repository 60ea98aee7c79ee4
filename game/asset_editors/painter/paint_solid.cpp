/*
 * Links the model and its flat copy through texture coordinates. BuildPaintSolid picks the visible
 * trees whose shader uses the painted bitmap and turns their texture coordinates into positions,
 * so that drawing the copy fills the matching texels. FindPaintedUv goes the other way for a
 * single point, from the surface to the bitmap. Trees are recognised by the bitmap in their
 * samplers, so ReplaceTreeBitmap changes which trees the other functions find.
 */
#include "game/asset_editors/painter/paint_solid.h"

#include "core/text/format.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

static CPlugBitmapApply* FindSamplerOf(const CPlugTree& tree, const CPlugBitmap& bitmap)
{
    const CPlugShader* const shader = tree.GetShader();
    if (!shader) return nullptr;
    const auto found =
        std::ranges::find(shader->BitmapApply, &bitmap, [](const auto& sampler) { return sampler->Bitmap.Get(); });
    return found == shader->BitmapApply.end() ? nullptr : found->Get();
}

// Layer 0 must exist even if the sampler asks for another. A negative index counts as 0, and a
// layer that the visual lacks falls back to 0: index 2 on a visual with layers 0 and 1 gives 0.
s32 FindTexCoordLayer(const CPlugTree& tree, const CPlugBitmap& painted)
{
    const CPlugBitmapApply* const sampler = FindSamplerOf(tree, painted);
    const CPlugVisual* const visual = tree.Visual.Get();
    if (!sampler || !visual || !visual->FindVertexData<GmVec2>(TexCoordUsage(0))) return -1;
    const s32 layer = std::max(sampler->TexCoordIndex, 0);
    return visual->FindVertexData<GmVec2>(TexCoordUsage(u32(layer))) ? layer : 0;
}

std::optional<GmVec2> FindPaintedUv(CPlugTree& tree, const CPlugBitmap& painted, GmVec3 point, GmVec3 normal)
{
    const s32 layer = FindTexCoordLayer(tree, painted);
    auto* const visual = NodAs<CPlugVisual3D>(tree.Visual.Get());
    if (layer < 0 || !visual) return {};
    // Point and normal go from the space of the model into that of the tree, where the vertices of
    // the visual are.
    const GmIso4 location = tree.GetLocationToAncestor();
    point.InverseTransform(location);
    normal.MultMat3Transposed(location);
    // The ray starts slightly above the surface and runs against the normal. Starting on the
    // surface itself, it could miss the triangle through rounding.
    constexpr float kAbove = 0.01f;
    const auto hit = visual->RayIntersect({ .Origin = point + normal * kAbove, .Direction = -normal });
    if (!hit) return {};
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(u32(layer)));
    const auto [a, b, c] = hit->Vertices;
    // Weighs the corners by the place of the hit in the triangle: U = 0.25 and V = 0.5 give
    // weights of 0.25 for a, 0.25 for b and 0.5 for c.
    return uvs[a] * (1 - hit->U - hit->V) + uvs[b] * hit->U + uvs[c] * hit->V;
}

// A tree is hidden as soon as one of its ancestors is, even if its own flag says visible.
static bool IsShown(const CPlugTree& tree)
{
    return tree.Flags.IsVisible && (!tree.GetParent() || IsShown(*tree.GetParent()));
}

// The tree must have passed FindTexCoordLayer, because the visual and its layer 0 are used here
// without a check. Normals and positions may be missing.
static CMwNodRef<CPlugVisual> SpreadOut(const CPlugTree& tree, const SPlugImgLayout& texture)
{
    const CPlugVisual& source = *tree.Visual;
    const auto positions = source.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    const auto normals = source.FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    const auto uvs = source.FindVertexData<GmVec2>(TexCoordUsage(0));
    const GmIso4 location = tree.GetLocationToAncestor();

    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->SetVertexCount(uvs.Count);
    visual->AddTexCoordLayer();
    visual->AddTexCoordLayer(1);
    const auto onTexture = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    const auto onModel = visual->FindVertexData<GmVec3>(TexCoordUsage(1));
    for (u32 i = 0; i < uvs.Count; ++i) {
        const GmVec2 uv = onTexture[i] = uvs[i];
        SPlugVisual3DVertex& vertex = visual->GetVertexArray()[i];
        // Maps 0 to 1 on the texture to 1 to -1 on the picture, moved by half a texel so that the
        // middles of texels meet. With a width of 512, u = 0.5 / 512, the middle of the first
        // texel, lands exactly on 1.
        vertex.Pos = { 1 - 2 * (uv.x - 0.5f / float(texture.Width)), 1 - 2 * (uv.y - 0.5f / float(texture.Height)), 0 };
        if (normals) vertex.Normal = GmVec3(normals[i]).MultMat3(location);
        vertex.Color = { 0, 0, 1, 1 };
        if (positions) onModel[i] = GmVec3(positions[i]).MultIso4(location);
    }
    std::vector<u16> room;
    const std::span<const u16> triangles = source.GetTriangles(room);
    visual->GetIndices().assign(triangles.begin(), triangles.end());
    visual->ComputeBBox();
    return visual.Get();
}

static void MakePickable(CPlugTree* tree)
{
    // An ancestor that is already pickable ends the climb, because those above it were marked
    // together with it. This holds because BuildPaintSolid clears the flags of the whole model
    // first.
    for (; tree && !tree->Flags.IsPickable; tree = tree->GetParent()) tree->Flags.IsPickable = true;
}

CMwNodRef<CPlugSolid> BuildPaintSolid(CPlugTree& model, const CPlugBitmap& painted)
{
    const CMwNodRef<CPlugTree> root = new CPlugTree;
    const std::vector<CPlugTree*> trees = model.GetHierarchy();
    for (CPlugTree* const tree : trees) tree->Flags.IsPickable = false;
    u32 count = 0;
    for (CPlugTree* const tree : trees) {
        if (!tree->GetShader()) continue;
        tree->Flags.IsPickableVisual = IsShown(*tree) && FindTexCoordLayer(*tree, painted) >= 0;
        if (!tree->Flags.IsPickableVisual) continue;
        MakePickable(tree);
        ++count;
        // The count includes trees that have names, so a nameless tree that is the third painted
        // one becomes PaintTree3. The copy gets the same name as its tree.
        if (!tree->Name.IsAssigned()) tree->Name = CMwId(Format("PaintTree%u", count));
        CPlugTree* const copy = new CPlugTree;
        copy->Name = tree->Name;
        copy->Visual = SpreadOut(*tree, painted.Image->Layout());
        // The copies hang directly below the root, because SetChildShaders does not go deeper.
        root->AddChild(copy);
    }
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(root.Get());
    return solid;
}

// The two bitmaps must differ: the inner loop goes on until `former` is no longer found, as one
// shader may use it in several samplers.
void ReplaceTreeBitmap(CPlugTree& tree, const CPlugBitmap& former, CPlugBitmap& now)
{
    for (CPlugTree* const each : tree.GetHierarchy())
        while (CPlugBitmapApply* const sampler = FindSamplerOf(*each, former)) {
            sampler->Bitmap = &now;
            each->GetShader()->MarkChanged();
        }
}

void SetChildShaders(CPlugTree& tree, CPlugShader* shader)
{
    for (const auto& child : tree.GetChilds()) child->Shader = shader;
}
