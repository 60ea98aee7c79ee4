#pragma once

#include "platform/types.h"

// Tolerant tests, clamps and small solvers for single numbers. A function that fails leaves its outputs as they are.

// The tolerance grows with the numbers where they exceed 1.
bool RealsAreNearlyEqual(float a, float b, float tolerance = 1e-5f);
bool IsRealValid(float x);                                             // neither infinite nor NaN
float ClampReal(float x, float low, float high);                       // NaN gives `low`
inline u8 UnitToByte(float x) { return u8(ClampReal(x, 0, 1) * 255); } // 0.5 gives 127
float WrapRealToRange(float x, float low, float high);                 // high itself wraps to low
float AngleLerp(float a, float b, float t); // turns the shorter way if |a - b| < 3 pi; the result lies in [-pi, pi)
float AcosClamped(float x);
bool SafeDivide(float* quotient, float a, float b); // returns false if the quotient would get too large

// Finds the roots of a x^2 + b x + c, the smaller one first. Returns false if there are none.
bool GmSolveQuadratic(float* r0, float* r1, float a, float b, float c);
// Solves a u + b v = c and d u + e v = f.
bool GmSolve2x2(float* u, float* v, float a, float b, float c, float d, float e, float f);

// Adds `delta` to a counter, which never gets below 0. A counter of -1 is switched off and stays so.
s32 AdvanceCounter(s32* counter, s32 delta);

// Returns the bits of the nearest 16-bit float. A value in the middle between two is rounded away from 0.
u16 FloatToHalf(float value);

// A value that a spring pulls to its target, integrated semi-implicitly.
struct GmSpring1 {
    float Stiffness = 0, Damping = 0;
    float Pos = 0, Target = 0, Vel = 0;

    void Update(float dt)
    {
        Vel += ((Target - Pos) * Stiffness - Vel * Damping) * dt;
        Pos += dt * Vel;
    }
};
