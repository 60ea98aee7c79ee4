#pragma once

#include "core/pace.h"
#include "game/players/player_ids.h"
#include "game/session/handshake.h"
#include "game/session/known_logins.h"
#include "net/remote/remote_control.h"
#include "net/session/server.h"

#include <optional>

class CGameNetForm;
class CGameNetwork;

// What a server knows of whoever is connected.
struct SGameConnectionInfo : SNetServerConnection::SData {
    ~SGameConnectionInfo() override
    {
        if (OwnsId) PlayerIds.ReleaseId(PlayerId);
    }

    u8 PlayerId = SNetPlayerIdPool::kNone; // who has none is no player
    bool OwnsId = false;                   // until a player's record has it
    EGameRole Role = EGameRole::Spectator; // as what he was let in, whatever he says later
    CFastString Login, ExeBuild;
    SSha256 PlayerUid = {};
    std::vector<u8> Challenge; // that he has to sign
    SRpcUser Caller{ .Level = kRpcPlayer };
    CPace Calls{ 10, 10 };          // remote ones
    CPace Chat{ 10, 2 };            // lines; nobody types faster
    CPace Tunnels{ 500, 16 };       // messages to other players: of a relay's tunnel, also while the server loads
    CPace Transfers{ 1000, 200 };   // messages about files, but what these hold
    CPace Records{ 400, 10 };       // of himself: two a second, also while the server loads for some minutes
    std::optional<CMwId> WantedMap; // that he has asked for
    std::weak_ptr<void> LongAnswer; // on its way to him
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
    // What players ask for may be long: each gets one such answer at a time. False: not now.
    bool AnswerAtLength(SNetServerConnection& client, CGameNetForm& form);
    void Dismiss(SNetServerConnection& client, const CFastString& reason); // once he has got what was sent to him

    std::vector<SNetServerConnectionRef> Players; // who was let in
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
    void LimitStrangers(SNetServerConnection& client);
    void LimitRequests(const CFastString& login);
    void AnswerInfoRequest(u32 time, SNetServerConnection& client);

    CGameNetwork& m_Session;
    CMwNodRef<CMwCmdFastCall> m_Receive, m_Send;
};
