/*
 * Offers external tools a set of XML-RPC methods: one tells the version, the others ask the game
 * to start or join a server. The constructor fills process-wide passwords and hooks and registers
 * the methods, but no tool can connect through this object until StartRemoteControl has opened a
 * listener. A handler checks the caller's level first, then what the game lacks, and passes a
 * request to the application through Ask. Because the registered methods are shared by the whole
 * process, they belong to the application created last, and the destructor clears them only for
 * that one.
 */
#include "game/application/remote_control.h"

#include "core/log.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/pending_actions.h"
#include "net/remote/ipc.h"
#include "system/engine.h"

#include <algorithm>

// Tools can say for which version of the methods they were written.
static constexpr const char* kApiVersions[] = { "2011-08-01", "2011-10-06", "2012-06-19" };

static constexpr u32 kEveryVersion = 255;

static xmlrpc_value* GetVersion(const CGameCtnApp& app, xmlrpc_env* fault, const SRpcUser& caller)
{
    // RpcRequireLevel has set the fault by the time it returns false, so returning null is enough
    // to send the refusal.
    if (!RpcRequireLevel(caller, fault, kRpcUser)) return nullptr;
    const CMwNod* const title = app.Game.Title.Nod();
    // Without a title, the text of an unassigned id is sent, so the struct has a TitleId in either
    // case. The local string must outlive the call below, which reads it through c_str().
    const CFastString titleId = (title ? title->GetId() : CMwId()).GetText();
    return xmlrpc_build_value(fault, "{s:s,s:s,s:s,s:s,s:s}", "Name", CSystemEngine::kProductName, "TitleId",
                              titleId.c_str(), "Version", CSystemEngine::s_Version.c_str(), "Build",
                              CSystemEngine::kBuildDate, "ApiVersion", kApiVersions[caller.ApiIndex]);
}

// Reads "SuperAdminPassword", "AdminPassword" and "UserPassword" from the settings file.
static SRpcPasswords ReadPasswords()
{
    SRpcPasswords passwords;
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    // Without an engine there are no settings to read, and the passwords that SRpcPasswords starts
    // with stay in force.
    if (!engine) return passwords;
    const CSystemSettings& settings = engine->GetSettings();
    return { settings.ReadIniString("SuperAdminPassword"), settings.ReadIniString("AdminPassword"),
             settings.ReadIniString("UserPassword", passwords.User) };
}

CGameRemoteControl::CGameRemoteControl(CGameCtnApp& app) : m_App(app)
{
    // The passwords are read once for each application, so the engine must have its settings
    // before the application is created.
    g_RpcOwnersPasswords = ReadPasswords();
    // Turns a version text into its position in kApiVersions, which GetVersion later uses as an
    // index: "2011-10-06" gives 1. An unknown text such as "2011-10-07" gives -1.
    g_RpcHooks.FindApiIndex = [](const CFastString& version, SRpcUser&) {
        const auto found = std::ranges::find(kApiVersions, version, [](const char* each) { return CFastString(each); });
        return found == std::end(kApiVersions) ? -1 : int(found - kApiVersions);
    };
    RpcInit();
    // The registered functions capture `this`, so they must not be called once this object is
    // gone.
    RpcRegisterMethod(
        "GetVersion",
        [this](xmlrpc_env* fault, xmlrpc_value*, SRpcUser& caller) { return GetVersion(m_App, fault, caller); },
        kEveryVersion, "S:",
        "Returns a struct with the <i>Name</i>, <i>TitleId</i>, <i>Version</i>, <i>Build</i> and <i>ApiVersion</i> of "
        "the application remotely controlled.");
    RegisterStartAndJoinMethods();
}

// Sets the fault and returns null in one expression, so that a handler can refuse with a single
// return statement.
static xmlrpc_value* Fail(xmlrpc_env* fault, const CFastString& message)
{
    return RpcSetFault(fault, message), nullptr;
}

// An empty refusal means that the application took the request. The `true` that the tool then gets
// says no more than that: the server has not started or been joined yet.
static xmlrpc_value* Ask(CGameCtnApp& app, xmlrpc_env* fault, SGameServerRequest request)
{
    const CFastString refusal = RequestNetworkGameForTool(app, std::move(request));
    return refusal.empty() ? xmlrpc_build_value(fault, "b", true) : Fail(fault, refusal);
}

// The first obstacle found decides the message, so the order of the checks is what a tool sees.
// Only a start on the internet needs the master server.
static xmlrpc_value* StartServer(CGameCtnApp& app, xmlrpc_env* fault, bool isLan)
{
    if (!isLan && !app.Game.IsConnectedToMasterServer)
        return Fail(fault, "Not connected to the masterserver. Please run the game with a valid online account and "
                           "without /lan.");
    if (!app.Game.Title) return Fail(fault, "There must be a title to start server");
    SGameServerRequest request = { SGameServerRequest::Start, isLan };
    // While a game runs, `Ask` refuses the request. TryToFillPlaylist would send the running server back to its first
    // map.
    if (IsBeyondMenus(app)) return Ask(app, fault, std::move(request));
    // Missing services are reported like a playlist that cannot be filled. The filling comes
    // before HasMapsForSettings, which looks for maps that match the settings.
    if (!app.NetworkGameServices || !app.NetworkGameServices->TryToFillPlaylist())
        return Fail(fault, "There must be at least one challenge to start server");
    CFastString whyNot;
    if (!app.NetworkGameServices->HasMapsForSettings(&whyNot))
        return Fail(fault, "No challenges in the playlist match the server settings: " + whyNot);
    return Ask(app, fault, std::move(request));
}

static xmlrpc_value* JoinServer(CGameCtnApp& app, xmlrpc_env* fault, xmlrpc_value* parameters, bool isLan)
{
    char* texts[2] = {};
    size_t sizes[2] = {};
    // The parameters must be one struct with both members. The `*` lets it hold others too, while
    // a missing one sets the fault.
    xmlrpc_decompose_value(fault, parameters, "({s:s#,s:s#,*})", "ServerPassword", &texts[0], &sizes[0], "Server",
                           &texts[1], &sizes[1]);
    if (fault->fault_occurred) return nullptr;
    // The strings take their lengths from `sizes` and must be built before the texts are freed,
    // which is up to the caller of xmlrpc_decompose_value.
    const CFastString password(texts[0], sizes[0]), server(texts[1], sizes[1]);
    for (char* text : texts) std::free(text);
    if (!isLan && !app.Game.IsConnectedToMasterServer)
        return Fail(fault, "Not connected to the masterserver. Please run the game without /lan.");
    return Ask(app, fault, { SGameServerRequest::Join, isLan, server, password });
}

void CGameRemoteControl::RegisterStartAndJoinMethods()
{
    // Each row yields two methods. The functions copy `isLan`, since this table is gone when they
    // are called.
    const struct {
        const char *Start, *Join, *Where;
        bool IsLan;
    } networks[] = {
        { "StartServerLan", "JoinServerLan", "lan", true },
        { "StartServerInternet", "JoinServerInternet", "internet", false },
    };
    for (const auto& [start, join, where, isLan] : networks) {
        RpcRegisterMethod(
            start,
            [this, isLan = isLan](xmlrpc_env* fault, xmlrpc_value*, SRpcUser& caller) {
                return RpcRequireLevel(caller, fault, kRpcSuperAdmin) ? StartServer(m_App, fault, isLan) : nullptr;
            },
            kEveryVersion, "b:",
            Format("Start a server on %s, using the current configuration. Only available to SuperAdmin.", where)
                .c_str());
        RpcRegisterMethod(
            join,
            [this, isLan = isLan](xmlrpc_env* fault, xmlrpc_value* parameters, SRpcUser& caller) {
                // The cast gives both return statements the same type, without which the lambda's
                // return type could not be deduced.
                if (!RpcRequireLevel(caller, fault, kRpcAdmin)) return static_cast<xmlrpc_value*>(nullptr);
                return JoinServer(m_App, fault, parameters, isLan);
            },
            kEveryVersion, "b:S",
            Format("Join the server on %s with the specified IP 'Server', using the 'ServerPassword'. Only available "
                   "to Admin.",
                   where)
                .c_str());
    }
}

CGameRemoteControl::~CGameRemoteControl()
{
    // The listener is let go first, before the methods and hooks that its requests rely on.
    m_Listener = nullptr;
    if (CGameApp::s_Newest != &m_App) return; // the methods now belong to a CGameApp that was created later
    RpcShutdown();
    g_RpcHooks = {};
}

CNetIPC* CGameRemoteControl::GetListener() const { return m_Listener.Get(); }

void CGameRemoteControl::StartRemoteControl(const SSockAddr& allowedOtherMachine, u16 port,
                                            const SSockAddr& bindAddress)
{
    // A further call replaces the former listener. The member is set before Listen, so GetListener
    // returns an object even if listening failed.
    m_Listener = new CNetIPC;
    if (!m_Listener->Listen(allowedOtherMachine, port, bindAddress))
        return Log(Format("Cannot listen for xml-rpc commands on port %d.", port));
    // Port 0 asks for no particular port, so whatever Listen picks is not reported as a
    // replacement. Asking for 5000 and getting 5001 is.
    const bool isTaken = port != 0 && m_Listener->Port != port;
    Log(isTaken ? Format("Port %d is taken: listening for xml-rpc commands on port %d.", port, m_Listener->Port)
                : Format("Listening for xml-rpc commands on port %d.", m_Listener->Port));
    if (allowedOtherMachine.Ip == 0 && RpcDefaultPasswordsInUse())
        Log("\nWARNING:\n  * The xml-rpc connection is open to any ip, \n  * but the Admin / SuperAdmin password "
            "hasn't "
            "been changed! \n  * Anybody can remotely control the server.\n");
}
