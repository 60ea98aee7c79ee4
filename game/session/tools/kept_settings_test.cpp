#include "game/session/tools/kept_settings.h"

#include "core/log.h"
#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/server_lists.h"
#include "game/session/tools/votes.h"
#include "system/config/config.h"
#include "system/crypto/stored_string.h"
#include "tests/game_tools.h"
#include "tests/installation.h"

namespace {

class KeptSettings : public CGameToolsTest {
protected:
    void Restart(bool isDedicated = false) // the program
    {
        Files.Restart();
        Host.emplace("host").Host();
        Host->Game.IsServer = isDedicated;
        OpenToTools(**Host);
        Host->Do([&] { LoadServerSettings(**Host); });
    }
    CFastString GetPassword() { return (*Host)->ServerInfo->GetPlayerPassword(); }

    CInstallation Files;
    static constexpr const char* kFile = "user/Config/Server.dat";
};

} // namespace

TEST_F(KeptSettings, AreAllThatToolsHaveSet)
{
    Restart();
    const CFastString ratios = Array({ Struct({ { "Command", "NextMap" }, { "Ratio", Double("-1") } }) });
    EXPECT_TRUE(Has(Call("SetServerPassword", { "secret" }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("SetCallVoteRatios", { ratios }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("DisableHorns", { Bool(true) }), kAnswersTrue));
    (*Host)->FileTransfer->SetDownloadEnabled(false); // by a disk that is full
    EXPECT_TRUE(Has(Call("SetServerComment", { "Welcome" }), kAnswersTrue));
    const CFastString file = Files.Disk.Read(kFile);
    EXPECT_EQ(file.find("secret"), CFastString::npos);
    EXPECT_TRUE(Has(Call("SetServerComment", { "Welcome" }), kAnswersTrue));
    EXPECT_EQ(Files.Disk.Read(kFile), file) << "tools may say so in each round";
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
    EXPECT_TRUE(Has(Call("GetCallVoteRatios"), "NextMap"));
    EXPECT_TRUE(Has(Call("AreHornsDisabled"), kAnswersTrue));
    EXPECT_TRUE(Has(Call("IsP2PDownload"), kAnswersTrue));
}

// Nobody knows whether there was a password: the server is closed until there is a new one.
TEST_F(KeptSettings, OfADamagedFileOpenNoServer)
{
    Restart();
    Call("SetServerComment", { "Welcome" });
    Call("SetServerPassword", { "secret" });
    const CFastString whole = Files.Disk.Read(kFile), key = Files.Disk.Read("user/Config/StoredTexts.key");
    CFastString changed = whole;
    char& digit = changed[changed.find("SetServerPassword=") + 30];
    digit = digit == '0' ? '1' : '0';
    for (const CFastString& text : { CFastString(), CFastString("hello"), whole.substr(0, 64), changed }) {
        SCOPED_TRACE(text);
        Files.Disk.Write(kFile, text);
        Restart();
        EXPECT_EQ(GetPassword().size(), 16u);
        EXPECT_EQ((*Host)->GetCtnServerInfo().Comment, text == changed ? u"Welcome" : u"");
        Call("SetServerPassword", { "next" });
        Restart();
        EXPECT_EQ(GetPassword(), "next");
        EXPECT_EQ((*Host)->ServerInfo->GetSpectatorPassword().empty(), text == changed);
    }
    Files.Disk.Write(kFile, whole);
    Files.Disk.Write("user/Config/StoredTexts.key", "of another user.");
    Restart();
    EXPECT_EQ(GetPassword().size(), 16u);
    Files.Disk.Write("user/Config/StoredTexts.key", key);
    Restart();
    EXPECT_EQ(GetPassword(), "secret") << "nobody has set another one";
}

// All in one piece: a password, places for 30 and a ratio for one vote. Who plays here may have typed the password.
TEST_F(KeptSettings, OfOlderProgramsAreRead)
{
    for (const bool isDedicated : { true, false }) {
        SCOPED_TRACE(isDedicated);
        const CLogCapture log;
        Restart(isDedicated);
        Files.Disk.Write(
            kFile,
            EncipherStoredString(
                "020000000000000000000000060000007365637265740000000000000000000000001E000000080000000100000000000000"
                "00000000010000000100000060EA00000000003F010000000100000000000000000000000000000002000000000000000000"
                "00000000000000000000000000000000000001000000070000004E6578744D6170000080BF"));
        for (int i = 0; i < 2; ++i) {
            Restart(isDedicated);
            EXPECT_EQ(GetPassword(), isDedicated ? "secret" : "");
            EXPECT_EQ((*Host)->GetCtnServerInfo().NextMaxPlayerCount, 30u);
            EXPECT_TRUE(Has(Call("GetCallVoteRatios"), "NextMap"));
            Call("SetServerComment", { "Welcome" }); // in the new form
        }
        EXPECT_EQ(Has(log.Text, "everybody can join"), !isDedicated);
    }
}

// Whoever adds an option adds it here, too.
TEST_F(KeptSettings, AreAllOptions)
{
    Restart();
    const auto listMembers = [&] {
        CFastString answer = Call("GetServerOptions", { Int(2) }, kRpcSuperAdmin);
        Replace(answer, "<member>", "\1", 0, kAll);
        return Split(answer, "\1", false);
    };
    const std::vector<CFastString> before = listMembers();
    const CFastString options = Struct({ { "Name", "Hall" },
                                         { "Comment", "Welcome" },
                                         { "Password", "secret" },
                                         { "PasswordForSpectator", "watch" },
                                         { "RefereePassword", "judge" },
                                         { "RefereeMode", Int(1) },
                                         { "HideServer", Int(1) },
                                         { "NextMaxPlayers", Int(40) },
                                         { "NextMaxSpectators", Int(50) },
                                         { "IsP2PUpload", Bool(false) },
                                         { "IsP2PDownload", Bool(false) },
                                         { "NextVehicleNetQuality", Int(1) },
                                         { "NextCallVoteTimeOut", Int(70000) },
                                         { "CallVoteRatio", Double("0.75") },
                                         { "AllowMapDownload", Bool(false) },
                                         { "AutoSaveReplays", Bool(false) },
                                         { "AutoSaveValidationReplays", Bool(true) },
                                         { "UseChangingValidationSeed", Bool(true) },
                                         { "ClientInputsMaxLatency", Int(90) } });
    EXPECT_TRUE(Has(Call("SetServerOptions", { options }, kRpcSuperAdmin), kAnswersTrue));
    const std::vector<CFastString> set = listMembers();
    ASSERT_EQ(set.size(), before.size());
    for (size_t i = 1; i < set.size(); ++i) {
        const bool isOfGame = Has(set[i], ">CurrentMax") || Has(set[i], ">CurrentVehicle") ||
                              Has(set[i], ">CurrentUse") || Has(set[i], "Ladder"); // which need a master server
        EXPECT_EQ(set[i] == before[i], isOfGame) << set[i];
    }
    Restart();
    EXPECT_EQ(listMembers(), set);
}

TEST_F(KeptSettings, OfAnotherProgramInTheSameFolderStay)
{
    Restart();
    CNetMachine<> other("other");
    other.Host();
    other.Do([&] { LoadServerSettings(*other); });
    OpenToTools(**Host);
    Call("SetServerPassword", { "secret" });
    OpenToTools(*other);
    EXPECT_TRUE(Has(Call("SetServerComment", { "Small" }), kAnswersTrue));
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
    EXPECT_EQ((*Host)->GetCtnServerInfo().Comment, u"Small");
}

TEST_F(KeptSettings, AreNotWhatPlayersVoteFor)
{
    Restart();
    Call("SetServerComment", { "Welcome" });
    CGameNetPlayerInfo& ann = AddPlayer("ann", 5);
    CFastString wanted = Request("SetServerComment", { "Party" });
    Replace(wanted, "<", "&lt;", 0, kAll);
    EXPECT_TRUE(Has(Call("CallVoteEx", { wanted, Double("0"), Int(0), Int(1) }), kAnswersTrue));
    CGameNetFormCallVote ballot(CGameNetFormCallVote::Ballot);
    ballot.Sender = ann.GetPlayerId();
    ballot.VoteId = (*Host)->CallVote.Id;
    ballot.IsYes = true;
    Host->Do([&] {
        TakeCallVoteForm(**Host, ballot);
        UpdateCallVote(**Host);
    });
    const auto getComment = [&] { return (*Host)->GetCtnServerInfo().Comment; };
    EXPECT_EQ(getComment(), u"Party");
    Call("SetServerPassword", { "secret" }); // which writes the file
    Host->Do([&] { (*Host)->ResetForMenus(); });
    EXPECT_EQ(getComment(), u"Welcome") << "the server has stopped";
    Restart();
    EXPECT_EQ(getComment(), u"Welcome");
}

TEST_F(KeptSettings, EndWhereThePlayerChoosesAnew)
{
    const CMwNodRef<CSystemConfig> config(new CSystemConfig);
    CSystemConfig* const former = std::exchange(CSystemConfig::s_Instance, config.Get());
    for (const bool wasAllowed : { false, true }) {
        config->FileTransferEnableUpload = wasAllowed;
        Restart();
        Call("EnableP2PUpload", { Bool(false) }, kRpcSuperAdmin);
        for (const bool isAllowed : { false, true }) {
            config->FileTransferEnableUpload = isAllowed;
            Restart();
            const bool isOfTool = isAllowed == wasAllowed && !wasAllowed; // else this host has what is usual
            EXPECT_EQ((*Host)->Settings.AllowsUpload, !isOfTool) << wasAllowed;
        }
    }
    CSystemConfig::s_Instance = former;
}

TEST_F(KeptSettings, AreReadEachForItself)
{
    Restart();
    Host->Do([&] { (*Host)->Lists->Guests.Add("ann"); });
    Call("SetMaxPlayers", { Int(0) }, kRpcSuperAdmin); // for guests alone
    Call("EnableP2PUpload", { Bool(false) }, kRpcSuperAdmin);
    Restart();
    EXPECT_EQ((*Host)->GetCtnServerInfo().NextMaxPlayerCount, 0u);
    EXPECT_FALSE((*Host)->Settings.AllowsUpload);
}
