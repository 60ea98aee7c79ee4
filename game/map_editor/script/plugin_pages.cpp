/*
 * Builds and drives the pages that a plug-in shows on the editor's screen. The constructor makes a
 * window frame and a hidden main layer for the script's own text, while further layers come from
 * UILayerCreate. Show works out the parent and visibility of each layer and hands them to
 * CLayerPages; Update calls it and then updates the pages. Input goes to the layers as Show last
 * listed them. Without a screen the members for pages stay null, and the methods check for that.
 */
#include "game/map_editor/script/plugin_pages.h"

#include "control/style/style_sheet.h"
#include "core/members/member_path.h"
#include "game/application/ctn_app.h"
#include "game/application/page_host.h"
#include "game/drovalink/page.h"
#include "game/drovalink/script_handler.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/parts.h"

static CMwNod* FindPages(CGameCtnEditorPluginScriptHandler& handler) { return handler.GetPages(); }

// clang-format off
MW_PART_TABLE(CPluginPages, FindPages) = { 0x042, {
    NODE(UILayers, CGamePlaygroundUILayer, .Access = kRead, .ElementName = "UILayer"),
    METHOD(UILayerCreate, "Layer"),
    METHOD(UILayerDestroy, "Layer"),
    METHOD(UILayerDestroyAll),
    VALUE(CFastString, DrovalinkText, GET(GetDrovalinkText), SET(SetDrovalinkText)),
    VALUE(CGameDrovalinkPage*, DrovalinkPage, .Access = kRead, GET(GetDrovalinkPage)),
} };
// clang-format on

static CControlFrame* FindScreen(const CGameCtnEditorCommon& editor)
{
    return editor.EditorInterface ? editor.GetScreen()->GetPluginFrame() : nullptr;
}

CPluginPages::CPluginPages(const CGameCtnEditorCommon& editor) : m_Screen(FindScreen(editor))
{
    if (!m_Screen) return;
    SGameDrovalinkPageParams params;
    params.Url = "file://";
    params.StyleSheet = m_Screen->GetStyleSheet();
    params.Host = editor.App ? editor.App->PageHost.get() : nullptr;
    params.InputPort = editor.App ? editor.App->InputPort : CMwNodLink<CInputPort>();
    params.ScriptHandler = new CGameDrovalinkScriptHandler;
    params.HttpContext = kPageInGame;
    m_Pages = std::make_unique<CLayerPages>(std::move(params));
    m_Window = CreateControl<CControlFrame>();
    m_Screen->AddControl(*m_Window);

    CGamePlaygroundUILayer* layer = nullptr;
    CreateUILayer(UILayers, &m_LastLayerNumber, layer);
    layer->SetType(EUILayerType::EditorPlugin);
    // The reference must be taken before the list is cleared below, because `layer` is a plain
    // pointer and does not keep the layer alive.
    m_MainLayer = layer;
    UILayers.clear(); // hides m_MainLayer from the script, which only gets the layers that it makes itself
}

CPluginPages::~CPluginPages()
{
    // The page set goes first, while the window that its layers were placed in still hangs in the
    // screen.
    m_Pages = nullptr;
    if (m_Window && m_Window->GetParent()) m_Window->GetParent()->RemoveControl(*m_Window);
}

void CPluginPages::SetWindowPosition(const GmVec3& position)
{
    // Stored even when there is no screen, so that GetWindowPosition gives back what was set.
    m_WindowPosition = position;
    const u32 index = m_Screen ? m_Screen->FindIndex(m_Window.Get()) : kNoPlace;
    if (index != kNoPlace) m_Screen->SetChildPlace(index, { {}, position });
}

// Shown pages.

void CPluginPages::Show()
{
    if (!m_Pages) return;
    // The main layer comes first, then the script's layers in the order of UILayers.
    m_LayerPlaces.clear();
    const auto show = [this](const CMwNodRef<CGamePlaygroundUILayer>& layer) {
        const bool isInWindow = layer->GetType() == EUILayerType::EditorPlugin;
        m_LayerPlaces.push_back({ layer, isInWindow ? m_Window.Get() : m_Screen.Get(), layer->GetIsVisible() });
    };
    show(m_MainLayer);
    for (const auto& layer : UILayers) show(layer);
    m_Pages->Show(m_LayerPlaces);
}

void CPluginPages::Update()
{
    // Keeps this object alive until the loop ends, in case the update of a page leads to the end
    // of the plug-in.
    const auto held = Hold(this);
    m_TextsOfRun = 0;
    // Comes before the updates, so that texts held back by SetDrovalinkText in the last run are
    // shown now.
    Show();
    // Hidden pages are updated as well and are told that they are hidden, whereas OnInputEvent
    // passes them over.
    for (const SLayerPlace& each : std::vector(m_LayerPlaces)) // a copy, so that m_LayerPlaces may change meanwhile
        if (const CMwNodRef<CGameDrovalinkPage> page = each.Layer->LocalPage) page->Update(each.IsVisible);
}

void CPluginPages::OnInputEvent(const SInputValue& event)
{
    for (const SLayerPlace& each : std::vector(m_LayerPlaces))
        if (const CMwNodRef<CGameDrovalinkPage> page = each.Layer->LocalPage; page && each.IsVisible)
            page->OnInputEvent(event);
}

// Shows the new page at once, because the script may look at it. After kMaxAtOnce pages in one run, the next ones are
// only shown when the script pauses.
void CPluginPages::SetDrovalinkText(const CFastString& text)
{
    constexpr u32 kMaxAtOnce = 10;
    if (!m_MainLayer) return;
    m_MainLayer->SetPage(text);
    // The count is compared before it grows: the tenth text sees 9 and is shown at once, the
    // eleventh sees 10 and waits for Update.
    if (m_TextsOfRun++ < kMaxAtOnce) Show();
}

CGameDrovalinkPage* CPluginPages::GetDrovalinkPage() const
{
    return m_MainLayer ? m_MainLayer->LocalPage.Get() : nullptr;
}

bool CPluginPages::FindLayerPath(const CMwNod& target, SMwMemberPath* path)
{
    for (const auto& layer : UILayers) {
        // New for each layer, so that a search without success leaves nothing behind in the path.
        SMwMemberPath inPage;
        const bool isIt = layer.Nod() == &target;
        if (!isIt && !(layer->LocalPage && layer->LocalPage->FindChildPath(target, &inPage))) continue;
        path->Push(*ClassInfo.FindMember("UILayers"));
        // The layer is named by its id and not by its index, so the path still fits after other
        // layers have been destroyed. For a control it goes on with LocalPage and the way within
        // the page.
        path->PushIdKey(layer->GetId());
        if (!isIt) path->Push(*layer->ClassInfo.FindMember("LocalPage"));
        path->Entries.insert(path->Entries.end(), inPage.Entries.begin(), inPage.Entries.end());
        return true;
    }
    return false;
}

// The layers that scripts add to the editor's screen.

EMwParamResult CPluginPages::UILayerCreate(CGamePlaygroundUILayer*& layer)
{
    // The screen is checked first, so without one no layer is made and the script gets the error
    // text.
    if (m_Screen && CreateUILayer(UILayers, &m_LastLayerNumber, layer) == kParamDone) return kParamDone;
    MwMethodErrorText = "Unable to create Layer.";
    return kParamFailed;
}

EMwParamResult CPluginPages::UILayerDestroy(CGamePlaygroundUILayer* layer)
{
    const EMwParamResult result = CheckUILayer(UILayers, layer);
    // Erasing drops the list's reference, and the next Show no longer lists the layer.
    if (result == kParamDone) std::erase(UILayers, CMwNodRef(layer));
    return result;
}
