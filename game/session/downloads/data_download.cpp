#include "game/session/downloads/data_download.h"

#include "game/online/custom_files.h"
#include "game/session/downloads/incoming_file.h"
#include "net/master/server.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CGameNetDataDownload) = {
    .ClassId = 0x030E9000,
    .Factory = MwNew<CGameNetDataDownload>,
    .Members = {
        FIELD(ReturnedError, .Access = kRead),
        FIELD(CheckUpToDate, .Access = kRead),
        FIELD(PauseOnError, .Access = kRead),
        FIELD(IsPaused, .Access = kRead),
        FIELD(IsFinished, .Access = kRead),
    },
};

CGameNetDataDownload::CGameNetDataDownload() = default;
CGameNetDataDownload::CGameNetDataDownload(CNetMasterServer& server, CSystemPackDesc& desc, SGameWebFile source)
    : PackDesc(&desc), m_Server(&server), m_Source(std::move(source))
{
}
CGameNetDataDownload::CGameNetDataDownload(CNetMasterServer& server, CSystemFid& file, SGameWebFile source)
    : FidFile(&file), m_Server(&server), m_Source(std::move(source))
{
}
CGameNetDataDownload::~CGameNetDataDownload() { StopAll(); }

const CFastString& CGameNetDataDownload::GetUrl() const { return PackDesc ? PackDesc->Url : m_Source.Url; }
CSystemFid* CGameNetDataDownload::GetFile() const { return PackDesc ? PackDesc->GetFid() : FidFile.Get(); }

void CGameNetDataDownload::GetProgress(u32* done, u32* total) const
{
    *done = *total = 0;
    if (m_Transfer) m_Transfer->GetProgress(done, total);
}

bool CGameNetDataDownload::CanResume() const { return m_Transfer && m_Transfer->CanResume(); }

void CGameNetDataDownload::Start()
{
    ReturnedError = 0;
    Stored = {};
    if (!m_Server) return End(kNetNotConnected);
    const CSystemFid* const old = GetFile();
    if (!CheckUpToDate || !old || !old->Exists()) return StartTransfer();
    if (PackDesc && PackDesc->IsValid) return End(0);
    const bool isStarted = m_Server->CheckFileUpToDate(
        &m_WebDateCheck, old, GetUrl(),
        { .Priority = PriorityTag, .AllowRedirect = true, .Restrictions = m_Source.Restrictions },
        [self = CMwNodLink<CGameNetDataDownload>(this)](auto& check) {
            if (self) self->OnChecked(check);
        });
    if (!isStarted) End(m_Server->LastError);
}

void CGameNetDataDownload::StartTransfer()
{
    m_Incoming = nullptr;
    // files on this computer are no downloads, so their addresses are refused
    if (!IsWebUrl(GetUrl())) return End(kNetInvalidUrl);
    const bool isStarted = m_Server->StartGet(&m_Transfer, GetUrl(),
                                              { .Priority = PriorityTag,
                                                .AllowRedirect = true,
                                                .StopOnError = PauseOnError,
                                                .HandOverParts = true,
                                                .MaxSize = m_Source.MaxSize,
                                                .Restrictions = m_Source.Restrictions },
                                              [self = CMwNodLink<CGameNetDataDownload>(this)](auto& transfer) {
                                                  if (self) self->OnTransferred(transfer);
                                              });
    if (!isStarted) End(m_Server->LastError);
}

// If the check fails, the old file is kept, because nobody knows whether it is outdated.
void CGameNetDataDownload::OnChecked(CNetMasterServerUptoDateCheck& check)
{
    if (&check != m_WebDateCheck.Get()) return; // an older check, whose result is no longer wanted
    const CMwNodRef<CGameNetDataDownload> held(this);
    m_WebDateCheck = nullptr;
    if (check.ErrorCode == 0 && !check.UpToDate) return StartTransfer();
    if (PackDesc) PackDesc->IsValid = true;
    End(0);
}

void CGameNetDataDownload::OnTransferred(CNetMasterServerDownload& transfer)
{
    if (&transfer != m_Transfer.Get()) return;
    const CMwNodRef<CGameNetDataDownload> held(this);
    constexpr s32 kNotFound = 404;
    ReturnedError = transfer.ErrorCode;
    IsSourceUnusable = transfer.ErrorCode == kNotFound;
    if (transfer.Finished && transfer.ErrorCode != 0) return End(transfer.ErrorCode);
    Stored = Store(transfer);
    if (Stored && transfer.Finished && m_Incoming) Stored = Install();
    if (!Stored) return End(kNotStored);
    if (transfer.Finished) return End(m_Incoming ? 0 : kNoContent);
    if (!transfer.Stopped) return;
    transfer.ErrorCode = 0;
    SetPausedAndTell();
}

SResult CGameNetDataDownload::Store(CNetMasterServerDownload& transfer)
{
    const CFastString bytes = std::exchange(transfer.Data, {});
    if (bytes.empty()) return {};
    if (!m_Incoming) {
        CSystemFid* const target = GetTarget();
        if (!target) return { u"No file can have this name" };
        if (IsWebPage(bytes)) return { u"The server has sent a web page in place of the file" };
        m_Incoming = std::make_unique<CGameIncomingFile>(*target);
    }
    return m_Incoming->Append(bytes);
}

// Returns the file to write to. The name of a file in the cache contains the file's checksum, but only zeros until the
// download is complete.
CSystemFid* CGameNetDataDownload::GetTarget() const
{
    if (!PackDesc) return FidFile.Get();
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (packs && packs->IsInCacheFolder(*PackDesc))
        return PackDesc->Folder->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(PackDesc->Name, {}));
    if (PackDesc->GetFid()) return PackDesc->GetFid();
    return PackDesc->Folder ? PackDesc->Folder->GetOrCreateFidByPath(PathGetFileName(PackDesc->Name)) : nullptr;
}

static CSystemFid* MoveWithinCache(CSystemFid& file, const CFastStringInt& name)
{
    CSystemFid* const target = file.Folder->GetOrCreateFidByPath(name);
    if (target && MoveFileEnsuringFolder(file.GetFullFileName(), target->GetFullFileName())) return target;
    file.DeleteOnDisk(true);
    return nullptr;
}

SResult CGameNetDataDownload::Install()
{
    const SSha256 checksum = m_Incoming->FinishChecksum();
    const bool isKnownByContent = PackDesc && !PackDesc->IsKnownByPlace() && !IsLightMapName(PackDesc->Name);
    // Content that is known by its checksum must come with just that checksum. Only if its file is here already, the
    // download may be a newer version, with another checksum.
    const bool isHere = GetFile() && GetFile()->Exists();
    if (isKnownByContent && !isHere) m_Source.Checksum = PackDesc->Checksum;
    IsSourceUnusable = m_Source.Checksum != SSha256() && m_Source.Checksum != checksum;
    if (IsSourceUnusable) return { kOtherFileSent };
    if (SResult installed = m_Incoming->Install(); !installed) return installed;
    // The file gets the server's date, because the next check compares that, and because the player's clock may be
    // wrong.
    if (m_Transfer && m_Transfer->LastModified != 0)
        SetFileLastWriteTime(m_Incoming->GetTarget().GetFullFileName(), m_Transfer->LastModified);
    if (!PackDesc) return {};

    CSystemPackDesc& desc = *PackDesc;
    CSystemFid* file = &m_Incoming->GetTarget();
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (packs && packs->IsInCacheFolder(desc)) {
        file = MoveWithinCache(
            *file, CSystemPackManager::MakeCacheFileName(desc.Name, isKnownByContent ? checksum : desc.Checksum));
        if (file) packs->AddToCacheSize(*file);
    }
    if (!file) return { u"The file cannot be moved into its place" };
    const CMwNodRef<CSystemFid> old = desc.GetFid();
    // The new file may lie where the old one was. Then the second SetFid would do nothing without the first, and the
    // archive that was loaded from the old file would stay in use.
    desc.SetFid(nullptr);
    desc.SetFid(file);
    if (isKnownByContent) desc.SetChecksum(checksum);
    desc.IsValid = true;
    if (old && old != file && packs && !packs->FindByFid(old.Get())) old->DeleteOnDisk(true);
    desc.MarkUsed();
    if (packs && packs->GetCacheMaxBytes() != 0) packs->TrimCache(true);
    return { desc.GetFid() ? u"" : u"The cache has no room for the file" };
}

void CGameNetDataDownload::Pause()
{
    if (IsPaused || IsFinished) return;
    if (m_Transfer && m_Server) return m_Server->StopDownload(*m_Transfer);
    StopAll();
    SetPausedAndTell();
}

void CGameNetDataDownload::Resume()
{
    if (!IsPaused || IsFinished) return;
    IsPaused = false;
    if (!m_Transfer || !m_Server) return Start();
    ReturnedError = 0;
    m_Server->ResumeDownload(*m_Transfer);
}

void CGameNetDataDownload::Cancel()
{
    if (!IsFinished) End(kNetCancelled);
}

void CGameNetDataDownload::EndIfOverdue(s32 maxDurationMs)
{
    // The duration is compared as a signed number, because it can be below 0: CMwTimer::AdvanceBy may set the engine's
    // clock back a little.
    const s32 time = m_Transfer ? s32(m_Transfer->GetTransferTime()) : 0;
    u32 received, total;
    GetProgress(&received, &total);
    // A slow line needs longer for a large file. Only less than a byte per ms counts as standing still.
    if (m_Transfer && time >= maxDurationMs && s32(received) < time) End(kNoContent);
}

bool CGameNetDataDownload::SetUrl(const CFastString& url)
{
    if (!IsWebUrl(url) || (m_Transfer && !m_Transfer->SetUrl(url))) return false;
    m_Source.Url = url;
    return true;
}

// Ends the check and the transfer. Their results are then ignored.
void CGameNetDataDownload::StopAll()
{
    const auto check = std::exchange(m_WebDateCheck, {});
    const auto transfer = std::exchange(m_Transfer, {});
    if (check && m_Server) m_Server->CancelCheck(*check);
    if (transfer && m_Server) m_Server->CancelDownload(*transfer);
}

void CGameNetDataDownload::SetPausedAndTell()
{
    IsPaused = true;
    Tell();
}

void CGameNetDataDownload::End(s32 error)
{
    ReturnedError = error;
    IsPaused = false;
    IsFinished = true;
    m_Incoming = nullptr;
    StopAll();
    Tell();
}

void CGameNetDataDownload::Tell()
{
    const CMwNodRef<CGameNetDataDownload> held(this);
    FirstObserver(*this);
    for (const FPauseOrEndObserver& observer : std::vector(Observers)) observer(*this);
}

u32 CGameNetDataDownload::CountCallers() const
{
    return m_WaiterCount + u32(std::ranges::count_if(Observers, &FPauseOrEndObserver::operator bool));
}
bool CGameNetDataDownload::HasSeveralCallers() const { return CountCallers() > 1; }

CGameNetDataDownload::CWaiter::~CWaiter()
{
    --m_Download->m_WaiterCount;
    if (m_Download->CountCallers() == 0) m_Download->Cancel();
}
