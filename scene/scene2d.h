#pragma once

#include "hms/zone_overlay.h"
#include "scene/scene.h"

// A flat scene, such as an interface, a text or a display. The scene is shown as a layer in front of or behind what the
// cameras see, and has one sector.
class CScene2d : public CScene {
    MW_CLASS(CScene2d, CScene)

    ~CScene2d() override { CScene2d::Clear(); }
    void OnCreate() override { SetOverlayRect(OverlayMin, OverlayMax); }

    CSceneSector* GetDefaultSector() const override { return Sector.Get(); }
    CHmsZoneOverlay* GetZone() const { return Zone.Get(); }
    void SetOverlayRect(GmVec2 min, GmVec2 max); // on the screen, which reaches from -1 to 1

    // Returns the mobil named "InterfaceRoot" that was added last, or null if this mobil is no longer in the scene.
    CSceneMobil* GetInterfaceRoot() const;
    void SetVisible(bool isVisible); // shows or hides the layer and its interface root

    void AddObject(CSceneObject& object, const SSceneLocation& location = {}) override;

protected:
    void Clear() override;

private:
    void SetOverlayMin(GmVec2 min) { SetOverlayRect(min, OverlayMax); }
    void SetOverlayMax(GmVec2 max) { SetOverlayRect(OverlayMin, max); }
    void ArchiveContent(CClassicArchive& archive, u32 version);

    GmVec2 OverlayMin{ -1, -1 }, OverlayMax{ 1, 1 };
    CMwNodRef<CSceneSector> Sector;
    CMwNodRef<CHmsZoneOverlay> Zone;
    CMwNodLink<CSceneObject> m_InterfaceRoot;
};
