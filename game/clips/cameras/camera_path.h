#pragma once

#include "curve/keys_trans.h"
#include "game/clips/cameras/tied_camera.h"

struct SMediaPathKey : SCameraPathKey {
    void Archive(CClassicArchive& archive, u32 format);
    void Transform(const SMediaPlacement& place);
};

// Flies smoothly through its keys.
class CGameCtnMediaBlockCameraPath : public CGameCtnMediaBlockTiedCamera<SMediaPathKey> {
    MW_CLASS(CGameCtnMediaBlockCameraPath, CGameCtnMediaBlockCamera)

    SMediaPathKey GetKeyAt(float time) const override;
    void OnKeysChanged() override { IsPathDirty = true; }
    void EvenOutSpeed(); // the keys between the first and the last one move to where that takes

    // By how much turns lengthen a stretch of the path, for all of them.
    static inline float s_OrientWeight = 0, s_OrientWeightDist = 1;

private:
    void UpdatePath() const;
    GmVec3 GetPositionAt(const SKeySpan& span) const;

    // Follow from the keys. Time runs evenly between these, however long the stretches are.
    mutable bool IsPathDirty = true;
    mutable CMwNodRef<CFuncKeysTrans> Path = new CFuncKeysTrans;
    mutable CFastArray<float> Lengths;
    mutable float CurveLength = -1, TotalWeight = 0;
};
