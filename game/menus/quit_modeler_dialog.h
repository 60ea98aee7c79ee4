#pragma once

#include "game/menus/ctn_menus.h"

// Whoever closes an editor of models chooses what becomes of his work. Each answer runs an action of the editor. False
// when nobody can be asked.
struct SQuitActions {
    const char *Save, *Discard, *Cancel;
};
bool DialogQuitModeler(CGameCtnMenus& menus, CMwNod& editor, const SQuitActions& actions);
