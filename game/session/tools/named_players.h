#pragma once

#include "core/text/text.h"

class CGameNetPlayerInfo;
class CGameNetwork;

// Find a player by the id or the login that a tool names. Return null if there is none.
CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, s32 id);
CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, const CFastString& login);

// Returns whether the player is on this server itself, and not on another one that takes part in the same game: a
// relay, or the host whose game this server relays.
bool IsManagedByServer(const CGameNetwork& session, const CGameNetPlayerInfo& player);

// Finds several players by their logins, which are parted by commas, semicolons or blanks. Leaves out logins that no
// player here has and, if `mustBeManaged`, players of other servers (see IsManagedByServer). `error` then tells why the
// last one was left out.
std::vector<CGameNetPlayerInfo*> FindNamedPlayers(const CGameNetwork& session, const CFastString& logins,
                                                  bool mustBeManaged, CFastString* error);

// Find the players to whom a tool sends a message. Return their ids, because sending can disconnect a player who takes
// no more messages, and a pointer would then become invalid. Players whom another server manages (see
// IsManagedByServer) are left out.
std::vector<u8> FindAddressees(const CGameNetwork& session, s32 playerId, CFastString* error);
std::vector<u8> FindAddressees(const CGameNetwork& session, const CFastString& logins, CFastString* error);
