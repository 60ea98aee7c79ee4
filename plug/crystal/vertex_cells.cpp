/*
 * Stores each vertex and its position under the same index in two containers, so that a search
 * needs to test only the candidates that the cells return.
 */
#include "plug/crystal/vertex_cells.h"

#include <algorithm>

void CCrystalVertexCells::Add(CCrystalVertex* vertex)
{
    m_Cells.Add(vertex->Position);
    m_Vertices.push_back(vertex);
}

CCrystalVertices CCrystalVertexCells::FindAll(const GmVec3& position)
{
    m_Found.clear();
    for (const u32 i : m_Cells.FindCandidates(position)) {
        const GmVec3& at = m_Vertices[i]->Position;
        // The test for equality is not redundant: with a reach of 0, no distance is less than it,
        // and even an exact match would be lost.
        if (m_Vertices[i]->IsAlive && (at == position || SquaredLength(at - position) < m_SquaredReach))
            m_Found.push_back(m_Vertices[i]);
    }
    return m_Found;
}

CCrystalVertex* CCrystalVertexCells::FindExactOrFirst(const GmVec3& position)
{
    // False sorts before true, so exact matches come first and the id decides among equals.
    const auto rank = [&](const CCrystalVertex* vertex) { return std::pair(vertex->Position != position, vertex->Id); };
    const CCrystalVertices found = FindAll(position);
    return found.empty() ? nullptr : std::ranges::min(found, {}, rank);
}
