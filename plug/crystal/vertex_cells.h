#pragma once

#include "plug/crystal/vertex.h"

#include <unordered_map>

// Finds vertices by their position without a look at all of them. They must not move while they are in it.
class CCrystalVertexCells {
public:
    explicit CCrystalVertexCells(float squaredReach);

    void Add(CCrystalVertex* vertex);
    // The living ones that lie exactly there or nearer than the reach, in no order. Valid until the next search.
    CCrystalVertices FindAll(const GmVec3& position);
    CCrystalVertex* FindFirst(const GmVec3& position); // of those that lie exactly there, else of the others

private:
    s64 GetLine(double coordinate) const;

    const float m_SquaredReach;
    const double m_Reach, m_CellSize;
    std::unordered_multimap<u64, CCrystalVertex*> m_Cells;
    std::vector<CCrystalVertex*> m_Found;
};
