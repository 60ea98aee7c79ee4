#pragma once

#include "curve/func.h"
#include "motion/tracks/track.h"

// Changes a tree over time by a function: the tree that SetTree was given, or the one named TreeId in the owner's
// solid.
class CMotionTrackTree : public CMotionTrack {
    MW_CLASS(CMotionTrackTree, CMotionTrack)

    void SetTree(CPlugTree* tree);
    CPlugTree* GetTree() const;

    void Start() override;
    void SetOwner(SMotionSceneObject* owner) override;
    void SetPhysics(bool isPhysics) override { m_Cmd->SelectBuffer(isPhysics ? kMomentPhysicsMotion : kMomentTrees); }

    CMwNodRef<CFuncTree> FuncTree;
    CMwId TreeId;

private:
    void Run();

    CMwCmd* const m_Cmd = &AddFastCall(MwBind<&CMotionTrackTree::Run>(*this), kMomentTrees);
    CFuncStateRef m_State;
};

// Changes a visual over time by a function: the visual that SetVisual was given, or that of the tree named TreeId in
// the owner's solid.
class CMotionTrackVisual : public CMotionTrack {
    MW_CLASS(CMotionTrackVisual, CMotionTrack)

    CMotionTrackVisual() { AddFastCall(MwBind<&CMotionTrackVisual::Run>(*this), kMomentTrees); }

    void SetVisual(CPlugVisual* visual);
    CPlugVisual* GetVisual() const;

    void Start() override;
    void SetOwner(SMotionSceneObject* owner) override;
    std::optional<float> GetPeriod() const override;

    CMwNodRef<CFuncVisual> FuncVisual;
    CMwId TreeId;

private:
    void Run();

    CFuncStateRef m_State;
};
