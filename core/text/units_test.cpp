/*
 * Checks that keywords find their conversions, some only in exact case, and that a number
 * converted inside a text parses back to the identical float.
 */
#include "core/text/units.h"

#include "core/text/format.h"

#include <gtest/gtest.h>

TEST(Units, AreNamedByKeywords)
{
    EMwUnitConversion unit = EMwUnitConversion::None;
    EXPECT_TRUE(UnitCodeFromKeyword("degtorad", &unit));
    EXPECT_EQ(unit, EMwUnitConversion::DegToRad);
    // A failed lookup leaves unit alone, so DegToRad stays until the next success.
    EXPECT_FALSE(UnitCodeFromKeyword("radtodeg", &unit));
    EXPECT_TRUE(UnitCodeFromKeyword("RadToDeg", &unit));
    EXPECT_EQ(unit, EMwUnitConversion::RadToDeg);
    EXPECT_FLOAT_EQ(ConvertUnit(EMwUnitConversion::KnotToMs, 10), 5.1444f);
}

TEST(Units, ConvertTheNumberInATextExactly)
{
    CFastStringInt text = u"123.456";
    ApplyUnitToText(EMwUnitConversion::DegToRad, text);
    float value = 0;
    ASSERT_TRUE(ParseReal(ToAscii(text), &value));
    EXPECT_EQ(value, ConvertUnit(EMwUnitConversion::DegToRad, 123.456f));
    // None returns before parsing, so words survive.
    ApplyUnitToText(EMwUnitConversion::None, text = u"7 knots");
    EXPECT_EQ(text, u"7 knots");
}
