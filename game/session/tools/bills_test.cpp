#include "game/session/tools/bills.h"

#include "control/lookup.h"
#include "game/online/master_server.h"
#include "game/session/listener.h"
#include "game/session/messages/admin_form.h"
#include "game/session/receiving.h"
#include "platform/web.h"
#include "tests/game_tools.h"
#include "tests/master_server_stand_in.h"
#include "tests/menus.h"

namespace {

// Unless a test changes the answers, each new transaction gets the number 42, payments succeed and
// checks report that the bill is paid.
class GameBills : public CGameToolsTest, public CGameRemoteControlListener {
protected:
    GameBills()
    {
        Host.emplace("host", true).Host();
        (*Host)->EventListener = this;
        CGameMasterServer& master = *(*Host)->MasterServer;
        master.ServerNonSecurePort = master.ServerSecurePort = Server.Web.Port;
        master.SetServer("127.0.0.1", "/online_game");
        // Set by hand instead of logging in. Create turns bills down when the session is not
        // playing on the internet.
        master.IsEnabled = master.IsConnected = master.IsPlayingOnline = true;
        Host->Game.MasterServer = &master;
        Server.Answers["CreateQuenzarsTransaction"] = "<c><i>42</i></c>";
        // An empty answer is enough here, because a payment counts as made when no error comes
        // back.
        Server.Answers["PayQuenzarsTransaction"] = "<c/>";
        Server.Answers["IsQuenzarsTransactionPaid"] = "<c><p>1</p></c>";
    }
    // The host belongs to the base class and outlives this part of the fixture, so it must no
    // longer call the listener.
    ~GameBills() override { (*Host)->EventListener = nullptr; }

    void OnBillUpdated(u32 id, u32 state, const CFastString& name, u32 transactionId) override
    {
        // One line for each update, with id, state, name and transaction, such as "1 2 Issued 42".
        Heard +=
            std::to_string(id) + ' ' + std::to_string(state) + ' ' + name + ' ' + std::to_string(transactionId) + '\n';
        State = state;
        // Tests the parameter and not State, because each Create calls this method again and
        // changes State to CreatingTransaction. Those inner calls have another `state` and skip
        // the loop.
        for (; state == SGameNetBill::Payed && Prizes != 0; --Prizes) {
            u32 prize = 0;
            EXPECT_EQ((*Host)->Bills->Create({ .Payer = "host", .Payee = "eve", .Label = u"prize", .Cost = 1 }, &prize),
                      "");
        }
    }
    // Waits for the last state heard of any bill, and returns at once if it is already there.
    // After 5000 rounds it gives up and prints what was heard.
    void RunUntil(SGameNetBill::EState state)
    {
        for (int i = 0; i < 5000 && State != state; ++i) {
            PerformWebTransfers(1);
            Run(1);
        }
        EXPECT_EQ(State, state) << Heard;
    }
    // Writes the same fields as CGameBills::Answer, with fixed numbers, so it can only answer the
    // first bill. The connection decides who seems to have sent it.
    void Answer(SNetServerConnection& player, bool isPaid)
    {
        CGameNetFormAdmin form(CGameNetFormAdmin::BillAnswer);
        form.Payload.Write(u32(1), u32(42), isPaid);
        Host->Do([&] { OnAdminFormReceived(**Host, form, &player); });
    }

    CStandInMasterServer Server;
    CFastString Heard;
    u32 State = 0;
    int Prizes = 0; // how many bills to create when the next bill is paid
};

} // namespace

TEST_F(GameBills, AcceptAnswersOnlyFromTheirPayer)
{
    const SNetServerConnectionRef bob = Host->AddSilentPlayer("bob", 1), eve = Host->AddSilentPlayer("eve", 2);
    // None of these four refused calls uses up an id, so the first accepted bill below gets id 1.
    EXPECT_TRUE(Has(Call("SendBill", { "nobody", Int(5), "cup", "" }), "Payer login unknown."));
    EXPECT_TRUE(Has(Call("SendBill", { "BOB", Int(0), "cup", "" }), "The transation must be at least 1 quenzar"));
    EXPECT_TRUE(Has(Call("Pay", { "bob", Int(5), "" }), "no label specified"));
    EXPECT_TRUE(Has(Call("Pay", { "", Int(5), "cup" }), "payee invalid"));
    EXPECT_TRUE(Has(Call("SendBill", { "BOB", Int(5), "cup", "" }), ">1<"));
    EXPECT_TRUE(Has(Call("GetBillState", { Int(1) }), "CreatingTransaction"));
    for (const s64 id : { 0, 2, -1 }) EXPECT_TRUE(Has(Call("GetBillState", { Int(id) }), "Invalid BillId"));
    RunUntil(SGameNetBill::Issued);
    // If eve's refusal counted, the bill would end as Refused, and bob's answer would come too
    // late to change that.
    Answer(*eve, false);
    Answer(*bob, true);
    RunUntil(SGameNetBill::Payed);
    // The bill is already paid, so this late refusal must add no line to Heard.
    Answer(*bob, false);
    EXPECT_EQ(Heard, "1 1 CreatingTransaction 0\n1 2 Issued 42\n1 3 ValidatingPayement 42\n1 4 Payed 42\n");
    const std::vector<CStandInMasterServer::SReceivedRequest> asked = Server.TakeRequests();
    // One creation and one check. The payment itself would come from bob's machine, which is
    // silent here.
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_TRUE(Has(asked[0].Body, "<f>bob</f><t>host</t><n>cup</n><q>5</q>")) << asked[0].Body;
}

TEST_F(GameBills, EndWhenTheirPayerLeaves)
{
    const SNetServerConnectionRef bob = Host->AddSilentPlayer("bob", 1);
    Call("SendBill", { "bob", Int(5), "cup", "" });
    // No transfer has been run yet, so the creation is still unanswered when bob leaves.
    Host->Do([&] { OnPlayerConnectionClosed(**Host, 1); });
    // Gives the cancelled request time to show that it changes nothing more.
    for (int i = 0; i < 20; ++i) {
        PerformWebTransfers(1);
        Run(1);
    }
    EXPECT_EQ(Heard, "1 1 CreatingTransaction 0\n1 6 Error: player disconnected 0\n");
}

TEST_F(GameBills, CanBeCreatedInsideOnBillUpdated)
{
    const SNetServerConnectionRef bob = Host->AddSilentPlayer("bob", 1);
    Prizes = 20;
    Call("SendBill", { "bob", Int(5), "fee", "" });
    RunUntil(SGameNetBill::Issued);
    // A second bill, so that the first one is not the last in the list when new ones are added
    // during its update.
    Call("SendBill", { "bob", Int(5), "fee", "" });
    Answer(*bob, true);
    // Waits for Prizes and not for a state, since the new bills change State as well.
    for (int i = 0; i < 5000 && Prizes != 0; ++i) {
        PerformWebTransfers(1);
        Run(1);
    }
    // The 2 bills sent to bob and the 20 prizes make 22.
    EXPECT_TRUE((*Host)->Bills->Find(22));
}

// If a tool heard "Error", it would pay again.
TEST_F(GameBills, ArePaidEvenIfTheAnswerIsLost)
{
    // A dedicated server pays without a question, so the payment is sent as soon as the
    // transaction exists.
    Host->Game.IsDedicatedServer = true;
    // Both connections are closed without a response. The lost payment leads to a check, and the
    // lost check must leave the bill in ValidatingPayment.
    for (const char* const request : { "PayQuenzarsTransaction", "IsQuenzarsTransactionPaid" })
        Server.Mischief[request] = CStandInMasterServer::Closes;
    Call("Pay", { "bob", Int(5000), "cup" });
    RunUntil(SGameNetBill::ValidatingPayment);
    for (int i = 0; i < 100; ++i) { // the line is still broken
        PerformWebTransfers(1);
        Run(1);
    }
    EXPECT_EQ(State, SGameNetBill::ValidatingPayment);
    Server.Mischief["IsQuenzarsTransactionPaid"] = CStandInMasterServer::None;
    // The next check is sent only when 10000 ms have passed since the last one, so this wait takes
    // many rounds.
    RunUntil(SGameNetBill::Payed);
    // Though the check was repeated, ValidatingPayement is heard once.
    EXPECT_EQ(Heard, "1 1 CreatingTransaction 0\n1 3 ValidatingPayement 42\n1 4 Payed 42\n");
}

// Even if a server sends one bill after the other, its player is not asked all the time.
TEST_F(GameBills, LimitHowOftenThePlayerIsAsked)
{
    CNetMachine<> ann("ann", true);
    ann.Enable();
    CTestMenuContext menus;
    const CMwNodRef<CGameDialogs> dialogs(new CGameDialogs);
    dialogs->MenuContext = &menus;
    dialogs->Dialogs = NewMenu("FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo");
    ann.Game.Dialogs = dialogs.Get();
    CGameNetFormAdmin bill(CGameNetFormAdmin::Bill);
    // The fields must come in the order of SGameNetBill::Archive: id, transaction, cost, payer,
    // payee, label.
    bill.Payload.Write(u32(1), u32(42), s32(5), CFastString("ann"), CFastString("host"), CFastStringInt(u"cup"));
    for (const bool isOnInternet : { false, true }) {
        SCOPED_TRACE(isOnInternet);
        CGameMasterServer& master = *ann->MasterServer;
        master.IsEnabled = master.IsConnected = master.IsPlayingOnline = isOnInternet;
        u32 questions = 0, longestPeace = 0, peace = 0;
        for (int i = 0; i < 10000; ++i, ann.Frame()) {
            ann.Do([&] { OnAdminFormReceived(*ann, bill, nullptr); });
            const bool isAsked = dialogs->IsDialogShown();
            // Counts the frames in a row without a question; the longest such stretch is checked
            // below.
            peace = isAsked ? 0 : peace + 1;
            longestPeace = std::max(longestPeace, peace);
            if (!isAsked) continue;
            ++questions;
            ann.Do([&] { FindControlByName(dialogs->Dialogs->GetCurrentFrame(), "ButtonNo")->OnAction(); });
        }
        // After the third refusal in a row, further bills are refused without a question. Offline,
        // OnBill drops the bills before they can lead to one.
        EXPECT_EQ(questions, isOnInternet ? 3u : 0u);
        EXPECT_GT(longestPeace, 500u) << "the player's menu has time to open";
        // Longer than the 300000 ms for which bills are refused unasked, so the next bill brings
        // up a question again.
        ann.Frame(600'000);
        ann.Do([&] { OnAdminFormReceived(*ann, bill, nullptr); });
        for (int i = 0; i < 10; ++i) ann.Frame();
        EXPECT_EQ(dialogs->IsDialogShown(), isOnInternet) << "the player may have ordered this one";
        if (isOnInternet)
            ann.Do([&] { FindControlByName(dialogs->Dialogs->GetCurrentFrame(), "ButtonNo")->OnAction(); });
        for (int i = 0; i < 10; ++i) ann.Frame();
    }
    // The dialogs are destroyed before `ann`, which must not keep a pointer to them.
    ann.Game.Dialogs = nullptr;
}

// The player who hosts the game is asked to pay like the others.
TEST_F(GameBills, AskTheHostToConfirmAPayment)
{
    CTestMenuContext menus;
    const CMwNodRef<CGameDialogs> dialogs(new CGameDialogs);
    dialogs->MenuContext = &menus;
    dialogs->Dialogs = NewMenu("FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo");
    Host->Game.Dialogs = dialogs.Get();
    // Both cases run on one host, one after the other. The second question needs no pause after
    // the "no", because refusals are not counted on the machine that hosts.
    for (const auto& [button, state] :
         { std::pair("ButtonNo", SGameNetBill::Refused), { "ButtonYes", SGameNetBill::Payed } }) {
        Call("Pay", { "bob", Int(5000), "cup" });
        // The first round closes the question without an answer, and the second waits until it is
        // shown again and leaves it open for the button.
        for (const bool isMapChanged : { true, false }) {
            for (int i = 0; i < 5000 && !dialogs->IsDialogShown(); ++i) {
                PerformWebTransfers(1);
                Run(1);
            }
            if (isMapChanged)
                Host->Do([&] { dialogs->CloseAllDialogs(); }); // closes the question, which then comes again
        }
        CControlBase* const found = FindControlByName(dialogs->Dialogs->GetCurrentFrame(), button);
        ASSERT_TRUE(found);
        Host->Do([&] { found->OnAction(); });
        RunUntil(state);
    }
    Host->Game.Dialogs = nullptr;
}
