/*
 * Covers a grid of cells with light probes, using few large probes where space is open. `Setup`
 * makes a chain of ever coarser levels up to a single cell. `BuildProbes` merges open cells
 * upwards through it, then places probes from the coarsest level down, so that each finest cell
 * ends up with the index of its probe or the mark for none. `AddProbesAtWalls` then replaces some
 * of these indices, and `SetShOrder` sizes the coefficients for the probes made so far.
 */
#include "hms/lightmap/probe_partition.h"

#include "core/gm/gm_by_axis.h"

#include <algorithm>

MW_CLASS_TABLE(CHmsLightProbePartition) = { .ClassId = 0x0602E000 };

namespace {

using SLevel = CHmsLightProbePartition::SLevel;

constexpr u32 kNoProbeCell = CHmsLightProbePartition::kHoldsKind | CHmsLightProbePartition::kNoProbe;
constexpr u32 kOpenCell = CHmsLightProbePartition::kHoldsKind | CHmsLightProbePartition::kOpen;
// there are at most so many cells along an axis, because a probe holds its corner and its size in one byte each
constexpr u32 kMaxCells = 255;
constexpr u32 kAllFaces = 0x3F;

// Two bits for each axis, the positive side first: +x is 1, -x is 2, +y is 4, and -z is 32.
// Direction 0 names no face.
u32 GetFace(u32 axis, s32 direction) { return direction == 0 ? 0 : 1 << (2 * axis + (direction < 0)); }

template <class Visit> void ForEachCell(SLevel& level, const Visit& visit)
{
    for (u32 z = 0; z < level.Counts.z; ++z)
        for (u32 y = 0; y < level.Counts.y; ++y)
            for (u32 x = 0; x < level.Counts.x; ++x) visit(level.At({ x, y, z }), GmNat3{ x, y, z });
}

template <class Visit> void ForEachCellAndParent(SLevel& fine, SLevel& coarse, const Visit& visit)
{
    ForEachCell(fine, [&](u32& cell, GmNat3 at) {
        visit(cell, coarse.At({ at.x / coarse.Ratio.x, at.y / coarse.Ratio.y, at.z / coarse.Ratio.z }));
    });
}

// Returns a level whose cells are twice as long along each axis that has several cells. But if the cells are flat, and
// several lie above each other, only their height doubles.
SLevel GetCoarser(const SLevel& fine)
{
    const auto [x, y, z] = fine.Counts;
    // Cells of 32 x 8 x 32 double their height twice, to 16 and then 32, before they grow along
    // all axes.
    const bool isFlat = fine.CellSize.z / fine.CellSize.y > 1.9f && y > 1;
    const GmNat3 ratio = { x > 1 && !isFlat ? 2u : 1u, y > 1 ? 2u : 1u, z > 1 && !isFlat ? 2u : 1u };
    // Rounds up, so that 5 cells become 3 and the last coarse cell covers a single fine one.
    const GmNat3 counts = { (x - 1) / ratio.x + 1, (y - 1) / ratio.y + 1, (z - 1) / ratio.z + 1 };
    return { counts, Scaled(fine.CellSize, ToReals(ratio)), ratio, Scaled(fine.Span, ratio) };
}

// If all fine cells within a coarse cell are of the kind kOpen, the coarse cell takes their place.
void MergeOpenCells(SLevel& fine, SLevel& coarse)
{
    std::ranges::fill(coarse.Cells, kOpenCell);
    // Two passes are needed, because a parent is known to be open only after all its cells were
    // seen.
    ForEachCellAndParent(fine, coarse, [](u32& cell, u32& parent) {
        if (cell != kOpenCell) parent = kNoProbeCell;
    });
    ForEachCellAndParent(fine, coarse, [](u32& cell, u32& parent) {
        if (parent == kOpenCell) cell = kNoProbeCell;
    });
}

} // namespace

bool CHmsLightProbePartition::Setup(const SDescription& description)
{
    Levels.clear();
    Probes.clear();
    ShCoefs.clear();
    Origin = description.Origin;
    const auto [x, y, z] = description.CellCounts;
    // A count of 0 would wrap around in `GetCoarser`. After a failure `Levels` is empty, which
    // makes the building methods return early.
    if (std::min({ x, y, z }) == 0 || std::max({ x, y, z }) > kMaxCells) return false;

    Levels.push_back({ description.CellCounts, description.CellSize });
    while (Levels.back().Counts != GmNat3{ 1, 1, 1 }) Levels.push_back(GetCoarser(Levels.back()));
    for (SLevel& level : Levels) level.Cells.assign(level.Counts.x * level.Counts.y * level.Counts.z, kNoProbeCell);
    return true;
}

bool CHmsLightProbePartition::BuildProbes(std::span<const u8> cellKinds)
{
    if (Levels.empty() || cellKinds.size() != Levels[0].Cells.size()) return false;
    Probes.clear();
    // The flag tells a kind from a probe index, as both share the same cell value.
    std::ranges::transform(cellKinds, Levels[0].Cells.begin(), [](u8 kind) { return kHoldsKind | kind; });
    for (size_t i = 1; i < Levels.size(); ++i) MergeOpenCells(Levels[i - 1], Levels[i]);

    PlaceProbes(Levels.back());
    for (size_t i = Levels.size() - 1; i > 0; --i) {
        // The coarser level must have its probes by now, so that its cells pass down indices and
        // not kinds.
        ForEachCellAndParent(Levels[i - 1], Levels[i], [](u32& cell, u32& parent) {
            if (cell == kNoProbeCell) cell = parent;
        });
        PlaceProbes(Levels[i - 1]);
    }
    return true;
}

void CHmsLightProbePartition::PlaceProbes(SLevel& level)
{
    ForEachCell(level, [&](u32& cell, GmNat3 at) {
        if (!(cell & kHoldsKind) || cell == kNoProbeCell) return;
        // A raised cell gets its probe at three quarters of its height, with the face towards +y
        // closed.
        const bool isRaised = cell == (kHoldsKind | kRaised);
        cell = AddProbe(level, ToReals(at) + GmVec3{ 0.5f, isRaised ? 0.75f : 0.5f, 0.5f },
                        isRaised ? GetFace(1, 1) : 0, Scaled(at, level.Span), level.Span);
    });
}

// Must run after `BuildProbes`, which clears the probes and overwrites the cells.
void CHmsLightProbePartition::AddProbesAtWalls(std::span<const SColumnAtWall> columnsAtWalls)
{
    constexpr float kTowardsWall = 0.45f;
    if (Levels.empty()) return;
    SLevel& grid = Levels[0];
    for (const auto& [x, yFrom, yTo, z, dirX, dirZ] : columnsAtWalls) {
        if (x >= grid.Counts.x || z >= grid.Counts.z || yFrom >= grid.Counts.y || yTo < yFrom || yTo > grid.Counts.y)
            continue;
        const GmVec3 shift = GmVec3{ float(dirX), 0, float(dirZ) } * kTowardsWall;
        // `yTo` is exclusive: from 2 to 5 the height is 3 + 0.5 = 3.5 cells. Towards a wall at +x,
        // the probe stands at 0.95 of the cell's width.
        const u32 probe = AddProbe(grid, ToReals({ x, (yFrom + yTo) / 2, z }) + shift + GmVec3{ 0.5f, 0.5f, 0.5f },
                                   GetFace(0, dirX) | GetFace(2, dirZ), { x, yFrom, z }, { 1, yTo - yFrom, 1 });
        for (u32 y = yFrom; y < yTo; ++y) grid.At({ x, y, z }) = probe;
    }
}

u32 CHmsLightProbePartition::AddProbe(const SLevel& level, GmVec3 inCells, u32 closedFaces, GmNat3 cornerCell,
                                      GmNat3 size)
{
    // Bits 0 to 5 hold the open faces, followed by 8 bits for each size. The limit matters for a
    // grid of 255 cells, whose coarsest level spans 256.
    const auto field = [](u32 cells, u32 shift) { return std::min(cells, 0xFFu) << shift; };
    Probes.push_back({ Scaled(inCells, level.CellSize) + Origin,
                       (kAllFaces & ~closedFaces) | field(size.x, 6) | field(size.y, 14) | field(size.z, 22),
                       { u8(cornerCell.x), u8(cornerCell.y), u8(cornerCell.z) } });
    return u32(Probes.size() - 1);
}

void CHmsLightProbePartition::SetShOrder(u32 order)
{
    ShOrder = order;
    // Order 3 gives 9 entries per probe. Probes added later get none until this is called again.
    ShCoefs.resize(Probes.size() * order * order);
}
