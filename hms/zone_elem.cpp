/*
 * Describes placed elements to the member system, and keeps an element's Zone pointer in step with
 * the list in which that zone holds it.
 */
#include "hms/zone_elem.h"

#include "hms/zone.h"

// clang-format off
MW_CLASS_TABLE(CHmsZoneElem) = {
    .ClassId = 0x06008000,
    .Factory = MwNew<CHmsZoneElem>,
    .Members = {
        NODE(Zone, CHmsZone, .Access = kRead),
        FIELD(Location, .Access = kReadWrite | kAdd | kRemove, .Set = {[](CMwNod& nod, const void* location) {
            static_cast<Self&>(nod).Location = *static_cast<const GmIso4*>(location);
            // Tells the watchers, such as a control, which then moves its children as well.
            nod.NotifyWatchers({Self::ClassInfo.ClassId, 0});
        }, ParamKind<GmIso4>}),
        FIELD(Vel),
    },
};

MW_CLASS_TABLE(CHmsPoc) = {
    .ClassId = 0x06007000,
    .Factory = MwNew<CHmsPoc>,
    .Members = {FIELD(IsActive, SET(SetIsActive))},
};
// clang-format on

void CHmsPoc::PlaceInZone(CHmsZone* zone, const GmIso4& location)
{
    SetZone(zone);
    Location = location;
}

void CHmsPoc::SetIsActive(bool isActive)
{
    // Activate() and Deactivate() are virtual and may do more than set the flag, so they run only
    // when the state changes.
    if (isActive != IsActive) isActive ? Activate() : Deactivate();
}

void CHmsPoc::SetZone(CHmsZone* zone)
{
    // The element leaves the old list while Zone still points to its owner. With Zone overwritten
    // first, that list would keep a stale entry.
    if (Zone) SetListed(Zone->m_PocsExceptLights, *this, &CHmsPoc::m_PlaceInPocsExceptLights, false);
    Zone = zone;
    if (Zone) SetListed(Zone->m_PocsExceptLights, *this, &CHmsPoc::m_PlaceInPocsExceptLights, true);
}
