#include "game/hud/layer_pages.h"

#include "core/log.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"

#include <algorithm>

static void Drop(CGamePlaygroundUILayer& layer)
{
    if (const auto page = std::exchange(layer.LocalPage, {})) page->Clear();
}

CLayerPages::CLayerPages(SGameDrovalinkPageParams params) : m_Params(WithBudget(std::move(params))) {}

void CLayerPages::Show(const std::vector<SLayerPlace>& layers)
{
    std::erase_if(m_Pages, [&](const SPage& page) {
        if (std::ranges::find(layers, page.Layer, &SLayerPlace::Layer) != layers.end()) return false;
        m_Params.Budget->Spend([&] { Drop(*page.Layer); });
        return true;
    });
    m_LoadTurns.ForEachFromFirstWaiting(layers.size(), [&](size_t i) {
        auto page = std::ranges::find(m_Pages, layers[i].Layer, &SPage::Layer);
        if (page == m_Pages.end()) page = m_Pages.insert(page, SPage{ layers[i].Layer });
        return TryToUpdatePage(*page, layers[i]);
    });
}

bool CLayerPages::TryToUpdatePage(SPage& page, const SLayerPlace& shown) const
{
    CGamePlaygroundUILayer& layer = *shown.Layer;
    const auto counter = shown.Frame ? std::optional(layer.GetPageCounter()) : std::nullopt;
    const bool isEmpty = !counter || layer.GetPage().empty();
    if (page.LoadedPageCounter != counter && (isEmpty || CanBeginPage()))
        m_Params.Budget->Spend([&] {
            page.LoadedPageCounter = counter;
            isEmpty ? Drop(layer) : Load(layer);
        });
    const bool isNew = page.LoadedPageCounter == counter;
    CGameDrovalinkFrame* const root = layer.LocalPage ? layer.LocalPage->GetMainFrame() : nullptr;
    if (!root) return isNew;
    if (root->GetFrame().GetParent() != shown.Frame) {
        layer.LocalPage->DetachFromFrame();
        layer.LocalPage->AttachToFrame(*shown.Frame);
    }
    // While the new text of a layer is not loaded yet, a visible page with the old text stays on the screen, but a
    // hidden one is not shown again.
    layer.LocalPage->SetVisible(shown.IsVisible && (isNew || root->GetFrame().GetIsVisible()));
    return isNew;
}

// Returns whether a page may be loaded. Pages are loaded one after the other, because their documents take many times
// as much memory as their text.
bool CLayerPages::CanBeginPage() const
{
    return m_Params.Budget->HasTurn(CPageBudget::kMode) && std::ranges::none_of(m_Pages, [](const SPage& page) {
               return page.Layer->LocalPage && page.Layer->LocalPage->IsReadingDocument();
           });
}

void CLayerPages::Load(CGamePlaygroundUILayer& layer) const
{
    const auto document = std::make_shared<CXmlTree>();
    const bool isRead = DrovalinkWrapPageText(layer.GetPage(), document.get());
    const TiXmlElement* const root = isRead ? document->FirstChildElement("drovalink") : nullptr;
    if (!root) { // the page is not shown, and the log tells its author why
        Log(isRead ? CFastString("A page is not shown: its root element has to be <drovalink>.")
                   : Format("A page is not shown. Line %d: %s", document->ErrorRow(), document->ErrorDesc()));
        return Drop(layer);
    }
    SGameDrovalinkPageParams params = m_Params;
    params.ContentRevision = layer.GetPageCounter();
    const CMwNodRef<CGameDrovalinkPage> former =
        std::exchange(layer.LocalPage, CMwNodRef<CGameDrovalinkPage>(new CGameDrovalinkPage(std::move(params))));
    layer.LocalPage->LoadFromXml(root, document, former);
}
