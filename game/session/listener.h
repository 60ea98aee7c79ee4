#pragma once

#include "core/text/text.h"

class CGameNetPlayerInfo;
class CGameNetwork;
struct SPlayerPageAnswer;

// An object that is told what happens in a session. Code that runs or watches a server can derive from this class.
class CGameRemoteControlListener {
public:
    virtual void OnPlayerConnect(const CFastString& /*login*/, bool /*isSpectator*/) {}
    virtual void OnPlayerDisconnect(const CGameNetPlayerInfo&) {}
    virtual void OnPlayerTunnelData(const std::vector<u8>&, const CGameNetPlayerInfo&) {}
    virtual void OnBillUpdated(u32 /*id*/, u32 /*state*/, const CFastString& /*stateName*/, u32 /*transactionId*/) {}
    virtual void OnEcho(const CFastString& /*second*/, const CFastString& /*first*/) {}
    virtual void OnModeScriptCallback(const CFastStringInt& /*param1*/, const CFastStringInt& /*param2*/) {}
    virtual void OnPlayerChat(const CGameNetPlayerInfo* /*sender*/, const CFastStringInt& /*text*/, bool /*isCommand*/)
    {
    }
    virtual void OnPlayerDrovalinkPageAnswer(const CGameNetPlayerInfo&, const SPlayerPageAnswer&) {}
    // "NewVote", "VoteCancelled", "VotePassed" or "VoteFailed"
    virtual void OnVoteUpdated(const CFastString& /*state*/, const CFastString& /*caller*/,
                               const CFastString& /*method*/, const CFastString& /*parameter*/)
    {
    }
    // the values that GetServerStatus returns
    virtual void OnStatusChanged(const CFastString& /*name*/, u32 /*code*/) {}
    virtual void OnMapListOrNextMapChanged(s32 /*current*/, u32 /*next*/, bool /*isOtherList*/) {}
    virtual void OnBeginRound(CGameNetwork&) {}
    virtual void OnEndRound(CGameNetwork&) {}

protected:
    ~CGameRemoteControlListener() = default;
};
