#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"
#include "core/ring_buffer.h"

struct SHmsDecal2d {
    GmIso4 Location;
    GmVec3 Size;
    u8 Opacity = 0;
    u8 Kind = 0; // the index of the decal's model in GetKinds() of the manager
    u16 AtlasCell : 15 = 0;
    bool IsFlipped : 1 = false;
};

// Keeps the flat decals of a scene in a grid over the map. Each cell has room for a fixed number of decals: when it is
// full, a new one replaces an old one.
class CHmsMgrVisDynaDecal2d : public CMwNod {
    MW_CLASS(CHmsMgrVisDynaDecal2d, CMwNod)

    struct SGrid {
        GmVec3 CellSize{ 1, 1, 1 };
        GmNat3 CellCounts;
        GmVec3 Origin;
        u32 RingCapacity = 64;
    };
    struct SCell {
        GmBoxAligned Box; // the cell, enlarged by the size of the largest decal that it has had; empty for `m_Outside`
        float Radius = 0, LargestSize = 0;
        // the cell's decals, to which new ones are added in front; null in cells that can have none
        std::unique_ptr<CFastRingBuffer<SHmsDecal2d>> Ring;
        // how many decals of each kind the cell has; kinds beyond the end of the list have none
        std::vector<u32> CountByKind;
    };
    struct SKind {
        CMwNodRef<CPlugDecalModel> Model;
        u32 RefCount, DecalCount;
    };
    struct SDecalRef {
        SCell* Cell;
        const SHmsDecal2d* Decal;
    };

    void Configure(const SGrid& grid);
    void ResetCells();
    void ResetCellsAndFlag();
    void EnsureRings(GmBoxAligned box, const GmIso4& location);

    // Decals name their kinds by index. So once HaveKindsChangedSinceReset() returns true, call ResetCellsAndFlag(),
    // which removes all decals.
    void AcquireKind(CPlugDecalModel& model);
    void ReleaseKind(const CPlugDecalModel& model);
    bool HaveKindsChangedSinceReset() const { return m_HaveKindsChangedSinceReset; }

    // Returns false if the model is not among the kinds, or if no decals can be at that place.
    bool AddDecal(const CPlugDecalModel& model, const GmIso4& location, float size, bool isFlipped, u32 atlasCell,
                  float opacity);
    void RemoveDecals(std::vector<SDecalRef> decals); // stops at the first decal that is not in its `Cell`

    s32 CellIndex(const GmVec3& point) const; // -1 outside the grid
    // Returns the cells whose decals may reach into the box: first the outside cell, if it is one of them, then the
    // others by z, y and x.
    std::vector<SCell*> GetCellRange(const GmBoxAligned& box);

    std::span<const SKind> GetKinds() const { return m_Kinds; }
    u32 GetDecalCount() const { return m_DecalCount; }

private:
    std::vector<SKind>::iterator FindKind(const CPlugDecalModel& model);
    float GetWholeIndexAlong(u32 axis, float offset) const;
    void EnsureRing(SCell& cell) const;
    void ChangeDecalCounts(SCell& cell, u32 kind, s32 change);

    SGrid m_Grid;
    std::vector<SCell> m_Cells; // x runs fastest
    SCell m_Outside;
    std::vector<SKind> m_Kinds;
    bool m_HaveKindsChangedSinceReset = false;
    float m_LargestSize = 0;
    u32 m_DecalCount = 0;
};
