#pragma once

#include "core/gm/gm_box.h"
#include "core/id.h"
#include "hms/placed_list.h"
#include "motion/owner.h"

// A place in a scene. A place without a sector is in the scene's first sector.
struct SSceneLocation {
    GmIso4 Location;
    CSceneSector* Sector = nullptr;
};

// Anything that has a place in a scene. The scene tells the object when it is added and removed. In between, a motion
// may animate it.
class CSceneObject : public CMwNod, public SMotionSceneObject {
    MW_CLASS(CSceneObject, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    void OnArchiveRead() override;

    virtual CSceneSector* GetSector() const { return nullptr; }
    // Returns the object's place. A mobil can be in two sectors: `sector` tells which is meant, and null means
    // the first one. May return null, for example for a mobil outside a scene.
    virtual const GmIso4* GetLocationPtr(const CSceneSector* sector = nullptr) const = 0;
    virtual void SetLocation(const GmIso4& location, CSceneSector* sector) = 0;
    virtual void SetVelocity(const GmVec3&) {}
    virtual void GetBBox(GmBoxAligned*) const {} // may leave the box as it is if the object has none
    virtual SSceneLocation GetSceneLocation() const;

    // When the scene adds the object, it calls AddToSector, then OnAddedToScene. When it removes the object, it calls
    // RemoveFromSector, then OnRemovedFromScene. `Scene` is set before the first call, and cleared after the last.
    virtual void AddToSector(CSceneSector&, const GmIso4& /*location*/) {}
    virtual void OnAddedToScene();
    virtual void OnRemovedFromScene();
    virtual void RemoveFromSector(CSceneSector&) {}
    void RemoveFromScene();

    // Sets the motion. If `motion` is another kind of node, such as a track, CreateMotionFromNode makes a motion from
    // it. With `keepsPresent`, the present motion stays beside the new one. But if both are lists of motions, the new
    // list replaces the present one. Returns the motion that was set, or null.
    virtual CMotion* SetMotion(CMwNod* motion, bool keepsPresent = false);
    CMotion* GetMotion() const;
    CMotion* FindMotionById(CMwId id) const;

    CMwNod& GetNod() override { return *this; }
    SMotionScene* GetMotionScene() const override;
    CHmsZone* GetZone() const override;
    GmIso4 GetLocation() const override;
    void SetLocation(const GmIso4& location) override { SetLocation(location, nullptr); }

    CScene* Scene = nullptr;
    CMwId Id;
    bool IsSavedWithScene = true; // false for many objects that the engine makes while it runs
    // true for a light that was made because the solid of its carrier asks for it
    bool IsFromSolid = false;
    bool IsInScene = false;
    CMwNodLink<CSceneMobil> Carrier; // the mobil to which a link attaches this object

private:
    friend CScene;
    void PlaceAt(const GmIso4& location, CSceneSector* sector) { SetLocation(location, sector); }
    void ReplaceMotion(CMwNod* motion) { SetMotion(motion); }
    void ArchiveMotion(CClassicArchive& archive);

    CMwNodRef<CMotion> Motion;
    u32 m_PlaceInScene = kNoPlace; // the index in the scene's list of objects of this kind
};
