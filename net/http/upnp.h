#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "platform/sockets.h"

class CHostGateway;

// Has the router lead a port to this machine, so that players from elsewhere reach its server. Routers take their time,
// and many networks have none that does it: all of that happens beside the game, one thing after the other.
class CNetUPnP : public CMwNod {
    MW_CLASS(CNetUPnP, CMwNod)

    enum EProtocol : u32 { Tcp, Udp };

    // The description of a router that is already known; else the network is searched.
    explicit CNetUPnP(CFastString gatewayUrl = {});
    ~CNetUPnP() override; // waits a little for what the router still has to hear

    bool Init(); // looks for the router. False: this machine cannot
    bool IsAvailable() const { return m_IsAvailable; }
    // False: there is no such protocol, or nobody to tell. Without a router nothing happens.
    bool SetPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description);
    bool AddPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description); // once more
    bool RemovePortMapping(u32 protocol, u16 port);
    bool WaitUntilDone(u32 ms) const; // false: it takes longer

private:
    class CWorker;

    bool m_IsAvailable = false;
    const std::shared_ptr<CWorker> m_Worker; // works on when nobody waits any more
};
