/*
 * Stores triangles as a strip, where each index after the second forms a triangle with the two
 * before it. The constructor converts a triangle list, and ForEachTriangle turns the strip back
 * into single triangles for both counting and copying, so the two agree.
 */
#include "plug/geometry/visuals/visual_indexed_strip.h"

#include "core/archive.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

#include <meshoptimizer.h>

MW_CLASS_TABLE(CPlugVisualIndexedStrip) = {
    .ClassId = 0x0902A000,
    .Factory = MwNew<CPlugVisualIndexedStrip>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& visual, CClassicArchive& archive) { archive.DoArray(&visual.GetIndices()); }},
    },
};

CPlugVisualIndexedStrip::CPlugVisualIndexedStrip(const CPlugVisualIndexedTriangles& triangles)
    : CPlugVisualIndexed(triangles)
{
    const std::vector<u32> indices(GetIndices().begin(), GetIndices().end());
    // The bound is the worst case, and the result is then cut to its real length. The restart
    // index 0 makes meshoptimizer join strips by triangles without area.
    std::vector<u32> strip(meshopt_stripifyBound(indices.size()));
    strip.resize(meshopt_stripify(strip.data(), indices.data(), indices.size(), GetVertexCount(), 0));
    GetIndices().assign(strip.begin(), strip.end());
}

// Every second triangle of a strip is wound the other way.
template <class F> static void ForEachTriangle(std::span<const u16> strip, F add)
{
    for (size_t i = 0; i + 2 < strip.size(); ++i) {
        const u16 a = strip[i], b = strip[i + 1], c = strip[i + 2];
        // Skipped triangles still advance i, which keeps the winding right: 0, 1, 2, 3 gives 0, 1,
        // 2 and 1, 3, 2.
        if (a == b || b == c || c == a) continue;
        if (i % 2)
            add(a, c, b);
        else
            add(a, b, c);
    }
}

u32 CPlugVisualIndexedStrip::GetIndexCount() const
{
    u32 count = 0;
    ForEachTriangle(GetIndexArray(), [&](u16, u16, u16) { count += 3; });
    return count;
}

void CPlugVisualIndexedStrip::CopyIndicesTo(u16* indices) const
{
    ForEachTriangle(GetIndexArray(), [&](u16 a, u16 b, u16 c) {
        for (u16 index : { a, b, c }) *indices++ = index;
    });
}

void CPlugVisualIndexedStrip::Inverse()
{
    MarkChanged();
    MarkIndexationChanged();
}
