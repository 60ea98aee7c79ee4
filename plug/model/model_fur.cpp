/*
 * Gives tools access to the fur values by member name, and files access to some of them through
 * chunks. The chunks cover only part of the fields, so a value such as DirAlphaDeg is lost on
 * saving and has its default in a freshly loaded fur. Maps assigned through the member table pass
 * through SetMap, while the chunks fill the references directly.
 */
#include "plug/model/model_fur.h"

#include "core/archive.h"

// The target class is CMwNod rather than CPlugBitmap, so that an image can be assigned too. SetMap
// then sorts out what it was given.
#define MAP(name) NODE(name, CPlugBitmap, .Target = ClassIdOf<CMwNod>, SET(SetMapField<&Self::name>))

MW_CLASS_TABLE(CPlugModelFur) = {
    .ClassId = 0x0909D000,
    .Factory = MwNew<CPlugModelFur>,
    .Members = {
        FIELD(RandSeed),
        FIELD(Enabled),
        FIELD(MaterialName),
        NODE(Material, CPlugMaterial),
        MAP(DiffuseMap),
        MAP(SpecularMap),
        MAP(DensityMap),
        MAP(DirAlphaMap),
        MAP(DirBetaMap),
        MAP(WidthMap),
        MAP(LengthMap),
        MAP(CurvatureMap),
        FIELD(MapAtlasX),
        FIELD(MapAtlasY),
        FIELD(RandomUDir),
        FIELD(DirAlphaDeg),
        FIELD(DirAlphaVarDeg),
        FIELD(DirBetaDeg),
        FIELD(DirBetaVarDeg),
        FIELD(CurvatureDeg),
        FIELD(CurvatureVarDeg),
        FIELD(HelixDeg),
        FIELD(HelixVarDeg),
        FIELD(Width),
        FIELD(WidthVar, .Min = 0, .Max = 1),
        FIELD(Length),
        FIELD(LengthVar, .Min = 0, .Max = 1),
        FIELD(NormalBendAngleX),
        FIELD(NormalBendAngleY),
        FIELD(Debug),
        FIELD(DoubleLayer),
        FIELD(ModulateWidthByTriSurf),
        FIELD(DensityMax),
        FIELD(DensityInAtlasY),
        FIELD(DensityRandom),
        FIELD(DensitySampling),
        FIELD(FluffPosRandom),
        FIELD(DynaEnabled),
        FIELD(DynaK1),
        FIELD(DynaK1Var),
        FIELD(DynaK2),
        FIELD(DynaK2Var),
        FIELD(DynaAccel),
        FIELD(DynaAccelVar),
        FIELD(DynaZeroBeta),
        FIELD(DynaAlphaMin),
        FIELD(DynaAlphaMax),
        FIELD(DynaBetaMin),
        FIELD(DynaBetaMax),
        FIELD(FluffChunkCount),
        FIELD(ChunkVertCount),
        FIELD(FluffShapeCircular),
        FIELD(FluffShapeEndWidthCoef),
        FIELD(HairMaxCount),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& fur, CClassicArchive& archive) {
            // Four floats of the layout have no field here. They are written as 0, and on reading
            // they are consumed so that the next values are found in their place.
            float unused = 0;
            for (u32 i = 0; i < 4; ++i) archive.DoReal(&unused);
            archive.DoReal(&fur.DirAlphaVarDeg);
            archive.DoReal(&fur.DirBetaVarDeg);
            archive.DoReal(&fur.Width);
            archive.DoReal(&fur.WidthVar);
            archive.DoReal(&fur.Length);
            archive.DoReal(&fur.LengthVar);
            // The file holds the angle as a fraction of 90 degrees: 45 is saved as 0.5 and read
            // back as 0.5 * 90 = 45.
            float quarterTurns = fur.NormalBendAngleX / 90;
            archive.DoReal(&quarterTurns);
            // Only reading may change the fur. The chunk has no second angle, so Y is reset to 0
            // on loading.
            if (!archive.IsWriting) {
                fur.NormalBendAngleX = quarterTurns * 90;
                fur.NormalBendAngleY = 0;
            }
            archive.DoBool(&fur.Debug);
            archive.DoNodRef(&fur.Material);
            // This is the order of the references in the file. SpecularMap has its own chunk,
            // 0x003.
            for (Map map : { &Self::DiffuseMap, &Self::DensityMap, &Self::LengthMap, &Self::DirAlphaMap })
                archive.DoNodRef(&(fur.*map));
        }},
        {0x001, kSaved, [](Self& fur, CClassicArchive& archive) { archive.DoNat32(&fur.RandSeed); }},
        {0x002, kSaved, [](Self& fur, CClassicArchive& archive) { archive.DoBool(&fur.DoubleLayer); }},
        {0x003, kSaved, [](Self& fur, CClassicArchive& archive) { archive.DoNodRef(&fur.SpecularMap); }},
        {0x004, kReadOnly, [](Self&, CClassicArchive& archive) {
            // The reference is read and dropped, which moves the archive past it.
            CMwNodRef<CMwNod> unused;
            archive.DoNodRef(&unused);
        }},
    },
};

void CPlugModelFur::SetMap(Map map, CMwNod* value)
{
    CMwNodRef<CPlugBitmap> bitmap = NodAs<CPlugBitmap>(value);
    // An image gets a new bitmap around it, which belongs to this map alone.
    if (auto* const image = NodAs<CPlugFileImg>(value)) {
        bitmap = new CPlugBitmap;
        bitmap->SetImage(image);
    }
    // A node that is neither a bitmap nor an image leaves `bitmap` null, so this also releases the
    // previous map.
    this->*map = bitmap;
}
