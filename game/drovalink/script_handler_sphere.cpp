#include "game/drovalink/script_handler_sphere.h"

#include "audio/engine.h"
#include "audio/port.h"
#include "game/drovalink/page.h"
#include "game/menus/system_overlay.h"
#include "net/http/client.h"
#include "system/paths.h"

// clang-format off
MW_CLASS_TABLE(CGameScriptHandlerDrovaSphere) = {
    .ClassId = 0x0313F000,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(EDrovaSphereContext, ActiveContext, .Access = kRead, GET(GetContext)),
        VALUE(CFastString, ActiveContext_MenuFrame, .Access = kRead, GET(GetMenuFrame)),
        VALUE(CFastString, ActiveContext_DialogFrame, .Access = kRead, GET(GetDialogFrame)),
        VALUE(CFastString, ActiveContext_SystemDialogFrame, .Access = kRead, GET(GetSystemDialogFrame)),
        VALUE(bool, ActiveContext_ClassicDialogDisplayed, .Access = kRead, GET(IsClassicDialogDisplayed)),
        VALUE(u32, ActiveContext_GameWill, .Access = kRead, GET(GetGameWill)),
        VALUE(float, MusicVolume, .Access = kReadWrite, .Min = 0, .Max = 1, GET(GetMusicVolume), SET(SetMusicVolume)),
        VALUE(CFastStringInt, SubPageUrl, .Access = kReadWrite, GET(GetSubPageUrl), SET(SetSubPageUrl)),
        VALUE(bool, SubPageUrlAddPlayerInfos, .Access = kReadWrite, GET(GetAddsPlayerInfos), SET(SetAddsPlayerInfos)),
        VALUE(CGameDrovalinkPage*, SubPage, .Access = kRead, GET(GetSubPage)),
        ACTION(SubPageReload),
    },
};
// clang-format on

// Returns where the player is in the menus, also while a basic dialog is shown above the menus. Returns Unknown if
// anything else lies on top of the menus.
EDrovaSphereContext CGameScriptHandlerDrovaSphere::GetContext() const
{
    using enum EDrovaSphereContext;
    constexpr EDrovaSphereContext kOfMenus[] = {
        Unknown,     MenuDrovaTitleMain, MenuSolo,           MenuMulti,
        MenuMulti,   MenuMulti,          MenuMulti,          MenuMulti,
        MenuMulti,   MenuEditors,        MenuLocal,          MenuEditors,
        MenuProfile, MenuPlayerPage,     EditorPainter,      MenuProfile,
        MenuEditors, MenuSolo,           MenuSolo,           MenuEditors,
        MenuProfile, MenuEditors,        MenuSolo,           MenuSolo,
        MenuSolo,    MenuSolo,           MenuEditors,        MenuMulti,
        MenuSolo,    MenuSolo,           MenuDrovaTitleMain, MenuDrovaSphere,
        MenuCustom,  MenuGroup,
    };
    const SGameDrovalinkHost::SMenus menus = m_Host.GetMenus();
    const bool isOnTop = menus.Top && menus.IsMainShown && (menus.Top == menus.Main || menus.Top == menus.BasicDialogs);
    return isOnTop && menus.CurrentMenuPage < std::size(kOfMenus) ? kOfMenus[menus.CurrentMenuPage] : Unknown;
}

CGameScriptHandlerDrovaSphere::~CGameScriptHandlerDrovaSphere()
{
    if (CAudioPort* const port = CAudioEngine::GetPort(); port && m_PageMusicVolume) port->MaxMusicVolume = 1;
    CGameSystemOverlay* const overlay = m_FormerSubPage ? m_Host.GetSystemOverlay() : nullptr;
    if (overlay) overlay->SetTavokLiveSubPage(*m_FormerSubPage);
}

float CGameScriptHandlerDrovaSphere::GetMusicVolume() const
{
    const CAudioPort* const port = CAudioEngine::GetPort();
    return m_PageMusicVolume.value_or(port ? port->MusicVolume : 0);
}

void CGameScriptHandlerDrovaSphere::SetMusicVolume(const float& volume)
{
    CAudioPort* const port = CAudioEngine::GetPort();
    if (!port || !(volume >= 0 && volume <= 1)) return;
    if (m_IsTrusted)
        port->MusicVolume = volume;
    else
        m_PageMusicVolume = port->MaxMusicVolume = volume;
}

// Returns an empty text if a page of another host asks, unless that page has set the address itself. The address may
// say who the player is.
CFastStringInt CGameScriptHandlerDrovaSphere::GetSubPageUrl() const
{
    const CGameSystemOverlay* const overlay = m_Host.GetSystemOverlay();
    if (!overlay) return {};
    const SPageAddress address = overlay->GetTavokLiveSubPageAddress();
    if (m_IsTrusted || !GetPage()) return address.Url;
    const CFastString host = GetPage()->GetWebHostName();
    const bool isOfHost = !host.empty() && EqualsNoCase(host, ParseHttpUrl(ToUtf8(address.Url)).Server);
    return isOfHost || address.OpenerWebHost == host ? address.Url : CFastStringInt();
}

void CGameScriptHandlerDrovaSphere::SetSubPageUrl(const CFastStringInt& urlInOverlay)
{
    CGameSystemOverlay* const overlay = m_Host.GetSystemOverlay();
    if (!overlay) return;
    // A page of news is the subpage itself. If its script sets `SubPageUrl`, the new page replaces it for good, so its
    // address is not kept.
    const bool isInPlace = GetPage() && GetPage()->GetParams().HttpContext == kPageOfNews;
    if (!m_IsTrusted && !isInPlace && !m_FormerSubPage) m_FormerSubPage = overlay->GetTavokLiveSubPageAddress();
    SPageAddress address{ urlInOverlay };
    if (!m_IsTrusted) address.OpenerWebHost = GetPage() ? GetPage()->GetWebHostName() : CFastString();
    overlay->SetTavokLiveSubPage(address);
}

void CGameScriptHandlerDrovaSphere::SubPageReload() // loads the page again, with the same `Url` and `OpenerWebHost`
{
    CGameSystemOverlay* const overlay = m_Host.GetSystemOverlay();
    if (overlay) overlay->SetTavokLiveSubPage(SPageAddress(overlay->GetTavokLiveSubPageAddress()));
}

// Returns the host that has sent `page`, or "file://" if the page lies on this computer. Returns an empty text if
// neither is certain.
static CFastString GetOrigin(const CGameDrovalinkPage& page)
{
    const CFastString scheme = UrlSplit(page.GetParams().Url).SchemeWithSlashes;
    return scheme == "file://" ? scheme : page.GetWebHostName();
}

// Returns null if a page from elsewhere asks, because the subpage holds what its host shows to the player, and what the
// player types there.
CGameDrovalinkPage* CGameScriptHandlerDrovaSphere::GetSubPage() const
{
    const CGameSystemOverlay* const overlay = m_Host.GetSystemOverlay();
    CGameDrovalinkPage* const subPage = overlay ? overlay->GetTavokLiveSubPage() : nullptr;
    const CGameDrovalinkPage* const page = GetPage();
    if (m_IsTrusted || !page || !subPage || page == subPage) return subPage;
    const CFastString origin = GetOrigin(*page);
    return !origin.empty() && EqualsNoCase(origin, GetOrigin(*subPage)) ? subPage : nullptr;
}
