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

    // lets `generator` fill `tree`, unless that would make too many nodes
    static void Run(CPlugTreeGenerator& generator, CPlugTree& tree);
    // For generators that also fill other trees. Returns false if these would get too many nodes.
    static bool MayFillOthers(const CPlugTreeGenerator& generator, size_t treeCount);
};
