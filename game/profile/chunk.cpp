#include "game/profile/chunk.h"

#include "core/text/encode.h"
#include "system/archive_encapsuled_chunk.h"
#include "system/crypto/digest.h"

MW_CLASS_TABLE(CGamePlayerProfileChunk) = {
    .ClassId = 0x0312B000,
    .Members = {
        FIELD(ChunkName, .Access = kRead),
        FIELD(GameName, .Access = kRead),
        FIELD(Checksum, .Access = kRead),
        FIELD(TimeStamp, .Access = kRead),
        FIELD(IsSynchronizedFromMS, .Access = kRead),
        FIELD(IsModified, .Access = kRead),
        FIELD(IsLoaded, .Access = kRead),
        FIELD(IsOnlineSave, .Access = kRead),
    },
};

MW_CLASS_TABLE(CGamePlayerProfileCompatibilityChunk) = {
    .ClassId = 0x03171000,
    .Factory = MwNew<CGamePlayerProfileCompatibilityChunk>,
    .Members = {
        FIELD(ClassId, .Access = kRead),
        FIELD(ChunkName, .Access = kRead),
        FIELD(GameName, .Access = kRead),
        FIELD(Checksum, .Access = kRead),
        FIELD(TimeStamp, .Access = kRead),
    },
};

bool IsSameGame(std::string_view a, std::string_view b)
{
    const auto plain = [](std::string_view name) { return name.empty() ? std::string_view(kNoTitleGameName) : name; };
    return EqualsNoCase(plain(a), plain(b));
}

bool CGamePlayerProfileChunk::IsFor(u32 classId, std::string_view chunkName, std::string_view gameName) const
{
    return GetClassId() == classId && ChunkName == chunkName && IsSameGame(GameName, gameName);
}

void CGamePlayerProfileChunk::SetFromMasterServer(const CFastString& checksum, u32 timeStamp)
{
    Checksum = checksum;
    TimeStamp = timeStamp;
    IsSynchronizedFromMS = IsLoaded = true;
    IsModified = false;
}

bool CGamePlayerProfileChunk::ArchiveVersioned(CClassicArchive& archive, EProfileForm form, bool inOldForm)
{
    constexpr u32 kOldest = 0, kFirstWithChunks = 2, kCurrent = 2; // of all kinds of chunks
    u32 version = inOldForm ? kOldest : kCurrent, neededReader = kCurrent;
    archive.DoNat32(&version);
    if (version > kOldest) archive.DoNat32(&neededReader);
    if (neededReader > kCurrent) return false;
    struct SFormScope {
        EProfileForm& Form;
        ~SFormScope() { Form = EProfileForm::File; }
    } scope{ m_Form };
    m_Form = form;
    if (version < kFirstWithChunks) return ArchiveLegacy(archive);
    Archive(archive);
    return !archive.IsOutOfStep;
}

std::vector<u8> CGamePlayerProfileChunk::Write(EProfileForm form, bool* isWhole)
{
    CClassicBufferMemory bytes;
    CSystemArchiveEncapsuledChunk archive(bytes, CClassicArchive::Writes);
    *isWhole = ArchiveVersioned(archive, form) && !archive.HasWriteFailed;
    return std::move(bytes.Bytes);
}

bool CGamePlayerProfileChunk::Read(std::vector<u8> bytes, EProfileForm form, bool* isIncomplete)
{
    CClassicBufferMemory buffer(std::move(bytes));
    CSystemArchiveEncapsuledChunk archive(buffer, CClassicArchive::Reads);
    try {
        if (!ArchiveVersioned(archive, form)) return false;
    } catch (const CClassicBufferException&) {
        return false;
    }
    *isIncomplete = archive.IsIncomplete;
    return true;
}

bool CGamePlayerProfileChunk::SaveToBuffer()
{
    bool isWhole = false;
    std::vector<u8> bytes = Write(IsOnlineSave ? EProfileForm::Online : EProfileForm::File, &isWhole);
    if (isWhole) Buffer = std::move(bytes);
    return isWhole;
}

bool CGamePlayerProfileChunk::LoadFromBuffer(bool resetOnFailure)
{
    bool isWhole = false, isIncomplete = false;
    const std::vector<u8> before = Write(EProfileForm::Copy, &isWhole);
    IsLoaded = Read(Buffer, IsOnlineSave ? EProfileForm::Online : EProfileForm::File, &isIncomplete);
    m_IsReadInPart = IsLoaded && isIncomplete;
    if (IsLoaded) return true;
    if (isWhole) Read(before, EProfileForm::Copy, &isIncomplete);
    if (!resetOnFailure) return false;
    IsSynchronizedFromMS = false;
    if (!IsOnlineSave) return false;
    Buffer.clear();
    Checksum.clear();
    TimeStamp = 0;
    IsModified = IsOnlineSave = false;
    IsLoaded = true;
    return false;
}

void CGamePlayerProfileChunk::Load()
{
    if (!IsLoaded) LoadFromBuffer(false);
}

bool CGamePlayerProfileChunk::UpdateChecksum()
{
    if (!IsSynchronizedFromMS || !IsLoaded || m_IsReadInPart) return false;
    IsOnlineSave = true;
    if (!SaveToBuffer()) return false;
    const SSha256 digest = ComputeSha256({ reinterpret_cast<const char*>(Buffer.data()), Buffer.size() });
    const CFastString old =
        std::exchange(Checksum, BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() }));
    IsModified = IsModified || TimeStamp == 0 || !EqualsNoCase(Checksum, old);
    return IsModified;
}

void CGamePlayerProfileChunk::PrepareForFile()
{
    if (!IsLoaded || m_IsReadInPart) return;
    IsOnlineSave = false;
    SaveToBuffer();
}
