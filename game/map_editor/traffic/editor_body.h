#pragma once

#include "core/commands/routine.h"
#include "game/application/task.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/traffic/preview_bodies.h"
#include "game/map_editor/traffic/tool_view.h"
#include "scene/helpers/surface_drawing.h"

#include <functional>

struct SSceneHelperDrawSet;

// Draws the ways on which the bodies of a map walk from spot to spot, and lets them walk to see how it works out.
class CGameCtnEditorBody : public CMapEditorTool {
    MW_CLASS(CGameCtnEditorBody, CMwNod)

    enum class EPathMode : u32 { Ghost, Straight, Spots, Remove };
    static constexpr u32 kPathModes = 4;

    CGameCtnEditorBody();
    ~CGameCtnEditorBody() override;

    void Start(CGameCtnEditorCommon& editor) override;
    void Stop() override;
    void Update(const SEditorHelperDrawContext& context) override;
    bool OnInputEvent(const SInputValue& event) override;

    void SetPathMode(EPathMode mode);
    EPathMode GetPathMode() const { return m_PathMode; }
    void SwitchMarkersVisible();
    void StartBodiesPreview();
    void StopBodiesPreview();

    static constexpr s32 kNone = -1;
    s32 GetStartSpot() const { return m_StartSpot; }

    // A way that the user has walked, and the spot where it ended.
    struct SWalkedPath {
        CMwNodRef<CPlugBodyPath> Path;
        s32 EndSpot = kNone;
    };
    // Lets the user walk from `start`. Only tests set this hook. Without it, users cannot walk the ways themselves.
    static inline std::function<CMwRoutineOf<SWalkedPath>(CGameCtnApp& app, GmIso4 start)> RecordPathHook;

private:
    void SwitchToGhostPathMode() { SetPathMode(EPathMode::Ghost); }
    void SwitchToStraightPathMode() { SetPathMode(EPathMode::Straight); }
    void SwitchToPathSpotsMode() { SetPathMode(EPathMode::Spots); }
    void SwitchToRemoveMode() { SetPathMode(EPathMode::Remove); }

    s32 FindSpot(const GmVec3& point) const;
    GmIso4 GetExitOfSpot(s32 spot) const;
    bool OnUndo(const SInputValue& event);
    bool OnSpotPressed(s32 spot);
    bool Connect(s32 from, s32 to, CPlugBodyPath* path);
    CMwNodRef<CPlugBodyPath> SamplePath(s32 from, s32 to) const;
    bool EnsureDisconnected(s32 from, s32 to);
    CMwRoutine RecordPath(s32 from);

    void UpdateCollisions() const;
    void UpdateButtons() const;
    void DrawSpotMarkers(const SEditorHelperDrawContext& context) const;
    void HighlightSpot(s32 spot, const SSceneHelperDrawSet& set) const;
    void DrawPathToCursor(const SSceneHelperDrawSet& set);

    float VannockSpeed = 7;
    u32 GhostSamplingPeriod = 50; // from one point of a straight way to the next, in ms

    CMwNodLink<CGameCtnEditorCommon> m_Editor; // null while the tool is stopped
    std::unique_ptr<CPreviewBodies> m_Bodies;  // null if the scene cannot have bodies
    std::unique_ptr<CShownHelper> m_ShownBodies;
    std::unique_ptr<CHiddenControls> m_HiddenDuringPreview; // null while no preview runs
    CGameTask m_Recording;
    CSceneSurfaceDrawer m_Surfaces;
    EPathMode m_PathMode = EPathMode::Ghost;
    bool m_AreSpotMarkersVisible = true;
    GmVec3 m_CursorPos;
    s32 m_HoveredSpot = kNone, m_StartSpot = kNone;
    std::vector<std::pair<s32, s32>> m_UndoableWays; // for each way that was made since Start, the spots that it joins
};
