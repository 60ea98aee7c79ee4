/*
 * Loads and saves what cars built from one model have in common: the names of joints and lights on
 * the body, the look, sounds, emitters and damage values. The class table lists the chunks, and
 * the functions above it read or write their contents. Chunk 0x006 sets the number of
 * SharedEntries and must come first, since the chunks of names, wheels, dampers and lights do not
 * store that number. Loading also derives two things: the damage tables, and which dampers
 * stretch.
 */
#include "plug/vehicle/vehicle_vis_model_shared.h"

#include "curve/noise.h"
#include "plug/physics/strict_version.h"
#include "plug/vehicle/vehicle_material.h"
#include "system/archive_nod.h"

#include <algorithm>

namespace {

using CShared = CPlugVehicleVisModelShared;

// Reads or writes names. Behind each name stands a flag that is no longer used.
template <class... Id> void DoNames(CClassicArchive& archive, Id&&... names)
{
    (DoFields(archive, names, bool()), ...);
}
// One u32 for the name and one for the flag, so 8 bytes. DoCount takes the least size of an
// element, which makes 32 bytes for the four names of a wheel.
constexpr u32 kSmallestName = 2 * sizeof(u32);

// Reads or writes only the length of SharedEntries. The names, wheels, dampers and lights of these entries are in
// chunks of their own.
void DoEntryCount(CShared& model, CClassicArchive& archive)
{
    // An entry has at least the two names of layout 0, PilotHeadJoint and MainLight. A size that
    // counted the names of higher layouts would be too large for old files.
    archive.DoCount(&model.SharedEntries, 2 * kSmallestName);
}

// For DoEntryNames and DoWheels: the newer a chunk is, the larger is its `layout`, and the more the chunk holds.
void DoEntryNames(CShared& model, CClassicArchive& archive, u32 layout)
{
    for (SPlugVehicleRigNames& entry : model.SharedEntries) {
        DoNames(archive, entry.PilotHeadJoint, entry.MainLight);
        // The first of these names is dropped on reading and written as an empty id; the second is
        // kept, so saving does not lose it.
        if (layout >= 2) DoNames(archive, CMwId(), entry.UnusedId);
        if (layout >= 1) DoFields(archive, entry.DetailLevel);
    }
}

void DoWheels(CShared& model, CClassicArchive& archive, u32 layout)
{
    for (SPlugVehicleRigNames& entry : model.SharedEntries) {
        archive.DoCount(&entry.Wheels, 4 * kSmallestName);
        for (SPlugVehicleRigNames::SWheel& wheel : entry.Wheels) {
            DoNames(archive, wheel.WheelJoint, wheel.SteeredJoint, wheel.SuspendedJoint, wheel.Projector);
            if (layout >= 2) DoNames(archive, wheel.UnusedId);
            DoFields(archive, wheel.PhysicsWheel);
            if (layout >= 1) DoFields(archive, wheel.IsSteerable);
        }
    }
}

void DoDampers(CShared& model, CClassicArchive& archive)
{
    for (SPlugVehicleRigNames& entry : model.SharedEntries) {
        archive.DoCount(&entry.Dampers, 3 * kSmallestName);
        for (SPlugVehicleRigNames::SDamper& damper : entry.Dampers) {
            DoNames(archive, damper.DamperJoint, damper.TopJoint, damper.BottomJoint);
            DoFields(archive, damper.Stretches, damper.Spins, damper.Wheel);
        }
    }
}

void DoLights(CShared& model, CClassicArchive& archive)
{
    for (SPlugVehicleRigNames& entry : model.SharedEntries) {
        archive.DoCount(&entry.Lights, kSmallestName);
        for (SPlugVehicleRigNames::SLight& light : entry.Lights) {
            DoNames(archive, light.Light);
            DoFields(archive, light.IsRear);
        }
    }
}

// Skips a list that files hold for each of the SharedEntries, because nothing uses these lists any more.
void SkipEntryRecords(CShared& model, CClassicArchive& archive)
{
    for (size_t entry = 0; entry < model.SharedEntries.size(); ++entry) {
        u32 count = 0;
        // Each record has to be read field by field in this order, or whatever follows would be
        // read from the wrong place.
        for (archive.DoNat32(&count); count != 0; --count)
            DoFields(archive, u32(), OldNod(), u32(), u32(), u32(), bool());
    }
}

void ReadExtraNodsAndIndices(CShared& model, CClassicArchive& archive)
{
    // Chunk 0x014 holds the same emitter list alone. Here, a list of numbers for each entry
    // follows it, which is read into `unused` and dropped.
    archive.DoNodList(&model.EmitterModels);
    std::vector<u32> unused;
    for (size_t entry = 0; entry < model.SharedEntries.size(); ++entry) archive.DoArray(&unused);
}

// Reads the material groups of old files, which hold them as plain lists and not yet as objects. There may be at most
// as many groups as a file can have objects.
void ReadPlainMaterialGroups(CShared& model, CClassicArchive& archive)
{
    u32 count = ReadField<u32>(archive);
    // The limit is tested before a group is made, so a damaged count cannot cause a flood of
    // objects. Groups that the model already has count towards it, as the new ones are added
    // behind them.
    if (model.MaterialGroups.size() + count > kMaxNodeCount) archive.ThrowCorrupted("Too many material groups");
    for (; count != 0; --count)
        archive.DoArray(&model.MaterialGroups.emplace_back(new CPlugVehicleMaterialGroup)->MaterialIds);
}

// DoLook and the old chunk 0x01A share this order, so a change here alters how both are read.
// MaterialWheels is left out because 0x01A lacks it.
void DoBodyMaterials(SPlugVehicleLook& look, CClassicArchive& archive)
{
    DoFields(archive, look.MaterialSkin, look.MaterialGlass, look.MaterialDetails, look.MaterialPilot);
}

void DoBodyLights(SPlugVehicleLook& look, CClassicArchive& archive)
{
    DoFields(archive, look.LightFront, look.LightFrontSmall, look.LightRear, look.ProjShadow, look.ProjFront);
}

void DoLook(SPlugVehicleLook& look, CClassicArchive& archive)
{
    // Version 0 holds only MaterialGhost; the other parts of the look can come from the chunks
    // 0x01A to 0x01D. Version 1 has seven more nodes between MaterialBrakeDisc and the lights,
    // which are read and dropped.
    const u32 version = DoKnownVersion(archive, 2);
    DoFields(archive, look.MaterialGhost);
    if (version == 0) return;
    DoBodyMaterials(look, archive);
    DoFields(archive, look.MaterialWheels, look.MaterialLightRear, look.MaterialBrakeDisc);
    if (version < 2) DoUnusedNods(archive, 7);
    DoBodyLights(look, archive);
    DoFields(archive, look.ProjWheelShadow, look.FakeShadBottom, look.FakeShadTop);
}

} // namespace

// clang-format off
#define PART_FIELD(part, field) FIELD_AS(RigidPartId##part##field, PartMotions[kVehicle##part].field)
// PART_MOTION(LDoor) gives ten members. The first is RigidPartIdLDoorMinAngle, which stands for
// PartMotions[kVehicleLDoor].MinAngle, so the argument must be the ending of a part constant.
#define PART_MOTION(part) \
    PART_FIELD(part, MinAngle), PART_FIELD(part, MaxAngle), \
    PART_FIELD(part, ExpulsionVel), PART_FIELD(part, ExpulsionAngularVel), \
    PART_FIELD(part, MinAngleRebound), PART_FIELD(part, MaxAngleRebound), PART_FIELD(part, RotationFriction), \
    PART_FIELD(part, AngularVelCoef), PART_FIELD(part, LinearVelCoef), PART_FIELD(part, GravityCoef)

// Where a chunk grew, the old ids stay as read-only rows and the newest is saved: entry names are
// read from 0x007, 0x00E and 0x010, but written only to 0x010. The order of fields in the old rows
// has to stay as it is, or old files are misread. No row stores PartMotions or JitterFunc, so
// loaded models keep what the constructor gives them.
MW_CLASS_TABLE(CPlugVehicleVisModelShared) = {
    .ClassId = 0x090E8000,
    .Factory = MwNew<CPlugVehicleVisModelShared>,
    .Members = {
        FIELD(PilotHeadImpulseInMax),
        FIELD(PilotHeadImpulseOutMax),
        FIELD(PilotHeadNormAngleMax),
        FIELD(PilotHeadNormAngleKi),
        FIELD(PilotHeadNormAngleKa),
        FIELD(SoundEngineVolume, .Min = 0, .Max = 1),
        FIELD(SoundImpactVolume, .Min = 0, .Max = 1),
        FIELD(SoundSkidConcreteVolume, .Min = 0, .Max = 1),
        FIELD(SoundSkidSandVolume, .Min = 0, .Max = 1),
        FIELD(SoundWheelImpact_Hard_Threshold),
        FIELD(SoundWheelImpact_Soft_Threshold),
        FIELD(SoundBodyImpact_Hard_Threshold),
        FIELD(SoundBodyImpact_Soft_Threshold),
        FIELD(DamageRelSpeedThreshold_Base),
        FIELD(DamageRelSpeedCoef_Base),
        FIELD(DamageRelSpeedThreshold_Top),
        FIELD(DamageRelSpeedCoef_Top),
        FIELD(DamageWheelTwistAngleDeg),
        FIELD(DamageBodyTwistAngleDeg),
        FIELD(ILightSelfIllum),
        FIELD(ILightRear),
        FIELD(ILightRearBrake),
        FIELD(ILightFront),
        NODE(BrakeHeatSpeedFromFBrake, CFuncKeysReal),
        FIELD(BrakeCoolingSpeed),
        NODE(WaterSplashFromSpeed, CFuncKeysReal),
        NODE(DirtSpeedFromVehicleSpeed, CFuncKeysReal),
        NODE(JitterFunc, CFuncNoise),
        NODE(JitterDistFromSpeed, CFuncKeysReal),
        NODE(ExplosionEmitterModel, CPlugParticleEmitterModel),
        NODE(GlassSmashParticleModel, CPlugParticleEmitterModel),
        NODE(WaterSplashParticleModel, CPlugParticleEmitterModel),
        FIELD_AS(MaterialSkin, Look.MaterialSkin),
        FIELD_AS(MaterialGlass, Look.MaterialGlass),
        FIELD_AS(MaterialDetails, Look.MaterialDetails),
        FIELD_AS(MaterialPilot, Look.MaterialPilot),
        FIELD_AS(MaterialWheels, Look.MaterialWheels),
        FIELD_AS(MaterialLightRear, Look.MaterialLightRear),
        FIELD_AS(MaterialBrakeDisc, Look.MaterialBrakeDisc),
        FIELD_AS(MaterialGhost, Look.MaterialGhost),
        FIELD_AS(LightFront, Look.LightFront),
        FIELD_AS(LightFrontSmall, Look.LightFrontSmall),
        FIELD_AS(LightRear, Look.LightRear),
        FIELD_AS(ProjShadow, Look.ProjShadow),
        FIELD_AS(ProjWheelShadow, Look.ProjWheelShadow),
        FIELD_AS(ProjFront, Look.ProjFront),
        FIELD_AS(FakeShadBottom, Look.FakeShadBottom),
        FIELD_AS(FakeShadTop, Look.FakeShadTop),
        PART_MOTION(LDoor),
        PART_MOTION(RDoor),
        PART_MOTION(Hood),
        PART_MOTION(Trunk),
    },
    .Chunks = {
        {0x000, kReadOnly}, {0x001, kReadOnly}, {0x002, kReadOnly},
        {0x003, kReadOnly}, {0x004, kReadOnly}, {0x005, kReadOnly},
        {0x006, kSaved, RUNS(DoEntryCount(it, archive))},
        {0x007, kReadOnly, RUNS(DoEntryNames(it, archive, 0))},
        {0x008, kReadOnly, RUNS(DoWheels(it, archive, 0))},
        {0x009, kSaved, RUNS(DoDampers(it, archive))},
        {0x00A, kSaved, RUNS(DoLights(it, archive))},
        {0x00B, kReadOnly, RUNS(SkipEntryRecords(it, archive))},
        {0x00C, kReadOnly, RUNS(ReadPlainMaterialGroups(it, archive))},
        {0x00D, kReadOnly, RUNS(SkipEntryRecords(it, archive))},
        {0x00E, kReadOnly, RUNS(DoEntryNames(it, archive, 1))},
        {0x00F, kReadOnly, RUNS(DoWheels(it, archive, 1))},
        {0x010, kSaved, RUNS(DoEntryNames(it, archive, 2))},
        {0x011, kReadOnly, RUNS(ReadExtraNodsAndIndices(it, archive))},
        {0x012, kSaved, RUNS(archive.DoNodList(&it.MaterialGroups))},
        {0x013, kReadOnly, STORES(it.DirtSpeedFromVehicleSpeed, OldNod(), it.WaterSplashFromSpeed)},
        {0x014, kSaved, RUNS(archive.DoNodList(&it.EmitterModels))},
        {0x015, kSaved, RUNS(DoWheels(it, archive, 2))},
        {0x016, kSaved, STORES(it.BrakeHeatSpeedFromFBrake, it.BrakeCoolingSpeed)},
        {0x017, kSaved, STORES(it.SoundEngineVolume, it.SoundSkidSandVolume, it.SoundSkidConcreteVolume,
            it.SoundImpactVolume, it.SoundWheelImpact_Hard_Threshold, it.SoundWheelImpact_Soft_Threshold,
            it.SoundBodyImpact_Hard_Threshold, it.SoundBodyImpact_Soft_Threshold)},
        {0x018, kSaved, STORES(it.ExplosionEmitterModel)},
        {0x019, kReadOnly, STORES(OldNods<2>())},
        {0x01A, kReadOnly, [](Self& model, CClassicArchive& archive) {
            DoBodyMaterials(model.Look, archive);
            DoBodyLights(model.Look, archive);
        }},
        {0x01B, kReadOnly, STORES(it.Look.MaterialWheels, it.Look.ProjWheelShadow)},
        {0x01C, kReadOnly, [](Self& model, CClassicArchive& archive) {
            DoFields(archive, model.Look.MaterialBrakeDisc);
            // This chunk has no rear light material, so it is taken from MaterialDetails. That is
            // read by 0x01A, which therefore has to come before this chunk.
            model.Look.MaterialLightRear = model.Look.MaterialDetails;
        }},
        {0x01D, kReadOnly, STORES(it.Look.FakeShadBottom)},
        {0x01E, kSaved, RUNS(DoLook(it.Look, archive))},
        {0x01F, kSaved, [](Self& model, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            DoFields(archive, model.GlassSmashParticleModel);
            if (version >= 1) DoFields(archive, model.WaterSplashParticleModel);
        }},
        {0x020, kSaved, [](Self& model, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            DoFields(archive, model.ILightSelfIllum, model.ILightRear);
            if (version >= 1) DoFields(archive, model.ILightRearBrake, model.ILightFront);
        }},
        {0x021, kSaved, [](Self& model, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            DoFields(archive, model.DirtSpeedFromVehicleSpeed, model.WaterSplashFromSpeed);
            if (version == 0) return;
            DoFields(archive, model.DamageRelSpeedThreshold_Base, model.DamageRelSpeedCoef_Base,
                     model.DamageRelSpeedThreshold_Top, model.DamageRelSpeedCoef_Top);
            // The tables are derived and not stored, so they have to be made again once the values
            // have been read.
            if (!archive.IsWriting) model.UpdateDamageTables();
        }},
    },
};

// The rows must stand in the order of the part constants such as kVehicleLDoor, which serve as
// indices into PartMotions. Each hinge has 0 as one end of its range: the left door and the hood
// swing to negative angles, the right door and the trunk to positive ones.
CPlugVehicleVisModelShared::CPlugVehicleVisModelShared()
    : JitterFunc(new CFuncNoise), PartMotions{
        //               axis       direction    expulsion      MinAngle, rebound MaxAngle, rebound friction, factors
        {CMwId("LDoor"), {0, 1, 0}, { 1, 0, -1}, { 4, 0, 0}, 6, -0.261799f, 0.5f, 0,         0,    0.3f, 2, 0.03f, 0.5f},
        {CMwId("RDoor"), {0, 1, 0}, {-1, 0, -1}, {-4, 0, 0}, 6,  0,         0,    0.261799f, 0.5f, 0.3f, 2, 0.03f, 0.5f},
        {CMwId("Hood"),  {1, 0, 0}, { 0, 1,  1}, { 0, 6, 0}, 6, -0.1309f,   0.2f, 0,         0,    0.3f, 1, 0.5f,  0.5f},
        {CMwId("Trunk"), {1, 0, 0}, { 0, 1, -1}, { 0, 3, 0}, 6,  0,         0,    0.1309f,   0.2f, 0.3f, 1, 0.5f,  0.5f},
    }
// clang-format on
{
    JitterFunc->ScaleX = JitterFunc->PeriodX = 50;
    JitterFunc->PeriodT = 1;
    UpdateDamageTables();
}

void CPlugVehicleVisModelShared::OnArchiveRead()
{
    // Dampers at these four joints stretch in any case, also when a file says otherwise. The flag
    // is only turned on here, never off, and a later save writes it as true.
    const CMwId suspensions[] = { CMwId("FLSusp"), CMwId("FRSusp"), CMwId("RLSusp"), CMwId("RRSusp") };
    for (SPlugVehicleRigNames& entry : SharedEntries)
        for (SPlugVehicleRigNames::SDamper& damper : entry.Dampers)
            if (std::ranges::count(suspensions, damper.DamperJoint)) damper.Stretches = true;
}

// Without a match the answer is 0, the same as for a match in the first entry. With the detail
// levels 1, 2, 2, a search for 2 gives 1, and one for 5 gives 0. An empty list also gives 0, so
// the caller has to know that there are entries before it uses the index.
u32 CPlugVehicleVisModelShared::FindEntryIndex(u32 detailLevel) const
{
    const auto found = std::ranges::find(SharedEntries, detailLevel, &SPlugVehicleRigNames::DetailLevel);
    return found == SharedEntries.end() ? 0 : u32(found - SharedEntries.begin());
}

// The last element of each table gets the _Top value and the others get _Base, so `back` must be
// set after `fill`. Call this again after a change to any of the four values.
void CPlugVehicleVisModelShared::UpdateDamageTables()
{
    DamageRelSpeedThresholds.fill(DamageRelSpeedThreshold_Base);
    DamageRelSpeedThresholds.back() = DamageRelSpeedThreshold_Top;
    DamageRelSpeedCoefs.fill(DamageRelSpeedCoef_Base);
    DamageRelSpeedCoefs.back() = DamageRelSpeedCoef_Top;
}
