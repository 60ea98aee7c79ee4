#include "net/http/upnp.h"

#include "net/socket/address.h"

MW_CLASS_TABLE(CNetUPnP) = {
    .ClassId = 0x12022000,
};

static const char* ProtocolName(u32 protocol)
{
    return protocol == CNetUPnP::Tcp ? "TCP" : protocol == CNetUPnP::Udp ? "UDP" : nullptr;
}

bool CNetUPnP::Init()
{
    m_IsAvailable = CanFindGateways();
    HasGateway();
    return m_IsAvailable;
}

bool CNetUPnP::HasGateway()
{
    if (m_IsAvailable && !m_Gateway) m_Gateway = m_GatewayUrl.empty() ? FindGateway() : OpenGateway(m_GatewayUrl);
    return m_Gateway != nullptr;
}

bool CNetUPnP::SetPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description)
{
    const char* const name = ProtocolName(protocol);
    if (!name || !HasGateway()) return false;
    m_Gateway->RemovePortMapping(name, port); // one of an earlier session, which may lead elsewhere
    return m_Gateway->AddPortMapping(name, port, SockAddrToString(client, false), client.Port, description);
}

bool CNetUPnP::RemovePortMapping(u32 protocol, u16 port)
{
    const char* const name = ProtocolName(protocol);
    return name && HasGateway() && m_Gateway->RemovePortMapping(name, port);
}
