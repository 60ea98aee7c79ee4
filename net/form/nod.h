#pragma once

#include "core/nod.h"
#include "net/form/cursor.h"

// A message between a server and its players. It says how it travels; the bytes are what ArchiveFields does.
class CNetNod : public CMwNod {
    MW_CLASS(CNetNod, CMwNod)

    void Archive(CClassicArchive& archive) final;
    virtual void ArchiveFields(SNetFormCursor& fields) = 0;

    virtual bool IsReliable() const = 0; // by TCP, else as a datagram where that works
    virtual bool IsCompressed() const { return false; }
    virtual bool IsHandledAtOnce() const { return false; } // as it arrives, not when the frame comes to it
    virtual u32 GetSendPriority() const { return 0; }      // smaller ones go first
};
