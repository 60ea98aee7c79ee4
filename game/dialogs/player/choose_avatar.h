#pragma once

#include "game/menus/menus_part.h"

class CGameControlGridCard;

// Lets the player pick one of the pictures of the game, or bring one of his own.
class CAvatarDialog : public CGameMenusPart {
    MW_PART(CAvatarDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    struct SQuestion {
        bool ShowsWarning = false;
        bool OffersPacked = true; // what came in packs, too
    };
    // Its name; empty: none was chosen.
    static CMwRoutineOf<CFastStringInt> ShowDialogChooseAvatar(CMwNodRef<CGameCtnMenus> menus, SQuestion question);

private:
    static constexpr u32 kChosen = 18, kCancelled = 19, kAdd = 20;
    CGameMenuFrame* SetUp(const SQuestion& question);
    CGameControlGridCard* FindGrid() const;
    void FillGrid(bool offersPacked);
    void OnPick();
};
