/*
 * Builds a rectangle with an outline and a grid from a size, steps and margins, as one visual of
 * quads and one of lines below the same tree. Colours are held twice: in the vertices, which take
 * them when SetPlane runs, and in the two shaders. The constructor makes visuals and shaders but
 * no vertices, so there is nothing to draw until SetPlane has run. The grider puts such a plane
 * beside a visual for further lines.
 */
#include "plug/geometry/tree_visual_plane.h"

#include "plug/shading/shader_apply.h"

#include <algorithm>

namespace {

constexpr u32 kMaxLines = 10000; // grid lines in each direction

CMwNodRef<CPlugShaderApply> MakeShader(s32 sortIndex, const GmVec4& color)
{
    CMwNodRef<CPlugShaderApply> shader(new CPlugShaderApply);
    shader->SetSort({ .Position = CPlugShader::Ending, .Index = sortIndex, .ZWrite = false });
    shader->SetVertexColorMode(CPlugShaderApply::CopyGlobal, { color.x, color.y, color.z }, color.w);
    shader->SetBlend(kBlendAlpha);
    return shader;
}

// A component of exactly -1 keeps the old one: (0.4, 0.4, 0.7, 0.2) replaced by (-1, -1, 1, -1)
// gives (0.4, 0.4, 1, 0.2).
GmVec4 Replaced(const GmVec4& old, const GmVec4& color)
{
    const auto either = [](float a, float b) { return b == -1 ? a : b; };
    return { either(old.x, color.x), either(old.y, color.y), either(old.z, color.z), either(old.w, color.w) };
}

} // namespace

CPlugTreeVisualPlane::CPlugTreeVisualPlane() : m_Lines(new CPlugVisualLines), m_Quads(new CPlugVisualQuads)
{
    m_QuadShader = MakeShader(62, m_QuadColor);
    m_LineShader = MakeShader(63, m_LineColor);
    CPlugTree* const quads = AddVisualChild(m_Quads.Get());
    quads->Flags.IsPlaneQuads = true;
    quads->Shader = m_QuadShader.Get();
    AddVisualChild(m_Lines.Get())->Shader = m_LineShader.Get();
}

void CPlugTreeVisualPlane::SetQuadColor(const GmVec4& vertexColor) { m_QuadColor = Replaced(m_QuadColor, vertexColor); }

void CPlugTreeVisualPlane::SetQuadShaderColor(const GmVec4& color)
{
    // The old colour is read back from the shader, because m_QuadColor may already hold another
    // one for the vertices.
    GmColor old;
    float alpha = 1;
    m_QuadShader->GetGlobalColor(&old, &alpha);
    const GmVec4 wanted = Replaced({ old.r, old.g, old.b, alpha }, color);
    m_QuadShader->SetVertexColorMode(CPlugShaderApply::CopyGlobal, { wanted.x, wanted.y, wanted.z }, wanted.w);
}

void CPlugTreeVisualPlane::SetLineColor(const GmVec4& color)
{
    // Here -1 has no special meaning. Lines that are already built keep the old colour in their
    // vertices until the next SetPlane.
    m_LineColor = color;
    m_LineShader->SetVertexColorMode(CPlugShaderApply::CopyGlobal, { color.x, color.y, color.z }, color.w);
}

u32 CPlugTreeVisualPlane::GetLineCount(float size, float margin, float step)
{
    // A step of 0 makes this infinite or NaN, and the test of step below then gives 0 lines. The
    // limit comes before the conversion, as u32 cannot hold every float. Size 5, margin 0.5 and
    // step 1 give 4.5, so 4 lines.
    const float count = (size - margin) / step;
    return step > 0 && count > 0 ? u32(std::min(count, float(kMaxLines))) : 0;
}

void CPlugTreeVisualPlane::SetPlane(const SPlane& plane)
{
    constexpr GmVec3 kAxes[3][3] = { { { 0, 0, 1 }, { 0, 1, 0 }, { 1, 0, 0 } },
                                     { { 1, 0, 0 }, { 0, 0, 1 }, { 0, 1, 0 } },
                                     { { -1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } } };
    const auto& axes = kAxes[std::min<u32>(plane.Plane, XY)];
    GmVec3 u = axes[0], v = axes[1];
    const GmVec3 normal = axes[2];
    // In each row of kAxes, the cross product of u and v points against the normal. Turning one
    // axis round reverses the winding of the corners, while the normal written into the vertices
    // stays the same.
    if (plane.FacesAgainstNormal) (plane.Plane == XZ ? v : u) *= -1;

    const GmVec3 halfU = u * (plane.Size.x / 2), halfV = v * (plane.Size.y / 2);
    // These do not run around the edge: 1 and 2 are opposite corners, so the outline goes 0, 1, 3,
    // 2. Both sets of grid lines are measured from q[1].
    const GmVec3 q[] = { halfU - halfV, -halfU - halfV, halfU + halfV, -halfU + halfV };
    m_Lines->Clear();
    const auto addLine = [&](const GmVec3& from, const GmVec3& to) {
        m_Lines->AddVertexPair({ from, normal, m_LineColor }, { to, normal, m_LineColor });
    };
    for (const auto& [from, to] : { std::pair(0, 1), { 1, 3 }, { 3, 2 }, { 2, 0 } }) addLine(q[from], q[to]);
    const auto addGrid = [&](const GmVec3& along, float size, float margin, float step, const GmVec3& end) {
        for (u32 i = 1; i <= GetLineCount(size, margin, step); ++i) {
            const GmVec3 offset = along * (margin + float(i) * step) + normal * plane.LineOffset;
            addLine(q[1] + offset, end + offset);
        }
    };
    addGrid(u, plane.Size.x, plane.Margin.x, plane.Step.x, q[3]);
    addGrid(v, plane.Size.y, plane.Margin.y, plane.Step.y, q[0]);
    m_Lines->MarkChanged();

    // The lines and the rectangle may be drawn at a small distance from the plane, but both get the bounding box of the
    // plane itself.
    m_Quads->SetVertexCount(4);
    for (u32 i = 0; i < 4; ++i) m_Quads->GetVertexArray()[i] = { q[i], normal, m_QuadColor };
    m_Quads->ComputeBBox();
    m_Lines->SetBBox(m_Quads->GetBBox());
    for (SPlugVisual3DVertex& vertex : m_Quads->GetVertexArray()) vertex.Pos += normal * plane.QuadOffset;
    m_Quads->MarkChanged();
    UpdateBBox();
}

// A CPlugTreeVisualGrider can be created by this class id. Files and tools then treat it as a CPlugTree, because it has
// no class table of its own.
static constinit CMwClassInfo s_GriderInfo = { .ClassId = 0x09007000, .Factory = MwNew<CPlugTreeVisualGrider> };
static const CMwClassRegistration s_Grider(s_GriderInfo, "CPlugTreeVisualGrider", &CPlugTree::ClassInfo);

CPlugTreeVisualGrider::CPlugTreeVisualGrider() : Plane(new CPlugTreeVisualPlane), LinesVisual(new CPlugVisualLines)
{
    LinesVisual->SetUseVertexColor(true);
    AddChild(Plane.Get());
    AddVisualChild(LinesVisual.Get());
}
