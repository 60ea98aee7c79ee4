#pragma once

#include "net/form/timed.h"

// A player sends it now and then, and the server sends it back. It keeps the clocks of both together.
class CGameNetFormTimeSync : public CNetFormTimed {
    MW_CLASS(CGameNetFormTimeSync, CNetFormTimed)

    bool IsReliable() const override { return false; }
    bool IsHandledAtOnce() const override { return true; }
};
