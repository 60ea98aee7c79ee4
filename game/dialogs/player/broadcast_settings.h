#pragma once

#include "game/dialogs/player/broadcast.h"
#include "game/menus/menus_part.h"

class CMwCmdFastCall;

// The settings for showing the game to others while it is played, in a frame of the display settings.
class CBroadcastSettings : public CGameMenusPart {
    MW_PART(CBroadcastSettings, CGameCtnMenus)
    explicit CBroadcastSettings(CGameCtnMenus& menus) : CGameMenusPart(menus) {}
    ~CBroadcastSettings() override;

    void DialogBroadcast_Load(CControlBase* dialog); // shows the settings of the player's profile
    void DialogBroadcast_Store(CControlBase* dialog) const;
    void InitService(); // initialises the service, which is then polled in each frame
    void DialogBroadcast_UpdateStatus(CControlBase* dialog);

private:
    void DialogBroadcast_StartStop();
    void DialogBroadcast_OnResolution();
    void PollService();
    CFastStringInt GetGameInfo() const;

    u32 DialogBroadcast_Channel = 0, DialogBroadcast_Resolution = 0;
    CFastString DialogBroadcast_Login;
    // The password can contain any letters, because it belongs to an account of the live service.
    CFastStringInt DialogBroadcast_Password;
    u32 DialogBroadcast_VideoMaxKbps = 0, DialogBroadcast_VideoTargetFps = 0, DialogBroadcast_VideoCpuUsage = 0;
    bool DialogBroadcast_AudioEnable = false;
    float DialogBroadcast_AudioVolumePlayback = 1, DialogBroadcast_AudioVolumeRecorder = 1;
    CFastStringInt DialogBroadcast_UserOutput;

    std::unique_ptr<CGameBroadcast> m_Service;
    CMwNodRef<CMwCmdFastCall> m_PollCmd;
};
