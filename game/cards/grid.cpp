/*
 * Splits a grid into pages and runs the controls around it: page buttons, a page counter and a
 * control for local data. A button or typed number ends in SetCurrentPage, which clamps the page
 * and, for local items, stores it and redraws through OnCurrentPageChanged; for remote items it
 * calls RequestPage instead. Draw brings the surrounding controls up to date before the base class
 * draws the grid. `PageCount` can be kUnknown, so code that calculates with it has to test for
 * this first, while `CurrentPage` counts from 0 and is shown from 1.
 */
#include "game/cards/grid.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "core/members/member_path.h"
#include "core/text/format.h"
#include "game/online/remote_buffer_pool.h"
#include "scene/objects/mobil_ptr.h"

#include <algorithm>

// clang-format off
#define NAVIGATION(name) NODE(name, CControlBase, SET(SetNavigationControl<&Self::name>))

MW_CLASS_TABLE(CGameControlGrid) = {
    .ClassId = 0x030B9000,
    .Factory = MwNew<CGameControlGrid>,
    .Members = {
        FIELD(MaxPerColumn, SET(SetMaxPerColumn)),
        FIELD(MaxPerRow, SET(SetMaxPerRow)),
        FIELD(FastNextPageCount),
        FIELD(FastPreviousPageCount),
        FIELD(ForcedPageCount),
        FIELD(ForceHideArrows),
        FIELD(ForceHidePageCounter),
        FIELD(HaveLocalData),
        FIELD(HideLocalDataIfNone),
        FIELD(CurrentPage, SET(SetPageMember)),
        FIELD(PageCount),
        ACTION(UpdatePageCount),
        ACTION(UpdatePageCounter),
        ACTION(UpdateNavigationButtons),
        ACTION(UpdateLocalData),
        ACTION(OnCurrentPageChanged),
        NAVIGATION(ButtonFirstPage),
        NAVIGATION(ButtonFastPreviousPage),
        NAVIGATION(ButtonPreviousPage),
        NAVIGATION(EntryPageCounter),
        NAVIGATION(ButtonNextPage),
        NAVIGATION(ButtonFastNextPage),
        NAVIGATION(ButtonLastPage),
        NODE(BaseLocalData, CControlBase),
        ACTION(OnFirstPage),
        ACTION(OnFastPreviousPage),
        ACTION(OnPreviousPage),
        ACTION(OnNextPage),
        ACTION(OnFastNextPage),
        ACTION(OnLastPage),
        FIELD(StrPageCounter, SET(GoToTypedPage)),
        VALUE(u32, Remote_TotalCount, .Access = kRead, GET(GetRemoteTotalCount)),
        VALUE(CFastString, Remote_SpecificOverTotalCount, .Access = kRead, GET(GetRemoteCounts)),
        NODE(Remote_Pool, CGameRemoteBufferPool, SET(SetRemotePool)),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchivePages(archive))},
        {0x001, kSaved, STORES(it.ButtonFirstPage, it.ButtonLastPage)},
        {0x002, kSaved, STORES(it.ForceHideArrows)},
        {0x003, kSaved, STORES(it.ForceHidePageCounter)},
        {0x004, kReadOnly, STORES(it.BaseLocalData, it.HaveLocalData, it.HideLocalDataIfNone)},
        {0x005, kSaved, RUNS(it.ArchiveLocalDataControl(archive))},
    },
};
// clang-format on

void CGameControlGrid::ArchivePages(CClassicArchive& archive)
{
    DoFields(archive, MaxPerColumn, MaxPerRow);
    // Multiplied in 64 bits, because 65536 rows of 65536 columns would wrap to 0 in 32 bits and
    // pass the check.
    if (u64(MaxPerColumn) * MaxPerRow > kMaxItemsPerPage) archive.ThrowCorrupted("Too many items on a page");
    DoFields(archive, FastNextPageCount, FastPreviousPageCount, ButtonNextPage, ButtonPreviousPage, ButtonFastNextPage,
             ButtonFastPreviousPage, EntryPageCounter);
}

void CGameControlGrid::ArchiveLocalDataControl(CClassicArchive& archive)
{
    // DoMobilPtr works on a CSceneMobil, so the control goes through a local reference. A null is
    // accepted, but an object of another class is an error.
    CMwNodRef<CSceneMobil> control = BaseLocalData.Get();
    DoMobilPtr(archive, &control, true);
    BaseLocalData = NodAs<CControlBase>(control.Get());
    if (control && !BaseLocalData) archive.ThrowCorrupted("The object with the local data is not a control");
    DoFields(archive, HaveLocalData, HideLocalDataIfNone);
}

void CGameControlGrid::OnArchiveRead()
{
    CControlGrid::OnArchiveRead();
    // The controls were read straight into their fields, past SetNavigationControl, so they are
    // bound here.
    BindNavigation();
}

// The pages of the grid.

bool CGameControlGrid::TryToSetPageSize(u32 rows, u32 columns)
{
    if (u64(rows) * columns > kMaxItemsPerPage) return false;
    MaxPerColumn = rows;
    MaxPerRow = columns;
    return true;
}

void CGameControlGrid::SetMaxPerColumn(u32 rows) { g_MwIsValueRefused = !TryToSetPageSize(rows, MaxPerRow); }
void CGameControlGrid::SetMaxPerRow(u32 columns) { g_MwIsValueRefused = !TryToSetPageSize(MaxPerColumn, columns); }

u32 CGameControlGrid::CountPages(u32 itemCount) const
{
    const u32 pageSize = std::max(GetItemsPerPage(), 1u);
    // 25 items at 10 a page give 2 + 1 = 3 pages, 20 give 2, and none give 0. The page size counts
    // as at least 1, so that the division is defined.
    return itemCount / pageSize + (itemCount % pageSize != 0);
}

u32 CGameControlGrid::GetItemCountOnPage(u32 page) const
{
    if (PageCount == kUnknown) return kUnknown;
    const u32 itemCount = GetItemCount();
    if (page >= PageCount || itemCount == 0) return 0;
    // The last page holds what is left: for 25 items at 10 a page (24 % 10) + 1 = 5, and for 20
    // items (19 % 10) + 1 = 10, where a plain remainder would give 0.
    return page + 1 == PageCount ? (itemCount - 1) % std::max(GetItemsPerPage(), 1u) + 1 : GetItemsPerPage();
}

// Returns `page`, or the last of `pageCount` pages if there are fewer. If `pageCount` is unknown, the limit is a page
// whose items can still be numbered in 32 bits.
u32 CGameControlGrid::ClampPage(u64 page, u32 pageCount) const
{
    if (pageCount == kUnknown) pageCount = kUnknown / std::max(GetItemsPerPage(), 1u);
    // A count of 0 is treated as 1, so the result is page 0 instead of wrapping below zero.
    return u32(std::min<u64>(page, std::max(pageCount, 1u) - 1));
}

void CGameControlGrid::SetDataMode(u32 mode)
{
    // Page and pending request belong to the old mode, so both are reset before the count is
    // taken. Nothing is redrawn here.
    DataMode = mode;
    CurrentPage = 0;
    PendingPage = kUnknown;
    UpdatePageCount();
}

void CGameControlGrid::UpdatePageCount()
{
    // Remote items have no count but the forced one. In modes other than these two, `PageCount`
    // keeps its value.
    if (DataMode == kRemoteItems || (DataMode == kLocalItems && ForcedPageCount != kUnknown))
        PageCount = ForcedPageCount;
    else if (DataMode == kLocalItems)
        PageCount = CountPages(GetItemCount());
}

void CGameControlGrid::SetCurrentPage(u64 page, bool force)
{
    if (page == CurrentPage && !force) return;
    const u32 next = ClampPage(page, PageCount);
    if (DataMode == kLocalItems) {
        CurrentPage = next;
        OnCurrentPageChanged();
    } else if (DataMode == kRemoteItems && Remote_Pool)
        RequestPage(next);
}

void CGameControlGrid::OnPreviousPage()
{
    if (CurrentPage > 0) SetCurrentPage(CurrentPage - 1);
}

void CGameControlGrid::OnFastPreviousPage()
{
    // The step is cut to the pages there are: from page 3 with a step of 5, 3 - 3 = 0 instead of
    // an unsigned wrap.
    SetCurrentPage(CurrentPage - std::min(CurrentPage, FastPreviousPageCount));
}

void CGameControlGrid::OnLastPage()
{
    // Without a known end, this jumps ten fast steps ahead: from page 3 with a step of 5 to page
    // 53. The sum is taken in 64 bits, and SetCurrentPage limits it to 32 again.
    if (PageCount != kUnknown)
        SetCurrentPage(std::max(PageCount, 1u) - 1);
    else
        SetCurrentPage(CurrentPage + u64(10) * FastNextPageCount);
}

void CGameControlGrid::OnCurrentPageChanged()
{
    const auto held = Hold(this);
    m_PageChangedCallback();
    Draw();
}

// The controls around the grid.

struct CGameControlGrid::SNavigation {
    CMwNodRef<CControlBase> CGameControlGrid::*Control;
    const char* Member;
    enum { Back, Forth, Counter } Direction;
};

// The strings have to match names in the member table, because BindMember finds the members by
// name.
constexpr CGameControlGrid::SNavigation CGameControlGrid::kNavigation[] = {
    { &CGameControlGrid::ButtonFirstPage, "OnFirstPage", SNavigation::Back },
    { &CGameControlGrid::ButtonFastPreviousPage, "OnFastPreviousPage", SNavigation::Back },
    { &CGameControlGrid::ButtonPreviousPage, "OnPreviousPage", SNavigation::Back },
    { &CGameControlGrid::ButtonNextPage, "OnNextPage", SNavigation::Forth },
    { &CGameControlGrid::ButtonFastNextPage, "OnFastNextPage", SNavigation::Forth },
    { &CGameControlGrid::ButtonLastPage, "OnLastPage", SNavigation::Forth },
    { &CGameControlGrid::EntryPageCounter, "StrPageCounter", SNavigation::Counter },
};

template <auto Control> void CGameControlGrid::SetNavigationControl(CControlBase* control)
{
    this->*Control = control;
    BindNavigation();
}

void CGameControlGrid::BindNavigation()
{
    for (const SNavigation& each : kNavigation)
        if (CControlBase* const control = (this->*each.Control).Get()) control->BindMember(this, each.Member);
}

void CGameControlGrid::Draw()
{
    const auto held = Hold(this);
    UpdatePageCounter();
    UpdateNavigationButtons();
    UpdateLocalData();
    CControlGrid::Draw();
}

void CGameControlGrid::UpdatePageCounter()
{
    SetControlVisible(EntryPageCounter.Get(), !ForceHidePageCounter);
    StrPageCounter = Grouped(u64(CurrentPage) + 1);
    if (PageCount != kUnknown && PageCount != 0) StrPageCounter += '/' + Grouped(PageCount);
}

void CGameControlGrid::GoToTypedPage(const CFastString& text)
{
    u32 page = 0;
    // People count from 1: "3/12" becomes 3 and then page 2, and 0 counts as 1. Text that is no
    // number leaves the page as it is.
    if (!ParseNatural(std::string_view(text).substr(0, text.find('/')), &page)) return;
    SetCurrentPage(ClampPage(std::max(page, 1u) - 1, PageCount));
}

void CGameControlGrid::UpdateNavigationButtons()
{
    // With an unknown count or a single page, the buttons are hidden and their read-only state is
    // left as it was.
    const bool hasPages = PageCount != kUnknown && PageCount > 1;
    for (const SNavigation& each : kNavigation) {
        CControlBase* const button = each.Direction != SNavigation::Counter ? (this->*each.Control).Get() : nullptr;
        if (hasPages) {
            const bool isAtEnd = each.Direction == SNavigation::Back ? CurrentPage == 0 : CurrentPage + 1 >= PageCount;
            SetControlReadOnly(button, isAtEnd || PendingPage != kUnknown);
        }
        SetControlVisible(button, hasPages && !ForceHideArrows);
    }
}

void CGameControlGrid::UpdateLocalData()
{
    // Prevents an endless recursion, because a file may name this grid as its own `BaseLocalData`, or another grid that
    // leads back to this one.
    if (BaseLocalData.Get() == this || m_IsUpdatingLocalData) return;
    const auto held = Hold(this);
    m_IsUpdatingLocalData = true;
    // Without either flag the visibility is left alone, so whatever else set it keeps its say.
    if (m_IsLocalDataControlHidden || HideLocalDataIfNone)
        SetControlVisible(BaseLocalData.Get(), HaveLocalData && !m_IsLocalDataControlHidden);
    RefreshControl(BaseLocalData.Get());
    m_IsUpdatingLocalData = false;
}
