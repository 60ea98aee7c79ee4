#pragma once

#include "plug/sound/audio.h"

// How a place sounds: its reverberation, and how much of each kind of sound goes into the reverberation.
class CPlugAudioEnvironment : public CPlugAudio {
    MW_CLASS(CPlugAudioEnvironment, CPlugAudio)

    // Moves the values towards those of `target`, by the part `rate` of the difference. With 1 they become those of
    // `target`. Returns false if nothing changed.
    bool BlendTowards(const CPlugAudioEnvironment& target, float rate);

    float DopplerFactor = 1;
    // Linear gains
    float RoomFxLowGain = 0.1f, RoomFxLowGainHF = 1, RoomFxMidGain = 0.25f, RoomFxMidGainHF = 1, RoomFxHighGain = 0.5f,
          RoomFxHighGainHF = 1, RoomFxUIGain = 0.1f, RoomFxUIGainHF = 1, RoomFxMusicGain = 0.1f, RoomFxMusicGainHF = 1,
          LowPassGain = 1, LowPassGainHF = 0.7f;
    float EnvironmentUnknownReal = 0;
    // The reverberation
    float Density = 1, Diffusion = 1, Gain = 0.32f, GainHF = 0.89f, GainLF = 1, DecayTime = 1.49f, DecayHFRatio = 0.83f,
          DecayLFRatio = 1, ReflectionsGain = 0.05f, ReflectionsDelay = 0.007f, LateReverbGain = 1.26f,
          LateReverbDelay = 0.011f, EchoTime = 0.25f, EchoDepth = 0, ModulationTime = 0.25f, ModulationDepth = 0,
          AirAbsorptionGainHF = 0.994f, HFReference = 5000, LFReference = 250, ReverbRoomRolloffFactor = 0;
    bool DecayHFLimit = true;
};
