#pragma once

#include "game/session/tools/parameters.h"

class CGameNetFormBuddy;

// The server itself
xmlrpc_value* GetStatus(CGameNetwork& session, xmlrpc_env* fault);
CFastString QuitGame(CGameNetwork& session);
xmlrpc_value* GetSystemInfo(CGameNetwork& session, xmlrpc_env* fault);
CFastString SetConnectionRates(CGameNetwork& session, s32 download, s32 upload);                    // kbit/s
CFastString WriteFile(CGameNetwork& session, const CFastString& name, const std::vector<u8>& data); // of a map
CFastString Echo(CGameNetwork& session, const CFastString& first, const CFastString& second);

// Whether players hear of friends who come online. An empty login means all players.
CFastString SetBuddyNotification(CGameNetwork& session, const CFastString& login, bool isEnabled);
xmlrpc_value* GetBuddyNotification(CGameNetwork& session, xmlrpc_env* fault, const CFastString& login);
void ForwardBuddyNotification(CGameNetwork& session, const CGameNetFormBuddy& form);
