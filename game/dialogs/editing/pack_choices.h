#pragma once

#include "game/menus/menus_part.h"
#include "system/packs/pack_desc.h"

// Lists of files: the player confirms that they may be shared, or chooses those that are updated.
class CPackChoices : public CGameMenusPart {
    MW_PART(CPackChoices, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { ConfirmFiles.clear(), DataInfos.clear(); }

    // Asks the player to take responsibility for sharing `filesToShare`. Unknown files, and those without a name, are
    // not listed. If no file is left, returns true without a question.
    static CMwRoutineOf<bool> DialogFilesListConfirm(CMwNodRef<CGameCtnMenus> menus, std::vector<SSha256> filesToShare);

    using CPacks = std::vector<CMwNodRef<CSystemPackDesc>>;
    // Returns the packs that are ticked when the player confirms, or none if the player cancels.
    static CMwRoutineOf<CPacks> DialogPackDescSelect(CMwNodRef<CGameCtnMenus> menus, CPacks packs, bool areTicked);

private:
    void DialogPackDescSelect_OnToggle(u32 index);

    CFastBuffer<CMwNodRef<CControlListItem>> ConfirmFiles, DataInfos;
};
