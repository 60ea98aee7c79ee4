#pragma once

#include "game/menus/menus_part.h"

enum class EHmsLightMapQuality : u32;

// How good the shadows of the map are to be. Only better ones than it has are worth the time.
class CShadowQualityDialog : public CGameMenusPart {
    MW_PART(CShadowQualityDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum EAnswer : u32 { kChosen = 45, kBack };
    // Whoever waits in the menu that it is opened from gets its answer.
    CGameCtnMenus::CAnswer DialogComputeShadowsQuality_Show(bool offersVeryFast, bool isFromMenu = false);
    EHmsLightMapQuality GetQuality() const { return DialogComputeShadowsQuality_Quality; }
    bool KeepsBounces() const { return DialogComputeShadowsQuality_CheckSaveBounces; }

private:
    template <EHmsLightMapQuality Quality> void Choose();
    void DialogEditorAdditionalMenu_OnComputeShadows() { DialogComputeShadowsQuality_Show(true, true); }

    EHmsLightMapQuality DialogComputeShadowsQuality_Quality{};
    bool DialogComputeShadowsQuality_CheckSaveBounces = false;
};
