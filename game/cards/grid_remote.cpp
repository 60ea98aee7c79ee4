#include "core/text/format.h"
#include "game/cards/grid.h"
#include "game/online/remote_buffer_pool.h"

#include <algorithm>

CGameControlGrid::~CGameControlGrid() { LeaveRemoteBuffer(); }

void CGameControlGrid::JoinRemoteBuffer()
{
    m_RemoteBuffer = Remote_Pool ? Remote_Pool->GetBuffer(m_RemoteParams) : nullptr;
    if (m_RemoteBuffer)
        m_RemoteUserIndex = m_RemoteBuffer->RegisterUser({ { *this, &CGameControlGrid::OnRemoteRangeUpdating },
                                                           { *this, &CGameControlGrid::OnRemoteRangeReceived },
                                                           { *this, &CGameControlGrid::OnRemotePageCompleted } });
    UpdateNavigationButtons(); // unlocks the buttons if they were locked while a page of the former list was awaited
}

void CGameControlGrid::LeaveRemoteBuffer()
{
    if (m_RemoteBuffer) m_RemoteBuffer->UnregisterUser(m_RemoteUserIndex);
    m_RemoteBuffer = nullptr;
    PendingPage = kUnknown; // the grid no longer waits for a page of the list that it has left
}

void CGameControlGrid::SetRemotePool(CGameRemoteBufferPool* pool)
{
    if (pool == Remote_Pool.Get()) return;
    LeaveRemoteBuffer();
    Remote_Pool = pool;
    JoinRemoteBuffer();
}

void CGameControlGrid::SetRemoteParams(const CGameMasterServerRequestParams& params)
{
    if (m_RemoteBuffer && Remote_Pool && Remote_Pool->GetBuffer(params) == m_RemoteBuffer.Get()) return;
    LeaveRemoteBuffer();
    m_RemoteParams = params;
    JoinRemoteBuffer();
}

// Pages.

void CGameControlGrid::RequestPage(u32 page)
{
    using enum CGameRemoteBuffer::EStatus;
    const auto held = Hold(this);
    const u32 first = GetFirstItemOf(page), last = GetFirstItemOf(page + 1) - 1;
    PendingPage = page;
    CGameRemoteBuffer::FItems items;
    const auto status = m_RemoteBuffer ? m_RemoteBuffer->GetRange(m_RemoteUserIndex, first, last, &items) : Failed;
    if (status == Failed)
        CancelPendingPage();
    else if (status != Pending)
        OnRemoteRangeReady(first, last);
    UpdateNavigationButtons();
}

void CGameControlGrid::CancelPendingPage()
{
    PendingPage = kUnknown;
    OnCurrentPageChanged();
}

bool CGameControlGrid::IsRangeOnPage(u32 page, u32 first, u32 last) const
{
    const u64 pageSize = std::max(GetItemsPerPage(), 1u);
    return page != kUnknown && last >= page * pageSize && first < (page + 1) * pageSize;
}

bool CGameControlGrid::IsRangeShownOrAwaited(u32 first, u32 last) const
{
    return DataMode == kRemoteItems &&
           (IsRangeOnPage(CurrentPage, first, last) || IsRangeOnPage(PendingPage, first, last));
}

void CGameControlGrid::OnRemoteRangeUpdating(u32 first, u32 last, bool& isInterested)
{
    isInterested = isInterested || IsRangeShownOrAwaited(first, last);
}

bool CGameControlGrid::OnRemoteRangeReady(u32 first, u32 last)
{
    const bool isShown = m_RemoteBuffer && IsRangeShownOrAwaited(first, last);
    m_RangeReadyCallback(isShown);
    return isShown;
}

// Called when a request has ended, after the items that it brought were shown. If the grid still awaits a page then,
// and this page is no longer on its way, its request has failed, or the page has no items.
void CGameControlGrid::OnRemotePageCompleted(s32 error, const CFastStringInt&, bool)
{
    if (PendingPage == kUnknown || !m_RemoteBuffer) return;
    const u32 first = GetFirstItemOf(PendingPage);
    // The grid goes on waiting while PendingPage is still on its way.
    if (m_RemoteBuffer->IsRangePending(first, GetFirstItemOf(PendingPage + 1) - 1)) return;
    if (error != 0)
        CancelPendingPage();
    else
        OnRemoteRangeReady(first, first);
}

// How many items the remote list has.

u32 CGameControlGrid::GetRemoteTotalCount() const
{
    return m_RemoteBuffer && m_RemoteBuffer->TotalCount != kUnknown ? m_RemoteBuffer->TotalCount : 0;
}

CFastString CGameControlGrid::GetRemoteCounts() const
{
    if (!m_RemoteBuffer) return "0";
    CFastString text;
    for (const u32 count : { m_RemoteBuffer->SpecificCount, m_RemoteBuffer->TotalCount })
        if (count != kUnknown) text += (text.empty() ? "" : " / ") + Grouped(count);
    return text;
}
