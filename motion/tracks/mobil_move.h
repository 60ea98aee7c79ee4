#pragma once

#include "motion/tracks/track.h"

// Moves its owner along keys: to the places that they name if IsAbsolute is set, otherwise by their steps from wherever
// the owner stands.
class CMotionTrackMobilMove : public CMotionTrack {
    MW_CLASS(CMotionTrackMobilMove, CMotionTrack)

    CMotionTrackMobilMove() { AddFastCall(MwBind<&CMotionTrackMobilMove::Run>(*this), kMomentMovement); }

    void Start() override;
    std::optional<float> GetPeriod() const override;
    void BuildChordLengthParametrization(); // lets an absolute movement run at an even speed

    CMwNodRef<CFuncKeysTrans> KeysTrans;
    bool IsAbsolute = false;
    // The length of the path is measured in straight pieces of at most this length.
    static inline float s_ParametrizationDistMax = 1;

private:
    void Run();
    void MoveByStepSinceLastRun(SMotionSceneObject& owner);
    bool HasKeys() const;
    GmIso4 Evaluate(float value, GmIso4 location);
    GmIso4 GetKeyLocation(size_t key) const;
    u32 GetTotalWrapCount() const { return TimeBase ? TimeBase->GetTotalWrapCount() : 0; }
    float GetDistMax() const { return s_ParametrizationDistMax; }
    void SetDistMax(float distForNextBuild) { s_ParametrizationDistMax = distForNextBuild; }

    CMwNodRef<CFuncKeysReal> m_ValueByDistance;
    u32 m_KeyHint = 0, m_DistanceHint = 0;
    // For relative movements: the location on the track where the next step begins.
    GmIso4 m_LastWayLocation;
    u32 m_LastWrapCount = 0;
};
