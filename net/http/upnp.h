#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "platform/gateway.h"
#include "platform/sockets.h"

// Has the router lead a port to this machine, so that players from elsewhere reach its server. What it cannot do
// answers false: the game goes on without.
class CNetUPnP : public CMwNod {
    MW_CLASS(CNetUPnP, CMwNod)

    enum EProtocol : u32 { Tcp, Udp };

    // The description of a router that is already known; else the network is searched, which takes a second.
    explicit CNetUPnP(CFastString gatewayUrl = {}) : m_GatewayUrl(std::move(gatewayUrl)) {}

    bool Init();
    bool IsAvailable() const { return m_IsAvailable; }
    bool SetPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description);
    bool RemovePortMapping(u32 protocol, u16 port);

private:
    bool HasGateway();

    const CFastString m_GatewayUrl;
    bool m_IsAvailable = false;
    std::unique_ptr<CHostGateway> m_Gateway;
};
