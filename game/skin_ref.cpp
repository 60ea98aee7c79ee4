/*
 * Carries a skin reference through an archive, with one function for both directions. A single
 * block of bytes holds either the decoded signature or the bare checksum, and a key byte goes with
 * it. When reading, key and size decide which of the two arrived, and a signature counts only if
 * the recovery callback gets a checksum out of it.
 */
#include "game/skin_ref.h"

#include "core/archive_fields.h"
#include "core/text/encode.h"
#include "game/player_name.h"

constexpr u8 kUnsigned = 0;

void SGameSkinRef::Archive(CClassicArchive& archive)
{
    if (!archive.IsWriting) *this = {};
    DoFields(archive, Name);
    CFastString bytes;
    // The size is sent as a u16, so a longer signature is dropped here and the bare checksum goes
    // out instead.
    if (archive.IsWriting && (!Base64Decode(SignedChecksum, &bytes) || bytes.size() > 0xFFFF)) bytes.clear();
    u8 key = bytes.empty() ? kUnsigned : SignatureKeyIndex;
    if (bytes.empty() && Checksum != SSha256()) bytes.assign(Checksum.begin(), Checksum.end());
    u16 size = u16(bytes.size());
    DoFields(archive, size);
    if (size != 0) {
        DoFields(archive, key);
        bytes.resize(size);
        archive.DoData(bytes.data(), size);
    }
    bool hasAttachment = Attachment.has_value();
    u8 mark = hasAttachment;
    DoFields(archive, mark);
    if (mark != 0) {
        if (!hasAttachment) Attachment.emplace();
        DoFields(archive, Attachment->Text, Attachment->Unnamed256Bits, Attachment->Unnamed128Bits);
    }
    if (archive.IsWriting) return;
    LimitSharedText(Name);
    if (Attachment) LimitSharedText(Attachment->Text);
    if (size == 0) return;
    // If unsigned checksums are not accepted, the skin still keeps its name, because this machine may know a skin of
    // that name.
    if (key == kUnsigned && size == Checksum.size()) {
        if (!MustBeSigned()) std::copy(bytes.begin(), bytes.end(), Checksum.begin());
        return;
    }
    SignatureKeyIndex = key;
    SignedChecksum = Base64Encode(bytes);
    if (s_RecoverSignedChecksum && s_RecoverSignedChecksum(SignedChecksum, SignatureKeyIndex, &Checksum)) return;
    // If there is no callback, or it refuses the signature, both the name and the checksum go,
    // while Attachment stays.
    Name.clear();
    Checksum = {};
    SignedChecksum.clear();
    SignatureKeyIndex = 0;
}
