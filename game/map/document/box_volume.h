#pragma once

#include "core/buffer.h"
#include "game/map/cells.h"

// A part of a map's space, marked by boxes on a grid that is finer than that of the blocks. Maps mark the space outside
// the play zone with such a volume.
struct SGameCtnBoxVolume {
    struct SBox {
        GmNat3 Min, Max; // the first and the last cell of the finer grid that belong to the box
        bool operator==(const SBox&) const = default;
    };
    // A byte for each cell of a grid, which is 1 within the volume. The index z runs fastest.
    struct SGrid {
        explicit SGrid(const GmNat3& size = {}) : Size(size), Bytes(size_t(size.x) * size.y * size.z) {}
        u8& At(u32 x, u32 y, u32 z) { return Bytes[(size_t(x) * Size.y + y) * Size.z + z]; }

        bool IsBoxFull(const SBox& box);
        void FillBox(const SBox& box, u8 value);
        // Returns the last cell of a box that begins at `start` and lies within the volume. Makes the box as long as
        // possible along z, then along y, then along x.
        GmNat3 GrowBox(const GmNat3& start);

        GmNat3 Size;
        std::vector<u8> Bytes;
    };

    SGameCtnSubCell GetCellOfCorner(const GmNat3& corner) const { return SGameCtnSubCell::SplitCell(corner, Steps); }
    bool Contains(const SGameCtnSubCell& place) const;
    // divides the cells into more steps, by these factors; the boxes still cover the same space
    void Scale(const GmNat3& factors);
    SGrid Rasterize(const GmNat3& minCell, const GmNat3& maxCell) const; // empty if the grid would be too large
    void ExtractBoxes(SGrid grid, const GmNat3& steps, const GmNat3& origin);
    void Archive(CClassicArchive& archive);

    GmNat3 Steps{ 3, 1, 3 }; // into how many parts a cell is divided along each axis
    CFastBuffer<SBox> Boxes;
};
