#pragma once

#include "control/lists/grid.h"
#include "core/nod_link.h"
#include "game/online/request_params.h"

#include <algorithm>

// Shows its items page by page. A screen may have buttons that turn the pages, an entry with the number of the page,
// and a control for one item that is seen on every page, such as the player's own. The items are in the grid, or come
// page by page from the master server.
class CGameControlGrid : public CControlGrid {
    MW_CLASS(CGameControlGrid, CControlGrid)

    static constexpr u32 kUnknown = 0xFFFFFFFF; // stands for no page, or for a count that is not known
    static constexpr u32 kMaxItemsPerPage = 0x10000;
    enum EDataMode : u32 { kLocalItems, kRemoteItems };

    ~CGameControlGrid() override;
    void OnArchiveRead() override;
    void Draw() override;

    virtual void SetDataMode(u32 mode); // modes that are not in `EDataMode` leave `PageCount` as it is
    u32 GetDataMode() const { return DataMode; }
    virtual u32 GetItemCount() const { return u32(GetChilds().size()); }
    virtual bool TryToSetPageSize(u32 rows, u32 columns); // returns false if a page would have too many items
    u32 GetItemsPerPage() const { return MaxPerColumn * MaxPerRow; }
    u32 GetPageCount() const { return PageCount; }
    u32 GetCurrentPage() const { return CurrentPage; }
    u32 GetItemCountOnPage(u32 page) const;
    u32 GetItemCountOnCurrentPage() const { return GetItemCountOnPage(CurrentPage); }

    void SetCurrentPage(u64 page, bool force = false);           // goes to the last page if there are not so many
    void GoToFirstPage(bool force) { SetCurrentPage(0, force); } // `force`: updates the page even if it is shown
    void OnFirstPage() { SetCurrentPage(0); }
    void OnFastPreviousPage();
    void OnPreviousPage();
    void OnNextPage() { SetCurrentPage(u64(CurrentPage) + 1); }
    void OnFastNextPage() { SetCurrentPage(u64(CurrentPage) + FastNextPageCount); }
    void OnLastPage();
    virtual void OnCurrentPageChanged();
    void SetPageChangedCallback(const CMwNodCall<>& call) { m_PageChangedCallback = call; }

    void UpdatePageCount();
    void UpdatePageCounter();
    void UpdateNavigationButtons();
    void UpdateLocalData();
    // With `isHidden`, BaseLocalData is hidden, whatever HaveLocalData says.
    void SetLocalDataControlHidden(bool isHidden) { m_IsLocalDataControlHidden = isHidden; }

    // With kRemoteItems, the grid shows a list of the master server. The parameters choose this list from the pool. A
    // page is shown once the server has sent it.
    void SetRemotePool(CGameRemoteBufferPool* pool);
    void ClearRemotePool() { SetRemotePool(nullptr); }
    void SetRemoteParams(const CGameMasterServerRequestParams& params);
    const CGameMasterServerRequestParams& GetRemoteParams() const { return m_RemoteParams; }
    u32 GetRemoteTotalCount() const; // 0 while it is unknown
    void CancelPendingPage();
    // `call` is told whether the items that have come are on a page that is shown or awaited.
    void SetRangeReadyCallback(const CMwNodCall<bool>& call) { m_RangeReadyCallback = call; }

    u32 FastNextPageCount = 10, FastPreviousPageCount = 10;
    u32 ForcedPageCount = kUnknown; // if given, the number of pages, whatever the number of items is
    bool ForceHideArrows = false, ForceHidePageCounter = false;
    bool HaveLocalData = false;
    bool HideLocalDataIfNone = true;
    CMwNodRef<CControlBase> BaseLocalData;

protected:
    // Called when the items from `first` to `last` have come, or are already here when the grid asks for them. Returns
    // true if these items belong to a page that is shown or awaited.
    virtual bool OnRemoteRangeReady(u32 first, u32 last);
    void RequestPage(u32 page);
    bool IsRangeOnPage(u32 page, u32 first, u32 last) const;
    bool IsRangeShownOrAwaited(u32 first, u32 last) const;
    u32 GetFirstItemOf(u32 page) const { return page * std::max(GetItemsPerPage(), 1u); }
    u32 ClampPage(u64 page, u32 pageCount) const;
    u32 CountPages(u32 itemCount) const;

    u32 MaxPerColumn = 10, MaxPerRow = 1; // the rows and the columns of a page
    u32 CurrentPage = 0, PageCount = kUnknown;
    u32 PendingPage = kUnknown; // the page that was asked for, and is not there yet
    u32 DataMode = kLocalItems;
    CMwNodLink<CGameRemoteBuffer> m_RemoteBuffer;

private:
    void JoinRemoteBuffer();
    void LeaveRemoteBuffer();
    void OnRemoteRangeUpdating(u32 first, u32 last, bool& isInterested);
    void OnRemoteRangeReceived(u32 first, u32 last) { OnRemoteRangeReady(first, last); }
    void OnRemotePageCompleted(s32 error, const CFastStringInt& text, bool isMorePending);
    CFastString GetRemoteCounts() const;

    struct SNavigation;
    static const SNavigation kNavigation[];
    void SetMaxPerColumn(u32 rows);
    void SetMaxPerRow(u32 columns);
    void SetPageMember(u32 page) { SetCurrentPage(page); }
    void GoToTypedPage(const CFastString& text);
    template <auto Control> void SetNavigationControl(CControlBase* control);
    void BindNavigation();
    void ArchivePages(CClassicArchive& archive);
    void ArchiveLocalDataControl(CClassicArchive& archive);

    CMwNodRef<CControlBase> ButtonFirstPage, ButtonFastPreviousPage, ButtonPreviousPage, EntryPageCounter,
        ButtonNextPage, ButtonFastNextPage, ButtonLastPage;
    CFastString StrPageCounter;
    CMwNodCall<> m_PageChangedCallback;
    bool m_IsLocalDataControlHidden = false, m_IsUpdatingLocalData = false;

    CMwNodLink<CGameRemoteBufferPool> Remote_Pool;
    CGameMasterServerRequestParams m_RemoteParams;
    u32 m_RemoteUserIndex = kUnknown; // the number by which the CGameRemoteBuffer knows this grid
    CMwNodCall<bool> m_RangeReadyCallback;
};
