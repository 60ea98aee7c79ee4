/*
 * Keeps a mesh as three 16-bit indices for each triangle and edits those indices. Loading fills
 * the index buffer from a chunk, and the other methods walk the same buffer in groups of three.
 * Inserting and removing triangles also shifts the indices behind them, so both belong together
 * with a matching change of the vertex arrays.
 */
#include "plug/geometry/visuals/visual_indexed_triangles.h"

#include "core/archive.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugVisualIndexedTriangles) = {
    .ClassId = 0x0901E000,
    .Factory = MwNew<CPlugVisualIndexedTriangles>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& visual, CClassicArchive& archive) {
            u32 triangleCount = 0;
            archive.DoNat32(&triangleCount);
            // Computed in 64 bits, because a large count times 6 would wrap in 32. The check comes
            // before the resize, so the count is tested before memory is taken for it.
            const u64 size = u64(triangleCount) * 3 * sizeof(u16);
            archive.CheckBytesLeft(size);
            visual.GetIndices().resize(size / sizeof(u16));
            archive.DoData(visual.GetIndices().data(), u32(size));
        }},
    },
};

void CPlugVisualIndexedTriangles::Inverse()
{
    CFastBuffer<u16>& indices = GetIndices();
    // Swapping two corners reverses a triangle: (0, 1, 2) becomes (1, 0, 2).
    for (size_t i = 0; i + 2 < indices.size(); i += 3) std::swap(indices[i], indices[i + 1]);
    NegNormals();
    MarkIndexationChanged();
}

std::vector<u16> CPlugVisualIndexedTriangles::GetAdjacentVertices(u32 vertex) const
{
    std::vector<u16> adjacent;
    const std::span<const u16> indices = GetIndexArray();
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        const auto triangle = indices.subspan(i, 3);
        if (std::ranges::find(triangle, vertex) == triangle.end()) continue;
        for (u16 corner : triangle)
            if (corner != vertex && std::ranges::find(adjacent, corner) == adjacent.end()) adjacent.push_back(corner);
    }
    return adjacent;
}

// Inserts the triangles of `source`. Raises the indices of the triangles after them, because their vertices come after
// the new ones.
u32 CPlugVisualIndexedTriangles::InsertTriangleIndices(u32 firstIndex, const CPlugVisual3D& source, u32 firstVertex)
{
    CFastBuffer<u16>& indices = GetIndices();
    // Done before the insertion, so that the new indices are not raised as well.
    for (u16& index : std::span(indices).subspan(firstIndex)) index = u16(index + source.GetVertexCount());
    std::vector<u16> room;
    const std::span<const u16> added = source.GetTriangles(room);
    indices.insert(indices.begin() + firstIndex, added.begin(), added.end());
    for (u16& index : std::span(indices).subspan(firstIndex, added.size())) index = u16(index + firstVertex);
    return u32(added.size());
}

u32 CPlugVisualIndexedTriangles::RemoveTriangleIndices(u32 firstIndex, u32 endIndex, u32 vertexCount)
{
    CFastBuffer<u16>& indices = GetIndices();
    indices.erase(indices.begin() + firstIndex, indices.begin() + endIndex);
    // After the erase, the later triangles start at `firstIndex`. Their vertices move down by
    // `vertexCount`.
    for (u16& index : std::span(indices).subspan(firstIndex)) index = u16(index - vertexCount);
    return endIndex - firstIndex;
}
