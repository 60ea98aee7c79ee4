#include "game/hud/layer_pages.h"

#include "control/lookup.h"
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

void CLayerPages::Show(const std::vector<SShownLayer>& layers)
{
    std::erase_if(m_Pages, [&](const SPage& page) {
        if (std::ranges::find(layers, page.Layer, &SShownLayer::Layer) != layers.end()) return false;
        Drop(*page.Layer);
        return true;
    });
    for (const SShownLayer& shown : layers) {
        auto page = std::ranges::find(m_Pages, shown.Layer, &SPage::Layer);
        if (page == m_Pages.end()) page = m_Pages.insert(page, SPage{ shown.Layer });
        Place(*page, shown);
    }
}

void CLayerPages::Place(SPage& page, const SShownLayer& shown) const
{
    CGamePlaygroundUILayer& layer = *shown.Layer;
    const auto counter = shown.Frame ? std::optional(layer.GetPageCounter()) : std::nullopt;
    if (std::exchange(page.Counter, counter) != counter) {
        Drop(layer);
        CXmlTree document;
        const bool hasPage = counter && !layer.GetPage().empty();
        if (hasPage && DrovalinkWrapPageText(layer.GetPage(), &document)) {
            layer.LocalPage = new CGameDrovalinkPage(m_Params);
            layer.LocalPage->LoadFromXml(document.RootElement());
        } else if (hasPage) // its author looks for it
            Log(Format("A page is not shown. Line %d: %s", document.ErrorRow(), document.ErrorDesc()));
    }
    CGameDrovalinkFrame* const root = layer.LocalPage ? layer.LocalPage->GetMainFrame() : nullptr;
    if (!root) return;
    if (root->GetFrame().GetParent() != shown.Frame) {
        layer.LocalPage->DetachFromFrame();
        layer.LocalPage->AttachToFrame(*shown.Frame);
    }
    SetControlVisible(&root->GetFrame(), shown.IsVisible);
}
