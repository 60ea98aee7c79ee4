#pragma once

#include "motion/tracks/track.h"

// Turns its owner by LoopAngle while the value of the time base goes from 0 to 1. The turn begins at whatever rotation
// the owner has.
class CMotionTrackMobilRotate : public CMotionTrack {
    MW_CLASS(CMotionTrackMobilRotate, CMotionTrack)

    CMotionTrackMobilRotate() { AddFastCall(MwBind<&CMotionTrackMobilRotate::Run>(*this), kMomentTrees); }

    void Start() override;
    GmIso4 Turn(GmIso4 location, float loops) const; // turns by `loops` times LoopAngle

    float LoopAngle = 2 * kPi;
    // The owner turns by the same angle about each axis that is not 0 here: first x, then y, then z.
    GmVec3 Axe{ 0, 1, 0 };
    bool IsLeftMult = false; // about the owner's own axes
    GmVec3 RotationCenter;

private:
    void Run();
    float GetLoopDegrees() const { return LoopAngle * 180 / kPi; }
    void SetLoopDegrees(float degrees) { LoopAngle = degrees * kPi / 180; }

    float m_ShownValue = 0;
};
