#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "scene/no_time.h"

class CClassicBuffer;

// The states of a scene's characters, guns and bullets at one moment, as recordings keep them. Replays and ghosts show
// these states again, with states in between. Times are in milliseconds. Bits 20 to 27 of an id are the number of the
// player to whom the record belongs.

struct SSceneCharVisState {
    static constexpr u32 kVersion = 9;

    u32 Id = 0;
    u32 State = 0; // how the body moves: an ECharPhyState
    u32 Time = 0;
    GmVec3 Pos;
    float Pitch = 0, Yaw = 0;
    GmVec3 Vel;
    GmVec3 UnusedVector; // recordings hold it, like UnusedNumber
    float Unsaved = 0, UnusedNumber = 0;
    float Strafe = 0;
    float StaminaRatio = 0;
    GmVec3 AttractorTarget;
    float CrouchCoef = 0;
    u32 VisFlags = kIsShown; // SCharVisFlags tells what the bits mean
    u32 WeaponInfo = 0;
    u32 ActionTime = 0;
    float ActionParam = 0;
    float EnergyRatio = 1;
    GmVec2 ColorHues;
    u16 ZoomRatio = 0; // 65535 stands for 1
    u16 Padding = 0;

    void Archive(CClassicArchive& archive, u32 version = kVersion); // version 0 can only be read
    void ShiftTime(s32 delta);
    static SSceneCharVisState Interpolate(const SSceneCharVisState& a, const SSceneCharVisState& b, float t);

private:
    static constexpr u32 kIsShown = 1 << 28;
    void ReadFirstVersion(CClassicArchive& archive);
};

struct SSceneLocatedState {
    u32 Id = 0;
    u32 ModelAndHue = 0; // the lowest byte is the index of a bullet model, the next one a hue
    u32 Time = 0;
    GmIso4 Location;
    GmVec3 UnusedVectors[2];
    u32 Unsaved = 0;

    void Archive(CClassicArchive& archive);
    void ShiftTime(s32 delta);
    static SSceneLocatedState Interpolate(const SSceneLocatedState& a, const SSceneLocatedState& b, float t);
};

struct SSceneTimedState {
    static constexpr u32 kVersion = 3;

    u32 Id = 0;
    u32 ModelAndHue = 0; // the lowest byte is the index of a bullet model, the next one a hue; flags follow
    u32 Times[2] = {};
    GmVec3 Vectors[2];
    float TimeFactor = 0;

    void Archive(CClassicArchive& archive, u32 version = kVersion);
    void ShiftTime(s32 delta);
};

// An event of a character or a shot. Its type decides which of the other values it has.
struct SSceneEvent {
    u32 Type = 0;
    u32 Time = 0;
    u32 Id = 0;
    GmVec3 Vectors[3];
    float Speed = 0;
    u8 SurfaceOrWeapon = 0;
    bool DestroysShield = false;
};

// The events of a frame or of a recorded sample: either those of characters, or those of shots.
struct SSceneTypedEventList {
    enum EOwner { Characters, Shots };

    explicit SSceneTypedEventList(EOwner owner) : Owner(owner) {}
    void Archive(CClassicArchive& archive);
    void ShiftTime(s32 delta);

    EOwner Owner;
    std::vector<SSceneEvent> Events;
};

// Read the states of one sample, which a recording stores as they are in memory. Damaged samples throw, as in an
// archive.
void ReadCharVisStates(CClassicBuffer& recording, u32 offset, CFastBuffer<SSceneCharVisState>* states);
void ReadLocatedAndTimedStates(CClassicBuffer& recording, u32 offset, CFastBuffer<SSceneLocatedState>* located,
                               CFastBuffer<SSceneTimedState>* timed);
