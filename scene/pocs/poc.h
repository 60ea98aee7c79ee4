#pragma once

#include "core/commands/cmd.h"
#include "hms/zone_elem.h"
#include "scene/objects/object.h"

// An object whose place is that of a point of view in the scene graph: a camera, a light, an ear or a sound. The object
// is switched off when it leaves its scene. If it was on, the next scene switches it on again.
class CScenePoc : public CSceneObject {
    MW_CLASS(CScenePoc, CSceneObject)

    ~CScenePoc() override;
    void OnArchiveRead() override;

    bool GetIsActive() const { return m_HmsPoc->IsActive; }
    void SetIsActive(bool isActive);
    virtual void Activate() { m_HmsPoc->Activate(); }
    virtual void Deactivate() { m_HmsPoc->Deactivate(); }

    CSceneSector* GetSector() const override;
    const GmIso4* GetLocationPtr(const CSceneSector*) const override { return &m_HmsPoc->GetTargetLocation(); }
    using CSceneObject::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    void SetVelocity(const GmVec3& velocity) override { m_HmsPoc->Vel = velocity; }
    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;

protected:
    static bool IsSimulationPaused(); // while the simulation is paused, sounds have no velocity
    explicit CScenePoc(CHmsPoc* hmsPoc) : m_HmsPoc(hmsPoc) {}
    CHmsPoc& GetHmsPoc() const { return *m_HmsPoc; }

private:
    CHmsPoc* GetHmsPocNod() const { return m_HmsPoc.Get(); }

    const CMwNodRef<CHmsPoc> m_HmsPoc;
    bool m_WasActive = false; // whether joining a scene switches the poc on
    bool m_ArchivedIsActive = false;
};
