#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/plug.h"

// Beams and spirals of light between two points.
class CPlugBeamEmitterModel : public CMwNod {
    MW_CLASS(CPlugBeamEmitterModel, CMwNod)

    enum EDisplayType : u32 {
        LinesWide,
        Cylinder,
        Helix,
        HelixWithCylinder,
        DoubleHelix,
        DoubleHelixWithHelix,
        BeamWithCylinders,
    };

    CMwNodRef<CPlugMaterial> Material;
    EDisplayType DisplayType = LinesWide;
    float UVScale = 1;
    u32 CylinderSideCount = 5;
    u32 Duration = 300;
    float Radius = 0.1f;
    float USpeed = 0, VSpeed = 0;
    bool BackFace = false;
    u32 Helix_VerticesCountPerTurn = 40;
    float Helix_TurnLength = 0.2f, Helix_OutterRadius = 0.07f, Helix_InnerRadius = 0.05f;
    float Helix_DistLOD = 42, Helix_CoeffLowDef = 0;
    u32 Helix_MaxHelixCount = 5;

    // Files do not store the values from here on.
    bool Helix_ClockWise = true;
    float DoubleHelix_StartAngle = 3.1415927f;
    bool DoubleHelix_ClockWise = true;
    u32 BeamWithCylinders_NbSubDiv = 20;
    float BeamWithCylinders_StepSize = 0.7f;
    float BeamWithCylinders_InnerRadius = 0.03f, BeamWithCylinders_OutterRadius = 0.04f;
    float BeamWithCylinders_HalfWidth = 0.005f;
    float BeamWithCylinders_FadeSpeed = 0.5f, BeamWithCylinders_TimeStartFade = 0.25f;
    float BeamWithCylinders_DistLOD = 42, BeamWithCylinders_CoeffLowDef = 0;
};

// What is seen, heard and left behind where something hits.
class CPlugParticleImpactModel : public CMwNod {
    MW_CLASS(CPlugParticleImpactModel, CMwNod)

    bool IsSameAs(const CPlugParticleImpactModel& other) const;

    CMwNodRef<CPlugParticleEmitterModel> ParticleModel;
    CMwNodRef<CPlugSound> Sound;
    CMwNodRef<CPlugDecalModel> Decal2dModel;
    CMwId Decal2dGroupId;
    float Decal2dSize = 1, Decal2dOpacity = 1;
    float Decal3dDiscardRadius = 0;
    u32 Decal3dDiscardDelayMs = 200; // not in files
};

// An impact model for each kind of surface.
class CPlugParticleMaterialImpactModel : public CMwNod {
    MW_CLASS(CPlugParticleMaterialImpactModel, CMwNod)

    CPlugParticleMaterialImpactModel();

    // Adds each impact model to `shared`, unless an equal one is there. The equal one then takes the model's place in
    // ImpactModels, unless `keepsDuplicates` is set. Returns how many models had an equal one.
    u32 ShareImpactModels(CFastBuffer<CMwNodRef<CPlugParticleImpactModel>>& shared, bool keepsDuplicates);

    CFastBuffer<CMwNodRef<CPlugParticleImpactModel>> ImpactModels;
    u32 DefaultMaterial = 0;

private:
    void ClearModel(u32 surface); // the other models keep their places
};

// Where new particles start and how they move at first, and how many are born in one burst.
class CPlugParticleSplashModel : public CMwNod {
    MW_CLASS(CPlugParticleSplashModel, CMwNod)

    enum EPosType : u32 {
        Fixed,
        RandomInZone,
        FixedPosTimeHalfSize,
        RandomInEllipsoid,
        RandomOnCircleXY,
        RandomOnCircleXZ,
    };

    u32 SplashCount = 1;
    GmVec3 Pos;
    EPosType PosType = Fixed;
    bool OrientationOffset = false;
    float Pitch = 0, PitchVariation = 0; // angles in degrees
    float Yaw = 0, YawVariation = 0;
    float Roll = 0, RollVariation = 0;
    float VelBaseCoef = 1;
    bool VelAlongDir = true;
    float VelLength = 0, VelLengthVariation = 0;
    float VelPitch = 0, VelPitchVariation = 0;
    float VelYaw = 0, VelYawVariation = 0;
    GmVec3 SizeScale{ 1, 1, 1 };
    float NormalVel = 0, NormalVelVariation = 0;
};
