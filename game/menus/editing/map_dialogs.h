#pragma once

#include "game/map/document/map_kinds.h"
#include "game/menus/menus_part.h"

class CControlContainer;

// Dialogs for the medals, the difficulty and the password of a map, and a card with facts about the map, such as its
// author, its medals and its music.
class CMapDialogs : public CGameMenusPart {
    MW_PART(CMapDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { ModBitmap = {}; }

    CGameCtnMenus::CAnswer DialogSetDifficulty();
    CGameCtnMenus::CAnswer DialogCreateObjectives();
    // Asks for a password. The entry holds `initialPassword` at first. After the answer kOk, the password is in
    // LastString.
    CGameCtnMenus::CAnswer DialogAskPassword(const CFastStringInt& initialPassword);
    CGameCtnMenus::CAnswer DialogDisplayChallengeCard();
    void FillChallengeCard(CControlContainer* card);

private:
    EMapDifficulty GetDifficulty() const;
    void SetDifficulty(EMapDifficulty difficulty);
    void DialogCreateObjectives_OnValidate();
    void DialogAskPassword_OnCancel();
    template <u32 Medal> void TryToSetMedalTime(u32 time);
    void OpenDifficulty() { DialogSetDifficulty(); }
    void OpenObjectives() { DialogCreateObjectives(); }
    void OpenCard() { DialogDisplayChallengeCard(); }

    u32 CreateObjectives_GoldTime = 0xFFFFFFFF, CreateObjectives_SilverTime = 0xFFFFFFFF,
        CreateObjectives_BronzeTime = 0xFFFFFFFF;
    CMwNodRef<CPlugBitmap> ModBitmap;
};
