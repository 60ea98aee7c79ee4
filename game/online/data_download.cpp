/*
 * Tells the listeners of a download when its own request or transfer has ended, and reports how
 * far the transfer has come.
 */
#include "game/online/data_download.h"

#include "net/master/download.h"
#include "net/master/request.h"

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

void CGameNetDataDownload::OnRequestEnded(const CNetMasterServerRequest& request)
{
    // Compared by address, so another request with equal content does not count. Without a
    // listener, the end goes unnoticed.
    if (&request == Request.Get() && RequestListener) RequestListener(*this);
}

void CGameNetDataDownload::OnTransferEnded(const CNetMasterServerDownload& transfer)
{
    if (&transfer == Transfer.Get() && TransferListener) TransferListener(*this);
}

void CGameNetDataDownload::GetProgress(u32* done, u32* total) const
{
    *done = *total = 0;
    // Without a transfer both stay 0, so a caller that divides by the total must expect 0.
    if (Transfer) Transfer->GetProgress(done, total);
}

u32 CGameNetDataDownload::GetCurrentPartSize() const
{
    return Transfer && Transfer->HttpResult ? Transfer->HttpResult->ExpectedSize : 0;
}

bool CGameNetDataDownload::IsTransferPartActive() const { return Transfer && Transfer->IsRunning(); }
