#pragma once

#include "plug/sound/file_snd.h"

// A sound file, and how its volume and pitch depend on the speed of an engine, or on how something rolls or slides.
class CPlugSoundEngineComponent : public CMwNod {
    MW_CLASS(CPlugSoundEngineComponent, CMwNod)

    CMwNodRef<CPlugFileSnd> PlugFile;
    float MinVolume = 0, MaxVolume = 1;
    float FadeInStartRpm = 0, FadeInEndRpm = 2000, FadeOutStartRpm = 8000, FadeOutEndRpm = 10000;
    float MinPitch = 0.5f, MaxPitch = 2, PitchShiftStartRpm = 1000, PitchShiftEndRpm = 9000;
};
