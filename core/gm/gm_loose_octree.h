#pragma once

#include "core/gm/gm_box.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

// The place of a cell. A key made without values names no cell.
struct GmOctreeKey {
    static constexpr u32 kOutsideLevelCode = 1, kFinestLevelCode = 2;

    bool IsInGrid() const { return LevelCode >= kFinestLevelCode; }
    u32 GetLevel() const { return LevelCode - kFinestLevelCode; }
    explicit operator bool() const { return LevelCode != 0; }
    bool operator==(const GmOctreeKey&) const = default;

    u32 LevelCode : 5 = 0;
    u32 x : 9 = 0, y : 9 = 0, z : 9 = 0;
};

struct GmOctreeObject {
    GmBoxAligned Box;
    const void* Owner = nullptr; // identifies the object
};

// A class that derives from GmLooseOctree can also derive its cells from GmOctreeCell, to keep more in each cell.
struct GmOctreeCell {
    enum class EChangedPart : u8 { None, Touched, Whole };

    virtual ~GmOctreeCell() = default;
    virtual bool IsInUse() const { return !Objects.empty(); }
    void Grow(const GmBoxAligned& box);

    GmOctreeKey Key;
    GmBoxAligned Box; // around the objects of this cell and all cells below; the box never shrinks
    float Radius = 0, HalfOfShortestSide = 0;
    std::vector<GmOctreeObject> Objects;
    u16 Flags = 0;
    EChangedPart ChangedPart = EChangedPart::None;
};

// Several grids over one box, each half as fine as the one below it. An object lies in the cell that holds its centre,
// on the level whose cells are about as large as the object, so it may reach beyond its cell. An object that fits
// nowhere goes to the outside cell.
class GmLooseOctree {
public:
    static constexpr u32 kMaxCellCountExponent = 9;
    using Visitor = std::function<bool(GmOctreeCell&)>; // returns true to visit the cells below, too

    // The finest grid has 2^x, 2^y and 2^z cells along the axes, with x, y and z from `exponents`, but at most
    // kMaxCellCountExponent.
    GmLooseOctree(const GmNat3& exponents, const GmBoxAligned& box) { Build(exponents, &box); }
    virtual ~GmLooseOctree() = default;

    // Makes a new grid for the same objects: over `box`, or else just around the objects. The cells are made anew, so
    // their flags, and whatever a derived class keeps in them, are lost. Does nothing if there is neither a box nor an
    // object.
    void Build(const GmNat3& exponents, const GmBoxAligned* box = nullptr);
    void Clear();
    // Puts the object into the cell where `box` belongs, or else where its own box belongs. An object with the same
    // `Owner` that is in the tree already is removed.
    GmOctreeCell& Insert(const GmOctreeObject& object, const GmBoxAligned* box = nullptr);
    bool Remove(const void* owner, GmOctreeObject* removed = nullptr);

    GmOctreeKey GetKey(const void* owner) const;
    // Returns the key of the cell in which an object with this box belongs. The cell need not exist yet.
    GmOctreeKey FindSlot(const GmBoxAligned& box) const;
    GmOctreeCell* GetCell(GmOctreeKey key) const;
    GmOctreeCell& GetOrAddCell(GmOctreeKey key); // `key` must come from FindSlot
    void DeleteCellIfUnused(GmOctreeKey key);
    void GrowWithAncestors(GmOctreeCell& cell, const GmBoxAligned& box);
    void PropagateFlags(GmOctreeCell& cell, u16 flagsToSet); // sets the flags of the cell and its ancestors

    GmOctreeCell* GetOutsideCell() const { return m_Outside.Cell.get(); }
    std::vector<GmOctreeCell*> GetGridCells() const;                // the finest level first, then by z, y and x
    std::vector<GmOctreeCell*> GetAncestors(GmOctreeKey key) const; // the nearest ancestor first
    // Visits the cells of the grid depth first, children by z, y and x. The outside cell is no part of the grid.
    void Descend(const Visitor& visit) const;
    // Visits the cell of `key`, if there is one, and then the cells below it.
    void DescendFrom(GmOctreeKey key, const Visitor& visit) const;

    // Mark cells as changed, in their member ChangedPart: MarkSubtreeVisible marks the cell `keyOfChange` and all cells
    // below it, MarkVisibleInBox the cells whose boxes meet `boxOfChange`.
    void MarkSubtreeVisible(GmOctreeKey keyOfChange);
    void MarkVisibleInBox(const GmBoxAligned& boxOfChange);
    bool HasChangedSubtree = false;

    const GmBoxAligned& GetBox() const { return m_Box; }
    const GmNat3& GetCellCountExponents() const { return m_CellCountExponents; }
    u32 GetLevelCount() const
    {
        return std::max({ m_CellCountExponents.x, m_CellCountExponents.y, m_CellCountExponents.z }) + 1;
    }
    u32 GetGridCellCount() const { return m_GridCellCount; } // without the outside cell, like GetGridObjectCount
    u32 GetGridObjectCount() const { return m_GridObjectCount; }

protected:
    virtual std::unique_ptr<GmOctreeCell> NewCell() const { return std::make_unique<GmOctreeCell>(); }
    // Called for a new cell above the finest level. If there are already cells below the new cell, their boxes and
    // flags are added to its own.
    virtual void OnCellCreated(GmOctreeCell& coarseCell);

private:
    // A place in the tree. Its children exist only while there are cells in them or below them, so that empty space
    // takes no memory.
    struct SSlot {
        void Descend(const Visitor& visit) const;

        std::unique_ptr<GmOctreeCell> Cell;
        std::unique_ptr<SSlot> Children[8];
    };
    const SSlot* GetSlot(GmOctreeKey key) const;
    static bool DeleteCell(SSlot& slot, u32 level, GmOctreeKey key);

    GmBoxAligned m_Box;
    GmNat3 m_CellCountExponents;
    SSlot m_Root, m_Outside;
    std::unordered_map<const void*, GmOctreeKey> m_Keys;
    u32 m_GridCellCount = 0, m_GridObjectCount = 0;
};
