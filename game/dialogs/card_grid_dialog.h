#pragma once

#include "game/cards/grid_card.h"
#include "game/menus/menus_part.h"

// Makes a manager, which creates the cards of a grid. The game's resources hold the types of cards. `nameType` returns
// the name of the type that shows an object.
CMwNodRef<CGameControlCardManager> MakeCardManager(CFastString (*nameType)(CMwNod* nod));

// Lets the player pick one of several cards.
class CCardGridDialog : public CGameMenusPart {
    MW_PART(CCardGridDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    struct SButtons {
        CFastStringInt Title = {}, Ok = {}, Cancel = {}; // a control without a text is hidden
        bool CanRefresh = false;
    };
    // Prepares the dialog and returns its grid, which the caller fills before it shows the dialog. Returns null if the
    // menu has no grid.
    CGameControlGridCard* SetUpDialogCardGrid(const SButtons& buttons);
    CGameMenuFrame* GetFrame() const { return Menus.FindDialog("FrameDialogCardGrid"); }

    struct SCards {
        CMwNodRef<CGameControlCardManager> Manager;
        std::vector<CMwNodRef<CMwNod>> Nods;
        SButtons Buttons = {};
        u32 Rows = 0, Columns = 0; // 0: as the menu sets them
        u32 FirstShownCard = 0;    // the page with this card is shown first
    };
    // DialogCardGridLocal returns the answer of a button, or kFirstCard plus the index of the picked card. Without
    // cards, it returns kOk at once.
    static constexpr u32 kFirstCard = 0x10000;
    static CMwRoutineOf<u32> DialogCardGridLocal(CMwNodRef<CGameCtnMenus> menus, SCards cards);

private:
    void DialogCardGrid_OnRefresh();
    void OnPick();
    CGameControlGridCard* FindGrid() const;
};
