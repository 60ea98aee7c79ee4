#pragma once

#include "core/text/text.h"

class CGameNetForm;
class CGameNetFormAdmin;
class CGameNetPlayerInfo;
class CGameNetwork;
struct SNetServerConnection;

// Messages go to a player's id, to the server, to all or to the referees: game/session/messages/game_form.h. What is
// meant for this very machine arrives at once.

// False: nobody took it.
bool SendGameForm(CGameNetwork& session, CGameNetForm& form, u8 target, bool isFromServer = false);
bool SendGameFormToServer(CGameNetwork& session, CGameNetForm& form);
void SendToReferees(CGameNetwork& session, CGameNetForm& form);    // of a server, whoever says it
bool SendGameFormToAll(CGameNetwork& session, CGameNetForm& form); // from the server

bool SendAdminForm(CGameNetwork& session, CGameNetFormAdmin& form); // to the server
bool SendAdminFormTo(CGameNetwork& session, CGameNetFormAdmin& form, u8 playerId);
// Tells a player why he has to go, and sends him away. False: he is not there.
bool SendAdminMessage(CGameNetwork& session, const CFastString& text, const CFastStringInt& detail, u8 playerId);

// Records of players and of the server
void SendLocalPlayerInfo(CGameNetwork& session, u32 level);
void SendPlayerInfosTo(CGameNetwork& session, SNetServerConnection& client);        // but his own
void SendChangedPlayerInfos(CGameNetwork& session);                                 // of a server, to all
void SendServerInfo(CGameNetwork& session, SNetServerConnection* client = nullptr); // null: its changes, to all
// As messages tell how much of a server's record they hold, and back.
constexpr u8 SwapInfoLevel(u8 level) { return level == 2 || level == 3 ? u8(5 - level) : level; }
