#pragma once

#include "core/buffer.h"
#include "hms/view/camera.h"
#include "motion/owner.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/objects/object.h"

class CSceneManager;

// The view of one active camera, in the forms in which managers need it.
struct SSceneCameraView {
    SHmsCameraDesc Desc;
    float Ratio; // the width of the picture divided by its height
    SHmsCameraLodInfo Lod;
};

// A scene holds objects, and a manager for each service that they need.
class CScene : public CMwNod, public SMotionScene {
    MW_CLASS(CScene, CMwNod)

    CScene();
    ~CScene() override;

    // Adds an object to the scene, and to the default sector if `location` names no sector of this scene. An object
    // that is in this scene already is only added to the sector that `location` names. An object of another scene is
    // refused, and so is an object of a class for which the scene has no list.
    virtual void AddObject(CSceneObject& object, const SSceneLocation& location = {});
    virtual void RemoveObject(CSceneObject& object);
    virtual CSceneSector* GetDefaultSector() const = 0; // null if the scene has no sector yet
    CHmsZone* GetDefaultZone() const;
    virtual CSceneFxMgr* GetSceneFxMgr() const { return nullptr; } // null if the scene has no effects

    // Update does the work of one frame. Its three steps, which follow, can also be called one by one, with other work
    // between them.
    void Update(u32 timeMs, float period);
    void BeginFrame(u32 timeMs, float period);
    void UpdateSim();
    void UpdateVis();
    u32 GetTime() const { return m_Time; }
    float GetPeriod() const { return m_Period; }
    // The views of the first four active cameras.
    std::span<const SSceneCameraView> GetCameraViews() const { return m_CameraViews; }
    float GetMaxViewRatio() const { return m_MaxViewRatio; }

    // GetManager and FindManager return null if the scene has no such manager. CreateManager returns the existing one
    // if there is one.
    template <class T> T* GetManager() const { return static_cast<T*>(FindManager(ClassIdOf<T>)); }
    CSceneManager* FindManager(u32 classId) const;
    CSceneManager* CreateManager(u32 classId);
    void DeleteManager(u32 classId);
    void CreateDefaultManagers(); // a dedicated server gets no managers for sound and particles

    // Functions for motions, in scene/motion_scene.cpp.
    CMwNod& GetNod() override { return *this; }
    CMotionManager* FindMotionManager(u32 classId) const; // null if no manager of this class is in use
    CMotionManager* GetMotionManager(u32 classId) override;
    void ReleaseMotionManager(u32 classId) override;
    CMotionManager* AddManagedMotion(CMotionManager& model, CMotionManaged& motion) override;
    void RemoveManagedMotion(CMotionManager& model, CMotionManaged& motion) override;
    void AddManagerObject(CMwNod& nod) override;
    void RemoveManagerObject(CMwNod& nod) override;
    SMotionSeas* GetMotionSeas() override;
    SMotionLeaves* GetMotionLeaves() override;
    SMotionFlocks* GetMotionFlocks() override;
    SMotionParticles* GetMotionParticles() override;

    CFastBuffer<CMwNodRef<CSceneMobil>> Mobils;
    CFastBuffer<CMwNodRef<CSceneCamera>> Cameras;
    CFastBuffer<CMwNodRef<CSceneLight>> Lights;
    CFastBuffer<CMwNodRef<CSceneSoundSource>> Sounds;
    CMwNodRef<CSceneConfig> SceneConfig;
    CMwNodRef<CControlStyleSheet> StyleSheet;                   // the styles of the controls in this scene
    CMwNodRef<CScenePhy> ScenePhy;                              // null in 2D scenes
    CFastBuffer<CMwNodRef<CMotionManager>> MotionManagerModels; // copied when a manager of their class is asked for
    // managers of these classes, and of classes derived from them, are not created
    CFastArray<u32> ExcludedMotionManagerClasses;
    CSceneHelpers Helpers;
    // The players through whose eyes a camera looks in this frame. Empty in a scene without a CSceneMgrBulletVis.
    CFastBuffer<u8> FirstPersonOwners;

protected:
    // Called for a sector that an old file names as the place of a mobil. CScene3d adds this sector to its own sectors.
    virtual void AdoptSector(CSceneSector&) {}
    // Adds an object to the list of its class, or removes it. Returns false if the scene has no list for that class.
    virtual bool SetObjectListed(CSceneObject& object, bool isListed);
    template <class T> static bool ListAs(CFastBuffer<CMwNodRef<T>>& list, CSceneObject& object, bool isListed)
    {
        T* const listed = NodAs<T>(&object);
        if (listed) SetListed(list, *listed, &CSceneObject::m_PlaceInScene, isListed);
        return listed;
    }
    // Removes the objects, managers and sectors of the scene. Derived classes call it first in their destructors.
    virtual void Clear();

private:
    template <class Steps> void Run(const Steps& steps);
    void AddMobil(CSceneMobil* mobil);
    void AddCamera(CSceneCamera* camera);
    void AddMotionManagerModel(CMotionManager* model);
    void ReadOldObjects(CClassicArchive& archive);
    void BuildCameraViews();
    CSceneFxCameraBlend* GetCameraBlend() const;
    void LogSceneStats() {}
    bool IsMotionManagerExcluded(const CMwClassInfo& info) const;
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
