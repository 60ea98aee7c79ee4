#pragma once

#include "core/nod.h"

// The state of the tool tip that an interface shows. So far there is none to keep.
class CControlToolTipManager : public CMwNod {
    MW_CLASS(CControlToolTipManager, CMwNod)

    void Reset() {}
};
