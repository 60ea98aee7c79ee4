#pragma once

#include "core/gm/gm.h"

// The cells of a map that start a clip when a player enters one of them. The condition counts while somebody drives,
// but not in replays and editors.
struct SGameCtnMediaClipTrigger {
    bool Contains(const GmNat3& cell) const;
    bool HasReferenceCell() const { return Coord != GmNat3{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF }; }
    // `raceTime` is in seconds, `speed` in km/h. `wasEntered`: the player has been in these cells before, and left
    // them.
    bool IsConditionMet(float raceTime, float speed, bool wasEntered) const;
    void UpdateBox(); // to be called after Coords have changed
    void Archive(CClassicArchive& archive);

    struct SLocation {
        GmVec3 Position, Angles;
    };
    // Returns the middle of the cell `Coord`, as if GridFloorY were 0, and the angles of the direction `Dir`.
    SLocation GetLocation(float squareSize, float squareHeight) const;

    GmNat3 BoxMin, BoxMax; // the box around the trigger's cells; the cell BoxMax belongs to it
    std::vector<GmNat3> Coords;
    // The cell and the ECardinalDir to which the clip is tied, if any. When TransformTriggers moves this cell or turns
    // this direction, for example with a macroblock, it moves what the clip shows in the same way.
    GmNat3 Coord{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF };
    u32 Dir = 0;
    u32 Condition = 0;
    float ConditionValue = 0;
};

GmVec3 GetBlockCellCenter(const GmNat3& cell, float squareSize, float squareHeight);
// Returns a location that is turned by `angles` about x, y and z, in this order, and moved by `position`. Unless
// `rotateFirst` is set, `position` is turned as well.
GmIso4 BuildLocation(const GmVec3& position, const GmVec3& angles, bool rotateFirst);
