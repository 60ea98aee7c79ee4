/*
 * Writes and reads records of one fixed size, then `Common`, which has no length of its own and
 * takes the rest of the message.
 */
#include "game/session/messages/playground_sync_form.h"

#include <algorithm>

MW_CLASS_TABLE(CGameNetFormPlaygroundSync) = {
    .ClassId = 0x0300A000,
};

void CGameNetFormPlaygroundSync::ArchiveFields(SNetFormCursor& fields)
{
    const u32 size = s_RecordSize + kRecordHeader;
    u32 count = u32(Records.size() / size);
    fields.DoNat32(&Time);
    // The record size is not sent, so both sides need the same s_RecordSize. With 20, a record
    // takes 23 bytes and 1369 / 23 allows 59.
    fields.DoNatSizedByMax(&count, 1, std::min(kMaxSize / size, 255u));
    const CClassicBuffer& body = *fields.Archive.Buffer;
    if (!fields.IsWriting) Records.resize(count * size);
    fields.DoFixed(Records.data(), u32(Records.size()));
    if (!fields.IsWriting) Common.resize(body.GetSize() - body.GetPosition());
    if (Records.size() + Common.size() > kMaxSize) fields.Refuse("too long");
    fields.DoFixed(Common.data(), u32(Common.size()));
}
