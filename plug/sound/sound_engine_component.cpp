/*
 * Registers the engine component with the engine's class system and defines the one chunk that
 * stores it. The same function reads and writes the chunk, because each call gets the address of a
 * member.
 */
#include "plug/sound/sound_engine_component.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CPlugSoundEngineComponent) = {
    .ClassId = 0x0908F000,
    .Factory = MwNew<CPlugSoundEngineComponent>,
    .Members = {
        NODE(PlugFile, CPlugFileSnd),
        FIELD(MinVolume),
        FIELD(MaxVolume),
        FIELD(FadeInStartRpm),
        FIELD(FadeInEndRpm),
        FIELD(FadeOutStartRpm),
        FIELD(FadeOutEndRpm),
        FIELD(MinPitch),
        FIELD(MaxPitch),
        FIELD(PitchShiftStartRpm),
        FIELD(PitchShiftEndRpm),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& component, CClassicArchive& archive) {
            // The order of these calls is the file format. The chunk holds no version number, so a
            // value inserted or moved here would shift the ones after it in existing files.
            archive.DoNodRef(&component.PlugFile);
            archive.DoReal(&component.MinVolume);
            archive.DoReal(&component.MaxVolume);
            archive.DoReal(&component.FadeInStartRpm);
            archive.DoReal(&component.FadeInEndRpm);
            archive.DoReal(&component.FadeOutStartRpm);
            archive.DoReal(&component.FadeOutEndRpm);
            archive.DoReal(&component.MinPitch);
            archive.DoReal(&component.MaxPitch);
            archive.DoReal(&component.PitchShiftStartRpm);
            archive.DoReal(&component.PitchShiftEndRpm);
        }},
    },
};
// clang-format on
