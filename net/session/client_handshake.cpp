#include "net/session/client.h"

#include "core/commands/clock.h"
#include "net/form/timed.h"

void CNetClient::GoOnConnecting(CNetConnection& connection)
{
    constexpr u32 kAnswerTime = 60000; // a server that loads a map is silent for long
    constexpr u32 kTestTime = 3000, kTestInterval = 500, kLaterInterval = 3000;
    // In a game, the client asks for the server's time every 300 ms. If so many requests in a row get no answer,
    // datagrams are probably lost, for example because a router now gives them another port. A long time without
    // answers alone would not show that, because a client that loads a map asks for nothing.
    constexpr u32 kMaxUnanswered = 25;
    const u32 now = GetNow();
    if (connection.State == CNetConnection::Greeting) {
        connection.DisconnectDeadline = now + kAnswerTime;
        OnTcpConnected(connection);
    }
    if (connection.State == CNetConnection::Requested && IsTimeReached(now, connection.DisconnectDeadline))
        return Disconnect(&connection);
    if (connection.UdpOk && connection.UnansweredTimeRequests > kMaxUnanswered) {
        EndUdpTest(connection, false);
        // The server only accepts a new test after this result, which goes by TCP and may come later than a datagram.
        connection.NextUdpTest = now + kTestInterval;
    }
    if (!IsTestingUdp(connection)) return;
    // The first UDP test is a part of the handshake: the connection only becomes Connected when this test has ended.
    const bool isFirst = connection.State == CNetConnection::TestingUdp;
    const bool hasBegun = !isFirst || connection.DisconnectDeadline != 0;
    if (isFirst && (!Config.UseUdp || (hasBegun && IsTimeReached(now, connection.DisconnectDeadline))))
        return OnUdpTestFailed(connection);
    if (hasBegun && !IsTimeReached(now, connection.NextUdpTest)) return;
    if (!hasBegun) connection.DisconnectDeadline = now + kTestTime;
    connection.NextUdpTest = now + (isFirst ? kTestInterval : kLaterInterval);
    CNetFormConnectionAdmin test(ENetAdmin::UdpTest);
    test.ConnectionId = connection.ConnectionId;
    Send(test, &connection);
}

// Returns whether the client still tests if datagrams work. After a failed test, the client goes on testing, because
// the line may only have been dead at that moment.
bool CNetClient::IsTestingUdp(const CNetConnection& connection) const
{
    const bool goesOn = connection.State == CNetConnection::Connected && connection.WantsUdpTest && !connection.UdpOk;
    return connection.State == CNetConnection::TestingUdp || (goesOn && Config.UseUdp);
}

void CNetClient::OnTcpConnected(CNetConnection& connection)
{
    if (!connection.RequestData) return Establish(connection);
    connection.State = CNetConnection::Requested;
    CNetFormConnectionAdmin request(ENetAdmin::Request);
    request.Request = connection.RequestData;
    Send(request, &connection);
}

void CNetClient::OnConnectionAccepted(CNetConnection& connection, const CNetAnswerData& answer)
{
    if (answer.Kind == CNetRequestData::kAnonymous) connection.ConnectionId = answer.ConnectionId;
    if (!connection.WantsUdpTest) return Establish(connection);
    connection.State = CNetConnection::TestingUdp;
    connection.DisconnectDeadline = 0; // 0: the UDP test has not begun
}

void CNetClient::OnConnectionRefused(CNetConnection& connection, const CNetAnswerData* answer)
{
    Disconnect(&connection, true, answer && !answer->Message.empty() ? answer->Message : "Connection not allowed.");
}

void CNetClient::EndUdpTest(CNetConnection& connection, bool isUdpWorking)
{
    connection.UdpOk = isUdpWorking;
    connection.UnansweredTimeRequests = 0;
    CNetFormConnectionAdmin result(ENetAdmin::UdpResult);
    result.IsUdpWorking = isUdpWorking;
    Send(result, &connection);
    if (connection.IsUsable() && connection.State == CNetConnection::TestingUdp) Establish(connection);
}

void CNetClient::Establish(CNetConnection& connection)
{
    connection.DisconnectDeadline = 0;
    connection.State = CNetConnection::Connected;
    OnConnected(connection);
}

void CNetClient::OnConnected(CNetConnection& connection)
{
    // No notice is needed after a UDP test, because its result tells the server that this client is connected.
    if (connection.WantsUdpTest && connection.RequestData) return;
    CNetFormConnectionAdmin notice(ENetAdmin::Connected);
    Send(notice, &connection);
}

void CNetClient::OnForm(CNetNod& form, CNetConnection& connection)
{
    if (const auto* const ping = NodAs<CNetFormPing>(&form)) {
        CNetFormPing answer(true, ping->ViaTcp);
        if (!ping->IsAnswer) Send(answer, &connection);
    } else if (const auto* const admin = NodAs<CNetFormConnectionAdmin>(&form))
        HandleAdmin(*admin, connection);
    else if (const auto* const call = NodAs<CNetFormRpcCall>(&form); call && &connection == m_Main.Get())
        HandleRemoteAnswer(*call);
}

void CNetClient::HandleAdmin(const CNetFormConnectionAdmin& form, CNetConnection& connection)
{
    if (form.Type == ENetAdmin::UdpResult) connection.UdpOk = false;
    if (form.Type == ENetAdmin::UdpTestReply && IsTestingUdp(connection) &&
        form.ConnectionId == connection.ConnectionId)
        return OnUdpTestSucceeded(connection);
    if (connection.State != CNetConnection::Requested) return;
    if (form.Type == ENetAdmin::Challenge) return OnChallenge(connection, form.Challenge.get());
    if (form.Type != ENetAdmin::Answer) return;
    if (form.Answer && form.Answer->Accepted)
        OnConnectionAccepted(connection, *form.Answer);
    else
        OnConnectionRefused(connection, form.Answer.get());
}

void CNetClient::HandleRemoteAnswer(const CNetFormRpcCall& call)
{
    if (call.IsRequest || std::erase(m_PendingCalls, call.CallId) == 0) return;
    if (OnRemoteAnswer) OnRemoteAnswer(call.CallId, call.IsSuccess, call.Text);
}

void CNetClient::OnUnconnectedForm(CNetNod& form, const SSockAddr& sender)
{
    const auto* const answer = NodAs<CNetFormEnumSessions>(&form);
    if (!answer) return;
    answer->Info->RemoteTcp = answer->Info->RemoteUdp = sender;
    OnSessionFound(*answer->Info, GetNow() - answer->QueryTime);
}
