#pragma once

#include "core/buffer.h"
#include "core/text/text.h"

#include <unordered_map>

class CClassicArchive;
class CGameNetPlayerInfo;
class CGameNetwork;
class CGamePlayerProfile;
struct SNetServerConnection;

// What a session knows of a player besides his record.
struct SGameNetMember {
    enum ESync : u8 { Unknown, Admitted, Synchronised } Sync = Unknown;
    bool IsPending = false;     // what has changed is made known to all when the frame comes to it
    u32 JoinTime = 0;           // ms
    bool HearsOfBuddies = true; // who come online
    u32 TimeSyncCount = 0, LastTimeSync = 0;
    bool IsAnnounced = false; // to the local player
};
struct SGameNetMembers {
    std::unordered_map<const CGameNetPlayerInfo*, SGameNetMember> All;
    bool TellsOfBuddies = true; // any of them
};
SGameNetMember& MemberOf(CGameNetwork& session, const CGameNetPlayerInfo& player);

// Null for nobody, and for what stands for the server or for all.
CGameNetPlayerInfo* FindPlayerInfoById(const CGameNetwork& session, u8 id);
CGameNetPlayerInfo* FindPlayerInfoByLogin(const CGameNetwork& session, const CFastString& login);

// Who plays at this machine. He looks as his profile says now. Where others play, too, he waits until he has what is
// played; alone he takes part at once. Each game begins with this, also for who is still there from the last one.
void EnterSession(CGameNetwork& session, CGameNetPlayerInfo& player, CGamePlayerProfile* profile);
void LeaveSession(CGameNetwork& session, CGameNetPlayerInfo& player); // the local one makes room, and may come back
void SetLocalPlayer(CGameNetwork& session, CMwNodRef<CGameNetPlayerInfo> player);

// Who plays elsewhere
void AddNetPlayer(CGameNetwork& session, const CMwNodRef<CGameNetPlayerInfo>& player, u8 id);
void RemovePlayer(CGameNetwork& session, CGameNetPlayerInfo& player); // never the local one

void ForgetPlayers(CGameNetwork& session); // all of them
void ProcessPendingPlayers(CGameNetwork& session);
void OnPlayerConnectionClosed(CGameNetwork& session, u8 id); // on a server

// What a client of this server tells about himself, and what the server tells about others. Damaged records throw.
void ReadPlayerInfoOfClient(CGameNetwork& session, CClassicArchive& archive, SNetServerConnection& client);
void ReadPlayerInfos(CGameNetwork& session, CClassicArchive& archive);

bool IsWatching(const CGameNetPlayerInfo& player); // as he wishes, or has to
// He watches, whether he wants to or not. Players of other machines are theirs to change.
void SetForcedSpectator(CGameNetPlayerInfo& player, bool isForced);

// Referees
void SetPlayerReferee(CGameNetwork& session, CGameNetPlayerInfo& player, bool isReferee);

// A server sends players away. The texts tell them why.
bool KickPlayer(CGameNetwork& session, CGameNetPlayerInfo& player, const CFastStringInt& detail);
bool BanPlayer(CGameNetwork& session, CGameNetPlayerInfo& player, const CFastStringInt& reason);
void DisconnectPlayer(CGameNetwork& session, u8 id);
void DisconnectAllPlayers(CGameNetwork& session); // also who is just coming in
