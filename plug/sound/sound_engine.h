#pragma once

#include "curve/keys.h"
#include "plug/sound/sound.h"
#include "plug/sound/sound_engine_component.h"

// The sound of an engine, mixed from components that each cover some of its speeds.
class CPlugSoundEngine : public CPlugSound {
    MW_CLASS(CPlugSoundEngine, CPlugSound)

    CPlugSoundEngine() { EnsureDefaultCurves(); }
    void OnArchiveRead() override;
    bool HasNegativeFadeIn() const;

    CFastArray<CMwNodRef<CPlugSoundEngineComponent>> Components;
    float MaxRpm = 11000;
    CMwNodRef<CFuncKeysReal> Volume_Speed = new CFuncKeysReal, Volume_Distance = new CFuncKeysReal,
                             Volume_Rpm = new CFuncKeysReal, Volume_Accel = new CFuncKeysReal,
                             Alpha_Speed = new CFuncKeysReal, Alpha_Distance = new CFuncKeysReal,
                             Alpha_Rpm = new CFuncKeysReal, Alpha_Accel = new CFuncKeysReal;

private:
    void EnsureDefaultCurves();
};

// The sound of an engine, mixed from recordings at constant speeds. The names of the files in a folder tell what was
// recorded: "loop_3000_acc_eng.wav".
class CPlugSoundEngine2 : public CPlugSound {
    MW_CLASS(CPlugSoundEngine2, CPlugSound)

    CPlugSoundEngine2() { EnsureDefaultCurves(); }
    void OnArchiveRead() override;
    void LoadAndParseFileSnd(); // fills Loops anew from the mono files in LoopsFolder

    enum EPerspective : u32 { Exhaust, Engine, Body };
    struct SLoop {
        float Rpm = 0;
        EPerspective Kind = Exhaust;
        float Throttle = 0; // 1: recorded with an open throttle, 0: with a closed one
        CMwNodRef<CPlugFileSnd> File = {};
    };
    struct SRpmRange {
        float Min = 1e7f, Max = 0;

        void Add(float rpm);
    };

    CMwNodRef<CSystemFids> LoopsFolder;
    bool ClampRpm = true, UseVolumeCorrection = false;
    float EdMaxRpm = 11000, Gamma = 1;
    CMwNodRef<CFuncKeysReal> Volume_Speed = new CFuncKeysReal, Volume_Distance = new CFuncKeysReal,
                             Volume_Rpm = new CFuncKeysReal, Volume_Accel = new CFuncKeysReal,
                             VolPersp_Rpm_Exhaust = new CFuncKeysReal, VolPersp_Accel_Exhaust = new CFuncKeysReal,
                             VolPersp_Rpm_Engine = new CFuncKeysReal, VolPersp_Accel_Engine = new CFuncKeysReal,
                             VolPersp_Rpm_Body = new CFuncKeysReal, VolPersp_Accel_Body = new CFuncKeysReal;
    std::vector<SLoop> Loops;
    // The lowest and the highest Rpm in Loops: for each EPerspective, and for all loops together.
    SRpmRange LoopRpmRanges[3], AllLoopsRpmRange;

private:
    void EnsureDefaultCurves();
};
