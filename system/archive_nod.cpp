#include "system/archive_nod.h"

#include "core/class_registry.h"
#include "core/log.h"

constexpr u32 kNoNode = 0xFFFFFFFF;
constexpr u32 kMaxDepth = 1000; // objects within objects; each takes its share of the stack

CSystemArchiveNod::CSystemArchiveNod(CClassicBuffer& buffer, EDirection direction, ELetter letter)
    : CClassicArchive(buffer, direction, letter), m_NodeCount(kMaxNodeCount)
{
}

CSystemArchiveNod::~CSystemArchiveNod() = default;

void CSystemArchiveNod::DoRoot(CMwNod& root)
{
    m_Nodes.resize(1);
    m_Nodes[0].Nod = &root;
    m_Places = { { &root, 0 } };
    DoChunks(0);
}

void CSystemArchiveNod::DoNodPtr(CMwNod** nod, u32 expectedClass)
{
    if (IsWriting)
        WriteNod(*nod);
    else
        *nod = ReadNod(expectedClass);
}

void CSystemArchiveNod::WriteNod(CMwNod* nod)
{
    u32 index = kNoNode;
    if (!nod) return DoNat32(&index);
    const auto [place, isNew] = m_Places.try_emplace(nod, u32(m_Nodes.size()));
    index = place->second;
    DoNat32(&index);
    if (!isNew) {
        if (m_Nodes[index].IsOpen) {
            Log("[Archive] An object holds itself: not saved.");
            HasWriteFailed = true;
        }
        return;
    }
    m_Nodes.push_back({ nod });
    if (index >= kMaxNodeCount || m_Depth >= kMaxDepth) {
        if (!HasWriteFailed) Log("[Archive] Too many objects for one file: not saved.");
        HasWriteFailed = true;
        return;
    }
    u32 classId = nod->GetClassId();
    DoNat32Hex(&classId);
    DoChunks(index);
}

CMwNod* CSystemArchiveNod::ReadNod(u32 expectedClass)
{
    u32 index = 0;
    DoNat32(&index);
    if (index == kNoNode) return nullptr;
    if (index >= m_NodeCount) ThrowCorrupted("Node beyond the file's table");
    if (index >= m_Nodes.size()) m_Nodes.resize(index + 1);
    if (!m_Nodes[index].Nod) {
        if (m_Depth >= kMaxDepth) ThrowCorrupted("Objects nested too deep");
        u32 classId = 0;
        DoNat32Hex(&classId);
        CMwNod* const nod = CreateNodByClassId(classId);
        if (!nod) ThrowCorrupted("Object of a class that is not available");
        m_Nodes[index].Nod = m_Read.emplace_back(nod).Get();
        DoChunks(index);
        if (IsOutOfStep) ThrowCorrupted("Object of a newer program within another one");
    } else if (m_Nodes[index].IsOpen)
        ThrowCorrupted("Object that holds itself");
    CMwNod* const nod = m_Nodes[index].Nod;
    if (!nod->IsKindOf(expectedClass)) ThrowCorrupted("Object of another class than its place takes");
    return nod;
}

void CSystemArchiveNod::DoChunks(u32 index)
{
    m_Nodes[index].IsOpen = true;
    ++m_Depth;
    m_Nodes[index].Nod->Archive(*this);
    --m_Depth;
    m_Nodes[index].IsOpen = false;
}
