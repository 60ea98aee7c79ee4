#pragma once

#include "core/archive_fields.h"
#include "net/form/cursor.h"

// The content of a message. The message's kind says what it is, and the receiver reads it by an archive.
class CGameNetPayload : public CClassicBufferMemory {
public:
    // Writes or reads the payload with its length in front, which takes four bytes if `isLong` is set, otherwise two. A
    // payload that is too long for this is not sent.
    void ArchiveFields(SNetFormCursor& fields, bool isLong);

    // To be called once, with the values in the order in which they are read.
    template <class... T> void Write(T... values)
    {
        CClassicArchive archive(*this, CClassicArchive::Writes);
        DoFields(archive, values...);
    }
};

// Checks a payload without reading it. A message is refused if its receiver could not read the payload.
class CGameNetPayloadCheck {
public:
    CGameNetPayloadCheck(const SNetFormCursor& fields, std::span<const u8> payload) : Rest(payload), m_Fields(fields) {}

    void Skip(u32 size);
    u8 Nat8();
    u16 Nat16();
    u32 Nat32();
    void Texts(u32 count, u32 longest); // checks `count` texts, each of which follows its length
    bool Id();                          // returns whether the id names something
    void FileRef();
    void End() const { Check(Rest.empty()); }
    void Check(bool holds) const
    {
        if (!holds) m_Fields.Refuse("damaged content");
    }

    std::span<const u8> Rest;

private:
    template <class T> T Take();

    const SNetFormCursor& m_Fields;
    bool m_HasIds = false;
};
