#pragma once

#include "game/clips/cameras/tied_camera.h"

struct SMediaCustomKey : SCameraCustomKey {
    void Archive(CClassicArchive& archive, u32 format);
    void Transform(const SMediaPlacement& place);
};

// Goes on from each key as that key says.
class CGameCtnMediaBlockCameraCustom : public CGameCtnMediaBlockTiedCamera<SMediaCustomKey> {
    MW_CLASS(CGameCtnMediaBlockCameraCustom, CGameCtnMediaBlockCamera)

    SMediaCustomKey GetKeyAt(float time) const override;
    bool CropToRange(float min, float max) override;
    void ExtendTo(float time) override;

private:
    struct STangents {
        SCameraTrackKey::SValue Leaving, Arriving;
    };
    STangents GetSmoothTangents(u32 index) const; // from the key to the next one
    s32 GetKeyCache() const { return s32(m_Span.Prev); }
};
