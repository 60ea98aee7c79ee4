#pragma once

#include "scene/helpers/debug_text.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/objects/recorded_states.h"

struct SCharVisInstance;

// Shows the positions of the characters, their last jumps and landings, and how the view of the first character sways.
class CSceneHelperMgrCharVis : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrCharVis, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

private:
    static constexpr size_t kMaxNotices = 10;

    void DrawChar(const SCharVisInstance& instance, CPlugVisualIndexedLines& lines) const;
    void ShowNotices(std::span<const SSceneEvent> events, const SSceneHelperDrawSet& overlay,
                     CPlugVisualIndexedLines& lines);

    bool DrawPos = true, DrawSkel = false, DrawParticleEmitters = false, DrawNotices = false;
    std::vector<SSceneEvent> m_Notices; // the newest first
    std::array<SSceneDebugGraphSamples, 5> m_Graphs;
};
