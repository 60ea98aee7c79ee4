/*
 * Draws the state of the traffic as lines, sprites and surfaces in the scene, plus at most one
 * text message over it. Draw is the entry point: it goes through the lanes, then the cars, then
 * the collision surfaces, and picks the message from what it saw of the cars. The switches of the
 * class decide which parts appear. Nothing here changes the traffic itself.
 */
#include "core/text/text.h"
#include "hms/physics/coll_zone.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/traffic/spline_3d.h"
#include "scene/helpers/colors.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/helpers/surface_drawing.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"

// Shows the lanes and the cars of the traffic, and a message when a car was hit or has fallen.
class CSceneHelperMgrTrafficPhy : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrTrafficPhy, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override { return scene.ScenePhy && scene.ScenePhy->MgrTrafficPhy; }
    // Needs a scene for which CanShow is true, since it uses ScenePhy and MgrTrafficPhy without
    // testing them.
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

private:
    // `lane` may be null; the node points of the spline are then still drawn.
    void DrawLane(const CPlugSpline3D& spline, const CPlugTrafficShapedTrajectory* lane,
                  CPlugVisualIndexedLines& lines) const;
    void DrawCar(const STrafficElem& car, const SSceneHelperDrawSet& set) const;
    void DrawSurfaces(const CScenePhy& physics, const SSceneHelperDrawSet& set) const;

    // Turns off only the message for a hit. The one for a fallen car depends on MainSwitch alone.
    bool EnableFirstCollisionMessage = true;
    CFastString CollisionMessage = "Collision !";
    GmVec2 CollisionMessagePos{ 1, 0.5f };
    // Points of the lane per drawn line: a higher value draws fewer lines and cuts corners more.
    u32 SplineVertexParametrizationStep = 4;
    bool MainSwitch = true;
    bool DrawSplines = true, DrawNodePoints = true, DrawVelocities = true, DrawTrafficElems = false;
    bool DrawVehicleWheelNormals = false, DrawVehicleLocalAxes = false;
    bool DrawVehicleCollSurfSimple = true, DrawVehicleCollSurfFull = false, DrawVehicleCollSurfDetection = true;
    bool DrawPlayerCarCollSurf = false;
};

MW_CLASS_TABLE(CSceneHelperMgrTrafficPhy) = {
    .ClassId = 0x0A08D000,
    .Factory = MwNew<CSceneHelperMgrTrafficPhy>,
    .Members = {
        FIELD(EnableFirstCollisionMessage),
        FIELD(CollisionMessage),
        FIELD(CollisionMessagePos),
        FIELD(SplineVertexParametrizationStep),
        FIELD(MainSwitch),
        FIELD(DrawSplines),
        FIELD(DrawNodePoints),
        FIELD(DrawVelocities),
        FIELD(DrawVehicleWheelNormals),
        FIELD(DrawVehicleCollSurfSimple),
        FIELD(DrawVehicleCollSurfFull),
        FIELD(DrawVehicleCollSurfDetection),
        FIELD(DrawPlayerCarCollSurf),
        FIELD(DrawVehicleLocalAxes),
        FIELD(DrawTrafficElems),
    },
};

// A car with a physics body is where that body is, so its pose is used only without one.
static GmIso4 GetPlace(const STrafficElem& car)
{
    return car.CarPhy && car.CarPhy->Body ? car.CarPhy->Body->Location : GmIso4().SetFromTransQuat(car.Pose);
}

void CSceneHelperMgrTrafficPhy::Draw(CScene& scene, const SSceneHelperDrawSet& overlay,
                                     const SSceneHelperDrawSet& inScene)
{
    const CSceneMgrTrafficPhy& traffic = *scene.ScenePhy->MgrTrafficPhy;
    // Without a graph the cars and messages are left out too, not just the lanes.
    if (!traffic.TrafficGraph || !MainSwitch) return;
    const auto& splines = traffic.TrafficGraph->Splines;
    const auto& lanes = traffic.ShapedTrajectories;
    // Lanes belong to splines by index. There may be fewer lanes than splines, and the rest then
    // get null.
    for (size_t i = 0; i < splines.size(); ++i)
        if (splines[i]) DrawLane(*splines[i], i < lanes.size() ? lanes[i].Get() : nullptr, *inScene.Lines0);

    constexpr float kUnderMap = -20;
    bool isAnyHit = false, hasAnyFallen = false;
    for (const auto& car : traffic.GetElements()) {
        DrawCar(*car, inScene);
        // Gathered over all the cars, so that many hit cars still give a single message.
        isAnyHit |= car->IsPhysical();
        hasAnyFallen |= GetPlace(*car).Transl.y < kUnderMap;
    }
    DrawSurfaces(*scene.ScenePhy, inScene);
    const GmVec3 corner{ CollisionMessagePos.x, CollisionMessagePos.y, 0 };
    // Both messages use the same corner, so only one may be drawn; a fall goes before a hit.
    if (hasAnyFallen)
        overlay.DrawText(u"A vehicle has fallen under map", corner, {});
    else if (EnableFirstCollisionMessage && isAnyHit)
        overlay.DrawText(FromUtf8(CollisionMessage), corner, {});
}

void CSceneHelperMgrTrafficPhy::DrawLane(const CPlugSpline3D& spline, const CPlugTrafficShapedTrajectory* lane,
                                         CPlugVisualIndexedLines& lines) const
{
    // Green marks the start of an open spline. A closed one has no start, so its points are all
    // yellow.
    if (DrawNodePoints)
        for (u32 i = 0; i < spline.GetPointCount(); ++i)
            lines.AddCircle(i == 0 && !spline.IsClosed() ? kGreen : kYellow, spline.GetPoint(i), { 0, 1, 0 }, 10, 6, 3);
    if (!DrawSplines || !lane || lane->Points.size() < 2) return;
    // The line fades towards its end, to show the direction of the lane.
    const size_t step = std::max(SplineVertexParametrizationStep, 1u), count = (lane->Points.size() - 1) / step;
    // The largest index used is count, and count * step never passes the last point. With 11
    // points and a step of 4, count is 2 and the samples are 0, 4 and 8; an open lane then ends at
    // point 8. The lower bound of 1 on the step prevents a division by zero.
    const auto getPoint = [&](size_t index) { return lane->Points[index * step].Pose.Trans; };
    for (size_t i = 0; i < count; ++i) {
        const float intensity = float(std::min<size_t>(count - i, 5)) / 5;
        lines.AddLine(getPoint(i), getPoint(i + 1), { intensity, intensity, intensity, 1 });
    }
    // Joins the last sample, not the last point of the lane, to the start.
    if (lane->Closed) lines.AddLine(getPoint(count), getPoint(0), kWhite);
}

void CSceneHelperMgrTrafficPhy::DrawCar(const STrafficElem& car, const SSceneHelperDrawSet& set) const
{
    const GmIso4 place = GetPlace(car);
    if (DrawVelocities) set.Lines0->AddLineDir(place.Transl, car.GetVelocity(), kYellow);
    if (DrawTrafficElems) set.Sprites0->AddSprite({ .Position = place.Transl, .Size = 5 });
    if (DrawVehicleLocalAxes) set.Lines0->AddAxes(place, 1);
    // The wheels are read through CarPhy, so cars that are not physical must leave here.
    if (!DrawVehicleWheelNormals || !car.IsPhysical()) return;
    // Contacts are in the car's space. The position takes the full transform, while the normal is
    // a direction and must only be rotated.
    for (const SCarPhyWheel& wheel : car.CarPhy->GetWheels())
        if (wheel.HasContact)
            set.Lines0->AddLineDir(GmVec3(wheel.ContactPos).MultIso4(place),
                                   GmVec3(wheel.ContactNormalSum).MultMat3(place), kRed);
}

// Works in two passes: it first lists the wanted collision items with their colours, then draws
// the leaves of the collision manager that belong to a listed item.
void CSceneHelperMgrTrafficPhy::DrawSurfaces(const CScenePhy& physics, const SSceneHelperDrawSet& set) const
{
    if (!physics.MgrCollision) return;
    std::vector<std::pair<const SHmsCollItem*, GmVec4>> items;
    for (const auto& car : physics.MgrTrafficPhy->GetElements()) {
        // The order matters if both entries name the same item: the search below returns the first
        // match, so the grey one wins over the white.
        if (car->Item && DrawVehicleCollSurfSimple) items.emplace_back(car->Item, GmVec4{ 0.3f, 0.3f, 0.3f, 0.3f });
        if (car->CarPhy && DrawVehicleCollSurfFull) items.emplace_back(car->CarPhy->CollItem, kWhite);
    }
    if (physics.MgrVehiclePhy && (DrawVehicleCollSurfFull || DrawPlayerCarCollSurf)) {
        const auto cars = physics.MgrVehiclePhy->GetCars();
        // Takes the first car that has both a Car and a collision item; other cars of this manager
        // are not drawn.
        const auto player = std::ranges::find_if(cars, [](const auto& car) { return car->Car && car->CollItem; });
        if (player != cars.end()) items.emplace_back((*player)->CollItem, kGreen);
    }
    CSceneSurfaceDrawer drawer;
    for (const SHmsCollLeaf& leaf : physics.MgrCollision->GetLeaves(EHmsCollCategory::Discrete)) {
        const auto found = std::ranges::find(items, leaf.Item, &std::pair<const SHmsCollItem*, GmVec4>::first);
        // The test of leaf.Item matters because the list may hold a null CollItem, which a leaf
        // without an item would match.
        if (leaf.Item && found != items.end()) drawer.Draw(*set.Triangles0, *leaf.Surf, leaf.Location, found->second);
    }
}
