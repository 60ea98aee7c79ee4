#include "game/drovalink/page.h"

#include "control/entry.h"
#include "control/lookup.h"
#include "control/style/style_sheet.h"
#include "control/text/relative_url.h"
#include "control/text/url_links.h"
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/known_id.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "game/current_game.h"
#include "game/drovalink/elements/entry.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/elements/old_table.h"
#include "game/drovalink/elements/player_list.h"
#include "game/drovalink/elements/quad.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page_budget.h"
#include "game/drovalink/script_handler.h"
#include "game/play_actions.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/scores/logo.h"
#include "input/keys.h"
#include "net/http/script.h"
#include "net/master/server.h"
#include "script/execution_context.h"
#include "script/member_tags.h"
#include "script/traits/containers.h"
#include "system/packs/data.h"
#include "system/paths.h"
#include "xml/script.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameDrovalinkPage) = {
    .ClassId = 0x03105000,
    .ScriptDeclareFlags = 0x03, // scripts can declare plain and persistent variables for a page
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Url, .Access = kRead),
        VALUE(CGameDrovalinkScriptHandler*, ScriptHandler, .Access = kRead, .Tags = kForTools, GET(GetScriptHandler)),
        NODE(MainFrame, CGameDrovalinkFrame, .Access = kRead),
        METHOD(GetFirstChild, "Child", "ControlId"),
        FIELD(LinksInhibited, .Access = kReadWrite),
        FIELD(ScriptText, .Access = kRead),
        METHOD(GetClassChildren, "Class", "Frame", "Recursive"),
        NODE(GetClassChildren_Result, CGameDrovalinkControl, .Access = kRead, .Tags = kForScripts | kRefilledByEachCall),
        NODE(Elements, CGameDrovalinkControl, .Access = kRead, .Tags = kForTools),
    },
};
// clang-format on

SGameDrovalinkPageParams WithBudget(SGameDrovalinkPageParams params)
{
    if (!params.Budget) params.Budget = std::make_shared<CPageBudget>();
    return params;
}

CGameDrovalinkPage::CGameDrovalinkPage(SGameDrovalinkPageParams params)
    : Url(params.Url), m_Params(WithBudget(std::move(params))), m_Folder(GetUrlFolder(Url)),
      m_PictureBudget(CFileBudget::MakePart(m_Params.Budget->Pictures)), m_Xml(new CXmlScriptManager),
      m_Http(new CNetScriptHttpManager)
{
    m_Http->RequestLimit = { m_Params.Budget, &m_Params.Budget->Requests };
    m_Http->HostWithCookies = GetWebHostName();
    m_Http->ReachesPrivateHosts = m_Params.IsFromPrivateHost || IsPrivateHost(GetWebHostName());
    m_Http->ReachesThisMachine = m_Params.IsFromThisMachine;
}

CGameDrovalinkPage::~CGameDrovalinkPage() { Clear(); }

CFastString CGameDrovalinkPage::GetWebHostName() const
{
    // Returns the host whose cookies and stored values the page may use. Returns an empty text if the page has no web
    // address, or if another host than that of `Url` has sent it.
    return m_Params.IsRedirectedToOtherHost ? CFastString() : ParseHttpUrl(m_Params.Url).Server;
}

CGameDrovalinkFrame* CGameDrovalinkPage::GetMainFrame() const { return MainFrame.Get(); }
CXmlScriptManager& CGameDrovalinkPage::GetXml() const { return *m_Xml; }
CNetScriptHttpManager& CGameDrovalinkPage::GetHttp() const { return *m_Http; }
CGameDrovalinkScriptHandler* CGameDrovalinkPage::GetScriptHandler() const { return m_Params.ScriptHandler.Get(); }

void CGameDrovalinkPage::LogLimitExceeded(const char* what)
{
    if (!std::exchange(m_IsLimitLogged, true)) Log(CFastString("Too many ") + what + " on the page " + Url);
}

// Documents.

bool CGameDrovalinkPage::LoadFromXml(const TiXmlElement* root, std::shared_ptr<const CXmlTree> documentToReadInSteps,
                                     CMwNodRef<CGameDrovalinkPage> former)
{
    Clear();
    if (former) former->ReleaseScriptAndBudget();
    m_Reading.Begin(root, std::move(documentToReadInSteps), std::move(former));
    m_IsNew = true;
    m_PictureRequestTime = MwGetTime(EMwClock::Computer);
    m_Dictionary = m_Params.Dictionary;
    if (root) {
        u32 background = 1;
        m_Params.Version = 0;
        ReadPageNatural(*root, "version", &m_Params.Version);
        if (root->Attribute("background") && !ReadPageNatural(*root, "background", &background)) background = 0;
        m_UsesBrowserBackground = background != 0;
        for (auto* music = root->FirstChildElement("music"); music; music = music->NextSiblingElement("music"))
            m_MusicUrl = Trim(ReadPageText(*music, "data"));
    }
    m_Pos = { m_Params.DefaultPos.x, m_Params.DefaultPos.y, m_Params.PosZ };
    if (root && m_Params.UseXmlPos) {
        ReadPageReal(*root, "posx", &m_Pos.x);
        ReadPageReal(*root, "posy", &m_Pos.y);
    }
    MainFrame = new CGameDrovalinkFrame(*this, root, MakePageFormat(*this), nullptr, m_Params.PosZ);
    CControlFrame& frame = MainFrame->GetFrame();
    frame.BaseUrl = m_Folder;
    ReadOn();
    BindTraits();
    return !frame.GetChilds().empty();
}

// Reads on in the document. The script of the page begins when all elements are there.
void CGameDrovalinkPage::ReadOn()
{
    if (!m_Reading.ReadOn(*m_Params.Budget)) return;
    if (const TiXmlElement* const root = m_Reading.GetRoot(); root && GetVersion() == 0) {
        m_OldTable = new CGameDrovalinkOldTable(*this, *root);
        if (m_OldTable->Control) MainFrame->GetFrame().AddControl(*m_OldTable->Control);
    }
    m_Reading.End();
    Place();
}

// Gives the script the values that pages of the same host have stored in the player's profile, if the page may use
// these values. Each account has its own, because a page may keep there who has signed in to it. Values from the time
// before the first account, or from an older program, go to the account that comes first.
void CGameDrovalinkPage::BindTraits()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CFastString host = GetWebHostName();
    if (!m_Params.UsePersistentTraits || host.empty() || !profile || !profile->ScriptPersistentTraits_NoTitle) return;
    m_ProfileTraits = profile->ScriptPersistentTraits_NoTitle;
    CScriptTraitStorage& ofAll = m_ProfileTraits->GetContainer(host);
    m_Traits.Persistent = &ofAll;
    if (!profile->HasOnlineAccount()) return;
    m_Traits.Persistent = &m_ProfileTraits->GetContainer(host + ' ' + profile->EnsureAccountSettings().OnlineLogin);
    if (m_Traits.Persistent->GetCount() != 0 || ofAll.GetCount() == 0) return;
    if (m_Traits.Persistent->CopyFrom(ofAll)) ofAll.Clear();
}

void CGameDrovalinkPage::ReleaseScriptAndBudget()
{
    ReleaseScript(); // ends the script, which refers to elements that Clear drops
    m_PictureBudget = CPictureBudget(CFileBudget::MakePart(m_Params.Budget->Pictures));
    m_Params.Budget->ControlCount -= std::exchange(m_ControlCount, 0);
    m_Params.Budget->TextCharactersLeft += std::exchange(m_TextSize, 0);
}

void CGameDrovalinkPage::Clear()
{
    ReleaseScriptAndBudget();
    m_Reading.End();
    DetachFromFrame();
    m_Traits.Persistent = nullptr;
    m_ProfileTraits = nullptr;
    m_Entries.clear();
    m_PlayerLists.clear();
    m_ElementsById.clear();
    m_Events.clear();
    GetClassChildren_Result.clear();
    m_Media.clear();
    m_HasRoomFor.clear();
    m_WaitingQuads.clear();
    if (m_OldTable) m_OldTable->DetachFromPage();
    if (MainFrame) MainFrame->DetachFromPage();
    m_OldTable = nullptr;
    MainFrame = nullptr;
    Elements.clear();
    m_MusicUrl.clear();
    m_UsesBrowserBackground = true;
    ScriptText.clear();
    m_Libraries.clear();
    m_IsScriptChanged = true;
}

bool DrovalinkWrapPageText(const CFastString& text, CXmlTree* document)
{
    const bool isWhole = std::string_view(text).substr(std::min(text.find('<'), text.size())).starts_with("<drovalink");
    if (isWhole || text.find("<?xml") != text.npos) return document->LoadFromMemory(text);
    return document->LoadFromMemory("<?xml version='1.0' encoding='utf-8'?><drovalink version='1'><type>default</type>"
                                    "<frame pos='0 0 0'>" +
                                    text + "</frame></drovalink>");
}

// Showing the page on the screen.

void CGameDrovalinkPage::AttachToFrame(CControlFrame& frame, float scale)
{
    if (!MainFrame) return;
    m_Scale = scale;
    if (frame.AddControl(MainFrame->GetFrame(), m_Pos) == kNoPlace) return;
    Place();
    UpdateLinksInhibition(true);
}

// Puts the page on the screen. While the document is not read to the end, puts the page far beside the screen instead,
// where nobody sees it.
void CGameDrovalinkPage::Place()
{
    constexpr float kFarOff = 1000;
    auto* const parent = MainFrame ? static_cast<CControlFrame*>(MainFrame->GetFrame().GetParent()) : nullptr;
    if (!parent) return;
    GmIso4 place;
    place.SetDiagTrans({ m_Scale, m_Scale, m_Scale }, m_Pos);
    if (IsReadingDocument()) place.Transl.x += kFarOff;
    parent->SetChildPlace(parent->FindIndex(&MainFrame->GetFrame()), place);
}

void CGameDrovalinkPage::SetVisible(bool isVisible)
{
    if (MainFrame) SetControlVisible(&MainFrame->GetFrame(), isVisible);
    if (!isVisible) m_Reading.DropFormer();
}

void CGameDrovalinkPage::DetachFromFrame()
{
    if (!MainFrame) return;
    UpdateLinksInhibition(false);
    CControlFrame& frame = MainFrame->GetFrame();
    if (frame.GetParent())
        frame.GetParent()->RemoveControl(frame);
    else
        frame.RemoveFromScene();
}

void CGameDrovalinkPage::Update(bool isVisibleForScript)
{
    const auto held = Hold(this);
    if (IsReadingDocument()) ReadOn();
    if (IsReadingDocument()) return;
    m_IsNew = false;
    if (m_Params.ScriptHandler) {
        AddMouseOverEvents();
        ScriptStep(isVisibleForScript);
        UnfocusIfOffScreen();
    }
    UpdateWaitingQuads();
    for (const auto& [place, list] : m_PlayerLists) list->Update();
    const bool isScriptRunning = m_ScriptContext && m_ScriptContext->GetState() != EScriptExecState::Ended &&
                                 m_ScriptContext->GetState() != EScriptExecState::Error;
    LinksInhibited &= isScriptRunning;
    UpdateLinksInhibition(true);
}

// Links in texts are marked, so that players see them. While the script has set `LinksInhibited`, hides these marks on
// the page and in the texts around it.
void CGameDrovalinkPage::UpdateLinksInhibition(bool isAttached)
{
    SControlLinksOwner* const owner = MainFrame ? MainFrame->GetFrame().GetUrlLinks() : nullptr;
    if (auto* const links = dynamic_cast<CControlUrlLinks*>(owner))
        links->SetMarksInhibited(*this, LinksInhibited && isAttached);
}

void CGameDrovalinkPage::OnInputEvent(const SInputValue& event)
{
    constexpr u32 kFirstKey = 0x10000; // smaller values of _TextChar are characters
    const bool isKey = event.Input == Input("_TextChar") && event.Value >= kFirstKey;
    const bool isLeaving = isKey && event.Value == SInputKey("ESCAPE") << 16;
    // The script must not hear keys that the player types into an entry, here or in a menu: they may be a password.
    if (isKey && MainFrame && !IsPlayerTyping()) AddEvent(EDrovalinkEvent::KeyPress, nullptr, event.Value);
    // Escape and the key of the menu lead away from the page, which then loses the rights that a former click or key
    // has given it, such as to open links.
    m_HasUserAction &= !isLeaving && event.Input != GetCommonPlayAction("Menu");
}

// Works like a click on the first visible element whose attribute "actionkey" is `actionKey`. In a game, the keys F5 to
// F8 stand for the values 1 to 4.
bool CGameDrovalinkPage::PressActionKey(s32 actionKey)
{
    if (IsReadingDocument()) return m_Reading.GetFormer() && m_Reading.GetFormer()->PressActionKey(actionKey);
    const auto found = std::ranges::find_if(Elements, [actionKey](const CGameDrovalinkControl* element) {
        return element && element->GetActionKey() == actionKey && !element->Control->IsActuallyHidden();
    });
    if (found == Elements.end()) return false;
    const CMwNodRef<CControlBase> button = (*found)->Control; // kept alive, because its action may end the page
    button->OnAction();
    return true;
}

// Elements.

bool CGameDrovalinkPage::ReserveControls(u32 count, u32 former)
{
    const s64 more = s64(count) - s64(former);
    if (more > 0 && m_Params.Budget->ControlCount + more > m_Params.Budget->GetMostControls())
        return LogLimitExceeded("controls"), false;
    m_Params.Budget->ControlCount += more;
    m_ControlCount += more;
    return true;
}

bool CGameDrovalinkPage::TakeText(size_t former, size_t present)
{
    const s64 more = s64(present) - s64(former);
    if (more > 0 && more > m_Params.Budget->TextCharactersLeft) return LogLimitExceeded("texts"), false;
    m_Params.Budget->TextCharactersLeft -= more;
    m_TextSize += more;
    return true;
}

u32 CGameDrovalinkPage::AddElement(CGameDrovalinkControl& element)
{
    m_ElementsById[element.ControlId].insert(u32(Elements.size()));
    Elements.push_back(&element);
    return u32(Elements.size() - 1);
}

void CGameDrovalinkPage::RemoveElement(CGameDrovalinkControl& element)
{
    Elements[element.GetElementIndex()] = nullptr;
    if (const auto found = m_ElementsById.find(element.ControlId); found != m_ElementsById.end())
        found->second.erase(element.GetElementIndex());
    m_Entries.erase(element.GetElementIndex());
    m_PlayerLists.erase(element.GetElementIndex());
}

// Replaces unloaded elements in the last result of GetClassChildren by null, because a script may be going through it.
void CGameDrovalinkPage::OnElementUnloaded()
{
    for (CMwNodRef<CGameDrovalinkControl>& each : GetClassChildren_Result)
        if (each && !each->GetPage()) each = nullptr;
}

void CGameDrovalinkPage::AddEntry(CGameDrovalinkEntry& entry) { m_Entries[entry.GetElementIndex()] = &entry; }
void CGameDrovalinkPage::AddPlayerList(CGameDrovalinkPlayerList& list)
{
    m_PlayerLists[list.GetElementIndex()] = &list;
}

// Searches by the index, because the elements inside a frame directly follow the frame in `Elements`.
CGameDrovalinkControl* CGameDrovalinkPage::FindBelow(const CGameDrovalinkFrame& frame,
                                                     const CFastString& controlId) const
{
    const auto found = m_ElementsById.find(controlId);
    if (found == m_ElementsById.end()) return nullptr;
    const auto place = found->second.upper_bound(frame.GetElementIndex());
    return place != found->second.end() && *place < frame.GetEndElementIndex() ? Elements[*place] : nullptr;
}

CGameDrovalinkControl* CGameDrovalinkPage::GetFirstChild(const CFastString& controlId) const
{
    return MainFrame ? FindBelow(*MainFrame, controlId) : nullptr;
}

EMwParamResult CGameDrovalinkPage::GetClassChildren(const CFastString& className, CGameDrovalinkFrame* frame,
                                                    bool isRecursive)
{
    if (!frame) {
        MwMethodErrorText = "No frame specified";
        return kParamFailed;
    }
    GetClassChildren_Result.clear();
    std::vector<const CGameDrovalinkFrame*> frames = { frame };
    for (size_t i = 0; i < frames.size(); ++i)
        for (const CMwNodRef<CGameDrovalinkControl>& child : frames[i]->Controls) {
            const u32 checks = 1 + u32(child->ControlClasses.size());
            if (checks > m_ElementChecksLeft) {
                MwMethodErrorText = "This script is consumming too many ressources. It has been stopped to prevent "
                                    "performance issues.";
                return kParamFailed;
            }
            m_ElementChecksLeft -= checks;
            if (child->HasClass(className)) GetClassChildren_Result.push_back(child);
            if (const auto* const frame = NodAs<CGameDrovalinkFrame>(child.Get()); frame && isRecursive)
                frames.push_back(frame);
        }
    return kParamDone;
}

// Scripts refer to an element by its index in `Elements`, which no other element of the page gets.
bool CGameDrovalinkPage::FindChildPath(const CMwNod& target, SMwMemberPath* path)
{
    const auto* const element = NodAs<CGameDrovalinkControl>(&target);
    if (!element) return CMwNod::FindChildPath(target, path);
    if (element->GetPage() != this) return false;
    path->Push(*ClassInfo.FindMember("Elements"));
    path->PushIndex(element->GetElementIndex());
    return true;
}

CMwId CGameDrovalinkPage::GetNameId(const CFastString& name)
{
    constexpr size_t kMaxNames = 100'000, kMaxOfPage = 1000, kMaxLength = 200;
    static size_t s_NameCount = 0;
    const CMwId known = FindKnownId(name); // unassigned if the name has no id yet; names in style sheets have one
    if (known.IsAssigned() || name.empty() || name.size() > kMaxLength || m_NameCount >= kMaxOfPage ||
        s_NameCount >= kMaxNames)
        return known;
    ++m_NameCount;
    ++s_NameCount;
    return CMwId(name);
}

CMwNod* CGameDrovalinkPage::FindInStyleSheet(const CFastString& name)
{
    const CMwId id = FindKnownId(name);
    return m_Params.StyleSheet && id.IsAssigned() ? m_Params.StyleSheet->FindById(id) : nullptr;
}

// Pictures, sounds and films.

CFastString CGameDrovalinkPage::ResolveUrl(CFastString url) const
{
    ResolveRelativeUrl(m_Folder, &url);
    return url;
}

static bool IsOld(const SGameDrovalinkPageParams& params)
{
    return !params.CacheWithoutRefresh && CMwCmdBufferCore::s_Instance &&
           IsTimeReached(MwGetTime(EMwClock::Computer), params.RefreshTime);
}

CSystemData* CGameDrovalinkPage::GetMedia(const CFastString& address, SGameDrovalinkHost::EMedia media,
                                          const CFastString& extension)
{
    constexpr size_t kMax = 10'000;
    constexpr u32 kFirstPriority = 1000;
    const CFastString url = ResolveUrl(address);
    if (!m_Params.Host || !IsPageMediaUrl(url)) return nullptr;
    if (const auto known = m_Media.find(url); known != m_Media.end()) return known->second.Get();
    if (m_Media.size() >= kMax) return LogLimitExceeded("pictures"), nullptr;
    // Files are looked up anew for each page, because players may have changed their pictures. Files do not count
    // towards the limit for web downloads.
    const bool isFile = EqualsNoCase(std::string_view(url).substr(0, 4), "file");
    CMwNodRef<CSystemData> data = isFile ? nullptr : m_Params.Host->FindSystemData(url);
    if (!data) {
        data = new CSystemData;
        data->SetUrl(url, extension);
        if (!isFile && data->NeedsDownload() && !m_Params.Budget->Downloads.Take(MwGetTime(EMwClock::Computer)))
            return LogLimitExceeded("pictures"), nullptr;
        m_Params.Host->AddSystemData(*data);
    } else if (IsOld(m_Params)) {
        data->SetValid(false);
        data->Data = nullptr;
    }
    data->DownloadArg = kFirstPriority + m_Params.Host->GetPriority(media);
    if (data->PackDesc) data->PackDesc->MayUrlBeInPrivateNetwork |= m_Http->Reaches(ParseHttpUrl(url).Server);
    m_Media.emplace(url, data);
    if (media == SGameDrovalinkHost::EMedia::Image && data->NeedsDownload())
        data->GetFid(nullptr, nullptr, ClassIdOf<CPlugFileImg>); // this call asks for the download
    return data.Get();
}

CSystemData* CGameDrovalinkPage::FindMedia(const CFastString& url) const
{
    const auto found = m_Media.find(ResolveUrl(url));
    return found != m_Media.end() ? found->second.Get() : nullptr;
}

// The time that all pages have spent on unpacking pictures in the current frame.
static struct {
    u32 Frame = 0;
    float Seconds = 0;
} s_Unpacking;

bool CGameDrovalinkPage::CanShowPicture(CSystemData& data) const
{
    constexpr float kMostSeconds = 0.01f;
    const u32 frame = CMwCmdBufferCore::s_Instance ? CMwCmdBufferCore::s_Instance->FrameCount : 0;
    if (std::exchange(s_Unpacking.Frame, frame) != frame) s_Unpacking.Seconds = 0;
    // The page of the loading screen, the only one without a script handler, is never updated, so it cannot wait.
    const bool hasTime = s_Unpacking.Seconds < kMostSeconds || !m_Params.ScriptHandler;
    return !data.NeedsDownload() && (data.Data || hasTime);
}

bool CGameDrovalinkPage::TryToKeepPicture(CSystemData& data)
{
    const auto [known, isNew] = m_HasRoomFor.try_emplace(&data, true);
    const u64 start = GetPerfTicks();
    const CPlugFileImg* const image = isNew ? GetLogoImage(&data) : nullptr;
    s_Unpacking.Seconds += TicksToSeconds(GetPerfTicks() - start);
    if (image && !m_PictureBudget.Take(*image)) {
        LogLimitExceeded("or too large pictures");
        known->second = false;
        data.Data = nullptr;
    }
    return known->second;
}

void CGameDrovalinkPage::AddWaitingQuad(CGameDrovalinkQuad& quad) { m_WaitingQuads.emplace_back(&quad); }

// Lets quads look again for pictures that are missing. Once in a second, the quads also request these pictures again,
// because a download may have failed, or may have been stopped when the player opened another page.
void CGameDrovalinkPage::UpdateWaitingQuads()
{
    constexpr u32 kPatience = 1000; // in ms: how often the quads ask for missing pictures again
    const u32 now = MwGetTime(EMwClock::Computer);
    const bool isLate = now - m_PictureRequestTime >= kPatience;
    if (isLate) m_PictureRequestTime = now;
    for (const CMwNodRef<CGameDrovalinkQuad>& quad : std::exchange(m_WaitingQuads, {})) quad->LookForPictures(isLate);
}
