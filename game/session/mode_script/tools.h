#pragma once

#include "core/text/text.h"
#include "net/remote/rpc_value.h"

class CGameNetwork;

// How tools talk to the script that rules the game.
xmlrpc_value* GetModeScriptVariables(CGameNetwork& session, xmlrpc_env* fault);
xmlrpc_value* SetModeScriptVariables(CGameNetwork& session, xmlrpc_env* fault, xmlrpc_value* parameters);
CFastString TriggerModeScriptEvent(CGameNetwork& session, const CFastString& name, const CFastString& parameter);
