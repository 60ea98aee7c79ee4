#pragma once

#include "control/button.h"
#include "control/frame.h"
#include "system/packs/fid_listener.h"

class CAudioSound;
class CMwCmdFastCall;
class CSystemData;

// Plays a sound or a film of a page. The file may still be downloading. A left click starts or stops playing. A right
// click plays from the beginning.
class CControlMediaPlayer : public CControlFrame, public CSystemFidListener {
    MW_CLASS(CControlMediaPlayer, CControlFrame)

    CControlMediaPlayer();
    ~CControlMediaPlayer() override;

    void SetMediaFromData(CSystemData* data);
    void SetMedia(CSystemFid& file);
    void SetMedia(CMwNod& media);
    void OnFidReplaced(CSystemFid& old, CSystemFid& fid) override;

    void Play();
    void Pause() { End(false); }
    void StopAndRewind() { End(true); }
    bool IsPlaying() const { return m_IsPlaying; }

    void OnRemovedFromScene() override;
    bool OnInputEvent(const SInputValue& event) override;

    CMwId OverlayIconId, PlayIconId, StopIconId, AudioDownloadingIconId, VideoDownloadingIconId;
    CMwNodRef<CControlStyle> ButtonStyle;
    GmVec2 ButtonSize;
    EAlignHorizontal ButtonAlignHorizontal = EAlignHorizontal::HCenter;
    EAlignVertical ButtonAlignVertical = EAlignVertical::VCenter;
    bool IsAudio = true, AutoPlay = false, Looping = true;

private:
    void CreateButtons();
    CMwNodRef<CControlButton> AddButton(CMwId icon, const GmVec3& position, GmVec2 size, bool isReadOnly);
    void ShowVideo();
    void ShowIconIfAudio(CMwId icon);
    void CreateSound();
    void DestroySound();
    void End(bool rewinds);
    void Update();
    void RequestFileAgain();

    CMwNodRef<CPlugFileVideo> MediaVideo;
    CMwNodRef<CPlugFileSnd> MediaAudio;
    CMwNodLink<CAudioSound> m_Sound;  // the sound belongs to the audio port
    CMwNodRef<CSystemData> m_Awaited; // the data whose file is not downloaded yet
    u32 m_RequestTime = 0;            // when the file of `m_Awaited` was last requested, in ms
    bool m_IsPlaying = false;
    CMwNodRef<CControlButton> m_MediaButton, m_OverlayButton;
    CMwNodRef<CMwCmdFastCall> m_UpdateCommand;
};
