#pragma once

#include "plug/sound/file_snd.h"

struct SPlugMixEntry {
    CMwNodRef<CPlugFileSnd> File;
    float Start = 0; // in seconds
};

struct SPlugMixOptions {
    u32 SamplesPerSec = 44100;
    bool IsStereo = false;
    bool Is16Bit = true;
    bool TrimsSilence = false; // the entries begin earlier, by the length of their leading silence
};

// Mixes the entries into a new sound, which lasts from `start` to `end`. Returns null if that time is empty, endless or
// too long.
CMwNodRef<CPlugFileSndGen> MixSoundFiles(std::span<SPlugMixEntry> entries, float start, float end,
                                         const SPlugMixOptions& options = {});
