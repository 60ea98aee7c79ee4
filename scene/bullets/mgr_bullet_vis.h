#pragma once

#include "plug/weapon/bullet_model.h"
#include "scene/particles/mgr_particle.h"

#include <map>

// What the weapons of a scene do in one frame: the states of guns and bullets, and events. The upper bits of an Id name
// the gun. In the Id of a bullet or an event, four of the lower bits are the index of the bullet model.
struct SSceneWeaponId {
    bool operator==(const SSceneWeaponId&) const = default;
    u32 GetGunId() const { return Id & 0x0FFFF000; }
    u32 GetModel() const { return Id >> 8 & 0xF; }
    u8 GetOwner() const { return u8(Id >> 20); }

    u32 Id = 0;
};
struct SSceneGunState : SSceneWeaponId {
    u8 Hue = 0;
    GmIso4 Location;
    u32 AudioGroupId = CHmsSoundSource::kNone; // the audio group of the gun's sounds
};
struct SSceneBulletState : SSceneWeaponId {
    u8 FlightModelIndex = 0; // the index of the model that determines the bullet's path
    bool HasEnded = false, IsResting = false;
    u32 FireTime = 0;
    // When the bullet began its present path. An impact may start a new path. If HasEnded, the time at which the bullet
    // ended.
    u32 StartTime = 0;
    GmVec3 Start, StartVelocity;
    float TimeFactor = 1;
};
struct SSceneShotEvent : SSceneWeaponId {
    enum EType : u32 { Fire, Beam, Hit, Bounce };

    EType Type = Fire;
    u32 Time = 0;
    GmVec3 Point; // where the hit is, or where the beam starts
    GmVec3 End;   // where the beam ends
    GmVec3 DirectionBeforeImpact, Normal;
    ESurfaceId SurfaceId = {};
};
// Where the weapon of a character is seen. `EyesToWeapon` leads to the right hand, along the axes of the world.
struct SSceneWeaponOffset {
    u8 Owner = 0;
    GmVec3 EyesToWeapon;
    GmQuat ViewOrientation;
};

// Shows the shots of a frame and plays their sounds. A bullet leaves a trail and is heard only while it is in `Bullets`
// and its `HasEnded` is false.
class CSceneMgrBulletVis : public CSceneManager {
    MW_CLASS(CSceneMgrBulletVis, CSceneManager)

    static constexpr size_t kMaxModels = 16;
    void SetModels(std::vector<CMwNodRef<CPlugBulletModel>> models);
    std::span<const CMwId> GetModelIds() const { return m_ModelIds; }

    void Detach() override;
    void BeginFrame() override; // empties the lists
    void UpdateVis() override;
    void Update(u32 time, std::span<const u8> firstPersonOwners);

    std::vector<SSceneGunState> Guns;
    std::vector<SSceneBulletState> Bullets;
    std::vector<SSceneShotEvent> Events;
    std::vector<SSceneWeaponOffset> WeaponOffsets;

private:
    struct SGunVis {
        std::shared_ptr<GmIso4> Location = std::make_shared<GmIso4>(); // the gun's sounds follow this place
        const SSceneGunState* State = nullptr;                         // null except during Update
    };
    struct SBulletVis {
        SSceneParticleEmitter* Trail = nullptr;
        CMwNodRef<CSceneSoundSource> Sound;
        GmVec3 Offset;
        bool IsStopped = false;
        const SSceneBulletState* State = nullptr;
    };
    struct SBeamVis {
        std::shared_ptr<SSceneBeam> Beam;
        u32 Duration;
    };

    CSceneSoundManager* GetSounds() const;
    void Clear();
    void SetParticles(CSceneMgrParticle* particles);
    const CPlugBulletModel* FindModel(u32 index) const
    {
        return index < m_Models.size() ? m_Models[index].Get() : nullptr;
    }
    const SGunVis* FindGun(const SSceneWeaponId& id) const;
    GmVec3 GetOffset(const SSceneWeaponId& id, const CPlugBulletModel& model,
                     std::span<const u8> firstPersonOwners) const;

    void LinkGuns();
    void LinkBullets(u32 time, std::span<const u8> firstPersonOwners);
    void CreateBullet(SBulletVis& bullet, const CPlugBulletModel& model, u32 time);
    void ReleaseBullet(SBulletVis& bullet);
    void PlaceBullet(SBulletVis& bullet, u32 time);
    void SetSoundVolumeAndPitch(const SBulletVis& bullet, const CPlugBulletModel& model, u32 time);
    void UpdateBeams(u32 time);
    void Show(const SSceneShotEvent& event, std::span<const u8> firstPersonOwners);
    void ShowHit(const SSceneShotEvent& event, const CPlugBulletModel& model, const SSceneGunState& gun);

    std::vector<CMwNodRef<CPlugBulletModel>> m_Models;
    std::vector<CMwId> m_ModelIds;
    CMwNodRef<CSceneMgrParticle> m_Particles; // the particles of m_Models are registered in this manager
    std::map<u32, SGunVis> m_Guns;
    std::map<u32, SBulletVis> m_Bullets;
    std::vector<SBeamVis> m_Beams;
};
