#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_mat4.h"
#include "hms/light.h"
#include "hms/solid_vis_cst.h"

class CHmsLightMap;
class CPlugShader;
class GxLightBall;
class GxLightSpot;

// One light, in the form in which the shaders of a pass get it.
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

// The constants that the shaders of a pass get for one drawing.
struct SHmsPassConstants {
    static constexpr GmMat4 kNoShadow = { { { {}, {}, { 0, 0, 0, -1e10f }, { 0, 0, 0, 1 } } } };

    SHmsLightConstants Light = {};
    GmMat4 Shadow = {};
    GmVec3 PeelDirection = {};
    // The shift and the direction of the current sample of sprites, from CHmsSampleJitter.
    GmVec3 SpriteOffset = {}, SpriteDirection = {};
    float BumpAmbientScale = 1;
    // A light map can have one image for each of three directions. `DrawBlocks` sets this to 1, 2 or 3 for
    // one of these images, and to 0 for any other image.
    u32 DirTargetNumber = 0;
    u32 SampleIndex = 0;
    float SampleWeight = 1;
    GmVec2 TexelOffset = {};
    SHmsAtlasSize TileSize = { 1, 1 };

    // Values that are only used for spherical harmonics.
    u32 ShCoefCount = 0, ShCoefIndex = 0, ShBandCount = 3, ShWindowKind = 0;
    GmScaleOffset2 AccumGrid = {};
    SHmsAtlasSize ShAtlas = { 1, 1 };

    bool Get(std::string_view name, std::span<GmVec4> values) const; // returns false for an unknown name
    void Apply(const CPlugShader& shader) const;
};

// Returns the transform from texture coordinates of the atlas to the tile that is rendered. The corners of the tile are
// (-1, 1) and (1, -1).
GmScaleOffset2 GetScreenTransform(SHmsAtlasSize tile, std::array<u32, 2> tileCount, std::array<u32, 2> index,
                                  const GmScaleOffset2& cell = {});
// Returns the LOD bias of the textures for drawing a shadow. It is negative, which makes them sharper, if the light has
// several samples, because together these blur the shadow.
float GetShadowSharpeningLodBias(u32 sampleCount);

// Returns the colour that a light has in the passes.
GmVec3 GetPassLightColor(const CHmsLightMap& map, const GxLight& light, float localScale);
