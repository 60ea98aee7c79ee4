#include "game/identifier.h"

void SGameCtnIdentifier::Archive(CClassicArchive& archive)
{
    Id.Archive(archive);
    Collection.Archive(archive);
    Author.Archive(archive);
    // In old files, boats have a collection of their own. They now belong to the collection of all vehicles.
    if (Collection == CMwId("Boats")) Collection = kVehiclesCollection;
}
