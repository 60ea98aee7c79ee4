#pragma once

#include "plug/model/tree_generator.h"

// Solids and models that show each other several times multiply: a small file could ask for more nodes than there is
// memory. So all that generates while the outermost of these stands shares one budget.
class CPlugGeneration {
public:
    CPlugGeneration();
    CPlugGeneration(const CPlugGeneration&) = delete;
    ~CPlugGeneration();

    static void Run(CPlugTreeGenerator& generator, CPlugTree& tree); // unless it makes too many nodes
    // For a generator that fills other trees besides: false when they are too many.
    static bool MayFillOthers(const CPlugTreeGenerator& generator, size_t treeCount);
};
