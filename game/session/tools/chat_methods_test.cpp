/*
 * Drives the chat and page methods of tools against a hosted game with joined guests, and checks
 * what arrives on the guests' side. A test sends an XML-RPC request to the host, lets the machines
 * run so that messages can travel, and then looks at a guest's chat history or pages. The routing
 * test passes its own callers to the request handler, because there it matters which tool is
 * asking. Guests are read through a helper that also empties their history, so the order of the
 * reads is part of what a test checks.
 */
#include "game/hud/ui_config_mgr.h"
#include "game/session/listener.h"
#include "game/session/messages/playground_form.h"
#include "game/session/play/chat.h"
#include "game/session/play/players_ui.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "tests/game_tools.h"

namespace {

class GameToolChat : public CGameToolsTest {
protected:
    // Builds the XML of an array of Lang and Text structures. The strings go in as they are, so a
    // text with markup characters must be escaped by the caller. An empty list gives an array
    // without elements.
    static CFastString Texts(std::initializer_list<std::pair<const char*, const char*>> texts)
    {
        CFastString array = "<array><data>";
        for (const auto& [language, text] : texts)
            array += CFastString("<value><struct><member><name>Lang</name><value>") + language +
                     "</value></member><member><name>Text</name><value>" + text + "</value></member></struct></value>";
        return array + "</data></array>";
    }
    // Returns the lines that the player has got since the last call.
    CFastString Read(CNetMachine<>& player)
    {
        // The host's message needs some steps to reach the guest. Without them the history would
        // be read too early, and the line would turn up in a later call.
        Run(20);
        CFastString lines;
        for (const CFastString& line : GetChatHistoryLines(*player)) lines += line + "\n";
        // Emptying the history here is what lets the tests compare whole strings: a second call
        // sees nothing of the first.
        player.Do([&] { ClearChatHistory(*player); });
        return lines;
    }
};

} // namespace

TEST_F(GameToolChat, ReadsTheLastLines)
{
    (*Host)->LocalPlayer->Name = u"Bob";
    const auto write = [&](const CFastStringInt& text) {
        Host->Do([&] { SendChatMessage(**Host, { .Text = text }); });
    };
    // With these 37 lines the test writes 42: then come "hi", the server message, two lines with a
    // slash and one answer. The history keeps 40, so "1" and "2" are gone and index 0 holds "3".
    // Numbers 3 to 37 fill the indexes 0 to 34, which puts "hi" at 35.
    for (int i = 1; i <= 37; ++i) write(WidenLatin1(std::to_string(i)));
    write(u"hi");
    EXPECT_TRUE(Has(Call("ChatSendServerMessage", { "hi" }), kAnswersTrue));
    // Only begins like the command, so it gets no answer: in the history the next line of the
    // player follows it directly.
    write(u"/versionx");
    write(u"/version x"); // a question that the server answers in the chat
    const std::vector<CFastString> lines = GetChatHistoryLines(**Host);
    ASSERT_EQ(lines.size(), 40u);
    EXPECT_EQ(lines[0], "[$<Bob$>] 3");
    EXPECT_EQ(lines[35], "[$<Bob$>] hi");
    EXPECT_EQ(lines[36], "$99Fhi");
    EXPECT_EQ(lines[37], "[$<Bob$>] /versionx");
    EXPECT_EQ(lines[38], "[$<Bob$>] /version x");
    EXPECT_EQ(lines[39], "$99FServer is: DrovaSphere v2012-12-20-xx_xx (3.3.0), Mode is:  v");
    // The answer is XML, so the angle brackets of the name come back escaped. The comparison
    // checks that older lines stand before newer ones.
    const CFastString answer = Call("GetChatLines", {}, kRpcUser);
    EXPECT_LT(answer.find("[$&lt;Bob$&gt;] 3"), answer.find("Server is: ")) << answer;
}

// Some characters in a chat line would make the XML-RPC library refuse the whole answer, so that tools could not read
// any lines.
TEST_F(GameToolChat, ReplacesCharactersThatXmlRpcRefuses)
{
    // The first text takes four bytes in UTF-8 and therefore two units in the UTF-16 text of the
    // chat. It must still be handled as one character.
    for (const char* text : { "\xF0\x9F\x98\x80", "\xEF\xBF\xBF" })
        Host->Do([&] { SendChatMessage(**Host, { .Text = u"hi " + FromUtf8(text) }); });
    Host->Do([&] { SendChatMessage(**Host, { .Text = u"\u0001hi" }); });
    const CFastString lines = Call("GetChatLines");
    // The control character vanishes, while a refused character turns into one replacement
    // character. The "<" that closes the value is part of both patterns, so anything left over
    // behind the text would make them fail.
    EXPECT_TRUE(Has(lines, "] hi \xEF\xBF\xBD<") && Has(lines, "] hi<")) << lines;
}

// The language of a player is matched without regard to case or region: both "en-GB" and "EN" get
// the text for "en". "fr" has no text of its own and falls back to the entry with an empty Lang.
TEST_F(GameToolChat, SendsTextsInThePlayersLanguage)
{
    CNetMachine<>& ada = Join("ada");
    const auto send = [&](const char* language) {
        // Changes the host's record of the guest, since it is the host that picks the text.
        FindPlayerInfoByLogin(**Host, "ada")->Language = language;
        EXPECT_TRUE(
            Has(Call("ChatSendServerMessageToLanguage", { Texts({ { "en", "Hello" }, { "", "Salut" } }), "ada" }),
                kAnswersTrue));
        return Read(ada);
    };
    EXPECT_EQ(send("en-GB"), "$99FHello\n");
    EXPECT_EQ(send("EN"), "$99FHello\n");
    EXPECT_EQ(send("fr"), "$99FSalut\n");
    // Without a login the text goes to the players in general, and it is shown as a line of the
    // host instead of a server message.
    EXPECT_TRUE(Has(Call("ChatSendToLanguage", { Texts({ { "", "Hi" } }) }), kAnswersTrue));
    EXPECT_EQ(Read(ada), "<$<host$>> Hi\n");
    EXPECT_TRUE(Has(Call("ChatSendToLanguage", { Texts({ { "", "Hi" } }), "nobody" }), "Login unknown."));
    EXPECT_TRUE(Has(Call("ChatSendToLanguage", { Texts({}) }), kAnswersTrue));
    // A text of 70,000 characters is too long to send, and the tool must be told so.
    const CFastString endless(70'000, 'x');
    EXPECT_TRUE(Has(Call("ChatSendToLanguage", { Texts({ { "", endless.c_str() } }) }), "Internal error"));
    EXPECT_TRUE(Has(Call("ChatSendToId", { "Hi", Int(77) }), "PlayerUId unknown."));
    // The history was emptied before the unknown login, the empty list, the long text and the
    // unknown id. This one read therefore proves that none of them put a line on the guest's
    // screen.
    EXPECT_EQ(Read(ada), "");
}

// The tool that routes the chat decides which guests get a player's line. The tool can let the host's lines pass
// without a decision.
TEST_F(GameToolChat, IsRoutedByOneTool)
{
    // Records what the host reports, as "ada:hi " for a line and with "!" in place of ":" for a
    // command. It lives on the stack of this test, so the host's pointer to it has to be cleared
    // before the test ends.
    struct : CGameRemoteControlListener {
        void OnPlayerChat(const CGameNetPlayerInfo* sender, const CFastStringInt& text, bool isCommand) override
        {
            Heard += (sender ? sender->GetLogin() : "") + (isCommand ? "!" : ":") + ToUtf8(text) + " ";
        }
        CFastString Heard;
    } listener;
    CNetMachine<>&ada = Join("ada"), &bob = Join("bob");
    (*Host)->EventListener = &listener;
    // Two callers of the same level. Only the second starts with callbacks, so the first is
    // refused for lacking them before it may take over the routing.
    SRpcUser tool{ .Level = kRpcAdmin }, other{ .Level = kRpcAdmin, .CallbacksEnabled = true };
    const auto call = [&](SRpcUser& caller, const char* method, std::initializer_list<CFastString> values) {
        CFastString response;
        Host->Do([&] { RpcProcessRequest(Request(method, values), &response, caller); });
        return response;
    };
    const CFastString yes = kAnswersTrue;
    EXPECT_TRUE(Has(call(tool, "ChatEnableManualRouting", { yes }),
                    "You must enable the callbacks to be able to do chat routing."));
    EXPECT_TRUE(Has(call(tool, "ChatForwardToLogin", { "hi", "ada", "" }), "Chat routing not enabled."));
    tool.CallbacksEnabled = true;
    EXPECT_TRUE(Has(call(tool, "ChatEnableManualRouting", { yes }), kAnswersTrue));
    EXPECT_TRUE(
        Has(call(other, "ChatEnableManualRouting", { yes }), "Chat already manually routed by an other controller."));
    ada.Do([&] { SendChatMessage(*ada, { .Text = u"hi" }); });
    // While a tool routes, not even the writer sees the line. It goes to the listener alone, which
    // the next check confirms.
    EXPECT_EQ(Read(bob) + Read(ada), "");
    EXPECT_EQ(listener.Heard, "ada:hi ");
    // The values are the text, the sender and the receiver. The tool may change the text, and
    // "ADA" finds ada despite its case. Bob's line has the angle brackets of a forwarded one.
    EXPECT_TRUE(Has(call(tool, "ChatForwardToLogin", { "hi!", "ADA", "bob" }), kAnswersTrue));
    EXPECT_EQ(Read(bob), "<$<ada$>> hi!\n");
    EXPECT_EQ(Read(ada), "");
    const auto writeAsHost = [&] { Host->Do([&] { SendChatMessage(**Host, { .Text = u"Go" }); }); };
    writeAsHost();
    EXPECT_EQ(Read(bob), "");
    // The second value lets the host's own lines pass. The same tool may call again while it holds
    // the routing, and "Go" now reaches bob, which it did not a moment ago.
    EXPECT_TRUE(Has(call(tool, "ChatEnableManualRouting", { yes, yes }), kAnswersTrue));
    writeAsHost();
    EXPECT_EQ(Read(bob), "[$<host$>] Go\n");
    EXPECT_TRUE(Has(call(tool, "ChatEnableManualRouting", { "<boolean>0</boolean>" }), kAnswersTrue));
    ada.Do([&] { SendChatMessage(*ada, { .Text = u"hi" }); });
    EXPECT_EQ(Read(bob), "[$<ada$>] hi\n");
    (*Host)->EventListener = nullptr;
}

TEST_F(GameToolChat, IgnoresPlayersButNotTheirCommands)
{
    CNetMachine<>&ada = Join("ada"), &bob = Join("bob");
    EXPECT_TRUE(Has(Call("Ignore", { "ada" }), kAnswersTrue));
    for (const char16_t* text : { u"hi", u"/serverlogin" }) ada.Do([&] { SendChatMessage(*ada, { .Text = text }); });
    // Ada does not see her ignored "hi" either, only the answer to her command. That answer is for
    // her alone, so bob reads nothing.
    EXPECT_EQ(Read(ada), "$99FServer login: host\n");
    EXPECT_EQ(Read(bob), "");
}

TEST_F(GameToolChat, ShowsToolPagesAndCollectsTheirAnswers)
{
    CNetMachine<>& ada = Join("ada");
    // Two pages in one text, the first with an id and the second without, followed by switches for
    // parts of the screen. That is why the guest must show two pages.
    const CFastString page = "&lt;drovalink id='a'/&gt;&lt;drovalink&gt;&lt;quad/&gt;&lt;/drovalink&gt;"
                             "&lt;custom_ui&gt;&lt;chat visible='false'/&gt;&lt;altmenu_scores visible='0'/&gt;"
                             "&lt;scoretable visible='0'/&gt;&lt;manualscoretable visible='0'/&gt;&lt;/custom_ui&gt;";
    const CFastString no = "<boolean>0</boolean>";
    const auto& shown = ada->PlayersUI->Pages.Get();
    const auto flags = [&] { return ada->UIConfigMgr->GetLocalPlayerConfig().GetValues().Flags; };
    const u32 before = flags();
    // The first pass sends the pages with the time 0 and the second with 5000. The count stays at
    // two because the new pages replace those sent before.
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(Has(Call("SendDisplayDrovalinkPage", { page, Int(i * 5000), no }), kAnswersTrue));
        Run(20);
        ASSERT_EQ(shown.size(), 2u);
        EXPECT_EQ(shown[0]->Id, "a");
        EXPECT_EQ(flags(), before | 0x300008);
        EXPECT_EQ(ada->UIConfigMgr->GetLocalPlayerConfig().GetValues().ScoreTableVisibility,
                  EUIVisibility::ForcedHidden);
    }
    // Together with the 20 steps in the loop this makes 470, and the pages are still there. After
    // 60 more, at 530, they are gone and the flags are back to their old value, so the limit of
    // 5000 lies in between.
    Run(450);
    EXPECT_EQ(shown.size(), 2u);
    Run(60);
    EXPECT_EQ(shown.size(), 0u);
    EXPECT_EQ(flags(), before);
    const CFastString switches = "&lt;custom_ui&gt;&lt;chat visible='false'/&gt;&lt;/custom_ui&gt;";
    EXPECT_TRUE(Has(Call("SendDisplayDrovalinkPage", { switches, Int(0), no }), kAnswersTrue));
    Run(20);
    EXPECT_EQ(flags(), before) << "they are those of a page";
    // Lacks the login, so the values do not fit the method. The next call has the login and fails
    // on the broken page instead.
    EXPECT_TRUE(Has(Call("SendDisplayDrovalinkPageToLogin", { "&lt;a", Int(0), no }), "<fault>"));
    EXPECT_TRUE(
        Has(Call("SendDisplayDrovalinkPageToLogin", { "ada", "&lt;a", Int(0), no }), "Invalid Drovalink page: "));
    (*Host)->PlayersUI->PageCount = 254;
    // The number of a page runs from 254 to 255 and then to 1, leaving out 0.
    for (const int number : { 255, 1 }) {
        EXPECT_TRUE(Has(Call("SendDisplayDrovalinkPageToLogin", { "ada", page, Int(0), no }), kAnswersTrue));
        Run(20);
        ASSERT_EQ(shown.size(), 2u);
        EXPECT_EQ(shown[0]->Revision, number);
    }

    // `answer` sends what a player enters on a page, and `answers` returns what tools are told of that.
    const auto answer = [&](const CFastString& id, u8 number) {
        CGameNetFormPlayground form(CGameNetFormPlayground::PageAnswer);
        const CFastStringInt value = u"value" + CFastStringInt(2000, u'!'); // too long, so the message cuts it
        form.Answered = { .PageId = id, .Answer = "yes", .Revision = number, .Entries = { { "name", value } } };
        ada.Do([&] { SendGameFormToServer(*ada, form); });
    };
    const auto answers = [&] {
        Run(20);
        return Call("GetDrovalinkPageAnswers", {}, kRpcUser);
    };
    EXPECT_FALSE(Has(answers(), "ada"));
    answer("a", 1);
    EXPECT_TRUE(Has(answers(), "ada") && Has(answers(), "yes") && Has(answers(), "value"));
    // Sending the page again raises its number to 2 and drops the answers to number 1.
    Call("SendDisplayDrovalinkPage", { page, Int(0), no });
    EXPECT_FALSE(Has(answers(), "ada"));
    answer("a", 2);
    EXPECT_TRUE(Has(answers(), "ada"));
    // Names get consecutive values when they are first used. If ids of made-up pages were
    // registered as names, 10,000 answers would use up as many values, and the check after the
    // loop would not find the very next one.
    const u32 lastName = CMwId("before the answers").Value;
    for (int i = 0; i < 10000; ++i) {
        CGameNetFormPlayground form(CGameNetFormPlayground::PageAnswer);
        // The form goes straight to the handler here and not over the network, so the test fills
        // in the sender itself.
        form.Sender = ada->LocalPlayer->GetPlayerId();
        form.Answered = { .PageId = "made up " + std::to_string(i), .Answer = "yes", .Revision = 2 };
        OnPageAnswer(**Host, form);
    }
    // The host keeps at most 64 answered pages for a player, however many different ids that
    // player sends.
    EXPECT_EQ(FindPlayerInfoByLogin(**Host, "ada")->PageAnswers.Pages.size(), 64u);
    EXPECT_EQ(CMwId("after the answers").Value, lastName + 1);
    LetModeScriptRuleUI(**Host, true); // begins a game mode, whose pages do not come from tools
    CGamePlaygroundUILayer* layer = nullptr;
    ASSERT_EQ((*Host)->UIConfigMgr->UILayerCreate(layer), kParamDone);
    (*Host)->UIConfigMgr->GetUIAll().AddLayer(layer);
    answer(layer->GetId().GetText(), 3);
    Run(20);
    EXPECT_TRUE(Has(Call("SendHideDrovalinkPageToLogin", { "ada" }), kAnswersTrue));
    Run(20);
    EXPECT_EQ(shown.size(), 0u);
    const SPlayerPageAnswers& kept = FindPlayerInfoByLogin(**Host, "ada")->PageAnswers;
    // Hiding the tools' pages must leave alone what the player answered to a layer of the game
    // mode. The number 3 sent with that answer is what remains as the serial.
    ASSERT_EQ(kept.Layers.size(), 1u);
    EXPECT_EQ(kept.Layers[0].AckSerial, 3);
}
