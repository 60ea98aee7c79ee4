/*
 * Turns a file of the player's into a music or an avatar of the game. ChooseImportFile asks for
 * the source and settles the target, then ScrambleFile or ConvertToAvatar produces the new
 * content, and AddMusic or AddAvatar puts it on the game's list. Between writing and listing, the
 * target's loaded object is unlinked, so that the old content is not used again. Both imports are
 * coroutines, because they wait for the player's answers.
 */
#include "game/dialogs/editing/imports.h"

#include "core/crypted_stream.h"
#include "core/text/format.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/translated.h"
#include "game/files/game_fid.h"
#include "game/menus/dialog_answers.h"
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
    std::vector<std::string_view> Endings;
    s32 Folder;
    // Takes the place of the source's last extension, because the target is in the game's own
    // format: Song.ogg becomes Song.mux.
    std::u16string_view Extension;
};
const SImport kMusic = { u"Import music file", { ".ogg" }, kMusicsFolder, u".mux" };
const SImport kImage = { u"Import image file", { ".dds", ".tga", ".png", ".jpg" }, kAvatarsFolder, u".dds" };

CGameFid::List ListSources(const SImport& import)
{
    UserFolders().Refresh(SSystemStdFolders::kRoots, true); // the player may just have put the file there
    CGameFid::List files = CGameFid::ListFids(SSystemStdFolders::kRoots, 0xFFFFFFFF);
    // Folders are kept whatever their names, so that files deeper down can be reached.
    std::erase_if(files, [&](const auto& file) {
        return !file->IsFolder() && std::ranges::none_of(import.Endings, [&](std::string_view ending) {
            return StringIntEndsWithNoCase(file->Name, ending);
        });
    });
    return files;
}

struct SChosenFile {
    CFastStringInt Source;
    CMwNodRef<CSystemFid> Target; // in the user's folder; the player has agreed to replace a file that exists there
};
// Lets the player pick a source and returns it with its target, or nothing. `import` stays a
// reference across the waits, so it must outlive the routine; kMusic and kImage do.
CMwRoutineOf<std::optional<SChosenFile>> ChooseImportFile(CMwNodRef<CGameDialogs> dialogs, const SImport& import)
{
    constexpr auto kOfUser = SSystemStdFolders::kOfUser;
    const CSystemFids* const root = UserFolders().GetFolder(kOfUser, SSystemStdFolders::kRoots);
    CSystemFids* const folder = UserFolders().GetFolder(kOfUser, import.Folder);
    if (!root || !folder) co_return std::nullopt;
    const CFastStringInt rootPath = root->GetFullDirName();
    const auto answer =
        dialogs->DoDialogOpenFromList(ListSources(import), { .Message = Translated(import.Title) + u'\n' + rootPath });
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return std::nullopt;
    CFastStringInt name = dialogs->GetChosenName();
    // Built before the extension is cut off, because the source is opened by its full name. The
    // parts are joined without separators, so they must bring their own.
    const CFastStringInt source = rootPath + dialogs->GetChosenFolder() + name;
    // Just the last extension goes: My.Song.ogg gives My.Song and then My.Song.mux. The chosen
    // subfolder is not carried over to the target, so equal names from different folders share one
    // target, as do Me.png and Me.jpg.
    PathRemoveLastExtension(name);
    const CMwNodRef<CSystemFid> target = folder->GetOrCreateFidByPath(name + CFastStringInt(import.Extension));
    if (!target) co_return std::nullopt;
    if (!target->Exists()) co_return SChosenFile{ source, target };
    const bool isLocked = IsWriteProtected(*target);
    const CFastStringInt text = FormatArgs(
        Translated(isLocked
                       ? u"This data already exists as a game file :\n%1\nThis game file is read-only, and can not "
                         u"be replaced."
                       : u"This data already exists as a game file :\n%1\nDo you want to replace it ?"),
        { target->FileName });
    if (isLocked) co_await ShowMessage(dialogs, text);
    // `isLocked` is tested first, so a read-only target leads to the message alone and not to a
    // question.
    if (isLocked || !co_await AskConsent(dialogs, { .Message = text })) co_return std::nullopt;
    co_return SChosenFile{ source, target };
}

// Writes a scrambled copy of the music file `from`, because the format of the game's musics requires it. An older file
// at `to` stays until the new one is complete.
SResult ScrambleFile(const CFastStringInt& from, const CFastStringInt& to)
{
    // The pass phrase is no secret: every program that reads such files has to know it.
    constexpr std::string_view kPassPhrase = "Gusty,plum5k!";
    CSystemFile source(from, CSystemFile::Reads);
    if (!source.IsOpen()) return source.Close();
    if (SResult folder = CreateDirectoryRecursive(to); !folder) return folder;
    CSystemFile target(to, CSystemFile::Replaces);
    CClassicBufferCrypted scrambled(CClassicBufferCrypted::Scrambled);
    bool isDone = target.IsOpen() && scrambled.OpenContainerWrite(target, true, kPassPhrase);
    u8 bytes[4096];
    // A file of 10000 bytes is copied in pieces of 4096, 4096 and 1808. Reading nothing while
    // bytes are left, or writing less than was read, ends the loop as a failure. An empty source
    // skips the loop.
    for (u32 left = source.GetSize(); isDone && left != 0;) {
        const u32 size = source.Read(bytes, std::min<u32>(left, sizeof bytes));
        isDone = size != 0 && scrambled.Write(bytes, size) == size;
        left -= size;
    }
    // Close stands before `isDone` in the condition so that it also runs after a failed copy.
    isDone = scrambled.Close() && isDone;
    // Has to happen before the target is closed, or the incomplete copy would take the place of
    // the older file.
    if (!isDone) target.DiscardWrites();
    return target.Close();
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
    // Whatever is not .png is decoded as JPEG here, so a new ending in kImage needs a branch of
    // its own.
    return DecodeImage(StringIntEndsWithNoCase(path, ".png") ? EImageCodec::Png : EImageCodec::Jpeg, bytes);
}

// Rounds the size up to powers of two, and halves it until it is small enough for an avatar.
void FitSize(u32& width, u32& height)
{
    // Eight bytes per block of 4x4 pixels is the size of Bc1Dxt1, the format that ConvertToAvatar
    // writes.
    constexpr u64 kLargest = 200000, kBytesPerBlock = 8;
    width = std::bit_ceil(width);
    height = std::bit_ceil(height);
    // 1000x600 is first rounded to 1024x1024, which takes 256 * 256 * 8 = 524288 bytes; one
    // halving to 512x512 takes 131072 and fits. The sides are rounded separately, so the
    // proportions can change. The product is formed in 64 bits, so that large sizes do not wrap
    // around.
    while (u64((width + 3) / 4) * ((height + 3) / 4) * kBytesPerBlock > kLargest) {
        // The lower limit of 1 keeps a long, narrow picture from reaching a side of 0.
        width = std::max(width / 2, 1u);
        height = std::max(height / 2, 1u);
    }
}

CMwNodRef<CPlugFileDds> ConvertToAvatar(const CFastStringInt& path)
{
    const CMwNodRef<CPlugFileImg> image = LoadImage(path), plain = new CPlugFileDds;
    if (!image || image->Layout().Shape != SPlugImgLayout::Plane || image->Layout().Depth != 1) return {};
    // Scaling works on plain pixels, so the source is unpacked first, whatever its format.
    if (!DecodeToBgra(*image, *plain) || plain->Pixels().empty()) return {};
    // The order of the rows is carried over as well; with the wrong one the picture would stand on
    // its head.
    plain->IsTopFirst = image->IsTopFirst;
    u32 width = plain->Layout().Width, height = plain->Layout().Height;
    FitSize(width, height);
    ScaleImage(*plain, width, height);
    const CMwNodRef<CPlugFileDds> avatar = new CPlugFileDds;
    const bool isDone = CompressToBlocks(*plain, EPlugImgFormat::Bc1Dxt1, *avatar);
    return isDone ? avatar : nullptr;
}

} // namespace

CMwRoutineOf<std::optional<u32>> ImportMusicFile(CGameCtnApp& app)
{
    const std::optional<SChosenFile> file = co_await ChooseImportFile(app.BasicDialogs, kMusic);
    if (!file) co_return std::nullopt;
    CFastStringInt error;
    const SResult written = ScrambleFile(file->Source, file->Target->GetFullFileName());
    if (written) file->Target->UnlinkNod(); // so that the next load reads the new content
    // A file that could not be written is not listed. SucceedsIfListed lets the import succeed
    // when it replaces a music that is on the list already.
    if (!written || !AddMusic(app, { .File = *file->Target, .SucceedsIfListed = true }, &error)) {
        co_await ShowMessage(app.BasicDialogs, Translated(u"Failed to convert music", written.Why));
        co_return std::nullopt;
    }
    const auto& musics = app.MusicFids.Get();
    const auto found =
        std::ranges::find_if(musics, [&](const auto& each) { return each->GetFid() == file->Target.Get(); });
    co_return found != musics.end() ? std::optional(u32(found - musics.begin())) : std::nullopt;
}

// Makes an avatar of the chosen file. Returns what went wrong, or an empty text.
static CFastStringInt MakeAvatar(CGameCtnApp& app, const SChosenFile& file, CFastStringInt* name)
{
    // Converting comes before saving, so an unusable picture leaves an existing target as it was.
    const CMwNodRef<CPlugFileDds> avatar = ConvertToAvatar(file.Source);
    if (!avatar) return Translated(u"|Import avatar|Invalid image file");
    const SResult saved = avatar->SaveToFid(*file.Target);
    if (!saved) return Translated(u"Could not save the image!", saved.Why);
    file.Target->UnlinkNod();
    CFastStringInt error;
    CSystemPackDesc* desc = nullptr;
    // `name` is set only after this last step, and ImportAvatarFile takes a filled name as the
    // sign of success.
    if (!AddAvatar(app, { .File = *file.Target, .SucceedsIfListed = true }, &error, &desc)) return error;
    *name = desc->Name;
    return {};
}

CMwRoutineOf<std::optional<CFastStringInt>> ImportAvatarFile(CGameCtnApp& app)
{
    const std::optional<SChosenFile> file = co_await ChooseImportFile(app.BasicDialogs, kImage);
    if (!file) co_return std::nullopt;
    CFastStringInt name;
    const CFastStringInt error = MakeAvatar(app, *file, &name);
    if (!name.empty()) co_return name;
    co_await ShowMessage(app.BasicDialogs, error);
    co_return std::nullopt;
}
