#pragma once

#include "plug/model/tree_generator.h"

// Limits how many nodes generators make. A solid or model can show another one several times, which shows others in
// turn, so that a small file could ask for more nodes than fit into memory. All generators that run while the outermost
// CTreeGenerationScope exists share one budget.
class CTreeGenerationScope {
public:
    CTreeGenerationScope();
    CTreeGenerationScope(const CTreeGenerationScope&) = delete;
    ~CTreeGenerationScope();

    static void Run(CPlugTreeGenerator& generator, CPlugTree& tree); // does nothing if that would make too many nodes
    // To be called by a generator that also fills `treeCount` other trees. Takes their nodes from the budget, and
    // returns false if it does not suffice. For a generator that runs within another one, takes none and returns true:
    // only the outermost generator takes nodes from the budget.
    static bool ReserveForOtherTrees(const CPlugTreeGenerator& generator, size_t treeCount);
};
