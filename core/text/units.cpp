#include "core/text/units.h"

#include "core/gm/gm.h"
#include "core/text/format.h"

struct SUnitConversion {
    EMwUnitConversion Conversion;
    std::string_view Keyword;
    bool AnyCase; // ignores the case of Keyword, as files have always been read
    float Factor;
};
static constexpr SUnitConversion kUnitConversions[] = {
    { EMwUnitConversion::DegToRad, "DegToRad", true, kPi / 180 },
    { EMwUnitConversion::RadToDeg, "RadToDeg", false, 180 / kPi },
    { EMwUnitConversion::KnotToMs, "KnotToMs", true, 0.51444f },
    { EMwUnitConversion::MsToKnot, "MsToKnot", false, 1.94384f },
};

bool UnitCodeFromKeyword(std::string_view keyword, EMwUnitConversion* conversion)
{
    for (const SUnitConversion& known : kUnitConversions) {
        if (known.AnyCase ? !EqualsNoCase(keyword, known.Keyword) : keyword != known.Keyword) continue;
        *conversion = known.Conversion;
        return true;
    }
    return false;
}

float ConvertUnit(EMwUnitConversion conversion, float value)
{
    for (const SUnitConversion& known : kUnitConversions)
        if (known.Conversion == conversion) return value * known.Factor;
    return value;
}

void ApplyUnitToText(EMwUnitConversion conversion, CFastStringInt& number)
{
    if (conversion == EMwUnitConversion::None) return;
    float value = 0;
    ParseReal(ToAscii(number), &value);
    // The text will be read as a number again. Nine digits are enough to get the same value.
    number = WidenLatin1(Format("%.9g", ConvertUnit(conversion, value)));
}
