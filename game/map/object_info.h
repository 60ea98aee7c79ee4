#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/map/collector.h"
#include "game/map/object_type.h"
#include "system/fid_parameters.h"

class CGameAttributes;

// An item, a vehicle or a character: how it looks, how it collides, and how it is placed on maps.
class CGameCtnObjectInfo : public CGameCtnCollector {
    MW_CLASS(CGameCtnObjectInfo, CGameCtnCollector)

    CGameCtnObjectInfo();

    CGameAttributes* GetBaseAttributesOfClass(u32 attributesClassId) const;
    // Returns where the item lies if the pivot `index` is at the origin. Returns the identity if the item has no such
    // pivot.
    GmIso4 GetPivotLocation(u32 index) const;
    CSystemPackDesc* GetDefaultSkinPackDesc(); // null without a default skin

    EObjectInfoType ObjectInfoType = EObjectInfoType::Vehicle;
    CMwNodRef<CMwNod> PhyModel, VisModel, VisModelStatic;
    FidNodRef<CScene2d> RaceInterfaceFid;
    CMwNodRef<CPlugDecoratorSolid> DecoratorSolid;
    CMwNodRef<CPlugTrafficObjectParams> TrafficParams;
    CMwNodRef<CPlugTurretObjectParams> TurretParams;
    CFastBuffer<CMwNodRef<CMwNod>> Cameras;
    u32 DefaultCamName = 0xFFFFFFFF;
    CMwNodRef<CPlugMaterial> StemMaterial, StemBumpMaterial;
    CFastArray<FidNodRef<CMwNod>> TavokSkinsFids;
    FidNodRef<CPlugFileZip> DefaultSkinFid;
    GmVec3 GroundPoint;
    float OrbitalCenterHeightFromGround = 0;
    float OrbitalRadiusBase = -1;
    float OrbitalPreviewAngle = 0.15f;
    float PainterGroundMargin = 0;
    FidNodRef<CPlugBitmap> BannerProfileFid;
    CMwNodRef<CPlugAudioEnvironment> AudioEnvironmentInCar;
    CFastBuffer<GmVec3> PivotPositions;
    CFastBuffer<GmQuat> PivotRotations; // not saved
    struct SFlags {
        bool IsFreelyAnchorable : 1 = false;
        bool IsUsable : 1 = false;
        bool YawOnly : 1 = false;
        u16 Others : 13 = 0;
    } Flags;
    GmVec3 CubeCenter, CubeSize;
    float GridHorizontalSize = 0, GridVerticalSize = 0;
    GmVec3 GridOffset;
    CMwNodRef<CGameAttributes> BaseAttributes;

    // The solid that all copies of this item on maps share, if the item's mesh is a CPlugSolid2Model.
    // game/scene/stage/item_look.h makes the solid.
    struct SLook {
        CMwNodLink<CMwNod> SolidSource;  // the model from which Solid was made
        CSystemFidParameters Parameters; // the load parameters that Solid was made with
        CMwNodRef<CPlugSolid> Solid;
    };
    mutable SLook Look;

private:
    void ArchivePreviewSettings(CClassicArchive& archive);
    void SetModelFromObject(const CSceneObject* object);
    CMwNodLink<CSystemPackDesc> DefaultSkinPackDesc; // set by GetDefaultSkinPackDesc
};

// How the boxes (CubeSize) of two items compare. The map editor lets an item snap to another one if one box can be
// filled with whole copies of the other. `Ratio` tells how many copies lie along each axis.
struct SCubeRatio {
    bool IsFirstMultiple = false, IsSecondMultiple = false;
    GmVec3 Ratio;
};
// Returns false if neither box can be filled with whole copies of the other, or if one is flat. Equal boxes leave
// `ratio` empty.
bool CompareCubeSizes(const GmVec3& a, const GmVec3& b, SCubeRatio* ratio);
