#include "game/playground/player_pages.h"

#include "control/lookup.h"
#include "game/drovalink/page.h"
#include "game/session/play/pages.h"

static bool IsShown(const CGamePlaygroundUILayer& layer, const CPlayerPages::SShown& shown)
{
    if (layer.GetType() == EUILayerType::ScoresTable && !shown.Scores) return false;
    if (layer.GetType() == EUILayerType::AltMenu && !shown.AltMenu) return false;
    return layer.GetIsVisible();
}

void CPlayerPages::Show(std::span<const CMwNodRef<CGamePlaygroundUILayer>> layers, const SShown& shown)
{
    m_Shown.clear();
    for (const CMwNodRef<CGamePlaygroundUILayer>& layer : layers)
        if (layer->GetType() != EUILayerType::ScreenIn3d) // there is no such screen
            m_Shown.push_back({ layer, m_Frame.Get(), IsShown(*layer, shown) });
    m_Layers.Show(m_Shown);
    for (const SShownLayer& each : std::vector(m_Shown)) // their scripts may end the game
        if (const CMwNodRef<CGameDrovalinkPage> page = each.Layer->LocalPage) page->Update(each.IsVisible);
    if (m_Frame) SetControlVisible(m_Frame.Get(), !m_Frame->GetChilds().empty());
}

void CPlayerPages::Show(const CGameShownPages& sent)
{
    if (!m_Frame) return;
    for (const CMwNodRef<CGameNetDrovalinkPage>& page : std::vector(sent.Get())) { // their scripts may end some
        if (!page->Shown) {
            page->Shown = new CGameDrovalinkPage(m_Params);
            page->Shown->LoadFromXml(page->Element);
            page->Shown->AttachToFrame(*m_Frame);
        }
        if (const CMwNodRef<CGameDrovalinkPage> shown = page->Shown) shown->Update(true);
    }
}

void CPlayerPages::OnInputEvent(const SInputValue& event, const CGameShownPages* sent)
{
    if (sent)
        for (const CMwNodRef<CGameNetDrovalinkPage>& page : std::vector(sent->Get()))
            if (const CMwNodRef<CGameDrovalinkPage> shown = page->Shown) shown->OnInputEvent(event);
    for (const SShownLayer& each : std::vector(m_Shown))
        if (const CMwNodRef<CGameDrovalinkPage> page = each.Layer->LocalPage; page && each.IsVisible)
            page->OnInputEvent(event);
}
