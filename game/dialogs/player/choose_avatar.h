#pragma once

#include "game/menus/menus_part.h"

class CGameControlGridCard;

// Lets the player pick an avatar among the pictures at hand, or add a new one.
class CAvatarDialog : public CGameMenusPart {
    MW_PART(CAvatarDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    struct SQuestion {
        bool ShowsWarning = false;
        bool OffersPacked = true; // also offers pictures inside of packs
    };
    // Returns the path of the picture, such as "Skins\Avatars\Me.dds", or an empty text if none was chosen.
    static CMwRoutineOf<CFastStringInt> ShowDialogChooseAvatar(CMwNodRef<CGameCtnMenus> menus, SQuestion question);

private:
    static constexpr u32 kChosen = 18, kCancelled = 19, kAdd = 20;
    CGameMenuFrame* SetUp(const SQuestion& question);
    CGameControlGridCard* FindGrid() const;
    void FillGrid(bool offersPacked);
    void OnPick();
};
