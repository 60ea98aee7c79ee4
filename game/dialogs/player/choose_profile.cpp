/*
 * Asks who plays, or collects the nickname and picture of a new player, and returns the decision
 * for the caller to carry out; no profile is created or deleted here. Buttons and cards answer
 * through a menu part, and the coroutines at the end wait for these answers and turn them into
 * results. The name of the picked profile and the new nickname travel through members of the
 * menus, so both have to be set before the answer that makes a coroutine read them. Choosing leads
 * on to creating when the player presses the add button, or at once when the question brings a
 * nickname.
 */
#include "control/label.h"
#include "core/text/format.h"
#include "game/application/avatars.h"
#include "game/application/ctn_app.h"
#include "game/application/profiles/profiles.h"
#include "game/application/translated.h"
#include "game/cards/kinds/profile.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/open_dialog.h"
#include "game/dialogs/player/choose_avatar.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/players/avatar.h"
#include "game/profile/chunks/account_settings.h"
#include "game/typed_name.h"
#include "plug/file/bitmap.h"
#include "plug/font/text_state.h"
#include "system/packs/pack_desc.h"

namespace {

// Dialogs that ask who plays: one of the players of this machine, or a new one with a name and a picture.
class CProfileDialogs : public CGameMenusPart {
    MW_PART(CProfileDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // One list serves both dialogs. Values without a number follow the one before: kCreate is 9,
    // kSelect 13 and kPickAvatar 17.
    enum EAnswer : u32 {
        kAdd = 8,
        kCreate,
        kLeaveCreation = 12,
        kSelect,
        kLeave,
        kRemove,
        kTakeOtherAccount,
        kPickAvatar
    };
    CGameMenuFrame* SetUpChooser(const CGameCtnApp& app, const CGameCtnApp::SProfileQuestion& question);
    CGameMenuFrame* SetUpCreation();

    // The picture of the player being created. DialogCreateProfile changes it between two rounds
    // of its loop, and SetUpCreation draws it when the frame is shown again.
    CMwNodRef<CGameAvatar> MenuProfile_Avatar;

private:
    void OnCardCreated(CControlBase* card);
    void Pick(EAnswer answer);
    void DialogChooseProfile_OnSelect() { Pick(kSelect); }
    void OnRemove();
    void OnTakeOtherAccount();
    void DialogCreateProfile_OnOk();
    void Tell(std::u16string_view message) { Menus.BasicDialogs->DoMessage(Translated(message), u"OK"); }

    // Copied from the question by SetUpChooser, because the callbacks of the cards come later and
    // do not receive the question.
    bool m_CanRemove = false, m_CanTakeOtherAccount = false;
};

// clang-format off
MW_PART_TABLE(CProfileDialogs, MenusPart<CProfileDialogs>) = { 0x300, {
    NODE(MenuProfile_Avatar, CGameAvatar),
    ACTION(DialogChooseProfile_OnSelect),
    ANSWER(DialogChooseProfile_OnAdd, kAdd),
    ANSWER(DialogChooseProfile_OnCancel, kLeave),
    ACTION(DialogCreateProfile_OnOk),
    ANSWER(DialogCreateProfile_OnCancel, kLeaveCreation),
    ANSWER(DialogCreateProfile_OnAvatar, kPickAvatar),
} };
// clang-format on

// Choosing a player.

CGameMenuFrame* CProfileDialogs::SetUpChooser(const CGameCtnApp& app, const CGameCtnApp::SProfileQuestion& question)
{
    m_CanRemove = question.CanDelete;
    m_CanTakeOtherAccount = question.CanTakeOtherAccount;
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseProfile");
    BindMenuControls(Menus, frame,
                     { { "ButtonAddProfile", "DialogChooseProfile_OnAdd", { .IsHidden = !question.CanAdd } },
                       { "ButtonCancel", "DialogChooseProfile_OnCancel", { .IsHidden = !question.CanCancel } } });
    if (auto* const grid = FindNamed<CGameControlGridCard>(frame, "GridProfiles")) {
        const auto cards = MakeCardManager([](CMwNod*) -> CFastString { return "Profile"; });
        // Set before the grid gets the manager, so that the cards created from then on have their
        // buttons connected.
        cards->CardCreatedCallback = { *this, &CProfileDialogs::OnCardCreated };
        grid->SetSelectCallback({ *this, &CProfileDialogs::DialogChooseProfile_OnSelect });
        grid->Setup(CGameControlGrid::kLocalItems, cards.Get(), app.PlayerProfiles);
    }
    return frame;
}

void CProfileDialogs::OnCardCreated(CControlBase* card)
{
    auto* const profile = NodAs<CGameControlCardProfile>(card);
    if (!profile) return;
    profile->ChooseCallback = { *this, &CProfileDialogs::DialogChooseProfile_OnSelect };
    profile->RemoveCallback = { *this, &CProfileDialogs::OnRemove };
    profile->ConnectCallback = { *this, &CProfileDialogs::OnTakeOtherAccount };
}

// Notes the name of the focused profile, then answers. The name has to come first, because the
// waiting coroutine reads SelectedName once it sees the answer. If no card has the focus, nothing
// happens and the dialog keeps waiting.
void CProfileDialogs::Pick(EAnswer answer)
{
    const CMwNod* const profile =
        GetFocusedNod(FindNamed<CGameControlGridCard>(Menus.FindDialog("FrameDialogChooseProfile"), "GridProfiles"));
    if (!profile) return;
    Menus.SelectedName = static_cast<const CGamePlayerProfile*>(profile)->ProfileName;
    Menus.Answer(answer);
}

// A press that the question does not allow brings a message instead of an answer, so the dialog
// goes on.
void CProfileDialogs::OnRemove() { m_CanRemove ? Pick(kRemove) : Tell(u"You cannot remove a profile from here."); }
void CProfileDialogs::OnTakeOtherAccount()
{
    m_CanTakeOtherAccount ? Pick(kTakeOtherAccount) : Tell(u"You cannot reconnect a profile from here.");
}

// Creating a player.

CGameMenuFrame* CProfileDialogs::SetUpCreation()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogCreateProfile");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogCreateProfile_OnOk" },
                       { "ButtonCancel", "DialogCreateProfile_OnCancel" },
                       { "ButtonAvatar", "DialogCreateProfile_OnAvatar" },
                       { "EntryNickname", "SelectedNickname" } });
    if (auto* const label = FindNamed<CControlLabel>(frame, "LabelAvatar")) {
        // Until a picture exists, the default one of the game stands in.
        label->Bitmap =
            MenuProfile_Avatar ? MenuProfile_Avatar->GetImage(CGameAvatar::Normal) : CurrentGame().DefaultAvatar.Get();
        label->Draw();
    }
    return frame;
}

void CProfileDialogs::DialogCreateProfile_OnOk()
{
    // Style codes do not count towards the length: two letters with codes around them are still
    // too short.
    if (!IsLongEnough(StripStyleCodes(Menus.SelectedNickname), 3))
        return Tell(u"Your nickname must be at least 3 characters long.");
    Menus.Answer(kCreate);
}

} // namespace

using SAnswer = CGameCtnApp::SProfileAnswer;

CMwRoutineOf<SAnswer> CGameCtnApp::DialogCreateProfile(CFastStringInt nickName)
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return {};
    // A reference into the part, not a copy, so that a new picture set in the loop below is the
    // one SetUpCreation draws next.
    CMwNodRef<CGameAvatar>& avatar = menus->Part<CProfileDialogs>().MenuProfile_Avatar;
    // A negative index is raised to 0, so that the first picture is taken if the wanted one has no
    // valid place.
    avatar = CreateAvatar(*this, std::max(FindAvatarIndex(*this, u"skins\\avatars\\smileys\\smiley01.dds"), 0));
    menus->SelectedNickname = nickName;
    // Picking a picture leads back here, where the frame is set up and shown again. The nickname
    // typed so far is kept, since the entry is bound to SelectedNickname.
    for (;;) {
        CGameMenuFrame* const frame = menus->Part<CProfileDialogs>().SetUpCreation();
        const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
        if (answer == CProfileDialogs::kCreate) break;
        if (answer != CProfileDialogs::kPickAvatar) co_return {};
        const CFastStringInt name =
            co_await CAvatarDialog::ShowDialogChooseAvatar(menus, { .ShowsWarning = true, .OffersPacked = false });
        // An empty name means that the player chose no picture, so the former one stays.
        if (!name.empty()) avatar = CreateAvatar(*this, FindAvatarIndex(*this, name));
    }
    co_return { .Kind = SAnswer::Create,
                .NickName = menus->SelectedNickname,
                .AvatarName = avatar ? avatar->GetPackName() : u"" };
}

// Returns a bare Add if the caller does not want the creation dialog. A cancelled creation becomes
// GoOn, so this path never reports Cancel to the callers of DialogChooseProfile.
static CMwRoutineOf<SAnswer> AddProfile(CGameCtnApp& app, CGameCtnApp::SProfileQuestion question)
{
    if (!question.CreatesInDialog) co_return { .Kind = SAnswer::Add };
    SAnswer answer = co_await app.DialogCreateProfile(question.NickName);
    if (answer.Kind == SAnswer::Cancel) answer.Kind = SAnswer::GoOn;
    co_return answer;
}

// Asks for confirmation before a profile is removed or its account changed. This is not a
// coroutine itself: it puts the text together at once and passes on the routine of the question.
static CMwRoutineOf<bool> IsProfileActionMeant(CGameCtnApp& app, u32 action, CFastString name)
{
    if (action != CProfileDialogs::kRemove)
        return AskYesNo(app.BasicDialogs, { Translated(u"Are you sure you want to change your current account?") });
    CGamePlayerProfile* const profile = FindPlayerProfile(app, name);
    // A profile that can no longer be found gives an empty nickname; the question is asked all the
    // same, and DialogChooseProfile deals with the missing profile afterwards.
    const CFastStringInt nickName = profile ? profile->EnsureAccountSettings().NickName : u"";
    return AskConsent(app.BasicDialogs, { FormatArgs(Translated(u"Are you sure you want to delete $<%1$>?\n"
                                                                u"All local scores made by $<%2$> will be lost."),
                                                     { nickName, nickName }) });
}

CMwRoutineOf<SAnswer> CGameCtnApp::DialogChooseProfile(SProfileQuestion question)
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return {};
    // A nickname in the question already says who wants to play, so the chooser is skipped.
    if (!question.NickName.empty()) co_return co_await AddProfile(*this, question);
    // AskAgain stands in the step of the loop, so that the continue after a refused confirmation
    // reopens the question without setting up the frame again.
    for (CRepeatedDialog dialog(*menus, menus->Part<CProfileDialogs>().SetUpChooser(*this, question));;
         dialog.AskAgain()) {
        while (dialog.GetAnswer() == CDialogLayer::kNoAnswer) co_await NextFrame();
        const u32 answer = dialog.GetAnswer();
        if (answer == CProfileDialogs::kAdd) co_return co_await AddProfile(*this, question);
        const bool isAsked = answer == CProfileDialogs::kRemove || answer == CProfileDialogs::kTakeOtherAccount;
        // Whatever is not add, remove, reconnect or select ends the dialog with an empty answer,
        // which includes the cancel button.
        if (!isAsked && answer != CProfileDialogs::kSelect) co_return {};
        // Copied before the confirmation is awaited, because SelectedName belongs to the menus and
        // may change in the meantime.
        const CFastString name = menus->SelectedName;
        if (isAsked && !co_await IsProfileActionMeant(*this, answer, name)) continue;
        // Looked up by name only after the waiting is over, since a pointer taken earlier could
        // have become stale.
        CGamePlayerProfile* const profile = FindPlayerProfile(*this, name);
        if (!profile) co_return { .Kind = SAnswer::GoOn }; // the profile was removed while the dialog was open
        co_return { .Kind = answer == CProfileDialogs::kRemove             ? SAnswer::Delete
                            : answer == CProfileDialogs::kTakeOtherAccount ? SAnswer::TakeOtherAccount
                                                                           : SAnswer::Select,
                    .Profile = profile };
    }
}
