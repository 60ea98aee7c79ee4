#pragma once

#include "core/nod.h"
#include "net/form/cursor.h"

// A message from one program of a networked game to another, or a part of one. ArchiveFields writes and reads its
// content.
class CNetNod : public CMwNod {
    MW_CLASS(CNetNod, CMwNod)

    void Archive(CClassicArchive& archive) final;
    virtual void ArchiveFields(SNetFormCursor& fields) = 0;

    virtual bool IsReliable() const = 0; // true if the message needs TCP; false if it may go as a datagram
    virtual bool IsCompressed() const { return false; }
    virtual bool IsHandledAtOnce() const { return false; } // servers handle the message at once, not later in the frame
    virtual u32 GetSendPriority() const { return 0; }      // messages with smaller numbers are sent first
};
