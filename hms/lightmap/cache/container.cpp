/*
 * Writes and reads the zip archives that hold a finished light map: its images and one description
 * nod. A file name consists of a checksum of the description and a readable part made from the
 * key, so FindInCacheOrTitle can pick the files for a key by the end of their names, without
 * opening them. The writer gathers the entries in memory and notes any failure in one flag; the
 * target is not touched before Close has a complete archive. The extension of an entry's name
 * decides between JPEG and DDS, both in writing and in reading.
 */
#include "hms/lightmap/cache/container.h"

#include "core/text/format.h"
#include "platform/text.h"
#include "plug/file/file_dds.h"
#include "plug/file/image_codecs.h"
#include "system/archive_nod.h"
#include "system/crypto/digest.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/zip/zip_writer.h"

#include <algorithm>

namespace {

constexpr const char* kDescriptionName = "LightMapCache.Kvz";
constexpr u32 kJpegQuality = 95;

// Case matters here, unlike in FindEntry, so entry names need a lower-case ".jpg" to be handled as
// JPEG.
bool IsJpeg(std::string_view name) { return name.ends_with(".jpg"); }

CFastString NameOf(CMwId id) { return id == CMwId() ? "???" : id.GetText(true); }

// Returns the part of the file name that follows the checksum.
CFastStringInt EncodeName(const SHmsLightMapCacheKey& key)
{
    // The checksum takes two characters per byte, 64 for SHA-256. An empty one is put in and cut
    // off again, so that the rest is formed exactly as in the names from MakeFileName.
    return CSystemPackManager::MakeCacheFileName(CHmsLightMapContainer::MakeNameWithoutChecksum(key), {})
        .substr(2 * sizeof(SSha256));
}

std::vector<u8> EncodeDds(const CPlugFileImg& image)
{
    CPlugFileDds dds;
    dds.SetPixels(image.Layout(), image.Pixels());
    dds.IsTopFirst = image.IsTopFirst;
    CClassicBufferMemory buffer;
    return dds.WriteToBuffer(buffer) ? std::move(buffer.Bytes) : std::vector<u8>();
}

} // namespace

CFastStringInt CHmsLightMapContainer::MakeNameWithoutChecksum(const SHmsLightMapCacheKey& key)
{
    const char* const kind = !key.Bump ? "" : key.BumpMode == 1 ? ".BumpIntens" : ".Bump";
    // The id is padded to 16 hexadecimal digits: 0x1122334455 becomes "0000001122334455_".
    return FromUtf8(Format("%016lX_", key.ChallengeJointId) + NameOf(key.IdCollection) + "_" +
                    NameOf(key.IdDecoration) + kind + ".LightMap.zip");
}

// Returns the name of the file for a light map. The `Quality` in `description` has no influence on the name.
CFastStringInt CHmsLightMapContainer::MakeFileName(CHmsLightMapCache& description)
{
    // The quality is set to a fixed value while the bytes for the checksum are made, and put back
    // afterwards. Results that differ in nothing but quality thus share one file name.
    const EHmsLightMapQuality quality = std::exchange(description.Quality, EHmsLightMapQuality::Default);
    CClassicBufferMemory buffer;
    CSystemArchiveNod::SaveNodToBuffer(buffer, description);
    description.Quality = quality;
    const std::string_view bytes(reinterpret_cast<const char*>(buffer.Bytes.data()), buffer.Bytes.size());
    return CSystemPackManager::MakeCacheFileName(MakeNameWithoutChecksum(description.Key), ComputeSha256(bytes));
}

CFastStringInt CHmsLightMapContainer::MakeFileNameOfPart(std::u16string_view fileName, std::u16string_view part)
{
    std::vector<size_t> dots;
    for (size_t i = 0; i < fileName.size(); ++i)
        if (fileName[i] == u'.') dots.push_back(i);
    // "x.LightMap.zip" has two dots and gets the part at the first: "x.SH.LightMap.zip". With
    // three dots the second to last is the second one, as in "x.Bump.LightMap.zip"; with four dots
    // the second is taken as well. A name with fewer than two dots gets the part at its front.
    const size_t place = dots.size() == 4 ? dots[1] : dots.size() >= 2 ? dots[dots.size() - 2] : 0;
    CFastStringInt name(fileName);
    return name.insert(place, u"." + CFastStringInt(part));
}

CMwNodRef<CSystemFid> CHmsLightMapContainer::FindInCacheOrTitle(CSystemFids& folder, const SHmsLightMapCacheKey& key)
{
    const CFastStringInt name = EncodeName(key);
    CMwNodRef<CSystemFid> newest;
    u64 newestTime = 0;
    // Both places compete by time alone. If times are equal, the file found first stays, so
    // `folder` has precedence.
    for (CSystemFids* const place : { &folder, s_TitleLightMapFolder.Get() }) {
        if (!place) continue;
        place->Browse(false);
        for (const CMwNodRef<CSystemFid>& file : place->Leaves) {
            const std::u16string_view fileName = file->FileName;
            // The length is compared too, because a longer name could have the same ending. What
            // remains in front is as long as a checksum.
            if (fileName.size() != 2 * sizeof(SSha256) + name.size() || !fileName.ends_with(name)) continue;
            u64 time = 0;
            GetFileLastWriteTime(file->GetFullFileName(), &time);
            // The first match is taken whatever its time, so a file whose time could not be read
            // and stayed 0 can still be found.
            if (newest && time <= newestTime) continue;
            newest = file;
            newestTime = time;
        }
    }
    return newest;
}

std::shared_ptr<CHmsLightMapContainer> CHmsLightMapContainer::Open(const CSystemFid& file)
{
    std::unique_ptr<CClassicBuffer> stream = file.OpenForReading();
    const std::shared_ptr<CZipReader> archive = stream ? CZipReader::Open(std::move(stream)) : nullptr;
    if (!archive) return nullptr;
    const auto container = std::make_shared<CHmsLightMapContainer>();
    container->m_Archive = archive;
    return container;
}

const CZipReader::SEntry* CHmsLightMapContainer::FindEntry(std::string_view name) const
{
    const CFastStringInt path = FromUtf8(name);
    const auto& entries = m_Archive->GetEntries();
    const auto found =
        std::ranges::find_if(entries, [&](const CZipReader::SEntry& entry) { return EqualsNoCase(entry.Path, path); });
    // An empty entry counts as absent, for Has as well as for loading.
    return found != entries.end() && found->Size != 0 ? &*found : nullptr;
}

CMwNodRef<CMwNod> CHmsLightMapContainer::LoadNod() const
{
    const CZipReader::SEntry* const entry = FindEntry(kDescriptionName);
    const std::unique_ptr<CClassicBuffer> file = entry ? m_Archive->OpenEntry(*entry) : nullptr;
    return file ? CSystemArchiveNod::LoadNodFromBuffer(*file) : nullptr;
}

CMwNodRef<CPlugFileImg> CHmsLightMapContainer::LoadImage(std::string_view name) const
{
    const CZipReader::SEntry* const entry = FindEntry(name);
    const auto bytes = entry ? m_Archive->Unpack(*entry) : std::nullopt;
    if (!bytes) return nullptr;
    if (IsJpeg(name)) return DecodeImage(EImageCodec::Jpeg, *bytes);
    const CMwNodRef<CPlugFileDds> image = new CPlugFileDds;
    CClassicBufferMemory buffer(*bytes);
    return image->ReadFromBuffer(buffer) ? image.Get() : nullptr;
}

void CHmsLightMapContainerWriter::AddDescription(CMwNod& description)
{
    CClassicBufferMemory buffer;
    m_IsComplete &= CSystemArchiveNod::SaveNodToBuffer(buffer, description);
    m_Entries.push_back({ kDescriptionName, std::move(buffer.Bytes) });
}

void CHmsLightMapContainerWriter::AddImage(const CFastString& name, const CPlugFileImg* image)
{
    std::vector<u8> content;
    if (image && image->IsInSystemMemory())
        content = IsJpeg(name) ? EncodeImage(EImageCodec::Jpeg, *image, kJpegQuality) : EncodeDds(*image);
    // Empty content stands for each kind of failure: no image, pixels that are not in system
    // memory, or an encoder that gave nothing. The entry is still listed, but Close then refuses
    // to write.
    m_IsComplete &= !content.empty();
    m_Entries.push_back({ name, std::move(content) });
}

bool CHmsLightMapContainerWriter::Close(CSystemFid& target)
{
    CZipWriter zip;
    // After the first failure the remaining entries are skipped, since the archive will be
    // discarded.
    for (const SEntry& entry : m_Entries)
        m_IsComplete = m_IsComplete && zip.AddFile(entry.Name, entry.Content, !IsJpeg(entry.Name));
    std::vector<u8> archive;
    // The order matters: the target is written last, once the archive in memory is finished, so an
    // earlier failure leaves the old file as it was.
    if (!m_IsComplete || !zip.Close(&archive) || !target.WriteContent(archive)) return false;
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) packs->AddToCacheSize(target);
    return true;
}
