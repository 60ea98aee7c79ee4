/*
 * Forces light flags in the visual states of vehicles while a block is active: one block does so
 * for the local player's vehicle, the other for the vehicles of the scene's manager. Apply sets
 * the flags again on every call, and OnSwitchOff clears them without bringing back earlier values.
 */
#include "game/clips/blocks/vehicle_light.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "game/scene/game_mobil.h"
#include "scene/scene3d.h"
#include "scene/vehicles/vehicle.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockVehicleLight) = {
    .ClassId = 0x03133000,
    .Factory = MwNew<CGameCtnMediaBlockVehicleLight>,
    .Chunks = { {0x000, kSaved, STORES(it.StartTime, it.EndTime)} },
};
MW_CLASS_TABLE(CGameCtnMediaBlockTrails) = {
    .ClassId = 0x030A9000,
    .Factory = MwNew<CGameCtnMediaBlockTrails>,
    .Chunks = { {0x000, kSaved, STORES(it.StartTime, it.EndTime)} },
};
// clang-format on

void CGameCtnMediaBlockVehicleLight::SetLights(bool areOn) const
{
    // A missing context, player or vehicle turns into null on the way down, and then nothing is
    // set.
    const CGameMobil* const player = GetContext() ? GetContext()->LocalPlayerEntry.Get() : nullptr;
    const auto* const vehicle = NodAs<CSceneVehicle>(player ? player->SceneMobil.Get() : nullptr);
    if (!vehicle) return;
    // Previous and next state get the same value, so the two cannot disagree about the lights.
    if (SVehicleVis* const vis = vehicle->GetVis()) vis->PrevState.LightsOn = vis->NextState.LightsOn = areOn;
}

void CGameCtnMediaBlockTrails::SetTrails(bool areOn) const
{
    const CScene3d* const scene = GetContext() ? GetContext()->GetScene3d() : nullptr;
    CSceneMgrVehicleVis* const vehicles = scene ? scene->GetManager<CSceneMgrVehicleVis>() : nullptr;
    if (!vehicles) return;
    for (const auto& vis : vehicles->GetVehicles())
        for (SVehicleVisState* const state : { &vis->PrevState, &vis->NextState })
            state->LightTrailOn = state->LightTrailStrong = areOn;
}
