#pragma once

#include "plug/sound/file_snd.h"

struct SPlugMixEntry {
    CMwNodRef<CPlugFileSnd> File;
    float Start = 0; // in seconds: when the file begins, on the same clock as the `start` of MixSoundFiles
};

struct SPlugMixOptions {
    u32 SamplesPerSec = 44100;
    bool IsStereo = false;
    bool Is16Bit = true;
    // moves the `Start` of each entry earlier, by the silence at the beginning of its file
    bool TrimsSilentStartOfEachFile = false;
};

// Mixes the entries into a new sound, which lasts from `start` to `end`. Returns null if that time is empty, endless or
// too long.
CMwNodRef<CPlugFileSndGen> MixSoundFiles(std::span<SPlugMixEntry> entries, float start, float end,
                                         const SPlugMixOptions& options = {});
