#pragma once

#include "game/map/catalog/chapter.h"
#include "game/menus/menus_part.h"

// What a new map begins with: its environment and, in the simple editor, its type.
class CMapChoices : public CGameMenusPart {
    MW_PART(CMapChoices, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    using CChapters = std::vector<CMwNodRef<CGameCtnChapter>>;
    static CChapters BuildEnvironmentChapters(); // in the order of the catalogue
    static CMwRoutineOf<CMwNodRef<CGameCtnChapter>> DialogChooseEnvironment(CMwNodRef<CGameCtnMenus> menus);

    // The place of the type's button in the screen; none when the player leaves.
    static CMwRoutineOf<std::optional<u32>> DialogChooseMapTypeForEditorSimple(CMwNodRef<CGameCtnMenus> menus);

private:
    static constexpr u32 kFirstChoice = 0x10000;
    void OnChapterChosen();
    void DialogChooseMapTypeForEditorSimple_OnMapTypeChosen();
};
