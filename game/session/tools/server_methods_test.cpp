/*
 * Calls the methods as a tool would, then checks the answer, the state of the server and what
 * joined players see of it. `ServerTools` gives the host files, packs and an application, while
 * `LadderServer` connects it to a master server that runs in the test and gives prepared answers.
 * Changes travel to other machines only while frames run, so `Run` or `Frame` stands between a
 * call and a check on a player. Forced skins and transfer settings are global, so tests that
 * change them must set them back.
 */
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/session/messages/playground_form.h"
#include "game/session/mode_script/score.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/pack_mask.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/server_lists.h"
#include "game/session/server_log.h"
#include "game/session/tools/ladder_match.h"
#include "game/session/tools/server_methods.h"
#include "game/session/tools/server_settings.h"
#include "platform/web.h"
#include "scene/vehicles/visuals/vehicle_vis.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"
#include "tests/game_tools.h"
#include "tests/installation.h"
#include "tests/master_server_stand_in.h"
#include "tests/net_players.h"

namespace {

// A server with files and an application. Without an application, tools cannot force mods and music upon the players.
class ServerTools : public CGameToolsTest {
protected:
    ServerTools()
    {
        // `Host` is dereferenced once for the machine and twice for its session. `Host->Do` is
        // thus a call on the machine, and `(*Host)->App` a member of the session.
        Host->Do([&] { App->SetConfig(Config.Get()); });
        (*Host)->App = App.Get();
        App->NetworkGameServices = &**Host;
        (*Host)->PackManager = &Packs;
        RegisterToolMethods(**Host); // called again, because `App` has begun a new table of methods
    }
    ~ServerTools() override
    {
        // Forced skins live in a global object that outlasts the host, so they would reach into
        // the next test.
        g_PlayerServices.SkinRemaps.clear();
        g_PlayerServices.RandomForcedSkins.clear();
    }
    // calls a method with all rights
    CFastString CallAll(const char* method, std::initializer_list<CFastString> values = {})
    {
        // The last argument is the version of the interface that the tool asks for. With 2,
        // answers include the members that version 0 leaves out.
        return Call(method, values, kRpcSuperAdmin, 2);
    }
    const CGameCtnNetServerInfo& GetServer() const { return (*Host)->GetCtnServerInfo(); }
    static size_t CountMembers(const CFastString& answer)
    {
        size_t count = 0;
        // Stepping one letter past a match is enough to find the next one. Members of nested
        // structs are counted too.
        for (size_t at = 0; (at = answer.find("<member>", at)) != answer.npos; ++at) ++count;
        return count;
    }
    std::string ReadLog() const
    {
        // Takes the first entry of the folder, so it relies on there being a single log. If the
        // folder is missing, the iterator throws and the test fails.
        const std::filesystem::directory_iterator log(Files.Disk.Host / "user/Logs");
        return Files.Disk.Read("user/Logs/" + log->path().filename().string());
    }

    CInstallation Files;
    CSystemPackManager Packs;
    // Kept as a member so that a test can change a setting after the application has received it.
    const CMwNodRef<CSystemConfig> Config = new CSystemConfig;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
};

} // namespace

TEST_F(ServerTools, KeepSettingsWithinTheirLimits)
{
    // The cases run in order on the same server. What the checks below find is therefore the last
    // accepted value, which the refused ones after it must not have touched.
    const struct {
        const char* Method;
        CFastString Value;
        const char* Refusal; // the error that the server answers; null if the server accepts the value
    } cases[] = {
        { "SetMaxPlayers", Int(0), "There must be at least one player." },
        { "SetMaxPlayers", Int(300), nullptr },
        { "SetMaxSpectators", Int(0), nullptr },
        { "SetHideServer", Int(2), nullptr },
        { "SetHideServer", Int(-1), "Unknown hideserver value" },
        { "SetHideServer", Int(3), "Unknown hideserver value" },
        { "SetClientInputsMaxLatency", Int(0), nullptr },
        { "SetClientInputsMaxLatency", Int(-1), nullptr },
        { "SetClientInputsMaxLatency", Int(500), nullptr },
        { "SetClientInputsMaxLatency", Int(-2), "MaxLatency must be lower than 500ms." },
        { "SetClientInputsMaxLatency", Int(501), "MaxLatency must be lower than 500ms." },
        { "SetRefereeMode", Int(2), "Unknown mode" },
        { "SetVehicleNetQuality", Int(2), "Vehicle NetQuality unknown." },
        { "SetLadderMode", Int(5), nullptr }, // ignored, because there is no master server
        { "SetServerName", Int(5), "<fault>" },
    };
    for (const auto& [method, value, refusal] : cases)
        EXPECT_TRUE(Has(CallAll(method, { value }), refusal ? refusal : kAnswersTrue)) << method << value;
    // 300 is accepted but lowered to 255, unlike 0, which is refused.
    EXPECT_EQ(GetServer().NextMaxPlayerCount, 255u);
    // The new limit waits in `NextMaxPlayerCount`, while the one in force is still 8.
    EXPECT_EQ(GetServer().Places.MaxPlayers, 8u);
    EXPECT_EQ(GetServer().NextMaxSpectatorCount, 0u);
    EXPECT_EQ(GetServer().HideServer, 2u);
    // 500 was the last value within the limits; -2 and 501 came later and left it alone.
    EXPECT_EQ(GetServer().ClientInputsMaxLatency, 500);
    EXPECT_EQ(GetServer().NextLadderMode, CGameCtnNetServerInfo::ELadderMode::Forced);

    (*Host)->Lists->Guests.Add("eve");
    // The same call was refused above. With a guest on the list, a server without places for
    // players is allowed.
    EXPECT_TRUE(Has(CallAll("SetMaxPlayers", { Int(0) }), kAnswersTrue));
    EXPECT_EQ(GetServer().NextMaxPlayerCount, 0u);
    (*Host)->Settings.AllowsSpectatorRelays = true;
    EXPECT_TRUE(Has(CallAll("SetMaxPlayers", { Int(0) }), kAnswersTrue));
    // Once spectator relays are allowed, 0 players is still accepted, but a single one is refused.
    EXPECT_TRUE(Has(CallAll("SetMaxPlayers", { Int(1) }), "AllowSpectatorRelays is activated."));

    CFastString longName;
    for (int i = 0; i < 40; ++i) longName += "é";
    CallAll("SetServerName", { longName });
    // The 40 letters take 80 bytes in UTF-8. The name is cut to 37 letters, or 74 bytes, and the
    // cut does not split a letter.
    EXPECT_EQ(GetServer().ServerName, CFastStringInt(37, u'é'));
}

TEST_F(ServerTools, TellPasswordsToAdministrators)
{
    const auto ask = [&](ERpcLevel level) { return Call("GetServerPassword", {}, level); };
    EXPECT_TRUE(Has(ask(kRpcUser), "No password"));
    CallAll("SetServerPassword", { "sesame" });
    EXPECT_TRUE(Has(ask(kRpcAdmin), ">sesame<"));
    // A user learns that there is a password, but not which one.
    EXPECT_TRUE(Has(ask(kRpcUser), ">Password required<"));
    EXPECT_TRUE((*Host)->ServerInfo->IsPrivate());
    // The struct with all options is a second way to the password, so it must hide it from users
    // as well.
    EXPECT_FALSE(Has(Call("GetServerOptions", {}, kRpcUser), "sesame"));
}

TEST_F(ServerTools, SetServerOptionsAcceptsTheAnswerOfGetServerOptions)
{
    const auto get = [&](std::initializer_list<CFastString> values, u32 version) {
        return Call("GetServerOptions", values, kRpcAdmin, version);
    };
    const CFastString answer = get({}, 2);
    // The number of members depends on the version and on the optional argument: version 0 gives
    // 19 without an argument and 27 with 1. With 7 it gives as many as version 2 does.
    EXPECT_EQ(CountMembers(get({}, 0)), 19u) << "what is new is for later versions";
    EXPECT_EQ(CountMembers(get({ Int(1) }, 0)), 27u) << "what is new is for later versions";
    EXPECT_EQ(CountMembers(get({ Int(7) }, 0)), CountMembers(answer));

    const size_t start = answer.find("<struct>"), end = answer.find("</struct>");
    // The closing tag has 9 letters, so `end + 9` includes it. The cut text is a whole struct that
    // can be sent back as an argument.
    CFastString options = answer.substr(start, end + 9 - start);
    EXPECT_TRUE(Has(Call("SetServerOptions", { options }), kAnswersTrue));
    // The text searched for must match the server's answer exactly, including the line break
    // between name and value.
    Replace(options, "<name>Name</name>\r\n<value><string></string>", "<name>Name</name><value><string>New</string>");
    const size_t places = options.find("<i4>", options.find("<name>NextMaxSpectators<"));
    // Replaces from the tag up to just before the next slash: `<i4>8</i4>` becomes `<i4>3</i4>`,
    // however many digits the old number had.
    options.replace(places, options.find('/', places) - places, "<i4>3<");
    EXPECT_TRUE(Has(Call("SetServerOptions", { options }), "Permission denied, could not change MaxSpectators"));
    // The refusal concerns the number of spectators alone. The new name from the same struct has
    // been applied, while the count is still 8.
    EXPECT_EQ(GetServer().ServerName, u"New");
    EXPECT_EQ(GetServer().NextMaxSpectatorCount, 8u);
    EXPECT_TRUE(Has(Call("SetServerOptions", { options }, kRpcSuperAdmin), kAnswersTrue));
    EXPECT_EQ(GetServer().NextMaxSpectatorCount, 3u);
    // A struct that lacks the other options is a fault as a whole, so even the name it contains is
    // not taken.
    EXPECT_TRUE(Has(Call("SetServerOptions", { Struct({ { "Name", "x" } }) }), "<fault>"));
    EXPECT_EQ(GetServer().ServerName, u"New");
}

TEST_F(ServerTools, RefuseArgumentsOfAWrongType)
{
    // Gathers the methods from the tables and from the list of options, so a new entry in one of
    // them is tested without a change here.
    std::vector<SToolMethod> all;
    for (const auto methods : { GetServerMethods(), GetServerOptionsStructMethods(), GetForcedContentMethods(),
                                GetReplayMethods(), GetModeScriptMethods() })
        all.insert(all.end(), methods.begin(), methods.end());
    for (const SServerOption& option : ListServerOptions())
        for (const SToolMethod& method : { option.SetMethod, option.GetMethod })
            if (method.Name) all.push_back(method);
    const auto call = [&](const SToolMethod& method, std::initializer_list<CFastString> values) {
        // Methods marked with `kFirstVersion` are asked for with version 0, the others with
        // version 2.
        return Call(method.Name, values, kRpcSuperAdmin, method.Versions == kFirstVersion ? 0 : 2);
    };
    // Options, forced skins and warm-up together show whether a refused call has changed
    // something.
    const auto getState = [&] {
        return CallAll("GetServerOptions") + CallAll("GetForcedSkins") + CallAll("GetWarmUp");
    };
    // A date is well-formed XML-RPC, yet no signature has a place for it. The refusal thus comes
    // from the check of types and not from the parser.
    const CFastString state = getState(), noMethodTakes = "<dateTime.iso8601>20200101T00:00:00</dateTime.iso8601>";
    for (const SToolMethod& method : all) {
        // Nothing after the colon means no arguments. `GetServerOptions` is left out because it
        // also answers without its argument.
        const bool takesValues =
            !std::string_view(method.Signature).ends_with(':') && method.Name != std::string_view("GetServerOptions");
        const CFastString answer = call(method, { noMethodTakes });
        if (takesValues) EXPECT_TRUE(Has(answer, "<fault>") && !Has(answer, "-1000")) << method.Name << answer;
    }
    EXPECT_EQ(getState(), state);

    // Takes the server info away, as in a session that has none. Methods that take values are
    // called without them here, yet must report the missing server, so this is checked before the
    // arguments are read.
    const auto server = std::exchange((*Host)->ServerInfo, {});
    for (const SToolMethod& method : all) {
        // Relies on the names: methods that end in "Directory" are those that must work without a
        // server.
        const bool isAboutFiles = std::string_view(method.Name).ends_with("Directory");
        EXPECT_EQ(Has(call(method, {}), "Internal server error."), !isAboutFiles) << method.Name;
    }
    (*Host)->ServerInfo = server;
}

TEST_F(ServerTools, ConvertPackMasksToNamesAndBack)
{
    // 0x41 and 0x300 both give "Halvory", so a name does not lead back to one certain mask.
    const std::pair<u32, const char*> names[] = {
        { 0, "Brevik" }, { 0x40, "Arvenna" }, { 0x41, "Halvory" }, { 0x300, "Halvory" }
    };
    for (const auto& [mask, name] : names) EXPECT_STREQ(PackMaskNameFromMask({ mask }), name);
    EXPECT_EQ(PackMaskFromName("0x48")[0], 0x48u);
    // Names are found regardless of capital letters, and a text such as "0x48" is read as the mask
    // itself.
    EXPECT_EQ(PackMaskFromName("velkan")[0], 0x100u);
}

TEST_F(ServerTools, ForceModsAndMusicUponMaps)
{
    CNetMachine<>& bob = Join("bob");
    const CMwNodRef<CGameCtnApp> appOfBob = new CGameCtnApp;
    bob->App = appOfBob.Get();
    // The application made for Bob has begun a new table of methods, so those of the host must be
    // registered once more.
    RegisterToolMethods(**Host);
    const auto mod = [](const char* environment, const char* url) {
        return Struct({ { "Env", environment }, { "Url", url } });
    };
    const auto set = [&](std::initializer_list<CFastString> mods) {
        return CallAll("SetForcedMods", { Bool(true), Array(mods) });
    };
    const char* const url = "http://a.example/a.zip";
    EXPECT_TRUE(Has(set({ mod("Orvast", url), mod("Fenlow", url) }), kAnswersTrue));
    // One bad entry refuses the whole list, even when valid ones precede it. The two mods of the
    // first call must remain.
    EXPECT_TRUE(Has(set({ mod("Mostel", url), mod("Mostel", url), mod("", url) }), "Invalid environment."));
    EXPECT_TRUE(Has(set({ mod("Mostel", url), mod("Mostel", url), mod("Mostel", "a.zip") }), "Invalid url."));
    EXPECT_TRUE(Has(set({ mod("Mostel", url), mod("Mostel", url), Int(5) }), "<fault>"));
    ASSERT_EQ((*Host)->GetMapOverrides()->Mods.size(), 2u);
    const CFastString told = CallAll("GetForcedMods");
    EXPECT_TRUE(Has(told, "Orvast") && Has(told, "Fenlow") && Has(told, url) && Has(told, kAnswersTrue)) << told;
    // Bob receives the mods by message, which takes some frames.
    Run(20);
    ASSERT_TRUE(bob->GetMapOverrides());
    EXPECT_EQ(bob->GetMapOverrides()->Mods.size(), 2u);
    set({});
    Run(20);
    // An empty list must be sent too, or Bob would keep the old mods.
    EXPECT_TRUE(bob->GetMapOverrides()->Mods.empty());

    Files.Disk.Write("user/Media/Sounds/a.ogg", "x");
    Files.Disk.Write("user/Config/a.Profile.Kvz", "x");
    // These files exist, so the refusals below are due to where they lie. Only "b.ogg" is refused
    // because it is missing.
    Files.Disk.Write("user/Config/a.ogg", "x");
    const auto play = [&](const char* file) { return CallAll("SetForcedMusic", { Bool(true), file }); };
    EXPECT_TRUE(Has(play("Media/Sounds/a.ogg"), kAnswersTrue));
    // The third name begins in the allowed folder and leaves it through "..", so comparing the
    // start of the path would not be enough.
    for (const char* file : { "Config/a.Profile.Kvz", "Config/a.ogg", "Media/../Config/a.ogg", "Media/Sounds/b.ogg" })
        EXPECT_TRUE(Has(play(file), "Invalid url or file.")) << file;
    // The tool wrote slashes, but the server answers with the backslashes of its own paths.
    EXPECT_TRUE(Has(CallAll("GetForcedMusic"), "Media\\Sounds\\a.ogg"));
    EXPECT_TRUE(Has(play("http://192.168.1.10/song.ogg"), kAnswersTrue));
    EXPECT_TRUE((*Host)->GetMapOverrides()->Music->MayUrlBeInPrivateNetwork)
        << "the server's owner may name what lies in the own network";
    EXPECT_TRUE(Has(play(""), kAnswersTrue));
    EXPECT_FALSE((*Host)->GetMapOverrides()->Music);
    // An empty name takes the forced music away, but the music of the maps stays replaced.
    EXPECT_TRUE((*Host)->GetMapOverrides()->IsMapMusicReplaced);
    // Bob's machine belongs to the fixture and outlives `appOfBob`, so it must not keep the
    // pointer.
    bob->App = nullptr;
}

TEST_F(ServerTools, RefuseTooManyModsAndTooLongUrls)
{
    // Writes the array by hand, because `Array` is given lists whose length is fixed in the code,
    // and here the number of mods varies.
    const auto force = [&](size_t length, int mods) {
        CFastString all = "<array><data>";
        for (int i = 0; i < mods; ++i)
            all += "<value>" +
                   Struct({ { "Env", "Orvast" }, { "Url", "http://a.example/" + CFastString(length, 'a') } }) +
                   "</value>";
        return CallAll("SetForcedMods", { Bool(true), all + "</data></array>" });
    };
    // The address before the filling has 17 letters, so this URL has 417 and passes, while the
    // next one has 617 and is too long.
    EXPECT_TRUE(Has(force(400, 16), kAnswersTrue));
    EXPECT_TRUE(Has(force(600, 1), "Invalid url."));
    EXPECT_TRUE(Has(force(400, 17), "Too many mods."));
    // Neither refused call has shortened or extended the list of 16.
    EXPECT_EQ((*Host)->GetMapOverrides()->Mods.size(), 16u);
    EXPECT_TRUE(Has(CallAll("SetForcedMusic", { Bool(true), "http://a.example/" + CFastString(600, 'a') }),
                    "Invalid url or file."));
}

TEST_F(ServerTools, ForceSkinsUponPlayers)
{
    // A SHA-256 checksum has 32 bytes, which makes 64 hexadecimal digits.
    const CFastString checksum(64, 'a');
    const auto skin = [](const CFastString& orig, const CFastString& name, const CFastString& sum) {
        return Struct({ { "Orig", orig }, { "Name", name }, { "Checksum", sum }, { "Url", "" } });
    };
    const auto set = [&](std::initializer_list<CFastString> skins) {
        return CallAll("SetForcedSkins", { Array(skins) });
    };
    EXPECT_TRUE(
        Has(set({ skin("*", "", ""), skin("old.zip", "", ""), skin("*", "Skins\\new.zip", checksum) }), kAnswersTrue));
    // The bad checksum comes last, after two entries that would be accepted. The skins of the call
    // before must stay as they were.
    EXPECT_TRUE(Has(set({ skin("x", "", ""), skin("y", "", ""), skin("z", "", "12") }), "Invalid checksum."));
    ASSERT_EQ(g_PlayerServices.SkinRemaps.size(), 1u);
    EXPECT_EQ(g_PlayerServices.SkinRemaps[0].Name, u"old.zip");
    // An entry with a player's skin but no new name is kept, with no skin to put in its place.
    EXPECT_FALSE(g_PlayerServices.SkinRemaps[0].Skin);
    // Entries for "*" go to a list of their own. The one without a name adds nothing, so just
    // "new.zip" is there.
    ASSERT_EQ(g_PlayerServices.RandomForcedSkins.size(), 1u);
    const CFastString told = CallAll("GetForcedSkins");
    EXPECT_TRUE(Has(told, "old.zip") && Has(told, "new.zip")) << told;
}

// Skins that a tool names while downloads are off come as soon as downloads are on.
using ForcedSkins = CGameToolsTest;
TEST_F(ForcedSkins, WaitUntilDownloadsAreOn)
{
    // This test makes its own two machines, each with its own files, so that one can have a skin
    // that the other lacks.
    Host.reset();
    g_NetTransferParams.ConnectJitter = g_NetTransferParams.ActivationDelay = 0;
    // Short waits keep the number of frames small.
    g_NetTransferParams.SourceSettleTime = g_NetTransferParams.UploadSettleTime = 100;
    {
        // `host` is made last, because tools control the session that was made last
        SNetPlayer<> ada("ada", 3), host("host", 2);
        const std::string content(5000, 'x');
        const SSha256 checksum = ComputeSha256(content);
        ada.Files.Disk.Write("user/Skins/a.zip", content);
        // Asking for the description makes Ada's pack manager know the file, so that she can offer
        // it. The host has neither file nor description.
        ada.Packs->GetPackDescForFid(*ada.Files->GetFidByPath(u":user:\\Skins\\a.zip"));
        host.Machine.Host();
        ada.Do([&] { ada.Machine.Join(host.Machine); });
        const auto call = [&](const char* method, const CFastString& value) {
            return host.Do([&] { return Call(method, { value }, kRpcSuperAdmin); });
        };
        const auto isHere = [&] {
            const CSystemPackDesc* const pack = host.Packs->FindPackDescByChecksum(checksum);
            // A pack can be known before its content has arrived, so finding the description is
            // not enough.
            return pack && pack->IsReady();
        };
        const auto run = [&](int frames) {
            // Stops as soon as the skin has arrived, so the number of frames is an upper limit and
            // a long one costs little.
            for (int i = 0; i < frames && !isHere(); ++i)
                for (SNetPlayer<>* player : { &host, &ada }) player->Frame(20);
            return isHere();
        };
        run(50);
        EXPECT_TRUE(Has(call("EnableP2PDownload", Bool(false)), kAnswersTrue));
        const CFastString skin = Struct({ { "Orig", "*" },
                                          { "Name", "Skins\\a.zip" },
                                          { "Checksum", CSystemPackDesc::ChecksumToText(checksum) },
                                          { "Url", "" } });
        EXPECT_TRUE(Has(call("SetForcedSkins", Array({ skin })), kAnswersTrue));
        // The call was accepted, but 1000 frames without downloads must bring nothing.
        EXPECT_FALSE(run(1000));
        EXPECT_TRUE(Has(call("EnableP2PDownload", Bool(true)), kAnswersTrue));
        // The skins are not named again. Switching downloads on must be enough to fetch what was
        // asked for earlier.
        EXPECT_TRUE(run(10000));
        // This fixture does not clear the list as `ServerTools` does, so it is done here, while
        // both players still exist.
        g_PlayerServices.RandomForcedSkins.clear();
    }
    // Back to the defaults, for the tests that follow in the same process.
    g_NetTransferParams = {};
}

namespace {

// A playground that does nothing but hand out its replay. Tests fill `Replay` before they put the
// playground into the session.
struct CPlayground final : SGameNetPlayground {
    void ShowLine(const CFastStringInt&) override {}
    void ShowVote(const CFastStringInt&, bool) override {}
    void FollowPlayer(u8, u16) override {}
    u8 GetFollowedPlayer() const override { return 255; }
    CMwNodRef<CGameCtnReplayRecord> GetReplay(bool) override { return Replay; }
    const CMwNodRef<CGameCtnReplayRecord> Replay = new CGameCtnReplayRecord;
};

} // namespace

// Nobody asks for the replay of each round, and nobody deletes them. So they do not fill the disk.
TEST_F(ServerTools, RoundsAreNotSavedOnAFullDisk)
{
    CPlayground playground;
    playground.Replay->SetChallenge(CMwNodRef<CGameCtnChallenge>(new CGameCtnChallenge).Get());
    // A ghost with a finished race gives the replay something worth saving, so that the full disk
    // is the reason it is not saved.
    playground.Replay->CreatePlayerGhost(nullptr, {}).Result.RaceTime = 1000;
    (*Host)->NetPlayground = &playground;
    // The end of a round has no tool to answer, so the log is where the refusal can be seen.
    Host->Do([&] { OpenServerLog(**Host); });
    const std::filesystem::path user = Files.Disk.Host / "user";
    std::filesystem::remove_all(user / "Replays");
    // On Linux, `/proc` reports no free space, so the test need not fill a real disk.
    std::filesystem::create_directory_symlink("/proc", user / "Replays"); // there is never any room
    Host->Do([&] { (*Host)->OnRoundEnded(); });
    (*Host)->NetPlayground = nullptr;
    EXPECT_TRUE(Has(ReadLog(), "The replay is not saved, because the disk has less than 200 MB left.")) << ReadLog();
}

// Owners delete logs to make room on the disk, even today's.
TEST_F(ServerTools, ADeletedLogBeginsAnew)
{
    Host->Do([&] { OpenServerLog(**Host); });
    // The second pass begins without a folder, so logging must create the folder and the file
    // again instead of writing into the deleted one.
    for (const char* const line : { "first", "second" }) {
        Host->Do([&] { LogServerLine(**Host, {}, line); });
        EXPECT_TRUE(Has(ReadLog(), line));
        std::filesystem::remove_all(Files.Disk.Host / "user/Logs");
    }
    // A file with the name of the folder keeps the folder from being created. The line "third" may
    // get lost, but the log must recover once the file is gone.
    Files.Disk.Write("user/Logs", "no folder"); // as if the disk failed for a moment
    Host->Do([&] { LogServerLine(**Host, {}, "third"); });
    std::filesystem::remove(Files.Disk.Host / "user/Logs");
    Host->Do([&] { LogServerLine(**Host, {}, "fourth"); });
    EXPECT_TRUE(Has(ReadLog(), "fourth"));
}

TEST_F(ServerTools, ReplaysStayBelowTheirFolder)
{
    CPlayground playground;
    const CMwNodRef<CGameCtnChallenge> map(new CGameCtnChallenge);
    map->MapName = u"Hill";
    playground.Replay->SetChallenge(map.Get());
    CGameCtnGhost& ghost = playground.Replay->CreatePlayerGhost(nullptr, {});
    ghost.Result.RaceTime = 1000;
    // The skin has to lie in the cache, which the server may empty, because the test ends with the
    // question of which skins must stay there.
    Packs.SetCacheFolder(&Files->GetUserFolder()->GetOrCreateFolderByPath(u"Cache\\"), 1 << 20);
    const SSha256 checksum = ComputeSha256("of a guest");
    const CFastStringInt skin = u"Cache\\" + CSystemPackManager::MakeCacheFileName(u"Car.zip", checksum);
    CSystemFid* const skinFile = Files->GetUserFolder()->GetOrCreateFidByPath(skin);
    ASSERT_TRUE(skinFile->WriteContent("of a guest"));
    ghost.Driver.SetSkin(&Packs.FindOrCreatePackDesc(checksum, u"Car.zip", skinFile));
    (*Host)->NetPlayground = &playground;
    const auto save = [&](const char* name) { return Call("SaveCurrentReplay", { name }); };
    // The server's name becomes a folder. The color code `$f00` is dropped from it, so the replay
    // is expected in "My server".
    CallAll("SetServerName", { "My $f00server" });
    // Three ways out of the folder: steps upwards, an absolute path and a drive letter.
    for (const char* name : { "..\\..\\Config\\x", "/tmp/x", "C:\\x" })
        EXPECT_TRUE(Has(save(name), "Could not save file.")) << name;
    // Searches the whole disk of the test and not just the folder of replays, so a file that ended
    // up elsewhere is found as well.
    const auto count = [&](const char* ending) {
        const auto isIt = [=](const auto& file) { return file.path().string().ends_with(ending); };
        return std::ranges::count_if(std::filesystem::recursive_directory_iterator(Files.Disk.Host), isIt);
    };
    EXPECT_EQ(count(".Replay.Kvz"), 0);
    EXPECT_TRUE(Has(save("best"), kAnswersTrue));
    EXPECT_NE(Files.Disk.Read("user/Replays/My server/Autosaves/best.Replay.Kvz"), "");
    Host->Do([&] { (*Host)->OnRoundEnded(); });
    // One replay was asked for by the tool, the other was saved at the end of the round.
    EXPECT_EQ(count(".Replay.Kvz"), 2) << "each round is kept";
    EXPECT_EQ(count(".bin"), 2) << "both tell whose skins they show";
    const auto isSkinKept = [&] {
        // With a limit of 1 byte, trimming must remove the skin unless something holds on to it.
        // Whether the file still exists therefore tells if it is in use.
        Packs.SetCacheMaxBytes(1);
        Packs.TrimCache();
        return skinFile->Exists();
    };
    EXPECT_TRUE(isSkinKept());
    // Deletes the replay that the tool asked for. The one saved by itself does not keep the skin
    // in the cache.
    std::filesystem::remove(Files.Disk.Host / "user/Replays/My server/Autosaves/best.Replay.Kvz");
    EXPECT_FALSE(isSkinKept()) << "nobody has asked for the other one";
    (*Host)->NetPlayground = nullptr;
    EXPECT_TRUE(Has(Call("SaveCurrentReplay", { "" }), "No replay to save"));
    // Asking for a certain player is refused before the search for a replay; with an empty login
    // the call gets as far as that search.
    EXPECT_TRUE(Has(Call("SaveBestGhostsReplay", { "bob", "" }), "Not Supported."));
    EXPECT_TRUE(Has(Call("SaveBestGhostsReplay", { "", "" }), "No replay to save"));
    EXPECT_TRUE(Has(Call("IsAutoSaveReplaysEnabled"), kAnswersTrue));
    Config->DisableReplayRecording = true;
    EXPECT_FALSE(Has(Call("IsAutoSaveReplaysEnabled"), kAnswersTrue));
}

TEST(LadderMatch, RanksItsPlayers)
{
    CGameLadderMatch::FScores scores;
    std::vector<CMwNodRef<CGamePlayerInfo>> players;
    // Covers both ends of the range, a tie and 0. As a signed number, 0x80000000 is -2147483648,
    // the lowest value there is.
    for (const s32 value : { 10, 0, s32(0x80000000), 0x7FFFFFFF, 10 }) {
        // The login is the value itself, so the expected text shows at once who got which rank.
        players.emplace_back(new CGamePlayerInfo)->SetLogin(std::to_string(value));
        scores.emplace_back(new CGamePlaygroundScore)->User = players.back().Get();
        scores.back()->LadderRankSortValue = value;
    }
    CFastString ranks;
    for (const auto& result : RankLadderScores(scores)) ranks += result.Login + '=' + std::to_string(result.Rank) + ' ';
    // The lowest value wins. Both players with 10 share rank 2, and the next one gets 3 and not 4.
    // The value 0 comes last with rank 0, even though it is lower than 10.
    EXPECT_EQ(ranks, "-2147483648=1 10=2 10=2 2147483647=3 0=0 ");
}

namespace {

class LadderServer : public CGameToolsTest {
protected:
    LadderServer()
    {
        // Replaces the host of the base class, so pointers to the master server must be taken
        // after this line.
        Host.emplace("host", true).Host();
        CGameMasterServer& master = *(*Host)->MasterServer;
        // Both ports lead to the same local web server, so secure and plain requests arrive at one
        // place.
        master.ServerNonSecurePort = master.ServerSecurePort = Server.Web.Port;
        master.SetServer("127.0.0.1", "/online_game");
        master.IsEnabled = master.IsConnected = master.IsPlayingOnline = master.MayHostLadderMatches = true;
        Host->Game.MasterServer = &master;
        // Empty answers are enough to count as success; tests that need points put their own in
        // place.
        Server.Answers["NewOpenMatch"] = Server.Answers["NewAddResults"] = "<c/>";
        (*Host)->MapFile->Map = new CGameCtnChallenge;
    }
    // Resumes a routine until it ends, with web transfers and a frame in between, because it waits
    // for answers of the master server. Returns name and body of the first request, or an empty
    // text if none was sent. After 5000 rounds it gives up, so a routine that hangs makes the
    // check fail instead of blocking the test.
    std::string Tell(CMwRoutine told)
    {
        for (int i = 0; i < 5000 && Host->Do([&] { return told.Resume(); }); ++i) {
            PerformWebTransfers(1);
            Run(1);
        }
        const auto asked = Server.TakeRequests();
        return asked.empty() ? "" : asked[0].Name + asked[0].Body;
    }

    CStandInMasterServer Server;
};

} // namespace

TEST_F(LadderServer, SendsTheResultsOfItsMatch)
{
    CGameLadderMatch match(**Host);
    const CMwNodRef<CGamePlaygroundScore> ofBob(new CGamePlaygroundScore), ofEve(new CGamePlaygroundScore);
    ofBob->User = static_cast<CGamePlayerInfo*>(&AddPlayer("bob", 1));
    ofEve->User = static_cast<CGamePlayerInfo*>(&AddPlayer("eve", 2));
    const auto play = [&] {
        CMwRoutine opening = Host->Do([&] { return match.Open(); });
        // adds the scores after the call of Open, but before the master server has opened the match
        for (const auto& score : { ofBob, ofEve, ofBob }) Host->Do([&] { match.Add(*score); });
        // The value is set after `Add`, as in a real match, where results are known at the end.
        // The match has to read it from the score when it sends.
        ofBob->LadderRankSortValue = 5;
        return opening;
    };
    EXPECT_TRUE(Tell(play()).starts_with("NewOpenMatch"));
    match.Exclude(*ofEve->User);
    Host->Do([&] { match.Add(*ofEve); }); // Eve was kicked out of this match, so she is not added again
    const std::string results = Tell(Host->Do([&] { return match.SendResults(); }));
    EXPECT_NE(results.find("<l>bob</l><i>1</i><k>1</k>"), results.npos) << results;
    EXPECT_EQ(results.find("eve"), results.npos);
    // Sending the results ends the registration, so the score is free for another match.
    EXPECT_FALSE(ofBob->IsRegisteredForLadderMatch);
    // The results have gone out, so sending again must not make a second request.
    EXPECT_EQ(Tell(Host->Do([&] { return match.SendResults(); })), "");

    (*Host)->GetCtnServerInfo().NextLadderMode = CGameCtnNetServerInfo::ELadderMode::NoLadder;
    // Without a ladder, opening the match must not bother the master server at all.
    EXPECT_EQ(Tell(play()), "");
}

TEST_F(LadderServer, TellsAllPlayersTheirNewPoints)
{
    CNetMachine<> bob("bob");
    (*Host)->MasterServer->IsConnected = false; // lets a player join who has no account
    bob.Join(*Host);
    const auto getPoints = [](const CNetMachine<>& machine) {
        // Each machine has its own copy of Bob's data, so it is looked up by login on the machine
        // in question.
        const auto* const player = static_cast<CGamePlayerInfo*>(FindPlayerInfoByLogin(*machine, "bob"));
        const SPlayerLadderInfo& ladder = player->Ladder;
        return Format("%.2f %+.2f %u %u %u", ladder.LadderScore, ladder.LadderLastPoints, ladder.LadderWins,
                      ladder.LadderDraws, ladder.LadderLosses);
    };
    const auto run = [&](int frames) {
        while (frames--) Run(1), bob.Frame();
    };
    run(60);
    auto* const player = static_cast<CGamePlayerInfo*>(FindPlayerInfoByLogin(**Host, "bob"));
    ASSERT_TRUE(player) << ToUtf8(bob->ErrorText);
    (*Host)->MasterServer->IsConnected = true;
    // Sets the old points on both sides, so that each can be expected to show the same difference
    // afterwards.
    player->Ladder.LadderScore = static_cast<CGamePlayerInfo&>(*bob->LocalPlayer).Ladder.LadderScore = 100;
    CGameLadderMatch match(**Host);
    Tell(Host->Do([&] { return match.Open(); }));
    const CMwNodRef<CGamePlaygroundScore> score(new CGamePlaygroundScore);
    score->User = player;
    Host->Do([&] { match.Add(*score); });
    score->LadderRankSortValue = 5;
    // The answer also names a player who is not on the server. That entry must not disturb Bob's.
    Server.Answers["NewAddResults"] = "<c><r><i><l>bob</l><v>112.5</v></i><i><l>nobody</l><v>7</v></i></r></c>";
    Tell(Host->Do([&] { return match.SendResults(); }));
    run(60);
    // 112.5 points after 100 make a gain of 12.5. Bob is the only one with a result, so he has one
    // win.
    for (const CNetMachine<>* machine : { &*Host, &bob }) EXPECT_EQ(getPoints(*machine), "112.50 +12.50 1 0 0");
}

// A player with the value 0 has not finished.
TEST_F(LadderServer, TellsWhoHasWonDrawnOrLost)
{
    std::vector<CGamePlayerInfo*> players;
    std::string points;
    for (const char* const name : { "ann", "bob", "cid" }) {
        players.push_back(static_cast<CGamePlayerInfo*>(&AddPlayer(name, u8(players.size() + 1))));
        points += std::string("<i><l>") + name + "</l><v>1</v></i>";
    }
    Server.Answers["NewAddResults"] = "<c><r>" + points + "</r></c>";
    // Lower values are better. With 5, 6, 6 the first player wins and the others lose, although
    // they are level with each other. With 5, 5, 0 the first two draw, but in team mode both win;
    // the third loses either way. If nobody finishes, nothing is counted.
    const struct {
        s32 Values[3];
        bool IsTeamMode;
        const char* Counts; // of each player: wins, draws and losses
    } cases[] = {
        { { 5, 6, 6 }, false, "100 001 001 " }, { { 5, 5, 5 }, false, "010 010 010 " },
        { { 5, 5, 0 }, false, "010 010 001 " }, { { 5, 5, 0 }, true, "100 100 001 " },
        { { 0, 0, 0 }, false, "000 000 000 " },
    };
    for (const auto& [values, isTeamMode, counts] : cases) {
        (*Host)->GetCtnServerInfo().IsTeamMode = isTeamMode;
        CGameLadderMatch match(**Host);
        Tell(Host->Do([&] { return match.Open(); }));
        std::vector<CMwNodRef<CGamePlaygroundScore>> scores;
        for (int i = 0; i < 3; ++i) {
            // Clears the counts of the case before, because the same players take part in all of
            // them.
            players[i]->Ladder = {};
            CGamePlaygroundScore& score = *scores.emplace_back(new CGamePlaygroundScore);
            score.User = players[i];
            Host->Do([&] { match.Add(score); });
            score.LadderRankSortValue = values[i];
        }
        Tell(Host->Do([&] { return match.SendResults(); }));
        Run(10);
        CFastString seen;
        for (const CGamePlayerInfo* const player : players)
            seen +=
                Format("%u%u%u ", player->Ladder.LadderWins, player->Ladder.LadderDraws, player->Ladder.LadderLosses);
        EXPECT_EQ(seen, counts);
    }
}

// A server may send any number of ladder results. The profile keeps the last 100, but loses none of the player's wins.
TEST_F(LadderServer, ProfileKeepsTheLastHundredLadderResults)
{
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    Host->Game.Profile = profile.Get();
    CGameNetFormPlayground form(CGameNetFormPlayground::LadderResults);
    // Six times as many results as the profile keeps, each with one win and with its number as
    // points, so that one can tell which were kept.
    for (int i = 1; i <= 600; ++i)
        form.Results.push_back({ .Points = float(i), .WinsDrawsLosses = { 1, 0, 0 }, .Login = "host" });
    (*Host)->LocalPlayer->NetLevel = kPlayerState;
    Host->Do([&] { OnLadderResults(**Host, form); });
    EXPECT_EQ((*Host)->LocalPlayer->NetLevel, kPlayerScores) << "the others see the player's points";
    const auto& kept = profile->EnsureAccountSettings().LadderResults;
    ASSERT_EQ(kept.size(), 100u);
    // The newest result stands last, so the oldest ones were dropped.
    EXPECT_EQ(kept.back().Change, 600);
    u32 wins = 0;
    for (const auto& result : kept) wins += result.Wins;
    // 100 entries hold 600 wins: those of the dropped results must have been added to entries that
    // remain.
    EXPECT_EQ(wins, 600u);
    // The profile ends with this test, while the game belongs to the host.
    Host->Game.Profile = nullptr;
}

TEST_F(LadderServer, ComputesMinimumAverageAndMaximumLevel)
{
    const auto getLevels = [&] {
        const CGameCtnNetServerInfo& server = (*Host)->GetCtnServerInfo();
        Host->Do([&] { ComputeLadderLevels(**Host); });
        return std::array{ server.PlayersLevelMin, server.PlayersLevelAvg, server.PlayersLevelMax };
    };
    const auto setRank = [](CGameNetPlayerInfo& player, u32 rank, float points) {
        static_cast<CGamePlayerInfo&>(player).Ladder.LadderRank = rank;
        static_cast<CGamePlayerInfo&>(player).Ladder.LadderScore = points;
    };
    setRank(*(*Host)->LocalPlayer, 0, 5);
    // The host has 5 points but rank 0, and counts with a level of 0.
    EXPECT_EQ(getLevels(), (std::array{ 0.f, 0.f, 0.f }));
    setRank(AddPlayer("bob", 1), 3, 1000);
    setRank(AddPlayer("eve", 2), SPlayerLadderInfo::kUnknown, 7);
    // The host counts as 0 and Bob as 1000, so the average is 500. Eve's rank is unknown, so she
    // is left out; with her 7 points the average would be about 336.
    EXPECT_EQ(getLevels(), (std::array{ 0.f, 500.f, 1000.f }));
}

// In the menus, the host can type letters that tools do not get, such as emoji. The server keeps these letters when a
// tool sends the text back without them.
TEST_F(ServerTools, KeepEmojiWhenToolsSendOptionsBack)
{
    const CFastStringInt name = u"A \U0001F600 Club";
    (*Host)->GetCtnServerInfo().SetServerName(name);
    (*Host)->ServerInfo->SetPlayerPassword(ToUtf8(name));
    const CFastString answer = CallAll("GetServerOptions");
    const size_t start = answer.find("<struct>"), end = answer.find("</struct>");
    // Sends back exactly what the server told. The name in it has lost its emoji, so storing it as
    // it comes would change the name.
    EXPECT_TRUE(Has(CallAll("SetServerOptions", { answer.substr(start, end + 9 - start) }), kAnswersTrue));
    EXPECT_EQ(GetServer().ServerName, name);
    EXPECT_EQ(GetServer().GetPlayerPassword(), ToUtf8(name));
}

TEST_F(ServerTools, SwitchHornsOffForAll)
{
    CNetMachine<>& player = Join("ann");
    const auto isOff = [&] {
        // The switch is static and thus shared by all machines of the test. It is cleared first,
        // so that a true can only come from this player's frame, and cleared again afterwards for
        // the others.
        SVehicleVis::s_AreHornsOff = false;
        player.Frame();
        return std::exchange(SVehicleVis::s_AreHornsOff, false);
    };
    EXPECT_FALSE(isOff());
    EXPECT_TRUE(Has(Call("DisableHorns", { Bool(true) }), kAnswersTrue));
    // The player learns of the change from the server, which takes some frames.
    Run(50);
    EXPECT_TRUE(isOff());
    EXPECT_FALSE(player->GetCtnServerInfo().DisableHorns) << "on the player's own server they sound";
}

// Tools may send texts with any letters, which their libraries write as bytes or as numbers. The server accepts them
// all, but puts U+FFFD in the place of emoji.
TEST_F(ServerTools, ReplaceEmojiInTextsFromTools)
{
    // The same sign, U+1F3C1, written in three ways: as its four UTF-8 bytes, as a hexadecimal
    // reference and as a decimal one, since 0x1F3C1 is 127937.
    for (const char* name : { "Go \xF0\x9F\x8F\x81!", "Go &#x1F3C1;!", "Go &#127937;!" }) {
        // Sets another name first. Otherwise the result of the pass before would hide that a call
        // has changed nothing.
        Call("SetServerName", { "Hall" });
        EXPECT_TRUE(Has(Call("SetServerName", { name }), kAnswersTrue)) << name;
        EXPECT_EQ(GetServer().ServerName, u"Go \xFFFD!");
    }
}
