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
    // Moves the keys between the first and the last one in time, so that the camera flies at an even speed if all keys
    // have the same Weight and `s_OrientWeight` is 0.
    void EvenOutSpeed();

    // For all path cameras: a turn of the camera makes a stretch of the path count as longer, by up to `s_OrientWeight`
    // metres a degree. A stretch that is `s_OrientWeightDist` times as long as this addition gets none.
    static inline float s_OrientWeight = 0, s_OrientWeightDist = 1;

private:
    void UpdatePath() const;
    GmVec3 GetPositionAt(const SKeySpan& span) const;

    // What UpdatePath computes from the keys, once IsPathDirty is set. In `Path` the keys are one unit of time apart,
    // however long the stretches are.
    mutable bool IsPathDirty = true;
    mutable CMwNodRef<CFuncKeysTrans> Path = new CFuncKeysTrans;
    mutable CFastArray<float> Lengths;
    mutable float CurveLength = -1, TotalWeight = 0;
};
