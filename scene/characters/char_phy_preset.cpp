/*
 * Turns the jump heights and distances of a character model into the speeds that produce them.
 * CCharJumpSolver replays a jump in small time steps, and Solve searches for the launch speed
 * whose replay gives the wanted result. ComputeFromModel applies this to each kind of jump, and
 * then fills in the shapes, materials and limits. The step length matters, since the same impulse
 * gives a slightly different height with other steps.
 */
#include "scene/characters/char_phy_preset.h"

#include "plug/character/char_phy_material.h"
#include "plug/character/char_phy_model.h"

#include <algorithm>

constexpr u32 kMaxSteps = 20000; // the most steps of a simulated jump, so that it ends for any model

// Returns a value for which `getResult` comes near `wanted`, or 0 if none is found. `high` is doubled until its result
// reaches `wanted`.
template <class F> static float Solve(float high, float wanted, const F& getResult)
{
    // `getResult` has to grow with its argument, or the halving may miss the solution. If it
    // returned its argument, with `high` 4 and `wanted` 3, the middle 2 would be too low and
    // become `low`, and the next middle, 3, would be returned. A NaN never reaches `wanted`, so
    // the limit on doublings ends that case with 0.
    constexpr u32 kMaxDoublings = 32, kMaxHalvings = 1000;
    for (u32 i = 0; !(getResult(high) >= wanted); ++i) {
        if (i == kMaxDoublings) return 0;
        high *= 2;
    }
    float low = 0;
    for (u32 i = 0; i <= kMaxHalvings; ++i) {
        const float middle = (low + high) / 2, result = getResult(middle);
        if (std::fabs(result - wanted) < 0.01f) return middle;
        if (middle == low || middle == high) return 0;
        (result >= wanted ? high : low) = middle;
    }
    return 0;
}

// A step of 0 becomes 1, because GetImpulseFractions divides by it. Members are initialized in the
// order of their declaration, so m_StepMs has to be declared before m_Dt.
CCharJumpSolver::CCharJumpSolver(const CPlugCharPhyModel& model, u32 stepMs)
    : m_Model(model), m_StepMs(std::max(stepMs, 1u)), m_Dt(float(m_StepMs) * 0.001f), m_Gravity(model.FallGravity)
{
}

float CCharJumpSolver::GetFrictionCoef(float speed) const
{
    return EvaluateCurve(m_Model.FallFrictionFromSpeed, std::fabs(speed) * float(kKmhPerMps));
}

std::vector<float> CCharJumpSolver::GetImpulseFractions() const
{
    constexpr u32 kMaxCount = 10000;
    const CCurveRef& coefs = m_Model.JumpMultiFrameCoefs;
    const u32 keyCount = coefs ? coefs->GetKeyCount() : 0;
    const float last = keyCount ? coefs->Track.Keys[keyCount - 1].Time : 0;
    // Both ends of the curve get a frame: a last key at 100 ms with steps of 10 ms gives 11.
    // Clamping before the cast keeps a negative or huge time from an invalid conversion to u32.
    const u32 count = u32(ClampReal(last, 0, float(kMaxCount - 1) * float(m_StepMs))) / m_StepMs + 1;

    std::vector<float> fractions(std::min(count, kMaxCount));
    float sum = 0;
    for (u32 i = 0; i < fractions.size(); ++i) sum += fractions[i] = EvaluateCurve(coefs, float(i * m_StepMs));
    // Scaled to a sum of 1, the fractions share out the impulse without changing its total. A sum
    // near 0 is left alone to avoid dividing by it.
    if (sum > 0.00001f)
        for (float& fraction : fractions) fraction /= sum;
    return fractions;
}

float CCharJumpSolver::JumpApexMultiFrame(std::span<const float> fractions, float impulse) const
{
    float height = 0, speed = 0, apex = 0;
    for (u32 i = 0; i < kMaxSteps; ++i) {
        // The impulse of a frame is added before gravity. If the first share is smaller than one
        // step of gravity, the character sinks at once and the apex is 0, which Solve takes as too
        // small an impulse.
        if (i < fractions.size()) speed += fractions[i] * impulse;
        speed -= m_Gravity * m_Dt;
        height += speed * m_Dt;
        apex = std::max(apex, height);
        if (!(height >= 0)) break;
    }
    return apex;
}

float CCharJumpSolver::MultiFrameImpulse(std::span<const float> fractions, float height) const
{
    if (!(m_Gravity > 0)) return 0;
    return Solve(100, height, [&](float impulse) { return JumpApexMultiFrame(fractions, impulse); });
}

float CCharJumpSolver::JumpApexWithAirFriction(float impulse) const
{
    float speed = impulse, apex = 0;
    for (u32 i = 0; i < kMaxSteps; ++i) {
        speed += m_Dt * (-m_Gravity - GetFrictionCoef(speed) * m_Model.FallFrictionCoefV * speed);
        if (!(speed >= 0)) break;
        apex += speed * m_Dt;
    }
    return apex;
}

float CCharJumpSolver::ImpulseWithAirFriction(float height) const
{
    if (!(height > 0 && m_Gravity > 0)) return 0;
    // Without friction, a height of 5 m at a gravity of 10 needs a speed of 10 m/s. The search
    // starts at 1.5 times that, as friction demands more, and Solve doubles it if it is still too
    // low.
    const float withoutFriction = std::sqrt(2 * m_Gravity * height);
    return Solve(1.5f * withoutFriction, height, [&](float impulse) { return JumpApexWithAirFriction(impulse); });
}

float CCharJumpSolver::AirTime(float impulse) const
{
    if (!(m_Gravity > 0)) return 0;
    float speed = impulse, height = 0, seconds = 0;
    // The flight ends with the first step below the starting height, and that step is counted in
    // the time.
    for (u32 i = 0; i < kMaxSteps && height >= 0; ++i) {
        speed += m_Dt * (-m_Gravity - GetFrictionCoef(speed) * speed);
        height += speed * m_Dt;
        seconds += m_Dt;
    }
    return seconds;
}

float CCharJumpSolver::HorizontalDistance(float seconds, float speed) const
{
    float distance = 0;
    for (float time = 0; time < seconds; time += m_Dt) {
        speed += m_Dt * (-GetFrictionCoef(speed) * speed);
        distance += speed * m_Dt;
    }
    return distance;
}

float CCharJumpSolver::HorizontalSpeedForDistance(float impulse, float distance) const
{
    if (!(distance > 0) || impulse == 0) return 0;
    const float seconds = AirTime(impulse);
    if (!(seconds > 0)) return 0;
    // For 6 m in a flight of 1 s, the search starts at 9 m/s, to leave room for what friction
    // takes away.
    return Solve(1.5f * distance / seconds, distance, [&](float speed) { return HorizontalDistance(seconds, speed); });
}

template <class F> static CCurveRef MapCurve(const CCurveRef& curve, const F& map)
{
    // A missing curve yields an empty one, not null. Otherwise the keys keep their times, and only
    // their values are solved.
    const CCurveRef mapped = MakeCurve({});
    if (!curve) return mapped;
    for (const SCurveKey& key : curve->Track.Keys) mapped->AppendKey({ key.Time, map(key.Value) });
    return mapped;
}

static float GetFallSpeedMax(const CPlugCharPhyModel& model, u32 stepMs)
{
    constexpr float kNoLimit = 500;
    if (!(model.FallHeightMax > 0)) return kNoLimit;
    const SCharTrajectory fall = SimulateTrajectory(model, {}, 10000, stepMs);
    // The limit is the speed at the first simulated point deeper than FallHeightMax. If the fall
    // does not get that deep, the result is kNoLimit.
    for (size_t i = 0; i < fall.Positions.size(); ++i)
        if (fall.Positions[i].y < -model.FallHeightMax) return -fall.Velocities[i].y;
    return kNoLimit;
}

static float GetMicroStaminaDistMax(const CPlugCharPhyModel& model, u32 stepMs)
{
    float sum = 0;
    const u32 count = std::min(model.MicroStaminaDurationMaxMs / stepMs, 200u);
    for (u32 i = 1; i < count; ++i)
        sum += EvaluateCurve(model.MicroStaminaWishMoveDistCoefFromAgeMs, float(i * stepMs)) * kPi;
    return model.MicroStaminaWishMoveDistMaxCoef * sum;
}

void SCharPhyPreset::ComputeFromModel(CPlugCharPhyModel& model, std::span<const SCharJumpTarget> targets, u32 stepMs)
{
    // The solver corrects a step of 0 only for itself; GetMicroStaminaDistMax also divides by the
    // step.
    stepMs = std::max(stepMs, 1u);
    Model = &model;
    const CCharJumpSolver solver(model, stepMs);
    JumpFrameFractions = solver.GetImpulseFractions();
    JumpImpulseFromSpeed = MapCurve(model.JumpHeightFromSpeed, [&](float height) {
        return solver.MultiFrameImpulse(JumpFrameFractions, model.JumpHeightCoef * height);
    });
    JumpImpulseFromSpeedAir = MapCurve(model.JumpHeightFromSpeed, [&](float height) {
        return solver.ImpulseWithAirFriction(model.JumpHeightCoef * height);
    });
    LaserJumpImpulseFromSpeed =
        MapCurve(model.LaserJumpHeightFromSpeed, [&](float height) { return solver.ImpulseWithAirFriction(height); });
    DoubleJumpImpulse = solver.ImpulseWithAirFriction(model.DoubleJumpHeight);
    WallJumpImpulseV = solver.ImpulseWithAirFriction(model.WallJumpHeight);
    // The vertical impulse has to be known first, because it decides how long the character is in
    // the air to cover the distance.
    WallJumpSpeedH = solver.HorizontalSpeedForDistance(WallJumpImpulseV, model.WallJumpDist);
    AttractorStartJumpImpulseV = solver.ImpulseWithAirFriction(model.AttractorStartJumpHeight);
    AttractorStartJumpSpeedH =
        solver.HorizontalSpeedForDistance(AttractorStartJumpImpulseV, model.AttractorStartJumpDist);
    AttractorStopJumpImpulseV = solver.ImpulseWithAirFriction(model.AttractorStopJumpHeight);
    WallJumpMaxValidAngleCos = std::cos(model.WallJumpMaxValidAngle * kPi / 180);

    MoveShape = model.CreateMoveSurf();
    GroundCheckShape = model.CreateGroundCheckSurf();
    FootShape = model.CreateLowSphereSurf();
    ClingCheckShape = model.CreateEyesSphereSurf();
    WallJumpCheckShape = model.CreateWallJumpSurf();
    const float radius = model.MoveShapeRadius, halfHeight = model.MoveShapeHeight / 2;
    MoveBox = { { 0, halfHeight, 0 }, { radius, halfHeight, radius } };

    // Every id starts with the default, so ids without a material of their own still have an
    // entry. Entries of another type or with an id out of range are skipped, and of two with the
    // same id the later one wins.
    MaterialsById.fill(model.DefaultMaterial);
    for (u32 i = 0; model.Materials && i < model.Materials->GetCount(); ++i) {
        auto* const material = dynamic_cast<CPlugCharPhyMaterial*>(model.Materials->GetAt(i));
        if (material && material->MaterialId < kMaterialCount) MaterialsById[material->MaterialId] = material;
    }
    FallSpeedMax = GetFallSpeedMax(model, stepMs);
    // Clearing allows repeated calls and keeps each solution at the index of its target.
    JumpTargetSolutions.clear();
    for (const SCharJumpTarget& target : targets)
        JumpTargetSolutions.push_back(SolveLaunch(model, target.Offset, target.Steepness, stepMs));
    MicroStaminaWishMoveDistMax = GetMicroStaminaDistMax(model, stepMs);
}
