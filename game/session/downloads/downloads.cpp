/*
 * Starts, shares, pauses and cancels web downloads, and lets coroutines wait for them with or
 * without a dialog. A request joins a running download or creates one, which stays in m_Downloads
 * until OnDownloadPausedOrEnded sees that it has finished. Downloads of content are also entered
 * in m_DownloadsByContent, so the two containers have to change together. Pages come in through
 * the hooks of CSystemData, and their failures go to m_PageFailures, which spaces out new
 * attempts. The waiting coroutines poll the download once per frame and turn its final state into
 * a result.
 */
#include "game/session/downloads/downloads.h"

#include "core/commands/clock.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "game/session/network.h"
#include "game/session/role.h"
#include "game/session/wait.h"
#include "system/engine.h"
#include "system/packs/data.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

// In ms. A page's download that has failed is tried again after kPageRetry at the earliest. Further failures
// double this time, up to four minutes. A download that has run for kPagePatience ends when a page asks for it again.
constexpr u32 kProgressPeriod = 500, kPageRetry = 60000, kPagePatience = 600000;

CGameDownloads::CGameDownloads(CGameCtnApp& app, CGameMasterServer& server) : App(app), Server(server)
{
    // The hooks are static and capture `this`, so they must not outlive this object. The
    // destructor clears them.
    CSystemData::DataDownloadHook = [this](CSystemPackDesc& desc, u32 tag) { OnBrowserPackDescNeeded(desc, tag); };
    CSystemData::IsDownloadingHook = [this](const CSystemPackDesc& desc) {
        return m_DownloadsByContent.contains(&desc);
    };
}
CGameDownloads::~CGameDownloads()
{
    // The hooks go first, so that no page can start another download through them while CancelAll
    // ends the running ones.
    CSystemData::DataDownloadHook = nullptr;
    CSystemData::IsDownloadingHook = nullptr;
    CancelAll();
}

// Running downloads.

CGameDownloads::FDownload CGameDownloads::CreatePackDescDataDownload(CSystemPackDesc& desc, const SOptions& options)
{
    if (!desc.Folder) desc.Folder = App.CacheFolder;
    const auto running = m_DownloadsByContent.find(&desc);
    if (running != m_DownloadsByContent.end()) return Join(*running->second, options);
    const bool mayBePrivate = desc.MayUrlBeInPrivateNetwork || (App.Network && IsServerInLocalNetwork(*App.Network));
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const u32 maxSize = packs ? std::min(options.MaxSize, packs->GetMaxDownloadFileSize()) : options.MaxSize;
    const FDownload download = new CGameNetDataDownload(
        Server, desc, { .Restrictions = GetUntrustedUrlRestrictions(mayBePrivate), .MaxSize = maxSize });
    // The entry has to exist before Begin starts the download. If the download ended within
    // Start(), an entry made afterwards would never be removed and would keep a dangling pointer.
    m_DownloadsByContent.emplace(&desc, download.Get());
    return Begin(download, options);
}

CGameDownloads::FDownload CGameDownloads::CreateFileDataDownload(CSystemFid& file, const SGameWebFile& source,
                                                                 const SOptions& options)
{
    const auto running = std::ranges::find_if(m_Downloads, [&](const FDownload& each) {
        return each->GetFile() == &file && EqualsNoCase(each->GetUrl(), source.Url);
    });
    if (running != m_Downloads.end()) return Join(**running, options);
    return Begin(new CGameNetDataDownload(Server, file, source), options);
}

// Only the observer is taken from the options; tag, limits and error handling stay as the first
// caller set them. The local reference keeps the download alive if Resume() ends it and
// m_Downloads lets go of it.
CGameDownloads::FDownload CGameDownloads::Join(CGameNetDataDownload& running, const SOptions& options)
{
    const FDownload held = &running;
    if (options.Observer) running.Observers.push_back(options.Observer);
    running.Resume();
    return held;
}

// Options and observers are set and the download is listed before Start(), because it may pause or
// end within that call.
CGameDownloads::FDownload CGameDownloads::Begin(FDownload download, const SOptions& options)
{
    download->PriorityTag = options.PriorityTag;
    download->CheckUpToDate = options.CheckUpToDate;
    download->PauseOnError = options.PauseOnError;
    download->FirstObserver = { *this, &CGameDownloads::OnDownloadPausedOrEnded };
    if (options.Observer) download->Observers.push_back(options.Observer);
    m_Downloads.push_back(download);
    download->Start();
    return download;
}

// A paused download stays listed, so that a later request can join and resume it. A download
// without content has a null key here, which is never in the map.
void CGameDownloads::OnDownloadPausedOrEnded(CGameNetDataDownload& download)
{
    if (!download.IsFinished) return;
    m_DownloadsByContent.erase(download.PackDesc.Get());
    std::erase(m_Downloads, FDownload(&download));
}

// The range is half open: with 1000 and 2000, tag 1500 is inside and tag 2000 is not.
static bool HasTag(const CGameNetDataDownload& download, u32 first, u32 end)
{
    return download.PriorityTag >= first && download.PriorityTag < end;
}

// Returns whether only the pack manager still knows the content. Then the page that wanted it is gone, and the download
// has to end, because its file would stay open for ever.
static bool IsForgotten(const CGameNetDataDownload& download)
{
    constexpr u32 kOwners = 2; // the pack manager and the download always hold the content
    return download.PackDesc && download.PackDesc->GetRefCount() <= kOwners;
}

// Loops over a copy, as CancelByTag does, because a download that ends calls
// OnDownloadPausedOrEnded, which erases it from m_Downloads.
void CGameDownloads::PauseByTag(u32 first, u32 end)
{
    for (const FDownload& download : std::vector(m_Downloads))
        if (HasTag(*download, first, end)) IsForgotten(*download) ? download->Cancel() : download->Pause();
}

void CGameDownloads::CancelByTag(u32 first, u32 end)
{
    for (const FDownload& download : std::vector(m_Downloads))
        if (HasTag(*download, first, end)) download->Cancel();
}

// Content that is already being downloaded is only resumed. It gets no page observer here, so if
// another caller began that download, its failure is not counted in m_PageFailures.
void CGameDownloads::OnBrowserPackDescNeeded(CSystemPackDesc& desc, u32 priorityTag)
{
    constexpr u32 kLargest = 64 << 20, kMaxDoublings = 2;
    const u32 now = MwGetTime(EMwClock::Computer);
    const auto running = m_DownloadsByContent.find(&desc);
    if (running != m_DownloadsByContent.end()) {
        const FDownload download = running->second;
        download->EndIfOverdue(kPagePatience);
        return download->Resume();
    }
    const auto failure = m_PageFailures.find(&desc);
    if (failure != m_PageFailures.end()) {
        const auto& [failed, time, count] = failure->second;
        // The first failure blocks new attempts for 60000 << 0 ms, one minute, the second for two,
        // and later ones for four. A stored count is at least 1, so count - 1 cannot wrap. The
        // unsigned time difference survives a wrap of the clock.
        if (failed && now - time < kPageRetry << std::min(count - 1, kMaxDoublings)) return;
        if (!failed) m_PageFailures.erase(failure);
    }
    CreatePackDescDataDownload(desc, { .PriorityTag = priorityTag,
                                       .CheckUpToDate = true,
                                       .Observer = { *this, &CGameDownloads::OnPageDownloadPausedOrEnded },
                                       .MaxSize = kLargest });
}

// A pause or a cancellation says nothing about the address, so the record stays as it is. A
// success removes it, and the next failure starts at one minute again.
void CGameDownloads::OnPageDownloadPausedOrEnded(CGameNetDataDownload& download)
{
    if (!download.IsFinished || download.ReturnedError == kNetCancelled) return;
    if (download.ReturnedError == 0) return void(m_PageFailures.erase(download.PackDesc.Get()));
    SFailure& failure = m_PageFailures[download.PackDesc.Get()];
    failure = { download.PackDesc.Get(), MwGetTime(EMwClock::Computer), failure.Count + 1 };
}

// Waiting for downloads.

CFastStringInt TranslateMessage(std::u16string_view message, std::initializer_list<std::u16string_view> args)
{
    return FormatArgs(CClassicI18n::s_Instance.Translate(message), args);
}

// Takes the first unit that the size exceeds, so the units must run from large to small. The
// comparison is strict: 1000 is still shown in bytes, 1001 as "1.00 kB". The number ends with the
// space before the unit.
SDataSize FormatDataSize(u64 size, bool isUnknownWhenZero)
{
    if (size == 0 && isUnknownWhenZero) return { u"???", u"" };
    constexpr struct {
        u64 Size;
        const char16_t* Name;
    } kUnits[] = { { 1'000'000'000, u"|Unit|GB" }, { 1'000'000, u"|Unit|MB" }, { 1000, u"|Unit|kB" } };
    for (const auto& unit : kUnits)
        if (size > unit.Size)
            return { WidenLatin1(Format("%.2f ", double(float(size) / float(unit.Size)))),
                     TranslateMessage(unit.Name) };
    return { WidenLatin1(Grouped(size)) + u' ', TranslateMessage(u"|Unit|Bytes") };
}

void ShowDownloadProgress(const CShownDialog& wait, u32 done, u32 total, const CFastStringInt& title,
                          const CFastStringInt& name)
{
    // Keeps the fraction at 1 or below. While the total is 0, `done` becomes 0 too, and the
    // division below is skipped.
    done = std::min(done, total);
    const SDataSize size = FormatDataSize(total);
    wait.SetMessage(FormatArgs(u"%1\n$<%2$> (%3%4)...", { title, name, size.Number, size.Unit }));
    wait.SetProgress(total == 0 ? 0 : float(done) / float(total));
}

namespace {

// The dialog that shows the progress of a download. If another message takes its place, it comes back after that.
class CDownloadDialog {
public:
    CDownloadDialog(CGameDialogs& dialogs, bool isUpdate, const CFastStringInt& name)
        : m_Dialogs(dialogs), m_Title(TranslateMessage(isUpdate ? u"Updating data..." : u"Downloading data...")),
          m_Name(name)
    {
    }

    bool IsAborted() const { return m_Shown && m_Shown->IsWaitCancelled(); }
    void Update(const CGameNetDataDownload& download)
    {
        const u32 now = MwGetTime(EMwClock::Computer);
        // Makes the dialog on first use, after Close(), and once a message that took its place is
        // gone. While that message is shown, nothing is replaced.
        if (!m_Shown || !m_Dialogs.IsDialogShown()) {
            m_Shown.emplace(m_Dialogs, m_Dialogs.DoWaitMessage({ u"...", true, TranslateMessage(u"Cancel") }));
            // Lets the check below see a full period, so a new dialog gets its text and progress
            // at once.
            m_LastTime = now - kProgressPeriod;
        }
        if (now - m_LastTime < kProgressPeriod) return;
        m_LastTime = now;
        u32 done, total;
        download.GetProgress(&done, &total);
        ShowDownloadProgress(*m_Shown, done, total, m_Title, m_Name);
    }
    void Close() { m_Shown.reset(); }

private:
    CGameDialogs& m_Dialogs;
    const CFastStringInt m_Title, m_Name;
    std::optional<CShownDialog> m_Shown;
    u32 m_LastTime = 0;
};

} // namespace

// Returns when the download finishes, when another task pauses it, when the player cancels, or
// when a quiet wait gets stuck. The local references keep this object and the dialogs alive while
// the coroutine is suspended.
CMwRoutineOf<SGameDownloadResult> CGameDownloads::CompleteDataDownloadOrUpdate(FDownload download, CFastStringInt name,
                                                                               SWaitOptions manner)
{
    const CMwNodRef<CGameDownloads> held = Hold(this);
    const CMwNodRef<CGameDialogs> dialogs = App.BasicDialogs;
    const CGameNetDataDownload::CWaiter waiter(*download);
    SGameDownloadResult end;
    if (manner.IsSilent || !dialogs || CurrentGame().IsDedicatedServer) {
        std::optional<CShownDialog> shown;
        if (manner.OffersCancelIfSilent && dialogs && !CurrentGame().IsDedicatedServer)
            shown.emplace(*dialogs, dialogs->DoWaitMessage({ .Message = TranslateMessage(u"Please wait..."),
                                                             .Abort = TranslateMessage(u"Cancel") }));
        // Gives up when `done` stands still for too long. CallerOffersCancel switches this off,
        // but OffersCancelIfSilent does not.
        CStallTimer standstill;
        while (!download->IsPaused && !download->IsFinished && !end.IsCancelled && !end.IsStuck) {
            co_await NextFrame();
            u32 done, total;
            download->GetProgress(&done, &total);
            end.IsCancelled = shown && shown->IsWaitCancelled();
            end.IsStuck = !manner.CallerOffersCancel && standstill.IsOver(done);
        }
    } else {
        CDownloadDialog progress(*dialogs, manner.IsUpdate, name);
        while (!download->IsPaused && !download->IsFinished) {
            progress.Update(*download);
            co_await NextFrame();
            if (!progress.IsAborted() || download->IsFinished) continue;
            progress.Close();
            // The download rests during the question only if it can go on later and has no other
            // callers. If another task has paused it already, it does not count as held back, so
            // the Resume() below cannot undo that pause.
            const bool isHeldBack = download->CanResume() && !download->IsPaused && !download->HasSeveralCallers();
            if (isHeldBack) download->Pause();
            const bool isCancelled = co_await AskYesNo(
                dialogs, { TranslateMessage(manner.IsUpdate ? u"Do you want to cancel this update ?"
                                                            : u"Do you want to cancel this download?") });
            // If the download finished during the question, its result counts, even if the player
            // answered yes.
            end.IsCancelled = isCancelled && !download->IsFinished;
            if (end.IsCancelled) break; // the download itself goes on if other callers want the file, too
            // Without this, the loop would find the download paused and end as if another task had
            // stopped it.
            if (isHeldBack) download->Resume();
        }
    }
    constexpr s32 kTimedOut = 12002;
    end.Error = end.IsStuck ? kTimedOut : download->ReturnedError;
    // If the content could not be stored, `Stored` has the reason, and the text for the error
    // number is not used.
    end.Why = download->Stored ? Server.GetErrorText(end.Error) : TranslateMessage(download->Stored.Why);
    end.IsOk = download->IsFinished && end.Error == 0;
    end.IsSourceUnusable = download->IsSourceUnusable;
    if (end.Error != 0 && !end.IsCancelled && !manner.IsSilent && manner.TellsErrors && dialogs)
        co_await ShowMessage(
            dialogs, TranslateMessage(manner.IsUpdate ? u"Unable to update data: " : u"Unable to download data: ") +
                         name + u'\n' + end.Why);
    co_return end;
}

CMwRoutineOf<SGameDownloadResult> CGameDownloads::DownloadOrUpdatePackDesc(CMwNodRef<CSystemPackDesc> desc,
                                                                           CFastStringInt name, u32 priorityTag,
                                                                           SWaitOptions manner)
{
    const CMwNodRef<CGameDownloads> held = Hold(this);
    // Awaiting the inner routine here, instead of returning it, keeps `held` and the parameters
    // alive until the wait is over.
    co_return co_await CompleteDataDownloadOrUpdate(CreatePackDescDataDownload(*desc, { .PriorityTag = priorityTag }),
                                                    name.empty() ? desc->Name : name, manner);
}

CMwRoutineOf<SGameDownloadResult> CGameDownloads::DownloadOrUpdateFile(CMwNodRef<CSystemFid> file, SGameWebFile source,
                                                                       CFastStringInt name, u32 priorityTag,
                                                                       SWaitOptions manner)
{
    const CMwNodRef<CGameDownloads> held = Hold(this);
    co_return co_await CompleteDataDownloadOrUpdate(
        CreateFileDataDownload(*file, source, { .PriorityTag = priorityTag }), name, manner);
}

CMwRoutineOf<SGameDownloadResult> CGameDownloads::DownloadFile(CMwNodRef<CSystemFid> file, SGameWebFile source,
                                                               CFastStringInt name, u32 priorityTag, bool isSilent)
{
    const CMwNodRef<CGameDownloads> held = Hold(this);
    const bool isCached = App.CacheFolder && App.CacheFolder->IsAncestorOrSelfOf(*file->Folder);
    // Where nobody can answer, on a dedicated server or without dialogs, the file is replaced
    // without a question.
    const bool isAsked =
        file->Exists() && !isCached && !isSilent && !CurrentGame().IsDedicatedServer && App.BasicDialogs;
    if (isAsked && !co_await AskToOverwrite(App.BasicDialogs, file->GetFullFileName()))
        co_return SGameDownloadResult{ .IsCancelled = true };
    co_return co_await DownloadOrUpdateFile(file, source, name, priorityTag, { .IsSilent = isSilent });
}

CMwRoutine CGameDownloads::CheckCustomFilesToDownload(bool isSilent)
{
    const CMwNodRef<CGameDownloads> held = Hold(this);
    const CMwNodRef<CGameDialogs> dialogs = App.BasicDialogs;
    struct SWanted {
        SGameCustomFile Source;
        CMwNodRef<CSystemFid> File;
    };
    std::vector<SWanted> wanted;
    // Empties the server's list at once, so that a second call during the waits below does not
    // fetch the same files again.
    for (SGameCustomFile& each : std::exchange(Server.CustomFiles, {})) {
        if (!each.IsAcceptable()) continue;
        CSystemFid* const file = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(each.Path);
        if (file && ComputeFidChecksum(*file) != each.Checksum) wanted.push_back({ std::move(each), file });
    }
    if (!wanted.empty() && !Server.CustomFilesNotice.empty() && dialogs)
        co_await ShowMessage(dialogs, Server.CustomFilesNotice);
    for (const auto& [source, file] : wanted) {
        // An entry that is silent by itself can still be cancelled, unless the whole check is
        // silent.
        const SGameDownloadResult end = co_await DownloadOrUpdateFile(
            file, { source.Url, source.Checksum }, source.ShownName.empty() ? file->FileName : source.ShownName, 0,
            { .IsUpdate = file->Exists(), .IsSilent = isSilent || source.IsSilent, .OffersCancelIfSilent = !isSilent });
        // Cancelling one file drops the rest of the list. After a failed download the loop goes on
        // with the next file.
        if (end.IsCancelled) co_return;
    }
}
