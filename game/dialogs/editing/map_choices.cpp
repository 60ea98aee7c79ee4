/*
 * Lets the player choose an environment or a map type in a dialog, each in a coroutine that shows
 * the dialog and sleeps until an answer arrives. The handlers of the cards and buttons turn the
 * focused position into the answer kFirstChoice + position, and the coroutine subtracts
 * kFirstChoice again. Smaller answers, such as cancelling, mean that nothing was chosen and give
 * null or an empty optional.
 */
#include "game/dialogs/editing/map_choices.h"

#include "game/application/ctn_app.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/map/catalog/catalog.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CNewMapDialogs, MenusPart<CNewMapDialogs>) = { 0x254, {
    ANSWER(DialogChooseEnvironment_OnCancel, CDialogLayer::kCancel),
    ACTION(DialogChooseMapTypeForEditorSimple_OnMapTypeChosen),
} };
// clang-format on

CNewMapDialogs::CChapters CNewMapDialogs::BuildEnvironmentChapters()
{
    // Stays empty if there is no catalog; the dialog then has nothing to offer.
    CChapters chapters;
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    if (!catalog) return chapters;
    for (const CMwNodRef<CGameCtnChapter>& chapter : catalog->Chapters)
        if (chapter->CollectionFid && chapter->Unlocked && chapter->Header.IsEditable &&
            chapter->CollectionId != catalog->CommonCollectionId)
            chapters.push_back(chapter);
    // Stable, so chapters with equal sort indices keep the order of the catalog.
    std::ranges::stable_sort(chapters,
                             [](const auto& a, const auto& b) { return CGameCtnChapter::CompareBySortIndex(*a, *b); });
    return chapters;
}

static CFastString GetChapterCard(CMwNod* nod)
{
    return nod && nod->IsKindOf(ClassIdOf<CGameCtnChapter>) ? "Chapter" : "Empty";
}

static CGameControlGridCard* FindChapterGrid(const CGameCtnMenus& menus)
{
    return FindNamed<CGameControlGridCard>(menus.FindDialog("FrameDialogChooseCollection"), "GridCollection");
}

CMwRoutineOf<CMwNodRef<CGameCtnChapter>> CNewMapDialogs::DialogChooseEnvironment(CMwNodRef<CGameCtnMenus> menus)
{
    // Kept for the whole wait, because the answer is an index into exactly the list that the grid
    // was given.
    const CChapters chapters = BuildEnvironmentChapters();
    // With a single environment there is nothing to choose, so no dialog appears.
    if (chapters.size() == 1) co_return chapters[0];
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogChooseCollection");
    BindMenuControls(*menus, frame, { { "ButtonCancel", "DialogChooseEnvironment_OnCancel" } });
    if (CGameControlGridCard* const grid = FindChapterGrid(*menus)) {
        grid->SetSelectCallback({ menus->Part<CNewMapDialogs>(), &CNewMapDialogs::OnChapterChosen });
        grid->Setup(CGameControlGrid::kLocalItems, MakeCardManager(GetChapterCard).Get(), chapters);
    }
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
    // The grid is looked up anew, since the menus may have changed during the wait.
    if (CGameControlGridCard* const grid = FindChapterGrid(*menus))
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    // For example, kFirstChoice + 2 gives the third chapter.
    co_return answer < kFirstChoice ? nullptr : chapters[answer - kFirstChoice];
}

void CNewMapDialogs::OnChapterChosen()
{
    const u32 index = FindChapterGrid(Menus)->GetFocusedItemIndex();
    // Without a focused item no answer is given, and the dialog goes on waiting.
    if (index != kNoPlace) Menus.Answer(kFirstChoice + index);
}

CMwRoutineOf<CMwNodRef<CGameCtnChapter>> CGameCtnApp::DialogChooseCollection()
{
    // Without menus the result is the same as if the player had cancelled.
    if (!Menus) co_return nullptr;
    co_return co_await CNewMapDialogs::DialogChooseEnvironment(Menus);
}

// The map type for the simple editor.

CMwRoutineOf<std::optional<u32>> CNewMapDialogs::DialogChooseMapTypeForEditorSimple(CMwNodRef<CGameCtnMenus> menus)
{
    static constexpr const char* kAction = "DialogChooseMapTypeForEditorSimple_OnMapTypeChosen";
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogChooseMapTypeForEditorSimple");
    // All three buttons share one action, which tells them apart by the focus.
    BindMenuControls(*menus, frame,
                     { { "ButtonMelee", kAction }, { "ButtonBattle", kAction }, { "ButtonRoyal", kAction } });
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
    co_return answer < kFirstChoice ? std::nullopt : std::optional(answer - kFirstChoice);
}

void CNewMapDialogs::DialogChooseMapTypeForEditorSimple_OnMapTypeChosen()
{
    const auto* const buttons =
        FindNamed<CControlContainer>(Menus.FindDialog("FrameDialogChooseMapTypeForEditorSimple"), "Grid");
    // The result is the button's position in the container "Grid", so the order of the controls
    // there decides what it means, not the order in which they are bound above.
    const u32 index = buttons ? buttons->GetFocusedIndex() : kNoPlace;
    if (index != kNoPlace) Menus.AnswerAndClose(kFirstChoice + index);
}
