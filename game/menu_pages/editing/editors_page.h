/*
 * Declares the menu part whose MenuEditors is the public way in, while its other methods are
 * reached through named actions.
 */
#pragma once

#include "game/menus/menus_part.h"

// The page that leads to new maps, existing maps and other editors.
class CEditorsPage : public CGameMenusPart {
    MW_PART(CEditorsPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuEditors();
    // MenuEditors reads these when it binds the cards, so set them before calling it.
    bool HasSkinEditor = true, HasReplayEditor = true, HasGhostEditor = true;

private:
    template <bool IsSimple> void ChooseEditorAndCloseDialog();
    void MenuCreateChallenge();
    template <bool IsSimple> void Create();
    void MenuEditors_OnLoadChallenge();
    void MenuEditors_LoadChallenge();
    template <bool IsSimple> void ChooseMapToEdit();
    void MenuChallengeSlots();
    void MenuGhostEditor();
};
