#pragma once

#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

// A mesh over a surface that is given as a function: at(u, v) for u and v from 0 to 1 is a position. Texture layer 0
// holds (u, v). The triangles are counter-clockwise in the texture, and also when seen from the side to which dP/du x
// dP/dv points.
template <class F> CMwNodRef<CPlugVisualIndexedTriangles> MakeSurface(u32 countU, u32 countV, F at)
{
    CMwNodRef<CPlugVisualIndexedTriangles> visual(new CPlugVisualIndexedTriangles);
    visual->SetVertexCount((countU + 1) * (countV + 1));
    visual->AddTexCoordLayer();
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    for (u32 v = 0; v <= countV; ++v)
        for (u32 u = 0; u <= countU; ++u) {
            const u32 vertex = v * (countU + 1) + u;
            uvs[vertex] = { float(u) / float(countU), float(v) / float(countV) };
            visual->GetVertexArray()[vertex] = { at(uvs[vertex].x, uvs[vertex].y), {}, { 1, 1, 1, 1 } };
        }
    for (u32 v = 0; v < countV; ++v)
        for (u32 u = 0; u < countU; ++u) {
            const u32 a = v * (countU + 1) + u, b = a + 1, c = a + countU + 1, d = c + 1;
            for (u32 index : { a, b, d, a, d, c }) visual->GetIndices().push_back(u16(index));
        }
    visual->ComputeBBox();
    return visual;
}

inline GmVec3 TorusAt(float u, float v)
{
    const float a = 2 * kPi * u, b = 2 * kPi * v, r = 3 + std::cos(b);
    return { r * std::cos(a), r * std::sin(a), std::sin(b) };
}

// Returns a copy of the mesh that holds its vertices in a stream. The colours of the vertices become white, and only
// texture layer 0 is copied.
inline CMwNodRef<CPlugVisualIndexedTriangles> CopyToStream(const CPlugVisualIndexedTriangles& source)
{
    using enum EPlugVertexUsage;
    CMwNodRef<CPlugVisualIndexedTriangles> visual = source.NewInstance();
    const CMwNodRef<CPlugVertexStream> stream = new CPlugVertexStream;
    stream->SetFormat(source.GetVertexFormat() | VertexFormatBit(Color0), source.GetVertexCount());
    visual->SetVertexCount(0);
    visual->RemoveTexCoordLayers();
    visual->VertexStreams = { stream };
    const auto copy = [&]<class T>(EPlugVertexUsage usage, T) {
        const auto from = source.FindVertexData<T>(usage);
        const auto to = visual->FindVertexData<T>(usage);
        for (u32 i = 0; i < to.Count; ++i) to[i] = from[i];
    };
    for (const auto usage : { Position, Normal, TangentU, TangentV }) copy(usage, GmVec3());
    copy(TexCoord0, GmVec2());
    visual->FillVertexColor({ 1, 1, 1, 1 });
    return visual;
}
