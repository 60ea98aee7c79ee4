#pragma once

#include "game/menu_pages/color_choice.h"
#include "game/menus/menus_part.h"

// The settings for the crosshair and for the colours of other players. Every change goes into the profile at once, and
// the running game is told. The only exception is a crosshair name that the player types: it is stored with the next
// change of another crosshair setting, or with "OK". "OK" also saves the profile.
class CInterfaceSettingsDialog : public CGameMenusPart {
    MW_PART(CInterfaceSettingsDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // Replaces the open dialog. The code that waits for the answer of that dialog goes on waiting. At the end, the
    // menus run the action `onLeave`.
    void DialogInterfaceSettings(const CFastString& onLeave);

private:
    void ReadProfile();
    void CommitCrosshairSettings();
    void CommitPlayerColors();
    void RefreshGame();
    void DialogInterfaceSettings_OnOk();
    void DialogInterfaceSettings_OnCrosshairNameSelect();
    void DialogInterfaceSettings_OnCrosshairNameSelect_Yes();
    void DialogInterfaceSettings_OnCrosshairNameUseDefault();

    void BindHueChooser(const char* name, u32 hueIndex);
    template <u32 HueIndex> void OnHue(GmColor color, bool);

    bool DialogInterfaceSettings_CrosshairCustomColor = false;
    float DialogInterfaceSettings_CrosshairSaturation = 0, DialogInterfaceSettings_CrosshairOpacity = 1;
    float DialogInterfaceSettings_CrosshairSize = 1;
    CFastStringInt DialogInterfaceSettings_CrosshairName;
    bool DialogInterfaceSettings_AllyCustomColor = false, DialogInterfaceSettings_OppoCustomColor = false;

    enum EHue : u32 { kCrosshair, kAllies, kOpponents, kHueCount };
    float m_Hues[kHueCount] = {};
    CColorChooserListener m_HueListeners[kHueCount];
    CFastString m_OnLeave;
};
