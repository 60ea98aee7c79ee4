#pragma once

#include "core/gm/gm.h"

#include <span>

// The corners at each vertex, by rising numbers.
class CVertexCorners {
public:
    CVertexCorners(std::span<const u32> cornerVertices, u32 vertexCount);

    std::span<const u32> operator[](u32 vertex) const
    {
        return std::span(m_Corners).subspan(m_First[vertex], m_First[vertex + 1] - m_First[vertex]);
    }

private:
    std::vector<u32> m_First, m_Corners;
};
