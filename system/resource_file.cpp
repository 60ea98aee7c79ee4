// The sections of a resource file: header, references to other files, body.
#include "core/class_registry.h"
#include "core/log.h"
#include "system/archive_nod.h"

constexpr u16 kVersion = 6;

// One of two letters; true for the first.
static bool DoLetter(CClassicArchive& archive, bool isFirst, char first, char second)
{
    char letter = isFirst ? first : second;
    archive.DoData(&letter, 1);
    if (letter != first && letter != second) archive.ThrowCorrupted("Unknown letter in a file's header");
    return letter == first;
}

void CSystemArchiveNod::DoHeader()
{
    char magic[] = { 'K', 'V', 'Z' };
    DoData(magic, sizeof magic);
    if (std::string_view(magic, sizeof magic) != "KVZ") {
        const CFastStringInt* name = Buffer->GetFileName();
        Log("Wrong .Kvz format : " + (name ? ToUtf8(*name) : "<fid not fidfile>"));
        throw CClassicBufferException();
    }
    DoData(&m_Version, sizeof m_Version);
    if (m_Version < 3 || m_Version > kVersion) ThrowCorrupted("Resource file of an unknown version");
    IsText = DoLetter(*this, IsText, 'T', 'B');
    DoLetter(*this, false, 'C', 'U'); // once for the references; without a meaning now
    m_IsCompressed = DoLetter(*this, m_IsCompressed, 'C', 'U');
    Letter = m_Version >= 4 && DoLetter(*this, Letter == R, 'R', 'E') ? R : E;
    DoNat32Hex(&m_ClassId);
    if (m_Version >= 6) m_HeaderChunks.Archive(*this);
    DoNat32(&m_NodeCount);
    if (m_NodeCount > kMaxNodeCount) ThrowCorrupted("Too many objects");
}

void CSystemArchiveNod::DoReferences()
{
    u32 count = 0;
    DoNat32(&count);
    if (count != 0) ThrowCorrupted("References to other files");
}

// The body goes first, into memory: what stands before it in the file is known only then.
bool CSystemArchiveNod::WriteFile(CMwNod& root, u32 options)
{
    IsText = options & kSaveAsText;
    m_IsCompressed = options & kSaveCompressed;
    Letter = options & kSaveForReading ? R : E;
    CClassicBufferMemory body;
    CClassicBuffer* const file = std::exchange(Buffer, &body);
    DoRoot(root);
    Buffer = file;
    if (HasWriteFailed || !m_HeaderChunks.Build(root)) return false;

    m_Version = kVersion;
    m_ClassId = root.GetClassId();
    m_NodeCount = u32(m_Nodes.size());
    DoHeader();
    DoReferences();
    if (!m_IsCompressed)
        DoData(body.Bytes.data(), body.GetSize());
    else if (!WriteLzoBlock(*file, body.Bytes))
        return false;
    return !HasWriteFailed;
}

CMwNodRef<CMwNod> CSystemArchiveNod::ReadFile()
{
    DoHeader();
    CMwNodRef<CMwNod> root(CreateNodByClassId(m_ClassId));
    if (!root) ThrowCorrupted("Object of a class that is not available");
    DoReferences();
    CClassicBuffer* const file = Buffer;
    std::unique_ptr<CClassicBufferMemory> body;
    if (m_IsCompressed) {
        body = ReadLzoBlock(*file);
        if (!body) throw CClassicBufferException(); // it said why
        Buffer = body.get();
    }
    DoRoot(*root);
    Buffer = file;
    return root;
}

bool CSystemArchiveNod::SaveNodToBuffer(CClassicBuffer& buffer, CMwNod& nod, u32 options)
{
    return CSystemArchiveNod(buffer, Writes).WriteFile(nod, options);
}

CMwNodRef<CMwNod> CSystemArchiveNod::LoadNodFromBuffer(CClassicBuffer& buffer)
try {
    return CSystemArchiveNod(buffer, Reads).ReadFile();
} catch (const CClassicBufferException&) {
    return {};
}
