#pragma once

#include "game/menus/menus_part.h"

#include <array>

class CGameControlGridCard;
class CInputDevice;

// The device with which the player at each screen drives, and the dialogs that change it and its keys.
class CSplitScreenInputDevices : public CGameMenusPart {
    MW_PART(CSplitScreenInputDevices, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    struct SDevice {
        CMwNodLink<CInputDevice> Device;
        // The part of a keyboard that this entry stands for, 0 or 1, because two players can share a keyboard. 0 for
        // pads.
        u32 Part = 0;
        CFastStringInt Name, NumberText;

        bool IsKeyboard() const;
    };
    // Lists the keyboards and pads that are plugged in. If the list has changed, the first screen gets the first
    // device, the second screen the second one, and so on.
    void Refresh();
    const SDevice& GetDevice(u32 screen) const;
    u32 CountKeyboards(u32 screenCount) const;
    void DialogChooseInputDevice(u32 screen);

private:
    std::vector<SDevice> PluggedInDevices;

    void DialogChooseInputDevice_OnCancel();
    void DialogChooseInputDevice_OnCardSelected();
    void DialogChooseInputDevice_OnSet();
    void DialogSetInputDevice();
    void DialogSetInputDevice_OnOk();
    void OnKeyWanted(u32);
    void SetUpDeviceCards();
    CGameControlGridCard* FindGrid() const;

    static constexpr std::array<u32, 4> kDefaultOrder{ 0, 1, 2, 3 };
    // for each screen, the index of its device in `PluggedInDevices`
    std::array<u32, 4> m_DeviceOfScreen = kDefaultOrder;
    u32 m_Screen = 0;       // the screen for which the player chooses a device
    SDevice m_EditedDevice; // the device whose keys are changed
};
