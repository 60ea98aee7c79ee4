/*
 * Checks that values are stored completely or left alone, and which texts count as numbers. All
 * cases of the first test read the attributes and the text of one element.
 */
#include "system/xml_values.h"

#include <gtest/gtest.h>

TEST(XmlValues, AreReadWholeOrNotAtAll)
{
    CXmlTree document;
    // 4294967304 is 2^32 + 8. Cut to 32 bits it would be 8 and wrongly fit the range from 1 to 8.
    ASSERT_TRUE(
        document.LoadFromMemory("<a color='ff8000' two='1 2' n='8' large='4294967304' kind='Moving'>1 2.5 x 3 4</a>"));
    const TiXmlElement& a = *document.RootElement();
    GmVec3 color, three = { 7, 7, 7 };
    EXPECT_TRUE(XmlGetAttributeColor(a, "color", &color));
    EXPECT_EQ(color, (GmVec3{ 1, 128 / 255.f, 0 }));
    // Two numbers cannot fill three values, so even x and y must keep their 7.
    EXPECT_FALSE(XmlGetAttributeVec3(a, "two", &three));
    EXPECT_EQ(three, (GmVec3{ 7, 7, 7 }));
    u32 n = 0, kind = 0;
    EXPECT_FALSE(XmlGetAttributeIntInRange(a, "n", 1, 7, &n));
    EXPECT_TRUE(XmlGetAttributeIntInRange(a, "n", 1, 8, &n));
    EXPECT_FALSE(XmlGetAttributeIntInRange(a, "large", 1, 8, &n));
    constexpr const char* kKinds[] = { "static", "moving" };
    EXPECT_EQ(XmlGetAttributeEnum(a, "kind", kKinds, &kind), EXmlEnum::Found);
    EXPECT_EQ(kind, 1u);
    EXPECT_EQ(XmlGetAttributeEnum(a, "color", kKinds, &kind), EXmlEnum::Unknown);
    EXPECT_EQ(XmlGetAttributeEnum(a, "other", kKinds, &kind), EXmlEnum::Absent);
    float four[4], five[5];
    // The x is skipped, which leaves four numbers: enough for `four`, but not for `five`.
    EXPECT_TRUE(XmlGetTextFloats(a, four));
    EXPECT_EQ(four[1], 2.5f);
    EXPECT_FALSE(XmlGetTextFloats(a, five));
}

TEST(XmlValues, AcceptCommasAsDecimalPointsOrSeparators)
{
    constexpr struct {
        const char* Text;
        bool IsRead;
        GmVec3 Value;
    } cases[] = {
        { "1,5 -2,5 3", true, { 1.5f, -2.5f, 3 } },
        { "1, 2, 3", true, { 1, 2, 3 } },
        { "1 , 2 , 3", false, {} },
        { "1,2,3", false, {} },
    };
    // "1 , 2 , 3" fails because its second word is a lone comma. "1,2,3" keeps both commas and so
    // is one word where three are needed.
    for (const auto& [text, isRead, value] : cases) {
        TiXmlElement element("a");
        element.SetAttribute("at", text);
        GmVec3 read;
        EXPECT_EQ(XmlGetAttributeVec3(element, "at", &read), isRead) << text;
        EXPECT_EQ(read, value) << text;
    }
}
