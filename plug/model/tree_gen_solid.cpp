/*
 * Puts copies of a solid's tree below the nodes that have the generator. Generate first reduces
 * copies from earlier runs or files to one, then adds a deep copy to the node or, with
 * MergeInstances, handles all instances in the whole tree at once. A cleared IsRooted marks
 * generated trees; correcting, clearing and searching for empty instances all rely on that mark. A
 * search through nested solids keeps a solid from being shown inside itself.
 */
#include "plug/model/tree_gen_solid.h"

#include "core/bits.h"
#include "core/chunk_rows.h"
#include "curve/func.h"
#include "plug/geometry/solid.h"
#include "plug/model/instance_merging.h"
#include "plug/model/tree_generation_scope.h"
#include "plug/shading/material.h"
#include "system/archive_nod.h"

#include <set>

// clang-format off
MW_CLASS_TABLE(CPlugTreeGenSolid) = {
    .ClassId = 0x0909A000,
    .Factory = MwNew<CPlugTreeGenSolid>,
    .Members = {
        BITS(MergeInstances, SolidFlags),
        NODE(Solid, CPlugSolid, SET(SetSolid)),
        NODE(SolidReplaceMaterial, CPlugMaterial),
        BITS(UseCustomFuncTree, SolidFlags),
        FIELD(CustomFuncTreePhase),
        FIELD(CustomFuncTreePeriodScale),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.Solid)},
        {0x001, kReadOnly, STORES(it.Solid, it.SolidFlags)},
        {0x002, kReadOnly, STORES(it.Solid, it.SolidFlags, it.SolidReplaceMaterial)},
        {0x003, kSaved, STORES(it.Solid, it.SolidFlags, it.SolidReplaceMaterial, it.CustomFuncTreePhase,
                               it.CustomFuncTreePeriodScale)},
    },
};
// clang-format on

namespace {

// Returns the trees of a solid, and those of all solids that a CPlugTreeGenSolid in these trees shows. Leaves out the
// trees that generators have made.
std::vector<CPlugTree*> CollectShownTrees(const CPlugSolid* solid)
{
    // The list grows while the loop below walks it, so the loop uses an index, which stays valid
    // when the vector reallocates. `seen` makes the search end even if two solids show each other.
    std::vector<CPlugTree*> trees;
    std::set<const CPlugSolid*> seen;
    const auto add = [&](const CPlugSolid* shown) {
        if (shown && shown->GetTree() && seen.insert(shown).second) trees.push_back(shown->GetTree());
    };
    add(solid);
    for (size_t i = 0; i < trees.size(); ++i) {
        if (const auto* generator = dynamic_cast<CPlugTreeGenSolid*>(trees[i]->GetGenerator()))
            add(generator->GetSolid());
        std::ranges::copy_if(trees[i]->GetTreesDirectlyBelow(), std::back_inserter(trees), &CPlugTree::IsRooted);
    }
    return trees;
}

// Marks every node of `made`, not just the top one, because other code tests the flag on single
// trees.
void AddAsGenerated(CPlugTree& tree, const CMwNodRef<CPlugTree>& made)
{
    for (CPlugTree* each : made->GetHierarchy()) each->Flags.IsRooted = false;
    tree.AddChild(made.Get());
}

bool IsNamedAfter(CMwId name, CMwId source)
{
    // For the source "Post", the names "Post", "Post_" and "Post_1" match, but "Post2" does not.
    // An id without a text name matches only an equal id.
    return name == source ||
           (name.GetName() && source.GetName() && name.GetName()->starts_with(*source.GetName() + '_'));
}

// Below a node, files may hold several copies of `source`, or one that is not marked as generated. Keeps one, marks it,
// and deletes the others.
void CorrectCopies(CPlugTree& tree, CMwId source)
{
    // Collects pointers first, because deleting children while walking the child list would
    // disturb the walk.
    std::vector<CPlugTree*> copies;
    for (const auto& child : tree.GetChilds())
        if (IsNamedAfter(child->Name, source)) copies.push_back(child.Get());
    if (copies.empty()) return;
    // Prefers a copy that is already marked. If there is none, the first copy takes the name and
    // the mark.
    auto kept = std::ranges::find(copies, false, &CPlugTree::IsRooted);
    if (kept == copies.end()) {
        kept = copies.begin();
        (*kept)->Name = source;
        for (CPlugTree* each : (*kept)->GetHierarchy()) each->Flags.IsRooted = false;
    }
    copies.erase(kept);
    for (CPlugTree* copy : copies) tree.DeleteChild(copy);
}

// Collects the nodes that have `generator`. Returns false at the first such node with generated content. Stopping there
// saves time, because many instances run the search, and mostly the first instance has content already.
bool CollectEmptyInstances(CPlugTree& tree, const CPlugTreeGenerator& generator, std::vector<CPlugTree*>& instances)
{
    if (tree.GetGenerator() == &generator) {
        // A node without children counts as empty too. After a return of false, `instances` may be
        // incomplete and must not be used.
        if (!std::ranges::all_of(tree.GetChilds(), [](const auto& child) { return child->IsRooted(); })) return false;
        instances.push_back(&tree);
    }
    return std::ranges::all_of(tree.GetTreesDirectlyBelow(),
                               [&](CPlugTree* below) { return CollectEmptyInstances(*below, generator, instances); });
}

} // namespace

CPlugTreeGenSolid::CPlugTreeGenSolid() { Flags.IsSaveGenerated = true; }
CPlugTreeGenSolid::~CPlugTreeGenSolid() = default;

// Stores the raw bits of the struct, so the order and widths of the bit-fields are part of the
// file format. `Others` carries the remaining 30 bits through loading and saving.
void CPlugTreeGenSolid::SSolidFlags::Archive(CClassicArchive& archive) { archive.DoData(this, sizeof *this); }

CPlugSolid* CPlugTreeGenSolid::GetSolid() const { return Solid.Get(); }

void CPlugTreeGenSolid::SetSolid(CPlugSolid* solid)
{
    // A null solid shows no trees and therefore passes, which lets callers clear the solid.
    if (!IsUsedBy(solid)) Solid = solid;
}

bool CPlugTreeGenSolid::IsUsedBy(const CPlugSolid* solid) const
{
    return std::ranges::count(CollectShownTrees(solid), this, &CPlugTree::GetGenerator);
}

bool CPlugTreeGenSolid::Copies(const CPlugTree& tree) const
{
    return std::ranges::count(CollectShownTrees(Solid.Get()), &tree);
}

bool CPlugTreeGenSolid::CorrectsOlderFiles() const
{
    return Solid && Solid->GetTree() && Solid->GetTree()->Name.IsAssigned();
}

void CPlugTreeGenSolid::ClearGenerated(CPlugTree& tree) { tree.DeleteNonRootedChildren(); }

void CPlugTreeGenSolid::Generate(CPlugTree& tree)
{
    // The solid must not show this generator itself. SetSolid refuses such a solid, but a node with this generator may
    // have been added to the solid later.
    if (!Solid || !Solid->GetTree() || IsUsedBy(Solid.Get())) return;
    CPlugTree& source = *Solid->GetTree();
    // Must run before a copy is added, since the new copy has a matching name and would be taken
    // for an old one. A copy kept here counts as generated content: with merging nothing more is
    // added, while without merging the node ends up with two copies.
    if (source.Name.IsAssigned()) CorrectCopies(tree, source.Name);
    if (SolidFlags.MergeInstances && HasOnlyMergeableKinds(source))
        GenerateForAllInstances(tree, source);
    else
        AddCopy(tree, source.DeepCopy());
}

void CPlugTreeGenSolid::GenerateForAllInstances(CPlugTree& oneInstance, const CPlugTree& source)
{
    CPlugTree* top = &oneInstance;
    while (top->GetParent()) top = top->GetParent();
    std::vector<CPlugTree*> instances;
    // If one instance has content already, an earlier call has served the instances, and another
    // merged copy would double the geometry.
    if (!CollectEmptyInstances(*top, *this, instances)) return;
    // Generate can be called for a node that does not have this generator itself. The search does
    // not find such a node, so it is served alone. This also ensures that `instances` is not empty
    // when 1 is subtracted from its size.
    if (!std::ranges::count(instances, &oneInstance)) instances = { &oneInstance };

    const size_t otherCount = instances.size() - 1;
    const CMwNodRef<CPlugTree> merged = otherCount ? MergeInstances(source, instances, oneInstance) : nullptr;
    // Without a merged tree, each other instance needs a full copy. If that number is refused,
    // only the requested node gets one.
    if (otherCount && !merged && !CTreeGenerationScope::ReserveForOtherTrees(*this, otherCount))
        instances = { &oneInstance };
    // The merged tree goes to one instance only. The others receive just the lights, each its own
    // copy because every copy gets a different parent.
    const CMwNodRef<CPlugTree> lights = merged ? CopyLights(*merged) : nullptr;
    for (CPlugTree* instance : instances) {
        if (!merged)
            AddCopy(*instance, source.DeepCopy());
        else if (instance == &oneInstance)
            AddCopy(oneInstance, merged);
        else if (lights)
            AddAsGenerated(*instance, lights->Copy(true));
        instance->UpdateBBox();
    }
}

void CPlugTreeGenSolid::AddCopy(CPlugTree& tree, const CMwNodRef<CPlugTree>& copy) const
{
    // Only ever switches the flags on, so a node that was visible or collidable stays so.
    tree.Flags.IsVisible |= copy->Flags.IsVisible;
    tree.Flags.IsCollidable |= copy->Flags.IsCollidable;
    AddAsGenerated(tree, copy);
    if (!SolidReplaceMaterial) return;

    // Covers earlier generated children as well as the new copy, but leaves the node's own trees
    // alone.
    for (const auto& child : tree.GetChilds())
        for (CPlugTree* each : child->GetHierarchy())
            if (!child->IsRooted() && each->Visual) each->SetMaterial(SolidReplaceMaterial.Get());
    if (!SolidFlags.UseCustomFuncTree) return;
    // Changes the new copy only. Scaling earlier copies again would multiply their period twice: 2
    // with a scale of 3 would become 6, then 18.
    for (CPlugTree* each : copy->GetHierarchy()) {
        // Works on a clone, so that other trees that share the function keep their phase and
        // period.
        const CMwNodRef<CFuncTree> own = each->FuncTree ? CloneNodViaArchive(*each->FuncTree) : nullptr;
        if (!own) continue;
        own->SetPhase(CustomFuncTreePhase);
        own->SetPeriod(own->Period * CustomFuncTreePeriodScale);
        each->FuncTree = own;
    }
}
