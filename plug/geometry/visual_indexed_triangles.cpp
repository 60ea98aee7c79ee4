/*
 * Reads the old chunk of triangle indices and turns triangles round together with their normals.
 */
#include "plug/geometry/visual_indexed_triangles.h"

#include "core/archive.h"
#include "plug/geometry/blend_shapes.h"

MW_CLASS_TABLE(CPlugVisualIndexedTriangles) = {
    .ClassId = 0x0901E000,
    .Factory = MwNew<CPlugVisualIndexedTriangles>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& visual, CClassicArchive& archive) {
            u32 triangleCount = 0;
            archive.DoNat32(&triangleCount);
            // Computed in 64 bits so that a large count cannot wrap, and checked before the
            // resize. 2 triangles give 12 bytes, thus 6 indices.
            const u64 size = u64(triangleCount) * 3 * sizeof(u16);
            archive.CheckRoomFor(size);
            visual.GetIndices().resize(size / sizeof(u16));
            archive.DoData(visual.GetIndices().data(), u32(size));
        }},
    },
};

void CPlugVisualIndexedTriangles::Inverse()
{
    CFastBuffer<u16>& indices = GetIndices();
    // Swapping two corners reverses the winding; an incomplete triangle at the end stays as it is.
    for (size_t i = 0; i + 2 < indices.size(); i += 3) std::swap(indices[i], indices[i + 1]);
    NegNormals();
    if (GetBlendShapes()) GetBlendShapes()->NegNormals();
    MarkIndexationChanged();
}
