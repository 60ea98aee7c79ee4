#pragma once

#include "core/text/text.h"

class CGameNetForm;
class CGameNetFormAdmin;
class CGameNetPlayerInfo;
class CGameNetwork;
struct SNetServerConnection;

// Messages go to the id of a player, to the server, to all or to the referees: game/session/messages/game_form.h.
// Messages for this machine are handled at once.

// Returns true if the message was sent to the server, or if OnGameFormReceived has handled it on this machine and
// nobody else is to get it. Otherwise returns false, even if the message was sent to players.
bool SendGameForm(CGameNetwork& session, CGameNetForm& form, u8 target, bool isFromServer = false);
bool SendGameFormToServer(CGameNetwork& session, CGameNetForm& form);
void SendToReferees(CGameNetwork& session, CGameNetForm& form);    // called on a server; `form` keeps its sender
bool SendGameFormToAll(CGameNetwork& session, CGameNetForm& form); // sends `form` in the name of the server

bool SendAdminForm(CGameNetwork& session, CGameNetFormAdmin& form); // to the server
bool SendAdminFormTo(CGameNetwork& session, CGameNetFormAdmin& form, u8 playerId);
// Tells a player the reason, then ends the connection. Returns false if the player is not connected here.
bool SendAdminMessage(CGameNetwork& session, const CFastString& dismissalReason, const CFastStringInt& detail,
                      u8 playerId);

// Records of players and of the server
void SendLocalPlayerInfo(CGameNetwork& session, u32 level);
void SendPlayerInfosTo(CGameNetwork& session, SNetServerConnection& client); // sends all records but the client's own
void SendChangedPlayerInfos(CGameNetwork& session); // called on a server: tells all players what has changed
// Sends the whole record of the server to `client`, and only what has changed in it to all others.
void SendServerInfo(CGameNetwork& session, SNetServerConnection* client = nullptr);
// Converts an EServerInfoUpdate to the number that stands for it in messages, and back.
constexpr u8 ConvertServerInfoLevel(u8 level) { return level == 2 || level == 3 ? u8(5 - level) : level; }
