#pragma once

#include "core/text/text.h"

#include <memory>

struct rsa_st;

// An account's key, and how servers and clients of any age write with it: PKCS #1 blocks, keys as DER in Base64.
class CRsaKey {
public:
    CRsaKey();
    ~CRsaKey();
    CRsaKey(CRsaKey&&) noexcept;
    CRsaKey& operator=(CRsaKey&&) noexcept;

    enum EForm { PrivateKey, PublicKey, SubjectPublicKeyInfo };
    bool Generate(u32 bits);
    CFastString Export(EForm form) const; // empty without a key
    bool Import(std::string_view text, EForm form);
    explicit operator bool() const { return bool(m_Key); }
    u32 GetKeySize() const; // in bytes
    bool HasPrivateHalf() const;

    // With one half of the key; the other one gives the text back. Blocks of the key's size for as much as each takes.
    enum EHalf { Private, Public };
    bool EncryptString(std::string_view plain, EHalf half, CFastString* cipher) const;
    bool DecryptString(std::string_view cipher, EHalf half, CFastString* plain) const;
    bool VerifySha1Signature(std::string_view data, std::string_view signature) const;

private:
    std::unique_ptr<rsa_st, void (*)(rsa_st*)> m_Key;
};
