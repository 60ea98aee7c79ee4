#include "game/session/mode_script/tools.h"

#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/mode_script/xml_rpc.h"
#include "net/remote/remote_control.h"

static constexpr const char* kNoScript = "Not in script mode.";

// Null: no script rules the game.
static CGamePlaygroundScriptXmlRpc* FindScript(const CGameNetwork& session)
{
    if (!session.IsKindOf(ClassIdOf<CGameCtnNetwork>)) return nullptr;
    const auto& mode = static_cast<const CGameCtnNetwork&>(session).ModeScript;
    return mode ? &mode->GetXmlRpc() : nullptr;
}

xmlrpc_value* GetModeScriptVariables(CGameNetwork& session, xmlrpc_env* fault)
{
    const CGamePlaygroundScriptXmlRpc* const script = FindScript(session);
    return script ? script->GetSettings(fault) : (RpcSetFault(fault, kNoScript), nullptr);
}

xmlrpc_value* SetModeScriptVariables(CGameNetwork& session, xmlrpc_env* fault, xmlrpc_value* parameters)
{
    CGamePlaygroundScriptXmlRpc* const script = FindScript(session);
    if (!script) return RpcSetFault(fault, kNoScript), nullptr;
    xmlrpc_value* values = nullptr;
    xmlrpc_decompose_value(fault, parameters, "(S)", &values);
    if (fault->fault_occurred) return nullptr;
    const CRpcValue held(values);
    return script->SetSettings(fault, values) ? xmlrpc_bool_new(fault, true) : nullptr;
}

CFastString TriggerModeScriptEvent(CGameNetwork& session, const CFastString& name, const CFastString& parameter)
{
    CGamePlaygroundScriptXmlRpc* const script = FindScript(session);
    if (!script) return kNoScript;
    return script->PushEvent(FromUtf8(name), FromUtf8(parameter)) ? "" : "Too many events are waiting.";
}
