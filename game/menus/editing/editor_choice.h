#pragma once

#include "game/menus/menus_part.h"

// Lets the player choose how to edit a map: with all tools, or the simple way with few.
class CEditorChoice : public CGameMenusPart {
    MW_PART(CEditorChoice, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    bool DoesPlayerWantToChoose() const; // whether the player wants to be asked; if not, the editor has all tools
    // Asks the player how to edit. `simpleAction` and `advancedAction` name the actions of the menus that run if the
    // player chooses the simple way, or all tools.
    CGameCtnMenus::CAnswer DialogChooseEditor_Show(const char* simpleAction, const char* advancedAction);

    enum EAnswer : u32 { kAdvanced = CDialogLayer::kOk, kSimple = 3 };
    // Asks how to edit a map that was made the simple way. If the player does not want this choice, the answer is
    // kAdvanced.
    CGameCtnMenus::CAnswer MenuLoadSimpleChallenge();
};
