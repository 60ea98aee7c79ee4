/*
 * Moves bodies through the collision zone given to Init(), finishing one body before the next
 * starts, so later bodies meet the velocities that earlier ones have left. The speed of a body
 * decides into how many sub-steps its step is cut. In a sub-step, gravity and the body's callback
 * set the forces, the body is integrated, and its collision items then follow it and gather the
 * contacts that push it out. A body whose state stops being finite goes back to its snapshot and
 * rests there.
 */
#include "hms/physics/dyna_zone.h"

#include "core/gm/gm_finite.h"
#include "hms/physics/contact_response.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CHmsDynaZone) = {
    .ClassId = 0x06029000,
    .Members = {
        VALUE(u32, AllocatedByteCount, .Access = kRead, GET(CountAllocatedBytes)),
        VALUE(u32, UsedByteCount, .Access = kRead, GET(CountUsedBytes)),
        VALUE(u32, cDynaItem, .Access = kRead, GET(CountBodies)),
        FIELD(Gravity),
        FIELD(ReplacementEpsilon),
    },
};
// clang-format on

void CHmsDynaZone::Init(CHmsCollZone& collZone, u32 capacity)
{
    m_CollZone = &collZone;
    m_Bodies.reserve(capacity);
}

SHmsDynaItem* CHmsDynaZone::AddBody(const SHmsDynaParams& params, SHmsCollItem* item1, SHmsCollItem* item2,
                                    const GmIso4& location)
{
    // Growth of the list moves the pointers but not the bodies, so the returned address stays good
    // while others are added.
    return m_Bodies.emplace_back(std::make_unique<SHmsDynaItem>(params, item1, item2, location)).get();
}

void CHmsDynaZone::RemoveBody(SHmsDynaItem* body)
{
    const auto found = std::ranges::find(m_Bodies, body, &std::unique_ptr<SHmsDynaItem>::get);
    if (found == m_Bodies.end()) return;
    std::swap(*found, m_Bodies.back());
    m_Bodies.pop_back();
}

void CHmsDynaZone::Step(u32 timeMs, float dt)
{
    Time = timeMs;
    for (const std::unique_ptr<SHmsDynaItem>& body : m_Bodies) StepBody(*body, timeMs, dt);
}

// Returns enough sub-steps that a fast body does not pass through a wall, but at most kMax. Turning counts like moving.
static u32 CountSubsteps(const SHmsDynaItem& body, float dt)
{
    constexpr u32 kMax = 1000;
    const float lengths =
        (Length(body.LinearVelocity) + Length(body.AngularVelocity)) * dt / body.Params->MaxDistPerStep;
    // The comparison is false for infinity and for a value that is not a number, so these get kMax
    // and do not reach the cast.
    return lengths < kMax ? u32(std::max(lengths, 0.0f)) + 1 : kMax;
}

static bool IsStateValid(const SHmsDynaItem& body)
{
    return AreFinite(body.LinearVelocity, body.AngularVelocity, body.Location.Transl);
}

void CHmsDynaZone::StepBody(SHmsDynaItem& body, u32 timeMs, float dt)
{
    body.TakeSnapshot();
    const u32 count = CanCollide(body) ? CountSubsteps(body, dt) : 1;
    u64 timeNs = u64(timeMs) * 1'000'000;
    float remaining = dt;
    for (u32 i = 1; i <= count && IsStateValid(body); ++i) {
        // The last sub-step takes what is left, so that rounding does not change the total time.
        const float h = i < count ? dt / float(count) : remaining;
        body.Force = Gravity * (body.GravityScale * body.Params->Mass);
        body.Torque = {};
        if (body.ApplyForces) body.ApplyForces(timeNs, h, timeMs, body);
        body.Integrate(h);
        if (CanCollide(body) && IsStateValid(body)) Collide(body, timeNs, h);
        timeNs += u64(std::llrint(h * 1e9f));
        remaining -= h;
    }
    if (IsStateValid(body)) return;

    // Infinite values, and values that are not numbers, would spread to everything that the body touches.
    body.StopMotion();
    body.SetLocation(body.Snapshot.Location);
    for (SHmsCollItem* item : { body.CollItem1, body.CollItem2 })
        if (item && CanCollide(body)) PlaceItem(body, *item);
}

void CHmsDynaZone::PlaceItem(const SHmsDynaItem& body, SHmsCollItem& item)
{
    item.Location = body.Location;
    m_CollZone->UpdateItemLeaves(item);
}

void CHmsDynaZone::Collide(SHmsDynaItem& body, u64 timeNs, float dt)
{
    if (body.PreCollide) body.PreCollide();
    m_Contacts.clear();
    for (SHmsCollItem* item : { body.CollItem1, body.CollItem2 }) {
        if (!item) continue;
        PlaceItem(body, *item);
        m_CollZone->CollideDiscreteItem(*item, GetContactGroupMask(item->GetGroup()), &m_Contacts);
    }
    const GmVec3 push = ResolveContacts(m_Contacts, timeNs, dt);
    // With a push of 0.4 and an epsilon of 0.01, the body moves by 0.39. The bound of 0 rules out
    // a division by zero.
    if (const float depth = Length(push); depth > std::max(ReplacementEpsilon, 0.0f))
        body.Location.Transl += push - push * (ReplacementEpsilon / depth);
    if (body.PostCollide) body.PostCollide();
}
