#pragma once

#include "core/gm/gm_real.h"
#include "game/application/task.h"
#include "game/identifier.h"
#include "game/menus/menus_part.h"
#include "input/bindings_config.h"

// The settings for mouse and pad. Sensitivity and dead zone of the pad belong to the vehicle of the map, all others to
// the player.
class CInputSettingsDialog : public CGameMenusPart {
    MW_PART(CInputSettingsDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // Shows the settings in place of the open dialog. The code that waits for the answer of that dialog goes on
    // waiting. The button that closes the settings runs the action `onQuit`. With `appliesToAllVehicles`, the settings
    // of the pad always go to all vehicles, and the button for that is hidden.
    void DialogInputSettings(const CFastString& onQuit, bool appliesToAllVehicles);

private:
    void ReadProfile();
    void WriteProfile();
    void TellGameAndSaveProfile() const;
    void EnableDependentControls();
    void DialogInputSettings_OnQuit();
    void DialogInputSettings_OnApplyAll();
    void DialogInputSettings_OnButtonEditBindings();
    void OnKeyWanted(u32);
    void DialogInputSettingsBindings_OnOk();
    void DialogInputSettingsBindings_OnCancel();

    void SetAnalogDeadZone(float zone) { DialogInputSettings_AnalogDeadZone = ClampReal(zone, 0.01f, 0.9f); }
    void SetAnalogSensitivity(float value) { DialogInputSettings_AnalogSensitivity = ClampReal(value, 1, 10); }
    void SetMouseAccelQuantity(float quantity);

    float DialogInputSettings_AnalogSensitivity = 1, DialogInputSettings_AnalogDeadZone = 1;
    float DialogInputSettings_RumbleIntensity = 1;
    bool DialogInputSettings_MouseLookInvertY = true, DialogInputSettings_MouseAccel = true;
    float DialogInputSettings_MouseScaleY = 0.4f, DialogInputSettings_MouseAccelQuantity = 1;
    bool DialogInputSettings_MouseSensitivities_EnableSpecific = false;
    float DialogInputSettings_MouseSensitivity_Default = 1, DialogInputSettings_MouseSensitivity_Laser = 1;

    CFastString m_OnQuit;
    bool m_AppliesToAllVehicles = false;
    SGameCtnIdentifier m_Vehicle;
    CGameTask m_KeyWait;
    CMwNodRef<CInputBindingsConfig> m_Keys; // the keys that the player changes
    std::vector<CInputBindingsConfig::SConfigBindings> m_FormerKeys;
};
