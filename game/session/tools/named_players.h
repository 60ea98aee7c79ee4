#pragma once

#include "core/text/text.h"

class CGameNetPlayerInfo;
class CGameNetwork;

// Find a player by the id or the login that a tool names. Return null if there is none.
CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, s32 id);
CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, const CFastString& login);

// Returns whether the player is connected to this server itself, and not to another one that takes part in the same
// game: a relay, or the host whose game this server relays.
bool IsManagedByServer(const CGameNetwork& session, const CGameNetPlayerInfo& player);

// Finds several players by logins that are parted by commas, semicolons or blanks. `error` tells what is wrong with
// some of the logins; the players of the others are found nevertheless.
std::vector<CGameNetPlayerInfo*> FindNamedPlayers(const CGameNetwork& session, const CFastString& logins,
                                                  bool mustBeManaged, CFastString* error);

// Return the ids of players for messages to them, because pointers could become invalid: a player who takes no more
// messages is sent away. Players of a relay are left out, because the relay manages them.
std::vector<u8> FindAddressees(const CGameNetwork& session, s32 id, CFastString* error);
std::vector<u8> FindAddressees(const CGameNetwork& session, const CFastString& logins, CFastString* error);
