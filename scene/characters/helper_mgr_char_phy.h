#pragma once

#include "scene/characters/mgr_char_phy.h"
#include "scene/helpers/debug_text.h"
#include "scene/helpers/scene_helpers.h"

// Shows the state and the inputs of one character, and graphs of how they change. The page HitShapes also shows the
// boxes of the collision items around all characters.
class CSceneHelperMgrCharPhy : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrCharPhy, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;
    // Goes on to the next value of Preset; returns false if the new value is None.
    bool NextMode() { return NextPreset(), Preset != None; }

// The switches that tools see, with their initial values. Draw only obeys a few of them.
// clang-format off
#define CHAR_PHY_SWITCHES(X) \
    X(PlayerCollisionTriangles, true) X(Curves, true) X(Inputs, true) X(Vel, false) X(WishMove, true) \
    X(Contacts, true) X(MoveShape, false) X(HitShape, false) X(PvPShape, false) X(DrawShapesInOverlay, false) \
    X(Ref, true) X(SlideMoveClips, false) X(SwimCheckPoint, true) X(Forces, true) X(BaseForces, false) \
    X(RotationCircleCurves, false) X(AirControlVel, true) X(FrictionFromVel, true) X(MoveNormal, true) \
    X(RotationCircle, true) X(BlowEvents, false) X(ClingCheckShape, false) X(WallJumpEasyCheckShape, false) \
    X(Helpers2d, true) X(Helpers3d, true) X(ReplicatedStates, false) X(ReplicatedLastState, false) \
    X(CurMoveShape, false) X(SmoothState, false) X(ExtrapolatedState, false) X(FpsCameraPos, false) \
    X(WishMoveHistory, true) X(HitCollItem, false) X(TriggerAABB, false) X(Slide, false)
// clang-format on
#define CHAR_PHY_SWITCH(name, value) bool name = value;
#define CHAR_PHY_SWITCH_OFF(name, value) .name = false,

private:
    struct SSwitches {
        CHAR_PHY_SWITCHES(CHAR_PHY_SWITCH)
        float HelpersHalfWidth = 3, HelpersDisplayScale = 5;
    };
    enum EPage : u32 { None, MoveShapeVel, MoveShapePens, MoveShapeClips, HitShapes, Prediction, HitItem, kPageCount };

    void NextPreset() { Preset = (Preset + 1) % kPageCount; }
    void DisableAll();
    void PrintState(const CSceneMgrCharPhy& manager, const SCharPhyRecord& record, CSceneDebugTextCursor& cursor) const;
    void DrawGraphs(const CSceneMgrCharPhy& manager, const SCharPhyRecord& record, const SSceneHelperDrawSet& set);

    bool AllCharPhys = false;
    u32 CharPhyIndex = 0;
    u32 LastSimulationFrame = 0, SimulationFrame = 0, iSlideMoveStep = 0;
    u32 Preset = 0;
    SSwitches Switches;
    std::array<SSceneDebugGraphSamples, 9> m_Graphs;
};
