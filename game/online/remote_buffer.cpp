/*
 * Keeps a list from the master server in pages, each with its own run of slots in Datas. A reader
 * registers and asks for items; a page that is missing or old is marked as pending and requested,
 * and the reader is noted in it. OnDataReceived fills the slots, and CompletePage ends the wait
 * and tells the readers. A page with a request normally completes when that request ends, one
 * without as soon as its data come. m_Pending points into m_Pages, which works because a map does
 * not move its entries and no page is erased.
 */
#include "game/online/remote_buffer.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/online/master_server_request.h"

#include <algorithm>

MW_CLASS_TABLE(CGameRemoteBuffer) = {
    .ClassId = 0x0302A000,
    .Members = {
        NODE(LocalData, CMwNod, .Access = kRead),
        VALUE(CFastString, LastServerUpdate, .Access = kRead, GET(GetLastServerUpdate)),
        VALUE(bool, UseRefs, .Access = kRead, GET(GetUseRefs)),
        FIELD(Mode, .Access = kRead, .Values = {"None", "Get", "Set", "Get/Set"}),
        FIELD(TotalCount, .Access = kRead),
        FIELD(SpecificCount, .Access = kRead),
        FIELD(PerPageCount, .Access = kRead),
        FIELD(CacheDuration, .Access = kRead),
        VALUE(u32, RegisteredUsersCount, .Access = kRead, GET(GetRegisteredUsersCount)),
        NODE(Datas, CMwNod),
    },
};

// PerPageCount must be at least 1, because item indices are divided by it to find their page.
CGameRemoteBuffer::CGameRemoteBuffer(CGameMasterServerRequestParams params, FGameGetRemotePage getPage,
                                     u32 cacheDuration, u32 perPageCount)
    : PerPageCount(std::clamp(perPageCount, 1u, kMaxPerPage)), CacheDuration(cacheDuration),
      m_Params(std::move(params)), m_GetPage(getPage)
{
}

CGameRemoteBuffer::~CGameRemoteBuffer()
{
    for (SPage* const page : std::exchange(m_Pending, {})) {
        if (!page->Request) continue;
        // The calls are removed before Cancel, so that cancelling cannot call back into a list
        // that is being destroyed.
        page->Request->OnSucceeded = page->Request->OnFailed = {};
        page->Request->Cancel();
    }
}

u32 CGameRemoteBuffer::RegisterUser(SGameRemoteBufferUser user)
{
    // A free place is used again, so an index may belong to another user after UnregisterUser.
    // Whoever unregisters must forget the index.
    const auto place = std::ranges::find(m_Users, nullptr);
    const u32 index = u32(place - m_Users.begin());
    if (place == m_Users.end()) m_Users.emplace_back();
    m_Users[index] = std::make_shared<const SGameRemoteBufferUser>(std::move(user));
    return index;
}

bool CGameRemoteBuffer::UnregisterUser(u32 index)
{
    if (index >= m_Users.size()) return false;
    // nobody calls this user any more, because pages that it waits for only have weak pointers to it
    m_Users[index] = nullptr;
    return true;
}

CGameRemoteBuffer::SPage& CGameRemoteBuffer::FindOrCreatePage(u32 pageIndex)
{
    // Slots are given out in the order in which pages are first asked for. With 10 items per page,
    // asking for page 3 and then page 0 gives them FirstSlot 0 and 10, so item 5 is in Datas[15].
    const auto [place, isNew] = m_Pages.try_emplace(pageIndex, SPage{ .FirstSlot = Datas.size() });
    if (isNew) Datas.resize(Datas.size() + PerPageCount);
    return place->second;
}

bool CGameRemoteBuffer::IsPending(const SPage& page) const
{
    return std::ranges::find(m_Pending, &page) != m_Pending.end();
}

CGameRemoteBuffer::EStatus CGameRemoteBuffer::GetPageStatus(u32 user, u32 pageIndex)
{
    SPage& page = FindOrCreatePage(pageIndex);
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs();
    // The unsigned difference stays right when the clock wraps around to 0. With a CacheDuration
    // of 0, a page is old at once.
    if (!page.FetchTime || now - *page.FetchTime >= CacheDuration) {
        if (!IsPending(page) && !RequestPage(pageIndex, page)) return EStatus::Failed;
        // Checked again after the request, because an answer that came at once has already ended
        // the wait. An unknown user also gets Pending, but no call later.
        if (IsPending(page)) {
            const FUser waiting = user < m_Users.size() ? m_Users[user] : nullptr;
            const auto isSame = [&](const auto& each) { return each.lock() == waiting; };
            if (waiting && std::ranges::none_of(page.Waiting, isSame)) page.Waiting.push_back(waiting);
            return EStatus::Pending;
        }
    }
    return page.FilledCount == 0 ? EStatus::Empty : EStatus::Ready;
}

// The page is marked as pending before it is requested, because the answer may be there at once.
bool CGameRemoteBuffer::RequestPage(u32 pageIndex, SPage& page)
{
    m_Params.Set("p", pageIndex);
    m_Params.Set("c", PerPageCount);
    m_Pending.push_back(&page);
    SGameRemotePageRequest asked{ *this, m_Params, {} };
    m_GetPage(asked);
    if (!IsPending(page)) return true;
    if (asked.Request) {
        page.Request = asked.Request;
        // A handler that m_GetPage has set itself is kept. If it has set both, that code must end
        // the wait, for example with CompletePagesInRange.
        for (auto* const end : { &asked.Request->OnSucceeded, &asked.Request->OnFailed })
            if (!*end) *end = { *this, &CGameRemoteBuffer::OnRequestFinished };
    } else if (!asked.ComesWithoutRequest) {
        // Nothing is on its way. If the page stayed pending, GetPageStatus would never request it
        // again.
        std::erase(m_Pending, &page);
        return false;
    }
    return true;
}

CGameRemoteBuffer::EStatus CGameRemoteBuffer::GetRange(u32 user, u32 first, u32 last, FItems* items)
{
    const auto held = Hold(this);
    EStatus status = EStatus::Ready;
    // The counter has 64 bits so that the loop also ends if the last page is 0xFFFFFFFF, which is
    // possible with one item per page.
    for (u64 page = first / PerPageCount; page <= last / PerPageCount; ++page)
        status = std::max(status, GetPageStatus(user, u32(page)));
    if (status == EStatus::Ready) GetItems(first, last, items);
    return status;
}

CGameRemoteBuffer::EStatus CGameRemoteBuffer::GetOne(u32 user, u32 index, CMwNodRef<CMwNod>* item)
{
    const auto held = Hold(this);
    const EStatus status = GetPageStatus(user, index / PerPageCount);
    if (status == EStatus::Ready) GetItem(index, item);
    return status;
}

bool CGameRemoteBuffer::GetItems(u32 first, u32 last, FItems* items) const
{
    items->clear();
    const u32 firstPage = first / PerPageCount, lastPage = last / PerPageCount;
    for (auto it = m_Pages.lower_bound(firstPage); it != m_Pages.end() && it->first <= lastPage; ++it) {
        const auto& [index, page] = *it;
        // With 10 items per page, the range 8 to 21 takes slots 8 and 9 of page 0, all of page 1,
        // and slots 0 and 1 of page 2. Missing or short pages leave no gap, so a position in
        // `items` need not match the index in the list.
        const u32 start = index == firstPage ? first % PerPageCount : 0;
        const u32 end = std::min(page.FilledCount, index == lastPage ? last % PerPageCount + 1 : PerPageCount);
        const auto slots = Datas.begin() + ptrdiff_t(page.FirstSlot);
        if (start < end) items->insert(items->end(), slots + start, slots + end);
    }
    return !items->empty();
}

bool CGameRemoteBuffer::GetItem(u32 index, CMwNodRef<CMwNod>* item) const
{
    const auto page = m_Pages.find(index / PerPageCount);
    if (page == m_Pages.end()) return false;
    *item = Datas[page->second.FirstSlot + index % PerPageCount];
    return true;
}

void CGameRemoteBuffer::OnDataReceived(u32 first, u32 last, const FItems& items)
{
    const auto held = Hold(this);
    std::vector<std::weak_ptr<const SGameRemoteBufferUser>> interested;
    // Works on a copy of the users, because a call may register or unregister one. Those
    // interested are kept as weak pointers, so a user who leaves before the update is not called.
    for (const FUser& user : std::vector(m_Users)) {
        bool isInterested = false;
        if (user) user->IsInterested(first, last, isInterested);
        if (isInterested) interested.push_back(user);
    }

    const u32 now = CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs();
    // For an empty page, `last` is `first` - 1 and the count is 0, even if `first` is 0 and `last`
    // wraps around.
    const u32 count = last - first + 1, firstPage = first / PerPageCount;
    std::vector<SPage*> awaited;
    FItems former; // keeps the old items until all pages are filled, because destroying one may call other code
    // The first pass runs even for a count of 0, so that an empty page gets its fetch time and is
    // not requested again at once. With 10 per page, 25 items fill 10, 10 and 5 slots.
    for (u64 done = 0; done == 0 || done < count; done += PerPageCount) {
        SPage& page = FindOrCreatePage(u32(firstPage + done / PerPageCount));
        page.FetchTime = now;
        page.FilledCount = u32(std::min<u64>(count - done, PerPageCount));
        for (u32 i = 0; i < page.FilledCount; ++i) {
            CMwNodRef<CMwNod>& slot = Datas[page.FirstSlot + i];
            former.push_back(std::exchange(slot, done + i < items.size() ? items[done + i] : nullptr));
        }
        // A page with a request is left to OnRequestFinished. The others are completed after the
        // loop, when the slots are filled and OnUpdated has been called.
        if (IsPending(page) && !page.Request) awaited.push_back(&page);
    }

    for (const auto& each : interested)
        if (const FUser user = each.lock()) user->OnUpdated(first, last);
    for (SPage* const page : awaited) CompletePage(*page);
}

// Ends the wait for the page before its users are told, because a user may request the page again.
void CGameRemoteBuffer::CompletePage(SPage& page)
{
    const auto held = Hold(this);
    const bool isMorePending = m_Pending.size() > 1;
    // A page may already have been completed by a reader's call while it was in a caller's list;
    // then there is nothing left to do.
    if (std::erase(m_Pending, &page) == 0) return;
    // Taken out of the page first, because a reader may request the page again during OnCompleted
    // and so set a new request.
    const CMwNodRef<CGameMasterServerRequest> request = std::exchange(page.Request, nullptr);
    const s32 error = request ? request->ErrorCode : 0;
    const CFastStringInt text = request ? request->ErrorMessage : CFastStringInt();
    for (const auto& waiting : std::exchange(page.Waiting, {}))
        if (const FUser user = waiting.lock()) user->OnCompleted(error, text, isMorePending);
}

void CGameRemoteBuffer::OnRequestFinished(CGameMasterServerRequest& request)
{
    const auto page = std::ranges::find_if(m_Pending, [&](const SPage* each) { return each->Request == &request; });
    if (page != m_Pending.end()) CompletePage(**page);
}

void CGameRemoteBuffer::CompletePagesInRange(u32 first, u32 last)
{
    const auto held = Hold(this);
    // Collected before completing any, because the readers called by CompletePage may request
    // pages and change m_Pages and m_Pending.
    std::vector<SPage*> pages;
    for (auto& [index, page] : m_Pages)
        if (index >= first / PerPageCount && index <= last / PerPageCount && IsPending(page)) pages.push_back(&page);
    for (SPage* const page : pages) CompletePage(*page);
}

void CGameRemoteBuffer::ExpireIfParamIsTrue(std::string_view param)
{
    if (!m_Params.GetBool(param)) return;
    // Without a fetch time, the next GetPageStatus requests the page again. Its items stay, and
    // GetItems still gives them.
    for (auto& [index, page] : m_Pages) page.FetchTime.reset();
}

bool CGameRemoteBuffer::IsRangePending(u32 first, u32 last) const
{
    // Pages that were never asked for are not in the map and do not count as pending.
    const auto begin = m_Pages.lower_bound(first / PerPageCount), end = m_Pages.upper_bound(last / PerPageCount);
    return std::any_of(begin, end, [this](const auto& page) { return IsPending(page.second); });
}

void SGameRemoteBufferReader::Attach(CGameRemoteBuffer* buffer)
{
    Detach();
    m_Buffer = buffer;
    if (buffer) m_UserIndex = buffer->RegisterUser({ .OnCompleted = { *this, &SGameRemoteBufferReader::OnCompleted } });
}

void SGameRemoteBufferReader::Detach()
{
    if (m_Buffer) m_Buffer->UnregisterUser(m_UserIndex);
    m_Buffer = nullptr;
}

bool SGameRemoteBufferReader::Request(u32 index)
{
    using enum CGameRemoteBuffer::EStatus;
    CMwNodRef<CMwNod> item;
    // The item itself is dropped here; GetItem gives it later. Empty and Pending also count as
    // success, and WasReadyAtRequest tells whether there was no need to wait.
    const auto status = m_Buffer ? m_Buffer->GetOne(m_UserIndex, index, &item) : Failed;
    WasReadyAtRequest = status == Ready;
    return status != Failed;
}

void SGameRemoteBufferReader::OnCompleted(s32 error, const CFastStringInt& text, bool)
{
    // A success brings error 0, which replaces the error of an earlier page.
    ErrorCode = error;
    ErrorText = text;
}
