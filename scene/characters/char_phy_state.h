#pragma once

#include "core/gm/gm.h"

class CClassicBuffer;

// The input with which a player controls a character.
struct SCharPhyInput {
    enum EFlag : u32 {
        kJump = 1 << 0,
        kRun = 1 << 1,
        kFly = 1 << 3,
        kAttractor = 1 << 4,
        kCrouch = 1 << 5,
        kSlide = 1 << 6,
        kGliding = 1 << 8,
        kBackFlip = 1 << 9,
        kFrontFlip = 1 << 10,
        kDash = 1 << 11,
        kNoPlayerCollision = 1 << 12,
    };

    float Walk = 0, Strafe = 0; // from -1 to 1: forward, and along the character's x axis
    float Yaw = 0, Pitch = 0;
    u32 Flags = 0;
};

inline GmVec3 GetLookDirection(float yaw, float pitch)
{
    return { std::cos(pitch) * std::sin(yaw), -std::sin(pitch), std::cos(pitch) * std::cos(yaw) };
}

// The ways in which a character moves. Recordings contain their numbers.
// clang-format off
#define CHAR_PHY_STATES(X) \
    X(Walk) X(SlideNoControl) X(Fall) X(Fly) X(DeactivatedShot) X(Climb) X(Swim) X(Crouch) X(Jump) X(DoubleJump) \
    X(WallJump) X(Run) X(RunStop) X(RunFall) X(RunJump) X(RunDoubleJump) X(RunWallJump) X(Gliding) X(BackFlip) \
    X(FrontFlip) X(BackFlipGliding) X(FrontFlipGliding) X(Deactivated) X(Cling) X(SlideSurf) X(SlideSurfJump) \
    X(SlideSurfGliding)
#define CHAR_PHY_STATE_VALUE(name) name,
#define CHAR_PHY_STATE_NAME(name) #name,
// clang-format on
enum class ECharPhyState : u32 { CHAR_PHY_STATES(CHAR_PHY_STATE_VALUE) };
inline constexpr const char* kCharPhyStateNames[] = { CHAR_PHY_STATES(CHAR_PHY_STATE_NAME) };
inline constexpr u32 kCharPhyStateCount = u32(std::size(kCharPhyStateNames));
#undef CHAR_PHY_STATES
#undef CHAR_PHY_STATE_VALUE
#undef CHAR_PHY_STATE_NAME

inline const char* GetCharPhyStateName(u32 state)
{
    return state < kCharPhyStateCount ? kCharPhyStateNames[state] : "";
}

// The state of a character after a step of the simulation. Times are those of the simulation's clock, in milliseconds.
struct SCharPhyState {
    enum EFlag : u32 { kRushing = 1 << 0, kUnderground = 1 << 1, kAttractor = 1 << 24 };

    GmVec3 Pos, WorldVel, SecondaryVel;
    float AttractorRestLen = 0;
    GmVec3 Up{ 0, 1, 0 };
    GmVec3 AirControlVel;
    float MicroStamina = 0;
    u8 JumpChain = 0;
    float CrouchCoef = 0;
    u16 Stamina = 65535;
    u8 StaminaLevel = 0;
    float TurboVal = 0;
    GmVec3 SurfaceNormal{ 0, 1, 0 };
    u32 Turbo = 0; // the time when this effect ends; SpeedUp and FreeWheeling are such times, too
    float SpeedUpCoef = 1;
    u32 SpeedUp = 0, FreeWheeling = 0;
    u32 State = u32(ECharPhyState::Walk);
    u32 StateStartTime = 0;
    u8 DiscontinuityCount = 0; // from 0 to 7; changes when the character is teleported
    u32 StateFlags = 0;
};

// The input and the state of a character, as far as a recording contains them.
struct SCharPhyNetState {
    static constexpr u32 kVersion = 4;

    // Returns false if the stream ends within the state. States of the two oldest versions are skipped.
    bool Read(CClassicBuffer& stream, u32 version);

    SCharPhyInput Input;
    SCharPhyState State;
};
