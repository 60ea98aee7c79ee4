#pragma once

#include "core/text/text.h"

class CGameNetPlayerInfo;
class CGameNetwork;

// Players, as tools name them. Null: nobody.
CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, s32 id);
CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, const CFastString& login);

bool IsManagedByServer(const CGameNetwork& session, const CGameNetPlayerInfo& player); // not by a relay

// Several logins, parted by commas, semicolons or blanks. What is wrong with some of them does not keep the others from
// being found.
std::vector<CGameNetPlayerInfo*> FindNamedPlayers(const CGameNetwork& session, const CFastString& logins,
                                                  bool mustBeManaged, CFastString* error);

// Their ids, by one or by logins, for messages to them: who takes no more is sent away. Players of a relay are its own.
std::vector<u8> FindAddressees(const CGameNetwork& session, s32 id, CFastString* error);
std::vector<u8> FindAddressees(const CGameNetwork& session, const CFastString& logins, CFastString* error);
