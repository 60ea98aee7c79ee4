/*
 * Turns the player's clicks on editor cards into another page, a map browser or a menu result. The
 * table at the top links action names to methods, and the card bindings and the editor choice
 * dialog refer to those actions by text, so a renamed action has to change in both places. The
 * paths that ask for an editor share one step, which stores the choice in the application and
 * closes the dialog before the flow goes on to make or choose a map.
 */
#include "game/menu_pages/editing/editors_page.h"

#include "game/application/ctn_app.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/menu_pages/map_choosers.h"
#include "game/menus/editing/editor_choice.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "system/fids.h"

// clang-format off
MW_PART_TABLE(CEditorsPage, MenusPart<CEditorsPage>) = { 0x040, {
    ACTION(MenuEditors),
    MENU_RESULT(MenuEditors_OnSkinEditor, EditSkins),
    MENU_RESULT(MenuEditors_OnManagePacks, EditPacks),
    MENU_RESULT(MenuEditors_OnAnimEditor, EditAnimations),
    ACTION(MenuGhostEditor),
    ACTION(MenuCreateChallenge),
    MENUS_ACTION(MenuCreateChallenge_OnSimple, Create<true>),
    MENUS_ACTION(MenuCreateChallenge_OnAdvanced, Create<false>),
    ACTION(MenuEditors_OnLoadChallenge),
    MENUS_ACTION(MenuEditors_OnLoadChallenge_OnSimple, ChooseMapToEdit<true>),
    MENUS_ACTION(MenuEditors_OnLoadChallenge_OnAdvanced, ChooseMapToEdit<false>),
    ACTION(MenuEditors_LoadChallenge),
    ACTION(MenuChallengeSlots),
    MENU_RESULT(MenuChallengeSlots_OnSlot1, MakeMap),
    MENU_RESULT(MenuChallengeSlots_OnSlot2, MakeMap),
    MENU_RESULT(MenuChallengeSlots_OnSlot3, MakeMap),
    MENU_RESULT(MenuChallengeSlots_OnSlot4, MakeMap),
    MENU_RESULT(MenuChallengeSlots_OnSlot5, MakeMap),
} };
// clang-format on

void CEditorsPage::MenuEditors()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameEditors");
    Menus.SetupCardHeader(frame, {}, {}, {});
    // The flags are read each time this runs, so a changed flag shows up when the page is next
    // opened. Without HasSkinEditor or HasGhostEditor the card disappears, whereas without
    // HasReplayEditor the card stays visible but disabled.
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuMain" },
                       { "CardCreateTrack", "MenuCreateChallenge" },
                       { "CardLoadTrack", "MenuEditors_LoadChallenge" },
                       { "CardSkinEditor", "MenuEditors_OnSkinEditor", { .IsHidden = !HasSkinEditor } },
                       { "CardReplayEditor", "MenuReplayEditor", { .IsDisabled = !HasReplayEditor } },
                       { "CardUploadableTrack", "MenuChallengeSlots", { .IsHidden = true } },
                       { "CardManagePacks", "MenuEditors_OnManagePacks", { .IsHidden = true } },
                       { "CardAnimEditor", "MenuEditors_OnAnimEditor" },
                       { "CardGhostEditor", "MenuGhostEditor", { .IsHidden = !HasGhostEditor } } });
    Menus.CurrentPage = EMenuPage::Editors;
    Menus.ShowPageFrame(frame);
}

void CEditorsPage::MenuChallengeSlots()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameChallengeSlots");
    Menus.SetupCardHeader(frame, {}, {}, {});
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuEditors" },
                       { "CardSlot1", "MenuChallengeSlots_OnSlot1" },
                       { "CardSlot2", "MenuChallengeSlots_OnSlot2" },
                       { "CardSlot3", "MenuChallengeSlots_OnSlot3" },
                       { "CardSlot4", "MenuChallengeSlots_OnSlot4" },
                       { "CardSlot5", "MenuChallengeSlots_OnSlot5" } });
    Menus.CurrentPage = EMenuPage::MapSlots;
    Menus.ShowPageFrame(frame);
}

void CEditorsPage::MenuGhostEditor()
{
    // The selected map is cleared before the browser opens, so that a map from an earlier visit
    // does not pass for the new choice.
    Menus.CurrentPage = EMenuPage::GhostMaps;
    Menus.SelectedChallengeInfo = {};
    Menus.Part<CMapBrowserOpener>().MenuChooseChallenge_Open(CMapBrowserOpener::EPurpose::Ghost);
}

// Opening new and existing maps, in the simple editor or the advanced one.

template <bool IsSimple> void CEditorsPage::ChooseEditorAndCloseDialog()
{
    // IsSimple is a template argument because the actions in the table take no arguments. Without
    // an application the choice is not stored, but the dialog is still answered.
    if (Menus.App) Menus.App->IsEditorSimple = IsSimple;
    Menus.AnswerAndClose(CDialogLayer::kOk);
}

void CEditorsPage::MenuCreateChallenge()
{
    // If the player does not want to be asked, the advanced editor is used at once. Otherwise
    // nothing is created here: the dialog gets the names of two actions, and the one that is
    // picked runs Create.
    auto& choice = Menus.Part<CEditorChoice>();
    if (choice.DoesPlayerWantToChoose())
        choice.DialogChooseEditor_Show("MenuCreateChallenge_OnSimple", "MenuCreateChallenge_OnAdvanced");
    else
        Create<false>();
}
template <bool IsSimple> void CEditorsPage::Create()
{
    ChooseEditorAndCloseDialog<IsSimple>();
    Menus.MenuResult = EMenuResult::MakeMap;
}

void CEditorsPage::MenuEditors_OnLoadChallenge()
{
    Menus.Part<CEditorChoice>().DialogChooseEditor_Show("MenuEditors_OnLoadChallenge_OnSimple",
                                                        "MenuEditors_OnLoadChallenge_OnAdvanced");
}
template <bool IsSimple> void CEditorsPage::ChooseMapToEdit()
{
    // The editor is stored and the dialog closed first, because the next call opens the map
    // browser.
    ChooseEditorAndCloseDialog<IsSimple>();
    MenuEditors_LoadChallenge();
}
void CEditorsPage::MenuEditors_LoadChallenge()
{
    // This leaves IsEditorSimple as it is, so when the "CardLoadTrack" card calls it directly, the
    // value set earlier still applies. The source is set before the browser opens, so that it
    // starts with the player's own maps.
    Menus.CurrentPage = EMenuPage::Editors;
    Menus.Part<CMapBrowser>().SetSource(CMapBrowser::kMyMaps);
    Menus.Part<CMapBrowserOpener>().MenuChooseChallenge_Open(CMapBrowserOpener::EPurpose::Edit);
}
