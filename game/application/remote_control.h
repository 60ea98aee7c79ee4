#pragma once

#include "core/nod.h"

class CGameCtnApp;
struct SSockAddr;

// Lets tools outside call the game's methods. The network game adds its own.
class CGameRemoteControl {
public:
    explicit CGameRemoteControl(CGameCtnApp& app);
    ~CGameRemoteControl();

    // Others than tools of this machine need the allowed address; of nothing but zeros: anybody may come.
    void StartRemoteControl(const SSockAddr& allowedPeer, u16 port, const SSockAddr& bindAddress);
    CNetIPC* GetListener() const;

private:
    void RegisterServerMethods();

    CGameCtnApp& m_App;
    CMwNodRef<CNetIPC> m_Listener;
};
