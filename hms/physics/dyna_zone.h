#pragma once

#include "core/nod_link.h"
#include "hms/physics/coll_zone.h"
#include "hms/physics/dyna_item.h"

// Moves the rigid bodies of a scene through its collision zone, one after the other: the order of the bodies is part
// of the result, and the same steps always give the same bits.
class CHmsDynaZone : public CMwNod {
    MW_CLASS(CHmsDynaZone, CMwNod)

    void Init(CHmsCollZone& collZone, u32 capacity); // before this call, bodies pass through everything
    SHmsDynaItem* AddBody(const SHmsDynaParams& params, SHmsCollItem* item1, SHmsCollItem* item2,
                          const GmIso4& location);
    void RemoveBody(SHmsDynaItem* body); // destroys the body; the last body takes its place in the order
    void Step(u32 timeMs, float dt);

    GmVec3 Gravity{ 0, -10, 0 };
    u32 Time = 0;                     // the time of the latest step, in ms
    float ReplacementEpsilon = 0.01f; // how deep a body may stay in what it touches, so that the contact lasts

private:
    void StepBody(SHmsDynaItem& body, u32 timeMs, float dt);
    void Collide(SHmsDynaItem& body, u64 timeNs, float dt);
    void PlaceItem(const SHmsDynaItem& body, SHmsCollItem& item);
    bool CanCollide(const SHmsDynaItem& body) const { return m_CollZone && body.CollItem1; }

    u32 CountBodies() const { return u32(m_Bodies.size()); }
    u32 CountUsedBytes() const { return CountBodies() * u32(sizeof(SHmsDynaItem)); }
    u32 CountAllocatedBytes() const { return CountUsedBytes() + u32(m_Bodies.capacity() * sizeof m_Bodies[0]); }

    CMwNodLink<CHmsCollZone> m_CollZone;
    std::vector<std::unique_ptr<SHmsDynaItem>> m_Bodies;
    CHmsCollZone::Contacts m_Contacts; // a member only so that its memory is used again in the next sub-step
};
