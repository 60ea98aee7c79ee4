/*
 * Stores the skin and steering values of the player's vehicles, plus one horn and light trail
 * color, in a single chunk. Vehicles are looked up by id and collection, and GetVehicle adds an
 * entry with default values when the lookup fails.
 */
#include "game/profile/chunks/vehicles_settings.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerProfileChunk_VehiclesSettings) = {
    .ClassId = 0x03130000,
    .Factory = MwNew<CGamePlayerProfileChunk_VehiclesSettings>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveSettings(archive))},
    },
};

void CGamePlayerProfileChunk_VehiclesSettings::SSkin::Archive(CClassicArchive& archive)
{
    DoFields(archive, Name, Checksum);
}

void CGamePlayerProfileChunk_VehiclesSettings::SVehicle::Archive(CClassicArchive& archive)
{
    DoFields(archive, Model, Skin, AnalogSensitivity, AnalogDeadZone);
    // Former programs stored 0 for each vehicle. Players cannot choose 0.
    if (AnalogDeadZone == 0) AnalogDeadZone = SVehicle().AnalogDeadZone;
}

void CGamePlayerProfileChunk_VehiclesSettings::ArchiveSettings(CClassicArchive& archive)
{
    DoList(archive, Vehicles, 50);
    DoFields(archive, LightTrailColor, Horn);
}

CGamePlayerProfileChunk_VehiclesSettings::SVehicle*
CGamePlayerProfileChunk_VehiclesSettings::FindVehicle(const SGameCtnIdentifier& model)
{
    const auto found = std::ranges::find_if(Vehicles, [&](const SVehicle& vehicle) {
        return vehicle.Model.Id == model.Id && vehicle.Model.Collection == model.Collection;
    });
    return found == Vehicles.end() ? nullptr : &*found;
}

CGamePlayerProfileChunk_VehiclesSettings::SVehicle&
CGamePlayerProfileChunk_VehiclesSettings::GetVehicle(const SGameCtnIdentifier& model)
{
    SVehicle* const known = FindVehicle(model);
    // Adding may move the vector's elements, so a reference or pointer from an earlier call must
    // not be kept across this one.
    return known ? *known : Vehicles.emplace_back(SVehicle{ .Model = model });
}

void CGamePlayerProfileChunk_VehiclesSettings::ResetVehicle(const SGameCtnIdentifier& model)
{
    // Puts skin and steering back to the defaults, a sensitivity of 1 and a dead zone of 0.1, but
    // keeps the stored model with its author.
    if (SVehicle* const known = FindVehicle(model)) *known = { .Model = known->Model };
}
