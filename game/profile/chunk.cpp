/*
 * Keeps one part of a profile in step between its values, its serialized buffer, the profile's
 * file and the master server. Loading goes from Buffer to the values, and WriteBuffer goes back in
 * either the file or the online form. UpdateChecksum leaves the online form in Buffer, so
 * PrepareForFile has to run before the buffer goes into the file. MergeSavedChanges uses the data
 * last seen in the file as the common base for changes made by two programs.
 */
#include "game/profile/chunk.h"

#include "core/scoped_value.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "system/archive_encapsuled_chunk.h"
#include "system/crypto/digest.h"

// This class has no factory. LoadFromBuffer and MergeSavedChanges create a second object through
// the factory of the actual class, so a derived class needs one to use them.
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
    PackedUnansweredChecksums = 0;
}

static u32 GetChecksumPart(std::string_view checksum)
{
    u32 mark = 0;
    ParseNatural(checksum.substr(0, 4), &mark, 16);
    return mark;
}

// The low 16 bits hold the latest mark and the high 16 bits the one before. After A3F0, a mark of
// 1B2C gives A3F01B2C, and a third mark pushes A3F0 out. Repeating the latest upload changes
// nothing, so it does not push out the older mark.
void CGamePlayerProfileChunk::NoteUnansweredUpload()
{
    const u32 mark = GetChecksumPart(Checksum);
    if ((PackedUnansweredChecksums & 0xFFFF) != mark)
        PackedUnansweredChecksums = PackedUnansweredChecksums << 16 | mark;
}

bool CGamePlayerProfileChunk::HasUnansweredUpload(std::string_view checksum) const
{
    const u32 mark = GetChecksumPart(checksum);
    // Zero stands for an unused half, so a mark of zero must not match.
    return mark != 0 && (mark == (PackedUnansweredChecksums & 0xFFFF) || mark == PackedUnansweredChecksums >> 16);
}

bool CGamePlayerProfileChunk::ArchiveVersioned(CClassicArchive& archive, EProfileForm form, bool inOldForm)
{
    // Versions of the stored form, which all kinds of chunks share.
    constexpr u32 kOldest = 0, kFirstWithChunks = 2, kCurrent = 2;
    // When reading, the archive replaces these values. Data of version 3 is still accepted if it
    // says that a reader of version 2 is enough. Version 0 has no such second number.
    u32 version = inOldForm ? kOldest : kCurrent, neededReader = kCurrent;
    archive.DoNat32(&version);
    if (version > kOldest) archive.DoNat32(&neededReader);
    if (neededReader > kCurrent) return false;
    const CScopedValue scope(m_ArchivedForm, form);
    if (version < kFirstWithChunks) return ArchiveLegacy(archive);
    Archive(archive);
    return !archive.HasStoppedInChunk;
}

bool CGamePlayerProfileChunk::WriteBuffer(EProfileForm form)
{
    CClassicBufferMemory bytes;
    CSystemArchiveEncapsuledChunk archive(bytes, CClassicArchive::Writes);
    if (!ArchiveVersioned(archive, form) || archive.HasWriteFailed) return false;
    Buffer = std::move(bytes.Bytes);
    IsOnlineSave = form == EProfileForm::Online;
    return true;
}

bool CGamePlayerProfileChunk::ReadBuffer(const CGamePlayerProfileChunk& from, bool* holdsMoreThanRead)
{
    CClassicBufferMemory buffer(from.Buffer);
    CSystemArchiveEncapsuledChunk archive(buffer, CClassicArchive::Reads);
    try {
        // The form comes from `from`, because a newly made trial object does not know which form
        // the buffer has.
        if (!ArchiveVersioned(archive, from.GetBufferForm())) return false;
    } catch (const CClassicBufferException&) {
        return false;
    }
    *holdsMoreThanRead = archive.HoldsMoreThanRead;
    return true;
}

bool CGamePlayerProfileChunk::SaveToBuffer() { return WriteBuffer(GetBufferForm()); }

bool CGamePlayerProfileChunk::LoadFromBuffer(bool marksForDownloadOnFailure)
{
    // Another object reads the buffer first, so that damaged data does not spoil this one.
    const CMwNodRef<CMwNod> trial(GetClassInfo().Factory());
    bool holdsMoreThanRead = false;
    IsLoaded = static_cast<CGamePlayerProfileChunk&>(*trial).ReadBuffer(*this, &holdsMoreThanRead) &&
               ReadBuffer(*this, &holdsMoreThanRead);
    m_IsReadInPart = IsLoaded && holdsMoreThanRead;
    if (IsLoaded) return true;
    if (!marksForDownloadOnFailure) return false;
    // Has the chunk fetched again. A buffer in the online form is then dropped, and the chunk
    // counts as loaded with the values it has. Unreadable data in the file form stays in Buffer,
    // and the chunk stays unloaded.
    IsSynchronizedFromMS = false;
    if (!IsOnlineSave) return false;
    Buffer.clear();
    Checksum.clear();
    TimeStamp = 0;
    IsModified = IsOnlineSave = false;
    IsLoaded = true;
    return false;
}

void CGamePlayerProfileChunk::LoadIfNeeded()
{
    if (!IsLoaded) LoadFromBuffer(false);
}

// Merges three states: `former` is rebuilt from m_InFile, `saved` has the other program's changes,
// and this object has its own. If the file still equals m_InFile, nobody else has changed it and
// nothing happens.
void CGamePlayerProfileChunk::MergeSavedChanges(CGamePlayerProfileChunk& saved)
{
    if (saved.Buffer == m_InFile) return;
    const CMwNodRef<CMwNod> made(GetClassInfo().Factory());
    auto& former = static_cast<CGamePlayerProfileChunk&>(*made);
    former.Buffer = m_InFile;
    if (!m_InFile.empty()) former.LoadFromBuffer(false);
    saved.LoadIfNeeded();
    // Writes `saved` anew in this program's file form, so that its buffer can be compared with
    // others later.
    if (!saved.PrepareForFile()) return;
    if (m_IsReadInPart || !saved.IsLoaded || !Merge(saved, former)) {
        // No merge was possible. If this object's data differs from m_InFile, it has changes of
        // its own and will replace the file's data.
        if (!PrepareForFile() || Buffer != m_InFile) return;
        // Only the first replacement is noted, since after it m_InFile holds the other program's
        // data and no longer this object's.
        if (m_OwnDataReplacedInFile.empty()) m_OwnDataReplacedInFile = m_InFile;
        Buffer = saved.Buffer;
    }
    m_InFile = saved.Buffer;
}

bool CGamePlayerProfileChunk::UpdateChecksum()
{
    // A chunk that was not synchronized, loaded or read in full must not be uploaded, as it could
    // overwrite data on the master server that this object lacks.
    if (!IsSynchronizedFromMS || !IsLoaded || m_IsReadInPart) return false;
    if (!WriteBuffer(EProfileForm::Online)) return false;
    const SSha256 digest = ComputeSha256({ reinterpret_cast<const char*>(Buffer.data()), Buffer.size() });
    const CFastString old =
        std::exchange(Checksum, BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() }));
    // A change once found stays marked until SetFromMasterServer clears it, even if later calls
    // compute the same checksum. A chunk without a time stamp counts as changed, too.
    IsModified = IsModified || TimeStamp == 0 || !EqualsNoCase(Checksum, old);
    return IsModified;
}

bool CGamePlayerProfileChunk::PrepareForFile()
{
    // Data that was not understood, or only in part, goes back into the file byte for byte.
    if (!IsLoaded || (m_IsReadInPart && !IsOnlineSave)) return true;
    // If the master server's copy of the chunk holds more than this program knows, the file gets only a part of it.
    // This part is not uploaded over that copy: the copy is fetched again with the next synchronization.
    if (std::exchange(m_IsReadInPart, false)) IsSynchronizedFromMS = false;
    if (!WriteBuffer(EProfileForm::File)) return false;
    // The own values are still those that gave way to another program's data, so the file keeps
    // that data. Once they differ, they go into the file again.
    if (Buffer == m_OwnDataReplacedInFile)
        Buffer = m_InFile;
    else
        m_OwnDataReplacedInFile.clear();
    return true;
}
