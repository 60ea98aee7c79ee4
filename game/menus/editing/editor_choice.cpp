/*
 * Asks in a dialog which editor to use, or answers at once if the profile does not want the
 * question. The buttons run menu actions by name, and the two actions in the table below give the
 * answer and close the dialog.
 */
#include "game/menus/editing/editor_choice.h"

#include "game/current_game.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"

// clang-format off
MW_PART_TABLE(CEditorChoice, MenusPart<CEditorChoice>) = { 0x05C, {
    ANSWER_AND_CLOSE(MenuLoadSimpleChallenge_OnSimple, kSimple),
    ANSWER_AND_CLOSE(MenuLoadSimpleChallenge_OnAdvanced, kAdvanced),
} };
// clang-format on

bool CEditorChoice::DoesPlayerWantToChoose() const
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    // Without a profile the player is not asked.
    return profile && profile->GetGameSettings().ProposeSimpleEditor;
}

CGameCtnMenus::CAnswer CEditorChoice::DialogChooseEditor_Show(const char* simpleAction, const char* advancedAction)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseEditor");
    // The caller names the actions for both choices, while "ButtonCancel" has the same action for
    // every caller.
    BindMenuControls(Menus, frame,
                     { { "ButtonSimple", simpleAction },
                       { "ButtonAdvanced", advancedAction },
                       { "ButtonCancel", "Dialog_OnCancel" } });
    return Menus.ShowDialog(frame);
}

CGameCtnMenus::CAnswer CEditorChoice::MenuLoadSimpleChallenge()
{
    // This answer already holds its value, so the caller gets the same type whether or not a
    // dialog was shown.
    if (!DoesPlayerWantToChoose()) return std::make_shared<u32>(kAdvanced);
    return DialogChooseEditor_Show("MenuLoadSimpleChallenge_OnSimple", "MenuLoadSimpleChallenge_OnAdvanced");
}
