#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "core/text/text.h"
#include "plug/geometry/pre_light.h"

// An object as a flat list of geometries, each with its material and its levels of detail. It may have a skeleton.
class CPlugSolid2Model : public CMwNod {
    MW_CLASS(CPlugSolid2Model, CMwNod)

    ~CPlugSolid2Model() override;
    CMwId* GetIdPtr() override { return &Name; }

    struct SFlags {
        bool HasCustomBox : 1 = false;
        bool CanHideJoints : 1 = false;
        bool IsVehiclePart : 1 = false;
        bool CanHideGeoms : 1 = false;
        u32 Unnamed : 28 = 0;
    };
    enum EKind : u32 { kObject = 2, kCar, kCharacter }; // 0 and 1 only occur in older files
    struct SShadedGeom {
        s32 MaterialIndex = -1;
        u32 LodMask = 0xFFFFFFFF;
        CMwNodRef<CPlugVisual> Visual;
        u32 Words[2] = {};
        bool IsVisible = true; // has no effect without CanHideGeoms; not in files
    };
    struct SLight {
        CMwId Name;
        GmIso4 Location;
        CMwNodRef<CPlugLight> Light;
        u32 Words[3] = {};
    };
    struct SLocator {
        CMwId Name;
        GmIso4 Location;
    };

    GmBoxAligned GetBox() const;                   // CustomBox if there is one, otherwise a box around the geometries
    void CopyFrom(const CPlugSolid2Model& source); // copies the visuals, too

    CMwId Name;
    SFlags Flags;
    EKind Kind = kObject;
    GmBoxAligned CustomBox;
    CMwNodRef<CPlugSkel> Skel;
    CFastBuffer<CMwNodRef<CPlugMaterial>> Materials;
    CFastBuffer<CMwId> MaterialIds; // used if there are no Materials
    std::vector<SShadedGeom> ShadedGeoms;
    CFastBuffer<float> LodDistances; // the distance up to which each level shows; the last level has none
    CFastBuffer<u32> LodVertexCounts;
    std::vector<SLight> Lights;
    std::vector<SLocator> Locators;
    u32 DamageZoneCount = 0;
    CFastStringInt ImportString;
    std::optional<SPlugPreLight> PreLight;
    u64 ImportTime = 0;

private:
    void ArchiveBody(CClassicArchive& archive, u32 version);
    const char* FindFault() const;
    void Log();
    void SkelJointsSort();
};
