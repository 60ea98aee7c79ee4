/*
 * Keeps objects in nested grids, so that a walk can skip a whole branch by looking at one cell's
 * box. FindSlot turns a box into a key, with the level taken from its size and the indices from
 * its centre; m_Keys remembers that key, so removal needs only the owner. Walks start at m_Root
 * and let ChildTowards pick the branch, while the outside cell stands apart in m_Outside.
 * GrowWithAncestors and PropagateFlags carry boxes and flags up to the ancestors that exist, and
 * OnCellCreated collects them for an ancestor that is created later.
 */
#include "core/gm/gm_loose_octree.h"

#include <tuple>

// Returns which of the eight children to take on the way down from a cell on `level` to the cell of `key`.
static u32 ChildTowards(GmOctreeKey key, u32 level)
{
    // Each step down uses the next lower bit of the indices. For a key on level 0 with x = 5,
    // binary 101, the x bits taken from levels 3, 2 and 1 are 1, 0 and 1. `level` must be above
    // the key's level, or the unsigned shift wraps around.
    const u32 shift = level - 1 - key.GetLevel();
    return (key.x >> shift & 1) | (key.y >> shift & 1) << 1 | (key.z >> shift & 1) << 2;
}

void GmOctreeCell::Grow(const GmBoxAligned& box)
{
    // While the joined box is still empty it has no size to measure, so the two lengths keep their
    // values.
    if (Box.AddBox(box).IsEmpty()) return;
    Radius = Length(Box.HalfDiag);
    HalfOfShortestSide = std::min({ Box.HalfDiag.x, Box.HalfDiag.y, Box.HalfDiag.z });
}

void GmLooseOctree::Build(const GmNat3& exponents, const GmBoxAligned* box)
{
    // The objects are copied out first, because Clear deletes the cells that hold them.
    std::vector<GmOctreeObject> objects;
    if (m_Outside.Cell) objects = m_Outside.Cell->Objects;
    for (const GmOctreeCell* cell : GetGridCells())
        objects.insert(objects.end(), cell->Objects.begin(), cell->Objects.end());
    // Leaves before anything has changed, so the old grid stays as it was.
    if (!box && objects.empty()) return;

    m_Box = box ? *box : GmBoxAligned();
    if (!box)
        for (const GmOctreeObject& object : objects) m_Box.AddBox(object.Box);
    m_CellCountExponents = { std::min(exponents.x, kMaxCellCountExponent), std::min(exponents.y, kMaxCellCountExponent),
                             std::min(exponents.z, kMaxCellCountExponent) };
    // The old slots must go before the first Insert: box and level count are new already, and a
    // walk with them would miss the old cells. Objects are now placed by their own boxes, even
    // those that were first inserted with a separate `box`.
    Clear();
    for (const GmOctreeObject& object : objects) Insert(object);
}

void GmLooseOctree::Clear()
{
    m_Root = {};
    m_Outside = {};
    m_Keys.clear();
    m_GridCellCount = m_GridObjectCount = 0;
}

GmOctreeCell& GmLooseOctree::Insert(const GmOctreeObject& object, const GmBoxAligned* box)
{
    const GmOctreeObject copy = object; // because `object` may lie in a cell, from which Remove deletes it
    // Copied before Remove, too, since `box` may point to the box of a cell that Remove deletes.
    const GmBoxAligned bounds = box ? *box : object.Box;
    Remove(copy.Owner);
    GmOctreeCell& cell = GetOrAddCell(FindSlot(bounds));
    cell.Objects.push_back(copy);
    // Grows by the bounds that chose the cell, which may differ from the object's own box.
    GrowWithAncestors(cell, bounds);
    m_Keys[copy.Owner] = cell.Key;
    m_GridObjectCount += cell.Key.IsInGrid();
    return cell;
}

bool GmLooseOctree::Remove(const void* owner, GmOctreeObject* removed)
{
    const GmOctreeKey key = GetKey(owner);
    if (!key) return false;
    // Relies on m_Keys and the cells agreeing: a stored key names a cell that exists and holds the
    // owner.
    std::vector<GmOctreeObject>& objects = GetCell(key)->Objects;
    GmOctreeObject& object = *std::ranges::find(objects, owner, &GmOctreeObject::Owner);
    if (removed) *removed = object;
    // The last object fills the gap, so the order within a cell is not kept.
    object = objects.back();
    objects.pop_back();
    m_Keys.erase(owner);
    m_GridObjectCount -= key.IsInGrid();
    // Comes last, because it may delete the cell and with it `objects`. References to that cell
    // end here, too.
    DeleteCellIfUnused(key);
    return true;
}

GmOctreeKey GmLooseOctree::GetKey(const void* owner) const
{
    const auto found = m_Keys.find(owner);
    return found != m_Keys.end() ? found->second : GmOctreeKey();
}

// A box whose width in finest cells is a power of two lies halfway between two levels, and std::nearbyint takes the
// even one. The calculation uses 32-bit floats, because more digits would put some of these boxes just beside the
// middle, and so on another level.
GmOctreeKey GmLooseOctree::FindSlot(const GmBoxAligned& box) const
{
    constexpr GmOctreeKey kOutside = { GmOctreeKey::kOutsideLevelCode };
    constexpr float kInverseLn2 = 1.442695f;
    const u32 exponents[] = { m_CellCountExponents.x, m_CellCountExponents.y, m_CellCountExponents.z };

    float finestCells = 0;
    for (u32 axis = 0; axis < 3; ++axis) {
        // The half size over half a finest cell is the box's width in finest cells.
        const float cells = box.HalfDiag[axis] * (1 / (m_Box.HalfDiag[axis] / float(1 << exponents[axis])));
        // std::max would drop a NaN in its second argument, and the box would be placed by its
        // other axes.
        if (std::isnan(cells)) return kOutside;
        finestCells = std::max(finestCells, cells);
    }
    // A width of 3 gives 1.58 + 0.5, so level 2, whose cells are 4 finest cells wide. Widths below
    // 1 skip the logarithm, which would be negative or, for 0, infinite.
    const float rounded =
        finestCells < 1 ? 0 : std::nearbyint(float(std::log(double(finestCells))) * kInverseLn2 + 0.5f);
    // Compared as a float, because an infinite or huge value must not reach the conversion to u32.
    if (rounded >= float(GetLevelCount())) return kOutside;

    const u32 level = u32(rounded);
    const GmVec3 offset = box.Center - m_Box.Min();
    u32 indices[3];
    for (u32 axis = 0; axis < 3; ++axis) {
        // An axis with fewer cells runs out of halvings early and then keeps a single cell: 4
        // cells on level 3 give 4 >> 3 = 0, raised to 1.
        const float count = float(std::max(1 << exponents[axis] >> level, 1));
        // Taking off 0.5 makes rounding pick the cell around the centre. In a box from 0 to 64
        // with 8 cells, 20 gives 2.5 - 0.5 = 2.
        const float index = std::nearbyint(count / (2 * m_Box.HalfDiag[axis]) * offset[axis] - 0.5f);
        // Written as a negation so that a NaN index also goes outside.
        if (!(index >= 0 && index < count)) return kOutside;
        indices[axis] = u32(index);
    }
    return { level + GmOctreeKey::kFinestLevelCode, indices[0], indices[1], indices[2] };
}

const GmLooseOctree::SSlot* GmLooseOctree::GetSlot(GmOctreeKey key) const
{
    if (!key.IsInGrid()) return key ? &m_Outside : nullptr;
    const SSlot* slot = &m_Root;
    for (u32 level = GetLevelCount() - 1; slot && level > key.GetLevel(); --level)
        slot = slot->Children[ChildTowards(key, level)].get();
    return slot;
}

GmOctreeCell* GmLooseOctree::GetCell(GmOctreeKey key) const
{
    const SSlot* slot = GetSlot(key);
    // A slot on the way to finer cells may have no cell of its own, so null can also mean that
    // only cells below exist.
    return slot ? slot->Cell.get() : nullptr;
}

GmOctreeCell& GmLooseOctree::GetOrAddCell(GmOctreeKey key)
{
    SSlot* slot = key.IsInGrid() ? &m_Root : &m_Outside;
    for (u32 level = GetLevelCount() - 1; key.IsInGrid() && level > key.GetLevel(); --level) {
        std::unique_ptr<SSlot>& child = slot->Children[ChildTowards(key, level)];
        if (!child) child = std::make_unique<SSlot>();
        slot = child.get();
    }
    if (!slot->Cell) {
        slot->Cell = NewCell();
        // The key must be set before OnCellCreated, which uses it to find the cells below.
        slot->Cell->Key = key;
        m_GridCellCount += key.IsInGrid();
        if (key.LevelCode > GmOctreeKey::kFinestLevelCode) OnCellCreated(*slot->Cell);
    }
    return *slot->Cell;
}

void GmLooseOctree::OnCellCreated(GmOctreeCell& coarseCell)
{
    DescendFrom(coarseCell.Key, [&](const GmOctreeCell& below) {
        if (&below == &coarseCell) return true;
        coarseCell.Grow(below.Box);
        coarseCell.Flags |= below.Flags;
        // A box that is not empty already surrounds everything below it, so the walk needs to go
        // deeper only past an empty one.
        return below.Box.IsEmpty();
    });
}

void GmLooseOctree::DeleteCellIfUnused(GmOctreeKey key)
{
    const GmOctreeCell* cell = GetCell(key);
    // IsInUse is virtual, so a derived cell can stay without objects. The key is passed by value
    // and outlives the cell it may come from.
    if (!cell || cell->IsInUse()) return;
    if (key.IsInGrid()) {
        DeleteCell(m_Root, GetLevelCount() - 1, key);
        --m_GridCellCount;
    } else {
        m_Outside = {};
    }
}

// Deletes the cell of `key`, which is in `slot` or below it. Returns true if nothing is left in `slot` or below it, so
// that the caller can delete `slot`.
bool GmLooseOctree::DeleteCell(SSlot& slot, u32 level, GmOctreeKey key)
{
    // Only the cell goes; its slot stays while there are children. On the way back up, each slot
    // left with nothing is freed by its caller. The cell must exist, since the children on the
    // path are not checked for null.
    if (level == key.GetLevel())
        slot.Cell.reset();
    else if (std::unique_ptr<SSlot>& child = slot.Children[ChildTowards(key, level)];
             DeleteCell(*child, level - 1, key))
        child.reset();
    return !slot.Cell && std::ranges::all_of(slot.Children, std::logical_not());
}

void GmLooseOctree::GrowWithAncestors(GmOctreeCell& cell, const GmBoxAligned& box)
{
    cell.Grow(box);
    for (GmOctreeCell* ancestor : GetAncestors(cell.Key)) ancestor->Grow(box);
}

void GmLooseOctree::PropagateFlags(GmOctreeCell& cell, u16 flagsToSet)
{
    // Stops early because a cell's flags are taken to be in its ancestors already.
    if ((cell.Flags & flagsToSet) == flagsToSet) return;
    cell.Flags |= flagsToSet;
    for (GmOctreeCell* ancestor : GetAncestors(cell.Key)) ancestor->Flags |= flagsToSet;
}

std::vector<GmOctreeCell*> GmLooseOctree::GetGridCells() const
{
    std::vector<GmOctreeCell*> cells;
    Descend([&](GmOctreeCell& cell) {
        cells.push_back(&cell);
        return true;
    });
    // Descend goes from coarse to fine, so the order has to be made here. The tuple holds copies,
    // as references cannot bind to bit-fields.
    std::ranges::sort(cells, {}, [](const GmOctreeCell* cell) {
        return std::tuple<u32, u32, u32, u32>(cell->Key.LevelCode, cell->Key.z, cell->Key.y, cell->Key.x);
    });
    return cells;
}

std::vector<GmOctreeCell*> GmLooseOctree::GetAncestors(GmOctreeKey key) const
{
    std::vector<GmOctreeCell*> cells;
    const SSlot* slot = key.IsInGrid() ? &m_Root : nullptr;
    for (u32 level = GetLevelCount() - 1; slot && level > key.GetLevel(); --level) {
        // The walk runs from the top down, so inserting in front puts the nearest ancestor first.
        // It ends above the key's level and leaves out the cell itself.
        if (slot->Cell) cells.insert(cells.begin(), slot->Cell.get());
        slot = slot->Children[ChildTowards(key, level)].get();
    }
    return cells;
}

void GmLooseOctree::SSlot::Descend(const Visitor& visit) const
{
    // Returning false skips only this branch, and a slot without a cell does not stop the walk.
    // `visit` must not delete cells, since that can free slots still being walked.
    if (Cell && !visit(*Cell)) return;
    for (const std::unique_ptr<SSlot>& child : Children)
        if (child) child->Descend(visit);
}

void GmLooseOctree::Descend(const Visitor& visit) const { m_Root.Descend(visit); }

void GmLooseOctree::DescendFrom(GmOctreeKey key, const Visitor& visit) const
{
    if (const SSlot* slot = GetSlot(key)) slot->Descend(visit);
}

void GmLooseOctree::MarkSubtreeVisible(GmOctreeKey keyOfChange)
{
    HasChangedSubtree = true;
    // The old mark decides whether to go on: below a cell that was Whole already, nothing is
    // visited.
    DescendFrom(keyOfChange, [](GmOctreeCell& cell) {
        return std::exchange(cell.ChangedPart, GmOctreeCell::EChangedPart::Whole) != GmOctreeCell::EChangedPart::Whole;
    });
}

void GmLooseOctree::MarkVisibleInBox(const GmBoxAligned& boxOfChange)
{
    using EVisit = GmOctreeCell::EChangedPart;
    // Descend never reaches the outside cell, so it is handled here.
    if (GmOctreeCell* outside = GetOutsideCell();
        outside && !outside->Box.IsEmpty() && outside->Box.Intersects(boxOfChange))
        outside->ChangedPart = EVisit::Touched;
    Descend([&](GmOctreeCell& cell) {
        if (cell.Box.IsEmpty()) return true;
        // The cell's box surrounds those of all cells below, so none of them can meet the change
        // either.
        if (!cell.Box.Intersects(boxOfChange)) return false;
        if (cell.Box.IsInside(boxOfChange)) {
            MarkSubtreeVisible(cell.Key);
            return false;
        }
        // A cell marked Whole earlier keeps the stronger mark.
        if (cell.ChangedPart == EVisit::None) cell.ChangedPart = EVisit::Touched;
        return true;
    });
}
