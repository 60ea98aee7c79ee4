#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "scene/manager.h"

// Holds a model that objects in scenes show. All objects that show the same model share one handle.
class CSceneObjectVisModelHandle : public CMwNod {
    MW_CLASS(CSceneObjectVisModelHandle, CMwNod)

    virtual CMwNod* GetModel() const = 0;
};

class CSceneSolidVisModelHandle : public CSceneObjectVisModelHandle {
    MW_CLASS(CSceneSolidVisModelHandle, CSceneObjectVisModelHandle)

    static CMwNodRef<CSceneSolidVisModelHandle> OfModel(CPlugSolid& model);
    ~CSceneSolidVisModelHandle() override;
    CMwNod* GetModel() const override;
    CPlugSolid& GetSolid() const;

private:
    explicit CSceneSolidVisModelHandle(CPlugSolid& model);

    const CMwNodRef<CPlugSolid> m_Model;
};

// Makes an item show a model, with the sounds and particles that the model places. Unless the manager has ended before,
// the destructor takes the item out of its zone, and removes the sounds and emitters.
class CSceneSolidVisInstance {
public:
    CSceneSolidVisInstance(CSceneMgrSolidVis& manager, const CSceneSolidVisModelHandle& handle, CHmsItem& item,
                           const GmIso4& location, bool isStatic);
    CSceneSolidVisInstance(const CSceneSolidVisInstance&) = delete;
    ~CSceneSolidVisInstance();

    void MoveSoundsAndEmitters(); // moves the sounds and emitters with the item

private:
    friend CSceneMgrSolidVis;
    void PlaceAt(const GmIso4& location);

    CMwNodLink<CSceneMgrSolidVis> m_Manager;
    const CMwNodRef<CPlugSolid> m_Model;
    CHmsItem& m_Item;
    // The sounds and emitters of the solid, each with its place on the item.
    std::vector<std::pair<CMwNodRef<CSceneSoundSource>, GmIso4>> m_Sources;
    std::vector<std::pair<std::shared_ptr<struct SMotionEmission>, GmIso4>> m_Emitters;
    u32 m_Place, m_PlaceInDynamic;
};

// Lists the CSceneSolidVisInstance objects of a scene, and moves the sounds and emitters of those that are not static.
class CSceneMgrSolidVis : public CSceneManager {
    MW_CLASS(CSceneMgrSolidVis, CSceneManager)

    void UpdateSim() override;

private:
    friend CSceneSolidVisInstance;
    u32 CountInstances() const { return u32(m_Instances.size()); }
    u32 CountDynamic() const { return u32(m_Dynamic.size()); }

    std::vector<CSceneSolidVisInstance*> m_Instances, m_Dynamic;
};
