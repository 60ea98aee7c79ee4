/*
 * Takes a client from its first message to an established connection, and answers pings, remote
 * calls and datagrams from unknown senders. Queued messages arrive in HandleForm, urgent ones in
 * HandleFormAtOnce. HandleAdmin then compares the type of a handshake message with the
 * connection's State, which records how far the client has come. Virtual checks let the game's
 * class decide whom to admit, and SendAnswer, SendChallenge and Establish move State on. A message
 * that does not fit the state is either ignored or ends the connection through RejectClient.
 */
#include "net/session/server.h"

#include "net/form/timed.h"
#include "net/remote/server_calls.h"
#include "system/crypto/digest.h"

#include <algorithm>

// Gives no reason. A connection that is no longer usable is left alone, so late messages of a
// client that has gone do nothing.
void CNetServer::RejectClient(SNetServerConnection& client)
{
    if (client.Connection->IsUsable()) DisconnectClient(client);
}

void CNetServer::HandleFormAtOnce(CNetNod& form, SNetServerConnection& client)
{
    // Messages handled at once are not part of the handshake, so a client that sends one too early
    // is rejected.
    if (client.Connection->GetStateClass() != CNetConnection::Established) return RejectClient(client);
    if (const auto* const ping = NodAs<CNetFormPing>(&form)) AnswerPing(*ping, client);
}

void CNetServer::HandleForm(CNetNod& form, SNetServerConnection& client)
{
    auto* const admin = NodAs<CNetFormConnectionAdmin>(&form);
    // The state counts as it is now, not as it was on arrival. A client may send its last
    // handshake message and a game message together, because the queue keeps their order.
    if (!admin && client.Connection->GetStateClass() != CNetConnection::Established) return RejectClient(client);
    if (admin)
        HandleAdmin(*admin, client);
    else if (const auto* const ping = NodAs<CNetFormPing>(&form))
        AnswerPing(*ping, client);
    else if (const auto* const call = NodAs<CNetFormRpcCall>(&form))
        HandleRemoteCall(*call, client);
}

void CNetServer::HandleAdmin(CNetFormConnectionAdmin& form, SNetServerConnection& client)
{
    CNetConnection& connection = *client.Connection;
    // Taken once at the start, so the test at the end of the function judges the state in which
    // the message was handled.
    const u32 state = connection.State;
    const bool isTestable = state == CNetConnection::Requested || state == CNetConnection::TestingUdp;
    const bool isWithoutUdp = state == CNetConnection::Connected && !connection.UdpOk;
    // Comes before the type, so that a client with another version gets a readable text whatever
    // it sent.
    if (form.Version != CNetFormConnectionAdmin::kVersion) {
        const auto answer = std::make_shared<CNetAnswerData>();
        answer->Kind = CNetRequestData::kAnonymous;
        answer->Message = "Please upgrade your application.";
        answer->ConnectionId = connection.ConnectionId;
        return SendAnswer(answer, client);
    }
    switch (form.Type) {
    case ENetAdmin::Request:
        // A repeated request is ignored, so it cannot replace the data that was already checked.
        if (state != CNetConnection::Greeting || connection.RequestData) return;
        // Kept in the connection, because a later challenge response is judged together with it.
        connection.RequestData = std::move(form.Request);
        if (connection.RequestData) return OnConnectionRequest(*connection.RequestData, client);
        return SendAnswer(std::make_shared<CNetAnswerData>(), client);
    case ENetAdmin::Response:
        // A response that comes after the challenge is settled is ignored, while one that comes
        // before any challenge leads to rejection below.
        if (state > CNetConnection::Challenged) return;
        if (state != CNetConnection::Challenged) break;
        if (form.Response && connection.RequestData)
            return OnChallengeResponse(*connection.RequestData, *form.Response, client);
        return SendAnswer(std::make_shared<CNetAnswerData>(), client);
    case ENetAdmin::UdpTest:
        // Reached if the datagram's address is already known. The client must still name its own
        // id. A connected client may repeat the test as long as UDP does not work.
        if ((isTestable || isWithoutUdp) && form.ConnectionId == connection.ConnectionId) return AnswerUdpTest(client);
        break;
    case ENetAdmin::UdpResult:
        if (!isTestable && state != CNetConnection::Connected) return RejectClient(client);
        // UDP is used only if the client reports success and the server has it switched on.
        connection.UdpOk = form.IsUdpWorking && Config.UseUdp;
        // A client that is already connected only updates UdpOk, so OnConnected does not run
        // twice.
        if (isTestable) Establish(client);
        return;
    case ENetAdmin::Connected:
        // Lets a client finish without a UDP test. From Greeting, this works only if it has sent
        // no request and passes the check.
        if (isTestable || (state == CNetConnection::Greeting && MayJoinWithoutRequest(connection)))
            return Establish(client);
        break;
    // Also takes the types that only the server sends, such as Answer and Challenge. They end even
    // an established connection.
    default:
        return RejectClient(client);
    }
    // A connected client is not rejected, because a late message of the handshake does no harm.
    if (state != CNetConnection::Connected) RejectClient(client);
}

// Returns whether a client that has sent no request may stay. The server checks it like a client with an empty request.
bool CNetServer::MayJoinWithoutRequest(CNetConnection& connection)
{
    CFastString unsent;
    // The order matters: CheckRequest is not called for a client whose request is already known.
    return !connection.RequestData && CheckRequest(connection, {}, &unsent);
}

void CNetServer::Establish(SNetServerConnection& client)
{
    // Without this, Poll would disconnect the client at the handshake deadline, and HasRoomFor
    // would go on counting it as pending.
    client.Connection->DisconnectDeadline = 0;
    // Set before the call, so that OnConnected already sees an established connection.
    client.Connection->State = CNetConnection::Connected;
    OnConnected(client);
}

// Puts a random number into the upper half and a counter into the lower. Random 0x1234 becomes
// 0x9234, and with a count of 1 the id is 0x92340001. The top bit keeps the id from being 0, which
// stands for none, and the counter keeps 65536 ids in a row distinct.
u32 CNetServer::NewConnectionId()
{
    static u32 s_Count = 0;
    u16 random = 0;
    RandomBytes({ reinterpret_cast<u8*>(&random), sizeof random });
    return u32(random | 0x8000) << 16 | (++s_Count & 0xFFFF);
}

// The client's remote address is not taken from the request, because the server knows it from the
// socket itself.
void CNetServer::KeepClientInfo(CNetConnection& connection, const CNetRequestData& request)
{
    CNetClientInfo& info = *connection.ClientInfo;
    info.GameID = request.Client.GameID;
    info.GameVersion = request.Client.GameVersion;
    info.HostName = request.Client.HostName;
    info.Local = request.Client.Local;
}

void CNetServer::OnConnectionRequest(CNetRequestData& request, SNetServerConnection& client)
{
    CNetConnection& connection = *client.Connection;
    // Goes before the checks, so that they can read the client's details from the connection.
    KeepClientInfo(connection, request);
    const auto answer = std::make_shared<CNetAnswerData>();
    if (request.Kind == CNetRequestData::kGameIdentity) {
        answer->Kind = request.Kind;
        answer->Accepted = CheckIdentityRequest(connection, &answer->Message);
    } else if (request.Kind == CNetRequestData::kAnonymous) {
        // The id exists before CheckRequest runs and goes out in the answer, since the client has
        // to name it in its UDP test.
        connection.ConnectionId = NewConnectionId();
        answer->Kind = request.Kind;
        answer->Accepted = CheckRequest(connection, request, &answer->Message);
        answer->ConnectionId = connection.ConnectionId;
    }
    SendAnswer(answer, client);
}

void CNetServer::SendAnswer(std::shared_ptr<CNetAnswerData> answer, SNetServerConnection& client)
{
    CNetFormConnectionAdmin form(ENetAdmin::Answer);
    // Read before the answer is moved into the form.
    const bool isAccepted = answer->Accepted;
    form.Answer = std::move(answer);
    SendForm(client, form);
    // A failed send has already disconnected the client, and its state must not be set back to
    // Requested.
    if (!client.Connection->IsUsable()) return;
    if (isAccepted) {
        client.Connection->State = CNetConnection::Requested;
        return;
    }
    u32 budget = 4096; // sends the reason before the client is rejected
    SendStep(*client.Connection, &budget);
    RejectClient(client);
}

void CNetServer::SendChallenge(std::shared_ptr<CNetConnectChallengeData> challenge, SNetServerConnection& client)
{
    CNetFormConnectionAdmin form(ENetAdmin::Challenge);
    form.Challenge = std::move(challenge);
    SendForm(client, form);
    // From now on HandleAdmin accepts a challenge response. After a failed send the state stays as
    // the disconnect left it.
    if (client.Connection->IsUsable()) client.Connection->State = CNetConnection::Challenged;
}

void CNetServer::AnswerUdpTest(SNetServerConnection& client)
{
    // A connected client keeps its state, or a late UDP test would throw it back into the
    // handshake.
    if (client.Connection->State != CNetConnection::Connected) client.Connection->State = CNetConnection::TestingUdp;
    CNetFormConnectionAdmin reply(ENetAdmin::UdpTestReply);
    reply.ConnectionId = client.Connection->ConnectionId;
    SendForm(client, reply);
}

void CNetServer::AnswerPing(const CNetFormPing& ping, SNetServerConnection& client)
{
    // Without this, two ends would answer each other's answers forever.
    if (ping.IsAnswer) return;
    CNetFormPing answer(true, ping.ViaTcp);
    SendForm(client, answer);
}

void CNetServer::HandleRemoteCall(const CNetFormRpcCall& call, SNetServerConnection& client)
{
    if (!call.IsRequest) return;
    CNetFormRpcCall answer;
    // The client matches the answer to its call by this id.
    answer.CallId = call.CallId;
    answer.Text = "Remote calls are not available.";
    if (OnRemoteCall) {
        answer.Text.clear();
        answer.IsSuccess = OnRemoteCall(client, call.Text, &answer.Text);
        RemoveControlChars(answer.Text); // messages may not contain control characters
    }
    // Checked after the control characters are gone, so the limit applies to the text that is
    // really sent. A call that ran is then reported as failed, although its effects remain.
    if (answer.Text.size() > CNetFormRpcCall::kMaxText) {
        answer.IsSuccess = false;
        answer.Text = "Answer too long.";
    }
    SendForm(client, answer);
}

bool CNetServer::RunRemoteCallAsSuperAdmin(u32 handle, const CFastString& unusedTarget, const CFastString& request)
{
    return RpcRunAsSuperAdmin(handle, unusedTarget, request);
}

// Handles a datagram from an unknown address. Either somebody looks for servers, or a client's UDP test shows where its
// datagrams come from.
void CNetServer::HandleUnknownDatagram(FNetPacket& datagram, const SSockAddr& sender)
{
    const CMwNodRef<CNetNod> form = CNetForm::DecodePacket(datagram, Config, nullptr, false);
    if (!form) return;
    if (const auto* const query = NodAs<CNetFormQuerrySessions>(form.Get())) {
        // Queries for other games get no answer.
        if (query->GameID != Info->GameID) return;
        CNetFormEnumSessions answer(*Info, query->QueryTime);
        const auto encoded = CNetForm::Encode(answer, Config);
        if (!encoded) return;
        try {
            Udp.SendTo(sender, CNetForm::BuildPackets(*encoded, nullptr, false).front());
        } catch (const CNetSystemError&) {
            return; // the sender cannot be reached at this address
        }
    } else if (const auto* const test = NodAs<CNetFormConnectionAdmin>(form.Get())) {
        if (test->Version != CNetFormConnectionAdmin::kVersion || test->Type != ENetAdmin::UdpTest) return;
        // the token is the id of a connection; 0 and 0xFFFFFFFF stand for none
        if (test->ConnectionId == 0 || test->ConnectionId == 0xFFFFFFFF) return;
        // The address is unknown, so the id is the only way to find the client.
        const auto found =
            std::ranges::find(m_Clients, test->ConnectionId, [](const auto& c) { return c->Connection->ConnectionId; });
        if (found == m_Clients.end()) return;
        const SNetServerConnectionRef client = *found;
        // The states are single bits, so one mask can test for two of them.
        constexpr u32 kTestable = CNetConnection::Requested | CNetConnection::TestingUdp;
        const CNetConnection& connection = *client->Connection;
        // A UDP test tells the server where to send the client's datagrams. After the handshake, it must come from the
        // IP address of the client's TCP connection. Otherwise, anybody who guesses the token could get the datagrams.
        const bool isLate = connection.State == CNetConnection::Connected && !connection.UdpOk;
        if (!(connection.State & kTestable) && !(isLate && sender.Ip == client->TcpAddress.Ip)) return;
        // Must come before the answer, so that the client's datagrams go to the address that sent
        // the test.
        SetAddress(client, sender);
        AnswerUdpTest(*client);
    }
}
