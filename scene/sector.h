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
    static CSceneSector* OfZone(const CHmsZone& zone); // null for a zone that is in no scene

    CScene* Scene = nullptr; // which holds it
    CMwId Id;
    GmBoxAligned Box{ {}, { -1, -1, -1 } };

private:
    void ArchiveZone(CClassicArchive& archive);

    CMwNodRef<CHmsZone> Zone;
};
