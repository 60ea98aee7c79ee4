/*
 * Holds one RSA key, which is generated or read from Base64, and encrypts, decrypts and verifies
 * with it. Generate and Import drop the old key first and leave none if they fail, and the other
 * methods check for that. EncryptString and DecryptString share CodeBlocks, and differ in the
 * OpenSSL function and in the size of the parts they give it.
 */
#include "system/crypto/rsa_key.h"

#include "core/text/encode.h"
#include "system/crypto/digest.h"

#define OPENSSL_SUPPRESS_DEPRECATED // the functions for RSA keys that are used here are deprecated
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

constexpr u32 kPadding = 11; // the least padding of each block, in bytes

using FCode = int (*)(int, const u8*, u8*, RSA*, int);

static const u8* Bytes(std::string_view text) { return reinterpret_cast<const u8*>(text.data()); }

CRsaKey::CRsaKey() : m_Key(nullptr, RSA_free) {}
CRsaKey::~CRsaKey() = default;
CRsaKey::CRsaKey(CRsaKey&&) noexcept = default;
CRsaKey& CRsaKey::operator=(CRsaKey&&) noexcept = default;

u32 CRsaKey::GetKeySizeInBytes() const { return m_Key ? u32(RSA_size(m_Key.get())) : 0; }
// A key that was imported from a public form has no private exponent, so OpenSSL returns null
// here.
bool CRsaKey::HasPrivateHalf() const { return m_Key && RSA_get0_d(m_Key.get()); }

bool CRsaKey::Generate(u32 bits)
{
    m_Key.reset(RSA_new());
    const std::unique_ptr<BIGNUM, void (*)(BIGNUM*)> exponent(BN_new(), BN_free);
    BN_set_word(exponent.get(), RSA_F4);
    if (RSA_generate_key_ex(m_Key.get(), int(bits), exponent.get(), nullptr) != 1) m_Key.reset();
    return bool(m_Key);
}

CFastString CRsaKey::Export(EForm form) const
{
    if (!m_Key) return {};
    const auto encode = form == PrivateKey ? i2d_RSAPrivateKey : form == PublicKey ? i2d_RSAPublicKey : i2d_RSA_PUBKEY;
    // With a null pointer, OpenSSL allocates the buffer itself, so it has to be freed below. It is
    // also overwritten there, since it may hold the private half.
    u8* der = nullptr;
    const int size = encode(m_Key.get(), &der);
    if (size <= 0) return {};
    const CFastString text = Base64Encode({ reinterpret_cast<char*>(der), size_t(size) });
    OPENSSL_clear_free(der, size_t(size));
    return text;
}

bool CRsaKey::Import(std::string_view text, EForm form)
{
    m_Key.reset();
    CFastString compact(text), der;
    // Base64 that is broken into lines is accepted, too.
    std::erase_if(compact, [](char c) { return c == '\r' || c == '\n'; });
    if (!Base64Decode(compact, &der)) return false;
    const auto decode = form == PrivateKey ? d2i_RSAPrivateKey : form == PublicKey ? d2i_RSAPublicKey : d2i_RSA_PUBKEY;
    // The decoder moves this pointer past what it has read.
    const u8* at = Bytes(der);
    m_Key.reset(decode(nullptr, &at, long(der.size())));
    // A long exponent is refused, because anybody could choose one with which a key of their own verifies what somebody
    // else has signed.
    constexpr int kLongestExponent = 32;
    if (m_Key && BN_num_bits(RSA_get0_e(m_Key.get())) > kLongestExponent) m_Key.reset();
    return bool(m_Key);
}

static bool CodeBlocks(RSA* key, FCode code, std::string_view in, size_t step, CFastString* out)
{
    out->clear();
    if (!key || in.empty()) return false;
    std::vector<u8> block(size_t(RSA_size(key)));
    for (; !in.empty(); in.remove_prefix(std::min(step, in.size()))) {
        const int size = code(int(std::min(step, in.size())), Bytes(in), block.data(), key, RSA_PKCS1_PADDING);
        // Blocks that were coded before the failure stay in `out`, so callers must go by the
        // result.
        if (size < 0) return false;
        out->append(reinterpret_cast<char*>(block.data()), size_t(size));
    }
    return true;
}

bool CRsaKey::EncryptString(std::string_view plain, EHalf half, CFastString* cipher) const
{
    // With 128-byte blocks, each part has at most 128 - 11 = 117 bytes. Without a key the
    // subtraction wraps around, but CodeBlocks returns before it uses the step.
    return CodeBlocks(m_Key.get(), half == Private ? RSA_private_encrypt : RSA_public_encrypt, plain,
                      GetKeySizeInBytes() - kPadding, cipher);
}

bool CRsaKey::DecryptString(std::string_view cipher, EHalf half, CFastString* plain) const
{
    // The key is tested first, because without one the size is 0 and the remainder would divide by
    // it. If either test fails, `plain` keeps its old content.
    return m_Key && cipher.size() % GetKeySizeInBytes() == 0 &&
           CodeBlocks(m_Key.get(), half == Private ? RSA_private_decrypt : RSA_public_decrypt, cipher,
                      GetKeySizeInBytes(), plain);
}

bool CRsaKey::VerifySha1Signature(std::string_view data, std::string_view signature) const
{
    const SSha1 digest = ComputeSha1(data);
    // Empty data is refused, whatever the signature is.
    return m_Key && !data.empty() && signature.size() == GetKeySizeInBytes() &&
           RSA_verify(NID_sha1, digest.data(), u32(digest.size()), Bytes(signature), u32(signature.size()),
                      m_Key.get()) == 1;
}
