#pragma once

#include "control/lists/grid.h"
#include "core/nod_link.h"

// Shows its items by pages. A screen may have buttons that turn them, an entry with the number of the page, and a
// control for one item that is seen on every page, such as the player's own. The items lie here, or come page by page
// from the master server.
class CGameControlGrid : public CControlGrid {
    MW_CLASS(CGameControlGrid, CControlGrid)

    static constexpr u32 kUnknown = 0xFFFFFFFF; // of counts and pages
    static constexpr u32 kMaxItemsPerPage = 0x10000;
    enum EDataMode : u32 { kLocalItems, kRemoteItems };

    void OnArchiveRead() override;
    void Draw() override;

    virtual void SetDataMode(u32 mode); // the pages stay as they are in any other mode
    u32 GetDataMode() const { return DataMode; }
    virtual u32 GetItemCount() const { return u32(GetChilds().size()); }
    virtual bool SetPageSize(u32 rows, u32 columns); // false when these are too many
    u32 GetItemsPerPage() const { return MaxPerColumn * MaxPerRow; }
    u32 GetPageCount() const { return PageCount; }
    u32 GetCurrentPage() const { return CurrentPage; }
    u32 GetItemCountOnPage(u32 page) const;
    u32 GetItemCountOnCurrentPage() const { return GetItemCountOnPage(CurrentPage); }

    void SetCurrentPage(u64 page, bool force = false); // the last one when there are fewer
    void GoToFirstPage(bool notify);
    void OnFirstPage();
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
    void SetLocalDataHidden(bool isHidden) { m_IsLocalDataHidden = isHidden; } // whatever else is said of it

    u32 FastNextPageCount = 10, FastPreviousPageCount = 10;
    u32 ForcedPageCount = kUnknown; // given: whatever the number of items
    bool ForceHideArrows = false, ForceHidePageCounter = false;
    bool HaveLocalData = false;
    bool HideLocalDataIfNone = true;
    CMwNodRef<CControlBase> BaseLocalData;

protected:
    u32 ClampPage(u64 page, u32 count) const;
    u32 CountPages(u32 itemCount) const;

    u32 MaxPerColumn = 10, MaxPerRow = 1; // the rows and the columns of a page
    u32 CurrentPage = 0, PageCount = kUnknown;
    u32 PendingPage = kUnknown; // asked for, and not there yet
    u32 DataMode = kLocalItems;

private:
    struct SNavigation;
    static const SNavigation kNavigation[];
    void SetMaxPerColumn(u32 rows);
    void SetMaxPerRow(u32 columns);
    void SetPageByHand(u32 page) { SetCurrentPage(page); }
    void SetPageCounter(const CFastString& text);
    template <auto Control> void SetNavigationControl(CControlBase* control);
    void BindNavigation();
    void ArchivePages(CClassicArchive& archive);
    void ArchiveLocalData(CClassicArchive& archive);

    CMwNodRef<CControlBase> ButtonFirstPage, ButtonFastPreviousPage, ButtonPreviousPage, EntryPageCounter,
        ButtonNextPage, ButtonFastNextPage, ButtonLastPage;
    CFastString StrPageCounter;
    CMwNodCall<> m_PageChangedCallback;
    bool m_IsLocalDataHidden = false;
};
