#pragma once

#include "core/gm/gm.h"

// The cells of a map in which a clip starts, for whoever comes into one of them.
struct SGameCtnMediaClipTrigger {
    bool Contains(const GmNat3& cell) const;
    bool HasCoord() const { return Coord != GmNat3{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF }; }
    void UpdateBox(); // after Coords have changed
    void Archive(CClassicArchive& archive);

    struct SLocation {
        GmVec3 Position, Angles;
    };
    SLocation GetLocation(float squareSize, float squareHeight) const; // of the cell that the clip is seen from

    GmNat3 BoxMin, BoxMax; // around the cells
    std::vector<GmNat3> Coords;
    GmNat3 Coord{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF };
    u32 Dir = 0; // in quarter turns
    u32 Condition = 0;
    float ConditionValue = 0;
};

GmVec3 GetBlockCellCenter(const GmNat3& cell, float squareSize, float squareHeight);
// Turned about x, y and z in turn, and moved before or after that.
GmIso4 BuildLocation(const GmVec3& position, const GmVec3& angles, bool rotateFirst);
