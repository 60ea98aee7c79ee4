#pragma once

#include "plug/sound/file_snd.h"

struct SPlugMixEntry {
    CMwNodRef<CPlugFileSnd> File;
    float Start = 0; // in seconds
};

// A new sound of the time from start to end, with all that is heard in it. Null for a time that is empty, endless or
// too long. Without their leading silence the entries begin earlier.
CMwNodRef<CPlugFileSndGen> MixSoundFiles(std::span<SPlugMixEntry> entries, bool trimsSilence, float start, float end,
                                         bool isStereo, u32 samplesPerSec, bool is16Bit);
