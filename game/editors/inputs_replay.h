#pragma once

#include "core/nod_link.h"

class SInputActionMap;

enum class EInputsReplayMode : u32 { Off, Record, Playback };

// What users do in an editor can be recorded, and played back in a later one. It pauses while the editor does not run.
class CEditorInputsReplay {
public:
    EInputsReplayMode Mode = EInputsReplayMode::Off; // as the user has chosen in the menus

    void Start(CInputPort* port, SInputActionMap* map); // paused
    void Pause() const;
    void Resume();
    void Stop(CSystemFid* mapFid); // and saves what was recorded, also beside the file of the map
    // How long the frame is for motions that inputs begin and end. Recordings leave out frames without inputs.
    float TakePeriod(float ofFrame);
    // While a recording plays the editor stays.
    bool IsPlaying() const;
    bool IsEscapePressed() const; // by the user, whatever the recording does
    void EndPlayback() const;

private:
    CMwNodLink<CInputPort> m_Port;
    u32 m_InputTime = 0; // of the former frame
};
