/*
 * Asks the player to choose a pack from a grid with pages and returns its index.
 * DialogChoosePackDesc is a coroutine that shows the grid through SetUp and waits for the answer,
 * and asks again after an import that added nothing. Entry buttons call Choose, which turns the
 * pack into an answer from kDefaultEntry upwards, and the coroutine turns it back. The question
 * and the page are kept in the part, so turning a page only redraws the grid.
 */
#include "game/dialogs/editing/choose_pack.h"

#include "control/lists/grid.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "system/paths.h"

// clang-format off
MW_PART_TABLE(CPackDialog, MenusPart<CPackDialog>) = { 0x2C0, {
    ACTION(DialogChoosePackDesc_OnNextPage),
    ACTION(DialogChoosePackDesc_OnPrevPage),
    ACTION(DialogChoosePackDesc_DrawCurPage),
    ANSWER(DialogChoosePackDesc_OnAddItem, kAddItem),
} };
// clang-format on

CGameMenuFrame* CPackDialog::SetUp(const SQuestion& question)
{
    // Kept as a copy because the buttons use it later, after this call has returned.
    m_Question = question;
    m_Page = 0;
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogGrid");
    BindMenuControls(Menus, frame,
                     { { "ButtonCancel", "Dialog_OnCancel" },
                       { "ButtonPrev", "DialogChoosePackDesc_OnPrevPage" },
                       { "ButtonNext", "DialogChoosePackDesc_OnNextPage" },
                       { "ButtonAddItem", "DialogChoosePackDesc_OnAddItem", { .IsHidden = !question.Import } } });
    SetControlText(FindControlByName(frame, "ButtonAddItem"), question.ImportLabel);
    SetControlText(FindControlByName(frame, "LabelTitle"), question.Title);
    SetControlVisible(FindControlByName(frame, "LabelText"), false);
    DialogChoosePackDesc_DrawCurPage();
    return frame;
}

CMwRoutineOf<std::optional<u32>> CPackDialog::DialogChoosePackDesc(CMwNodRef<CGameCtnMenus> menus, SQuestion question)
{
    // With neither packs nor a default there is nothing to choose, so no dialog opens, even if
    // packs could be imported.
    if (question.Packs.empty() && !question.HasDefault) co_return std::nullopt;
    u32 answer = kAddItem;
    while (answer == kAddItem) {
        answer = co_await WaitForAnswer(menus, menus->ShowDialog(menus->Part<CPackDialog>().SetUp(question)));
        if (answer != kAddItem) break;
        // An imported pack counts as chosen, without a second question. For the index 2 the answer
        // is kDefaultEntry + 3, which the last line turns back into 2.
        if (const std::optional<u32> added = co_await question.Import()) answer = kDefaultEntry + 1 + *added;
    }
    // Also runs after the player has cancelled, since packs may have been imported before that.
    if (const CMwNodRef<CGameCtnApp> app = menus->App.Get()) app->UpdatePacksAvailabilityAndUse(true);
    // Answers below kDefaultEntry, such as that of ButtonCancel, stand for no pack.
    if (answer < kDefaultEntry) co_return std::nullopt;
    co_return answer - kDefaultEntry - 1; // for the answer kDefaultEntry, this is 0xFFFFFFFF, which is kDefault
}

void CPackDialog::GoTo(u32 page)
{
    // As pages are unsigned, a step back from page 0 would wrap to a huge number and is refused
    // here too.
    if (page >= CountPages()) return;
    m_Page = page;
    DialogChoosePackDesc_DrawCurPage();
}

void CPackDialog::Choose(u32 pack)
{
    // Pack 1 gives kDefaultEntry + 2. For kDefault the sum wraps around to kDefaultEntry itself.
    if (pack == kDefault || pack < m_Question.Packs.size()) Menus.AnswerAndClose(kDefaultEntry + 1 + pack);
}

// Shows the entries of the page in two columns, in the style of the control "LegendStyle".
void CPackDialog::DialogChoosePackDesc_DrawCurPage()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogGrid");
    SetControlText(FindControlByName(frame, "LabelCurPage"), Widen(Format("%u/%u", m_Page + 1, CountPages())));
    SetControlReadOnly(FindControlByName(frame, "ButtonPrev"), m_Page == 0);
    SetControlReadOnly(FindControlByName(frame, "ButtonNext"), m_Page + 1 >= CountPages());
    auto* const grid = FindNamed<CControlContainer>(frame, "GridContainer");
    if (!grid) return;
    // The buttons of the page shown before must go first, or the new ones would be added to them.
    grid->RemoveAllControls();
    CControlBase* const legend = FindControlByName(frame, "LegendStyle");
    for (u32 slot = 0, entry = m_Page * kPerPage; slot < kPerPage && entry < CountEntries(); ++slot, ++entry) {
        // With a default, entry 0 wraps to kDefault and entry 3 is pack 2. Without one, entry and
        // pack are equal.
        const u32 pack = entry - m_Question.HasDefault;
        const CMwNodRef<CControlBase> button = grid->CreateControlByTypeName("Button");
        if (legend) button->SetStyle(&legend->GetStyleOrDefault());
        button->Id = CMwId::FromNumber(entry);
        const bool isNamed = pack == kDefault && !m_Question.DefaultName.empty();
        const CSystemPackDesc* const desc = pack == kDefault ? nullptr : m_Question.Packs[pack].Get();
        CFastStringInt name = desc ? PathGetFileName(desc->Name) : u"";
        PathRemoveLastExtension(name);
        // A default name given by the question is shown as it is, while the general one is
        // translated. A pack without a description gets an empty text.
        SetControlText(button.Get(), isNamed            ? m_Question.DefaultName
                                     : pack == kDefault ? Translated(u"Default")
                                     : desc             ? Translated(u"|PackDescName|" + name)
                                                        : u"");
        button->IsSelected = pack == m_Question.Selected;
        // Hands over the pack rather than the entry, so Choose need not know whether there is a
        // default.
        SetControlUserCallCommand(
            button.Get(), kCommandAction, this,
            [](void* self, u32 chosen) { static_cast<CPackDialog*>(self)->Choose(chosen); }, pack);
        // Whole-number division puts two slots in a row, with rows 2 apart: slot 5 lands at column
        // 1, height 4.
        grid->AddControl(*button, { float(slot % 2), float(slot / 2 * 2), 0 });
    }
    RefreshControl(frame);
}
