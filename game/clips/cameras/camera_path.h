#pragma once

#include "curve/keys_trans.h"
#include "game/clips/cameras/tied_camera.h"

struct SMediaPathKey : SCameraPathKey {
    void Archive(CClassicArchive& archive, u32 format);
    void Transform(const SMediaPlacement& place);
};

// A camera that flies smoothly through its keys.
class CGameCtnMediaBlockCameraPath : public CGameCtnMediaBlockTiedCamera<SMediaPathKey> {
    MW_CLASS(CGameCtnMediaBlockCameraPath, CGameCtnMediaBlockCamera)

    SMediaPathKey GetKeyAt(float time) const override;
    void OnKeysChanged() override { IsPathDirty = true; }
    // Changes the times of all keys except the first and the last one, so that the camera flies at an even speed.
    // However, it flies faster between keys with a higher Weight, and may fly more slowly where it turns: see
    // `s_OrientWeight`.
    void EvenOutSpeed();

    // EvenOutSpeed gives more time to a stretch on which the camera turns, as if the stretch were longer. It adds
    // `s_OrientWeight * degrees - length / s_OrientWeightDist` metres, unless this is negative. Both values hold for
    // all path cameras.
    static inline float s_OrientWeight = 0, s_OrientWeightDist = 1;

private:
    void RebuildPath() const;
    GmVec3 GetPositionAt(const SKeySpan& span) const;

    // If IsPathDirty is true, RebuildPath has to compute `Path`, Lengths, CurveLength and TotalWeight from the keys
    // before they are used. In `Path` the keys are one unit of time apart, however long the stretches are.
    mutable bool IsPathDirty = true;
    mutable CMwNodRef<CFuncKeysTrans> Path = new CFuncKeysTrans;
    mutable CFastArray<float> Lengths;
    mutable float CurveLength = -1, TotalWeight = 0;
};
