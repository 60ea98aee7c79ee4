#include "system/packs/sharing.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "platform/files.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/machine/known_folders.h"
#include "system/paths.h"

#include <algorithm>
#include <unordered_set>

static bool IsOneOf(u32 classId, std::initializer_list<u32> kinds)
{
    return std::ranges::any_of(kinds, [=](u32 kind) { return IsClassIdKindOf(classId, kind); });
}

constexpr std::u16string_view kPrivateFolders[] = { u"Config\\", u"Cache\\", u"Tmp\\" };

// Returns true for any "Tavok.ini", which has passwords, for symbolic links to the one that the program uses, and for
// hard links to files in the user's folder Config. Archives from the web may bring such links.
static bool IsAmongSettings(const CFastStringInt& path)
{
    const CFastStringInt settings = u"Tavok.ini";
    return EqualsNoCase(PathGetFileName(path), settings) ||
           LeadsIntoFolder(path, GetCurrentDirectoryFolder() + settings) ||
           HasHardLinkIn(path, CSystemEngine::s_Instance->GetUserFolder()->GetFullDirName() + u"Config\\");
}

// Files from the web can bring symbolic links with them. So a file that is itself a link out of `folder` is never
// shared. A whole folder that its owner keeps elsewhere may be shared.
static ESharing GetSharingOfPlace(const CSystemFid& file, const CFastStringInt& root, std::u16string_view folder,
                                  bool ignoresLinks)
{
    using enum ESharing;
    const auto isPrivate = [&](std::u16string_view each) { return EqualsNoCase(each, folder); };
    if (std::ranges::any_of(kPrivateFolders, isPrivate)) return Never;
    const CFastStringInt name = file.GetFullFileName();
    const auto leadsTo = [&](std::u16string_view each) { return LeadsIntoFolder(name, root + CFastStringInt(each)); };
    if (ignoresLinks || file.HasBytesElsewhere()) return ByName;
    if (IsAmongSettings(name)) return Never;
    if (leadsTo(folder)) return ByName;
    const bool isItselfLink = !LeadsIntoFolder(name, file.Folder->GetFullDirName());
    return isItselfLink || std::ranges::any_of(kPrivateFolders, leadsTo) ? Never : IfChosen;
}

static ESharing GetSharingOfKind(u32 kind)
{
    using enum ESharing;
    // The class ids of pictures, solids, sounds, and archives of these begin with kMedia.
    constexpr u32 kUnknown = 0xFFFFFFFF, kMedia = 0x09;
    if (IsOneOf(kind, { ClassIdOf<CGamePlayerProfile> })) return Never;
    const bool isText = IsOneOf(kind, { ClassIdOf<CPlugFileText> }) && !IsOneOf(kind, { ClassIdOf<CPlugFileGPU> });
    const bool isWork =
        IsOneOf(kind, { ClassIdOf<CGameCtnChallenge>, ClassIdOf<CGameCtnReplayRecord>, ClassIdOf<CGameCtnGhost>,
                        ClassIdOf<CGameCtnCampaign>, ClassIdOf<CPlugFileModel> }); // CPlugFileModel: artists' meshes
    return kind == kUnknown || isText || isWork ? IfChosen : kind >> 24 == kMedia ? ByName : WithItems;
}

static ESharing FindSharing(CSystemFid& file, bool ignoresLinks)
{
    using enum ESharing;
    CSystemFid& master = file.GetMaster();
    const CSystemEngine& engine = *CSystemEngine::s_Instance;
    CFastStringInt path;
    CSystemFids* root = engine.GetUserFolder();
    if (!master.GetRelativePath(*root, &path)) root = engine.GetDataFolder();
    if (!master.GetRelativePath(*root, &path)) return Never;
    const std::u16string_view folder = std::u16string_view(path).substr(0, path.find(u'\\') + 1);
    const auto isIn = [&](std::u16string_view each) { return EqualsNoCase(each, folder); };
    const ESharing ofFolder = isIn(u"Skins\\") || isIn(u"Media\\")                                       ? ByName
                              : isIn(u"Blocks\\") || isIn(u"WorkBlocks\\") || master.HasBytesElsewhere() ? WithItems
                                                                                                         : IfChosen;
    return std::min({ ofFolder, GetSharingOfPlace(master, root->GetFullDirName(), folder, ignoresLinks),
                      GetSharingOfKind(master.GetContentClassId()) });
}

ESharing GetSharing(CSystemFid& file) { return FindSharing(file, false); }
ESharing GetSharingIgnoringLinks(CSystemFid& file) { return FindSharing(file, true); }

bool IsPrivate(CSystemFid& file)
{
    const CFastStringInt path = file.GetFullFileName(),
                         root = CSystemEngine::s_Instance->GetUserFolder()->GetFullDirName();
    return IsAmongSettings(path) || GetSharingOfKind(file.GetContentClassId()) == ESharing::Never ||
           std::ranges::any_of(kPrivateFolders, [&](std::u16string_view each) {
               return LeadsIntoFolder(path, root + CFastStringInt(each));
           });
}

// Returns the link, a file or a folder, that leads a file out of its folder. Returns an empty path if there is none.
static CFastStringInt FindLinkTo(CSystemFid& file)
{
    const CSystemFid& master = file.GetMaster();
    if (master.HasBytesElsewhere()) return {};
    CFastStringInt path = master.GetFullFileName();
    for (const CSystemFids* folder = master.Folder; folder && folder->Parent; folder = folder->Parent) {
        CFastStringInt outer = folder->GetFullDirName();
        if (!LeadsIntoFolder(path, outer)) return path;
        path = std::move(outer);
    }
    return {};
}

bool IsSharedWithItem(CSystemFid& part, CSystemFid& item)
{
    const ESharing sharing = GetSharing(part);
    if (sharing != ESharing::IfChosen) return sharing >= ESharing::WithItems;
    const CFastStringInt link = FindLinkTo(part);
    return !link.empty() && link == FindLinkTo(item) && GetSharingIgnoringLinks(part) >= ESharing::WithItems;
}

CFastString ExplainLinkThatBlocksSharing(CSystemFid& file)
{
    const CFastStringInt link = FindLinkTo(file);
    if (link.empty() || GetSharing(file) >= GetSharingIgnoringLinks(file)) return {};
    return ". To share it, put the folder or file itself in the place of the link \"" + HostPath(link) + '"';
}

void LogUnsharedFile(CSystemFid& file, const CFastString& namedBy)
{
    static std::unordered_set<CFastString> s_Told;
    const CFastString line = "Not shared with other players, although " + namedBy + " uses it: \"" +
                             HostPath(file.GetFullFileName()) + '"' + ExplainLinkThatBlocksSharing(file);
    if (s_Told.insert(line).second) Log(line);
}
