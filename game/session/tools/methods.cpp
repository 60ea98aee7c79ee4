#include "game/session/tools/methods.h"

#include "core/nod_link.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "game/session/role.h"
#include "game/session/tools/bills.h"
#include "game/session/tools/chat_methods.h"
#include "game/session/tools/general.h"
#include "game/session/tools/kept_settings.h"
#include "game/session/tools/player_methods.h"
#include "game/session/tools/server_methods.h"
#include "game/session/tools/server_settings.h"
#include "game/session/tools/tunnel.h"
#include "game/session/tools/votes.h"
#include "game/session/visit.h"

#include <algorithm>

static CMwNodLink<CGameNetwork> s_Session;

static xmlrpc_value* CallMethod(const SToolCall& call, xmlrpc_value* values)
{
    const SToolMethod& method = call.Method;
    if (!RpcRequireLevel(call.Caller, call, method.Level)) return nullptr;
    CGameNetwork* const session = s_Session.Get();
    const bool hasServer = session && session->FileTransfer && session->ServerInfo && session->LocalPlayer;
    if (!hasServer && !(session && method.RequiredSession == kWithoutServer))
        return AnswerTool(call, "Internal server error.");
    // A player who has begun to join another server counts as being there already. The end of the visit restores the
    // settings from before, so settings that are made in the meantime would be lost.
    const bool isElsewhere = (session->Visit || IsPlaying(*session)) && !session->IsServer;
    if (method.RequiredSession == kServersOnly && isElsewhere) return AnswerTool(call, "Not a server.");
    const bool maySet = method.Level <= kRpcAdmin && !isElsewhere && hasServer;
    const bool isVoted = call.Caller.Origin == kVotedCallOrigin;
    CServerSettingsKeeper keeper(maySet ? dynamic_cast<CGameCtnNetwork*>(session) : nullptr,
                                 isVoted ? CServerSettingsKeeper::Voters : CServerSettingsKeeper::Owners);
    xmlrpc_value* const answer = method.Run(*session, call, values);
    if (answer) keeper.CalledMethod = method.Name;
    return answer;
}

static std::vector<const SToolMethod*> ListMethods()
{
    std::vector<const SToolMethod*> all;
    for (const std::span<const SToolMethod> methods : {
             GetMiscellaneousMethods(),
             GetVoteMethods(),
             GetPlayerMethods(),
             GetChatMethods(),
             GetPageMethods(),
             GetTunnelMethods(),
             GetBillMethods(),
             GetServerMethods(),
             GetServerOptionsStructMethods(),
             GetForcedContentMethods(),
             GetReplayMethods(),
             GetModeScriptMethods(),
         })
        for (const SToolMethod& method : methods) all.push_back(&method);
    for (const SServerOption& option : ListServerOptions())
        for (const SToolMethod* const method : { &option.SetMethod, &option.GetMethod })
            if (method->Name) all.push_back(method);
    std::ranges::sort(all, {}, &SToolMethod::Place);
    return all;
}

void RegisterToolMethods(CGameNetwork& session)
{
    s_Session = &session;
    for (const SToolMethod* const method : ListMethods()) {
        const auto call = [method](xmlrpc_env* fault, xmlrpc_value* values, SRpcUser& caller) {
            return CallMethod({ fault, caller, *method }, values);
        };
        if (!RpcRegisterMethod(method->Name, call, method->Versions, method->Signature, method->Help))
            return; // a former session has registered the methods already
    }
}
