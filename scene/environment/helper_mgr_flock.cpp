/*
 * Draws circles around the flock emitters of a scene, red for those that drive birds away and
 * green for the others, reading the flock manager without changing it.
 */
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/environment/mgr_flock.h"
#include "scene/helpers/colors.h"
#include "scene/scene.h"

// Shows how far each emitter of birds reaches.
class CSceneHelperMgrFlock : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrFlock, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override { return scene.GetManager<CSceneMgrFlock>(); }
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

private:
    bool ShowBirds = true, ShowEmitters = true;
};

MW_CLASS_TABLE(CSceneHelperMgrFlock) = {
    .ClassId = 0x0A096000,
    .Factory = MwNew<CSceneHelperMgrFlock>,
    .Members = { FIELD(ShowBirds), FIELD(ShowEmitters) },
};

void CSceneHelperMgrFlock::Draw(CScene& scene, const SSceneHelperDrawSet&, const SSceneHelperDrawSet& inScene)
{
    const CSceneMgrFlock* const flocks = scene.GetManager<CSceneMgrFlock>();
    // Draw looks the manager up and checks it again, so it does not depend on an earlier call of
    // CanShow.
    if (!flocks || !ShowEmitters) return;
    // An emitter without an owner is drawn around the origin, which the flight also takes as its
    // centre.
    for (const auto& emitter : flocks->GetEmitters())
        inScene.Lines0->AddSphereCircles(emitter->Radius,
                                         emitter->Owner ? emitter->Owner->GetLocation().Transl : GmVec3(),
                                         emitter->IsRepulsor ? kRed : kGreen);
}
