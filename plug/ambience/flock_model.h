#pragma once

#include "core/nod.h"

// A kind of bird: how its flocks fly, and how a bird looks and sounds. The scene moves the birds.
class CPlugFlockModel : public CMwNod {
    MW_CLASS(CPlugFlockModel, CMwNod)

    enum EBirdState : u32 { Gliding, Flapping, Standing };
    struct SAnimRange {
        u32 First, Last; // frames of the bird's model; the last is never before the first
        u32 Period;      // ms from one frame to the next; never 0
        bool operator==(const SAnimRange&) const = default;
    };
    SAnimRange GetAnimRange(EBirdState state) const;

    void CollectDependencies(const CSystemFidParameters&, CSystemFidParameters&,
                             std::vector<SFidDependency>& files) override;

    CMwNodRef<CSystemFid> BirdModelFid; // the file of a CPlugSolid
    CMwNodRef<CPlugSound> Sound;
    float Volatility = 0.6f;
    float Range = 100, CosViewAngle = -0.25f;
    float MinSpeed = 5, MaxSpeed = 25;
    u32 UpdateFrequency = 100;
    float Variance = 0.15f;
    // How strongly a bird keeps away from other birds, flies towards them, flies in their direction, and keeps off the
    // ground. At d metres from the other bird or the ground, each strength depends on (d / v)^k, with its own v and k.
    float vAvoidance = 30, kAvoidance = -8;
    float vGrouping = 10, kGrouping = 1;
    float vMatching = 20, kMatching = -1;
    float vGroundAvoid = 10, kGroundAvoid = -3;
    float GroundAltitude = 0;
    u32 StandingDuration = 5000;
    u32 AnimPeriod = 50;
    u32 Anim_StandingStar = 0, Anim_StandingEnd = 1;
    u32 Anim_GlidingStart = 2, Anim_GlidingEnd = 3;
    u32 Anim_FlappingStart = 4, Anim_FlappingEnd = 17;

private:
    void SetBirdModel(CPlugSolid* solid);
};
