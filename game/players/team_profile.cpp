/*
 * Holds a team's name, hues and emblem, and derives from them the colours and texts that scripts
 * and screens read. The setters store one source value and then run UpdateCache, which rebuilds
 * all derived fields, so reading them costs nothing. The setters do not touch IsChanged: whoever
 * edits the profile calls MarkChanged afterwards.
 */
#include "game/players/team_profile.h"

#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "system/packs/pack_desc.h"

#include <algorithm>
#include <cmath>

MW_CLASS_TABLE(CGameTeamProfile) = {
    .ClassId = 0x0315E000,
    .Factory = MwNew<CGameTeamProfile>,
    .Members = {
        FIELD(Name, .Tags = kReadOnlyForScripts, SET(SetName)),
        FIELD(ZonePath, .Tags = kReadOnlyForScripts),
        FIELD(City, .Tags = kReadOnlyForScripts),
        FIELD(EmblemUrl, .Access = kRead, .Tags = kForScripts),
        FIELD(PresentationDrovalinkUrl),
        FIELD(ColorLinearHuePrimary, .Min = 0, .Max = 1, SET(SetPrimaryHue)),
        FIELD(ColorPrimaryAsColor, .Access = kRead, .Tags = kForScripts),
        FIELD(ColorPrimary, .Access = kRead, .Tags = kForScripts),
        FIELD(ColorLinearHueSecondary, .Min = 0, .Max = 1, SET(SetSecondaryHue)),
        FIELD(ColorSecondaryAsColor, .Access = kRead, .Tags = kForScripts),
        FIELD(ColorSecondary, .Access = kRead, .Tags = kForScripts),
        FIELD(ColorText, .Access = kRead, .Tags = kForScripts),
        FIELD(ColorizedName, .Access = kRead, .Tags = kForScripts),
        ACTION(UpdateCache),
    },
};

// std::clamp would let a NaN through, since comparisons with it are false. Infinite hues become 0
// too, not the nearer limit.
static float UsableHue(float hue) { return std::isfinite(hue) ? std::clamp(hue, 0.f, 1.f) : 0; }

// The hue is taken in linear light at full saturation and brightness, then encoded as sRGB. A hue
// of 1/12 gives linear (1, 0.5, 0) and about (1, 0.735, 0) after encoding.
static GmColor ColorOfHue(float hue)
{
    GmColor linear, color;
    linear.SetRgbFromHsv({ hue, 1, 1 });
    color.SetSrgbFromLinear(linear);
    return color;
}

// Returns a colour as texts take it: one hexadecimal digit for each part.
static CFastString DigitsOf(const GmColor& color)
{
    // The clamp keeps the result within 0 to 15, one digit. For example, 0.735 * 15 rounds to 11,
    // so the hue 1/12 is written "FB0".
    const auto digit = [](float part) { return u32(std::lround(std::clamp(part, 0.f, 1.f) * 15)); };
    return Format("%X%X%X", digit(color.r), digit(color.g), digit(color.b));
}

void CGameTeamProfile::SetName(const CFastStringInt& name)
{
    Name = name;
    UpdateCache();
}

void CGameTeamProfile::SetPrimaryHue(const float& hue)
{
    ColorLinearHuePrimary = UsableHue(hue);
    UpdateCache();
}

void CGameTeamProfile::SetSecondaryHue(const float& hue)
{
    ColorLinearHueSecondary = UsableHue(hue);
    UpdateCache();
}

void CGameTeamProfile::SetEmblem(CSystemPackDesc* emblem)
{
    m_Emblem = emblem;
    UpdateCache();
}

void CGameTeamProfile::UpdateCache()
{
    // The order matters, as each step uses an earlier one: colour, digits, ColorText,
    // ColorizedName. Hue 2/3 with the name Blue gives 00F, $00F and $00FBlue$z.
    ColorPrimaryAsColor = ColorOfHue(ColorLinearHuePrimary);
    ColorSecondaryAsColor = ColorOfHue(ColorLinearHueSecondary);
    ColorPrimary = DigitsOf(ColorPrimaryAsColor);
    ColorSecondary = DigitsOf(ColorSecondaryAsColor);
    ColorText = u'$' + WidenLatin1(ColorPrimary);
    ColorizedName = ColorText + Name + u"$z";
    // This is a copy of the address, so a later change of the pack's Url shows after the next
    // UpdateCache.
    EmblemUrl = m_Emblem ? m_Emblem->Url : CFastString();
}

void CGameTeamProfile::MarkChanged(bool notify)
{
    IsChanged = true;
    // Calling an empty std::function throws, hence the test. IsChanged is set even when nobody is
    // notified.
    if (notify && OnChanged) OnChanged();
}
