#pragma once

#include "plug/model/tree_generator.h"

// Limits how many nodes generators make. Solids and models that show each other several times multiply, so that a small
// file could ask for more nodes than fit into memory. All generators that run while the outermost CTreeGenerationScope
// exists share one budget.
class CTreeGenerationScope {
public:
    CTreeGenerationScope();
    CTreeGenerationScope(const CTreeGenerationScope&) = delete;
    ~CTreeGenerationScope();

    static void Run(CPlugTreeGenerator& generator, CPlugTree& tree); // does nothing if that would make too many nodes
    // To be called by generators that also fill other trees. Returns false if the outermost generator would give these
    // too many nodes.
    static bool ReserveForOtherTrees(const CPlugTreeGenerator& generator, size_t treeCount);
};
