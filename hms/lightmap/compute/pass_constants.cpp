/*
 * Turns the state of a render pass into the values that shaders read by name. One table pairs each
 * name with a number of rows and a function that computes a row from the pass; Get, for a single
 * name, and Apply, for a whole shader, both go through it, so an entry added there serves both.
 * OfSun, OfBall and OfSpot translate a light into the form that the table reads, and OfSpot builds
 * on OfBall. The table keeps nothing between calls, so the fields of a pass must be set before its
 * values are asked for. The last functions compute the screen transform, the shadow bias and the
 * light colour for a pass.
 */
#include "hms/lightmap/compute/pass_constants.h"

#include "gx/light_spot.h"
#include "hms/lightmap/light_map.h"
#include "plug/geometry/spherical_harmonics.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <numbers>

namespace {

GmVec4 With(const GmVec3& v, float w) { return { v.x, v.y, v.z, w }; }
GmVec4 Flag(bool value) { return { float(value), 0, 0, 0 }; }
GmVec4 ToVec4(const GmScaleOffset2& map) { return { map.Scale.x, map.Scale.y, map.Offset.x, map.Offset.y }; }
GmVec3 ToVec3(const GmColor& color) { return { color.r, color.g, color.b }; }

// Takes the full opening angle of a cone: 90 degrees gives the cosine of 45, about 0.707.
float HalfAngleCosine(float degrees) { return std::cos(degrees / 2 * kPi / 180); }

// Returns one of the three directions for which a light map can have an image of its own.
GmVec4 GetBumpAxis(u32 index)
{
    // Three unit vectors at right angles to each other, all leaning equally towards z. For the
    // first two, the product is -sqrt(2/3) * sqrt(1/6) + 1/3 = 0.
    static const GmVec3 s_Axes[] = { { 0, -std::sqrt(2 / 3.f), std::sqrt(1 / 3.f) },
                                     { std::sqrt(0.5f), std::sqrt(1 / 6.f), std::sqrt(1 / 3.f) },
                                     { -std::sqrt(0.5f), std::sqrt(1 / 6.f), std::sqrt(1 / 3.f) } };
    // The index wraps around, so callers may pass a running number: target number 2 asks for 4, 5
    // and 6 in BumpInTgts and gets the axes 1, 2 and 0.
    return With(s_Axes[index % 3], 1);
}

using FValue = GmVec4 (*)(const SHmsPassConstants& pass, u32 row);
// Get is called with rows below RowCount, so a function may treat its last row as the remaining
// case.
struct SConstant {
    const char* Name;
    u32 RowCount;
    FValue Get;
};

// Takes any number of arguments because the preprocessor splits the code of a body at its commas.
// The lambda captures nothing and thus converts to a plain function pointer, which lets the table
// be constexpr.
#define VALUE_OF(...)                                                                                                  \
    [](const SHmsPassConstants& pass, u32 row) -> GmVec4 {                                                             \
        (void)row, (void)pass;                                                                                         \
        __VA_ARGS__                                                                                                    \
    }

// clang-format off
constexpr SConstant kConstants[] = {
    { "LightPosOrDirInWorld_IsPos", 1, VALUE_OF(
        return pass.Light.Kind == SHmsLightConstants::Directional ? With(pass.Light.Dir, 0) : With(pass.Light.Pos, 1);) },
    { "IsLightBall", 1, VALUE_OF(return Flag(pass.Light.Kind == SHmsLightConstants::Ball);) },
    { "IsLightSpot", 1, VALUE_OF(return Flag(pass.Light.Kind == SHmsLightConstants::Spot);) },
    { "IsAtt_HN2", 1, VALUE_OF(return Flag(pass.Light.AttType == GxLightBall::HyperNorm2);) },
    { "IsAtt_1minusD2", 1, VALUE_OF(return Flag(pass.Light.AttType == GxLightBall::SquaredRatio);) },
    { "LightSH", 3, VALUE_OF(
        const SHmsLightConstants& light = pass.Light;
        if (row == 1) return { light.InvRadius, light.InvRadius * light.InvRadius, light.ConeScale, light.ConeBias };
        if (row == 2) return With(-light.Dir, 1);
        const u32 band = ShBandOfIndex(pass.ShCoefIndex);
        return With(light.Color * (pass.ShWindowKind ? ShWindow(pass.ShWindowKind, band, pass.ShBandCount) : 1), 1);) },
    { "AttHN2", 1, VALUE_OF(return pass.Light.AttHN2;) },
    { "WorldPw01Shadow", 4, VALUE_OF(return pass.Shadow.Rows[row];) },
    { "Dir", 2, VALUE_OF(return With(row == 0 ? pass.Light.Dir : pass.Light.Color, 1);) },
    { "PeelDirInW", 1, VALUE_OF(return With(pass.PeelDirection, 1);) },
    { "PosOffsetAAInW", 1, VALUE_OF(return With(pass.SpriteOffset, 1);) },
    { "PeelDirInW_Scale", 1, VALUE_OF(return With(pass.PeelDirection, pass.ShCoefCount ? 4 * kPi : 4);) },
    { "RasterMadTcAccum", 1, VALUE_OF(
        const auto halfTexels = [](SHmsAtlasSize size) { return GmVec2{ 0.5f / float(size.Width), 0.5f / float(size.Height) }; };
        GmScaleOffset2 map = { { 0.5f, -0.5f }, { 0.5f, 0.5f } };
        if (pass.ShCoefCount) map.SetConcat(map, pass.AccumGrid);
        map.Offset = map.Offset + halfTexels(pass.ShCoefCount ? pass.ShAtlas : pass.TileSize);
        return ToVec4(map);) },
    { "BumpAmbientScale", 1, VALUE_OF(return { pass.BumpAmbientScale, 0, 0, 1 };) },
    { "LightBallPosInW", 1, VALUE_OF(return With(pass.Light.Pos, 1);) },
    { "LightDirDirInW", 1, VALUE_OF(return With(pass.Light.Dir, 1);) },
    { "Spot", 3, VALUE_OF(
        const SHmsLightConstants& light = pass.Light;
        if (row == 0) return With(light.Color, light.InvRadius * light.InvRadius);
        return row == 1 ? With(light.Pos, light.ConeScale) : With(light.Dir, light.ConeBias);) },
    { "Ball", 2, VALUE_OF(
        const SHmsLightConstants& light = pass.Light;
        return row == 0 ? With(light.Color, light.InvRadius * light.InvRadius) : With(light.Pos, light.InvRadius);) },
    { "BumpInTgts", 3, VALUE_OF(return GetBumpAxis(pass.DirTargetNumber + 2 + row);) },
    { "ScaleNoAccum", 1, VALUE_OF(return { pass.SampleWeight, 0, 0, 0 };) },
    { "Scale_Accum_Curr", 1, VALUE_OF(return { float(pass.SampleIndex != 0), pass.SampleWeight, 0, 0 };) },
    { "PosOffsetAA", 1, VALUE_OF(return With(pass.SpriteOffset, 1);) },
    { "PosInVolumeAA", 1, VALUE_OF(return With(pass.SpriteOffset, 1);) },
    { "PosOnSurfaceAA", 1, VALUE_OF(return With(pass.SpriteDirection, 1);) },
    { "RasterOffsetSS", 1, VALUE_OF(return { pass.TexelOffset.x, pass.TexelOffset.y, 0, 0 };) },
};
// clang-format on

void Fill(const SHmsPassConstants& pass, const SConstant& constant, std::span<GmVec4> values)
{
    // Writes no more rows than both sides have. Values beyond RowCount keep what they held.
    for (u32 row = 0; row < std::min(constant.RowCount, u32(values.size())); ++row)
        values[row] = constant.Get(pass, row);
}

} // namespace

// A sun has no position and no radius; those fields keep their defaults.
SHmsLightConstants SHmsLightConstants::OfSun(const GmVec3& direction, const GmVec3& color)
{
    SHmsLightConstants light;
    light.Kind = Directional;
    light.Dir = direction;
    light.Color = color;
    return light;
}

SHmsLightConstants SHmsLightConstants::OfBall(const GxLightBall& source, const GmVec3& position, const GmVec3& color,
                                              CHmsCorpusLight::ERadius which)
{
    // A radius of zero would make the inverse below infinite.
    const float radius = std::max(CHmsCorpusLight::GetRadius(source, which), 1e-5f);
    SHmsLightConstants light;
    light.Kind = Ball;
    light.Pos = position;
    light.Color = color;
    light.InvRadius = 1 / radius;
    light.AttType = source.BallFlags.AttenuationType;
    // The other types of attenuation do without these factors. The kind of radius is capped at
    // kIndex, the highest value passed on to the light.
    if (light.AttType == GxLightBall::HyperNorm2)
        light.AttHN2 =
            source.ComputeHyperAttenuation(radius, GxLightBall::ERadius(std::min<u32>(which, GxLightBall::kIndex)));
    return light;
}

SHmsLightConstants SHmsLightConstants::OfSpot(const GxLightSpot& source, const GmIso4& location, const GmVec3& color,
                                              CHmsCorpusLight::ERadius which)
{
    // Position, colour, radius and attenuation are those of a ball. Kind must be set after this
    // call, which has set it to Ball.
    SHmsLightConstants light = OfBall(source, location.Transl, color, which);
    const float outer = HalfAngleCosine(source.AngleOuter);
    light.Kind = Spot;
    light.Dir = location.GetAxisZ();
    // With these two values, (cosine - ConeBias) * ConeScale is 0 at the outer edge of the cone
    // and 1 at the inner one. Angles of 60 and 90 degrees give 1 / (0.866 - 0.707), about 6.3. If
    // both angles are equal, the lower limit yields a very steep edge instead of a division by
    // zero.
    light.ConeScale = 1 / std::max(HalfAngleCosine(source.AngleInner) - outer, 1e-5f);
    light.ConeBias = outer;
    return light;
}

// An unknown name returns false and leaves the values untouched.
bool SHmsPassConstants::Get(std::string_view name, std::span<GmVec4> values) const
{
    const auto* const found = std::ranges::find(kConstants, name, &SConstant::Name);
    if (found == std::end(kConstants)) return false;
    Fill(*this, *found, values);
    return true;
}

// Offers every constant of the table to the shader and fills each place where the shader takes it;
// a constant with no such place costs just the search.
void SHmsPassConstants::Apply(const CPlugShader& shader) const
{
    for (const SConstant& constant : kConstants)
        for (const std::span<GmVec4> values : shader.CollectPassGpuParams(CMwId(constant.Name)))
            Fill(*this, constant, values);
}

// Maps a cell of the atlas to the screen so that the given tile fills it. The cell is applied
// first, then the choice of the tile, then the step to screen coordinates, with y turned over.
// With two tiles across and index 1, x = 0.75 becomes 0.5 within the tile and 0 on the screen,
// less the shift.
GmScaleOffset2 GetScreenTransform(SHmsAtlasSize tile, std::array<u32, 2> tileCount, std::array<u32, 2> index,
                                  const GmScaleOffset2& cell)
{
    // The screen is 2 units wide, so 1 / Width is half a texel. The whole picture is shifted by
    // that much to the left and up.
    const GmScaleOffset2 toScreen = { { 2, -2 }, { -1 - 1 / float(tile.Width), 1 / float(tile.Height) + 1 } };
    const GmScaleOffset2 toTile = { { float(tileCount[0]), float(tileCount[1]) },
                                    { -float(index[0]), -float(index[1]) } };
    return GmScaleOffset2().SetConcat(GmScaleOffset2().SetConcat(cell, toTile), toScreen);
}

float GetShadowSharpeningLodBias(u32 sampleCount)
{
    // Each fourfold number of samples lowers the level by one: 16 samples give -2. Counts of 0 and
    // 1 give no bias, which also keeps zero away from the logarithm.
    return sampleCount < 2 ? 0 : -0.5f * std::log2(float(sampleCount));
}

// Returns the colour with which a light enters the pass. Local lamps are scaled by localScale
// unless their flags forbid it; sun and sky never are.
GmVec3 GetPassLightColor(const CHmsLightMap& map, const GxLight& light, float localScale)
{
    const bool isSun = light.GetLightKind() == GxLight::Directional, isSky = light.GetLightKind() == GxLight::Ambient;
    // Here the colour is a mask: red for the sky, green for the sun, and black for all other
    // lights.
    if (map.Param.AmbDirOccAsRedGreen) return { float(isSky), float(isSun), 0 };
    if (isSky) return ToVec3(light.Color) * light.Intensity;
    const GmVec3 color = ToVec3(map.Param.UseAltLightColor ? light.GetDiffuseColorLinear() : light.GetDiffuseColor());
    return isSun || light.Flags.IgnoreLocalScale ? color : color * localScale;
}
