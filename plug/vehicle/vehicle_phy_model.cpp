/*
 * Turns the saved description of a vehicle into what the simulation works with: placed wheels, a
 * collision shape of its own, a lookup from surface to material and a rigid body. Loading fills
 * the model chunk by chunk; UpdateCache then places the wheels and builds the collision shape from
 * the solid's trees. Wheels and shapes are matched by tree id and linked both ways through
 * SurfacePartIndex and WheelOfSurfacePart. ComputeCarRigidBody reads the wheel positions, so the
 * wheels have to be placed before it runs.
 */
#include "plug/vehicle/vehicle_phy_model.h"

#include "core/log.h"
#include "core/ref_buffer.h"
#include "core/text/format.h"
#include "plug/geometry/solid.h"
#include "plug/physics/strict_version.h"
#include "plug/physics/tree_surfaces.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "plug/vehicle/vehicle_material.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CPlugVehiclePhyModel) = {
    .ClassId = 0x090EA000,
    .Factory = MwNew<CPlugVehiclePhyModel>,
    .Members = {
        FIELD(PlayerAgstTrafficMinRelVelToPhysicallize),
        FIELD(TrafficAgstTrafficMinRelVelToPhysicallize),
        FIELD(DoCreateForcesInCollisionResponse),
        FIELD(UsePenetration_InSpringCompute),
        FIELD(SmallCollisionSpringStiffness),
        FIELD(BigCollisionSpringStiffness),
        FIELD(UseRelVel_InSpringCompute),
        FIELD(ImpactRelVelDtCoeff),
        FIELD(DoLimitPenetration),
        FIELD(PenetrationDepthMax),
        FIELD(DoRestituteMTV),
        FIELD(DoApplyFriction),
        FIELD(FrictionCoeff),
        FIELD_AS(CollisionVsBBoxCenter, CollisionVsBBox.Center),
        FIELD_AS(CollisionVsBBoxHDiag, CollisionVsBBox.HalfDiag),
        FIELD(m_UseSimplifiedCarModel),
        VALUE(u32, WheelCount, .Access = kRead, GET(GetWheelCount)),
        FIELD(GroundY),
        FIELD(FrontWheelZ),
        FIELD(BackWheelZ),
        FIELD(FrontWheelX),
        FIELD(BackWheelX),
        FIELD(OffsetX),
        FIELD(FrontWheelRadius),
        FIELD(BackWheelRadius),
        FIELD(FrontWheelHalfWidth),
        FIELD(BackWheelHalfWidth),
        FIELD_AS(BBoxCenter, BBox.Center),
        FIELD_AS(BBoxHDiag, BBox.HalfDiag),
        // tools can neither read nor set the next three members, because these do not say which wheel they mean
        VALUE(bool, WheelIsDriving),
        VALUE(bool, WheelIsSteering),
        VALUE(CFastString, WheelSurfaceTreeId),
        NODE(Materials, CMwRefBuffer),
        NODE(Tunings, CPlugVehiclePhyTunings),
        NODE(SurfSolid, CPlugSolid),
        ACTION(UpdateCache),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(DoList(archive, it.Wheels, 3 * sizeof(u32)))},
        {0x001, kSaved, STORES(it.BBox.Center, it.BBox.HalfDiag, it.m_UseSimplifiedCarModel, it.GroundY, it.FrontWheelZ,
            it.BackWheelZ, it.FrontWheelX, it.BackWheelX, it.FrontWheelRadius, it.BackWheelRadius,
            it.FrontWheelHalfWidth, it.BackWheelHalfWidth)},
        {0x002, kSaved, [](Self& model, CClassicArchive& archive) {
            // The index is not stored in the file, so it has to be rebuilt as soon as the list is
            // read.
            DoFields(archive, model.Materials);
            if (!archive.IsWriting) model.RebuildMaterialIndex();
        }},
        {0x003, kSaved, STORES(it.Tunings)},
        {0x004, kSaved, STORES(it.OffsetX)},
        {0x005, kSaved, STORES(it.SurfSolid)},
        {0x006, kSaved, RUNS(it.ArchiveCollisionSettings(archive))},
    },
};
// clang-format on

void SPlugVehicleWheel::Archive(CClassicArchive& archive)
{
    // The wheel list's chunk counts on one u32 for each of these three fields, so a change here
    // needs the same change there. The other fields come from UpdateCache.
    DoFields(archive, WheelIsDriving, WheelIsSteering, WheelSurfaceTreeId);
}

// Reads or writes the settings in the order of the file format. Version 0 ends after the box,
// version 2 adds the two lowest speeds and version 3 the stiffness for big collisions. What an
// older version lacks keeps its value in the model.
void CPlugVehiclePhyModel::ArchiveCollisionSettings(CClassicArchive& archive)
{
    const u32 version = DoKnownVersion(archive, 3);
    CollisionVsBBox.ArchiveRaw(archive);
    if (version == 0) return;
    DoFields(archive, DoCreateForcesInCollisionResponse, UsePenetration_InSpringCompute, SmallCollisionSpringStiffness);
    // This value lies between older ones, so reading it from a version 2 file would shift
    // everything after it.
    if (version >= 3) DoFields(archive, BigCollisionSpringStiffness);
    DoFields(archive, UseRelVel_InSpringCompute, ImpactRelVelDtCoeff, DoLimitPenetration, PenetrationDepthMax,
             DoApplyFriction, FrictionCoeff);
    if (version >= 2)
        DoFields(archive, PlayerAgstTrafficMinRelVelToPhysicallize, TrafficAgstTrafficMinRelVelToPhysicallize);
}

void CPlugVehiclePhyModel::OnCreate()
{
    Materials = new CMwRefBuffer(ClassIdOf<CPlugVehicleMaterial>);
    Materials->Add(new CPlugVehicleMaterial);
    RebuildMaterialIndex();
}

// Makes the shape of a wheel. A primitive is copied before it is changed, because other cars may share the solid's
// shape.
static GmSurfRef MakeWheelShape(const GmSurfRef& shared, const SPlugVehicleWheel& wheel,
                                const CPlugVehicleCarPhyTuning* tuning)
{
    const std::shared_ptr<GmSurfPrimitive> shape = GmSurfPrimitive::CopyOf(*shared);
    if (!shape) return shared;
    if (tuning) shape->SurfaceId = u8(tuning->TireMaterial);
    // A wheel without both measures keeps the size of its shape. Other shapes, such as a box, take
    // only the surface id.
    const bool hasSize = wheel.Radius > 0 && wheel.HalfWidth > 0;
    if (hasSize && shape->Type == EGmSurfType::Sphere) static_cast<GmSurfSphere&>(*shape).Radius = wheel.Radius;
    // The axle lies along x: a half width of 0.25 and a radius of 0.5 give radii of 0.25, 0.5 and
    // 0.5.
    if (hasSize && shape->Type == EGmSurfType::Ellipsoid)
        static_cast<GmSurfEllipsoid&>(*shape).Radii = { wheel.HalfWidth, wheel.Radius, wheel.Radius };
    return shape;
}

// Reads the measures from the shape's box in the vehicle's frame, taking x as the axle and y as
// up. A box centred at height 0.5 with half sizes 0.2, 0.6 and 0.6 gives a half width of 0.2, a
// radius of 0.6 and a ground point at height -0.1.
static void TakeSizeOf(SPlugVehicleWheel& wheel, const GmSurfCompound::SPart& shape)
{
    const GmBoxAligned box = shape.Surf->GetBox(shape.Location);
    wheel.Center = box.Center;
    wheel.HalfWidth = box.HalfDiag.x;
    wheel.Radius = box.HalfDiag.y;
    wheel.GroundPoint = wheel.Center - GmVec3{ 0, wheel.Radius, 0 };
}

void CPlugVehiclePhyModel::UpdateCache()
{
    // This comes before the shapes are made, because MakeWheelShape resizes them to these
    // measures.
    if (m_UseSimplifiedCarModel) SetSimplifiedWheels();
    // The links are cleared before the early return below, so a model that lost its solid keeps
    // none to old parts.
    for (SPlugVehicleWheel& wheel : Wheels) wheel.SurfacePartIndex = SPlugVehicleWheel::kNoPart;
    WheelOfSurfacePart.clear();
    const CPlugTree* const root = SurfSolid ? SurfSolid->GetTree() : nullptr;
    const SPlugTreeSurfaces built = root ? BuildSurfacesOfMovingTree(*root) : SPlugTreeSurfaces();
    Surface = built.Surf;
    if (!Surface) return;

    // The parts go into a new compound, so that swapping a wheel's shape does not touch the one
    // that was built. The shapes themselves stay shared until they are replaced.
    const auto compound = std::make_shared<GmSurfCompound>();
    compound->Parts = Surface->GetCompound()->Parts;
    for (u32 part = 0; part < compound->Parts.size(); ++part) {
        // Parts of the body get an entry too, so that the list can be indexed by part.
        const u32 wheel = WheelOfSurfacePart.emplace_back(FindWheel(built.Trees[part]->GetId()));
        if (wheel == kNoWheel) continue;
        Wheels[wheel].SurfacePartIndex = s32(part);
        // This must precede MakeWheelShape, which reads the measures set here. In the simplified
        // model only a fifth or later wheel is measured.
        if (!m_UseSimplifiedCarModel || wheel >= kSimplifiedWheelCount)
            TakeSizeOf(Wheels[wheel], compound->Parts[part]);
        GmSurfRef& shape = compound->Parts[part].Surf;
        shape = MakeWheelShape(shape, Wheels[wheel], GetCarTuning());
    }
    Surface->SetCompound(compound);
}

// If two wheels name the same tree, the first one gets it.
u32 CPlugVehiclePhyModel::FindWheel(CMwId treeId) const
{
    const auto found = std::ranges::find(Wheels, treeId, &SPlugVehicleWheel::WheelSurfaceTreeId);
    return found == Wheels.end() ? kNoWheel : u32(found - Wheels.begin());
}

void CPlugVehiclePhyModel::SetSimplifiedWheels()
{
    // The order of the wheels runs around the car, so the signs swap at the back: with the default
    // measures both wheel 1 and wheel 2 are at x = -1.
    const float sideways[kSimplifiedWheelCount] = { FrontWheelX, -FrontWheelX, -BackWheelX, BackWheelX };
    for (size_t i = 0; i < std::min(Wheels.size(), std::size(sideways)); ++i) {
        SPlugVehicleWheel& wheel = Wheels[i];
        const bool isFront = i < 2;
        wheel.Radius = isFront ? FrontWheelRadius : BackWheelRadius;
        wheel.HalfWidth = isFront ? FrontWheelHalfWidth : BackWheelHalfWidth;
        wheel.GroundPoint = { OffsetX + sideways[i], GroundY, isFront ? FrontWheelZ : BackWheelZ };
        wheel.Center = wheel.GroundPoint + GmVec3{ 0, wheel.Radius, 0 };
    }
}

const CPlugVehicleCarPhyTuning* CPlugVehiclePhyModel::GetCarTuning() const
{
    return Tunings ? NodAs<CPlugVehicleCarPhyTuning>(Tunings->GetSelected()) : nullptr;
}

// The tuning's drive model overrides the wheel's own flag, which counts only without a car tuning
// or with a model such as None. `wheel` must be below GetWheelCount().
bool CPlugVehiclePhyModel::IsWheelDriving(u32 wheel) const
{
    const CPlugVehicleCarPhyTuning* const tuning = GetCarTuning();
    switch (tuning ? tuning->DriveModel : EVehicleDriveModel::None) {
    case EVehicleDriveModel::FourWheels:
        return true;
    case EVehicleDriveModel::Traction:
        return IsWheelSteering(wheel);
    case EVehicleDriveModel::Propulsion:
        return !IsWheelSteering(wheel);
    default:
        return Wheels[wheel].WheelIsDriving;
    }
}

u32 CPlugVehiclePhyModel::CountDrivingWheels() const
{
    u32 count = 0;
    for (u32 wheel = 0; wheel < Wheels.size(); ++wheel) count += IsWheelDriving(wheel);
    return count;
}

u32 CPlugVehiclePhyModel::GetMaterialCount() const { return Materials ? Materials->GetCount() : 0; }

// Returns null for an element that is no material, because a list from a file may hold anything.
const CPlugVehicleMaterial* CPlugVehiclePhyModel::MaterialAt(u32 index) const
{
    return Materials ? NodAs<CPlugVehicleMaterial>(Materials->GetAt(index)) : nullptr;
}

const CPlugVehicleMaterial* CPlugVehiclePhyModel::GetMaterial(u32 surfaceId) const
{
    return MaterialAt(surfaceId < MaterialIndexBySurfaceId.size() ? MaterialIndexBySurfaceId[surfaceId] : 0);
}

void CPlugVehiclePhyModel::RebuildMaterialIndex()
{
    MaterialIndexBySurfaceId.fill(0);
    // A later material replaces an earlier one with the same id: with ids 0, 5, 5 and 200, surface
    // 5 leads to index 2. Ids outside the table are skipped.
    for (u32 i = 0; i < GetMaterialCount(); ++i) {
        const CPlugVehicleMaterial* const material = MaterialAt(i);
        if (material && material->MaterialId < MaterialIndexBySurfaceId.size())
            MaterialIndexBySurfaceId[material->MaterialId] = i;
    }
}

static float PositiveOr(float value, float usual, const char* name)
{
    // NaN fails the first test and infinity the second.
    if (value > 0 && std::isfinite(value)) return value;
    Log(Format("A car cannot have %s = %g : %g is used", name, double(value), double(usual)));
    return usual;
}

static GmVec3 ComputeCenterOfMass(std::span<const SPlugVehicleWheel> wheels, const CPlugVehicleCarPhyTuning& tuning)
{
    // Without wheels there is no first centre to start from, and the average would divide by zero.
    if (wheels.empty()) return { 0, tuning.CenterOfMassY, 0 };
    GmVec3 min = wheels[0].Center, max = min;
    float groundSum = 0;
    for (const SPlugVehicleWheel& wheel : wheels) {
        min = Min(min, wheel.Center);
        max = Max(max, wheel.Center);
        groundSum += wheel.GroundPoint.y;
    }
    return { (max.x + min.x) / 2, tuning.CenterOfMassY + groundSum / float(wheels.size()),
             tuning.CenterOfMassZNormed * (max.z - min.z) / 2 + (max.z + min.z) / 2 };
}

GmRigidBodyParams ComputeCarRigidBody(const CPlugVehiclePhyModel& model, const CPlugVehicleCarPhyTuning& tuning)
{
    GmRigidBodyParams body;
    body.Mass = PositiveOr(tuning.Mass, tuning.kDefaultMass, "Mass");
    body.MaxDistPerStep = tuning.MaxDistPerStep;
    body.AngularSpeedClamp = tuning.AngularSpeedClamp;
    GmVec3 halfDiag = tuning.InertiaHalfDiag;
    for (float* size : { &halfDiag.x, &halfDiag.y, &halfDiag.z })
        *size = PositiveOr(*size, tuning.kDefaultHalfSize, "InertiaHalfDiag");
    // Inertia has a mass of its own, so a change of Mass leaves it as it is.
    body.SetBoxInertia(PositiveOr(tuning.InertiaMass, tuning.kDefaultInertiaMass, "InertiaMass"), halfDiag);
    body.CenterOfMass = ComputeCenterOfMass(model.Wheels, tuning);
    return body;
}
