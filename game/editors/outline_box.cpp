/*
 * Builds a small tree of quads, lines and direction markers, and fills it from a box, a grid of
 * cells or a list of blocks. Create makes the parts and hangs them in Mobil; the quads and lines
 * are each drawn again by child trees that share their visual but have other shaders. SetFromBox
 * and SetFromCells empty these two visuals, set the shaders from Color and add the new shape,
 * while SetFromBlocks only replaces the markers. Each of them ends in UpdateVisibility, which
 * decides what part of the tree is seen.
 */
#include "game/editors/outline_box.h"

#include "core/members/member_tags.h"
#include "game/editors/editor.h"
#include "game/map/cells.h"
#include "hms/item.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameOutlineBox) = {
    .ClassId = 0x03045000,
    .Factory = MwNew<CGameOutlineBox>,
    .Members = {
        NODE(Mobil, CSceneMobil, .Access = kReadWrite | kRefusesNull),
        FIELD(AdditiveElseBlendSrcA),
        FIELD(IsShowQuads),
        FIELD(IsShowLines),
        FIELD(HardLinesColorCoef),
        FIELD(SoftLinesColorCoef),
    },
};
// clang-format on

namespace {

constexpr GmVec4 kBlue{ 0.05f, 0.05f, 0.17f, 1 }, kGreen{ 0.05f, 0.17f, 0.05f, 1 };

CMwNodRef<CPlugShaderApply> MakeShader(const GmVec4& color)
{
    CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, { color.x, color.y, color.z }, color.w);
    return shader;
}

CPlugTree& AddTree(CPlugTree& parent, const char* name, CPlugVisual* visual, CPlugShaderApply* shader)
{
    CPlugTree& tree = *parent.AddVisualChild(visual);
    tree.Name = CMwId(name);
    tree.Shader = shader;
    return tree;
}

GmColor Scaled(const GmVec4& color, float factor) { return { color.x * factor, color.y * factor, color.z * factor }; }

// The colour is emissive and diffuse light is off. `alpha` only matters for blending; in additive
// mode the opacity is 1, and the strength must come from `emissive`.
void SetLight(CPlugShaderApply& shader, const GmColor& emissive, bool isAdditive, float alpha)
{
    shader.SetBlend(isAdditive ? kBlendAdditive : kBlendAlpha);
    shader.Colors.EmissiveRGB = emissive;
    shader.Colors.Lighting.UseEmissive = true;
    shader.Colors.Lighting.UseDiffuse = false;
    shader.Colors.DiffuseRGB = isAdditive ? GmColor{ 1, 1, 1 } : GmColor{ 0, 0, 0 };
    shader.Colors.DiffuseAlpha = isAdditive ? 1 : alpha;
}

} // namespace

CGameOutlineBox::~CGameOutlineBox()
{
    // Mobil is null if Create was never called, and its Scene is null while it is in no scene.
    if (Mobil && Mobil->Scene) Mobil->RemoveFromScene();
}

// The cast is unchecked: T must be the type of visual that Create gave to this part.
template <class T> T& CGameOutlineBox::GetVisual(const SPart& part) const
{
    return static_cast<T&>(*part.Tree->Visual);
}

void CGameOutlineBox::Create(float verticalOffset)
{
    const CMwNodRef<CPlugTree> root = new CPlugTree;
    root->Flags.IsShadowCaster = false;
    root->SetLocation({ {}, { 0, verticalOffset, 0 } });

    const auto addPart = [&](SPart& part, const char* name, CPlugVisual* visual, const GmVec4& color) {
        part.Shader = MakeShader(color);
        part.Tree = &AddTree(*root, name, visual, part.Shader.Get());
        // A new part has no vertices yet; UpdateVisibility shows it once it has some.
        part.Tree->Flags.IsVisible = false;
    };
    const auto addOverlay = [](SPart& part) {
        part.Overlay = MakeShader(kBlue);
        // Without depth writes, the overlay cannot hide what is drawn after it.
        part.Overlay->SetSort({ .Position = CPlugShader::BeforeTrans, .Index = 0, .ZWrite = false });
        AddTree(*part.Tree, "Overlay", part.Tree->Visual.Get(), part.Overlay.Get());
    };
    addPart(m_Quads, "Quads", new CPlugVisualQuads, kBlue);
    m_Quads.Shader->RenderFlags.BiasZ = 1;
    const CMwNodRef<CPlugShaderApply> depth = MakeShader(kBlue); // draws no colour, only depth
    depth->SetSort({ .Position = CPlugShader::BeforeTrans, .Index = 1 });
    // The factors give 0 * new colour + 1 * old colour, which leaves the picture as it was.
    depth->SetBlend({ EGxBlendFactor::Zero, EGxBlendFactor::One });
    AddTree(*m_Quads.Tree, "ZWrite", m_Quads.Tree->Visual.Get(), depth.Get());
    addOverlay(m_Quads);
    addPart(m_Lines, "Lines", new CPlugVisualLines, kBlue);
    addOverlay(m_Lines);
    // The markers get no overlay, so m_Markers.Overlay stays null and must not be used.
    addPart(m_Markers, "", new CPlugVisualIndexedTriangles, kGreen);

    // If Create is called again, the former mobil has to leave its scene before the reference to
    // it is replaced.
    if (Mobil && Mobil->Scene) Mobil->RemoveFromScene();
    Mobil = new CSceneMobil;
    Mobil->SetTree(root.Get());
    Mobil->Item->SetReflected(false);
    Mobil->SetIsVisible(false);
}

void CGameOutlineBox::UpdateShaders() const
{
    // Lines are grey, as bright as the strongest channel: a Color of 0.2, 0.6, 0.4 gives 0.6 in
    // all three.
    const float strongest = std::max({ Color.x, Color.y, Color.z });
    const GmVec4 grey{ strongest, strongest, strongest, 1 };
    // An additive overlay is weakened through its colour, since SetLight ignores alpha there. A
    // blended one keeps its full colour and is weakened by the low alpha below.
    const float faint = AdditiveElseBlendSrcA ? 0.3f : 1;
    SetLight(*m_Quads.Shader, Scaled(Color, 1), AdditiveElseBlendSrcA, 0.5f);
    SetLight(*m_Quads.Overlay, Scaled(Color, faint), AdditiveElseBlendSrcA, 0.05f);
    SetLight(*m_Lines.Shader, Scaled(grey, 1), AdditiveElseBlendSrcA, 0.5f);
    SetLight(*m_Lines.Overlay, Scaled(grey, faint), AdditiveElseBlendSrcA, 0.02f);
}

bool CGameOutlineBox::UpdateVisibility() const
{
    bool isAny = false;
    for (const auto& [part, isWanted] :
         { std::pair(&m_Quads, IsShowQuads), { &m_Lines, IsShowLines }, { &m_Markers, true } }) {
        // A part is seen if it is wanted, the boxes are not hidden as a whole, and it has
        // vertices. The markers have no switch of their own.
        part->Tree->Flags.IsVisible =
            isWanted && !CGameCtnEditor::s_AreOutlineBoxesHidden && part->Tree->Visual->GetVertexCount() > 0;
        isAny |= part->Tree->Flags.IsVisible;
    }
    CPlugTree& root = *Mobil->GetTree();
    root.Flags.IsVisible = isAny;
    // The visuals must have their new boxes by now, which is why the callers set or compute them
    // first.
    root.UpdateBBox();
    return isAny;
}

bool CGameOutlineBox::SetFromBox(const GmBoxAligned& box)
{
    auto& quads = GetVisual<CPlugVisualQuads>(m_Quads);
    auto& lines = GetVisual<CPlugVisualLines>(m_Lines);
    // The visuals still hold the former shape, and the new one would be added to it.
    quads.SetVertexCount(0);
    lines.Clear();
    UpdateShaders();
    quads.AddBoxFaces(box, Color);
    lines.AddBox(Color, box, {});
    quads.SetBBox(box);
    lines.SetBBox(box);
    return UpdateVisibility();
}

// Adds lines along the edges of the body that the full cells form. Two cells side by side in a flat face get no line
// between them.
void CGameOutlineBox::AddEdges(std::span<const u8> cells, const GmNat3& size, const GmVec3& cellSize) const
{
    constexpr u32 GmNat3::*kAxes[] = { &GmNat3::x, &GmNat3::y, &GmNat3::z };
    // The clamp keeps bright colours in range: with a factor of 5, 0.1 becomes 0.5 and 0.3 becomes
    // 1.
    const GmVec4 color{ std::clamp(Color.x * HardLinesColorCoef, 0.f, 1.f),
                        std::clamp(Color.y * HardLinesColorCoef, 0.f, 1.f),
                        std::clamp(Color.z * HardLinesColorCoef, 0.f, 1.f), 1 };
    const auto getCorner = [&](const GmNat3& corner) {
        return GmVec3{ float(corner.x) * cellSize.x, float(corner.y) * cellSize.y, float(corner.z) * cellSize.z };
    };
    auto& lines = GetVisual<CPlugVisualLines>(m_Lines);
    const auto addEdge = [&](const GmNat3& cell, u32 axis, u32 stepJ, u32 stepK) {
        // The other two axes follow in a cycle: for y (1), j is z and k is x.
        const auto j = kAxes[(axis + 1) % 3], k = kAxes[(axis + 2) % 3];
        GmNat3 corner = cell;
        corner.*j += stepJ;
        corner.*k += stepK;
        u8 values[4]; // the four cells around the edge
        // The steps go round the edge: (0, 0), (0, -1), (-1, -1), (-1, 0) in j and k. So values 0
        // and 2 lie diagonally across the edge, as do 1 and 3.
        for (u32 i = 0; i < 4; ++i) {
            GmNat3 other = corner; // a coordinate below 0 wraps round to a large number, which is outside
            other.*j -= i / 2;
            other.*k -= (i + 1) / 2 % 2;
            const bool isInside = other.x < size.x && other.y < size.y && other.z < size.z;
            values[i] = isInside ? cells[CellGridIndex(other, size)] : 0;
            const bool isBefore = isInside && CellGridIndex(other, size) < CellGridIndex(cell, size);
            // `other` comes before `cell` in the grid, and has already dealt with this edge
            if (isBefore && values[i]) return;
        }
        const bool isInner = values[0] == values[1] && values[0] == values[2] && values[0] == values[3];
        // A flat face gives values such as 1, 1, 0, 0, where both diagonals differ, and gets no
        // line. An outer corner (1, 0, 0, 0), an inner corner (1, 1, 1, 0) and two cells that
        // touch at the edge (1, 0, 1, 0) each have one equal diagonal and get one.
        if (isInner || (values[0] != values[2] && values[1] != values[3])) return;
        GmNat3 end = corner;
        ++(end.*kAxes[axis]);
        lines.AddLine(getCorner(corner), getCorner(end), color);
    };
    GmNat3 cell;
    // Each full cell tries its 12 edges, four along each axis: edge 6 runs along y (6 / 4 = 1)
    // with stepJ 1 and stepK 0. Empty cells add nothing, as the edges of the body all touch a full
    // cell.
    for (cell.x = 0; cell.x < size.x; ++cell.x)
        for (cell.y = 0; cell.y < size.y; ++cell.y)
            for (cell.z = 0; cell.z < size.z; ++cell.z)
                for (u32 edge = 0; cells[CellGridIndex(cell, size)] && edge < 12; ++edge)
                    addEdge(cell, edge / 4, edge / 2 % 2, edge % 2);
}

bool CGameOutlineBox::SetFromCells(std::span<const u8> cells, const GmNat3& blocks, const GmNat3& subdivisions)
{
    const GmNat3 size{ blocks.x * subdivisions.x, blocks.y * subdivisions.y, blocks.z * subdivisions.z };
    // Each subdivision must be at least 1. With 2 along x, a cell is half a square wide.
    const GmVec3 cellSize{ g_CellGeometry.SquareSize / float(subdivisions.x),
                           g_CellGeometry.SquareHeight / float(subdivisions.y),
                           g_CellGeometry.SquareSize / float(subdivisions.z) };
    auto& quads = GetVisual<CPlugVisualQuads>(m_Quads);
    auto& lines = GetVisual<CPlugVisualLines>(m_Lines);
    quads.SetVertexCount(0);
    lines.Clear();
    UpdateShaders();
    // If the list is too short for the grid, no body is drawn. The product is formed in size_t,
    // because it may not fit in 32 bits.
    if (cells.size() >= size_t(size.x) * size.y * size.z) {
        quads.AddCellFaces(cells, size, cellSize, {}, Color);
        AddEdges(cells, size, cellSize);
    }
    quads.ComputeBBox();
    // The lines run along edges of the faces, so the box of the quads holds them too.
    lines.SetBBox(quads.GetBBox());
    return UpdateVisibility();
}

bool CGameOutlineBox::SetFromBlocks(std::span<const GmNat3> markerCoords, std::span<const u32> markerDirs)
{
    // Lists of different lengths are refused before anything changes, and the former markers stay.
    if (markerCoords.size() != markerDirs.size()) return false;
    auto& markers = GetVisual<CPlugVisualIndexedTriangles>(m_Markers);
    markers.SetVertexCount(0);
    markers.GetIndices().clear();
    // Markers have a fixed green, independent of Color, so UpdateShaders does not deal with them.
    SetLight(*m_Markers.Shader, Scaled(kGreen, 1), true, 1);
    const GmVec3 size{ g_CellGeometry.SquareSize, g_CellGeometry.SquareHeight, g_CellGeometry.SquareSize };
    for (size_t i = 0; i < markerCoords.size(); ++i) {
        GmIso4 location;
        // A direction outside 0 to 3 is drawn as direction 0.
        location.SetRotYQuarterTurns(markerDirs[i] < 4 ? RotationIndex(markerDirs[i]) : 0);
        // The half moves the marker from the corner of the cell to its centre: coordinate 2 gives
        // 2.5 cell sizes.
        location.Transl = { (float(markerCoords[i].x) + 0.5f) * size.x, (float(markerCoords[i].y) + 0.5f) * size.y,
                            (float(markerCoords[i].z) + 0.5f) * size.z };
        markers.AddDirectionMarker(location, size * 0.5f, kGreen);
    }
    markers.ComputeBBox();
    // The result covers all parts: it can be true without markers if a body from a former call is
    // still seen.
    return UpdateVisibility();
}

void CGameOutlineBox::Show()
{
    if (Mobil) Mobil->SetIsVisible(true);
}

void CGameOutlineBox::Hide()
{
    if (Mobil) Mobil->SetIsVisible(false);
}
