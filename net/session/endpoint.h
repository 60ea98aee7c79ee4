#pragma once

#include "core/nod.h"
#include "net/form/session_config.h"
#include "net/form/transfer_rate.h"
#include "net/session/send_pace.h"
#include "net/session/send_queue.h"
#include "net/socket/sockets.h"

#include <functional>

class CMwCmdBufferCore;
class CMwCmdFastCall;
class CNetConnection;
class CNetNod;

struct SNetCount {
    u32 Total = 0, Udp = 0, Tcp = 0;
    void Add(ENetChannel channel)
    {
        ++Total;
        ++(channel == ENetChannel::Tcp ? Tcp : Udp);
    }
};
struct SNetTraffic {
    SNetCount PacketsIn, PacketsOut, FormsIn, FormsOut;
};

// Rows for class tables. NET_TRAFFIC_ROWS needs a member `Traffic`; NET_RATE_ROWS is for endpoints.
// clang-format off
#define NET_COUNT_ROWS(name, count) FIELD_AS(name##Total, Traffic.count.Total, .Access = kRead), \
    FIELD_AS(UDP##name##Total, Traffic.count.Udp, .Access = kRead), FIELD_AS(TCP##name##Total, Traffic.count.Tcp, .Access = kRead)
#define NET_TRAFFIC_ROWS NET_COUNT_ROWS(ReceptionPacket, PacketsIn), NET_COUNT_ROWS(SendingPacket, PacketsOut), \
    NET_COUNT_ROWS(ReceptionNod, FormsIn), NET_COUNT_ROWS(SendingNod, FormsOut)
#define NET_RATE_ROWS VALUE(u32, SendingDataRate, .Access = kRead, GET(GetSendingRate)), \
    VALUE(u32, TCPSendingDataRate, .Access = kRead, GET(GetSendingRateOf<ENetChannel::Tcp>)), \
    VALUE(u32, UDPSendingDataRate, .Access = kRead, GET(GetSendingRateOf<ENetChannel::Udp>)), \
    VALUE(u32, ReceivingDataRate, .Access = kRead, GET(GetReceivingRate)), \
    VALUE(u32, TCPReceivingDataRate, .Access = kRead, GET(GetReceivingRateOf<ENetChannel::Tcp>)), \
    VALUE(u32, UDPReceivingDataRate, .Access = kRead, GET(GetReceivingRateOf<ENetChannel::Udp>))
// clang-format on

// What a server and a client have in common: the socket for datagrams, the counters of traffic, and whose turn it is to
// send.
class CNetEndpoint : public CMwNod {
public:
    CNetEndpoint();
    ~CNetEndpoint() override;

    virtual void OnPacketSent(u32 bytes, ENetChannel channel);
    virtual void OnFormSent(ENetChannel channel);
    virtual void OnPacketReceived(u32 bytes, ENetChannel channel);
    virtual void OnFormReceived(CNetNod& form, u32 bytes, ENetChannel channel);

    void GetSaturation(bool* tcp, bool* udp) const;          // whether a connection has more to send than gets through
    SNetWaiting GetWaiting() const;                          // what waits to be sent by TCP
    u32 GetSendingRate() const { return m_Sent.GetTotal(); } // bytes a second
    u32 GetReceivingRate() const { return m_Received.GetTotal(); }
    template <ENetChannel C> u32 GetSendingRateOf() const { return m_Sent.GetTotal(C); }
    template <ENetChannel C> u32 GetReceivingRateOf() const { return m_Received.GetTotal(C); }
    u32 GetNewConnectionCount() const { return u32(m_NewConnectionTimes.size()); } // in the last second
    u32 GetNow() const;                                                            // real time, not that of the frame
    u32 GetUdpPollCount() const { return m_UdpPollCount; }

    SNetSessionConfig Config;
    CNetUDP Udp;
    CNetSendPace Pace;
    SNetTraffic Traffic;
    u32 NbrConnectionsPending = 0, NbrConnectionsDone = 0, NbrConnectionsDisconnecting = 0;

protected:
    virtual std::vector<CMwNodRef<CNetConnection>> GetConnections() const = 0;
    // Ends the connection, and gives a text about the error as the reason. A client tries again if only its port was in
    // use.
    virtual void OnNetworkError(CNetConnection& connection, const CNetSystemError& error) = 0;
    std::vector<CMwNodRef<CNetConnection>> GetReadableConnections() const;
    void SendAll();
    void SendStep(CNetConnection& connection, u32* budget);
    void ReceiveTcp(CNetConnection& connection, const std::function<void(CNetNod&)>& take);
    void ReceiveUdp(const std::function<void(std::vector<u8>& datagram, const SSockAddr& sender)>& take);
    // Called once a frame. Ends the connections that are to end, removes those that have ended, and counts the others.
    // NbrConnectionsDone counts those that have reached the state `firstDoneState` and are not disconnecting.
    void MaintainConnections(u32 firstDoneState);
    virtual void EndMarkedConnection(CNetConnection& connection) = 0;
    virtual void ForgetConnection(u32 place) = 0; // `place` is the index in GetConnections()
    void StartTrimming();
    bool IsStarted() const;

    CMwCmdBufferCore& m_Core;
    // While this is true, connections that shall end are only marked; MaintainConnections ends them.
    bool m_DefersDisconnects = false;
    std::deque<u32> m_NewConnectionTimes; // the times when the connections of the last second began

private:
    void TrimWindows();

    u32 m_NextToSend = 0;
    u32 m_UdpPollCount = 0; // counts the calls of ReceiveUdp
    CNetTransferInfoQueue m_Sent, m_Received;
    CMwNodRef<CMwCmdFastCall> m_TrimCommand;
};
