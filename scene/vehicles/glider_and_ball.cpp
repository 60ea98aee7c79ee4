/*
 * Registers the glider, the ball and their tunings with the class system, so that they can be
 * created by id and their settings edited by name. The two tunings share one table macro, as they
 * have the same members and the same saved chunk.
 */
#include "scene/vehicles/glider_and_ball.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CSceneVehicleGlider) = {
    .ClassId = 0x0A080000,
    .Factory = MwNew<CSceneVehicleGlider>,
    .Members = {
        FIELD(LinearAccel),
        FIELD(LinearFriction),
        FIELD(PitchAccel),
        FIELD(PitchFriction),
        FIELD(YawAccel),
        FIELD(YawFriction),
        FIELD(RollAccel),
        FIELD(RollFriction),
        FIELD(LiftCoef),
        FIELD(Surface),
        FIELD(DragCoef),
        FIELD(FrontSurface),
        FIELD(Mass),
        FIELD(FluidDensity),
        FIELD(GravityCoef),
    },
};

MW_CLASS_TABLE(CSceneVehicleBall) = {
    .ClassId = 0x0A061000,
    .Factory = MwNew<CSceneVehicleBall>,
};

// A member that holds a speed in metres a second. Tools read and write it in kilometres an hour.
#define KMH(name) ROW(name, EMwParam::Real, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { out.Store(SpeedToKmh(static_cast<Self&>(nod).name)); }, EMwParam::Real}, \
    .Set = {[](CMwNod& nod, const void* kmh) { \
        static_cast<Self&>(nod).name = SpeedFromKmh(*static_cast<const float*>(kmh)); }, EMwParam::Real})

// Tools see both speeds in km/h through KMH, but the chunk stores the fields as they are, in
// metres a second: a MaxSpeed set to 200 is saved as about 55.56. The order in STORES is the order
// in the file, so changing it breaks files already saved.
#define TUNING_TABLE(name, id) MW_CLASS_TABLE(name) = {                                                 \
    .ClassId = id,                                                                                      \
    .Factory = MwNew<name>,                                                                             \
    .Members = { KMH(MaxSpeed), KMH(ReverseMaxSpeed), NODE(AccelCurve, CFuncKeysReal) },                \
    .Chunks = { {0x000, kSaved, STORES(it.MaxSpeed, it.ReverseMaxSpeed, it.AccelCurve)} },              \
}
TUNING_TABLE(CSceneVehicleGliderTuning, 0x0A03C000);
TUNING_TABLE(CSceneVehicleBallTuning, 0x0A02A000);
// clang-format on
