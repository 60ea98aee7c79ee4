#include "game/hud/layer_pages.h"

#include "control/lookup.h"
#include "core/log.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "game/drovalink/page_share.h"

#include <algorithm>

static void Drop(CGamePlaygroundUILayer& layer)
{
    if (const auto page = std::exchange(layer.LocalPage, {})) page->Clear();
}

static SGameDrovalinkPageParams WithCommonShare(SGameDrovalinkPageParams params)
{
    if (!params.Share) params.Share = std::make_shared<CPageShare>();
    return params;
}

CLayerPages::CLayerPages(SGameDrovalinkPageParams params) : m_Params(WithCommonShare(std::move(params))) {}

void CLayerPages::Show(const std::vector<SShownLayer>& layers)
{
    std::erase_if(m_Pages, [&](const SPage& page) {
        if (std::ranges::find(layers, page.Layer, &SShownLayer::Layer) != layers.end()) return false;
        m_Params.Share->Spend([&] { Drop(*page.Layer); });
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
    if (page.Counter != counter && (!counter || m_Params.Share->MayBegin()))
        m_Params.Share->Spend([&] {
            page.Counter = counter;
            Drop(layer);
            if (counter && !layer.GetPage().empty()) Load(layer);
        });
    CGameDrovalinkFrame* const root = layer.LocalPage ? layer.LocalPage->GetMainFrame() : nullptr;
    if (!root) return;
    if (root->GetFrame().GetParent() != shown.Frame) {
        layer.LocalPage->DetachFromFrame();
        layer.LocalPage->AttachToFrame(*shown.Frame);
    }
    SetControlVisible(&root->GetFrame(), shown.IsVisible);
}

void CLayerPages::Load(CGamePlaygroundUILayer& layer) const
{
    const auto document = std::make_shared<CXmlTree>();
    if (!DrovalinkWrapPageText(layer.GetPage(), document.get())) // its author looks for it
        return Log(Format("A page is not shown. Line %d: %s", document->ErrorRow(), document->ErrorDesc()));
    layer.LocalPage = new CGameDrovalinkPage(m_Params);
    layer.LocalPage->LoadFromXml(document->RootElement(), document);
}
