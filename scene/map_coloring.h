#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "scene/manager.h"

struct SSceneMapColoringState {
    float Hue = 0, Intensity = 0;
    u16 EmblemIndex = 0; // the index of the emblem's file in the list that SetEmblems was given
    bool Mirror = false; // mirrors the emblem of a capturable zone
    bool operator==(const SSceneMapColoringState&) const = default;
};

// Gives colours and emblems to the bases of a map, and to what players capture there. The colours must be set anew in
// each frame, because BeginFrame resets them.
class CSceneMgrMapColoring : public CSceneManager {
    MW_CLASS(CSceneMgrMapColoring, CSceneManager)

    void Init(u32 baseCount, std::span<CSceneMobil* const> capturables);
    void ResetStates();
    void AssignHuesToBases(); // gives each base a hue from a fixed list
    void AssignDefaultHues(); // gives hues to the bases and to zones that can be captured, for editors
    void SetEmblems(std::span<CSystemFid* const> files);

    static SSceneMapColoringState LerpState(const SSceneMapColoringState& a, const SSceneMapColoringState& b, float t);
    static void ArchiveState(SSceneMapColoringState& state, CClassicArchive& archive);

    void BeginFrame() override { ResetStates(); }
    void UpdateVis() override;

    CMwNodRef<CPlugBitmap> EmblemBitmap; // the bitmap whose atlas holds the emblems
    CFastBuffer<SSceneMapColoringState> BaseStates, CapturableStates;

private:
    std::vector<CMwNodLink<CSceneMobil>> m_CapturableMobils;
    std::vector<CMwNodRef<CSystemFid>> m_EmblemFiles;
};
