/*
 * Holds the materials that an artist can choose from, with the surface, UV layers and texture
 * files of each, and prints them as a list. Constant tables of short rows are the source. On the
 * first request, MakeLibrary expands them into SMaterialLibrary objects, filling the names of a
 * row into its list of texture files. GetMaterialLibraries keeps these objects until the program
 * ends, and both FindMaterialLibrary and ListMaterials read them from there. To add a material, it
 * is enough to add a row to a table.
 */
#include "importer/material_libraries.h"

#include "core/text/format.h"

#include <algorithm>

namespace {

using enum ESurfaceId;

// The spans below only point to these arrays and own nothing. That is sound because the arrays are
// constants of the namespace and so exist as long as the program runs.
constexpr SLibraryMaterial::SUvLayer kUvLayers[] = { { EUvLayer::BaseMaterial, 0 }, { EUvLayer::Lightmap, 1 } };
// kNoLayer is an empty span, for a material without UV layers such as "Glass". ListMaterials then
// leaves out the line of the layers.
constexpr std::span<const SLibraryMaterial::SUvLayer> kTwoLayers(kUvLayers), kNoLayer;
// The lightmap has the number 0 where it is the only layer, but 1 where it follows the base
// material. A part of kUvLayers would therefore not do here.
constexpr SLibraryMaterial::SUvLayer kLightmapLayer[] = { { EUvLayer::Lightmap, 0 } };
constexpr std::span<const SLibraryMaterial::SUvLayer> kLightmap(kLightmapLayer);

// Lists of texture files. %1, %2 and %3 stand for the members First, Second and Third of the SRow that uses the list.
constexpr const char* kOne = "%1_D.dds, %1_S.dds, %1_N.dds";
// Names the same files as kOne, but the normals come before the specular file. The order is kept
// up to the printed list: "Fence" gives "Fence_D.dds, Fence_N.dds, Fence_S.dds".
constexpr const char* kOneNormalFirst = "%1_D.dds, %1_N.dds, %1_S.dds";
// Names all files of First, then all of Second. The rows that use it put the covered material
// first, against the order in their names: "CliffTransitionToCliffPxz" has "CliffPxz" as First and
// "CliffTransition" as Second. Swapping the two would change the printed order.
constexpr const char* kOverOther = "%1_D.dds, %1_S.dds, %1_N.dds, %2_D.dds, %2_S.dds, %2_N.dds";
// Pairs the files of both materials kind by kind, and here First is the covering one: "RockToDirt"
// begins with "Rock_D.dds, Dirt_D.dds". The last two files come from Second, so it has to be a
// ground that has _X2 and _HX2 files. The rows use "Floor", "Grass" and "Dirt".
constexpr const char* kOverGround = "%1_D.dds, %2_D.dds, %1_S.dds, %2_S.dds, %1_N.dds, %2_N.dds, %2_X2.dds, %2_HX2.dds";
// Begins with the same six files as kOverGround, but takes the _X2 file from Third and has no _HX2
// file. "RockToGravel" ends with "Gravel_N.dds, ArenaFloor_X2.dds", because "Gravel" uses the _X2
// file of "ArenaFloor" in its own row too. A row with this list needs all three names.
constexpr const char* kOverDetail = "%1_D.dds, %2_D.dds, %1_S.dds, %2_S.dds, %1_N.dds, %2_N.dds, %3_X2.dds";

// The short form of a material, as the tables have it. It holds only pointers, spans and a
// surface, so the tables can be constants. MakeLibrary copies what it needs, and no SRow is left
// in the finished libraries.
struct SRow {
    const char* Name;
    // Each row states its surface, because it does not follow from the textures: "RoadTurbo" and
    // "RoadTurbo2" use the same three files, but are Turbo and Turbo2.
    ESurfaceId SurfaceId;
    std::span<const SLibraryMaterial::SUvLayer> UvLayers;
    // Either one of the lists above or a list written out in full, for materials whose files
    // follow no common pattern. Both kinds go through FormatArgs.
    const char* Textures;
    // The beginnings of file names for %1, %2 and %3. A row has to give just those that its list
    // uses. They may differ from the name of the material: "ArenaLoop" shows the files of
    // "ArenaFloor", and "Cliff2" those of "CliffPxz".
    const char *First = "", *Second = "", *Third = "";
};

// clang-format off
constexpr SRow kKyrel[] = {
    { "WallTransitionDetailsToFloor", Dirt, kTwoLayers, kOverGround, "WallTransitionDetails", "Floor" },
    { "CliffDirtTransitionToFloor", Dirt, kTwoLayers, kOverGround, "CliffDirtTransition", "Floor" },
    { "CliffDirtTransitionToGrass", Grass, kTwoLayers, kOverGround, "CliffDirtTransition", "Grass" },
    { "FloorTransitionToGrass", Grass, kTwoLayers, kOverGround, "FloorTransition", "Grass" },
    { "CliffTransitionToFloor", WetDirtRoad, kTwoLayers, kOverGround, "CliffTransition", "Floor" },
    { "FloorTransitionToFloor", Dirt, kTwoLayers, kOverGround, "FloorTransition", "Floor" },
    { "CliffTransitionToGrass", Grass, kTwoLayers, kOverGround, "CliffTransition", "Grass" },
    { "WallTransition2ToGrass", Stone, kTwoLayers, kOverGround, "WallTransition2", "Grass" },
    { "WallTransition2ToFloor", Dirt, kTwoLayers, kOverGround, "WallTransition2", "Floor" },
    { "WallTransitionToFloor", Dirt, kTwoLayers, kOverGround, "WallTransition", "Floor" },
    { "GrassDetails2", Grass, kTwoLayers, kOverGround, "GrassDetails2", "Grass" },
    { "FloorDetails2", Grass, kTwoLayers, kOverGround, "GrassDetails2", "Floor" },
    { "WallTransitionDetailsToWallRuinPxz", Rock, kTwoLayers, kOverOther, "WallRuinPxz", "WallTransitionDetails" },
    { "GrassDetails", Grass, kTwoLayers, kOverGround, "GrassDetails", "Grass" },
    { "CliffDirtTransitionToCliffDirtPxz", Rock, kTwoLayers, kOverOther, "CliffDirtPxz", "CliffDirtTransition" },
    { "TreeDetailsToGrass", Trunk, kTwoLayers, kOverGround, "TreeDetails", "Grass" },
    { "WallTransitionDetailsToCliffPxz", Rock, kTwoLayers, kOverOther, "CliffPxz", "WallTransitionDetails" },
    { "TransitionToGrass", Grass, kTwoLayers, "Grass_D.dds, Grass_N.dds, Transition_D.dds, Transition_N.dds, Transition_S.dds, Grass_S.dds, Grass_X2.dds, Grass_HX2.dds" },
    { "WallTransitionDetailsToWallPxz", Stone, kTwoLayers, kOverOther, "WallPxz", "WallTransitionDetails" },
    { "CliffTransitionToCliffDirtPxz", Rock, kTwoLayers, kOverOther, "CliffDirtPxz", "CliffTransition" },
    { "CliffDirtTransitionToCliffPxz", Rock, kTwoLayers, kOverOther, "CliffPxz", "CliffDirtTransition" },
    { "PlatformDetailsToPlatformPxz", ResonantMetal, kTwoLayers, kOverOther, "PlatformPxz", "PlatformDetails" },
    { "WallTransition2ToWallRuinPxz", Rock, kTwoLayers, kOverOther, "WallRuinPxz", "WallTransition2" },
    { "WallTransitionToWallRuinPxz", Stone, kTwoLayers, kOverOther, "WallRuinPxz", "WallTransition" },
    { "CliffTransitionToCliffPxz", Rock, kTwoLayers, kOverOther, "CliffPxz", "CliffTransition" },
    { "WallTransitionToCliffPxz", Stone, kTwoLayers, kOverOther, "CliffPxz", "WallTransition" },
    { "WallTransition2ToWallPxz", Stone, kTwoLayers, kOverOther, "WallPxz", "WallTransition2" },
    { "WallTransitionToWallPxz", Stone, kTwoLayers, kOverOther, "WallPxz", "WallTransition" },
    { "CliffDetails2", Dirt, kTwoLayers, kOverOther, "CliffPxz", "CliffDetails2" },
    { "CliffDetails", Rock, kTwoLayers, kOverOther, "CliffPxz", "CliffDetails" },
    { "TreeDetailsToTreePxz", Trunk, kTwoLayers, kOverOther, "TreePxz", "TreeDetails" },
    { "CliffPyPxz", Stone, kLightmap, "CliffPxz_D.dds, CliffPxz_S.dds, CliffPxz_N.dds, CliffPxz_D.dds, CliffPxz_S.dds, CliffPxz_N.dds" },
    { "WallTransitionDetailsToWallRuinTop", Grass, kTwoLayers, kOverOther, "WallRuinTop", "WallTransitionDetails" },
    { "WallTransitionDetailsToWallCeiling", Stone, kTwoLayers, "WallTransitionDetails_D.dds, WallPxz_D.dds, WallTransitionDetails_S.dds, WallPxz_S.dds, WallTransitionDetails_N.dds, WallPxz_N.dds" },
    { "WallTransition2ToWallRuinTop", Grass, kTwoLayers, kOverOther, "WallRuinTop", "WallTransition2" },
    { "WallTransitionToWallRuinTop", Grass, kTwoLayers, kOverOther, "WallRuinTop", "WallTransition" },
    { "LightsNightOnly", Metal, kTwoLayers, "Lights_D.dds, Lights_S.dds, Lights_N.dds, Lights_I.dds" },
    { "TechSafe", TechSafe, kLightmap, "TechSafe_D.dds, BaseGround_X2.dds, TechSafe_S.dds, Floor_HX2.dds, TechSafe_N.dds" },
    { "Lights", Metal, kTwoLayers, "Lights_I.dds, Lights_D.dds, Lights_S.dds, Lights_N.dds" },
    { "Grass", Grass, kLightmap, "Grass_D.dds, Grass_S.dds, Grass_N.dds, Grass_X2.dds, Grass_HX2.dds" },
    { "Floor", Dirt, kLightmap, "Floor_D.dds, Floor_X2.dds, Floor_S.dds, Floor_HX2.dds, Floor_N.dds" },
    { "FloorUnderWaterDeep", WetDirtRoad, kLightmap, "Floor_D.dds, Floor_X2.dds, Floor_S.dds, Floor_HX2.dds, Floor_N.dds" },
    { "VegetationBranch", NotCollidable, kTwoLayers, kOneNormalFirst, "VegetationBranch" },
    { "OrnamentPedestal", Rock, kTwoLayers, kOneNormalFirst, "OrnamentPedestal" },
    { "VegetationPlant", NotCollidable, kTwoLayers, kOneNormalFirst, "VegetationPlant" },
    { "OrnamentTechno", Metal, kTwoLayers, kOneNormalFirst, "OrnamentTechno" },
    { "OrnamentBlack", ResonantMetal, kTwoLayers, kOneNormalFirst, "OrnamentBlack" },
    { "OrnamentWhite", ResonantMetal, kTwoLayers, "OrnamentWhite_D.dds, OrnamentBlack_N.dds, OrnamentWhite_S.dds" },
    { "WallRuinTop", Stone, kLightmap, kOne, "WallRuinTop" },
    { "PlatformGrid", Metal, kTwoLayers, kOneNormalFirst, "PlatformGrid" },
    { "WallBorder", Rock, kTwoLayers, kOne, "WallBorder" },
    { "WoodBridge", Wood, kTwoLayers, kOneNormalFirst, "WoodBridge" },
    { "MetalCover", ResonantMetal, kTwoLayers, kOneNormalFirst, "MetalCover" },
    { "WallCeiling", Stone, kLightmap, kOne, "WallPxz" },
    { "Platform", Metal, kTwoLayers, kOneNormalFirst, "Platform" },
    { "Alpha2", Metal, kTwoLayers, kOneNormalFirst, "Alpha2" },
    { "PropsA", Metal, kTwoLayers, kOneNormalFirst, "PropsA" },
    { "Fence", Metal, kTwoLayers, kOneNormalFirst, "Fence" },
    { "CliffDirtPxz", Rock, kLightmap, kOne, "CliffDirtPxz" },
    { "PlatformPxz", ResonantMetal, kLightmap, kOne, "PlatformPxz" },
    { "WallRuinPxz", Stone, kLightmap, kOne, "WallRuinPxz" },
    { "CliffPxz", Rock, kLightmap, kOne, "CliffPxz" },
    { "TreePxz", Trunk, kLightmap, kOne, "TreePxz" },
    { "WallPxz", Stone, kLightmap, kOne, "WallPxz" },
    { "Glass", Metal, kNoLayer, "Glass_N.dds" },
};

// Some names are in kKyrel as well, with other values: "Alpha2" is Metal there and MetalTrans
// here, and its normals and specular file change places. A material name is therefore clear only
// together with its library.
constexpr SRow kVelkan[] = {
    { "RoadOldToRoadNewToGravel", DirtRoad, kTwoLayers, "RoadOldToRoadNew_D.dds, Gravel_D.dds, RoadOldToRoadNew_S.dds, Gravel_S.dds, RoadOldToRoadNew_N.dds, Gravel_N.dds, ArenaFloor_X2.dds, Dirt_HX2.dds" },
    { "DetailsVegetationToDirt", DirtRoad, kTwoLayers, kOverGround, "DetailsVegetation", "Dirt" },
    { "RoadOldToRoadNewToDirt", Asphalt, kTwoLayers, kOverGround, "RoadOldToRoadNew", "Dirt" },
    { "ArenaTransition", Rock, kTwoLayers, kOverOther, "ArenaConcretePxz", "ArenaTransition" },
    { "RoadRaceBorderToDirt", Concrete, kTwoLayers, kOverGround, "RoadRaceBorder", "Dirt" },
    { "RoadCutToDirt", DirtRoad, kTwoLayers, kOverGround, "RoadCut_Cliff", "Dirt" },
    { "RoadNewToDirt", DirtRoad, kTwoLayers, kOverGround, "RoadNewBorder", "Dirt" },
    { "RoadOldToDirt", DirtRoad, kTwoLayers, kOverGround, "RoadOldBorder", "Dirt" },
    { "DetailsRocksToDirt", DirtRoad, kTwoLayers, kOverGround, "DetailsRocks", "Dirt" },
    { "DetailsCliffToDirt", DirtRoad, kTwoLayers, kOverGround, "DetailsCliff", "Dirt" },
    { "TransitionToDirt", DirtRoad, kTwoLayers, kOverGround, "Transition", "Dirt" },
    { "ArenaParkingAsphalt", Asphalt, kTwoLayers, "ArenaFloor_D.dds, ArenaFloor_S.dds, ArenaFloor_N.dds, ArenaParkingAsphalt_D.dds, ArenaParkingAsphalt_S.dds, ArenaParkingAsphalt_N.dds, ArenaFloor_X2.dds" },
    { "RoadRaceBorderToRubber", Asphalt, kTwoLayers, kOverDetail, "RoadRaceBorder", "RoadRaceRubber", "ArenaFloor" },
    { "RoadRaceParkingAsphalt", Asphalt, kTwoLayers, "RoadRace_D.dds, RoadRace_S.dds, RoadRace_N.dds, ArenaParkingAsphalt_D.dds, ArenaParkingAsphalt_S.dds, ArenaParkingAsphalt_N.dds, ArenaFloor_X2.dds" },
    { "DetailsToDirt", DirtRoad, kTwoLayers, kOverGround, "Details", "Dirt" },
    { "Cliff", Rubber, kTwoLayers, kOverGround, "Cliff", "Dirt" },
    { "RockToDirt", DirtRoad, kTwoLayers, kOverGround, "Rock", "Dirt" },
    { "RoadRaceBorderToRoadRace", Asphalt, kTwoLayers, kOverDetail, "RoadRaceBorder", "RoadRace", "ArenaFloor" },
    { "RoadOldToCliff", Rock, kTwoLayers, "CliffPxz_D.dds, CliffPxz_S.dds, RoadOldBorder_D.dds, RoadOldBorder_S.dds, CliffPxz_N.dds, RoadOldBorder_N.dds" },
    { "RoadCutToCliff", Rock, kTwoLayers, "CliffPxz_D.dds, CliffPxz_S.dds, RoadCut_Cliff_D.dds, RoadCut_Cliff_S.dds, CliffPxz_N.dds, RoadCut_Cliff_N.dds" },
    { "DetailsRocksToCliff2", Rock, kTwoLayers, "CliffPxz_D.dds, CliffPxz_S.dds, DetailsRocks_D.dds, DetailsRocks_S.dds, CliffPxz_N.dds, DetailsRocks_N.dds" },
    { "RoadRaceTrace", Asphalt, kTwoLayers, kOverDetail, "RoadRaceTrace", "RoadRace", "ArenaFloor" },
    { "RoadRaceBorderToGravel", Asphalt, kTwoLayers, kOverDetail, "RoadRaceBorder", "Gravel", "ArenaFloor" },
    { "RoadNewToGravel", DirtRoad, kTwoLayers, kOverDetail, "RoadNewBorder", "Gravel", "ArenaFloor" },
    { "RoadOldToGravel", DirtRoad, kTwoLayers, kOverDetail, "RoadOldBorder", "Gravel", "ArenaFloor" },
    { "TransitionToGravel", DirtRoad, kTwoLayers, kOverDetail, "Transition", "Gravel", "ArenaFloor" },
    { "TransitionTurbo2ToArenaFloor", Turbo2, kTwoLayers, "Turbo_D.dds, ArenaFloor_D.dds, Turbo_S.dds, ArenaFloor_S.dds, Turbo_N.dds, ArenaFloor_N.dds, ArenaFloor_X2.dds" },
    { "TransitionTurbo1ToArenaFloor", Turbo, kTwoLayers, "Turbo_D.dds, ArenaFloor_D.dds, Turbo_S.dds, ArenaFloor_S.dds, Turbo_N.dds, ArenaFloor_N.dds, ArenaFloor_X2.dds" },
    { "TransitionTurboToRoadRace", Turbo, kTwoLayers, kOverDetail, "Turbo", "RoadRace", "ArenaFloor" },
    { "TransitionTurbo2ToRoadRace", Turbo2, kTwoLayers, kOverDetail, "Turbo", "RoadRace", "ArenaFloor" },
    { "RockToGravel", DirtRoad, kTwoLayers, kOverDetail, "Rock", "Gravel", "ArenaFloor" },
    { "Cliff2Ceiling", Rock, kLightmap, "CliffPxz_D.dds, CliffPxz_S.dds, CliffPxz_N.dds, CliffPxz_D.dds, CliffPxz_S.dds, CliffPxz_N.dds" },
    { "LightsNightOnlyLow", Metal, kTwoLayers, "Lights_D.dds, Lights_S.dds, Lights_N.dds, Lights_I.dds" },
    { "Dirt", DirtRoad, kLightmap, "Dirt_D.dds, Dirt_S.dds, Dirt_N.dds, Dirt_X2.dds, Dirt_HX2.dds" },
    { "LightsNightOnly", Metal, kTwoLayers, "Lights_D.dds, Lights_S.dds, Lights_N.dds, Lights_I.dds" },
    { "RoadRaceRubber", Grass, kLightmap, "RoadRaceRubber_D.dds, RoadRaceRubber_S.dds, RoadRaceRubber_N.dds, ArenaFloor_X2.dds" },
    { "ArenaFloor", Concrete, kLightmap, "ArenaFloor_D.dds, ArenaFloor_S.dds, ArenaFloor_N.dds, ArenaFloor_X2.dds" },
    { "RoadRace", Asphalt, kLightmap, "RoadRace_D.dds, RoadRace_S.dds, RoadRace_N.dds, ArenaFloor_X2.dds" },
    { "Gravel", DirtRoad, kLightmap, "Gravel_D.dds, Gravel_S.dds, Gravel_N.dds, ArenaFloor_X2.dds" },
    { "WaterGround", WetDirtRoad, kLightmap, "Dirt_D.dds, Dirt_S.dds, Dirt_N.dds, Dirt_X2.dds" },
    { "ArenaWallRideStructure", Asphalt, kTwoLayers, kOne, "ArenaWallRideStructure" },
    { "RoadOldToRoadNew", Asphalt, kTwoLayers, kOne, "RoadOldToRoadNew" },
    { "AdvertDynamic4x1", Asphalt, kTwoLayers, "Advert4x1_S.dds, Advert4x1_N.dds" },
    { "AdvertDynamic4x1StartLine", Asphalt, kTwoLayers, "Advert4x1_S.dds, Advert4x1_N.dds" },
    { "ArenaConcrete02", Asphalt, kTwoLayers, kOne, "ArenaConcrete02" },
    { "RoadRaceFence", Asphalt, kTwoLayers, kOne, "RoadRaceFence" },
    { "DetailsRocks3", Asphalt, kTwoLayers, kOne, "DetailsRocks3" },
    { "DetailsRocks2", Asphalt, kTwoLayers, kOne, "DetailsRocks2" },
    { "RoadRaceWall2", Asphalt, kTwoLayers, "RoadRaceWall2_D.dds, RoadRaceWall_S.dds, RoadRaceWall_N.dds" },
    { "RoadRaceGlass", Asphalt, kTwoLayers, kOne, "RoadRaceGlass" },
    { "RoadRaceWall", Asphalt, kTwoLayers, kOne, "RoadRaceWall" },
    { "ArenaBottomUnderwater", Asphalt, kTwoLayers, kOne, "ArenaBottom" },
    { "ArenaPillars", Asphalt, kTwoLayers, kOne, "ArenaPillars" },
    { "ArenaFence", Asphalt, kTwoLayers, kOne, "ArenaFence" },
    { "ArenaCables", Asphalt, kTwoLayers, kOne, "ArenaCables" },
    { "ArenaTunnel", Concrete, kTwoLayers, kOne, "ArenaTunnel" },
    { "ArenaBottom", Asphalt, kTwoLayers, kOne, "ArenaBottom" },
    { "RoadTurbo2", Turbo2, kTwoLayers, kOne, "RoadTurbo" },
    { "RoadTurbo", Turbo, kTwoLayers, kOne, "RoadTurbo" },
    { "Advert4x1", Asphalt, kTwoLayers, "Advert4x1_D.dds, Disabled_S.dds, Advert4x1_N.dds" },
    { "ArenaLoop", Asphalt, kTwoLayers, kOne, "ArenaFloor" },
    { "Objects2", Asphalt, kTwoLayers, kOne, "Objects2" },
    { "ArenaBank", Asphalt, kTwoLayers, kOne, "ArenaBank" },
    { "Objects", Asphalt, kTwoLayers, kOne, "Objects" },
    { "RoadNew", Asphalt, kTwoLayers, kOne, "RoadNew" },
    { "RoadOld", Asphalt, kTwoLayers, kOne, "RoadOld" },
    { "ArenaDam", Asphalt, kTwoLayers, kOne, "ArenaDam" },
    { "ArenaConcretePxz", Rock, kLightmap, kOne, "ArenaConcretePxz" },
    { "Alpha2", MetalTrans, kTwoLayers, kOne, "Alpha2" },
    { "LightsOff", Metal, kTwoLayers, kOne, "Lights" },
    { "Reffinery", Asphalt, kTwoLayers, "Silo_D.dds, Silo_S.dds, silo_N.dds" },
    { "Alpha", MetalTrans, kTwoLayers, kOne, "Alpha" },
    { "Arena", Asphalt, kTwoLayers, kOne, "Arena" },
    { "ArenaLight", Metal, kTwoLayers, "ArenaLight_I.dds, ArenaLight_D.dds, ArenaLight_S.dds" },
    { "Cliff2", Rock, kLightmap, kOne, "CliffPxz" },
    { "Lights", Metal, kTwoLayers, "Lights_I.dds, Lights_D.dds, Lights_S.dds" },
    { "Screen2x1", Metal, kTwoLayers, "Disabled_S.dds" },
    { "ScreenRacingBridge", Metal, kTwoLayers, "Racing_Bridge.dds, Racing_Bridge.dds, Disabled_S.dds" },
};
// clang-format on

SMaterialLibrary MakeLibrary(const char* name, std::span<const SRow> rows)
{
    // The materials start empty and get the order of the rows, which is also the order in which
    // ListMaterials prints them.
    SMaterialLibrary library = { name, {} };
    for (const SRow& row : rows) {
        // FormatArgs works on wide text, so the names are widened for it and the finished list is
        // narrowed again below. For the row "WallCeiling", kOne and "WallPxz" become
        // "WallPxz_D.dds, WallPxz_S.dds, WallPxz_N.dds".
        const CFastStringInt textures =
            FormatArgs(row.Textures, { WidenLatin1(row.First), WidenLatin1(row.Second), WidenLatin1(row.Third) });
        // The values stand in the order of the members of SLibraryMaterial, so a change of that
        // order must be followed here. The layers are copied out of the span. A row cannot name
        // textures to provide, which is why GetMaterialLibraries adds them afterwards for the one
        // material that has them.
        library.Materials.push_back(
            { CMwId(row.Name), { row.UvLayers.begin(), row.UvLayers.end() }, {}, ToLatin1(textures), row.SurfaceId });
    }
    return library;
}

// Returns a line such as "Textures to provide : a, b, c".
template <class List> CFastString ListNames(const char* title, const List& list, auto nameOf)
{
    // For an empty list, the loop does not run and the title is returned alone. ListMaterials does
    // not call it for empty lists, so no title is printed without names.
    CFastString text = title;
    // The first element is known by its address, and gets no comma before it. This works only
    // while `element` is a reference into the list: a copy would have an address of its own, and
    // the text would begin with a comma.
    for (const auto& element : list) text += (&element == &list[0] ? "" : ", ") + CFastString(nameOf(element));
    return text;
}

} // namespace

// The list is built by the first call and never changes afterwards. Later calls return the same
// object, so references and pointers into it stay valid until the program ends. C++ makes sure
// that it is built only once, even if several threads make the first call together.
const std::vector<SMaterialLibrary>& GetMaterialLibraries()
{
    static const std::vector<SMaterialLibrary> s_Libraries = [] {
        // The array with the single row is gone after this statement. That does no harm, since
        // MakeLibrary has copied the layers and made its own texts by then.
        SMaterialLibrary common = MakeLibrary("Common", std::array{ SRow{ "TDSN", Concrete, kTwoLayers, "" } });
        // Index 0 is "TDSN", the only row of this library. Its textures come from the artist, so
        // they are listed by kind and not as names of files.
        common.Materials[0].TexturesToProvide = { ETextureKind::Diffuse, ETextureKind::Specular, ETextureKind::Normal };
        // This order is the order of the printed list. A test expects the output of "Object
        // /MaterialList" to begin with "Common".
        return std::vector{ std::move(common), MakeLibrary("Kyrel", kKyrel), MakeLibrary("Velkan", kVelkan) };
    }();
    return s_Libraries;
}

// Returns null if no library has this name, so a caller has to check the result. The library
// belongs to the list of GetMaterialLibraries: it must not be deleted, and the pointer can be
// kept.
const SMaterialLibrary* FindMaterialLibrary(std::string_view name)
{
    const auto found = std::ranges::find(GetMaterialLibraries(), name, &SMaterialLibrary::Name);
    // The end of the list must not be dereferenced, so it is compared first. `&*` then turns the
    // iterator into a plain pointer.
    return found == GetMaterialLibraries().end() ? nullptr : &*found;
}

// Builds the whole text in memory and leaves the writing to the caller. Each material is a block
// of its name and up to three lines, and a line is left out if there is nothing to say. "Glass"
// has just its name and "Used Textures : Glass_N.dds".
CFastString ListMaterials()
{
    CFastString text;
    for (const SMaterialLibrary& library : GetMaterialLibraries()) {
        text += "Library : " + library.Name + "\n\n";
        for (const SLibraryMaterial& material : library.Materials) {
            // GetName gives something that has to be dereferenced. The ids here are made from the
            // names in the rows by MakeLibrary, so there is a text behind each of them.
            text += *material.Name.GetName() + "\n";
            // The value of the layer's kind is the index into kUvLayerNames, so that table has to
            // keep the order of EUvLayer.
            if (!material.UvLayers.empty())
                text += ListNames("Uv Layers : ", material.UvLayers,
                                  [](auto& layer) { return kUvLayerNames[u32(layer.Kind)]; }) +
                        "\n";
            if (!material.TexturesToProvide.empty())
                text += ListNames("Textures to provide : ", material.TexturesToProvide, [](ETextureKind kind) {
                    // The file name is put together from "xxx", which holds the place of its
                    // beginning, and the suffix of the kind. kTextureSuffixes has to keep the
                    // order of ETextureKind, because the value of the kind is the index.
                    return "xxx" + CFastString(kTextureSuffixes[u32(kind)]) + ".dds";
                });
            if (!material.UsedTextures.empty()) text += "Used Textures : " + material.UsedTextures + "\n";
            // An empty line ends each material. With the one added after the last material of a
            // library, two empty lines stand before the next "Library : " line.
            text += "\n";
        }
        text += "\n";
    }
    return text;
}
