/*
 * Stores the items of a collision zone and turns them into the leaves and trees that queries
 * search. Adding an item merely records it in one of four lists; an update then flattens its
 * surface into placed leaves, which lie side by side in the list's leaf array. Items and trees
 * refer to leaves by index, so leaves are built first and the tree after them. The static tree
 * holds single leaves, while the trees of moving items hold one entry per item. Removal blanks
 * leaves in place, which keeps these indexes valid until the next build.
 */
#include "hms/physics/coll_zone.h"

#include "core/gm/gm_finite.h"
#include "hms/physics/dyna_item.h"
#include "plug/physics/gm_surf_compound.h"

// The items are allocated one by one, so their size is added to that of the list of pointers and
// is the same with or without reserves. The surfaces, which may be shared, are not counted.
template <bool withReserves> u32 CHmsCollZone::CountBytes() const
{
    const auto bytesOf = [](const auto& list) {
        return (withReserves ? list.capacity() : list.size()) * sizeof list[0];
    };
    size_t bytes = 0;
    for (const auto& [items, leaves, tree] : m_Lists)
        bytes += bytesOf(items) + items.size() * sizeof(SHmsCollItem) + bytesOf(leaves) + bytesOf(tree.Nodes);
    return u32(bytes);
}

std::vector<SHmsCollZonePartSize> CHmsCollZone::GetPartSizes() const
{
    const auto rowOf = [](const char* name, const auto& list) {
        return SHmsCollZonePartSize{ name, list.size(), list.size() * sizeof list[0],
                                     list.capacity() * sizeof list[0] };
    };
    const auto& [standing, continuous, discrete, special] = m_Lists;
    // Items of the landscape count in this sum but have no row of their own.
    const size_t count = standing.Items.size() + continuous.Items.size() + discrete.Items.size() + special.Items.size();
    SHmsCollZonePartSize tree = rowOf("SurfacesStaticAABBTree", standing.Tree.Nodes);
    // The tree counts as one object, although its bytes are those of its nodes.
    tree.Count = 1;
    return { { "CollItems", count, count * sizeof(SHmsCollItem), count * sizeof(SHmsCollItem) },
             rowOf("ItemsStatic", standing.Items),
             rowOf("ItemsContinuous", continuous.Items),
             rowOf("ItemsDiscrete", discrete.Items),
             tree,
             rowOf("SurfacesStatic", standing.Leaves),
             rowOf("SurfacesContinuous", continuous.Leaves),
             rowOf("SurfacesDiscrete", discrete.Leaves) };
}

// clang-format off
MW_CLASS_TABLE(CHmsCollZone) = {
    .ClassId = 0x0602A000,
    .Members = {
        ACTION(UpdateStatic),
        VALUE(u32, AllocatedByteCount, .Access = kRead, GET(CountBytes<true>)),
        VALUE(u32, UsedByteCount, .Access = kRead, GET(CountBytes<false>)),
        VALUE(u32, cItemStatic, .Access = kRead, GET(CountItems<kStatic>)),
        VALUE(u32, cItemContinuous, .Access = kRead, GET(CountItems<kContinuous>)),
        VALUE(u32, cItemDiscrete, .Access = kRead, GET(CountItems<kDiscrete>)),
        VALUE(u32, cSurfaceStatic, .Access = kRead, GET(CountLeaves<kStatic>)),
        VALUE(u32, cSurfaceContinuous, .Access = kRead, GET(CountLeaves<kContinuous>)),
        VALUE(u32, cSurfaceDiscrete, .Access = kRead, GET(CountLeaves<kDiscrete>)),
        FIELD(WaterTop),
        FIELD(WaterBottomDeep),
        FIELD(WaterBottomShallow),
        FIELD(WarpExclusionBoxCenter),
        FIELD(WarpExclusionBoxHalf),
    },
};
// clang-format on

SHmsCollItem::~SHmsCollItem()
{
    // Clears the links of the body to this item, so the body must still exist if DynaItem is set.
    if (!DynaItem) return;
    for (SHmsCollItem** link : { &DynaItem->CollItem1, &DynaItem->CollItem2 })
        if (*link == this) *link = nullptr;
}

// Reserves room for pointers only. Items keep their address even if a list outgrows this room.
void CHmsCollZone::Init(u32 staticCapacity, u32 continuousCapacity, u32 discreteCapacity)
{
    m_Lists[kStatic].Items.reserve(staticCapacity);
    m_Lists[kContinuous].Items.reserve(continuousCapacity);
    m_Lists[kDiscrete].Items.reserve(discreteCapacity);
}

CHmsCollZone::EList CHmsCollZone::ListOf(const SHmsCollItem& item)
{
    // The kind goes before the category. The cast needs the first three values of EList to be in
    // the order of EHmsCollCategory.
    return item.m_Kind == SHmsCollItem::kSurroundingsKind ? kSurroundings : EList(item.m_Category);
}

SHmsCollItem* CHmsCollZone::AddItem(std::shared_ptr<const GmSurf> surface, u32 kind, void* userData,
                                    EHmsCollCategory category, u32 group, const GmIso4& location)
{
    auto item = std::make_unique<SHmsCollItem>();
    // With both places equal, a new continuous item does not sweep through the world in its first
    // step.
    item->Location = item->PrevLocation = location;
    item->UserData = userData;
    item->m_Surface = std::move(surface);
    item->m_Kind = kind;
    item->m_Group = group;
    item->m_Category = category;
    // The latest item of this kind takes over; an earlier one loses its leaves at the next build.
    if (ListOf(*item) == kSurroundings) m_SurroundingsItem = item.get();
    auto& items = m_Lists[ListOf(*item)].Items;
    item->m_Index = u32(items.size());
    return items.emplace_back(std::move(item)).get();
}

void CHmsCollZone::RemoveItem(SHmsCollItem* item)
{
    if (!item) return;
    if (item == m_SurroundingsItem) m_SurroundingsItem = nullptr;
    auto& [items, leaves, tree] = m_Lists[ListOf(*item)];
    // The leaves are blanked, not erased, because erasing would shift the indexes in the tree and
    // in other items. Queries skip a leaf without an item.
    for (SHmsCollLeaf& leaf : std::span(leaves).subspan(item->m_FirstLeaf, item->m_LeafCount)) leaf = {};
    const auto changePlaces = [&items](SHmsCollItem& a, SHmsCollItem& b) {
        std::swap(items[a.m_Index], items[b.m_Index]);
        std::swap(a.m_Index, b.m_Index);
    };
    // Known static items must stay in front of the new ones, so the item first moves to the end of
    // the known part. With A B C known and D new, removing A gives C B A D, then C B D A, and
    // finally C B D with two known items.
    if (ListOf(*item) == kStatic && item->m_Index < m_KnownStaticCount)
        changePlaces(*item, *items[--m_KnownStaticCount]);
    changePlaces(*item, *items.back());
    items.pop_back();
}

// Calls use(placed, partId) for each surface that is no compound, always in the same order.
template <class F> static void Flatten(const GmSurf* surf, const GmIso4& location, u32 partId, const F& use)
{
    // An item without a surface gets no leaves.
    if (!surf) return;
    // Parts of a plain compound inherit the number from above, while an instance numbers its parts
    // itself. Within nested instances the innermost number wins.
    if (surf->Type == EGmSurfType::Compound) {
        for (const GmSurfCompound::SPart& part : static_cast<const GmSurfCompound*>(surf)->Parts)
            Flatten(part.Surf.get(), GmIso4().SetMult(part.Location, location), partId, use);
    } else if (surf->Type == EGmSurfType::CompoundInstance) {
        const auto& instance = *static_cast<const GmSurfCompoundInstance*>(surf);
        for (size_t i = 0; i < instance.Locations.size(); ++i)
            Flatten(instance.GetCompound()->Parts[i].Surf.get(), GmIso4().SetMult(instance.Locations[i], location),
                    u32(i), use);
    } else {
        use(SGmSurfPlaced{ surf, location }, partId);
    }
}

// Returns an empty box if the place is not finite, because such a place would spoil the boxes of the whole tree.
static GmBoxAligned BoxOf(const SGmSurfPlaced& placed)
{
    const GmBoxAligned box = placed.Surf->GetBox(placed.Location);
    // A leaf with an empty box stays in the list, so the indexes still match, but queries pass
    // over it.
    return AreFinite(box.Center, box.HalfDiag) ? box : GmBoxAligned();
}

void CHmsCollZone::AddLeaves(EList list, SHmsCollItem& item)
{
    std::vector<SHmsCollLeaf>& leaves = m_Lists[list].Leaves;
    item.m_FirstLeaf = u32(leaves.size());
    // Static items get leaves even without a group. Moving items need one of the groups 1 to 8,
    // and of the landscape items only the latest has leaves.
    const bool hasLeaves = list == kSurroundings ? &item == m_SurroundingsItem : list == kStatic || item.GetGroupMask();
    const auto add = [&](const SGmSurfPlaced& placed, u32 partId) {
        leaves.push_back({ placed, &item, partId, {}, BoxOf(placed) });
    };
    // A continuous item is placed where its step starts; UpdateContinuous() adds the way to the
    // end.
    const GmIso4& start = list == kContinuous ? item.PrevLocation : item.Location;
    if (hasLeaves) Flatten(item.m_Surface.get(), start, SHmsCollLeaf::kNoPart, add);
    item.m_LeafCount = u32(leaves.size()) - item.m_FirstLeaf;
}

// Leaves follow the order of the items, and so do the results of queries for moving items.
// Pointers to the old leaves are invalid afterwards.
void CHmsCollZone::BuildLeaves(EList list)
{
    m_Lists[list].Leaves.clear();
    for (const std::unique_ptr<SHmsCollItem>& item : m_Lists[list].Items) AddLeaves(list, *item);
}

// Returns the box around the leaves of an item, a little larger, because rounding must not make it smaller than their
// boxes.
GmBoxAligned CHmsCollZone::GetBoxInTree(EList list, const SHmsCollItem& item) const
{
    GmBoxAligned box;
    for (const SHmsCollLeaf& leaf : std::span(m_Lists[list].Leaves).subspan(item.m_FirstLeaf, item.m_LeafCount))
        box.AddBox(leaf.Box);
    // A box centred at 1000 with a half size of 1 grows by 1001 * 1e-5, about 0.01, on each side.
    if (!box.IsEmpty()) box.HalfDiag += (Abs(box.Center) + box.HalfDiag) * 1e-5f;
    return box;
}

void CHmsCollZone::BuildTreeOfItems(EList list)
{
    auto& [items, leaves, tree] = m_Lists[list];
    std::vector<GmBoxTreeItem> boxes;
    for (const std::unique_ptr<SHmsCollItem>& item : items)
        if (item->m_LeafCount != 0) boxes.push_back({ GetBoxInTree(list, *item), item->m_FirstLeaf });
    // One entry per node lets each leaf node stand for a single item, which the loop below relies
    // on to tell every item its node.
    tree.Build(boxes, 1);
    for (u32 i = 0; i < tree.Nodes.size(); ++i)
        if (tree.Nodes[i].IsLeaf()) leaves[tree.Nodes[i].GetItem()].Item->m_TreeNode = i;
}

// Gives a node a new box. The boxes above it only grow until the tree is built again.
static void MoveInTree(GmBoxTree& tree, u32 node, const GmBoxAligned& box)
{
    // A node is followed by all nodes below it, and GetLength() counts them together with the node
    // itself. If the node sought is among them, the walk steps to the first child, otherwise it
    // jumps over the whole branch. To reach node 4 under a root of length 5 whose first child has
    // length 3, it goes 0, 1, 4.
    for (u32 above = 0; above != node;) {
        const u32 nodeCount = tree.Nodes[above].GetLength();
        const bool holdsIt = node - above < nodeCount;
        if (holdsIt) tree.Nodes[above].Box.AddBox(box);
        above += holdsIt ? 1 : nodeCount;
    }
    tree.Nodes[node].Box = box;
}

std::vector<GmBoxTreeItem> CHmsCollZone::GetStaticBoxes(size_t firstLeaf) const
{
    const std::vector<SHmsCollLeaf>& leaves = m_Lists[kStatic].Leaves;
    std::vector<GmBoxTreeItem> boxes;
    // The entries hold indexes into the whole list, not counted from firstLeaf, so nodes built
    // from them can join the present tree unchanged.
    for (size_t i = firstLeaf; i < leaves.size(); ++i)
        if (!leaves[i].Box.IsEmpty()) boxes.push_back({ leaves[i].Box, u32(i) });
    return boxes;
}

static constexpr u32 kStaticLeavesPerNode = 2;

void CHmsCollZone::UpdateStatic()
{
    BuildLeaves(kStatic);
    BuildLeaves(kSurroundings);
    std::vector<GmBoxTreeItem> boxes = GetStaticBoxes(0);
    m_Lists[kStatic].Tree.Build(boxes, kStaticLeavesPerNode);
    m_KnownStaticCount = m_Lists[kStatic].Items.size();
    m_NewStaticUpdateCount = 0;
}

// Adds only the new items to the tree as long as they are few, because a map that is built piece by piece must not wait
// for the whole tree each time.
void CHmsCollZone::UpdateNewStatic()
{
    constexpr u32 kMaxNewStaticUpdates = 64; // each addition adds a tree that every query must search
    auto& [items, leaves, tree] = m_Lists[kStatic];
    const size_t newCount = items.size() - m_KnownStaticCount, firstLeaf = leaves.size();
    // With 800 known items, up to 100 new ones are added and 101 cause a full build. Below 8 known
    // items the limit is 0, so any new item does. The counter rises only when the first test
    // fails.
    if (newCount > m_KnownStaticCount / 8 || ++m_NewStaticUpdateCount > kMaxNewStaticUpdates) return UpdateStatic();
    // These items lie outside the static list and its tree, so new ones are not in newCount and
    // need their own build.
    BuildLeaves(kSurroundings);
    for (; m_KnownStaticCount < items.size(); ++m_KnownStaticCount) AddLeaves(kStatic, *items[m_KnownStaticCount]);
    std::vector<GmBoxTreeItem> boxes = GetStaticBoxes(firstLeaf);
    GmBoxTree added; // holds only the new leaves; its nodes are added behind those of the present tree
    added.Build(boxes, kStaticLeavesPerNode);
    tree.Nodes.insert(tree.Nodes.end(), added.Nodes.begin(), added.Nodes.end());
    tree.UpdateBounds();
}

void CHmsCollZone::UpdateContinuous()
{
    BuildLeaves(kContinuous);
    for (const std::unique_ptr<SHmsCollItem>& item : m_Lists[kContinuous].Items) {
        if (item->m_LeafCount == 0) continue;
        SHmsCollLeaf* leaf = &m_Lists[kContinuous].Leaves[item->m_FirstLeaf];
        // Flattens the surface again, now at the end of the step. Since the order is the same as
        // in AddLeaves(), the pointer moves along with the matching leaves.
        Flatten(item->m_Surface.get(), item->Location, SHmsCollLeaf::kNoPart, [&](const SGmSurfPlaced& end, u32) {
            // This is the way of the leaf's origin alone; a rotation during the step shows only in
            // the box.
            leaf->Displacement = end.Location.Transl - leaf->Location.Transl;
            leaf->Box.AddBox(BoxOf(end));
            ++leaf;
        });
    }
    // The tree must come last, because it takes the boxes that were just widened.
    BuildTreeOfItems(kContinuous);
}

u32 CHmsCollZone::UpdateDiscrete()
{
    BuildLeaves(kDiscrete);
    BuildTreeOfItems(kDiscrete);
    return CountItems<kDiscrete>();
}

void CHmsCollZone::UpdateAll()
{
    UpdateStatic();
    UpdateContinuous();
    UpdateDiscrete();
}

void CHmsCollZone::UpdateItemLeaves(const SHmsCollItem& item)
{
    if (ListOf(item) != kDiscrete) return;
    u32 count = 0;
    Flatten(item.m_Surface.get(), item.Location, SHmsCollLeaf::kNoPart, [&](const SGmSurfPlaced& placed, u32) {
        // An item added since the last UpdateDiscrete() has no leaves yet, so nothing is written
        // for it.
        if (count == item.m_LeafCount) return;
        SHmsCollLeaf& leaf = m_Lists[kDiscrete].Leaves[item.m_FirstLeaf + count++];
        leaf.Location = placed.Location;
        leaf.Box = BoxOf(placed);
    });
    // Without leaves, m_TreeNode means nothing and must not be used.
    if (count != 0) MoveInTree(m_Lists[kDiscrete].Tree, item.m_TreeNode, GetBoxInTree(kDiscrete, item));
}
