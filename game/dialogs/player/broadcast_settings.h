#pragma once

#include "game/menus/menus_part.h"

// How the player would show his game to others while he plays, in a frame of the display settings. That takes a library
// which does not exist here: the frame says so, and his settings are kept.
class CBroadcastSettings : public CGameMenusPart {
    MW_PART(CBroadcastSettings, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void DialogBroadcast_Load(CControlBase* dialog); // of the player's profile
    void DialogBroadcast_Store(CControlBase* dialog) const;
    void DialogBroadcast_UpdateStatus(CControlBase* dialog);

private:
    void DialogBroadcast_StartStop() {} // there is nothing to start

    u32 DialogBroadcast_Channel = 0, DialogBroadcast_Resolution = 0;
    CFastString DialogBroadcast_Login, DialogBroadcast_Password;
    u32 DialogBroadcast_VideoMaxKbps = 0, DialogBroadcast_VideoTargetFps = 0, DialogBroadcast_VideoCpuUsage = 0;
    bool DialogBroadcast_AudioEnable = false;
    float DialogBroadcast_AudioVolumePlayback = 1, DialogBroadcast_AudioVolumeRecorder = 1;
    CFastStringInt DialogBroadcast_UserOutput;
};
