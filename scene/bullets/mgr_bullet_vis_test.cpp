/*
 * Runs CSceneMgrBulletVis inside a real scene and checks what it leaves there: sound sources,
 * emitters, particles and beams. The fixture shares one bullet model and one gun; a test adjusts
 * the model, hands it over with SetModels and then steps the time with Frame. Frame replaces the
 * lists of guns, bullets and events on each call, so a bullet that is not passed again counts as
 * gone.
 */
#include "scene/bullets/mgr_bullet_vis.h"

#include "plug/character/char_phy_model.h"
#include "plug/sound/sound.h"
#include "scene/characters/animation/mgr_anim.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/pocs/sound_source.h"
#include "tests/character_model.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

namespace {

constexpr u32 kGun = 0x00301000, kBullet = kGun | 1; // a gun of the owner 3, and its bullet 1

struct BulletVisuals : testing::Test {
    BulletVisuals()
    {
        Model->SoundAlive = new CPlugSound;
        Model->ParticleModelAlive = NewEmitter();
        Model->LifeTime = 5;
        // Off by default, so that only the test of the warm-up gets particles spawned for the
        // past.
        Model->WarmUp = false;
    }
    static CMwNodRef<CPlugParticleEmitterModel> NewEmitter()
    {
        const CMwNodRef<CPlugParticleEmitterModel> model = new CPlugParticleEmitterModel;
        auto& sub = *model->ParticleEmitterSubModels.emplace_back(new CPlugParticleEmitterSubModel);
        sub.MaxParticleCount = 10000;
        // Long enough that particles of earlier frames still exist when a test counts them; the
        // counts therefore add up over frames.
        sub.Life = 1e5f;
        return model;
    }
    static CMwNodRef<CPlugParticleMaterialImpactModel> NewImpact()
    {
        const CMwNodRef<CPlugParticleMaterialImpactModel> set = new CPlugParticleMaterialImpactModel;
        set->ImpactModels[0] = new CPlugParticleImpactModel;
        set->ImpactModels[0]->ParticleModel = NewEmitter();
        return set;
    }
    u32 CountParticles(const CPlugParticleEmitterModel& model) const
    {
        // The group must exist, so the emitter has to be part of the model before SetModels
        // registers it.
        return Particles.FindGroup(*model.ParticleEmitterSubModels[0])->GetShownCount();
    }
    void Frame(u32 time, const std::vector<SSceneBulletState>& bullets, const std::vector<SSceneShotEvent>& events = {})
    {
        Scene->BeginFrame(time, 0.01f);
        Scene->FirstPersonOwners = FirstPersonOwners;
        // Set after BeginFrame, which empties the lists. The gun has a place other than the
        // default one, and the owner is 3.
        Bullets.Guns = { { { kGun }, 0, { {}, { 0, 1, 0 } } } };
        Bullets.Bullets = bullets;
        Bullets.Events = events;
        Scene->UpdateSim();
        Scene->UpdateVis();
    }
    static SSceneShotEvent Event(SSceneShotEvent::EType type, u32 time)
    {
        SSceneShotEvent event;
        event.Id = kBullet;
        event.Type = type;
        event.Time = time;
        return event;
    }
    static SSceneBulletState Fired(u32 time)
    {
        SSceneBulletState state;
        state.Id = kBullet;
        // Equal times mean that the bullet is still on its first path.
        state.FireTime = state.StartTime = time;
        state.StartVelocity = { 0, 0, 10 };
        return state;
    }

    // Declared first, because the two references below are initialized from it.
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    CSceneMgrParticle& Particles = *Scene->GetManager<CSceneMgrParticle>();
    CSceneMgrBulletVis& Bullets =
        static_cast<CSceneMgrBulletVis&>(*Scene->CreateManager(ClassIdOf<CSceneMgrBulletVis>));
    const CMwNodRef<CPlugBulletModel> Model = new CPlugBulletModel;
    CFastBuffer<u8> FirstPersonOwners;
};

} // namespace

TEST_F(BulletVisuals, AddAndRemoveTrailAndSoundWithTheBullet)
{
    Bullets.SetModels({ Model });
    Frame(1000, { Fired(900) });
    ASSERT_EQ(Scene->Sounds.size(), 1u);
    EXPECT_EQ(Particles.GetEmitterCount(), 1u);
    // Fired at 900 with speed 10 along z, the bullet has flown 0.1 s, hence 1.
    EXPECT_NEARLY(Scene->Sounds[0]->GetLocation().Transl, (GmVec3{ 0, 0, 1 }));
    Frame(1010, {});
    EXPECT_TRUE(Scene->Sounds.empty());
    EXPECT_EQ(Particles.GetEmitterCount(), 0u);
    Frame(1020, { Fired(900) });
    EXPECT_EQ(Particles.GetEmitterCount(), 1u);

    // An ended bullet that is still listed keeps its emitter and its sound source, but the sound
    // is inactive. Both go away only when the bullet leaves the list.
    SSceneBulletState ended = Fired(900);
    ended.HasEnded = true;
    ended.StartTime = 1025;
    Frame(1030, { ended });
    EXPECT_FALSE(Scene->Sounds[0]->GetIsActive());
    EXPECT_EQ(Particles.GetEmitterCount(), 1u);

    SSceneBulletState unknown = Fired(900);
    unknown.Id |= 0x100; // the id now names the second model, but there is only one
    // The bullet with the old id is missing from this frame and the new one has no model, so the
    // old trail goes and none replaces it.
    Frame(1040, { unknown });
    EXPECT_EQ(Particles.GetEmitterCount(), 0u);
    Scene->DeleteManager(ClassIdOf<CSceneMgrBulletVis>);
    // Removing the manager must also unregister the model's particle groups.
    EXPECT_TRUE(Particles.GetGroups().empty());
}

TEST_F(BulletVisuals, WarmUpGivesBulletsSeenLateAFullTrail)
{
    Model->WarmUp = true;
    Bullets.SetModels({ Model });
    // The bullet is an hour old when it is first seen, but its LifeTime is 5 s, so the trail
    // covers 5000 ms: 5000 / 50 = 100 particles.
    Frame(3'600'000, { Fired(0) });
    EXPECT_NEAR(CountParticles(*Model->ParticleModelAlive), 100, 2); // one particle for every 50 ms
}

TEST_F(BulletVisuals, HitsOnPlayersAndBulletsShowNoSurfaceEffect)
{
    // Both effects must be set before SetModels, which registers their particles.
    Model->ExplosionBullet = NewImpact();
    Model->ExplosionSurface = NewImpact();
    Bullets.SetModels({ Model });
    const struct {
        ESurfaceId Surface;
        // Running totals, not the counts of one hit: the third hit brings the bullet effect to 3,
        // while only grass adds a surface effect.
        u32 OnBullet, OnSurface;
    } cases[] = { { ESurfaceId::Player, 1, 0 }, { ESurfaceId::Bullet, 2, 0 }, { ESurfaceId::Grass, 3, 1 } };
    u32 time = 1000;
    for (const auto& [surface, onBullet, onSurface] : cases) {
        SSceneShotEvent hit = Event(SSceneShotEvent::Hit, time);
        hit.SurfaceId = surface;
        Frame(time++, {}, { hit });
        EXPECT_EQ(CountParticles(*Model->ExplosionBullet->ImpactModels[0]->ParticleModel), onBullet);
        EXPECT_EQ(CountParticles(*Model->ExplosionSurface->ImpactModels[0]->ParticleModel), onSurface);
    }
}

TEST_F(BulletVisuals, BeamsFadeWithTheirDuration)
{
    Model->BeamVisualModel = new CPlugBeamEmitterModel;
    Bullets.SetModels({ Model });
    const auto getStrengths = [&] {
        std::vector<float> strengths;
        for (const auto& beam : Particles.GetBeamGroups()[0]->GetActive()) strengths.push_back(beam->ColorOrHueCode.w);
        return strengths;
    };
    const SSceneShotEvent shot = Event(SSceneShotEvent::Beam, 1000);
    // Show copies the duration when the beam is created, so it can be changed here without another
    // SetModels.
    Model->BeamVisualModel->Duration = 100;
    Frame(1000, {}, { shot });
    Frame(1025, {});
    EXPECT_EQ(getStrengths(), std::vector{ 0.75f });
    // At age 100 the beam would still exist with strength 0; at 101 it is removed.
    Frame(1101, {});
    EXPECT_TRUE(getStrengths().empty());

    Model->BeamVisualModel->Duration = 0;
    Frame(1000, {}, { shot });
    // The first frame creates the beam after UpdateBeams has run. This one, at the same time,
    // sends it through UpdateBeams with age 0 and duration 0.
    Frame(1000, {});
    EXPECT_EQ(getStrengths(), std::vector{ 1.f });
    Frame(1001, {});
    EXPECT_TRUE(getStrengths().empty());
}

TEST_F(BulletVisuals, FirstPersonBulletsStartAtTheVisualOffset)
{
    for (const u32 manager : { ClassIdOf<CSceneMgrAnim>, ClassIdOf<CSceneMgrCharVis> }) Scene->CreateManager(manager);
    const CMwNodRef<CPlugCharVisModel> look = MakeCharVisModel();
    const CMwNodRef<CSceneToyCharacter> character = new CSceneToyCharacter;
    character->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*look);
    character->CharPhyModel = new CMwRefBuffer;
    character->CharPhyModel->Add(new CPlugCharPhyModel);
    Scene->AddObject(*character);
    // The same owner bits as in kGun, so that GetOffset finds this character for the bullet.
    character->GetCharVis()->State.Id = 0x00300000;
    character->GetCharVis()->State.Yaw = kPi / 2;

    Model->VisualOffsetDuration = 1;
    Model->VisualOffsetFirstPerson = { 0, 0, 1 };
    Bullets.SetModels({ Model });
    FirstPersonOwners = { 3 };
    Frame(1000, { Fired(1000) });
    // Looks for the bullet's own sound, so that the result doesn't depend on other sources in the
    // scene.
    const auto flight = std::ranges::find(Scene->Sounds, Model->SoundAlive.Get(), &CSceneSoundSource::GetSound);
    ASSERT_NE(flight, Scene->Sounds.end());
    // At age 0 the bullet is still at the origin and has its whole offset. The yaw of 90 degrees
    // turns (0, 0, 1) into (1, 0, 0).
    EXPECT_NEARLY((*flight)->GetLocation().Transl, (GmVec3{ 1, 0, 0 }));
    Scene->RemoveObject(*character);
}
