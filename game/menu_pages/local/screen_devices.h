#pragma once

#include "game/menus/menus_part.h"

#include <array>

class CGameControlGridCard;
class CInputDevice;

// The device with which the player at each screen drives, and the dialogs that change it and its keys.
class CScreenDevices : public CGameMenusPart {
    MW_PART(CScreenDevices, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    struct SDevice {
        CMwNodLink<CInputDevice> Device;
        u32 Part = 0; // two players can share a keyboard: the part of it that one of them uses
        CFastStringInt Name, Detail;

        bool IsKeyboard() const;
    };
    // Lists the devices that are plugged in. If they have changed, the screens get them in the usual order.
    void Refresh();
    const SDevice& GetDevice(u32 screen) const;
    u32 CountKeyboards(u32 screenCount) const;
    void DialogChooseInputDevice(u32 screen);

private:
    std::vector<SDevice> Devices;

    void DialogChooseInputDevice_OnCancel();
    void DialogChooseInputDevice_OnCardSelected();
    void DialogChooseInputDevice_OnSet();
    void DialogSetInputDevice();
    void DialogSetInputDevice_OnOk();
    void OnKeyWanted(u32);
    void ShapeCards();
    CGameControlGridCard* FindGrid() const;

    static constexpr std::array<u32, 4> kDefaultOrder{ 0, 1, 2, 3 };
    std::array<u32, 4> m_OfScreens = kDefaultOrder; // the index of each screen's device
    u32 m_Screen = 0;                               // the screen whose device is chosen
    u32 m_Edited = 0;                               // the device whose keys are changed
};
