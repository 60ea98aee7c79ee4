#pragma once

#include "core/buffer.h"
#include "core/gm/gm_2d.h"

// A quantity over a rectangle of the ground, such as the wind: a number, or a length with a direction. The quantity
// changes evenly between the cells of the grid.
class GmField2Base {
public:
    struct SCell {
        float Length = 0; // the length of a vector, or the number itself in a field of plain numbers
        float Angle = 0;
    };

    virtual ~GmField2Base() = default;

    float GetScalar(GmVec2 point) const;
    virtual SCell GetVector(GmVec2 point) const;
    SCell GetNearestValue(GmVec2 point) const;

    GmVec2 GetCellSize() const;
    GmVec2 GetCellCorner(u32 i, u32 j) const;
    u32 GetCountX() const { return m_CountX; }
    u32 GetCountY() const { return m_CountY; }

    GmRect Rect{ 0, 0, 1, 1 };
    SCell Default;          // the value outside the rectangle
    float Min = 0, Max = 1; // the range of lengths in a packed field

protected:
    virtual SCell GetCell(u32 i, u32 j) const = 0;

    // The four cells around a point, and their weights.
    struct SBilinearCells {
        SCell Cells[4];
        float Weights[4];
    };
    bool GetCorners(GmVec2 point, SBilinearCells* cells) const;

    u32 m_CountX = 0, m_CountY = 0;
};

class GmField2 final : public GmField2Base {
public:
    void SetCounts(u32 countX, u32 countY); // if a count changes, all cells become 0
    SCell& At(u32 i, u32 j) { return m_Cells[size_t(j) * m_CountX + i]; }
    SCell GetVector(GmVec2 point) const override;
    void Archive(CClassicArchive& archive);

private:
    SCell GetCell(u32 i, u32 j) const override { return m_Cells[size_t(j) * m_CountX + i]; }

    CFastArray<SCell> m_Cells;
};

// A field that is packed into a tree, which halves the grid by x and y in turn. One leaf can stand for a large area of
// equal cells.
class GmField2Packed final : public GmField2Base {
public:
    GmField2Packed(u8 depth, std::vector<u32> nodes, u32 countX, u32 countY);

private:
    SCell GetCell(u32 i, u32 j) const override;
    u32 FindLeaf(u32 i, u32 j) const;

    u8 m_Depth;
    std::vector<u32> m_Nodes;
};
