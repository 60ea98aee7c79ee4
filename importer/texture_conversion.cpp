/*
 * Turns the picture that an artist provides into the .dds texture for items, and checks such
 * pictures. The ending of the file name, in capitals or not, picks the path: a .dds file is read
 * whole and copied, while any other picture is loaded into a new image object, shrunk by whole mip
 * levels, compressed to blocks and saved. ConvertTextureToDds() returns the reason for a failure
 * as text, and some failures also warn the artist.
 */
#include "importer/texture_conversion.h"

#include "core/budgeted_buffer.h"
#include "core/class_registry.h"
#include "core/text/format.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "platform/mapped_file.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"
#include "system/fid.h"
#include "system/paths.h"

#include <bit>
#include <cstring>

// Makes a new object for a picture and does not take the one that may be loaded already, because ConvertTextureToDds()
// changes the picture.
static CMwNodRef<CPlugFileImg> MakeImage(CSystemFid& fid)
{
    const u32 classId = fid.GetContentClassId();
    const CMwNodRef<CMwNod> nod(classId == 0xFFFFFFFF ? nullptr : CreateNodByClassId(classId));
    // The local reference keeps the object alive until the returned one holds it. Null means that
    // no fitting object was made, so both callers test for it.
    return NodAs<CPlugFileImg>(nod.Get());
}

// Reads a picture, however much memory it needs. CFileBudget usually limits this, because a small file from a stranger
// must not fill the memory. But this file is the artist's own, and a picture with plain areas can need a hundred times
// the size of its file.
static bool ReadImage(CPlugFileImg& image, const CSystemFid& file, CClassicBuffer& content)
{
    CBudgetedBuffer bytes(content.ReadRest(), std::make_shared<CFileBudget>(CFileBudget::Unlimited()));
    if (image.ReadFromBuffer(bytes)) return true;
    // The buffer still holds the bytes of the file after a failed read. The length is tested
    // first, so memcmp() stays inside a very short file.
    if (bytes.Bytes.size() > 4 && std::memcmp(bytes.Bytes.data(), "\x89PNG", 4) == 0)
        Warn(HostPath(file.GetFullFileName()) + " is a PNG picture, whatever its name says: save it as Targa.");
    return false;
}

std::optional<std::vector<u8>> ReadCompleteFile(const CSystemFid& file)
{
    CHostMappedFile opened;
    if (!opened.Open(file.GetFullFileName())) return {};
    std::vector<u8> content(opened.GetBytes().begin(), opened.GetBytes().end());
    const bool isCutOff = StringIntEndsWithNoCase(file.FileName, ".dds") && CPlugFileDds::IsTruncated(content);
    // Asked after the copy is made, so that a change during the copying counts too. A file that is
    // both changed and cut off is reported as changed.
    if (!opened.HasChanged() && !isCutOff) return content;
    Warn(HostPath(file.GetFullFileName()) +
         (opened.HasChanged() ? " changed while it was read: try again." : " is cut off: save it again."));
    return {};
}

std::optional<SPlugImgLayout> CheckPicture(CSystemFid& file, CClassicBuffer& content)
{
    const CFastString path = HostPath(file.GetFullFileName());
    if (StringIntEndsWithNoCase(file.FileName, ".dds")) {
        const std::optional<SPlugImgLayout> layout = CPlugFileDds::ReadLayout(content);
        if (!layout)
            Warn("the picture has to be a .dds file of the kinds DXT1 to DXT5 or ATI2, without a \"DX10\" header: " +
                 path);
        return layout;
    }
    const CMwNodRef<CPlugFileImg> image = MakeImage(file);
    if (image && ReadImage(*image, file, content)) return image->Layout();
    Warn("no " + ToUtf8(PathGetLastExtension(file.FileName)) + " picture: " + path);
    return {};
}

SResult ConvertTextureToDds(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted)
{
    const auto fail = [&source](std::string_view why) { return SResult{ source.FileName + WidenLatin1(why) }; };
    if (StringIntEndsWithNoCase(source.FileName, ".dds")) {
        if (std::optional<std::vector<u8>> saved = ReadCompleteFile(source)) {
            CClassicBufferMemory content(std::move(*saved));
            // The result is unused on purpose: this call only warns the artist, and the bytes are
            // copied even if they are no picture.
            CheckPicture(source, content);
            const SResult written = target.WriteContent(content.Bytes);
            if (written) return written;
            WarnOfFailedWrite(target.GetFullFileName(), written);
        }
        return fail(" : Cannot be copied\r\n");
    }
    const CMwNodRef<CPlugFileImg> image = MakeImage(source);
    const auto content = source.OpenForReading();
    if (!image || !content || !ReadImage(*image, source, *content)) {
        NoteFault(ToUtf8(source.FileName) + " cannot be read: save it again as Targa.");
        return fail(" : Not an image that can be read\r\n");
    }
    const auto [width, height] = std::pair(image->Layout().Width, image->Layout().Height);
    // A side of 0 has no bit set and is refused here too.
    if (!std::has_single_bit(width) || !std::has_single_bit(height)) {
        WarnOfFault(ToUtf8(source.FileName) + " : its sides have to be powers of two, such as 512 x 256.");
        return fail(Format(" : Non power of 2 dimensions (%u,%u) : \r\n", width, height));
    }
    const u32 size = std::max(width, height);
    const bool isTooLarge = size > wanted.MaxSize;
    // The size is a power of two by now, so only a power of two can divide it: 16 divides 64, but
    // 24 does not. With kAnyTextureSize no picture is too large.
    if (isTooLarge && size % wanted.MaxSize != 0)
        return fail(Format(" : ImageSize (%u) is not a multiple of MaxSize(%u)\r\n", size, wanted.MaxSize));
    if (wanted.MovesBlueToAlpha) {
        if (wanted.Format != EPlugImgFormat::Bc3Dxt5) return fail(": Format must be BC3_DXT5 for swizzle\r\n");
        // Comes before BuildMips(), so that the smaller levels are made from the moved channels
        // too. Blue becomes 0 and alpha takes the old blue.
        image->Swizzle("RG0B");
    }
    image->BuildMips();
    // The trailing zeros of the quotient count the halvings: 64 / 16 = 4 has two, so a 64 x 16
    // picture loses two levels and starts at 16 x 4. The levels have to be built before.
    if (isTooLarge) image->DropLargestMips(u32(std::countr_zero(size / wanted.MaxSize)));

    CPlugFileDds texture;
    if (!CompressToBlocks(*image, wanted.Format, texture))
        return fail(" : The picture has too few colour channels for this texture\r\n");
    const SResult saved = texture.SaveToFid(target);
    if (saved) return saved;
    WarnOfFailedWrite(target.GetFullFileName(), saved);
    return { FormatArgs("Failed to open file for writing: %1", { target.FileName }) };
}
