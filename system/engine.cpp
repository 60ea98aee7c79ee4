/*
 * Maps paths on the disk and names such as ":user:" to trees of files and folders, and does some
 * housekeeping at each update. SetupFileSystem prepares the trees: it reads the settings, computes
 * the folders, creates the drives and then chooses the data folder. A lookup by path goes through
 * FindByPath, which lets ResolveDrivePath choose the drive and then searches that drive for the
 * rest of the path. If there is no drive for the user, the data folder takes its place.
 */
#include "system/engine.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/text/foreign_text.h"
#include "platform/text.h"
#include "system/async_io.h"
#include "system/corrupted_files.h"
#include "system/file_operations.h"
#include "system/machine/graphics_adapter.h"
#include "system/machine/known_folders.h"
#include "system/machine/memory_monitor.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CSystemEngine) = {
    .ClassId = 0x0B000000,
    .Members = {
        ACTION(SynchUpdate),
        FIELD(AnalyzerHasReadDuringPreviousFrame, .Access = kRead),
        FIELD(AnalyzerHasWrittenDuringPreviousFrame, .Access = kRead),
    },
};

// EDrive gives the index in this list, so the order here must be that of the enumeration.
constexpr const char* kDriveNames[] = { ":resource:", ":user:", ":data:", ":shared:", ":temp:" };

CSystemEngine::CSystemEngine() : CMwEngine(0x0B)
{
    s_Instance = this;
    DetectGraphicsAdapter();
    // The drive ":temp:" has no folder on the disk. It holds files of archives, and Fids that only give names to
    // objects: see AttachNodToFakeFid.
    m_Drives[Temp] = new CSystemFidsDrive(kDriveNames[Temp], u"<fake>");
}

CSystemEngine::~CSystemEngine()
{
    CSystemFids::ReleaseRemovedEntries();
    // The command is bound to this object, so it must not run once the object is gone. Shutdown
    // stops it as well, but an engine may be destroyed without that call.
    if (m_SynchCmd) m_SynchCmd->Stop();
    // If a later engine has taken over s_Instance, it stays registered.
    if (s_Instance == this) s_Instance = nullptr;
}

void CSystemEngine::OnRegistered()
{
    // Without a command buffer nothing is scheduled, and SynchUpdate runs only when it is called
    // directly.
    if (CMwCmdBufferCore::s_Instance) {
        m_SynchCmd = new CMwCmdFastCall(MwBind<&CSystemEngine::SynchUpdate>(*this));
        m_SynchCmd->SelectBuffer(kMomentHousekeeping);
        m_SynchCmd->Start();
    }
    m_MemoryMonitor = new CSystemMemoryMonitor;
    m_MemoryMonitor->Start();
    m_PackManager = new CSystemPackManager;
}

void CSystemEngine::Shutdown()
{
    m_PackManager = nullptr;
    if (m_SynchCmd) m_SynchCmd->Stop();
    m_MemoryMonitor = nullptr;
}

void CSystemEngine::SynchUpdate()
{
    PumpAsyncIOCompletions();
    CSystemFids::ReleaseRemovedEntries();
    // Reading and clearing the flags in one step makes each value cover just the time since the
    // last update.
    AnalyzerHasReadDuringPreviousFrame = std::exchange(CSystemFile::s_HasRead, false);
    AnalyzerHasWrittenDuringPreviousFrame = std::exchange(CSystemFile::s_HasWritten, false);
}

// Returns the path of a folder that the settings name by the text `folder`. This text may be a whole path. It may also
// begin with "~" for the user's home folder, with "{exe}" for the folder `application`, or with `name` for the folder
// `named`. Any other text is a path below `otherwise`.
static CFastStringInt ExpandFolder(CFastStringInt folder, std::u16string_view name, const CFastStringInt& named,
                                   const CFastStringInt& application, const CFastStringInt& otherwise)
{
    // The separators are made uniform first, because the prefixes below end with a backslash. The
    // one added at the end lets a bare "~" match as well.
    std::ranges::replace(folder, u'/', u'\\');
    if (!folder.ends_with(u'\\')) folder += u'\\';
    const auto takeOff = [&](std::u16string_view prefix) {
        const size_t at = folder.find(prefix);
        if (at != folder.npos) folder.erase(at, prefix.size());
        return at != folder.npos;
    };
    if (folder.starts_with(u"~\\")) folder.replace(0, 2, GetUserProfileFolder());
    // A colon or a leading backslash marks a whole path, such as "C:\Games\", which is put below
    // no other folder.
    const bool isWhole = folder.find(u':') != folder.npos || folder.starts_with(u'\\');
    // takeOff also removes the prefix from `folder`, so this must be done before `folder` is
    // appended below. For example, "{userdocs}/Game" has become "{userdocs}\Game\", and leaves
    // "Game\" to be put behind the documents folder.
    const CFastStringInt path = isWhole ? u"" : takeOff(name) ? named : takeOff(u"{exe}\\") ? application : otherwise;
    return PathSanitize(path + folder, kPathFolder | kPathSeparators | kPathDrive | kPathLong);
}

SSystemFolders ComputeUserFolders(const CSystemSettings& settings, std::string_view applicationName,
                                  std::u16string_view userDataMode)
{
    SSystemFolders folders;
    folders.Application = GetCurrentDirectoryFolder();
    folders.Resource = folders.Application + u"Resource\\";
    const CFastStringInt user = FromUtf8OrLatin1(settings.ReadIniString("UserDir", applicationName));
    // User and Shared stay empty, so CreateDrives makes no drives for them, and the user's files
    // go to the data folder.
    if (user.empty()) return folders;

    if (userDataMode.empty() || EqualsNoCase(userDataMode, u"userdocs")) {
        CFastStringInt common = FromUtf8OrLatin1(settings.ReadIniString("CommonDir"));
        if (common.empty()) common = u"{commondata}\\" + Widen(applicationName);
        folders.User =
            ExpandFolder(user, u"{userdocs}\\", GetDocumentsFolder(), folders.Application, GetUserProfileFolder());
        folders.Shared = ExpandFolder(common, u"{commondata}\\", GetCommonAppDataFolder(), folders.Application,
                                      GetCommonAppDataFolder());
    } else {
        // A mode other than "exe" is itself the path of the folder that is to hold the data.
        folders.User = EqualsNoCase(userDataMode, u"exe")
                           ? folders.Application
                           : PathSanitize(userDataMode, kPathFolder | kPathSeparators | kPathDrive | kPathLong);
        // Shared is derived before User gets its own ending; otherwise it would lie within the
        // user's folder. With "exe" and the application in "C:\Game\", the results are
        // "C:\Game\CommonData\" and "C:\Game\UserData\".
        folders.Shared = folders.User + u"CommonData\\";
        folders.User += u"UserData\\";
    }
    return folders;
}

void CSystemEngine::SetupFileSystem(std::string_view applicationName, std::u16string_view settingsFileName,
                                    std::u16string_view userDataMode, std::string_view dataDirDefault)
{
    m_Settings.SetSettingsFilePath(GetCurrentDirectoryFolder() +
                                   CFastStringInt(settingsFileName.empty() ? u"Tavok.ini" : settingsFileName));
    // The file and the section are set before the first setting is read.
    m_Settings.SetSettingsSection(applicationName);
    m_Distribution = m_Settings.ReadIniString("Distro");
    m_WindowTitle = m_Settings.ReadIniString("WindowTitle");
    if (m_WindowTitle.empty()) m_WindowTitle = kProductName;
    const SSystemFolders folders = ComputeUserFolders(m_Settings, applicationName, userDataMode);
    if (!folders.Shared.empty()) CreateDirectoryRecursive(folders.Shared);
    CreateDrives(folders);
    // The data folder is looked up in the drive ":data:", so this must follow CreateDrives.
    SetDataFolder(FromUtf8OrLatin1(m_Settings.ReadIniString("DataDir", dataDirDefault)));
}

void CSystemEngine::CreateDrives(const SSystemFolders& folders)
{
    const auto create = [&](EDrive drive, const CFastStringInt& directory) {
        // An empty directory leaves the drive null, which the code that goes through m_Drives has
        // to test.
        if (!directory.empty()) m_Drives[drive] = new CSystemFidsDrive(kDriveNames[drive], directory);
    };
    create(Resource, folders.Resource);
    LoadMediaFids();
    create(Data, folders.Application);
    create(User, folders.User);
    create(Shared, folders.Shared);
    for (EDrive drive : { User, Shared })
        if (m_Drives[drive]) ProcessCorruptedFiles(*m_Drives[drive]);
}

CSystemFids* CSystemEngine::GetUserFolder() const { return m_Drives[User] ? m_Drives[User].Get() : GetDataFolder(); }

CSystemFids* CSystemEngine::GetSharedFolder() const
{
    // Without a shared drive this gives the user's folder, which may in turn be the data folder.
    return m_Drives[Shared] ? m_Drives[Shared].Get() : GetUserFolder();
}

void CSystemEngine::SetDataFolder(std::u16string_view relativePath)
{
    m_DataFolder = &m_Drives[Data]->GetOrCreateFolderByPath(relativePath);
}

bool CSystemEngine::IsInUserFolders(const CSystemFid& fid) const
{
    const CSystemFids* root = fid.Folder ? &fid.Folder->GetRoot() : nullptr;
    if (!root) return false;
    // Without drives for the user, GetUserFolder returns the data folder, so the files of that
    // drive count as the user's.
    if (!m_Drives[User] && !m_Drives[Shared]) return root == m_Drives[Data].Get();
    // A missing drive cannot match here, as `root` is not null.
    return root == m_Drives[User].Get() || root == m_Drives[Shared].Get();
}

bool CSystemEngine::ResolveDrivePath(std::u16string_view path, CSystemFids** root, CFastStringInt* relativePath) const
{
    const bool hasDriveName = path.starts_with(u':');
    CFastStringInt whole(path);
    std::ranges::replace(whole, u'/', u'\\');
    // A path on the disk is completed with the current directory and cleaned, so that it can be
    // compared with the full names of the drives. A path with a drive name skips this.
    if (!hasDriveName) {
        if (!HasOnlyLegalChars(whole)) return false;
        if (!whole.starts_with(u'\\')) whole.insert(0, GetCurrentDirectoryFolder());
        whole = PathSanitize(whole, kPathSeparators | kPathDrive | kPathLong);
    }
    // The first drive that fits is taken. The folder of ":resource:" lies within that of ":data:",
    // so it has to be tried earlier, or its files would be found in the wrong drive.
    for (const auto& drive : m_Drives) {
        if (!drive) continue;
        const CFastStringInt directory = drive->GetFullDirName(hasDriveName);
        // The names of drive folders end with a backslash, so ":user:" matches only with one
        // added. For ":user:\Cars\A.Kvz", the prefix ":user:\" is cut off instead, and
        // "Cars\A.Kvz" is left.
        const bool isDriveItself = EqualsNoCase(whole + u'\\', directory);
        if (!isDriveItself && !EqualsNoCase(std::u16string_view(whole).substr(0, directory.size()), directory))
            continue;
        const CFastStringInt relative = isDriveItself ? u"" : whole.substr(directory.size());
        // Skips the drive if `path` leads to another file on the disk than `relative` does. This happens if two folders
        // differ only in case, or if `path` has a ".." behind a link.
        if (!hasDriveName && !IsSameFile(path, directory + relative)) continue;
        *root = drive.Get();
        *relativePath = relative;
        return true;
    }
    return false;
}

// These two overloads let FindByPath check files and folders with the same code.
static CFastStringInt PathOf(const CSystemFid& fid) { return fid.GetFullFileName(); }
static CFastStringInt PathOf(const CSystemFids& folder) { return folder.GetFullDirName(); }

template <class Find> auto CSystemEngine::FindByPath(std::u16string_view path, Find find) const
{
    CSystemFids* root;
    CFastStringInt relative;
    auto* const found = ResolveDrivePath(path, &root, &relative) ? find(*root, relative) : nullptr;
    // ResolveDrivePath has compared names made from the path, while this compares the entry that
    // was really found. Its name may differ from the path and lead to another file. Paths with a
    // drive name are not compared with the disk, so entries of ":temp:", which has no folder
    // there, can be found.
    return found && (path.starts_with(u':') || IsSameFile(path, PathOf(*found))) ? found : nullptr;
}

CSystemFid* CSystemEngine::GetFidByPath(std::u16string_view path) const
{
    return FindByPath(path, [](CSystemFids& root, const CFastStringInt& rest) { return root.GetFidByPath(rest); });
}

CSystemFids* CSystemEngine::GetFolderByPath(std::u16string_view path) const
{
    return FindByPath(path, [](CSystemFids& root, const CFastStringInt& rest) { return root.GetFolderByPath(rest); });
}

CSystemFid* CSystemEngine::CreateFidByPath(std::u16string_view path) const
{
    return FindByPath(path,
                      [](CSystemFids& root, const CFastStringInt& rest) { return root.GetOrCreateFidByPath(rest); });
}

CSystemFids* CSystemEngine::CreateFolderByPath(std::u16string_view path) const
{
    return FindByPath(
        path, [](CSystemFids& root, const CFastStringInt& rest) { return &root.GetOrCreateFolderByPath(rest); });
}

void CSystemEngine::AttachNodToFakeFid(CMwNod& nod, std::u16string_view name) const
{
    // The folder "Fake" keeps these names apart from the files of archives in the same drive.
    m_Drives[Temp]->GetOrCreateFidByPath(u"Fake\\" + CFastStringInt(name))->AttachNod(nod);
}

CSystemFid* CSystemEngine::FindConfigFile(std::u16string_view fileName) const
{
    CSystemFid* users = GetUserFolder()->GetFidByPath(u"Config\\" + CFastStringInt(fileName));
    CSystemFid* shipped = GetDataFolder()->GetFidByPath(fileName);
    // If just one of the files exists, it is taken, and if there is none, the result is null.
    if (!users || !shipped) return users ? users : shipped;
    u64 usersTime = 0, shippedTime = 0;
    GetFileLastWriteTime(users->GetFullFileName(), &usersTime);
    GetFileLastWriteTime(shipped->GetFullFileName(), &shippedTime);
    // The newer file wins, so a shipped file that is newer than the user's replaces it. At equal
    // times the user's file is kept.
    return shippedTime > usersTime ? shipped : users;
}

CSystemFid* CSystemEngine::CreateConfigFile(std::u16string_view fileName) const
{
    // Unlike FindConfigFile, this does not look at the shipped file, so what is written to the
    // result leaves that one as it is.
    return GetUserFolder()->GetOrCreateFidByPath(u"Config\\" + CFastStringInt(fileName));
}
