/*
 * Loads containers through the OpenContainer of the derived class, and writes them in two stages.
 * After OpenForWriting, the Add methods only collect sources and entry paths. CloseWriting then
 * reads the sources, builds the whole zip archive in memory and lets WriteContainer put it into
 * the target file. m_Target also tells that writing is in progress: without it, nothing can be
 * added.
 */
#include "plug/container/file_fid_container.h"

#include "platform/text.h"
#include "system/file.h"
#include "system/paths.h"
#include "system/zip/zip_writer.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugFileFidContainer) = {
    .ClassId = 0x09035000,
};

bool CPlugFileFidContainer::LoadFromFid(CSystemFid& fid)
{
    std::unique_ptr<CClassicBuffer> stream = fid.OpenForReading();
    return stream && OpenContainer(std::move(stream), fid.GetMaster().FileName);
}

bool CPlugFileFidContainer::ReadFromBuffer(CClassicBuffer& buffer)
{
    // The container unpacks entries later, so it gets a memory stream of its own with what is left
    // in `buffer`. There is no file name to pass on.
    return OpenContainer(std::make_unique<CClassicBufferMemory>(buffer.ReadRest()), {});
}

SResult CPlugFileFidContainer::OpenForWriting(CSystemFid& target, CSystemFids* entryRoot)
{
    if (m_Target) return { u"Another file is being written" };
    if (SResult writable = target.CanWrite(); !writable) return writable;
    m_Target = &target;
    m_EntryRoot = entryRoot;
    return {};
}

static bool IsCompressedKind(std::u16string_view name)
{
    // Files in these formats are compressed already, so compressing them again would take time and
    // save little. AddEntry does not look at this list, but leaves the choice to its caller.
    constexpr std::string_view kEndings[] = { ".jpg", ".jpeg", ".png", ".webp", ".ogg",     ".mux",
                                              ".bik", ".avi",  ".zip", ".pak",  ".Pack.Kvz" };
    return std::ranges::any_of(kEndings,
                               [&](std::string_view ending) { return StringIntEndsWithNoCase(name, ending); });
}

bool CPlugFileFidContainer::AddFile(CSystemFid& source, std::u16string_view name)
{
    return source.Exists() && Add(source, name, !IsCompressedKind(name));
}

bool CPlugFileFidContainer::AddEntry(CSystemFid& fid, bool compress)
{
    CFastStringInt path;
    return m_EntryRoot && fid.GetRelativePath(*m_EntryRoot, &path) && Add(fid, path, compress);
}

bool CPlugFileFidContainer::Add(CSystemFid& source, std::u16string_view name, bool compress)
{
    // A name that ZipEntryPath refuses becomes an empty path, which the test below rejects.
    const CFastStringInt path = ZipEntryPath(name).value_or(u"");
    // The insertion comes last because it reserves the name: an entry that fails an earlier test
    // must not block a later one. Since names are case-folded, Skin.dds and skin.DDS cannot both
    // be added.
    if (!m_Target || path.empty() || m_NewEntries.size() == CZipReader::kMaxEntries ||
        !m_NewNames.insert(FoldCase(path)).second)
        return false;
    m_NewEntries.push_back({ &source, path, compress });
    return true;
}

bool CPlugFileFidContainer::MakeArchive(std::span<const SNewEntry> entries, std::vector<u8>* archive)
{
    CZipWriter zip;
    for (const auto& [source, path, isCompressed] : entries) {
        const std::unique_ptr<CClassicBuffer> file = source->OpenForReading();
        // The size is tested before memory is reserved for the content and before it is narrowed
        // to u32 for reading.
        if (!file || file->GetSize() > CZipReader::kMaxEntrySize) return false;
        std::vector<u8> content(file->GetSize());
        if (!file->ReadAll(content.data(), u32(content.size())) || !zip.AddFile(ToZipName(path), content, isCompressed))
            return false;
    }
    return zip.Close(archive);
}

SResult CPlugFileFidContainer::CloseWriting()
{
    const CMwNodRef<CSystemFid> target = std::move(m_Target);
    m_EntryRoot = nullptr;
    m_NewNames.clear();
    std::vector<u8> archive;
    // The exchange empties m_NewEntries whether or not the archive succeeds, and the list it
    // returns lives until MakeArchive is done.
    if (!target || !MakeArchive(std::exchange(m_NewEntries, {}), &archive))
        return { u"One of its files cannot be read, or is too large" };
    CSystemFile file(target->GetMaster().GetFullFileName(), CSystemFile::Replaces);
    if (!WriteContainer(file, archive)) file.DiscardWrites();
    if (SResult written = file.Close(); !written) return written;
    target->UnlinkNod(); // forgets the object with the old content, so that the next use loads the new one
    return {};
}
