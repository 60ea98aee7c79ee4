#pragma once

#include "core/gm/gm_point_cells.h"
#include "plug/crystal/vertex.h"

// Finds vertices by their position without looking at all of them. Vertices must not move after they were added.
class CCrystalVertexCells {
public:
    explicit CCrystalVertexCells(float squaredReach) : m_SquaredReach(squaredReach), m_Cells(std::sqrt(squaredReach)) {}

    void Add(CCrystalVertex* vertex);
    // Returns the vertices that lie exactly at `position`, or nearer to it than the root of `squaredReach`. Deleted
    // vertices are left out. The list is valid until the next search.
    CCrystalVertices FindAll(const GmVec3& position);
    // prefers vertices exactly at `position`, then the lowest id
    CCrystalVertex* FindExactOrFirst(const GmVec3& position);

private:
    const float m_SquaredReach;
    GmPointCells m_Cells;
    std::vector<CCrystalVertex*> m_Vertices, m_Found;
};
