/*
 * Lists the members of a bullet model and the chunks that store them, and converts data of older
 * versions to the present members. The same code reads and writes: when it writes, the version is
 * too new for the branches that convert old data. All chunks work on one bullet, and some build on
 * what others have set, such as the bullet type and the impact models. OnCreate supplies default
 * curves, and OnArchiveRead makes a last correction to the crosshair.
 */
#include "plug/weapon/bullet_model.h"

#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/physics/strict_version.h"
#include "plug/shading/decals/decal_model.h"
#include "plug/shading/effects/particle_models.h"

#include <algorithm>

template <>
inline constexpr SMwEnum EnumOf<CPlugBulletModel::EBulletType> = {
    "EBulletType::", { "Projectile", "Laser", "Beam", "TriLaser", "ProjectileHoming", "Spear" }
};
template <>
inline constexpr SMwEnum EnumOf<CPlugBulletModel::EExplosionOccultationTest> = { "EExplosionOccultationTest::",
                                                                                 { "Binary", "Smoother" } };

namespace {

// Old bullets held the sound, particles and decal of an impact themselves. All three go to the impact model of the
// first surface.
using CImpactsRef = CMwNodRef<CPlugParticleMaterialImpactModel>;

// Returns the impact model of the first surface and creates whatever is missing on the way to it.
// Call it only when there is something to store, since the call itself turns a null `impacts` into
// an object.
CPlugParticleImpactModel& FirstImpact(CImpactsRef& impacts)
{
    if (!impacts) impacts = new CPlugParticleMaterialImpactModel;
    CMwNodRef<CPlugParticleImpactModel>& first = impacts->ImpactModels.front();
    if (!first) first = new CPlugParticleImpactModel;
    return *first;
}

// The reference is read even if it is null, so that the archive moves on to the next field. A null
// one creates no impact model and does not erase what an earlier chunk stored.
template <class Ref>
void ReadIntoFirstImpact(CClassicArchive& archive, CImpactsRef& impacts, Ref CPlugParticleImpactModel::*member)
{
    if (const Ref nod = ReadField<Ref>(archive)) FirstImpact(impacts).*member = nod;
}

// If `sizeNeedsPicture` is false, a size without a picture is kept too, but only if `impacts`
// exists already, for example because a sound was read into it before. A size alone never creates
// an impact model.
void ReadDecal(CClassicArchive& archive, CImpactsRef& impacts, bool sizeNeedsPicture)
{
    CMwNodRef<CPlugBitmap> picture;
    float size = 0;
    DoFields(archive, picture, size);
    if (picture) (FirstImpact(impacts).Decal2dModel = new CPlugDecalModel)->DiffuseA = picture;
    if (picture || (!sizeNeedsPicture && impacts)) FirstImpact(impacts).Decal2dSize = size;
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugBulletModel) = {
    .ClassId = 0x090CD000,
    .Factory = MwNew<CPlugBulletModel>,
    .Members = {
        FIELD(BulletType),
        FIELD(BulletRadius),
        FIELD(BulletVsRadiusMargin),
        FIELD(Speed),
        NODE(SpeedFromHorizonAngle, CFuncKeysReal),
        FIELD(GunSpeedCoef),
        FIELD(GunSpeedCoefRatioMin),
        FIELD(GunSpeedCoefRatioMax),
        FIELD(RestSpeed),
        FIELD(LifeTime),
        FIELD(LifeTimeAfterFirstImpact),
        FIELD(Mass),
        FIELD(FluidFriction),
        FIELD(TrajectoryUTurnDistance),
        FIELD(ImpactBouncingN),
        FIELD(ImpactBouncingT),
        FIELD(TriLaserRadiusAtOneMeter_Zoom0),
        FIELD(TriLaserRadiusAtOneMeter_Zoom1),
        FIELD(TriLaserNearMissDist),
        FIELD(ChargeDurationFull),
        FIELD(ChargeDurationStop),
        FIELD(SpearLockDist),
        FIELD(BeamMaxLength),
        FIELD(ExplosionOnImpactCount),
        FIELD(ExplosionOnEndLife),
        FIELD(ExplosionOnSurfaceMaterialId, .Values = kSurfaceNames),
        ACTION(ExplosionOnSurfaceMaterialIdNone),
        FIELD(ExplosionDetectionRadius_Resting),
        FIELD(ExplosionDetectionRadius_Flying),
        FIELD(ExplosionDamage),
        FIELD(ExplosionDamageRadius),
        FIELD(ExplosionDamageRadiusAttenuation, .Min = 0, .Max = 1),
        FIELD(ExplosionBlow),
        FIELD(ExplosionBlowRadius),
        FIELD(ExplosionBlowRadiusAttenuation, .Min = 0, .Max = 1),
        FIELD(ExplosionOccultationTest),
        FIELD(ExplosionEnergyWhenOccluded, .Min = 0, .Max = 1),
        NODE(ExplosionEnergyFromLifeTime, CFuncKeysReal),
        FIELD(HomingDist),
        FIELD(HomingPeriod),
        FIELD(HomingMaxAnglularSpeed),
        FIELD(Bo_AutoAim),
        FIELD(Bo_AimIntertia),
        FIELD(Bo_BulletHitBulletBonusDuration),
        FIELD(Bo_BulletHitBulletBonusCoef),
        FIELD(HoldTriggerToPower),
        NODE(SpeedFromTriggerDuration, CFuncKeysReal),
        FIELD(AmmoCostDuringTriggerDuration),
        NODE(SpreadCoefFormChargeDuration, CFuncKeysReal),
        FIELD(FirePeriod),
        FIELD(FireEnergyCost),
        FIELD(FireMaxEnergyStorage),
        FIELD(EnergyGainDelay),
        FIELD(DefuserFirePeriod),
        FIELD(DefuserMissAmmoLoss),
        FIELD(FireBulletCount),
        FIELD(FireBulletDispersionAngleDeg),
        FIELD(FireBulletCountSpeedCoef),
        FIELD(FireBulletPattern),
        NODE(SoundFire, CPlugSound),
        NODE(SoundAlive, CPlugSound),
        NODE(SoundReloading, CPlugSound),
        NODE(SoundGauge, CPlugSound),
        FIELD(SoundFireOffset),
        NODE(SoundAliveVolumeFromRemainingLifeTime, CFuncKeysReal),
        NODE(SoundAlivePitchFromRemainingLifeTime, CFuncKeysReal),
        NODE(ParticleModelFire, CPlugParticleEmitterModel),
        NODE(ParticleModelAlive, CPlugParticleEmitterModel),
        NODE(ImpactBounce, CPlugParticleMaterialImpactModel),
        NODE(ExplosionBullet, CPlugParticleMaterialImpactModel),
        NODE(ExplosionSurface, CPlugParticleMaterialImpactModel),
        NODE(BeamVisualModel, CPlugBeamEmitterModel),
        FIELD(HiddenDist),
        FIELD(VisualOffsetFirstPerson),
        FIELD(VisualOffsetDuration),
        FIELD(WarmUp),
        FIELD(Name),
        NODE(BitmapCrosshair, CPlugBitmap),
        NODE(BitmapCrosshairTriLaser, CPlugBitmap),
        FIELD(SizeXScreenPercent),
        FIELD(SizeYScreenPercent),
        FIELD(SizeXScreenPercentMax),
        FIELD(SizeYScreenPercentMax),
        NODE(Icon, CPlugBitmap),
        FIELD(ShowTrajectory),
        FIELD(Bo_SpModelName),
        FIELD(Bo_SpChargeDuration),
        FIELD(Bo_SpInactivityDelayBeforeCharge),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            DoUnusedNods(archive, 1);
            DoFields(archive, GmVec4(), GmVec4(), 0.f, 0.f, 0.f, 0.f);
            if (version >= 1) DoUnusedNods(archive, 1);
        }},
        {0x001, kSaved, [](Self& bullet, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 51);
            // Both calls work on one sequence of fields: the second goes on where the first stops,
            // and for some versions it needs the ExplosionBlowRadius that the first has read.
            bullet.ArchiveSettings(archive, version);
            bullet.ArchiveLaterSettings(archive, version);
        }},
        {0x002, kReadOnly, VERSIONED_STRICT(0, DoFields(archive, GmVec4(), GmVec4(), 0.f, 0.f))},
        {0x003, kSaved, VERSIONED_STRICT(6, it.ArchiveSounds(archive, version))},
        {0x004, kReadOnly, [](Self& bullet, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            ReadDecal(archive, bullet.ExplosionBullet, false);
            if (version < 1) return;
            ReadDecal(archive, bullet.ImpactBounce, true);
            DoFields(archive, u32(), u32());
        }},
        {0x005, kSaved, [](Self& bullet, CClassicArchive& archive) {
            // Version 0 holds ParticleModelAlive and the particles of the explosion. Version 1
            // adds ParticleModelFire and the particles of the bounce, in this order. Version 2
            // holds only the two members of the bullet itself.
            const u32 version = DoKnownVersion(archive, 2);
            constexpr auto kParticles = &CPlugParticleImpactModel::ParticleModel;
            DoFields(archive, bullet.ParticleModelAlive);
            if (version <= 1) ReadIntoFirstImpact(archive, bullet.ExplosionBullet, kParticles);
            if (version >= 1) DoFields(archive, bullet.ParticleModelFire);
            if (version == 1) ReadIntoFirstImpact(archive, bullet.ImpactBounce, kParticles);
        }},
        {0x006, kSaved, VERSIONED_STRICT(4, it.ArchiveBeam(archive, version))},
        {0x007, kSaved, [](Self& bullet, CClassicArchive& archive) {
            // Version 3 is written only if one of its two durations is not the usual one, because some programs cannot
            // read this version.
            const bool hasUsualTimes = bullet.Bo_SpChargeDuration == kDefaultSpChargeDuration &&
                                       bullet.Bo_SpInactivityDelayBeforeCharge == kDefaultSpInactivityDelay;
            // If version 2 is written, the durations are not in the file, and reading leaves them
            // alone, so a new bullet keeps 5000 and 1000. A bullet with 6000 and 1000 is written
            // as version 3 with both numbers.
            const u32 version = DoKnownVersion(archive, archive.IsWriting && hasUsualTimes ? 2 : 3);
            DoFields(archive, bullet.Bo_AutoAim, bullet.Bo_AimIntertia);
            if (version >= 2) DoFields(archive, bullet.Bo_SpModelName);
            if (version >= 3) DoFields(archive, bullet.Bo_SpChargeDuration, bullet.Bo_SpInactivityDelayBeforeCharge);
        }},
        {0x008, kSaved, [](Self& bullet, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            DoFields(archive, bullet.ImpactBounce, bullet.ExplosionBullet);
            if (version >= 1) DoFields(archive, bullet.ExplosionSurface);
        }},
        {0x009, kSaved, [](Self& bullet, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 3);
            DoFields(archive, bullet.BitmapCrosshair);
            if (version >= 1) DoFields(archive, bullet.Icon, bullet.Name);
            if (version >= 2) DoFields(archive, bullet.SizeXScreenPercent, bullet.SizeYScreenPercent,
                                                bullet.SizeXScreenPercentMax, bullet.SizeYScreenPercentMax);
            if (version >= 3) DoFields(archive, bullet.BitmapCrosshairTriLaser);
        }},
        // The class of bullets once had another base class, which saved the id in this chunk.
        {0x03008000, kReadOnly, STORES(it.Id)},
    },
};
// clang-format on

namespace {

// Files hold the damage as a real.
void DoDamage(CClassicArchive& archive, s32& damage)
{
    // A float has 24 bits of precision, so a damage beyond 16777216 may be rounded in the file.
    float real = float(damage);
    archive.DoReal(&real);
    // The fraction is cut off: 2.9 becomes 2. The limits are compared as doubles, because a float
    // would round INT32_MAX up to 2147483648, which does not fit in an s32. NaN would pass through
    // the clamp, and its conversion is undefined, so it is caught first.
    if (!archive.IsWriting) damage = std::isnan(real) ? 0 : s32(std::clamp<double>(real, INT32_MIN, INT32_MAX));
}

// Splits one number into two members: 0 sets ExplosionOnEndLife and a count of 0, 1 sets it with a
// count of 1, and 2 clears both. A greater number is no error and leaves both members as they
// were.
void ReadExplosionMode(CClassicArchive& archive, CPlugBulletModel& bullet)
{
    enum EMode : u32 { AtEndOfLife, AtImpactToo, Never } mode = {};
    archive.DoUncheckedEnum(&mode);
    if (mode > Never) return;
    bullet.ExplosionOnEndLife = mode != Never;
    bullet.ExplosionOnImpactCount = mode == AtImpactToo;
}

// Replaces the pattern by points that were stored without a third coordinate, which becomes 1:
// (0.5, -0.5) is turned into (0.5, -0.5, 1).
void ReadFlatPattern(CClassicArchive& archive, CFastBuffer<GmVec3>& pattern)
{
    std::vector<GmVec2> flat;
    archive.DoArray(&flat);
    pattern.clear();
    for (const auto [x, y] : flat) pattern.push_back({ x, y, 1 });
}

} // namespace

// The order of the lines is the order in the file, not that of the versions: BulletType came with
// version 30 but stands first. A new field needs a new version number, and the sequence of each
// older version has to stay unchanged. A member that a version lacks keeps its value, unless a
// line here sets it.
void CPlugBulletModel::ArchiveSettings(CClassicArchive& archive, u32 version)
{
    // ArchiveBeam may later turn this Projectile into a Laser or a Beam. Old settings thus have to
    // be read before old beam data. In the reverse order, this line would undo the type that
    // ArchiveBeam has found.
    if (version < 30) BulletType = Projectile;
    if (version < 3) ExplosionBlowRadius = 0;
    if (version < 2) FirePeriod = 100;

    if (version >= 30) DoFields(archive, BulletType);
    if (version >= 26) DoFields(archive, Id);
    DoFields(archive, Speed, Mass);
    DoDamage(archive, ExplosionDamage);
    DoFields(archive, LifeTime);
    if (version >= 1) DoFields(archive, 0.f);
    if (version >= 2) DoFields(archive, FirePeriod);
    if (version >= 3) DoFields(archive, ExplosionBlowRadius);
    if (version >= 4) DoFields(archive, FireBulletCount, FireBulletDispersionAngleDeg);
    if (version >= 5) DoFields(archive, FluidFriction);
    if (version >= 6) DoFields(archive, ImpactBouncingN);
    if (version >= 7 && version <= 41) ReadExplosionMode(archive, *this);
    if (version >= 8) DoFields(archive, ImpactBouncingT);
    // Data before version 8 has no ImpactBouncingT. The copy has to come after ImpactBouncingN has
    // been read.
    if (version < 8) ImpactBouncingT = ImpactBouncingN;
    if (version >= 9) DoFields(archive, BulletRadius);
    if (version >= 10) DoFields(archive, RestSpeed);
    if (version >= 11) DoFields(archive, HiddenDist);
    if (version >= 12) DoFields(archive, ExplosionEnergyWhenOccluded);
    if (version >= 13) DoFields(archive, ExplosionBlow);
    if (version >= 14) DoFields(archive, ExplosionEnergyFromLifeTime);
    if (version < 14) CreateDefaultEnergyCurve();
    if (version >= 15) DoFields(archive, FireEnergyCost);
    if (version >= 16) DoFields(archive, FireMaxEnergyStorage);
    if (version >= 17 && version <= 21) DoUnusedNods(archive, 1);
    if (version >= 18) DoFields(archive, ExplosionOccultationTest);
    if (version >= 19) DoFields(archive, HoldTriggerToPower, SpeedFromTriggerDuration);
    if (version >= 20) DoFields(archive, ShowTrajectory);
    if (version >= 21) DoFields(archive, SpeedFromHorizonAngle);
}

// Goes on behind SpeedFromHorizonAngle, the last field of ArchiveSettings. Data up to version 21
// has nothing here, so the members below keep their values. ReadField can only read, so its calls
// are confined to versions that are no longer written.
void CPlugBulletModel::ArchiveLaterSettings(CClassicArchive& archive, u32 version)
{
    // In the versions 22 to 43, a flag tells whether a bullet harms only what it hits. If the flag is not set, the
    // bullet harms everything within ExplosionBlowRadius.
    if (version >= 22 && version <= 43) ExplosionDamageRadius = ReadField<bool>(archive) ? 0 : ExplosionBlowRadius;
    if (version >= 23) DoFields(archive, HomingDist, HomingPeriod);
    if (version >= 24) DoFields(archive, HomingMaxAnglularSpeed);
    if (version >= 27) DoFields(archive, GunSpeedCoef, GunSpeedCoefRatioMin, GunSpeedCoefRatioMax);
    if (version >= 28) DoFields(archive, FireBulletCountSpeedCoef);
    if (version >= 29) DoFields(archive, ExplosionBlowRadiusAttenuation);
    if (version >= 31) DoFields(archive, TriLaserRadiusAtOneMeter_Zoom0);
    // Version 31 has a single radius, which counts for both members.
    if (version == 31) TriLaserRadiusAtOneMeter_Zoom1 = TriLaserRadiusAtOneMeter_Zoom0;
    if (version >= 32) DoFields(archive, TriLaserRadiusAtOneMeter_Zoom1);
    if (version >= 33) DoFields(archive, ChargeDurationFull, ChargeDurationStop);
    if (version >= 34) DoFields(archive, SpearLockDist);
    if (version >= 35) DoFields(archive, EnergyGainDelay);
    if (version == 36) ReadFlatPattern(archive, FireBulletPattern);
    if (version >= 37) archive.DoArray(&FireBulletPattern);
    if (version >= 38) DoFields(archive, TrajectoryUTurnDistance);
    if (version >= 39) DoFields(archive, AmmoCostDuringTriggerDuration, SpreadCoefFormChargeDuration);
    if (version >= 40) DoFields(archive, ExplosionDetectionRadius_Resting);
    if (version >= 41) DoFields(archive, ExplosionDetectionRadius_Flying);
    if (version >= 42) DoFields(archive, ExplosionOnEndLife);
    // The flag gives a count of 1 or 0. The count of version 49 took the flag's place in the file,
    // so it stands before LifeTimeAfterFirstImpact, although that field came with version 43.
    if (version >= 42 && version <= 48) ExplosionOnImpactCount = ReadField<bool>(archive);
    if (version >= 49) DoFields(archive, ExplosionOnImpactCount);
    if (version >= 43) DoFields(archive, LifeTimeAfterFirstImpact);
    if (version >= 44) DoFields(archive, ExplosionDamageRadius, ExplosionDamageRadiusAttenuation);
    if (version >= 45) DoFields(archive, BulletVsRadiusMargin);
    if (version >= 46) DoFields(archive, Bo_BulletHitBulletBonusDuration, Bo_BulletHitBulletBonusCoef);
    if (version >= 47) DoFields(archive, DefuserFirePeriod);
    if (version >= 48) DoFields(archive, DefuserMissAmmoLoss);
    if (version >= 50) DoFields(archive, ExplosionOnSurfaceMaterialId);
    if (version >= 51) DoFields(archive, TriLaserNearMissDist);
}

// In old data, the sounds of impacts stand between the others: version 1 has SoundFire, the sound
// of the explosion, SoundAlive and the sound of the bounce. From version 3 on, the impact models
// are no longer touched here.
void CPlugBulletModel::ArchiveSounds(CClassicArchive& archive, u32 version)
{
    DoFields(archive, SoundFire);
    if (version <= 2) ReadIntoFirstImpact(archive, ExplosionBullet, &CPlugParticleImpactModel::Sound);
    DoFields(archive, SoundAlive);
    if (version == 1 || version == 2) ReadIntoFirstImpact(archive, ImpactBounce, &CPlugParticleImpactModel::Sound);
    if (version >= 2) DoFields(archive, SoundFireOffset);
    if (version >= 4) DoFields(archive, SoundReloading);
    if (version >= 5) DoFields(archive, SoundGauge);
    if (version >= 6) DoFields(archive, SoundAliveVolumeFromRemainingLifeTime, SoundAlivePitchFromRemainingLifeTime);
    if (version < 6) EnsureSoundCurves();
}

void CPlugBulletModel::ArchiveBeam(CClassicArchive& archive, u32 version)
{
    // The version has to be tested first: `&&` then skips ReadField for version 4, which has no
    // such flag.
    if (version <= 3 && ReadField<bool>(archive)) BulletType = Beam;
    DoFields(archive, BeamMaxLength);
    // Version 0 has a width and a material, from which the beam model is made: a width of 3 gives
    // a Radius of 1.5. Without a material, BeamVisualModel stays as it was. The return also skips
    // the step below that makes a Laser of a Projectile.
    if (version == 0) {
        float width = 0;
        CMwNodRef<CPlugMaterial> material;
        DoFields(archive, width, material);
        if (!material) return;
        BeamVisualModel = new CPlugBeamEmitterModel;
        BeamVisualModel->Material = material;
        BeamVisualModel->Radius = width / 2;
        return;
    }
    DoFields(archive, BeamVisualModel);
    // In the versions 1 to 3, a beam model turns a projectile into a laser. The test for
    // Projectile protects a Beam that the flag has just set, and any other type that the settings
    // have stored.
    if (version <= 3 && BulletType == Projectile && BeamVisualModel) BulletType = Laser;
    if (version >= 2) DoFields(archive, VisualOffsetFirstPerson);
    if (version >= 3) DoFields(archive, VisualOffsetDuration);
}

void CPlugBulletModel::OnCreate()
{
    CreateDefaultEnergyCurve();
    EnsureSoundCurves();
}

// Drops the bitmap of the tri-laser's crosshair if the bitmap has no sprites, because the crosshair is to be made of
// sprites.
void CPlugBulletModel::OnArchiveRead()
{
    if (BitmapCrosshairTriLaser && (!BitmapCrosshairTriLaser->Atlas || BitmapCrosshairTriLaser->Atlas->Sprites.empty()))
        BitmapCrosshairTriLaser = nullptr;
}

// Replaces the curve, even if there is one. From the second key on, the value halves with each
// key: 1 at 0.06666, 0.5 at 0.2, 0.25 at 0.4 and 0.125 at 0.6.
void CPlugBulletModel::CreateDefaultEnergyCurve()
{
    ExplosionEnergyFromLifeTime = MakeCurve(
        { { 0, 1 }, { 0.06666f, 1 }, { 0.2f, 0.5f }, { 0.4f, 0.25f }, { 0.6f, 0.125f } }, EFuncRealInterp::Hermite);
}

// Fills in a constant curve of 1 only where a curve is missing. Curves that were set before stay,
// so repeated calls do no harm.
void CPlugBulletModel::EnsureSoundCurves()
{
    for (CCurveRef* curve : { &SoundAliveVolumeFromRemainingLifeTime, &SoundAlivePitchFromRemainingLifeTime })
        if (!*curve) *curve = FlatCurve(1);
}
