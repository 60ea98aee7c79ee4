/*
 * Takes the parts of a car from shut through swinging to detached. Loosen frees damaged parts,
 * Simulate swings them and lets them go after enough time at speed, and UpdateInstances shows the
 * detached ones. Modes, angles and poses live in the visual state, while m_Parts holds the physics
 * bodies, collision items and visual instances. The bodies and the instances are created and
 * removed independently of each other.
 */
#include "scene/vehicles/visuals/vehicle_parts.h"

#include "core/gm/gm_random.h"
#include "hms/item.h"
#include "hms/mgr_vis_dyna.h"

static GmTransQuat ToPose(const GmIso4& place) { return { GmQuat().SetFromMat3(place), place.Transl }; }

void CVehicleParts::Loosen(SVehicleVisState* state)
{
    constexpr float kLoose = 0.8f;
    const auto damage = state->GetPartDamage();
    for (u32 i = 0; i < m_Parts.size(); ++i) {
        // Only shut parts are taken, so repeated calls do not restart the swing or the timer of a
        // loose part.
        if (state->PartModes[i] != SVehicleVisState::kShut || damage[i] < kLoose) continue;
        state->PartModes[i] = SVehicleVisState::kSwinging;
        m_Parts[i].AngularSpeed = 0;
        // Simulate counts this down in milliseconds, so the hinge holds for 20 to 40 seconds of
        // fast driving.
        m_Parts[i].HingeTimeLeftAtSpeed = GmRandInt(20000, 40000);
    }
}

void CVehicleParts::Simulate(const SHmsDynaItem& car, const CVehicleRig* rig, CHmsCollZone* collZone,
                             CHmsDynaZone* dynaZone, float dt, SVehicleVisState* state)
{
    constexpr float kFast = 192.90125f; // 50 km/h, squared
    for (u32 i = 0; i < m_Parts.size(); ++i) {
        SPart& part = m_Parts[i];
        if (state->PartModes[i] == SVehicleVisState::kDetached && part.Body) {
            state->PartPoses[i] = { part.Body->Orientation, part.Body->Location.Transl };
            // OnBumped sets TouchesCar whenever the part meets its own car. If the flag is still
            // false a step after it was cleared, the two have separated, and HasBeenApart then
            // stays true.
            part.HasBeenApart |= !std::exchange(part.TouchesCar, false);
        }
        if (state->PartModes[i] != SVehicleVisState::kSwinging) continue;
        Swing(i, car, dt, state);
        if (SquaredLength(state->Velocity) < kFast) continue;
        // Takes off at least 1, because a step shorter than a millisecond is cut to 0 and would
        // never wear the hinge out.
        part.HingeTimeLeftAtSpeed = std::max(part.HingeTimeLeftAtSpeed - std::max(1, s32(dt * 1000)), 0);
        if (part.HingeTimeLeftAtSpeed > 0) continue;
        // Has to be set before Detach, which places the new body by this pose. Without a rig the
        // part gets the place of the car itself.
        state->PartPoses[i] =
            ToPose(rig ? rig->GetPartPlaceInVehicle(i, *state).MultLeft(state->Location) : state->Location);
        state->PartModes[i] = SVehicleVisState::kDetached;
        // The mode is already kDetached, so a part for which no body can be made simply keeps the
        // pose where it came off.
        if (rig && rig->HasPart(i)) Detach(i, car, collZone, dynaZone, *state);
    }
}

void CVehicleParts::Swing(u32 index, const SHmsDynaItem& car, float dt, SVehicleVisState* state)
{
    const SPlugVehiclePartMotion& hinge = m_ModelBody.PartMotions[index];
    float &angle = state->PartAngles[index], &speed = m_Parts[index].AngularSpeed;
    // Turns gravity from world space into the car's space, where the hinge's axis and direction
    // are given.
    const GmVec3 gravity = GmVec3{ 0, -10, 0 }.MultMat3Transposed(car.Location);
    const GmVec3 force = gravity * hinge.GravityCoef - car.GetLocalLinearVelocity() * hinge.LinearVelCoef;
    // The turning of the car about the hinge's axis, plus the force acting on the lever Dir, of
    // which only the share about the axis counts.
    const float torque = hinge.AngularVelCoef * Dot(car.GetLocalAngularVelocity(), hinge.Axis) +
                         Dot(hinge.Axis, Cross(hinge.Dir, force));
    angle += speed * dt;
    speed += (torque - hinge.RotationFriction * speed) * dt;
    // At either limit the angle is held and the speed reversed and scaled: with a rebound of 0.3,
    // a speed of 2 becomes -0.6. A rebound of 0 stops the part.
    if (angle > hinge.MaxAngle) {
        angle = hinge.MaxAngle;
        speed *= -hinge.MaxAngleRebound;
    } else if (angle < hinge.MinAngle) {
        angle = hinge.MinAngle;
        speed *= -hinge.MinAngleRebound;
    }
}

// Makes a body for a part that comes off. The body has two collision items: `Ground` collides with the scenery, and
// `Bumper` only calls OnBumped when it touches a player's car.
void CVehicleParts::Detach(u32 index, const SHmsDynaItem& car, CHmsCollZone* collZone, CHmsDynaZone* dynaZone,
                           const SVehicleVisState& state)
{
    SPart& part = m_Parts[index];
    const GmSurfRef& surface = m_ModelBody.PartSurfaces[index];
    // A part that has a body keeps it; a second one would overwrite the pointers that RemoveBodies
    // needs.
    if (!collZone || !dynaZone || !surface || part.Body) return;
    const SPlugVehiclePartMotion& hinge = m_ModelBody.PartMotions[index];
    const GmIso4 place = GmIso4().SetFromTransQuat(state.PartPoses[index]);
    const auto add = [&](u32 group) {
        return collZone->AddItem(surface, SHmsCollItem::kVehicleKind, nullptr, EHmsCollCategory::Discrete, group,
                                 place);
    };
    part.Ground = add(SHmsCollItem::TrafficFull);
    part.Bumper = add(SHmsCollItem::Detection);
    part.Body = dynaZone->AddBody(m_ModelBody.PartBodies[index], part.Ground, part.Bumper, place);
    part.Car = &car;
    part.TouchesCar = true; // the part begins inside the car's shape
    part.HasBeenApart = false;
    SHmsDynaItem& body = *part.Body;
    // Loose parts pass through water: its contacts are refused and push nothing out.
    part.Ground->ContactCallback = [](u64, float, SHmsCollContactInfo& contact) {
        if (ESurfaceId(contact.OtherSurfaceId) != ESurfaceId::Water) return;
        contact.PushOut = {};
        contact.Accept = false;
    };
    // The callback keeps `this` and a reference to the part, so neither may move in memory until
    // RemoveBodies. The same goes for m_Settings in the callback below.
    part.Bumper->ContactCallback = [this, &part](u64, float, SHmsCollContactInfo& contact) { OnBumped(contact, part); };
    body.ApplyForces = [&settings = m_Settings](u64, float, u32, SHmsDynaItem& loose) {
        loose.AddForce(loose.LinearVelocity * -settings.FrictionLinear);
        loose.Torque -= loose.AngularVelocity * settings.FrictionAngular;
    };

    const auto random = [](float most) { return GmRandReal(-most, most); };
    const float along = random(m_Settings.RandLinearVel), around = m_Settings.RandAngularVel;
    // The expulsion is given in the car's space, so it is turned into the world before the car's
    // own velocity is added.
    body.LinearVelocity = (hinge.ExpulsionVel + hinge.Axis * along).MultMat3(state.Location) + state.Velocity;
    GmVec3 axis = hinge.Axis + GmVec3{ random(around), random(around), random(around) };
    // Keeps the random offsets from changing the spin's speed; they only tilt its axis.
    axis.Normalize();
    const float side = std::signbit(hinge.MaxAngle - hinge.MinAngle) ? -1 : 1;
    body.AngularVelocity = axis.MultMat3(state.Location) * (hinge.ExpulsionAngularVel * side);
}

// Players' cars do not collide with loose parts, but push them along.
void CVehicleParts::OnBumped(const SHmsCollContactInfo& contact, SPart& part) const
{
    const SHmsCollItem* const item = contact.OtherLeaf ? contact.OtherLeaf->Item : nullptr;
    if (!item || !item->DynaItem) return;
    if (item->DynaItem == part.Car) {
        part.TouchesCar = true;
        // a part that has just come off still touches the car, and a push would make it move along with the car
        if (!part.HasBeenApart) return;
    }
    const GmVec3 &velocity = item->DynaItem->LinearVelocity, relative = velocity - part.Body->LinearVelocity;
    // Pushes only if the car is faster than the part in the car's own direction. A car at 20
    // behind a part at 5 pushes with 15 times the coefficient; if the part moves at 30, a push
    // would slow it down.
    if (Dot(relative, velocity) >= 0) part.Body->ApplyLinearImpulse(relative * m_Settings.CarPushCoef);
}

void CVehicleParts::RemoveBodies(CHmsCollZone* collZone, CHmsDynaZone* dynaZone)
{
    for (SPart& part : m_Parts) {
        if (!part.Body) continue;
        // Undoes Detach in reverse: first the body, then the collision items it was made with.
        if (dynaZone) dynaZone->RemoveBody(part.Body);
        if (collZone)
            for (SHmsCollItem* item : { part.Ground, part.Bumper }) collZone->RemoveItem(item);
        // Cleared even if a zone is null, so that a second call skips the part and Detach can make
        // a new body.
        part.Body = nullptr;
        part.Ground = part.Bumper = nullptr;
    }
}

void CVehicleParts::UpdateInstances(const SVehicleVisState& state, const CHmsItem& vehicle, CHmsMgrVisDyna& visDyna)
{
    for (u32 i = 0; i < m_Parts.size(); ++i) {
        u32& instance = m_Parts[i].Instance;
        CPlugSolid2Model* const solid = m_ModelBody.PartSolids[i].Get();
        if (state.PartModes[i] != SVehicleVisState::kDetached || !solid) {
            // Also covers parts that are no longer detached; for one without an instance it does
            // nothing.
            RemoveInstance(i, visDyna);
            continue;
        }
        const GmIso4 place = GmIso4().SetFromTransQuat(state.PartPoses[i]);
        if (instance != kNoPlace) {
            // An existing instance is only moved, so AddModel runs once for each instance and
            // matches the single ReleaseModel in RemoveInstance.
            visDyna.SetInstanceLocation(instance, place);
            continue;
        }
        instance = visDyna.AddInstance(visDyna.AddModel(*solid), place);
        CHmsItem& item = *visDyna.FindInstance(instance)->Item;
        // The part takes over the vehicle's shadow settings when its instance is made; later
        // changes to the vehicle do not reach it.
        item.SetCastShadowGroups(std::bit_cast<u32>(vehicle.Groups) & 0xFFF);
        item.SetShadowTexCast(vehicle.Flags.CountShadowTexCasted, vehicle.Flags.CanSelfShadow);
    }
}

void CVehicleParts::RemoveInstance(u32 part, CHmsMgrVisDyna& visDyna)
{
    // Without this return, a part that was not shown would release a model it had never added.
    if (m_Parts[part].Instance == kNoPlace) return;
    visDyna.RemoveInstance(&m_Parts[part].Instance);
    visDyna.ReleaseModel(*m_ModelBody.PartSolids[part]);
}
