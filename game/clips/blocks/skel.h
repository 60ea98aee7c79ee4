#pragma once

#include "game/clips/keyed_block.h"

struct SMediaPoseKey {
    void SetInterpolated(const SMediaPoseKey& a, const SMediaPoseKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    void TurnThenMove(const GmVec3& offset, float angle);

    float Time = 0;
    GmVec3 Position{};
    float Angle = 0;                 // in radians, about y
    std::vector<GmTransQuat> Pose{}; // one for each joint; joints beyond the end of the list stay at rest
};

// Moves a figure from pose to pose. Does nothing without a `Skeleton`, which only tests set so far.
class CGameCtnMediaBlockSkel : public CGameCtnMediaBlockKeyed<SMediaPoseKey> {
    MW_CLASS(CGameCtnMediaBlockSkel, CGameCtnMediaBlock)

    void OnCreate() override { Keys.Keys = { { 0 }, { 3 } }; }
    void Apply(const SMediaBlockTime& time) override;
    void CopyKeyValue(u32 from, u32 to) override; // copies the pose, but neither Position nor Angle

    CMwNodRef<CPlugSkel> Skeleton;
    std::vector<GmIso4> JointMatrices; // computed by the last Apply

protected:
    void OnAttach() override;
    void OnDetach() override;

private:
    void ArchivePoses(CClassicArchive& archive);

    CMwNodRef<CSceneMobil> Mobil;
    std::vector<GmTransQuat> m_Pose; // computed by the last Apply
    u32 m_UnknownValue = 8;
};
