#pragma once

#include "core/gm/gm_frustum.h"
#include "core/gm/gm_rigid_body.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/physics/gm_surf.h"
#include "plug/vehicle/vehicle_vis_model_shared.h"

inline constexpr const char* kVehiclePartNames[kVehiclePartCount] = { "LDoor", "RDoor", "Hood", "Trunk" };
enum EVehicleQuality : u32 { kVehicleLow, kVehicleMedium, kVehicleHigh, kVehicleQualityCount };

// The kinds of material on a car. In a body that has just been built, the MaterialIndex of each geometry is one of
// these numbers. Later it is an index in the solid's Materials.
enum EVehicleMaterialSlot : u32 { kSlotSkin, kSlotGlass, kSlotDetails, kSlotPilot, kSlotWheels, kVehicleSlotCount };

// The vertices of a body, as its vertex streams store them.
struct SPlugVehicleVertex {
    GmVec3 Pos;
    u8 VisualJointIndex, Unused[3];
    GmVec3 Normal;
    GmVec2 Uv;
};
struct SPlugVehicleDamageVertex {
    GmVec3 Pos, DamageOffset;
    float Weights[2]; // how much each of the two `Zones` moves the vertex when it is damaged
    u8 VisualJointIndex, Zones[2], Unused;
    GmVec3 Normal, DamagedNormal;
    GmVec2 Uv;
};
static_assert(sizeof(SPlugVehicleVertex) == 36 && sizeof(SPlugVehicleDamageVertex) == 68);

// A window pane that can break, and its triangles in the body.
struct SPlugVehicleGlassPart {
    CMwId GlassName;
    CMwId OwnerPart = {}; // the part of the car with which the pane moves
    // the index in the body's ShadedGeoms of the geometry that contains the pane; -1: there is no such pane
    s32 ShadedGeomIndex = -1;
    u32 FirstIndex = 0, IndexCount = 0;
};

// The vertices and triangles of a pane in memory. They are valid as long as the body is held.
struct SPlugVehicleGlassGeometry {
    SPlugVertexData VerticesOfWholeVisual; // `Indices` tells which vertices belong to the pane
    std::span<const u16> Indices;
};

struct SPlugVehicleZoneBinding {
    u8 Zones[2] = {}; // the two nearest damage zones, the nearest first
    float Weights[2] = { 1, 0 };
};
// Returns the two zones whose points are nearest. If several points are equally near, the earlier one counts. If no
// weights can be computed, for example because both points lie at `position`, the first zone has all the weight.
SPlugVehicleZoneBinding FindTwoNearestZones(std::span<const GmVec3> points, const GmVec3& position);

// A car's body at one level of quality, with what scenes need to know of its shape.
struct SPlugVehicleVisQuality {
    static constexpr u32 kDamageZoneCount = CPlugVehicleVisModelShared::kDamageZoneCount;
    // For each damage zone, the index of its side in SideLocations; 2: the zone has no side.
    static constexpr u8 kSideOfZone[kDamageZoneCount] = { 0, 0, 0, 2, 1, 1, 1, 2, 2 };

    SPlugVehicleGlassGeometry GetGlassGeometry(const SPlugVehicleGlassPart& pane) const;

    CMwNodRef<CPlugSolid2Model> Solid;
    CFastBuffer<GmIso4> ExhaustLocations;
    CFastBuffer<GmBoxAligned> JointBoxes;

    // Indexes of two lights of `Solid`, and the values of these lights on this body. ReloadLights copies both lights,
    // because all cars share them.
    s32 FakeShadowLightIndex = -1;
    GmFrustum FakeShadowFrustum;
    s32 ProjectorLightIndex = -1;
    // from the middle between the front lights to the left one, in the space of the projector
    GmVec3 MiddleToLeftFrontLight;

    std::array<GmVec3, kDamageZoneCount> DamageZonePoints;
    GmIso4 SideLocations[2]; // right, left
    SPlugVehicleGlassPart GlassParts[5] = {
        { CMwId("LDoorGlass"), CMwId("LDoor") },
        { CMwId("RDoorGlass"), CMwId("RDoor") },
        { CMwId("FWShieldGlass") },
        { CMwId("RWShieldGlass") },
        { CMwId("TrunkGlass"), CMwId("Trunk") },
    };

    // The doors, the hood and the trunk. PartMotions tells how they swing on their hinges and fly off. The other three
    // lists hold their meshes, rigid bodies and collision shapes for the time after they have come off.
    CMwNodRef<CPlugSolid2Model> PartSolids[kVehiclePartCount];
    GmRigidBodyParams PartBodies[kVehiclePartCount];
    GmSurfRef PartSurfaces[kVehiclePartCount];
    SPlugVehiclePartMotion PartMotions[kVehiclePartCount];

    float DamperMinLen = -2, WheelOffsetY = 0;
};
