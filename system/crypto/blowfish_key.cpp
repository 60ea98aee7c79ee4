/*
 * Encrypts texts with Blowfish in CBC mode and decrypts them again. Both directions share the key
 * schedule that the constructor fills. The random vector travels as the first block of the
 * encrypted text, so that the key alone is enough for decrypting.
 */
#include "system/crypto/blowfish_key.h"

#include "core/text/encode.h"
#include "system/crypto/digest.h"

#include <algorithm>

#define OPENSSL_SUPPRESS_DEPRECATED // OpenSSL advises against Blowfish, but texts in existing files need it
#include <openssl/blowfish.h>
#include <openssl/crypto.h>

constexpr size_t kBlock = 8;

CBlowfishKey::CBlowfishKey(std::span<const u8, 16> key) : m_Key(std::make_unique<bf_key_st>())
{
    BF_set_key(m_Key.get(), int(key.size()), key.data());
}

// The schedule is overwritten here, because m_Key frees its memory right after this body.
CBlowfishKey::~CBlowfishKey() { OPENSSL_cleanse(m_Key.get(), sizeof *m_Key); }

void WipeText(CFastString& text)
{
    OPENSSL_cleanse(text.data(), text.size());
    text.clear();
}

static u8* Bytes(CFastString& text) { return reinterpret_cast<u8*>(text.data()); }

CFastString CBlowfishKey::EncryptString(std::string_view plain) const
{
    u8 vector[kBlock];
    RandomBytes(vector);
    CFastString bytes;
    // The memory is reserved at once, because a copy made while the text grows would leave plain text in freed memory.
    bytes.reserve(plain.size() + 2 * kBlock);
    bytes.append(reinterpret_cast<char*>(vector), kBlock).append(plain);
    // CBC takes whole blocks, so zeros fill the last one. For "abc", 8 + 3 = 11 bytes become 16,
    // which give 32 digits.
    bytes.resize((bytes.size() + kBlock - 1) / kBlock * kBlock);
    // The call changes `vector`, but its copy in front of the blocks stays as it was.
    BF_cbc_encrypt(Bytes(bytes) + kBlock, Bytes(bytes) + kBlock, long(bytes.size() - kBlock), m_Key.get(), vector,
                   BF_ENCRYPT);
    return BytesToHex(bytes);
}

bool CBlowfishKey::DecryptKeepingPadding(std::string_view cipher, CFastString* plain) const
{
    CFastString bytes;
    if (!ParseHexBytes(cipher, &bytes)) bytes = cipher;
    plain->clear();
    if (bytes.size() % kBlock != 0 || bytes.size() <= kBlock) return false;
    u8 vector[kBlock];
    std::copy_n(Bytes(bytes), kBlock, vector);
    plain->resize(bytes.size() - kBlock);
    BF_cbc_encrypt(Bytes(bytes) + kBlock, Bytes(*plain), long(plain->size()), m_Key.get(), vector, BF_DECRYPT);
    return true;
}

bool CBlowfishKey::DecryptString(std::string_view cipher, CFastString* plain) const
{
    const bool isDecrypted = DecryptKeepingPadding(cipher, plain);
    // After a failure `plain` is empty, so this does nothing.
    RemoveControlChars(*plain); // removes the padding
    return isDecrypted;
}
