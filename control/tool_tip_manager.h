#pragma once

#include "core/nod.h"

// What an interface knows of the tool tip that it shows: nothing that lasts so far.
class CControlToolTipManager : public CMwNod {
    MW_CLASS(CControlToolTipManager, CMwNod)

    void Reset() {}
};
