#pragma once

#include "core/archive.h"

// The bytes of something that stands alone, whatever file it is part of: they can be skipped, compared, or read years
// later. Texts of ids begin anew, an object is written where it stands, and files are left out.
class CSystemArchiveEncapsuledChunk : public CClassicArchive {
public:
    using CClassicArchive::CClassicArchive;

    void DoNodPtr(CMwNod** nod, u32 expectedClass) override;

    // Within another archive: a word 0, the size, then the bytes that the content reads or writes.
    template <class F> static void Do(CClassicArchive& outer, F content)
    {
        CClassicBufferMemory bytes;
        if (!outer.IsWriting) ReadFrame(outer, bytes);
        CSystemArchiveEncapsuledChunk inner(bytes, outer.IsWriting ? Writes : Reads, outer.Letter);
        inner.Budget = outer.Budget;
        content(inner);
        if (outer.IsWriting) WriteFrame(outer, bytes);
        outer.HasWriteFailed |= inner.HasWriteFailed;
        outer.IsIncomplete |= inner.IsIncomplete;
    }

private:
    static void ReadFrame(CClassicArchive& outer, CClassicBufferMemory& bytes);
    static void WriteFrame(CClassicArchive& outer, CClassicBufferMemory& bytes);
    void WriteNod(CMwNod* nod);
    CMwNod* ReadNod(u32 expectedClass);

    std::vector<const CMwNod*> m_Open;     // those whose chunks are being written, outermost first
    std::vector<CMwNodRef<CMwNod>> m_Read; // held until whoever asked for them has them
    u32 m_Depth = 0, m_Count = 0;
};
