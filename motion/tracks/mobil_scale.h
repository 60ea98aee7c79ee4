#pragma once

#include "motion/tracks/track.h"

// Lets its owner's solid grow about the owner's origin.
class CMotionTrackMobilScale : public CMotionTrack {
    MW_CLASS(CMotionTrackMobilScale, CMotionTrack)

    CMotionTrackMobilScale() { AddFastCall(MwBind<&CMotionTrackMobilScale::Run>(*this), kMomentTrees); }

    void SetOwner(SMotionSceneObject* owner) override;
    void StopTrack() override;

    float ScaleValue = 0; // by which share of its size the object grows, at the value 1

private:
    void Run();
    CPlugTree* GetTree() const { return GetOwner() ? GetOwner()->GetTree() : nullptr; }

    GmIso4 m_UnscaledTreeLocation;
};
