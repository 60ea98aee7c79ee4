/*
 * Guards the values that new effect objects start with, the form in which they are saved, and the
 * members that come back from a file. Each test is a table with a loop over it, so a further class
 * needs just another row. The first and the last test look classes up by name and compare members
 * by name; the middle one creates objects by class id and compares the stored words. The tests
 * share no objects, so their order does not matter.
 */
#include "core/class_registry.h"
#include "plug/shading/effects/lens.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/members.h"

// The defaults of effects must stay, because older files leave members out, and the effects in these files were tuned
// with the defaults.
TEST(Effects, StartWithTheirDefaults)
{
    // Each row pairs a class name with its expected members, written as Name=value and separated
    // by spaces. The compiler joins neighbouring literals without adding anything, so a piece that
    // is followed by another must end in a space, or two members would run together. Parts of a
    // member follow a dot, as in SpritePivotPoint.x. Some defaults are limits: 4294967295 is the
    // largest u32 and 3.40282346e38 the largest float, so changing the type of such a member
    // changes the row too.
    const std::pair<const char*, const char*> classes[] = {
        { "CPlugParticleEmitterSubModel",
          "IsActive=1 IsSolo=0 ParticleEmitterSubModel=0 MaxParticleCount=200 MultiState_IsAsyncLink=0 "
          "PartChain_MaxCount=256 PartChain_MaxPartPerChain=15 PartChain_AddLinkOnDestroy=1 SpawnStartTime=0 "
          "SpawnEndTime=4294967295 SpawnCond=0 SpawnPeriod=0.05 SpawnMinDist=2 Life=1 LifeVariation=0 "
          "LifePeriodMs_OnePart=0 WeightBirth=0 WeightBirthVariation=0 FluidFrictionBirthUseIntensity=0 "
          "FluidFrictionBirthIntensityBase=0 FluidFrictionBirth=0 FluidFrictionBirthVariation=0 RelativeToEmitter=0 "
          "CollisionEnabled=0 CollisionBounce=1 CollisionDamper=0.5 CollisionRadius=0.01 StandardRenderMode=0 "
          "MultiStateRenderMode=0 SortSprites=0 ViewDistMax=10000 CircularTrailVertPerPartCount=6 WaterSplashVelY=1 "
          "SpritePivotPoint.x=0 SpritePivotPoint.y=0 BeamLengthMax=2 BeamLengthSpeedScale=1 UScaleDist=1 "
          "VScaleDist=1 TextureAtlas=0 TextureAtlasDimX=1 TextureAtlasDimY=1 TextureAtlasCount=0 "
          "TextureAtlasTopToBottom=0 TextureAtlasFixedIndex=0 TextureAtlasAnimationPeriodMs=10000 "
          "TextureAtlasAnimationRandomPhase=1 SizeBirth=0.5 SizeBirthVariation=0 SizeBirthUseEmissionZone=0 "
          "SizeBirthEmissionZoneScale=1 SizeBirthRatioXY=1 SizeBirthUseIntensity=1 SizeUseSizeX=0 RollSpeedBirth=0 "
          "RollSpeedBirthVariation=0 ColorBirthUseIntensity=0 ColorGradientUse=0 ColorModulateWithTransparency=0 "
          "ColorUseEmitterHue=0 ColorIsEmitterHue00=0 TransparencyBirth=1 TransparencyBirthVariation=0 "
          "TransparencyBirthUseIntensity=0 LightUseEmitterHue=0 PrecalcEnabled=0 PrecalcPartCount=50 "
          "PrecalcSampleRate=5 SimulatedSmokeLifeSpanMs=1000 SimulatedSmokeInfluenceRadius=3.40282346e38 "
          "SimulatedSmokeGravity=0 SimulatedSmokeParticleBaseSize=3 SimulatedSmokeParticleSizeRandomness=1.5 "
          "SimulatedSmokeParticlePositionRandomRadius=0 SimulatedSmokeParticlePositionRandomness=0 "
          "SimulatedSmokeParticleLifeDistance=5 SimulatedSmokeParticleBaseColor.r=1 "
          "SimulatedSmokeParticleBaseColor.g=1 SimulatedSmokeParticleBaseColor.b=1 "
          "SimulatedSmokeFilamentBaseStrength=0.6 SimulatedSmokeFilamentPositionRandomRadius=0 "
          "SimulatedSmokeFilamentPositionRandomness=0 EmitStateFromImpactDirNormalCoef=1 "
          "EmitStateFromImpactDirTangentialCoef=1 IntensityFilter.KeyFrameValue1=0.2 "
          "IntensityFilter.KeyFrameValue2=0.8 IntensityFilter.KeyFrameValue3=1 SizeOverLife.KeyFrameValue0=1 "
          "SizeXOverLife.KeyFrameValue3=1 TransparencyOverLife.KeyFrameValue1=1" },
        { "CPlugParticleEmitterModel", "IsSplashMode=0" },
        { "CPlugBeamEmitterModel",
          "DisplayType=0 UVScale=1 CylinderSideCount=5 Duration=300 Radius=0.1 USpeed=0 VSpeed=0 BackFace=0 "
          "Helix_VerticesCountPerTurn=40 Helix_TurnLength=0.2 Helix_OutterRadius=0.07 Helix_InnerRadius=0.05 "
          "Helix_ClockWise=1 Helix_DistLOD=42 Helix_CoeffLowDef=0 Helix_MaxHelixCount=5 "
          "DoubleHelix_StartAngle=3.1415927 DoubleHelix_ClockWise=1 BeamWithCylinders_NbSubDiv=20 "
          "BeamWithCylinders_StepSize=0.7 BeamWithCylinders_InnerRadius=0.03 BeamWithCylinders_OutterRadius=0.04 "
          "BeamWithCylinders_HalfWidth=0.005 BeamWithCylinders_FadeSpeed=0.5 BeamWithCylinders_TimeStartFade=0.25 "
          "BeamWithCylinders_DistLOD=42 BeamWithCylinders_CoeffLowDef=0" },
        { "CPlugParticleImpactModel",
          "Decal2dSize=1 Decal2dOpacity=1 Decal3dDiscardRadius=0 Decal3dDiscardDelayMs=200" },
        { "CPlugParticleMaterialImpactModel", "DefaultMaterial=0" },
        { "CPlugParticleSplashModel",
          "SplashCount=1 Pos.x=0 Pos.y=0 Pos.z=0 PosType=0 OrientationOffset=0 Pitch=0 Yaw=0 Roll=0 "
          "PitchVariation=0 YawVariation=0 RollVariation=0 VelBaseCoef=1 VelAlongDir=1 VelLength=0 "
          "VelLengthVariation=0 VelPitch=0 VelYaw=0 VelPitchVariation=0 VelYawVariation=0 SizeScale.x=1 "
          "SizeScale.y=1 SizeScale.z=1 NormalVel=0 NormalVelVariation=0" },
        { "CPlugParticleGpuModel",
          "SizeMax=0.2 SizeVarPCent=40 SizeEndScale=1 BirthBegin=0 BirthDuration=0 LifeMax=1 LifeVarPCent=0 "
          "Weight=-5 Viscosity=1 Elasticity=0.75 RestSpeed=1 AtlasGridCountX=1 AtlasGridCountY=1 "
          "PersistenceTime=0.1 Intensity=1 IntensityVariation=0 IntensityAgeIn=0.01 IntensityAgeOut=0.75 "
          "IntensityAgePower=1 VelScaleRot2d=0.5 VelScaleRot2dVar=0.45 MinScreenSizeY=0.003 UseHueShift=0 "
          "AnimateGrid=0 UseDxDy0A=0" },
        { "CPlugParticleGpuVortex",
          "Density=7 IntensMax=0.6 IntensVarPCent=20 DiffuseVarPCent=25 SizeMax=5 SizeVarPCent=10 SizeByRadius=1 "
          "Size__RadiusMin=8 SizeAtRadiusMin=5 Size__RadiusMax=200 SizeAtRadiusMax=40 DeltaVRadiusMin=1 "
          "DeltaVRadiusMax=3 WorldMinY=-1 WorldMaxY=400 ShapeExp=2.7 ShapeSize=600 VelocityVertical=0 "
          "VelocityLongitude=50 VelocityCellRot=2 VelocityCellTc=3 TimeFadeIn=2000 HeightFieldEnable=0 "
          "HeightUnderMin=-1 HeightUnderMax=1 HeightPixelCount=512" },
        { "CPlugParticleGpuSpawn",
          "Spawn=0 cParticleSplash=10 cParticlePerSecond=10 Position=0 PosS_RadiusMin=0 PosS_RadiusMax=1 "
          "PosS_PitchMinDegree=0 PosS_PitchMaxDegree=90 PosD_RadiusMin=0 PosD_RadiusMax=1 PosD_MinZ=0 PosD_MaxZ=0.1 "
          "PosD_AngleMinDegree=0 PosD_AngleMaxDegree=360 PosD_VelocityRadial=0 PosD_VelocityLongitude=0 "
          "PosDL_RadiusMin=-4 PosDL_RadiusMax=-3 PosDL_VelocityRadial=0 PosDL_VelocityLongitude=0 PosB_CenterX=0 "
          "PosB_CenterY=0 PosB_CenterZ=0 PosB_HDiagX=1 PosB_HDiagY=1 PosB_HDiagZ=1 VelEmitterCoef=1 VelLength=7 "
          "VelLengthVariation=0 VelPitchMin=0 VelPitchMax=90 VelocityLocalInWorld.length=0" },
        { "CPlugMaterialFxFur",
          "ShellCount=4 ShellThick=1 ShellLowRGB.r=0 ShellLowRGB.g=0 ShellLowRGB.b=0 ShellLowAlpha=1 "
          "ShellHighRGB.r=1 ShellHighRGB.g=1 ShellHighRGB.b=1 ShellHighAlpha=1 FenceCount=2 FenceHeight=3" },
        { "CPlugMaterialFxDynaBump", "IsCollidable=0 SpeedMaxIntens=30 MaxIntens=0.5 Inter1SizeX=2 Inter1SizeZ=5" },
        { "CPlugMaterialFxGenCV", "DeltaYMax=1 DeltaYMin=-10" },
        { "CPlugDecalModel",
          "IsObsolete=0 TexelByMeter=256 MaxAngleN=85 FadeNormalAndZ=1 ImpactSize=0.1 RandomInstances=1 "
          "MaxAngleN3d=60" },
        { "CPlugFogMatter", "Density=0.001 ColorLinear.r=1 ColorLinear.g=1 ColorLinear.b=1" },
        { "CPlugFogVolumeBox", "OffsetMinY=0 OffsetMaxY=8" },
        { "CPlugTreeFrustum", "Update=1 FarZ=1000 NbVisualX=1 NbVisualZ=1 NbPointX=50 NbPointZ=50" },
        { "CPlugShaderSpritePath", "UseAmbient=0 UseDiffuse=0 UseSpecular=0 UseEmissive=0" },
        { "CPlugFileVHlsl", "VersionIdMin=257 OpCountArith=0 OpCountTexLd=0 IsGeneratedFromFixedPipe=0" },
    };
    // The objects come straight from the factory and nothing is loaded into them, so the members
    // hold what construction gave them.
    for (const auto& [name, members] : classes) {
        // All classes go through the same check, so a failure needs the class name beside it to
        // tell which row is meant.
        SCOPED_TRACE(name);
        // The name must belong to a registered class with a factory, since the lookup result is
        // used directly. The temporary reference holds the new object until the full expression
        // ends, which is after ExpectMembers has returned.
        ExpectMembers(*CMwNodRef<CMwNod>(FindClassInfoByName(name)->Factory()), members);
    }
    CPlugFxLensDirtGen dirt; // this class has no factory, because only lenses create its objects
    // The object lives on the stack and is passed directly, so it stays out of the table above,
    // whose loop depends on a factory. The list has the same form as the rows there.
    ExpectMembers(dirt, "Count=100 ScreenSizeYMin=0.02 ScreenSizeYMax=0.05 Intens_Min=0.5 Intens_Max=1");
}

// Compares whole saved objects instead of single members. A field that is added, dropped, moved or
// given another default changes the words and fails the test, even if the object would still load.
TEST(Effects, NewEffectsWithoutMembersKeepTheirStoredForm)
{
    // Each row holds a class id and the words expected for a new object, in the order in which
    // they are stored. The type of a literal matters: the integer 1 is 0x00000001, while 1.f is
    // 0x3F800000 as bits. So a 10 and a 10.f are not interchangeable, and a row has to follow the
    // type of the stored field as well as its value.
    const std::pair<u32, std::vector<SWord>> classes[] = {
        { ClassIdOf<CPlugMaterialFxFlags>, { 0x000E0000 } },
        { ClassIdOf<CPlugMaterialPack>, { 0, 10, 0, 4096, 4096 } },
        { ClassIdOf<CPlugPoissonDiscDistribution>, { 0.f, 0, 0 } },
        { ClassIdOf<CPlugFxWindOnDecal>, { 0, 0.1f, 0.5f, 0.5f, 1.88f, 0.f, 10.f, 1.f, 0.125f } },
        { ClassIdOf<CPlugFxLightning>, { 1, -1, 10, 0, 2.f, 30.f, 0.5f, 1.f, 0.25f, 0.25f, 1.f, 3.f } },
        { ClassIdOf<CPlugFxLensFlareArray>, { 0, -1, 0, 0x090C1001, 0x534B4950, 16, 1, 0, 50.f, 1.f } },
    };
    // The object is created from its id, saved at once and compared with an object built from the
    // same id and the listed words. Both sides are turned into hex text, so a failure prints the
    // two forms and the differing word can be read off.
    for (const auto& [id, words] : classes)
        EXPECT_EQ(ToHex(Save(*CMwNodRef<CMwNod>(CreateNodByClassId(id)))), ToHex(MakeStoredObject(id, words)));
}

// Complements the test of the defaults: that one looks at objects which were never saved, this one
// at what remains of the members after a file was written and read.
TEST(Effects, KeepTheirMembersInFiles)
{
    // Lists for each class the members that a file does not keep; an empty list claims that there
    // are none. CPlugDecalModel, for example, names ImpactSize and thereby leaves TexelByMeter and
    // the others to be kept. Whoever adds a member without storing it has to name it here. The
    // views point into string literals, which live as long as the program, so they stay valid
    // throughout the loop.
    const std::pair<const char*, std::vector<std::string_view>> classes[] = {
        { "CPlugParticleEmitterSubModel",
          { "IsActive", "IsSolo", "IntensityFilter", "Shader" } }, // Shader is not stored if there is a Material
        { "CPlugParticleEmitterModel", {} },
        { "CPlugBeamEmitterModel",
          { "Helix_ClockWise", "DoubleHelix_StartAngle", "DoubleHelix_ClockWise", "BeamWithCylinders_NbSubDiv",
            "BeamWithCylinders_StepSize", "BeamWithCylinders_InnerRadius", "BeamWithCylinders_OutterRadius",
            "BeamWithCylinders_HalfWidth", "BeamWithCylinders_FadeSpeed", "BeamWithCylinders_TimeStartFade",
            "BeamWithCylinders_DistLOD", "BeamWithCylinders_CoeffLowDef" } },
        { "CPlugParticleImpactModel", { "Decal3dDiscardDelayMs" } },
        { "CPlugParticleSplashModel", {} },
        { "CPlugParticleGpuModel", { "MinScreenSizeY" } },
        { "CPlugMaterialFxFur", {} },
        { "CPlugMaterialFxDynaBump", {} },
        { "CPlugDecalModel", { "ImpactSize" } },
        { "CPlugFogMatter", {} },
        { "CPlugFogVolumeBox", { "Matter" } }, // Matter is not stored if the fog has a MatterId
    };
    // The helper gets the class description rather than an object, so this test has no object of
    // its own to set up. As in the first test, the name must be registered, because the lookup
    // result is dereferenced at once.
    for (const auto& [name, notStored] : classes) ExpectMembersSurviveFile(*FindClassInfoByName(name), notStored);
}
