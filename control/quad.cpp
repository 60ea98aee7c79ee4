/*
 * Draws a rectangle as an icon, or else as a filled area with an outline, and keeps the result in
 * two trees under the control's draw tree. Draw tries the icon first; without one, it builds the
 * fill and the outline where both the style and the quad allow them, and releases the tree that
 * isn't wanted. Both shapes start from the rectangle of MakeQuad, take their corner colours from
 * GetGradient and go through Show, which puts them at the corner of the box. Sizes and colours are
 * written into the vertices, so a changed field shows only after another Draw.
 */
#include "control/quad.h"

#include "control/style/style.h"
#include "core/chunk_rows.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/material.h"

// clang-format off
MW_CLASS_TABLE(CControlQuad) = {
    .ClassId = 0x0701B000,
    .Factory = MwNew<CControlQuad>,
    .Members = {
        FIELD(GradientDir),
        FIELD(IsLines),
        FIELD(IsFill),
        FIELD(IconId, SET(SetIconId)),
        FIELD(IconVertexColors),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.m_OldSize)},
        {0x001, kReadOnly, STORES(it.m_OldSize, bool(), OldReals<2>())},
        {0x002, kReadOnly, STORES(it.m_OldSize, it.GradientDir)},
        {0x003, kReadOnly, STORES(it.m_OldSize, it.GradientDir, it.IsLines, it.IsFill)},
        {0x004, kSaved, STORES(it.GradientDir, it.IsLines, it.IsFill)},
        {0x005, kSaved, STORES(it.m_OldSize), [](Self& quad) { return quad.m_OldSize != kNoSize; }},
        {0x006, kSaved, STORES(it.IconId)},
        {0x007, kSaved, VERSIONED(0, DoFields(archive, it.IconId, it.IconVertexColors))},
    },
};
// clang-format on

CControlQuad::CControlQuad()
{
    AddFocusArea = IsStackNeeded = false;
    IsReadOnly = true;
}

void CControlQuad::OnCreate()
{
    CControlBase::OnCreate();
    // With an id assigned, a new quad shows an icon as soon as its style has icons, whatever
    // IsFill and IsLines say. Clear the id to get a fill or an outline.
    IconId = CMwId("Default");
    SetSize({ 0.2f, 0.2f });
}

void CControlQuad::OnArchiveRead()
{
    // Whatever reading has put in these two flags gives way to the constructor's values before the
    // base class continues.
    IsStackNeeded = false;
    IsReadOnly = true;
    CControlBase::OnArchiveRead();
}

void CControlQuad::SetIconId(CMwId id)
{
    IconId = id;
    Draw();
}

void SetQuadIconId(CControlBase* control, CMwId id)
{
    auto* const quad = NodAs<CControlQuad>(control);
    if (!quad) return;
    quad->IconId = id;
    quad->Draw();
}

void CControlQuad::Draw()
{
    const CMwNodRef<CPlugTree> drawTree = GetDrawTree();
    if (!drawTree) return;
    if (Box.IsEmpty() && m_OldSize != kNoSize) SetSize(m_OldSize);
    const CControlStyle& style = GetStyleOrDefault();
    const bool isIcon = DrawIcon(*drawTree);
    if (!isIcon) {
        if (style.QuadIsFill && IsFill)
            DrawFill(*drawTree);
        else
            ReleaseTree(m_FillOrIcon);
    }
    // The else branch also runs for an icon, so a quad that turns from a filled area into an icon
    // loses its old outline.
    if (!isIcon && style.QuadIsLines && IsLines)
        DrawOutline(*drawTree);
    else
        ReleaseTree(m_Outline);
    CControlBase::Draw();
}

void CControlQuad::Clean()
{
    ReleaseTree(m_FillOrIcon);
    ReleaseTree(m_Outline);
    CControlBase::Clean();
}

// Moves the tree to the upper left corner of the control's box, where x and y are greatest.
void CControlQuad::Place(CPlugTree& tree, float depth)
{
    // An empty box has no usable corner, so the tree then goes to the origin.
    const GmVec3 place = Box.IsEmpty() ? GmVec3() : Box.Max();
    tree.SetLocation({ {}, { place.x, place.y, depth } });
}

// Returns false, and draws nothing, if neither the quad nor its style names an icon, or if the style has no icons.
bool CControlQuad::DrawIcon(CPlugTree& drawTree)
{
    const CControlStyle& style = GetStyleOrDefault();
    const CFuncEnum* const icons = style.EnumForceIcons ? style.EnumForceIcons.Get() : style.ButtonDefaultIcons.Get();
    // The quad's own id wins over the style's default id, which only fills in when the quad has
    // none.
    const CMwId id = IconId.IsAssigned() ? IconId : style.ButtonDefaultIconId;
    if (!id.IsAssigned() || !icons) return false;
    ReleaseTree(m_FillOrIcon); // otherwise CreateValueQuad would reuse the tree of a filled area
    const GmVec2 size = GetSize();
    // The position is the same point that MakeQuad uses as the centre of its rectangle, so Place
    // can treat icons and filled areas alike.
    const SPlugSprite sprite{
        .Size = size, .Position = { size.x / -2, size.y / -2, 0 }, .Color = IconVertexColors, .IsStatic = !IsDynamic
    };
    icons->CreateValueQuad(&m_FillOrIcon, PickIconState(*icons, GetIconState(*this, IsIconGrayed)), sprite, id);
    Place(*m_FillOrIcon, 0.001f);
    drawTree.AddChild(m_FillOrIcon.Get());
    return true;
}

namespace {

using CCorners = std::array<GmVec4, 4>; // colours in the visual's order: bottom left, top left, bottom right, top right

// TopToBottom, for example, puts `from` in entries 1 and 3, the two top corners. A number outside
// the enum matches no case, and all four corners get `none`.
CCorners GetGradient(CControlQuad::EGradientDir direction, const GmVec4& from, const GmVec4& to, const GmVec4& none)
{
    switch (direction) {
    case CControlQuad::EGradientDir::LeftToRight:
        return { from, from, to, to };
    case CControlQuad::EGradientDir::RightToLeft:
        return { to, to, from, from };
    case CControlQuad::EGradientDir::TopToBottom:
        return { to, from, to, from };
    case CControlQuad::EGradientDir::BottomToTop:
        return { from, to, from, to };
    }
    return { none, none, none, none };
}

GmVec4 WithAlpha(const GmColor& color, float alpha) { return { color.r, color.g, color.b, alpha }; }

} // namespace

CMwNodRef<CPlugVisualQuads2D> CControlQuad::MakeQuad() const
{
    const CMwNodRef<CPlugVisualQuads2D> quad = new CPlugVisualQuads2D;
    const GmVec2 size = GetSize();
    quad->SetQuadCount(1);
    // The centre lies half a size towards negative x and y, which puts the upper left corner at
    // the origin before the skew. Place can then move that corner onto the corner of the box.
    quad->SetQuad(0, size * -0.5f, size, {}, const_cast<CControlQuad*>(this)->GetStyleOrDefault().GetQuadSkew());
    return quad;
}

void CControlQuad::DrawFill(CPlugTree& drawTree)
{
    const CControlStyle& style = GetStyleOrDefault();
    const CMwNodRef<CPlugVisualQuads2D> quad = MakeQuad();
    quad->SetQuadColors(0, GetGradient(GradientDir, WithAlpha(style.QuadGradientColor0, style.QuadGradientColor0Alpha),
                                       WithAlpha(style.QuadGradientColor1, style.QuadGradientColor1Alpha),
                                       WithAlpha(style.QuadLinesColor, style.QuadLinesColorAlpha)));
    // The layer has to be added before its data can be looked up and filled in below.
    quad->AddTexCoordLayer();
    const GmVec2 from = style.Quad_UvTopLeft, to = style.Quad_UvBottomRight;
    const auto texCoords = quad->FindVertexData<GmVec2>(TexCoordUsage(0));
    // Follows the vertex order. Coordinates from { 0, 0 } to { 1, 1 } give { 0, 1 } at the bottom
    // left, { 0, 0 } at the top left, { 1, 1 } at the bottom right and { 1, 0 } at the top right.
    const GmVec2 corners[] = { { from.x, to.y }, from, to, { to.x, from.y } };
    for (u32 i = 0; i < 4; ++i) texCoords[i] = corners[i];
    Show(m_FillOrIcon, drawTree, *quad, style.FocusAreaMaterial.Get());
}

void CControlQuad::DrawOutline(CPlugTree& drawTree)
{
    const CControlStyle& style = GetStyleOrDefault();
    // This rectangle only supplies the corner positions and is never shown itself.
    const CMwNodRef<CPlugVisualQuads2D> quad = MakeQuad();
    const CCorners colors = GetGradient(GradientDir, WithAlpha(style.LineGradientColor0, style.LineGradientColor0Alpha),
                                        WithAlpha(style.LineGradientColor1, style.LineGradientColor1Alpha), {});
    const CMwNodRef<CPlugVisualLines2D> lines = new CPlugVisualLines2D;
    // The vertices aren't stored in order around the rectangle. This path goes from the top left
    // to the top right, bottom right, bottom left and back.
    constexpr u32 kAround[] = { 1, 3, 2, 0, 1 };
    for (u32 i = 0; i < 4; ++i) {
        const u32 from = kAround[i], to = kAround[i + 1];
        lines->AddLine(quad->GetVertexArray()[from].Pos, quad->GetVertexArray()[to].Pos, colors[from]);
        lines->GetVertexArray()[2 * i + 1].Color = colors[to];
    }
    Show(m_Outline, drawTree, *lines, style.FocusAreaMaterialReadOnly.Get());
}

void CControlQuad::Show(CMwNodRef<CPlugTree>& tree, CPlugTree& drawTree, CPlugVisual& visual, CPlugMaterial* material)
{
    // The old tree goes first, whether it holds the shape of the last draw or, in m_FillOrIcon, an
    // icon that the quad no longer shows.
    ReleaseTree(tree);
    tree = new CPlugTree;
    visual.SetIsGeometryStatic(!IsDynamic);
    visual.MarkChanged();
    visual.ComputeBBox();
    tree->SetVisual(&visual, nullptr, material);
    Place(*tree, GetStyleOrDefault().QuadZ);
    drawTree.AddChild(tree.Get());
}
