/*
 * Tests the methods that tools and players call remotely, and the notices between players, with a
 * host and its players simulated in one process. Most tests hand a request straight to the method
 * registry and search the answer for a text. Where the way over the network matters, a player's
 * client sends the call, and frames must run before the host's reaction can be seen. The last test
 * brings its own machines, whose sessions record the forms they receive.
 */
#include "game/session/account/inform_buddies.h"
#include "game/session/listener.h"
#include "game/session/messages/playground_form.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "game/session/tools/general.h"
#include "game/session/visit.h"
#include "net/remote/rpc_text.h"
#include "net/remote/server_calls.h"
#include "system/file.h"
#include "tests/full_disk.h"
#include "tests/game_tools.h"
#include "tests/temporary_folder.h"

class GameTools : public CGameToolsTest {
protected:
    static std::vector<CFastString> ListMethods(u32 version = 0) // returns the names that the server lists for a tool
    {
        // The list depends on the version that the tool has chosen, so the version is set before
        // the request is processed.
        SRpcUser tool{ .Level = kRpcNoRights, .ApiIndex = version };
        CFastString list, fault;
        RpcProcessRequest(Request("system.listMethods"), &list, tool);
        CRpcValue methods;
        EXPECT_TRUE(RpcTryToReadAnswer(list, &methods, &fault)) << fault;
        CRpcEnv error;
        std::vector<CFastString> names;
        for (int i = 0; i < xmlrpc_array_size(error, methods.get()); ++i) {
            xmlrpc_value* name = nullptr;
            xmlrpc_array_read_item(error, methods.get(), u32(i), &name);
            // xmlrpc_array_read_item hands out a new reference to the item, so the item goes into
            // a CRpcValue instead of being used bare.
            names.push_back(ReadRpcText(error, CRpcValue(name).get()));
        }
        return names;
    }
};

// Compares the table with the server's own list in both directions: a method of the table must be
// listed, and a listed method must be in the table or among the exceptions. A new method therefore
// fails this test until somebody decides who may call it.
TEST_F(GameTools, EachMethodRequiresItsPermissionLevel)
{
    // Each row names the level with the fewest rights that may still call its methods. A method
    // belongs in one row only.
    const struct {
        ERpcLevel Lowest;
        const char* Methods;
    } levels[] = {
        { kRpcSuperAdmin, "QuitGame SetMaxPlayers SetMaxSpectators EnableP2PUpload EnableP2PDownload AutoSaveReplays "
                          "AutoSaveValidationReplays SetVehicleNetQuality" },
        { kRpcAdmin,
          "CallVote CallVoteEx CancelVote SetCallVoteTimeOut SetCallVoteRatio SetCallVoteRatios Kick KickId Ban "
          "BanAndBlackList BanId UnBan CleanBanList BlackList BlackListId UnBlackList CleanBlackList "
          "LoadBlackList SaveBlackList AddGuest AddGuestId RemoveGuest RemoveGuestId CleanGuestList "
          "LoadGuestList SaveGuestList SetBuddyNotification WriteFile TunnelSendDataToId "
          "TunnelSendDataToLogin Echo Ignore IgnoreId UnIgnore UnIgnoreId CleanIgnoreList Pay SendBill "
          "GetServerQuenzars GetServerCoppers SetConnectionRates ChatSendServerMessage "
          "ChatSendServerMessageToLanguage ChatSendServerMessageToId ChatSendServerMessageToLogin ChatSend "
          "ChatSendToLanguage ChatSendToLogin ChatSendToId ChatEnableManualRouting ChatForwardToLogin SendNotice "
          "SendNoticeToId SendNoticeToLogin SendDisplayDrovalinkPage SendDisplayDrovalinkPageToId "
          "SendDisplayDrovalinkPageToLogin SendHideDrovalinkPage SendHideDrovalinkPageToId "
          "SendHideDrovalinkPageToLogin SetServerName SetServerComment SetHideServer SetServerPassword "
          "SetServerPasswordForSpectator AllowMapDownload AllowChallengeDownload GameDataDirectory GetMapsDirectory "
          "GetTracksDirectory GetSkinsDirectory SetTeamInfo DisableHorns SaveCurrentReplay SaveBestGhostsReplay "
          "SetLadderMode SetServerOptions SetForcedMods SetForcedMusic SetForcedSkins GetLastConnectionErrorMessage "
          "SetRefereePassword SetRefereeMode SetUseChangingValidationSeed SetWarmUp SetModeScriptText "
          "SetModeScriptSettings SetModeScriptVariables TriggerModeScriptEvent SetClientInputsMaxLatency" },
        { kRpcUser,
          "GetStatus GetCurrentCallVote GetCallVoteTimeOut GetCallVoteRatio GetCallVoteRatios GetBanList "
          "GetBlackList GetGuestList GetBuddyNotification GetIgnoreList GetBillState GetSystemInfo GetChatLines "
          "GetDrovalinkPageAnswers GetServerName GetServerComment GetHideServer IsRelayServer GetServerPassword "
          "GetServerPasswordForSpectator GetMaxPlayers GetMaxSpectators IsP2PUpload IsP2PDownload "
          "IsMapDownloadAllowed IsChallengeDownloadAllowed AreHornsDisabled IsAutoSaveReplaysEnabled "
          "IsAutoSaveValidationReplaysEnabled GetValidationReplay GetLadderMode GetLadderServerLimits "
          "GetVehicleNetQuality GetServerOptions GetServerPackMask GetForcedMods GetForcedMusic GetForcedSkins "
          "GetRefereePassword GetRefereeMode GetUseChangingValidationSeed GetWarmUp GetModeScriptText "
          "GetModeScriptInfo GetModeScriptSettings GetModeScriptVariables GetClientInputsMaxLatency" },
    };
    RegisterToolMethods(**Host);
    std::map<CFastString, u32> unnamed; // the methods that `levels` does not name, with the last version that has them
    // Version 2 comes last and overwrites the entry of version 0. A method that both versions list
    // is called with version 2 below, and one that only version 0 lists is called with 0.
    for (const u32 version : { 0, 2 })
        for (const CFastString& method : ListMethods(version)) unnamed[method] = version;
    // `levels` leaves out the methods of the XML-RPC library, those by which a tool signs in and sets up its
    // connection, and the one by which players ask for votes.
    std::erase_if(unnamed, [](const auto& method) { return method.first.starts_with("system."); });
    for (const char* method :
         { "Authenticate", "ChangeAuthPassword", "EnableCallbacks", "SetApiVersion", "InternalCallVote" })
        EXPECT_EQ(unnamed.erase(method), 1u) << method;
    for (const auto& [lowest, methods] : levels)
        for (const CFastString& method : Split(methods, " ", true)) {
            // Taking the method out of the map makes a second mention in the table fail, and
            // leaves for the last loop what the table has forgotten. The assertion must end the
            // test, because an empty node has no mapped value to read.
            const auto known = unnamed.extract(method);
            ASSERT_TRUE(known) << method;
            for (const ERpcLevel level : { kRpcSuperAdmin, kRpcAdmin, kRpcUser, kRpcNoRights, kRpcPlayer }) {
                // The call has no arguments, so a permitted caller may well get another fault.
                // Only the refusal counts. A greater level means fewer rights: GetStatus, with
                // kRpcUser as its lowest, must be refused for kRpcNoRights and kRpcPlayer, but not
                // for kRpcAdmin.
                const CFastString answer = Call(method.c_str(), {}, level, known.mapped());
                EXPECT_EQ(Has(answer, "Permission denied.") && Has(answer, "-1000"), level > lowest) << method << level;
                EXPECT_FALSE(Has(answer, "not defined")) << method;
            }
        }
    for (const auto& [method, version] : unnamed) ADD_FAILURE() << "say above who may call " << method;
}

TEST_F(GameTools, SomeMethodsWorkOnlyOnServers)
{
    CNetMachine<>& bob = Join("bob");
    // Runs the method in Bob's own session instead of sending it to the host. The caller has the
    // highest level, so a refusal cannot come from missing rights.
    const auto askBob = [&](const char* method) {
        SRpcUser caller{ .Level = kRpcSuperAdmin };
        CFastString response;
        bob.Do([&] {
            RegisterToolMethods(*bob);
            RpcProcessRequest(Request(method), &response, caller);
        });
        return response;
    };
    for (const char* method :
         { "CleanBlackList", "SetServerName", "SetServerComment", "SetHideServer", "GetHideServer", "IsRelayServer",
           "SetServerPassword", "SetServerPasswordForSpectator", "SetMaxPlayers", "SetMaxSpectators",
           "AllowMapDownload", "SetLadderMode", "SetVehicleNetQuality", "SetServerOptions", "SetRefereePassword",
           "SetRefereeMode", "SetUseChangingValidationSeed", "SetWarmUp", "SetModeScriptSettings" })
        EXPECT_TRUE(Has(askBob(method), "Not a server.")) << method;
    // A visit that has not yet led into the game must already block the setting. The visit is
    // removed again before the calls that have to succeed.
    bob.Do([&] { bob->Visit = std::make_unique<CGameVisit>(*bob, *bob->ServerInfo); });
    bob->IsPlayingOrWatchingGuest = false; // Bob is still joining
    EXPECT_TRUE(Has(askBob("SetServerName"), "Not a server.")) << "the name would be lost when the player leaves";
    bob.Do([&] { bob->Visit = nullptr; });
    bob->GetCtnServerInfo().ValidationSeed = 7;
    // These methods, unlike those above, must also work in the game of a player who is no server.
    for (const char* method :
         { "CleanIgnoreList", "IsMapDownloadAllowed", "IsP2PUpload", "GetUseChangingValidationSeed" })
        EXPECT_TRUE(Has(askBob(method), kAnswersTrue)) << method;
}

// A player who makes too many remote calls, or one that is too long, is sent away. The other players stay.
TEST_F(GameTools, PlayerWithTooManyRemoteCallsIsDisconnected)
{
    Join("bob");
    // The first case is eleven short calls, one more than the ten that the host accepts in a
    // second. The second is a single call with an argument of 70,000 characters.
    for (const auto& [count, size] : { std::pair(11, 0), { 1, 70'000 } }) {
        CNetMachine<>& eve = Join("eve");
        ASSERT_EQ(Host->ListPlayers().size(), 3u);
        // No frame runs between the calls, so all of them fall into the same second.
        for (int i = 1; i <= count; ++i)
            eve.Do([&] { eve->Client->CallRpc(u32(2 * i), Request("GetStatus", { CFastString(size_t(size), 'x') })); });
        Run(30);
        // The host and Bob remain. Bob made no calls, so he must not be affected.
        EXPECT_EQ(Host->ListPlayers().size(), 2u) << size;
        // Removes Eve's machine, so that the next case can join under the same name and again
        // count three players.
        Players.pop_back();
    }
}

// Whatever methods the server lists, players may only ask for votes, and a stranger who has no place may call nothing.
TEST_F(GameTools, PlayersMayOnlyCallTheVoteMethod)
{
    CNetMachine<>&bob = Join("bob"), &stranger = Players.emplace_back("eve");
    stranger.Enable();
    // The stranger only opens a connection to the host's address and never joins. That is why the
    // count below is two: the host and Bob.
    stranger.Do([&] {
        const CMwNodRef<CNetServerInfo> server(new CNetServerInfo);
        const SSockAddr& address = (*Host)->Server->Info->LocalTcp;
        server->SetAddresses(address.Ip, address.Port, address.Port);
        stranger->Client->Connect(*server, nullptr, { .IsMain = true });
    });
    RegisterToolMethods(**Host);
    Run(20);
    ASSERT_EQ(Host->ListPlayers().size(), 2u);

    CFastString answer;
    u32 callId = 0;
    // Tells whether the host lets the caller use the method. Any response but a denied permission
    // counts as open, even a fault, since the two texts do not suit most methods. The response
    // stays in `answer` for further checks.
    const auto isOpen = [&](CNetMachine<>& caller, const CFastString& method) {
        answer.clear();
        caller->Client->OnRemoteAnswer = [&](u32, bool, const CFastString& text) { answer = text; };
        caller.Do([&] { caller->Client->CallRpc(callId += 2, Request(method.c_str(), { "a", "b" })); });
        // At least twelve frames pass between two calls, because the host disconnects players who make more than ten in
        // a second.
        for (int i = 0; i < 12 || (i < 100 && answer.empty()); ++i) Run(1);
        return Has(answer, "methodResponse") && !Has(answer, "Permission denied.");
    };
    // Silence and refusal both pass here. If no answer comes, the wait ends after 100 frames.
    EXPECT_FALSE(isOpen(stranger, "InternalCallVote"));
    const std::vector<CFastString> methods = ListMethods();
    // Guards the loop below, which would prove nothing if the list were empty or cut short.
    EXPECT_GT(methods.size(), 140u);
    for (const CFastString& method : methods) {
        EXPECT_EQ(isOpen(bob, method), method == "InternalCallVote") << method << answer;
        // Bob must get a reply even when he is refused. Without this check, a lost connection
        // would look like a refusal.
        EXPECT_NE(answer, "") << method;
    }
}

TEST_F(GameTools, CallsGoToTheSessionOfTheMoment)
{
    EXPECT_TRUE(Has(Call("GetStatus"), "Launching"));
    // The methods stay registered while there is no session. A call must then end in a fault, and
    // must not reach the session that is gone.
    Host.reset();
    EXPECT_TRUE(Has(Call("GetStatus"), "Internal server error."));
    Host.emplace("host");
    // The former session answered "Launching", so this different status shows that the call has
    // reached the new one.
    EXPECT_TRUE(Has(Call("GetStatus"), "Unknown"));
    // The call passes the permission check even without rights, but the method itself turns away a
    // tool.
    EXPECT_TRUE(Has(Call("InternalCallVote", { "", "" }, kRpcNoRights), "Internal use only."));
}

TEST_F(GameTools, SetConnectionRatesWithinLimits)
{
    // Both rates are too low here, and the download rate is the one reported, so it is checked
    // first. The lowest rate allowed is 64.
    EXPECT_TRUE(Has(Call("SetConnectionRates", { Int(63), Int(63) }), "Download rate too low"));
    EXPECT_TRUE(Has(Call("SetConnectionRates", { Int(1000), Int(63) }), "Upload rate too low"));
    EXPECT_TRUE(Has(Call("SetConnectionRates", { Int(64), Int(33'554'432) }), kAnswersTrue));
    // A rate is stored as 128 times the given number: 64 becomes 8192. For the upload, 33,554,432
    // * 128 is 2^32, one more than a u32 can hold, so the greatest u32 is stored instead of 0.
    EXPECT_EQ((*Host)->Settings.DownloadRate, 8192u);
    EXPECT_EQ((*Host)->Settings.UploadRate, 0xFFFFFFFF);
    const CFastString infos = Call("GetSystemInfo");
    EXPECT_TRUE(Has(infos, ">64<")) << infos;
    // Reading divides by 128 again and rounds down, so the capped rate comes back as 33,554,431,
    // one less than was set.
    EXPECT_TRUE(Has(infos, ">33554431<")) << infos;
    EXPECT_TRUE(Has(infos, ">Unassigned<")) << infos;
}

TEST_F(GameTools, WriteFilesOnlyBelowTheMapsFolder)
{
    const CFastString data = "<base64>aGk=</base64>";
    const auto write = [&](const CFastString& name) { return Call("WriteFile", { name, data }); };
    // As long as ToolFilesFolder is not set, writing is refused whatever the name is.
    EXPECT_TRUE(Has(write("x"), "WriteFile disabled."));
    const CTemporaryFolder folder;
    (*Host)->ToolFilesFolder = folder.Path + u"Maps\\";
    EXPECT_TRUE(Has(Call("WriteFile", { "x", "<base64></base64>" }), "No data to write."));
    // Names that climb out of the folder, start at a root or a drive, or name no file at all.
    for (const char* name : { "..\\x", "a/../../x", "/tmp/x", "C:\\x", "", ".." })
        EXPECT_TRUE(Has(write(name), "couldn't write file.")) << name;
    // The refused calls must not even have created the Maps folder.
    EXPECT_EQ(folder.Names(), std::vector<std::string>());
    // A name may contain ".." if it stays below the folder. This one ends at My/new.txt, and the
    // missing folder is created.
    EXPECT_TRUE(Has(write("My/b/../new.txt"), kAnswersTrue));
    {
        const CFullDisk disk(1);
        EXPECT_TRUE(Has(write("My/new.txt"), "couldn't write file."));
    }
    // The failed write must leave the earlier file whole.
    EXPECT_EQ(folder.Read("Maps/My/new.txt"), "hi");
}

TEST_F(GameTools, AreNotifiedOfEchoesAndStatusChanges)
{
    // The session only holds a pointer to this local object, so EventListener has to be cleared
    // before the test ends.
    struct : CGameRemoteControlListener {
        void OnEcho(const CFastString& second, const CFastString& first) override { Heard += second + first + ' '; }
        void OnStatusChanged(const CFastString& name, u32 code) override { Heard += name + std::to_string(code) + ' '; }
        CFastString Heard;
    } listener;
    const CTemporaryFolder folder;
    (*Host)->ServerLog = std::make_unique<CSystemFile>(folder.Path + u"log.txt", CSystemFile::Appends);
    CSystemFile(folder.Path + u"log.txt", CSystemFile::Appends).WriteAll("other\n", 6); // by another server
    (*Host)->EventListener = &listener;
    Call("Echo", { "a\nb", "c" });
    // An argument of the wrong type gives a fault, and the listener hears nothing of it.
    EXPECT_TRUE(Has(Call("Echo", { "a", Int(5) }), "<fault>"));
    // Five states give three reports: 3 is unknown, 1 and 2 are both "Waiting", 2048 and 16384 are
    // both "Running - Play". A state with the same code as the one before stays silent.
    for (const u32 state : { 3, 1, 2, 2048, 16384 }) Host->Do([&] { SetGameState(**Host, state, false); });
    EXPECT_EQ(listener.Heard, "ca\nb Unknown0 Waiting1 Running - Play4 ");
    (*Host)->EventListener = nullptr;
    (*Host)->ServerLog = nullptr;
    const std::string log = folder.Read("log.txt");
    // The server's line must follow the foreign one instead of overwriting it. The line break in
    // the first text becomes a space, so that the entry stays on one line.
    EXPECT_TRUE(log.starts_with("other\n") && Has(log, "<echo> c (\"a b\")\n")) << log;
}

namespace {

// Writes down the kind of each playground form it receives, followed by the friend's login: "2 "
// for a notice, "3 " for a page answer, "9ada " for the news that ada is online.
struct CRecordingSession : CGameCtnNetwork {
    using CGameCtnNetwork::CGameCtnNetwork;
    bool OnGameFormReceived(CGameNetForm& form) override
    {
        const auto* const message = NodAs<CGameNetFormPlayground>(&form);
        if (!message) return false;
        // Script variables are left out, so the expected texts below need not account for them.
        if (message->Kind == CGameNetFormPlayground::ScriptVariables) return false;
        Received += std::to_string(message->Kind) + message->Friend.Login + ' ';
        return false;
    }
    CFastString Received;
};

} // namespace

// Players take notices only from the server. When a friend comes online, the friend's program tells the server, which
// tells the player.
TEST(GameNotices, AreAcceptedOnlyFromTheServer)
{
    using CMachine = CNetMachine<CRecordingSession>;
    CMachine host("host"), bob("bob"), eve("eve"), friendOfBob("ada");
    // Gives each machine 40 frames in turn, so that a message can pass through the host to another
    // player.
    const auto run = [&] {
        for (int i = 0; i < 40; ++i)
            for (CMachine* const machine : { &host, &bob, &eve, &friendOfBob }) machine->Frame();
    };
    host.Host();
    bob.Join(host);
    eve.Join(host);
    run();
    ASSERT_EQ(host.ListPlayers().size(), 3u);

    const u8 idOfBob = bob->LocalPlayer->GetPlayerId();
    CGameNetFormPlayground notice(CGameNetFormPlayground::Notice), answer(CGameNetFormPlayground::PageAnswer);
    answer.Answered.Answer = "yes";
    // Eve tries to reach Bob directly, then everybody, then the server with the same notice. Only
    // her page answer is something that a player may send, so only "3 " arrives at the host.
    eve.Do([&] {
        SendGameForm(*eve, notice, idOfBob);
        SendGameForm(*eve, notice, CGameNetForm::kToAll);
        SendGameFormToServer(*eve, notice);
        SendGameFormToServer(*eve, answer);
    });
    run();
    EXPECT_EQ(host->Received, "3 ");
    EXPECT_EQ(bob->Received, "");
    // The same notice now comes from the host and arrives, so it was the sender that mattered
    // before.
    host.Do([&] { SendGameForm(*host, notice, idOfBob, true); });
    run();
    EXPECT_EQ(bob->Received, "2 ");

    // The second address has the host's Ip but port 1, where no machine of this test listens. It
    // comes first in the list to show that an unreachable server does not keep the next one from
    // being told.
    const SSockAddr server = host->Server->Info->LocalTcp, nobody{ .Ip = server.Ip, .Port = 1 };
    const auto tellBob = [&] {
        CMwRoutine telling =
            InformBuddies(&*friendOfBob, "ada", u"Ada", { { nobody, { "joe" } }, { server, { "max", "bob" } } });
        while (friendOfBob.Do([&] { return telling.Resume(); })) run();
        run();
    };
    tellBob();
    EXPECT_EQ(bob->Received, "2 9ada ");
    // The login is given in capitals to show that its case does not matter. After this, the second
    // telling must add nothing to Bob's record.
    host.Do([&] { SetBuddyNotification(*host, "BOB", false); });
    tellBob();
    EXPECT_EQ(bob->Received, "2 9ada ");
    EXPECT_EQ(eve->Received, "");
}
