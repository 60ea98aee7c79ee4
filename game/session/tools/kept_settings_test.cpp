/*
 * Plays several runs of the program on one simulated installation and checks which server settings
 * are there again afterwards. A test changes settings by tool calls or under a
 * CServerSettingsKeeper, then replaces the host machine by a new one that loads the settings file
 * from the same disk. The settings of a mode need one more step after a restart:
 * RestoreModeSettings has to name the mode, because loading merely stores them until then. Other
 * tests damage the file or its key, make disk calls fail, or let voters or a second server change
 * settings as well.
 */
#include "game/session/tools/kept_settings.h"

#include "core/log.h"
#include "game/application/ctn_app.h"
#include "game/players/player_services.h"
#include "game/players/team_profile.h"
#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/server_lists.h"
#include "game/session/tools/server_settings.h"
#include "game/session/tools/votes.h"
#include "system/packs/pack_manager.h"
#include "tests/failing_calls.h"
#include "tests/full_disk.h"
#include "tests/game_tools.h"
#include "tests/installation.h"

namespace {

class KeptSettings : public CGameToolsTest {
protected:
    void Restart(bool isDedicated = false) // restarts the program
    {
        Files.Restart();
        Host.emplace("host").Host();
        // Must be set before the settings are loaded, because LoadServerSettings skips the
        // settings of the connection unless the server is a dedicated one.
        Host->Game.IsDedicatedServer = isDedicated;
        RegisterToolMethods(**Host);
        Host->Do([&] { LoadServerSettings(**Host); });
    }
    // Changes the script settings directly, without a tool call, and lets a keeper notice it. The
    // list holds Laps first and Limit second, so tests read them as settings[0] and settings[1].
    void SetModeSettings(s32 laps, s32 limit = 0,
                         CServerSettingsKeeper::EOwnersOrVoters whose = CServerSettingsKeeper::Owners)
    {
        Host->Do([&] {
            // Has to exist before the change: its constructor records the values from before, and
            // its destructor, at the end of this lambda, compares them with the new ones and keeps
            // the difference. CalledMethod stays null, so a value that is the same as before is
            // not kept.
            const CServerSettingsKeeper keeper(&**Host, whose);
            CScriptSettings settings;
            for (const auto& [name, value] : { std::pair("Laps", laps), { "Limit", limit } }) {
                CScriptSetting& setting = *settings.emplace_back(new CScriptSetting);
                setting.Name = name;
                setting.Value.Type = setting.DefaultValue.Type = EScriptType::Integer;
                setting.SetInteger(value);
            }
            (*Host)->GetCtnServerInfo().ScriptSettings = settings;
        });
    }
    CFastString GetPassword() { return (*Host)->ServerInfo->GetPlayerPassword(); }

    // Outlasts the machines that Restart puts into Host, so what one run has written is there for
    // the next.
    CInstallation Files;
    static constexpr const char* kFile = "user/Config/Server.dat";
};

} // namespace

// Covers a password, a list of ratios, a flag and a text, which reach the file by different ways:
// some are options of ListServerOptions, others have their own entry in kOtherSettings.
TEST_F(KeptSettings, RestoreValuesSetByToolsAfterARestart)
{
    Restart();
    const CFastString ratios = Array({ Struct({ { "Command", "NextMap" }, { "Ratio", Double("-1") } }) });
    EXPECT_TRUE(Has(Call("SetServerPassword", { "secret" }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("SetCallVoteRatios", { ratios }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("DisableHorns", { Bool(true) }), kAnswersTrue));
    // The program itself turns downloads off when the disk is full. This must not be saved as a setting.
    (*Host)->FileTransfer->SetDownloadEnabled(false);
    // The keeper of this call starts when downloads are off already. It finds the same value
    // before and after the call, so it writes the comment and leaves the downloads out.
    EXPECT_TRUE(Has(Call("SetServerComment", { "Welcome" }), kAnswersTrue));
    const CFastString file = Files.Disk.Read(kFile);
    // The file holds the values enciphered, so the password must not be found in it as plain text.
    EXPECT_EQ(file.find("secret"), CFastString::npos);
    // The value is the same, but the keeper saves the setting of the called method even then.
    // Saving an equal value must leave the file as it is, byte for byte.
    EXPECT_TRUE(Has(Call("SetServerComment", { "Welcome" }), kAnswersTrue));
    EXPECT_EQ(Files.Disk.Read(kFile), file) << "tools may say so in each round";
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
    EXPECT_TRUE(Has(Call("GetCallVoteRatios"), "NextMap"));
    EXPECT_TRUE(Has(Call("AreHornsDisabled"), kAnswersTrue));
    EXPECT_TRUE(Has(Call("IsP2PDownload"), kAnswersTrue));
}

// If the settings file is damaged, nobody knows whether the server had a password. The server then gets a random one,
// which closes it until the owner sets a new password.
TEST_F(KeptSettings, DamagedFileGivesTheServerARandomPassword)
{
    Restart();
    Call("SetServerComment", { "Welcome" });
    Call("SetServerPassword", { "secret" });
    const CFastString whole = Files.Disk.Read(kFile), key = Files.Disk.Read("user/Config/StoredTexts.key");
    CFastString changed = whole;
    // The name with its equals sign has 18 characters, so an offset of 30 hits the 13th character
    // of the enciphered value. The entry keeps its name and length, and just its value is damaged.
    char& digit = changed[changed.find("SetServerPassword=") + 30];
    digit = digit == '0' ? '1' : '0';
    // The first three texts leave no setting that can be read: the file is empty, foreign or cut
    // off. In the last one, a single entry is damaged, so the comment must still come back.
    for (const CFastString& text : { CFastString(), CFastString("hello"), whole.substr(0, 64), changed }) {
        SCOPED_TRACE(text);
        Files.Disk.Write(kFile, text);
        Restart();
        // ProtectServer writes 8 random bytes as hexadecimal digits, which makes 16 characters.
        EXPECT_EQ(GetPassword().size(), 16u);
        EXPECT_EQ((*Host)->GetCtnServerInfo().Comment, text == changed ? u"Welcome" : u"");
        Call("SetServerPassword", { "next" });
        Restart();
        EXPECT_EQ(GetPassword(), "next");
        // A new password for players must not open the places of spectators. After a wholly
        // unreadable file these stay closed, but if just the players' entry was damaged,
        // spectators had no password and still have none.
        EXPECT_EQ((*Host)->ServerInfo->GetSpectatorPassword().empty(), text == changed);
    }
    Files.Disk.Write(kFile, whole);
    // With another key the file is whole, but its values cannot be deciphered. The random password
    // is applied to the session alone and not written, so the old one is back as soon as the right
    // key is.
    Files.Disk.Write("user/Config/StoredTexts.key", "of another user.");
    Restart();
    EXPECT_EQ(GetPassword().size(), 16u);
    Files.Disk.Write("user/Config/StoredTexts.key", key);
    Restart();
    EXPECT_EQ(GetPassword(), "secret") << "nobody has set another one";
}

// Sets the options in one call and compares the members of the answer to GetServerOptions three
// times: before, after, and after a restart. An option that is added later but not set here stays
// unchanged and fails the test with the hint in kHowToAdd.
TEST_F(KeptSettings, IncludeAllServerOptions)
{
    constexpr const char* kHowToAdd = ": doc/changes.md says where a setting of servers stands. This test has it, too";
    // Must be a dedicated server, because another one would skip EnableP2PUpload and
    // EnableP2PDownload when it loads the file, and the last comparison would fail.
    Restart(true);
    const auto listMembers = [&] {
        CFastString answer = Call("GetServerOptions", { Int(2) }, kRpcSuperAdmin);
        // XML text cannot contain the character 1, so it is free to mark where a member starts.
        Replace(answer, "<member>", "\1", 0, kReplaceAll);
        return Split(answer, "\1", false);
    };
    const std::vector<CFastString> before = listMembers();
    // Each value has to differ from the one that a new server has, or the loop below takes the
    // option for one that was not set.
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
    // Starts at 1 because element 0 is the text in front of the first member.
    for (size_t i = 1; i < set.size(); ++i) {
        const bool isOfGame = Has(set[i], ">CurrentMax") || Has(set[i], ">CurrentVehicle") ||
                              // ladder options do not change without a master server, and the other options here change
                              // only with the next map
                              Has(set[i], ">CurrentUse") || Has(set[i], "Ladder");
        EXPECT_EQ(set[i] == before[i], isOfGame) << set[i] << kHowToAdd;
    }
    Restart(true);
    EXPECT_EQ(listMembers(), set);
}

// Tools that change a single option send all of them back. The number of places then stays free, so that each start of
// the server can choose it by the speed of the connection.
TEST_F(KeptSettings, LeaveOutTheNumberOfPlacesThatAToolSendsBackUnchanged)
{
    for (const bool isStarted : { true, false }) {
        Restart();
        // The second pass uses a machine that does not host yet, as when a tool sends the options
        // before the server starts. It is a new session, so the tool methods are registered again.
        if (!isStarted) Host.emplace("host");
        RegisterToolMethods(**Host);
        const CFastString answer = Call("GetServerOptions");
        const size_t start = answer.find("<struct>"), end = answer.find("</struct>");
        // 9 is the length of the closing tag, which belongs to the options, too.
        const CFastString options = answer.substr(start, end + 9 - start);
        // The called method is SetServerOptions and not SetMaxPlayers, so the keeper leaves the
        // number of places out as long as its value is unchanged.
        EXPECT_TRUE(Has(Call("SetServerOptions", { options }, kRpcSuperAdmin), kAnswersTrue));
        Host->Do([&] { (*Host)->ResetForMenus(); });
        EXPECT_EQ((*Host)->GetCtnServerInfo().Places.MaxPlayers, 32u);
    }
}

// If a tool has loaded another blacklist and changed it, the server has that list again after a restart.
TEST_F(KeptSettings, RestoreTheBlackListThatWasInUse)
{
    Files.Disk.Write("user/Config/blacklist.txt", "<blacklist><player><login>foe</login></player></blacklist>");
    Files.Disk.Write("user/Config/cup.txt", "<blacklist><player><login>eve</login></player></blacklist>");
    const auto list = [&] { return (*Host)->Lists->Black.Get(); };
    const auto restart = [&] {
        Host->Do([&] { (*Host)->ShutdownNetwork(); });
        Restart();
    };
    Restart();
    EXPECT_EQ(list(), std::vector<CFastString>{ "foe" });
    EXPECT_TRUE(Has(Call("LoadBlackList", { "cup.txt" }), kAnswersTrue));
    // This changes the list without loading one. The keeper still notices it, because it compares
    // the content that is kept under LoadBlackList, whichever method was called. The test has
    // written bob into neither of the two files.
    EXPECT_TRUE(Has(Call("BlackList", { "bob" }), kAnswersTrue));
    restart();
    EXPECT_EQ(list(), (std::vector<CFastString>{ "eve", "bob" }));
    // An empty name goes back to the usual list, and the kept content of the other one must not
    // return after the restart.
    EXPECT_TRUE(Has(Call("LoadBlackList", { "" }), kAnswersTrue));
    restart();
    EXPECT_EQ(list(), std::vector<CFastString>{ "foe" });
}

// Checks the settings of kOtherSettings that refer to content packs, and the teams. They are read
// back through the same functions that wrote them.
TEST_F(KeptSettings, IncludeForcedContentAndTeamInfo)
{
    CSystemPackManager packs;
    const CFastString mods = Array({ Struct({ { "Env", "Desert" }, { "Url", "http://127.0.0.1/Snow.zip" } }) });
    const CFastString skins = Array(
        { Struct({ { "Orig", "*" }, { "Name", "" }, { "Checksum", "" }, { "Url", "http://127.0.0.1/Red.zip" } }) });
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    const auto restart = [&] {
        Restart();
        (*Host)->App = app.Get();
        // Restart has loaded the settings already, but at that time the session had no App. So
        // they are loaded once more.
        Host->Do([&] { LoadServerSettings(**Host); });
    };
    restart();
    const auto tell = [&] {
        return Call("GetForcedMods") + Call("GetForcedMusic") + Call("GetForcedSkins") +
               ToUtf8((*Host)->GetCtnServerInfo().GetTeamProfile(1).GetName());
    };
    EXPECT_TRUE(Has(Call("SetForcedMods", { Bool(true), mods }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("SetForcedMusic", { Bool(true), "http://127.0.0.1/Song.ogg" }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("SetForcedSkins", { skins }), kAnswersTrue));
    EXPECT_TRUE(
        Has(Call("SetTeamInfo", { "", Double("0"), "", "Lions", Double("0.1"), "", "Bears", Double("0.5"), "" }),
            kAnswersTrue));
    const CFastString told = tell();
    EXPECT_TRUE(Has(told, "Song.ogg") && Has(told, "Snow.zip") && Has(told, "Red.zip") && Has(told, "Lions")) << told;
    // g_PlayerServices is global and outlasts the restart. Without this, the skin could still be
    // there although the file had lost it.
    g_PlayerServices.RandomForcedSkins.clear();
    restart();
    EXPECT_EQ(tell(), told);
    // Leaves no forced skin behind for the tests that follow in this process.
    g_PlayerServices.RandomForcedSkins.clear();
}

// The settings of each mode come back when it is played again.
TEST_F(KeptSettings, EachModeHasItsOwnSettings)
{
    Restart();
    const auto play = [&](const char16_t* mode) {
        Host->Do([&] { RestoreModeSettings(**Host, mode); });
        const auto& settings = (*Host)->GetCtnServerInfo().ScriptSettings;
        return settings.empty() ? 0 : settings[0]->GetInteger();
    };
    EXPECT_EQ(play(u"A"), 0);
    // Is kept under mode A, because the call of play before it has made A the mode of the script
    // settings. Changing to B then clears the list, which gives 0.
    SetModeSettings(5);
    EXPECT_EQ(play(u"B"), 0);
    SetModeSettings(7);
    EXPECT_EQ(play(u"A"), 5);
    Restart();
    // The new session has loaded the values of both modes, but no mode was chosen then. Each list
    // is applied when its mode is named, in whatever order.
    EXPECT_EQ(play(u"B"), 7);
    EXPECT_EQ(play(u"A"), 5);
}

// Follows two settings, Laps and Limit, of which voters change one and the owner the other.
TEST_F(KeptSettings, KeepModeSettingsOfTheOwnerButNotOfVoters)
{
    Restart();
    Host->Do([&] { RestoreModeSettings(**Host, u"A"); });
    SetModeSettings(5);
    // The voters' keeper writes nothing into the file. It remembers the list from before, with
    // Laps 5 and Limit 0, in FormerValues.
    SetModeSettings(1, 0, CServerSettingsKeeper::Voters);
    // The owner's change goes from 1 and 0 to 1 and 30. WithoutVoted drops Laps, which is the same
    // on both sides, and merges Limit into the remembered list. So 5 and 30 are kept, while the
    // running server goes on with 1 and 30.
    SetModeSettings(1, 30);
    const auto tell = [&] {
        const CScriptSettings& settings = (*Host)->GetCtnServerInfo().ScriptSettings;
        return std::pair(settings[0]->GetInteger(), settings[1]->GetInteger());
    };
    EXPECT_EQ(tell(), std::pair(1, 30));
    Host->Do([&] { RestoreSettings(**Host); });
    EXPECT_EQ(tell(), std::pair(5, 30)) << "the server has stopped";
    Restart();
    Host->Do([&] { RestoreModeSettings(**Host, u"A"); });
    EXPECT_EQ(tell(), std::pair(5, 30));
}

// Saving must change just the entries that a server has set, and not write back all that it knows.
TEST_F(KeptSettings, TwoServersInOneFolderKeepEachOthersSettings)
{
    Restart();
    CNetMachine<> other("other");
    other.Host();
    // The second server reads the file before the password is in it. If it later wrote its whole
    // state, the password would be lost.
    other.Do([&] { LoadServerSettings(*other); });
    RegisterToolMethods(**Host);
    Call("SetServerPassword", { "secret" });
    // Later calls go to the second server.
    RegisterToolMethods(*other);
    EXPECT_TRUE(Has(Call("SetServerComment", { "Small" }), kAnswersTrue));
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
    EXPECT_EQ((*Host)->GetCtnServerInfo().Comment, u"Small");
}

// A player's own game and a dedicated server use the same folder.
TEST_F(KeptSettings, OfThePlayersOwnGameAndOfADedicatedServerAreApart)
{
    const auto start = [&](bool isDedicated) {
        Restart(isDedicated);
        Host->Do([&] { RestoreModeSettings(**Host, u"A"); });
        const CGameCtnNetServerInfo& server = (*Host)->GetCtnServerInfo();
        return std::pair(server.HideServer, server.ScriptSettings.empty() ? 0 : server.ScriptSettings[0]->GetInteger());
    };
    start(true);
    Call("SetHideServer", { Int(1) });
    SetModeSettings(5);
    // The player's own game sees neither the hidden state nor the 5 laps of the dedicated server.
    EXPECT_EQ(start(false), std::pair(0u, 0));
    SetModeSettings(30);
    // Going back and forth shows that the 30 laps of the own game have not replaced the 5 of the
    // dedicated server, and that both stay in the folder.
    EXPECT_EQ(start(true), std::pair(1u, 5));
    EXPECT_EQ(start(false), std::pair(0u, 30));
}

// A comment that players have voted for applies while the server runs, but must reach neither the
// next server nor the file.
TEST_F(KeptSettings, ExcludeOptionsSetByVotes)
{
    Restart();
    Call("SetServerComment", { "Welcome" });
    CGameNetPlayerInfo& ann = AddPlayer("ann", 5);
    CFastString wanted = Request("SetServerComment", { "Party" });
    // The wanted call is itself XML and travels as a text within another call, so its tags have to
    // be escaped.
    Replace(wanted, "<", "&lt;", 0, kReplaceAll);
    EXPECT_TRUE(Has(Call("CallVoteEx", { wanted, Double("0"), Int(0), Int(1) }), kAnswersTrue));
    CGameNetFormCallVote ballot(CGameNetFormCallVote::Ballot);
    ballot.Sender = ann.GetPlayerId();
    ballot.VoteId = (*Host)->CallVote.Id;
    ballot.IsYesOrPassed = true;
    Host->Do([&] {
        OnCallVoteForm(**Host, ballot);
        UpdateCallVote(**Host);
    });
    const auto getComment = [&] { return (*Host)->GetCtnServerInfo().Comment; };
    EXPECT_EQ(getComment(), u"Party");
    // The voted comment is in place before this call begins, so the keeper sees no change in it
    // and writes the password alone.
    Call("SetServerPassword", { "secret" }); // this call also writes the settings file
    Host->Do([&] { (*Host)->ResetForMenus(); });
    EXPECT_EQ(getComment(), u"Welcome") << "the server has stopped";
    Restart();
    EXPECT_EQ(getComment(), u"Welcome");
}

// The values are saved by a server that is not dedicated, and then the file is loaded by both
// kinds.
TEST_F(KeptSettings, OnlyDedicatedServersRestoreConnectionSettings)
{
    Restart();
    Call("EnableP2PUpload", { Bool(false) }, kRpcSuperAdmin);
    Call("SetConnectionRates", { Int(1000), Int(2000) }, kRpcSuperAdmin);
    // Compares with what the session made of the call, not with the numbers that were passed.
    const u32 rate = (*Host)->Settings.UploadRate;
    // Only a dedicated server takes the settings of the connection from the file. Elsewhere, the player's own settings
    // count.
    for (const bool isDedicated : { false, true }) {
        // The run that is not dedicated comes first. It must skip these entries without removing
        // them, because the dedicated run after it still needs them.
        Restart(isDedicated);
        EXPECT_EQ((*Host)->Settings.AllowsUpload, !isDedicated);
        EXPECT_EQ((*Host)->Settings.UploadRate == rate, isDedicated);
    }
}

TEST_F(KeptSettings, AreSavedOnceTheDiskHasRoom)
{
    Restart();
    Call("SetServerComment", { "Welcome" });
    {
        // Lasts until the end of this block. The password cannot be written meanwhile and waits in
        // Unsaved.
        const CFullDisk disk(0);
        Call("SetServerPassword", { "secret" });
    }
    // The end of a round tries again to save. Unsaved belongs to the session, so without this
    // attempt the restart would lose the password.
    Host->Do([&] { (*Host)->OnRoundEnded(); });
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
}

// On a disk of another system, such as NTFS, files may belong to root although everybody may write to them.
TEST_F(KeptSettings, AreSavedOnDisksWithoutAccessRights)
{
    Restart();
    // No second attempt follows before the restart, so the file must be written although its
    // access rights cannot be set.
    RunWithFailingCall(SYS_fchmod, EPERM, [&] { Call("SetServerPassword", { "secret" }); });
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
}

// If the old file cannot be opened for a moment, saving must not put a new file with a single
// setting in its place.
TEST_F(KeptSettings, OutlastANetworkFolderThatFailsForAMoment)
{
    Restart();
    Call("SetServerPassword", { "secret" });
    RunWithFailingCall(SYS_openat, EIO, [&] { Call("SetServerComment", { "Welcome" }); });
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
    // The same failure again, but now a round ends before the restart. Then the comment is saved,
    // too, beside the password that was there.
    RunWithFailingCall(SYS_openat, EIO, [&] { Call("SetServerComment", { "Welcome" }); });
    Host->Do([&] { (*Host)->OnRoundEnded(); });
    Restart();
    EXPECT_EQ(GetPassword(), "secret");
    EXPECT_EQ((*Host)->GetCtnServerInfo().Comment, u"Welcome");
}

TEST_F(KeptSettings, ServerWithZeroPlayerPlacesRestoresItsSettings)
{
    Restart();
    // Without a guest, SetMaxPlayers would refuse 0. The guest is added outside a keeper and so is
    // not kept as a setting, which means that loading must accept 0 places without relying on the
    // list.
    Host->Do([&] { (*Host)->Lists->Guests.Add("ann"); });
    Call("SetMaxPlayers", { Int(0) }, kRpcSuperAdmin); // with 0 places, only players on the guest list can play
    Call("DisableHorns", { Bool(true) }, kRpcSuperAdmin);
    Restart();
    EXPECT_EQ((*Host)->GetCtnServerInfo().NextMaxPlayerCount, 0u);
    // The 0 places must not keep the other settings from being loaded.
    EXPECT_TRUE((*Host)->GetCtnServerInfo().DisableHorns);
}
