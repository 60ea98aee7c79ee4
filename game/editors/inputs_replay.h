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
    void Resume() const;
    void Stop(CSystemFid* mapFid); // and saves what was recorded, also beside the file of the map
    // While a recording plays the editor stays.
    bool IsPlaying() const;
    bool IsEscapePressed() const; // by the user, whatever the recording does
    void EndPlayback() const;

private:
    CMwNodLink<CInputPort> m_Port;
};
