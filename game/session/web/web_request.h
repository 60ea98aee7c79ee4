#pragma once

#include "game/menus/dialog_answers.h"
#include "game/session/web/web_resources.h"

// A request for a document, from its address to all that the document includes. Unless the request succeeds, all
// documents that it has touched get back their former content.
class CGameWebRequest {
public:
    CGameWebRequest(CGameWebResources& web, const SGameDrovalinkHost::SRequest& request);
    CGameWebRequest(const CGameWebRequest&) = delete;
    ~CGameWebRequest() { Restore(); }

    void ShowWait(); // shows that the game waits, with a button that cancels all requests
    void HideWait() { m_Wait.reset(); }
    bool IsCancelled() const { return m_HasEndedWithoutError || m_Web.GetCancelCount() != m_CancelCount; }
    void EndWithoutError() { m_HasEndedWithoutError = true; } // ends the request without an error message

    void Fail(s32 error, CFastStringInt text = {}); // only the first error counts
    s32 GetError() const { return m_Error; }
    const CFastStringInt& GetErrorText() const { return m_ErrorText; }
    bool IsOver() const { return m_Error != 0 || IsCancelled(); }

    void AddToRestoreList(CGameDrovaNetResource& resource) { m_ToRestore.emplace_back(&resource); }
    // removes the document of `resource`, so that it is fetched again
    void ForgetDocument(CGameDrovaNetResource& resource);
    void Restore();
    void KeepNewContent();

    const ENetHttpContext Context;
    const bool MayOnlyShowPage;
    SWebRestrictions Restrictions;         // what the request may not do at the address that it opens next
    const CMwNodRef<CGameDialogs> Dialogs; // null if neither a wait nor a failure is shown
    const u32 Start;                       // when the request began, in ms
    std::optional<CFastString> Post;

private:
    CGameWebResources& m_Web;
    const u32 m_CancelCount;
    bool m_HasEndedWithoutError = false;
    s32 m_Error = 0;
    CFastStringInt m_ErrorText;
    std::optional<CShownDialog> m_Wait;
    std::vector<CMwNodRef<CGameDrovaNetResource>> m_ToRestore;
};

// Return the limits for an address that a document names. The limits depend on the author of the document: the host
// that the document comes from.
SWebRestrictions GetRestrictionsOf(const CFastString& openerWebHost, const CFastString& url);
SWebRestrictions GetRestrictionsOf(const CGameDrovaNetResource& document, const CFastString& url);
u32 GetExpiryTime(u32 seconds);                 // returns the time that is `seconds` after now, in ms
bool HasWebOrFileScheme(std::string_view text); // returns whether `text` begins with http://, https:// or file://
constexpr s32 kNotAPageError = -100000;         // the error of an address that leads to no page for the game
constexpr s32 kTooLargeError = -100001;         // the error of a document that would take too much memory
// The most elements and attributes in a document, and in all that a page includes. Each takes some 200 bytes of memory.
constexpr u32 kMaxPageParts = 1'000'000;

// The steps of a request. All except RunDrovaCode end early when the request is over.
CMwRoutineOf<CMwNodRef<CGameDrovaNetResource>> ResolveAndPayForDrovalink(CGameWebResources* web,
                                                                         CGameWebRequest* request, CFastStringInt name);
CMwRoutine DownloadDrovaNetResource(CGameWebResources* web, CGameWebRequest* request,
                                    CMwNodRef<CGameDrovaNetResource> resource,
                                    const CGameDrovaNetResource* includedBy = nullptr);
CMwRoutine CompletePage(CGameWebResources* web, CGameWebRequest* request, CMwNodRef<CGameDrovaNetResource> page);
CMwRoutine RunDrovaCode(CGameWebResources* web, CGameWebRequest* request, CMwNodRef<CGameDrovaNetResource> resource);
