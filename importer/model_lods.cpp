#include "importer/model_lods.h"

#include "core/gm/gm_box.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "importer/part_names.h"
#include "importer/warnings.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <map>
#include <optional>
#include <set>

namespace {

constexpr std::string_view kSuffix = "_lod";

// Returns the part of a name before "_LOD", such as "Wheel" for "Wheel_LOD1". Returns the whole name if it has no
// "_LOD".
std::string_view GetPartName(std::string_view name) { return name.substr(0, FindTextInName(name, kSuffix)); }

// Returns the level that a name tells: the number behind "_LOD", or 0 if there is none. Returns nothing if the name has
// no "_LOD". What follows the number does not matter.
std::optional<u32> ParseLodSuffix(std::string_view name)
{
    const size_t suffix = GetPartName(name).size();
    if (suffix == name.size()) return {};
    name.remove_prefix(suffix + kSuffix.size());
    name.remove_prefix(std::min(name.find_first_not_of(" \t"), name.size()));
    u32 level = 0;
    const auto result = std::from_chars(name.data(), name.data() + name.size(), level);
    return result.ec == std::errc::result_out_of_range ? 0x7FFFFFFF : level;
}

// Returns the level of detail that the name of a child tells. Children with children of their own are no levels.
std::optional<u32> GetLevel(const CMwNodRef<CPlugModelTree>& child)
{
    return child->Childs.empty() ? ParseLodSuffix(child->Id.GetText()) : std::nullopt;
}

bool IsNumberAt(std::string_view text, size_t at, char least = '0')
{
    return at < text.size() && text[at] >= least && text[at] <= '9';
}

// Returns whether a name seems to tell a level above 0 that is not read from it: "Wall.LOD1", "LOD1_Wall" or
// "Wall_LOD_1".
bool HasUnreadLevel(std::string_view name)
{
    const size_t suffix = FindTextInName(name, kSuffix), lod = FindTextInName(name, "lod");
    if (lod == name.npos || (suffix != name.npos && IsNumberAt(name, name.find_first_not_of(" \t", suffix + 4))))
        return false;
    // "Explode1" and "Lode1" tell no level, because their "lod" is only a part of a word.
    const bool beginsWord = lod == 0 || name[lod] == 'L' || !std::isalpha(u8(name[lod - 1]));
    return beginsWord &&
           (IsNumberAt(name, lod + 3, '1') || (IsNumberAt(name, lod + 4, '1') && !std::isalpha(u8(name[lod + 3]))));
}

// Returns whether nothing in the model is shown beside `node` and the nodes below it. Then it does not matter which
// level of detail they are.
bool HasAllMeshes(CPlugModelTree& node)
{
    CPlugModelTree* root = &node;
    while (root->Parent) root = root->Parent;
    SPlugModelTreeIterator walk(*root);
    while (const CPlugModelTree* other = walk.Next()) {
        if (other->LodMeshes.empty()) continue;
        while (other && other != &node) other = other->Parent;
        if (!other) return false;
    }
    return true;
}

// Warns of names that seem to tell a level of detail, but not in the way that is read. Also warns of parts that are
// only shown from near (_LOD0) or only from afar (_LOD1 and higher), if another part of the node is shown from near and
// from afar. If there is no such part, the artist may have made one mesh that replaces all parts from afar.
void NoteHalfShownParts(const CPlugModelTree& node)
{
    constexpr u32 kNear = 1, kFar = 2, kBoth = 3;
    std::map<CFastString, u32> levels; // for each part: kNear, kFar or kBoth
    for (const auto& child : node.Childs) {
        const CFastString name = child->Id.GetText();
        if (HasUnreadLevel(name) && !HasAllMeshes(*child)) {
            const CWarningPlace place("node \"" + name + "\"");
            WarnOfFlaw("A level of detail is shown as a part of its own: the names of the levels have to end in _LOD0 "
                       "and _LOD1.");
        }
        if (const std::optional<u32> level = GetLevel(child))
            levels[CFastString(GetPartName(name))] |= *level ? kFar : kNear;
    }
    const bool hasWhole = std::ranges::count(levels, kBoth, &std::pair<const CFastString, u32>::second);
    for (const auto& [part, own] : levels)
        if (hasWhole && own != kBoth)
            Warn("\"" + part + "\" is not shown from " +
                 (own == kNear ? "afar: it has no _LOD1" : "near: it has no _LOD0"));
}

// Warns of damaged parts, such as "_Door", that are shown although nothing is damaged. This happens if there is no
// intact part "Door" beside "_Door", and in items also if one of the two has levels of detail.
void NoteDamagedParts(const CPlugModelTree& node)
{
    std::map<CFastString, bool> hasLevels; // by the name of each part: whether it has levels of detail
    for (const auto& child : node.Childs)
        hasLevels[CFastString(GetPartName(child->Id.GetText()))] |= GetLevel(child).has_value();
    for (const auto& [part, hasSome] : hasLevels) {
        if (part.size() < 2 || part[0] != '_') continue;
        const auto intact = hasLevels.find(part.substr(1));
        if (intact == hasLevels.end())
            Warn("\"" + part + "\" is always shown: its name makes it the damaged state of \"" + part.substr(1) +
                 "\", but there is no such node beside it");
        else if (hasSome || intact->second)
            Warn("Can't generate damage part from " + intact->first + ". Lod not supported");
    }
}

// Adds the mesh of a node to a level of detail, or an empty entry if the node has no mesh. Returns false if the node
// has several LodMeshes, or one with several levels.
bool AddMesh(SPlugModelLodLevel& level, const CPlugModelTree& node)
{
    SPlugPlaced<CPlugModelMesh> placed;
    if (node.LodMeshes.size() > 1) return false;
    if (!node.LodMeshes.empty()) {
        const auto& [lodMesh, location] = node.LodMeshes[0];
        if (lodMesh->Levels.size() > 1) return false;
        if (!lodMesh->Levels.empty() && !lodMesh->Levels[0].Meshes.empty()) {
            placed = lodMesh->Levels[0].Meshes[0];
            placed.Location.MultLeft(location).MultLeft(node.Location);
        }
    }
    level.Meshes.push_back(placed);
    return true;
}

GmBoxAligned GetBox(const SPlugModelLodLevel& level)
{
    GmBoxAligned box;
    for (const auto& [mesh, place] : level.Meshes)
        if (mesh) box.AddBox(GmBoxAligned().SetAroundPoints(mesh->Positions).Transform(place));
    return box;
}

// Returns whether two levels of detail are so far apart that it must be a mistake. The picture of a house, for example,
// may stand a little in front of the house.
bool AreApart(const SPlugModelLodLevel& near, const SPlugModelLodLevel& far)
{
    GmBoxAligned box = GetBox(near);
    const float slack = 0.1f * Length(box.HalfDiag);
    box.HalfDiag += GmVec3{ slack, slack, slack };
    return !box.Intersects(GetBox(far));
}

} // namespace

SResult ProcessModelLods(CPlugModelTree& node, std::span<const float> distances)
{
    NoteDamagedParts(node);
    NoteHalfShownParts(node);
    std::vector<std::vector<const CPlugModelTree*>> nodes(distances.size() + 1); // the nodes of each level of detail
    for (const auto& child : node.Childs) {
        const std::optional<u32> level = GetLevel(child);
        if (!level) continue;
        if (*level >= nodes.size()) {
            const CWarningPlace place("node \"" + child->Id.GetText() + "\"");
            WarnOfFault(Format("The last level of detail is _LOD%zu: leave out those after it.", distances.size()));
            return { Widen(Format("too many lods (%u > %zu) ", *level, nodes.size())) };
        }
        nodes[*level].push_back(child.Get());
    }
    // Levels after a missing one are not used as levels. They stay children of the node.
    const size_t count =
        size_t(std::ranges::find_if(nodes, [](const auto& level) { return level.empty(); }) - nodes.begin());

    if (count) {
        const CMwNodRef<CPlugModelLodMesh> lodMesh(new CPlugModelLodMesh);
        lodMesh->Levels.resize(count);
        for (size_t i = 0; i < count; ++i) {
            if (i + 1 < count) lodMesh->Levels[i].Distance = distances[i];
            for (const CPlugModelTree* const levelNode : nodes[i])
                if (!AddMesh(lodMesh->Levels[i], *levelNode))
                    return { FromUtf8OrLatin1(levelNode->Id.GetText()) + u" has more than one mesh. " };
        }
        if (count > 1 && AreApart(lodMesh->Levels[0], lodMesh->Levels[1]))
            WarnOfFlaw("The levels of detail stand side by side, so things jump when players come near: move them to "
                       "one place.");
        node.LodMeshes.push_back({ lodMesh, {} });
        std::erase_if(node.Childs, [&](const auto& child) {
            const std::optional<u32> level = GetLevel(child);
            return level && *level < count;
        });
    }
    for (const auto& child : node.Childs) // the finest level may always be shown
        if (ParseLodSuffix(child->Id.GetText()).value_or(0) > 0 && !HasAllMeshes(*child)) {
            const CWarningPlace place("node \"" + child->Id.GetText() + "\"");
            WarnOfFlaw("A level of detail is always shown: all levels have to lie in one group, have no nodes below "
                       "them, and count from 0 without a gap.");
        }
    for (const auto& child : node.Childs)
        if (SResult result = ProcessModelLods(*child, distances); !result) return result;
    return {};
}

void WarnOfNamesInSolid(CPlugModelTree& model)
{
    std::set<u32> levels;
    SPlugModelTreeIterator walk(model);
    while (const CPlugModelTree* node = walk.Next()) {
        NoteDamagedParts(*node);
        if (node->LodMeshes.empty()) continue;
        std::optional<u32> level; // Maya names a node "LOD_1", and puts the meshes of this level below it
        for (const CPlugModelTree* named = node; named && !level; named = named->Parent) {
            const CFastString name = named->Id.GetText();
            level = HasUnreadLevel(name) ? 1 : ParseLodSuffix(name);
        }
        levels.insert(level.value_or(0));
    }
    if (levels.size() > 1)
        WarnOfFlaw("All levels of detail are shown at once, because solids cannot have any. Items can.");
}
