#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "platform/sockets.h"

class CHostGateway;

// Asks the router to forward ports to this machine, so that players from elsewhere reach its server. A thread does this
// beside the game, one step after the other, because routers are slow, and many networks have none that can forward
// ports.
class CNetUPnP : public CMwNod {
    MW_CLASS(CNetUPnP, CMwNod)

    enum EProtocol : u32 { Tcp, Udp };

    // `gatewayUrl` leads to the description of a router that is already known. If it is empty, the network is searched.
    explicit CNetUPnP(CFastString gatewayUrl = {});
    ~CNetUPnP() override; // waits a little, so that the router still gets the latest requests

    bool Init(); // begins to look for the router; false if this machine cannot
    bool IsAvailable() const { return m_HasGatewayLibrary; }
    // SetPortMapping, AddPortMapping and RemovePortMapping return false if `protocol` is unknown, or before Init has
    // succeeded. Without a router they do nothing.
    bool SetPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description);
    // Does the same as SetPortMapping, but does not remove the port's earlier mapping.
    bool AddPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description);
    bool RemovePortMapping(u32 protocol, u16 port);
    bool WaitUntilDone(u32 ms) const; // waits for the router's answers; returns false if they take longer than `ms`

private:
    class CWorker;

    bool m_HasGatewayLibrary = false;
    const std::shared_ptr<CWorker> m_Worker; // its thread goes on until all is done, even without this object
};
