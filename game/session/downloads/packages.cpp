#include "core/log.h"
#include "core/scoped_value.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/menus/dialog_answers.h"
#include "game/online/custom_files.h"
#include "game/online/master_server.h"
#include "game/session/downloads/update_run.h"
#include "game/session/wait.h"
#include "plug/container/file_pack.h"
#include "plug/container/file_zip.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"
#include "system/ref_file.h"

#include <algorithm>

namespace {

struct SPackageAddress {
    CFastString Url;
    u32 Tries;
};
using FPackageAddresses = std::vector<SPackageAddress>;

void ReadPackageAddresses(const CGameMasterAnswer& answer, FPackageAddresses& addresses)
{
    constexpr u32 kMaxTries = 10;
    for (const TiXmlElement* const entry : answer.List("u")) {
        const CXmlShortNameChildFields fields(*entry);
        const CFastString url = fields.Text("u");
        if (IsWebUrl(url)) addresses.push_back({ url, std::clamp(fields.Number("n"), 1u, kMaxTries) });
    }
}

// Shows the progress of all files together.
class CPackagesProgress {
public:
    explicit CPackagesProgress(const SGamePackages& packages)
        : m_Page(packages.IsSilent || CurrentGame().IsDedicatedServer ? nullptr : g_UpdatePage)
    {
        for (const SUpdaterFileStatus& file : packages.Files) {
            if (file.UpToDate) continue;
            ++m_FileCount;
            m_Size += file.Size;
        }
        const SDataSize size = FormatDataSize(m_Size, true);
        if (m_Page)
            m_Page->Show(TranslateMessage(u"Updating game files : %1%2", { size.Number, size.Unit }),
                         packages.DrovalinkUrl);
    }
    CPackagesProgress(const CPackagesProgress&) = delete;
    ~CPackagesProgress()
    {
        if (m_Page) m_Page->Leave();
    }

    CGameUpdatePage* GetPage() const { return m_Page; }
    bool IsCancelled = false;
    void ShowFile(const CFastStringInt& name, u32 done, u32 total)
    {
        const auto getRatio = [](u64 part, u64 whole) { return whole == 0 ? 0 : float(double(part) / double(whole)); };
        // The size of a title's pack is not known in advance, so the whole may be larger than m_Size.
        m_Page->SetOverall(getRatio(m_Done + done, std::max(m_Size, m_Done + total)),
                           TranslateMessage(u"File %1 of %2 : %3... ", { Widen(std::to_string(m_FilesDone + 1)),
                                                                         Widen(std::to_string(m_FileCount)), name }));
        const SDataSize received = FormatDataSize(done, true), expected = FormatDataSize(total, true);
        m_Page->SetCurrent(getRatio(done, total),
                           FormatArgs(u"%1  %2%3 / %4%5", { TranslateMessage(u"Downloading data..."), received.Number,
                                                            received.Unit, expected.Number, expected.Unit }));
    }
    void OnFileDone(const SUpdaterFileStatus& file)
    {
        ++m_FilesDone;
        m_Done += file.Size;
    }

private:
    CGameUpdatePage* const m_Page;
    u64 m_Done = 0, m_Size = 0;
    u32 m_FilesDone = 0, m_FileCount = 0;
};

// Returns the name of a file. If none is given, as for a title's pack, it is made from the checksum.
CFastStringInt GetPackageName(const SUpdaterFileStatus& file)
{
    return file.Filename.empty() ? Widen(ChecksumToHex(file.Checksum)) + u".Pack.Kvz" : file.Filename;
}

// Downloads and installs one file.
class CPackage {
public:
    CPackage(CMwNodRef<CGameDownloads> downloads, const SUpdaterFileStatus& file, CPackagesProgress& progress,
             const SGamePackages& packages)
        : m_Downloads(std::move(downloads)), m_Dialogs(m_Downloads->App.BasicDialogs), m_File(file),
          m_Installed(file.Folder->GetOrCreateFidByPath(GetPackageName(file))),
          m_RefFile(file.Folder->GetOrCreateFidByPath(GetPackageName(file) + u".ref")), m_Progress(progress),
          m_IsSilent(packages.IsSilent), m_MayBeWithdrawn(packages.MayBeWithdrawn)
    {
    }

    CMwRoutineOf<bool> Download();
    CMwRoutineOf<bool> Install(bool* needsRestart);

private:
    bool TakeLocalCopy();
    CMwRoutineOf<bool> IsAborted() const;
    CMwRoutineOf<FPackageAddresses> FindAddresses();
    CMwRoutineOf<bool> WaitForLine() const;
    CMwRoutineOf<SGameDownloadResult> TryAddresses(FPackageAddresses addresses);
    CMwRoutineOf<SGameDownloadResult> TryOnce(CMwNodRef<CGameNetDataDownload> download);
    bool IsAsListed() const { return ComputeUpdaterChecksum(m_RefFile->GetFullFileName()) == m_File.Checksum; }
    bool TryToInstall(bool* needsRestart);
    CMwRoutineOf<bool> ReportNoContact(const CFastStringInt& why, bool isSilent)
    {
        return ReportUpdaterError(
            m_Dialogs,
            TranslateMessage(u"Download or update of %1 failed.\nUnable to contact the server: %2.",
                             { m_File.DisplayName, why }),
            isSilent);
    }
    CMwRoutineOf<bool> ReportNotStored(const CFastStringInt& why)
    {
        return ReportUpdaterError(
            m_Dialogs, TranslateMessage(u"Unable to update data: ") + m_File.DisplayName + u'\n' + why, m_IsSilent);
    }

    const CMwNodRef<CGameDownloads> m_Downloads;
    const CMwNodRef<CGameDialogs> m_Dialogs;
    const SUpdaterFileStatus& m_File;
    // m_RefFile: the downloaded file, which lies beside the old one until it is installed
    const CMwNodRef<CSystemFid> m_Installed, m_RefFile;
    CPackagesProgress& m_Progress;
    const bool m_IsSilent, m_MayBeWithdrawn;
    // The download stays when all tries have failed, so that "Retry" goes on where it broke off.
    CMwNodRef<CGameNetDataDownload> m_Download;
    std::optional<CGameNetDataDownload::CWaiter> m_Waiter;
};

// Takes a copy of the file that somebody has already put into the folder, under a name that contains the checksum.
// Returns false if there is no such copy, or if its content is another.
bool CPackage::TakeLocalCopy()
{
    const CFastStringInt extensions = PathSplit(m_File.Filename).Extensions;
    const CFastStringInt name = m_File.Filename.substr(0, m_File.Filename.size() - extensions.size());
    CSystemFid* const copy =
        name.empty()
            ? m_Installed.Get()
            : m_RefFile->Folder->GetFidByPath(name + u'.' + Widen(ChecksumToHex(m_File.Checksum)) + extensions);
    if (!copy || !copy->Exists()) return false;
    if (MoveFileEnsuringFolder(copy->GetFullFileName(), m_RefFile->GetFullFileName()) && IsAsListed()) return true;
    m_RefFile->DeleteOnDisk(true);
    return false;
}

// Returns whether the player has pressed the button to cancel on the update page, and has confirmed this.
CMwRoutineOf<bool> CPackage::IsAborted() const
{
    CGameUpdatePage* const page = m_Progress.GetPage();
    if (!page || !page->TakeAbort() || !m_Dialogs) co_return false;
    m_Progress.IsCancelled = co_await AskYesNo(m_Dialogs, { TranslateMessage(u"Do you want to cancel this update ?") });
    co_return m_Progress.IsCancelled;
}

CMwRoutineOf<FPackageAddresses> CPackage::FindAddresses()
{
    using CRequest = CGameMasterServerRequestFor<FPackageAddresses>;
    for (;;) {
        const CMwNodRef<CRequest> request = new CRequest(
            "GetPackageUpdateUrl", { { "c", ChecksumToHex(m_File.Checksum) }, { "i", false } }, ReadPackageAddresses);
        auto asking = AskMasterServer(request);
        for (; asking.Resume(); co_await NextFrame())
            if (co_await IsAborted()) co_return FPackageAddresses();
        SGameMasterResult end = co_await std::move(asking);
        if (end && !request->Answer.empty()) co_return request->Answer;
        // Other errors come from HTTP or from the connection, and not from the master server.
        const bool isWithdrawn = m_MayBeWithdrawn && end.Error >= 0 && end.Error < 400;
        if (end) end.Text = m_Downloads->Server.GetErrorText(kNetBadReply);
        if (!co_await ReportNoContact(end.Text, m_IsSilent || isWithdrawn)) co_return FPackageAddresses();
    }
}

// Waits for a download. The update page shows the progress. Without this page a wait dialog shows it, unless the update
// is silent.
CMwRoutineOf<SGameDownloadResult> CPackage::TryOnce(CMwNodRef<CGameNetDataDownload> download)
{
    CGameUpdatePage* const page = m_Progress.GetPage();
    CMwRoutineOf<SGameDownloadResult> routine = m_Downloads->CompleteDataDownloadOrUpdate(
        download, m_File.DisplayName,
        { .IsSilent = m_IsSilent || page, .CallerOffersCancel = bool(page), .TellsErrors = false });
    if (!page) co_return co_await std::move(routine);
    while (routine.Resume()) {
        u32 done, total;
        download->GetProgress(&done, &total);
        m_Progress.ShowFile(m_File.DisplayName, done, total);
        co_await NextFrame();
        if (co_await IsAborted()) co_return SGameDownloadResult{ .IsCancelled = true };
    }
    co_return co_await std::move(routine);
}

// Gives a line that has broken off some time to come back. Returns false if the player cancels the update meanwhile.
CMwRoutineOf<bool> CPackage::WaitForLine() const
{
    constexpr u32 kPause = 5000; // ms
    for (CWaitTimer waited; waited.Get() < kPause; co_await NextFrame())
        if (co_await IsAborted()) co_return false;
    co_return true;
}

// Tries one address after the other. Where possible, the download goes on at the next address where it broke off at the
// last one.
CMwRoutineOf<SGameDownloadResult> CPackage::TryAddresses(FPackageAddresses addresses)
{
    // A server's own answer, such as 503, is no sign that the line has broken off.
    const auto isOfLine = [](s32 error) { return error < 0 || error >= 12000; };
    SGameDownloadResult end;
    for (const SPackageAddress& address : addresses)
        for (u32 i = 0; i < address.Tries; ++i) {
            if (isOfLine(end.Error) && !co_await WaitForLine()) co_return SGameDownloadResult{ .IsCancelled = true };
            if (m_Download && !m_Download->IsFinished && m_Download->SetUrl(address.Url)) {
                m_Download->Resume();
            } else {
                m_Download = m_Downloads->CreateFileDataDownload(*m_RefFile, { address.Url }, { .PauseOnError = true });
                m_Waiter.emplace(*m_Download);
            }
            end = co_await TryOnce(m_Download);
            if (end.IsCancelled || (end.IsOk && IsAsListed())) co_return end;
            if (end.IsOk) {
                m_RefFile->DeleteOnDisk(true);
                end = { .IsSourceUnusable = true,
                        .Error = CGameNetDataDownload::kNotStored,
                        .Why = TranslateMessage(CGameNetDataDownload::kOtherFileSent) };
            }
            if (end.IsSourceUnusable) break;
        }
    co_return end;
}

CMwRoutineOf<bool> CPackage::Download()
{
    if (TakeLocalCopy()) co_return true;
    const FPackageAddresses addresses = co_await FindAddresses();
    while (!addresses.empty()) {
        const SGameDownloadResult end = co_await TryAddresses(addresses);
        m_Progress.IsCancelled |= end.IsCancelled;
        if (end.IsOk || end.IsCancelled) co_return end.IsOk;
        const bool isNotStored = end.Error == CGameNetDataDownload::kNotStored;
        if (!co_await (isNotStored ? ReportNotStored(end.Why) : ReportNoContact(end.Why, m_IsSilent))) break;
    }
    co_return false;
}

bool CPackage::TryToInstall(bool* needsRestart)
{
    CSystemFid& target = *m_Installed;
    if (m_File.LastUpdate != 0) SetFileLastWriteTime(m_RefFile->GetFullFileName(), m_File.LastUpdate);
    if (!m_File.UnzipTo.empty()) {
        CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(m_File.UnzipTo);
        const std::unique_ptr<CClassicBuffer> zip = m_RefFile->OpenForReading();
        const CScopedValue unpacks(AllowWriteAnyDrive, true);
        if (!folder || !zip || !CPlugFileZip::ExtractBufferToFolder(*zip, *folder)) return false;
    }
    if (!InstallRefFile(target.GetFullFileName(), false, {}, true)) return false;
    // A mounted pack shows its old content until it is opened again: when its title is loaded, or at the next start of
    // the program.
    const auto* const mounted = dynamic_cast<const CPlugFilePack*>(target.Nod);
    if (mounted && mounted->GetRootFolder())
        *needsRestart = true;
    else if (m_Downloads->MountPack && StringIntEndsWithNoCase(target.FileName, ".Pack.Kvz"))
        m_Downloads->MountPack(target);
    return true;
}

CMwRoutineOf<bool> CPackage::Install(bool* needsRestart)
{
    while (!TryToInstall(needsRestart))
        if (!co_await ReportNotStored(m_Downloads->Server.GetErrorText(CGameNetDataDownload::kNotStored)))
            co_return false;
    co_return true;
}

} // namespace

CMwRoutineOf<bool> ReportUpdaterError(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message, bool isSilent)
{
    if (isSilent || !dialogs || CurrentGame().IsDedicatedServer) {
        Log("...ERROR: " + ToUtf8(message));
        co_return false;
    }
    co_return co_await AskYesNo(dialogs, { message, TranslateMessage(u"Retry"), TranslateMessage(u"Give up") });
}

CMwRoutineOf<SGamePackagesResult> DownloadOrUpdateTitlePackages(CMwNodRef<CGameDownloads> downloads,
                                                                SGamePackages packages)
{
    if (!packages.DefaultFolder) packages.DefaultFolder = &GetPacksCacheFolder();
    CPackagesProgress progress(packages);
    SGamePackagesResult end;
    for (SUpdaterFileStatus& file : packages.Files) {
        if (!file.Folder) file.Folder = packages.DefaultFolder;
        CPackage package(downloads, file, progress, packages);
        if (!file.UpToDate) {
            if (!co_await package.Download()) {
                end.IsCancelled = progress.IsCancelled;
                co_return end;
            }
            progress.OnFileDone(file);
        }
        if (!co_await package.Install(&end.NeedsRestart)) co_return end;
    }
    end.IsOk = true;
    co_return end;
}
