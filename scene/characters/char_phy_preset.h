#pragma once

#include "curve/keys.h"
#include "plug/physics/gm_surf.h"
#include "plug/physics/surface_id.h"
#include "scene/characters/trajectory.h"

// The target of a jump that SCharPhyPreset computes: `Offset` is the way there from the start, along the axes of the
// world.
struct SCharJumpTarget {
    GmVec3 Offset;
    float Steepness = 0;
};

// Values that are computed once from a character model, such as the speeds of its jumps and the shapes with which it
// collides.
struct SCharPhyPreset {
    static constexpr u32 kMaterialCount = u32(kSurfaceNames.size());

    void ComputeFromModel(CPlugCharPhyModel& model, std::span<const SCharJumpTarget> targets, u32 stepMs);

    float FallSpeedMax = 500; // the speed after a fall from the model's FallHeightMax; 500 if the model has none
    GmSurfRef MoveShape, GroundCheckShape, FootShape, WallJumpCheckShape, ClingCheckShape;
    std::vector<float> JumpFrameFractions; // the part of a jump's impulse that each of the jump's first steps adds
    CCurveRef JumpImpulseFromSpeed, JumpImpulseFromSpeedAir, LaserJumpImpulseFromSpeed;
    float DoubleJumpImpulse = 0;
    float WallJumpImpulseV = 0, WallJumpSpeedH = 0;
    float AttractorStartJumpImpulseV = 0, AttractorStartJumpSpeedH = 0, AttractorStopJumpImpulseV = 0;
    float WallJumpMaxValidAngleCos = 0;
    GmBoxAligned MoveBox;
    std::array<CMwNodRef<CPlugCharPhyMaterial>, kMaterialCount> MaterialsById; // null before ComputeFromModel
    std::vector<SCharLaunch> JumpTargetSolutions;
    float MicroStaminaWishMoveDistMax = 0;
    CMwNodRef<CPlugCharPhyModel> Model;
};

// Finds the speeds that bring a character to a given height or distance. A speed is 0 if none is found.
class CCharJumpSolver {
public:
    CCharJumpSolver(const CPlugCharPhyModel& model, u32 stepMs);

    std::vector<float> GetImpulseFractions() const;
    float MultiFrameImpulse(std::span<const float> fractions, float height) const;
    float ImpulseWithAirFriction(float height) const;
    float AirTime(float impulse) const;
    float HorizontalSpeedForDistance(float impulse, float distance) const;

private:
    float GetFrictionCoef(float speed) const;
    float JumpApexMultiFrame(std::span<const float> fractions, float impulse) const;
    float JumpApexWithAirFriction(float impulse) const;
    float HorizontalDistance(float seconds, float speed) const;

    const CPlugCharPhyModel& m_Model;
    const u32 m_StepMs;
    const float m_Dt, m_Gravity;
};
