/*
 * Lets the player choose an avatar picture from a grid of cards, or import a new one, and returns
 * its file name, or an empty text if there is none. `ShowDialogChooseAvatar` shows the dialog and
 * waits for an answer, again and again while the player asks to add a picture but none is
 * imported. `OnPick` hands the choice over through `Menus.SelectedAvatarName`.
 */
#include "game/dialogs/player/choose_avatar.h"

#include "control/lists/list_item.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/editing/imports.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/players/avatar.h"
#include "plug/file/bitmap.h"
#include "system/fid.h"
#include "system/packs/pack_desc.h"
#include "system/paths.h"

// clang-format off
MW_PART_TABLE(CAvatarDialog, MenusPart<CAvatarDialog>) = { 0x310, {
    ANSWER(DialogChooseAvatar_OnAddAvatar, kAdd),
    ANSWER(DialogChooseAvatar_OnCancel, kCancelled),
} };
// clang-format on

CGameControlGridCard* CAvatarDialog::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindDialog("FrameDialogChooseAvatar"), "GridAvatars");
}

void CAvatarDialog::FillGrid(bool offersPacked)
{
    CGameControlGridCard* const grid = FindGrid();
    if (!grid) return;
    std::vector<CMwNodRef<CControlListItem>> rows;
    for (const CMwNodRef<CSystemPackDesc>& file : Menus.App->AvatarFids.Get()) {
        // Without `offersPacked`, files whose bytes lie elsewhere are left out. An entry without a
        // file behind it stays in the list.
        if (!offersPacked && file->GetFid() && file->GetFid()->HasBytesElsewhere()) continue;
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        // The card shows the bare name, such as "Cat" for "Cat.png", while `StrInt2` keeps the
        // full name for `OnPick`.
        row.StrInt1 = PathGetFileName(file->Name);
        PathRemoveLastExtension(row.StrInt1);
        row.StrInt2 = file->Name;
        row.NoTextTranslation = true;
        row.Nod1 = CGameAvatar::CreateFromPack(file.Get())->GetImage(CGameAvatar::Normal);
    }
    grid->SetSelectCallback({ *this, &CAvatarDialog::OnPick });
    grid->Setup(CGameControlGrid::kLocalItems, MakeCardManager([](CMwNod*) -> CFastString { return "Avatar"; }).Get(),
                rows);
}

void CAvatarDialog::OnPick()
{
    const CMwNod* const row = GetFocusedNod(FindGrid());
    // Without a focused card there is no answer, so the dialog goes on waiting.
    if (!row) return;
    // The name has to be set before the answer, because the waiting routine reads it once it gets
    // `kChosen`. The cast relies on `FillGrid` putting nothing but `CControlListItem` into the
    // grid.
    Menus.SelectedAvatarName = static_cast<const CControlListItem*>(row)->StrInt2;
    Menus.Answer(kChosen);
}

CGameMenuFrame* CAvatarDialog::SetUp(const SQuestion& question)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseAvatar");
    BindMenuControls(
        Menus, frame,
        { { "ButtonCancel", "DialogChooseAvatar_OnCancel" }, { "ButtonAddAvatar", "DialogChooseAvatar_OnAddAvatar" } });
    SetControlVisible(FindControlByName(frame, "LabelWarning"), question.ShowsWarning);
    FillGrid(question.OffersPacked);
    return frame;
}

CMwRoutineOf<CFastStringInt> CAvatarDialog::ShowDialogChooseAvatar(CMwNodRef<CGameCtnMenus> menus, SQuestion question)
{
    menus->SelectedAvatarName.clear();
    const CMwNodRef<CGameCtnApp> app = menus->App.Get();
    if (app) ScanAvatars(*app); // the player may have copied pictures into the folder
    if (!app || app->AvatarFids.Get().empty()) {
        co_await ShowMessage(menus->BasicDialogs, Translated(u"No avatar images available."));
        co_return {};
    }
    auto& self = menus->Part<CAvatarDialog>();
    // This value only makes the loop run for the first time.
    u32 answer = kAdd;
    while (answer == kAdd) {
        answer = co_await WaitForAnswer(menus, menus->ShowDialog(self.SetUp(question), { .AnswerIfNone = kCancelled }));
        // The cards are dropped after each showing, since `SetUp` fills the grid afresh for the
        // next one.
        if (CGameControlGridCard* const grid = self.FindGrid())
            grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
        // An imported picture is returned at once and does not pass through `SelectedAvatarName`.
        // If the import gives no name, the dialog is shown again.
        if (answer == kAdd)
            if (const std::optional<CFastStringInt> name = co_await ImportAvatarFile(*app)) co_return *name;
    }
    // This makes sure that any end other than a choice returns an empty text.
    if (answer != kChosen) menus->SelectedAvatarName.clear();
    co_return menus->SelectedAvatarName;
}

CMwRoutineOf<CFastStringInt> CGameCtnApp::OnAction_ChooseAvatar()
{
    if (!Menus) co_return {};
    // The empty braces ask for the dialog with the default values of `SQuestion`.
    co_return co_await CAvatarDialog::ShowDialogChooseAvatar(Menus, {});
}
