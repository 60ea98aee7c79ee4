/*
 * Lays out a line by reading one character at a time from the text state, placing its glyph at a
 * pen and collecting quads before the tree is touched. Until then x grows in the direction of
 * writing; it is negated only for geometry and link areas. All entry points end in BuildText, and
 * measuring is the same walk without a node.
 */
#include "plug/font/font.h"

#include "plug/font/url_links.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_2d.h"

#include <cfloat>

MW_CLASS_TABLE(CPlugFont) = {
    .ClassId = 0x0904D000,
};

namespace {

constexpr std::string_view kGlyphsName = "FontGlyphs";
constexpr float kShadowOffset = 1.f / 16; // as a share of the font's height
// Its minimum lies above its maximum, so it contains no point.
constexpr GmRect kNoArea = { FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX };

// A character as it is drawn, with x in the direction of writing.
struct SQuad {
    GmRect Rect, Texture;
    GmVec4 Color;
};

// Negation swaps the edges: a span from 1 to 3 becomes -3 to -1, and XMin stays the smaller one.
GmRect Mirrored(const GmRect& rect) { return { -rect.XMax, rect.YMin, -rect.XMin, rect.YMax }; }

// Cuts off the part of the quad that lies beyond `maxWidth`, unless `maxWidth` is 0. Returns false if nothing is left.
bool Cut(SQuad& quad, float maxWidth)
{
    GmRect& rect = quad.Rect;
    if (!(maxWidth > 0) || rect.XMax <= maxWidth) return true;
    if (rect.XMin >= maxWidth) return false;
    // The texture is cut by the same share as the quad, so the letter is not squeezed. This has to
    // happen while XMax still has its old value. A quad from 2 to 3 cut at 2.5 keeps half of its
    // texture.
    quad.Texture.XMax = std::lerp(quad.Texture.XMin, quad.Texture.XMax, (maxWidth - rect.XMin) / rect.GetSize().x);
    rect.XMax = maxWidth;
    return true;
}

SQuad ShadowOf(SQuad quad, float offset)
{
    quad.Rect.Map({ { 1, 1 }, { offset, -offset } });
    quad.Color = { 0, 0, 0, quad.Color.w };
    return quad;
}

CMwNodRef<CPlugVisualQuads2D> NewVisual(std::span<const SQuad> quads, bool isDynamic)
{
    const CMwNodRef<CPlugVisualQuads2D> visual = new CPlugVisualQuads2D;
    visual->SetIsGeometryStatic(!isDynamic);
    visual->SetUseVertexColor(true);
    visual->SetQuadCount(u32(quads.size()));
    visual->AddTexCoordLayer();
    const auto texCoords = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    for (u32 i = 0; i < quads.size(); ++i) {
        const auto& [rect, texture, color] = quads[i];
        // Mirroring moves the centre but leaves the size as it is.
        visual->SetQuad(i, Mirrored(rect).GetCenter(), rect.GetSize(), color);
        // Corners run (min, min), (min, max), (max, min), (max, max) and must match the order of
        // SetQuad. The texture's XMax belongs to the end of the letter, which is the smaller x
        // after mirroring.
        for (u32 corner = 0; corner < 4; ++corner)
            texCoords[4 * i + corner] = { corner & 2 ? texture.XMax : texture.XMin,
                                          corner & 1 ? texture.YMax : texture.YMin };
    }
    visual->ComputeBBox();
    return visual;
}

void AddGlyphs(CPlugTree& node, std::span<const SQuad> quads, CPlugShader* shader, bool isDynamic)
{
    constexpr size_t kMaxQuadCount = 0x10000 / 4; // 16-bit indices cannot name the corners of more quads
    for (size_t first = 0; first < quads.size(); first += kMaxQuadCount) {
        const auto visual = NewVisual(quads.subspan(first, std::min(kMaxQuadCount, quads.size() - first)), isDynamic);
        CPlugTree* const child = new CPlugTree;
        child->Name = CMwId(kGlyphsName);
        child->Flags.IsRooted = false;
        child->SetVisual(visual.Get(), shader);
        child->UpdateOnlyThisBBox();
        node.AddChild(child);
    }
}

} // namespace

void CPlugFont::ClearText(CPlugTree& node)
{
    // The loop runs over a copy of the list, because DeleteChild changes the original.
    for (const CMwNodRef<CPlugTree>& child : CFastBuffer<CMwNodRef<CPlugTree>>(node.GetChilds()))
        if (!child->IsRooted() && child->Name == CMwId(kGlyphsName)) node.DeleteChild(child.Get());
}

float CPlugFont::BuildText(CPlugTree* node, std::u16string_view text, const SLineOptions& line,
                           SPlugFontTextState& state) const
{
    const GmVec2 scale = { line.Size.Height * line.Size.RatioXY, line.Size.Height };
    std::vector<SQuad> quads;
    float pen = 0;
    char16_t previous = 0;
    while (const std::optional<char16_t> character = state.ReadCharacter(text)) {
        const std::optional<SGlyph> glyph = FindGlyph(*character);
        if (!glyph) continue;
        // A character without a glyph never becomes `previous`, so the letters around it are
        // kerned as neighbours. The first letter is paired with 0.
        pen += GetKerning(std::exchange(previous, *character), *character) * scale.x;
        SQuad quad = { GmRect(glyph->Quad).Map({ scale, { pen, 0 } }), glyph->Texture, state.Look.Color };
        pen += glyph->Advance * scale.x;

        // The shadow is made from the uncut quad and cut separately below, so its texture stays in
        // step with its shifted place.
        SQuad shadow = ShadowOf(quad, kShadowOffset * scale.y);
        const bool isShown = Cut(quad, line.ClipWidth);
        // Links also hear of blanks and cut characters, since a link's own text may be its target.
        if (line.Links) line.Links->OnCharacter(*character, isShown ? Mirrored(quad.Rect) : kNoArea, node, state);
        if (!node || !isShown || quad.Rect.XMin == quad.Rect.XMax) continue;
        // The shadow comes before its letter in the list, so that the letter is drawn over it.
        if (state.Look.HasShadow && Cut(shadow, line.ClipWidth)) quads.push_back(shadow);
        quads.push_back(quad);
    }
    if (node) {
        // Old glyphs go even when the new text yields no quads.
        ClearText(*node);
        AddGlyphs(*node, quads, GetShader(), line.IsDynamic);
        node->UpdateOnlyThisBBox();
    }
    return pen;
}

float CPlugFont::BuildTextOnce(CPlugTree* node, std::u16string_view text, const SLineOptions& line, const GmVec4& color,
                               bool hasShadow) const
{
    SPlugFontTextState state;
    state.Reset(color, hasShadow);
    return BuildText(node, text, line, state);
}

float CPlugFont::MeasureText(std::u16string_view text, SPlugFontSize size) const
{
    return BuildTextOnce(nullptr, text, { size }, { 1, 1, 1, 1 });
}
