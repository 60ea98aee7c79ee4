#pragma once

#include "net/form/timed.h"

// Sets a player's clock by that of the server: the player's machine sends this message again and again, and the server
// answers with its own time.
class CGameNetFormTimeSync : public CNetFormTimed {
    MW_CLASS(CGameNetFormTimeSync, CNetFormTimed)

    bool IsReliable() const override { return false; }
    bool IsHandledAtOnce() const override { return true; }
};
