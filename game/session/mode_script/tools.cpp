/*
 * Lets XML-RPC callers read and set the variables of the mode's script and send it events. Each
 * handler looks up the script with FindScript and leaves the work to its
 * CGamePlaygroundScriptXmlRpc, or answers with kNoScript.
 */
#include "game/session/mode_script/tools.h"

#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/mode_script/xml_rpc.h"

static constexpr const char* kNoScript = "Not in script mode.";

// Null: no script rules the game.
static CGamePlaygroundScriptXmlRpc* FindScript(const CGameNetwork& session)
{
    // Must come before the static_cast, which is valid only for a CGameCtnNetwork.
    if (!session.IsKindOf(ClassIdOf<CGameCtnNetwork>)) return nullptr;
    const auto& mode = static_cast<const CGameCtnNetwork&>(session).ModeScript;
    return mode ? &mode->GetXmlRpc() : nullptr;
}

static xmlrpc_value* GetVariables(CGameNetwork& session, const SToolCall& call)
{
    const CGamePlaygroundScriptXmlRpc* const script = FindScript(session);
    return script ? script->GetSettings(call) : AnswerTool(call, kNoScript);
}

static xmlrpc_value* SetVariables(CGameNetwork& session, const SToolCall& call, xmlrpc_value* parameters)
{
    CGamePlaygroundScriptXmlRpc* const script = FindScript(session);
    if (!script) return AnswerTool(call, kNoScript);
    xmlrpc_value* values = nullptr;
    // Expects one struct as the only parameter. The library hands out a new reference to it, so
    // `held` takes it over for every way out.
    xmlrpc_decompose_value(call, parameters, "(S)", &values);
    const CRpcValue held(values);
    // If the parameters don't fit, the fault is already in `call.Fault`, and SetSettings is not
    // reached.
    const bool areSet = !call.Fault->fault_occurred && script->SetSettings(call, values);
    return areSet ? AnswerTool(call, {}) : nullptr;
}

static CFastString TriggerEvent(CGameNetwork& session, const CFastStringInt& name, const CFastStringInt& parameter)
{
    CGamePlaygroundScriptXmlRpc* const script = FindScript(session);
    if (!script) return kNoScript;
    // PushEvent puts the event in a queue; false means that it was not accepted.
    return script->PushEvent(name, parameter) ? "" : "Too many events are waiting.";
}

std::span<const SToolMethod> GetModeScriptMethods()
{
    // Static, because the returned span points into this array. SetVariables stands here without
    // kRun, as it unpacks its parameters itself.
    static constexpr SToolMethod kMethods[] = {
        { 145, "GetModeScriptVariables", "S:", kRpcUser, kAnySession, kRun<GetVariables>,
          "Returns the current xml-rpc variables of the mode script." },
        { 146, "SetModeScriptVariables", "b:S", kRpcAdmin, kAnySession, SetVariables,
          "Set the xml-rpc variables of the mode script. Only available to Admin." },
        { 147, "TriggerModeScriptEvent", "b:ss", kRpcAdmin, kAnySession, kRun<TriggerEvent>,
          "Send an event to the mode script. Only available to Admin." },
    };
    return kMethods;
}
