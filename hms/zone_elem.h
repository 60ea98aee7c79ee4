#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"
#include "hms/placed_list.h"

// Anything that has a place in a zone. Files do not store the place: owners put their elements there again after
// loading.
class CHmsZoneElem : public CMwNod {
    MW_CLASS(CHmsZoneElem, CMwNod)

    CHmsZone* Zone = nullptr; // null while the element is in no zone, and after its zone was destroyed
    GmIso4 Location;
    GmVec3 Vel;
};

// A camera, an ear, a light or a source of sound. Its owner places it and switches it on.
class CHmsPoc : public CHmsZoneElem {
    MW_CLASS(CHmsPoc, CHmsZoneElem)

    ~CHmsPoc() override { SetZone(nullptr); }

    virtual void PlaceInZone(CHmsZone* zone, const GmIso4& location); // null: takes the element out of its zone
    virtual void Activate() { IsActive = true; }
    virtual void Deactivate() { IsActive = false; }
    virtual const GmIso4& GetTargetLocation() const { return Location; }
    virtual void SetTargetLocation(const GmIso4& location) { Location = location; }

    void SetIsActive(bool isActive);

    bool IsActive = false;

protected:
    void SetZone(CHmsZone* zone);

private:
    friend CHmsZone;
    u32 m_PlaceInPocsExceptLights = kNoPlace;
};
