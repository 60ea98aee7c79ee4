/*
 * Keeps the pages on the screen in step with the layers of the mode and with the pages sent by the
 * server. One Show drops the pages of vanished layers, loads changed texts and updates the rest;
 * the other makes and updates what the server sent. Both attach to the same frame. The made pages
 * are held by the layers and the sent pages, while m_Pages notes what was loaded and whether it is
 * visible, which OnInputEvent needs later.
 */
#include "game/playground/layer_pages.h"

#include "control/lookup.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "game/session/play/pages.h"

#include <algorithm>

void CLayerPages::Drop(SPage& page)
{
    // The layer lets go of its page before Clear runs, while `shown` keeps the page alive until
    // Clear is done.
    if (const auto shown = std::exchange(page.Layer->LocalPage, {})) shown->Clear();
}

CMwNodRef<CGameDrovalinkPage> CLayerPages::Make(const TiXmlElement* root) const
{
    // A page that fails to load is returned too: with a null in Shown, Show would try the same
    // element again at each call.
    const CMwNodRef<CGameDrovalinkPage> page = new CGameDrovalinkPage(m_Params);
    if (page->LoadFromXml(root)) page->AttachToFrame(*m_Frame); // else there is nothing to see
    return page;
}

void CLayerPages::Load(SPage& page) const
{
    Drop(page);
    // Noted before the text is examined, so that an empty or unreadable text is not tried again
    // until the counter changes.
    page.Counter = page.Layer->GetPageCounter();
    const CFastString& text = page.Layer->GetPage();
    CXmlTree document;
    if (text.empty() || !DrovalinkWrapPageText(text, &document)) return;
    page.Layer->LocalPage = Make(document.RootElement());
}

static bool IsShown(const CGamePlaygroundUILayer& layer, const CLayerPages::SShown& shown)
{
    if (layer.GetType() == EUILayerType::ScoresTable && !shown.Scores) return false;
    if (layer.GetType() == EUILayerType::AltMenu && !shown.AltMenu) return false;
    return layer.GetIsVisible();
}

void CLayerPages::Show(std::span<const CMwNodRef<CGamePlaygroundUILayer>> layers, const SShown& shown)
{
    const auto isGone = [&](const SPage& page) { return std::ranges::find(layers, page.Layer) == layers.end(); };
    for (SPage& page : m_Pages)
        if (isGone(page)) Drop(page);
    std::erase_if(m_Pages, isGone);
    // Pages of vanished layers are dropped even without a frame. The destructor relies on that
    // when it passes no layers.
    if (!m_Frame) return;
    for (const CMwNodRef<CGamePlaygroundUILayer>& layer : layers) {
        if (layer->GetType() == EUILayerType::ScreenIn3d) continue; // there is no such screen
        auto page = std::ranges::find(m_Pages, layer, &SPage::Layer);
        if (page == m_Pages.end()) page = m_Pages.insert(page, SPage{ layer });
        // A new SPage has no counter, which differs from any number, so its first text gets
        // loaded.
        if (page->Counter != layer->GetPageCounter()) Load(*page);
        page->IsVisible = IsShown(*layer, shown);
        const CMwNodRef<CGameDrovalinkPage> local = layer->LocalPage;
        if (!local) continue;
        SetControlVisible(&local->GetMainFrame()->GetFrame(), page->IsVisible);
        local->Update(page->IsVisible);
    }
    SetControlVisible(m_Frame.Get(), !m_Frame->GetChilds().empty());
}

void CLayerPages::Show(const CGameShownPages& sent)
{
    if (!m_Frame) return;
    for (const CMwNodRef<CGameNetDrovalinkPage>& page : std::vector(sent.Get())) { // their scripts may end some
        if (!page->Shown) page->Shown = Make(page->Element);
        if (const CMwNodRef<CGameDrovalinkPage> shown = page->Shown) shown->Update(true);
    }
}

void CLayerPages::OnInputEvent(const SInputValue& event, const CGameShownPages* sent)
{
    if (sent)
        for (const CMwNodRef<CGameNetDrovalinkPage>& page : std::vector(sent->Get()))
            if (const CMwNodRef<CGameDrovalinkPage> shown = page->Shown) shown->OnInputEvent(event);
    for (const SPage& page : std::vector(m_Pages))
        if (const CMwNodRef<CGameDrovalinkPage> local = page.Layer->LocalPage; local && page.IsVisible)
            local->OnInputEvent(event);
}
