/*
 * Describes the camera model to the class system: its id, how to create one, its members by name,
 * and the chunks that hold its values. Members and chunks are separate lists in a different order,
 * so a new value that should be both named and stored has to be entered in both. An offset is one
 * value in a chunk but three members, for which the OFFSET macro pastes the names together.
 */
#include "plug/vehicle/vehicle_camera_race3_model.h"

#include "plug/physics/strict_version.h"

// clang-format off
#define OFFSET(name) \
    FIELD_AS(name##Delta, name##Offset.Delta), \
    FIELD_AS(name##TimeUp, name##Offset.TimeUp), \
    FIELD_AS(name##TimeDown, name##Offset.TimeDown)

// OFFSET(SlerpSpeed) yields SlerpSpeedDelta, SlerpSpeedTimeUp and SlerpSpeedTimeDown, all taken
// from SlerpSpeedOffset, and stands beside the plain SlerpSpeed without a clash. ExtraReal and Id
// appear only in chunks, so they are stored without being listed as members. Chunk 0x000 holds the
// bulk of the values, including the three curves, while LookAtFactor and DefaultFov are in 0x002.
MW_CLASS_TABLE(CPlugVehicleCameraRace3Model) = {
    .ClassId = 0x090EF000,
    .Factory = MwNew<CPlugVehicleCameraRace3Model>,
    .Members = {
        FIELD(LookAtFactor),
        FIELD(DefaultFov),
        FIELD(FollowWheelsPlane),
        FIELD(ForceUpV010),
        FIELD(StickToIdeal),
        FIELD(Up),
        FIELD(Far),
        FIELD(RadiusDamperKi),
        FIELD(RadiusDamperKa),
        NODE(SlerpSpeedModulationFromSpeed, CFuncKeysReal),
        FIELD(SlerpSpeed),
        FIELD(SlerpSpeedFlyingBehavior),
        FIELD(SlerpSpeedCamUp),
        FIELD(SlerpSpeedCamUpFlyingBehavior),
        NODE(LookAtFactorFromUpSpeedRatio, CFuncKeysReal),
        FIELD(StateFlyingLookAtStep),
        NODE(FlyingLookDownFactorFromSpeedRatio, CFuncKeysReal),
        FIELD(ConstantFlyingLookDownFactor),
        FIELD(FlyingLookDownFactorKi),
        FIELD(FlyingLookDownFactorKa),
        OFFSET(SlerpTargetCamUp),
        OFFSET(SlerpTargetPos),
        OFFSET(SlerpTargetPosNormalBehavior),
        OFFSET(SlerpTargetPosFlying),
        OFFSET(SlerpSpeed),
        OFFSET(SlerpSpeedCamUp),
        OFFSET(InputGasFar),
        OFFSET(InputBrakeFar),
        OFFSET(InputSteerFar),
        OFFSET(EventTurboFov),
        OFFSET(EventTurboFar),
        OFFSET(EventChangeGearFar),
        OFFSET(EventBurningLookAtFactor),
        OFFSET(EventBurningRadius),
        OFFSET(StateFlyingRadius),
        OFFSET(StateFlyingLookAtFactor),
        FIELD(MinSpeed),
        FIELD(MinSpeed2),
        FIELD(FlyDurationBeforeFlyingBehavior),
        FIELD(InputNoSteerDurationBeforeReset),
        FIELD(InputSteerDurationBeforeBurnoutShowView),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.SlerpSpeed, it.Up, it.Far, it.FlyDurationBeforeFlyingBehavior,
            it.InputNoSteerDurationBeforeReset, it.InputSteerDurationBeforeBurnoutShowView, it.MinSpeed, it.MinSpeed2,
            it.SlerpTargetPosNormalBehaviorOffset, it.SlerpTargetPosFlyingOffset, it.SlerpTargetPosOffset,
            it.SlerpTargetCamUpOffset, it.SlerpSpeedFlyingBehavior, it.SlerpSpeedOffset, it.SlerpSpeedCamUp,
            it.SlerpSpeedCamUpFlyingBehavior, it.SlerpSpeedCamUpOffset, it.StateFlyingLookAtFactorOffset,
            it.StateFlyingLookAtStep, it.StateFlyingRadiusOffset, it.ConstantFlyingLookDownFactor,
            it.FlyingLookDownFactorKi, it.FlyingLookDownFactorKa, it.RadiusDamperKi, it.RadiusDamperKa,
            it.InputGasFarOffset, it.InputBrakeFarOffset, it.InputSteerFarOffset, it.EventTurboFovOffset,
            it.EventTurboFarOffset, it.EventChangeGearFarOffset, it.EventBurningLookAtFactorOffset,
            it.EventBurningRadiusOffset, it.SlerpSpeedModulationFromSpeed, it.LookAtFactorFromUpSpeedRatio,
            it.FlyingLookDownFactorFromSpeedRatio)},
        {0x001, kSaved, STORES(it.ExtraReal)},
        {0x002, kSaved, STORES(it.LookAtFactor, it.DefaultFov)},
        {0x003, kSaved, STORES(it.FollowWheelsPlane, it.ForceUpV010)},
        {0x004, kSaved, STORES(it.Id)},
    },
};
// clang-format on

void CPlugVehicleCameraRace3Model::SOffset::Archive(CClassicArchive& archive)
{
    // The order of these three fields is part of the stored form. Chunk 0x000 holds 16 offsets, so
    // a change here would alter the layout of each of them.
    DoFields(archive, Delta, TimeUp, TimeDown);
}
