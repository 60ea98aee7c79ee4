// How a boat sails, in the steps of the simulation and in the frames between them.
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "hms/item.h"
#include "motion/frame.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"
#include "plug/geometry/solid.h"
#include "plug/shading/shader_apply.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/scene.h"
#include "scene/vehicles/boats/angles.h"
#include "scene/vehicles/boats/toy_boat.h"

// Gathers the sails, the manoeuvre and the speed factor for the formulas of one step. The rig
// holds bare pointers to the sails, so it is meant for use at once. Step asks for it twice,
// because the head sail change advances in between.
SBoatRig CSceneToyBoat::GetRig() const
{
    SBoatRig rig{ m_MainSail.Get(), m_HeadSailChange.HeadSail.Get(), m_HeadSailChange.GetManoeuvre() };
    // The factors are multiplied, so one that is 1 changes nothing. With 1.1 for the level, 0.9
    // for a spinnaker and 1 for the rest, the result is 0.99.
    rig.GamePlaySpeedFactor = GamePlayCoef_BSGeneral * GamePlayCoef_BSLevel * GamePlayCoef_BSCatchBack *
                              (IsSpinnakerUp() ? GamePlayCoef_BSSpi : GamePlayCoef_BSNoSpi);
    // A manoeuvre whose own coefficient is exactly 1 does not bring in the manoeuvre factor.
    if (rig.Manoeuvre && rig.Manoeuvre->SlowDownCoef != 1) rig.GamePlaySpeedFactor *= GamePlayCoef_BSManoeuvre;
    return rig;
}

void CSceneToyBoat::UpdateWeather(const GmVec3& place)
{
    const auto* meteo = static_cast<const CMotionManagerMeteo*>(
        Scene ? Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>) : nullptr);
    // Outside a scene, or in a scene without weather, the boat keeps the weather that it had last.
    if (!meteo) return;
    // The boat hands over its own wind shadow so that the manager can leave it out. Otherwise the
    // boat would take the wind from itself.
    const auto wind = meteo->GetWindAt({ place.x, place.z }, WindShadow.Get());
    const auto stream = meteo->GetStreamAt({ place.x, place.z });
    // The boat counts angles differently from the fields. A wind direction of 0.5 becomes -0.5,
    // and a stream direction of pi / 2 becomes pi - pi / 2, which is pi / 2 again. FillRecord
    // unpacks the four values in this order.
    m_Motion.Weather = { wind.Intensity, Wrap(-wind.Direction), stream.Intensity, Wrap(kPi - stream.Direction) };
}

// Passes on the heading and the speed that the motion holds at this moment. In Step these are
// still the results of the step before. In a replay they come from the record, so UpdateFrame
// calls this after ShowRecord.
void CSceneToyBoat::UpdateOwnWindShadow()
{
    if (!WindShadow) return;
    WindShadow->HasSecondSegment = IsSpinnakerUp();
    WindShadow->BoatHeading = m_Motion.Heading;
    WindShadow->BoatVelocity = m_Motion.Speed;
}

GmIso4 CSceneToyBoat::Step(const GmIso4& location, float dt)
{
    // A place from ApplyControlMessage replaces the caller's place once. The exchange empties the
    // member, so the next step starts from the caller's place again.
    GmIso4 boat = m_ReceivedLocation ? *std::exchange(m_ReceivedLocation, {}) : location;
    // Written as a negation so that a dt of NaN is refused as well as zero and negative ones. The
    // boat then stays where it is, and the record does not change.
    if (!IsPrepared() || !(dt > 0)) return boat;
    // From here on the simulation owns the boat. Dropping the replay share makes the frames
    // interpolate by the clock again, between the state of the last step and the one that
    // FillRecord stores below.
    m_IsSimulated = true;
    m_ReplayShare = {};
    m_Previous = m_Current;
    UpdateOwnWindShadow();
    UpdateWeather(boat.Transl);
    m_Motion.UpdateWindsAndAverages(dt);
    m_Motion.MoveTiller(*Params, TillerTargetAngle, dt);

    const CBoatSailState* const headSail = m_HeadSailChange.HeadSail.Get();
    // The main sail's optimal curves depend on the head sail beside it. Without a head sail, the
    // id is empty.
    if (m_MainSail) m_MainSail->OptimalCurveSetId = headSail && headSail->Sail ? headSail->Sail->SailId : CMwId();
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) sail->UpdateTrim(m_Motion.Wind, m_Motion.Heel, dt);

    m_Motion.Float(*Params, m_Hull, m_Sea.Get(), boat, dt);
    m_Motion.HeelAndLuff(*Params, GetRig(), bool(m_Sea), boat, dt);
    // The older physics takes the optimal angles from here, so they must be set before Sail uses
    // the rig.
    if (!Params->IsNewSailPhysics) SetLegacyOptimalSailAngles(SailStates, headSail, m_Motion.Wind);
    m_HeadSailChange.Advance(dt);
    m_Motion.Sail(*Params, GetRig(), m_Hull, boat, dt);
    m_Sounds.UpdateSailing(m_Motion, m_MainSail.Get(), m_HeadSailChange.HeadSail.Get());
    // Rounding in repeated rotations would slowly skew and stretch the axes, since the result of
    // this step is the input of the next.
    boat.Orthonormalize();
    // This check comes before FillRecord, so that invalid numbers reach neither the record nor the
    // caller. The boat starts afresh at the place that the caller gave.
    if (!m_Motion.IsValid(boat)) { // extreme parameters have led to invalid numbers
        ResetSailing();
        boat = location;
    }
    FillRecord(boat);
    return boat;
}

void CSceneToyBoat::FillRecord(const GmIso4& location)
{
    const auto& [windSpeed, windDirection, streamSpeed, streamDirection] = m_Motion.Weather;
    m_Current.Location = location;
    m_Current.Speed = m_Motion.Speed;
    m_Current.WindSpeed = windSpeed;
    m_Current.WindDirection = windDirection;
    m_Current.StreamSpeed = streamSpeed;
    m_Current.StreamDirection = streamDirection;
    // The slots have fixed meanings: 0 is the main sail, 1 the head sail, 2 the second head sail
    // during a change. ShowRecord relies on this order. The array needs an entry for each slot of
    // the record.
    const CBoatSailState* const sails[] = { m_MainSail.Get(), m_HeadSailChange.HeadSail.Get(),
                                            m_HeadSailChange.GetSecondHeadSail() };
    for (size_t i = 0; i < m_Current.Sails.size(); ++i)
        m_Current.Sails[i] = sails[i]
                                 ? SBoatSailRecord{ sails[i]->GetType(),     sails[i]->SailState, sails[i]->SheetSound,
                                                    sails[i]->SailStateCoef, sails[i]->SailAngle, sails[i]->BoomAngle }
                                 : SBoatSailRecord();
    // Slot 0 keeps this type even if the boat has no main sail. In slot 1, ShowRecord takes the
    // same type as a sign that no head sail is up.
    m_Current.Sails[0].Type = EBoatSailType::MainSail;
}

// Pushes the boat away from what it touches. If another CSceneToyBoat is touched, that boat is pushed the other way.
void CSceneToyBoat::OnContact(const SBoatContact& contact)
{
    if (!IsPrepared()) return;
    auto* const boat = dynamic_cast<CSceneToyBoat*>(contact.Other);
    const CFastString* const name = contact.Other ? contact.Other->Id.GetName() : nullptr;
    const auto isNamed = [name](std::string_view start) {
        return name && EqualsNoCase(std::string_view(*name).substr(0, start.size()), start);
    };
    // Objects with these name prefixes count as boats for the direction of the push and for the
    // sound. They have no motion here, so their velocity is taken as zero and they are not pushed
    // back.
    const bool isBoat = boat || isNamed("Course_") || isNamed("Traffic_");
    const GmIso4& here = m_Current.Location;
    const float speedBefore = m_Motion.Speed;
    // Boats are pushed apart along the line between their centres. For other things the contact
    // normal is turned into the world, without the translation, as it is a direction.
    GmVec3 away = isBoat ? here.Transl - contact.OtherLocation.Transl
                         : GmVec3(contact.NormalInOther).MultMat3(contact.OtherLocation);
    // The push is horizontal, because the water decides the height of the boat.
    away.y = 0;
    // Two boats at the same place give no direction to push in. Nothing is pushed then.
    if (away.Normalize()) {
        const GmVec3 point = GmVec3(contact.PointInOther).MultIso4(contact.OtherLocation);
        const GmVec3 otherVelocity = boat ? boat->m_Motion.GetVelocity(contact.OtherLocation) : GmVec3();
        // This is positive while the two come closer. If the boat sails at 5 m/s straight at a
        // fixed rock, its velocity along away is -5, and the approach is 0 - (-5) = 5.
        const float approach = Dot(away, otherVelocity - m_Motion.GetVelocity(here));
        const GmVec3 impulse = away * (approach * CBoatMotion::s_Contacts.RelSpeedMult);
        const GmVec3 way = away * CBoatMotion::s_Contacts.ReplacementStep;
        if (approach > 0) m_Motion.Push(here, impulse, point);
        if (approach > 0 && boat) boat->m_Motion.Push(contact.OtherLocation, -impulse, point);
        // This happens even if the two no longer come closer, so that boats which overlap at rest
        // still get apart.
        m_Motion.MoveAwayInNextStep(way);
        if (boat) boat->m_Motion.MoveAwayInNextStep(-way);
    }
    // The sound depends on the loss or gain of speed, so a boat that merely leans against
    // something stays quiet.
    if (std::fabs(m_Motion.Speed - speedBefore) > Params->CollisionSoundBoatSpeedDeltaThreshold)
        m_Sounds.PlayCollision(isBoat, contact.SurfaceId);
}

// Returns where the shown frame lies between m_Previous (0) and m_Current (1).
float CSceneToyBoat::GetInterpolationShare() const
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    // A recording has its own share. Without the core there is no clock, and the frame shows
    // m_Previous.
    if (m_ReplayShare || !core) return m_ReplayShare.value_or(0);
    const u32 period = core->GetRatePeriodOfBuffer(kMomentPhysicsMotion);
    // Takes the part of the current physics period that has passed: with a period of 10 ms and a
    // time of 1234 ms, the share is 4 / 10 = 0.4.
    return float(core->GetComputerTime() % period) / float(period);
}

void CSceneToyBoat::ShowRecord(const SBoatRecord& record)
{
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) {
        const bool isMain = sail == m_MainSail;
        // The main sail is recognised by identity and uses slot 0. The others are looked up by
        // type from slot 1 on, and a sail that is not in the record gets a default one.
        const auto shown = isMain ? record.Sails.begin()
                                  : std::ranges::find(record.Sails.begin() + 1, record.Sails.end(), sail->GetType(),
                                                      &SBoatSailRecord::Type);
        const SBoatSailRecord as = shown == record.Sails.end() ? SBoatSailRecord() : *shown;
        sail->ShownSailAngle = as.Angle;
        sail->ShownBoomAngle = as.BoomAngle;
        // In a simulation, Step computes the sail states. Writing interpolated values back would
        // disturb the next step, so just the shown angles are set.
        if (m_IsSimulated) continue;
        sail->SailState = as.State;
        sail->SheetSound = CBoatSailState::ESheetSound(as.SheetSound);
        sail->SailStateCoef = as.StateCoef;
    }
    if (m_IsSimulated) return;
    // A running change of the head sail is left alone, or the record would swap the sail in the
    // middle of it.
    if (const EBoatSailType head = record.Sails[1].Type; m_ReplayShare && !m_HeadSailChange.IsRunning())
        m_HeadSailChange.HeadSail = head == EBoatSailType::MainSail ? nullptr : FindSailState(head);
    m_Motion.Speed = record.Speed;
    m_Motion.Weather = { record.WindSpeed, record.WindDirection, record.StreamSpeed, record.StreamDirection };
}

void CSceneToyBoat::UpdateNow()
{
    const u32 now = MwGetTime(EMwClock::Game);
    // The signed difference stays right when the clock wraps round. A clock that has gone back
    // gives a negative step, which counts as no time.
    const s32 step = s32(now - std::exchange(m_LastFrameTime, now));
    UpdateFrame(float(std::max(step, 0)) / 1000);
}

void CSceneToyBoat::UpdateFrame(float dt)
{
    if (!IsPrepared()) return;
    if (!m_Sea && Scene) m_Sea = CSceneToySea::FindIn(*Scene); // the sea may join the scene later
    const SBoatRecord shown = SBoatRecord::Interpolate(m_Previous, m_Current, GetInterpolationShare());
    ShowRecord(shown);
    // In a simulation, Step has already done all this, and a second call of Advance would run the
    // sail change too fast. The heading and the values from ShowRecord must be set before the
    // winds are computed from them.
    if (!m_IsSimulated) {
        m_Motion.Heading = CBoatMotion::GetHeading(shown.Location);
        m_Motion.UpdateWindsAndAverages(dt);
        UpdateOwnWindShadow();
        m_HeadSailChange.Advance(dt);
        if (m_ReplayShare && IsInScene) SetLocation(shown.Location);
    }
    // All trees are hidden before the first sail is updated. In a single loop, hiding a later sail
    // could undo what an earlier one has just shown.
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) sail->HideTrees();
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) sail->Update(m_Motion.Wind, dt, false);
    m_Sounds.UpdateManoeuvre(m_HeadSailChange, m_MainSail.Get());
    if (const CBoatTeamDesc* team = Params->TeamDesc.Get()) {
        m_Crew.Follow(*team, m_Motion, m_HeadSailChange, m_MainSail.Get());
        m_Crew.Update(*team, dt);
    }
}

void CSceneToyBoat::AddWindIndicator()
{
    const CMwNodRef<CPlugSolid> solid = CPlugSolid::CreateFromModel(WindIndicatorModel.Get());
    m_WindIndicatorShader = new CPlugShaderApply;
    m_WindIndicatorShader->Colors.Lighting.NormalizeNs = true; // because the indicator is scaled
    // All trees share one shader, so that one call of SetGlobalColor colours the whole indicator.
    for (CPlugTree* tree : solid->GetTree()->GetHierarchy()) tree->Shader = m_WindIndicatorShader.Get();
    m_WindIndicator = new CSceneMobil;
    m_WindIndicator->SetSolid(solid.Get());
    m_WindIndicator->Item->SetRecvShadowGroups(0);
    m_WindIndicator->IsSavedWithScene = false;
    Scene->AddObject(*m_WindIndicator);
}

void CSceneToyBoat::RemoveWindIndicator()
{
    if (m_WindIndicator) m_WindIndicator->RemoveFromScene();
    m_WindIndicator = nullptr;
}

// Returns the colour that tells the crew how to steer: green at the angle to the wind at which the boat gets ahead
// best, red if the boat is too close to the wind, and blue if it is too far from it. With the wind from behind, and a
// head sail that is made for upwind courses, the colour is blue in both cases.
static GmColor GetWindIndicatorColor(const CBoatMotion& now, const CBoatSailState* headSail)
{
    if (!headSail || !headSail->Sail) return { 0, 0, 1 };
    const CBoatSail& sail = *headSail->Sail;
    const bool isForDownwind = IsSpinnaker(sail.SailType) || sail.SailType == EBoatSailType::Code0;
    const bool aimsUpwind = now.IsUpwind() && !isForDownwind;
    const float best = aimsUpwind ? sail.GetBestUpwindAngle(now.Wind.Tws, now.IsOnStarboardTack())
                                  : sail.GetBestDownwindAngle(now.Wind.Tws, now.IsOnStarboardTack());
    // Positive degrees mean that the boat is closer to the wind than the best angle. The signs of
    // both angles are dropped, so the tacks are treated alike.
    const float degrees = (std::fabs(Wrap(best)) - std::fabs(now.Wind.Twa)) * 180 / kPi;
    // Green fades out over 10 degrees, and the other colour is full from 5 degrees on. At 42.5
    // degrees with a best angle of 45, green is 0.75 and red is 0.5.
    const float green = std::max(1 - std::fabs(degrees) / 10, 0.f), other = std::min(std::fabs(degrees) / 5, 1.f);
    if (degrees > 0 && (aimsUpwind || isForDownwind)) return { other, green, 0 };
    return { 0, green, other };
}

// Places the indicator where the wind comes from, on an ellipse around the boat.
void CSceneToyBoat::UpdateWindIndicator()
{
    if (!WindIndicatorVisible || !WindIndicatorModel || !WindIndicatorModel->GetTree() || !IsPrepared())
        return RemoveWindIndicator();
    // The indicator was built from a copy of its model, so a new model needs a new indicator.
    if (m_WindIndicator && m_WindIndicator->GetSolid()->Model != WindIndicatorModel) RemoveWindIndicator();
    if (!m_WindIndicator) AddWindIndicator();
    constexpr float kModelledDistance = 18.02f;
    const GmVec3& distance = Params->WindIndicatorDistance;
    const float toWind = -m_Motion.Wind.Twa;
    // The size follows from the two half axes and not from the angle, so it stays the same on the
    // way round the boat. Half axes of 18.02 each give a scale of about 1.41.
    GmIso4 place{ GmMat3().RotateY(toWind).Scale(std::hypot(distance.x, distance.z) / kModelledDistance),
                  { std::sin(toWind) * distance.x, distance.y, std::cos(toWind) * distance.z } };
    // Just the heading and the place of the boat are applied, so that the indicator does not heel
    // or pitch with it.
    place.MultLeft({ GmMat3().RotateY(-m_Motion.Heading), GetLocation().Transl });
    m_WindIndicator->SetLocation(place);
    const GmColor color = GetWindIndicatorColor(m_Motion, m_HeadSailChange.HeadSail.Get());
    m_WindIndicatorShader->SetGlobalColor(color, 1, true, true);
}

bool CSceneToyBoat::ReadState(const SSample& sample, const SSample* next, u64 nowNs, u32 format)
{
    // Reads into copies, so that a damaged sample leaves the shown state as it was.
    SBoatRecord previous = m_Previous, current = m_Current;
    if (!previous.Read(sample.Buffer, format) || (next && !current.Read(next->Buffer, format))) return false;
    m_Previous = previous;
    m_Current = next ? current : previous;
    const double since = double(nowNs) / 1e6 - sample.Time;
    // The check of the times prevents a division by zero and a negative span. For samples at 1000
    // and 1040 ms, a time of 1010 ms gives 10 / 40 = 0.25. Times outside the span are clamped to
    // its ends.
    m_ReplayShare = next && next->Time > sample.Time ? ClampReal(float(since / (next->Time - sample.Time)), 0, 1) : 0;
    m_IsSimulated = false;
    return true;
}

// Reads the message into a temporary object and drops it, so the boat does not change.
bool CSceneToyBoat::ConsumeSample(const SSample& message, u32) { return SBoatControlMessage().Read(message.Buffer); }

bool CSceneToyBoat::ApplyControlMessage(const SSample& message)
{
    SBoatControlMessage control;
    if (!control.Read(message.Buffer)) return false;
    // The message itself is sound, so the result is true although the boat cannot use it now.
    if (!IsInScene || !IsPrepared()) return true;
    // Compares with the target of a running change, so that repeated messages do not request the
    // same sail again.
    if (control.HeadSail != m_HeadSailChange.GetTargetType()) RequestSail(control.HeadSail);
    m_Motion.Speed = control.Speed;
    // Sets the tiller and its target together. Otherwise the next step would move the tiller back
    // towards the old target.
    m_Motion.Tiller = TillerTargetAngle = control.Tiller;
    m_Motion.Heel = control.Heel;
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) {
        sail->AutoTrim = control.AutoTrim;
        sail->SailToWind = control.SailToWind;
        if (!control.AutoTrim && !control.SailToWind) sail->SetSheet(m_Motion.IsOnStarboardTack(), control.Sheet);
    }
    // The message has one sheet angle, which suits the head sail. The main sail gets the same
    // deviation from its own optimum: a head sail target of 0.5 with optima of 0.4 and 0.3 gives
    // the main sail 0.5 - 0.4 + 0.3 = 0.4, within its limit.
    const CBoatSailState* const headSail = m_HeadSailChange.HeadSail.Get();
    if (!control.AutoTrim && !control.SailToWind && headSail && m_MainSail && m_MainSail->Sail) {
        const float limit = m_MainSail->Sail->GetSheetAngleMaxIgnoringHeel();
        m_MainSail->SheetTarget = ClampReal(headSail->SheetTarget - headSail->GetOptimalSailAngle(m_Motion.Wind) +
                                                m_MainSail->GetOptimalSailAngle(m_Motion.Wind),
                                            -limit, limit);
    }

    // The boat has moved on since the message was sent. Computes where it is now.
    const float age = float(std::max(s32(MwGetTime(EMwClock::Computer) - message.Time), 0)) / 1000;
    const float heading = CBoatMotion::GetHeading(control.Location);
    // At 5 m/s on a straight course, a message that is 250 ms old puts the boat 1.25 m further on.
    // The stream adds its own share.
    const auto turn = CBoatMotion::ComputeTurn(age, control.Speed, CBoatMotion::GetTurnRadius(*Params, control.Tiller),
                                               heading, m_Motion.Weather.StreamDirection, m_Motion.Weather.StreamSpeed);
    // The up axis comes from the current location, so the heel and pitch that the boat shows do
    // not jump. The next Step takes this place over.
    m_ReceivedLocation = { GmMat3().SetFromUpDir(m_Current.Location.GetAxisY(),
                                                 { -std::sin(heading), 0, std::cos(heading) }),
                           control.Location.Transl + GmVec3{ turn.Movement.x, 0, turn.Movement.y } };
    return true;
}
