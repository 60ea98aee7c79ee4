#pragma once

#include "scene/effects/view/head_track_input.h"
#include "scene/effects/view/stereoscopy.h"

// Makes the screen a window into the scene: what is seen through it depends on where the player's head is.
class CSceneFxHeadTrack : public CSceneFxCompo {
    MW_CLASS(CSceneFxHeadTrack, CSceneFxCompo)

    // How the place of the player's head is found: by a device that gives x and y, by a device that gives x and the
    // distance, or by another program. With any other number, the head stays where it is.
    enum EMode : u32 { Position = 1, Distance, OtherProgram };

    SFxHead Head;
    // a command for the program that tracks the head; it is sent when the next sample is taken
    u32 HeadTrackCommand = 0;
    EMode HeadTrackMode = OtherProgram;
    float HeadEyeSeparation = 0.06f;

protected:
    void CreateShaders() override { m_Input.Open(); }
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    void UpdateHead();

    CHeadTrackInput m_Input;
};

// Returns the part of the screen that the program's window covers, in the units of `screenSize`. The centre of the
// screen is 0, and x grows to the left.
GmRect GetFxWindowOnScreen(const SHmsDeviceState& device, GmVec2 screenSize);
SFxEyeCamera GetHeadTrackedEye(const SFxEyeCamera& camera, const SFxHead& head, const GmRect& window);
