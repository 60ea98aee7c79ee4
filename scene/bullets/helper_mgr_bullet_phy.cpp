/*
 * Draws the bullets, guns and laser aims of a scene as lines, sprites and text. Draw first goes
 * through the bullets, each of which is drawn from its own model, and then prints values for each
 * gun, with rays for those whose model is a tri-laser. The collision zone may be missing: contacts
 * and aims are then left out, and the measured distance is the full range.
 */
#include "hms/physics/coll_zone.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/weapon/bullet_model.h"
#include "scene/bullets/mgr_bullet_phy.h"
#include "scene/helpers/colors.h"
#include "scene/helpers/debug_text.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"

namespace {

// Smaller radii count as no radius at all, and no ball is drawn for them.
constexpr float kNoRadius = 0.00001f;

// Shows how large bullets and their explosions are, and what tri-laser guns aim at.
class CSceneHelperMgrBulletPhy : public CSceneHelperMgr {
public:
    // Draw uses both pointers without checking them, so it may only be called when this returns
    // true.
    bool CanShow(const CScene& scene) const override { return scene.ScenePhy && scene.ScenePhy->MgrBulletPhy; }
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;
};
const SSceneHelperMaker Maker("CSceneHelperMgrBulletPhy", MwNew<CSceneHelperMgrBulletPhy>);

// Places a sphere in the zone and draws a line for each contact, between the touching points of
// the two shapes: black for a contact on a face, white for others.
void DrawDetection(const CHmsCollZone& zone, u32 groupMask, const GmVec3& center, float radius,
                   CPlugVisualIndexedLines& lines)
{
    GmSurfSphere sphere;
    sphere.Radius = radius;
    CHmsCollZone::Contacts contacts;
    zone.CollectOverlaps({ groupMask }, { &sphere, { {}, center } }, &contacts);
    for (const SGmSurfContact& contact : contacts)
        lines.AddLine(contact.PointOnFirst, contact.PointOnSecond, contact.IsOnFace ? kBlack : kWhite);
}

// Draws a bullet where it is now, and where it will be in 10 ms.
void DrawBullet(const SSceneBullet& bullet, u32 time, u32 groupMask, const CHmsCollZone* zone,
                CPlugVisualIndexedLines& lines)
{
    if (!bullet.Model) return;
    const CPlugBulletModel& model = *bullet.Model;
    // The signed cast keeps the age right if a bullet spawns ahead of the clock: 990 - 1000
    // becomes -10, or -0.01 s, and not a huge number.
    const float age = float(s32(time - bullet.SpawnTime)) / 1000;
    const auto placeAt = [&](float seconds) {
        // A bullet stores no current position, so its place is computed from the start of its
        // flight each time.
        return model.GetLocationAtTime(bullet.IsResting, bullet.Start, bullet.StartVelocity, seconds, bullet.TimeFactor)
            .Location.Transl;
    };
    const GmVec3 places[] = { placeAt(age), placeAt(age + 0.01f) };
    const auto drawBalls = [&](float radius, const GmVec4& color) {
        if (radius < kNoRadius) return false;
        for (const GmVec3& place : places) lines.AddSphereCircles(radius, place, color);
        return true;
    };
    // A bullet without a radius still shows, as the 10 ms piece of its path.
    if (!drawBalls(model.BulletRadius, kWhite)) lines.AddLine(places[0], places[1], kWhite);
    drawBalls(model.ExplosionBlowRadius, kRed);
    drawBalls(model.ExplosionDamageRadius, kYellow);
    const float detection =
        bullet.IsResting ? model.ExplosionDetectionRadius_Resting : model.ExplosionDetectionRadius_Flying;
    // Contacts are searched only around the present place, although the balls are drawn at both.
    if (drawBalls(detection, kBlue) && zone) DrawDetection(*zone, groupMask, places[0], detection, lines);
}

// Draws the three rays of a laser with a sprite where each one hits, then the single line that
// AimTest makes of them. The rays use the same group mask and owner as AimTest, so the sprites
// show the hits from which it chooses.
void DrawAim(const CSceneMgrBulletPhy& bullets, const SSceneGun& gun, const CPlugBulletModel& model,
             const CHmsCollZone& zone, const SSceneHelperDrawSet& set)
{
    for (const SGmRay& ray : CSceneMgrBulletPhy::GetLaserRays(model, gun)) {
        set.Lines0->AddLineDir(ray.Origin, ray.Displacement, { 1, 0, 0, 0.01f });
        set.Lines1->AddLineDir(ray.Origin, ray.Displacement, { 1, 0, 0, 0.2f });
        if (const SHmsCollHit hit = zone.FindFirstContact({ bullets.LaserHitGroupMask, gun.OwnerItem }, ray))
            set.Sprites1->AddSprite({ .Position = hit.Point, .Size = 0.501f, .Color = kRed });
    }
    const SSceneAim aim = bullets.AimTest(zone, gun);
    // When a bullet is hit, Item is null, so the line is yellow, as for a hit on the map.
    const bool isPlayer = aim.Item && aim.Item->GetGroup() == SHmsCollItem::Actor;
    if (aim) set.Lines1->AddLine(aim.LaserStart, aim.LaserEnd, isPlayer ? kGreen : kYellow);
}

// Returns the distance to the first thing that lies ahead of `gun`, or kRange if there is none.
float MeasureDistance(const CHmsCollZone* zone, const SSceneGun& gun)
{
    constexpr float kRange = 5000;
    if (!zone) return kRange;
    // The displacement contains the range, so the hit's Time is a fraction of it: 0.01 means a
    // distance of 50.
    const SGmRay ray = { gun.Location.Transl, gun.Location.GetAxisZ() * kRange };
    const SHmsCollHit hit = zone->FindFirstContact({ .Owner = gun.OwnerItem }, ray);
    return hit ? hit.Time * kRange : kRange;
}

void CSceneHelperMgrBulletPhy::Draw(CScene& scene, const SSceneHelperDrawSet& overlay,
                                    const SSceneHelperDrawSet& inScene)
{
    const CSceneMgrBulletPhy& bullets = *scene.ScenePhy->MgrBulletPhy;
    const CHmsCollZone* const zone = scene.ScenePhy->MgrCollision.Get();
    for (const auto& bullet : bullets.GetBullets())
        DrawBullet(*bullet, scene.GetTime(), bullets.BulletHitGroupMask, zone, *inScene.Lines1);

    CSceneDebugTextCursor cursor({ -0.3f, 0.9f }, overlay);
    cursor.Print("$0f0Bullets");
    cursor.PrintInt("cBullet", s32(bullets.GetBullets().size()));
    cursor.PrintInt("cGun", s32(bullets.GetGuns().size()));
    cursor.NewLine();
    for (const auto& gun : bullets.GetGuns()) {
        const CPlugBulletModel* const model = bullets.GetModel(*gun);
        // A gun whose ModelIndex matches no model has a null model here. It still gets its trigger
        // line below.
        if (model && zone && model->BulletType == CPlugBulletModel::TriLaser)
            DrawAim(bullets, *gun, *model, *zone, inScene);
        if (model && model->BulletType == CPlugBulletModel::Spear)
            cursor.PrintInt("SpearChargeDuration", s32(gun->SpearChargeDuration));
        cursor.PrintInt("Trigger", gun->IsTriggerHeld);
        // Only the gun at index 0 is measured. Once guns are removed this can be another gun,
        // since the manager moves the last one into the gap.
        if (gun->IndexInManager == 0) cursor.PrintFloat("Surface Dist", MeasureDistance(zone, *gun));
    }
}

} // namespace
