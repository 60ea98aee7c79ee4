#pragma once

#include "core/ref_buffer.h"
#include "plug/physics/gm_surf_sweep.h"
#include "plug/physics/surface_id.h"

struct SHmsCollItem;
struct SSceneGun;

// A shot on its way.
struct SSceneBullet {
    CMwNodRef<CPlugBulletModel> Model;
    SSceneGun* Gun = nullptr; // that fired it; its end is the bullet's too
    bool IsResting = false;
    float TimeFactor = 1; // of the model's flight
    u32 SpawnTime = 0;
    GmVec3 Start, StartVelocity;
    u32 Index = 0; // among the manager's bullets
};

// The weapon of one body, which moves it.
struct SSceneGun {
    static constexpr u32 kNoTarget = 0x0FF00000;

    u32 Id = 0; // follows from its owner's
    u32 UserValue = 0;
    u8 ModelIndex = 0; // into the manager's models
    GmIso4 Location;   // it aims along z
    GmVec3 Velocity;
    const SHmsCollItem* OwnerItem = nullptr; // which its shots pass
    u32 BulletMask = 0;                      // bullets with one of these bits are none that its laser can hit
    float Charge = 0;                        // 0 to 1: from the wide to the zoomed spread
    u32 SpearChargeDuration = 0;
    u32 LastShotTime = 0;
    u32 TargetId = kNoTarget;
    bool IsTriggerHeld = false;
    u32 Index = 0; // among the manager's guns
};

// The way of a bullet during a step, for lasers to hit.
struct SSceneBulletCapsule {
    GmSegment Segment;
    float Radius = 0;
    u32 Mask = 0;
};

// What a gun points at.
struct SSceneAim {
    explicit operator bool() const { return IsHit; }

    bool IsHit = false;
    GmVec3 Start, End; // of the laser: its full range when it hits nothing
    GmVec3 Point, Direction, Normal;
    ESurfaceId SurfaceId = {};
    u32 FaceIndex = 0;                  // on the item's surface
    const SHmsCollItem* Item = nullptr; // none for a bullet
    u32 BulletIndex = 0xFFFFFFFF;       // among the capsules
    float BulletFraction = 0;           // how far along the capsule

    const SHmsCollItem* NearMiss = nullptr; // the actor next to a ray, whether or not something is hit
    float NearMissDistance = 0;
};

// The guns and bullets of a scene. Whoever plays with them fires, moves and ends the bullets.
class CSceneMgrBulletPhy : public CMwNod {
    MW_CLASS(CSceneMgrBulletPhy, CMwNod)

    static constexpr u32 kActorGroup = 3; // of the collision items of players
    template <class T> using List = std::vector<std::unique_ptr<T>>;

    SSceneGun& AddGun(u32 ownerId, u32 userValue = 0);
    void RemoveGun(SSceneGun& gun); // and its bullets
    SSceneBullet& AddBullet(SSceneGun& gun);
    void RemoveBullet(SSceneBullet& bullet);
    void Reset(); // without bullets
    const List<SSceneGun>& GetGuns() const { return m_Guns; }
    const List<SSceneBullet>& GetBullets() const { return m_Bullets; }

    CPlugBulletModel* GetModel(const SSceneGun& gun) const; // null beyond the models
    // The three rays of a laser, which part from each other on their way.
    static std::array<SGmRay, 3> GetRays(const CPlugBulletModel& model, const SSceneGun& gun);
    SSceneAim AimTest(const CHmsCollZone& zone, const SSceneGun& gun) const;

    CMwNodRef<CMwRefBuffer> BulletModels = new CMwRefBuffer(ClassIdOf<CPlugBulletModel>);
    u32 BulletRemovalDelay = 300; // in milliseconds
    bool LaserVsBullet = false;
    u32 GunGroupMask = 0xFFFF, BulletGroupMask = 0xFFFF; // what laser rays and bullets meet
    std::vector<SSceneBulletCapsule> BulletCapsules;     // of this step

private:
    List<SSceneGun> m_Guns;
    List<SSceneBullet> m_Bullets;
};
