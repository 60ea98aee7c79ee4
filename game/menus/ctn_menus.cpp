/*
 * Puts pages and dialogs on display and passes the actions that controls name on to the code
 * behind them. ShowPageFrame records the present page in CurrentFrame, on which IsPageShown
 * relies. Dialogs and system dialogs live in two separate layers, and closing an ordinary dialog
 * also empties the grids that dialogs share. Families of pages keep their own state in parts,
 * which m_Parts holds and which are called in the order of their creation.
 */
#include "game/menus/ctn_menus.h"

#include "control/values/enum.h"
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"
#include "game/current_game.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"
#include "game/online/advertising/advertising.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMenus) = {
    .ClassId = 0x030C9000,
    .Members = {
        NODE(Menus, CGameMenu),
        NODE(Dialogs, CGameMenu),
        NODE(SystemDialogs, CGameMenu),
        FIELD(LastString),
        FIELD(LastString2),
        FIELD(LastString3),
        FIELD(PasswordString),
        FIELD(PasswordString2),
        FIELD(PasswordString3),
        FIELD(RankingScrollDelay),
        FIELD(RankingScrollSpeed),
        FIELD(SelectedName),
        FIELD(SelectedNickname),
        FIELD(SelectedAvatarName),
        NODE(SelectedChallengeInfo, CGameCtnChallengeInfo),
        FIELD(NeverAskAgain),
        ACTION(Dialog_OnValidate),
        ACTION(Dialog_OnCancel),
    },
};
// clang-format on

CGameCtnMenus::CGameCtnMenus() = default;
CGameCtnMenus::~CGameCtnMenus() = default;

// A menu that is not set gives null, so the three finders below can be called before the
// application has set the menus.
static CGameMenuFrame* FindFrameOf(const CMwNodRef<CGameMenu>& menu, std::string_view name)
{
    return menu ? menu->FindFrame(CMwId(name)) : nullptr;
}
CGameMenuFrame* CGameCtnMenus::FindPage(std::string_view frame) const { return FindFrameOf(Menus, frame); }
CGameMenuFrame* CGameCtnMenus::FindDialog(std::string_view frame) const { return FindFrameOf(Dialogs, frame); }
CGameMenuFrame* CGameCtnMenus::FindSystemDialog(std::string_view frame) const
{
    return FindFrameOf(SystemDialogs, frame);
}

// Has to run after the menus are set, because a menu that is still null is passed over.
void CGameCtnMenus::BindNamedMembers()
{
    for (const auto& menu : { Menus, Dialogs, SystemDialogs })
        if (menu)
            for (const CMwNodRef<CGameMenuFrame>& frame : menu->GetFrames())
                UpdateBindingsForOwner(frame.Get(), *this, true);
}

// Pages.

void CGameCtnMenus::ShowPage(EMenuPage page)
{
    // A page without a Show action is skipped, and a failed action is not reported to the caller.
    if (const char* const action = GetMenuPage(page).Show) RunAction(action);
}

void CGameCtnMenus::ShowPageFrame(CGameMenuFrame* frame)
{
    // Set before the early return, so after a null frame no page counts as shown any more.
    CurrentFrame = frame;
    if (!frame || !BasicDialogs || !BasicDialogs->MenuContext) return;
    // This has to be asked before ShowMenu puts the menu on display. Moving from page to page
    // therefore does not enable the background again.
    if (Background && !Menus->IsDisplayed) Background->SetEnabled(true);
    // shows the menu anew for each page, so that the menu's sound is heard
    BasicDialogs->MenuContext->ShowMenu(*Menus, true);
    frame->SetIsVisible(true);
    if (CGameAdvertising* const ads = CurrentGame().Advertising.Get()) ads->RegisterDynamicAdvertLabels(*frame);
    // The background gets CurrentPage as it is now, so a page that sets it must do so before it
    // shows its frame.
    if (Background) Background->SetupFrame(*frame, CurrentPage);
}

bool CGameCtnMenus::IsPageShown(const CGameMenuFrame* frame) const
{
    return frame && Menus && Menus->IsDisplayed && CurrentFrame.Get() == frame;
}

// Empty arguments leave the text or icon that the header already has. A card that does not use its
// own data is left alone.
void CGameCtnMenus::SetupCardHeader(CGameMenuFrame* frame, const CFastStringInt& title, const CFastStringInt& subtitle,
                                    const CFastString& iconName)
{
    auto* const header = FindNamed<CGameControlCardGeneric>(frame, "CardHeader");
    if (!header || !header->UsesOwnData()) return;
    CControlListItem& data = header->GetOwnData();
    if (!title.empty()) data.StrInt1 = title;
    if (!subtitle.empty()) data.StrInt2 = subtitle;
    const auto* const icons = FindNamed<CControlEnum>(header, "EnumNat1");
    if (icons && !iconName.empty()) {
        // The icon is stored as its position among the names: with "Solo" and "Editors", "Editors"
        // gives 1. An unknown name gives kNone.
        const auto found = std::ranges::find(icons->ValueNames, iconName);
        data.Nat1 = found == icons->ValueNames.end() ? CControlEnum::kNone : u32(found - icons->ValueNames.begin());
    }
    header->Draw();
}

// Dialogs.

void CGameCtnMenus::AnswerAndClose(u32 code)
{
    // The answer must come first, since a dialog that closes without one leaves its waiting code
    // with the substitute answer.
    Answer(code);
    QuitMenus();
}

void CGameCtnMenus::QuitMenus()
{
    m_Dialogs.Close();
    EmptyDialogGrids();
}

void CGameCtnMenus::CloseDialog(const CAnswer& answer)
{
    // The ordinary layer is tried if the system layer did not close this answer. The shared grids
    // belong to ordinary dialogs, so a closed system dialog leaves them filled.
    if (!m_SystemDialogs.Close(answer) && m_Dialogs.Close(answer)) EmptyDialogGrids();
}

// Empties the grids that several dialogs share. Must be called when a dialog closes.
void CGameCtnMenus::EmptyDialogGrids()
{
    if (auto* grid = FindNamed<CGameControlGridCard>(FindDialog("FrameDialogCardGrid"), "CardsGrid"))
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    if (auto* grid = FindNamed<CControlContainer>(FindDialog("FrameDialogGrid"), "GridContainer"))
        grid->RemoveAllControls();
}

bool CGameCtnMenus::IsDialogFrameShown(std::string_view frame) const
{
    const CGameMenuFrame* const shown = m_Dialogs.GetFrame();
    // Without the test for null, a missing frame would equal "no dialog open" and count as shown.
    return shown && shown == FindDialog(frame);
}

// The parts of the menus: their pages and dialogs.

CMwNod* CGameCtnMenus::FindPart(const SMwPartInfo& info) const
{
    // Parts are told apart by the address of their info, not by its contents.
    const auto found = std::ranges::find(m_Parts, &info, &SPart::Info);
    return found == m_Parts.end() ? nullptr : found->Part.Get();
}
void CGameCtnMenus::KeepPart(const SMwPartInfo& info, CGameMenusPart* part) { m_Parts.push_back({ &info, part }); }

// Calls a function of each part. The call may create further parts, so the loop goes by index.
void CGameCtnMenus::ForEachPart(void (CGameMenusPart::*call)())
{
    // The temporary reference keeps the part alive during the call, even if a new part makes
    // m_Parts move its elements.
    for (size_t i = 0; i < m_Parts.size(); ++i) (CMwNodRef(m_Parts[i].Part).Get()->*call)();
}
void CGameCtnMenus::CleanAllPages() { ForEachPart(&CGameMenusPart::Clean); }
void CGameCtnMenus::NotifyScoresChanged() { ForEachPart(&CGameMenusPart::OnScoresChanged); }
void CGameCtnMenus::ForgetAccount() { ForEachPart(&CGameMenusPart::ForgetAccount); }

bool CGameCtnMenus::RunAction(std::string_view name) { return RunMemberAction(*this, name); }
