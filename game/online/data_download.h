#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"

#include <functional>

class CNetMasterServerDownload;
class CNetMasterServerRequest;

// Data on its way from the online services: first the question where it is, then the file itself.
class CGameNetDataDownload : public CMwNod {
    MW_CLASS(CGameNetDataDownload, CMwNod)

    using FListener = std::function<void(CGameNetDataDownload&)>;

    explicit CGameNetDataDownload(CMwNod* target = nullptr) : Target(target) {}
    CGameNetDataDownload(CMwNod* owner, CFastString locator) : Owner(owner), Locator(std::move(locator)) {}

    // For whoever tells of the end of any: others than this one's are none of its business.
    void OnRequestEnded(const CNetMasterServerRequest& request);
    void OnTransferEnded(const CNetMasterServerDownload& transfer);

    void GetProgress(u32* done, u32* total) const;
    u32 GetCurrentPartSize() const;
    bool IsTransferPartActive() const;

    CMwNodRef<CMwNod> Target;
    CMwNodLink<CMwNod> Owner;
    CFastString Locator;
    CMwNodRef<CNetMasterServerRequest> Request;
    CMwNodRef<CNetMasterServerDownload> Transfer;
    FListener RequestListener, TransferListener;
    u32 ReturnedError = 0;
    bool CheckUpToDate = true, PauseOnError = false;
    bool IsPaused = false, IsFinished = false;
};
