#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"

// The lights of a scene at a time of the day or in an ambience, each with the sector that it lights.
class CSceneMood : public CMwNod {
    MW_CLASS(CSceneMood, CMwNod)

    CMwId* GetIdPtr() override { return &Name; }

    void ApplyToScene(CScene3d& scene) const; // adds each light whose sector exists in `scene`
    void SetFromMoods(const CSceneMoods& oldForm);

    struct SPlacedLight {
        CMwId SectorId;
        GmIso4 Location; // not stored for an ambient light, which has no place
        CMwNodRef<CSceneLight> Light;

        void Archive(CClassicArchive& archive);
    };

    CMwId Name;
    std::vector<SPlacedLight> Entries;
};

// An older form of CSceneMood: a list of moods, of which only the first is used.
class CSceneMoods : public CMwNod {
    MW_CLASS(CSceneMoods, CMwNod)

    struct SPlacedLight {
        CFastString SectorName;
        GmIso4 Location;
        CMwNodRef<CSceneLight> Light;

        void Archive(CClassicArchive& archive);
    };
    struct SMood {
        CFastString Name;
        std::vector<SPlacedLight> Entries;

        void Archive(CClassicArchive& archive);
    };

    std::vector<SMood> Moods;
};
