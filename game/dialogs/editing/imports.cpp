#include "game/dialogs/editing/imports.h"

#include "core/crypted_stream.h"
#include "core/log.h"
#include "core/text/format.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/maps/translated.h"
#include "game/menus/dialogs.h"
#include "game/user_folders.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_tga.h"
#include "plug/file/image_codecs.h"
#include "plug/file/image_scaling.h"
#include "system/file.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>
#include <bit>

namespace {

struct SImport {
    std::u16string_view Title;
    SImportDialogs::SFileKind Files;
    s32 Folder;
    std::u16string_view Extension;
};
constexpr SImport kMusic = { u"Import music file", { u"music files (*.ogg)", u"*.ogg" }, kMusicsFolder, u".mux" };
constexpr SImport kImage = {
    u"Import image file", { u"image files", u"*.dds;*.tga;*.png;*.jpg" }, kAvatarsFolder, u".dds"
};

void Tell(std::u16string_view title, const CFastStringInt& text)
{
    if (s_ImportDialogs.ShowMessage)
        s_ImportDialogs.ShowMessage(Translated(title), text);
    else
        Log(ToUtf8(title) + ": " + ToUtf8(text));
}

struct SChosenFile {
    CFastStringInt Source;
    CMwNodRef<CSystemFid> Target; // in the folder of the user; he agrees to lose what is there
};
std::optional<SChosenFile> ChooseImportFile(const SImport& import)
{
    CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, import.Folder);
    if (!s_ImportDialogs.OpenFile || !folder) return {};
    const auto source = s_ImportDialogs.OpenFile(Translated(import.Title), import.Files);
    if (!source) return {};
    CFastStringInt name = PathGetFileName(*source);
    PathRemoveLastExtension(name);
    CSystemFid* const target = folder->GetOrCreateFidByPath(name + CFastStringInt(import.Extension));
    if (!target) return {};
    if (!target->Exists()) return SChosenFile{ *source, target };
    const bool isLocked = IsWriteProtected(*target);
    const CFastStringInt text = FormatArgs(
        Translated(isLocked
                       ? u"This data already exists as a game file :\n%1\nThis game file is read-only, and can not "
                         u"be replaced."
                       : u"This data already exists as a game file :\n%1\nDo you want to replace it ?"),
        { target->FileName });
    if (isLocked) return Tell(import.Title, text), std::nullopt;
    if (!s_ImportDialogs.AskYesNo || !s_ImportDialogs.AskYesNo(Translated(import.Title), text)) return {};
    return SChosenFile{ *source, target };
}

// A music of the game is scrambled as the format wants it. The old file stays until the new one is complete.
bool ScrambleFile(const CFastStringInt& from, const CFastStringInt& to)
{
    constexpr std::string_view kPassPhrase = "Gusty,plum5k!"; // known to all who read such files
    CSystemFile source(from, CSystemFile::Reads);
    if (!source.IsOpen() || CreateDirectoryRecursive(to) == ECreated::Failed) return false;
    CSystemFile target(to, CSystemFile::Replaces);
    CClassicBufferCrypted scrambled(CClassicBufferCrypted::Scrambled);
    bool isDone = target.IsOpen() && scrambled.OpenContainerWrite(target, true, kPassPhrase);
    u8 bytes[4096];
    for (u32 left = source.GetSize(); isDone && left != 0;) {
        const u32 size = source.Read(bytes, std::min<u32>(left, sizeof bytes));
        isDone = size != 0 && scrambled.Write(bytes, size) == size;
        left -= size;
    }
    isDone = scrambled.Close() && isDone;
    if (!isDone) target.GiveUp();
    return target.Close() && isDone;
}

// Pictures.

CMwNodRef<CPlugFileImg> LoadImage(const CFastStringInt& path)
{
    CSystemFile file(path, CSystemFile::Reads);
    const auto read = [&]<class T>(CMwNodRef<T> image) -> CMwNodRef<CPlugFileImg> {
        return file.IsOpen() && image->ReadFromBuffer(file) ? image.Get() : nullptr;
    };
    if (StringIntEndsWithNoCase(path, ".dds")) return read(CMwNodRef(new CPlugFileDds));
    if (StringIntEndsWithNoCase(path, ".tga")) return read(CMwNodRef(new CPlugFileTga));
    std::vector<u8> bytes(file.IsOpen() ? file.GetSize() : 0);
    if (bytes.empty() || file.Read(bytes.data(), u32(bytes.size())) != bytes.size()) return {};
    return DecodeImage(StringIntEndsWithNoCase(path, ".png") ? EImageCodec::Png : EImageCodec::Jpeg, bytes);
}

// Powers of two, as large as an avatar may be.
void FitSize(u32& width, u32& height)
{
    constexpr u64 kLargest = 200000, kBytesPerBlock = 8;
    width = std::bit_ceil(width);
    height = std::bit_ceil(height);
    while (u64((width + 3) / 4) * ((height + 3) / 4) * kBytesPerBlock > kLargest) {
        width = std::max(width / 2, 1u);
        height = std::max(height / 2, 1u);
    }
}

CMwNodRef<CPlugFileDds> ConvertToAvatar(const CFastStringInt& path)
{
    const CMwNodRef<CPlugFileImg> image = LoadImage(path), plain = new CPlugFileDds;
    if (!image || image->Layout().Shape != SPlugImgLayout::Plane || image->Layout().Depth != 1) return {};
    if (!DecodeToBgra(*image, *plain) || plain->Pixels().empty()) return {};
    plain->IsTopFirst = image->IsTopFirst;
    u32 width = plain->Layout().Width, height = plain->Layout().Height;
    FitSize(width, height);
    ScaleImage(*plain, width, height);
    const CMwNodRef<CPlugFileDds> avatar = new CPlugFileDds;
    const bool isDone = CompressToBlocks(*plain, EPlugImgFormat::Bc1Dxt1, *avatar);
    return isDone ? avatar : nullptr;
}

} // namespace

std::optional<u32> ImportMusicFile(CGameCtnApp& app)
{
    const std::optional<SChosenFile> file = ChooseImportFile(kMusic);
    if (!file) return {};
    CFastStringInt error;
    const bool isWritten = ScrambleFile(file->Source, file->Target->GetFullFileName());
    if (isWritten) file->Target->UnlinkNod(); // whoever has the former content loaded keeps it
    const bool isDone = isWritten && AddMusic(app, { .File = *file->Target, .IsAllowedTwice = true }, &error);
    if (!isDone) return Tell(u"Music conversion", Translated(u"Failed to convert music")), std::nullopt;
    const auto& musics = app.MusicFids.Get();
    const auto found =
        std::ranges::find_if(musics, [&](const auto& each) { return each->GetFid() == file->Target.Get(); });
    return found != musics.end() ? std::optional(u32(found - musics.begin())) : std::nullopt;
}

std::optional<CFastStringInt> ImportAvatarFile(CGameCtnApp& app)
{
    const std::optional<SChosenFile> file = ChooseImportFile(kImage);
    if (!file) return {};
    const auto tell = [&](const CFastStringInt& text) {
        app.BasicDialogs->DoMessage(text, u"OK");
        return std::nullopt;
    };
    const CMwNodRef<CPlugFileDds> avatar = ConvertToAvatar(file->Source);
    if (!avatar) return tell(Translated(u"|Import avatar|Invalid image file"));
    const CFastStringInt path = file->Target->GetFullFileName();
    CSystemFile target;
    const bool isWritten = CreateDirectoryRecursive(path) != ECreated::Failed &&
                           target.Open(path, CSystemFile::Replaces) && avatar->WriteToBuffer(target);
    if (!isWritten) target.GiveUp();
    if (!target.Close() || !isWritten) return tell(Translated(u"Could not save the image!"));
    file->Target->UnlinkNod();
    CFastStringInt error;
    CSystemPackDesc* desc = nullptr;
    if (AddAvatar(app, { .File = *file->Target, .IsAllowedTwice = true }, &error, &desc)) return desc->Name;
    return tell(error);
}
