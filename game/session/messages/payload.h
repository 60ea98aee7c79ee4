#pragma once

#include "core/archive_fields.h"
#include "net/form/cursor.h"

// The content of a message. The message's kind says what it is, and the receiver reads it by an archive.
class CGameNetPayload : public CClassicBufferMemory {
public:
    // Writes or reads the payload with its length in front, which takes four bytes if `isLong` is set, otherwise two. A
    // payload whose length does not fit into these bytes is not sent.
    void ArchiveFields(SNetFormCursor& fields, bool isLong);

    // Appends the values, in the order in which they are read. All values of type CMwId have to be in one call, because
    // each call writes a version number before its first CMwId, and the receiver expects only one.
    template <class... T> void Write(T... values)
    {
        CClassicArchive archive(*this, CClassicArchive::Writes);
        DoFields(archive, values...);
    }
};

// Goes through a payload before it is read, and refuses the message if the payload is damaged.
class CGameNetPayloadCheck {
public:
    CGameNetPayloadCheck(const SNetFormCursor& fields, std::span<const u8> payload) : Rest(payload), m_Fields(fields) {}

    void Skip(u32 size);
    u8 Nat8();
    u16 Nat16();
    u32 Nat32();
    void Texts(u32 count, u32 longest); // checks `count` texts, each of which follows its length
    bool Id();                          // checks an id; returns false if it is unassigned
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
