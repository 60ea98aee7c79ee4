#pragma once

#include "core/ref_buffer.h"
#include "scene/characters/char_vis_handle.h"
#include "scene/objects/toy.h"

class CClassicBuffer;
class CSceneMgrCharVis;
struct SCharVisInstance;

// A character among the objects of a scene. It is where its visuals are, which the scene's manager shows.
class CSceneToyCharacter : public CSceneToy {
    MW_CLASS(CSceneToyCharacter, CSceneToy)

    SCharVisInstance* GetCharVis() const;                                  // null out of a scene
    void SetCharVis(CSceneMgrCharVis& manager, SCharVisInstance* charVis); // for who does not leave it to the toy

    GmVec3 GetVisVelocity() const override;
    GmIso4 GetViewLocation() const override;
    GmIso4 GetAimLocation() const; // where it stands, turned to where it looks
    // Two samples of a recording, which hold nothing that the visuals need. False when one is cut.
    static bool ReadState(CClassicBuffer& first, CClassicBuffer& second, u32 version);

    const GmIso4* GetLocationPtr(const CSceneSector* sector = nullptr) const override;
    using CSceneMobil::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    void GetBBox(GmBoxAligned* box) const override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void SetIsVisible(bool) override {} // its manager shows it
    bool GetIsVisible() const override { return false; }
    CMwNodRef<CSceneMobil> Duplicate(CFileBudget*) override { return nullptr; }

    CMwNodRef<CSceneCharVisModelHandle> CharVisModelHandle;
    CMwNodRef<CMwRefBuffer> CharPhyModel; // its versions
    bool AutoCharVis = true;              // makes its visuals itself
    u32 CharVisSlot = 0xFFFFFFFF;         // among the players

private:
    CPlugCharPhyModel* GetPhyModel() const;

    CMwNodLink<CSceneMgrCharVis> m_Manager;
    SCharVisInstance* m_CharVis = nullptr;
    mutable GmIso4 m_Location;
};
