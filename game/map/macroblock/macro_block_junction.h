#pragma once

#include "core/nod.h"
#include "game/map/cells.h"

// A side on which macroblocks can follow each other. No code here uses this class.
class CGameCtnMacroBlockJunction : public CMwNod {
    MW_CLASS(CGameCtnMacroBlockJunction, CMwNod)

    GmInt3 Offset;
    ECardinalDir Dir = kNorth;
    bool CanBeEntry = false, CanBeExit = false;
};
