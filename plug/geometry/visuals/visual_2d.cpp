/*
 * Keeps flat visuals as records of position, direction and colour at z = 0, and lets lines and
 * quads fill them. ResizeVertexArrays keeps these records as many as the values in the base
 * class's lists, so it must run before records are written by index. Quads store no indices:
 * CopyIndicesTo derives them from the corner order that SetQuad lays down.
 */
#include "plug/geometry/visuals/visual_2d.h"

#include "core/archive.h"
#include "plug/shading/shader_generic.h"

MW_CLASS_TABLE(CPlugVisual2D) = {
    .ClassId = 0x0904A000,
    .Chunks = {
        {0x000, kSaved, [](Self& visual, CClassicArchive& archive) {
            if (archive.IsWriting) return archive.DoArray(&visual.Vertices2D);
            // The vertex count must already be set when this chunk is read. A separate buffer
            // leaves the old vertices in place if the count differs and the read is given up.
            CFastBuffer<SPlugVertex2D> read;
            archive.DoArray(&read);
            if (read.size() != visual.GetOwnVertexCount()) archive.ThrowCorrupted("The number of vertices is wrong");
            visual.Vertices2D = std::move(read);
        }},
    },
};

MW_CLASS_TABLE(CPlugVisualLines2D) = {
    .ClassId = 0x09014000,
    .Factory = MwNew<CPlugVisualLines2D>,
};

MW_CLASS_TABLE(CPlugVisualQuads2D) = {
    .ClassId = 0x0904B000,
    .Factory = MwNew<CPlugVisualQuads2D>,
};

void CPlugVisual2D::SetShaderHint(CPlugShader* shader)
{
    auto* const generic = NodAs<CPlugShaderGeneric>(shader);
    if (!generic) return;
    generic->SetVertexColorMode(m_Flags.UseVertexColor ? generic->CopyVertex : generic->CopyGlobal, { 1, 1, 1 });
    // Inverse does nothing for flat visuals, so triangles that a mirroring place turns round stay
    // visible only if both sides are drawn.
    generic->RenderFlags.IsDoubleSided = true;
}

void CPlugVisual2D::ResizeVertexArrays(u32 count)
{
    ForEachVertexList([&](auto& list, u32 width) { list.resize(size_t(count) * width); });
    Vertices2D.resize(count);
}

void CPlugVisual2D::CopyVerticesTo(SPlugVisual3DVertex* vertices) const
{
    for (const auto& [position, direction, color] : Vertices2D)
        *vertices++ = { { position.x, position.y, 0 }, { 0, 0, -1 }, color };
}

GmBoxAligned CPlugVisual2D::GetVertexRangeBBox(u32 first, u32 count) const
{
    if (!VertexStreams.empty()) return CPlugVisual::GetVertexRangeBBox(first, count);
    GmBoxAligned box;
    // The range must lie within the vertices, as subspan does not check it.
    for (const auto& [position, direction, color] : GetVertexArray().subspan(first, count))
        box.AddBox({ { position.x, position.y, 0 }, {} });
    return box;
}

void CPlugVisual2D::Transform2D(const GmIso3& place)
{
    for (SPlugVertex2D& vertex : Vertices2D) {
        // Positions turn and move with the place, but directions must not take its translation.
        vertex.Pos.MultIso3(place);
        vertex.Dir.MultMat2(place);
    }
    for (GmVec3& position : FindVertexData<GmVec3>(EPlugVertexUsage::Position)) {
        const GmVec2 moved = GmVec2{ position.x, position.y }.MultIso3(place);
        position = { moved.x, moved.y, position.z };
    }
    MarkChanged();
}

std::optional<SPlugVisualRayHit> CPlugVisual2D::RayIntersect(const SPlugVisualRay& ray) const
{
    std::vector<GmVec3> positions;
    for (const GmVec3& position : FindVertexData<GmVec3>(EPlugVertexUsage::Position)) positions.push_back(position);
    // IntersectTriangles wants three floats per position, so the flat ones are copied with z = 0.
    for (const SPlugVertex2D& vertex : Vertices2D) positions.push_back({ vertex.Pos.x, vertex.Pos.y, 0 });
    std::vector<u16> room;
    const SPlugVertexValues<GmVec3> values = { reinterpret_cast<u8*>(positions.data()), sizeof(GmVec3),
                                               u32(positions.size()) };
    auto hit = IntersectTriangles(ray, values, GetTriangles(room));
    // The same normal as in CopyVerticesTo, whichever side the ray hits.
    if (hit) hit->Normal = { 0, 0, -1 };
    return hit;
}

void CPlugVisualLines2D::AddLine(GmVec2 from, GmVec2 to, const GmVec4& color)
{
    ResizeVertexArrays(GetOwnVertexCount() + 2);
    Vertices2D.end()[-2] = { from, { 1, 1 }, color };
    Vertices2D.end()[-1] = { to, { 1, 1 }, color };
}

u32 CPlugVisualQuads2D::GetIndexCount() const
{
    // 16-bit indices can name 0x10000 vertices, which is 16384 quads or 98304 indices. Beyond that
    // the count is 0, and CopyIndicesTo writes nothing.
    return GetOwnVertexCount() <= 0x10000 ? GetOwnVertexCount() / 4 * 6 : 0;
}

void CPlugVisualQuads2D::CopyIndicesTo(u16* indices) const
{
    // Both triangles share the edge 1-2 and turn the same way. Quad 1 gives 4, 6, 5, 5, 6, 7.
    for (u32 quad = 0; quad < GetIndexCount() / 6; ++quad)
        for (u32 corner : { 0, 2, 1, 1, 2, 3 }) *indices++ = u16(4 * quad + corner);
}

void CPlugVisualQuads2D::SetQuad(u32 quad, GmVec2 center, GmVec2 size, const GmVec4& color, float skew)
{
    for (u32 i = 0; i < 4; ++i) {
        GmVec2 corner = size * 0.5f;
        if (i & 2) corner.x = -corner.x;
        if (!(i & 1)) corner.y = -corner.y;
        // Skewing about the centre moves top and bottom in opposite directions: with size (2, 4)
        // and skew 0.5, corner 1 goes from (1, 2) to (2, 2), and corner 0 from (1, -2) to (0, -2).
        corner.x += skew * corner.y;
        const float length = std::sqrt(Dot(corner, corner));
        // A corner that coincides with the centre keeps a zero direction, which avoids a division
        // by zero.
        Vertices2D[4 * quad + i] = { center + corner, length > 0 ? corner * (1 / length) : corner, color };
    }
    MarkChanged();
}

void CPlugVisualQuads2D::SetQuadCorners(u32 quad, GmVec2 a, GmVec2 b, const std::array<GmVec4, 4>& colors)
{
    // Any two opposite corners will do: (3, 1) and (1, 5) give centre (2, 3) and size (2, 4). The
    // single colour is overwritten just below.
    SetQuad(quad, (a + b) * 0.5f, { std::fabs(b.x - a.x), std::fabs(b.y - a.y) }, colors[0]);
    SetQuadColors(quad, colors);
}

void CPlugVisualQuads2D::SetQuadColors(u32 quad, const std::array<GmVec4, 4>& colors)
{
    for (u32 i = 0; i < 4; ++i) Vertices2D[4 * quad + i].Color = colors[i];
    MarkChanged();
}
