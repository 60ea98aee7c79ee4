/*
 * Loads short script texts into a mode, runs them with chosen times and compares what they log, or
 * what the session then holds, with the expected result. The fixture owns the engines, a host
 * machine and the mode under test. `Load` compiles a text, `Run` plays one frame of 10 ms, and
 * `Log` collects what was written. Tests with guests let further machines join the host and then
 * give frames to all of them, because messages need several frames to arrive.
 */
#include "core/engine.h"
#include "core/log.h"
#include "core/text/xml_tree.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/challenge_info.h"
#include "game/profile/profile.h"
#include "game/session/listener.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/mode_script/score.h"
#include "game/session/mode_script/xml_rpc.h"
#include "game/session/play/chat.h"
#include "game/session/play/players_ui.h"
#include "platform/web.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "script/traits/containers.h"
#include "tests/game_tools.h"
#include "tests/web_server.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace {

// A kind of game with barriers, where players wait for each other. A player has reached all barriers up to the number
// in PlaygroundAux.
class CTestMode : public CGamePlaygroundScript {
public:
    using CGamePlaygroundScript::CGamePlaygroundScript;
    bool HasReachedBarrier(const CGamePlayerInfo& player, u32 barrier) const override
    {
        return player.PlaygroundAux >= barrier;
    }
    // Counts the calls that `Restart` makes, so a test sees both the change to another script and
    // the new start after a runtime error.
    void OnMatchRestart() override { ++RestartCount; }

    u32 RestartCount = 0;
};

// The order of the members matters: `Mode` takes the session of `Host` in its constructor, so
// `Host` must be declared before it. Members are destroyed in reverse order, which makes `Engines`
// the last to go.
class ModeScript : public testing::Test {
protected:
    ModeScript() { Engines.RegisterEngine(std::make_unique<CScriptEngine>()); }
    // Runs before any member is destroyed, so the session lets go of the mode while both still
    // exist.
    ~ModeScript() override { Host->ModeScript = nullptr; }

    // Whether `errors` is given changes what a faulty text does. With it, `SetScript` returns
    // early and the former script stays. Without it, the former script is dropped and the mode
    // keeps `HasCompileError`.
    bool Load(const CFastString& text, CFastString* errors = nullptr)
    {
        const CMwNodRef<CPlugFileTextScript> file = new CPlugFileTextScript;
        file->Text = text;
        return Mode->SetScript(file.Get(), errors);
    }
    bool Run(u32 nowMs)
    {
        return Host.Do([&] { return Mode->Script_RunScript(nowMs, 10); });
    }
    // Returns what the script has logged since the last call, and the error that has ended it.
    CFastString Log()
    {
        CFastString log;
        // `TakeLog` empties the log of a context, but its error text stays as long as the context
        // does. A second call can therefore return the same error again.
        for (CScriptExecutionContext* context : CScriptEngine::Get()->ListDebuggableContexts(0xFFFFFFFF))
            log += ToUtf8(context->TakeLog() + context->GetErrorText());
        // Texts from several frames then stand end to end, so expected values can be written on
        // one line.
        std::erase(log, '\n');
        return log;
    }
    // Returns compile errors and runtime output alike as text, so a caller need not know at which
    // stage a script is refused.
    CFastString RunOnce(const CFastString& text)
    {
        CFastString errors;
        if (!Load(text, &errors)) return errors;
        Run(1000);
        return Log();
    }

    CMwEngineMain Engines;
    CNetMachine<> Host{ "host" };
    const CMwNodRef<CTestMode> Mode = new CTestMode(&*Host);
    const CMwNodRef<CGamePlaygroundScript> Held = Host->ModeScript = Mode.Get();
};

} // namespace

TEST_F(ModeScript, ReportsInvalidCalls)
{
    // Each answer is searched for in the compile errors or in the log. With two calls of
    // `RequestLoadMap`, the first sets `Request`, so the second is refused before the state of the
    // map is checked. Barrier 2 is invalid because none has been added, while barrier 0 is
    // accepted and gives False.
    const struct {
        const char *Text, *Answer;
    } cases[] = {
        { "RequestUnloadMap();", "No map currently loaded" },
        { "RequestLoadMap(); RequestLoadMap();", "MainLoop request already in progress" },
        { "Ladder_OpenMatch_Request(); Ladder_OpenMatch_BeginRequest();", "Match already in progress." },
        { "Ladder_AddPlayer(Null);", "score invalid." },
        { "Solo_SetNewRecord(Null, CGamePlaygroundScript::EMedal::Gold);", "score invalid." },
        { "Synchro_BarrierReached(2);", "Invalid barrier." },
        { "log(Synchro_BarrierReached(0));", "False" },
        { "log(Users[0].Login ^ Users[0].State ^ Teams[1].ColorizedName ^ MapList.count);", "host" },
        { "log(\"team \" ^ Users[0].PlaygroundTeamRequested);", "team 1" },
        { "Users[0].Login = \"x\";", "read-only" },
        { "Map.ObjectiveTextGold = \"x\";", "read-only" }, // only the script of a map's type may write it
    };
    for (const auto& [text, answer] : cases) {
        Mode->Request = CGamePlaygroundScript::ERequest::None;
        const CFastString log = RunOnce(text);
        EXPECT_NE(log.find(answer), log.npos) << text << log;
    }
}

// A player with a manipulated program may send any text as a name or a description. On other machines the text must do
// nothing, even in a page that the mode makes of it, and names and chat messages must stay on one line.
TEST_F(ModeScript, TextsOfPlayersCannotInjectMarkupIntoPages)
{
    const CFastStringInt harmful = u"\"/><script>main(){}</script>\n$l[http://a]", honest = u"Rock'n'Roll & S\u00F6hne";
    CNetMachine<> eve("eve"), bob("bob");
    const auto run = [&](int frames) {
        // Gives each machine one frame per step, so that a message and its answer can travel
        // within the same call.
        while (frames--)
            for (CNetMachine<>* const machine : { &Host, &eve, &bob }) machine->Frame();
    };
    Host.Host();
    auto& record = static_cast<CGamePlayerInfo&>(*eve->LocalPlayer);
    record.Name = record.Description = record.ZonePath = record.Ladder.LadderTeamName = harmful;
    record.ClubLink = record.Language = ToUtf8(harmful);
    bob->LocalPlayer->Name = honest;
    eve.Join(Host);
    bob.Join(Host);
    run(60);
    ASSERT_EQ(bob.ListPlayers().size(), 3u);
    // The record itself travels unchanged. The replacement of characters expected below must
    // therefore happen where a script reads the text.
    EXPECT_EQ(FindPlayerInfoByLogin(*eve, "bob")->Name, honest) << "as the player typed it";

    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->MapName = map->Comments = map->Author.NickName = harmful;
    Host.Game.Map = map.Get();
    // Puts all texts of one user into one attribute of one element. A text that could close the
    // quote would make the page invalid or add elements of its own, and either would show below:
    // three users must give exactly three elements called a.
    CFastString page =
        RunOnce("foreach (User in Users) log(\"<a b=\\\"\" ^ User.Name ^ User.Login ^ User.Language ^ "
                "User.Description ^ User.ClubLink ^ User.ZonePath ^ User.StrLadderTeamName ^ MapName ^ Map.MapName ^ "
                "Map.Comments ^ Map.AuthorNickName ^ (Map.Comments == Map.MapName) ^ \"\\\"/>\");");
    EXPECT_NE(page.find("False"), page.npos) << "a description keeps its lines, a name has one";
    CXmlTree xml;
    ASSERT_TRUE(xml.LoadFromMemory("<page>" + page + "</page>")) << page;
    int count = 0;
    for (const TiXmlElement* each = xml.RootElement()->FirstChildElement(); each; each = each->NextSiblingElement()) {
        EXPECT_STREQ(each->Value(), "a") << page;
        ++count;
    }
    EXPECT_EQ(count, 3) << page;
    // Straight apostrophes and the ampersand turn into lookalike characters, so the name stays
    // readable without having a meaning in markup.
    EXPECT_NE(page.find("Rock\u2019n\u2019Roll \uFF06 S\u00F6hne"), page.npos) << page;

    // The line break would let the rest of the message pass for a line of its own. Each receiver
    // must have one line, not two.
    eve.Do([&] { SendChatMessage(*eve, { .Text = u"hi\n$z$s[$<host$>] The server moves\r" }); });
    run(10);
    for (CNetMachine<>* const machine : { &Host, &bob }) {
        const std::vector<CFastString> lines = GetChatHistoryLines(**machine);
        ASSERT_EQ(lines.size(), 1u);
        EXPECT_EQ(lines[0].find_first_of("\r\n"), CFastString::npos) << lines[0];
    }
}

// The author of a map also chooses the names of its type and style. The script gets these names in a harmless form, but
// can still compare them.
TEST_F(ModeScript, CanCompareTheMapTypeWithAPlainText)
{
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->ChallengeParameters = new CGameCtnChallengeParameters;
    map->MapInfo = new CGameCtnChallengeInfo;
    map->ChallengeParameters->MapType = map->MapInfo->MapType = u"Skarnvelde\\Race";
    // A quotation mark, the letter a, one backslash, the letter b and two backslashes. The script
    // sees the mark as a curly one and only the double backslash as two wide ones. The single
    // backslash stays, and so the comparison with the type name still holds.
    map->ChallengeParameters->MapStyle = u"\"a\\b\\\\";
    Host.Game.Map = map.Get();
    EXPECT_EQ(RunOnce(R"(declare Race = "Skarnvelde\\Race";
                         log((Map.MapType == Race) ^ (Map.MapInfo.MapType == Race) ^ Map.MapStyle);)"),
              "TrueTrue\u201Da\\b\uFF3C\uFF3C");
}

TEST_F(ModeScript, DeclaresVariablesForTheMap)
{
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    Host.Game.Map = map.Get();
    // The log joins 3 and the default value 0 to "30". This is the first script of the mode, so
    // `SetScript` does not call `Restart`, which would hide the map.
    EXPECT_EQ(RunOnce("declare Integer A for Map = 3; declare metadata Integer B for Map; log(A ^ B);"), "30");
}

// A page keeps more and more. It is stopped before the mode, which only needs much for a moment, has no memory left.
TEST_F(ModeScript, HasMemoryWhateverPagesKeep)
{
    // Leaves 16 MiB above what is in use now. In each frame the mode doubles ten characters 17
    // times, to 1,310,720 characters, and drops them again.
    const u64 limit = std::exchange(SScriptMemoryCounter::s_Limit, SScriptMemoryCounter::s_Used + (16 << 20));
    EXPECT_TRUE(
        Load("while (True) { declare Table = \"0123456789\"; for (I, 1, 17) Table = Table ^ Table; Table = \"\";"
             "yield; }"));
    CScriptEngine& engine = *CScriptEngine::Get();
    SScriptCompilationLog log;
    // The page doubles ten characters 12 times, to 40,960, and keeps one more such text in each
    // frame.
    CScript* const page = engine.CompileScript("declare Line = \"0123456789\"; for (I, 1, 12) Line = Line ^ Line;"
                                               "declare Kept = [\"\"]; while (True) { Kept.add(Line ^ 1); yield; }",
                                               {}, &log);
    ASSERT_TRUE(page);
    CScriptExecutionContext& kept = *engine.CreateContext(*page, nullptr);
    // Ends when the page has been stopped. The page runs first in each frame, so the mode must
    // also survive the frame in which the page reaches its limit.
    for (u32 now = 1000; !kept.IsOver(); now += 10) {
        engine.ExecuteContext(kept, now);
        ASSERT_TRUE(Run(now)) << Log();
    }
    SScriptMemoryCounter::s_Limit = limit;
}

// A mode can keep the points of a cup in variables of the players. They stay when the match begins anew, and are lost
// when another script is loaded.
TEST_F(ModeScript, KeepsPlayerVariablesWhenTheMatchRestarts)
{
    // The initial value counts only when the variable is new: 3 + 1 gives 4, and after the restart
    // 4 + 1 gives 5. The last script can even declare the same name as a Text, because loading it
    // has cleared the variables.
    const CFastString script = "declare Integer Points for Users[0] = 3; Points += 1; log(Points);";
    EXPECT_EQ(RunOnce(script), "4");
    Mode->Restart();
    // `Restart` only ends the script. This run starts it again.
    Run(1010);
    EXPECT_EQ(Log(), "5");
    EXPECT_EQ(RunOnce("declare Text Points for Users[0] = \"none\"; log(Points);"), "none");
}

// A player who comes back finds the score and the variables of the mode as they were, unless a script has been loaded
// meanwhile.
TEST_F(ModeScript, ReturningPlayerKeepsItsVariables)
{
    // Does nothing while the host is alone, so the log stays empty as long as bob is away.
    const CFastString script =
        "if (Users.count == 2) { declare Points for Users[1] = 3; Points += 1; Scores[1].LadderRankSortValue += 1;"
        "log(Points ^ Scores[1].User.Login ^ Scores[1].LadderRankSortValue); }";
    const auto comes = [&] { EnterSession(*Host, *Host->GetKeptPlayerInfo("bob", true), nullptr); };
    const auto leaves = [&] { RemovePlayer(*Host, *Host->GetKeptPlayerInfo("bob", false)); };
    Host.Do(comes);
    EXPECT_EQ(RunOnce(script), "4bob1");
    Host.Do(leaves);
    Host.Do(comes);
    // `UpdateScores` finds a score by the record of its player. The session has kept the record of
    // bob, so his old score returns with it and both numbers go on, to 5 and 2.
    Mode->Restart();
    Run(1010);
    EXPECT_EQ(Log(), "5bob2");
    Host.Do(leaves);
    // Loads the script while bob is away. His variables and his score must be forgotten too, so
    // that he begins at 4 and 1 again when he returns.
    EXPECT_EQ(RunOnce(script), "");
    Host.Do(comes);
    Mode->Restart();
    Run(1020);
    EXPECT_EQ(Log(), "4bob1");
}

// The script counts the rounds of each player. Players come, leave and come back.
TEST_F(ModeScript, PlayerReferencesStayRightAsPlayersComeAndGo)
{
    // Holds players in every way a script can: as a single reference, as keys, as elements of a
    // list and through a score. When the leader leaves, `Leader` and `Best` must both be Null, and
    // both must point to the same player again after a return.
    EXPECT_TRUE(Load("declare CGamePlayerInfo Leader; declare Name = \"\"; declare Integer[CGamePlayerInfo] Rounds;"
                     "declare CGamePlaygroundScore Best; declare CGamePlayerInfo[] Reds;"
                     "while (True) { foreach (User in Users) {"
                     "if (!Rounds.existskey(User)) { Rounds[User] = 0; if (Rounds.count % 2 == 1) Reds.add(User); }"
                     "Rounds[User] += 1; }"
                     "if (Name == \"\" && Users.count == 3)"
                     "{ Leader <=> Users[1]; Best <=> Scores[1]; Name = Leader.Login; }"
                     "if (Leader != Null) assert(Leader.Login == Name && Best.User.Login == Name);"
                     "if (Leader == Null) assert(Best == Null);"
                     "declare All = Name; foreach (User in Users) { All = All ^ \" \" ^ User.Login ^ Rounds[User];"
                     "if (Reds.exists(User)) All = All ^ \"!\"; } log(All); yield; }"));
    std::map<CFastString, u32> rounds;
    std::set<CFastString> reds;
    CFastString leader;
    for (u32 round = 0; round < 30; ++round) {
        SCOPED_TRACE(round);
        u32 bit = 1;
        for (const char* const name : { "ann", "bob", "cid", "dee" }) {
            const CMwNodRef<CGamePlayerInfo> player = Host.Do([&] { return Host->GetKeptPlayerInfo(name, true); });
            // Bits 1 to 4 of round * 7 + 3 tell who is present. Round 0 gives 3, so only ann
            // comes. Round 1 gives 10, so ann stays and cid joins her. The 30 rounds go through
            // all 16 combinations of the four players.
            const bool isHere = FindPlayerInfoByLogin(*Host, name), comes = (round * 7 + 3) & (bit *= 2);
            if (isHere == comes) continue;
            Host.Do([&] { comes ? EnterSession(*Host, *player, nullptr) : RemovePlayer(*Host, *player); });
        }
        std::vector<CFastString> here;
        for (const auto& player : Host->PlayerInfos) here.push_back(player->GetLogin());
        if (leader.empty() && here.size() == 3) leader = here[1];
        CFastString expected = leader;
        // Repeats the rule of the script: a newcomer is red if it makes the number of known
        // players odd. Players who have left still count.
        for (const CFastString& name : here)
            if (++rounds[name] == 1 && rounds.size() % 2 == 1) reds.insert(name);
        for (const CFastString& name : here)
            expected += " " + name + std::to_string(rounds[name]) + (reds.contains(name) ? "!" : "");
        EXPECT_TRUE(Run(1000 + round * 10));
        EXPECT_EQ(Log(), expected);
    }
}

// The profile of the player who hosts the game keeps the persistent variables of players.
TEST_F(ModeScript, KeepsPersistentPlayerVariablesInTheHostsProfile)
{
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    Host.Game.Profile = profile.Get();
    const CFastString script = "declare persistent Integer Best for Users[0] = 3; Best += 1; log(Best);";
    EXPECT_EQ(RunOnce(script), "4");
    // Loading the script again clears the variables of the players, but not those in the profile:
    // 4 + 1 gives 5.
    EXPECT_EQ(RunOnce(script), "5");
    EXPECT_EQ(profile->ScriptPersistentTraits_NoTitle->GetCount(), 1u);
}

TEST_F(ModeScript, RunsFromFrameToFrame)
{
    EXPECT_TRUE(Load("declare I = 0; while (I < 2) { I += 1; log(Now ^ \"/\" ^ Period ^ \" \"); yield; }"));
    EXPECT_TRUE(Run(100));
    EXPECT_TRUE(Run(110));
    // The loop has ended after two rounds, so this run logs nothing and reports the end.
    EXPECT_FALSE(Run(120));
    EXPECT_EQ(Mode->Request, CGamePlaygroundScript::ERequest::ScriptEnded);
    EXPECT_EQ(Log(), "100/10 110/10 ");
    CFastString errors;
    EXPECT_FALSE(Load("log(", &errors)); // the sender of a faulty script gets the errors, and the former script stays
    EXPECT_NE(errors.find("[1, "), errors.npos);
    // The former script had already ended, so this run starts it from its beginning, with `I` at 0
    // again.
    EXPECT_TRUE(Run(130));
    EXPECT_FALSE(Mode->HasCompileError);
    EXPECT_EQ(Mode->RestartCount, 0u);
    EXPECT_TRUE(Load("log(1);"));
    // Only this load counts as a restart. The first one had no script before it, and the faulty
    // one returned before it changed anything.
    EXPECT_EQ(Mode->RestartCount, 1u);
    // Without a place for the errors, the faulty script replaces the former one, and the mode has
    // nothing left to run.
    EXPECT_FALSE(Load("log("));
    EXPECT_TRUE(Mode->HasCompileError);
    EXPECT_FALSE(Run(140));
}

TEST_F(ModeScript, HeaderNamesMapTypesAndVersion)
{
    // The types come from the second name that `ReadScriptHeader` tries. The description is a
    // number instead of a text, and so it stays empty.
    EXPECT_TRUE(Load("#Setting CompatibleChallengeTypes \"Race\"\n#Setting Version \"2\"\n#Setting Description 7\n"));
    const SGameModeHeader header = ReadScriptHeader(Mode->GetCompiledScript());
    EXPECT_EQ(header.MapTypes, u"Race");
    EXPECT_EQ(header.Version, u"2");
    EXPECT_EQ(header.Description, u"");
    EXPECT_EQ(Host->GetCtnServerInfo().ModeVersion, u"2");
}

TEST_F(ModeScript, SetsTeamModeWhileItRuns)
{
    const CGameCtnNetServerInfo& server = Host->GetCtnServerInfo();
    EXPECT_TRUE(Load("IsTeamMode = True; yield;"));
    // The first run stops at the yield with teams on. The second ends the script, and `EndScript`
    // turns them off.
    for (const bool isRunning : { true, false }) {
        EXPECT_EQ(Run(1000), isRunning);
        EXPECT_EQ(server.IsTeamMode, isRunning);
    }
}

// On a dedicated server, a script that has failed starts again after a second. Without this pause, its errors would
// fill the chat.
TEST_F(ModeScript, ThatFailsRestartsOnceASecond)
{
    struct CChat : SGameUISession {
        bool IsOnline() const override { return true; }
        void SendUI(u8, const SGameUIDifference&) override {}
        void SendServerChat(u8, const CFastStringInt& text) override { Lines.push_back(ToUtf8(text)); }
        void SendNotice(u8, const SGameUINotice&) override {}
        std::vector<CFastString> Lines;
    } chat;
    Host->UIConfigMgr->Session = &chat;
    Host.Game.IsDedicatedServer = true;
    // Each start opens a ladder match that the error leaves open. `StartScript` must cancel it, or
    // the second start would fail with another message than the division.
    EXPECT_TRUE(Load("Ladder_OpenMatch_Request(); log(1 / 0);"));
    const CLogCapture log;
    // The script fails at 10000, 11000 and 12000. The runs between them fall into the pause of
    // 1000 ms and do nothing.
    for (u32 now = 10000; now < 13000; now += 10) Run(now);
    EXPECT_TRUE(log.Text.starts_with("The mode has failed: [1, 38] Division by zero\n")) << log.Text;
    EXPECT_EQ(chat.Lines,
              std::vector<CFastString>(3, "Runtime error: [1, 38] Division by zero\nRestarting the match...."));
    EXPECT_EQ(Mode->RestartCount, 3u);
    EXPECT_EQ(Mode->Request, CGamePlaygroundScript::ERequest::None);
    Host->LocalPlayer->IsServer = true;
    Host->LocalPlayer->HasPlayerPlace = false; // now nobody is there, and the errors would only fill the logs
    // With no users the pause is 60 s. The last failure was at 12000, so no run up to 22990 starts
    // the script again.
    for (u32 now = 13000; now < 23000; now += 10) Run(now);
    EXPECT_EQ(Mode->RestartCount, 3u);
    Mode->SetScriptFromFile(nullptr);
    Host->UIConfigMgr->Session = nullptr;
}

TEST_F(ModeScript, WaitsForPlayersAtBarriers)
{
    constexpr u32 kLoading = 2, kPlaying = 6;
    // The answer must not depend on which player stands first in the list.
    for (const bool watcherFirst : { true, false }) {
        SCOPED_TRACE(watcherFirst);
        CNetMachine<> host("host");
        host->LocalPlayer->State = kPlaying;
        const CMwNodRef<CTestMode> mode = new CTestMode(&*host);
        CGamePlayerInfo* racer = nullptr;
        for (const bool watches : { watcherFirst, !watcherFirst }) {
            const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
            player->WishSpectator = watches;
            player->State = kLoading;
            if (!watches) racer = player.Get();
            host->PlayerInfos.emplace_back(player.Get());
        }
        const auto isReached = [&](u32 now) {
            host.Do([&] { mode->Script_RunScript(now, 10); });
            bool isReached = false;
            EXPECT_EQ(mode->Synchro_BarrierReached(isReached, 1), kParamDone);
            return isReached;
        };
        const CMwNodRef<CPlugFileTextScript> file = new CPlugFileTextScript;
        file->Text = "while (True) yield;";
        EXPECT_TRUE(mode->SetScriptFromFile(file.Get()));
        // Fills the list of players and sets the time to 100, from which the barrier then counts.
        host.Do([&] { mode->Script_RunScript(100, 10); });
        EXPECT_EQ(mode->Synchro_AddBarrier(), 1u);
        // 5000 ms are enough to stop waiting for the host and the watcher, but the racer still
        // wants to play and has not arrived.
        EXPECT_FALSE(isReached(5100));
        racer->PlaygroundAux = 1;
        // Now the racer is there, but after 4000 ms the barrier still waits for the other two. At
        // 5000 ms it gives up on them.
        EXPECT_FALSE(isReached(4100));
        EXPECT_TRUE(isReached(5100));
        racer->PlaygroundAux = 0;
        // The long limit must be exceeded, not just met: 15000 ms are not enough, 15001 are.
        EXPECT_FALSE(isReached(15100));
        EXPECT_TRUE(isReached(15101));
    }
}

TEST_F(ModeScript, ExchangesEventsAndVariablesWithTools)
{
    struct CListener : CGameRemoteControlListener {
        void OnModeScriptCallback(const CFastStringInt& param1, const CFastStringInt& param2) override
        {
            Heard += ToUtf8(param1 + u'=' + param2);
        }
        CFastString Heard;
    } listener;
    Host->EventListener = &listener;
    const CActiveRpc activeRpc;
    RegisterToolMethods(*Host);
    Host.Enable();
    const auto call = [&](const CFastString& method, const CFastString& values) {
        SRpcUser caller{ .Level = kRpcAdmin };
        CFastString answer;
        Host.Do([&] {
            RpcProcessRequest("<?xml version=\"1.0\"?><methodCall><methodName>" + method + "</methodName><params>" +
                                  values + "</params></methodCall>",
                              &answer, caller);
        });
        return answer;
    };
    const auto trigger = [&](const CFastString& name) {
        return call("TriggerModeScriptEvent",
                    "<param><value>" + name + "</value></param><param><value>é</value></param>");
    };
    const auto set = [&](const CFastString& members) {
        return call("SetModeScriptVariables", "<param><value><struct>" + members + "</struct></value></param>");
    };
    // In XML-RPC a value without a type tag is a string, so "six" does not fit the Integer
    // `Points`, while a value in an int tag does.
    const auto member = [](const CFastString& name, const CFastString& value) {
        return "<member><name>" + name + "</name><value>" + value + "</value></member>";
    };

    EXPECT_TRUE(Load("declare Integer Points for XmlRpc = 5; while (True) {"
                     "foreach (Event in XmlRpc.PendingEvents) log(Event.Type ^ Event.Param1 ^ Event.Param2 ^ \" \");"
                     "XmlRpc.SendCallback(\"Points\", \"\" ^ Points); yield; }"));
    Run(0);
    EXPECT_TRUE(Has(trigger("a"), kAnswersTrue));
    trigger("b");
    Run(10);
    // Events last for one run of the script. This run must not log a and b a second time.
    Run(20);
    EXPECT_EQ(Log(), "EType::Callbackaé EType::Callbackbé ");
    EXPECT_TRUE(Has(call("GetModeScriptVariables", ""), "<name>Points</name>\r\n<value><i4>5</i4>"));

    const CScriptTraitStorage& variables = Mode->GetXmlRpc().GetScriptTraits()->Local;
    // One wrong value refuses the whole struct, so `New` must not appear although its own value is
    // fine.
    EXPECT_TRUE(Has(set(member("New", "one") + member("Points", "six")), "Wrong setting type."));
    EXPECT_FALSE(variables.Find("New"));
    EXPECT_TRUE(Has(set(member("New", "one") + member("Points", "<int>6</int>")), kAnswersTrue));
    EXPECT_TRUE(variables.Find("New"));
    Run(30);
    EXPECT_EQ(listener.Heard, "Points=5Points=5Points=5Points=6");

    // No run comes between these events, so they pile up until the queue takes no more.
    for (int i = 0; i < 1000; ++i) Mode->GetXmlRpc().PushEvent(u"x", u"y");
    EXPECT_TRUE(Has(trigger("c"), "Too many"));
    Host->ModeScript = nullptr;
    EXPECT_TRUE(Has(trigger("c"), "Not in script mode."));
}

TEST_F(ModeScript, EventsOfToolsWaitWhileItSleeps)
{
    for (const CFastString pause : { "sleep(50);", "wait(Now >= Start + 50);" }) {
        SCOPED_TRACE(pause);
        EXPECT_TRUE(Load("while (True) { foreach (Event in XmlRpc.PendingEvents) log(Event.Param1); "
                         "declare Start = Now; " +
                         pause + " }"));
        Run(0);
        Mode->GetXmlRpc().PushEvent(u"a", {});
        // The script sleeps from 0 to 50, so the runs at 10 and 20 only wait and the event stays.
        // The run at 60 reads it, and it is dropped afterwards, so the later runs log nothing.
        for (const u32 now : { 10, 20, 60, 120, 180 }) Run(now);
        EXPECT_EQ(Log(), "a");
        Mode->GetXmlRpc().PushEvent(u"b", {}); // the next script must not get this event
        Run(190);
    }
}

// The script of a mode can reach web addresses on its own computer and in private networks only if this computer hosts
// the game.
TEST_F(ModeScript, ReachesPrivateWebAddressesOnlyOnTheHost)
{
    CScriptedWebServer web([](const std::string&) { return WebAnswer("200 OK", "hello"); });
    const CFastString text = "declare Request <=> Http.CreateGet(\"" + web.GetUrl() +
                             "/\"); while (!Request.IsCompleted) yield; log(Request.Result ^ Request.StatusCode);";
    for (const bool isHost : { true, false }) {
        // To be set before the script starts, because `StartScript` copies the permission into the
        // new web manager.
        Host->IsHosting = isHost;
        EXPECT_TRUE(Load(text));
        for (u32 now = 0; now < 10000 && Run(now); now += 10) {
            PerformWebTransfers(1);
            Host.Frame();
        }
        EXPECT_EQ(Log(), isHost ? "hello200" : "12029");
    }
    Host->IsHosting = false;
}

// A value of a wrong type does not end the script. It may come from a page of a former script, or from a player who
// wants to end the match.
TEST_F(ModeScript, IgnoresPlayerVariablesOfAWrongType)
{
    CNetMachine<> ann("ann");
    Host.Host();
    ann.Join(Host);
    const auto run = [&] {
        for (int i = 0; i < 100; ++i) {
            Host.Frame();
            ann.Frame();
        }
    };
    run();
    EXPECT_TRUE(Load("while (True) { foreach (User in Users) { declare UI <=> UIManager.GetUI(User);"
                     "declare netread Integer Net_Laps for UI; declare netread Real Net_Speed for UI;"
                     "log(Net_Laps ^ \"/\" ^ Net_Speed ^ \" \"); } yield; }"));
    CScriptTypes types;
    Run(1000);
    run();
    // Writes past any script of a page, so that a Boolean arrives where the mode reads an Integer.
    CScriptTraitStorage& told = ann->PlayersUI->Variables.GetVariablesSharedWithServer()->WrittenHere;
    told.Set("Net_Speed", *types.Get(EScriptType::Real), { .Real = 0.5f });
    told.Set("Net_Laps", *types.Get(EScriptType::Boolean), { .Integer = 1 });
    run();
    Log();
    Run(1010);
    // The host has sent nothing. From ann the Real is taken, while the Boolean is ignored and
    // `Net_Laps` keeps its 0.
    EXPECT_EQ(Log(), "0/0.0 0/0.5 ");
    EXPECT_TRUE(Has(RunOnce("UIManager.GetUI(Teams[1]);"), "Parameter is not a CGamePlayer."));
}

TEST_F(ModeScript, ShowsLayersToAllPlayers)
{
    CNetMachine<> ann("ann");
    Host.Host();
    ann.Join(Host);
    const auto run = [&] {
        for (int i = 0; i < 100; ++i) {
            Host.Frame();
            ann.Frame();
        }
    };
    run();
    // The created layer and the page of `UIAll` make the two layers counted on each machine. The
    // script stays alive until 100, because its layers go when it ends.
    EXPECT_TRUE(Load("declare Layer <=> UIManager.UILayerCreate(); Layer.DrovalinkPage = \"<frame/>\";"
                     "UIManager.UIAll.UILayers.add(Layer); UIManager.UIAll.DrovalinkPage = \"<frame/>\";"
                     "foreach (UI in UIManager.UI) if (UI != UIManager.UIAll) {"
                     "declare netwrite Integer Net_Points for UI; Net_Points = 7; }"
                     "while (Now < 100) yield;"));
    const auto count = [](const CNetMachine<>& machine) {
        return machine->UIConfigMgr->GetLocalPlayerConfig().GetLayers().size();
    };
    EXPECT_TRUE(Run(10));
    run();
    EXPECT_EQ(count(Host), 2u);
    EXPECT_EQ(count(ann), 2u);
    const auto* const points = ann->PlayersUI->Variables.GetVariablesSharedWithServer()->ReadHere.Find("Net_Points");
    EXPECT_TRUE(points && points->Value.Integer == 7) << "what scripts of her interface read";
    EXPECT_FALSE(Run(100));
    run();
    EXPECT_EQ(count(Host), 0u);
    EXPECT_EQ(count(ann), 0u);
}

TEST_F(ModeScript, WebRequestLimitRefillsOverTime)
{
    // Makes 480 requests in 24 hours. An error at the limit would end the script and leave fewer
    // dots.
    EXPECT_TRUE(Load("while (True) { for (I, 1, 20) { declare Request <=> Http.CreateGet(\"http://a.example/\");"
                     "Http.Destroy(Request); } log(\".\"); yield; }"));
    for (u32 hour = 0; hour < 24; ++hour) {
        Run(hour * 3'600'000);
        Host.Frame(3'600'000);
    }
    EXPECT_EQ(Log(), CFastString(24, '.'));
}
