#include "core/log.h"
#include "plug/sound/file_wav.h"
#include "plug/sound/mix.h"

// Reads arbitrary bytes as a WAV file, and mixes what was read.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    const CMwNodRef<CPlugFileWav> sound(new CPlugFileWav);
    CClassicBufferMemory buffer(std::vector<u8>(data, data + size));
    if (!sound->ReadFromBuffer(buffer)) return 0;
    SPlugMixEntry entry = { CMwNodRef<CPlugFileSnd>(sound.Get()) };
    MixSoundFiles({ &entry, 1 }, 0, 0.01f,
                  { .SamplesPerSec = 8000, .IsStereo = true, .TrimsSilentStartOfEachFile = true });
    return 0;
}
