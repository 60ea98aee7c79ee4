#pragma once

#include "motion/managed.h"

// A segment on its object, such as a sail, that weakens the wind in three zones: in its shadow (Blocker...), in a
// turbulence on the side that the wind comes from (Turbulence...), and in its wake (Sillage...). For each zone, CoeffX
// sets the length, CoeffY the width, and Base the share of the wind that is left at the core. "Awa" is the apparent
// wind's angle from the bow.
class CMotionWindBlocker : public CMotionManaged {
    MW_CLASS(CMotionWindBlocker, CMotionManaged)

    // Returns the share of the wind that is left at a point: 1 where it is not shaded.
    float ComputeShading(GmVec2 point, float intensity, float direction) const;
    // Returns the direction of the wind at a shaded point. `windLeft` is the share of the wind that is left there.
    float Deflect(float direction, float windLeft) const;

    // The boat's heading and speed, which change the apparent wind.
    float BoatHeading = 0, BoatVelocity = 0;
    bool HasSecondSegment = false; // true: a second sail, such as a spinnaker, can widen the wind shadow
    bool IsEnabled = true;

    bool UseNewWindShadowing = false;
    GmVec2 Pos0{ 0, -5 }, Pos1{ 0, 5 }; // the ends of the segment: x and z, relative to the object
    float Height = 1;
    float SecondSegmentCenterRatio = 0.5f, SecondSegmentLength = 0;
    float WindDirDevCoef = 0, WindDirDevMax = 0;

    float BlockerCoeffX = 1, BlockerCoeffY = 1, BlockerCoeffYMax = 1, BlockerValXCoeff = 1, BlockerOffsetX = 0;
    float BlockerBase = 0, BlockerBaseXCenter = 0.5f, BlockerBaseXCenterVal = 0.5f, BlockerBaseXMult = 1;
    float TurbulenceCoeffX = 1, TurbulenceCoeffY = 1, TurbulenceAngleDeviationMult = 1.5f;
    float TurbulenceBase = 0.5f, TurbulenceBaseXCenter = 0.5f, TurbulenceBaseXCenterVal = 0.5f, TurbulenceBaseXMult = 1;
    float SillageCoeffX = 1, SillageCoeffY = 1, SillageBase = 0.75f, SillageOffsetMult = 0.5f;

    // With UseNewWindShadowing: a factor for the lengths of shadow, turbulence and wake in a light wind.
    float SizeF7F3Ratio = 1;
    float BlockerPosRatio = 0.5f, TurbulencePosRatio = 0.5f;
    float TurbulenceMaxAwa = kPi, TurbulenceFadderAwa = kPi;
    float SillageMaxAwa = kPi, SillageFadderAwa = kPi;
    float SillageCoeffYRot = 1, SillageRotAwa = kPi, SillageAngleDeviationDiv = 0;

private:
    struct SSituation;
    SSituation Assess(GmVec2 point, float intensity, float direction) const;
    float GetFactorInShadow(const SSituation& at, float direction) const;
    float GetFactorInTurbulence(const SSituation& at) const;
    float GetFactorInWake(const SSituation& at) const;

    u32 GetManagerClassId() const override { return ClassIdOf<CMotionManagerMeteo>; }
    void ArchiveShape(CClassicArchive& archive, u32 chunk);
};
