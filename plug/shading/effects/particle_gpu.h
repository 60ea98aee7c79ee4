/*
 * Holds the settings of particles that the graphics processor moves, as plain values with a
 * default for every number. Spawn and model settings each sit in an SParams struct inside a node,
 * so a whole set can be copied or compared in one step, and CPlugParticleEmitterSubModelGpu holds
 * the same two structs side by side. The whirl keeps its values directly in its node. Variations
 * are stored as fractions, while the private accessors speak in percent.
 */
#pragma once

#include "core/gm/gm.h"
#include "core/text/text.h"
#include "plug/plug.h"

// How particles are born that the graphics processor moves: where, how many, and how fast.
class CPlugParticleGpuSpawn : public CMwNod {
    MW_CLASS(CPlugParticleGpuSpawn, CMwNod)

    enum ESpawn : u32 { Splash, Continuous };
    // Numbered from 0 in this order, so a value put in the middle would change the number of each
    // one after it.
    enum EPosition : u32 { Point, Sphere, Disc, Box, LocalDisc, LocalBox };

    struct SParams {
        ESpawn Spawn = Splash;
        u32 cParticleSplash = 10;
        float cParticlePerSecond = 10;
        EPosition Position = Point;
        float PosS_RadiusMin = 0, PosS_RadiusMax = 1;
        float PosS_PitchMinDegree = 0, PosS_PitchMaxDegree = 90;
        float PosD_RadiusMin = 0, PosD_RadiusMax = 1;
        float PosD_MinZ = 0, PosD_MaxZ = 0.1f;
        float PosD_AngleMinDegree = 0, PosD_AngleMaxDegree = 360;
        float PosD_VelocityRadial = 0, PosD_VelocityLongitude = 0;
        // Both radii are negative by default, and Min is still the lower of the two.
        float PosDL_RadiusMin = -4, PosDL_RadiusMax = -3;
        float PosDL_VelocityRadial = 0, PosDL_VelocityLongitude = 0;
        float PosB_CenterX = 0, PosB_CenterY = 0, PosB_CenterZ = 0;
        float PosB_HDiagX = 1, PosB_HDiagY = 1, PosB_HDiagZ = 1;
        float VelEmitterCoef = 1, VelLength = 7, VelLengthVariation = 0;
        float VelPitchMin = 0, VelPitchMax = 90;
        GmVec3 VelocityLocalInWorld; // not in files; only tools read or set it

        void Archive(CClassicArchive& archive);
        // Compares each member exactly, VelocityLocalInWorld included, so two sets can differ here
        // although files would hold them alike.
        bool operator==(const SParams&) const = default;
    };
    SParams Params;

private:
    CFastString GetLblPosition() const { return "Position"; }
    CFastString GetLblVelocity() const { return "Velocity"; }
};

// How each particle that the graphics processor moves lives, looks and fades.
class CPlugParticleGpuModel : public CMwNod {
    MW_CLASS(CPlugParticleGpuModel, CMwNod)

    struct SParams {
        float SizeMax = 0.2f, SizeVar = 0.4f, SizeEndScale = 1; // the smallest size is SizeMax * (1 - SizeVar)
        float BirthBegin = 0, BirthDuration = 0;
        float LifeMax = 1, LifeVar = 0;
        float Weight = -5, Viscosity = 1;
        float Elasticity = 0.75f, RestSpeed = 1;
        CMwNodRef<CPlugBitmap> Bitmap;
        u32 AtlasGridCountX = 1, AtlasGridCountY = 1;
        float PersistenceTime = 0.1f;
        float Intensity = 1, IntensityVariation = 0;
        float IntensityAgeIn = 0.01f, IntensityAgeOut = 0.75f, IntensityAgePower = 1;
        float VelScaleRot2d = 0.5f, VelScaleRot2dVar = 0.45f;
        float MinScreenSizeY = 0.003f;
        bool UseHueShift = false, AnimateGrid = false, UseDxDy0A = false;

        // Functions that convert the values of older files, such as a mean where there is a maximum now.
        void ReadLifeAndSize(CClassicArchive& archive, bool isDiameter);
        void ReadIntensityAging(CClassicArchive& archive);
        // Scales the time by the mean size, halfway between the smallest and SizeMax. With the
        // defaults that is 0.2 * (1 - 0.4 * 0.5) = 0.16, so 0.1 becomes 0.016. SizeMax and SizeVar
        // must have their final values first, and a second call would scale the time again.
        void UpgradePersistence() { PersistenceTime *= (1 - SizeVar * 0.5f) * SizeMax; }
        bool operator==(const SParams&) const = default;
    };
    SParams Params;

    void OnArchiveRead() override;

private:
    // Percent is only a view: a SizeVar of 0.4 gives 40, and the field itself stays a fraction, as
    // UpgradePersistence needs it.
    float GetSizeVarPCent() const { return Params.SizeVar * 100; }
    void SetSizeVarPCent(float percent);
    float GetLifeVarPCent() const { return Params.LifeVar * 100; }
    void SetLifeVarPCent(float percent);
    void ArchiveLook(CClassicArchive& archive);
};

// CPlugParticleGpuSpawn and CPlugParticleGpuModel in one, as older files hold them.
class CPlugParticleEmitterSubModelGpu : public CMwNod {
    MW_CLASS(CPlugParticleEmitterSubModelGpu, CMwNod)

    CPlugParticleGpuModel::SParams Model;
    CPlugParticleGpuSpawn::SParams Spawn;
};

// A whirl that carries particles around. Not in files.
class CPlugParticleGpuVortex : public CMwNod {
    MW_CLASS(CPlugParticleGpuVortex, CMwNod)

    float Density = 7;
    float IntensMax = 0.6f, IntensVar = 0.2f, DiffuseVar = 0.25f;
    float SizeMax = 5, SizeVar = 0.1f;
    bool SizeByRadius = true;
    // Two pairs of radius and size: 5 at radius 8 and 40 at radius 200.
    float Size__RadiusMin = 8, SizeAtRadiusMin = 5, Size__RadiusMax = 200, SizeAtRadiusMax = 40;
    float DeltaVRadiusMin = 1, DeltaVRadiusMax = 3;
    float WorldMinY = -1, WorldMaxY = 400;
    float ShapeExp = 2.7f, ShapeSize = 600;
    float VelocityVertical = 0, VelocityLongitude = 50, VelocityCellRot = 2, VelocityCellTc = 3;
    u32 TimeFadeIn = 2000;
    bool HeightFieldEnable = false;
    float HeightUnderMin = -1, HeightUnderMax = 1;
    u32 HeightPixelCount = 512;

private:
    float GetIntensMax() const { return IntensMax; }
    void SetIntensMax(float value);
    // A fraction of 0.2 is given as 20; IntensMax above has no such scaling.
    float GetIntensVarPCent() const { return IntensVar * 100; }
    void SetIntensVarPCent(float percent);
    float GetDiffuseVarPCent() const { return DiffuseVar * 100; }
    void SetDiffuseVarPCent(float percent);
    float GetSizeVarPCent() const { return SizeVar * 100; }
    void SetSizeVarPCent(float percent);
};
