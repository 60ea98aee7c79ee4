#pragma once

#include "curve/keys.h"
#include "plug/sound/sound.h"

// Curves for the sound of a gauge, one for each thing that the gauge can do. If only `Filling` is set, EnsureDefaults
// also uses this curve for emptying, and for the moments when filling and emptying start and stop.
struct SPlugSoundGaugeCurves {
    void EnsureDefaults();

    CMwNodRef<CFuncKeysReal> Filling, Emptying, OnStopFilling, OnStopEmptying, OnStartFilling, OnStartEmptying,
        OnFullOrEmpty, OnGradFull, OnGradEmpty;
};

// The sound of a gauge that fills and empties. PlugFile is the file for filling. No code plays the FileSndOn... files.
class CPlugSoundGauge : public CPlugSound {
    MW_CLASS(CPlugSoundGauge, CPlugSound)

    CPlugSoundGauge() { EnsureDefaultCurves(); }
    void OnArchiveRead() override;

    CMwNodRef<CPlugFileSnd> FileSndEmptying, FileSndFillingFast, FileSndEmptyingFast, FileSndOnStopFilling,
        FileSndOnStopEmptying, FileSndOnStartFilling, FileSndOnStartEmptying, FileSndOnFull, FileSndOnEmpty,
        FileSndOnGradFull, FileSndOnGradEmpty;
    float FastRate = 0.5f, FadeOutDuration = 0.25f, FadeInDuration = 0;
    bool RestartLoopOnChange = true;
    SPlugSoundGaugeCurves PitchFromRate, PitchFromRatio, VolumeFromRate, VolumeFromRatio;

private:
    void EnsureDefaultCurves();
    void ArchiveCurves(CClassicArchive& archive, u32 version);
};
