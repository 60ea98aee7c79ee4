#pragma once

#include "game/menus/menus_part.h"

// Menus that the map editor shows over the map. The code in game/flow/editing waits for their answers.
class CEditorMenus : public CGameMenusPart {
    MW_PART(CEditorMenus, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum EAnswer : u32 {
        kComments = 38,
        kMapType,
        kObjectives,
        kSnapCamera,
        kDifficulty,
        kMusic,
        kPassword,
        kShadows, // the player has chosen a quality in CShadowQualityDialog, which takes the place of this menu
        kReturn,
        kIcons = 48,
        kAllBlocks,
        kPlay,
    };
    CGameCtnMenus::CAnswer DialogEditorEraseAll_Show(); // not shown unless the map editor runs
    CGameCtnMenus::CAnswer DialogEditorAdditionalMenu_Show();

    // How far the player wants to move the map, in steps of the arrow buttons. Nothing moves the map yet.
    s32 LastShiftX = 0, LastShiftZ = 0;

private:
    void DialogEditorMenu() { DialogEditorEraseAll_Show(); }
    void DialogEditorAdditionalMenu() { DialogEditorAdditionalMenu_Show(); }
    template <s32 CEditorMenus::*Shift, s32 Step> void Move() { this->*Shift += Step; }
};
