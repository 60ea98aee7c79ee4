#include "core/text/units.h"

#include "core/text/format.h"

#include <gtest/gtest.h>

TEST(Units, AreNamedByKeywords)
{
    EMwUnit unit = EMwUnit::None;
    EXPECT_TRUE(UnitCodeFromKeyword("degtorad", &unit));
    EXPECT_EQ(unit, EMwUnit::DegToRad);
    EXPECT_FALSE(UnitCodeFromKeyword("radtodeg", &unit));
    EXPECT_TRUE(UnitCodeFromKeyword("RadToDeg", &unit));
    EXPECT_EQ(unit, EMwUnit::RadToDeg);
    EXPECT_FLOAT_EQ(ConvertUnit(EMwUnit::KnotToMs, 10), 5.1444f);
}

TEST(Units, KeepTheDigitsOfTexts)
{
    CFastStringInt text = u"123.456";
    ApplyUnitToText(EMwUnit::DegToRad, text);
    float value = 0;
    ASSERT_TRUE(ParseReal(ToAscii(text), &value));
    EXPECT_EQ(value, ConvertUnit(EMwUnit::DegToRad, 123.456f));
    ApplyUnitToText(EMwUnit::None, text = u"7 knots");
    EXPECT_EQ(text, u"7 knots");
}
