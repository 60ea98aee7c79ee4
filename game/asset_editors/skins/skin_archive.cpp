/*
 * Recognises skin drafts and exports them as archives for players. An export opens the draft,
 * makes one SExport for each entry, and lets several threads unpack, convert and pack these
 * entries. After that, one thread puts the results together in the order of the draft, so the
 * outcome does not depend on which thread ends first. The target is written only when the whole
 * archive is ready in memory, so earlier failures leave an existing copy alone.
 */
#include "game/asset_editors/skins/skin_archive.h"

#include "core/class_registry.h"
#include "platform/parallel.h"
#include "platform/text.h"
#include "plug/container/file_zip.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_tga.h"
#include "plug/file/image_scaling.h"
#include "system/fids.h"
#include "system/file_kinds.h"
#include "system/paths.h"
#include "system/zip/zip_reader.h"
#include "system/zip/zip_writer.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <set>

// Goes by the file name alone. A file with other content still counts as a picture here, and
// Convert then copies it unchanged.
static bool IsSource(std::u16string_view path)
{
    return IsClassIdKindOf(ClassIdFromFileName(path), ClassIdOf<CPlugFileTga>);
}

bool IsSkinDraft(CSystemFid& skin)
{
    // Both are needed: the '#' marks a draft, and the content class makes sure that it can be
    // opened as a ZIP archive.
    return skin.FileName.starts_with(u'#') && IsClassIdKindOf(skin.GetContentClassId(), ClassIdOf<CPlugFileZip>);
}

static std::shared_ptr<CZipReader> OpenArchive(const CSystemFid& skin)
{
    std::unique_ptr<CClassicBuffer> file = skin.OpenForReading();
    return file ? CZipReader::Open(std::move(file)) : nullptr;
}

// Also returns false if the archive cannot be opened.
bool HasTgaPictures(CSystemFid& draft)
{
    const auto archive = OpenArchive(draft);
    return archive && std::ranges::any_of(archive->GetEntries(), IsSource, &CZipReader::SEntry::Path);
}

// Scales each byte, alpha included, by the shading, where 255 leaves it as it is. The loop runs
// over the bytes of the image, so the shading must have at least as many.
void MultiplyImage(CPlugFileImg& image, const CPlugFileImg& shading)
{
    std::vector<u8> pixels = image.Pixels();
    // Adding 127 rounds to the nearest value: 200 * 128 + 127 = 25727, and divided by 255 this is
    // 100.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = u8((pixels[i] * shading.Pixels()[i] + 127) / 255);
    image.SetPixels(image.Layout(), std::move(pixels));
}

namespace {

// A file that is copied from the draft to the exported skin. Several threads convert the files. `Picture` and `Texture`
// are created before these threads start, and destroyed after they have ended.
struct SExport {
    // Points into the archive's list of entries, so the archive must outlive the export.
    const CZipReader::SEntry& Entry;
    // Members are initialised in the order of their declaration: Picture depends on Path, and
    // Texture on Picture.
    CFastStringInt Path = Entry.Path;
    CMwNodRef<CPlugFileTga> Picture = IsSource(Path) ? new CPlugFileTga : nullptr;
    CMwNodRef<CPlugFileDds> Texture = Picture ? new CPlugFileDds : nullptr;
    // Stays empty if the entry could not be unpacked, which makes WriteArchive give up.
    std::optional<CZipWriter::SPacked> Result = {};
};

bool IsOfSameKind(const CPlugFileImg& image, const CPlugFileImg& shading)
{
    SPlugImgLayout largest = shading.Layout();
    // The shading may have smaller levels, but the image has none yet. Only the largest level is
    // compared, so this check must come before BuildMips.
    largest.MipCount = 1;
    return image.Layout().NbComp == 4 && image.Layout() == largest && shading.IsInSystemMemory();
}

bool MakeTexture(CPlugFileImg& image, CPlugFileDds& texture, const CPlugFileImg* shading)
{
    constexpr u32 kMaxSide = 2048;
    // Each side is cut to a power of two of at most 2048: 300 becomes 256, 200 becomes 128, and
    // 3000 becomes 2048.
    const u32 width = std::bit_floor(std::min(image.Layout().Width, kMaxSide));
    const u32 height = std::bit_floor(std::min(image.Layout().Height, kMaxSide));
    if (width != image.Layout().Width || height != image.Layout().Height) ScaleImage(image, width, height);
    // Comes after scaling, because the shading must match the final size, and before BuildMips, so
    // that the smaller levels are shaded too.
    if (shading && IsOfSameKind(image, *shading)) MultiplyImage(image, *shading);
    image.BuildMips();
    const bool hasAlpha = image.Layout().NbComp == 4;
    return CompressToBlocks(image, hasAlpha ? EPlugImgFormat::Bc3Dxt5 : EPlugImgFormat::Bc1Dxt1, texture);
}

// Returns the bytes to store. Files that are not pictures, and pictures that cannot be read or
// converted, come back unchanged. The path gets its new extension only after success, so name and
// content stay in agreement.
std::vector<u8> Convert(std::vector<u8> content, SExport& file, const CPlugFileImg* shading)
{
    if (!file.Picture) return content;
    CClassicBufferMemory in(std::move(content)), out;
    if (!file.Picture->ReadFromBuffer(in) || !MakeTexture(*file.Picture, *file.Texture, shading) ||
        !file.Texture->WriteToBuffer(out))
        return std::move(in.Bytes);
    file.Picture->SetLayoutAndDropPixels({}); // frees the pixels, because there may be many files
    file.Texture->SetLayoutAndDropPixels({});
    PathRemoveLastExtension(file.Path);
    file.Path += u".dds";
    return std::move(out.Bytes);
}

} // namespace

static SResult WriteArchive(std::span<const SExport> files, CSystemFid& target)
{
    const SResult failure{ u"The skin is damaged or too large" };
    CZipWriter zip;
    std::set<std::u16string> names;
    for (const SExport& file : files) {
        if (!file.Result) return failure;
        // "Body.tga" becomes "Body.dds", but the draft may already contain a file of this name. Only the one that comes
        // first in the draft is written.
        if (!names.insert(FoldCase(file.Path)).second) continue;
        if (!zip.AddPacked(ToZipName(file.Path), *file.Result)) return failure;
    }
    std::vector<u8> archive;
    return zip.Close(&archive) ? target.WriteContent(archive) : failure;
}

SMwNodResult<CSystemFid> ExportSkinAsDds(CSystemFid& draft, const CPlugFileImg* shading)
{
    // One message covers a file that is no draft, a draft without a folder and an archive that
    // does not open.
    const auto archive = IsSkinDraft(draft) && draft.Folder ? OpenArchive(draft) : nullptr;
    if (!archive) return SResult{ u"The skin is damaged" };
    std::vector<SExport> files;
    // The list is complete before the threads start, and each thread then changes only the element
    // with its own index, so the results need no lock.
    for (const CZipReader::SEntry& entry : archive->GetEntries()) files.push_back({ entry });
    std::mutex reading;
    ParallelFor(u32(files.size()), [&](u32 i) {
        std::optional<std::vector<u8>> content;
        {
            // The threads share one archive reader, so they take turns to unpack. The lock ends
            // before the slow conversion and packing, which can then run at the same time.
            const std::lock_guard lock(reading);
            content = archive->Unpack(files[i].Entry);
        }
        if (content) files[i].Result = CZipWriter::Pack(Convert(std::move(*content), files[i], shading));
    });

    // "#Red.zip" loses the '#' and its extension, and becomes "Red.zip" below.
    CFastStringInt name = draft.FileName.substr(1);
    PathRemoveLastExtension(name);
    CSystemFid* const target = draft.Folder->GetOrCreateFidByPath(name + u".zip");
    if (!target) return SResult{ u"No file can have this name" };
    if (SResult written = WriteArchive(files, *target); !written) return written;
    target->UnlinkNod(); // code that loads the file from now on gets the new content
    return target;
}
