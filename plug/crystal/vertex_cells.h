#pragma once

#include "core/gm/gm_point_cells.h"
#include "plug/crystal/vertex.h"

// Finds vertices by their position without a look at all of them. They must not move while they are in it.
class CCrystalVertexCells {
public:
    explicit CCrystalVertexCells(float squaredReach) : m_SquaredReach(squaredReach), m_Cells(std::sqrt(squaredReach)) {}

    void Add(CCrystalVertex* vertex);
    // The living ones that lie exactly there or nearer than the reach, in no order. Valid until the next search.
    CCrystalVertices FindAll(const GmVec3& position);
    CCrystalVertex* FindFirst(const GmVec3& position); // of those that lie exactly there, else of the others

private:
    const float m_SquaredReach;
    GmPointCells m_Cells;
    std::vector<CCrystalVertex*> m_Vertices, m_Found;
};
