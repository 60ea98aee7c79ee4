/*
 * Answers what Drovalink pages ask of the application: web files, addresses from the master
 * server, buddies, the state of the menus, and where a clicked link opens. Web requests are passed
 * on to `s_Web` and buddy actions to BuddyDoHook; while these are not set, the calls do nothing or
 * return an empty result. The rest reads the menus, the overlay and the master server through
 * `m_App`, and most of these may be missing too. CreateOverlayPage works the other way round: it
 * builds a page and connects it to the current host.
 */
#include "game/application/page_host.h"

#include "control/style/style_sheet.h"
#include "core/text/format.h"
#include "game/application/account/buddies.h"
#include "game/application/ctn_app.h"
#include "game/application/input_routing.h"
#include "game/application/translated.h"
#include "game/drovalink/browser.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page_container.h"
#include "game/drovalink/script_handler_sphere.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "input/port.h"

// Files that pages load from the web.

CSystemData* CGamePageHost::FindSystemData(const CFastString& url)
{
    return s_Web ? s_Web->FindSystemData(url) : nullptr;
}

void CGamePageHost::AddSystemData(CSystemData& data)
{
    if (s_Web) s_Web->AddSystemData(data);
}

void CGamePageHost::PausePageDownloads()
{
    if (s_Web) s_Web->PausePageDownloads();
}

CMwRoutineOf<SGameDrovalinkHost::SDocument> CGamePageHost::GetDrovaNetResource(SRequest request)
{
    // An empty routine means that there is no web access, so callers must be ready for a routine
    // that holds nothing.
    if (!s_Web) return {};
    return s_Web->GetDrovaNetResource(std::move(request));
}

void CGamePageHost::EndPageTime()
{
    if (s_Web) s_Web->EndPageTime();
}

// Addresses that the master server names.

std::vector<SGameDrovalinkHost::SNamedUrl> CGamePageHost::GetUrlsFromMasterServer() const
{
    // Of the named values of the server, only those whose text is the address of page media are
    // returned. Without a server the list is empty.
    std::vector<SNamedUrl> urls;
    const CGameMasterServer* const server = m_App.Game.MasterServer.Get();
    if (!server) return urls;
    for (const SGameNamedValue& value : server->GetNamedValues())
        if (IsPageMediaUrl(value.Text)) urls.push_back({ value.Name, value.Text });
    return urls;
}

CFastStringInt CGamePageHost::GetHomeUrl() const
{
    const CGameMasterServer* const server = m_App.Game.MasterServer.Get();
    // Without a server, or without this entry, the home address is an empty string.
    const SGameNamedValue* const news = server ? server->FindLinkEntry("TavokLiveNews") : nullptr;
    return news ? FromUtf8(news->Text) : CFastStringInt();
}

std::shared_ptr<void> CGamePageHost::KeepMenuKeysActive() { return m_App.InputRouting->KeepMenuKeysActive(); }

// What pages can do with buddies, menus and links.

CMwRoutineOf<SGameDrovalinkHost::SBuddyResult> CGamePageHost::BuddyDo(EBuddyAction action, CFastString login,
                                                                      bool isSilent)
{
    if (!BuddyDoHook) return {};
    return BuddyDoHook(action, std::move(login), isSilent);
}

CMwRoutineOf<bool> CGamePageHost::AskAboutBuddyAction(EBuddyAction action, CFastString login)
{
    // Only a removal has its own question here. All other actions go through the question that is
    // asked before inviting, with this login as the only one in the list.
    if (action != EBuddyAction::Remove) return AskBeforeInviting(m_App, { login });
    return AskConsent(m_App.BasicDialogs,
                      { FormatArgs(Translated(u"Are you sure you want to remove $<%1$> from your buddy list?"),
                                   { WidenLatin1(login) }) });
}

void CGamePageHost::ShowCurMapCard()
{
    CGameCtnMenus* const menus = m_App.Menus.Get();
    const CGameMenu* const top = m_App.GetTopMenu();
    if (!menus) return;
    // The dialogs menu is used for many frames, so it is not enough that it lies on top: it must
    // show one of the two in-game menus. Then, over the main menu, or with no menu at all, the
    // card opens. Over any other menu, such as the system dialogs, the call does nothing.
    const bool isInGame = menus->IsDialogFrameShown("FrameDialogInGameMenu") ||
                          menus->IsDialogFrameShown("FrameDialogInGameMenuAdvanced");
    if (!top || top == menus->Menus.Get() || (top == menus->Dialogs.Get() && isInGame))
        menus->RunAction("DialogDisplayChallengeCard");
}

// Gives the text of an empty identifier if there is no menu or it has no current frame, so
// GetMenus can call it for menus that do not exist.
static CFastString GetFrameName(const CGameMenu* menu)
{
    const CGameMenuFrame* const frame = menu ? menu->GetCurrentFrame() : nullptr;
    return frame ? frame->GetIdName() : CMwId().GetText();
}

// Takes a snapshot, so a page has to ask again after menus have changed. Without Menus all fields
// keep their defaults, even if a basic dialog is shown.
SGameDrovalinkHost::SMenus CGamePageHost::GetMenus() const
{
    const CGameCtnMenus* const menus = m_App.Menus.Get();
    if (!menus) return {};
    return { .Top = m_App.GetTopMenu(),
             .Main = menus->Menus.Get(),
             .BasicDialogs = m_App.BasicDialogs->Dialogs.Get(),
             .IsMainShown = menus->Menus && menus->Menus->IsDisplayed,
             .IsBasicDialogShown = m_App.BasicDialogs->IsDialogShown(),
             .CurrentMenuPage = u32(menus->CurrentPage),
             .Frame = GetFrameName(menus->Menus.Get()),
             .DialogFrame = GetFrameName(menus->Dialogs.Get()),
             .SystemDialogFrame = GetFrameName(menus->SystemDialogs.Get()) };
}

// The result is also 0 when there are no menus, so callers cannot tell this from menus that go on.
u32 CGamePageHost::GetGameWill() const { return m_App.Menus ? u32(m_App.Menus->MenuResult) : 0; }
CGameSystemOverlay* CGamePageHost::GetSystemOverlay() const { return m_App.SystemOverlay.Get(); }

// A link of the kind `kLinkInPlaceOfPage` opens in place of the page that holds it. On a page over the game or an
// editor (kPageInGame), such a link does nothing. All other links, and those of pages in the in-game browser, go to
// that browser.
bool CGamePageHost::OpenPage(const SUrlLinkInfo& link)
{
    CGameSystemOverlay& overlay = *m_App.SystemOverlay;
    // The switch has no default: a link from a page context that is not listed leaves it and goes
    // to the browser below. A new context that should open links in place needs its own case here.
    if (link.Kind == kLinkInPlaceOfPage) switch (link.PageContext) {
        case kPageOfPlayer:
        case kPageOfTitle:
            // The link counts as handled even without menus to show it. The host of the opening
            // page is passed along with the address.
            if (m_App.Menus) m_App.Menus->ShowDrovalinkPage(link.PageContext, { link.Url, link.OpenerWebHost });
            return true;
        case kPageOfNews:
            overlay.SetTavokLiveSubPage({ link.Url, link.OpenerWebHost });
            return true;
        case kPageOfBulletin:
            overlay.FollowBulletinLink({ link.Url, link.OpenerWebHost });
            return true;
        // Returning true reports the click as handled, so that the caller does not turn to the
        // browser.
        case kPageInGame:
            return true;
        }
    const CMwNodRef<CGameDrovalinkBrowser> browser = overlay.GetDrovalinkBrowser();
    // Without a browser object the click also counts as handled. False comes only from
    // OnLinkClicked, when the browser cannot take the link.
    return !browser || browser->OnLinkClicked(link);
}

std::unique_ptr<SGameOverlayPage> CreateOverlayPage(CInputPort* port, SGameOverlayHost::EPage page,
                                                    CControlContainer& frame)
{
    // The constructor of CGamePageHost sets this pointer, so pages can only be created once the
    // application has its host.
    SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    if (!host) return nullptr;
    SGameDrovalinkPageParams params;
    params.StyleSheet = frame.GetStyleSheet();
    params.Host = host;
    params.InputPort = port;
    params.PosZ = 0.9f;
    params.MinZOffset = -0.05f;
    params.MaxZOffset = 0.05f;
    params.ScriptHandler = new CGameScriptHandlerDrovaSphere(*host);
    // Passes the kind of overlay page on as a plain number, so the values of EPage matter beyond
    // this function.
    params.HttpContext = u32(page);
    // `params` is moved from here, so everything must be filled in before this line.
    return std::make_unique<SGameDrovalinkPageContainer>(std::move(params), frame);
}
