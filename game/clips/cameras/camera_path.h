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

    // For all path cameras: EvenOutSpeed gives more time to a stretch on which the camera turns, as if each degree made
    // the stretch `s_OrientWeight` metres longer. A longer stretch gets fewer of these metres, and none if it is at
    // least `s_OrientWeightDist` times as long as all of them.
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
