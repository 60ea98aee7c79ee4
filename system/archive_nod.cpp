#include "system/archive_nod.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "core/scoped_value.h"
#include "system/engine.h"
#include "system/nod_link.h"
#include "system/paths.h"
#include "system/stored_class.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

constexpr u32 kNoNode = 0xFFFFFFFF;
// how much an object takes of the file's memory budget, in bytes, however small it is in the file
constexpr u32 kUsualObjectSize = 0x200;

// The objects that are being read or written, the innermost last. A null means that the next object is only linked, not
// held.
static thread_local std::vector<const CMwNod*> t_Open;

// The objects that each object holds, to find objects that hold themselves through others. t_Open is enough for this
// until an object is stored at a CMwNodLink. That object may hold the owner of the link, and the owner may later hold
// the object, too. So held objects are noted from then on.
using FHeldNods = std::unordered_map<const CMwNod*, std::vector<const CMwNod*>>;
static thread_local std::optional<FHeldNods> t_Held;

COpenNod::COpenNod(const CMwNod* nod)
{
    if (nod && !t_Open.empty() && !t_Open.back() && !t_Held) t_Held.emplace();
    t_Open.push_back(nod);
}

COpenNod::~COpenNod()
{
    t_Open.pop_back();
    if (t_Open.empty()) t_Held.reset();
}

static void NoteHeld(const CMwNod* nod)
{
    if (t_Held && !t_Open.empty() && t_Open.back()) (*t_Held)[t_Open.back()].push_back(nod);
}

// Returns true if `nod` is the innermost object of t_Open, or holds it directly or through others. `isOpen` may only be
// false if `archive` is not reading or writing `nod` now.
static bool IsHeldBy(const CMwNod* nod, bool isOpen, CClassicArchive& archive)
{
    // What each step of the search takes from the archive's budget, so that a damaged file cannot cause endless
    // searches.
    constexpr u64 kCost = 64;
    const auto looked = std::find(t_Open.rbegin(), t_Open.rend(), nullptr);
    if (!t_Held) return isOpen && std::find(t_Open.rbegin(), looked, nod) != looked;
    // only a CMwNodLink refers to `nod` here, and a link does not hold its object
    if (looked == t_Open.rbegin()) return false;
    std::vector<const CMwNod*> reached{ nod };
    std::unordered_set<const CMwNod*> known{ nod };
    bool isAnyOpen = false;
    for (size_t i = 0; i < reached.size(); ++i) {
        const auto open = std::find(t_Open.rbegin(), t_Open.rend(), reached[i]);
        if (open < looked) return true;
        isAnyOpen |= open != t_Open.rend();
        const auto held = t_Held->find(reached[i]);
        if (held == t_Held->end()) continue;
        if (!archive.IsWriting) archive.TakeFromBudget(kCost * held->second.size());
        for (const CMwNod* const each : held->second)
            if (known.insert(each).second) reached.push_back(each);
    }
    if (!isAnyOpen)
        // `nod` and all that it holds are complete, and will never hold an object that is still to come. So later
        // searches need not go through them.
        for (const CMwNod* const each : reached) t_Held->erase(each);
    return false;
}

void NoteHeldNodOrFail(CClassicArchive& archive, const CMwNod& nod)
{
    if (!IsHeldBy(&nod, true, archive)) return NoteHeld(&nod);
    if (!archive.IsWriting) archive.ThrowCorrupted("An object holds itself");
    Log("[Archive] An object holds itself: not saved.");
    archive.HasWriteFailed = true;
}

void DoNodLink(CClassicArchive& archive, CMwNodLinkBase& link)
{
    const COpenNod looking(nullptr);
    CMwNod* nod = link.Nod();
    archive.DoNodPtr(&nod, ClassIdOf<CMwNod>);
    if (!archive.IsWriting) link.SetNod(nod);
}

CSystemArchiveNod::CSystemArchiveNod(CClassicBuffer& buffer, EDirection direction, EChunkAudience chunkAudience)
    : CClassicArchive(buffer, direction, chunkAudience)
{
}

CSystemArchiveNod::~CSystemArchiveNod() = default;

void CSystemArchiveNod::ThrowUnreadable(std::string_view message) const
{
    Log(message);
    throw CClassicBufferException{ 2, FromUtf8(message) };
}

void CSystemArchiveNod::DoRoot(CMwNod& root)
{
    if (m_Nodes.empty()) m_Nodes.resize(1);
    m_Nodes[0].Nod = &root;
    m_NodeNumbers[&root] = 0;
    // t_Held knows objects by their addresses, which other objects may have had during another load
    const CScopedValue own(t_Held, std::nullopt);
    DoChunks(0);
}

void CSystemArchiveNod::DoChunks(u32 index)
{
    CMwNod& nod = *m_Nodes[index].Nod;
    const COpenNod open(&nod);
    m_Nodes[index].IsOpen = true;
    ++m_Depth;
    nod.Archive(*this);
    --m_Depth;
    m_Nodes[index].IsOpen = false;
    if (!IsWriting && m_LoadingFid) m_Dependencies.Collect(nod, *m_LoadingFid);
}

void CSystemArchiveNod::DoNodPtr(CMwNod** nod, u32 expectedClass)
{
    if (IsWriting)
        WriteNod(*nod);
    else
        *nod = ReadNod(ReadNodeNumber(), expectedClass);
}

void CSystemArchiveNod::DoUnusedHolderReference(CClassicArchive& archive)
{
    auto* const file = dynamic_cast<CSystemArchiveNod*>(&archive);
    if (!file) return;
    if (archive.IsWriting) return file->WriteNod(nullptr);
    const u32 index = file->ReadNodeNumber();
    if (index == kNoNode || !file->m_Nodes[index].IsOpen) file->ReadNod(index, ClassIdOf<CMwNod>);
}

// Writes the number of an object or file. Returns true if it is met for the first time and must be stored.
bool CSystemArchiveNod::WriteNodeNumber(CMwNod* nod, u32* index)
{
    *index = kNoNode;
    bool isNew = false;
    if (nod) {
        const auto [place, isInserted] = m_NodeNumbers.try_emplace(nod, u32(m_Nodes.size()));
        *index = place->second;
        isNew = isInserted;
        if (isNew) m_Nodes.push_back({ nod });
    }
    DoNat32(index);
    if (!isNew || (*index < kMaxNodeCount && m_Depth < kMaxObjectDepth)) return isNew;
    if (!HasWriteFailed) Log("[Archive] Too many objects for one file: not saved.");
    HasWriteFailed = true;
    return false;
}

void CSystemArchiveNod::WriteNod(CMwNod* nod)
{
    u32 index;
    if (!WriteNodeNumber(nod, &index)) {
        if (index == kNoNode) return;
        if (!IsHeldBy(nod, m_Nodes[index].IsOpen, *this)) return NoteHeld(nod);
        Log("[Archive] An object holds itself: not saved.");
        HasWriteFailed = true;
        return;
    }
    CSystemFid* const fid = nod->Fid;
    if (fid &&
        (!m_Embeds || fid->GetMaster().ResourceIndex != kNoResourceIndex || nod->IsKindOf(ClassIdOf<CPlugFile>))) {
        m_References.push_back({ &fid->GetMaster(), index, false });
        return;
    }
    u32 classId = GetStoredClassId(*nod);
    DoNat32Hex(&classId);
    DoChunks(index);
    NoteHeld(nod);
}

CMwNod* CSystemArchiveNod::ReadNod(u32 index, u32 expectedClass)
{
    if (index == kNoNode) return nullptr;
    if (!m_Nodes[index].Nod) {
        if (m_Depth >= kMaxObjectDepth) ThrowCorrupted("Objects nested too deep");
        if (!Budget->TakeObject())
            ThrowCorrupted("Too many objects, counting the copies of some", CClassicBufferException::kOverBudget);
        TakeFromBudget(kUsualObjectSize);
        u32 classId = 0;
        DoNat32Hex(&classId);
        CMwNod* const nod = CreateNodByClassId(classId);
        if (!nod) ThrowUnreadable("Object of a class that is not available");
        m_Nodes[index].Nod = m_Read.emplace_back(nod).Get();
        DoChunks(index);
        if (HasStoppedInChunk) ThrowUnreadable("An object holds another one that a newer program has saved");
    } else if (m_Nodes[index].IsFidItself || IsHeldBy(m_Nodes[index].Nod, m_Nodes[index].IsOpen, *this))
        ThrowCorrupted("An object holds itself, or a file stands in its place");
    CMwNod* const nod = m_Nodes[index].Nod;
    if (!nod->IsKindOf(expectedClass)) ThrowCorrupted("An object has the wrong class for its place");
    NoteHeld(nod);
    return nod;
}

u32 CSystemArchiveNod::ReadNodeNumber()
{
    u32 index = 0;
    DoNat32(&index);
    if (index == kNoNode) return index;
    if (index >= m_NodeCount) ThrowCorrupted("The number of an object is too large");
    if (index >= m_Nodes.size()) m_Nodes.resize(index + 1);
    return index;
}

void CSystemArchiveNod::DoFid(CMwNodRef<CSystemFid>* fid)
{
    if (IsWriting) {
        u32 index;
        CSystemFid* const master = *fid ? &(*fid)->GetMaster() : nullptr;
        if (!WriteNodeNumber(master, &index)) return;
        m_References.push_back({ master, index, true });
        return;
    }
    const u32 index = ReadNodeNumber();
    if (index == kNoNode) return fid->SetNod(nullptr);
    if (!m_Nodes[index].IsFidItself) ThrowCorrupted("An object stands where a file belongs");
    fid->SetNod(m_Nodes[index].Nod);
}

void CSystemArchiveNod::DoFids(CMwNodRef<CSystemFids>* folder)
{
    CSystemFids* const root = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    CFastStringInt path;
    if (IsWriting && root && *folder) (*folder)->GetDirNameRelativeTo(*root, &path);
    DoStringInt(&path);
    if (!IsWriting && !LeadsDown(path)) ThrowCorrupted("A path leads out of the data folder");
    if (!IsWriting) {
        *folder = root && !path.empty() ? &root->GetOrCreateFolderByPath(path) : nullptr;
        if (*folder && m_LoadingFid) *folder = &m_Dependencies.Redirect(**folder);
    } else if (!path.empty() && std::ranges::find(m_FolderReferences, path) == m_FolderReferences.end())
        m_FolderReferences.push_back(path);
}
