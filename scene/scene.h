#pragma once

#include "core/buffer.h"
#include "hms/view/camera.h"
#include "motion/owner.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/objects/object.h"

class CSceneManager;

// What one of the active cameras sees, as the managers ask for it.
struct SSceneCameraView {
    SHmsCameraDesc Desc;
    float Ratio; // of the picture's width to its height
    SHmsCameraLodInfo Lod;
};

// The objects that stand in it, and a manager for each service that they need. Its owner calls Update once a frame.
class CScene : public CMwNod, public SMotionScene {
    MW_CLASS(CScene, CMwNod)

    CScene();
    ~CScene() override;

    // Nothing happens to an object that is here already, but a light joins another sector; and one that is in another
    // scene is refused.
    virtual void AddObject(CSceneObject& object, const SSceneLocation& location = {});
    virtual void RemoveObject(CSceneObject& object);
    virtual CSceneSector* GetDefaultSector() const = 0; // null in a scene that has none yet
    CHmsZone* GetDefaultZone() const;
    virtual CSceneFxMgr* GetSceneFxMgr() const { return nullptr; } // of a 3D scene that has effects

    // What each frame does. The steps may be called one by one, with others between them.
    void Update(u32 timeMs, float period);
    void BeginFrame(u32 timeMs, float period);
    void UpdateSim();
    void UpdateVis();
    u32 GetTime() const { return m_Time; }
    float GetPeriod() const { return m_Period; }
    std::span<const SSceneCameraView> GetCameraViews() const { return m_CameraViews; } // of the first four cameras
    float GetMaxViewRatio() const { return m_MaxViewRatio; }

    // Null for those that the scene does without. One that is there stays.
    template <class T> T* GetManager() const { return static_cast<T*>(FindManager(ClassIdOf<T>)); }
    CSceneManager* FindManager(u32 classId) const;
    CSceneManager* CreateManager(u32 classId);
    void DeleteManager(u32 classId);
    void CreateDefaultManagers(); // a server has no sound and no particles

    // What motions need: scene/motion_scene.cpp.
    CMwNod& GetNod() override { return *this; }
    CMotionManager* FindMotionManager(u32 classId) const; // null: none is in use
    CMotionManager* GetMotionManager(u32 classId) override;
    void ReleaseMotionManager(u32 classId) override;
    CMotionManager* AddManagedMotion(CMotionManager& model, CMotionManaged& motion) override;
    void RemoveManagedMotion(CMotionManager& model, CMotionManaged& motion) override;
    void AddManagerObject(CMwNod& object) override;
    void RemoveManagerObject(CMwNod& object) override;
    SMotionSeas* GetMotionSeas() override;
    SMotionLeaves* GetMotionLeaves() override;
    SMotionFlocks* GetMotionFlocks() override;
    SMotionParticles* GetMotionParticles() override;

    CFastBuffer<CMwNodRef<CSceneMobil>> Mobils;
    CFastBuffer<CMwNodRef<CSceneCamera>> Cameras;
    CFastBuffer<CMwNodRef<CSceneLight>> Lights;
    CFastBuffer<CMwNodRef<CSceneSoundSource>> Sounds;
    CMwNodRef<CSceneConfig> SceneConfig;
    CMwNodRef<CControlStyleSheet> StyleSheet;                   // of the controls that stand in it
    CMwNodRef<CScenePhy> ScenePhy;                              // of 3D scenes
    CFastBuffer<CMwNodRef<CMotionManager>> MotionManagerModels; // copied when a manager of their class is asked for
    CFastArray<u32> ExcludedMotionManagerClasses;               // never made, and no kinds of theirs
    CSceneHelpers Helpers;
    CFastBuffer<u8> FirstPersonOwners; // whose bodies no camera shows in this frame

protected:
    virtual void AdoptSector(CSceneSector&) {} // that old files name beside an object
    // Puts an object into the list of its kind, or takes it out. False when the scene holds no such objects.
    virtual bool SetObjectListed(CSceneObject& object, bool isListed);
    template <class T> static bool ListAs(CFastBuffer<CMwNodRef<T>>& list, CSceneObject& object, bool isListed)
    {
        if (!object.IsKindOf(ClassIdOf<T>)) return false;
        SetListed(list, static_cast<T&>(object), &CSceneObject::m_PlaceInScene, isListed);
        return true;
    }
    virtual void Clear(); // the end of all that it holds; its kinds call it first thing in their destructors

private:
    template <class Steps> void Run(const Steps& steps);
    void AddMobil(CSceneMobil* mobil);
    void AddCamera(CSceneCamera* camera);
    void AddMotionManagerModel(CMotionManager* model);
    void ReadOldObjects(CClassicArchive& archive);
    void BuildCameraViews();
    CSceneFxCameraBlend* GetCameraBlend() const;
    void LogSceneStats() {}
    bool IsExcluded(const CMwClassInfo& info) const;
    CMotionManager* AdoptMotionManager(CMwNodRef<CMotionManager> manager, CHmsZone* zone);
    void DropMotionManager(CMotionManager& manager);

    CFastBuffer<CMwNodRef<CSceneMover>> Movers;
    CFastBuffer<CMwNodRef<CMotionManager>> MotionManagers;
    std::vector<CMwNodRef<CSceneManager>> m_Managers; // in the order in which they were made
    u32 m_Time = 0;
    float m_Period = 0;
    std::vector<SSceneCameraView> m_CameraViews;
    float m_MaxViewRatio = 1;
};
