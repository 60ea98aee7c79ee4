#pragma once

#include "game/menus/menus_part.h"
#include "system/packs/pack_desc.h"

// Lists of files that the player goes through before something happens to them.
class CPackChoices : public CGameMenusPart {
    MW_PART(CPackChoices, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { ConfirmFiles.clear(), DataInfos.clear(); }

    // Whether he stands for files that he shares for the first time. Nobody asks about those without a name.
    static CMwRoutineOf<bool> DialogFilesListConfirm(CMwNodRef<CGameCtnMenus> menus, std::vector<SSha256> files);

    using CPacks = std::vector<CMwNodRef<CSystemPackDesc>>;
    // Those that he ticks; none when he cancels.
    static CMwRoutineOf<CPacks> DialogPackDescSelect(CMwNodRef<CGameCtnMenus> menus, CPacks packs, bool areTicked);

private:
    void DialogPackDescSelect_OnToggle(u32 index);

    CFastBuffer<CMwNodRef<CControlListItem>> ConfirmFiles, DataInfos;
};
