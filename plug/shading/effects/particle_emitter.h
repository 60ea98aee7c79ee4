/*
 * Describes particle effects as data: a model owns a list of sub-models, and each sub-model
 * gathers the settings for one kind of particles. Curves, colours, materials and lights are
 * separate objects held by reference, while plain numbers start from the defaults given here.
 * Files fill the fields chunk by chunk. The private Archive functions cover groups of fields, and
 * the private Read functions turn older layouts into the same fields, so code that uses a
 * sub-model sees a single form whatever the age of the file.
 */
#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"

#include <cfloat>

// One kind of particles of an effect: when they are born, how they live, move, look and fade.
class CPlugParticleEmitterSubModel : public CMwNod {
    MW_CLASS(CPlugParticleEmitterSubModel, CMwNod)

    enum class EKind : u32 {
        Standard,
        MultiState,
        OneParticle,
        VortexSim_Particle,
        VortexSim_VortexFilament,
        VortexSim_Repulsor,
        Chain,
        Gpu,
    };
    // Files hold these as numbers, so the order must stay. A number past the last one, such as 9,
    // is read as None.
    enum class ESpawnCond : u32 { ActiveFixedPeriod, ActiveMinDist, Active, None, ActiveFixedDist };
    enum class EStandardRender : u32 {
        QuadCamera,
        WaterSplash,
        QuadSpeed,
        LinesSpeedCamera,
        Solid,
        Triangle,
        LightOnly,
        Beam,
    };
    // Old files store the position in this list: 7 stands for GrassMarks. A new entry in the
    // middle would change the meaning of each number behind it.
    enum class EMultiStateRender : u32 {
        LineNormal,
        LineWideWorld,
        LineWideScreen,
        QuadCenterLeft,
        QuadUp,
        WaterSplash,
        LightTrail,
        GrassMarks,
    };
    enum class ETextureAtlas : u32 { None, Fixed, Random, AnimatedRandom, AnimatedSynchro };
    enum class EColorGradientUse : u32 { RandomConstantColor, ColorOverLife };

    CPlugParticleEmitterSubModel();

    CMwId* GetIdPtr() override { return &Id; }
    void SetMaterial(CPlugMaterial* material); // also sets the shader, unless `material` is null

    CMwId Id;
    // The two flags are plain fields, so assigning them directly in code does not touch the other
    // sub-models. Setting IsActive on one kind while another is solo leaves both active.
    bool IsActive = true, IsSolo = false; // not in files

    EKind ParticleEmitterSubModel = EKind::Standard;
    u32 MaxParticleCount = 200;
    bool MultiState_IsAsyncLink = false;
    u32 PartChain_MaxCount = 256, PartChain_MaxPartPerChain = 15;
    bool PartChain_AddLinkOnDestroy = true;
    CMwNodRef<CPlugParticleGpuSpawn> GpuSpawn;
    CMwNodRef<CPlugParticleGpuModel> GpuModel;
    CMwNodRef<CPlugParticleSplashModel> SplashModel;

    // The end is the largest u32, so the default span covers every time that a u32 can hold.
    u32 SpawnStartTime = 0, SpawnEndTime = 0xFFFFFFFF;
    ESpawnCond SpawnCond = ESpawnCond::ActiveFixedPeriod;
    float SpawnPeriod = 0.05f, SpawnMinDist = 2;
    float Life = 1, LifeVariation = 0;
    u32 LifePeriodMs_OnePart = 0;

    float WeightBirth = 0, WeightBirthVariation = 0;
    bool FluidFrictionBirthUseIntensity = false;
    float FluidFrictionBirthIntensityBase = 0;
    float FluidFrictionBirth = 0, FluidFrictionBirthVariation = 0;
    bool RelativeToEmitter = false;
    bool CollisionEnabled = false;
    float CollisionBounce = 1, CollisionDamper = 0.5f, CollisionRadius = 0.01f;

    EStandardRender StandardRenderMode = EStandardRender::QuadCamera;
    EMultiStateRender MultiStateRenderMode = EMultiStateRender::LineNormal;
    bool SortSprites = false;
    // A distance, not its square. An older chunk stores the square, so 2500 in such a file becomes
    // 50 here.
    float ViewDistMax = 10000;
    // Change this through SetMaterial when Shader has to follow. Assigning the reference alone
    // leaves Shader as it was.
    CMwNodRef<CPlugMaterial> Material;
    CMwNodRef<CPlugShader> Shader;
    CMwNodRef<CPlugVisualIndexedTriangles> SolidVisual;
    CMwNodRef<CPlugSolid2Model> Solid2;
    u32 CircularTrailVertPerPartCount = 6;
    float WaterSplashVelY = 1;
    GmVec2 SpritePivotPoint;
    float BeamLengthMax = 2, BeamLengthSpeedScale = 1;
    float UScaleDist = 1, VScaleDist = 1;

    ETextureAtlas TextureAtlas = ETextureAtlas::None;
    // An older chunk has the dimensions but no count. Reading it sets the count to their product,
    // for example 4 by 3 gives 12.
    u32 TextureAtlasDimX = 1, TextureAtlasDimY = 1, TextureAtlasCount = 0;
    bool TextureAtlasTopToBottom = false;
    u32 TextureAtlasFixedIndex = 0;
    u32 TextureAtlasAnimationPeriodMs = 10000;
    bool TextureAtlasAnimationRandomPhase = true;

    CMwNodRef<CFuncEnvelope> IntensityFilter;
    float SizeBirth = 0.5f, SizeBirthVariation = 0;
    bool SizeBirthUseEmissionZone = false;
    float SizeBirthEmissionZoneScale = 1, SizeBirthRatioXY = 1;
    bool SizeBirthUseIntensity = true;
    CMwNodRef<CFuncEnvelope> SizeOverLife;
    bool SizeUseSizeX = false;
    CMwNodRef<CFuncEnvelope> SizeXOverLife;
    float RollSpeedBirth = 0, RollSpeedBirthVariation = 0;

    bool ColorBirthUseIntensity = false;
    CMwNodRef<CFuncColorGradient> ColorGradient;
    EColorGradientUse ColorGradientUse = EColorGradientUse::RandomConstantColor;
    bool ColorModulateWithTransparency = false, ColorUseEmitterHue = false, ColorIsEmitterHue00 = false;
    float TransparencyBirth = 1, TransparencyBirthVariation = 0;
    bool TransparencyBirthUseIntensity = false;
    CMwNodRef<CFuncEnvelope> TransparencyOverLife;

    CMwNodRef<GxLightBall> Light;
    CMwNodRef<CFuncEnvelope> LightRadiusOverLife;
    CMwNodRef<CFuncColorGradient> LightColorOverLife;
    bool LightUseEmitterHue = false;

    bool PrecalcEnabled = false;
    u32 PrecalcPartCount = 50, PrecalcSampleRate = 5;

    u32 SimulatedSmokeLifeSpanMs = 1000;
    // The largest float, so by default no finite distance lies outside the radius.
    float SimulatedSmokeInfluenceRadius = FLT_MAX;
    float SimulatedSmokeGravity = 0;
    CMwNodRef<CFuncKeysReal> SimulatedSmokeParticleSizeOverLife, SimulatedSmokeParticleAlphaOverLife;
    float SimulatedSmokeParticleBaseSize = 3, SimulatedSmokeParticleSizeRandomness = 1.5f;
    float SimulatedSmokeParticlePositionRandomRadius = 0, SimulatedSmokeParticlePositionRandomness = 0;
    float SimulatedSmokeParticleLifeDistance = 5;
    GmColor SimulatedSmokeParticleBaseColor{ 1, 1, 1 };
    CMwNodRef<CFuncKeysReal> SimulatedSmokeFilamentStrengthOverLife;
    float SimulatedSmokeFilamentBaseStrength = 0.6f;
    float SimulatedSmokeFilamentPositionRandomRadius = 0, SimulatedSmokeFilamentPositionRandomness = 0;

    float EmitStateFromImpactDirNormalCoef = 1, EmitStateFromImpactDirTangentialCoef = 1;

private:
    CPlugParticleSplashModel& Splash();
    void ArchiveMaterial(CClassicArchive& archive);
    void ArchiveRendering(CClassicArchive& archive);
    void ArchiveAtlas(CClassicArchive& archive);
    void ArchiveLook(CClassicArchive& archive);
    void ArchiveSmoke(CClassicArchive& archive);
    void ArchiveGpu(CClassicArchive& archive);

    // Functions that read older files.
    void ReadViewDistSquare(CClassicArchive& archive);
    // The oldest chunks hold an envelope where later ones hold a number, and the value of its
    // first key becomes the member. The envelope of Life comes first, but chunk 0x02 puts the
    // pivot point between it and the rest, so there Life has to be read apart.
    void ReadValuesStoredAsEnvelopes(CClassicArchive& archive, bool withLife = true);
    // From chunk 0x05 to 0x0D the layout only grows at its end, so the chunk's number tells how
    // many fields follow.
    void ReadValues(CClassicArchive& archive, u32 chunk);
    // Chunks 0x28 and 0x29 hold the same fields in the same order, with one unused number after
    // the base colour.
    void ReadSmoke(CClassicArchive& archive);
};

// An effect of particles, of one or more kinds.
class CPlugParticleEmitterModel : public CMwNod {
    MW_CLASS(CPlugParticleEmitterModel, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    // If IsSolo of one kind of particles is set through ParticleEmitterSubModels, this kind becomes the only active
    // one. If IsSolo is cleared, all kinds become active.
    void OnWatchedNodEvent(const SEvent& event, CMwNod& subModel) override;

    CMwId Id;
    bool IsSplashMode = false;
    // At most one entry stays solo when flags are set through this list. With four entries,
    // setting IsSolo on [2] leaves only [2] active, and setting it on [1] then moves both flags
    // there. Writing False to [3], which was not solo, still clears the solo of [1] and activates
    // all four.
    CFastBuffer<CMwNodRef<CPlugParticleEmitterSubModel>> ParticleEmitterSubModels;
};
