#pragma once

#include "core/ref_buffer.h"
#include "plug/physics/gm_surf_sweep.h"
#include "plug/physics/surface_id.h"

struct SHmsCollItem;
struct SSceneGun;

// A shot on its way.
struct SSceneBullet {
    CMwNodRef<CPlugBulletModel> Model;
    SSceneGun* Gun = nullptr; // the gun that fired the bullet; RemoveGun also removes the bullet
    bool IsResting = false;
    float TimeFactor = 1; // how fast the bullet flies along its path: with 2, it flies twice as fast
    u32 SpawnTime = 0;
    GmVec3 Start, StartVelocity;
    u32 IndexInManager = 0;
};

// The weapon of one character. The code that moves the character must also move the gun.
struct SSceneGun {
    static constexpr u32 kNoTarget = 0x0FF00000;

    u32 Id = 0; // computed from the id of the gun's owner
    u32 UserValue = 0;
    u8 ModelIndex = 0; // the index of the gun's bullet model in the manager's BulletModels
    GmIso4 Location;   // the gun aims along the z axis
    GmVec3 Velocity;
    const SHmsCollItem* OwnerItem = nullptr; // the collision item of the gun's owner; the gun's shots pass through it
    // the gun's laser goes through bullets whose IgnoredByLaserMask has one of these bits
    u32 IgnoredBulletMask = 0;
    float LaserZoom = 0; // from 0, the wide spread of the laser, to 1, the zoomed one
    u32 SpearChargeDuration = 0;
    u32 LastShotTime = 0;
    u32 TargetId = kNoTarget;
    bool IsTriggerHeld = false;
    u32 IndexInManager = 0;
};

// The space through which a bullet moves during a step. Lasers can hit the bullet there.
struct SSceneBulletCapsule {
    GmSegment Segment;
    float Radius = 0;
    u32 IgnoredByLaserMask = 0;
};

// What a gun points at.
struct SSceneAim {
    explicit operator bool() const { return IsHit; }

    bool IsHit = false;
    GmVec3 LaserStart, LaserEnd; // LaserEnd is at the laser's full range unless the laser hits an item
    GmVec3 Point, Direction, Normal;
    ESurfaceId SurfaceId = {};
    u32 FaceIndex = 0;                    // if a mesh is hit, the index of the triangle
    const SHmsCollItem* Item = nullptr;   // the item that is hit; null if a bullet or nothing is hit
    u32 BulletCapsuleIndex = 0xFFFFFFFF;  // the index in BulletCapsules of the bullet that is hit
    float FractionAlongBulletCapsule = 0; // where the hit is, from 0 to 1

    const SHmsCollItem* NearlyHitPlayer = nullptr; // null if a bullet is hit
    float DistanceToNearlyHitPlayer = 0;
};

// The guns and bullets of a scene. The manager does not fire, move or end bullets by itself: the code that uses it must
// do that.
class CSceneMgrBulletPhy : public CMwNod {
    MW_CLASS(CSceneMgrBulletPhy, CMwNod)

    template <class T> using List = std::vector<std::unique_ptr<T>>;

    SSceneGun& AddGun(u32 ownerId, u32 userValue = 0);
    void RemoveGun(SSceneGun& gun); // also removes the bullets of the gun
    SSceneBullet& AddBullet(SSceneGun& gun);
    void RemoveBullet(SSceneBullet& bullet);
    void Reset(); // removes the bullets, and keeps the guns
    const List<SSceneGun>& GetGuns() const { return m_Guns; }
    const List<SSceneBullet>& GetBullets() const { return m_Bullets; }

    CPlugBulletModel* GetModel(const SSceneGun& gun) const; // null if there is no such model
    // Returns the three rays of a laser, which start at one point and spread.
    static std::array<SGmRay, 3> GetLaserRays(const CPlugBulletModel& model, const SSceneGun& gun);
    SSceneAim AimTest(const CHmsCollZone& zone, const SSceneGun& gun) const;

    CMwNodRef<CMwRefBuffer> BulletModels = new CMwRefBuffer(ClassIdOf<CPlugBulletModel>);
    u32 BulletRemovalDelay = 300; // in milliseconds; nothing uses it
    bool LaserVsBullet = false;
    u32 LaserHitGroupMask = 0xFFFF, BulletHitGroupMask = 0xFFFF; // collision groups that laser rays and bullets can hit
    // The spaces of all bullets in this step, for AimTest. The code that moves the bullets must fill the list.
    std::vector<SSceneBulletCapsule> BulletCapsules;

private:
    List<SSceneGun> m_Guns;
    List<SSceneBullet> m_Bullets;
};
