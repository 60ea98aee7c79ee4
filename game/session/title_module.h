#pragma once

#include "game/session/network.h"

// A title may bring rules of its own for networked games. It is asked whenever there is one.
class SGameTitleModule {
public:
    virtual CMwRoutineOf<bool> SetUp() = 0; // true: there will be no game
    virtual CMwRoutineOf<CGameNetwork::ENext> PlayRound() = 0;
    virtual CMwRoutine Clean() = 0;
    virtual bool OnGameForm(CGameNetForm& form) = 0; // true: it goes to nobody else
    virtual void OnPlayerAdded(CGameNetPlayerInfo& player) = 0;
    virtual void OnPlayerRemoved(CGameNetPlayerInfo& player) = 0;

    // What players do, as all machines hear of it: play/input_relay.h
    virtual void RelayRecords(u32 now) = 0;
    virtual void SendLocalRecord(u32 now) = 0;
    virtual u32 GetRecordSize() const = 0;
    virtual u32 GetCaptureSize() const = 0;
    bool RelaysInputs = false; // all of that by itself; else only the sizes are its own

protected:
    ~SGameTitleModule() = default;
};
