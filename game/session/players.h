#pragma once

#include "core/buffer.h"
#include "core/text/text.h"

#include <unordered_map>

class CClassicArchive;
class CGameNetPlayerInfo;
class CGameNetwork;
class CGamePlayerProfile;
struct SNetServerConnection;

// What a session knows about a player besides the player's record.
struct SGameNetMember {
    enum ESync : u8 { Unknown, Admitted, Synchronised } Sync = Unknown;
    bool IsPending = false;     // ProcessPendingPlayers has yet to let the player take part
    u32 JoinTime = 0;           // in ms: when a player at another machine has joined
    bool HearsOfBuddies = true; // the player is told when buddies come online
    u32 TimeSyncCount = 0, LastTimeSync = 0;
    bool IsArrivalShown = false; // the message that this player has joined is not shown again
};
struct SGameNetMembers {
    std::unordered_map<const CGameNetPlayerInfo*, SGameNetMember> All;
    bool TellsOfBuddies = true; // false: no player is told when buddies come online
};
SGameNetMember& MemberOf(CGameNetwork& session, const CGameNetPlayerInfo& player);

// Finds a player. Returns null if nobody has the id or the login, and for the ids that mean the server or all players.
CGameNetPlayerInfo* FindPlayerInfoById(const CGameNetwork& session, u8 id);
CGameNetPlayerInfo* FindPlayerInfoByLogin(const CGameNetwork& session, const CFastString& login);

// Lets a player at this machine take part in a game. Each game begins with this call, also for a player who was in the
// last one. The player gets the name and the looks of the profile. In a network game, the player takes part as soon as
// the preparation of the next round begins; otherwise at once.
void EnterSession(CGameNetwork& session, CGameNetPlayerInfo& player, CGamePlayerProfile* profile);
void LeaveSession(CGameNetwork& session, CGameNetPlayerInfo& player); // `LocalPlayer` stays set, and can come back
void SetLocalPlayer(CGameNetwork& session, CMwNodRef<CGameNetPlayerInfo> player);

// Players at other machines join through AddNetPlayer, and leave through RemovePlayer.
void AddNetPlayer(CGameNetwork& session, const CMwNodRef<CGameNetPlayerInfo>& player, u8 id);
void RemovePlayer(CGameNetwork& session, CGameNetPlayerInfo& player); // does nothing if `player` is the local one

void ClearPlayerLists(CGameNetwork& session); // empties `PlayerInfos`, `PlayingPlayers` and `Members`
void ProcessPendingPlayers(CGameNetwork& session);
void OnPlayerConnectionClosed(CGameNetwork& session, u8 id); // called on a server

// Reads the record that a client sends about its own player, or the records that the server sends about the other
// players. Damaged records throw.
void ReadPlayerInfoOfClient(CGameNetwork& session, CClassicArchive& archive, SNetServerConnection& client);
void ReadPlayerInfos(CGameNetwork& session, CClassicArchive& archive);

bool IsWatching(const CGameNetPlayerInfo& player); // whether the player watches, by choice or not
// Forces a player to watch, or no longer does. No effect on players at other machines.
void SetForcedSpectator(CGameNetPlayerInfo& player, bool isForced);

// Makes a player a referee, or ends that. A server's own player cannot be one.
void SetPlayerReferee(CGameNetwork& session, CGameNetPlayerInfo& player, bool isReferee);

// Functions that remove players from a server. KickPlayer and BanPlayer tell the player why, and return false if the
// player cannot be removed.
bool KickPlayer(CGameNetwork& session, CGameNetPlayerInfo& player, const CFastStringInt& detail);
bool BanPlayer(CGameNetwork& session, CGameNetPlayerInfo& player, const CFastStringInt& reason);
void DisconnectPlayer(CGameNetwork& session, u8 id);
void DisconnectAllPlayers(CGameNetwork& session); // also disconnects players who were let in, but have not arrived yet
