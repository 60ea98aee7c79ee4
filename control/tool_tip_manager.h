#pragma once

#include "core/nod.h"

// The state of a tool tip. So far, there is no state to keep.
class CControlToolTipManager : public CMwNod {
    MW_CLASS(CControlToolTipManager, CMwNod)

    void Reset() {}
};
