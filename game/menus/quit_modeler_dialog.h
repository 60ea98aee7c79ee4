#pragma once

#include "game/menus/ctn_menus.h"

// The names of the editor's actions for the three buttons of DialogQuitModeler.
struct SQuitActions {
    const char *Save, *Discard, *Cancel;
};
// Asks the player who closes an editor of models whether to save the changes. Returns false if there is no such dialog.
bool DialogQuitModeler(CGameCtnMenus& menus, CMwNod& editor, const SQuitActions& actions);
