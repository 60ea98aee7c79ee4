#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <span>

class CHmsZone;

// Spreads light probes over a zone. Each cell of a grid gets a probe, unless its kind is kNoProbe. Cells of the kind
// kOpen share one probe if they fill a cell of a coarser level.
class CHmsLightProbePartition : public CMwNod {
    MW_CLASS(CHmsLightProbePartition, CMwNod)

    struct SDescription {
        GmNat3 CellCounts;
        GmVec3 CellSize, Origin;
    };
    // The kinds of cells. The probe of a raised cell lies above the middle of the cell. A cell whose kind is a number
    // above kRaised gets a probe of its own, in its middle.
    enum EKind : u8 { kNoProbe, kOpen, kRaised };
    // A cell holds the index of its probe or, as long as it has none, kHoldsKind and its kind.
    static constexpr u32 kHoldsKind = 0x80000000;

    struct SLevel {
        u32& At(GmNat3 cell) { return Cells[(cell.z * Counts.y + cell.y) * Counts.x + cell.x]; }

        GmNat3 Counts;
        GmVec3 CellSize;
        GmNat3 Ratio{ 1, 1, 1 }, Span{ 1, 1, 1 }; // a cell's size in cells of the next finer level, and of the finest
        std::vector<u32> Cells = {};
    };
    struct SProbe {
        GmVec3 Position;
        // a bit for each open face (+x, -x, +y ...), then the three sizes of its cell in 8 bits each
        u32 OpenFacesAndCellSize;
        std::array<u8, 3> CornerCell; // the corner of the cell, counted like the sizes: in cells of the finest level
    };
    // A column of cells against a wall, and the direction in which the wall lies. The column ends below the cell `yTo`.
    struct SColumnAtWall {
        u32 x, yFrom, yTo, z;
        s32 DirX, DirZ;
    };

    explicit CHmsLightProbePartition(CHmsZone& zone) : Zone(zone) {}

    // Returns false, and leaves `Levels` empty, unless each cell count is from 1 to 255.
    bool Setup(const SDescription& description);
    // `cellKinds` has the kind of each cell, with x running fastest. Returns false unless there is one kind for each
    // cell.
    bool BuildProbes(std::span<const u8> cellKinds);
    void AddProbesAtWalls(std::span<const SColumnAtWall> columnsAtWalls); // ignores columns outside the grid
    void SetShOrder(u32 order); // makes room for the light of the present probes

    CHmsZone& Zone;
    GmVec3 Origin;
    std::vector<SLevel> Levels; // each level has coarser cells than the one before; the last one is a single cell
    std::vector<SProbe> Probes;
    u32 ShOrder = 3;
    std::vector<GmVec3> ShCoefs; // ShOrder squared colours for each probe

private:
    void PlaceProbes(SLevel& level);
    u32 AddProbe(const SLevel& level, GmVec3 inCells, u32 closedFaces, GmNat3 cornerCell, GmNat3 size);
};
