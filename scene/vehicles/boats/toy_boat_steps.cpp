// How a boat sails, in the steps of the simulation and in the frames between them.
#include "core/commands/cmd_buffer_core.h"
#include "motion/frame.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"
#include "plug/geometry/solid.h"
#include "plug/shading/effects/particle_models.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/objects/link.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene.h"
#include "scene/vehicles/boats/toy_boat.h"
#include "scene/vehicles/boats/toy_stem.h"

static float Wrap(float angle) { return WrapRealToRange(angle, -kPi, kPi); }

SBoatRig CSceneToyBoat::GetRig() const
{
    SBoatRig rig{ m_MainSail.Get(), m_Manoeuvres.HeadSail.Get(), m_Manoeuvres.GetManoeuvre() };
    rig.Handicap = GamePlayCoef_BSGeneral * GamePlayCoef_BSLevel * GamePlayCoef_BSCatchBack *
                   (HasSpinnaker() ? GamePlayCoef_BSSpi : GamePlayCoef_BSNoSpi);
    if (rig.Manoeuvre) rig.Handicap *= GamePlayCoef_BSManoeuvre;
    return rig;
}

void CSceneToyBoat::UpdateWeather(const GmVec3& place)
{
    const auto* meteo = static_cast<const CMotionManagerMeteo*>(
        Scene ? Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>) : nullptr);
    if (!meteo) return;
    const auto wind = meteo->GetWindAt({ place.x, place.z }, WindShadow.Get());
    const auto stream = meteo->GetStreamAt({ place.x, place.z });
    m_Motion.Weather = { wind.Intensity, Wrap(-wind.Direction), stream.Intensity, Wrap(kPi - stream.Direction) };
}

void CSceneToyBoat::UpdateBlocker()
{
    if (!WindShadow) return;
    WindShadow->HasSecondSegment = HasSpinnaker();
    WindShadow->Heading = m_Motion.Heading;
    WindShadow->Velocity = m_Motion.Speed;
}

GmIso4 CSceneToyBoat::Step(const GmIso4& location, float dt)
{
    GmIso4 boat = m_NewLocation ? *std::exchange(m_NewLocation, {}) : location;
    if (!m_IsCreated || !(dt > 0)) return boat;
    m_IsStepped = true;
    m_Previous = m_Current;
    UpdateBlocker();
    UpdateWeather(boat.Transl);
    m_Motion.UpdateWinds(dt);
    m_Motion.MoveTiller(*Params, TillerTargetAngle, dt);

    const CBoatSailState* const headSail = m_Manoeuvres.HeadSail.Get();
    if (m_MainSail) m_MainSail->OptimalCurveSetId = headSail && headSail->Sail ? headSail->Sail->SailId : CMwId();
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) sail->UpdateTrim(m_Motion.Wind, m_Motion.Heel, dt);

    m_Motion.Float(*Params, m_Hull, m_Sea.Get(), boat, dt);
    m_Motion.Lean(*Params, GetRig(), bool(m_Sea), boat, dt);
    if (!Params->IsNewSailPhysics) SetLegacySailAngles(SailStates, headSail, m_Motion.Wind);
    m_Manoeuvres.Advance(dt);
    m_Motion.Sail(*Params, GetRig(), m_Hull, boat, dt);
    UpdateSounds();
    boat.Orthonormalize();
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
    const CBoatSailState* const sails[] = { m_MainSail.Get(), m_Manoeuvres.HeadSail.Get(),
                                            m_Manoeuvres.GetOtherSail() };
    for (size_t i = 0; i < m_Current.Sails.size(); ++i)
        m_Current.Sails[i] = sails[i]
                                 ? SBoatSailRecord{ sails[i]->GetType(),     sails[i]->SailState, sails[i]->SheetSound,
                                                    sails[i]->SailStateCoef, sails[i]->SailAngle, sails[i]->BoomAngle }
                                 : SBoatSailRecord();
    m_Current.Sails[0].Type = EBoatSailType::MainSail;
}

// Boats push each other apart; whatever else there is stays where it is.
void CSceneToyBoat::OnContact(const SBoatContact& contact)
{
    auto* const boat = dynamic_cast<CSceneToyBoat*>(contact.Other);
    const CFastString* const name = contact.Other ? contact.Other->Id.GetName() : nullptr;
    const auto isNamed = [name](std::string_view start) {
        return name && EqualsNoCase(std::string_view(*name).substr(0, start.size()), start);
    };
    const bool isBoat = boat || isNamed("Course_") || isNamed("Traffic_");
    const GmIso4& here = m_Current.Location;
    const float speedBefore = m_Motion.Speed;
    GmVec3 away =
        isBoat ? here.Transl - contact.OtherLocation.Transl : GmVec3(contact.Normal).MultMat3(contact.OtherLocation);
    away.y = 0;
    if (away.Normalize()) {
        const GmVec3 point = GmVec3(contact.Point).MultIso4(contact.OtherLocation);
        const GmVec3 otherVelocity = boat ? boat->m_Motion.GetVelocity(contact.OtherLocation) : GmVec3();
        const float approach = Dot(away, otherVelocity - m_Motion.GetVelocity(here));
        const GmVec3 impulse = away * (approach * CBoatMotion::s_Contacts.RelSpeedMult);
        const GmVec3 way = away * CBoatMotion::s_Contacts.ReplacementStep;
        if (approach > 0) m_Motion.Push(here, impulse, point);
        if (approach > 0 && boat) boat->m_Motion.Push(contact.OtherLocation, -impulse, point);
        m_Motion.MoveAway(way);
        if (boat) boat->m_Motion.MoveAway(-way);
    }
    if (!(std::fabs(m_Motion.Speed - speedBefore) > Params->CollisionSoundBoatSpeedDeltaThreshold)) return;
    const bool isSand = contact.SurfaceId == ESurfaceId::Sand && m_Sounds[kCollisionSand];
    PlaySound(isBoat ? kCollisionBoat : isSand ? kCollisionSand : kCollisionRock, {});
}

// How far the frame is between the two records.
float CSceneToyBoat::GetShownShare() const
{
    constexpr u32 kSimulation = 132;
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    const u32 now = core ? core->GetComputerTime() : 0;
    if (!m_Replay) {
        const u32 period = core ? core->GetRatePeriodOfBuffer(kSimulation) : 1;
        return float(now % period) / float(period);
    }
    const auto& [begin, end] = *m_Replay;
    if (end == 0xFFFFFFFF || end <= begin || now < begin) return 0;
    return ClampReal(float(now - begin) / float(end - begin), 0, 1);
}

void CSceneToyBoat::ShowRecord(const SBoatRecord& record)
{
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) {
        const bool isMain = sail == m_MainSail;
        const auto shown = isMain ? record.Sails.begin()
                                  : std::ranges::find(record.Sails.begin() + 1, record.Sails.end(), sail->GetType(),
                                                      &SBoatSailRecord::Type);
        const SBoatSailRecord as = shown == record.Sails.end() ? SBoatSailRecord() : *shown;
        sail->ShownSailAngle = as.Angle;
        sail->ShownBoomAngle = as.BoomAngle;
        if (m_IsStepped) continue;
        sail->SailState = as.State;
        sail->SheetSound = CBoatSailState::ESheetSound(as.SheetSound);
        sail->SailStateCoef = as.StateCoef;
    }
    if (m_IsStepped) return;
    m_Motion.Speed = record.Speed;
    m_Motion.Weather = { record.WindSpeed, record.WindDirection, record.StreamSpeed, record.StreamDirection };
}

void CSceneToyBoat::UpdateNow()
{
    const u32 now = GetMotionTime(EMotionClock::Game);
    const s32 step = s32(now - std::exchange(m_FrameTime, now));
    UpdateFrame(float(std::max(step, 0)) / 1000);
}

void CSceneToyBoat::UpdateFrame(float dt)
{
    if (!m_IsCreated) return;
    const SBoatRecord shown = SBoatRecord::Interpolate(m_Previous, m_Current, GetShownShare());
    ShowRecord(shown);
    if (!m_IsStepped) {
        m_Motion.Heading = CBoatMotion::GetHeading(shown.Location);
        m_Motion.UpdateWinds(dt);
        UpdateBlocker();
        m_Manoeuvres.Advance(dt);
        if (m_Replay && IsInScene) SetLocation(shown.Location);
    }
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) sail->HideTrees();
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) sail->Update(m_Motion.Wind, dt, false);
    UpdateManoeuvreSounds();
    UpdateCrew(dt);
}

void CSceneToyBoat::UpdateCrew(float dt)
{
    const CBoatTeamDesc* const team = Params->TeamDesc.Get();
    if (!team) return;
    constexpr std::string_view kActions[] = { "PresBabord",     "PresTribord", "PortantBabord",
                                              "PortantTribord", "UseWinch",    "StopUseWinch" };
    const auto start = [&](ECrewAction action, ECrewAction& last) {
        if (std::exchange(last, action) != action && action != kNone) m_Crew.Trigger(*team, CMwId(kActions[action]));
    };
    if (const CBoatManoeuvres::SStep step = m_Manoeuvres.GetStep(); m_Manoeuvres.IsRunning()) {
        m_PointOfSail = m_WinchAction = kNone;
        const CManoeuvre* const manoeuvre = m_Manoeuvres.GetManoeuvre();
        if (m_SeenStep != step && manoeuvre) m_Crew.Trigger(*team, manoeuvre->TeamActionId);
        m_SeenStep = step;
    } else {
        const bool isOnStarboard = m_Motion.IsOnStarboardTack();
        if (m_Motion.IsUpwind())
            start(isOnStarboard ? kPresTribord : kPresBabord, m_PointOfSail);
        else
            start(isOnStarboard ? kPortantTribord : kPortantBabord, m_PointOfSail);
        if (m_MainSail) start(m_MainSail->SheetSound ? kUseWinch : kStopUseWinch, m_WinchAction);
    }
    m_Crew.Update(*team, dt, std::exchange(m_IsFirstFrame, false));
}

void CSceneToyBoat::PlaySound(ESound sound, const SSound& how)
{
    CSceneSoundSource* const source = m_Sounds[sound].Get();
    if (!source) return;
    CHmsSoundSource& played = source->GetHmsSource();
    played.Volume = how.Volume;
    played.Pitch = how.Pitch;
    played.RpmOrSpeed = how.Speed;
    if (how.IsOn && !source->IsBusy())
        source->Play();
    else if (!how.IsOn && source->IsBusy())
        source->Stop();
}

void CSceneToyBoat::UpdateManoeuvreSounds()
{
    const CManoeuvre* const manoeuvre = m_Manoeuvres.GetManoeuvre();
    const float progress = m_Manoeuvres.GetProgress();
    for (const ESound sound : { kHisserSpi, kGonflerSpi, kAffalerSpi, kHisserVoile }) {
        const CMwId name = m_Sounds[sound] ? m_Sounds[sound]->Id : CMwId();
        const bool isWanted = manoeuvre && name.IsAssigned() &&
                              ((manoeuvre->Sound1Id == name && progress > manoeuvre->Sound1Time) ||
                               (manoeuvre->Sound2Id == name && progress > manoeuvre->Sound2Time));
        PlaySound(sound, { .IsOn = isWanted });
    }
    if (m_MainSail) PlaySound(kCrackBorder, { .IsOn = m_MainSail->SheetSound == CBoatSailState::SheetsIn });
}

void CSceneToyBoat::UpdateSounds()
{
    constexpr float kShivers = 0.1f;
    const float speed = std::fabs(float(m_Motion.Speed * kKnotsPerMps)), wind = float(m_Motion.Wind.Tws * kKnotsPerMps);
    const float wake = ClampReal(speed * 1.5f / 20, 0, 1);
    const CBoatSailState* const headSail = HasSpinnaker() ? m_Manoeuvres.HeadSail.Get() : nullptr;
    const float mainShiver = m_MainSail ? m_MainSail->Shiver : 0, spiShiver = headSail ? headSail->Shiver : 0;
    PlaySound(kMat, {});
    PlaySound(kPont, { .Volume = ClampReal(speed / 20 + 0.5f, 0.5f, 1) });
    PlaySound(kTrainee, { .Volume = wake * 0.5f + 0.5f, .Pitch = wake * 0.3f + 0.8f });
    PlaySound(kFaseyage, { .IsOn = mainShiver > kShivers, .Volume = mainShiver, .Pitch = wind / 30 + 0.7f });
    PlaySound(kFaseyageSpi, { .IsOn = spiShiver > kShivers, .Volume = spiShiver, .Pitch = wind / 30 + 0.53f });
    PlaySound(kWind, { .Volume = ClampReal(m_Motion.Wind.Aws / 40, 0.2f, 1) });
    if (!m_MainSail) return;
    const float haste = std::pow(std::fabs(m_MainSail->SheetTarget - m_MainSail->SailAngle), 0.1f);
    const bool isSheeted = m_MainSail->SheetSound != CBoatSailState::Silent;
    PlaySound(kWinch, { .IsOn = isSheeted, .Speed = isSheeted ? haste : 0 });
}

bool CSceneToyBoat::ReadState(CClassicBuffer& begin, u32 beginTime, CClassicBuffer& end, u32 endTime, u32 format)
{
    SBoatRecord previous = m_Previous, current = m_Current;
    if (!previous.Read(begin, format) || !current.Read(end, format)) return false;
    m_Previous = previous;
    m_Current = current;
    m_Replay = { beginTime, endTime };
    m_IsStepped = false;
    return true;
}

bool CSceneToyBoat::ApplyControlMessage(CClassicBuffer& message, u32 time)
{
    SBoatControl control;
    if (!control.Read(message)) return false;
    if (!IsInScene || !m_IsCreated) return true;
    if (control.HeadSail != m_Manoeuvres.GetTargetType()) RequestSail(control.HeadSail);
    m_Motion.Speed = control.Speed;
    m_Motion.Tiller = TillerTargetAngle = control.Tiller;
    m_Motion.Heel = control.Heel;
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) {
        sail->AutoTrim = control.AutoTrim;
        sail->SailToWind = control.SailToWind;
        if (!control.AutoTrim && !control.SailToWind) sail->SetSheet(m_Motion.IsOnStarboardTack(), control.Sheet);
    }
    const CBoatSailState* const headSail = m_Manoeuvres.HeadSail.Get();
    if (!control.AutoTrim && !control.SailToWind && headSail && m_MainSail && m_MainSail->Sail) {
        const float limit = m_MainSail->Sail->GetSheetLimit();
        m_MainSail->SheetTarget = ClampReal(headSail->SheetTarget - headSail->GetOptimalSailAngle(m_Motion.Wind) +
                                                m_MainSail->GetOptimalSailAngle(m_Motion.Wind),
                                            -limit, limit);
    }

    // Where the boat has come to since.
    const float age = float(std::max(s32(GetMotionTime(EMotionClock::Computer) - time), 0)) / 1000;
    const float heading = CBoatMotion::GetHeading(control.Location);
    const auto turn = CBoatMotion::ComputeTurn(age, control.Speed, CBoatMotion::GetTurnRadius(*Params, control.Tiller),
                                               heading, m_Motion.Weather.StreamDirection, m_Motion.Weather.StreamSpeed);
    m_NewLocation = { GmMat3().SetFromUpDir(m_Current.Location.GetAxisY(),
                                            { -std::sin(heading), 0, std::cos(heading) }),
                      control.Location.Transl + GmVec3{ turn.Way.x, 0, turn.Way.y } };
    return true;
}
