#pragma once

#include "net/form/timed.h"

// Sent by a player now and then, and back by the server, it keeps the clocks of both together.
class CGameNetFormTimeSync : public CNetFormTimed {
    MW_CLASS(CGameNetFormTimeSync, CNetFormTimed)

    bool IsReliable() const override { return false; }
    bool IsHandledAtOnce() const override { return true; }
};
