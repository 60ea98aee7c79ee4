#pragma once

#include "plug/vehicle/vehicle_vis_quality.h"

#include <optional>

struct SPlugVehicleBodyOptions {
    EVehicleQuality Quality = kVehicleHigh;
    bool WithDamage = true; // dents, where the solid has them, and parts that come off
    bool RefusesOldGeometry = false;
    float DamperMinLen = -2, WheelOffsetY = 0; // where the solid does not tell
};

// Makes a body of an artist's solid, which has a tree for each piece: one visual for each material, over a skeleton
// with a joint for each piece. The solid and the shared model stay as they are; after a failure the target does too.
bool BuildQualityFromSolid(const CPlugVehicleVisModelShared* shared, const CPlugSolid& solid,
                           const SPlugVehicleBodyOptions& options, SPlugVehicleVisQuality& target,
                           CFastString& messages);

// Why no car wears a skin's solid of that name, or an empty text when one can. Nothing for names that are no body's.
std::optional<CFastString> FindVehicleBodyFaults(std::u16string_view name, const CPlugSolid& solid);
