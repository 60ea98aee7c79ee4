#pragma once

#include "core/gm/gm_2d.h"

class CPlugVehiclePhyModel;
class SVehicleVis;
struct SCharVisInstance;

// How the skin chooser shows a vehicle or a character. Artists change these settings to try all parts of a skin.
struct SGameSkinChooserPreview {
    static constexpr u32 kTurntablePeriod = 20000; // the time of one turn, in ms
    static constexpr GmVec2 kCharacterTeamHues[] = { { 0, 0 }, { 2.f / 3, 2.f / 3 }, { 0, 0 } };

    // Settings that artists can change for vehicles and characters. Night, Visual and Collision only show on vehicles.
    bool Debug = false, Helpers = false, KeysHelp = false, Collision = false;
    bool Night = false, Visual = true;
    bool Turntable = true;
    u32 TurntableTime = 0; // how far the present turn of the table has come, in ms

    // Only for vehicles.
    u32 Quality = 2;
    bool Damaged = false, Dirty = false, Open = false, Detached = false;
    bool WheelsRotate = false, DamperCompression = false, Brake = false, Refs = false;
    bool ExhaustFlame = false; // only for the next frame

    // For characters.
    u32 Lod = 0; // the level of detail, from 1 on; 0: none is chosen, and the first is shown
    u32 Team = 0, Evolution = 0;
    u32 EnergyStep = 4; // in quarters of the full energy
    bool Speaking = false, RefPose = false, Eliminated = false;

    static float GetWave(u32 timeMs); // returns a value that goes from -1 to 1 and back in three seconds
    void PoseVehicle(SVehicleVis& vehicle, const CPlugVehiclePhyModel& model, const GmIso4& place, u32 timeMs,
                     float period) const;
    void PoseCharacter(SCharVisInstance& character) const;
};
