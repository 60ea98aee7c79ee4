/*
 * Keeps the guns and bullets of a scene, and finds what a gun's laser points at. Both lists hold
 * their elements by pointer, so references to them stay valid while a list grows or is reordered,
 * and each element knows its index, so it can be removed without a search. AimTest takes the three
 * rays of GetLaserRays, tries the bullets first if they can be hit, and then decides between
 * players and the map.
 */
#include "scene/bullets/mgr_bullet_phy.h"

#include "hms/physics/coll_zone.h"
#include "plug/weapon/bullet_model.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneMgrBulletPhy) = {
    .ClassId = 0x0A087000,
    .Factory = MwNew<CSceneMgrBulletPhy>,
    .Members = {
        NODE(BulletModels, CMwRefBuffer, .Access = kRead),
        FIELD(BulletRemovalDelay),
        FIELD(LaserVsBullet),
    },
};
// clang-format on

template <class T> static T& Append(std::vector<std::unique_ptr<T>>& list)
{
    T& element = *list.emplace_back(std::make_unique<T>());
    element.IndexInManager = u32(list.size() - 1);
    return element;
}

// Moves the last element to the place of the removed one.
template <class T> static void Remove(std::vector<std::unique_ptr<T>>& list, u32 index)
{
    // The index must be set before the swap, while the element to be moved is still the last. If
    // the removed element is itself the last, the swap changes nothing.
    list.back()->IndexInManager = index;
    std::swap(list[index], list.back());
    list.pop_back();
}

SSceneGun& CSceneMgrBulletPhy::AddGun(u32 ownerId, u32 userValue)
{
    SSceneGun& gun = Append(m_Guns);
    // Bits 20 to 27 of the owner's id stay in place and its lowest 8 bits move up by 12:
    // 0x0FF00003 gives 0x0FF03000. The other bits are dropped, so owners that differ only there
    // share an id.
    gun.Id = (ownerId >> 20 & 0xFF) << 20 | (ownerId & 0xFF) << 12;
    gun.UserValue = userValue;
    return gun;
}

void CSceneMgrBulletPhy::RemoveGun(SSceneGun& gun)
{
    // Remove puts the last bullet at `i`, and that one has not been checked yet, so `i` advances
    // only when nothing is removed.
    for (u32 i = 0; i < m_Bullets.size();)
        if (m_Bullets[i]->Gun == &gun)
            Remove(m_Bullets, i);
        else
            ++i;
    Remove(m_Guns, gun.IndexInManager);
}

SSceneBullet& CSceneMgrBulletPhy::AddBullet(SSceneGun& gun)
{
    SSceneBullet& bullet = Append(m_Bullets);
    bullet.Gun = &gun;
    // The bullet has its own reference to the model, so it keeps that model if the gun's
    // ModelIndex changes later.
    bullet.Model = GetModel(gun);
    return bullet;
}

void CSceneMgrBulletPhy::RemoveBullet(SSceneBullet& bullet) { Remove(m_Bullets, bullet.IndexInManager); }

void CSceneMgrBulletPhy::Reset()
{
    m_Bullets.clear();
    // Otherwise AimTest could still hit the spaces of bullets that are gone.
    BulletCapsules.clear();
}

CPlugBulletModel* CSceneMgrBulletPhy::GetModel(const SSceneGun& gun) const
{
    return dynamic_cast<CPlugBulletModel*>(BulletModels->GetAt(gun.ModelIndex));
}

std::array<SGmRay, 3> CSceneMgrBulletPhy::GetLaserRays(const CPlugBulletModel& model, const SSceneGun& gun)
{
    // The sine of 120 degrees, which spaces the three rays evenly around the gun's axis.
    constexpr float kSine = 0.8660254f;
    const float wide = model.TriLaserRadiusAtOneMeter_Zoom0, zoomed = model.TriLaserRadiusAtOneMeter_Zoom1;
    // Radii of 0.1 and 0.02 with a zoom of 0.5 give 0.06: each ray moves 0.06 m aside per metre
    // ahead.
    const float spread = wide + (zoomed - wide) * gun.LaserZoom;
    const auto towards = [&](float x, float y) -> SGmRay {
        const GmVec3 aside = gun.Location.GetAxisX() * x + gun.Location.GetAxisY() * y;
        return { gun.Location.Transl, (gun.Location.GetAxisZ() + aside * spread) * model.BeamMaxLength };
    };
    return { towards(0, 1), towards(kSine, -0.5f), towards(-kSine, -0.5f) };
}

namespace {

bool IsPlayer(const SHmsCollHit& hit) { return hit && hit.GetItem()->GetGroup() == SHmsCollItem::Actor; }

// Treats the laser as one line along the gun's axis and finds the first bullet on it that comes
// before `nearestHit`. Without a hit, `aim` stays unchanged.
bool HitBullet(std::span<const SSceneBulletCapsule> capsules, const SSceneGun& gun, float margin,
               const GmSegment& laser, float nearestHit, SSceneAim* aim)
{
    for (const SSceneBulletCapsule& capsule : capsules) {
        if (capsule.IgnoredByLaserMask & gun.IgnoredBulletMask) continue;
        float offsetOnLaser = 0, offsetOnCapsule = 0;
        const float reach = margin + capsule.Radius;
        if (!(GmSegmentSegmentDistanceSquared(laser, capsule.Segment, &offsetOnLaser, &offsetOnCapsule) <
              reach * reach))
            continue;
        // The offset counts from the laser's middle. With a range of 100, an offset of -30 becomes
        // 0.2, which can be compared with the Time of a ray's hit.
        const float time = (offsetOnLaser + laser.HalfLength) / (2 * laser.HalfLength);
        if (!(time < nearestHit)) continue;
        nearestHit = time;
        const float half = capsule.Segment.HalfLength;
        aim->IsHit = true;
        aim->Point = laser.Center + laser.Dir * offsetOnLaser;
        aim->BulletCapsuleIndex = u32(&capsule - capsules.data());
        // The capsule of a bullet that does not move has no length to divide by.
        aim->FractionAlongBulletCapsule = half > 0 ? (offsetOnCapsule + half) / (2 * half) : 0;
    }
    if (aim->IsHit) {
        aim->Normal = -aim->Direction;
        aim->SurfaceId = ESurfaceId::Bullet;
    }
    return aim->IsHit;
}

} // namespace

SSceneAim CSceneMgrBulletPhy::AimTest(const CHmsCollZone& zone, const SSceneGun& gun) const
{
    SSceneAim aim;
    const GmVec3 &start = gun.Location.Transl, axis = gun.Location.GetAxisZ();
    aim.LaserStart = aim.LaserEnd = start;
    aim.Direction = axis;
    const CPlugBulletModel* const model = GetModel(gun);
    if (!model || !(model->BeamMaxLength > 0)) return aim;
    const float range = model->BeamMaxLength;
    aim.LaserEnd += axis * range;

    const std::array<SGmRay, 3> rays = GetLaserRays(*model, gun);
    const std::vector<SHmsCollHit> hits = zone.FindFirstContacts({ LaserHitGroupMask, gun.OwnerItem }, rays);
    // The search runs backwards, so of equally near hits the one of the last ray is taken.
    const auto nearest = std::ranges::min_element(hits.rbegin(), hits.rend(), {}, &SHmsCollHit::Time);
    const GmSegment laser = { start + axis * (range / 2), axis, range / 2 };
    if (LaserVsBullet && HitBullet(BulletCapsules, gun, model->BulletVsRadiusMargin, laser, nearest->Time, &aim))
        return aim;

    // A laser has three rays. Along the last one that hits no player, looks for a player whom the laser narrowly
    // misses.
    const auto missing = std::ranges::find_if_not(hits.rbegin(), hits.rend(), IsPlayer);
    if (missing != hits.rend()) {
        // The reverse iterator is turned into an index from the front: for the last ray, the
        // difference is 3 and the index 2. The way ends at what the ray hits, so players behind a
        // wall are not reported.
        const GmVec3 way = rays[size_t(hits.rend() - missing - 1)].Displacement * std::min(missing->Time, 1.f);
        GmVec3 direction = way;
        const float length = direction.Normalize() ? Length(way) : 0;
        const GmSegment swept = { start + way * 0.5f, direction, length / 2 };
        const SHmsCollFilter players = { SHmsCollItem::MaskOfGroup(SHmsCollItem::Actor), gun.OwnerItem };
        if (const auto miss = zone.SweepSphere(players, swept, model->TriLaserNearMissDist)) {
            aim.NearlyHitPlayer = miss->Leaf->Item;
            aim.DistanceToNearlyHitPlayer = miss->Distance;
        }
    }

    // One ray that hits nothing makes the whole shot a miss. The near miss found above is still
    // returned.
    if (!std::ranges::all_of(hits, [](const SHmsCollHit& hit) { return bool(hit); })) return aim;
    // The map comes before players: the first ray that hits something else than a player decides,
    // even if another ray hits a player nearer by. The nearest hit counts only if all three rays
    // hit players.
    const auto obstacle = std::ranges::find_if_not(hits, IsPlayer);
    const auto& hit = obstacle != hits.end() ? *obstacle : *nearest;
    // `hit` refers to an element of `hits`, not to a copy, so its address gives the index of its
    // ray.
    const SGmRay& ray = rays[size_t(&hit - hits.data())];
    aim.IsHit = true;
    aim.LaserEnd = ray.Origin + ray.Displacement * hit.Time;
    aim.Point = hit.Point;
    aim.Normal = hit.Normal;
    aim.SurfaceId = ESurfaceId(hit.SurfaceId);
    aim.FaceIndex = hit.Index;
    aim.Item = hit.GetItem();
    return aim;
}
