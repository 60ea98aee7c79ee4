#pragma once

#include "core/gm/gm.h"
#include "scene/helpers/scene_helpers.h"

class CSceneDebugTextCursor;
struct SAnimChar;

// Shows the skeletons of the characters, the rays with which their feet look for the ground, and what the first
// character plays.
class CSceneHelperMgrAnim : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrAnim, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

private:
    void DrawChar(SAnimChar& character, const SSceneHelperDrawSet& set) const;
    void DrawTrajectories(SAnimChar& character, const SSceneHelperDrawSet& set) const;

    bool JointTrajs = false;
    GmColor JointTrajColor{ 1, 0, 0 };
    float JointTrajAlpha = 0.5f;
};
