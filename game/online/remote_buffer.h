#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "game/online/request_params.h"
#include "system/packed_date_time.h"

#include <map>
#include <optional>

class CGameMasterServerRequest;

// The calls to a reader of a list. Each may be left out.
struct SGameRemoteBufferUser {
    // Called when the items from one index to another are about to change. If the reader sets the flag, OnUpdated is
    // called after the change.
    CMwNodCall<u32, u32, bool&> IsInterested;
    CMwNodCall<u32, u32> OnUpdated; // called after the items have changed, if IsInterested has set its flag
    // Called when a page that the reader waits for has come or failed. The values are the error or 0, the text of the
    // error, and whether other pages are still on their way.
    CMwNodCall<s32, const CFastStringInt&, bool> OnCompleted;
};

class CGameRemoteBuffer;

// How a page of a list is asked for. The answer fills the list.
struct SGameRemotePageRequest {
    CGameRemoteBuffer& List;
    const CGameMasterServerRequestParams& Params; // "p" is the page, "c" the number of items on each
    CMwNodRef<CGameMasterServerRequest> Request;  // empty: nothing was sent
    bool ComesWithoutRequest = false;
};
using FGameGetRemotePage = CMwNodCall<SGameRemotePageRequest&>;

// A list from the master server, which comes in pages. GetRange and GetOne request a page if it is missing or old; no
// page is renewed by itself. The old items stay until the new ones come.
class CGameRemoteBuffer : public CMwNod {
    MW_CLASS(CGameRemoteBuffer, CMwNod)

    enum class EMode : u32 { None, Get, Set, GetSet };
    // A range has the highest status that one of its pages has.
    enum class EStatus : u32 { Ready, Empty, Pending, Failed };
    using FItems = std::vector<CMwNodRef<CMwNod>>;

    CGameRemoteBuffer(CGameMasterServerRequestParams params, FGameGetRemotePage getPage, u32 cacheDuration,
                      u32 perPageCount);
    ~CGameRemoteBuffer() override;

    u32 RegisterUser(SGameRemoteBufferUser user);
    bool UnregisterUser(u32 index); // returns false if no user ever had this index
    // GetRange and GetOne request the pages that are missing or old. They give items only if the result is Ready.
    EStatus GetRange(u32 user, u32 first, u32 last, FItems* items);
    EStatus GetOne(u32 user, u32 index, CMwNodRef<CMwNod>* item);
    // GetItems and GetItem only give what is already here, and never send a request. If a page was requested but the
    // item has never come, GetItem returns true and gives null.
    bool GetItems(u32 first, u32 last, FItems* items) const;
    bool GetItem(u32 index, CMwNodRef<CMwNod>* item) const;
    // Returns whether a page with items from `first` to `last` has been requested and is still on its way.
    bool IsRangePending(u32 first, u32 last) const;
    bool IsBeyondTotal(u32 index) const { return TotalCount != kUnknown && index >= TotalCount; }

    // Puts the items from `first` to `last` into their pages. `first` must be the first place of a page. If `last` is
    // `first` - 1, this page is empty.
    void OnDataReceived(u32 first, u32 last, const FItems& items);
    // Ends the wait for the pages that hold the items from `first` to `last`: readers who wait get OnCompleted.
    void CompletePagesInRange(u32 first, u32 last);
    // Makes all pages old if the list was requested with `param` = 1: the player has changed what such lists show, for
    // example the favourite servers.
    void ExpireIfParamIsTrue(std::string_view param);

    static constexpr u32 kUnknown = 0xFFFFFFFF, kMaxPerPage = 10000;

    CMwNodRef<CMwNod> LocalData; // the player's own entry in the list; null if there is none
    SPackedDateTime LastServerUpdate;
    EMode Mode = EMode::GetSet;
    u32 TotalCount = kUnknown, SpecificCount = kUnknown;
    u32 PerPageCount, CacheDuration; // CacheDuration is in ms

private:
    using FUser = std::shared_ptr<const SGameRemoteBufferUser>;
    struct SPage {
        size_t FirstSlot;
        u32 FilledCount = 0;
        std::optional<u32> FetchTime = {};
        CMwNodRef<CGameMasterServerRequest> Request = {};
        std::vector<std::weak_ptr<const SGameRemoteBufferUser>> Waiting = {};
    };
    SPage& FindOrCreatePage(u32 pageIndex);
    EStatus GetPageStatus(u32 user, u32 pageIndex);
    bool RequestPage(u32 pageIndex, SPage& page);
    bool IsPending(const SPage& page) const;
    void CompletePage(SPage& page);
    void OnRequestFinished(CGameMasterServerRequest& request);
    CFastString GetLastServerUpdate() const { return FormatPackedTimeYmdHms(LastServerUpdate, false); }
    u32 GetRegisteredUsersCount() const { return u32(m_Users.size()); }
    bool GetUseRefs() const { return true; }

    CGameMasterServerRequestParams m_Params;
    const FGameGetRemotePage m_GetPage;
    std::vector<FUser> m_Users; // null: a free place, which the next user takes
    // PerPageCount entries for each page, in the order in which the pages were added; null: no item has come
    CFastBuffer<CMwNodRef<CMwNod>> Datas;
    std::map<u32, SPage> m_Pages;
    std::vector<SPage*> m_Pending;
};

// Requests single items of a list.
struct SGameRemoteBufferReader : CMwNod {
    ~SGameRemoteBufferReader() override { Detach(); }

    void Attach(CGameRemoteBuffer* buffer);
    void Detach();
    bool Request(u32 index); // returns false if the item cannot be requested
    bool GetItem(u32 index, CMwNodRef<CMwNod>* item) const { return m_Buffer && m_Buffer->GetItem(index, item); }

    s32 ErrorCode = 0;
    CFastStringInt ErrorText;
    bool WasReadyAtRequest = false;

private:
    void OnCompleted(s32 error, const CFastStringInt& text, bool isMorePending);

    CMwNodLink<CGameRemoteBuffer> m_Buffer;
    u32 m_UserIndex = CGameRemoteBuffer::kUnknown;
};
