#pragma once

#include "platform/types.h"

class CGameNetFormAdmin;
class CGameNetwork;
class CNetConnection;
class CNetNod;
struct SNetServerConnection;

// What other computers send to a session. Damaged messages, and those that are not the sender's to send, throw a
// CClassicBufferException: server and client then end that connection. False: it is the network's own business.
bool OnFormFromClient(CGameNetwork& session, CNetNod& form, SNetServerConnection& client);
bool OnFormFromServer(CGameNetwork& session, CNetNod& form, CNetConnection& connection);

// Without a client: from the server, or from here.
void OnAdminFormReceived(CGameNetwork& session, CGameNetFormAdmin& form, SNetServerConnection* client);

// A player's record that is longer could not be passed on.
constexpr u32 kMaxPlayerInfosSize = 60000;
