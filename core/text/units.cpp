#include "core/text/units.h"

#include "core/gm/gm.h"
#include "core/text/format.h"

struct SUnit {
    EMwUnit Unit;
    std::string_view Keyword;
    bool AnyCase; // ignores the case of Keyword, as files have always been read
    float Factor;
};
static constexpr SUnit kUnits[] = {
    { EMwUnit::DegToRad, "DegToRad", true, kPi / 180 },
    { EMwUnit::RadToDeg, "RadToDeg", false, 180 / kPi },
    { EMwUnit::KnotToMs, "KnotToMs", true, 0.51444f },
    { EMwUnit::MsToKnot, "MsToKnot", false, 1.94384f },
};

bool UnitCodeFromKeyword(std::string_view keyword, EMwUnit* unit)
{
    for (const SUnit& known : kUnits) {
        if (known.AnyCase ? !EqualsNoCase(keyword, known.Keyword) : keyword != known.Keyword) continue;
        *unit = known.Unit;
        return true;
    }
    return false;
}

float ConvertUnit(EMwUnit unit, float value)
{
    for (const SUnit& known : kUnits)
        if (known.Unit == unit) return value * known.Factor;
    return value;
}

void ApplyUnitToText(EMwUnit unit, CFastStringInt& number)
{
    if (unit == EMwUnit::None) return;
    float value = 0;
    ParseReal(ToAscii(number), &value);
    // The text is read again: nine digits give the same value then.
    number = WidenLatin1(Format("%.9g", ConvertUnit(unit, value)));
}
