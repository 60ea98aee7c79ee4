#pragma once

#include "game/session/network.h"

// A title can bring rules of its own for networked games. The session calls this module if there is one.
class SGameTitleModule {
public:
    virtual CMwRoutineOf<bool> SetUp() = 0; // returns true if the game cannot begin
    // Has to begin with NetLoop_Synchronize, because nobody can drive before that.
    virtual CMwRoutineOf<CGameNetwork::ENext> PlayRound() = 0;
    virtual CMwRoutine Clean() = 0;
    virtual bool OnGameFormReceived(CGameNetForm& form) = 0; // returns true if nobody else is to get the message
    virtual void OnParticipantAdded(CGameNetPlayerInfo& player) = 0;
    virtual void OnParticipantRemoved(CGameNetPlayerInfo& player) = 0;

    // Functions for sending the inputs of each player to all machines: play/input_relay.h
    virtual void RelayRecords(u32 now) = 0;
    virtual void SendLocalRecord(u32 now) = 0;
    virtual u32 GetRecordSize() const = 0;
    virtual u32 GetCaptureSize() const = 0;
    // if false, the session relays the inputs itself, and only calls GetRecordSize and GetCaptureSize for that
    bool HasOwnInputRelay = false;

protected:
    ~SGameTitleModule() = default;
};
