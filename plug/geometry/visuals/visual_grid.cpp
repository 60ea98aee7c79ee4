/*
 * Builds a flat grid of vertices and derives its triangles on demand from the two point counts, so
 * that no indices are stored. The property setters limit their value and pass it to SetGrid, which
 * makes all vertices anew and so drops earlier bending. The functions that need whole rows first
 * ask GetIndexCount, which returns 0 when the counts and the vertices disagree.
 */
#include "plug/geometry/visuals/visual_grid.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugVisualGrid) = {
    .ClassId = 0x0903B000,
    .Factory = MwNew<CPlugVisualGrid>,
    .Members = {
        FIELD(NbPointX, SET(SetNbPointX)),
        FIELD(NbPointZ, SET(SetNbPointZ)),
        FIELD(RangeX, SET(SetRangeX)),
        FIELD(RangeZ, SET(SetRangeZ)),
        ACTION(Courbificateur),
        FIELD(Courbifiant),
        FIELD(Courbifiant2),
    },
    .Chunks = {
        // The vertices are saved by CPlugVisual3D, because they may have been bent since the grid was made.
        {0x000, kSaved, [](Self& grid, CClassicArchive& archive) {
            // Reading fills the fields directly, since SetGrid would replace the saved vertices.
            archive.DoNat32(&grid.NbPointX);
            archive.DoNat32(&grid.NbPointZ);
            archive.DoReal(&grid.RangeX);
            archive.DoReal(&grid.RangeZ);
        }},
    },
};

MW_CLASS_TABLE(CPlugVisualPath) = {
    .ClassId = 0x0903C000,
    .Factory = MwNew<CPlugVisualPath>,
};

void CPlugVisualGrid::SetNbPointX(u32 count)
{
    // On a new grid the other count is still 0, so the first count that is set makes no vertices
    // and the second one fills the grid.
    count = std::max(count, 2u);
    if (count != NbPointX) SetGrid(count, NbPointZ, RangeX, RangeZ);
}

void CPlugVisualGrid::SetNbPointZ(u32 count)
{
    count = std::max(count, 2u);
    if (count != NbPointZ) SetGrid(NbPointX, count, RangeX, RangeZ);
}

void CPlugVisualGrid::SetRangeX(float range)
{
    range = std::max(range, 0.001f);
    if (range != RangeX) SetGrid(NbPointX, NbPointZ, range, RangeZ);
}

void CPlugVisualGrid::SetRangeZ(float range)
{
    range = std::max(range, 0.001f);
    if (range != RangeZ) SetGrid(NbPointX, NbPointZ, RangeX, range);
}

bool CPlugVisualGrid::SetGrid(u32 countX, u32 countZ, float rangeX, float rangeZ)
{
    // The product needs 64 bits: 65536 * 65536 would wrap to 0 in 32 bits and pass the test.
    if (u64(countX) * countZ > 0x10000) return false;
    NbPointX = countX;
    NbPointZ = countZ;
    RangeX = rangeX;
    RangeZ = rangeZ;
    SetVertexCount(countX * countZ);
    m_BBox = { {}, { rangeX / 2, 0, rangeZ / 2 } };
    // Three points over a range of 4 give a step of 2 and lie at -2, 0 and 2. A side with a single
    // point gets step 0 instead of a division by zero.
    const float stepX = countX > 1 ? rangeX / float(countX - 1) : 0,
                stepZ = countZ > 1 ? rangeZ / float(countZ - 1) : 0;
    for (u32 i = 0; i < m_Vertices.size(); ++i) {
        const u32 column = i % countX, row = i / countX;
        const GmVec3 position = { stepX * float(column) - rangeX / 2, 0, rangeZ / 2 - stepZ * float(row) };
        m_Vertices[i] = { position, { 0, 1, 0 }, { 1, 1, 1, 1 } };
    }
    MarkChanged();
    MarkIndexationChanged();
    return true;
}

u32 CPlugVisualGrid::GetIndexCount() const
{
    const bool isWhole = u64(NbPointX) * NbPointZ == GetOwnVertexCount() && GetOwnVertexCount() <= 0x10000;
    return isWhole && NbPointX >= 2 && NbPointZ >= 2 ? (NbPointX - 1) * (NbPointZ - 1) * 6 : 0;
}

void CPlugVisualGrid::CopyIndicesTo(u16* indices) const
{
    if (!GetIndexCount()) return;
    for (u32 row = 0; row + 1 < NbPointZ; ++row)
        for (u32 column = 0; column + 1 < NbPointX; ++column) {
            // Both triangles share the diagonal from a to b + 1. With three columns, the first
            // cell has a = 0 and b = 3, which gives 3, 0, 4 and 0, 1, 4.
            const u32 a = row * NbPointX + column, b = a + NbPointX;
            for (u32 index : { b, a, b + 1, a, a + 1, b + 1 }) *indices++ = u16(index);
        }
}

std::vector<u16> CPlugVisualGrid::GetAdjacentVertices(u32 vertex) const
{
    std::vector<u16> adjacent;
    if (!GetIndexCount() || vertex >= GetOwnVertexCount()) return adjacent;
    const u32 column = vertex % NbPointX, row = vertex / NbPointX;
    // Only the diagonals up left and down right are edges of triangles. In a grid of 3 by 3,
    // vertex 4 has the neighbours 3, 0, 5, 8, 1 and 7.
    const bool hasLeft = column > 0, hasRight = column + 1 < NbPointX, hasUp = row > 0, hasDown = row + 1 < NbPointZ;
    if (hasLeft) adjacent.push_back(u16(vertex - 1));
    if (hasLeft && hasUp) adjacent.push_back(u16(vertex - NbPointX - 1));
    if (hasRight) adjacent.push_back(u16(vertex + 1));
    if (hasRight && hasDown) adjacent.push_back(u16(vertex + NbPointX + 1));
    if (hasUp) adjacent.push_back(u16(vertex - NbPointX));
    if (hasDown) adjacent.push_back(u16(vertex + NbPointX));
    return adjacent;
}

void CPlugVisualGrid::Inverse()
{
    NegNormals();
    MarkIndexationChanged();
}

void CPlugVisualGrid::SetDefaultTexCoords(u32 layer)
{
    const auto uvs = FindVertexData<GmVec2>(TexCoordUsage(layer));
    // A count above 0 also proves that both sides have two points or more, so the divisors below
    // are not 0.
    if (!GetIndexCount()) return;
    for (u32 i = 0; i < uvs.Count; ++i) {
        const u32 column = i % NbPointX, row = i / NbPointX;
        uvs[i] = { float(column) / float(NbPointX - 1), float(row) / float(NbPointZ - 1) };
    }
}

void CPlugVisualGrid::Courbificateur()
{
    const u32 count = GetOwnVertexCount();
    // The angle grows with the vertex number, so each row goes on where the row before it stopped.
    for (u32 i = 0; i < count; ++i)
        m_Vertices[i].Pos.y = std::sin(Courbifiant * 6.28f * (float(i) / float(count))) * Courbifiant2;
    MarkChanged();
    MarkIndexationChanged();
}
