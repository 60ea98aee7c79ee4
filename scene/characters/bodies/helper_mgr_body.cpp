/*
 * Draws the bodies of a scene and the graph of paths and spots as lines and half-transparent
 * shapes. CanShow accepts only scenes with a body manager, and Draw depends on that, since it uses
 * the manager without a test. Draw goes through the bodies first and then the graph, if there is
 * one, and puts everything into the set inside the scene, not into the overlay. The public
 * switches are read anew in each call.
 */
#include "scene/characters/bodies/helper_mgr_body.h"

#include "hms/physics/coll_zone.h"
#include "plug/character/body_path.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/bullets/mgr_bullet_phy.h"
#include "scene/characters/bodies/mgr_body.h"
#include "scene/scene.h"

#include <algorithm>

// Constructed during static initialisation, with the name of the helper and the function that
// makes one.
static const SSceneHelperMaker s_Maker("CSceneHelperMgrBody", MwNew<CSceneHelperMgrBody>);

bool CSceneHelperMgrBody::CanShow(const CScene& scene) const { return scene.GetManager<CSceneMgrBody>(); }

void CSceneHelperMgrBody::Draw(CScene& scene, const SSceneHelperDrawSet&, const SSceneHelperDrawSet& inScene)
{
    if (!Enabled) return;
    const CSceneMgrBody& manager = *scene.GetManager<CSceneMgrBody>();
    for (const std::unique_ptr<SBody>& body : manager.GetBodies()) DrawBody(manager, *body, inScene);
    if (manager.GetGraph()) DrawGraph(manager, inScene);
}

// Draws a line from the eyes of a body to its target. The line changes its colour at the distances SightScope0 to
// SightScope2: from black to white, or from red to white while the body sees the target.
static void DrawSight(const CSceneMgrBody& manager, const SBody& body, const GmVec3& eye,
                      CPlugVisualIndexedLines& lines)
{
    // Measured from the position of the body but drawn from its eyes, so the line ends at the
    // height of the eyes above the target's position.
    const GmVec3 way = body.Target.Pos - body.Pose.Pos;
    const float length = Length(way),
                ends[] = { manager.SightScope0, manager.SightScope1, manager.SightScope2, manager.SightScope3 };
    float from = 0;
    // A length of 0 never enters the loop, so the divisions by it below cannot happen then.
    // Whatever lies beyond SightScope3 is not drawn.
    for (u32 i = 0; i < std::size(ends) && from < length; ++i) {
        // With scopes of 5, 10, 20 and 40 and a length of 12, the line is black up to 5, a third
        // grey up to 10 and two thirds grey up to 12.
        const float to = std::min(ends[i], length), grey = float(i) / 3;
        // Skips a scope that is not larger than the one before. Written as a negation, the test
        // also skips a NaN.
        if (!(to > from)) continue;
        lines.AddLine(eye + way * (from / length), eye + way * (to / length),
                      { body.SeesTarget ? 1 : grey, grey, grey, 1 });
        from = to;
    }
}

void CSceneHelperMgrBody::DrawBody(const CSceneMgrBody& manager, const SBody& body, const SSceneHelperDrawSet& set)
{
    const SBody::SPose& pose = body.Pose;
    const GmVec3 eye = pose.Pos + GmVec3{ 0, manager.EyesHeight, 0 };
    // The shape is drawn at the place of the collision item, so a body without one shows no shape.
    if (DrawShapes && body.CollItem)
        m_Surfaces.Draw(*set.Triangles0, *body.Shape, body.CollItem->Location, { 1, 0.5f, 0, 0.5f });
    if (DrawVelocity) set.Lines0->AddLineDir(eye, pose.Vel, { 1, 0, 0, 1 });
    if (DrawAim) set.Lines0->AddLineDir(eye, GetLookDirection(pose.Yaw, pose.Pitch), { 0, 1, 0, 1 });
    if (DrawTarget && body.HasTarget) DrawSight(manager, body, eye, *set.Lines0);
    if (DrawWeapon && body.Gun)
        set.Lines0->AddAlignedBox({ {}, { 0.2f, 0.2f, 0.5f } }, body.Gun->Location, { 0, 0, 1, 0.5f });
}

void CSceneHelperMgrBody::DrawGraph(const CSceneMgrBody& manager, const SSceneHelperDrawSet& set) const
{
    const CPlugBodyGraph& graph = *manager.GetGraph();
    for (const CMwNodRef<CPlugBodyPath>& path : graph.GetEdgePaths()) {
        // An edge may have no path, and then has nothing to draw.
        if (!DrawPaths || !path) continue;
        const std::span<const GmVec3> points = path->GetPoints();
        // A step of 0 would keep the loop below from ever advancing, so it counts as 1.
        const size_t step = std::max(PathPointStep, 1u);
        // With 10 points and a step of 4, the lines join points 0, 4 and 8; point 9 is left out.
        for (size_t i = step; i < points.size(); i += step)
            set.Lines0->AddLine(points[i - step], points[i], { 0, 1, 1, 1 });
    }
    constexpr float kRadius = 0.25f;
    for (size_t i = 0; i < graph.GetVertices().size(); ++i)
        if (const SPlugAnimPhasedClipRef* spot = manager.FindSpot(s32(i))) {
            // A vertex without edges gets a light blue sphere, a connected one an orange sphere.
            // Vertices for which the manager finds no spot get none.
            const bool isAlone = graph.GetVertices()[i].HalfEdgeCount == 0;
            set.Triangles0->AddSphere({ .Radius = kRadius,
                                        .Color = isAlone ? GmVec4{ 0.5f, 1, 1, 0.5f } : GmVec4{ 1, 0.5f, 0, 0.5f },
                                        .Location = { {}, spot->Position },
                                        .Segments = 6 });
        }
}
