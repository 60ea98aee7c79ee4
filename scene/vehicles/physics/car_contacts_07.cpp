/*
 * Sorts each contact of a car into ground, wall or roof, and makes the car answer it.
 * OnBodyContact07 builds an SContact07, which classifies the contact and may rewrite its normal
 * and push. The same changed contact then passes through the wheel's state, the slow-down after a
 * wall hit, the damper and at last the impulse, so the order of these calls matters.
 * ApplyMaterialBumps07 makes up contacts under the wheels and sends them down the same path.
 * Points, normals and pushes are in the car's own space.
 */
#include "core/hash.h"
#include "plug/vehicle/vehicle_material.h"
#include "scene/vehicles/physics/car_step_07.h"

namespace {

enum class EClass { WheelOnGround = 1, BodyOnGround, Wall, Roof };

constexpr float kCosOf45Degrees = 0.70710677f;

// Keeps the part of the push along the normal, which must have length 1. A push of (1, 2, 0) on
// (0, 1, 0) gives (0, 2, 0); a push against the normal gives zero.
GmVec3 AlongNormal(const GmVec3& push, const GmVec3& normal) { return normal * std::max(Dot(normal, push), 0.f); }

// How a contact counts, which depends on where it touches the car. If it counts as Wall or Roof, Normal and PushOut
// replace those of the contact.
struct SShapedContact {
    EClass Class;
    GmVec3 Normal, PushOut;
};

SShapedContact ClassifyBodyContactNormalEnv(const SHmsCollContactInfo& contact, const GmVec3& center,
                                            const CPlugVehicleCarPhyTuning& tuning)
{
    const GmVec3 &point = contact.PointB, &normal = contact.Normal, &push = contact.PushOut;
    if (point.y < tuning.BodyNormalEnv_FlatZoneYMin) return { EClass::BodyOnGround, normal, AlongNormal(push, normal) };
    const float top = tuning.BodyNormalEnv_FlatZoneYMax, x = point.x - center.x, z = point.z - center.z;
    const float halfX = tuning.BodyNormalEnv_HalfSizeX, halfZ = tuning.BodyNormalEnv_HalfSizeZ;
    // Within the footprint of the box, height alone decides. At or below the top the contact is
    // still ground and keeps its full push.
    if (std::fabs(x) < halfX && std::fabs(z) < halfZ)
        return point.y > top ? SShapedContact{ EClass::Roof, normal, AlongNormal(push, normal) }
                             : SShapedContact{ EClass::BodyOnGround, normal, push };
    // Leads from the point to the nearest place on the box, so the new normal points towards the
    // car. With a half size of 1 and x at 1.5, the x part is 1 - 1.5 = -0.5. For a point exactly
    // on the border the vector is zero, and the contact's own normal is used.
    const GmVec3 toBox = { ClampReal(x, -halfX, halfX) - x, std::min(top - point.y, 0.f),
                           ClampReal(z, -halfZ, halfZ) - z };
    return { point.y > top ? EClass::Roof : EClass::Wall, NormalizedOr(toBox, normal), push };
}

SShapedContact ClassifyWheelContactNormalEnv(const SHmsCollContactInfo& contact, const SCarPhyWheel& wheel,
                                             const GmVec3& center, const CPlugVehicleCarPhyTuning& tuning)
{
    const GmVec3 &point = contact.PointB, offset = point - wheel.Location.Transl;
    const float halfWidth = wheel.ModelWheel->HalfWidth;
    const float treadEnd = halfWidth * tuning.WheelNormalEnv_WidthCoef1, shoulder = tuning.WheelNormalEnv_WidthCoef2;
    GmVec3 normal = contact.Normal;
    bool isWall = false;
    // On the tread the normal runs from the point to the axle, without a sideways part: an offset
    // of (0.05, -0.3, 0) gives (0, 1, 0).
    if (std::fabs(offset.x) < treadEnd)
        normal = -NormalizedOr({ 0, offset.y, offset.z }, -normal);
    else if (std::fabs(offset.x) < halfWidth * shoulder) {
        const GmVec3 dir = NormalizedOr({ 0, offset.y, offset.z }, {});
        // On the shoulder the normal points to a circle smaller than the wheel: a shoulder of 0.6
        // gives 0.8 of the radius. The max keeps the root real if the shoulder exceeds 1.
        const float radius = wheel.ModelWheel->Radius * std::sqrt(std::max(1 - shoulder * shoulder, 0.f));
        normal = NormalizedOr({ treadEnd * NonZeroSignOf(offset.x) - offset.x,
                                offset.y > 0 ? 0 : dir.y * radius - offset.y, dir.z * radius - offset.z },
                              normal);
    } else
        isWall = true;
    // A normal that leans 45 degrees or more from the car's up axis makes a wall too.
    if (isWall || !(normal.y > kCosOf45Degrees)) {
        isWall = true;
        // A wall pushes level and mostly sideways, since z counts for a tenth. A point at x 0.8
        // and z 1.5 from the centre gives (-0.8, 0, -0.15) before it is normalized.
        normal = NormalizedOr({ center.x - point.x, 0, 0.1f * (center.z - point.z) }, normal);
    }
    const EClass kind = isWall ? EClass::Wall : EClass::WheelOnGround;
    // If the computed normal is nearly at a right angle to the real one, or faces away from it,
    // the real one stays. The class is kept either way.
    if (Dot(normal, contact.Normal) < 0.1f) return { kind, contact.Normal, contact.PushOut };
    return { kind, normal, normal * Dot(normal, contact.PushOut) };
}

// One contact of a car of model "07", and how the car answers it.
struct SContact07 {
    CSceneVehicleCarPhy& Car;
    const s64 NowNs;
    SHmsCollContactInfo& Contact;
    SCarPhyWheel* const Wheel; // the wheel that touches something; null if the body does
    const CPlugVehicleCarPhyTuning& Tuning = *Car.Tuning;
    // Must stay below Contact, Wheel and Tuning: members are initialized in the order of their
    // declaration, and Classify reads those three.
    EClass Class = Classify();

    EClass Classify()
    {
        const GmIso4& place = Car.Body->Location;
        // Both limits stand for 20 degrees: 0.342 is its sine and 0.940 its cosine.
        const bool isUpright = std::fabs(place.GetAxisX().y) < 0.34202f && place.GetAxisY().y > 0.93969f;
        if (Tuning.NormalEnv && isUpright && Car.ThreeWheelsContact) {
            const GmVec3& center = Car.MassProps.CenterOfMass;
            const SShapedContact shaped = Wheel ? ClassifyWheelContactNormalEnv(Contact, *Wheel, center, Tuning)
                                                : ClassifyBodyContactNormalEnv(Contact, center, Tuning);
            // A result of ground is dropped. The plain rules below then judge the unchanged
            // contact and may still call it a wall.
            if (shaped.Class == EClass::Wall || shaped.Class == EClass::Roof) {
                Contact.Normal = shaped.Normal;
                Contact.PushOut = shaped.PushOut;
                // Lifts the point to the height of the centre of mass, so that the sideways
                // impulse has no lever below the centre that would roll the car.
                if (Wheel && shaped.Class == EClass::Wall) Contact.PointB.y = std::max(Contact.PointB.y, center.y);
                return shaped.Class;
            }
        }
        if (!Wheel) Contact.PushOut = AlongNormal(Contact.PushOut, Contact.Normal);
        // The normal is relative to the car, not to the world: a y of -0.5 is a roof, 0.5 a wall
        // and 0.8 ground. The tiny limit keeps a rounding error on an upright surface from making
        // it a roof.
        if (Contact.Normal.y < -4.37e-8f) return EClass::Roof;
        if (Contact.Normal.y < kCosOf45Degrees) return EClass::Wall;
        return Wheel ? EClass::WheelOnGround : EClass::BodyOnGround;
    }

    void TouchWheel()
    {
        // Only ground feeds the normal sum from which UpdateGroundReferential computes the
        // ground's axes. AnyContactTime below is set for walls and roofs too.
        if (Class == EClass::WheelOnGround) {
            Wheel->ContactTime = NowNs;
            Wheel->ContactNormalSum += Contact.Normal;
            Wheel->SurfaceMaterial = Contact.OtherSurfaceId;
            Wheel->HasContact = true;
        }
        Wheel->AnyContactTime = NowNs;
        Wheel->ContactPos = Contact.PointB;
        if (!Contact.OtherLeaf) return;
        Wheel->SurfaceAxis = Car.ToLocal(Contact.OtherLeaf->Location.GetAxisY());
        Wheel->SurfaceObject = Contact.OtherLeaf->Item;
    }

    // Slows the car down for a while, because it has hit a wall or a ceiling.
    void HitWall()
    {
        const s64 latest = NowNs + s64(Tuning.AntiWallHitDurationMax) * 1'000'000;
        // Positive if the car moves into the surface. This reads the velocity that came with the
        // contact, so it must run before Bounce replaces it.
        const float approach = -Dot(Contact.RelativeVelocity, Contact.Normal);
        const float duration = EvaluateAtSpeed(Tuning.AntiWallHitDurationFromSpeed, approach);
        // Hits add up from the end of the running slow-down, but only to the maximum from now.
        // With 300 ms left and a maximum of 500, a hit of 100 ms gives 400 and one of 300 gives
        // 500. The clamp keeps the float within the range of s64.
        const s64 until = std::max(Car.AntiWallHitUntil, NowNs) + s64(ClampReal(duration, -1e9f, 1e9f)) * 1'000'000;
        Car.AntiWallHitUntil = Car.IsDrifting ? latest : std::min(until, latest);
    }

    // Pushes the damper in. Returns true if the car is hit hard, because the damper is at its end, or because there is
    // none.
    bool PushDamper()
    {
        if (!Wheel || Tuning.DamperModel == EVehicleDamperModel::None) return true;
        if (Tuning.DamperModel != EVehicleDamperModel::Model04 || !(Contact.PushOut.y > 0)) return false;
        // The damper takes the upward push up to its length, and the rest stays in the contact.
        // With a length of 0.1, a push of 0.04 is taken whole, while 0.15 leaves 0.05 and counts
        // as a hard hit.
        const float rise = std::min(Contact.PushOut.y, Wheel->DamperLength);
        // Several contacts in one step do not add up; the deepest one counts.
        Wheel->DamperPush = std::max(Wheel->DamperPush, rise);
        Contact.PushOut.y -= rise;
        return rise == Wheel->DamperLength;
    }

    // Sets `dir` to the direction in which the contact pushes the body to stop it. Returns false if there is no such
    // direction, because the body hardly approaches the surface.
    bool GetStopDirection(const GmVec3& velocity, GmVec3* dir) const
    {
        *dir = Contact.Normal;
        const float friction = Class == EClass::Roof ? Tuning.ImpulseFriction : 0;
        if (!(friction > 0)) return true;
        *dir = ComputeContactStop(velocity, Contact.Normal, friction);
        return dir->Normalize() && Dot(*dir, velocity) < 0;
    }

    void Bounce(bool isHard)
    {
        const GmVec3& point = Contact.PointB;
        // Uses the car's own velocity at the point, so the surface counts as standing still.
        const GmVec3 velocity = Contact.RelativeVelocity = Car.Body->GetLocalPointVelocity(point);
        GmVec3 dir;
        if (!(Dot(velocity, Contact.Normal) < 0) || !GetStopDirection(velocity, &dir)) return;
        const float restitution = Class == EClass::WheelOnGround  ? Tuning.ImpulseGroundWheelRestCoef
                                  : Class == EClass::BodyOnGround ? Tuning.ImpulseGroundBodyRestCoef
                                                                  : Tuning.ImpulseRestCoef;
        GmVec3 impulse = ComputeContactImpulse(Car.MassProps, restitution, velocity, dir,
                                               point - Car.MassProps.CenterOfMass, Tuning.ImpulseRotationCoef);
        if (!isHard) {
            const float fall = -Car.Body->GetLocalLinearVelocity().y;
            // Weakens the impulse by a share of its upward part but keeps its direction. With a
            // size of 10, a y of 8, a coefficient of 0.5 and full adherence, 4 is taken off and
            // the impulse is scaled by 0.6. If nothing is left, there is no impulse.
            const float softened =
                EvaluateAtSpeed(Tuning.ImpulseDamperReduceCoef_FromLocalVelY, fall) * impulse.y * Car.Adherence;
            if (softened > 0) {
                const float size = Length(impulse);
                if (size - softened <= 1e-5f) return;
                impulse *= (size - softened) / size;
            }
        }
        Car.ApplyImpulse(impulse, point, Wheel ? 0 : 1);
    }
};

} // namespace

void OnBodyContact07(CSceneVehicleCarPhy& car, s64 nowNs, SHmsCollContactInfo& contact, SCarPhyWheel* wheel)
{
    contact.Accept = false;
    // Building the answer classifies the contact and may change it, so the record and all later
    // steps see the new normal and push.
    SContact07 answer = { car, nowNs, contact, wheel };
    car.RecordContact(contact, wheel, true);
    if (wheel) answer.TouchWheel();
    if (answer.Class == EClass::Wall || answer.Class == EClass::Roof) answer.HitWall();
    car.NoteContact(contact, wheel);
    if (answer.Class == EClass::Roof && contact.Normal.y < -0.7f) {
        car.CeilingContact = true;
        car.CeilingNormalSum += contact.Normal;
    }
    // PushDamper runs first, as its result tells Bounce whether the damper may soften the impulse.
    answer.Bounce(answer.PushDamper());
}

// Applies small bumps of the ground, which are computed from the places of the wheels, so that every machine of a game
// has the same ones.
void CCarStep07::ApplyMaterialBumps07()
{
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        const CPlugVehicleMaterial* const material = Car.PhyModel->GetMaterial(wheel.SurfaceMaterial);
        // The lower limit of the cell size also keeps the division below from blowing up.
        if (!wheel.HasContact || !material || !(material->M7_BumpCellSize >= 1e-5f)) continue;
        const auto cell = [&](float x) {
            // Converting a float outside the range of s32 is undefined, and the upper limit is the
            // largest float below 2^31.
            return s32(ClampReal(x / material->M7_BumpCellSize, -2147483648.f, 2147483520.f));
        };
        const GmVec3 place = Car.PointToWorld(wheel.ModelWheel->Center);
        // The wheel's index gives wheels in the same cell different bumps. The sum is unsigned so
        // that it wraps instead of overflowing.
        const s32 key[] = { cell(place.x), s32(u32(cell(place.y)) + u32(Car.IndexOf(&wheel))), cell(place.z) };
        const u32 hash = MurmurHash2(key, sizeof key, 0);
        // The low 16 bits give a share from 0 to just below 1: 16384 gives a quarter of the
        // maximum. Heights below the minimum make no bump.
        const float height = float(hash % 65536) / 65536 * material->M7_BumpReplacementMax;
        if (height < material->M7_BumpReplacementMin) continue;
        const float share = ClampReal(material->M7_BumpReplacementSpeedCoef * Velocity.z, 0, 1);
        const GmVec3& point = wheel.ModelWheel->GroundPoint;
        SHmsCollContactInfo bump = { .OtherSurfaceId = wheel.SurfaceMaterial,
                                     .Normal = { 0, 1, 0 },
                                     .PointA = point,
                                     .PointB = point,
                                     .RelativeVelocity = {},
                                     .PushOut = { 0, height * share, 0 } };
        // Recorded here as an unfiltered contact, because OnBodyContact07 only records the
        // filtered one.
        Car.RecordContact(bump, &wheel, false);
        OnBodyContact07(Car, NowNs, bump, &wheel);
    }
}
