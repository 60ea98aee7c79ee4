#pragma once

#include "scene/scene.h"
#include "scene/sector.h"

class CHmsCameraMapArray;
class CSceneSky;

// A 3D scene with physics. It consists of sectors, which are lit and seen separately.
class CScene3d : public CScene {
    MW_CLASS(CScene3d, CScene)

    CScene3d();
    ~CScene3d() override;
    void OnCreate() override { NewSector(); }

    CSceneSector* GetDefaultSector() const override { return Sectors.empty() ? nullptr : Sectors[0].Get(); }
    CSceneSector& NewSector(bool withAmbientLight = true);
    void AddSector(CSceneSector& sector, bool withAmbientLight);

    CSceneSky& GetSky() const { return *m_Sky; }
    SMotionSky* GetMotionSky() override;
    void SetCameraFarZ(float farZ);
    void SetCameraClearColor(const GmColor& color);

    // Sets the root of the effects that are applied to the pictures of the cameras. Null removes the effects.
    void SetFxRoot(CSceneFxNod* root);
    CSceneFxNod* GetFxRoot() const;
    CSceneFxMgr* GetSceneFxMgr() const override;
    CSceneFx* GetSceneFx(u32 classId, CSceneFxNod** nod = nullptr) const;
    void RefreshFx(); // switches each effect on or off, as the scene and the settings now want it
    void SetFxEnabled(bool isEnabled);
    bool GetFxEnabled() const { return m_IsFxEnabled; }

    CFastBuffer<CMwNodRef<CSceneSector>> Sectors; // the first one is the default
    CFastBuffer<CMwNodRef<CSceneLocation>> Locations;
    // The pictures that cut scenes give to a renderer. Null until the first picture is added.
    CMwNodRef<CHmsCameraMapArray> PicturesWithCameras;
    float CameraFarZ = 1500;
    GmColor CameraClearColor;

protected:
    void AdoptSector(CSceneSector& sector) override;
    bool SetObjectListed(CSceneObject& object, bool isListed) override;
    void Clear() override;

private:
    float GetEdCamFocusZ() const { return m_EdCamLens.DofFocusZ; }
    void SetEdCamFocusZ(float z) { m_EdCamLens.DofFocusZ = z; }
    float GetEdCamLensSize() const { return m_EdCamLens.DofLensSize; }
    void SetEdCamLensSize(float size) { m_EdCamLens.DofLensSize = size; }
    void AppendSector(CSceneSector* sector);
    void ReadOldSectors(CClassicArchive& archive);
    void ReadOldPlacedObjects(CClassicArchive& archive);
    void ReadAndApplyOldMood(CClassicArchive& archive);
    void ReadAndApplyChosenOldMood(CClassicArchive& archive);
    void ArchiveEdCam(CClassicArchive& archive);
    void ArchiveContent(CClassicArchive& archive, u32 version);

    void ArchiveFxRoot(CClassicArchive& archive);

    const std::unique_ptr<CSceneSky> m_Sky;
    CMwNodRef<CSceneFxMgr> SceneFxMgr;
    bool m_IsFxEnabled = true;
    u32 m_SectorNameCounter = 0;
    // The camera of an editor, which is only kept for files and tools.
    GmVec3 m_EdCamPosition, m_EdCamUnknownVector;
    SHmsCameraDesc m_EdCamLens{ .Fov = 90, .DofFocusZ = 10, .DofLensSize = 0.02f };
};
