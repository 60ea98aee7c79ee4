/*
 * Fetches the file of a CNetFileTransferDownload from a web address, with CNetMasterServer doing
 * the requests. Step starts, resumes or pauses the request, as m_Download permits, and OnDownload
 * passes each part that arrives on to m_Download for writing. The position, the temporary file and
 * the active source are kept in m_Download, so another attempt can go on where an earlier one
 * stopped. CancelForNow lets the source be tried again, while End is final.
 */
#include "net/transfer/url_source.h"

#include "net/transfer/file_transfer.h"

MW_CLASS_TABLE(CNetURLSource) = {
    .ClassId = 0x12030000,
    .Members = {
        FIELD(URLSourceState, .Access = kRead, .Values = {"URLSource_WaitingConnection", "URLSource_Transfer", "URLSource_Done"}),
        VALUE(CNetFileTransferDownload*, Download, .Access = kRead, GET(GetDownload)),
        FIELD(MasterServerDownload, .Target = ClassIdOf<CMwNod>, .Access = kRead),
        VALUE(CFastString, Url, .Access = kRead, GET(GetUrl)),
    },
};

static CFastString NameWebServer(const CFastString& url)
{
    const SHttpUrl parts = ParseHttpUrl(url);
    return parts.Server + ':' + std::to_string(parts.Port);
}

// Server is made from the member Url, because the parameter has been moved from by then. This
// requires Url to be declared before Server in the class.
CNetURLSource::CNetURLSource(CNetFileTransferDownload& download, CFastString url, bool isFromPeer)
    : Url(std::move(url)), Server(NameWebServer(Url)), IsFromPeer(isFromPeer), m_Download(download)
{
}

// The callback that Start hands over holds a plain pointer to this object, so the request has to
// be cancelled before the object goes.
CNetURLSource::~CNetURLSource() { CancelWebDownload(); }

// OnDownload ignores what the cancelled download still reports.
void CNetURLSource::CancelWebDownload()
{
    // The member is cleared before the cancellation, which is how OnDownload recognises late
    // reports. The local reference keeps the request alive until its time has been added and it
    // has been cancelled.
    const CMwNodRef<CNetMasterServerDownload> download = std::exchange(MasterServerDownload, nullptr);
    if (!download) return;
    m_EarlierTime += download->GetTransferTime();
    if (CNetMasterServer* const master = m_Download.Manager.MasterServer.Get()) master->CancelDownload(*download);
}

// Adds up the requests made so far. CancelWebDownload moves the time of a request into
// m_EarlierTime and clears the member together, so none is counted twice.
u32 CNetURLSource::GetTransferTime() const
{
    return m_EarlierTime + (MasterServerDownload ? MasterServerDownload->GetTransferTime() : 0);
}

void CNetURLSource::UpdatePriority()
{
    CNetMasterServer* const master = m_Download.Manager.MasterServer.Get();
    if (!MasterServerDownload || !master) return;
    m_Download.IsNearFinished = false;
    master->SetDownloadPriority(*MasterServerDownload, m_Download.GetUrlPriority());
}

void CNetURLSource::Step()
{
    CNetMasterServer* const master = m_Download.Manager.MasterServer.Get();
    const bool isActive = URLSourceState == EState::Transfer;
    // Ends the source if CNetMasterServer, which fetches files from the web, is gone or was shut down.
    if (!master || (MasterServerDownload && MasterServerDownload->Finished)) return End();
    // An active source whose request was cancelled gets a new one here. The next branch can
    // therefore rely on MasterServerDownload being set.
    if (isActive ? m_Download.MayTransfer && !MasterServerDownload : m_Download.CanStartUrlSource(*this))
        Start(*master);
    else if (isActive && m_Download.MayTransfer)
        master->ResumeDownload(*MasterServerDownload);
    else if (isActive && MasterServerDownload) {
        m_Download.IsNearFinished = false;
        master->StopDownload(*MasterServerDownload);
    }
}

void CNetURLSource::Start(CNetMasterServer& master)
{
    // Bytes from two addresses must not be mixed in one file, so a change of address starts from
    // nothing. With the same address the request goes on at CurrentOffset. This has to happen
    // before the options are made, since RangeStart is taken from CurrentOffset.
    if (!EqualsNoCase(Url, m_Download.LastUrlUsed) || m_Download.CurrentOffset == 0) {
        m_Download.DiscardTempFile();
        m_Download.LastUrlUsed = Url;
        m_EarlierTime = 0;
    }
    URLSourceState = EState::Transfer;
    m_Download.ActiveUrlSource = this;
    m_Download.IsNearFinished = false;
    const SNetDownloadOptions options = { .Priority = m_Download.GetUrlPriority(),
                                          .RangeStart = m_Download.CurrentOffset,
                                          .AllowRedirect = true,
                                          .HandOverParts = true,
                                          .MaxSize = m_Download.Manager.GetMaxDownloadFileSize(),
                                          .Restrictions = m_Download.GetUrlRestrictions(!IsFromPeer) };
    // Keeps this object alive until the call is over, in case a callback or End leads to the
    // release of the source.
    const CMwNodRef<CNetURLSource> held(this);
    if (!master.StartGet(&MasterServerDownload, Url, options,
                         [this](CNetMasterServerDownload& download) { OnDownload(download); }))
        End();
}

// Unlike End, this does not report the source as lost, and it leaves the temporary file for a
// later Start.
void CNetURLSource::CancelForNow()
{
    CancelWebDownload();
    URLSourceState = EState::WaitingConnection;
    m_Download.ActiveUrlSource = nullptr;
}

// Works once. The state is set to Done before m_Download is told, so a call that comes back here
// returns at once.
void CNetURLSource::End(bool tellOthersIfLast)
{
    if (URLSourceState == EState::Done) return;
    CancelWebDownload();
    URLSourceState = EState::Done;
    if (m_Download.ActiveUrlSource == this) m_Download.ActiveUrlSource = nullptr;
    m_Download.IsNearFinished = false;
    m_Download.OnSourceLost(tellOthersIfLast);
    if (tellOthersIfLast) m_Download.AskPeersIfNoUrlIsLeft();
}

void CNetURLSource::OnDownload(CNetMasterServerDownload& download)
{
    if (&download != MasterServerDownload.Get()) return;
    const CMwNodRef<CNetURLSource> held(this);
    // A server may answer with a web page in place of the file. The start of the data shows this,
    // so the check is made while nothing has been received, and a page counts as a failure.
    const bool isPage = m_Download.CurrentOffset == 0 && IsWebPage(download.Data);
    const bool hasFailed = download.ErrorCode != 0 || isPage;
    if (!download.Data.empty() && !hasFailed) {
        if (m_Download.TotalSize == 0) m_Download.TotalSize = download.ExpectedSize;
        // Takes the bytes out of the request, so that the next call does not write them again.
        m_Download.QueueWrite(std::exchange(download.Data, {}));
    }
    if (!download.Finished && !isPage) return; // only a part has come, or the download is paused
    // A request that finished without getting past the position it started from brought nothing,
    // and does not count as success.
    const bool isWhole = !hasFailed && download.RangeStart > download.Options.RangeStart;
    if (isWhole) {
        // The size that was really received replaces the one the server announced.
        m_Download.TotalSize = m_Download.CurrentOffset;
        if (!IsFromPeer) m_Download.Url = Url;
    }
    // The source is closed before the download is told that its data is complete, so it is no
    // longer the active one by then.
    End();
    if (isWhole) m_Download.OnDataComplete();
}
