#pragma once

#include "core/gm/gm_box.h"
#include "core/id.h"
#include "hms/placed_list.h"
#include "motion/owner.h"

// Where something stands in a scene. Without a sector it is the scene's first one.
struct SSceneLocation {
    GmIso4 Location;
    CSceneSector* Sector = nullptr;
};

// Whatever has a place in a scene. The scene tells it when it comes and goes; a motion may animate it meanwhile.
class CSceneObject : public CMwNod, public SMotionOwner {
    MW_CLASS(CSceneObject, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    void OnArchiveRead() override;

    // The place is that within the given sector, without one that in its own. There is none outside a scene.
    virtual CSceneSector* GetSector() const { return nullptr; }
    virtual const GmIso4* GetLocationPtr(const CSceneSector* sector = nullptr) const = 0;
    virtual void SetLocation(const GmIso4& location, CSceneSector* sector) = 0;
    virtual void SetVelocity(const GmVec3&) {}
    virtual void GetBBox(GmBoxAligned*) const {} // left as it is by what has none
    virtual SSceneLocation GetSceneLocation() const;

    // For the scene, which is set before and cleared after.
    virtual void AddToSector(CSceneSector&, const GmIso4& /*location*/) {}
    virtual void OnAddedToScene();
    virtual void OnRemovedFromScene();
    virtual void RemoveFromSector(CSceneSector&) {}
    void RemoveFromScene();

    // What is no motion gets a player for it. Merged, the present motion stays beside the new one. Answers the motion
    // that was set, if any.
    virtual CMotion* SetMotion(CMwNod* motion, bool isMerged = false);
    CMotion* GetMotion() const;
    CMotion* FindMotionById(CMwId id) const;

    CMwNod& GetNod() override { return *this; }
    SMotionScene* GetMotionScene() const override;
    CHmsZone* GetZone() const override;
    GmIso4 GetLocation() const override;
    void SetLocation(const GmIso4& location) override { SetLocation(location, nullptr); }

    CScene* Scene = nullptr;
    CMwId Id;
    bool IsSavedWithScene = true; // not what the engine makes while it runs
    bool IsFromSolid = false;     // made for a mobil, as its solid asks
    bool IsInScene = false;
    CMwNodLink<CSceneMobil> Carrier; // on which it hangs by a link, which saves it

private:
    friend CScene;
    void PlaceAt(const GmIso4& location, CSceneSector* sector) { SetLocation(location, sector); }
    void ReplaceMotion(CMwNod* motion) { SetMotion(motion); }
    void ArchiveMotion(CClassicArchive& archive);

    CMwNodRef<CMotion> Motion;
    u32 m_PlaceInScene = kNoPlace; // in the list of its kind
};
