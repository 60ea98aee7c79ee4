#pragma once

#include "plug/vehicle/vehicle_vis_quality.h"

#include <optional>

struct SPlugVehicleBodyOptions {
    EVehicleQuality Quality = kVehicleHigh;
    bool WithDamage = true; // gives the body dents, if the solid has them, and parts that come off
    bool RefusesOldGeometry = false;
    // DamperMinLen only counts if the solid lacks the tree "WheelMin" or the wheel "FRWheel". Otherwise the heights of
    // the tree and the wheel give this length.
    float DamperMinLen = -2, WheelOffsetY = 0;
};

// Makes the body of a car from an artist's solid, which has a tree for each piece. The body has one visual for each
// material, and a skeleton with a joint for each piece. If this fails, returns false, and leaves `target` as it was.
bool BuildQualityFromSolid(const CPlugVehicleVisModelShared* shared, const CPlugSolid& solid,
                           const SPlugVehicleBodyOptions& options, SPlugVehicleVisQuality& target,
                           CFastString& messages);

// Tells why a skin's solid cannot be the body called `name` at the quality that this name stands for. The text is empty
// if the solid can be that body. Returns nothing if no body has that name.
std::optional<CFastString> FindFaultsIfVehicleBody(std::u16string_view name, const CPlugSolid& solid);
