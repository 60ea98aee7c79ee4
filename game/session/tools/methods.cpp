#include "game/session/tools/methods.h"

#include "core/nod_link.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/file_transfer.h"
#include "game/session/mode_script/tools.h"
#include "game/session/network.h"
#include "game/session/tools/general.h"

namespace {

struct SToolMethod {
    const char *Name, *Signature;
    ERpcLevel Level;
    FToolHandler* Run;
    const char* Help;
};

template <auto Method> constexpr FToolHandler* kRun = SToolMethodOf<Method>::Run;

constexpr SToolMethod kMethods[] = {
    { "GetStatus", "S:", kRpcUser, kRun<GetStatus>, "Returns the current status of the server." },
    { "QuitGame", "b:", kRpcSuperAdmin, kRun<QuitGame>, "Quit the application. Only available to SuperAdmin." },
    { "SetBuddyNotification", "b:sb", kRpcAdmin, kRun<SetBuddyNotification>,
      "Sets whether buddy notifications should be sent in the chat. <i>login</i> is the login of the player, or '' for "
      "global setting, and <i>enabled</i> is the value. Only available to Admin." },
    { "GetBuddyNotification", "b:s", kRpcUser, kRun<GetBuddyNotification>,
      "Gets whether buddy notifications are enabled for <i>login</i>, or '' to get the global setting." },
    { "WriteFile", "b:s6", kRpcAdmin, kRun<WriteFile>,
      "Write the data to the specified file. The filename is relative to the Maps path. Only available to Admin." },
    { "Echo", "b:ss", kRpcAdmin, kRun<Echo>,
      "Just log the parameters and invoke a callback. Can be used to talk to other xmlrpc clients connected, or to "
      "make custom votes. If used in a callvote, the first parameter will be used as the vote message on the clients. "
      "Only available to Admin." },
    { "GetSystemInfo", "S:", kRpcUser, kRun<GetSystemInfo>,
      "Get some system infos, including connection rates (in kbps)." },
    { "SetConnectionRates", "b:ii", kRpcAdmin, kRun<SetConnectionRates>,
      "Set the download and upload rates (in kbps)." },
    { "GetModeScriptVariables", "S:", kRpcUser, kRun<GetModeScriptVariables>,
      "Returns the current xml-rpc variables of the mode script." },
    { "SetModeScriptVariables", "b:S", kRpcAdmin, SetModeScriptVariables,
      "Set the xml-rpc variables of the mode script. Only available to Admin." },
    { "TriggerModeScriptEvent", "b:ss", kRpcAdmin, kRun<TriggerModeScriptEvent>,
      "Send an event to the mode script. Only available to Admin." },
};

CMwNodLink<CGameNetwork> s_Session;

xmlrpc_value* Call(const SToolMethod& method, xmlrpc_env* fault, xmlrpc_value* values, const SRpcUser& caller)
{
    if (!RpcRequireLevel(caller, fault, method.Level)) return nullptr;
    CGameNetwork* const session = s_Session.Get();
    const bool isThere = session && session->FileTransfer && session->ServerInfo && session->LocalPlayer;
    if (!isThere) return AnswerTool(fault, "Internal server error.");
    return method.Run(*session, fault, values);
}

} // namespace

void OpenToTools(CGameNetwork& session)
{
    constexpr u32 kEveryVersion = 255;
    s_Session = &session;
    for (const SToolMethod& method : kMethods) {
        const auto call = [&method](xmlrpc_env* fault, xmlrpc_value* values, SRpcUser& caller) {
            return Call(method, fault, values, caller);
        };
        if (!RpcRegisterMethod(method.Name, call, kEveryVersion, method.Signature, method.Help))
            return; // a former session has brought them
    }
}
