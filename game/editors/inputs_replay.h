#pragma once

#include "core/nod_link.h"

class CVideoFile;
class SInputActionMap;

enum class EInputsReplayMode : u32 { Off, Record, Playback };

// Records what the user does in an editor, or plays such a recording. Pauses while the editor does not run.
class CEditorInputsReplay {
public:
    EInputsReplayMode Mode = EInputsReplayMode::Off; // taken from CGameFlow::InputsReplayMode, unless that is None

    void StartPaused(CInputPort* port, SInputActionMap* map); // the recording or playback begins with Resume
    void Pause() const;
    void Resume();
    void Stop(CSystemFid* mapFid); // if inputs were recorded, saves them in the user's folder and beside the map's file
    // Returns how many seconds motions in the editor, such as that of the camera, go on in this frame. Usually this is
    // `ofFrame`, the length of the frame. While inputs are recorded or played back, it is the time by which the
    // recording has gone on, because recordings leave out frames without inputs.
    float TakeEditorStepSeconds(float ofFrame);
    // While a recording plays, the editor cannot be left.
    bool IsPlaying() const;
    bool IsLastUserKeyEscape() const; // recorded keys do not count, only those that the user presses
    void EndRecordingOrPlayback();

    // While inputs are recorded or played back, the picture has a fixed size, because recorded places of the mouse only
    // fit a picture of the same shape. A playback also becomes a video if the renderer can write videos.
    void ShowInFixedSize(CHmsViewport* viewport);
    void EndFixedSize();
    void AddFrameToVideo(bool hasInterfaceFocus); // called in each frame; the video only gets some of them

private:
    CMwNodLink<CInputPort> m_Port;
    u32 m_InputTime = 0;                 // what GetInputTime gave in the former frame, in ms
    CMwNodLink<CHmsViewport> m_Viewport; // the viewport whose size is fixed, or null
    std::shared_ptr<CVideoFile> m_Video;
    u32 m_FrameCount = 0;
};
