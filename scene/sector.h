#pragma once

#include "core/gm/gm_box.h"
#include "core/id.h"
#include "hms/zone.h"

// A part of a scene, with a zone of its own in the scene graph.
class CSceneSector : public CMwNod {
    MW_CLASS(CSceneSector, CMwNod)

    ~CSceneSector() override { SetZone(nullptr); }
    CMwId* GetIdPtr() override { return &Id; }

    CHmsZone* GetZone() const { return Zone.Get(); }
    void SetZone(CHmsZone* zone);
    static CSceneSector* OfZone(const CHmsZone& zone); // null if the zone belongs to no sector

    CScene* Scene = nullptr; // the scene that holds this sector
    CMwId Id;
    GmBoxAligned Box{ {}, { -1, -1, -1 } };

private:
    void ArchiveZone(CClassicArchive& archive);

    CMwNodRef<CHmsZone> Zone;
};
