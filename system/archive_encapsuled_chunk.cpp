/*
 * Archives objects inside a block of bytes that can be understood without the file around it. Do
 * fetches the whole block through ReadFrame before the content is read, but calls WriteFrame only
 * after the content is written, since the size precedes the bytes and is not known earlier.
 * Objects nest: DoNodPtr leads to WriteNod or ReadNod, whose call of Archive can come back to
 * DoNodPtr for each object held.
 */
#include "system/archive_encapsuled_chunk.h"

#include "core/class_registry.h"
#include "core/known_version.h"
#include "core/log.h"
#include "system/stored_class.h"

#include <algorithm>

static constexpr u32 kNoClass = 0xFFFFFFFF;
// The most objects in an archive; an object that several others hold counts each time, because it is written anew.
static constexpr u32 kMaxCount = 1000000;

void CSystemArchiveEncapsuledChunk::ReadFrame(CClassicArchive& outer, CClassicBufferMemory& bytes)
{
    u32 unused = 0, size = 0;
    outer.DoNat32(&unused);
    outer.DoNat32(&size);
    bytes.Bytes = outer.ReadBlock(size);
}

void CSystemArchiveEncapsuledChunk::WriteFrame(CClassicArchive& outer, CClassicBufferMemory& bytes)
{
    u32 unused = 0, size = bytes.GetSize();
    outer.DoNat32(&unused);
    outer.DoNat32(&size);
    outer.DoData(bytes.Bytes.data(), size);
}

void CSystemArchiveEncapsuledChunk::DoNodPtr(CMwNod** nod, u32 expectedClass)
{
    if (IsWriting)
        WriteNod(*nod);
    else
        *nod = ReadNod(expectedClass);
}

void CSystemArchiveEncapsuledChunk::WriteNod(CMwNod* nod)
{
    u32 classId = nod ? GetStoredClassId(*nod) : kNoClass;
    // m_Open holds only the chain of objects around this one, so an object that two others share
    // is simply written twice, while one inside itself is refused. The refused object becomes a
    // null in the bytes.
    if (nod &&
        (std::ranges::find(m_Open, nod) != m_Open.end() || m_Open.size() >= kMaxObjectDepth || m_Count >= kMaxCount)) {
        if (!HasWriteFailed) Log("[Archive] An object holds itself, or too many others: not saved.");
        HasWriteFailed = true;
        classId = kNoClass;
    }
    DoNat32Hex(&classId);
    if (classId == kNoClass) return;
    ++m_Count;
    m_Open.push_back(nod);
    nod->Archive(*this);
    m_Open.pop_back();
}

CMwNod* CSystemArchiveEncapsuledChunk::ReadNod(u32 expectedClass)
{
    u32 classId = 0;
    DoNat32Hex(&classId);
    if (classId == kNoClass) return nullptr;
    if (m_Depth >= kMaxObjectDepth || ++m_Count > kMaxCount) ThrowCorrupted("Too many objects, or nested too deep");
    constexpr u32 kUsualSize = 0x200;
    TakeFromBudget(kUsualSize);
    const CMwNodRef<CMwNod> nod(CreateNodByClassId(classId));
    if (!nod) ThrowCorrupted("Object of a class that is not available", kNewerVersionCode);
    if (!nod->IsKindOf(expectedClass)) ThrowCorrupted("An object has the wrong class for its place");
    ++m_Depth;
    nod->Archive(*this);
    --m_Depth;
    if (HasStoppedInChunk)
        ThrowCorrupted("An object holds another one that a newer program has saved", kNewerVersionCode);
    // The local reference ends with this call, so without this entry the returned plain pointer
    // could point to a deleted object.
    m_Read.push_back(nod);
    return nod.Get();
}
