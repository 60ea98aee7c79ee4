#include "plug/model/mesh/vertex_corners.h"

CVertexCorners::CVertexCorners(std::span<const u32> cornerVertices, u32 vertexCount)
    : m_First(vertexCount + 1), m_Corners(cornerVertices.size())
{
    for (const u32 vertex : cornerVertices) ++m_First[vertex];
    u32 end = 0;
    // Sets `first` to the end of a vertex's list. The next loop fills the lists backwards, and thereby moves `first` to
    // the start.
    for (u32& first : m_First) first = end += first;
    for (u32 corner = u32(cornerVertices.size()); corner--;) m_Corners[--m_First[cornerVertices[corner]]] = corner;
}
