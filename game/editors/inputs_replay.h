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
    // Returns the length of the frame for motions that inputs begin and end. With a recording it follows the time of
    // the inputs, because recordings leave out frames without any.
    float TakePeriod(float ofFrame);
    // While a recording plays, the editor cannot be left.
    bool IsPlaying() const;
    bool IsEscapePressed() const; // by the user; recorded keys do not count
    void EndPlayback() const;

private:
    CMwNodLink<CInputPort> m_Port;
    u32 m_InputTime = 0; // of the former frame
};
