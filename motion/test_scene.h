/*
 * Provides a scene and a mobil with just enough behind them to run motions frame by frame.
 * CTestScene implements the interfaces through which motions reach a scene and mostly records what
 * they ask for in public fields, which a test can read or set. It makes managers on first use and
 * drops them after the last. CTestMobil puts an item into the scene's zone and acts as the owner
 * of motions. It keeps a plain reference to the scene, so the scene must outlive it.
 */
#pragma once

#include "core/class_registry.h"
#include "core/commands/cmd_buffer_core.h"
#include "hms/item.h"
#include "hms/zone.h"
#include "motion/emitters/emitter_particles.h"
#include "motion/player.h"
#include "plug/file/bitmap.h"

#include <algorithm>
#include <list>
#include <set>

// A scene for tests and benchmarks. It has only what motions need, and the test chooses how long each frame lasts.
class CTestScene : public CMwNod,
                   public SMotionScene,
                   public SMotionSky,
                   public SMotionSeas,
                   public SMotionLeaves,
                   public SMotionFlocks,
                   public SMotionParticles {
public:
    CTestScene()
    {
        Core->IsEnabled = true;
        Core->StartSimulation(false);
    }

    void Frame(u32 ms)
    {
        // The limit follows the length of the frame, so that a long one, such as 755 ms, counts in
        // full.
        Core->Timer.MaxStepMs = ms;
        Core->SetFixedStep(true, ms, 1);
        Core->Frame();
    }

    CMwNod& GetNod() override { return *this; }
    // Users of the same class share one manager. Each call raises UseCount and must be matched by
    // one call of ReleaseMotionManager.
    CMotionManager* GetMotionManager(u32 classId) override
    {
        auto found = std::ranges::find(Managers, classId, &CMwNod::GetClassId);
        CMotionManager& manager = found != Managers.end() ? **found : Adopt(CreateNodByClassId(classId));
        ++manager.UseCount;
        return &manager;
    }
    void ReleaseMotionManager(u32 classId) override
    {
        // The result of the search is dereferenced at once, so GetMotionManager must have been
        // called for this class before.
        CMotionManager& manager = **std::ranges::find(Managers, classId, &CMwNod::GetClassId);
        if (--manager.UseCount == 0) Drop(manager);
    }
    CMotionManager* AddManagedMotion(CMotionManager& model, CMotionManaged& motion) override
    {
        CMotionManager* manager = FindCopy(model);
        // The new manager shares only the class of the model; no values are copied here. Model
        // links the two and is what FindCopy looks for later.
        if (!manager) (manager = &Adopt(model.GetClassInfo().Factory()))->Model = &model;
        manager->AddManaged(motion);
        return manager;
    }
    void RemoveManagedMotion(CMotionManager& model, CMotionManaged& motion) override
    {
        FindCopy(model)->RemoveManaged(motion);
        // The manager goes with its last motion. UseCount plays no part here, since
        // AddManagedMotion does not raise it.
        if (!FindCopy(model)->HasManaged()) Drop(*FindCopy(model));
    }
    // The set makes a second insertion harmless, as the interface demands. It stores bare
    // addresses and keeps no object alive.
    void AddManagerObject(CMwNod& object) override { ObjectsAndEmitters.insert(&object); }
    void RemoveManagerObject(CMwNod& object) override { ObjectsAndEmitters.erase(&object); }

    SMotionSky* GetMotionSky() override { return this; }
    bool HasViewport() const override { return IsRendered; }
    void SetCameraFarZ(float farZ) override { CameraFarZ = farZ; }
    void SetClearColor(const GmColor& color) override { ClearColor = color; }
    // Only the references to the solids are kept, so nothing points into `clouds` after the call.
    // Null leaves an empty list.
    void SetClouds(const SMotionClouds* clouds) override { Clouds = clouds ? clouds->Solids : decltype(Clouds)(); }
    void SetRain(CPlugBitmap* drop) override { Rain = drop; }
    void SetRainSlant(const GmVec3&) override {}
    void SelectFxOfSameClass(CMwNod* effect) override { Fx = effect; }
    void RefreshFx() override {}

    SMotionSeas* GetMotionSeas() override { return this; }
    CMwNod* FindSea(CHmsZone*) override { return Sea.Get(); }
    void SetHeights(CMwNod&, std::span<GmVec3> points) override
    {
        // The 1 takes the place of the old y, which has no influence. With slopes of 0.5 and 1 and
        // a height of 2, the point at x 4 and z 3 gets 4 * 0.5 + 2 + 3 * 1 = 7.
        for (GmVec3& point : points) point.y = Dot(SeaSlopesAndHeight, { point.x, 1, point.z });
    }

    SMotionLeaves* GetMotionLeaves() override { return this; }
    void AddEmitter(CMwNod&, CMotionEmitterLeaves& emitter) override { ObjectsAndEmitters.insert(&emitter); }
    void RemoveEmitter(CMwNod&, CMotionEmitterLeaves& emitter) override { ObjectsAndEmitters.erase(&emitter); }

    SMotionFlocks* GetMotionFlocks() override { return this; }
    void AddEmitter(CMotionEmitterFlock& emitter) override { ObjectsAndEmitters.insert(&emitter); }
    void UpdateEmitter(CMotionEmitterFlock&) override { ++FlockUpdates; }
    void RemoveEmitter(CMotionEmitterFlock& emitter) override { ObjectsAndEmitters.erase(&emitter); }

    SMotionParticles* GetMotionParticles() override { return this; }
    std::shared_ptr<SMotionEmission> CreateEmitter(CPlugParticleEmitterModel&) override
    {
        // The list and the caller share the emitter, so the caller may still write to it after it
        // has left the list.
        return ParticleEmitters.emplace_back(std::make_shared<SMotionEmission>());
    }
    void DestroyEmitter(SMotionEmission& emitter) override
    {
        // Emitters are compared by address, and one that is no longer in the list is simply not
        // found, so destroying it again changes nothing.
        ParticleEmitters.remove_if([&](const auto& other) { return other.get() == &emitter; });
    }

    // Members are destroyed in reverse order, so Core, declared first, is still there while the
    // managers and emitters below are released.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CHmsZone> Zone = new CHmsZone;
    std::vector<CMwNodRef<CMotionManager>> Managers;
    // what is in the scene: objects of managers, and emitters of leaves and birds
    std::set<const void*> ObjectsAndEmitters;
    std::list<std::shared_ptr<SMotionEmission>> ParticleEmitters;
    const CMwNodRef<CMwNod> Sea = new CMwNod;
    GmVec3 SeaSlopesAndHeight; // the sea's slope along x, its height at the origin, its slope along z
    // A test has to set this to true if the weather is to do more than set CameraFarZ.
    bool IsRendered = false;
    float CameraFarZ = 0;
    GmColor ClearColor;
    std::vector<CMwNodRef<CPlugSolid>> Clouds;
    CMwNodRef<CPlugBitmap> Rain;
    CMwNodRef<CMwNod> Fx;
    // Counts the calls of UpdateEmitter, so a test can tell whether a change of parameters was
    // passed on.
    u32 FlockUpdates = 0;

private:
    CMotionManager* FindCopy(const CMotionManager& model) const
    {
        // Models are compared by address, so two models with equal values get a manager each.
        for (const CMwNodRef<CMotionManager>& manager : Managers)
            if (manager->Model.Get() == &model) return manager.Get();
        return nullptr;
    }
    CMotionManager& Adopt(CMwNod* nod)
    {
        // The cast is not checked at run time, so `nod` must be a CMotionManager. The reference is
        // to the manager itself, not to the element of the vector, and stays valid when Managers
        // grows.
        CMotionManager& manager = *Managers.emplace_back(static_cast<CMotionManager*>(nod));
        manager.Scene = this;
        manager.SetZone(Zone.Get());
        return manager;
    }
    void Drop(CMotionManager& manager)
    {
        manager.SetZone(nullptr);
        // The temporary reference keeps the manager alive until erase has finished comparing and
        // removing.
        std::erase(Managers, CMwNodRef<CMotionManager>(&manager));
    }
};

// A mobil at the origin of the scene, with an empty tree.
class CTestMobil : public CMwNod, public SMotionSceneObject {
public:
    explicit CTestMobil(CTestScene& scene) : Scene(scene)
    {
        Item->SetSolid(new CPlugSolid);
        // AddTree needs this empty tree as the parent of the trees it adds.
        Item->GetSolid()->SetTree(new CPlugTree);
        scene.Zone->AddItem(*Item, {});
    }

    template <class T> CMwNodRef<T> AddMotion(T* motion)
    {
        // The object is set first, because a player may start in OnAddedToScene, and its tracks
        // need their owner by then.
        motion->SetSceneObject(this);
        motion->OnAddedToScene(Scene);
        // The mobil keeps no reference of its own, so the caller should hold the result for as
        // long as the motion is to run.
        return motion;
    }
    CMwNodRef<CMotionPlayer> Play(CMotionTrack* track)
    {
        const CMwNodRef<CMotionPlayer> player = CreateMotionPlayer(this, *track);
        player->Play();
        return player;
    }
    template <class T = CPlugTree> T& AddTree(const char* name)
    {
        T* const tree = new T;
        tree->Name.SetName(name);
        // The new tree becomes a direct child of the root, even if other trees were added before.
        GetTree()->AddChild(tree);
        return *tree;
    }

    CMwNod& GetNod() override { return *this; }
    SMotionScene* GetMotionScene() const override { return &Scene; }
    CHmsZone* GetZone() const override { return Scene.Zone.Get(); }
    GmIso4 GetLocation() const override { return *Item->GetLocation(); }
    void SetLocation(const GmIso4& location) override { Item->SetLocation(location); }
    CHmsItem* GetItem() const override { return Item.Get(); }

    CTestScene& Scene;
    const CMwNodRef<CHmsItem> Item = new CHmsItem;
};
