#pragma once

#include "game/cards/grid_card.h"
#include "game/menus/menus_part.h"

// Cards of the game's resources. The function names the type that belongs to an object.
CMwNodRef<CGameControlCardManager> MakeCardManager(CFastString (*nameType)(CMwNod* nod));

// Lets the player pick one of several cards.
class CCardGridDialog : public CGameMenusPart {
    MW_PART(CCardGridDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    struct SButtons {
        CFastStringInt Title = {}, Ok = {}, Cancel = {}; // what has no text is not there
        bool CanRefresh = false;
    };
    // Whoever shows it fills the grid first; it is emptied with the dialog. Null: the screen has none.
    CGameControlGridCard* SetUpDialogCardGrid(const SButtons& buttons);
    CGameMenuFrame* GetFrame() const { return Menus.FindDialog("FrameDialogCardGrid"); }

    struct SCards {
        CMwNodRef<CGameControlCardManager> Manager;
        std::vector<CMwNodRef<CMwNod>> Nods;
        SButtons Buttons = {};
        u32 Rows = 0, Columns = 0; // 0: as many as the screen has
        u32 First = 0;             // whose page is shown first
    };
    // The answer: what a button says, or this and the index of the card.
    static constexpr u32 kFirstCard = 0x10000;
    static CMwRoutineOf<u32> DialogCardGridLocal(CMwNodRef<CGameCtnMenus> menus, SCards cards);

private:
    void DialogCardGrid_OnRefresh();
    void OnPick();
    CGameControlGridCard* FindGrid() const;
};
