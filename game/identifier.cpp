#include "game/identifier.h"

void SGameCtnIdentifier::Archive(CClassicArchive& archive)
{
    Id.Archive(archive);
    Collection.Archive(archive);
    Author.Archive(archive);
    if (Collection == CMwId("Boats")) Collection = kVehiclesCollection; // boats had a collection of their own
}
