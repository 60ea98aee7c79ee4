#pragma once

#include "game/menus/menus_part.h"

// Maps are edited with all tools or, the simple way, with few.
class CEditorChoice : public CGameMenusPart {
    MW_PART(CEditorChoice, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    bool IsWanted() const; // by the player: others get all tools
    CGameCtnMenus::CAnswer DialogChooseEditor_Show(const char* simple, const char* advanced); // actions of the menus

    // For a map that was made the simple way.
    enum EAnswer : u32 { kAdvanced = CDialogLayer::kOk, kSimple = 3 };
    CGameCtnMenus::CAnswer MenuLoadSimpleChallenge();
};
