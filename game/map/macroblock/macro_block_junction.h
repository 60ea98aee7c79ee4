#pragma once

#include "core/nod.h"
#include "game/map/cells.h"

// A place at the edge of a macroblock where another one can join it. No code here uses this class.
class CGameCtnMacroBlockJunction : public CMwNod {
    MW_CLASS(CGameCtnMacroBlockJunction, CMwNod)

    GmInt3 Offset;
    ECardinalDir Dir = kNorth;
    bool CanBeEntry = false, CanBeExit = false;
};
