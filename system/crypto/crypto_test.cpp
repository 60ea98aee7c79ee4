/*
 * Compares digests with published values, and checks that keys decrypt what they have encrypted
 * and refuse input of a wrong size or form. RSA keys are also given to the command-line tool of
 * OpenSSL, so that a mistake made both in exporting and importing would still show. The tests
 * share nothing but the helpers Text and RunOpenssl.
 */
#include "core/text/encode.h"
#include "system/crypto/blowfish_key.h"
#include "system/crypto/digest.h"
#include "system/crypto/rsa_key.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

static CFastString Text(std::span<const u8> bytes)
{
    return BytesToHex({ reinterpret_cast<const char*>(bytes.data()), bytes.size() });
}

// Returns what the command-line tool of OpenSSL prints, so that tests can compare our results with it.
static std::string RunOpenssl(const std::string& arguments)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> pipe(popen(("openssl " + arguments).c_str(), "r"), pclose);
    std::string output(4096, '\0');
    // Cuts the text to what was read. Output beyond 4096 bytes is dropped.
    output.resize(std::fread(output.data(), 1, output.size(), pipe.get()));
    return output;
}

TEST(Digests, MatchStandardTestValues)
{
    EXPECT_EQ(ComputeCrc64("123456789"), 0x62EC59E3F1A4F00A);
    EXPECT_EQ(Text(ComputeMd5("abc")), "900150983CD24FB0D6963F7D28E17F72");
    EXPECT_EQ(Text(ComputeSha1("abc")), "A9993E364706816ABA3E25717850C26C9CD0D89D");
    EXPECT_EQ(Text(ComputeSha256("abc")), "BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD");
    // OfStream reads pieces of 4096 bytes, so 10000 bytes take two full pieces and one of 1808.
    CClassicBufferMemory stream(std::vector<u8>(10000, 'a'));
    SSha256 digest;
    ASSERT_TRUE(Sha256OfStream(stream, &digest));
    EXPECT_EQ(digest, ComputeSha256(std::string(10000, 'a')));
    SMd5 key;
    key.fill(0x0B);
    EXPECT_EQ(Text(HmacMd5(key, "Hi There")), "9294727A3638BB1C13F48EF8158BFC9D");
    SSha256 longKey;
    longKey.fill(0x0B);
    EXPECT_EQ(Text(HmacSha256(longKey, "Hi There")),
              "198A607EB44BFBC69903A0F1CF2BBDC5BA0AA3F3D9AE3C1C7A3B1696A0B68CF7");
}

TEST(CheckValues, VerifyOnlyTheTextTheyWereMadeFrom)
{
    const SMd5 value = MakeCheckValue("abc");
    // Each value has a random salt of 32 bits, so two values of one text are equal only by a rare
    // chance.
    EXPECT_NE(value, MakeCheckValue("abc"));
    EXPECT_TRUE(VerifyCheckValue("abc", value));
    EXPECT_FALSE(VerifyCheckValue("abd", value));
    EXPECT_EQ(MakeCheckValue(""), SMd5());
}

TEST(BlowfishKey, EncryptsAndDecryptsTexts)
{
    SMd5 secret;
    RandomBytes(secret);
    const CBlowfishKey key(secret);
    const CFastString cipher = key.EncryptString("abc");
    // The vector and one block are 16 bytes, or 32 digits.
    EXPECT_EQ(cipher.size(), 32u);
    EXPECT_NE(cipher, key.EncryptString("abc"));
    CFastString plain;
    ASSERT_TRUE(key.DecryptString(cipher, &plain));
    EXPECT_EQ(plain, "abc");
    // These are no bytes at all, the vector without a block (8 bytes), and the vector with an
    // incomplete block (10 bytes).
    for (const CFastString& bad : { CFastString(), cipher.substr(0, 16), cipher.substr(0, 20) })
        EXPECT_FALSE(key.DecryptString(bad, &plain)) << bad;
}

TEST(RsaKey, PublicAndPrivateKeyDecryptEachOthersTexts)
{
    CRsaKey key, other;
    ASSERT_TRUE(key.Generate(1024));
    const CTemporaryFolder folder;
    folder.Write("key", key.Export(CRsaKey::PrivateKey) + "\n");
    const std::string path = (folder.Host / "key").string();
    EXPECT_EQ(RunOpenssl("base64 -d -A -in " + path + " | openssl rsa -inform DER -noout -check"), "RSA key ok\n");

    ASSERT_TRUE(other.Import(key.Export(CRsaKey::SubjectPublicKeyInfo), CRsaKey::SubjectPublicKeyInfo));
    // A key of 1024 bits has blocks of 128 bytes, each with at most 117 bytes of text. The 200
    // bytes thus need two blocks, which give the 256 bytes expected below.
    const CFastString text(200, 'x');
    CFastString cipher, plain;
    ASSERT_TRUE(other.EncryptString(text, CRsaKey::Public, &cipher));
    EXPECT_EQ(cipher.size(), 256u);
    ASSERT_TRUE(key.DecryptString(cipher, CRsaKey::Private, &plain));
    EXPECT_EQ(plain, text);
    ASSERT_TRUE(key.EncryptString(text, CRsaKey::Private, &cipher));
    ASSERT_TRUE(other.DecryptString(cipher, CRsaKey::Public, &plain));
    EXPECT_EQ(plain, text);
    // `other` was imported from the public form, so it lacks the private half.
    EXPECT_FALSE(other.EncryptString(text, CRsaKey::Private, &cipher));
    EXPECT_FALSE(other.VerifySha1Signature("data", "short"));
}

// A public key with a long exponent is refused, because anybody could choose one with which a key of their own verifies
// what somebody else has signed.
TEST(RsaKey, RefusesPublicKeysWithLongExponents)
{
    const auto isTaken = [](std::string_view exponent) {
        // A DER integer: the tag 2, the length 5, and the value 0xC0000001. The zero in front
        // keeps the value positive.
        const CFastString modulus("\x02\x05\x00\xC0\x00\x00\x01", 7);
        const CFastString numbers = modulus + '\x02' + char(exponent.size()) + CFastString(exponent);
        // 0x30 is the tag of a DER sequence. Its length fits in one byte, as the numbers take only
        // 12 or 14 bytes.
        return CRsaKey().Import(Base64Encode(CFastString("\x30") + char(numbers.size()) + numbers), CRsaKey::PublicKey);
    };
    EXPECT_TRUE(isTaken({ "\x01\x00\x01", 3 }));
    // This exponent has 33 bits, one more than Import takes. The one above, 65537, has 17.
    EXPECT_FALSE(isTaken({ "\x01\x00\x00\x00\x01", 5 }));
}
