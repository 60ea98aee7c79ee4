#pragma once

#include "core/gm/gm.h"
#include "game/identifier.h"
#include "game/profile/chunk.h"
#include "system/crypto/digest.h"

// The player's vehicles: their skins, and how they steer.
class CGamePlayerProfileChunk_VehiclesSettings : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_VehiclesSettings, CGamePlayerProfileChunk)

    struct SSkin {
        CFastStringInt Name;
        SSha256 Checksum = {};
        void Archive(CClassicArchive& archive);
    };
    struct SVehicle {
        SGameCtnIdentifier Model;
        SSkin Skin = {};
        float AnalogSensitivity = 1, AnalogDeadZone = 0.1f; // most sticks rest a little beside the middle
        void Archive(CClassicArchive& archive);
    };

    SVehicle* FindVehicle(const SGameCtnIdentifier& model); // ignores the author in `model`
    SVehicle& GetVehicle(const SGameCtnIdentifier& model);  // adds the vehicle if it is missing
    void ResetVehicle(const SGameCtnIdentifier& model);

    std::vector<SVehicle> Vehicles;
    GmVec3 LightTrailColor = { 1, 0, 0 };
    SSkin Horn;

private:
    void ArchiveSettings(CClassicArchive& archive);
};
