#pragma once

#include "core/camera_keys.h"
#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"

struct SMediaViewKey {
    // sets a view between those of `a` and `b`; the camera starts and stops slowly
    void SetInterpolated(const SMediaViewKey& a, const SMediaViewKey& b, float t);
    void Archive(CClassicArchive& archive);

    float Time = 0;
    SCameraDesc View{};
};

// A camera that moves from place to place.
class CGameCtnMediaBlockCameraSimple : public CGameCtnMediaBlockKeyed<SMediaViewKey, CGameCtnMediaBlockCamera> {
    MW_CLASS(CGameCtnMediaBlockCameraSimple, CGameCtnMediaBlockCamera)

    void OnCreate() override { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

    u32 TargetIndex = 0xFFFFFFFF; // id of the mobil whose sounds the camera prefers; the camera does not follow it

private:
    s32 GetLastFoundKeyIndex() const { return s32(m_Span.Prev); }
};
