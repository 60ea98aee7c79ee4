/*
 * Shows Drovalink pages in an overlay, with a history, an address line and background music.
 * Whether the browser is enabled and whether it is open are two separate states, and
 * `ApplyVisibility` brings the controls, the page and the music in line with both. Opening an
 * address starts the routine `Navigate`, which waits for the document and hands it to
 * `ShowDocument`. `Step` resumes this routine, starts music that has arrived and updates the page.
 * `Attach` must supply a frame before anything can be shown.
 */
#include "game/drovalink/browser.h"

#include "audio/engine.h"
#include "audio/port.h"
#include "audio/sound.h"
#include "control/entry.h"
#include "control/lookup.h"
#include "control/style/style_sheet.h"
#include "core/commands/clock.h"
#include "core/commands/frame_moments.h"
#include "core/text/xml_tree.h"
#include "game/current_game.h"
#include "game/drovalink/downloader.h"
#include "game/drovalink/links.h"
#include "game/drovalink/script_handler_browser.h"
#include "game/online/drova_net_resource.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/profile.h"
#include "input/desc.h"
#include "input/engine.h"
#include "net/http/client.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/located_sound.h"
#include "system/archive_nod.h"
#include "system/packs/data.h"

#include <algorithm>

// `BindFrame` connects controls to some of these members by their names, so a renamed member must
// be changed there too.
MW_CLASS_TABLE(CGameDrovalinkBrowser) = {
    .ClassId = 0x03066000,
    .Factory = MwNew<CGameDrovalinkBrowser>,
    .Members = {
        NODE(Frame, CControlFrame, .Access = kRead),
        NODE(FiberCmd, CMwCmdFastCall, .Access = kRead),
        FIELD(Drovalink_Enabled, SET(SetEnabled)),
        FIELD(Drovalink_Active, SET(SetActive)),
        FIELD(DrovalinkBrowser_Link, SET(SetLink)),
        ACTION(DrovalinkBrowser_OnHome),
        ACTION(DrovalinkBrowser_OnQuit),
        ACTION(DrovalinkBrowser_OnBack),
        ACTION(DrovalinkBrowser_OnForward),
        NODE(CurrentPage, CGameDrovalinkPage, .Access = kRead),
    },
};

CGameDrovalinkBrowser::CGameDrovalinkBrowser()
    : FiberCmd(new CMwCmdFastCall(MwBind<&CGameDrovalinkBrowser::Step>(*this)))
{
    FiberCmd->SelectBuffer(kMomentInputRouting);
}

// The command is bound to this object, so it must be stopped before the object is gone.
CGameDrovalinkBrowser::~CGameDrovalinkBrowser() { Attach(nullptr); }

// The browser in the overlay.

void CGameDrovalinkBrowser::Attach(CControlContainer* frame)
{
    // Comes before the frame is exchanged, so that closing still acts on the controls of the
    // former frame.
    ForgetPages();
    FiberCmd->Stop();
    SetControlVisible(Frame.Get(), false);
    // Reset directly, so that `UpdateEnabled` below sees a change and applies the visibility to
    // the new frame. If it stayed true, the new frame would remain hidden.
    Drovalink_Enabled = false;
    Frame = NodAs<CControlFrame>(frame);
    BindFrame();
    if (!Frame) return;
    Frame->SetIsVisible(false); // until the browser is enabled
    UpdateEnabled();
    FiberCmd->Start();
}

void CGameDrovalinkBrowser::BindFrame()
{
    // Also runs when the frame was taken away, so that no link to a control of the former frame
    // remains.
    const auto find = [this](const char* name) { return FindControlByName(Frame.Get(), name); };
    m_PageFrame = find("FramePage");
    m_Header = find("FrameHeader");
    m_PageContainer = FindNamed<CControlFrame>(m_PageFrame.Get(), "FrameDrovalinkPageContainer");
    m_Background = FindControlByName(m_PageFrame.Get(), "QuadBg");
    m_BackButton = find("ButtonPrevPage");
    m_ForwardButton = find("ButtonNextPage");
    if (!m_Background) m_PageFrame = nullptr; // without a background, the browser never opens
    constexpr std::pair<const char*, const char*> kMembers[] = {
        { "ButtonQuit", "DrovalinkBrowser_OnQuit" },        { "ButtonSwitchOnOff", "Drovalink_Active" },
        { "ButtonHome", "DrovalinkBrowser_OnHome" },        { "ButtonPrevPage", "DrovalinkBrowser_OnBack" },
        { "ButtonNextPage", "DrovalinkBrowser_OnForward" }, { "EntryDrovalinkUrl", "DrovalinkBrowser_Link" },
    };
    for (const auto& [control, member] : kMembers) BindControlMember(find(control), this, member);
    // Only Return opens an address. Otherwise, a half-typed one would be opened when the tool bar hides.
    if (auto* const entry = NodAs<CControlEntry>(find("EntryDrovalinkUrl"))) entry->ValidateOnLostFocus = false;
    SetControlVisible(m_PageFrame.Get(), false);
    SetControlVisible(m_Background.Get(), false);
}

void CGameDrovalinkBrowser::UpdateEnabled(bool isAllowed)
{
    const SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    const bool isEnabled = isAllowed && Frame && host && host->AllowsBrowser();
    // The new state is stored first, because `ApplyVisibility` reads it.
    if (std::exchange(Drovalink_Enabled, isEnabled) != isEnabled) ApplyVisibility();
}

void CGameDrovalinkBrowser::SetOpen(bool isOpen)
{
    if (isOpen) UpdateEnabled();
    // Without a change, nothing may be counted or applied again. `CountTime` needs the new state
    // to know whether a period begins or ends.
    if (std::exchange(Drovalink_Active, isOpen) == isOpen) return;
    CountTime();
    ApplyVisibility();
}

void CGameDrovalinkBrowser::CloseTemporarily()
{
    // Must be read before closing. A second call while the browser is closed keeps the mark of the
    // first one.
    m_IsTemporarilyClosed |= IsOpen();
    SetOpen(false);
}

void CGameDrovalinkBrowser::ForgetPages()
{
    SetOpen(false);
    m_IsTemporarilyClosed = false;
    m_History.clear();
    m_HistoryIndex = -1;
    DrovalinkBrowser_Link.clear();
}

void CGameDrovalinkBrowser::ReopenIfWanted(bool isWanted)
{
    // The mark is used up even if reopening is not wanted, so a later call doesn't open the
    // browser by surprise.
    if (std::exchange(m_IsTemporarilyClosed, false) && isWanted) SetOpen(true);
}

// Counts how long the browser is open, for the player's statistics.
void CGameDrovalinkBrowser::CountTime()
{
    const u32 now = MwGetTime(EMwClock::Computer);
    // 0 means that the browser is closed, so an opening at the time 0 is stored as 1. Opened at
    // 5000 and closed at 12500, it adds 7 seconds, since the rest is cut off.
    const u32 since = std::exchange(m_OpenSince, Drovalink_Active ? std::max(now, 1u) : 0);
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (since != 0 && profile && profile->GameStats) profile->GameStats->TotalTimeInDrovaLink += (now - since) / 1000;
}

// Closing drops the loading, the music, the page and the script handler, but keeps the history.
// Opening without a page therefore loads the current visit again, or the home page if there is
// none, as the address is empty then.
void CGameDrovalinkBrowser::ApplyVisibility()
{
    SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    m_MenuKeys = host && IsOpen() ? host->KeepMenuKeysActive() : nullptr;
    if (!IsOpen()) {
        m_Routine = {};
        StopMusic();
        ReleasePage();
        m_ScriptHandler = nullptr;
        if (host) host->PausePageDownloads();
        if (host) host->EndPageTime();
    } else if (!CurrentPage)
        StartNavigationIfOpen({ GetVisit().Url });
    SetControlVisible(m_PageFrame.Get(), IsOpen());
    SetControlVisible(Frame.Get(), Drovalink_Enabled);
}

CControlBase* CGameDrovalinkBrowser::GetHeader() const
{
    // While navigation is locked, the header with its address line and buttons is not offered.
    return !IsNavigationLocked && Drovalink_Enabled ? m_Header.Get() : nullptr;
}

// Returns true if the browser was open, so that nothing below it gets the event.
bool CGameDrovalinkBrowser::OnInputEvent(const SInputValue& event)
{
    if (!Drovalink_Enabled || !Frame) return false;
    // An action below may make others let go of the browser, so it is held until the event is
    // handled.
    const auto held = Hold(this);
    // Read in advance, because quitting closes the browser, and the event must still count as
    // taken.
    const bool isOpen = IsOpen();
    // Just the press counts here. The release has the value 0 and goes on to the frame and the
    // page.
    if (isOpen && !IsNavigationLocked && event.Input == Input("_MouseButRight") && event.Value != 0)
        DrovalinkBrowser_OnBack();
    else if (isOpen && event.Input == Input("_Escape") && event.Value != 0)
        DrovalinkBrowser_OnQuit();
    else if (!CMwNodRef<CControlFrame>(Frame.Get())->HandleActionOrUrlLink(event))
        if (const CMwNodRef<CGameDrovalinkPage> page = CurrentPage) page->OnInputEvent(event);
    return isOpen;
}

// Opening addresses, and going back and forth between them.

void CGameDrovalinkBrowser::StartNavigationIfOpen(SAddress address)
{
    // While a page is shown, a running navigation is not interrupted. Without a page, the new
    // address replaces the one being loaded, which `OpenUrl` relies on.
    if (!IsOpen() || (m_Routine && CurrentPage)) return;
    // While a script opens another page, the player can go on using the shown one, so the line keeps its address.
    if (!address.OpenerWebHost) DrovalinkBrowser_Link = GetShownUrl(address.Url);
    m_Routine = Navigate(std::move(address));
}

void CGameDrovalinkBrowser::OpenUrl(const CFastStringInt& url)
{
    // If there is no page, opening already starts to load the current visit. The next call then
    // replaces this navigation with the wanted address.
    SetOpen(true);
    StartNavigationIfOpen({ url });
}

void CGameDrovalinkBrowser::SetLink(const CFastStringInt& url)
{
    // Return on the unchanged line loads the page again, by the address that was asked for.
    if (!url.empty()) OpenUrl(url == GetVisit().ShownUrl ? GetVisit().Url : CFastStringInt(url));
}

// Returns false if the browser is not enabled, and true if the link needs no more handling.
bool CGameDrovalinkBrowser::OnLinkClicked(const SUrlLinkInfo& link)
{
    UpdateEnabled();
    if (!Drovalink_Enabled) return false;
    // These links are taken but open nothing: empty ones, those that lead outside, and those from
    // a script while the browser is closed.
    if (link.Url.empty() || link.Kind == kLinkOutside || (link.OpenerWebHost && !IsOpen())) return true;
    SetOpen(true);
    StartNavigationIfOpen({ link.Url, link.IsPost, link.PostData, link.IsPostDataFile, link.OpenerWebHost });
    return true;
}

void CGameDrovalinkBrowser::GoHome()
{
    // The history is cleared first, so that opening the browser doesn't load the former page, and
    // the home page becomes the first visit.
    m_History.clear();
    m_HistoryIndex = -1;
    OpenUrl({});
}

void CGameDrovalinkBrowser::DrovalinkBrowser_OnHome()
{
    if (!IsNavigationLocked) GoHome();
}

void CGameDrovalinkBrowser::GoTo(s32 historyIndex)
{
    if (IsNavigationLocked || m_Routine || historyIndex < 0 || historyIndex >= s32(m_History.size())) return;
    // The index moves before the page is loaded. Going back from 2 makes it 1, and if the loading
    // fails, `Navigate` sets it to 2 again.
    const s32 former = std::exchange(m_HistoryIndex, historyIndex);
    StartNavigationIfOpen({ .Url = GetVisit().Url, .HistoryIndexIfFailed = former });
}

// Returns a copy, which stays valid when the history changes. Without a current visit, all its
// addresses are empty.
CGameDrovalinkBrowser::SVisit CGameDrovalinkBrowser::GetVisit() const
{
    return m_HistoryIndex >= 0 ? m_History[size_t(m_HistoryIndex)] : SVisit();
}

void CGameDrovalinkBrowser::AddToHistory(const SVisit& visit)
{
    // A new address drops the visits after the current one: at the index 1 of 4 visits, it gets
    // the index 2, and 3 visits remain. An address that differs at most in case replaces the
    // current visit. So reloading, or going back, keeps the visits that follow.
    if (m_HistoryIndex < 0 || !EqualsNoCase(ToUtf8(GetVisit().Url), ToUtf8(visit.Url)))
        m_History.resize(size_t(++m_HistoryIndex) + 1);
    m_History[size_t(m_HistoryIndex)] = visit;
}

void CGameDrovalinkBrowser::OnPageAction(const SDrovalinkAction& action)
{
    // On the first page, there is nothing to go back to, so "back" closes the browser.
    if (action.Action == "quit" || action.Action == "0" || (action.Action == "back" && m_HistoryIndex <= 0))
        DrovalinkBrowser_OnQuit();
    else if (action.Action == "home")
        DrovalinkBrowser_OnHome();
    else if (action.Action == "back")
        DrovalinkBrowser_OnBack();
}

// Pages.

void CGameDrovalinkBrowser::Step()
{
    const auto held = Hold(this);
    // The request is cleared even if nothing is loading. Otherwise, it would cancel the next
    // navigation.
    if (std::exchange(CGameSystemOverlay::s_IsCancelRequested, false) && m_Routine) {
        m_Routine = {}; // the shown page stays
        DrovalinkBrowser_Link = GetVisit().ShownUrl;
    }
    // A finished routine is removed at once, since a leftover one would block `GoTo` and further
    // addresses.
    if (m_Routine && !m_Routine.Resume()) m_Routine = {};
    if (!IsOpen()) return;
    StartMusicIfLoaded();
    // The reference keeps the page until its update is over, even if the update makes the browser
    // show another one.
    const CMwNodRef<CGameDrovalinkPage> page = CurrentPage;
    // A page may do without the background. But over a dialog, the browser must be seen even before its page arrives.
    // Otherwise, the player would type a password into the page.
    const SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    // A dialog is open if the menus' dialog frame differs from that of default menus.
    const bool isOverDialog = host && host->GetMenus().DialogFrame != SGameDrovalinkHost::SMenus().DialogFrame;
    // If there is no page, `isOverDialog` is true here, so `page` is not dereferenced.
    if (page || isOverDialog) SetControlVisible(m_Background.Get(), isOverDialog || page->UsesBrowserBackground());
    if (page) page->Update(true);
}

// Shows the overlay's sign that the program is busy, for as long as this object exists.
class CBusySign {
public:
    // The count is 0 or 1, and the destructor takes off the same amount. As a local of a routine,
    // the sign also disappears when the routine is destroyed halfway.
    explicit CBusySign(bool isShown) : m_Count(isShown) { CGameSystemOverlay::s_BusyCount += m_Count; }
    // A copy would take off the count twice.
    CBusySign(const CBusySign&) = delete;
    ~CBusySign() { CGameSystemOverlay::s_BusyCount -= m_Count; }

private:
    const s32 m_Count;
};

// The address is passed by value because the routine outlives the call that starts it.
CMwRoutine CGameDrovalinkBrowser::Navigate(SAddress address)
{
    // If the player has opened the address, a dialog shows that the page is loading.
    const CBusySign sign(address.OpenerWebHost.has_value());
    SGameDrovalinkHost& host = *SGameDrovalinkHost::s_Current;
    SGameDrovalinkHost::SDocument document;
    // An empty address stands for the home page. If the host has none either, nothing is
    // requested, and the empty document counts as failed.
    const CFastStringInt url = address.Url.empty() ? host.GetHomeUrl() : address.Url;
    if (!url.empty())
        document = co_await host.GetDrovaNetResource({ .Url = url,
                                                       .Context = ENetHttpContext::Browser,
                                                       .IsPost = address.IsPost,
                                                       .PostData = address.PostData,
                                                       .IsPostDataFile = address.IsPostDataFile,
                                                       .HasDialogs = !address.OpenerWebHost,
                                                       .MayOnlyShowPage = address.OpenerWebHost.has_value(),
                                                       .OpenerWebHost = address.OpenerWebHost });
    if (document.Resource && !document.HasFailed && FindPageElement(*document.Resource))
        ShowDocument(*document.Resource);
    else {
        // `GoTo` supplies the index to return to. For other addresses, the index has not moved yet
        // and stays.
        m_HistoryIndex = address.HistoryIndexIfFailed.value_or(m_HistoryIndex);
        if (IsNavigationLocked || !CurrentPage) SetOpen(false);
    }
    DrovalinkBrowser_Link = GetVisit().ShownUrl;
}

void CGameDrovalinkBrowser::ShowDocument(CGameDrovaNetResource& resource)
{
    SGameDrovalinkHost& host = *SGameDrovalinkHost::s_Current;
    // One handler serves all pages until the browser closes.
    if (!m_ScriptHandler) m_ScriptHandler = new CGameScriptHandlerBrowser(host);
    SGameDrovalinkPageParams params = { .Url = resource.Content.Url,
                                        .StyleSheet = Frame->GetStyleSheet(),
                                        .Host = &host,
                                        .InputPort = CInputEngine::GetPort(),
                                        .ActionCallback = { *this, &CGameDrovalinkBrowser::OnPageAction },
                                        .RefreshTime = resource.Content.ExpiryTime,
                                        .ScriptHandler = m_ScriptHandler,
                                        .UsePersistentTraits = true,
                                        .IsRedirectedToOtherHost = !resource.Content.OtherHostUrl.empty() };
    // A name "Shop" gives the key "InternalShopUrl.en". This must be done before `params` is moved
    // into the page.
    for (const auto& [name, url] : host.GetUrlsFromMasterServer())
        params.Dictionary.AddPair("Internal" + name + "Url.en", url);
    // The former page leaves the container before the next one is attached to it.
    ReleasePage();
    CurrentPage = new CGameDrovalinkPage(std::move(params));
    CurrentPage->LoadFromXml(FindPageElement(resource));
    if (m_PageContainer) CurrentPage->AttachToFrame(*m_PageContainer);
    // The page knows its music once its XML is loaded, so this can't be checked earlier.
    if (CurrentPage->GetMusicUrl() != m_MusicUrl) {
        // This also clears the stored address, so the new one must be set afterwards.
        StopMusic();
        m_MusicUrl = CurrentPage->GetMusicUrl();
        m_MusicToStart = CurrentPage->GetMedia(m_MusicUrl, SGameDrovalinkHost::EMedia::Audio);
    }
    const CFastString& otherHost = resource.Content.OtherHostUrl;
    // The history keeps the resource's key for loading, while the address line shows the other
    // host if the page was redirected there.
    AddToHistory({ resource.Key, GetShownUrl(otherHost.empty() ? resource.Key : FromUtf8(otherHost)) });
    // Uses the index that `AddToHistory` has just set. At the index 1 of 3 visits, both buttons
    // work; with a single visit, neither does.
    SetControlReadOnly(m_BackButton.Get(), m_HistoryIndex <= 0);
    SetControlReadOnly(m_ForwardButton.Get(), size_t(m_HistoryIndex) + 1 >= m_History.size());
}

void CGameDrovalinkBrowser::ReleasePage()
{
    if (CurrentPage) CurrentPage->DetachFromFrame();
    CurrentPage = nullptr;
}

// Music. It plays on when the next page names the same music.

void CGameDrovalinkBrowser::StartMusicIfLoaded()
{
    CAudioPort* const port = CAudioEngine::GetPort();
    if (!m_MusicToStart || !port) return;
    CSystemFid* const file = m_MusicToStart->GetFid(nullptr, nullptr, ClassIdOf<CPlugFileSnd>);
    const CMwNodRef<CPlugFileSnd> music = file ? LoadNodRefFromFid<CPlugFileSnd>(*file) : nullptr;
    // The file has not arrived yet, so `m_MusicToStart` stays set and the next step tries again.
    if (!file) return;
    // From here on, there is no further attempt, even if the file can't be loaded as a sound.
    m_MusicToStart = nullptr;
    if (!music) return;
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    sound->PlugFile = music.Get();
    sound->IsLooping = sound->IsContinuous = true;
    sound->Mode = EPlugSoundMode::Static2d;
    sound->Volume = 1;
    m_MusicSound = port->CreateSound(sound.Get(), EAudioBalanceGroup::Music);
    if (m_MusicSound) m_MusicSound->Play();
}

void CGameDrovalinkBrowser::StopMusic()
{
    CAudioPort* const port = CAudioEngine::GetPort();
    if (port && m_MusicSound) port->DestroySound(m_MusicSound.Get());
    m_MusicSound = nullptr;
    m_MusicToStart = nullptr;
    // Without this, a page that is opened later with the same music would stay silent, as its
    // address would seem unchanged.
    m_MusicUrl.clear();
}
