/*
 * Makes a copy of a model's tree that the conversion may change, and lists the meshes in such a
 * tree. CModelTreeCloner does the copying: Clone handles a node and its children, and calls
 * AddInstance for each generator that is a model with a tree, which calls Clone again for that
 * tree. CollectModelTreeMeshes then works on any tree, cloned or not.
 */
#include "plug/model/conversion/model_tree_copy.h"

#include "core/log.h"
#include "plug/model/model.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <algorithm>
#include <unordered_set>

namespace {

// Serves one copy run: instance numbers, the set of copied nodes and the repeat count add up over
// the whole tree, nested models included.
class CModelTreeCloner {
public:
    // Null meshes, surfaces and children are dropped. Beyond the repeat limit, a node comes back
    // with its properties but without content, so callers never get null.
    CMwNodRef<CPlugModelTree> Clone(const CPlugModelTree& tree)
    {
        CMwNodRef<CPlugModelTree> copy = CopyModelTreeNodeProperties(tree);
        if (!MayCopyContent(tree)) return copy;
        const auto isThere = [](const auto& placed) { return bool(placed.Nod); };
        std::ranges::copy_if(tree.LodMeshes, std::back_inserter(copy->LodMeshes), isThere);
        std::ranges::copy_if(tree.Surfaces, std::back_inserter(copy->Surfaces), isThere);
        // Inside an instance each LodMesh is copied deeply, so that changing one instance leaves
        // its siblings alone. Outside of instances the meshes stay shared with the source. The
        // null entries must be gone by now, because each entry is dereferenced.
        if (!m_Open.empty())
            for (auto& [lodMesh, location] : copy->LodMeshes) lodMesh = lodMesh->DeepCopy();

        for (const auto& child : tree.Childs)
            if (child) copy->AddChild(Clone(*child).Get());
        // Generators that are no model, or a model without a tree, are kept as they are.
        for (const SPlugModelChildGen& child : tree.ChildGens) {
            auto* const model = NodAs<CPlugModel>(child.GeneratorOrLight.Get());
            if (model && model->ModelTree)
                AddInstance(*copy, *model, child.Location);
            else
                copy->ChildGens.push_back(child);
        }
        return copy;
    }

private:
    // Returns false if `node` was copied before, and too many nodes were copied repeatedly already. Without this limit,
    // a small file could ask for more nodes than fit into memory, because each model can contain another one several
    // times.
    bool MayCopyContent(const CPlugModelTree& node)
    {
        constexpr u32 kMaxRepeats = 1 << 18;
        // The first visit of a node is free, because insert succeeds and the counter is not
        // reached. 100 instances of a model with one node thus count as 99 repeats.
        if (m_Copied.insert(&node).second || ++m_RepeatCount <= kMaxRepeats) return true;
        // The count goes on rising past the limit, so this equality holds once and the message is
        // not repeated.
        if (m_RepeatCount == kMaxRepeats + 1) Log("[Import] A model repeats too many nodes: the rest is left out.");
        return false;
    }

    void AddInstance(CPlugModelTree& parent, const CPlugModel& model, const GmIso4& location)
    {
        // The list holds just the models on the current path, so the same model may stand several
        // times side by side.
        if (std::ranges::count(m_Open, &model))
            return Log("[Import] A model contains itself: the inner copy is left out.");
        // Taken before the recursion, so an instance has a lower number than those nested in it.
        const s32 instance = m_InstanceCount++;
        m_Open.push_back(&model);
        const CMwNodRef<CPlugModelTree> copy = Clone(*model.ModelTree);
        m_Open.pop_back();
        copy->InstanceIndex = instance;
        // Applies the tree's own location first, then the place that the generator gives it.
        copy->Location.MultLeft(location);
        SPlugModelTreeIterator walk(*copy);
        while (CPlugModelTree* node = walk.Next()) node->Flags.OptimIsKeepTree = false;
        parent.AddChild(copy.Get());
    }

    std::vector<const CPlugModel*> m_Open; // the models that are being instanced, one inside the other
    s32 m_InstanceCount = 0;
    std::unordered_set<const CPlugModelTree*> m_Copied;
    u32 m_RepeatCount = 0;
};

} // namespace

// InstanceIndex is not taken over; AddInstance sets it on the top node of an instance.
CMwNodRef<CPlugModelTree> CopyModelTreeNodeProperties(const CPlugModelTree& node)
{
    CMwNodRef<CPlugModelTree> copy(new CPlugModelTree);
    copy->Id = node.Id;
    copy->Location = node.Location;
    copy->RotationPivot = node.RotationPivot;
    copy->ScalePivot = node.ScalePivot;
    copy->Flags = node.Flags;
    copy->AuxNods = node.AuxNods;
    copy->AuxPairs = node.AuxPairs;
    return copy;
}

CMwNodRef<CPlugModelTree> CloneModelTreeWithInstances(const CPlugModelTree& tree)
{
    return CModelTreeCloner().Clone(tree);
}

// The model must have a tree.
CMwNodRef<CPlugModelTree> CloneTreeAndEmptyUsedUpModel(const CPlugModel& model, const SPlugModelConvertParams& params)
{
    CMwNodRef<CPlugModelTree> tree = CloneModelTreeWithInstances(*model.ModelTree);
    // Clearing has to follow the cloning, which reads these lists. Models among the generators
    // keep their LodMeshes, as the walk covers the model's own tree; their instances hold deep
    // copies anyway.
    SPlugModelTreeIterator walk(*model.ModelTree);
    while (CPlugModelTree* const node = params.IsModelUsedUp ? walk.Next() : nullptr) node->LodMeshes.clear();
    return tree;
}

std::vector<SPlugPlaced<CPlugModelMesh>> CollectModelTreeMeshes(CPlugModelTree& root)
{
    std::vector<SPlugPlaced<CPlugModelMesh>> meshes;
    SPlugModelTreeIterator walk(root);
    while (const CPlugModelTree* node = walk.Next())
        for (const auto& [lodMesh, nodeLocation] : node->LodMeshes) {
            if (!lodMesh || lodMesh->Levels.empty()) continue;
            // The location is built from the inside out: mesh within its level, LodMesh within the
            // node, then the node with its ancestors.
            for (const auto& [mesh, location] : lodMesh->Levels[0].Meshes)
                if (mesh)
                    meshes.push_back(
                        { mesh, GmIso4(location).MultLeft(nodeLocation).MultLeft(node->GetGlobalLocation()) });
        }
    return meshes;
}
