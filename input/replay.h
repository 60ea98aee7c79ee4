#pragma once

#include "core/nod.h"
#include "input/event_store.h"

// Recorded inputs, frame by frame: what the game got, for it to get it again.
class CInputReplay : public CMwNod {
    MW_CLASS(CInputReplay, CMwNod)

    SInputEventStore EventStore{ 0, true };

private:
    u32 GetNbEvents() const { return EventStore.GetCount(); }
};

// What old replays held of the inputs' states.
void SkipLegacyInputStates(CClassicArchive& archive);
