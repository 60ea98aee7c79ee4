#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_mat4.h"
#include "hms/light.h"
#include "hms/solid_vis_cst.h"

class CHmsLightMap;
class CPlugShader;
class GxLightBall;
class GxLightSpot;

// One light as the shaders of a pass are told it.
struct SHmsLightConstants {
    enum EKind : u32 { None = 0, Directional = 1, Ball = 3, Spot = 5 };

    static SHmsLightConstants OfSun(const GmVec3& direction, const GmVec3& color);
    static SHmsLightConstants OfBall(const GxLightBall& light, const GmVec3& position, const GmVec3& color,
                                     CHmsCorpusLight::ERadius radius);
    static SHmsLightConstants OfSpot(const GxLightSpot& light, const GmIso4& location, const GmVec3& color,
                                     CHmsCorpusLight::ERadius radius);

    EKind Kind = None;
    GmVec3 Dir, Pos, Color;
    float InvRadius = 0, ConeScale = 1, ConeBias = 1;
    u32 AttType = 0;
    GmVec4 AttHN2 = {};
};

// All that they are told for one drawing.
struct SHmsPassConstants {
    static constexpr GmMat4 kNoShadow = { { { {}, {}, { 0, 0, 0, -1e10f }, { 0, 0, 0, 1 } } } };

    SHmsLightConstants Light = {};
    GmMat4 Shadow = {};
    GmVec3 PeelDirection = {};
    GmVec3 SpriteOffset = {}, SpriteDirection = {}; // of the sample, for what has no surface
    float BumpAmbientScale = 1;
    u32 DirectionIndex = 0; // of the target: 1 to 3, or 0 for the only one
    u32 SampleIndex = 0;
    float SampleWeight = 1;
    GmVec2 TexelOffset = {};
    SHmsAtlasSize TileSize = { 1, 1 };

    // At the harmonics:
    u32 ShCoefCount = 0, ShCoefIndex = 0, ShBandCount = 3, ShWindowKind = 0;
    GmScaleOffset2 AccumGrid = {};
    SHmsAtlasSize ShAtlas = { 1, 1 };

    bool Get(std::string_view name, std::span<GmVec4> values) const; // false for a name that is not one of them
    void Apply(const CPlugShader& shader) const;
};

// From texture coordinates of the atlas to the tile that is rendered, of which the corners are (-1, 1) and (1, -1).
GmScaleOffset2 GetScreenTransform(SHmsAtlasSize tile, std::array<u32, 2> tileCount, std::array<u32, 2> index,
                                  const GmScaleOffset2& accumGrid = {});
float GetShadowLodBias(u32 sampleCount); // several samples blur a shadow together

// What a light gives to the pass.
GmVec3 GetPassLightColor(const CHmsLightMap& map, const GxLight& light, float localScale);
