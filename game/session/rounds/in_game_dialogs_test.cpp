#include "game/session/rounds/in_game_dialogs.h"

#include "game/session/ctn_network.h"
#include "tests/web_game.h"

namespace {

struct InGameDialogs : CWebGame {
    InGameDialogs()
    {
        App->Game.MasterServer = Client.get();
        Client->IsConnected = App->Game.IsConnectedToMasterServer = true;
        Dialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk, Button ButtonCancel)");
        Network->Chat.Lines = { u"Eve: worse", u"Eve: bad" };
    }
    const CMwNodRef<CGameCtnNetwork> Network = new CGameCtnNetwork(nullptr, App.Get());
};

} // namespace

TEST_F(InGameDialogs, AnAbuseIsReportedWithTheChat)
{
    Server.Answers["AbuseAdd"] = "<c/>";
    CMwRoutine report = AskReasonAndSendAbuse(Network.Get(), "eve");
    report.Resume();
    Dialogs->String = u"She swears";
    Run(std::move(report));
    const auto asked = Server.TakeAsked();
    ASSERT_EQ(asked.size(), 1u);
    for (const char* part : { "<l>eve</l>", "<t>She swears</t>", "<c>Eve: bad&#x0A;Eve: worse&#x0A;</c>" })
        EXPECT_NE(asked[0].Body.find(part), std::string::npos) << asked[0].Body;
    EXPECT_EQ(Messages, std::vector<std::string>{ "Report abuse\nReason:" });

    Run(AskReasonAndSendAbuse(Network.Get(), "eve"), { "ButtonCancel" });
    Core->SetFixedStep(true, 1000);
    Run(AskReasonAndSendAbuse(Network.Get(), "eve"), {}); // he has gone away
    EXPECT_FALSE(Dialogs->IsDialogShown());
    EXPECT_TRUE(Server.TakeAsked().empty());
}

TEST_F(InGameDialogs, AServerMayKeepItsMapsToItself)
{
    const auto nothing = []() -> FServerMaps { co_return std::nullopt; };
    EXPECT_EQ(Run(IngameDialog_JumpToMap(Network.Get(), nothing())).Action, CMapListDialog::SChoice::None);
    EXPECT_EQ(Messages, std::vector<std::string>{ "Could not retrieve the map list." });
}
