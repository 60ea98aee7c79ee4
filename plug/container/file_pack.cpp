/*
 * Reads and writes packs, and keeps the list of the packs that they include. Reading fills local
 * objects first and changes the members only after the archive has been opened, so a refused file
 * leaves the pack as it was. Writing gathers all that follows the start in memory, because the
 * start has to state its checksum.
 */
#include "plug/container/file_pack.h"

#include "core/archive_fields.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugFilePack) = {
    .ClassId = 0x09019000,
    .Factory = MwNew<CPlugFilePack>,
};

namespace {

constexpr u32 kPackVersion = 5;
// The size of a record whose texts are all empty: 32 bytes for the checksum, 4 + 8 for flags and
// date, 8 texts of 4 bytes each, and 4 for the level. A new field in SHeader or SRecord changes
// this sum.
constexpr u32 kSmallestRecord = 80;

// The beginning of a pack file, in this version and in later ones.
struct SPackStart {
    std::array<u8, 8> Magic = { 'C', 'o', 'r', 'v', 'P', 'a', 'c', 'k' };
    u32 Version = kPackVersion;
    SSha256 Checksum = {};

    // Later versions pass here, so that ReadPackHeaderChecksum works for them too. OpenContainer
    // refuses them itself.
    bool Read(CClassicBuffer& file)
    {
        return file.Read(this, sizeof *this) == sizeof *this && Magic == SPackStart().Magic && Version >= kPackVersion;
    }
};
// 8 + 4 + 32 bytes without padding: the struct is read and written as raw bytes, so its layout is
// the file format.
static_assert(sizeof(SPackStart) == 44);

} // namespace

void CPlugFilePack::SHeader::Archive(CClassicArchive& archive)
{
    DoFields(archive, Flags, CreationDate, AuthorLogin, AuthorNickName, AuthorZone, AuthorExtraInfo, Comment, Url,
             UsageSubDir, TitleId);
}

void CPlugFilePack::SIncludedPacksHeaders::SRecord::Archive(CClassicArchive& archive)
{
    DoFields(archive, Checksum, Header, Level);
}

void CPlugFilePack::SIncludedPacksHeaders::AddPack(const CPlugFilePack& pack)
{
    std::vector<SRecord> added = pack.IncludedPacks.Records;
    // Each level rises by one, but the highest possible number stays, because it would become 0.
    for (SRecord& record : added) record.Level = std::max(record.Level, record.Level + 1);
    // If `pack` includes A at level 0 and B at level 1, the records to merge are `pack` at 0, A at
    // 1 and B at 2.
    added.insert(added.begin(), { pack.Checksum, pack.Header, 0 });
    Merge(added);
}

void CPlugFilePack::SIncludedPacksHeaders::Merge(std::span<const SRecord> records)
{
    // A pack that is known already keeps its first header and takes the lower level: known at 2
    // and found again at 0, it ends at 0.
    for (const SRecord& record : records) {
        const auto known = std::ranges::find(Records, record.Checksum, &SRecord::Checksum);
        if (known == Records.end())
            Records.push_back(record);
        else
            known->Level = std::min(known->Level, record.Level);
    }
}

bool CPlugFilePack::OpenContainer(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name)
{
    SPackStart start;
    SHeader header;
    SIncludedPacksHeaders included;
    if (!start.Read(*stream) || start.Version != kPackVersion) return false;
    try {
        CClassicArchive archive(*stream, CClassicArchive::Reads);
        header.Archive(archive);
        DoList(archive, included.Records, kSmallestRecord);
    } catch (const CClassicBufferException&) {
        return false;
    }
    if (!OpenArchive(std::move(stream), std::move(name))) return false;
    Checksum = start.Checksum;
    Header = std::move(header);
    IncludedPacks = std::move(included);
    return true;
}

bool CPlugFilePack::WriteContainer(CClassicBuffer& file, std::span<const u8> zip)
{
    CClassicBufferMemory rest;
    CClassicArchive archive(rest, CClassicArchive::Writes);
    Header.Archive(archive);
    DoList(archive, IncludedPacks.Records);
    if (archive.HasWriteFailed || !rest.WriteAll(zip.data(), u32(zip.size()))) return false;
    Checksum = ComputeSha256({ reinterpret_cast<const char*>(rest.Bytes.data()), rest.Bytes.size() });
    const SPackStart start = { .Checksum = Checksum };
    return file.WriteAll(&start, sizeof start) && file.WriteAll(rest.Bytes.data(), rest.GetSize());
}

bool ReadPackHeaderChecksum(CClassicBuffer& buffer, SSha256* computedFromContent, SSha256* stated)
{
    SPackStart start;
    // Reading the start has moved the buffer past the stated checksum, so the hash covers the same
    // bytes as `rest` in WriteContainer.
    if (!start.Read(buffer) || !Sha256OfStream(buffer, computedFromContent)) return false;
    *stated = start.Checksum;
    return true;
}
