/*
 * Stores, converts and mixes the settings of a mood. Binary files go through ArchiveMood, XML
 * files through ForEachAttribute, and tools through the class table, which shows each cloud colour
 * as an sRGB colour and a scale computed from the linear one. The three ways do not cover the same
 * values: the scale of the sky gradient is in XML but not in binary files, and its image is in
 * binary files but not in XML. BlendMoods leaves both of them alone.
 */
#include "game/menus/drovalink3d_mood.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "core/log.h"
#include "system/engine.h"
#include "system/file_kinds.h"

#include <algorithm>

// Ties files with this ending to the class by its id, which must be the same number as ClassId in
// the table below.
static const CSystemFileKindRegistration s_MoodKind(".Drovalink3dMood.xml", 0x0317E000);

// clang-format off
MW_CLASS_TABLE(CGameDrovalink3dMood) = {
    .ClassId = 0x0317E000,
    .Factory = MwNew<CGameDrovalink3dMood>,
    .Members = {
        FIELD(LAmbient_LinearRgb),
        FIELD_AS(LDir0_LinearRgb, LDir0.LinearRgb),
        FIELD_AS(LDir0_Intens, LDir0.Intens),
        FIELD_AS(LDir0_DirTheta, LDir0.DirTheta, .Min = 0, .Max = 180),
        FIELD_AS(LDir0_DirPhi, LDir0.DirPhi, .Min = 0, .Max = 360),
        FIELD_AS(LDir1_LinearRgb, LDir1.LinearRgb),
        FIELD_AS(LDir1_Intens, LDir1.Intens),
        FIELD_AS(LDir1_DirTheta, LDir1.DirTheta, .Min = 0, .Max = 180),
        FIELD_AS(LDir1_DirPhi, LDir1.DirPhi, .Min = 0, .Max = 360),
        FIELD(LBall_LinearRgb),
        FIELD(LBall_Intens),
        FIELD(LBall_Radius),
        VALUE(GmColor, CloudsRgbMinSrgb, GET(GetSrgb<&Self::CloudsRgbMin>), SET(SetSrgb<&Self::CloudsRgbMin>)),
        VALUE(float, CloudsRgbMinScale, GET(GetScale<&Self::CloudsRgbMin>), SET(SetScale<&Self::CloudsRgbMin>)),
        VALUE(GmColor, CloudsRgbMaxSrgb, GET(GetSrgb<&Self::CloudsRgbMax>), SET(SetSrgb<&Self::CloudsRgbMax>)),
        VALUE(float, CloudsRgbMaxScale, GET(GetScale<&Self::CloudsRgbMax>), SET(SetScale<&Self::CloudsRgbMax>)),
        FIELD(FogColorSrgb),
        FIELD(SkyGradientV_Scale),
        FIELD(FidImageSkyGradientV),
        ACTION(EdDumpToXml),
    },
    .Chunks = {
        {0x0316F000, kSaved, VERSIONED(0, it.ArchiveMood(archive))},
    },
};
// clang-format on

static GmColor Scaled(const GmColor& color, float k) { return { color.r * k, color.g * k, color.b * k }; }

template <GmColor CGameDrovalink3dMood::*Clouds> float CGameDrovalink3dMood::GetScale() const
{
    const GmColor& color = this->*Clouds;
    // The brightest channel, but at least 1: (2, 1, 0.5) gives 2 and (0.5, 0.2, 0) gives 1. The
    // lower limit keeps dark colours as they are and avoids a division by zero for black.
    return std::max({ 1.f, color.r, color.g, color.b });
}

template <GmColor CGameDrovalink3dMood::*Clouds> void CGameDrovalink3dMood::SetScale(float scale)
{
    // Multiplies by the ratio of the new scale to the present one: (2, 1, 0.5) with a scale of 4
    // becomes (4, 2, 1). Zero is ignored, as it would erase the colour for good.
    if (IsRealValid(scale) && scale > 0) this->*Clouds = Scaled(this->*Clouds, scale / GetScale<Clouds>());
}

template <GmColor CGameDrovalink3dMood::*Clouds> GmColor CGameDrovalink3dMood::GetSrgb() const
{
    // Dividing by the scale brings the channels down to 1 at most before the conversion.
    return GmColor().SetSrgbFromLinear(Scaled(this->*Clouds, 1 / GetScale<Clouds>()));
}

template <GmColor CGameDrovalink3dMood::*Clouds> void CGameDrovalink3dMood::SetSrgb(const GmColor& srgb)
{
    // The scale is still taken from the old colour, so a new hue keeps the brightness: white set
    // on (2, 1, 0) gives (2, 2, 2).
    this->*Clouds = Scaled(GmColor().SetLinearFromSrgb(srgb), GetScale<Clouds>());
}

static void DoField(CClassicArchive& archive, CGameDrovalink3dMood::SDirLight& light)
{
    // Lets DoFields take a whole light as one field in ArchiveMood. The order of these four is
    // part of the file format.
    DoFields(archive, light.LinearRgb, light.Intens, light.DirTheta, light.DirPhi);
}

void CGameDrovalink3dMood::ArchiveMood(CClassicArchive& archive)
{
    // The order is the layout of the stored chunk. Moving, adding or removing a field without a
    // new version would make existing files load wrong values.
    DoFields(archive, LAmbient_LinearRgb, LDir0, LDir1, LBall_LinearRgb, LBall_Intens, LBall_Radius, CloudsRgbMin,
             CloudsRgbMax, FogColorSrgb);
    archive.DoFid(&FidImageSkyGradientV);
}

// Calls `use` with the name and the value of each attribute that an XML file holds for a mood, in the file's order.
template <class Mood, class F> static void ForEachAttribute(Mood& mood, const F& use)
{
    // Mood is const when writing and not when reading, so one list serves both and their names
    // cannot drift apart.
    use("LAmbient_LinearRgb", mood.LAmbient_LinearRgb);
    use("LDir0_LinearRgb", mood.LDir0.LinearRgb);
    use("LDir0_Intens", mood.LDir0.Intens);
    use("LDir0_DirTheta", mood.LDir0.DirTheta);
    use("LDir0_DirPhi", mood.LDir0.DirPhi);
    use("LDir1_Intens", mood.LDir1.Intens);
    use("LDir1_DirTheta", mood.LDir1.DirTheta);
    use("LDir1_DirPhi", mood.LDir1.DirPhi);
    use("LBall_LinearRgb", mood.LBall_LinearRgb);
    use("LBall_Intens", mood.LBall_Intens);
    use("LBall_Radius", mood.LBall_Radius);
    // XML holds the linear colour itself, with channels above 1 where needed, and not the pair of
    // sRGB colour and scale.
    use("CloudsRgbMinLinear", mood.CloudsRgbMin);
    use("CloudsRgbMaxLinear", mood.CloudsRgbMax);
    use("FogColorSrgb", mood.FogColorSrgb);
    use("SkyGradientV_Scale", mood.SkyGradientV_Scale);
}

void CGameDrovalink3dMood::ReadXml(const TiXmlElement& element)
{
    ForEachAttribute(*this, [&]<class T>(const char* name, T& value) {
        // Attributes are either floats or colours. A colour that cannot be read from the element
        // keeps its present value, so a file may leave some out.
        if constexpr (std::is_same_v<T, float>)
            XmlGetAttributeFloat(element, name, &value);
        else if (GmVec3 rgb; XmlGetAttributeVec3(element, name, &rgb))
            value = { rgb.x, rgb.y, rgb.z };
    });
}

void CGameDrovalink3dMood::WriteXml(TiXmlElement& element) const
{
    ForEachAttribute(*this, [&]<class T>(const char* name, const T& value) {
        // A colour is passed as three floats starting at r, which relies on r, g and b lying next
        // to each other in GmColor.
        if constexpr (std::is_same_v<T, float>)
            XmlSetAttributeFloats(element, name, { &value, 1 }, 3);
        else
            XmlSetAttributeFloats(element, name, { &value.r, 3 }, 3);
    });
}

void CGameDrovalink3dMood::EdDumpToXml()
{
    CSystemFids* const folder = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    // Without a running engine or its data folder there is nowhere to write, so nothing happens.
    if (!folder) return;
    // A failed save is only logged, since the action has no result to return.
    if (const SResult saved = SaveToFid(*folder->GetOrCreateFidByPath(u"Drovalink3dMoodDump.xml")); !saved)
        Log("Drovalink3dMoodDump.xml : " + ToUtf8(saved.Why));
}

static void Blend(float& out, float from, float to, float t) { out = t * to + (1 - t) * from; }
static void Blend(GmColor& out, const GmColor& from, const GmColor& to, float t)
{
    out = { from.r + (to.r - from.r) * t, from.g + (to.g - from.g) * t, from.b + (to.b - from.b) * t };
}
static void Blend(CGameDrovalink3dMood::SDirLight& out, const CGameDrovalink3dMood::SDirLight& from,
                  const CGameDrovalink3dMood::SDirLight& to, float t)
{
    Blend(out.LinearRgb, from.LinearRgb, to.LinearRgb, t);
    Blend(out.Intens, from.Intens, to.Intens, t);
    Blend(out.DirTheta, from.DirTheta, to.DirTheta, t);
    // Angles are mixed as plain numbers, so halfway from 350 to 10 is 180.
    Blend(out.DirPhi, from.DirPhi, to.DirPhi, t);
}

void CGameDrovalink3dMood::BlendMoods(CGameDrovalink3dMood& out, const CGameDrovalink3dMood& from,
                                      const CGameDrovalink3dMood& to, float t)
{
    // Picks the Blend for each field by its type. Each value is computed before it is written and
    // depends on no other field, so `out` may be the same mood as `from` or `to`. t is not
    // limited: values outside 0 to 1 go beyond the two moods.
    const auto blend = [&](auto... fields) { (Blend(out.*fields, from.*fields, to.*fields, t), ...); };
    blend(&Self::LAmbient_LinearRgb, &Self::LDir0, &Self::LDir1, &Self::LBall_LinearRgb, &Self::LBall_Intens,
          &Self::LBall_Radius, &Self::CloudsRgbMin, &Self::CloudsRgbMax, &Self::FogColorSrgb);
}
