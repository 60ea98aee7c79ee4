#pragma once

#include "core/text/text.h"
#include "plug/file/bitmap.h"

class CPlugMaterial;

// How the fur of a model looks and moves. Nothing here draws it: these are the values that tools edit.
class CPlugModelFur : public CMwNod {
    MW_CLASS(CPlugModelFur, CMwNod)

    u32 RandSeed = 0;
    bool Enabled = true;
    CFastString MaterialName;
    CMwNodRef<CPlugMaterial> Material;
    CMwNodRef<CPlugBitmap> DiffuseMap, SpecularMap, DensityMap, DirAlphaMap, DirBetaMap, WidthMap, LengthMap,
        CurvatureMap;
    u32 MapAtlasX = 1, MapAtlasY = 1;
    bool RandomUDir = true;
    float DirAlphaDeg = 0, DirAlphaVarDeg = 0, DirBetaDeg = 0, DirBetaVarDeg = 0, CurvatureDeg = 0, CurvatureVarDeg = 0,
          HelixDeg = 0, HelixVarDeg = 0, Width = 0.1f, WidthVar = 0, Length = 0.2f, LengthVar = 0, NormalBendAngleX = 0,
          NormalBendAngleY = 0;
    bool Debug = false, DoubleLayer = true, ModulateWidthByTriSurf = false;
    u32 DensityMax = 100;
    bool DensityInAtlasY = true;
    float DensityRandom = 0;
    u32 DensitySampling = 0xFFFFFFFF;
    float FluffPosRandom = 0;
    bool DynaEnabled = false;
    float DynaK1 = 0.5f, DynaK1Var = 0, DynaK2 = 0.5f, DynaK2Var = 0, DynaAccel = 0.5f, DynaAccelVar = 0;
    bool DynaZeroBeta = true;
    float DynaAlphaMin = -90, DynaAlphaMax = 90, DynaBetaMin = -90, DynaBetaMax = 90;
    u32 FluffChunkCount = 1, ChunkVertCount = 2;
    bool FluffShapeCircular = false;
    float FluffShapeEndWidthCoef = 1;
    u32 HairMaxCount = 0;

private:
    using Map = CMwNodRef<CPlugBitmap> CPlugModelFur::*;
    void SetMap(Map map, CMwNod* value); // takes a bitmap, or makes one of an image; anything else clears the map
    template <Map Field> void SetMapField(CMwNod* value) { SetMap(Field, value); }
};
