/*
 * Carries the profile's controller settings to the input port, and the vibration of the driven
 * vehicle to the devices. ApplyPadSettings stores the rumble intensity in the port, and ShakePads
 * multiplies by it later, so a changed setting is felt only after it has been applied.
 * IsPlayedWithVehicles and ShakePads both find the vehicle through the player that a terminal
 * controls.
 */
#include "game/playground/pads.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/map/document/challenge.h"
#include "game/players/terminal.h"
#include "game/playground/playground.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "input/device.h"
#include "input/port.h"
#include "scene/vehicles/vehicle.h"

void ApplyPadSettings(const CGameCtnApp& app)
{
    CInputPort* const port = app.InputPort.Get();
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (!port || !profile) return;
    port->RumbleIntensity = profile->GetGameSettings().RumbleIntensity;
    const CGameCtnChallenge* const map = app.GetChallenge();
    // Without a map, the lookup goes on with a default identifier. If it finds nothing, the
    // defaults of SVehicle apply.
    const SGameCtnIdentifier ident = map ? map->GetEffectiveVehicle() : SGameCtnIdentifier();
    const auto* const known = profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->FindVehicle(ident);
    const CGamePlayerProfileChunk_VehiclesSettings::SVehicle usual;
    // This is a copy, so that raising the dead zone leaves the profile as it is. If this profile
    // has 0.1 and two players have 0.05 and 0.2, the result is 0.2. The sensitivity stays that of
    // this profile, and players without settings for this vehicle are passed over.
    auto vehicle = known ? *known : usual;
    // All controllers have the same dead zone, so it has to suit each player of a split screen.
    for (const auto& player : app.Flow->SplitScreen.Players)
        if (const auto* const own = player.Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->FindVehicle(ident))
            vehicle.AnalogDeadZone = std::max(vehicle.AnalogDeadZone, own->AnalogDeadZone);
    // Wheels rest in the middle. They only get a dead zone that the player has chosen.
    const float ofWheels = vehicle.AnalogDeadZone == usual.AnalogDeadZone ? 0 : vehicle.AnalogDeadZone;
    port->SetAnalogResponse(vehicle.AnalogSensitivity, vehicle.AnalogDeadZone, ofWheels);
}

static const SVehicleVis* FindDrivenVehicle(const CGameTerminal& screen)
{
    const CGamePlayer* const player = screen.ControlledPlayer.Get();
    return player && player->Mobil ? CSceneVehicle::FindVis(player->Mobil->SceneMobil.Get()) : nullptr;
}

bool IsPlayedWithVehicles(const CGamePlayground& playground)
{
    const auto hasBody = [](const auto& screen) { return screen->ControlledPlayer && screen->ControlledPlayer->Mobil; };
    const CGameCtnChallenge* const map = playground.App ? playground.App->GetChallenge() : nullptr;
    // While no player at this machine has a mobil, the game counts as one with vehicles if the map has a vehicle.
    if (std::ranges::none_of(playground.GameTerminals, hasBody))
        return map && map->GetEffectiveVehicle().Id.IsAssigned();
    // One terminal with a vehicle is enough. Once a player has a mobil, the map no longer counts,
    // even if it names a vehicle.
    return std::ranges::any_of(playground.GameTerminals,
                               [](const auto& screen) { return FindDrivenVehicle(*screen) != nullptr; });
}

void ShakePads(const CGamePlayground& playground)
{
    // A call at 1000 ms lets the pads shake until 1200 ms. With frames of 20 ms, the next call
    // moves that end on long before it is reached. The early returns below leave the devices as
    // they are, so a pause lets the last request run out.
    constexpr u32 kLastsMs = 200;
    const CInputPort* const port = playground.App ? playground.App->InputPort.Get() : nullptr;
    if (!port || playground.GameTerminals.size() != 1 || playground.IsPaused()) return;
    // With several players, no controller shakes.
    if (!playground.App->Flow->SplitScreen.Players.empty()) return;
    const SVehicleVis* const vehicle = FindDrivenVehicle(*playground.GameTerminals[0]);
    if (!vehicle) return;
    const u32 end = CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs() + kLastsMs;
    const SVehicleVisState& state = vehicle->CurState;
    // The assignment replaces the earlier requests, so those of successive frames don't add up.
    for (const CMwNodRef<CInputDevice>& device : port->ConnectedDevices)
        if (device->CanRumble)
            device->RumbleRequests = { { end, state.VibrationLevel * port->RumbleIntensity, state.VibrationRate } };
}
