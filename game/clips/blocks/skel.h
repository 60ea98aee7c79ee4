#pragma once

#include "game/clips/keyed_block.h"

struct SMediaPoseKey {
    void SetInterpolated(const SMediaPoseKey& a, const SMediaPoseKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    void Move(const GmVec3& offset, float angle);

    float Time = 0;
    GmVec3 Position{};
    float Angle = 0;                 // about y
    std::vector<GmTransQuat> Pose{}; // of the joints; those that are missing rest
};

// Moves a figure from pose to pose. Whoever shows one gives the skeleton.
class CGameCtnMediaBlockSkel : public CGameCtnMediaBlockKeyed<SMediaPoseKey> {
    MW_CLASS(CGameCtnMediaBlockSkel, CGameCtnMediaBlock)

    void OnCreate() override { Keys.Keys = { { 0 }, { 3 } }; }
    void Apply(const SMediaBlockTime& time) override;
    void CopyKeyValue(u32 from, u32 to) override; // the pose alone

    CMwNodRef<CPlugSkel> Skeleton;
    std::vector<GmIso4> JointMatrices; // at the time that is seen

protected:
    void OnAttach() override;
    void OnDetach() override;

private:
    void ArchivePoses(CClassicArchive& archive);

    CMwNodRef<CSceneMobil> Mobil;
    std::vector<GmTransQuat> m_Pose; // at that time
    u32 m_Unnamed = 8;
};
