#include "net/master/transfer_queue.h"

#include "net/master/server.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

bool CNetMasterTransfer::SetUrl(std::string_view url)
{
    SHttpUrl parts = ParseHttpUrl(url);
    Server = std::move(parts.Server);
    Path = std::move(parts.Path);
    Port = parts.Port;
    IsSecure = parts.IsSecure;
    ErrorCode = Server.empty() ? kNetInvalidUrl : 0;
    return !Server.empty();
}

bool CNetMasterTransferQueue::Start(CNetMasterTransfer& transfer, const CFastString& url, bool mayBeLocal)
{
    const bool isLocal = mayBeLocal && EqualsNoCase(std::string_view(url).substr(0, 7), "file://");
    if (!isLocal) {
        const bool isUsable = transfer.SetUrl(url);
        m_Server.LastError = transfer.ErrorCode;
        if (!isUsable) return false;
        Insert(&transfer);
        StartWaitingTransfers();
        return true;
    }
    transfer.Path = url;
    transfer.Port = 0;
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const CSystemFid* const file = packs ? packs->FileUrlToFid(url) : nullptr;
    if (!file || !transfer.TakeLocalFile(*file)) transfer.ErrorCode = kNetInvalidUrl;
    m_Server.LastError = transfer.ErrorCode;
    transfer.Finished = true;
    transfer.RunCallback();
    return true;
}

void CNetMasterTransferQueue::Insert(CMwNodRef<CNetMasterTransfer> transfer)
{
    const auto place =
        std::ranges::upper_bound(m_Transfers, transfer->Priority, {}, [](const auto& each) { return each->Priority; });
    m_Transfers.insert(place, std::move(transfer));
}

CNetMasterTransferQueue::FTransfers::iterator CNetMasterTransferQueue::Find(const CNetMasterTransfer& transfer)
{
    return std::ranges::find_if(m_Transfers, [&](const auto& each) { return each.Get() == &transfer; });
}

void CNetMasterTransferQueue::StartWaitingTransfers()
{
    // The web library sends no more requests than this to one server at a time (CURLMOPT_MAX_HOST_CONNECTIONS). Further
    // ones would only take the places of transfers from other servers.
    constexpr size_t kMaxOfServer = 6;
    FTransfers running = m_Transfers;
    std::erase_if(running, [](const auto& each) { return !each->IsRunning(); });
    for (size_t i = 0; i < m_Transfers.size(); ++i) {
        const CMwNodRef<CNetMasterTransfer> transfer = m_Transfers[i];
        if (!transfer->IsWaiting()) continue;
        FTransfers rivals = running;
        std::erase_if(rivals, [&](const auto& each) {
            return each->Port != transfer->Port || !EqualsNoCase(each->Server, transfer->Server);
        });
        const bool isServerBusy = rivals.size() >= kMaxOfServer;
        if (!isServerBusy) rivals = running;
        if (isServerBusy || running.size() >= m_MaxRunning) {
            // The least urgent transfer that may be interrupted. If several are equally urgent, it is the one that was
            // started last.
            std::erase_if(rivals, [](const auto& each) { return !each->IsInterruptible(); });
            const auto last = std::ranges::max_element(
                rivals, {}, [](const auto& each) { return std::pair(each->Priority, each->m_StartNumber); });
            // When the interrupted transfer has stopped, OnResult() calls StartWaitingTransfers() again.
            if (last != rivals.end() && (*last)->Priority > transfer->Priority) return Interrupt(**last);
            if (!isServerBusy) return;
        } else if (Launch(*transfer))
            running.push_back(transfer);
        else {
            m_Server.LastError = transfer->ErrorCode;
            const std::weak_ptr<const void> life = m_Server.GetLifeUntilShutdown();
            Finish(*transfer);
            if (!life.expired()) StartWaitingTransfers();
            return;
        }
    }
}

bool CNetMasterTransferQueue::Launch(CNetMasterTransfer& transfer)
{
    CNetHttpClient* const client =
        m_Server.GetHttpClient(transfer.Server, transfer.Port, transfer.GetContext(), transfer.IsSecure);
    if (client) client->Restrictions = transfer.Restrictions;
    transfer.HttpResult = client ? transfer.Send(*client) : nullptr;
    if (client) client->Restrictions = {}; // resets the limits, because other transfers use the same client
    if (!transfer.HttpResult) {
        transfer.ErrorCode = kNetNoInternet;
        return false;
    }
    transfer.m_StartNumber = ++m_StartCount;
    transfer.HttpResult->OnFinished = [this, life = m_Server.GetLifeUntilShutdown(),
                                       held = CMwNodRef<CNetMasterTransfer>(&transfer)](CNetHttpResult& result) {
        if (!life.expired()) OnResult(*held, result);
    };
    return true;
}

void CNetMasterTransferQueue::OnResult(CNetMasterTransfer& transfer, CNetHttpResult& result)
{
    const std::weak_ptr<const void> life = m_Server.GetLifeUntilShutdown();
    const bool isInterrupted = std::exchange(transfer.m_IsInterrupted, false);
    if (transfer.TakeResultAndCheckFinished(result))
        Finish(transfer);
    else if (isInterrupted)
        transfer.HttpResult = nullptr;
    else
        KeepStoppedOrFinish(transfer);
    if (!life.expired()) StartWaitingTransfers();
}

void CNetMasterTransferQueue::Finish(CNetMasterTransfer& transfer)
{
    const CMwNodRef<CNetMasterTransfer> held(&transfer);
    transfer.Finished = true;
    std::erase(m_Transfers, held);
    transfer.RunCallback();
}

// Stops a running transfer, so that another can run. The stopped transfer waits again, and its owner is not told,
// unless the transfer proves to be complete or faulty.
void CNetMasterTransferQueue::Interrupt(CNetMasterTransfer& transfer)
{
    transfer.m_IsInterrupted = true;
    transfer.HttpResult->Stop();
}

void CNetMasterTransferQueue::Stop(CNetMasterTransfer& transfer)
{
    if (transfer.Stopped || transfer.Finished) return;
    if (transfer.IsRunning()) return transfer.HttpResult->Stop();
    KeepStoppedOrFinish(transfer);
}

void CNetMasterTransferQueue::KeepStoppedOrFinish(CNetMasterTransfer& transfer)
{
    transfer.Stopped = true;
    if (!transfer.IsResumableAfterStop()) return Finish(transfer);
    transfer.HttpResult = nullptr;
    transfer.RunCallback();
}

bool CNetMasterTransferQueue::Resume(CNetMasterTransfer& transfer)
{
    if (!transfer.Stopped || transfer.Finished) return false;
    transfer.Stopped = false;
    StartWaitingTransfers();
    return true;
}

void CNetMasterTransferQueue::Cancel(CNetMasterTransfer& transfer)
{
    if (transfer.Finished) return;
    if (transfer.IsRunning()) return transfer.HttpResult->Cancel();
    transfer.ErrorCode = kNetCancelled;
    Finish(transfer);
}

void CNetMasterTransferQueue::SetPriority(CNetMasterTransfer& transfer, u32 priority)
{
    const auto found = Find(transfer);
    if (found == m_Transfers.end()) return;
    const CMwNodRef<CNetMasterTransfer> held = *found;
    m_Transfers.erase(found);
    transfer.Priority = priority;
    Insert(held);
    const auto running = std::ranges::count_if(m_Transfers, [](const auto& each) { return each->IsRunning(); });
    const bool isOvertaken = running >= m_MaxRunning && std::any_of(m_Transfers.begin(), Find(transfer),
                                                                    [](const auto& each) { return each->IsWaiting(); });
    if (isOvertaken && transfer.IsRunning() && transfer.IsInterruptible())
        Interrupt(transfer);
    else
        StartWaitingTransfers();
}

void CNetMasterTransferQueue::ClearWithoutCallbacks()
{
    for (const auto& transfer : std::exchange(m_Transfers, {})) {
        transfer->ErrorCode = kNetCancelled;
        transfer->Finished = true;
    }
}

s32 CNetMasterTransferQueue::GetWaitingRank(const CNetMasterTransfer& transfer, u32 minPriority) const
{
    s32 rank = 0;
    for (const auto& each : m_Transfers) {
        if (each.Get() == &transfer) return rank;
        if (!each->Stopped && (minPriority == 0xFFFFFFFF || each->Priority >= minPriority)) ++rank;
    }
    return -1;
}

u32 CNetMasterTransferQueue::CountRunningAndWaiting(u32 lowPriority, u32 highPriority) const
{
    return u32(std::ranges::count_if(m_Transfers, [&](const auto& each) {
        return !each->Stopped && each->Priority >= lowPriority && each->Priority <= highPriority;
    }));
}
