#pragma once

#include "core/id.h"

inline const CMwId kVehiclesCollection("Vehicles"), kMakerId("Tavok");

// Names a map, a block, an item or another piece of content.
struct SGameCtnIdentifier {
    CMwId Id, Collection, Author;

    void Archive(CClassicArchive& archive);
    bool operator==(const SGameCtnIdentifier&) const = default;
};
