/*
 * Loads and saves the sound of a gauge and completes its curves. The files come from one chunk,
 * the settings and the four curve families from another, and both grow by version number. Reading
 * empties the families first, so that the defaults filled in afterwards derive from the curves in
 * the file.
 */
#include "plug/sound/sound_gauge.h"

#include "core/archive.h"

// clang-format off
#define CURVES(family) \
    FIELD_AS(family##Filling, family.Filling), \
    FIELD_AS(family##Emptying, family.Emptying), \
    FIELD_AS(family##OnStopFilling, family.OnStopFilling), \
    FIELD_AS(family##OnStopEmptying, family.OnStopEmptying), \
    FIELD_AS(family##OnStartFilling, family.OnStartFilling), \
    FIELD_AS(family##OnStartEmptying, family.OnStartEmptying), \
    FIELD_AS(family##OnFullOrEmpty, family.OnFullOrEmpty), \
    FIELD_AS(family##OnGradFull, family.OnGradFull), \
    FIELD_AS(family##OnGradEmpty, family.OnGradEmpty)

MW_CLASS_TABLE(CPlugSoundGauge) = {
    .ClassId = 0x09052000,
    .Factory = MwNew<CPlugSoundGauge>,
    .Members = {
        FIELD_AS(FileSndFilling, PlugFile),
        NODE(FileSndEmptying, CPlugFileSnd),
        NODE(FileSndFillingFast, CPlugFileSnd),
        NODE(FileSndEmptyingFast, CPlugFileSnd),
        NODE(FileSndOnStopFilling, CPlugFileSnd),
        NODE(FileSndOnStopEmptying, CPlugFileSnd),
        NODE(FileSndOnStartFilling, CPlugFileSnd),
        NODE(FileSndOnStartEmptying, CPlugFileSnd),
        NODE(FileSndOnFull, CPlugFileSnd),
        NODE(FileSndOnEmpty, CPlugFileSnd),
        NODE(FileSndOnGradFull, CPlugFileSnd),
        NODE(FileSndOnGradEmpty, CPlugFileSnd),
        FIELD(FastRate),
        FIELD(FadeInDuration),
        FIELD(FadeOutDuration),
        FIELD(RestartLoopOnChange),
        CURVES(PitchFromRate),
        CURVES(PitchFromRatio),
        CURVES(VolumeFromRate),
        CURVES(VolumeFromRatio),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& gauge, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&gauge.PlugFile);
            archive.DoNodRef(&gauge.FileSndEmptying);
            archive.DoNodRef(&gauge.FileSndOnStopFilling);
            archive.DoNodRef(&gauge.FileSndOnStopEmptying);
            archive.DoNodRef(&gauge.FileSndOnFull);
            archive.DoNodRef(&gauge.FileSndOnEmpty);
            archive.DoNodRef(&gauge.FileSndOnGradFull);
            archive.DoNodRef(&gauge.FileSndOnGradEmpty);
            // Newer values follow all older ones, so files of version 0 can simply end here. The
            // two fast files then keep the values they had.
            if (version >= 1) {
                archive.DoNodRef(&gauge.FileSndFillingFast);
                archive.DoNodRef(&gauge.FileSndEmptyingFast);
            }
            if (version >= 2) {
                archive.DoNodRef(&gauge.FileSndOnStartFilling);
                archive.DoNodRef(&gauge.FileSndOnStartEmptying);
            }
        }},
        {0x001, kSaved, [](Self& gauge, CClassicArchive& archive) {
            u32 version = 5;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&gauge.FastRate);
            if (version >= 2) {
                // The fade-out comes first in the file, the reverse of the member table. Swapping
                // these calls would exchange the two durations in existing files.
                archive.DoReal(&gauge.FadeOutDuration);
                archive.DoReal(&gauge.FadeInDuration);
            }
            if (version >= 5) archive.DoBool(&gauge.RestartLoopOnChange);
            gauge.ArchiveCurves(archive, version);
        }},
    },
};
// clang-format on

void CPlugSoundGauge::ArchiveCurves(CClassicArchive& archive, u32 version)
{
    SPlugSoundGaugeCurves* const families[] = { &PitchFromRate, &PitchFromRatio, &VolumeFromRate, &VolumeFromRatio };
    const auto archiveEach = [&](auto... curves) {
        // Each call goes through the families one by one and handles all the given curves of a
        // family before the next family. How curves are grouped into calls is thus part of the
        // file format.
        for (SPlugSoundGaugeCurves* family : families) (archive.DoNodRef(&(family->*curves)), ...);
    };
    using S = SPlugSoundGaugeCurves;
    // The constructor has already set defaults. If they stayed, a version 3 file would leave
    // Emptying at the constructor's curve, and EnsureDefaults would not replace it with the
    // Filling that was just read.
    if (!archive.IsWriting) // curves that older files lack get their defaults in OnArchiveRead
        for (SPlugSoundGaugeCurves* family : families) *family = {};
    archiveEach(&S::Filling, &S::OnStopFilling, &S::OnFullOrEmpty, &S::OnGradFull);
    if (version >= 3) archiveEach(&S::OnStartFilling);
    if (version >= 4) {
        // OnStartEmptying has its own call because it follows these three curves of all four
        // families. Joining the calls would put it after each family's three curves and change the
        // format.
        archiveEach(&S::Emptying, &S::OnStopEmptying, &S::OnGradEmpty);
        archiveEach(&S::OnStartEmptying);
    }
}

void CPlugSoundGauge::OnArchiveRead()
{
    CPlugSound::OnArchiveRead();
    EnsureDefaultCurves();
}

void CPlugSoundGauge::EnsureDefaultCurves()
{
    for (SPlugSoundGaugeCurves* family : { &PitchFromRate, &PitchFromRatio, &VolumeFromRate, &VolumeFromRatio })
        family->EnsureDefaults();
}

void SPlugSoundGaugeCurves::EnsureDefaults()
{
    // The order matters, as later curves fall back on earlier ones. If only Filling and Emptying
    // are set, the start and stop of emptying take Emptying, and those of filling take Filling.
    // Fallbacks share one object, so editing its keys changes each use. The last three curves of
    // the struct may stay null.
    if (!Filling) {
        Filling = new CFuncKeysReal;
        Filling->AppendKey({ 0, 1 });
    }
    if (!Emptying) Emptying = Filling;
    if (!OnStopFilling) OnStopFilling = Filling;
    if (!OnStartFilling) OnStartFilling = OnStopFilling;
    if (!OnStopEmptying) OnStopEmptying = Emptying;
    if (!OnStartEmptying) OnStartEmptying = OnStopEmptying;
}
