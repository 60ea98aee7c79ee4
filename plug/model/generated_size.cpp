/*
 * Estimates the size of a generated tree without generating it. CountOf and the two CountIn
 * methods call each other down through solids and models, and share m_Known, which holds the count
 * of each generator met so far.
 */
#include "plug/model/generated_size.h"

#include "plug/geometry/solid.h"
#include "plug/model/model.h"
#include "plug/model/model_tree.h"
#include "plug/model/tree_gen_solid.h"

#include <limits>
#include <unordered_map>

namespace {

// Looks at each generator once, however often it is shown.
class CCounter {
public:
    double CountOf(const CMwNod* generator)
    {
        if (!generator) return 0;
        // Infinity stands in until the count is known. A generator that shows itself finds this
        // entry on the way down, and the infinity survives every addition on the way back up.
        const auto [known, isNew] = m_Known.try_emplace(generator, std::numeric_limits<double>::infinity());
        if (!isNew) return known->second;
        double count = 1;
        if (const auto* shown = dynamic_cast<const CPlugTreeGenSolid*>(generator)) {
            if (shown->GetSolid() && shown->GetSolid()->GetTree()) count += CountIn(*shown->GetSolid()->GetTree());
        } else if (const auto* model = dynamic_cast<const CPlugModel*>(generator); model && model->ModelTree)
            count += CountIn(*model->ModelTree);
        // Looks the entry up again, because insertions during the recursion may have rehashed the
        // map and invalidated `known`.
        return m_Known[generator] = count;
    }

private:
    double CountIn(const CPlugTree& tree)
    {
        double count = 1 + CountOf(tree.GetGenerator());
        for (const CPlugTree* below : tree.GetSubTrees())
            if (below->IsRooted()) count += CountIn(*below);
        return count;
    }
    double CountIn(const CPlugModelTree& tree)
    {
        double count = 1;
        // A generator that counts 5 and is shown by two children of a leafless node gives 1 + 2 *
        // (1 + 5) = 13.
        for (const SPlugModelChildGen& child : tree.ChildGens) count += 1 + CountOf(child.Generator.Get());
        for (const auto& child : tree.Childs) count += CountIn(*child);
        return count;
    }

    std::unordered_map<const CMwNod*, double> m_Known;
};

} // namespace

double CountGeneratedNodes(const CPlugTreeGenerator& generator) { return CCounter().CountOf(&generator); }
