#pragma once

#include "core/id.h"
#include "core/nod.h"

// Base of the game's named objects.
class CGameNod : public CMwNod {
    MW_CLASS(CGameNod, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
};
