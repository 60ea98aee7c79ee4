#include "plug/geometry/sprite_tree.h"

#include "plug/engine.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"

namespace {

constexpr u32 kQuadVertexCount = 4, kFrameVertexCount = 16, kFrameIndexCount = 54, kMaxVertexCount = 0x10000;

CMwNodRef<CPlug> MakeShader(CPlugBitmap* bitmap)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0)->Name = CMwId("Diffuse");
    shader->SetVertexColor(CPlugShaderGeneric::CopyVertex);
    shader->SetShadowRecvGroups(0);
    shader->RenderFlags.ProjectorReceiver = false;
    shader->RenderFlags2.GeomExpand = 1; // "None": the renderer adds no corners, because the visual has them all
    shader->SetBlend(kBlendAlpha);
    return shader.Get();
}

// Returns the source if it is a shader or a material, and a new shader if it is an image or a bitmap. Otherwise returns
// null.
CMwNodRef<CPlug> GetShading(CMwNod* source)
{
    if (auto* const image = dynamic_cast<CPlugFileImg*>(source)) {
        CPlugBitmap* const bitmap = new CPlugBitmap;
        bitmap->SetImage(image);
        bitmap->TexAddressU = bitmap->TexAddressV = EPlugTexAddress::Clamp;
        return MakeShader(bitmap);
    }
    if (auto* const bitmap = dynamic_cast<CPlugBitmap*>(source)) return MakeShader(bitmap);
    if (auto* const shader = dynamic_cast<CPlugShader*>(source)) return shader;
    return dynamic_cast<CPlugMaterial*>(source);
}

GmRect GetTextureRect(const SPlugSprite& sprite)
{
    const GmRect& whole = sprite.Texture;
    if (sprite.Columns == 0 || sprite.Rows == 0) return whole;
    const float width = whole.GetSize().x / float(sprite.Columns), height = whole.GetSize().y / float(sprite.Rows);
    const float u = whole.XMin + width * float(sprite.Cell % sprite.Columns);
    const float v = whole.YMin + height * float(sprite.Cell / sprite.Columns);
    const GmVec2 margin = sprite.CellExtension;
    return { u - margin.x, v - margin.y, u + width + margin.x, v + height + margin.y };
}

// Returns the tree's visual, resized so that `slot` is its last slot, with `vertexCount` vertices in each slot. If the
// tree has no visual of the kind V, it gets a new one.
template <class V> V& PrepareVisual(CPlugTree& tree, u32 slot, u32 vertexCount)
{
    if (!dynamic_cast<V*>(tree.Visual.Get())) tree.Visual = new V;
    V& visual = static_cast<V&>(*tree.Visual);
    visual.SetVertexCount((slot + 1) * vertexCount);
    if (visual.GetTexCoordLayerCount() == 0) visual.AddTexCoordLayer();
    return visual;
}

// Sets the texture coordinates of a vertex in all layers, for shaders that lay several textures over each other.
// `share` runs from 0 to 1 across the rectangle.
void SetTexCoords(CPlugVisual& visual, u32 vertex, const GmRect& rect, GmVec2 share)
{
    for (u32 layer = 0; layer < visual.GetTexCoordLayerCount(); ++layer)
        if (const auto uvs = visual.FindVertexData<GmVec2>(TexCoordUsage(layer)))
            uvs[vertex] = { rect.XMin + rect.GetSize().x * share.x, rect.YMin + rect.GetSize().y * share.y };
}

void BuildQuad(CPlugTree& tree, const SPlugSprite& sprite)
{
    auto& visual = PrepareVisual<CPlugVisualQuads2D>(tree, sprite.SlotInVisual, kQuadVertexCount);
    visual.SetQuad(sprite.SlotInVisual, { sprite.Position.x, sprite.Position.y }, sprite.GetSize(), sprite.Color,
                   sprite.Skew);
    // The left side of the picture, at 0, is shown on the left of the screen, which is +x.
    constexpr GmVec2 kShares[] = { { 0, 0 }, { 0, 1 }, { 1, 0 }, { 1, 1 } };
    for (u32 i = 0; i < kQuadVertexCount; ++i)
        SetTexCoords(visual, sprite.SlotInVisual * kQuadVertexCount + i, GetTextureRect(sprite), kShares[i]);
}

// Where the four lines that bound the three parts of a frame lie along one axis. Places are measured from the middle of
// the frame. Shares are the places in the picture, from 0 to 1.
struct SFrameLines {
    SFrameLines(float size, float borderSize, u32 textureBordersPercent)
    {
        // A frame too small for its borders shows only their outer part.
        const float shown = size < 2 * borderSize ? size / (2 * borderSize) : 1;
        const float middle = float(100 - std::min(textureBordersPercent, 100u)) / 100;
        const float half = size / 2, inner = half - std::min(half, borderSize);
        const float innerShare = shown * middle / 2 + (1 - shown) / 2;
        Places = { -half, -inner, inner, half };
        Shares = { 0, 0.5f - innerShare, 0.5f + innerShare, 1 };
    }
    std::array<float, 4> Places, Shares;
};

void BuildFrame(CPlugTree& tree, const SPlugSprite& sprite)
{
    auto& visual = PrepareVisual<CPlugVisualIndexedTriangles>(tree, sprite.SlotInVisual, kFrameVertexCount);
    const SFrameLines x(sprite.GetSize().x, sprite.BorderSize.x, sprite.TextureBordersPercentX);
    const SFrameLines y(sprite.GetSize().y, sprite.BorderSize.y, sprite.TextureBordersPercentY);
    visual.GetIndices().resize((sprite.SlotInVisual + 1) * kFrameIndexCount);
    u16* index = &visual.GetIndices()[sprite.SlotInVisual * kFrameIndexCount];
    for (u32 row = 0; row < 4; ++row)
        for (u32 column = 0; column < 4; ++column) {
            const u32 vertex = sprite.SlotInVisual * kFrameVertexCount + 4 * row + column;
            const GmVec3 position = sprite.Position + GmVec3{ x.Places[column], y.Places[row], 0 };
            visual.GetVertexArray()[vertex] = { position, { 0, 0, 1 }, sprite.Color };
            SetTexCoords(visual, vertex, GetTextureRect(sprite), { x.Shares[column], y.Shares[row] });
            if (row == 3 || column == 3) continue;
            for (u32 step : { 0, 4, 5, 0, 5, 1 }) *index++ = u16(vertex + step);
        }
    visual.MarkChanged();
    visual.MarkIndexationChanged();
}

} // namespace

GmVec2 SPlugSprite::GetSize() const
{
    const auto spelt = [](float size) { return size == kDefaultSize ? 0.1f : size; };
    return { spelt(Size.x), spelt(Size.y) };
}

bool BuildSpriteTree(CMwNodRef<CPlugTree>* tree, CMwNod* source, const SPlugSprite& sprite)
{
    const CMwNodRef<CPlug> shading = GetShading(source ? source : CPlugEngine::GetDefaultSpritePicture());
    if (!shading) {
        *tree = new CPlugTree;
        (*tree)->Flags.IsVisible = false;
        return false;
    }
    if (!*tree) *tree = new CPlugTree;
    CPlugTree& shown = **tree;
    if (!shown.Visual) shown.Flags.IsVisible = true; // the tree may have been hidden, because it had no picture
    if (sprite.CustomVisual) {
        shown.SetVisualAndShading(*sprite.CustomVisual, *shading);
        return true;
    }
    const bool isFrame = sprite.TextureBordersPercentX != 0 || sprite.TextureBordersPercentY != 0;
    if (sprite.SlotInVisual >= kMaxVertexCount / (isFrame ? kFrameVertexCount : kQuadVertexCount)) return false;
    isFrame ? BuildFrame(shown, sprite) : BuildQuad(shown, sprite);
    shown.SetVisualAndShading(*shown.Visual, *shading);
    shown.Visual->SetIsGeometryStatic(sprite.IsStatic);
    shown.Visual->SetIsIndexationStatic(sprite.IsStatic);
    shown.Visual->ComputeBBox();
    return true;
}
