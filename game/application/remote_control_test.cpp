/*
 * Tests the remote methods by passing complete XML requests to RpcProcessRequest and searching the
 * text of the response, so most tests need no connection. The methods come from the constructor of
 * CGameCtnApp, so a test creates its application before the first call and keeps it alive until
 * the last. A caller's rights and chosen version live in the SRpcUser passed along, which lets one
 * test act as several tools.
 */
#include "game/application/remote_control.h"

#include "core/log.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/game_state.h"
#include "game/players/player_info.h"
#include "game/titles/title.h"
#include "net/remote/ipc.h"
#include "net/socket/address.h"
#include "system/engine.h"
#include "tests/application.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

// `argument` is the XML inside the value element, for example a whole struct. It is inserted as it
// stands, so markup characters in a text would have to be escaped beforehand. An empty one sends a
// request without parameters.
static CFastString CallWithValue(const char* method, const CFastString& argument, SRpcUser& caller)
{
    CFastString response;
    const CFastString value = argument.empty() ? "" : "<param><value>" + argument + "</value></param>";
    RpcProcessRequest(CFastString("<?xml version=\"1.0\"?><methodCall><methodName>") + method +
                          "</methodName><params>" + value + "</params></methodCall>",
                      &response, caller);
    return response;
}

// Wraps a plain text as a string value. An empty text means no parameter at all, not an empty
// string.
static CFastString Call(const char* method, const CFastString& argument, SRpcUser& caller)
{
    return CallWithValue(method, argument.empty() ? "" : "<string>" + argument + "</string>", caller);
}

TEST(RemoteControl, TellsTheVersion)
{
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    SRpcUser user = { .Level = kRpcUser }, stranger;
    EXPECT_NE(Call("GetVersion", "", stranger).find("Permission denied."), CFastString::npos);
    // Collects the string values of the answer in the order in which GetVersion builds its struct,
    // so back() is the ApiVersion.
    const auto getTexts = [&] {
        std::vector<CFastString> texts;
        const CFastString answer = Call("GetVersion", "", user);
        for (size_t at = 0; (at = answer.find("<string>", at)) != answer.npos;) {
            // Skips the 8 characters of "<string>". The text then runs up to the next '<':
            // "<string>3.3.0</string>" gives "3.3.0".
            at += 8;
            texts.push_back(answer.substr(at, answer.find('<', at) - at));
        }
        return texts;
    };
    // No title is set, hence "Unassigned", and a user who has chosen no version gets the first one
    // of the list.
    EXPECT_EQ(getTexts(),
              (std::vector<CFastString>{ "DrovaSphere", "Unassigned", "3.3.0", "2012-12-20-xx_xx", "2011-08-01" }));
    Call("SetApiVersion", "2011-10-06", user);
    EXPECT_EQ(getTexts().back(), "2011-10-06");
    // This version is not in the list, so the user keeps the one chosen before.
    Call("SetApiVersion", "2011-10-07", user);
    EXPECT_EQ(getTexts().back(), "2011-10-06");
}

TEST(RemoteControl, UsesThePasswordsFromTheIniFile)
{
    const CTemporaryFolder folder;
    folder.Write("a.ini", "[DrovaSphere]\nUserDir=" + folder.Host.string() +
                              "\nSuperAdminPassword=open sesame\nAdminPassword=please\n");
    // The engine and its settings file must be ready before the application is created, because
    // the constructor of the remote control reads the passwords.
    CSystemEngine engine;
    const std::filesystem::path here = std::filesystem::current_path();
    engine.SetupFileSystem("DrovaSphere", Widen(std::filesystem::relative(folder.Host / "a.ini", here).string()));
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    EXPECT_FALSE(RpcDefaultPasswordsInUse());
    // The first tuple is spelled out to give the list its type. The last case has a valid password
    // of the other login, which must leave the tool without rights.
    for (const auto& [login, password, level] : { std::tuple("Admin", "please", kRpcAdmin),
                                                  { "SuperAdmin", "open sesame", kRpcSuperAdmin },
                                                  { "SuperAdmin", "please", kRpcNoRights } }) {
        SRpcUser tool;
        CFastString refusal;
        EXPECT_EQ(RpcCheckLogin(login, password, tool, &refusal), level != kRpcNoRights);
        EXPECT_EQ(tool.Level, level);
    }
}

TEST(RemoteControl, SaysWhereItListens)
{
    SGameProgram program;
    CMwNodRef<CGameCtnApp> first = new CGameCtnApp, second = new CGameCtnApp;
    const SSockAddr loopback = { kLoopbackAddress };
    CLogCapture log;
    // With port 0 the test depends on no fixed number. The port actually in use is read back and
    // then requested for the second application, which has to move to another since the first
    // still listens.
    first->RemoteControl->StartRemoteControl(loopback, 0, loopback);
    const u32 port = first->RemoteControl->GetListener()->Port;
    second->RemoteControl->StartRemoteControl(loopback, u16(port), loopback);
    EXPECT_EQ(log.Text, Format("Listening for xml-rpc commands on port %u.\n"
                               "Port %u is taken: listening for xml-rpc commands on port %u.\n",
                               port, port, second->RemoteControl->GetListener()->Port));

    // StartRemoteControl warns if anybody may connect while the passwords are still the default ones.
    log.Text.clear();
    // The empty address lets anybody connect, and no settings file has changed the passwords, so
    // both conditions of the warning hold. The listener itself is still bound to the loopback
    // address.
    second->RemoteControl->StartRemoteControl({}, 0, loopback);
    EXPECT_NE(log.Text.find("Anybody can remotely control the server."), CFastString::npos);
}

// Removes the obstacles to a server start one at a time, in such a way that each call meets the
// next refusal, then checks joins, and finally the refusal while a game runs.
TEST(RemoteControl, RequestsServerStartsAndJoinsOrSaysWhyNot)
{
    struct : SNetworkGameServices {
        bool TryToFillPlaylist() override { return true; }
        // Refusal serves as both reason and verdict: the settings fit when it is empty. `whyNot`
        // is written without a check, so it must not be null.
        bool HasMapsForSettings(CFastString* whyNot) const override { return *whyNot = Refusal, Refusal.empty(); }
        CMwRoutineOf<SGameServerScriptSettings> GetScriptSettings() override { return {}; }
        const CGameAvatar* FindAvatarOfPlayer(const CFastString&) const override { return nullptr; }
        CFastString Refusal = "too large";
    } maps;
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    SRpcUser admin = { .Level = kRpcAdmin }, superAdmin = { .Level = kRpcSuperAdmin };
    const auto fails = [](const CFastString& answer, const char* text) { return answer.find(text) != answer.npos; };
    EXPECT_TRUE(fails(Call("StartServerLan", "", admin), "Permission denied."));
    EXPECT_TRUE(fails(Call("StartServerInternet", "", superAdmin), "Not connected to the masterserver."));
    app->NetworkGameServices = &maps;
    EXPECT_TRUE(fails(Call("StartServerLan", "", superAdmin), "There must be a title to start server"));
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    app->Game.Title = title.Get();
    EXPECT_TRUE(fails(Call("StartServerLan", "", superAdmin), "match the server settings: too large"));
    // Takes the services away for a moment to reach the refusal that comes before the check of the
    // settings.
    app->NetworkGameServices = nullptr;
    EXPECT_TRUE(fails(Call("StartServerLan", "", superAdmin), "There must be at least one challenge to start server"));
    app->NetworkGameServices = &maps;
    // None of the refused calls may have left a request behind.
    EXPECT_EQ(app->ServerRequest.Kind, SGameServerRequest::None);
    maps.Refusal.clear();
    EXPECT_TRUE(fails(Call("StartServerLan", "", superAdmin), "<boolean>1"));
    EXPECT_EQ(app->ServerRequest.Kind, SGameServerRequest::Start);

    // Gives each member its own name plus "!" as value, so "Server" holds "Server!". If the server
    // and the password were swapped on the way, the checks below would show it.
    const auto join = [&](std::initializer_list<const char*> members) {
        CFastString value = "<struct>";
        for (const char* name : members)
            value += Format("<member><name>%s</name><value><string>%s!</string></value></member>", name, name);
        return CallWithValue("JoinServerLan", value + "</struct>", admin);
    };
    // "Colour" is a member that the method does not know. It must be ignored, and the order of the
    // members must not matter.
    EXPECT_TRUE(fails(join({ "Server", "Colour", "ServerPassword" }), "<boolean>1"));
    EXPECT_EQ(app->ServerRequest.Kind, SGameServerRequest::Join);
    EXPECT_EQ(app->ServerRequest.Server, "Server!");
    EXPECT_EQ(app->ServerRequest.Password, "ServerPassword!");
    // This mark shows that a join without a password leaves the waiting request alone, and that
    // the next valid join replaces it.
    app->ServerRequest.Server = "first";
    EXPECT_TRUE(fails(join({ "Server" }), "<fault>"));
    EXPECT_EQ(app->ServerRequest.Server, "first");
    EXPECT_TRUE(fails(join({ "Server", "ServerPassword" }), "<boolean>1"));
    EXPECT_EQ(app->ServerRequest.Server, "Server!");
    EXPECT_TRUE(app->ServerRequest.IsLan);

    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    app->Game.LocalPlayer = player.Get();
    app->ServerRequest = {};
    // The title and the maps are in place by now, so the player's state is the only thing left
    // that can cause a refusal.
    for (const u32 state : { kStateLocalInit, kStateLocalEditor, kStateSkinEditor, kNetSetUp, kNetPlaying }) {
        player->State = state;
        EXPECT_TRUE(fails(Call("StartServerLan", "", superAdmin), "A game is running.")) << state;
    }
    EXPECT_EQ(app->ServerRequest.Kind, SGameServerRequest::None);
}
