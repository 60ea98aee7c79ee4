#pragma once

#include "game/clips/cameras/tied_camera.h"

struct SMediaCustomKey : SCameraCustomKey {
    void Archive(CClassicArchive& archive, u32 format);
    void Transform(const SMediaPlacement& place);
};

// A camera with keys, each of which says how the view goes on from there to the next key.
class CGameCtnMediaBlockCameraCustom : public CGameCtnMediaBlockTiedCamera<SMediaCustomKey> {
    MW_CLASS(CGameCtnMediaBlockCameraCustom, CGameCtnMediaBlockCamera)

    SMediaCustomKey GetKeyAt(float time) const override;
    bool CropToRange(float min, float max) override;
    void ExtendTo(float time) override;

private:
    struct STangents {
        SCameraTrackKey::SValue Leaving, Arriving;
    };
    STangents GetSmoothTangents(u32 index) const; // the tangents of the way from key `index` to the next one
    s32 GetLastFoundKeyIndex() const { return s32(m_Span.Prev); }
};
