/*
 * Turns the chooser's settings into the state that the scene draws, for one vehicle or one
 * character. PoseVehicle overwrites the vehicle's pose at each call, but the turn of the wheels
 * builds on the angle of the call before. PoseCharacter changes only some bits of the flags and
 * keeps the rest. Steering and damper movement both follow GetWave, so they swing in step.
 */
#include "game/asset_editors/skins/preview_settings.h"

#include "core/gm/gm_real.h"
#include "hms/solid_vis_cst.h"
#include "plug/vehicle/vehicle_phy_model.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/vehicles/visuals/vehicle_vis.h"

float SGameSkinChooserPreview::GetWave(u32 timeMs)
{
    // A triangle wave: at 0 ms it is 1 - 2 * |0 - 1| = -1, at 750 ms 0, at 1500 ms 1, at 2250 ms 0
    // again.
    constexpr u32 kHalf = 1500;
    const u32 time = timeMs % (2 * kHalf);
    return 1 - 2 * std::fabs(float(time) / kHalf - 1);
}

// Returns how far a door, the hood or the trunk can swing open: of the two limits of its hinge, the one farther from 0.
static float GetOpenAngle(const SPlugVehiclePartMotion& part)
{
    // The sign is kept, because it tells which way the part swings: limits of -1.2 and 0.1 give
    // -1.2.
    return std::fabs(part.MinAngle) > std::fabs(part.MaxAngle) ? part.MinAngle : part.MaxAngle;
}

void SGameSkinChooserPreview::PoseVehicle(SVehicleVis& vehicle, const CPlugVehiclePhyModel& model, const GmIso4& place,
                                          u32 timeMs, float period) const
{
    // The damper moves between -0.5 and 0.5. The same value goes into the height of the vehicle
    // and into DamperLen of the wheels, so the two must be changed together.
    const float wave = GetWave(timeMs), damper = DamperCompression ? wave / 2 : 0;
    SVehicleVisState& state = vehicle.PrevState;
    state.Location = place;
    state.Location.Transl.y += damper;
    state.Gear = ExhaustFlame ? 2 : 1; // the exhaust shows flames when the gear changes
    state.LightsOn = Night;
    state.Dirt = Dirty;
    state.IsBraking = Brake;
    state.DamageLevels.fill(Damaged);
    vehicle.IsDisplayed = Visual;

    const SPlugVehicleVisQuality* const body = vehicle.GetModelBody();
    const CVehicleRig* const rig = vehicle.GetRig();
    for (u32 i = 0; i < kVehiclePartCount; ++i) {
        using enum SVehicleVisState::EPartMode;
        // Detached wins over Open, but the angle below is set for both, so a detached part can
        // also be turned open.
        state.PartModes[i] = Detached ? kDetached : Open ? kSwinging : kShut;
        state.PartAngles[i] = Open && body ? 2 * GetOpenAngle(body->PartMotions[i]) : 0;
        if (!Detached || !rig || !rig->HasPart(i)) continue;
        // This needs the mode and angle of part i and the final Location, damper included, so it
        // must come after all of them are set.
        const GmIso4 hinge = rig->GetPartPlaceInVehicle(i, state).MultLeft(state.Location);
        state.PartPoses[i] = { GmQuat().SetFromMat3(hinge), hinge.Transl };
    }
    // The state and the model may have different numbers of wheels, and the smaller number keeps
    // both indexes valid.
    for (u32 i = 0; i < std::min(state.Wheels.size(), model.Wheels.size()); ++i) {
        SVehicleVisState::SWheel& wheel = state.Wheels[i];
        const float radius = model.Wheels[i].Radius;
        // At 1 m/s the distance equals the period in seconds: 0.02 s with a radius of 0.4 m gives
        // 0.05 rad. A radius of 0 would divide by zero.
        const float turn = radius > 0 ? period / radius : 0; // the wheels turn as at 1 m/s
        wheel.RotAngle = WheelsRotate ? WrapRealToRange(wheel.RotAngle + turn, 0, SVehicleVisState::kRotAngleRange) : 0;
        // Steering swings up to 30 degrees to each side.
        wheel.SteerAngle = WheelsRotate && model.IsWheelSteering(i) ? wave * kPi / 6 : 0;
        wheel.DamperLen = damper;
        wheel.IsBroken = Damaged;
    }
}

void SGameSkinChooserPreview::PoseCharacter(SCharVisInstance& character) const
{
    constexpr u32 kHasTeam = 1 << 2, kSpeaks = 1 << 5, kSkinShift = 6, kSkinBits = 0xF << kSkinShift;
    SSceneCharVisState& state = character.State;
    state.State = Eliminated ? u32(ECharPhyState::Deactivated) : 0;
    // The bits are cleared first, because the next line can only set bits: Evolution 1 after 2
    // would otherwise give 3.
    state.VisFlags &= ~(kHasTeam | kSpeaks | kSkinBits);
    // Evolution 2 with a team and speech gives 128 + 4 + 32 = 164. Evolution has four bits, so it
    // must stay below 16.
    state.VisFlags |= Evolution << kSkinShift | (Team > 0 ? kHasTeam : 0) | (Speaking ? kSpeaks : 0);
    // Team is used as an index without a check and must stay below 3, the number of hues in the
    // table.
    state.ColorHues = kCharacterTeamHues[Team];
    state.EnergyRatio = float(EnergyStep) / 4;
    // The setting counts from 1 and LodIndex from 0, so 0 and 1 both show the first level.
    if (character.VisCst) character.VisCst->Visual.LodIndex = Lod > 0 ? Lod - 1 : 0;
}
