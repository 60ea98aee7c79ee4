/*
 * Downloads a script from a web address, runs it once per frame, and shows the layers it makes as
 * pages in two frames of the overlay. Load starts the download, and Update compiles the text when
 * it has arrived. From then on each Update hands the events of the pages to the script, gives it
 * its turn, and brings the layers to the screen. Unload takes everything down again, the script
 * before the pages and their handler.
 */
#include "game/hud/overlay/drovasphere_plugin.h"

#include "control/style/style_sheet.h"
#include "core/members/member_path.h"
#include "core/text/format.h"
#include "game/current_game.h"
#include "game/drovalink/page.h"
#include "game/drovalink/script_handler_sphere.h"
#include "game/hud/overlay/script_buddies.h"
#include "game/players/player_info.h"
#include "input/engine.h"
#include "input/port.h"
#include "net/socket/address.h"
#include "script/engine.h"
#include "system/packed_date_time.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameDrovaspherePluginEvent) = {
    .ClassId = 0x03183000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Type, .Access = kRead),
        FIELD(CustomEventType, .Access = kRead),
        FIELD(CustomEventData, .Access = kRead, .ElementName = "Data"),
    },
};

// What the script can reach by name. It can read the list of layers, but changes it only through
// the UILayer methods, which check their arguments or set the type of a new layer.
MW_CLASS_TABLE(CGameDrovaspherePlugin) = {
    .ClassId = 0x03182000,
    .Factory = MwNew<CGameDrovaspherePlugin>,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Now, .Access = kRead),
        VALUE(CGamePlayerInfo*, LocalUser, .Access = kRead, GET(GetLocalUser)),
        NODE(PendingEvents, CGameDrovaspherePluginEvent, .Access = kRead),
        VALUE(CGameScriptBuddiesManager*, BuddiesManager, .Access = kRead, GET(GetBuddiesManager)),
        NODE(UILayers, CGamePlaygroundUILayer, .Access = kRead),
        METHOD(UILayerCreate, "UILayer"),
        METHOD(UILayerDestroy, "UILayer"),
        METHOD(UILayerDestroyAll),
        FIELD(ToolBarForceShow, .Access = kReadWrite),
        VALUE(bool, ToolBarIsActive, .Access = kRead, GET(IsToolBarActive)),
        VALUE(CFastString, CurrentLocalDateText, .Access = kRead, GET(GetCurrentLocalDateText)),
    },
};
// clang-format on

void CGameDrovaspherePlugin::Load(const CFastStringInt& url, CControlContainer* barFrame, CControlContainer* frame)
{
    constexpr bool kMayAskPlayer = false;
    m_Url = url;
    m_BarFrame = NodAs<CControlFrame>(barFrame);
    m_Frame = NodAs<CControlFrame>(frame);
    ToolBarForceShow = false;
    SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    const SHttpUrl address = ParseHttpUrl(ToUtf8(url));
    const bool isSafe = address.IsSecure || IsThisMachine(address.Server);
    // After this return the URL is kept, but there is no download, no context and no pages, so
    // Update has nothing to do.
    if (!host || address.Server.empty() || !isSafe) return;
    m_PageHandler = new CGameScriptHandlerDrovaSphere(*host, !kMayAskPlayer);
    SGameDrovalinkPageParams pages;
    pages.Url = "file://";
    pages.StyleSheet = frame ? frame->GetStyleSheet() : nullptr;
    pages.Host = host;
    pages.InputPort = CInputEngine::GetPort();
    // The pages only get a plain pointer to the handler, which is why Unload destroys m_Pages
    // before it lets go of m_PageHandler.
    pages.ScriptHandler = m_PageHandler.Get();
    pages.HttpContext = kPageInGame;
    m_Pages = std::make_unique<CLayerPages>(std::move(pages));
    m_Client = std::make_unique<CNetHttpClient>();
    // The check above has only seen the host in the URL. Over a plain connection the client
    // therefore has to keep to that host, and this is set before it connects.
    m_Client->Restrictions.NoOtherHost = !address.IsSecure;
    // If no connection can be made, m_Download stays null and no script comes until the next Load.
    if (m_Client->Connect(address.Server, address.Port, {}, address.IsSecure))
        m_Download = m_Client->RequestGet(address.Path);
}

void CGameDrovaspherePlugin::Unload()
{
    m_Download = nullptr;
    m_Client = nullptr;
    // The engine owns the script and its context, so both pointers are dead after this call and
    // are set to null. The script goes first because its context works on this object and its
    // layers.
    if (CScriptEngine* const engine = CScriptEngine::Get()) engine->DestroyScript(m_Script);
    m_Script = nullptr;
    m_Context = nullptr;
    // This only drops the references in the list. The pages themselves are cleared when m_Pages is
    // destroyed, as its destructor shows an empty list of layers.
    UILayerDestroyAll();
    m_Pages = nullptr;
    m_PageHandler = nullptr;
}

void CGameDrovaspherePlugin::Update(u32 nowMs)
{
    if (m_Download && m_Download->IsFinished()) {
        // A failed download is dropped like a finished one, and nothing asks again. The script
        // gets its first turn in the same frame in which it was compiled.
        if (m_Download->Status == CNetHttpResult::EStatus::Done) Compile(m_Download->Body);
        m_Download = nullptr;
        m_Client = nullptr;
    }
    // The order matters: the script sees events in the frame in which they are taken, they are
    // cleared right after its turn so that it sees none twice, and the layers come last so that
    // its changes show at once.
    TakePageEvents();
    RunScript(nowMs);
    PendingEvents.clear();
    ShowLayers();
}

// The script.

void CGameDrovaspherePlugin::Compile(const CFastString& text)
{
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine || text.empty()) return;
    SScriptCompilationParams params = m_PageHandler->GetCompileSettings();
    // The script is compiled against this class, so the members in the table above are its own
    // names, and the context is created with this object behind them.
    params.ContextClassId = GetClassId();
    SScriptCompilationLog log;
    m_Script = engine->CompileScript(text, params, &log);
    if (!m_Script) return;
    m_Context = engine->CreateContext(*m_Script, this);
    m_Context->Name = m_Url;
}

void CGameDrovaspherePlugin::RunScript(u32 nowMs)
{
    CScriptEngine* const engine = CScriptEngine::Get();
    // A script whose main has ended gets no more turns, but its layers stay in UILayers and go on
    // being shown.
    if (!engine || !m_Context || m_Context->IsOver()) return;
    // Now is only set while the script runs; GetLocalUser relies on this and returns null at other
    // times.
    Now = s32(nowMs);
    engine->ExecuteContext(*m_Context, nowMs);
    Now = -1;
}

void CGameDrovaspherePlugin::TakePageEvents()
{
    for (const CMwNodRef<CGamePlaygroundUILayer>& layer : UILayers) {
        // A layer has no page while its text is empty, could not be read or has not had its turn
        // to load.
        if (!layer->LocalPage) continue;
        for (CGameDrovalinkPage::SCustomEvent& event : layer->LocalPage->TakeCustomEvents()) {
            // Type keeps its default, as custom events of layers are the only kind there is.
            CGameDrovaspherePluginEvent& taken = *PendingEvents.emplace_back(new CGameDrovaspherePluginEvent);
            taken.CustomEventType = std::move(event.Type);
            taken.CustomEventData = std::move(event.Data);
        }
    }
}

CGamePlayerInfo* CGameDrovaspherePlugin::GetLocalUser() const
{
    return Now == -1 ? nullptr : CurrentGame().LocalPlayer.Get();
}

static const CGameSystemOverlay* FindOverlay()
{
    const SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    return host ? host->GetSystemOverlay() : nullptr;
}

CGameScriptBuddiesManager* CGameDrovaspherePlugin::GetBuddiesManager() const
{
    const CGameSystemOverlay* const overlay = FindOverlay();
    return overlay ? overlay->GetBuddies() : nullptr;
}

bool CGameDrovaspherePlugin::IsToolBarActive() const
{
    const CGameSystemOverlay* const overlay = FindOverlay();
    return overlay && overlay->IsToolBarActive();
}

CFastString CGameDrovaspherePlugin::GetCurrentLocalDateText() const
{
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    // All fields are padded with zeros and go from the year down to the second, so two such texts
    // compare like the times they show.
    return Format("%04d/%02d/%02d %02d:%02d:%02d", now.Year, now.Month, now.Day, now.Hour, now.Minute, now.Second);
}

// The plug-in's layers over the screen.

EMwParamResult CGameDrovaspherePlugin::UILayerCreate(CGamePlaygroundUILayer*& layer)
{
    if (const EMwParamResult result = CreateUILayer(UILayers, &m_LastLayerNumber, layer)) return result;
    // A new layer starts in the tool bar; the script may give it the type Normal to move it to the
    // whole screen.
    layer->SetType(EUILayerType::DrovaspherePlugin);
    return kParamDone;
}

EMwParamResult CGameDrovaspherePlugin::UILayerDestroy(CGamePlaygroundUILayer* layer)
{
    if (const EMwParamResult result = CheckUILayer(UILayers, layer)) return result;
    // m_Pages still holds the layer until ShowLayers runs, and then clears its page.
    std::erase(UILayers, CMwNodRef(layer));
    return kParamDone;
}

// Shows each layer at the place for its type: in the tool bar, or on the whole screen. Layers of other types stay
// hidden.
void CGameDrovaspherePlugin::ShowLayers()
{
    if (!m_Pages) return;
    std::vector<SLayerPlace> shown;
    for (const CMwNodRef<CGamePlaygroundUILayer>& layer : UILayers) {
        const EUILayerType type = layer->GetType();
        CControlFrame* const place = type == EUILayerType::DrovaspherePlugin ? m_BarFrame.Get()
                                     : type == EUILayerType::Normal          ? m_Frame.Get()
                                                                             : nullptr;
        // A layer without a place is passed on too, with a null frame: CLayerPages then keeps no
        // page for it.
        shown.push_back({ layer, place, layer->GetIsVisible() });
    }
    m_Pages->Show(shown);
    // Runs after Show, which may have replaced pages. The local reference keeps a page alive while
    // it is updated.
    for (const SLayerPlace& each : shown)
        if (const CMwNodRef<CGameDrovalinkPage> page = each.Layer->LocalPage; page && each.IsVisible)
            page->Update(true);
}
