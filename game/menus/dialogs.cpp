/*
 * Shows messages, questions, wait messages and file dialogs in the frames of one menu, and reports
 * each result through a shared answer and the calls OnYes and OnNo. PrepareDialog makes the answer
 * and replaces the former dialog, the caller fills the frame, and Show displays it. A button then
 * leads to Answer, which stores the result, closes the dialog and calls OnYes or OnNo. Wait
 * messages are also listed in m_Waits, from which ReturnToWait brings back the newest one when no
 * dialog is shown. m_Answer belongs to the current dialog and is null when there is none.
 */
#include "game/menus/dialogs.h"

#include "control/entry.h"
#include "control/label.h"
#include "control/lists/grid.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "core/gm/gm_real.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/current_game.h"
#include "game/files/game_fid.h"
#include "game/menus/list_rows.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/typed_name.h"
#include "game/user_folders.h"
#include "system/paths.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameDialogs) = {
    .ClassId = 0x03030000,
    .Factory = MwNew<CGameDialogs>,
    .Members = {
        NODE(Dialogs, CGameMenu),
        ACTION(HideDialogs),
        ACTION(DoMessage_Ok),
        ACTION(AskYesNo_No),
        ACTION(AskYesNo_Yes),
        FIELD(String),
        ACTION(DialogSaveAs_HierarchyUp),
        FIELD(DialogSaveAs_Path, .Access = kRead),
        ACTION(DialogSaveAs_OnRefresh),
        ACTION(DialogSaveAs_OnValidate),
        ACTION(DialogSaveAs_OnCancel),
        NODE(DialogSaveAs_Files, CGameFid, .Access = kRead),
        FIELD(Progress, .Access = kRead, .Min = 0, .Max = 1),
    },
};
// clang-format on

CGameDialogs::CGameDialogs() = default;
// Code that still holds the answer to an open question finds No in it afterwards. An open wait
// message keeps None.
CGameDialogs::~CGameDialogs() { ReplaceDialog({}, nullptr); }

// The dialog that is shown.

void CGameDialogs::ReplaceDialog(const SAnswerRules& answerRules, std::shared_ptr<EDialogAnswer> answer)
{
    // A replaced dialog calls neither OnYes nor OnNo: its rules are overwritten, and just the
    // shared answer tells what happened. For wait messages AnswerIfReplaced is None, so a covered
    // one stays unanswered and can come back.
    if (m_Answer && *m_Answer == EDialogAnswer::None) *m_Answer = m_AnswerRules.AnswerIfReplaced;
    m_AnswerRules = answerRules;
    m_Answer = std::move(answer);
}

CGameMenuFrame* CGameDialogs::FindDialogFrame(std::string_view name) const
{
    return Dialogs && MenuContext && !CurrentGame().IsDedicatedServer ? Dialogs->FindFrame(CMwId(name)) : nullptr;
}

// Returns the frame `frame`, which the caller fills and shows. If the frame cannot be shown, returns null, and sets the
// answer to `answerRules.AnswerIfUnseen`. If this answer is Yes or No, also calls OnYes or OnNo.
CGameMenuFrame* CGameDialogs::PrepareDialog(std::string_view frame, const SAnswerRules& answerRules, CAnswer* answer)
{
    // `own` can be written, while the caller gets a read-only pointer to the same value.
    const auto own = std::make_shared<EDialogAnswer>(EDialogAnswer::None);
    *answer = own;
    if (CGameMenuFrame* found = FindDialogFrame(frame)) {
        // Happens only once the frame is found. A dialog that cannot be shown leaves the current
        // one open and unanswered.
        ReplaceDialog(answerRules, own);
        UpdateBindingsForOwner(found, *this, true);
        return found;
    }
    *own = answerRules.AnswerIfUnseen;
    // Wait messages have None here, so they call neither function.
    if (*own == EDialogAnswer::Yes) answerRules.OnYes();
    if (*own == EDialogAnswer::No) answerRules.OnNo();
    return nullptr;
}

void CGameDialogs::Show(CGameMenuFrame& frame, u32 playsSound)
{
    // Kept for HideMenu, which gets the same value when the dialog closes.
    m_PlaysSound = playsSound;
    // Holds a link and tests it, because the menu may still exist when this object is gone. If
    // other code closes the menu, the answer becomes No, but OnNo is not called.
    Dialogs->OnClosed = [self = CMwNodLink<CGameDialogs>(this)] {
        if (self) self->AnswerNoIfUnanswered();
    };
    MenuContext->ShowMenu(*Dialogs, playsSound);
    frame.SetIsVisible(true);
}

CGameDialogs::CAnswer CGameDialogs::ShowDialogFrame(CGameMenuFrame& frame, u32 playsSound)
{
    const auto answer = std::make_shared<EDialogAnswer>(EDialogAnswer::None);
    // The default rules call no function, and give No if another dialog takes the place of this
    // one.
    ReplaceDialog({}, answer);
    Show(frame, playsSound);
    return answer;
}

// Closes the dialog before it calls OnYes or OnNo, because these may show the next dialog. While
// KeepsAnsweredWaitMessages is set, a wait message stays open.
void CGameDialogs::Answer(EDialogAnswer answer)
{
    // Ignores a second press of a button, and a press after the menu was closed by other code.
    if (!m_Answer || *m_Answer != EDialogAnswer::None) return;
    // OnYes or OnNo may release the last other reference to this object, which ReturnToWait below
    // still needs.
    const auto held = Hold(this);
    *m_Answer = answer;
    // Taken out before the call, because a dialog that OnYes or OnNo opens overwrites
    // m_AnswerRules, and with it the function that is running.
    const SAnswerRules answerRules = std::exchange(m_AnswerRules, {});
    if (!IsWaitKeptWhenAnswered()) Close();
    answer == EDialogAnswer::Yes ? answerRules.OnYes() : answerRules.OnNo();
    // Does nothing if OnYes or OnNo has opened another dialog. Otherwise the wait message that was
    // covered returns.
    ReturnToWait();
}

// Answers the open dialog with No if it has no answer yet. Also called when other code closes the menu.
void CGameDialogs::AnswerNoIfUnanswered()
{
    if (m_Answer && *m_Answer == EDialogAnswer::None) *m_Answer = EDialogAnswer::No;
}

void CGameDialogs::Close()
{
    AnswerNoIfUnanswered();
    // Must come before m_Answer is reset, because IsWaitShown compares it with the newest wait
    // message. In the other order, the closed wait message would stay in the list and could come
    // back.
    if (IsWaitShown()) m_Waits.pop_back();
    // Reset before the menu is hidden, so that a call of OnClosed finds no answer to change.
    m_Answer = nullptr;
    if (IsDialogShown() && MenuContext) MenuContext->HideMenu(*Dialogs, m_PlaysSound);
}

void CGameDialogs::HideDialogs()
{
    // A wait message that is kept in spite of an answer is not hidden from here either.
    // CloseDialog with its answer still ends it.
    if (IsWaitKeptWhenAnswered()) return;
    Close();
    ReturnToWait();
}

void CGameDialogs::CloseAllDialogs()
{
    // Done first, so that ReturnToWait finds nothing to show again. The answers of covered wait
    // messages stay as they are.
    if (!KeepsAnsweredWaitMessages) m_Waits.clear();
    HideDialogs();
}

void CGameDialogs::CloseDialog(const CAnswer& answer)
{
    if (!answer) return;
    // Something else is current, so the screen must not change. If the answer belongs to a covered
    // wait message, the entry goes and the answer keeps its value. A question that was replaced
    // has no entry, so nothing happens.
    if (m_Answer != answer) {
        std::erase_if(m_Waits, [&](const SWait& wait) { return wait.Answer.lock() == answer; });
        return;
    }
    Close();
    ReturnToWait();
}

bool CGameDialogs::IsDialogShown() const { return Dialogs && Dialogs->IsDisplayed; }

// Centres the message if it is short or `centresMessage` is set, and makes the background as large as the content in
// front of it.
void CGameDialogs::FitDialogFrame(CGameMenuFrame& frame, bool centresMessage)
{
    auto* const grid = FindNamed<CControlGrid>(&frame, "GridContent");
    if (auto* const label = FindNamed<CControlLabel>(&frame, "LabelMessage")) {
        // One line is centred, two or more are aligned to the left, unless the caller asks for
        // centring.
        const bool isShort = centresMessage || label->GetLineCount() < 2;
        label->AlignHorizontal = isShort ? EAlignHorizontal::HCenter : EAlignHorizontal::Left;
        label->ForgetTextSize();
        // moves the box of the text to where AlignHorizontal wants it
        if (!label->Box.IsEmpty()) label->SetSize(label->GetSize());
        label->Clean();
        label->Draw();
    }
    // Follows the work on the label, because the box measured below has to fit the new text.
    RefreshControl(grid);
    auto* const background = FindNamed<CControlQuad>(&frame, "QuadBg", false);
    // The block below dereferences `background`, so it relies on a default box being empty when
    // the grid or the background is missing.
    const GmBoxAligned box = grid && background ? grid->ComputeBox() : GmBoxAligned();
    if (!box.IsEmpty()) {
        background->Box = box;
        background->Draw();
        GmIso4 place;
        frame.GetChildRelativeLocation(&place, *background);
        // Puts the background at the origin of the frame but keeps its depth: an offset of (0.3,
        // -0.1, 0.05) becomes (0, 0, 0.05).
        place.Transl.x = place.Transl.y = 0;
        place.MultLeft(frame.GetLocation());
        background->SetLocation(place);
        frame.OnChildLocationChanged(*background);
    }
    frame.Draw();
}

// Messages and questions.

static void SetUpButton(CGameMenuFrame& frame, std::string_view name, const CFastStringInt& label,
                        CGameDialogs& dialogs, std::string_view action)
{
    CControlBase* const button = FindControlByName(&frame, name);
    SetControlText(button, label);
    // An empty label is how callers ask for no button, as in a message without OK or a wait
    // message without Abort.
    SetControlVisible(button, !label.empty());
    BindControlMember(button, &dialogs, action);
}

// A message that begins with "||" is not translated, because it was translated already, or holds what somebody has
// typed.
static void SetMessage(CGameMenuFrame* frame, const CFastStringInt& message)
{
    CControlBase* const label = FindControlByName(frame, "LabelMessage");
    if (message.starts_with(u"||"))
        SetControlUserText(label, message.substr(2));
    else
        SetControlText(label, message);
}

CGameDialogs::CAnswer CGameDialogs::DoMessage(const CFastStringInt& message, const CFastStringInt& button,
                                              const CMwNodCall<>& onOk, bool takesFocus)
{
    // Must come before PrepareDialog, which finds no frame on a dedicated server, so that the
    // function returns early.
    if (CurrentGame().IsDedicatedServer && !button.empty()) Log(ToUtf8(I18nSkipContextTag(message)));
    CAnswer answer;
    // A message that cannot be shown counts as confirmed, so `onOk` runs at once and the program
    // goes on. A message that is replaced gets No, and `onOk` does not run.
    CGameMenuFrame* const frame =
        PrepareDialog("FrameMessage", { .AnswerIfUnseen = EDialogAnswer::Yes, .OnYes = onOk }, &answer);
    if (!frame) return answer;
    SetUpButton(*frame, "ButtonOk", button, *this, "DoMessage_Ok");
    SetMessage(frame, message);
    Show(*frame, 0);
    CControlBase* const ok = FindControlByName(frame, "ButtonOk");
    if (takesFocus)
        FocusControlOrCardContent(ok);
    else if (ok)
        Unfocus(ok->GetCommandTarget());
    FitDialogFrame(*frame);
    return answer;
}

CGameDialogs::CAnswer CGameDialogs::StartWait(SWait wait)
{
    CAnswer answer;
    // None in both cases keeps the wait open: a covered wait message must be unanswered for
    // ReturnToWait to show it again.
    wait.AnswerRules.AnswerIfUnseen = wait.AnswerRules.AnswerIfReplaced = EDialogAnswer::None;
    // Without a frame the wait is not listed. Its answer stays None, and later changes of its text
    // or progress have no effect.
    if (!PrepareDialog(wait.IsThrobber ? "FrameThrobber" : "FrameWaitMessage", wait.AnswerRules, &answer))
        return answer;
    // A weak pointer. While the wait message is current, m_Answer keeps the answer alive, but once
    // it is covered, only the caller's copy does. A caller that drops the returned answer
    // therefore loses the wait message when another dialog covers it.
    wait.Answer = m_Answer;
    m_Waits.push_back(std::move(wait));
    ShowWait();
    return answer;
}

static CFastStringInt GetWaitText(const CFastStringInt& message, const CFastStringInt& detail)
{
    // "Loading" with the detail "3/10" gives "Loading 3/10".
    return detail.empty() ? message : FormatArgs(u"%1 %2", { message, detail });
}

void CGameDialogs::ShowWait()
{
    // A copy, because showing or hiding the menu may run code that changes m_Waits.
    const SWait wait = m_Waits.back();
    const SWaitMessage& values = wait.Message;
    const bool isThrobber = wait.IsThrobber;
    CGameMenuFrame* const frame = FindDialogFrame(isThrobber ? "FrameThrobber" : "FrameWaitMessage");
    if (!frame) return;
    if (isThrobber) {
        BindControlMember(FindControlByName(frame, "ButtonCancel"), this, "DoMessage_Ok");
        return Show(*frame, 0);
    }
    // If the wait message has no text, the menu of the dialogs is hidden, because the code that waits shows a screen of
    // its own.
    if (values.Message.empty()) {
        // Otherwise hiding the menu could call AnswerNoIfUnanswered and end the wait. m_Answer
        // stays set, so the wait goes on without a picture.
        Dialogs->OnClosed = nullptr;
        if (IsDialogShown()) MenuContext->HideMenu(*Dialogs, m_PlaysSound);
        return;
    }
    SetMessage(frame, GetWaitText(values.Message, wait.Detail));
    // All wait messages share this one member, so it is loaded from the entry whenever one is
    // shown.
    Progress = wait.Progress;
    CControlBase* const bar = FindControlByName(frame, "Progress");
    SetControlVisible(bar, values.HasProgress);
    BindControlMember(bar, this, "Progress");
    SetUpButton(*frame, "ButtonAbort", values.Abort, *this, "DoMessage_Ok");
    // If one wait message follows another, the frame may be visible already, and only its content
    // changes.
    if (!frame->GetIsVisible()) Show(*frame, 0);
    FitDialogFrame(*frame);
}

bool CGameDialogs::IsWaitShown() const
{
    // m_Answer is tested first, because an expired entry gives null, which would equal a null
    // m_Answer.
    return m_Answer && !m_Waits.empty() && m_Waits.back().Answer.lock() == m_Answer;
}

// Shows the newest wait message again, unless a dialog is shown. A wait message lasts until it is closed or answered,
// or until nobody holds its answer any more. While KeepsAnsweredWaitMessages is set, it stays in spite of an answer.
void CGameDialogs::ReturnToWait()
{
    if (IsDialogShown()) return;
    // Drops finished entries from the newest on. If the newest has expired and the one before it
    // is still unanswered, the first is removed and the second is shown.
    for (; !m_Waits.empty(); m_Waits.pop_back()) {
        const auto answer = m_Waits.back().Answer.lock();
        if (!answer || (*answer != EDialogAnswer::None && !KeepsAnsweredWaitMessages)) continue;
        // Restores the rules too, because the dialog in between has overwritten them. Without
        // them, a press of the button would not call this wait message's OnYes.
        ReplaceDialog(m_Waits.back().AnswerRules, answer);
        return ShowWait();
    }
}

CGameDialogs::CAnswer CGameDialogs::DoWaitMessage(const SWaitMessage& values) { return StartWait({ {}, values }); }

CGameDialogs::CAnswer CGameDialogs::DoThrobber(const CMwNodCall<>& onCancel)
{
    // The button for cancelling is bound to DoMessage_Ok and so answers Yes, which is why
    // `onCancel` goes into OnYes.
    return StartWait({ .AnswerRules = { .OnYes = onCancel }, .IsThrobber = true });
}

template <class T> void CGameDialogs::ChangeWait(const CAnswer& answer, T change)
{
    const auto wait = std::ranges::find_if(m_Waits, [&](const SWait& each) { return each.Answer.lock() == answer; });
    // A null `answer` matches any expired entry, so the search result alone is not enough.
    if (!answer || wait == m_Waits.end()) return;
    const CFastStringInt former = GetWaitText(wait->Message.Message, wait->Detail);
    change(*wait);
    if (answer != m_Answer) return; // another dialog is open: ReturnToWait shows the changed message after it
    Progress = wait->Progress;
    const CFastStringInt text = GetWaitText(wait->Message.Message, wait->Detail);
    CGameMenuFrame* const frame = FindDialogFrame("FrameWaitMessage");
    // Lays the frame out again only if the text differs. When progress goes from 0.4 to 0.5 with
    // the same detail, setting Progress is enough, because the bar is bound to it.
    if (text == former || !frame) return;
    SetMessage(frame, text);
    FitDialogFrame(*frame);
}

void CGameDialogs::SetWaitMessage(const CAnswer& wait, const CFastStringInt& message)
{
    ChangeWait(wait, [&](SWait& it) { it.Message.Message = message; });
}

void CGameDialogs::SetWaitProgress(const CAnswer& wait, float progress, const CFastStringInt& detail)
{
    ChangeWait(wait, [&](SWait& it) {
        // Keeps the value in the range that the class table gives for Progress: 1.2 becomes 1.
        it.Progress = ClampReal(progress, 0, 1);
        it.Detail = detail;
    });
}

CGameDialogs::CAnswer CGameDialogs::DoAskYesNo(const SQuestion& question)
{
    CAnswer answer;
    // Nobody can answer on a dedicated server, so the question counts as agreed and OnYes runs.
    // Elsewhere, a missing frame means No and runs OnNo.
    const EDialogAnswer unseen = CurrentGame().IsDedicatedServer ? EDialogAnswer::Yes : EDialogAnswer::No;
    CGameMenuFrame* const frame = PrepareDialog(
        "FrameAskYesNo", { .AnswerIfUnseen = unseen, .OnYes = question.OnYes, .OnNo = question.OnNo }, &answer);
    if (!frame) return answer;
    SetMessage(frame, question.Message);
    SetUpButton(*frame, "ButtonYes", question.Yes.empty() ? u"Yes" : question.Yes, *this, "AskYesNo_Yes");
    SetUpButton(*frame, "ButtonNo", question.No.empty() ? u"No" : question.No, *this, "AskYesNo_No");
    Show(*frame, 1);
    FitDialogFrame(*frame);
    return answer;
}

CGameDialogs::CAnswer CGameDialogs::DoAskString(const STextQuestion& question)
{
    CAnswer answer;
    // If the frame cannot be shown, OnCancel runs at once. If another dialog replaces the
    // question, the answer is No as well, but OnCancel does not run.
    CGameMenuFrame* const frame =
        PrepareDialog("FrameAskString", { .OnYes = question.OnOk, .OnNo = question.OnCancel }, &answer);
    if (!frame) return answer;
    String = question.Text;
    SetMessage(frame, question.Message);
    auto* const entry = FindNamed<CControlEntry>(frame, "Entry");
    if (entry) {
        // Both are needed to bind the entry to the caller's object. If one is missing, the text
        // goes to String.
        const bool hasOwner = question.Owner && !question.Member.empty();
        BindControlMember(entry, hasOwner ? question.Owner : this, hasOwner ? question.Member : "String");
        entry->Type = question.IsAscii ? EEntryType::Ascii7bit : EEntryType::String;
        // kNoPlace stands for no choice and gives the default of 40.
        entry->MaxLength = question.MaxLength == kNoPlace ? STextQuestion().MaxLength : question.MaxLength;
        entry->IsPassword = question.IsPassword;
    }
    CControlBase* const ok = FindControlByName(frame, "ButtonOk");
    CControlBase* const cancel = FindControlByName(frame, "ButtonCancel");
    SetControlVisible(ok, true);
    SetControlVisible(cancel, question.HasCancel);
    // The two buttons reuse the actions of the yes-no question, so OK leads to OnOk and Cancel to
    // OnCancel.
    BindControlMember(ok, this, "AskYesNo_Yes");
    BindControlMember(cancel, this, "AskYesNo_No");
    Show(*frame, 1);
    FitDialogFrame(*frame);
    FocusControlOrCardContent(entry);
    return answer;
}

// File dialogs.

static CGameDialogs::CFiles ListFiles(const CGameDialogs::SFiles& files)
{
    UserFolders().Refresh(files.Kind, true); // the user may just have put the file there
    return CGameFid::ListFids(files.Kind, files.ClassId, files.FurtherClassIds, files.IsRecursive);
}

CGameDialogs::CAnswer CGameDialogs::DoDialogChooseFolder(const SFiles& files, const SFileQuestion& question)
{
    return DoFileDialog(ListFiles(files), question, EFileMode::ChooseFolder);
}

CGameDialogs::CAnswer CGameDialogs::DoDialogOpen(const SFiles& files, const SFileQuestion& question)
{
    return DoFileDialog(ListFiles(files), question, EFileMode::Open);
}

CGameDialogs::CAnswer CGameDialogs::DoDialogOpenFromList(const CFiles& files, const SFileQuestion& question)
{
    // Takes the list as the caller made it. Unlike DoDialogOpen, it refreshes no folder first.
    return DoFileDialog(files, question, EFileMode::Open);
}

CGameDialogs::CAnswer CGameDialogs::DoDialogSave(const SFiles& files, const SFileQuestion& question)
{
    return DoFileDialog(ListFiles(files), question, EFileMode::Save);
}

CGameDialogs::CAnswer CGameDialogs::DoDialogSaveFromList(const CFiles& files, const SFileQuestion& question)
{
    return DoFileDialog(files, question, EFileMode::Save);
}

CGameDialogs::CAnswer CGameDialogs::DoFileDialog(CFiles files, const SFileQuestion& question, EFileMode mode)
{
    CAnswer answer;
    // There is no function for cancelling, so the caller learns of it from the answer No.
    CGameMenuFrame* const frame = PrepareDialog("FrameDialogSaveAs", { .OnYes = question.OnValidate }, &answer);
    if (!frame) return answer;
    // Holds the files of all folders that the user can enter. ShowFolder picks those of the
    // current folder from it.
    m_AllFiles = std::move(files);
    m_FileMode = mode;
    m_OnPick = question.OnPick;
    String = question.Name;
    DialogSaveAs_Path = question.Path;

    // Also true when a folder is chosen: then too the button reads "Open", and no name can be
    // typed.
    const bool isOpen = mode != EFileMode::Save;
    SetMessage(frame, question.Message);
    SetControlText(FindControlByName(frame, "ButtonSave"), isOpen ? u"Open" : u"Save");
    const struct {
        const char *Control, *Member;
        SControlAvailability State = {};
    } parts[] = {
        { "ButtonSave", "DialogSaveAs_OnValidate" },
        { "ButtonCancel", "DialogSaveAs_OnCancel" },
        { "ButtonUp", "DialogSaveAs_HierarchyUp" },
        { "ButtonRefresh", "DialogSaveAs_OnRefresh", { .IsHidden = true } },
        { "EntryFileName", "String", { .IsDisabled = isOpen } },
        { "EntryPath", "DialogSaveAs_Path", { .IsDisabled = true } },
    };
    for (const auto& [control, member, state] : parts)
        BindControlMemberAndState(FindControlByName(frame, control), this, member, state);
    // Needs the files, the mode and the path set above, and fills the list before the frame
    // appears.
    ShowFolder();
    Show(*frame, 1);
    return answer;
}

void CGameDialogs::ShowFolder()
{
    // Empty folders are dropped only for opening, where they offer nothing to pick. For saving or
    // choosing a folder, they are valid targets.
    DialogSaveAs_Files = CGameFid::FilterFids(
        m_AllFiles, { .ListedFolder = DialogSaveAs_Path, .DropsEmptyFolders = m_FileMode == EFileMode::Open });
    auto* const list = FindNamed<CControlListCard>(FindDialogFrame("FrameDialogSaveAs"), "ListCardFiles");
    if (!list) return;
    // A row reports its index in DialogSaveAs_Files, so the rows must be filled anew whenever that
    // list changes.
    FillFileRows(*list, DialogSaveAs_Files, { *this, &CGameDialogs::OnPickFile });
    list->SetCurrentPage(0); // shows the first page, because the list may still be at a later page of the last folder
}

void CGameDialogs::OnPickFile(u32 index)
{
    // An index beyond the list is ignored, for example after ClearFiles has emptied it.
    const CMwNodRef<CGameFid> file = index < DialogSaveAs_Files.size() ? DialogSaveAs_Files[index] : nullptr;
    if (!file) return;
    if (file->IsFolder()) {
        // Picking a folder enters it and does not close the dialog. In the mode ChooseFolder, the
        // result is the folder that is entered when the user confirms.
        PathAppendFolder(DialogSaveAs_Path, file->Name);
        return ShowFolder();
    }
    String = file->Name;
    // A copy, because the call may close the dialog, and ClearFiles would then reset m_OnPick
    // while it runs.
    const CMwNodCall<> onPick = m_OnPick;
    onPick();
}

// Leaves DialogSaveAs_Path alone, because GetChosenFolder returns it after the dialog has closed.
void CGameDialogs::ClearFiles()
{
    DialogSaveAs_Files.clear();
    m_AllFiles.clear();
    m_OnPick = {};
}

void CGameDialogs::DialogSaveAs_HierarchyUp()
{
    PathRemoveLastFolder(DialogSaveAs_Path);
    ShowFolder();
}

void CGameDialogs::DialogSaveAs_OnValidate()
{
    // A name that is too short leaves the dialog open and unanswered. Choosing a folder needs no
    // name.
    if (m_FileMode != EFileMode::ChooseFolder && !IsLongEnough(String, 2)) return;
    // Stored before Answer, because OnValidate may read it, or open a dialog that overwrites
    // String.
    m_ChosenName = String;
    // Must come before Answer: OnValidate may open another file dialog, and clearing afterwards
    // would empty its list.
    ClearFiles();
    Answer(EDialogAnswer::Yes);
}

void CGameDialogs::DialogSaveAs_OnCancel()
{
    // Cleared so that GetChosenName does not return the name from an earlier dialog.
    m_ChosenName.clear();
    String.clear();
    ClearFiles();
    Answer(EDialogAnswer::No);
}
