/*
 * Moves a boat on the scene's sea by adding forces to a physics body. Entering a scene installs
 * two callbacks, one for contacts and one for physics steps. A solid contact can apply an impulse
 * and record how hard the hit was; the step then samples the water around the hull, picks one of
 * three cases (in the air, under water or floating) and adds the forces for it. Only the floating
 * case uses the contact record, engine and steering. Water normals and velocities are mostly
 * handled in the boat's space, where z points forward.
 */
#include "scene/vehicles/speed_boat.h"

#include "hms/physics/dyna_item.h"
#include "plug/physics/surface_id.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "scene/environment/sea/toy_sea.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneVehicleSpeedBoat) = {
    .ClassId = 0x0A06D000,
    .Factory = MwNew<CSceneVehicleSpeedBoat>,
    .Members = { FIELD(IsContact) },
};

using CTuning = CSceneVehicleSpeedBoatTuning;

// How the hull lies in the water. Origin, Lowest and Highest are heights above the water.
struct CSceneVehicleSpeedBoat::SWater {
    GmVec3 Normal{ 0, 1, 0 }; // the normal of the water, in the boat's space
    // These defaults serve a scene without a sea: Lowest = 1 makes IsBelowHull() true, so the boat
    // is treated as in the air.
    float Origin = 1, Lowest = 1, Highest = 1;

    // Both tests can hold at once, as with Lowest = -0.1 and Highest = 0.2. OnBodyStep asks this
    // one first, so the boat then counts as in the air.
    bool IsBelowHull() const { return Lowest > -0.15f; }
    bool IsAboveHull() const { return Highest < 0.3f; }
};

static float ClampAbs(float x, float most) { return std::copysign(std::min(std::fabs(x), most), x); }

// Strengthens a slope if coef is beyond 1 in size: x = 0.5 with coef = 3 gives 0.5 * 1.5 * 2 =
// 1.5. A coef from -1 to 1 leaves x unchanged, so 0 does not cancel it.
static float Shape(float x, float coef)
{
    if (std::fabs(coef) <= 1) return x;
    return std::fabs(x) >= 1 ? x * coef : x * (std::fabs(x) + 1) * (coef - 1);
}

static GmVec3 Scale(const GmVec3& a, const GmVec3& b) { return { a.x * b.x, a.y * b.y, a.z * b.z }; }

void CSceneVehicleSpeedBoat::OnAddedToScene()
{
    CSceneVehicle::OnAddedToScene();
    SetCallbacks(true);
}

void CSceneVehicleSpeedBoat::OnRemovedFromScene()
{
    // Must come before the pointers are cleared, because SetCallbacks reaches the callbacks
    // through them.
    SetCallbacks(false);
    CollItem = nullptr;
    Body = nullptr;
    CSceneVehicle::OnRemovedFromScene();
}

// The callbacks capture `this`, so they must not outlive the boat; the destructor therefore also
// calls this with false.
void CSceneVehicleSpeedBoat::SetCallbacks(bool areSet)
{
    if (CollItem) {
        CollItem->ContactCallback = nullptr;
        if (areSet)
            CollItem->ContactCallback = [this](u64, float, SHmsCollContactInfo& contact) { OnBodyContact(contact); };
    }
    if (Body) {
        Body->ApplyForces = nullptr;
        if (areSet) Body->ApplyForces = [this](u64, float, u32, SHmsDynaItem&) { OnBodyStep(); };
    }
}

// May return null. A step then adds no forces and keeps the contact record, and a contact gives no
// impulse.
const CTuning* CSceneVehicleSpeedBoat::GetTuning() const
{
    const CPlugVehiclePhyTunings* const tunings = PhyModel ? PhyModel->Tunings.Get() : nullptr;
    const CPlugVehiclePhyTuning* const tuning = tunings ? tunings->GetSelected() : nullptr;
    return NodAs<CTuning>(tuning);
}

float CSceneVehicleSpeedBoat::GetFrontSpeedKmh() const
{
    return Body ? SpeedToKmh(Body->GetLocalLinearVelocity().z) : 0;
}

CSceneVehicleSpeedBoat::SWater CSceneVehicleSpeedBoat::FindWater(const CTuning& tuning) const
{
    CSceneToySea* const sea = Scene ? CSceneToySea::FindIn(*Scene) : nullptr;
    if (!sea) return {};
    // Paired with the call with false after the last height is read; a return added between the
    // two would have to make that call as well.
    sea->UpdateHoulesTimeAlt(true);
    const auto heightAt = [&](float x, float z) { return sea->GetHoules().GetHeight({ x, z }); };
    const GmVec3& place = Body->Location.Transl;
    // The lower bound keeps the two vectors below from having zero length on flat water, where
    // they could not be normalized.
    const float step = std::max(tuning.Precision, 0.001f), height = heightAt(place.x, place.z);
    GmVec3 alongX{ step, height - heightAt(place.x - step, place.z), 0 };
    GmVec3 alongZ{ 0, height - heightAt(place.x, place.z - step), step };
    alongX.Normalize();
    alongZ.Normalize();
    // This order of the factors makes the normal point up: flat water gives z cross x = (0, 1, 0).
    const GmVec3 normal = Cross(alongZ, alongX);
    // Turns a vertical gap into a distance from the sloping surface. On water that rises at 45
    // degrees along x, normal.y is about 0.71, so a point 1 above the water counts as 0.71.
    const auto depth = [&](const GmVec3& point, float water) { return normal.y * (point.y - water); };
    SWater found;
    found.Normal = GmVec3(normal).MultMat3Transposed(Body->Location);
    found.Origin = depth(place, height);
    found.Lowest = std::numeric_limits<float>::max();
    found.Highest = -found.Lowest;
    const float half = tuning.DimensionRectangle / 2;
    const GmBoxAligned hull{
        {}, { tuning.DimensionRectangleX * half, tuning.DimensionRectangleY * half, tuning.DimensionRectangleZ * half }
    };
    for (const GmVec3& local : hull.GetCorners()) {
        const GmVec3 corner = GmVec3(local).MultIso4(Body->Location);
        // deltaheight shifts only the corners, not Origin: it changes which case is chosen and how
        // deep the hull seems, but not the tests on Origin.
        const float above = depth(corner, heightAt(corner.x, corner.z)) + tuning.deltaheight;
        found.Lowest = std::min(found.Lowest, above);
        found.Highest = std::max(found.Highest, above);
    }
    sea->UpdateHoulesTimeAlt(false);
    return found;
}

void CSceneVehicleSpeedBoat::OnBodyStep()
{
    const CTuning* const tuning = GetTuning();
    if (!tuning || !Body) return;
    const SWater water = FindWater(*tuning);
    if (water.IsBelowHull())
        DragTurns(tuning->AngularAirFriction2, *tuning);
    else if (water.IsAboveHull())
        ApplyUnderWaterForces(water, *tuning);
    else
        ApplyFloatingForces(water, *tuning);
    // Cleared after the forces, since ApplyFloatingForces reads the hits reported before this
    // step.
    m_ContactStrength = 0;
    m_IsHit = IsContact = false;
}

// Slows the turning of the boat. The torque that is proportional to the turning has the coefficient `linear.x` about
// the x and z axes, and AngularFriction2.y about the y axis.
void CSceneVehicleSpeedBoat::DragTurns(const GmVec3& linear, const CTuning& tuning, float pitchFactor)
{
    const GmVec3 turn = Body->GetLocalAngularVelocity(), &squared = tuning.AngularFriction;
    Body->AddLocalTorque({ pitchFactor * squared.x * turn.x * std::fabs(turn.x), squared.y * turn.y * std::fabs(turn.y),
                           squared.z * turn.z * std::fabs(turn.z) });
    // The limits cap only this part. With a coefficient of -10, a turn of 6 about x would give -60
    // and is held at -40.
    Body->AddLocalTorque({ ClampAbs(linear.x * turn.x, 40), ClampAbs(tuning.AngularFriction2.y * turn.y, 100),
                           ClampAbs(linear.x * turn.z, 40) });
}

void CSceneVehicleSpeedBoat::ApplyUnderWaterForces(const SWater& water, const CTuning& tuning)
{
    const GmVec3& normal = water.Normal;
    Body->AddForce({ 0, tuning.UnderWaterBuoyancy, 0 });
    Body->AddLocalForce(normal * (tuning.WaterLinearFriction * Dot(Body->GetLocalLinearVelocity(), normal)));
    DragTurns(tuning.AngularWaterFriction2, tuning, 3);
    // Adds a torque only if the whole hull is under water or tilted more than about 66 degrees
    // from the water's normal. It is zero when the boat lies level with the water.
    if (water.Highest < 0 || std::fabs(normal.y) < 0.4f)
        Body->AddLocalTorque({ tuning.BuoyancyTorqueCoef.x * normal.z, 0, tuning.BuoyancyTorqueCoef.z * normal.x });
}

void CSceneVehicleSpeedBoat::ApplyFloatingForces(const SWater& water, const CTuning& tuning)
{
    constexpr float kKeel = -0.15f;
    const float size = tuning.DimensionRectangle, origin = water.Origin;
    const GmVec3 &normal = water.Normal, &friction = tuning.LinearFriction;
    const GmVec3 velocity = Body->GetLocalLinearVelocity(), turn = Body->GetLocalAngularVelocity();
    // Depth counts up to 1.5. At the default tuning, Lowest = -0.5 on a level boat gives 0.5 * 12
    // = 6. The max keeps the base of the power from going negative through rounding, which could
    // yield NaN.
    const float lift = std::min(-water.Lowest, 1.5f) * 12 * size * size *
                       std::pow(std::max(1 - std::fabs(normal.z), 0.f), tuning.InclinaisonFactor);

    float buoyancy = tuning.Buoyancy * lift;
    // Fades the buoyancy as the origin rises out of the water. With half = 0.75 and BuoyancyParam
    // = 0.5, an origin at 0.25 leaves 0.67 * 0.5 = 0.33 of it, and from 0.75 up nothing, which
    // also turns off the drag below.
    if (const float half = size * tuning.DimensionRectangleY / 2; origin > 0 && std::fabs(normal.y) > 0.5f)
        buoyancy *= half > 0 ? std::max(0.f, (half - origin) / half) * tuning.BuoyancyParam : 0;
    // Pushes a sunken boat up much harder: with ImmersionCoeff = 40, an origin at -0.3 gives a
    // factor of 5, and from -0.7 down it stays at 21.
    if (origin < -0.2f && std::fabs(normal.y) >= 0.7f)
        buoyancy *= 1 + tuning.ImmersionCoeff * std::min(-0.2f - origin, 0.5f);
    // Moves the point of buoyancy towards the lower side of the hull, so that the force rights the
    // boat. For normal.x = 0.1 the +x side is higher, and a coef of 3 puts the point at x = -0.3.
    const auto arm = [&](float slope, float coef) {
        return ClampAbs(-Shape(slope, tuning.BuoyancyPointCoeff) * coef * size, 20);
    };
    Body->AddLocalForceAtLocalPoint(normal * buoyancy, { arm(normal.x, tuning.BuoyancyApplicationCoefX), kKeel,
                                                         arm(normal.z, tuning.BuoyancyApplicationCoefZ) });

    const GmVec3 drag = Scale(friction, velocity) * lift, &point = tuning.FrictionApplicationCoef;
    if (buoyancy != 0) {
        GmVec3 force = drag;
        if (normal.y > 0.3f) {
            // Takes the vertical drag as a world direction and brings it back to the boat's space.
            // When the boat drops with its bow raised, part of that drag points forward, and
            // RebondFrictionZCoeff sets how much of it is kept.
            const GmVec3 upright = GmVec3{ 0, drag.y, 0 }.MultMat3Transposed(Body->Location);
            force.y = upright.y;
            force.z =
                tuning.RebondImmersionFactorCoeff * drag.z + tuning.RebondFrictionZCoeff * std::max(0.f, upright.z);
        }
        // Faster turning draws the point towards the centre: a turn of 1 about z halves its x
        // offset.
        Body->AddLocalForceAtLocalPoint(force, { -point.x / (std::fabs(turn.z) + 1) * normal.x * size, kKeel,
                                                 -point.z / (std::fabs(turn.x) + 1) * normal.z * size });
    }
    if (m_IsHit && m_ContactStrength >= tuning.ContactLimit / 2)
        Body->AddLocalForceAtLocalPoint({ drag.x, drag.y, tuning.FrictionWhenContact * m_ContactStrength * drag.z },
                                        { -point.x * normal.x * size, kKeel, -point.z * normal.z * size });

    // The factor of 10 reaches only the x and z axes, as DragTurns takes the y coefficient from
    // the tuning. With -10, the cap of 40 is then met at a turn of 0.4 instead of 4.
    const bool isRolling = tuning.AngularSpeedLimit < std::fabs(turn.x) && std::fabs(normal.z) < 0.1f;
    DragTurns(tuning.AngularFriction2 * (isRolling ? 10.f : 1.f), tuning);
    Drive(water, tuning);
}

void CSceneVehicleSpeedBoat::Drive(const SWater& water, const CTuning& tuning)
{
    const float speed = Body->GetLocalLinearVelocity().z;
    // The engine needs the origin near the surface and the bow not raised too far: 0.07 is about 4
    // degrees. A lowered bow has no such limit, and steering works outside this test.
    if (std::fabs(water.Origin) < tuning.DimensionRectangleY / 2 && water.Normal.z < tuning.MaxInclinaison) {
        const float gas = m_Inputs.Gas - m_Inputs.Brake;
        const float coef = gas > 0 ? 1 : speed > 0 ? tuning.BrakeCoeff : tuning.ReverseGear;
        Body->AddLocalForce({ 0, 0, gas * tuning.LinearAccel * coef });
    }
    // Steering needs motion: none at rest, half at a speed of 2.5, full from 5.
    const float steer = m_Inputs.Steer, grip = std::min(std::fabs(speed), 5.f) / 5;
    const GmVec3& coef = tuning.SteerCoeff;
    Body->AddLocalTorque(speed >= 0 ? GmVec3{ coef.x * std::fabs(steer), coef.y * steer, coef.z * steer } * grip
                                    : GmVec3{ 0, coef.y * steer * grip, 0 });
}

void CSceneVehicleSpeedBoat::OnBodyContact(SHmsCollContactInfo& contact)
{
    IsContact = true;
    contact.Accept = false;
    if (ESurfaceId(contact.OtherSurfaceId) == ESurfaceId::Water) {
        contact.PushOut = {};
        return;
    }
    m_IsHit = true;
    const CTuning* const tuning = GetTuning();
    const float approach = Dot(contact.Normal, contact.RelativeVelocity);
    // Bodies that already part get no impulse, but the hit stays recorded.
    if (!tuning || !Body || approach > 0) return;
    GmVec3 normal = contact.Normal;
    normal.Normalize();
    // A zero inertia counts as no turning about that axis, which avoids a division by zero.
    const auto inverse = [&](float inertia) {
        const float scaled = tuning->ContactParam3 * inertia;
        return scaled != 0 ? 1 / scaled : 0;
    };
    const GmVec3 &inertia = tuning->InertiaDiag, arm = contact.PointB - Body->Params->CenterOfMass;
    const GmVec3 turn = Scale({ inverse(inertia.x), inverse(inertia.y), inverse(inertia.z) }, Cross(arm, normal));
    const float resistance = 1 / tuning->Masse + Dot(normal, Cross(turn, arm));
    if (std::fabs(resistance) < 1e-5f) return;
    // With ContactParam1 = 0.7, Masse = 1, a central hit and an approach of -10, this is -0.3 *
    // -10 / 1 = 3, directed along the normal. The strength below then becomes 10 * 3 = 30.
    const float size = (tuning->ContactParam1 - 1) * Dot(contact.RelativeVelocity, normal) / resistance;
    const GmVec3 impulse = normal * (tuning->ContactParam2 * size);
    Body->ApplyLocalImpulseAtLocalPoint(impulse, contact.PointB);
    m_ContactStrength = std::min(std::fabs(Dot(contact.RelativeVelocity, impulse)), tuning->ContactLimit);
}
