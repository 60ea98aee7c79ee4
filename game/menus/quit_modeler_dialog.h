#pragma once

#include "game/menus/ctn_menus.h"

// Asks the player who closes an editor of models whether to save the changes. Each answer runs an action of the editor.
// Returns false if there is no such dialog.
struct SQuitActions {
    const char *Save, *Discard, *Cancel;
};
bool DialogQuitModeler(CGameCtnMenus& menus, CMwNod& editor, const SQuitActions& actions);
