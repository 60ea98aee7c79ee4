#pragma once

#include "curve/keys.h"
#include "plug/physics/gm_surf.h"
#include "plug/physics/surface_id.h"
#include "scene/characters/trajectory.h"

// Where launchers send characters, seen from the launcher.
struct SCharJumpTarget {
    GmVec3 Offset;
    float Lift = 0;
};

// What follows from a model, worked out once: the speeds of its jumps, and the shapes that move.
struct SCharPhyPreset {
    static constexpr u32 kMaterialCount = u32(kSurfaceNames.size());

    void Derive(CPlugCharPhyModel& model, std::span<const SCharJumpTarget> targets, u32 stepMs);

    float FallSpeedMax = 500; // after a fall from the greatest height that does no harm
    GmSurfRef MoveShape, GroundCheckShape, FootShape, WallJumpCheckShape, ClingCheckShape;
    std::vector<float> JumpFrameFractions; // of the impulse, step by step
    CCurveRef JumpImpulseFromSpeed, JumpImpulseFromSpeedAir, LaserJumpImpulseFromSpeed;
    float DoubleJumpImpulse = 0;
    float WallJumpImpulseV = 0, WallJumpSpeedH = 0;
    float AttractorStartJumpImpulseV = 0, AttractorStartJumpSpeedH = 0, AttractorStopJumpImpulseV = 0;
    float WallJumpMaxValidAngleCos = 0;
    GmBoxAligned MoveBox;
    std::array<CMwNodRef<CPlugCharPhyMaterial>, kMaterialCount> MaterialsById; // none without a model
    std::vector<SCharLaunch> JumpTargetSolutions;
    float MicroStaminaWishMoveDistMax = 0;
    CMwNodRef<CPlugCharPhyModel> Model;
};

// The least speeds that bring a character so high or so far; 0 where none does.
class CCharJumpSolver {
public:
    CCharJumpSolver(const CPlugCharPhyModel& model, u32 stepMs);

    std::vector<float> GetFrameFractions() const;
    float MultiFrameImpulse(std::span<const float> fractions, float height) const;
    float ImpulseWithAirFriction(float height) const;
    float AirTime(float impulse) const;
    float HorizontalSpeedForDistance(float impulse, float distance) const;

private:
    float GetFriction(float speed) const;
    float JumpApexMultiFrame(std::span<const float> fractions, float impulse) const;
    float JumpApexWithAirFriction(float impulse) const;
    float HorizontalDistance(float seconds, float speed) const;

    const CPlugCharPhyModel& m_Model;
    const u32 m_StepMs;
    const float m_Dt, m_Gravity;
};
