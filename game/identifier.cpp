#include "game/identifier.h"

void SGameCtnIdentifier::Archive(CClassicArchive& archive)
{
    Id.Archive(archive);
    Collection.Archive(archive);
    Author.Archive(archive);
    if (Collection == CMwId("Boats")) Collection = kVehiclesCollection; // old files have a collection for boats
}
