#pragma once

#include "core/nod.h"
#include "input/event_store.h"

// The inputs that the game got, frame by frame, so that it can get them again.
class CInputReplay : public CMwNod {
    MW_CLASS(CInputReplay, CMwNod)

    SInputEventStore EventStore{ 0, true };

private:
    u32 GetNbEvents() const { return EventStore.GetCount(); }
};

// Reads past the states of inputs in old files of CGameCtnReplayRecord.
void SkipLegacyInputStates(CClassicArchive& archive);
