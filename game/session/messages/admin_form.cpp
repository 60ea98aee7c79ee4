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
    payload.Check(kind <= CGameNetFormAdmin::IdRange);
    switch (kind) {
    case CGameNetFormAdmin::ServerInfo:
    case CGameNetFormAdmin::PlayerInfos:
        return; // read by the records
    case CGameNetFormAdmin::PlayerLeft:
        payload.Skip(1);
        break;
    case CGameNetFormAdmin::Message:
        payload.Texts(2, 1024);
        break;
    case CGameNetFormAdmin::Play:
    case CGameNetFormAdmin::IdRangeRequest:
        break;
    case CGameNetFormAdmin::Chat: {
        payload.Skip(8);
        const u8 count = payload.Nat8();
        payload.Texts(count, 0x10000);
        break;
    }
    case CGameNetFormAdmin::Bill:
        payload.Skip(12);
        payload.Texts(3, 1024);
        break;
    case CGameNetFormAdmin::BillAnswer:
        payload.Skip(12);
        break;
    case CGameNetFormAdmin::IdRange:
        payload.Skip(2);
        break;
    }
    payload.End();
}

void CGameNetFormAdmin::ArchiveFields(SNetFormCursor& fields)
{
    u8 kind = Kind;
    fields.DoNat8(&kind);
    Kind = EKind(kind);
    Payload.ArchiveFields(fields, false);
    CheckContent(Kind, { fields, Payload.Bytes });
}
