#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/sound/audio.h"

enum class EPlugSoundMode : u32 { Static2d, Dynamic2d, In3d, In3dOmni, InternalForceHard3d };
template <>
inline constexpr SMwEnum EnumOf<EPlugSoundMode> = {
    "", { "Static2d", "Dynamic2d", "3d", "3dOmni", "InternalForceHard3d" }
};
enum class EPlugSoundKind : u32 { Point, Directional };
template <> inline constexpr SMwEnum EnumOf<EPlugSoundKind> = { "", { "Point", "Directional" } };

// A sound file and how it is played. Derived classes add further files, and when each is heard.
class CPlugSound : public CPlugAudio {
    MW_CLASS(CPlugSound, CPlugAudio)

    void OnArchiveRead() override { FillInSubSources(); }
    void FillInSubSources(); // gives SubSources the settings that they share with this sound
    void SetDirty() { ++ChangeNumber; }

    CMwNodRef<CPlugFileSnd> PlugFile;
    EPlugSoundMode Mode = EPlugSoundMode::In3d;
    float Volume = 0.5f; // a linear gain, not decibels
    float Pitch = 1;
    bool IsLooping = false, IsContinuous = false;
    float Priority = 1;
    EAudioBalanceGroup BalanceGroup = EAudioBalanceGroup::Auto;
    s32 MaxDuplicates = 0, DuplicatesIntervalMin = 0; // the interval is in ms
    float FadeStopDuration = 0;                       // in seconds
    bool UseLowPassFilter = false;

    float RefDistance = 10, MaxDistanceOmni = 100000;
    float RolloffFactor = 1, RoomRolloffFactor = 1, AirAbsorptionFactor = 1;
    EAudioRoomFx RoomFxSend = EAudioRoomFx::High;
    CMwNodRef<CFuncKeysReal> VolumeFromDistance;
    bool EnableDoppler = true;
    float DopplerFactor = 1;

    EPlugSoundKind SoundKind = EPlugSoundKind::Point;
    u32 InsideConeAngle = 360, OutsideConeAngle = 360; // in degrees, from one side to the other
    float ConeOutsideAttenuation = 1;
    GmVec3 RelativePos, RelativeDir = { 0, 0, 1 };

    CMwNodRef<CPlugSound> BackingSound, Exprimental_FocusedSound;
    CFastBuffer<CMwNodRef<CPlugSound>> SubSources;

    u32 ChangeNumber = 0; // counts the calls of SetDirty

private:
    void ArchiveDistances(CClassicArchive& archive);
};
