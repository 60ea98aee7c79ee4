/*
 * Reads skins from files and writes them back with new pictures. ReadSkin keeps the bytes of the
 * whole file and the names of its texture and icon. WriteSkin makes a new zip archive from the
 * encoded pictures and whatever else the former skin held. OnSkinReplaced must follow, so that
 * loaded content, checksums and the player's profile match the new file. A skin is either an
 * archive or a pack, and a pack is never opened here but placed whole into the new archive.
 */
#include "game/asset_editors/painter/skin_file.h"

#include "core/class_registry.h"
#include "core/text/encode.h"
#include "game/current_game.h"
#include "game/map/catalog/article.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/own_content.h"
#include "game/profile/profile.h"
#include "platform/text.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_gen.h"
#include "plug/file/file_tga.h"
#include "plug/skin/game_skin.h"
#include "plug/skin/skin_source.h"
#include "system/engine.h"
#include "system/fid.h"
#include "system/file_kinds.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"
#include "system/zip/zip_reader.h"
#include "system/zip/zip_writer.h"

#include <algorithm>

CFastStringInt GetSkinFolder(const CGameCtnArticle& article)
{
    // GetFileForSkin appends further parts directly, so the result has to end with a separator.
    return u"Skins\\" + PathCanonical(Widen(article.GameSkin->DirName), true);
}

CSystemFid* GetFileForSkin(const CGameCtnArticle& article, const CSystemPackDesc& sibling, CFastStringInt name)
{
    const CFastStringInt folder = GetSkinFolder(article);
    CFastStringInt below;
    // Keeps the subfolder of the sibling. If it lies in "Red\" below the skin folder, the name
    // "New" gives "Red\New.zip" there. A sibling from elsewhere puts the file directly into the
    // skin folder.
    if (!PathMakeRelative(PathGetFolder(sibling.Name), folder, &below)) below.clear();
    if (!StringIntEndsWithNoCase(name, ".zip")) name += u".zip";
    return CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(folder + below + name);
}

std::vector<u8> EncodeSkinPicture(const CPlugFileImg& picture, bool isDds)
{
    CMwNodRef<CPlugFileImg> file = new CPlugFileTga;
    SPlugImgLayout layout = picture.Layout();
    const auto begin = picture.Pixels().begin();
    // With a count of 1, ByteCount covers only the first mip level, and just these bytes are
    // copied. For 1024 x 1024 pixels of 4 bytes, these are 4,194,304 bytes.
    layout.MipCount = 1;
    file->SetPixels(layout, { begin, begin + std::ptrdiff_t(layout.ByteCount()) });
    file->IsTopFirst = picture.IsTopFirst;
    if (isDds) {
        const CMwNodRef<CPlugFileImg> compressed = new CPlugFileDds;
        // Compression takes the uncompressed picture with a full set of mips, built anew from the
        // first level. A TGA is written without them.
        file->BuildMips();
        // An empty result stands for failure, here and below. WriteSkin refuses pictures without
        // content.
        if (!CompressToBlocks(*file, EPlugImgFormat::Bc3Dxt5, *compressed)) return {};
        file = compressed;
    }
    CClassicBufferMemory buffer;
    return file->WriteToBuffer(buffer) ? std::move(buffer.Bytes) : std::vector<u8>();
}

bool IsPack(CSystemFid& file)
{
    const u32 classId = file.GetContentClassId();
    return classId != 0xFFFFFFFF && IsClassIdKindOf(classId, ClassIdOf<CPlugFilePack>);
}

static bool IsPicture(std::u16string_view path)
{
    // Judges by the name alone, whereas IsPack asks for the class of the file's content.
    const u32 classId = ClassIdFromFileName(path);
    return classId != 0xFFFFFFFF && IsClassIdKindOf(classId, ClassIdOf<CPlugFileImg>);
}

static std::optional<std::vector<u8>> ReadFile(const CSystemFid& file)
{
    const std::unique_ptr<CClassicBuffer> stream = file.OpenForReading();
    // Without a stream the vector is empty, and the next line returns nothing.
    std::vector<u8> content(stream ? stream->GetSize() : 0);
    if (!stream || !stream->ReadAll(content.data(), u32(content.size()))) return {};
    return content;
}

static std::shared_ptr<CZipReader> OpenArchive(const SSkinContent& skin)
{
    return CZipReader::Open(std::make_unique<CClassicBufferMemory>(skin.Bytes));
}

// Returns the name of a picture relative to the skin's own folder, or an empty text if there is none.
static CFastStringInt FindPictureName(CSystemPackDesc& skin, const CFastString& name)
{
    CSystemFid* const file = CPlugSkinSource(&skin).FindFile(name, ClassIdOf<CPlugFileImg>);
    CSystemFids* const folder = skin.GetContainerFolder().Folder;
    CFastStringInt path;
    // A picture found outside the skin's own folder has no path relative to it and counts as
    // missing.
    return file && folder && file->GetMaster().GetRelativePath(*folder, &path) ? path : u"";
}

std::optional<SSkinContent> ReadSkin(CSystemPackDesc& skin, const CFastString& texture)
{
    CSystemFid* const file = skin.GetFid();
    std::optional<std::vector<u8>> bytes = file ? ReadFile(*file) : std::nullopt;
    if (!bytes) return {};
    SSkinContent content = { std::move(*bytes), IsPack(*file), FindPictureName(skin, texture),
                             FindPictureName(skin, "Icon") };
    // A skin counts as readable only if both pictures were found and the file is a pack or opens
    // as an archive. Callers therefore never get content that WriteSkin could not build on for
    // lack of a name.
    const bool isWhole = !content.Texture.empty() && !content.Icon.empty() && (content.IsPack || OpenArchive(content));
    return isWhole ? std::optional(std::move(content)) : std::nullopt;
}

SResult WriteSkin(const SSkinContent& former, CSystemFid& target, std::span<const SSkinPicture> pictures)
{
    const SResult failure{ u"The skin is damaged or too large" };
    CZipWriter skin;
    for (const SSkinPicture& picture : pictures)
        if (picture.Content.empty() || !skin.AddFile(ToZipName(picture.Name), picture.Content)) return failure;
    if (former.IsPack) {
        // The former pack becomes a single entry beside the new pictures.
        if (!skin.AddFile("Model.Pack.Kvz", former.Bytes, false)) return failure;
    } else {
        const std::shared_ptr<CZipReader> archive = OpenArchive(former);
        if (!archive) return failure;
        // Compares paths without case and extensions, because a picture may change its format. A
        // new "Diffuse.tga" replaces "diffuse.dds", but "Diffuse.txt" stays, as it is no picture.
        // Without this, the archive would hold two pictures of the same name.
        const auto isReplaced = [&](const CFastStringInt& path) {
            const CFastStringInt name = PathStripAllExtensions(path);
            return IsPicture(path) && std::ranges::any_of(pictures, [&](const SSkinPicture& picture) {
                       return EqualsNoCase(PathStripAllExtensions(picture.Name), name);
                   });
        };
        for (const CZipReader::SEntry& entry : archive->GetEntries()) {
            if (isReplaced(entry.Path)) continue;
            const std::optional<std::vector<u8>> content = archive->Unpack(entry);
            // One entry that cannot be copied makes the whole save fail, so that no file of the
            // skin is lost silently.
            if (!content || !skin.AddFile(ToZipName(entry.Path), *content)) return failure;
        }
    }
    std::vector<u8> bytes;
    // `target` is first touched here. Any failure before this leaves the file as it was.
    return skin.Close(&bytes) ? target.WriteContent(bytes) : failure;
}

void OnSkinReplaced(CSystemFid& file)
{
    file.UnlinkNod(); // from now on, code that loads the file gets its new content
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    for (CSystemPackDesc* const skin : CSystemPackManager::s_Instance->CollectByFid(file)) {
        // The profile knows its skins by checksum, so the old one must be kept before
        // RecomputeChecksum replaces it.
        const SSha256 former = skin->Checksum;
        // The file object is the same as before, so the skin is first detached from it and then
        // attached anew.
        skin->SetFid(nullptr);
        skin->SetFid(&file);
        skin->RecomputeChecksum();
        if (!profile || !profile->VehiclesSettings) continue;
        // Vehicles that wore the former content now wear the new one. Without this, their checksum
        // would no longer match this skin.
        for (auto& vehicle : profile->VehiclesSettings->Vehicles)
            if (vehicle.Skin.Checksum == former) vehicle.Skin.Checksum = skin->Checksum;
    }
    // Called once after the loop, when the profile holds the new checksums of all affected skins.
    PublishLocalPlayer();
}
