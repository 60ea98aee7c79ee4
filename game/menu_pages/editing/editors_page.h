#pragma once

#include "game/menus/menus_part.h"

// Where editing begins: new maps, those that are there, and what else can be edited.
class CEditorsPage : public CGameMenusPart {
    MW_PART(CEditorsPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuEditors();
    bool HasSkinEditor = true, HasReplayEditor = true;
    bool HasGhostEditor = false; // until a kind of game keeps its ghosts

private:
    template <bool IsSimple> void Choose();
    void MenuCreateChallenge();
    template <bool IsSimple> void Create();
    void MenuEditors_OnLoadChallenge();
    void MenuEditors_LoadChallenge();
    template <bool IsSimple> void Load();
    void MenuChallengeSlots();
    void MenuGhostEditor();
};
