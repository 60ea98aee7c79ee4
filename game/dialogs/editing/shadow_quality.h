#pragma once

#include "game/dialogs/editing/editor_menus.h"

enum class EHmsLightMapQuality : u32;

// Asks how good the shadows of the map are to be. Offers only better shadows than the map already has.
class CShadowQualityDialog : public CGameMenusPart {
    MW_PART(CShadowQualityDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    static constexpr u32 kChosen = CEditorMenus::kShadows; // the answer once a quality is chosen
    // With `replacesOpenMenu` the dialog takes the place of the menu that is open: the code that waits for the answer
    // of that menu gets the answer of this dialog.
    CGameCtnMenus::CAnswer DialogComputeShadowsQuality_Show(bool offersVeryFast, bool replacesOpenMenu = false);
    EHmsLightMapQuality GetQuality() const { return DialogComputeShadowsQuality_Quality; }
    bool SavesEachBounce() const { return DialogComputeShadowsQuality_CheckSaveBounces; }

private:
    template <EHmsLightMapQuality Quality> void Choose();
    void DialogEditorAdditionalMenu_OnComputeShadows() { DialogComputeShadowsQuality_Show(true, true); }

    EHmsLightMapQuality DialogComputeShadowsQuality_Quality{};
    bool DialogComputeShadowsQuality_CheckSaveBounces = false;
};
