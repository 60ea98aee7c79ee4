/*
 * Binds the three buttons of a menu dialog to actions of the editor, then shows it. The return
 * value tells only that the dialog was found, not what the player chose.
 */
#include "game/menus/quit_modeler_dialog.h"

#include "control/lookup.h"
#include "game/menus/menu_frame.h"

bool DialogQuitModeler(CGameCtnMenus& menus, CMwNod& editor, const SQuitActions& actions)
{
    CGameMenuFrame* const frame = menus.FindDialog("FrameDialogQuitModeler");
    if (!frame) return false;
    BindControlMemberAndState(FindControlByName(frame, "ButtonSaveAndQuit"), &editor, actions.Save, {});
    BindControlMemberAndState(FindControlByName(frame, "ButtonDiscardAndQuit"), &editor, actions.Discard, {});
    BindControlMemberAndState(FindControlByName(frame, "ButtonCancel"), &editor, actions.Cancel, {});
    menus.ShowDialog(frame);
    return true;
}
