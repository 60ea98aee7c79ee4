/*
 * Carries a block of bytes with a salt, a length and a digest that the receiver computes again and
 * compares.
 */
#include "game/session/messages/tunnel_form.h"

#include "system/crypto/digest.h"

#include <cstring>

MW_CLASS_TABLE(CGameNetFormTunnel) = {
    .ClassId = 0x03010000,
};

// The digest covers not only the data, but also its sender and receiver.
static SSha256 ComputeDigest(u32 salt, const CGameNetFormTunnel& form)
{
    constexpr u32 kMask = 0x6E6E7554, kFixed = 0x31236C65;
    const u32 size = u32(form.Data.size());
    const u32 words[8] = { salt ^ kMask,        kFixed, form.Target ^ kMask, kFixed,
                           form.Sender ^ kMask, kFixed, size ^ kMask,        kFixed };
    std::array<u8, sizeof words> key;
    std::memcpy(key.data(), words, sizeof words);
    return HmacSha256(key, { reinterpret_cast<const char*>(form.Data.data()), size });
}

void CGameNetFormTunnel::ArchiveFields(SNetFormCursor& fields)
{
    CGameNetForm::ArchiveFields(fields);
    u32 salt = Salt;
    // The random salt stays in the local variable, so `Salt` remains 0 and the next message draws
    // a new one.
    if (fields.IsWriting && salt == 0) RandomBytes({ reinterpret_cast<u8*>(&salt), sizeof salt });
    fields.DoNat32(&salt);
    u32 size = u32(Data.size());
    fields.DoNat32(&size, 0, kMaxSize);
    const CClassicBuffer& body = *fields.Archive.Buffer;
    SSha256 digest;
    // Compares the length with what has really arrived, less the 32 bytes of the digest, before
    // `Data` grows to it.
    if (!fields.IsWriting && body.GetSize() - body.GetPosition() != size + digest.size())
        fields.Refuse("a wrong length");
    Data.resize(size);
    fields.DoFixed(Data.data(), size);
    // Needs `Data` to be filled already. When writing, `digest` goes out unchanged and the
    // comparison below holds; when reading, DoFixed replaces it with the received one.
    const SSha256 expected = digest = ComputeDigest(salt, *this);
    fields.DoFixed(digest.data(), u32(digest.size()));
    if (digest != expected) fields.Refuse("a wrong digest");
}
