/*
 * Stores lines as pairs of indices and keeps the width of each end in Normal.x and its place on
 * the line in Normal.y. AddLineEx, AddVertexLinked and LinkLastTo are the steps from which shapes
 * are built; they leave it to the caller to mark the visual as changed.
 */
#include "plug/geometry/visuals/visual_indexed_lines.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugVisualIndexedLines) = {
    .ClassId = 0x09009000,
    .Factory = MwNew<CPlugVisualIndexedLines>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& lines, CClassicArchive& archive) {
            archive.DoCount(&lines.GetIndices(), sizeof(u16));
            for (u16& index : lines.GetIndices()) archive.DoNat16(&index);
        }},
        {0x001, kSaved, [](Self& lines, CClassicArchive& archive) {
            // The flag takes 32 bits in the file, and each value other than 0 reads as true.
            u32 isWorldWidth = lines.IsWorldWidth;
            archive.DoNat32(&isWorldWidth);
            lines.IsWorldWidth = isWorldWidth;
        }},
    },
};

// Old files left out the indices of a single line.
void CPlugVisualIndexedLines::OnArchiveRead()
{
    if (GetIndices().empty() && GetVertexCount() >= 2) GetIndices() = { 0, 1 };
}

void CPlugVisualIndexedLines::SetIsWorldWidth(bool isWorldWidth)
{
    if (std::exchange(IsWorldWidth, isWorldWidth) != isWorldWidth) MarkStructureChanged();
}

void CPlugVisualIndexedLines::TransformByLocation(const GmIso4& matrix)
{
    // Normal.x is a width here, so it is scaled and not rotated. The scale comes from the x axis
    // alone, which fits matrices that scale all axes alike.
    const float scale = Length(matrix.GetAxisX());
    for (SPlugVisual3DVertex& vertex : m_Vertices) {
        vertex.Pos.MultIso4(matrix);
        vertex.Normal.x *= scale;
    }
    MarkChanged();
}

// Returns the first line that is hit, which need not be the nearest. The line from each vertex to the next one counts
// as a ball around its middle.
std::optional<SPlugVisualRayHit> CPlugVisualIndexedLines::RayIntersect(const SPlugVisualRay& ray)
{
    for (u32 i = 0; i + 1 < GetOwnVertexCount(); ++i) {
        const SPlugVisual3DVertex &a = m_Vertices[i], &b = m_Vertices[i + 1];
        // A line of length 4 with width 1 at both ends gives a radius of (4 + 1 + 1) / 4 = 1.5.
        const float radius = (Length(b.Pos - a.Pos) + a.Normal.x + b.Normal.x) * 0.25f;
        const GmVec3 middle = (a.Pos + b.Pos) * 0.5f - ray.Origin;
        const float dist = Dot(ray.Direction, middle);
        if (radius * radius > SquaredLength(middle - ray.Direction * dist))
            return SPlugVisualRayHit{ { i, { u16(i), u16(i), u16(i) } }, dist, { 0, 0, -1 } };
    }
    return {};
}

GmBoxAligned CPlugVisualIndexedLines::GetVertexRangeBBox(u32 first, u32 count) const
{
    // Widths can enlarge the box only if they are measured in the visual's space and the vertices
    // are in m_Vertices.
    if (!IsWorldWidth || !VertexStreams.empty()) return CPlugVisualIndexed::GetVertexRangeBBox(first, count);
    GmBoxAligned box;
    for (const auto& [position, normal, color] : GetVertexArray().subspan(first, count))
        box.AddBox({ position, { normal.x, normal.x, normal.x } });
    return box;
}

void CPlugVisualIndexedLines::AddLineEx(const SEnd& a, const SEnd& b)
{
    const u32 first = GetOwnVertexCount();
    // Asks for room for both ends at once, so that the first is not left without a line.
    if (!CanAdd(2)) return;
    ResizeVertexArrays(first + 1);
    m_Vertices[first] = { a.Pos, { a.Width, a.PlaceOnLine, 0 }, a.Color };
    AddVertexLinked(first, b);
}

void CPlugVisualIndexedLines::AddVertexLinked(u32 previous, const SEnd& end)
{
    const u32 vertex = GetOwnVertexCount();
    // On an empty visual, ContinueLine passes 0 - 1, which wraps to the largest u32 and is refused
    // here.
    if (!CanAdd(1) || previous >= vertex) return;
    ResizeVertexArrays(vertex + 1);
    m_Vertices[vertex] = { end.Pos, { end.Width, end.PlaceOnLine, 0 }, end.Color };
    GetIndices().push_back(u16(previous));
    GetIndices().push_back(u16(vertex));
}

void CPlugVisualIndexedLines::LinkLastTo(u32 vertex)
{
    // This also refuses an empty visual, where the count minus 1 would wrap.
    if (vertex >= GetOwnVertexCount()) return;
    GetIndices().push_back(u16(GetOwnVertexCount() - 1));
    GetIndices().push_back(u16(vertex));
}
