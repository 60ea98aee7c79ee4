/*
 * Files each decal under the one cell that holds its location, or under a spare cell for places
 * outside the grid. Configure must come first, then EnsureRings for the boxes where decals may lie
 * and AcquireKind for their models, or AddDecal refuses the decal. As a decal can reach past its
 * cell, AddDecal records the largest size and GetCellRange widens its search by it. The counts per
 * cell, per kind and in total change together in ChangeDecalCounts.
 */
#include "hms/mgr_vis_dyna_decal_2d.h"

#include "core/gm/gm_by_axis.h"
#include "core/gm/gm_real.h"
#include "plug/shading/decals/decal_model.h"

#include <algorithm>

MW_CLASS_TABLE(CHmsMgrVisDynaDecal2d) = { .ClassId = 0x06032000 };

void CHmsMgrVisDynaDecal2d::Configure(const SGrid& grid)
{
    m_Grid = grid;
    // The new cells have no rings, so EnsureRings must be called again after each Configure.
    // Pointers into the old cells become invalid.
    m_Cells = std::vector<SCell>(size_t(grid.CellCounts.x) * grid.CellCounts.y * grid.CellCounts.z);
    m_Outside = {};
    EnsureRing(m_Outside);
    ResetCells();
}

void CHmsMgrVisDynaDecal2d::ResetCells()
{
    const auto reset = [](SCell& cell, const GmBoxAligned& box) {
        // The ring is moved into the new value of the cell, so its storage survives the reset and
        // the cell can still have decals.
        cell = { box, box.IsEmpty() ? 0 : Length(box.HalfDiag), 0, std::move(cell.Ring), {} };
        if (cell.Ring) cell.Ring->clear();
    };
    const GmNat3& counts = m_Grid.CellCounts;
    for (u32 i = 0; i < m_Cells.size(); ++i) {
        // The reverse of CellIndex: with 4 x 2 x 3 cells, i = 21 gives x = 21 % 4 = 1, y = 5 % 2 =
        // 1 and z = 5 / 2 = 2.
        const GmNat3 place = { i % counts.x, i / counts.x % counts.y, i / counts.x / counts.y };
        const GmVec3 min = m_Grid.Origin + Scaled(ToReals(place), m_Grid.CellSize);
        reset(m_Cells[i], GmBoxAligned().SetMinMax(min, min + m_Grid.CellSize));
    }
    reset(m_Outside, {});
    for (SKind& kind : m_Kinds) kind.DecalCount = 0;
    m_DecalCount = 0;
    m_LargestSize = 0;
}

void CHmsMgrVisDynaDecal2d::ResetCellsAndFlag()
{
    ResetCells();
    m_HaveKindsChangedSinceReset = false;
}

void CHmsMgrVisDynaDecal2d::EnsureRing(SCell& cell) const
{
    if (!cell.Ring) cell.Ring = std::make_unique<CFastRingBuffer<SHmsDecal2d>>(m_Grid.RingCapacity);
}

void CHmsMgrVisDynaDecal2d::EnsureRings(GmBoxAligned box, const GmIso4& location)
{
    for (SCell* cell : GetCellRange(box.Transform(location))) EnsureRing(*cell);
}

std::vector<CHmsMgrVisDynaDecal2d::SKind>::iterator CHmsMgrVisDynaDecal2d::FindKind(const CPlugDecalModel& model)
{
    return std::ranges::find(m_Kinds, &model, [](const SKind& kind) { return kind.Model.Get(); });
}

// A model beyond the limit is left out without notice: AddDecal then returns false for it, and
// ReleaseKind ignores it.
void CHmsMgrVisDynaDecal2d::AcquireKind(CPlugDecalModel& model)
{
    constexpr size_t kMaxKinds = 256; // SHmsDecal2d::Kind is a byte, and cannot tell more kinds apart
    if (const auto kind = FindKind(model); kind != m_Kinds.end()) {
        ++kind->RefCount;
    } else if (m_Kinds.size() < kMaxKinds) {
        m_Kinds.push_back({ &model, 1, 0 });
        m_HaveKindsChangedSinceReset = true;
    }
}

void CHmsMgrVisDynaDecal2d::ReleaseKind(const CPlugDecalModel& model)
{
    const auto kind = FindKind(model);
    if (kind == m_Kinds.end() || --kind->RefCount != 0) return;
    // Later kinds move down by one here, while the decals keep their old index.
    m_Kinds.erase(kind);
    m_HaveKindsChangedSinceReset = true;
}

void CHmsMgrVisDynaDecal2d::ChangeDecalCounts(SCell& cell, u32 kind, s32 change)
{
    if (kind >= cell.CountByKind.size()) cell.CountByKind.resize(kind + 1);
    cell.CountByKind[kind] += change;
    if (kind < m_Kinds.size()) m_Kinds[kind].DecalCount += change; // a kind can be released before its decals are gone
    m_DecalCount += change;
}

bool CHmsMgrVisDynaDecal2d::AddDecal(const CPlugDecalModel& model, const GmIso4& location, float size, bool isFlipped,
                                     u32 atlasCell, float opacity)
{
    const size_t kind = size_t(FindKind(model) - m_Kinds.begin());
    const s32 index = CellIndex(location.Transl);
    SCell& cell = index < 0 ? m_Outside : m_Cells[index];
    if (kind == m_Kinds.size() || !cell.Ring) return false;

    // A full ring drops its last decal in PushFront, so that one is counted off while its kind can
    // still be read.
    if (!cell.Ring->empty() && cell.Ring->size() == cell.Ring->GetMaxCount())
        ChangeDecalCounts(cell, cell.Ring->back().Kind, -1);
    const GmVec3 sizes = { size, size, size };
    cell.Ring->PushFront({ location, sizes, UnitToByte(opacity), u8(kind), u16(atlasCell & 0x7FFF), isFlipped });
    ChangeDecalCounts(cell, u32(kind), 1);
    // The box only grows until the next reset: with cells of 10 and a size of 6, HalfDiag becomes
    // 5 + 6 = 11 along each axis.
    if (!cell.Box.IsEmpty() && size > cell.LargestSize) {
        cell.LargestSize = size;
        cell.Box.HalfDiag = m_Grid.CellSize * 0.5f + sizes;
        cell.Radius = Length(cell.Box.HalfDiag);
        m_LargestSize = std::max(m_LargestSize, size);
    }
    return true;
}

// Moves the last decal of the ring into the place of the removed one. No other decal moves. If `decals` also names the
// last one, its pointer is corrected.
void CHmsMgrVisDynaDecal2d::RemoveDecals(std::vector<SDecalRef> decals)
{
    // If a and c are removed from a ring of a, b, c, then c moves into a's slot, the pointer to c
    // follows it there, and b remains. Name each decal once: a second mention could remove the
    // decal that was moved in.
    for (size_t i = 0; i < decals.size(); ++i) {
        SCell& cell = *decals[i].Cell;
        if (!cell.Ring) return;
        const auto slot = std::ranges::find(*cell.Ring, decals[i].Decal, [](const SHmsDecal2d& d) { return &d; });
        if (slot == cell.Ring->end()) return;
        ChangeDecalCounts(cell, slot->Kind, -1);
        for (SDecalRef& later : std::span(decals).subspan(i + 1))
            if (later.Decal == &cell.Ring->back()) later.Decal = &*slot;
        *slot = cell.Ring->back();
        cell.Ring->pop_back();
    }
}

float CHmsMgrVisDynaDecal2d::GetWholeIndexAlong(u32 axis, float offset) const
{
    // With cells of 10, an offset of 15 gives 1.5 - 0.5 = 1. On a border the default rounding mode
    // takes the even neighbour, so 10 gives 0 and 20 gives 2.
    return std::nearbyint(1 / m_Grid.CellSize[axis] * offset - 0.5f);
}

s32 CHmsMgrVisDynaDecal2d::CellIndex(const GmVec3& point) const
{
    const GmVec3 counts = ToReals(m_Grid.CellCounts);
    s32 index = 0;
    for (u32 axis : { 2, 1, 0 }) {
        const float along = GetWholeIndexAlong(axis, point[axis] - m_Grid.Origin[axis]);
        // The test is negated so that NaN also counts as outside.
        if (!(along >= 0 && along < counts[axis])) return -1;
        index = index * s32(counts[axis]) + s32(along);
    }
    return index;
}

std::vector<CHmsMgrVisDynaDecal2d::SCell*> CHmsMgrVisDynaDecal2d::GetCellRange(const GmBoxAligned& box)
{
    if (m_Cells.empty()) return { &m_Outside };
    // The small extra allows for rounding errors.
    const float margin = m_LargestSize * 1.001f + 0.001f;
    const GmVec3 counts = ToReals(m_Grid.CellCounts), min = box.Min() - m_Grid.Origin, max = box.Max() - m_Grid.Origin;
    u32 first[3], last[3];
    bool isInside = true;
    for (u32 axis = 0; axis < 3; ++axis) {
        // Because of the clamping, a box beyond the grid still gets the cells at the border.
        first[axis] = u32(ClampReal(GetWholeIndexAlong(axis, min[axis] - margin), 0, counts[axis] - 1));
        last[axis] = u32(ClampReal(GetWholeIndexAlong(axis, max[axis] + margin), 0, counts[axis] - 1));
        isInside &= min[axis] >= margin && max[axis] <= counts[axis] * m_Grid.CellSize[axis] - margin;
    }
    std::vector<SCell*> cells;
    if (!isInside) cells.push_back(&m_Outside);
    for (size_t z = first[2]; z <= last[2]; ++z)
        for (size_t y = first[1]; y <= last[1]; ++y)
            for (size_t x = first[0]; x <= last[0]; ++x)
                cells.push_back(&m_Cells[x + m_Grid.CellCounts.x * (y + m_Grid.CellCounts.y * z)]);
    return cells;
}
