/*
 * Carries a bill through its states with the help of the master server, and offers this to tools
 * as remote methods. On the server, Create sends the first request, Update notices each frame
 * which requests have ended, and OnAnswer picks the next step, so bills stand still unless Update
 * runs. A bill for a remote payer travels in an admin form, and the reply comes back through
 * TakeAnswer. On the payer's machine the same class queues bills in m_Incoming and asks about one
 * at a time. A player who hosts the game goes through that same queue.
 */
#include "game/session/tools/bills.h"

#include "core/archive_fields.h"
#include "core/commands/clock.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "core/text/user_text.h"
#include "game/current_game.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "game/players/net_player_info.h"
#include "game/session/listener.h"
#include "game/session/messages/admin_form.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/tools/named_players.h"
#include "net/master/account_rules.h"

using CBillRequest = SGameNetBill::CRequest;

// The master server replies with the number of the new transaction in "i". It ends up in the
// request's Answer, from where OnAnswer copies it to TransactionId.
static CMwNodRef<CBillRequest> MakeCreation(const SGameNetBill& bill)
{
    return new CBillRequest("CreateQuenzarsTransaction",
                            { { "f", bill.Payer }, { "t", bill.Payee }, { "n", bill.Label }, { "q", bill.Cost } },
                            [](const CGameMasterAnswer& answer, u32& id) { id = answer.Number("i"); });
}

// Nothing is read from the response. If it comes without an error, the payment counts as made, so
// the function sets the answer itself.
static CMwNodRef<CBillRequest> MakePayment(const SGameNetBill& bill)
{
    return new CBillRequest(
        "PayQuenzarsTransaction",
        { { "i", bill.TransactionId }, { "t", bill.Payee }, { "n", bill.Label }, { "q", bill.Cost } },
        [](const CGameMasterAnswer&, u32& isPaid) { isPaid = true; });
}

// The answer becomes 1 or 0 from the flag "p", which OnAnswer turns into Payed or Refused.
static CMwNodRef<CBillRequest> MakeCheck(const SGameNetBill& bill)
{
    return new CBillRequest("IsQuenzarsTransactionPaid", { { "i", bill.TransactionId } },
                            [](const CGameMasterAnswer& answer, u32& isPaid) { isPaid = answer.Flag("p"); });
}

// What the server does with a bill.

void CGameBills::SetState(SGameNetBill& bill, SGameNetBill::EState state, const CFastString& error)
{
    // Indexed by EState, so the order here must follow the enum. Tools receive these spellings,
    // and the help text of GetBillState lists them, so a changed spelling changes what tools see.
    static constexpr const char* kNames[] = {
        "", "CreatingTransaction", "Issued", "ValidatingPayement", "Payed", "Refused", "Error"
    };
    // Error is final. Whatever comes in later for such a bill neither changes it nor reaches the
    // listener again.
    if (bill.State == SGameNetBill::Error) return;
    bill.State = state;
    // With an error text the name becomes, for example, "Error: player disconnected"; without one
    // it is just "Error".
    bill.StateName = kNames[state] + (error.empty() ? "" : ": " + error);
    if (m_Session.EventListener)
        m_Session.EventListener->OnBillUpdated(bill.Id, bill.State, bill.StateName, bill.TransactionId);
}

// Request is set only if the master server object has taken the request. A non-null Request
// therefore means that an answer is still awaited, which Update and TakeAnswer rely on. Without a
// master server the result is false.
bool CGameBills::SendRequest(SGameNetBill& bill, const CMwNodRef<CBillRequest>& request)
{
    CGameMasterServer* const server = m_Session.MasterServer.Get();
    bill.Request = server && server->SendRequest(*request) ? request : nullptr;
    return bool(bill.Request);
}

// The checks come before anything is stored, so a bill that is turned down uses up no id and the
// listener hears nothing of it.
CFastString CGameBills::Create(SGameNetBill bill, u32* id)
{
    if (!IsPlayingOnInternet(m_Session)) return "not connected to the internet";
    if (bill.Cost < 1) return "The transation must be at least 1 quenzar";
    if (bill.Label.empty()) return "no label specified";
    if (bill.Payee.empty()) return "payee invalid";
    // The payer's machine refuses texts of more than 1024 bytes. A text that is not plain ASCII begins with a mark of 3
    // bytes.
    constexpr size_t kLongestLabel = 1021;
    // The limit counts bytes of UTF-8 and not characters, so the label is converted, cut and
    // converted back. With the mark, the longest label takes 1021 + 3 = 1024 bytes.
    const CFastString label = ToUtf8(bill.Label);
    bill.Label = FromUtf8(label.substr(0, GetFittingUtf8Size(label, kLongestLabel)));
    if (!SendRequest(bill, MakeCreation(bill))) return "could not contact masterserver";
    *id = bill.Id = u32(m_Bills.size()) + 1;
    // The id is the position in m_Bills plus one: the first bill has id 1 and index 0. Find and
    // TakeAnswer depend on this, so single bills must not be erased. The bill is stored before
    // SetState, so a listener that is told of it can already find it.
    SetState(m_Bills.emplace_back(std::move(bill)), SGameNetBill::CreatingTransaction);
    return {};
}

// Handles the server's bills first and then the questions to the local player. Both parts may run
// on one machine, when a player hosts the game.
void CGameBills::Update()
{
    // Times are in ms. After a refusal, no bill is shown for `kPause`, so that the player can open the menu and leave.
    // After `kMaxRefusals` in a row, bills are refused without a question for `kGrudge`.
    constexpr u32 kPause = 10000, kMaxRefusals = 3, kGrudge = 300'000;
    // Unsigned subtraction gives the right span even when the clock has wrapped around: with now =
    // 5 and a last answer at 4294967290, 11 ms have passed.
    const u32 now = MwGetTime(EMwClock::Computer), sinceAnswer = now - m_LastAnswerTime;
    // Counts by index because a listener may create bills during this loop. Adding to the end of a
    // deque keeps references such as `bill` valid, but not iterators.
    for (size_t i = 0; i < m_Bills.size(); ++i) {
        SGameNetBill& bill = m_Bills[i];
        // Request is emptied before OnAnswer runs, because OnAnswer may put the next request
        // there. Emptying it afterwards would lose that one. The old request stays alive until the
        // call returns.
        if (bill.Request && !bill.Request->IsRunning) OnAnswer(bill, *std::exchange(bill.Request, nullptr));
        // repeats a check that the master server has not answered
        if (bill.State == SGameNetBill::ValidatingPayment && !bill.Request && now - bill.LastCheck >= kPause)
            CheckPayment(bill);
    }
    // after `kGrudge`, the player is asked again, because the next bill may be for something that the player has
    // ordered
    if (sinceAnswer >= kGrudge) m_RefusalCount = 0;
    // After a refusal at 20000 ms, the next question comes at 30000 ms at the earliest. When the
    // last bill was accepted the count is 0, and the next question needs no pause.
    const bool isPause = m_RefusalCount != 0 && sinceAnswer < kPause;
    // These refusals change neither the count nor the time of the last answer, so `kGrudge` runs
    // from the player's own last refusal, however many bills arrive meanwhile.
    while (m_RefusalCount >= kMaxRefusals && !m_Incoming.empty()) { // refuses these bills without asking the player
        Answer(m_Incoming.front(), false);
        m_Incoming.pop_front();
    }
    if (!m_Question && !m_Incoming.empty() && !isPause && CurrentGame().Dialogs) {
        // The bill is moved into the routine, which keeps it across frames after the queue has
        // dropped its entry.
        m_Question = AskToPay(std::move(m_Incoming.front()));
        m_Incoming.pop_front();
    }
    // Runs the question up to its next wait. Once it has finished it is dropped, which lets the
    // next bill have its turn.
    if (m_Question && !m_Question.Resume()) m_Question = {};
}

// Picks the next step from the state and from whether there is a transaction yet. If the response
// to a creation is lost, there is no transaction to ask about, and the bill goes on to the error
// check below.
void CGameBills::OnAnswer(SGameNetBill& bill, const CBillRequest& request)
{
    if (bill.TransactionId != 0 && !request.Response) {
        // The payment may have been made all the same. Update repeats the check until it is answered.
        if (bill.State != SGameNetBill::ValidatingPayment) CheckPayment(bill);
        // A bill that is already being validated keeps its state here. Update sends the next check
        // when 10000 ms have passed since LastCheck.
        return;
    }
    if (request.HasError()) return SetState(bill, SGameNetBill::Error, ToUtf8(request.ErrorMessage));
    // On a dedicated server, the answers to the creation and to the payment both arrive in the
    // state CreatingTransaction, so TransactionId has to tell them apart. The creation's answer of
    // 42 is stored and the bill issued; the payment's answer then finds 42 there and leads to
    // Payed.
    if (bill.State == SGameNetBill::CreatingTransaction && bill.TransactionId == 0) {
        bill.TransactionId = request.Answer;
        Issue(bill);
    } else
        SetState(bill, request.Answer ? SGameNetBill::Payed : SGameNetBill::Refused);
}

// Takes one of three ways: a hosting player is asked through m_Incoming, a dedicated server pays
// at once, and another player is sent the bill. In the first two, the state stays
// CreatingTransaction until an answer comes.
void CGameBills::Issue(SGameNetBill& bill)
{
    // 0 stands for "no transaction", so an answer of 0 cannot be used as a number.
    if (bill.TransactionId == 0) return SetState(bill, SGameNetBill::Error);
    if (EqualsNoCase(bill.Payer, m_Session.LocalPlayer->GetLogin())) {
        // The queue gets a copy. The bill in m_Bills is the one whose state changes, once the
        // player's answer reaches TakeAnswer.
        if (!CurrentGame().IsDedicatedServer)
            m_Incoming.push_back(bill);
        else if (!SendRequest(bill, MakePayment(bill)))
            SetState(bill, SGameNetBill::Error);
        return;
    }
    const CGameNetPlayerInfo* const payer = FindPlayerInfoByLogin(m_Session, bill.Payer);
    if (!payer) return SetState(bill, SGameNetBill::Error, "player disconnected");
    CGameNetFormAdmin form(CGameNetFormAdmin::Bill);
    form.Payload.Write(bill);
    SendAdminFormTo(m_Session, form, payer->GetPlayerId());
    SetState(bill, SGameNetBill::Issued);
}

// Has the master server say whether the bill is paid, instead of relying on the payer's word.
// Update calls this again while no answer comes.
void CGameBills::CheckPayment(SGameNetBill& bill)
{
    bill.LastCheck = MwGetTime(EMwClock::Computer);
    // The state is set only on the first check, so that the listener is not told the same thing at
    // each repeat.
    if (bill.State != SGameNetBill::ValidatingPayment) SetState(bill, SGameNetBill::ValidatingPayment);
    if (!SendRequest(bill, MakeCheck(bill))) SetState(bill, SGameNetBill::Error);
}

// Reads the fields in the order in which Answer writes them: both must change together.
void CGameBills::TakeAnswer(CClassicArchive& archive, const CFastString& payer)
{
    u32 id = 0, transactionId = 0;
    bool isPaid = false;
    DoFields(archive, id, transactionId, isPaid);
    // Drops an answer whose sender is not the payer of the bill. Find comes first, because it
    // rules out ids such as 0 for which id - 1 is no valid index.
    if (!Find(id) || !EqualsNoCase(m_Bills[id - 1].Payer, payer)) return;
    SGameNetBill& bill = m_Bills[id - 1];
    // The comparison relies on the order of EState. CreatingTransaction has to be let through as
    // well, because a hosting player's bill is still in that state when the answer comes. A second
    // answer finds a later state and is ignored.
    const bool isAsked = bill.TransactionId != 0 && !bill.Request && bill.State <= SGameNetBill::Issued;
    if (!isAsked) return; // the payer was not asked, or has already answered
    // A "yes" is checked with the master server; a "no" ends the bill directly.
    isPaid ? CheckPayment(bill) : SetState(bill, SGameNetBill::Refused);
}

void CGameBills::OnPayerLeft(const CGameNetPlayerInfo& player)
{
    for (size_t i = 0; i < m_Bills.size(); ++i) {
        SGameNetBill& bill = m_Bills[i];
        if (!EqualsNoCase(bill.Payer, player.GetLogin())) continue;
        // This call changes the state, so the next line then skips the bill. Only bills whose
        // transaction is still being created go on to be cancelled.
        if (bill.State == SGameNetBill::Issued) CheckPayment(bill); // the payer may have paid before leaving
        if (bill.State != SGameNetBill::CreatingTransaction) continue;
        if (bill.Request) bill.Request->Cancel();
        bill.Request = nullptr;
        SetState(bill, SGameNetBill::Error, "player disconnected");
    }
}

void CGameBills::Clear()
{
    // First ends what concerns the local player, then the server's own bills. Since ids follow
    // from the size of m_Bills, they start at 1 again afterwards.
    OnServerLost();
    for (SGameNetBill& bill : m_Bills)
        if (bill.Request) bill.Request->Cancel();
    m_Bills.clear();
}

// What the payer's machine does with a bill.

void CGameBills::OnBill(CClassicArchive& archive)
{
    // The bill that the player is being asked about has already left the queue. With one question
    // open and three bills waiting, a fifth one is refused at once.
    constexpr size_t kMaxWaiting = 3;
    SGameNetBill bill;
    bill.Archive(archive);
    MakeOneLine(bill.Label);
    SanitizeLogin(bill.Payee);
    // Such a bill is dropped without an answer. AskToPay relies on the positive cost, because it
    // converts it to unsigned: -1 would be shown as a number of 20 digits.
    if (bill.Cost <= 0 || !IsPlayingOnInternet(m_Session)) return;
    if (m_Incoming.size() >= kMaxWaiting) return Answer(bill, false);
    m_Incoming.push_back(std::move(bill));
}

// Drops the open question without answering it. The refusals are forgotten too, so that they do
// not count against the next server.
void CGameBills::OnServerLost()
{
    m_Incoming.clear();
    m_Question = {};
    m_RefusalCount = 0;
}

namespace {
// Tells a "no" from a question that was closed in another way, since AskConsent returns false in
// both cases.
struct CRefusal : CMwNod {
    void Set() { IsSet = true; }
    bool IsSet = false;
};
} // namespace

// Asks the player to pay. A player who agrees is reported as having paid even if the payment has failed here, because
// the server asks the master server whether it was made.
CMwRoutine CGameBills::AskToPay(SGameNetBill bill)
{
    const std::u16string_view text = CClassicI18n::s_Instance.Translate(u"Pay $0f0%1$z Quenzars to %2?\n%3");
    const CFastStringInt question =
        FormatArgs(text, { WidenLatin1(Grouped(u64(bill.Cost))), WidenLatin1(bill.Payee), bill.Label });
    // Holds its own reference, because the routine goes on over many frames.
    const CMwNodRef<CGameDialogs> dialogs = CurrentGame().Dialogs.Get();
    const CMwNodRef<CRefusal> refusal = new CRefusal;
    bool isAccepted = false;
    while (!isAccepted && !refusal->IsSet) { // asks again if a new map has closed the question
        while (dialogs->IsDialogShown()) co_await NextFrame();
        isAccepted = co_await AskConsent(dialogs, { .Message = question, .OnNo = { *refusal, &CRefusal::Set } });
    }
    if (isAccepted) {
        const SGameMasterResult end = co_await AskMasterServer(MakePayment(bill));
        if (!end) co_await ShowMessage(dialogs, end.Text);
    }
    // An accepted bill ends the row of refusals. On the machine that hosts the game the count
    // stays 0, so its player gets neither the pause nor the refusals without a question.
    m_RefusalCount = isAccepted || m_Session.IsServer ? 0 : m_RefusalCount + 1;
    m_LastAnswerTime = MwGetTime(EMwClock::Computer);
    Answer(bill, isAccepted);
}

void CGameBills::Answer(const SGameNetBill& bill, bool isAccepted)
{
    CGameNetFormAdmin form(CGameNetFormAdmin::BillAnswer);
    form.Payload.Write(bill.Id, bill.TransactionId, isAccepted);
    SendAdminForm(m_Session, form);
}

// Methods for tools

static xmlrpc_value* AnswerBill(CGameNetwork& session, const SToolCall& call, SGameNetBill bill)
{
    // An empty text from Create means success, and the tool gets the id. Otherwise it gets the
    // reason, and `id` is not used.
    u32 id = 0;
    const CFastString refusal = session.Bills->Create(std::move(bill), &id);
    return refusal.empty() ? xmlrpc_int_new(call, s32(id)) : AnswerTool(call, refusal);
}

// The payee need not be in the game, as no player is looked up. An empty login is turned down by
// Create.
static xmlrpc_value* Pay(CGameNetwork& session, const SToolCall& call, const CFastString& payee, s32 cost,
                         const CFastStringInt& label)
{
    return AnswerBill(session, call,
                      { .Payer = session.LocalPlayer->GetLogin(),
                        .Payee = NormalizeLogin(payee, false),
                        .Label = label,
                        .Cost = cost });
}

// The payer must be in the session, because the bill is sent to that player's machine. The login
// is taken from the player found and not from the tool's text: "BOB" becomes "bob".
static xmlrpc_value* SendBill(CGameNetwork& session, const SToolCall& call, const CFastString& payer, s32 cost,
                              const CFastStringInt& label, const CFastString& payee)
{
    const CGameNetPlayerInfo* const player = FindNamedPlayer(session, payer);
    if (!player) return AnswerTool(call, "Payer login unknown.");
    return AnswerBill(session, call,
                      { .Payer = player->GetLogin(),
                        .Payee = payee.empty() ? session.LocalPlayer->GetLogin() : NormalizeLogin(payee, false),
                        .Label = label,
                        .Cost = cost });
}

// A negative id becomes a very large unsigned one, -1 for example 4294967295, so Find rejects it
// like other unknown ids.
static xmlrpc_value* GetBillState(CGameNetwork& session, const SToolCall& call, s32 id)
{
    const SGameNetBill* const bill = session.Bills->Find(u32(id));
    if (!bill) return AnswerTool(call, "Invalid BillId");
    return BuildRpcValue(call, "{s:i,s:s,s:i}", "State", bill->State, "StateName", bill->StateName, "TransactionId",
                         bill->TransactionId);
}

// Returns the amount that is already known here and sends no request. 0 can also mean that the
// amount is unknown or that there is no master server.
static xmlrpc_value* GetServerQuenzars(CGameNetwork& session, const SToolCall& call)
{
    const CGameMasterServer* const server = session.MasterServer.Get();
    return xmlrpc_int_new(call, server ? s32(server->Quenzars.value_or(0)) : 0);
}

std::span<const SToolMethod> GetBillMethods()
{
    // In a signature such as "i:sis", the result stands before the colon and the parameters after
    // it: here an integer, from a text, an integer and a text, as Pay takes them. The table is
    // static, so the returned span stays valid.
    static constexpr SToolMethod kMethods[] = {
        { 70, "Pay", "i:sis", kRpcAdmin, kServersOnly, kRun<Pay>,
          "Pay quenzars from the server account to a player, returns the BillId. This method takes three parameters: "
          "<i>Login</i> of the payee, <i>Cost</i> in quenzars to pay and a <i>Label</i> to send with the payment. The "
          "creation of the transaction itself may cost quenzars, so you need to have quenzars on the server account. "
          "Only available to Admin." },
        { 71, "SendBill", "i:siss", kRpcAdmin, kServersOnly, kRun<SendBill>,
          "Create a bill, send it to a player, and return the BillId. This method takes four parameters: "
          "<i>LoginFrom</i> of the payer, <i>Cost</i> in quenzars the player has to pay, <i>Label</i> of the "
          "transaction and an optional <i>LoginTo</i> of the payee (if empty string, then the server account is used). "
          "The creation of the transaction itself may cost quenzars, so you need to have quenzars on the server "
          "account. Only available to Admin." },
        { 72, "GetBillState", "S:i", kRpcUser, kAnySession, kRun<GetBillState>,
          "Returns the current state of a bill. This method takes one parameter, the <i>BillId</i>. Returns a struct "
          "containing <i>State</i>, <i>StateName</i> and <i>TransactionId</i>. Possible enum values are: "
          "<i>CreatingTransaction</i>, <i>Issued</i>, <i>ValidatingPayement</i>, <i>Payed</i>, <i>Refused</i>, "
          "<i>Error</i>." },
        { 73, "GetServerQuenzars", "i:", kRpcAdmin, kServersOnly, kRun<GetServerQuenzars>,
          "Returns the current number of quenzars on the server account." },
        { 74, "GetServerCoppers", "i:", kRpcAdmin, kServersOnly, kRun<GetServerQuenzars>, "(deprecated)",
          kFirstVersion },
    };
    return kMethods;
}
