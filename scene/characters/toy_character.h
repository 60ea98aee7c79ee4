#pragma once

#include "core/ref_buffer.h"
#include "scene/characters/char_vis_handle.h"
#include "scene/objects/toy.h"

class CClassicBuffer;
class CSceneMgrCharVis;
struct SCharVisInstance;

// A character as an object of a scene. It is at the place of its visuals, which CSceneMgrCharVis shows.
class CSceneToyCharacter : public CSceneToy {
    MW_CLASS(CSceneToyCharacter, CSceneToy)

    SCharVisInstance* GetCharVis() const; // null if no scene shows it
    // Sets the character's visuals. By default, the toy creates them itself when it comes into a scene. Other code that
    // creates them must clear AutoCharVis before that.
    void SetCharVis(CSceneMgrCharVis& manager, SCharVisInstance* charVis);

    GmVec3 GetVisVelocity() const override;
    GmIso4 GetEyeLocation() const override;
    GmIso4 GetFeetLocationWithAim() const; // the place of the character's feet, turned to where it looks
    // Reads past two samples of a recording, without using their values. Returns false if one is cut off.
    static bool ReadState(CClassicBuffer& first, CClassicBuffer& second, u32 version);

    const GmIso4* GetLocationPtr(const CSceneSector* sector = nullptr) const override;
    using CSceneMobil::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    void GetBBox(GmBoxAligned* box) const override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void SetIsVisible(bool) override {} // does nothing, because CSceneMgrCharVis shows the character
    bool GetIsVisible() const override { return false; }
    CMwNodRef<CSceneMobil> Duplicate(CFileBudget*) override { return nullptr; }

    CMwNodRef<CSceneCharVisModelHandle> CharVisModelHandle;
    CMwNodRef<CMwRefBuffer> CharPhyModel; // the versions of the physical model, of which the first is used
    bool AutoCharVis = true;              // whether the toy creates its visuals itself
    u32 CharVisSlot = 0xFFFFFFFF;         // the audio group of the character; 0xFFFFFFFF: the toy takes a new one

private:
    CPlugCharPhyModel* GetPhyModel() const;

    CMwNodLink<CSceneMgrCharVis> m_Manager;
    SCharVisInstance* m_CharVis = nullptr;
    mutable GmIso4 m_Location;
};
