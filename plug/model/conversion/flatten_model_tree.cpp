/*
 * Collapses a model tree by recursion. Each kept node becomes a new node, and Collect moves the
 * content of the dropped nodes below it into it, multiplying their locations on the way. Kept
 * children gather in a list first, so that PairDamageParts can merge damaged forms into their
 * intact siblings before the list is attached. Meshes stay shared with the source; a lod mesh is
 * copied only when it receives a damage frame.
 */
#include "plug/model/conversion/flatten_model_tree.h"

#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <set>

namespace {

using CNodeList = std::vector<CMwNodRef<CPlugModelTree>>;

bool HasOneLodMesh(const CPlugModelTree& node) { return node.LodMeshes.size() == 1 && node.LodMeshes[0].Nod; }

// Returns the only mesh of a node, with its location in the space of the node's parent.
SPlugPlaced<CPlugModelMesh> GetOnlyMesh(const CPlugModelTree& node)
{
    // Requires one lod mesh with one level and one mesh, which AddDamageFrame checks first. The
    // locations are applied from the inside out: mesh, lod mesh, node. The mesh itself may be
    // null.
    const auto& [lodMesh, nodeLocation] = node.LodMeshes[0];
    const auto& [mesh, location] = lodMesh->Levels[0].Meshes[0];
    return { mesh, GmIso4(location).MultLeft(nodeLocation).MultLeft(node.Location) };
}

// Adds the damaged mesh to the intact one as a second frame. Returns false if the two do not match, for example because
// one has more vertices.
bool AddDamageFrame(CPlugModelTree& intact, const CPlugModelTree& damaged, CFastStringInt* error)
{
    // Nodes without a single lod mesh are left unpaired without a message. Only the mismatches
    // that go through `fail` are reported, and `error` must not be null for them.
    if (!HasOneLodMesh(intact) || !HasOneLodMesh(damaged)) return false;
    const auto fail = [&](const CFastString& why) {
        *error +=
            u"Can't generate damage part from " + FromUtf8OrLatin1(intact.Id.GetText()) + WidenLatin1(why) + u"\r\n";
        return false;
    };
    const auto &levels = intact.LodMeshes[0].Nod->Levels, &damagedLevels = damaged.LodMeshes[0].Nod->Levels;
    if (levels.size() != 1 || damagedLevels.size() != 1) return fail(". Lod not supported");
    if (levels[0].Meshes.size() != 1 || damagedLevels[0].Meshes.size() != 1)
        return fail(" : different lod mesh counts");
    const auto [mesh, location] = GetOnlyMesh(intact);
    const auto [damagedMesh, damagedLocation] = GetOnlyMesh(damaged);
    if (!mesh || !damagedMesh) return false;
    const u32 count = mesh->GetVertexCount(), damagedCount = damagedMesh->GetVertexCount();
    // Vertices of the two frames are matched by index, so the counts must be equal.
    if (count != damagedCount) return fail(Format(" : different vertex counts (%u != %u)", count, damagedCount));

    // Takes a vertex from the damaged mesh to the space of the parent, then into the space of the
    // intact mesh. With the intact mesh at x = 5 and the damaged one at x = 7, a damaged vertex at
    // 0 becomes 2.
    GmIso4 toIntact = location;
    toIntact.InvertAffine();
    toIntact.MultRight(damagedLocation);
    // The lod mesh is still shared with the source tree, so the frames go into a copy.
    const CMwNodRef<CPlugModelLodMesh> paired = intact.LodMeshes[0].Nod->DeepCopy();
    std::vector<GmVec3>& frames = paired->Levels[0].Meshes[0].Nod->FramePositions;
    // Afterwards the list holds the intact positions followed by as many damaged ones. Frames that
    // were there before are replaced, so if two damaged nodes match the same intact one, the later
    // one wins.
    frames = mesh->Positions;
    for (GmVec3 position : damagedMesh->Positions) frames.push_back(position.MultIso4(toIntact));
    intact.LodMeshes[0].Nod = paired;
    return true;
}

// Merges each damaged node into an intact one of the same list and removes it; a damaged node
// without a match stays as a normal child. The order of the list can change: with '_', { _Door,
// Door, Wall } becomes { Wall, Door }.
void PairDamageParts(CNodeList& nodes, char prefix, CFastStringInt* error)
{
    std::set<std::pair<u32, size_t>> places; // sorted by name, then by position
    for (size_t i = 0; i < nodes.size(); ++i) places.emplace(nodes[i]->Id.Value, i);
    // The index does not advance after a removal, because the node moved into the gap has yet to
    // be looked at.
    for (size_t i = 0; i < nodes.size();) {
        const CFastString name = nodes[i]->Id.GetText();
        // A name that is just the prefix does not count, as nothing would be left for the intact
        // name.
        const bool isDamaged = name.size() > 1 && name[0] == prefix;
        const u32 intactName = isDamaged ? CMwId(name.substr(1)).Value : 0;
        // Position 0 is the smallest, so this finds the first node with the intact name, if there
        // is one.
        const auto intact = places.lower_bound({ intactName, 0 });
        if (!isDamaged || intact == places.end() || intact->first != intactName ||
            !AddDamageFrame(*nodes[intact->second], *nodes[i], error)) {
            ++i;
            continue;
        }
        // The last node takes the place of the removed one.
        places.erase({ nodes[i]->Id.Value, i });
        // If the removed node was itself the last, its entry is already gone, so this erases
        // nothing and adds nothing back.
        if (places.erase({ nodes.back()->Id.Value, nodes.size() - 1 })) places.emplace(nodes.back()->Id.Value, i);
        nodes[i] = nodes.back();
        nodes.pop_back();
    }
}

class CFlattener {
public:
    CFlattener(char damagePartPrefix, CFastStringInt* error) : m_DamagePartPrefix(damagePartPrefix), m_Error(error) {}

    CMwNodRef<CPlugModelTree> Flatten(const CPlugModelTree& node) const
    {
        CMwNodRef<CPlugModelTree> flat = CopyModelTreeNodeProperties(node);
        CNodeList childs;
        // The content of a node is relative to the node itself, so the walk starts with the
        // identity.
        Collect(node, {}, *flat, childs);
        // Pairing waits until all kept children are known, so two forms can match even if they
        // came from different dropped nodes. Nodes without OptimIsKeepTree are not in the list and
        // are not paired. A prefix of 0 turns pairing off.
        if (m_DamagePartPrefix) PairDamageParts(childs, m_DamagePartPrefix, m_Error);
        for (const auto& child : childs) flat->AddChild(child.Get());
        return flat;
    }

private:
    // Adds the content of `node` to `flat`, in which `place` is the location of `node`. Children that are kept go to
    // `childs`.
    void Collect(const CPlugModelTree& node, const GmIso4& place, CPlugModelTree& flat, CNodeList& childs) const
    {
        const auto collect = [&](const auto& from, auto& to) {
            for (const auto& placed : from) to.emplace_back(placed).Location.MultLeft(place);
        };
        collect(node.LodMeshes, flat.LodMeshes);
        collect(node.Surfaces, flat.Surfaces);
        collect(node.ChildGens, flat.ChildGens);
        for (const auto& child : node.Childs) {
            // With `place` at x = 10 and a child at x = 2, a kept child ends up at x = 12 in
            // `flat`. A dropped child passes 12 on as the place of its own content.
            if (child->Flags.OptimIsKeepTree)
                childs.emplace_back(Flatten(*child))->Location.MultLeft(place);
            else
                Collect(*child, GmIso4(child->Location).MultLeft(place), flat, childs);
        }
    }

    const char m_DamagePartPrefix;
    CFastStringInt* const m_Error;
};

} // namespace

CMwNodRef<CPlugModelTree> FlattenModelTree(const CPlugModelTree& tree, char damagePartPrefix,
                                           CFastStringInt* unpairedDamageParts)
{
    return CFlattener(damagePartPrefix, unpairedDamageParts).Flatten(tree);
}
