#pragma once

#include "platform/types.h"

class CGameNetFormAdmin;
class CGameNetwork;
class CNetConnection;
class CNetNod;
struct SNetServerConnection;

// OnFormFromClient and OnFormFromServer handle messages from other computers. They return false for messages that they
// leave to the network layer. Damaged messages, and some that the sender may not send, throw a CClassicBufferException:
// server and client then end the connection.
bool OnFormFromClient(CGameNetwork& session, CNetNod& form, SNetServerConnection& client);
bool OnFormFromServer(CGameNetwork& session, CNetNod& form, CNetConnection& connection);

// `client` is null for messages from the server, and from this machine.
void OnAdminFormReceived(CGameNetwork& session, CGameNetFormAdmin& form, SNetServerConnection* client);

// In bytes: the server puts at most this much of the players' records into one message. A client whose own record is
// longer is disconnected.
constexpr u32 kMaxPlayerInfosSize = 60000;
