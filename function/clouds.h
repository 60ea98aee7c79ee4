#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "curve/func.h"
#include "system/fid_nod_ref.h"

// The solids from which the model of each cloud is chosen, and the grid over which the clouds are spread.
class CFuncCloudsSolids : public CFunc {
    MW_CLASS(CFuncCloudsSolids, CFunc)

    void AddSolid(CMwNod* solid); // does nothing if the solid has no file
    void ArchiveSolids(CClassicArchive& archive);

    GmVec2 GridSizeXZ{ 16000, 16000 };
    CFastBuffer<FidNodRef<CPlugSolid>> SolidFids;
};

enum class EFuncCloudsCenter : u32 { Camera, WorldXZ };
template <> inline constexpr SMwEnum EnumOf<EFuncCloudsCenter> = { "", { "% Camera", "% WorldXZ" } };
enum class EFuncCloudsLighting : u32 { PerObject, PerSprite };
template <> inline constexpr SMwEnum EnumOf<EFuncCloudsLighting> = { "", { "per object", "per sprite" } };

// How high clouds hang and how fast they move.
class CFuncCloudsParam : public CFunc {
    MW_CLASS(CFuncCloudsParam, CFunc)

    struct SPoint {
        float Dist = 0, Height = 0;
    };
    void ArchiveHeightsByDist(CClassicArchive& archive);

    EFuncCloudsCenter HeightCenter = EFuncCloudsCenter::Camera;
    GmVec2 HeightCenterXZ;
    float BottomNearZ = 1000, BottomFarZ = 1000;
    CFastBuffer<SPoint> HeightsByDist;
    float SpeedScale = 97.192f;
    EFuncCloudsLighting Lighting = EFuncCloudsLighting::PerObject;
};

// The clouds of a weather.
class CFuncClouds : public CFunc {
    MW_CLASS(CFuncClouds, CFunc)

    void OnCreate() override;

    CMwNodRef<CFuncCloudsSolids> Solids;
    FidNodRef<CPlugFileImg> ImageColorMin, ImageColorMax;
    FidNodRef<CPlugMaterial> MaterialModelToForce;
    CMwNodRef<CFuncCloudsParam> CloudsParam;

private:
    CFuncCloudsSolids& EnsureSolids(); // returns `Solids`, and creates it if there is none
    CFuncCloudsParam& EnsureParam();
    void ArchiveOld(CClassicArchive& archive);
};
