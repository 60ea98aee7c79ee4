/*
 * Packs one folder of the user into a zip below Skins\Vehicles\CarCommon\, with meshes turned into
 * solids first. RunCarSkinCommand hands its two arguments to MakeCarSkin, which looks up the
 * folders, checks the names, gathers the entries in memory and writes the target last. What makes
 * the skin unusable is thrown as an SResult, mostly by Fail, and becomes the error message in
 * RunCarSkinCommand. What the artist can live with goes through Warn, and the packing goes on.
 */
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "importer/car_body.h"
#include "importer/command.h"
#include "importer/import_solid.h"
#include "importer/texture_conversion.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "platform/text.h"
#include "plug/geometry/solid.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/file_name_advice.h"
#include "system/packs/sharing.h"
#include "system/paths.h"
#include "system/zip/zip_writer.h"

#include <algorithm>
#include <set>

// The text is translated before the arguments are filled in, so it has to be the untranslated
// pattern with its %1. Callers rely on this not returning: they use a pointer or an optional right
// after the check.
template <class... T> [[noreturn]] static void Fail(std::u16string_view text, const T&... arguments)
{
    throw SResult{ FormatArgs(CClassicI18n::s_Instance.Translate(text), { arguments... }) };
}

// With `isTyped`, the name comes from the user: it gets a closing backslash, so "Src" becomes
// "Src\", and goes through ReadPath. Names from the code are used as they are and have to end in a
// backslash themselves.
static CSystemFids& FindUserFolder(const CFastStringInt& name, bool isTyped = false)
{
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    CSystemFids* const folder =
        user->GetFolderByPath(isTyped ? ReadPath(name + u'\\', { user->GetFullDirName() }) : name);
    // The error only repeats the name as given, so the warning before it tells where the folder
    // was sought.
    if (!folder) {
        Warn("Looked for it in " + HostPath(user->GetFullDirName()));
        Fail(u"Folder not found: \"%1\"", name);
    }
    return *folder;
}

static std::vector<u8> ReadWholeFile(const CSystemFid& fid)
{
    const CFastStringInt path = FromUtf8(HostPath(fid.GetFullFileName()));
    if (!fid.OpenForReading()) Fail(u"Failed to open \"%1\"", path);
    std::optional<std::vector<u8>> bytes = ReadCompleteFile(fid);
    if (!bytes) Fail(u"Failed to read \"%1\"", path);
    return std::move(*bytes);
}

// Saves the solid again instead of reading its file in "Temp": if another skin is packed at the same moment, its body
// may stand there under the same name.
static std::vector<u8> PackSolid(CPlugSolid& solid)
{
    CClassicBufferMemory file;
    if (!CSystemArchiveNod::SaveNodToBuffer(file, solid, kSaveCompressed | kSaveWithoutEditorData, solid.Fid->Folder))
        Fail(u"Failed to add \"%1\"", solid.Fid->FileName);
    return std::move(file.Bytes);
}

// Warns the artist if the game will not read a file or a part of it, or may not offer the skin because of the file.
static void CheckFile(CSystemFid& file, CClassicBuffer& content)
{
    constexpr const char* kPictures[] = { ".dds", ".tga", ".jpg", ".jpeg", ".png" };
    constexpr const char* kOthers[] = { ".kvz", ".txt", ".xml", ".wav", ".ogg" };
    const auto isOf = [&](const char* ending) { return StringIntEndsWithNoCase(file.FileName, ending); };
    if (std::ranges::any_of(kPictures, isOf)) {
        // Pictures on cars need mipmaps, so that they also look well from afar. The game may refuse a skin without
        // them.
        const std::optional<SPlugImgLayout> picture = CheckPicture(file, content);
        // An icon may lack mipmaps, whatever the case and ending of its name: "icon.tga" and
        // "Icon.dds" both pass. A picture without a layout from CheckPicture gets no warning here.
        if (picture && picture->MipCount == 1 && !EqualsNoCase(PathStripAllExtensions(file.FileName), u"Icon"))
            Warn(HostPath(file.GetFullFileName()) +
                 " has no mipmaps: the game may not offer the skin. Save it as .dds with mipmaps.");
    } else if (EqualsNoCase(file.FileName, u"Desc.xml"))
        CheckCarDescription(content);
    else if (std::ranges::none_of(kOthers, isOf))
        Warn(HostPath(file.GetFullFileName()) +
             " is packed, but the game does not read such files: pictures are .dds or .tga, meshes .3ds or .DAE.");
}

// Packs the files of a folder into one archive, meshes as solids. Returns a message for the user.
static CFastStringInt MakeCarSkin(const CFastStringInt& sourceFolder, const CFastStringInt& name)
{
    // If one of these folders is missing, the command ends before it has read or written a file.
    CSystemFids& source = FindUserFolder(sourceFolder, true);
    CSystemFids& temp = FindUserFolder(u"Temp\\");
    const CSystemFids& skins = FindUserFolder(u"Skins\\Vehicles\\CarCommon\\");
    CFastStringInt path = skins.GetFullDirName() + name;
    PathEnsureExtension(path, ".zip");
    const CFastStringInt hostPath = FromUtf8(HostPath(path));
    // Has to come before the target is opened: "..\..\x" would otherwise name Skins\x.zip, outside
    // the folder for skins.
    if (name.empty() || !IsValidFileNameText(name)) Fail(u"Unable to create zip \"%1\"", hostPath);

    // A folder that cannot be listed counts as empty, and so ends in "No file in" below.
    const SFolderListing listing = ListFolder(source.GetFullDirName()).value_or(SFolderListing());
    const SFileNameAdvice advice = GetFileNameAdvice(source.GetFullDirName(), listing);
    if (!advice.CaseDuplicateLines.empty()) throw SResult{ advice.CaseDuplicateLines[0] };
    for (const CFastStringInt& line : advice.UnnameableFileLines) Warn(line);
    for (const SFileEntry& folder : listing.Folders)
        Warn(HostPath(source.GetFullDirName() + folder.Name + u'\\') + " is left out: a skin has no folders.");
    CZipWriter zip;
    // Holds the names already in the zip: to find clashes in the loop, and the bodies of the car
    // after it.
    std::set<CFastString> entries;
    CImportRun run;
    for (const SFileEntry& listed : listing.Files) {
        CMwNodRef<CSystemFid> file = source.GetFidByPath(listed.Name);
        if (!file) continue;
        const CFastStringInt fullName = FromUtf8(HostPath(file->GetFullFileName()));
        const bool isMesh =
            StringIntEndsWithNoCase(file->FileName, ".3ds") || StringIntEndsWithNoCase(file->FileName, ".DAE");
        // Either folder will do. A link from "Src" to "Common/Sizes.txt" leaves the source, but
        // stays in the user folder, and is packed.
        const CSystemFids* const ownFolders[] = { &source, CSystemEngine::s_Instance->GetUserFolder() };
        const bool isOwn = std::ranges::any_of(ownFolders, [&](const CSystemFids* folder) {
            return LeadsIntoFolder(file->GetFullFileName(), folder->GetFullDirName());
        });
        // A mesh may come from a private file or from outside the artist's folders, because only its shape is packed.
        if (!isMesh && (!isOwn || IsPrivate(*file))) {
            Warn(ToUtf8(fullName) + " is left out, because it is private, or a link that leads out of your folder.");
            continue;
        }
        CClassicBufferMemory content;
        CMwNodRef<CPlugSolid> solid;
        if (isMesh) {
            const auto imported = ImportSolid(*file, temp, false, run, &solid);
            if (!imported) throw SResult{ imported.Why };
            // From here on `file` is the solid, so that the entry is named after it: "body.3ds" is
            // packed as "body.solid.kvz".
            file = imported;
            content.Bytes = PackSolid(*solid);
        } else {
            content.Bytes = ReadWholeFile(*file);
            CheckFile(*file, content);
            // The bytes of a finished solid are packed as they stand. It is loaded only to be
            // checked, and to stop the command if it cannot be loaded.
            if (StringIntEndsWithNoCase(file->FileName, ".solid.kvz")) {
                solid = LoadNodRefFromFid<CPlugSolid>(*file);
                if (!solid) Fail(u"Failed to add \"%1\": it is damaged", fullName);
            }
        }
        if (const SResult checked = solid ? CheckCarBody(*solid) : SResult(); !checked) throw checked;
        const CFastString entry = ToZipName(file->FileName);
        // Two files with different names can clash here: "body.3ds" and a finished
        // "body.solid.kvz" both give "body.solid.kvz".
        if (!entries.insert(entry).second) Fail(u"Failed to add \"%1\": the zip has a file of that name", fullName);
        if (!zip.AddFile(entry, content.Bytes)) Fail(u"Failed to add \"%1\"", fullName);
    }

    const auto hasBody = [&](std::string_view name) {
        return std::ranges::any_of(
            entries, [&](const CFastString& entry) { return EqualsNoCase(entry, CFastString(name) + ".solid.kvz"); });
    };
    if (!hasBody("MainBody") && (hasBody("MainBodyHigh") || hasBody("MainBodyVeryHigh")))
        Warn("There is no MainBody: at the lowest quality players see the game's own car.");
    // Stands after the loop, so that a folder whose files were all left out fails like an empty
    // one.
    if (entries.empty()) Fail(u"No file in \"%1\"", FromUtf8(HostPath(source.GetFullDirName())));

    std::vector<u8> archive;
    // Opened only when the entries are complete: a failure further up leaves the skin of that name
    // as it was.
    CSystemFile target(path, CSystemFile::Replaces);
    if (!zip.Close(&archive)) target.DiscardWrites();
    target.WriteAll(archive.data(), u32(archive.size()));
    if (const SResult written = target.Close(); !written) {
        WarnOfFailedWrite(path, written);
        Fail(u"Unable to create zip \"%1\"", hostPath);
    }
    return FormatArgs(CClassicI18n::s_Instance.Translate(u"\"%1\" created successfully"), { hostPath });
}

// Reads two arguments without counting them, the folder and then the name of the skin, so the
// caller has to ensure that both are there. The outcome is added after a failure, too.
void RunCarSkinCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    SResult made;
    try {
        result.SetText(MakeCarSkin(arguments[0], arguments[1]));
    } catch (const SResult& failure) {
        made = failure;
        result.Fail(FormatArgs("Error : %1", { failure.Why }));
    }
    result.AddOutcome(arguments[1], made.Why);
}
