#pragma once

#include "core/text/text.h"

#include <memory>

struct rsa_st;

// An RSA key, such as that of an account. Texts are encrypted in PKCS #1 blocks, and keys are exported as DER in
// Base64, because servers and clients of any age use these forms.
class CRsaKey {
public:
    CRsaKey();
    ~CRsaKey();
    CRsaKey(CRsaKey&&) noexcept;
    CRsaKey& operator=(CRsaKey&&) noexcept;

    enum EForm { PrivateKey, PublicKey, SubjectPublicKeyInfo };
    bool Generate(u32 bits);
    CFastString Export(EForm form) const; // returns an empty text if there is no key
    bool Import(std::string_view text, EForm form);
    explicit operator bool() const { return bool(m_Key); }
    u32 GetKeySizeInBytes() const;
    bool HasPrivateHalf() const;

    // A text that is encrypted with one half of the key is decrypted with the other one. The text is cut into parts,
    // and each part becomes a block of the key's size.
    enum EHalf { Private, Public };
    bool EncryptString(std::string_view plain, EHalf half, CFastString* cipher) const;
    bool DecryptString(std::string_view cipher, EHalf half, CFastString* plain) const;
    bool VerifySha1Signature(std::string_view data, std::string_view signature) const;

private:
    std::unique_ptr<rsa_st, void (*)(rsa_st*)> m_Key;
};
