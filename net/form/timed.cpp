#include "net/form/timed.h"

#include <algorithm>

MW_CLASS_TABLE(CNetFormTimed) = {
    .ClassId = 0x12004000,
};

MW_CLASS_TABLE(CNetFormPing) = {
    .ClassId = 0x12009000,
};

void CNetFormTimed::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoNat32(&OriginTime);
    fields.DoNat32(&PeerReceiveTime);
    u16 holdTime = u16(PeerSendTime - PeerReceiveTime);
    fields.DoNat16(&holdTime);
    // Adds 0.01, because the conversion to u16 cuts off fractions. Otherwise a rate that was read from a message could
    // become smaller when it is written again.
    u16 rate = u16(std::clamp(ClockRate * 65535 / 2 + 0.01f, 0.0f, 65535.0f));
    fields.DoNat16(&rate);
    fields.DoNat32(&OriginValue);
    if (fields.IsWriting) return;
    PeerSendTime = PeerReceiveTime + holdTime;
    ClockRate = float(rate) * 2 / 65535;
}

void CNetFormPing::ArchiveFields(SNetFormCursor& fields)
{
    CNetFormTimed::ArchiveFields(fields);
    fields.DoBool8(&IsAnswer);
}
