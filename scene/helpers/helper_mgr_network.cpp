/*
 * Draws the received states of each vehicle as a trail of squares joined by lines, and lists the
 * steps between them as text over the picture. The states are walked from the newest to the
 * oldest, and each is compared with the one visited just before it. All vehicles share one text
 * cursor, so their rows follow each other in one list.
 */
#include "core/text/format.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/helpers/colors.h"
#include "scene/helpers/debug_text.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/scene.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

// Shows which states of each vehicle were received: a square at each place, and lines between them.
class CSceneHelperMgrNetwork : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrNetwork, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override { return scene.GetManager<CSceneMgrVehicleVis>(); }
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

private:
    bool Draw2dCurves = true;
};

MW_CLASS_TABLE(CSceneHelperMgrNetwork) = {
    .ClassId = 0x0A06B000,
    .Factory = MwNew<CSceneHelperMgrNetwork>,
    .Members = { FIELD(Draw2dCurves) },
};

void CSceneHelperMgrNetwork::Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene)
{
    CSceneDebugTextCursor cursor({ 1.55f, 0.85f }, overlay, { .TextHeight = 0.025f });
    for (const auto& vehicle : scene.GetManager<CSceneMgrVehicleVis>()->GetVehicles()) {
        if (!vehicle->Sampler) continue;
        // Starts as null for each vehicle, so no line joins the trails of two vehicles.
        const SVehicleStateTrack::SShown* newer = nullptr;
        for (const auto& state : vehicle->Sampler->ReceivedStates.GetStatesFromNewest()) {
            inScene.Lines0->AddSquare(kGreen, state.Position, 0.2f, 1, 1);
            if (newer) {
                inScene.Lines0->AddLine(newer->Position, state.Position, kWhite);
                const u32 passed = newer->Time - state.Time;
                const float way = Length(newer->Position - state.Position);
                // Speed is distance per second, with the time in ms: 2 in 50 ms gives 40. Only the
                // last four digits of the time are shown.
                if (Draw2dCurves)
                    cursor.Print(Format("t=%04d dt=%03d dist=%g v=%g", s32(state.Time % 10000), s32(passed),
                                        double(way), double(way) * 1000 / passed));
            }
            newer = &state;
        }
    }
}
