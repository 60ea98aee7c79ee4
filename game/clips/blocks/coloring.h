#pragma once

#include "game/clips/keyed_block.h"
#include "scene/map_coloring.h"

// How a base of the map is coloured at one moment of a cut scene.
struct SMediaBaseColorKey {
    void SetInterpolated(const SMediaBaseColorKey& a, const SMediaBaseColorKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    bool operator==(const SMediaBaseColorKey&) const = default;

    float Time = 0;
    SSceneMapColoringState State{ .Intensity = 1 };
};

class CGameCtnMediaBlockColoringBase : public CGameCtnMediaBlockKeyed<SMediaBaseColorKey> {
    MW_CLASS(CGameCtnMediaBlockColoringBase, CGameCtnMediaBlock)

    CGameCtnMediaBlockColoringBase() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

    u32 BaseIndex = 0;
};

// The colours of a pole that players capture, and its emblem.
struct SMediaPoleColorKey {
    void SetInterpolated(const SMediaPoleColorKey& a, const SMediaPoleColorKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    bool operator==(const SMediaPoleColorKey&) const = default;

    float Time = 0;
    SSceneMapColoringState State{};
};

class CGameCtnMediaBlockColoringCapturable : public CGameCtnMediaBlockKeyed<SMediaPoleColorKey> {
    MW_CLASS(CGameCtnMediaBlockColoringCapturable, CGameCtnMediaBlock)

    CGameCtnMediaBlockColoringCapturable() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

    u32 CapturableIndex = 0;
};
