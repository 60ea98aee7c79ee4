/*
 * Checks the encoders against known texts and reads their output back, then feeds the parsers
 * damaged input, and finally encodes and decodes URLs, including incomplete percent codes.
 */
#include "core/text/encode.h"

#include <gtest/gtest.h>

TEST(Encodings, BytesReadBackFromHexBase64AndBase63)
{
    const struct {
        // A null Base63 skips only the comparison with a known text; the round trip is still
        // checked.
        const char *Bytes, *Hex, *Base64, *Base63;
    } cases[] = {
        { "", "", "", "" },
        { "Ma", "4D61", "TWE=", "ng5" },
        { "?", "3F", "Pw==", "_0" },
        { "\xFF\x01 x", "FF012078", "/wEgeA==", nullptr },
    };
    for (const auto& [bytes, hex, base64, base63] : cases) {
        SCOPED_TRACE(hex);
        EXPECT_EQ(BytesToHex(bytes), hex);
        EXPECT_EQ(Base64Encode(bytes), base64);
        if (base63) {
            EXPECT_EQ(EncodeBase63(bytes), base63);
        }
        CFastString back;
        EXPECT_TRUE(ParseHexBytes(hex, &back));
        EXPECT_EQ(back, bytes);
        EXPECT_TRUE(Base64Decode(base64, &back));
        EXPECT_EQ(back, bytes);
        EXPECT_TRUE(DecodeBase63(EncodeBase63(bytes), 4, &back));
        EXPECT_EQ(back, bytes);
    }
}

TEST(Encodings, DamagedTextsFail)
{
    CFastString bytes;
    EXPECT_FALSE(ParseHexBytes("123", &bytes));
    // The length is even here, so it is the 'x' that makes it fail.
    EXPECT_FALSE(ParseHexBytes("12x4", &bytes));
    EXPECT_FALSE(Base64Decode("TWE=5", &bytes));
    EXPECT_FALSE(DecodeBase63("zzzzzz", 4, &bytes)); // the number needs five bytes
}

TEST(Encodings, UrlsAreEncodedAndDecoded)
{
    EXPECT_EQ(UrlEncode(u"a b/\u00E9"), "a+b%2f%c3%a9");
    // The blank and '/' now stay, but the bytes of the non-ASCII letter are still encoded.
    EXPECT_EQ(UrlEncode(u"a b/\u00E9", true), "a b/%c3%a9");
    const struct {
        const char* Text;
        const char16_t* Decoded;
    } cases[] = {
        { "a+b%2f%C3%a9", u"a b/\u00E9" }, { "a%zb", u"ab" }, { "a%4zb", u"ab" }, { "a%", u"a" }, { "a%4", u"a" },
    };
    for (const auto& [text, decoded] : cases) EXPECT_EQ(UrlDecode(text), decoded) << text;
    CFastString url = "\xEF\xBB\xBFhttp://host/a b?c=\"d\"";
    UrlEncodeInPlace(url);
    // The mark in front is gone, and a blank becomes "%20" here, not '+' as in UrlEncode.
    EXPECT_EQ(url, "http://host/a%20b?c=%22d%22");
    UrlDecodeInPlace(url);
    EXPECT_EQ(url, "http://host/a b?c=\"d\"");
    // The control characters 0 and 1 are removed after decoding, while "%41" becomes 'A'.
    url = "a%00b%01%41";
    UrlDecodeInPlace(url);
    EXPECT_EQ(url, "abA");
}
