/*
 * Shows a list of maps and waits until the player confirms one, cancels or runs out of time.
 * DialogMapList fills the dialog, shows it and awaits the answer; meanwhile a click on a row goes
 * to OnSelect, which stores the index in m_Selected. The answer and this index together make the
 * result. The index counts in the order of `maps` as the caller passed them.
 */
#include "game/menus/in_game/map_list_dialog.h"

#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

// Must differ from CDialogLayer::kOk, since the answer alone tells the two buttons apart.
static constexpr u32 kJumpNow = 3;

// clang-format off
MW_PART_TABLE(CMapListDialog, MenusPart<CMapListDialog>) = { 0x0CC, {
    ANSWER_AND_CLOSE(DialogMapList_OnOk, CDialogLayer::kOk),
    ANSWER_AND_CLOSE(DialogMapList_OnJumpNow, kJumpNow),
} };
// clang-format on

CMwRoutineOf<CMapListDialog::SChoice> CMapListDialog::DialogMapList(CMwNodRef<CGameCtnMenus> menus,
                                                                    std::vector<SServerMap> maps, bool decidesAlone,
                                                                    u32 timeLimitMs)
{
    auto& dialog = menus->Part<CMapListDialog>();
    dialog.Fill(std::move(maps), decidesAlone);
    const u32 answer =
        co_await WaitForAnswer(menus, menus->ShowDialog(menus->FindDialog("FrameDialogMapList")), timeLimitMs);
    // Pressing a button without having selected a row counts as no choice, like cancelling.
    if (!dialog.m_Selected || (answer != CDialogLayer::kOk && answer != kJumpNow)) co_return {};
    // The action does not tell whether a vote is needed: `decidesAlone` only changes the texts of
    // the buttons.
    co_return { answer == kJumpNow ? SChoice::JumpToMap : SChoice::SetNextMap, *dialog.m_Selected };
}

void CMapListDialog::Fill(std::vector<SServerMap> maps, bool decidesAlone)
{
    m_Maps = std::move(maps);
    // An index from the last time could point to another map, or past the end of the new list.
    m_Selected.reset();
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogMapList");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogMapList_OnOk" },
                       { "ButtonJumpNow", "DialogMapList_OnJumpNow" },
                       { "ButtonCancel", "Dialog_OnCancel" } });
    SetControlText(FindControlByName(frame, "ButtonOk"), decidesAlone ? u"Set next map" : u"Vote set next map");
    SetControlText(FindControlByName(frame, "ButtonJumpNow"), decidesAlone ? u"Jump to map" : u"Vote jump to map");
    SetControlText(FindControlByName(frame, "LabelMapName"), {});
    SetControlText(FindControlByName(frame, "LabelAuthor"), {});
    auto* const list = FindNamed<CControlListCard>(frame, "ListCard");
    if (!list) return;
    CControlListItems rows;
    for (const SServerMap& map : m_Maps) rows.emplace_back(new CControlListItem)->StrInt1 = map.Name;
    list->DeselectAllCards();
    FillStrInt1Rows(*list, rows, { *this, &CMapListDialog::OnSelect });
    list->SetCurrentPage(0); // the list may still be at the page where the player left it last time
}

void CMapListDialog::OnSelect(u32 index)
{
    if (index >= m_Maps.size()) return;
    m_Selected = index;
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogMapList");
    SetControlUserText(FindControlByName(frame, "LabelMapName"), m_Maps[index].Name);
    SetControlUserText(FindControlByName(frame, "LabelAuthor"), Widen(m_Maps[index].AuthorLogin));
    if (auto* const list = FindNamed<CControlListCard>(frame, "ListCard")) list->SelectCard(index);
}
