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
        bool operator==(const SDevice& other) const;
    };
    // Lists the keyboards and pads that are plugged in, and gives one to each screen, in this order. Screens keep the
    // pad that they have got, and once a player has chosen a device, all screens keep theirs. While such a device is
    // unplugged, the screen has another one.
    void Refresh();
    const SDevice& GetDevice(u32 screen) const;
    CMwId GetKeptPad(u32 screen) const; // may be unplugged, because wireless pads fall asleep; unassigned if none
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

    std::array<SDevice, 4> m_KeptDevices;     // for each screen
    std::array<u32, 4> m_DeviceOfScreen = {}; // for each screen, the index of its device in `PluggedInDevices`
    u32 m_Screen = 0;                         // the screen for which the player chooses a device
    SDevice m_EditedDevice;                   // the device whose keys are changed
};
