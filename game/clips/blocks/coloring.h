/*
 * Declares two keyed blocks that colour parts of the map, one for bases and one for capture poles.
 * Each holds its keys and one index, and its Apply writes the blended State to the entry with that
 * index.
 */
#pragma once

#include "game/clips/keyed_block.h"
#include "scene/map_coloring.h"

// How a base of the map is coloured at one moment of a cut scene.
struct SMediaMapBaseColoringKey {
    void SetInterpolated(const SMediaMapBaseColoringKey& a, const SMediaMapBaseColoringKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    bool operator==(const SMediaMapBaseColoringKey&) const = default;

    float Time = 0;
    // Keys from versions below 2 come without an intensity, so a new key read from them keeps this
    // 1.
    SSceneMapColoringState State{ .Intensity = 1 };
};

class CGameCtnMediaBlockColoringBase : public CGameCtnMediaBlockKeyed<SMediaMapBaseColoringKey> {
    MW_CLASS(CGameCtnMediaBlockColoringBase, CGameCtnMediaBlock)

    CGameCtnMediaBlockColoringBase() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

    // Entry in the scene's BaseStates. Version 0 does not store it, so a new block loaded from
    // there keeps 0.
    u32 BaseIndex = 0;
};

// The colours of a pole that players capture, and its emblem.
struct SMediaCapturePoleColoringKey {
    void SetInterpolated(const SMediaCapturePoleColoringKey& a, const SMediaCapturePoleColoringKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    bool operator==(const SMediaCapturePoleColoringKey&) const = default;

    float Time = 0;
    SSceneMapColoringState State{};
};

class CGameCtnMediaBlockColoringCapturable : public CGameCtnMediaBlockKeyed<SMediaCapturePoleColoringKey> {
    MW_CLASS(CGameCtnMediaBlockColoringCapturable, CGameCtnMediaBlock)

    CGameCtnMediaBlockColoringCapturable() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

    // Entry in CapturableStates, which is counted separately from the bases.
    u32 CapturableIndex = 0;
};
