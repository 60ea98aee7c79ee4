#pragma once

#include "core/gm/gm.h"
#include "curve/keys.h"
#include "plug/physics/surface_id.h"

// Flight under a constant acceleration, slowed in proportion to the velocity. `time` is in seconds.
GmVec3 GetBulletPosition(const GmVec3& start, const GmVec3& startVelocity, const GmVec3& acceleration, float drag,
                         float time);
GmVec3 GetBulletVelocity(const GmVec3& startVelocity, const GmVec3& acceleration, float drag, float time);

// One kind of shot: how it is fired, flies and explodes, how it sounds and looks. Scenes can show such shots, but no
// code fires them.
class CPlugBulletModel : public CMwNod {
    MW_CLASS(CPlugBulletModel, CMwNod)

    enum EBulletType : u32 { Projectile, Laser, Beam, TriLaser, ProjectileHoming, Spear };
    enum EExplosionOccultationTest : u32 { Binary, Smoother };
    static constexpr ESurfaceId kNoSurface = ESurfaceId(kSurfaceNames.size());

    CMwId* GetIdPtr() override { return &Id; }
    void OnCreate() override;
    void OnArchiveRead() override;

    struct SFlightState {
        GmIso4 Location;
        GmVec3 Velocity;
    };
    // Returns where a bullet is, `time` seconds after it left `start`. While the bullet comes back, its Location and
    // Velocity still point the way that it flew out. If `isFixed` is set, the bullet stays at `start`.
    SFlightState GetLocationAtTime(bool isFixed, const GmVec3& start, const GmVec3& startVelocity, float time,
                                   float timeFactor = 1) const;

    void ExplosionOnSurfaceMaterialIdNone() { ExplosionOnSurfaceMaterialId = kNoSurface; }

    CMwId Id;

    // How the bullet flies.
    EBulletType BulletType = Projectile;
    float BulletRadius = 0;
    float BulletVsRadiusMargin = 0.2f;
    float Speed = 10;
    CCurveRef SpeedFromHorizonAngle;
    float GunSpeedCoef = 0;
    float GunSpeedCoefRatioMin = 0.2f;
    float GunSpeedCoefRatioMax = 2;
    float RestSpeed = 1;
    float LifeTime = 5;
    float LifeTimeAfterFirstImpact = 5;
    float Mass = 0; // despite its name, the acceleration downwards
    float FluidFriction = 0;
    float TrajectoryUTurnDistance = -1; // if above 0, the bullet turns back after this distance
    float ImpactBouncingN = 0;
    float ImpactBouncingT = 0;

    // Lasers, spears and beams.
    float TriLaserRadiusAtOneMeter_Zoom0 = 0.01f;
    float TriLaserRadiusAtOneMeter_Zoom1 = 0.01f;
    float TriLaserNearMissDist = 1;
    u32 ChargeDurationFull = 1000;
    u32 ChargeDurationStop = 300;
    float SpearLockDist = 1;
    float BeamMaxLength = 50;

    // The explosion.
    u32 ExplosionOnImpactCount = 1;
    bool ExplosionOnEndLife = true;
    ESurfaceId ExplosionOnSurfaceMaterialId = kNoSurface;
    float ExplosionDetectionRadius_Resting = -1;
    float ExplosionDetectionRadius_Flying = -1;
    s32 ExplosionDamage = 1;
    float ExplosionDamageRadius = 0;
    float ExplosionDamageRadiusAttenuation = 0;
    float ExplosionBlow = 10;
    float ExplosionBlowRadius = 0;
    float ExplosionBlowRadiusAttenuation = 0;
    EExplosionOccultationTest ExplosionOccultationTest = Binary;
    float ExplosionEnergyWhenOccluded = 0;
    CCurveRef ExplosionEnergyFromLifeTime;

    // Aiming.
    float HomingDist = 0;
    float HomingPeriod = 0.1f;
    float HomingMaxAnglularSpeed = 90;
    bool Bo_AutoAim = false;
    float Bo_AimIntertia = 0;
    u32 Bo_BulletHitBulletBonusDuration = 500;
    float Bo_BulletHitBulletBonusCoef = 2;

    // Firing.
    bool HoldTriggerToPower = false;
    CCurveRef SpeedFromTriggerDuration;
    u32 AmmoCostDuringTriggerDuration = 0;
    CCurveRef SpreadCoefFormChargeDuration;
    u32 FirePeriod = 100;
    u32 FireEnergyCost = 1000;
    u32 FireMaxEnergyStorage = 10000;
    u32 EnergyGainDelay = 0;
    u32 DefuserFirePeriod = 0;
    u32 DefuserMissAmmoLoss = 500;
    u32 FireBulletCount = 1;
    float FireBulletDispersionAngleDeg = 0;
    float FireBulletCountSpeedCoef = 1;
    CFastBuffer<GmVec3> FireBulletPattern;

    // The sounds and the visual effects of bullets.
    CMwNodRef<CPlugSound> SoundFire;
    CMwNodRef<CPlugSound> SoundAlive;
    CMwNodRef<CPlugSound> SoundReloading;
    CMwNodRef<CPlugSound> SoundGauge;
    GmVec3 SoundFireOffset{ 0, 0, 1 };
    CCurveRef SoundAliveVolumeFromRemainingLifeTime;
    CCurveRef SoundAlivePitchFromRemainingLifeTime;
    CMwNodRef<CPlugParticleEmitterModel> ParticleModelFire;
    CMwNodRef<CPlugParticleEmitterModel> ParticleModelAlive;
    CMwNodRef<CPlugParticleMaterialImpactModel> ImpactBounce;
    CMwNodRef<CPlugParticleMaterialImpactModel> ExplosionBullet;
    CMwNodRef<CPlugParticleMaterialImpactModel> ExplosionSurface;
    CMwNodRef<CPlugBeamEmitterModel> BeamVisualModel;
    float HiddenDist = 0;
    GmVec3 VisualOffsetFirstPerson;
    float VisualOffsetDuration = 0.2f;
    bool WarmUp = true; // files do not store this value

    // What the player is to see of the weapon on the screen, such as its crosshair. No code shows it.
    CFastStringInt Name;
    CMwNodRef<CPlugBitmap> BitmapCrosshair;
    CMwNodRef<CPlugBitmap> BitmapCrosshairTriLaser;
    float SizeXScreenPercent = 0.06f;
    float SizeYScreenPercent = 0.06f;
    float SizeXScreenPercentMax = 0.105f;
    float SizeYScreenPercentMax = 0.105f;
    CMwNodRef<CPlugBitmap> Icon;
    bool ShowTrajectory = false;

    CMwId Bo_SpModelName;
    u32 Bo_SpChargeDuration = kDefaultSpChargeDuration;
    u32 Bo_SpInactivityDelayBeforeCharge = kDefaultSpInactivityDelay;

private:
    static constexpr u32 kDefaultSpChargeDuration = 5000, kDefaultSpInactivityDelay = 1000;

    void CreateDefaultEnergyCurve();
    void EnsureSoundCurves();

    void ArchiveSettings(CClassicArchive& archive, u32 version);
    void ArchiveLaterSettings(CClassicArchive& archive, u32 version);
    void ArchiveSounds(CClassicArchive& archive, u32 version);
    void ArchiveBeam(CClassicArchive& archive, u32 version);
};
