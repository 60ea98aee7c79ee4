/*
 * Implements two lists of nodes with their members and saved chunks. CMwRefBuffer tests the nodes
 * that Add and SetAt receive with Accepts, and holds them with or without a reference, as
 * UseAddRefRelease says. CMwRefBufferSelect holds references and marks one entry as current by its
 * index m_Cur, which loading and RemoveAt bring back into range. In both, refused nodes and
 * indices outside the list are ignored without an error.
 */
#include "core/ref_buffer.h"

#include "core/archive.h"

#include <algorithm>

MW_CLASS_TABLE(CMwRefBuffer) = {
    .ClassId = 0x01026000,
    .Factory = MwNew<CMwRefBuffer>,
    .Members = {
        VALUE(u32, Count, .Access = kRead, GET(GetCount)),
        NODE(Nods, CMwNod, .Access = kReadWrite | kAdd | kRemove, ADD(Add), SUB(RemoveAt)),
        FIELD(UseAddRefRelease, SET(SetUseAddRefRelease)),
        FIELD(NodClassId),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& list, CClassicArchive& archive) {
            archive.DoNat32(&list.NodClassId);
            archive.DoBool(&list.UseAddRefRelease);
            u32 version = 10;
            archive.DoNat32(&version);
            archive.DoCount(&list.Nods, sizeof(u32));
            for (SMwRefBufferItem& item : list.Nods) {
                CMwNod* nod = item.Nod.Get();
                archive.DoNodPtr(&nod, ClassIdOf<CMwNod>);
                // A node that was just loaded is kept alive even without UseAddRefRelease, because perhaps nothing else
                // holds it yet.
                if (!archive.IsWriting) item = nod;
            }
        }},
        {0x001, kSaved, [](Self& list, CClassicArchive& archive) { list.Id.Archive(archive); }},
    },
};

void CMwRefBuffer::Add(CMwNod* nod)
{
    if (Accepts(nod)) Nods.emplace_back(nod, UseAddRefRelease);
}

void CMwRefBuffer::SetAt(CMwNod* nod, u32 index)
{
    if (Accepts(nod) && index < Nods.size()) Nods[index] = { nod, UseAddRefRelease };
}

void CMwRefBuffer::RemoveAt(u32 index)
{
    if (index < Nods.size()) Nods.erase(Nods.begin() + index);
}

// Skips empty items and nodes without an id. The first match wins, and null means there is none.
CMwNod* CMwRefBuffer::FindById(CMwId id) const
{
    const auto found = std::ranges::find_if(Nods, [&](const SMwRefBufferItem& item) {
        return item.Nod && item.Nod->GetIdPtr() && item.Nod->GetId() == id;
    });
    return found == Nods.end() ? nullptr : found->Nod.Get();
}

// Add and SetAt test a node only when it comes in; this applies Accepts again to the items already
// there.
bool CMwRefBuffer::RemoveMismatching()
{
    return std::erase_if(Nods, [&](const SMwRefBufferItem& item) { return !Accepts(item.Nod.Get()); }) != 0;
}

// Switching the references off must not destroy nodes: an item that holds the last reference, with
// a count of 1, keeps it. With a count of 2, the item lets go, and the other holder keeps the node
// alive.
void CMwRefBuffer::SetUseAddRefRelease(bool use)
{
    UseAddRefRelease = use;
    for (SMwRefBufferItem& item : Nods)
        if (use || !item.SameNodIfHeld || item.SameNodIfHeld->GetRefCount() > 1) item = { item.Nod.Get(), use };
}

MW_CLASS_TABLE(CMwRefBufferSelect) = {
    .ClassId = 0x010C1000,
    .Factory = MwNew<CMwRefBufferSelect>,
    .Members = {
        VALUE(CFastString, Crc, .Access = kRead, GET(GetCrc)),
        NODE(Nods, CMwNod, .Access = kReadWrite | kAdd | kRemove, ADD(Add), SUB(RemoveAt)),
        VALUE(CMwNod*, Cur, .Access = kRead, GET(GetCur)),
        METHOD(Select, "Id"),
        FIELD(Dirty),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& list, CClassicArchive& archive) {
            archive.DoNodList(&list.Nods);
            archive.DoNat32(&list.m_Cur);
            if (!archive.IsWriting && list.m_Cur >= list.Nods.size()) list.m_Cur = 0;
        }},
        {0x001, kSaved, [](Self& list, CClassicArchive& archive) { list.Id.Archive(archive); }},
    },
};

// Without a match, the current entry and Dirty stay as they are.
void CMwRefBufferSelect::Select(const CFastString& name)
{
    const auto found = std::ranges::find_if(Nods, [id = CMwId(name)](const CMwNodRef<CMwNod>& nod) {
        return nod && nod->GetIdPtr() && nod->GetId() == id;
    });
    if (found == Nods.end()) return;
    m_Cur = u32(found - Nods.begin());
    Dirty = true;
}

void CMwRefBufferSelect::Add(CMwNod* nod)
{
    if (nod && nod->IsKindOf(NodClassId)) Nods.emplace_back(nod);
}

void CMwRefBufferSelect::RemoveAt(u32 index)
{
    if (index >= Nods.size()) return;
    Nods.erase(Nods.begin() + index);
    // With m_Cur 2 in a list of three, removing an entry leaves two, so m_Cur becomes 1. The test
    // for 0 keeps it from wrapping when the list becomes empty.
    if (m_Cur != 0 && m_Cur >= Nods.size()) --m_Cur;
}
