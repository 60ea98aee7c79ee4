#pragma once

#include "game/menus/dialog_answers.h"
#include "game/session/web/web_resources.h"

// One request for a document, from the address to all that it includes. Unless it succeeds, what was here before is
// here again.
class CGameWebRequest {
public:
    CGameWebRequest(CGameWebResources& web, const SGameDrovalinkHost::SRequest& request);
    CGameWebRequest(const CGameWebRequest&) = delete;
    ~CGameWebRequest() { Restore(); }

    void ShowWait(); // with a button that cancels it
    void HideWait() { m_Wait.reset(); }
    bool IsCancelled() const { return m_IsDeclined || m_Web.GetCancelCount() != m_CancelCount; }
    void Decline() { m_IsDeclined = true; } // the player does not want it, or may not have it

    void Fail(s32 error, CFastStringInt text = {}); // the first fault counts
    s32 GetError() const { return m_Error; }
    const CFastStringInt& GetErrorText() const { return m_ErrorText; }
    bool IsOver() const { return m_Error != 0 || IsCancelled(); }

    void Touch(CGameDrovaNetResource& resource) { m_Touched.emplace_back(&resource); }
    void Reload(CGameDrovaNetResource& resource); // leaves it without its document
    void Restore();
    void Keep();

    const ENetHttpContext Context;
    const bool IsPageOnly;
    SWebLimits Limits;                     // of whoever names the next address
    const CMwNodRef<CGameDialogs> Dialogs; // null: the player sees nothing of it
    const u32 Start;                       // ms
    std::optional<CFastString> Post;

private:
    CGameWebResources& m_Web;
    const u32 m_CancelCount;
    bool m_IsDeclined = false;
    s32 m_Error = 0;
    CFastStringInt m_ErrorText;
    std::optional<CShownDialog> m_Wait;
    std::vector<CMwNodRef<CGameDrovaNetResource>> m_Touched;
};

// What a document names is fetched by the limits of its author: the host that it comes from.
SWebLimits GetLimitsOf(const CFastString& author, const CFastString& url);
SWebLimits GetLimitsOf(const CGameDrovaNetResource& document, const CFastString& url);
u32 GetExpiryTime(u32 seconds);           // of what is valid for so long from now on
bool IsWebAddress(std::string_view text); // also of this computer
constexpr s32 kNoPage = -100000;          // not a document that the game knows

// The steps of a request. Each awaits the next one, and ends early when the request is over.
CMwRoutineOf<CMwNodRef<CGameDrovaNetResource>> ResolveDrovalinkName(CGameWebResources* web, CGameWebRequest* request,
                                                                    CFastStringInt name);
CMwRoutine DownloadDrovaNetResource(CGameWebResources* web, CGameWebRequest* request,
                                    CMwNodRef<CGameDrovaNetResource> resource,
                                    const CGameDrovaNetResource* includedBy = nullptr);
CMwRoutine CompletePage(CGameWebResources* web, CGameWebRequest* request, CMwNodRef<CGameDrovaNetResource> page);
CMwRoutine RunDrovaCode(CGameWebResources* web, CGameWebRequest* request, CMwNodRef<CGameDrovaNetResource> resource);
