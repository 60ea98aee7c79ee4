#pragma once

#include "core/nod.h"

class CGameCtnApp;
struct SSockAddr;

// Lets external tools call methods of the game. The network game adds its own methods.
class CGameRemoteControl {
public:
    explicit CGameRemoteControl(CGameCtnApp& app);
    ~CGameRemoteControl();

    // Tools on other machines may only connect from `allowedOtherMachine`. If its address consists of zeros, anybody
    // may connect.
    void StartRemoteControl(const SSockAddr& allowedOtherMachine, u16 port, const SSockAddr& bindAddress);
    CNetIPC* GetListener() const;

private:
    void RegisterStartAndJoinMethods();

    CGameCtnApp& m_App;
    CMwNodRef<CNetIPC> m_Listener;
};
