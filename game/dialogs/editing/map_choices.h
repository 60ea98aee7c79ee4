#pragma once

#include "game/map/catalog/chapter.h"
#include "game/menus/menus_part.h"

#include <optional>

// Dialogs that ask what a new map begins with: its environment and, in the simple editor, its type.
class CNewMapDialogs : public CGameMenusPart {
    MW_PART(CNewMapDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    using CChapters = std::vector<CMwNodRef<CGameCtnChapter>>;
    // The environments in which the player can make maps, in the order of menus.
    static CChapters BuildEnvironmentChapters();
    static CMwRoutineOf<CMwNodRef<CGameCtnChapter>> DialogChooseEnvironment(CMwNodRef<CGameCtnMenus> menus);

    // Returns the index of the button that the player clicks, among those in the dialog's container "Grid". Returns
    // none if the player goes back.
    static CMwRoutineOf<std::optional<u32>> DialogChooseMapTypeForEditorSimple(CMwNodRef<CGameCtnMenus> menus);

private:
    static constexpr u32 kFirstChoice = 0x10000;
    void OnChapterChosen();
    void DialogChooseMapTypeForEditorSimple_OnMapTypeChosen();
};
