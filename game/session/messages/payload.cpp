#include "game/session/messages/payload.h"

#include <cstring>

void CGameNetPayload::ArchiveFields(SNetFormCursor& fields, bool isLong)
{
    u32 size = GetSize();
    fields.DoNatSizedByMax(&size, 0, isLong ? 0xFFFFFFFF : 0xFFFF);
    const CClassicBuffer& body = *fields.Archive.Buffer;
    if (!fields.IsWriting) {
        if (size != body.GetSize() - body.GetPosition()) fields.Refuse("a wrong length");
        HidesDamageFromLog = true;
        Bytes.resize(size);
    }
    fields.DoFixed(Bytes.data(), size);
    SetPosition(0);
}

template <class T> T CGameNetPayloadCheck::Take()
{
    Check(sizeof(T) <= Rest.size());
    T value;
    std::memcpy(&value, Rest.data(), sizeof value);
    Rest = Rest.subspan(sizeof value);
    return value;
}

u8 CGameNetPayloadCheck::Nat8() { return Take<u8>(); }
u16 CGameNetPayloadCheck::Nat16() { return Take<u16>(); }
u32 CGameNetPayloadCheck::Nat32() { return Take<u32>(); }

void CGameNetPayloadCheck::Skip(u32 size)
{
    Check(size <= Rest.size());
    Rest = Rest.subspan(size);
}

void CGameNetPayloadCheck::Texts(u32 count, u32 longest)
{
    while (count--) {
        const u32 length = Nat32();
        Check(length <= longest);
        Skip(length);
    }
}

bool CGameNetPayloadCheck::Id()
{
    constexpr u32 kVersion = 3, kNone = 0xFFFFFFFF;
    if (!std::exchange(m_HasIds, true)) Check(Nat32() == kVersion);
    const u32 value = Nat32(), kind = value >> 30;
    if (kind == 0 || kind == 3) return value != kNone; // the id is a number or unassigned: no text follows
    // The id is a name. It has to follow as text: a reference to an earlier name is refused.
    Check((value & 0x0FFFFFFF) == 0);
    Texts(1, 1024);
    return true;
}

void CGameNetPayloadCheck::FileRef()
{
    constexpr u8 kVersion = 3;
    Check(Nat8() == kVersion);
    Skip(32); // skips the checksum of the file
    Texts(2, 512);
}
