#include "plug/model/tree_generation_scope.h"

#include "core/log.h"
#include "plug/geometry/solid.h"
#include "plug/model/model.h"
#include "plug/model/model_tree.h"
#include "plug/model/tree_gen_solid.h"

#include <limits>
#include <unordered_map>

namespace {

thread_local u32 s_Depth = 0, s_RunDepth = 0;
thread_local double s_NodesLeft = 0;

// Estimates how many nodes a generator makes. A generator that is met several times counts each time, but is looked at
// only once.
class CCounter {
public:
    double CountOf(const CMwNod* generator)
    {
        if (!generator) return 0;
        const auto [known, isNew] = m_Known.try_emplace(generator, std::numeric_limits<double>::infinity());
        if (!isNew) return known->second;
        double count = 1;
        if (const auto* shown = dynamic_cast<const CPlugTreeGenSolid*>(generator)) {
            if (shown->GetSolid() && shown->GetSolid()->GetTree()) count += CountIn(*shown->GetSolid()->GetTree());
        } else if (const auto* model = dynamic_cast<const CPlugModel*>(generator); model && model->ModelTree)
            count += CountIn(model->ModelTree.Get());
        return m_Known[generator] = count;
    }

private:
    double CountIn(const CPlugTree& tree)
    {
        double count = 1 + CountOf(tree.GetGenerator());
        for (const CPlugTree* below : tree.GetTreesDirectlyBelow())
            if (below->IsRooted()) count += CountIn(*below);
        return count;
    }
    double CountIn(const CPlugModelTree* tree)
    {
        if (!tree) return 0;
        const auto [known, isNew] = m_Known.try_emplace(tree, std::numeric_limits<double>::infinity());
        if (!isNew) return known->second;
        double count = 1;
        for (const SPlugModelChildGen& child : tree->ChildGens) count += 1 + CountOf(child.GeneratorOrLight.Get());
        for (const auto& child : tree->Childs) count += CountIn(child.Get());
        return m_Known[tree] = count;
    }

    std::unordered_map<const CMwNod*, double> m_Known;
};

// Takes the nodes that `generator` makes in `times` runs from the budget, including those of all solids and models that
// it shows. Returns false, and takes none, if the budget does not suffice. A generator that shows itself counts as
// infinitely many nodes.
bool TakeFromBudget(const CPlugTreeGenerator& generator, size_t times)
{
    const double count = CCounter().CountOf(&generator) * double(times);
    const bool isThere = count <= s_NodesLeft;
    if (isThere)
        s_NodesLeft -= count;
    else
        Log("A generator is left out, because it makes too many nodes.");
    return isThere;
}

} // namespace

CTreeGenerationScope::CTreeGenerationScope()
{
    if (!s_Depth++) s_NodesLeft = 1 << 18;
}

CTreeGenerationScope::~CTreeGenerationScope() { --s_Depth; }

// Only the outermost generator takes nodes from the budget: these include the nodes of the generators that it runs.
void CTreeGenerationScope::Run(CPlugTreeGenerator& generator, CPlugTree& tree)
{
    const struct SRun {
        SRun() { ++s_RunDepth; }
        ~SRun() { --s_RunDepth; }
    } run;
    if (s_RunDepth > 1 || TakeFromBudget(generator, 1)) generator.Generate(tree);
}

bool CTreeGenerationScope::ReserveForOtherTrees(const CPlugTreeGenerator& generator, size_t treeCount)
{
    return s_RunDepth != 1 || TakeFromBudget(generator, treeCount);
}
