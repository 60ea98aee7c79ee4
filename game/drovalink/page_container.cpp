/*
 * Shows one page at a time in a control frame, and keeps the old one on the screen until its
 * successor has arrived. Navigate notes the wanted address and starts a download. Update has to be
 * called repeatedly: it notices when the download is done, builds and attaches the new page, and
 * then updates whichever page is shown. If loading fails, the wanted address goes back to the
 * shown one.
 */
#include "game/drovalink/page_container.h"

#include "game/drovalink/links.h"
#include "game/online/drova_net_resource.h"

SGameDrovalinkPageContainer::SGameDrovalinkPageContainer(SGameDrovalinkPageParams params, CControlContainer& frame)
    : m_Params(std::move(params)), m_Frame(&frame)
{
    m_Params.CacheWithoutRefresh = m_Params.UsePersistentTraits = true;
}

void SGameDrovalinkPageContainer::Navigate(const SPageAddress& address, bool isForced)
{
    // Does not load a page again while it is loading, and afterwards only with `isForced`, because scripts may ask for
    // the same page in each frame.
    if (address.Url == m_WantedAddress.Url && (!isForced || m_Downloader)) return;
    m_Downloader = nullptr;
    m_WantedAddress = address;
    if (address.Url.empty()) {
        if (m_Page) m_Page->DetachFromFrame();
        m_Page = nullptr;
        m_ShownAddress = {};
        return;
    }
    if (!m_Params.Host) return;
    CFastString url = ToUtf8(address.Url), entryName;
    UnwrapPostUrl(&url, &entryName);
    m_Downloader = new CGameDrovalinkDownloader(*m_Params.Host, m_Params.HttpContext);
    const bool isOfMenus = m_Params.HttpContext == kPageOfPlayer || m_Params.HttpContext == kPageOfTitle;
    // With an OpenerWebHost, the player counts as waiting only while no page is shown yet.
    const bool isPlayerWaiting = isOfMenus && (!address.OpenerWebHost || !m_Page);
    // A dialog about the page would replace one that the player has not answered yet.
    const bool hasDialogs = isPlayerWaiting && !m_Params.Host->GetMenus().IsBasicDialogShown;
    m_Downloader->Start({ FromUtf8(url), address.OpenerWebHost }, hasDialogs);
}

void SGameDrovalinkPageContainer::StopLoading()
{
    m_Downloader = nullptr;
    // Otherwise Navigate would take a new request for the abandoned address as a repeat and ignore
    // it.
    m_WantedAddress = m_ShownAddress;
}

void SGameDrovalinkPageContainer::MoveTo(CControlContainer& frame)
{
    if (m_Frame.Get() == &frame) return;
    // The copy is needed because the empty navigation clears m_WantedAddress. Clearing it also
    // keeps the last call from being ignored as a repeat, so the page is downloaded anew for the
    // new frame.
    const SPageAddress address = m_WantedAddress;
    Navigate({}, true);
    m_Frame = &frame;
    Navigate(address);
}

void SGameDrovalinkPageContainer::Update()
{
    if (!m_Frame) return;
    if (m_Downloader && m_Downloader->IsDone()) ShowDownloadedPage();
    // The local reference keeps the page alive until its update returns, even if m_Page is
    // released or replaced meanwhile.
    if (const CMwNodRef<CGameDrovalinkPage> page = m_Page) page->Update(true);
}

void SGameDrovalinkPageContainer::ShowDownloadedPage()
{
    const CMwNodRef<CGameDrovaNetResource> resource = m_Downloader->GetResource();
    auto* const frame = NodAs<CControlFrame>(m_Frame.Get());
    if (!resource || !frame) return StopLoading(); // loading has failed
    m_Downloader = nullptr;
    if (m_Page) m_Page->DetachFromFrame();
    m_Params.RefreshTime = resource->Content.ExpiryTime;
    m_Params.Url = resource->Content.Url;
    m_Params.IsRedirectedToOtherHost = !resource->Content.OtherHostUrl.empty();
    m_Page = new CGameDrovalinkPage(m_Params);
    m_Page->LoadFromXml(FindPageElement(*resource));
    m_Page->AttachToFrame(*frame);
    m_ShownAddress = m_WantedAddress;
}

bool SGameDrovalinkPageContainer::OnInputEvent(const SInputValue& event)
{
    if (const CMwNodRef<CGameDrovalinkPage> page = m_Page) page->OnInputEvent(event);
    return false; // other code may use the event, too
}
