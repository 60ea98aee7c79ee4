/*
 * Computes digests, keyed digests, checksums and random bytes, with OpenSSL for all but the CRC.
 * The templates take the digest type and the OpenSSL kind separately. The two must match in size,
 * because OpenSSL writes as many bytes as the kind has. Making a check value draws a salt, and
 * verifying one reads the salt back from the value and repeats the calculation.
 */
#include "system/crypto/digest.h"

#include <algorithm>
#include <cstring>

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

template <class Digest> static Digest Compute(const EVP_MD* kind, std::string_view data)
{
    Digest digest;
    EVP_Digest(data.data(), data.size(), digest.data(), nullptr, kind, nullptr);
    return digest;
}

SMd5 ComputeMd5(std::string_view data) { return Compute<SMd5>(EVP_md5(), data); }
SSha1 ComputeSha1(std::string_view data) { return Compute<SSha1>(EVP_sha1(), data); }
SSha256 ComputeSha256(std::string_view data) { return Compute<SSha256>(EVP_sha256(), data); }

template <class Digest> static bool OfStream(const EVP_MD* kind, CClassicBuffer& stream, Digest* digest, u32 count)
{
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    EVP_DigestInit_ex(context.get(), kind, nullptr);
    u8 piece[4096];
    // A stream that ends before `count` bytes is no failure: the digest then covers what is left.
    // With the default count, this is the whole rest.
    for (u32 left = std::min(count, stream.GetSize() - stream.GetPosition()); left != 0;) {
        const u32 size = std::min<u32>(left, sizeof piece);
        if (!stream.ReadAll(piece, size)) return false;
        EVP_DigestUpdate(context.get(), piece, size);
        left -= size;
    }
    return EVP_DigestFinal_ex(context.get(), digest->data(), nullptr) == 1;
}

bool Md5OfStream(CClassicBuffer& stream, SMd5* digest, u32 count) { return OfStream(EVP_md5(), stream, digest, count); }

bool Sha256OfStream(CClassicBuffer& stream, SSha256* digest, u32 count)
{
    return OfStream(EVP_sha256(), stream, digest, count);
}

// The polynomial of ECMA-182, most significant bit first.
u64 ComputeCrc64(std::string_view data)
{
    // Entry i is what the byte i leaves after eight steps of the division, so that the loop below
    // can take a whole byte at once. For i = 1, seven steps move the bit to the top, and the
    // eighth shifts it out and leaves the polynomial itself.
    static const auto s_Table = [] {
        std::array<u64, 256> table;
        for (u64 i = 0; i < 256; ++i) {
            u64 rest = i << 56;
            for (int bit = 0; bit < 8; ++bit) rest = rest << 1 ^ (rest >> 63) * 0x42F0E1EBA9EA3693;
            table[i] = rest;
        }
        return table;
    }();
    // Starting with ones makes zeros at the beginning of the data count. Because of the final
    // inversion, empty data gives 0.
    u64 crc = ~0ull;
    for (char c : data) crc = crc << 8 ^ s_Table[crc >> 56 ^ u8(c)];
    return ~crc;
}

template <class Digest> static Digest Hmac(const EVP_MD* kind, std::span<const u8> key, std::string_view data)
{
    Digest digest;
    HMAC(kind, key.data(), int(key.size()), reinterpret_cast<const u8*>(data.data()), data.size(), digest.data(),
         nullptr);
    return digest;
}

SMd5 HmacMd5(std::span<const u8, 16> key, std::string_view data) { return Hmac<SMd5>(EVP_md5(), key, data); }
SSha256 HmacSha256(std::span<const u8, 32> key, std::string_view data)
{
    return Hmac<SSha256>(EVP_sha256(), key, data);
}

void RandomBytes(std::span<u8> bytes)
{
    if (RAND_bytes(bytes.data(), int(bytes.size())) != 1) std::abort(); // predictable bytes would give secrets away
}

// Returns a digest of the text, or zeros for an empty one. The key of the digest is made from the salt and the text's
// length. The salt replaces the first bytes of the digest.
static SMd5 MakeCheckValue(const CFastString& text, u32 salt)
{
    if (text.empty()) return {};
    constexpr u32 kFirst = 0x6E1C93B5, kSecond = 0xA24D0F78;
    const u32 length = u32(text.size());
    const u32 words[4] = { salt ^ kFirst, length ^ kSecond, length ^ kFirst, salt ^ kSecond };
    SMd5 key;
    std::memcpy(key.data(), words, sizeof words);
    // The zero that ends the text is digested too, hence c_str() and the additional byte.
    SMd5 value = HmacMd5(key, { text.c_str(), text.size() + 1 });
    // VerifyCheckValue needs the salt to repeat the calculation. It takes 4 of the 16 bytes, which
    // leaves 12 bytes of the digest to compare.
    std::memcpy(value.data(), &salt, sizeof salt);
    return value;
}

SMd5 MakeCheckValue(const CFastString& text)
{
    u32 salt;
    RandomBytes({ reinterpret_cast<u8*>(&salt), sizeof salt });
    return MakeCheckValue(text, salt);
}

bool VerifyCheckValue(const CFastString& text, const SMd5& value)
{
    u32 salt;
    std::memcpy(&salt, value.data(), sizeof salt);
    return MakeCheckValue(text, salt) == value;
}
