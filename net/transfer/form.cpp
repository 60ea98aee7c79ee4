/*
 * Defines the layout of the messages by which players arrange and carry out file transfers. One
 * pass over the fields serves both reading and writing, so the two directions cannot drift apart.
 * The kind goes first and decides which ids and which further fields follow, so the order of the
 * calls is the format itself.
 */
#include "net/transfer/form.h"

MW_CLASS_TABLE(CNetFileTransferForm) = {
    .ClassId = 0x1201B000,
};

const SNetFormType kNetFileTransferType = {
    &CNetFileTransferForm::ClassInfo, [] { return static_cast<CMwNod*>(new CNetFileTransferForm); }, 4, true, true, true
};

static constexpr u32 kMaxText = 1024, kMaxData = 0xFFFF;

// Packs the flags into one byte, the first in the lowest bit, then sets them again from that byte,
// which changes nothing when writing. Four flags leave `bit` at 16, so the largest value allowed
// is 15. One byte has room for eight flags at most.
template <class... B> static void DoFlags(SNetFormCursor& fields, B&... flags)
{
    u8 byte = 0, bit = 1;
    ((byte |= flags ? bit : 0, bit = u8(bit << 1)), ...);
    fields.DoNat8(&byte, u8(bit - 1));
    bit = 1;
    ((flags = byte & bit, bit = u8(bit << 1)), ...);
}

template <class E> static void DoEnum(SNetFormCursor& fields, E* value, u8 max = 0xFF)
{
    u8 byte = u8(*value);
    fields.DoNat8(&byte, max);
    *value = E(byte);
}

void CNetFileTransferForm::DoName(SNetFormCursor& fields)
{
    // The limit applies to the UTF-8 text, not to the characters of Name.
    CFastString name = ToUtf8(Name);
    fields.DoText(&name, 0, kMaxText);
    Name = FromUtf8(name);
}

void CNetFileTransferForm::ArchiveFields(SNetFormCursor& fields)
{
    DoEnum(fields, &Kind, Locator);
    // Locator bounds the kind only from above, so NoKind needs its own check.
    if (Kind == NoKind) fields.Refuse("no kind");
    if (Kind == Request) fields.DoNat8(&Version);
    fields.DoNat32(&TimeStamp);
    fields.DoNat32(&SenderKey);
    fields.DoNat32(&DestKey);
    fields.DoNat8(&SenderPlayerId);
    fields.DoNat8(&DestPlayerId);
    const bool isFromUploader = Kind == Answer || Kind == TransferStart;
    if (isFromUploader || Kind == SourceAnswer || Kind == Completion) fields.DoNat16(&IdUpload);
    if (isFromUploader || Kind == Request || Kind == Data || Kind == Locator) {
        fields.DoNat16(&IdDownload);
        fields.DoNat16(&IdSource);
    }
    switch (Kind) {
    case Request:
        fields.DoNat8(&PriorityLevel);
        fields.DoFixed(Checksum.data(), u32(Checksum.size()));
        fields.DoAddress(&Address);
        fields.DoNat32(&DownloadRate);
        fields.DoNat32(&UploadRate);
        return DoFlags(fields, IsServer, UploadEnabled, AcceptUrl, AcceptP2P);
    case Answer:
        DoEnum(fields, &Reason);
        return DoFlags(fields, Accepted, OwnsFile);
    case TransferStart:
        fields.DoNat32(&TotalSize);
        fields.DoNat16(&NbChannels);
        return DoName(fields);
    case SourceAnswer:
        fields.DoNat32(&DataOffset);
        fields.DoNat16(&NbChannels);
        fields.DoNat16(&NbChannelsAccepted);
        fields.DoNat8(&PriorityLevel);
        return DoEnum(fields, &Reason);
    case Data: {
        fields.DoNat16(&NbChannels);
        fields.DoNat32(&DataOffset);
        u32 size = u32(Bytes.size());
        fields.DoNatSizedByMax(&size, 0, kMaxData);
        // When reading, the buffer must have its final size before the bytes are copied in.
        Bytes.resize(size);
        return fields.DoFixed(Bytes.data(), size);
    }
    case Locator:
        DoName(fields);
        return fields.DoText(&Url, 0, kMaxText);
    // A Completion ends here, with IdUpload as its last field.
    default:
        return;
    }
}

// Returns about how many bytes are sent for this message, including its headers.
u32 CNetFileTransferForm::EstimateSize() const
{
    // Indexed by Kind, so the entries must stay in the order of the enum.
    constexpr u32 kSizes[] = { 0, 81, 36, 44, 40, 42, 30, 40 };
    const u32 name = Kind == TransferStart || Kind == Locator ? u32(ToUtf8(Name).size()) : 0;
    return kSizes[Kind] + name + u32(Kind == Data ? Bytes.size() : Kind == Locator ? Url.size() : 0);
}
