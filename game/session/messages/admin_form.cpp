/*
 * Carries session messages as one kind byte and a payload of raw bytes, with the same code for
 * writing and reading. `ArchiveFields` handles the kind, then the payload, and then has
 * `CheckContent` walk the bytes by the layout of that kind. Where a layout closes with `End`, a
 * byte too many is refused as well.
 */
#include "game/session/messages/admin_form.h"

MW_CLASS_TABLE(CGameNetFormAdmin) = {
    .ClassId = 0x03067000,
};

bool CGameNetFormAdmin::IsCompressed() const
{
    return Kind == ServerInfo || Kind == PlayerInfos || Kind == Message || Kind == Chat || Kind == Bill;
}

static void CheckContent(CGameNetFormAdmin::EKind kind, CGameNetPayloadCheck payload)
{
    switch (kind) {
    case CGameNetFormAdmin::ServerInfo:
    case CGameNetFormAdmin::PlayerInfos:
        return; // the code that reads these records checks them
    case CGameNetFormAdmin::PlayerLeft:
        payload.Skip(1);
        return payload.End();
    case CGameNetFormAdmin::Message:
        payload.Texts(2, 1024);
        return payload.End();
    case CGameNetFormAdmin::Play:
    case CGameNetFormAdmin::IdRangeRequest:
        return payload.End();
    case CGameNetFormAdmin::Chat: {
        // With the one text "hi", the payload has 8 + 1 + 4 + 2 = 15 bytes: the skipped ones, the
        // count, the text's length and its letters.
        payload.Skip(8);
        const u8 count = payload.Nat8();
        payload.Texts(count, 0x10000);
        return payload.End();
    }
    case CGameNetFormAdmin::Bill:
        payload.Skip(12);
        payload.Texts(3, 1024);
        return payload.End();
    case CGameNetFormAdmin::BillAnswer:
        payload.Skip(12);
        return payload.End();
    case CGameNetFormAdmin::IdRange:
        payload.Skip(2);
        return payload.End();
    }
    payload.Check(false); // an unknown kind
}

void CGameNetFormAdmin::ArchiveFields(SNetFormCursor& fields)
{
    u8 kind = Kind;
    fields.DoNat8(&kind);
    Kind = EKind(kind);
    Payload.ArchiveFields(fields, false);
    CheckContent(Kind, { fields, Payload.Bytes });
}
