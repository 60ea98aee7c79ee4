/*
 * Draws a scrolling strip chart into a generated image whose columns are used as a ring. Each
 * update first lets Draw build the quad, texture and shader if the draw tree has changed, then
 * samples the curves once and writes the columns that are due. Written pixels are not moved: the
 * write position goes round, and the texture coordinates shift so that the oldest column is at the
 * left edge. Curves and constants are kept outside the image, so they stay when Clean drops it.
 */
#include "control/panels/display_graph.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_real.h"
#include "core/members/member_path.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/shader_apply.h"

#include <algorithm>
#include <bit>

MW_CLASS_TABLE(CControlDisplayGraph) = {
    .ClassId = 0x07024000,
    .Factory = MwNew<CControlDisplayGraph>,
    .Members = {
        METHOD(AddAutoVal, "Node", "Member", "Style", "Color", "Min", "Max"),
        METHOD(AddConstant, "Level", "Color"),
    },
};

CControlDisplayGraph::CControlDisplayGraph()
{
    Box = { {}, { 0.5f, 0.2f, 0 } };
    AddFocusArea = false;
    IsReadOnly = true;
}
CControlDisplayGraph::~CControlDisplayGraph() = default;

CMwNodRef<CControlDisplayGraph> CControlDisplayGraph::CreateGraph(float width, float height, float rowDensity,
                                                                  float columnDensity)
{
    constexpr float kMax = 4096;
    // The cast drops the fraction, then the number goes up to a power of two: a density of 80 and
    // a height of 0.5 give 80 * 0.5 * 0.5 = 20, so 32 rows. Values below 1, and NaN, give 2.
    const auto count = [=](float wanted) { return wanted >= 1 ? std::bit_ceil(u32(std::min(wanted, kMax))) : 2; };
    const auto graph = CreateControl<CControlDisplayGraph>();
    graph->Box = { {}, { width / 2, height / 2, 0 } };
    graph->m_RowCount = count(rowDensity * height * 0.5f);
    graph->m_ColumnCount = count(columnDensity * width * 0.5f);
    return graph;
}

EMwParamResult CControlDisplayGraph::AddAutoVal(CMwNod* nod, const CFastString& member, u32 style, const GmColor& color,
                                                float min, float max)
{
    if (!nod) {
        MwMethodErrorText = "Parameter is not a CMwNod.";
        return kParamFailed;
    }
    SCurve curve = { style, ToArgb(color), nod, {}, min, max, m_RowCount - 1, m_RowCount - 1 };
    curve.Path.SetFromText(*nod, member);
    m_Curves.push_back(std::move(curve));
    return kParamDone;
}

void CControlDisplayGraph::AddConstant(float level, const GmColor& color)
{
    m_Constants.push_back({ ClampReal(level, 0, 1), ToArgb(color) });
}

// Reads a member that is a number or a switch. If the member has a range, `number` is 0 at its start and 1 at its end.
// Returns false if the member has another kind or cannot be read.
static bool ReadNumber(CMwNod& nod, const SMwMemberPath& path, double* number)
{
    const SMwMemberPath::STargetInfo target = path.GetTargetInfo();
    SMwParamValue value;
    if (path.Entries.empty() || !target.Member || nod.ParamGetByPath(path, &value) != kParamDone || !value.Ptr)
        return false;
    if (target.Type == EMwParam::Bool)
        *number = *static_cast<const bool*>(value.Ptr);
    else if (target.Type == EMwParam::Integer)
        *number = *static_cast<const s32*>(value.Ptr);
    else if (target.Type == EMwParam::Natural)
        *number = *static_cast<const u32*>(value.Ptr);
    else if (target.Type == EMwParam::Real)
        *number = *static_cast<const float*>(value.Ptr);
    else
        return false;
    const auto& [min, max] = std::pair(target.Member->Min, target.Member->Max);
    // The range is that of the member itself, so it is used only if the path ends at a value of
    // the member's own type. With a range from -10 to 10, the number 5 becomes 0.75.
    if (target.Member->Type == target.Type && min < max) *number = (*number - min) / (max - min);
    return true;
}

u32 CControlDisplayGraph::Sample(const SCurve& curve) const
{
    double number;
    if (!curve.Nod.Get() || !ReadNumber(*curve.Nod.Get(), curve.Path, &number)) return 0;
    const double part = (number - curve.Min) / (double(curve.Max) - curve.Min);
    // Equal limits make `part` infinite or NaN, and the two conditions send both to row 0 before
    // the cast to u32. With limits 0 and 10 and 256 rows, the number 5 gives 0.5 * 255, so row
    // 127.
    return part > 0 && curve.Min < curve.Max ? u32(std::min(part, 1.) * (m_RowCount - 1)) : 0;
}

void CControlDisplayGraph::UpdateFromBoundValue()
{
    Draw();
    if (!m_Image) return;
    // A new column is due as soon as `m_NextColumnTime` has passed: the unsigned difference below then wraps around to
    // a very large number.
    const u32 now = CMwCmdBufferCore::s_Instance->GetComputerTime();
    // With Period 1 the limit is 2, which keeps out a second call in the same millisecond, where
    // the difference is 1.
    if (Period == 0 || m_NextColumnTime - now < std::max(Period, 2u)) return;
    // Rounds up, so that a period that has begun gets its column too. With Period 100, a due time
    // of 1000 and the clock at 1250, this is (250 + 99) / 100 = 3, and the next due time is 1300.
    const u64 count = Period == 1 ? 1 : (u64(now - m_NextColumnTime) + Period - 1) / Period;
    m_NextColumnTime = Period == 1 ? now + 1 : u32(m_NextColumnTime + count * Period);
    // One sample serves all the late columns, so a delay shows as a flat stretch.
    for (SCurve& curve : m_Curves) curve.Row = Sample(curve);
    AddColumns(count);
}

// Leaves `m_Column` at the oldest column, which is also the next one to be overwritten. With 256
// columns, `m_Column` at 10 and 300 new ones, writing starts at (10 + 300 - 256) % 256 = 54 and
// goes once round to 54 again.
void CControlDisplayGraph::AddColumns(u64 count)
{
    // If there are more new columns than the graph can show, only the last ones are written.
    m_Column = u32((m_Column + count - std::min<u64>(count, m_ColumnCount)) % m_ColumnCount);
    for (u64 i = 0; i < std::min<u64>(count, m_ColumnCount); ++i) {
        WriteColumn();
        m_Column = (m_Column + 1) % m_ColumnCount;
    }
    m_Bitmap->SetChanged();
    StartImageAtOldestColumn();
}

void CControlDisplayGraph::WriteColumn()
{
    const u32 last = m_RowCount - 1;
    const auto fill = [this](u32 from, u32 to, u32 color) {
        for (u32 row = from; row <= to; ++row) m_Image->SetPixel(row, m_Column, color);
    };
    fill(0, last, ToArgb({ BgColor.x, BgColor.y, BgColor.z }, BgColor.w));
    for (const SConstant& constant : m_Constants) {
        const u32 row = u32(float(last) * constant.Level);
        fill(row, row, constant.Color);
    }
    for (SCurve& curve : m_Curves) {
        // The exchange joins this column to the one before: going from row 5 to 9, a kLine curve
        // fills rows 6 to 9, and from 9 to 5 it fills rows 5 to 8.
        const u32 row = curve.Row, before = std::exchange(curve.PreviousRow, row);
        if (curve.Style == kPoint || (curve.Style == kLine && before == row))
            fill(row, row, curve.Color);
        else if (curve.Style == kLine) // a line from the row `before` to `row`, but without `before` itself
            fill(std::min(row, before + 1), std::max(row + 1, before) - 1, curve.Color);
        else if (curve.Style == kBarUp)
            fill(row, last, curve.Color);
        else if (curve.Style == kBarDown)
            fill(0, row, curve.Color);
    }
}

// Shows the image with its oldest column on the left.
void CControlDisplayGraph::StartImageAtOldestColumn()
{
    // Needs the tree from Build. With 256 columns and `m_Column` at 64, the strip runs from 0.25
    // to about 1.242, so it relies on the texture repeating in this direction.
    const auto texCoords = m_Tree->Visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    const float step = 1 / float(m_ColumnCount), from = float(m_Column) * step, to = from + 1 - 2 * step;
    const GmVec2 corners[] = { { 0, from }, { 1, from }, { 0, to }, { 1, to } };
    for (u32 i = 0; i < 4; ++i) texCoords[i] = corners[i];
    m_Tree->Visual->MarkChanged();
}

void CControlDisplayGraph::Draw()
{
    IsReadOnly = true;
    const CMwNodRef<CPlugTree> drawTree = GetDrawTree();
    if (drawTree && (!m_Tree || m_Tree->GetParent() != drawTree)) Build(*drawTree);
    CControlBase::Draw();
}

void CControlDisplayGraph::Build(CPlugTree& drawTree)
{
    ReleaseTree(m_Tree);
    const CMwNodRef<CPlugVisualQuads2D> quad = new CPlugVisualQuads2D;
    quad->SetQuadCount(1);
    quad->SetQuad(0, { Box.Center.x, Box.Center.y }, GetSize(), { 1, 1, 1, 1 });
    quad->AddTexCoordLayer();
    quad->ComputeBBox();
    m_Bitmap = new CPlugBitmap;
    m_Image =
        &m_Bitmap->InitAsGenerated(m_RowCount, m_ColumnCount, EPlugImgFormat::Bgra, 4, CPlugBitmap::kWrittenByOwner);
    m_Image->SetFlatColor(BgColor);
    m_Bitmap->SetWantMipMapping(false);
    m_Bitmap->TexAddressU = EPlugTexAddress::Clamp;
    m_Bitmap->WantedColorDepth = CPlugBitmap::kColor32b;
    if (PointFiltering) m_Bitmap->SetTexFilter(0);
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, { 1, 1, 1 });
    shader->AddBitmapApply(m_Bitmap, CPlugBitmapApply::Modulate, 0);
    shader->SetBlend(BgColor.w >= 0.99999f ? kBlendOpaque : kBlendAlpha);
    m_Tree = new CPlugTree;
    m_Tree->SetVisual(quad.Get(), shader.Get());
    drawTree.AddChild(m_Tree.Get());
    // With the due time at 0 and a Period above 1, the first update usually counts enough late
    // columns to fill the whole strip with the first sample.
    m_Column = m_NextColumnTime = 0;
    StartImageAtOldestColumn();
}

void CControlDisplayGraph::Clean()
{
    ReleaseTree(m_Tree);
    m_Bitmap = nullptr;
    m_Image = nullptr;
    CControlBase::Clean();
}
