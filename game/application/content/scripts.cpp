/*
 * Turns the names of scripts into files, loads them, and turns files back into short names.
 * FindScriptFile does the lookup for LoadScriptFile and GetScriptRelativeName, while
 * ListScriptsOfContext goes the other way and filters the list of all script files by their
 * folder. Both ways take their folders from GetScriptSearchFolders, so a change there affects
 * lookup, naming and listing alike.
 */
#include "game/application/content/scripts.h"

#include "game/application/ctn_app.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/file/file_text_script.h"
#include "system/archive_nod.h"
#include "system/paths.h"

static constexpr const char* kScriptEnding = ".Script.txt";

SScriptFolders GetScriptSearchFolders(const CGameCtnApp& app, std::u16string_view context)
{
    const CFastStringInt folder = PathSanitize(context, kPathSeparators | kPathFolder);
    return { folder, folder + PathSanitize(app.GetTitleScriptFolder(), kPathSeparators | kPathFolder) };
}

CSystemFid* FindScriptFile(const CGameCtnApp& app, std::u16string_view context, std::u16string_view name)
{
    if (name.empty()) return nullptr;
    CFastStringInt path = PathSanitize(name, kPathSeparators);
    // The ending is optional in a name: "Race" becomes "Race.Script.txt", while "Race.script.TXT"
    // stays as it is, because the test ignores case.
    if (!StringIntEndsWithNoCase(path, kScriptEnding)) path += Widen(kScriptEnding);
    if (CSystemFid* const file = UserFolders().FindFid(SSystemStdFolders::kRoots, path)) return file;
    const SScriptFolders folders = GetScriptSearchFolders(app, context);
    // The empty text stands for "Scripts\" itself. The first hit wins, so a script there hides one
    // of the same name in the two deeper folders.
    for (const CFastStringInt& folder : { CFastStringInt(), folders.OfContext, folders.OfTitleInContext })
        if (CSystemFid* const file = UserFolders().FindFid(kScriptsFolder, folder + path)) return file;
    return nullptr;
}

CMwNodRef<CPlugFileTextScript> LoadScriptFile(const CGameCtnApp& app, std::u16string_view context,
                                              std::u16string_view name)
{
    CSystemFid* const file = FindScriptFile(app, context, name);
    return file ? LoadNodRefFromFid<CPlugFileTextScript>(*file) : nullptr;
}

static bool IsBelow(std::u16string_view path, std::u16string_view folder)
{
    // If `path` is shorter than `folder`, substr gives the whole path, which then differs from
    // `folder`.
    return EqualsNoCase(path.substr(0, folder.size()), folder);
}

std::optional<CFastStringInt> GetScriptRelativeName(const CGameCtnApp& app, std::u16string_view context,
                                                    std::u16string_view name, bool mustBeOfTitle)
{
    const CSystemFid* const file = FindScriptFile(app, context, name);
    if (!file) return {};
    CFastStringInt path;
    if (!UserFolders().GetFidRelativePath(*file, kScriptsFolder, &path)) path = name;
    if (StringIntEndsWithNoCase(path, kScriptEnding)) path.resize(path.size() - std::string_view(kScriptEnding).size());
    const SScriptFolders folders = GetScriptSearchFolders(app, context);
    if (mustBeOfTitle && !IsBelow(path, folders.OfTitleInContext)) return {};
    // With "Modes\" as the folder of the context, "Modes\Cup\Race" becomes "Cup\Race", while
    // "Libs\Race" is returned whole.
    return IsBelow(path, folders.OfContext) ? path.substr(folders.OfContext.size()) : path;
}

std::vector<CMwNodRef<CPlugFileTextScript>> ListScriptsOfContext(const CGameCtnApp& app, std::u16string_view context)
{
    const SScriptFolders folders = GetScriptSearchFolders(app, context);
    if (CSystemFids* const ofUser = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kScriptsFolder))
        ofUser->GetOrCreateFolderByPath(folders.OfContext).CreateOnDisk();
    std::vector<CMwNodRef<CPlugFileTextScript>> scripts;
    for (CSystemFid* const file : UserFolders().ListFids(kScriptsFolder, ClassIdOf<CPlugFileTextScript>)) {
        CFastStringInt path;
        if (!UserFolders().GetFidRelativePath(*file, kScriptsFolder, &path)) continue;
        const CFastStringInt folder = PathGetFolder(path);
        // Compares whole folders instead of beginnings, which is what keeps out scripts that lie
        // deeper.
        if (!EqualsNoCase(folder, folders.OfContext) && !EqualsNoCase(folder, folders.OfTitleInContext)) continue;
        if (const auto script = LoadNodRefFromFid<CPlugFileTextScript>(*file)) scripts.push_back(script);
    }
    return scripts;
}
