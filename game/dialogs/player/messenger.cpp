// Messages between players. The messenger stays open over any page that is shown, and runs as a task of its own.
#include "game/application/server_wait.h"
#include "game/application/task.h"
#include "game/application/translated.h"
#include "game/cards/kinds/message.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/player/check_login.h"
#include "game/dialogs/player/check_request.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/system_overlay.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"

#include <algorithm>

namespace {

using FMessage = CMwNodRef<CGameNetOnlineMessage>;
using FMessages = CFastBuffer<FMessage>;

// Buttons work in two ways. Those that only change what is shown run their method at once. Those
// that may have to wait for the player or the server answer the dialog with a value of `EAnswer`,
// and the loop in `DialogMessenger` passes this to `Do`. So such actions run one after the other.
class CMessenger : public CGameMenusPart {
    MW_PART(CMessenger, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    CMwRoutine DialogMessenger(CGameCtnApp& app);
    void ForgetAccount() override { Task.Abort(); } // keeps the draft, because the same player may come back

    CFastString Receiver; // the login to which the player writes when the messenger opens, or empty
    // Idle while the messenger is closed. `OpenMessenger` starts it only then, so there is one
    // messenger at a time.
    CGameTask Task;

private:
    // The order counts: `GetList` takes the modes from `Inbox` on as lists, and
    // `DialogMessenger_Update` turns the mode into an index of its tables.
    enum class EMode : u32 { None, Writing, Inbox, Outbox };
    // These share one range with the answers of `CDialogLayer` and must differ from `kNoAnswer`
    // and `kCancel`, which the loop handles itself.
    enum EAnswer : u32 {
        kDiscard = 130,
        kCheckReceiver,
        kSave,
        kSend,
        kSendAll,
        kRemove,
        kRemoveAll,
    };
    CGameMenuFrame* SetUp();
    CGameControlGridCard* FindGrid() const
    {
        return FindNamed<CGameControlGridCard>(Menus.FindSystemDialog("FrameDialogMessenger"), "GridCards");
    }
    // the messages that are shown; null while the player writes one, or without a profile
    FMessages* GetList() const;
    FMessage GetSelected() const;
    // `InboxMessages` holds just what has not been shown yet. Showing the inbox moves it to
    // `ReadMessages`, which makes this false again.
    bool HasNews() const
    {
        return GetSignedInOrCurrentAccount() && !GetSignedInOrCurrentAccount()->InboxMessages.empty();
    }

    void Write(const FMessage& answered);
    void ShowList(EMode mode);
    void ShowListOrWrite();
    bool HasWritten() const // true if there is a text, a subject or a donation
    {
        // A receiver alone does not count, so opening the messenger for another login can replace
        // it without a question.
        return m_Draft && !(m_Draft->Message.empty() && m_Draft->Subject.empty() && m_Draft->Donation == 0);
    }
    CMwRoutineOf<bool> GivesUpDraft();
    void DialogMessenger_OnNewMessage() { Write({}); }
    // Without a selected message this starts a new one, as `GetSelected` then gives null.
    void DialogMessenger_OnReply() { Write(GetSelected()); }
    void DialogMessenger_OnShowInbox() { ShowList(EMode::Inbox); }
    void DialogMessenger_OnShowOutbox() { ShowList(EMode::Outbox); }
    void DialogMessenger_Update();
    void DialogMessenger_UpdateButtons();
    void DialogMessenger_Clean();
    void DialogMessenger_NotifyNewMessages();
    void OnCardCreated(CControlBase* card);
    void OnPick();
    // The card's callback cannot wait for the check, so it hands it to the loop as an answer.
    void OnCheckReceiver() { Menus.AnswerSystem(kCheckReceiver); }

    CMwRoutine Do(CGameCtnApp& app, u32 answer);
    CMwRoutine Save();
    CMwRoutineOf<bool> SendMessages(CGameCtnApp& app, FMessages messages);
    CMwRoutine Send(CGameCtnApp& app);
    CMwRoutine SendAll(CGameCtnApp& app);
    CMwRoutine Remove();
    CMwRoutine RemoveAll();
    // Needs a draft; the callers test `m_Draft` first.
    CMwRoutineOf<bool> IsReceiverKnown()
    {
        return DoCheckLogin(&Menus, m_Draft->ReceiverLogin, ELoginWanted::Known, true);
    }
    // The old draft goes first. Otherwise `Write` would find a draft in writing mode and ask
    // whether to give it up.
    void StartDraft()
    {
        m_Draft = {};
        Write({});
    }

    // `None` lasts only from the opening until the first page is shown.
    EMode m_Mode = EMode::None;
    // `m_Answered` is the message that the player wants to answer. It is kept until the player has agreed to give up
    // the draft.
    FMessage m_Draft, m_Answered;
};

// clang-format off
MW_PART_TABLE(CMessenger, MenusPart<CMessenger>) = { 0x368, {
    ACTION(DialogMessenger_Update),
    ACTION(DialogMessenger_UpdateButtons),
    ACTION(DialogMessenger_OnNewMessage),
    ACTION(DialogMessenger_OnReply),
    ACTION(DialogMessenger_OnShowInbox),
    ACTION(DialogMessenger_OnShowOutbox),
    SYSTEM_ANSWER(DialogMessenger_OnSave, kSave),
    SYSTEM_ANSWER(DialogMessenger_OnSend, kSend),
    SYSTEM_ANSWER(DialogMessenger_OnSendAll, kSendAll),
    SYSTEM_ANSWER(DialogMessenger_OnRemove, kRemove),
    SYSTEM_ANSWER(DialogMessenger_OnRemoveAll, kRemoveAll),
    SYSTEM_ANSWER(DialogMessenger_OnQuit, CDialogLayer::kCancel),
    ACTION(DialogMessenger_Clean),
    ACTION(DialogMessenger_NotifyNewMessages),
} };
// clang-format on

// What the messenger shows.

CGameMenuFrame* CMessenger::SetUp()
{
    CGameMenuFrame* const frame = Menus.FindSystemDialog("FrameDialogMessenger");
    BindMenuControls(Menus, frame,
                     { { "ButtonSave", "DialogMessenger_OnSave" },
                       { "ButtonSend", "DialogMessenger_OnSend" },
                       { "ButtonSendAll", "DialogMessenger_OnSendAll" },
                       { "ButtonRemove", "DialogMessenger_OnRemove" },
                       { "ButtonRemoveAll", "DialogMessenger_OnRemoveAll" },
                       { "ButtonQuit", "DialogMessenger_OnQuit" },
                       { "ButtonNew", "DialogMessenger_OnNewMessage" },
                       { "ButtonReply", "DialogMessenger_OnReply" },
                       { "ButtonInbox", "DialogMessenger_OnShowInbox" },
                       { "ButtonOutbox", "DialogMessenger_OnShowOutbox" } });
    for (const auto& [entry, member] :
         { std::pair("EntryInboxCount", "InboxMessagesCount"), std::pair("EntryOutboxCount", "OutboxMessagesCount") })
        BindControlMember(FindControlByName(frame, entry), CurrentGame().MasterServer.Get(), member);
    return frame;
}

// The pointer leads into the account, which may change while a routine waits. Get it again after a
// `co_await` instead of keeping it.
FMessages* CMessenger::GetList() const
{
    auto* const account = GetSignedInOrCurrentAccount();
    if (!account || m_Mode < EMode::Inbox) return nullptr;
    return m_Mode == EMode::Inbox ? &account->ReadMessages : &account->OutboxMessages;
}

FMessage CMessenger::GetSelected() const
{
    const CGameControlGridCard* const grid = FindGrid();
    // The cast holds because the grid is filled with messages only. Testing `GetList` keeps the
    // draft's own card from counting as a selected message.
    return grid && GetList() ? static_cast<CGameNetOnlineMessage*>(grid->GetNodToDisplay(grid->GetSelectedIndex()))
                             : nullptr;
}

void CMessenger::OnPick()
{
    if (CGameControlGridCard* const grid = FindGrid()) grid->SetSelectedIndex(grid->GetFocusedItemIndex());
}

void CMessenger::OnCardCreated(CControlBase* card)
{
    auto* const message = NodAs<CGameControlCardMessage>(card);
    if (!message) return;
    // Only the draft can be edited; messages in the lists are for reading.
    message->SetEditMode(m_Mode == EMode::Writing);
    message->CheckLoginCallback = { *this, &CMessenger::OnCheckReceiver };
}

void CMessenger::DialogMessenger_UpdateButtons()
{
    const auto* const account = GetSignedInOrCurrentAccount();
    const bool isWriting = m_Mode == EMode::Writing, isInbox = m_Mode == EMode::Inbox,
               isOutbox = m_Mode == EMode::Outbox;
    const std::pair<const char*, bool> buttons[] = {
        { "ButtonInbox", account && !(account->InboxMessages.empty() && account->ReadMessages.empty()) },
        { "ButtonOutbox", account && !account->OutboxMessages.empty() },
        { "ButtonSave", isWriting },
        { "ButtonSend", isWriting || isOutbox },
        { "ButtonSendAll", isOutbox },
        { "ButtonRemove", isInbox || isOutbox },
        { "ButtonRemoveAll", isInbox || isOutbox },
        { "ButtonReply", isInbox },
    };
    for (const auto& [button, isEnabled] : buttons)
        SetControlReadOnly(FindControlByName(Menus.FindSystemDialog("FrameDialogMessenger"), button), !isEnabled);
}

// Moves the new messages to the read ones, of which only the newest 1000 stay. The newest message comes first.
void MoveNewMessages(CGamePlayerProfileChunk_AccountSettings& account)
{
    constexpr size_t kMax = 1000;
    // Emptying the inbox at once matters: the loop updates the messenger in each frame in which
    // `HasNews` is true.
    const FMessages arrived = std::exchange(account.InboxMessages, {});
    for (const FMessage& message : arrived) message->UnusedFlag = true;
    FMessages& read = account.ReadMessages;
    // New messages arrive at the end of the inbox, so they are put in front in reverse: a, b
    // arriving before a read c gives b, a, c. With 998 read messages and 5 new ones, the 3 at the
    // end, the oldest, are then cut off.
    read.insert(read.begin(), arrived.rbegin(), arrived.rend());
    if (read.size() > kMax) read.resize(kMax);
}

void CMessenger::DialogMessenger_Update()
{
    constexpr CFastString (*kNameCard[])(CMwNod*) = {
        [](CMwNod*) -> CFastString { return "Message_New"; },
        [](CMwNod*) -> CFastString { return "Message_In"; },
        [](CMwNod*) -> CFastString { return "Message_Out"; },
    };
    constexpr const char16_t* kTitles[] = { u"Write a new message", u"Inbox", u"Outbox" };
    if (m_Mode == EMode::None) return;
    // Writing gives 0, Inbox 1 and Outbox 2. `None` would wrap around below zero, which is why it
    // returns above.
    const u32 index = u32(m_Mode) - u32(EMode::Writing);
    // Has to come before the grid is filled, because the inbox page shows `ReadMessages` only.
    if (m_Mode == EMode::Inbox && GetSignedInOrCurrentAccount()) MoveNewMessages(*GetSignedInOrCurrentAccount());
    DialogMessenger_UpdateButtons();
    SetControlText(FindControlByName(Menus.FindSystemDialog("FrameDialogMessenger"), "LabelSubTitle"),
                   Translated(kTitles[index]));
    CGameControlGridCard* const grid = FindGrid();
    if (!grid) return;
    const auto cards = MakeCardManager(kNameCard[index]);
    cards->CardCreatedCallback = { *this, &CMessenger::OnCardCreated };
    grid->SetSelectCallback({ *this, &CMessenger::OnPick });
    // Remembers the message and not its place, since new messages shift the places. If the first
    // message is selected and two arrive, it is found again at index 2. If it is gone, nothing is
    // selected.
    const CMwNodRef<CMwNod> selected = grid->GetNodToDisplay(grid->GetSelectedIndex());
    // Without a list the grid gets one card, the draft.
    const FMessages shown = GetList() ? *GetList() : FMessages{ m_Draft };
    grid->Setup(CGameControlGrid::kLocalItems, cards.Get(), shown);
    const auto place = std::ranges::find(shown, selected.Get(), [](const FMessage& each) { return each.Nod(); });
    grid->SetSelectedIndex(selected && place != shown.end() ? u32(place - shown.begin()) : kNoPlace);
}

void CMessenger::DialogMessenger_Clean()
{
    if (CGameControlGridCard* const grid = FindGrid()) grid->SetSelectedIndex(kNoPlace);
}

// Shows new messages if the inbox is open. Otherwise only updates the buttons, so that what the player writes or reads
// stays as it is.
void CMessenger::DialogMessenger_NotifyNewMessages()
{
    m_Mode == EMode::Inbox ? DialogMessenger_Update() : DialogMessenger_UpdateButtons();
}

void CMessenger::ShowList(EMode mode)
{
    // Pressing the button of the open list again changes nothing.
    if (m_Mode == mode) return;
    m_Mode = mode;
    DialogMessenger_Update();
}

// Called after a list may have shrunk. An empty list gives way to the draft that is still there,
// or to a new one.
void CMessenger::ShowListOrWrite() { GetList() && !GetList()->empty() ? DialogMessenger_Update() : Write({}); }

// Shows the draft for writing and creates one if needed; `answered` is null unless the player
// replies. Going from a list back to writing keeps the draft without a question. A reply asks only
// if something is written, while "New" on the writing page asks even for an empty draft.
void CMessenger::Write(const FMessage& answered)
{
    // The player has to agree before a draft is given up.
    if ((answered && HasWritten()) || (m_Mode == EMode::Writing && m_Draft)) {
        m_Answered = answered;
        // The loop asks the player in `GivesUpDraft`. If he agrees, `Do` calls this method again,
        // now without a draft, so it gets past this test.
        return Menus.AnswerSystem(kDiscard);
    }
    if (!m_Draft) {
        m_Draft = new CGameNetOnlineMessage;
        // The sender also tells whose draft this is: `DialogMessenger` drops it if another player
        // has signed in by the next opening.
        if (const auto* const account = GetSignedInOrCurrentAccount()) m_Draft->SenderLogin = account->OnlineLogin;
    }
    if (answered) {
        m_Draft->ReceiverLogin = answered->SenderLogin;
        // The prefix is added each time. In English, "Hello" becomes "[Re]Hello", and the answer
        // to that "[Re][Re]Hello".
        m_Draft->Subject = Translated(u"[Re]") + answered->Subject;
    }
    m_Mode = EMode::Writing;
    DialogMessenger_Update();
}

// Sending, saving and removing messages.

CMwNodRef<CGameMasterServerRequest> NewRequest(const char* name, const FMessages& messages)
{
    const CMwNodRef<CGameMasterServerRequest> request = new CGameMasterServerRequest(name);
    request->AddList("m", messages, [](const FMessage& message) -> CGameMasterServerRequestParams {
        return { { "l", message->ReceiverLogin },
                 { "s", message->Subject },
                 { "t", message->Message },
                 { "q", message->Donation } };
    });
    return request;
}

// Takes the messages by value because it waits, and because `SendAll` passes the outbox itself,
// from which the sent messages are erased below. Returns true only if they were sent; on failure
// the draft and the outbox stay as they are.
CMwRoutineOf<bool> CMessenger::SendMessages(CGameCtnApp& app, FMessages messages)
{
    if (!co_await CheckRequestAllowed(app, NewRequest("CheckSendMessagesAllowed", messages))) co_return false;
    const SGameMasterResult end = co_await AskBehindMessage(app.BasicDialogs, NewRequest("SendMessages", messages));
    const auto isSent = [&](const FMessage& message) { return std::ranges::find(messages, message) != messages.end(); };
    // Looks up the account again after the wait. A draft that is sent directly was never in the
    // outbox, so nothing is erased and this save is skipped.
    if (auto* const account = GetSignedInOrCurrentAccount();
        account && end && std::erase_if(account->OutboxMessages, isSent) != 0)
        app.SaveCurrentProfile(); // saves at once, because the game may end while the message below is shown
    if (end && isSent(m_Draft)) m_Draft = {}; // at once, too, because the session may end
    co_await ShowMessage(app.BasicDialogs, !end ? end.Text
                                           : messages.size() == 1
                                               ? Translated(u"Your message has been successfully sent.")
                                               : Translated(u"Messages successfully sent."));
    co_return bool(end);
}

CMwRoutine CMessenger::Save()
{
    // Holds the message itself, as `m_Draft` may change while the receiver is checked.
    const FMessage draft = m_Draft;
    if (!draft || !GetSignedInOrCurrentAccount()) co_return;
    if (draft->ReceiverLogin.empty()) {
        co_await ShowMessage(Menus.BasicDialogs, Translated(u"You forgot to give the receiver login."));
        co_return;
    }
    // The player may have signed out during the check, so the account is tested a second time.
    if (!co_await IsReceiverKnown() || !GetSignedInOrCurrentAccount()) co_return;
    // The outbox gets the same object that the player has edited. `StartDraft` then has to make a
    // new one, or further typing would change the saved message.
    GetSignedInOrCurrentAccount()->OutboxMessages.push_back(draft);
    StartDraft();
}

CMwRoutine CMessenger::Send(CGameCtnApp& app)
{
    if (m_Mode == EMode::Writing) {
        // Stops at the first step that fails and keeps the draft, so the player can correct it and
        // try again.
        if (m_Draft && co_await IsReceiverKnown() && co_await SendMessages(app, { m_Draft })) StartDraft();
    } else if (const FMessage message = GetSelected(); message && m_Mode == EMode::Outbox) {
        co_await SendMessages(app, { message });
        // Runs whether or not the message was sent: a sent one has left the outbox, a failed one
        // is still listed.
        ShowListOrWrite();
    }
}

CMwRoutine CMessenger::SendAll(CGameCtnApp& app)
{
    const FMessages* const list = m_Mode == EMode::Outbox ? GetList() : nullptr;
    if (!list || list->empty()) co_return;
    // `list` is not used after the question. The list is fetched anew, because the account may be
    // gone by then.
    if (co_await AskConsent(Menus.BasicDialogs, { Translated(u"Are you sure you want to send all messages?") }) &&
        GetList())
        co_await SendMessages(app, *GetList());
    ShowListOrWrite();
}

CMwRoutine CMessenger::Remove()
{
    const FMessage message = GetSelected();
    if (!message ||
        !co_await AskConsent(Menus.BasicDialogs, { Translated(u"Are you sure you want to remove this message?") }))
        co_return;
    // Erases by message, not by place, because the list may have changed during the question. If
    // the message is no longer there, nothing happens.
    if (FMessages* const list = GetList()) std::erase(*list, message);
    ShowListOrWrite();
}

CMwRoutine CMessenger::RemoveAll()
{
    if (!GetList() ||
        !co_await AskConsent(Menus.BasicDialogs, { Translated(u"Are you sure you want to remove all messages?") }))
        co_return;
    // In the inbox this clears the read messages; those that arrived but were not shown yet stay
    // in `InboxMessages`.
    if (FMessages* const list = GetList()) list->clear();
    ShowListOrWrite();
}

CMwRoutineOf<bool> CMessenger::GivesUpDraft()
{
    const bool does =
        co_await AskConsent(Menus.BasicDialogs, { u"Are you sure you want to clear your current message?" });
    if (does) m_Draft = {};
    co_return does;
}

CMwRoutine CMessenger::Do(CGameCtnApp& app, u32 answer)
{
    switch (answer) {
    case kDiscard:
        // The draft is gone when `Write` runs, so it does not ask again. After a refusal
        // `m_Answered` stays set until the next question replaces it.
        if (co_await GivesUpDraft()) Write(std::exchange(m_Answered, {}));
        break;
    case kCheckReceiver:
        if (m_Draft) co_await IsReceiverKnown();
        break;
    case kSave:
        co_await Save();
        break;
    case kSend:
        co_await Send(app);
        break;
    case kSendAll:
        co_await SendAll(app);
        break;
    case kRemove:
        co_await Remove();
        break;
    case kRemoveAll:
        co_await RemoveAll();
        break;
    }
}

// Chooses the first page, then shows the dialog until the player quits or the messenger is no
// longer available. The first page is the draft if a receiver is given, else the inbox if there
// are new messages, else the draft.
CMwRoutine CMessenger::DialogMessenger(CGameCtnApp& app)
{
    CGameMenuFrame* const frame = SetUp();
    DialogMessenger_Clean(); // "Reply" and "Remove" must not mean a letter that was selected last time
    // With the mode of the last opening, `ShowList` could return without filling the grid, and
    // `Write` could ask about a draft that the player has not touched.
    m_Mode = EMode::None;
    // Drops the draft of another player, who was signed in before.
    const auto* const account = GetSignedInOrCurrentAccount();
    if (m_Draft && !(account && EqualsNoCase(m_Draft->SenderLogin, account->OnlineLogin))) m_Draft = {};
    if (const CFastString receiver = std::exchange(Receiver, {}); !receiver.empty()) {
        // A text for "x" is kept unless the player gives it up for "y". If he refuses, the
        // messenger opens with the old draft, still addressed to "x". `HasWritten` is false
        // without a draft, so the second test never reads a null one.
        const bool isToHim = !HasWritten() || m_Draft->ReceiverLogin == receiver || co_await GivesUpDraft();
        Write({});
        if (isToHim) m_Draft->ReceiverLogin = receiver;
        // `Write` has filled the grid before the receiver was set, so it is filled again.
        DialogMessenger_Update();
    } else if (HasNews())
        ShowList(EMode::Inbox);
    else
        Write({});
    const auto show = [&] { return std::make_unique<CShownMenuDialog>(Menus, Menus.ShowSystemDialog(frame)); };
    // A dialog serves for one answer, so a new one is shown after each action. It is shown before
    // the assignment releases the old one.
    for (auto dialog = show();; dialog = show()) {
        while (dialog->GetAnswer() == CDialogLayer::kNoAnswer && app.IsMessengerAvailable()) {
            app.SystemOverlay->SetToolBarForced(false, CGameSystemOverlay::kForcedByNewMessages);
            // Asked in every frame, so messages that arrive while the messenger is open appear
            // without a press.
            if (HasNews()) DialogMessenger_NotifyNewMessages();
            co_await NextFrame();
        }
        const u32 answer = dialog->GetAnswer();
        // An answer given just as the messenger becomes unavailable is dropped.
        if (answer == CDialogLayer::kCancel || !app.IsMessengerAvailable()) break;
        co_await Do(app, answer);
        app.SaveCurrentProfile();
        if (dialog->GetAnswer() == CDialogLayer::kCancel) break; // the player has closed the messenger meanwhile
    }
    app.SaveCurrentProfile();
}

} // namespace

bool CGameCtnApp::IsMessengerAvailable() const
{
    return Game.IsConnectedToMasterServer && IsOfferedOnline("Messenger");
}

// Counts only messages that have not been shown, so it falls to 0 once the inbox is opened.
u32 CGameCtnApp::GetMessagesCount() const
{
    const auto* const account = GetSignedInOrCurrentAccount();
    return account ? u32(account->InboxMessages.size()) : 0;
}

void CGameCtnApp::OpenMessenger(const CFastString& login)
{
    if (!Menus || !IsMessengerAvailable()) return;
    auto& messenger = Menus->Part<CMessenger>();
    // While the messenger is open, a further call is ignored, and its login is not kept for later.
    if (!messenger.Task.IsIdle()) return;
    // Has to be set before the task starts, because the routine takes the receiver from here.
    messenger.Receiver = login;
    messenger.Task.Start(messenger.DialogMessenger(*this));
}

void CGameCtnApp::OnLinkMailTo(const CFastString& login) { OpenMessenger(login); }
