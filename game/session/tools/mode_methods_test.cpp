#include "core/engine.h"
#include "game/application/ctn_app.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/tools/kept_settings.h"
#include "game/session/tools/mode_settings.h"
#include "game/session/tools/votes.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "system/config/config.h"
#include "tests/game_tools.h"
#include "tests/installation.h"

namespace {

class ModeTools : public CGameToolsTest {
protected:
    ModeTools()
    {
        Engines.RegisterEngine(std::make_unique<CScriptEngine>());
        (*Host)->ModeScript = new CGamePlaygroundScript(&**Host);
    }
    ~ModeTools() override
    {
        Host->Do([&] { (*Host)->ModeScript = nullptr; });
    }

    CFastString SetText(const CFastString& text) { return Call("SetModeScriptText", { text }); }
    CFastString Set(std::initializer_list<std::pair<const char*, CFastString>> settings)
    {
        return Call("SetModeScriptSettings", { Struct(settings) });
    }
    s32 GetLimit() const { return (*Host)->ModeScript->GetCompiledScript()->Settings[0]->GetInteger(); }

    const CFastString Text = "#Setting Limit 600 as \"Time\"\n#Setting CompatibleMapTypes \"Race, Arena\"\n"
                             "#Setting Version \"7\"\nmain() { while (True) yield; }";
    CMwEngineMain Engines;
};

} // namespace

TEST_F(ModeTools, ReplaceAndReadTheModeScript)
{
    EXPECT_TRUE(Has(Call("GetModeScriptInfo"), "No current script."));
    EXPECT_TRUE(Has(SetText(Text), kAnswersTrue));
    const CFastString info = Call("GetModeScriptInfo");
    EXPECT_TRUE(Has(info, ">Race,Arena<") && Has(info, ">7<") && Has(info, ">Time<")) << info;
    EXPECT_TRUE(Has(SetText("log("), "Script error: "));
    EXPECT_EQ(Call("GetModeScriptInfo"), info);
    EXPECT_TRUE(Has(Call("GetModeScriptText"), "Race, Arena"));
    (*Host)->ModeScript = nullptr;
    for (const char* method : { "GetModeScriptText", "GetModeScriptInfo", "GetModeScriptSettings" })
        EXPECT_TRUE(Has(Call(method), "Not in script mode.")) << method;
}

TEST_F(ModeTools, ChangeAllSettingsOrNone)
{
    SetText(Text);
    EXPECT_TRUE(Has(Set({ { "Limit", Int(5) }, { "Version", Int(5) } }), "Wrong setting type."));
    EXPECT_TRUE(Has(Set({ { "Limit", Int(5) }, { "Other", Int(5) } }), "Unknown setting."));
    EXPECT_EQ(GetLimit(), 600);
    EXPECT_TRUE(Has(Set({ { "Limit", Int(5) } }), kAnswersTrue));
    EXPECT_EQ(GetLimit(), 5);
    EXPECT_TRUE(Has(Call("GetModeScriptSettings"), "<i4>5</i4>"));
    CFastString next = Text;
    next.replace(next.find("\"7\""), 3, "\"8\"");
    SetText(next);
    EXPECT_EQ(GetLimit(), 5);
    EXPECT_TRUE(Has(Call("GetModeScriptInfo"), ">8<")) << "nobody has changed that";
}

TEST_F(ModeTools, PlayersVoteOnSettings)
{
    SetText(Text);
    CNetMachine<>& bob = Join("bob");
    const CScriptSettings settings = CollectModeScriptSettings(**Host);
    settings[0]->SetInteger(30);
    CFastString refusal = "none";
    CMwRoutine asking = [](CGameCtnNetwork* session, CScriptSettings wanted, CFastString* answer) -> CMwRoutine {
        *answer = co_await CallVoteApplyScriptSettings(session, wanted);
    }(&*bob, settings, &refusal);
    for (int i = 0; i < 100 && bob.Do([&] { return asking.Resume(); }); ++i) Run(1);
    EXPECT_EQ(refusal, "");
    EXPECT_TRUE((*Host)->CallVote.IsOpen);
    EXPECT_EQ((*Host)->CallVote.Method, "SetModeScriptSettings");
    for (CNetMachine<>* const machine : { &*Host, &bob }) machine->Do([&] { (*machine)->CastVote(true); });
    Run(500);
    EXPECT_FALSE((*Host)->CallVote.IsOpen);
    EXPECT_EQ(GetLimit(), 30);
}

TEST(ModeScripts, ListTheirCompatibleMapTypes)
{
    class CTitledApp : public CGameCtnApp {
    public:
        CFastStringInt GetTitleScriptFolder() const override { return Folder; }
        CFastStringInt Folder;
    };
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    CMwEngineMain engines;
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    CInstallation files;
    const CMwNodRef<CSystemConfig> config(new CSystemConfig);
    const CMwNodRef<CTitledApp> app(new CTitledApp);
    app->SetConfig(config.Get());
    files.Disk.Write("user/Scripts/Modes/Good.Script.txt", "#Setting CompatibleMapTypes \"Race, Arena\"");
    files.Disk.Write("user/Scripts/Modes/Bad.Script.txt", "log(");
    for (const auto& [folder, prefix] : { std::pair(u"P", u"P\\"), { u"P\\", u"P\\" }, { u"None\\", u"None\\" } }) {
        app->Folder = folder;
        const CFastStringInt ofTitle = prefix;
        EXPECT_EQ(LoadModeScriptInfo(*app, u"Good").Info.MapTypes,
                  (std::vector<CFastStringInt>{ u"Race", ofTitle + u"Race", u"Arena", ofTitle + u"Arena" }));
    }
    files.Disk.Write("user/Scripts/Modes/Stunts.Script.txt", "#Setting CompatibleMapTypes \"Stunt Arena ; Race\"");
    const std::vector<CFastStringInt> types = LoadModeScriptInfo(*app, u"Stunts").Info.MapTypes;
    for (const char16_t* const type : { u"Stunt", u"Arena", u"Race", u"Stunt Arena", u"None\\Stunt Arena" })
        EXPECT_EQ(std::ranges::count(types, type), 1) << ToUtf8(type);
    EXPECT_TRUE(LoadModeScriptInfo(*app, u"Bad").Error.starts_with("Script compilation failed: "));
    EXPECT_EQ(LoadModeScriptInfo(*app, u"None").Error, "Could not load script.");
    EXPECT_EQ(LoadModeScriptInfo(*app, u"").Error, "");
}

TEST_F(ModeTools, VotedSettingsAreForgottenWhenTheServerStops)
{
    const CInstallation files;
    SetText("#Setting Limit 600\n#Setting Laps 3\nmain() { while (True) yield; }");
    Set({ { "Limit", Int(500) } });
    SRpcUser voters{ .Level = kRpcAdmin, .Origin = kVotedCallOrigin };
    const CFastString vote = Request("SetModeScriptSettings", { Struct({ { "Limit", Int(1) } }) });
    CFastString answer;
    Host->Do([&] { RpcProcessRequest(vote, &answer, voters); });
    EXPECT_TRUE(Has(answer, kAnswersTrue));
    Set({ { "Laps", Int(5) } });
    EXPECT_EQ(GetLimit(), 1);
    Host->Do([&] { (*Host)->ResetForMenus(); });
    const auto expectOwners = [&] {
        CFastString all;
        for (const auto& setting : (*Host)->GetCtnServerInfo().ScriptSettings)
            all += setting->Name + '=' + std::to_string(setting->GetInteger()) + ' ';
        EXPECT_EQ(all, "Limit=500 Laps=5 ");
    };
    expectOwners();
    (*Host)->GetCtnServerInfo().ScriptSettings.clear();
    Host->Do([&] { LoadServerSettings(**Host); });
    expectOwners();
}
