#pragma once

#include "core/archive.h"

// An archive within another one, whose bytes do not depend on the file around them: they can be skipped, compared, or
// read years later. The inner archive lists the texts of ids anew, writes each object in full wherever it is named, and
// leaves out references to files.
class CSystemArchiveEncapsuledChunk : public CClassicArchive {
public:
    using CClassicArchive::CClassicArchive;

    void DoNodPtr(CMwNod** nod, u32 expectedClass) override;

    // Reads or writes a CSystemArchiveEncapsuledChunk within `outer`: a 32-bit 0, the size, then the bytes that
    // `content` reads or writes.
    template <class F> static void Do(CClassicArchive& outer, F content)
    {
        CClassicBufferMemory bytes;
        if (!outer.IsWriting) ReadFrame(outer, bytes);
        CSystemArchiveEncapsuledChunk inner(bytes, outer.IsWriting ? Writes : Reads, outer.ChunkAudience);
        inner.Budget = outer.Budget;
        content(inner);
        if (outer.IsWriting) WriteFrame(outer, bytes);
        outer.HasWriteFailed |= inner.HasWriteFailed;
        outer.HoldsMoreThanRead |= inner.HoldsMoreThanRead;
    }

private:
    static void ReadFrame(CClassicArchive& outer, CClassicBufferMemory& bytes);
    static void WriteFrame(CClassicArchive& outer, CClassicBufferMemory& bytes);
    void WriteNod(CMwNod* nod);
    CMwNod* ReadNod(u32 expectedClass);

    std::vector<const CMwNod*> m_Open;     // the objects whose chunks are being written, outermost first
    std::vector<CMwNodRef<CMwNod>> m_Read; // keeps objects alive until the caller holds them
    u32 m_Depth = 0, m_Count = 0;
};
