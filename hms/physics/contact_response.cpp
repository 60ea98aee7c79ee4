#include "hms/physics/contact_response.h"

#include "core/gm/gm_finite.h"
#include "hms/physics/coll_item.h"
#include "hms/physics/dyna_item.h"
#include "hms/physics/reused_list.h"
#include "plug/physics/surface_id.h"

#include <algorithm>
#include <optional>
#include <tuple>

namespace {

struct SGroupRule {
    u32 First, Second;
    bool Responds, NotifiesFirst, NotifiesSecond;
};
// clang-format off
constexpr SGroupRule kGroupRules[] = {
    // two groups, whether contacts push them apart, and whether the first and the second are told of contacts
    { SHmsCollItem::Detection,     SHmsCollItem::Actor,         false,   true,  false },
    { SHmsCollItem::TrafficSimple, SHmsCollItem::TrafficSimple, true,    true,  true  },
    { SHmsCollItem::TrafficSimple, SHmsCollItem::Actor,         false,   true,  false },
    { SHmsCollItem::TrafficSimple, SHmsCollItem::TrafficFull,   false,   true,  false },
    { SHmsCollItem::Actor,         SHmsCollItem::Build,         true,    true,  false },
    { SHmsCollItem::Build,         SHmsCollItem::TrafficFull,   true,    false, true  },
    { SHmsCollItem::Build,         SHmsCollItem::Actor2,        true,    false, false },
    { SHmsCollItem::Actor2,        SHmsCollItem::ActorProxy,    false,   true,  false },
};
// clang-format on

std::optional<SGroupRule> FindRule(u32 first, u32 second)
{
    for (const SGroupRule& rule : kGroupRules) {
        if (rule.First == first && rule.Second == second) return rule;
        if (rule.First == second && rule.Second == first)
            return SGroupRule{ first, second, rule.Responds, rule.NotifiesSecond, rule.NotifiesFirst };
    }
    return {};
}

struct SCoefficients {
    float Friction, Restitution;
};
SCoefficients GetCoefficients(u8 surfaceId)
{
    using enum ESurfaceId;
    switch (ESurfaceId(surfaceId)) {
    case Ice:
    case Rubber:
    case Test:
        return { 0, 0 };
    case SlidingRubber:
        return { 0, -0.5f };
    case GolfBall:
        return { 1, 0.95f };
    case GolfWall:
    case GolfGround:
        return { 1, 0.8f };
    default:
        return { 1, 0.5f };
    }
}

SHmsCollItem& ItemOf(const SGmSurfPlaced* leaf) { return *SHmsCollLeaf::CastUnchecked(leaf)->Item; }

GmVec3 VelocityAt(const SHmsCollItem& item, const GmVec3& point)
{
    return item.DynaItem ? item.DynaItem->GetPointVelocity(point) : GmVec3();
}

// Returns how far the first item gives way. The lighter body gives way more, and an item without a body not at all.
GmVec3 GetFirstsShare(const SGmSurfContact& contact)
{
    const SHmsDynaItem *own = ItemOf(contact.First).DynaItem, *other = ItemOf(contact.Second).DynaItem;
    if (!own) return {};
    if (!other) return contact.Depth;
    return contact.Depth * (other->Params->Mass / (own->Params->Mass + other->Params->Mass));
}

// Applies the impulse of a contact to its first body. The body reacts to its own velocity alone, as if the other side
// stood still.
void ApplyImpulseToFirst(const SGmSurfContact& contact, const SHmsContactMaterial& material)
{
    SHmsDynaItem* body = ItemOf(contact.First).DynaItem;
    if (!body) return;
    const GmVec3 velocity = body->GetPointVelocity(contact.PointOnFirst);
    if (!(Dot(velocity, contact.Normal) < 0)) return;
    const GmVec3 change = ComputeContactStop(velocity, contact.Normal, material.Friction);
    const float size = Length(change);
    if (size <= 1e-5f) return;
    const GmVec3 dir = change / size;
    const float impulse = size * (1 + material.Restitution) / body->GetInverseMassAlong(dir, contact.PointOnSecond);
    body->ApplyImpulseAtPoint(dir * impulse, contact.PointOnSecond);
}

// Adds a push to the sum. The part that the push and the sum have in common counts only once.
void AddPush(GmVec3& sum, const GmVec3& push)
{
    const float common = Dot(push, sum), squared = SquaredLength(sum);
    if (common > 0 && squared > 1e-10f) sum -= sum * (std::min(common, squared) / squared);
    sum += push;
}

// One contact. The first of its two items belongs to the body that is being moved.
class CContactResponse {
public:
    CContactResponse(const SGmSurfContact& contact, const SGroupRule& rule, u64 timeNs, float dt)
        : m_Contact(contact), m_Reversed(contact), m_Rule(rule), m_TimeNs(timeNs), m_Dt(dt)
    {
        m_Reversed.Reverse();
    }

    void Run(GmVec3* pushes)
    {
        const GmVec3& ownPoint = m_Rule.Responds ? m_Contact.PointOnFirst : m_Contact.PointOnSecond;
        const GmVec3 velocity = VelocityAt(ItemOf(m_Contact.First), ownPoint) -
                                VelocityAt(ItemOf(m_Contact.Second), m_Contact.PointOnSecond);
        GmVec3 push = m_Rule.Responds ? GetFirstsShare(m_Contact) : m_Contact.Depth;
        const GmVec3 othersPush = m_Rule.Responds ? GetFirstsShare(m_Reversed) : m_Reversed.Depth;
        if (m_Rule.NotifiesFirst) push = NotifyFirst(m_Contact, velocity, push);
        // NotifyFirst returns a push, which is not used here, because the second body is moved in its own step.
        if (m_Rule.NotifiesSecond) NotifyFirst(m_Reversed, -velocity, othersPush);
        if (!m_Rule.Responds) return;

        AddPush(*pushes, push);
        if (m_IsRefused) return;
        const SHmsContactMaterial material(m_Contact.FirstSurfaceId, m_Contact.SecondSurfaceId);
        ApplyImpulseToFirst(m_Contact, material);
        ApplyImpulseToFirst(m_Reversed, material);
    }

private:
    // Calls the contact callback of the first item, which may change the push. Returns the push as it is then.
    GmVec3 NotifyFirst(const SGmSurfContact& seen, const GmVec3& velocity, const GmVec3& push)
    {
        const SHmsCollItem& item = ItemOf(seen.First);
        if (!item.ContactCallback) return push;
        const auto local = [&](GmVec3 v) { return v.MultMat3Transposed(item.Location); };
        SHmsCollContactInfo info = {
            .Leaf = SHmsCollLeaf::CastUnchecked(seen.First),
            .OtherLeaf = SHmsCollLeaf::CastUnchecked(seen.Second),
            .SurfaceId = seen.FirstSurfaceId,
            .OtherSurfaceId = seen.SecondSurfaceId,
            .Normal = local(seen.Normal),
            .PointA = local(m_Contact.PointOnFirst - item.Location.Transl),
            .PointB = local(m_Contact.PointOnSecond - item.Location.Transl),
            .RelativeVelocity = local(velocity),
            .PushOut = local(push),
            .Accept = m_Rule.Responds,
        };
        item.ContactCallback(m_TimeNs, m_Dt, info);
        m_IsRefused |= !info.Accept;
        return info.PushOut.MultMat3(item.Location);
    }

    SGmSurfContact m_Contact, m_Reversed;
    SGroupRule m_Rule;
    u64 m_TimeNs;
    float m_Dt;
    bool m_IsRefused = false;
};

} // namespace

GmVec3 ComputeContactStop(const GmVec3& velocity, const GmVec3& normal, float friction)
{
    const GmVec3 across = normal * Dot(velocity, normal);
    GmVec3 along = velocity - across;
    const float grip = friction * Length(across), slip = Length(along);
    if (slip > grip) along *= grip / slip;
    return -(across + along);
}

u32 GetContactGroupMask(u32 group)
{
    u32 mask = 0;
    for (const SGroupRule& rule : kGroupRules) {
        if (rule.First == group) mask |= SHmsCollItem::MaskOfGroup(rule.Second);
        if (rule.Second == group) mask |= SHmsCollItem::MaskOfGroup(rule.First);
    }
    return mask;
}

// Bodies bounce only if both surfaces have a restitution above 0. If only one has, Restitution becomes that of the
// other one, which is 0 or less.
SHmsContactMaterial::SHmsContactMaterial(u8 first, u8 second)
{
    const SCoefficients a = GetCoefficients(first), b = GetCoefficients(second);
    Friction = a.Friction * b.Friction;
    const auto [low, high] = std::minmax(a.Restitution, b.Restitution);
    Restitution = low > 0 ? low * high : high > 0 ? low : low + high;
}

GmVec3 ResolveContacts(std::span<const SGmSurfContact> contacts, u64 timeNs, float dt)
{
    const auto key = [](const SGmSurfContact* c) {
        const GmVec3 &p = c->PointOnSecond, &n = c->Normal, &d = c->Depth;
        return std::tie(p.x, p.y, p.z, n.x, n.y, n.z, d.x, d.y, d.z, c->IsOnFace);
    };
    SHmsReusedList<const SGmSurfContact*> sorted;
    for (const SGmSurfContact& c : contacts)
        if (AreFinite(c.Depth, c.Normal, c.PointOnFirst, c.PointOnSecond)) sorted.push_back(&c);
    std::ranges::sort(sorted, [&](const SGmSurfContact* a, const SGmSurfContact* b) {
        return key(a) > key(b) || (key(a) == key(b) && a < b);
    });

    GmVec3 pushes;
    for (const SGmSurfContact* contact : sorted)
        if (const auto rule = FindRule(ItemOf(contact->First).GetGroup(), ItemOf(contact->Second).GetGroup()))
            CContactResponse(*contact, *rule, timeNs, dt).Run(&pushes);
    return pushes;
}
