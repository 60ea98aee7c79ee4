/*
 * Writes and reads three messages through one ArchiveFields each, so the order of the calls here
 * is the order of the fields in the message, and both ends must agree on it.
 */
#include "net/form/sessions.h"

MW_CLASS_TABLE(CNetFormQuerrySessions) = {
    .ClassId = 0x12007000,
};

MW_CLASS_TABLE(CNetFormEnumSessions) = {
    .ClassId = 0x12008000,
};

MW_CLASS_TABLE(CNetFormRpcCall) = {
    .ClassId = 0x12021000,
};

void CNetFormQuerrySessions::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoText(&GameID, 4, 255);
    fields.DoText(&GameVersion, 1, 255);
    fields.DoNat32(&QueryTime);
    for (CFastString& text : Reserved) fields.DoText(&text, 0, 255);
}

void CNetFormEnumSessions::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoNat32(&QueryTime);
    Info->ArchiveFields(fields);
}

void CNetFormRpcCall::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoNat32(&CallId);
    fields.DoText(&Text, 0, kMaxText);
    // Both flags share one byte: bit 0 is IsRequest and bit 1 is IsSuccess, so both together give
    // 1 | 1 << 1 = 3.
    u8 flags = u8(IsRequest | IsSuccess << 1);
    fields.DoNat8(&flags, 3);
    IsRequest = flags & 1;
    IsSuccess = flags & 2;
}
