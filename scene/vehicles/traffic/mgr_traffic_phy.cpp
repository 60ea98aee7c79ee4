/*
 * Moves traffic cars along their lanes and gives a car full physics once something has hit it.
 * Init comes first, then VehiclePhyModel is set, then Setup fits the lanes and fills them with
 * cars. While a car slides, Step moves its pose and its collision box, and a contact on that box
 * merely sets IsHit. The next Step trades the box for a physics car, which rolls or brakes until
 * BrakeOrPark turns it back into a box. A car therefore holds a box item or a CarPhy, but not
 * both.
 */
#include "scene/vehicles/traffic/mgr_traffic_phy.h"

#include "core/gm/gm_random.h"
#include "hms/physics/dyna_zone.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"

#include <algorithm>

// clang-format off
#define WHEEL(name, index) \
    ROW(name, EMwParam::Vec3, .Offset = offsetof(Self, m_Probes.Wheels) + index * sizeof(GmVec3))

// Each WHEEL row points at one entry of m_Probes.Wheels: index 2 lies 2 * sizeof(GmVec3) past the
// start. The order of the wheels must stay, because GetWheelbase takes entry 0 as a front wheel
// and entry 2 as a back wheel.
MW_CLASS_TABLE(CSceneMgrTrafficPhy) = {
    .ClassId = 0x0A08C000,
    .Factory = MwNew<CSceneMgrTrafficPhy>,
    .Members = {
        ACTION(PhysicallizeAll),
        ACTION(UnPhysicallizeAll),
        ACTION(ResetTraffic),
        ACTION(CheckPointWholeTrafficFlow),
        FIELD(PhysicallisationCollSurfScale),
        FIELD(VelMaxSqrTobeConsideredStatic),
        FIELD(MaxUnevenWithoutJump),
        FIELD(AirGravityCoef),
        WHEEL(Car_FrontLeftWheelRelativePos, 0),
        WHEEL(Car_FrontRightWheelRelativePos, 1),
        WHEEL(Car_BackLeftWheelRelativePos, 2),
        WHEEL(Car_BackRightWheelRelativePos, 3),
        FIELD_AS(VertiDownMaxHeight, m_Probes.Ray),
        NODE(TrafficGraph, CPlugTrafficGraph),
        NODE(VehiclePhyModel, CSceneVehicleCar),
        NODE(ShapedTrajectories, CPlugTrafficShapedTrajectory, .Access = kRead),
    },
};
// clang-format on

constexpr u32 kTrafficKind = 3;

// Brings a distance back onto a lane that starts over after length: 400.3 on a lane of 400 gives
// about 0.3, while exactly 400 stays 400, the end of the lane. A length of zero or NaN gives 0, so
// fmod gets no zero divisor.
static float Wrap(float distance, float length)
{
    return !(length > 0) ? 0 : distance <= length ? distance : std::fmod(distance, length);
}

GmVec3 STrafficElem::GetVelocity() const
{
    // A sliding car has no body, so its velocity is worked out from Speed along the z axis of its
    // pose.
    if (CarPhy && CarPhy->Body) return CarPhy->Body->LinearVelocity;
    return GmVec3{ 0, 0, Speed }.RotateByQuat(Pose.Rot);
}

void CSceneMgrTrafficPhy::Init(CSceneMgrVehiclePhy& vehicles, CHmsCollZone& zone, CPlugTrafficGraph* graph,
                               float mapSquareHeight)
{
    // The old cars must go while m_Vehicles and m_Zone still name the owners of their physics and
    // their items.
    RemoveAllElements();
    m_Vehicles = &vehicles;
    m_Zone.SetNod(&zone);
    TrafficGraph = graph;
    // The template has to be set again between Init and Setup, or Setup makes lanes without cars.
    VehiclePhyModel = nullptr;
    MaxUnevenWithoutJump = 0.75f * mapSquareHeight;
}

// Cars without an item keep sliding, since Step looks at Item before it writes to it.
void CSceneMgrTrafficPhy::OnZoneEnds(CMwNod*)
{
    for (const auto& elem : m_Elements) elem->Item = nullptr;
}

// Leaves existing cars alone, so a second call can put more cars on top of them. ResetTraffic
// empties the list first.
void CSceneMgrTrafficPhy::Setup()
{
    if (!m_Zone || !TrafficGraph) return;
    const auto trajectories = BuildTrajectories(*m_Zone, m_Probes, *TrafficGraph);
    ShapedTrajectories.assign(trajectories.begin(), trajectories.end());
    m_LaneBoxes.clear();
    for (const auto& trajectory : trajectories) {
        // A lane without a trajectory gets a box too, so that m_LaneBoxes and ShapedTrajectories
        // share their indices.
        GmBoxAligned& box = m_LaneBoxes.emplace_back();
        if (trajectory)
            for (const auto& point : trajectory->Points) box.AddBox({ point.Pose.Trans, {} });
    }
    if (!VehiclePhyModel || !VehiclePhyModel->PhyModel) return;
    const GmBoxAligned& box = VehiclePhyModel->PhyModel->CollisionVsBBox;
    m_BoxHalfDiag = box.HalfDiag * PhysicallisationCollSurfScale;
    const auto surface = std::make_shared<GmSurfAabb>();
    surface->Box = { box.Center, m_BoxHalfDiag };
    // Must be set before PopulateFlow, because AddItem gives a car no collision item while m_Box
    // is null.
    m_Box = surface;
    for (u32 lane = 0; lane < ShapedTrajectories.size(); ++lane) PopulateFlow(lane);
}

void CSceneMgrTrafficPhy::PopulateFlow(u32 lane)
{
    constexpr float kMaxCars = 1000; // the most cars on a lane, whatever the density
    if (!ShapedTrajectories[lane]) return;
    const CPlugTrafficFlowDescriptor& flow = *TrafficGraph->FlowDescriptors[lane];
    const float length = ShapedTrajectories[lane]->GetLength(), spacing = flow.MinVehiclesSpacing + GetWheelbase();
    if (!(spacing > 0) || !(flow.Density > 0) || !(length > 0)) return;
    // Taking off 0.5 before rounding drops the fraction of a car: a length of 400 with spacing 12
    // and density 0.5 has room for 16.67 cars, and 16.17 rounds to 16. The clamp also keeps a
    // negative value away from the unsigned count.
    const u32 count = u32(std::lround(ClampReal(length * flow.Density / spacing - 0.5f, 0, kMaxCars)));
    u32 seed = flow.InitialRandSeed;
    float place = -spacing / 2;
    for (u32 i = 1; i <= count; ++i) {
        STrafficElem& elem = AddElement(lane);
        elem.Speed = flow.Speed;
        // The lower bound keeps each car one spacing behind the last, and the upper bound grows
        // with i to hold the density. With spacing 10 and density 0.5, the first car lands between
        // 5 and 25. If it lands at 12, the second lands between 22 and 45.
        place = GmRandRealSeeded(&seed, place + spacing, float(i) * spacing / flow.Density + spacing / 2);
        elem.Distance = Wrap(flow.InitialOffset + place, length);
        elem.Pose = elem.PrevPose = ShapedTrajectories[lane]->GetLocationAt(elem.Distance, &elem.Cursor);
    }
}

// Runs the first draw of PopulateFlow backwards, so both must use the same seed and formula. With
// spacing 10, density 0.5 and a draw of 7, the first car was placed at 12. If it is now at 90, the
// offset becomes 78, and 78 + 12 puts it at 90 again.
void CSceneMgrTrafficPhy::CheckPointWholeTrafficFlow()
{
    if (!TrafficGraph) return;
    const auto& flows = TrafficGraph->FlowDescriptors;
    for (u32 lane = 0; lane < flows.size(); ++lane) {
        const auto first = std::ranges::find(m_Elements, lane, [](const auto& elem) { return elem->Trajectory; });
        if (first == m_Elements.end() || !flows[lane] || !(flows[lane]->Density > 0)) continue;
        CPlugTrafficFlowDescriptor& flow = *flows[lane];
        const float spacing = GetWheelbase() + flow.MinVehiclesSpacing;
        u32 seed = flow.InitialRandSeed;
        flow.InitialOffset = (*first)->Distance - (GmRandRealSeeded(&seed, 0, spacing / flow.Density) + spacing / 2);
    }
}

// The element lives on the heap, because its collision item keeps its address in UserData and in
// the callback, while m_Elements may move its entries as it grows.
STrafficElem& CSceneMgrTrafficPhy::AddElement(u32 trajectory)
{
    STrafficElem& elem = *m_Elements.emplace_back(std::make_unique<STrafficElem>());
    elem.Trajectory = trajectory;
    AddItem(elem);
    return elem;
}

void CSceneMgrTrafficPhy::RemoveAllElements()
{
    // The item goes before the element is freed, because the item's callback refers to the
    // element.
    for (const auto& elem : m_Elements) {
        Unphysicalise(*elem);
        RemoveItem(*elem);
    }
    m_Elements.clear();
}

void CSceneMgrTrafficPhy::AddItem(STrafficElem& elem)
{
    if (!m_Zone || !m_Box || elem.Item) return;
    elem.Item =
        m_Zone->AddItem(m_Box, kTrafficKind, &elem, EHmsCollCategory::Discrete, SHmsCollItem::TrafficSimple, {});
    elem.Item->ContactCallback = [this, &elem](u64, float, SHmsCollContactInfo& contact) { OnContact(elem, contact); };
}

void CSceneMgrTrafficPhy::RemoveItem(STrafficElem& elem)
{
    if (elem.Item && m_Zone) m_Zone->RemoveItem(elem.Item);
    elem.Item = nullptr;
}

// Notes in IsHit that something has hit the car, so that the next step gives it physics. Cars that touch while they
// drive at nearly the same velocity both stay on their way.
void CSceneMgrTrafficPhy::OnContact(STrafficElem& elem, const SHmsCollContactInfo& contact) const
{
    const SHmsCollItem* const other = contact.OtherLeaf ? contact.OtherLeaf->Item : nullptr;
    if (!VehiclePhyModel || !VehiclePhyModel->PhyModel || !other || elem.IsHit) return;
    GmVec3 velocity;
    // A body may spin as well as travel, so its velocity is taken at the point of contact.
    if (other->DynaItem)
        velocity = other->DynaItem->GetPointVelocity(GmVec3(contact.PointB).MultIso4(elem.Item->Location));
    else if (other->GetKind() == kTrafficKind)
        velocity = static_cast<const STrafficElem*>(other->UserData)->GetVelocity();
    const CPlugVehiclePhyModel& model = *VehiclePhyModel->PhyModel;
    const float least = other->GetGroup() == SHmsCollItem::Actor ? model.PlayerAgstTrafficMinRelVelToPhysicallize
                                                                 : model.TrafficAgstTrafficMinRelVelToPhysicallize;
    const GmVec3 own = elem.GetVelocity();
    // All terms are squared speeds. At 50 against 45 in the same direction, the difference gives
    // 25, so only a model limit of 5 or less makes it a hit. At 20 against 30 head-on, 2500
    // exceeds 400, a hit whatever the limit. If either one stands still, the least term is 0 and
    // any touch counts.
    elem.IsHit =
        SquaredLength(velocity - own) >= std::min({ SquaredLength(velocity), SquaredLength(own), least * least });
}

void CSceneMgrTrafficPhy::Physicalise(STrafficElem& elem)
{
    if (!m_Vehicles || !VehiclePhyModel || !VehiclePhyModel->PhyModel || elem.CarPhy) return;
    elem.Inputs = {};
    elem.CarPhy = m_Vehicles->CreateCar(*VehiclePhyModel->PhyModel, elem.Inputs, nullptr, nullptr);
    if (!elem.CarPhy) return;
    // Comes after the check of CarPhy, so that a car whose physics could not be created keeps its
    // box.
    RemoveItem(elem);
    CSceneVehicleCarPhy& car = *elem.CarPhy;
    car.Reset();
    const GmIso4 place = GmIso4().SetFromTransQuat(elem.Pose);
    if (car.Body) {
        car.Body->SetLocation(place);
        // Speed runs along the car's own z axis, so the body is turned to its place first.
        car.Body->SetLocalLinearVelocity({ 0, 0, elem.Speed });
    }
    if (car.CollItem) {
        car.CollItem->SetGroup(SHmsCollItem::TrafficFull);
        car.CollItem->Location = car.CollItem->PrevLocation = place;
    }
    // Turns the wheels to where the sliding car had rolled them: a distance of 3 on a radius of
    // 0.5 is an angle of 6 radians.
    for (SCarPhyWheel& wheel : car.Wheels)
        if (wheel.ModelWheel && wheel.ModelWheel->Radius > 0)
            wheel.RotationAngle = elem.RolledDistance / wheel.ModelWheel->Radius;
    car.IsFrozen = false;
    // Starts a fresh measurement for BrakeOrPark at the place where the physics begins.
    elem.MeasuredFrom = elem.Pose.Trans;
    elem.MeasuredTime = 0;
}

void CSceneMgrTrafficPhy::Unphysicalise(STrafficElem& elem)
{
    if (m_Vehicles) m_Vehicles->DestroyCar(elem.CarPhy);
    elem.CarPhy = nullptr;
}

void CSceneMgrTrafficPhy::PhysicallizeAll()
{
    for (const auto& elem : m_Elements) {
        Physicalise(*elem);
        // Nothing sets this back to true for an existing car. Traffic returns to the lanes with
        // new cars, as in ResetTraffic.
        elem->FollowsLane = false;
    }
}

// Parks the cars where they are, even on a lane, without the checks that BrakeOrPark makes.
void CSceneMgrTrafficPhy::UnPhysicallizeAll()
{
    for (const auto& elem : m_Elements)
        if (elem->IsPhysical()) Park(*elem);
}

void CSceneMgrTrafficPhy::ResetTraffic()
{
    RemoveAllElements();
    Setup();
}

void CSceneMgrTrafficPhy::Step(float dt)
{
    for (const auto& elem : m_Elements) {
        if (elem->IsPhysical()) {
            BrakeOrPark(*elem, dt);
            continue;
        }
        // The exchange clears the flag, so that one hit is answered once.
        if (std::exchange(elem->IsHit, false)) {
            Physicalise(*elem);
            elem->FollowsLane = false;
        } else if (elem->FollowsLane)
            Advance(*elem, dt);
        // Parked cars need this too, because AddItem makes the item without passing on the pose.
        if (elem->Item) elem->Item->Location = elem->Item->PrevLocation = GmIso4().SetFromTransQuat(elem->Pose);
    }
}

void CSceneMgrTrafficPhy::Advance(STrafficElem& elem, float dt) const
{
    const CPlugTrafficShapedTrajectory* const lane =
        elem.Trajectory < ShapedTrajectories.size() ? ShapedTrajectories[elem.Trajectory].Get() : nullptr;
    if (!lane) return;
    // The old distance is kept to notice the jump below, where the new distance is the smaller
    // one.
    const float before = std::exchange(elem.Distance, Wrap(elem.Distance + dt * elem.Speed, lane->GetLength()));
    elem.PrevRolledDistance = elem.RolledDistance;
    elem.PrevPose = elem.Pose;
    // Not wrapped like Distance, so the wheels turn on evenly when the car starts its lane again.
    elem.RolledDistance += elem.Speed * dt;
    elem.Pose = lane->GetLocationAt(elem.Distance, &elem.Cursor);
    // At the end of the lane, the car jumps back to the beginning. PrevPose jumps, too, so that no frame shows the car
    // between the two places.
    if (elem.Distance < before && !lane->Closed) elem.PrevPose = elem.Pose;
}

// Lets a car that was hit brake, and parks it once it stands away from all lanes. The speed of the car is measured by
// the distance that it covers, because the velocity of a body that stands still trembles.
void CSceneMgrTrafficPhy::BrakeOrPark(STrafficElem& elem, float dt)
{
    constexpr float kMeasured = 0.5f;
    const SHmsDynaItem* const body = elem.CarPhy->Body;
    if (!body) return;
    const bool isRolling = body->GetLocalLinearVelocity().z > 0;
    // A hit car only brakes if its model is Model07. Otherwise, it rolls until it stands.
    const bool mayBrake = elem.CarPhy->Tuning->GameplayModel == EVehicleGameplayModel::Model07;
    elem.Inputs.Brake = isRolling && mayBrake ? 1 : 0;
    elem.MeasuredTime += dt;
    if (elem.MeasuredTime < kMeasured) return;
    const GmVec3& place = body->Location.Transl;
    // With steps of 0.01 s, this is reached about every 50 steps. A car that moved 0.004 in 0.5 s
    // has a speed of 0.008, which counts as standing under the default limit of 0.01.
    const float speed = Length(place - elem.MeasuredFrom) / elem.MeasuredTime;
    const bool isSlowing = speed < elem.Speed, isStanding = speed < VelMaxSqrTobeConsideredStatic;
    elem.MeasuredFrom = place;
    elem.MeasuredTime = 0;
    elem.Speed = isStanding ? 0 : speed;
    // Both conditions hold only in the measurement in which the car comes to a stop. Afterwards
    // Speed is 0 and no speed is lower, so a car that stopped on a lane keeps its physics until it
    // has moved again. Nothing may use CarPhy after Park.
    if (isStanding && isSlowing && IsClearOfTrajectories(place)) Park(elem);
}

// Needs a car with physics. The pose is read from the body before Unphysicalise destroys it, and
// AddItem then makes a new box, so the parked car can be hit again.
void CSceneMgrTrafficPhy::Park(STrafficElem& elem)
{
    if (const SHmsDynaItem* body = elem.CarPhy->Body)
        elem.Pose = elem.PrevPose = { body->Orientation, body->Location.Transl };
    Unphysicalise(elem);
    elem.Speed = 0;
    elem.FollowsLane = elem.IsHit = false;
    AddItem(elem);
}

// Tests points along each lane instead of the whole curve. The points lie so close together that
// on a straight lane, a position nearer than one box diagonal is always found.
bool CSceneMgrTrafficPhy::IsClearOfTrajectories(const GmVec3& position) const
{
    const float length = 2 * Length(m_BoxHalfDiag), clearance = length * 4 / 3;
    // With a diagonal of 3, the clearance is 4 and the step is 2 * sqrt(16 - 9), about 5.29. A
    // position 3 beside the lane is at most 2.65 along it from a point, and sqrt(9 + 7) is just
    // the clearance.
    const float step = 2 * std::sqrt(clearance * clearance - length * length);
    // A box without size gives a step of 0, with which the loop below would not advance.
    if (!(step > 0)) return true;
    const auto isNear = [&](const GmVec3& point) { return SquaredLength(point - position) < clearance * clearance; };
    for (size_t i = 0; i < ShapedTrajectories.size(); ++i) {
        const CPlugTrafficShapedTrajectory* const lane = ShapedTrajectories[i].Get();
        const GmBoxAligned around{ position, { clearance, clearance, clearance } };
        // Skips the walk along lanes whose bounds lie out of reach.
        if (!lane || m_LaneBoxes[i].IsEmpty() || !m_LaneBoxes[i].Intersects(around)) continue;
        u32 cursor = 0;
        const float end = lane->GetLength();
        for (float distance = 0; distance < end; distance += step)
            if (isNear(lane->GetLocationAt(distance, &cursor).Trans)) return false;
        // The loop stops short of the end, so the last point is tested on its own.
        if (isNear(lane->GetLocationAt(end, &cursor).Trans)) return false;
    }
    return true;
}
