#pragma once

#include "plug/sound/file_snd.h"

struct SPlugMixEntry {
    CMwNodRef<CPlugFileSnd> File;
    float Start = 0; // in seconds
};

// Mixes the entries into a new sound, which lasts from `start` to `end`. Returns null if that time is empty, endless or
// too long. With `trimsSilence` the entries begin earlier, by the length of their leading silence.
CMwNodRef<CPlugFileSndGen> MixSoundFiles(std::span<SPlugMixEntry> entries, bool trimsSilence, float start, float end,
                                         bool isStereo, u32 samplesPerSec, bool is16Bit);
