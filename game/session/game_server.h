#pragma once

#include "core/rate_limit.h"
#include "game/players/player_ids.h"
#include "game/session/handshake.h"
#include "game/session/known_logins.h"
#include "net/remote/remote_control.h"
#include "net/session/server.h"

#include <optional>

class CGameNetForm;
class CGameNetwork;

// What a server knows about a connected program, which need not be the program of a player.
struct SGameConnectionInfo : SNetServerConnection::SData {
    ~SGameConnectionInfo() override
    {
        if (OwnsId) g_PlayerIds.ReleaseId(PlayerId);
    }

    u8 PlayerId = SNetPlayerIdPool::kNone; // kNone: the connection is not a player's
    // Whether the id becomes free when the connection ends. False once the player's record has come, which then holds
    // the id.
    bool OwnsId = false;
    // The role that the server has given the player, whatever the player's own record says.
    EGameRole Role = EGameRole::Spectator;
    CFastString Login, ExeBuild;
    SSha256 PlayerUid = {};
    std::vector<u8> Challenge; // the bytes that the player has to sign, as a proof of who it is
    SRpcUser Caller{ .Level = kRpcPlayer };
    CRateLimit Calls{ 10, 10 }; // limits the remote calls of the player
    CRateLimit Chat{ 10, 2 };   // chat lines; nobody types faster
    // Limits the messages that programs beside the game send to other players (tunnel messages). A relay sends many,
    // and they pile up while the server loads.
    CRateLimit Tunnels{ 500, 16 };
    CRateLimit Transfers{ 1000, 200 }; // messages about files, without those that hold their data
    // Limits the messages with the player's CGameNetPlayerInfo. A program sends up to two a second, and they pile up
    // while the server loads, which may take minutes.
    CRateLimit Records{ 400, 10 };
    std::optional<CMwId> WantedMap;
    std::weak_ptr<void> LongAnswer; // a long answer on its way to the player; expires when all of it has been sent
};
inline SGameConnectionInfo& InfoOf(const SNetServerConnection& client)
{
    return static_cast<SGameConnectionInfo&>(*client.Data);
}

// Lets players into the game of a session, and hands it what they send.
class CGameNetServer : public CNetServer {
public:
    explicit CGameNetServer(CGameNetwork& session);
    ~CGameNetServer() override;

    SNetServerConnectionRef FindPlayer(u8 playerId) const; // null: nobody with that id is connected
    void SendToAll(CNetNod& form, const SNetServerConnection* except = nullptr);
    // Sends a long answer to a player. Returns false if the player is still getting another one.
    bool SendLongAnswer(SNetServerConnection& client, CGameNetForm& form);
    // tries to send what still waits, then ends the connection
    void Dismiss(SNetServerConnection& client, const CFastString& reason);
    // Returns whether the line of this machine seems to be full: data waits for every player. If data waits only for
    // some players, their lines are slow, and this must not hold up the others.
    bool IsLineFull() const;

    std::vector<SNetServerConnectionRef> Players; // the connections of all players who were let in
    CKnownLogins KnownLogins;

protected:
    std::unique_ptr<SNetServerConnection::SData> CreateConnectionData(CNetConnection& connection) override;
    void OnConnectionRequest(CNetRequestData& request, SNetServerConnection& client) override;
    void OnChallengeResponse(CNetRequestData& request, CNetConnectResponseData& response,
                             SNetServerConnection& client) override;
    bool CheckIdentityRequest(CNetConnection& connection, CFastString* answer) override;
    bool CheckRequest(CNetConnection& connection, const CNetRequestData& request, CFastString* answer) override;
    void OnConnected(SNetServerConnection& client) override;
    void OnDisconnected(SNetServerConnection& client, const CFastString& reason) override;
    void HandleForm(CNetNod& form, SNetServerConnection& client) override;
    void HandleFormAtOnce(CNetNod& form, SNetServerConnection& client) override;
    void OnFormReceived(CNetNod& form, u32 bytes, ENetChannel channel) override;

private:
    bool RunRemoteCall(SNetServerConnection& client, const CFastString& request, CFastString* response);
    void Answer(const SGameRequestData& request, SNetServerConnection& client, const CFastString* refusal);
    void LimitNonPlayerConnections(SNetServerConnection& client);
    void EndOlderJoinRequests(const CFastString& login);
    void AnswerInfoRequest(u32 time, SNetServerConnection& client);

    CGameNetwork& m_Session;
    CMwNodRef<CMwCmdFastCall> m_Receive, m_Send;
};
