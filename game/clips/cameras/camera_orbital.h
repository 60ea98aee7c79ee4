#pragma once

#include "core/camera_keys.h"
#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"

struct SMediaOrbitalKey {
    void SetInterpolated(const SMediaOrbitalKey& a, const SMediaOrbitalKey& b, float t);
    void Archive(CClassicArchive& archive);

    float Time = 0;
    SCameraOrbital Value{};
};

// A camera that turns about a point.
class CGameCtnMediaBlockCameraOrbital : public CGameCtnMediaBlockKeyed<SMediaOrbitalKey, CGameCtnMediaBlockCamera> {
    MW_CLASS(CGameCtnMediaBlockCameraOrbital, CGameCtnMediaBlockCamera)

    void OnCreate() override { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

    GmIso4 BaseLocation; // the keys are relative to this location; only tools can set it, and it is not saved
};
