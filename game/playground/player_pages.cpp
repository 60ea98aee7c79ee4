/*
 * Shows the pages of the mode's layers and those sent by the server's tools in one frame, and
 * spends a shared time budget on them. Show first loads and updates the sent pages, then the
 * layers, and lays out the frame last. Each of the two groups has its own rotation, which
 * remembers where it stopped when time ran out. Input goes to the layers as the last call of Show
 * left them, so a layer gets none before that.
 */
#include "game/playground/player_pages.h"

#include "control/lookup.h"
#include "game/drovalink/page.h"
#include "game/drovalink/page_budget.h"
#include "game/session/play/pages.h"

#include <algorithm>

static bool IsShown(const CGamePlaygroundUILayer& layer, const CPlayerPages::SShown& shown)
{
    // The scores table and the alt menu need both their open state and the layer's own visibility.
    // Other types depend on the layer alone.
    if (layer.GetType() == EUILayerType::ScoresTable && !shown.Scores) return false;
    if (layer.GetType() == EUILayerType::AltMenu && !shown.AltMenu) return false;
    return layer.GetIsVisible();
}

void CPlayerPages::Show(FLayers layers, const SShown& shown, const CGameShownPages* sent)
{
    if (sent) ShowSent(*sent);
    ShowLayers(layers, shown);
    if (!m_Frame) return;
    SetControlVisible(m_Frame.Get(), !m_Frame->GetChilds().empty());
    // Draws what has changed on the pages.
    if (m_Frame->GetSector()) m_Params.Budget->Spend([this] { m_Frame->UpdateDirtyLayout(); });
}

void CPlayerPages::ShowLayers(FLayers layers, const SShown& shown)
{
    // GetSeen reads this list between frames, so it stays filled until the next call.
    m_LayerPlaces.clear();
    for (const CMwNodRef<CGamePlaygroundUILayer>& layer : layers)
        // Pages for 3D screens are not shown, because the scene has no such screens.
        if (layer->GetType() != EUILayerType::ScreenIn3d)
            m_LayerPlaces.push_back({ layer, m_Frame.Get(), IsShown(*layer, shown) });
    m_Layers.Show(m_LayerPlaces);
    // Goes through a copy of m_LayerPlaces, because the scripts of the pages run meanwhile.
    m_LayerTurns.ForEachFromFirstWaiting(m_LayerPlaces.size(), [&, each = m_LayerPlaces](size_t i) {
        // Returning false ends the round, and the next frame starts with this page. If three pages
        // wait and there is time for two, the first frame handles 0 and 1, the next one 2 and 0.
        // Hidden layers take part too, and their pages are told that they are not visible.
        return UpdateIfItsTurn(each[i].Layer->LocalPage, CPageBudget::kMode, each[i].IsVisible);
    });
}

void CPlayerPages::ShowSent(const CGameShownPages& sent)
{
    if (!m_Frame) return;
    // Goes through a copy of the list, because the scripts of the pages run meanwhile.
    m_SentTurns.ForEachFromFirstWaiting(sent.Get().size(), [&, pages = sent.Get()](size_t i) {
        const CMwNodRef<CGameNetDrovalinkPage>& page = pages[i];
        // The loaded page is kept in the sent entry, so later frames only update it. The exchange
        // hands the former page over to the loading and clears it in the entry. Until then,
        // GetSeen falls back on that former page, so it still gets the input.
        const auto load = [&] {
            SGameDrovalinkPageParams params = m_Params;
            params.ContentRevision = page->Revision;
            page->Shown = new CGameDrovalinkPage(std::move(params));
            page->Shown->LoadFromXml(page->Element, page->Document, std::exchange(page->Former, {}));
            page->Shown->AttachToFrame(*m_Frame);
        };
        // If no page can be begun now, Shown stays null and the result is false, so this entry
        // comes first in the next frame.
        if (!page->Shown && sent.CanBeginPage()) m_Params.Budget->Spend(load);
        return page->Shown && UpdateIfItsTurn(page->Shown, CPageBudget::kTools, true);
    });
}

bool CPlayerPages::UpdateIfItsTurn(const CMwNodRef<CGameDrovalinkPage>& page, CPageBudget::EAuthor author,
                                   bool isVisible) const
{
    // keeps the budget alive while the script of the page runs
    const std::shared_ptr<CPageBudget> budget = m_Params.Budget;
    // A layer without a page counts as done. Returning false would hold up the pages after it.
    if (!page) return true;
    // A page that is ready for its first update goes ahead even when it is the other author's
    // turn.
    if (!page->IsReadyForFirstUpdate() && !budget->HasTurn(author)) return false;
    // The captured copy holds a reference to the page while its script runs.
    budget->Spend([held = page, isVisible] { held->Update(isVisible); });
    return true;
}

std::vector<CMwNodRef<CGameDrovalinkPage>> CPlayerPages::GetSeen(const CGameShownPages* sent) const
{
    std::vector<CMwNodRef<CGameDrovalinkPage>> seen;
    if (sent)
        for (const CMwNodRef<CGameNetDrovalinkPage>& page : sent->Get())
            if (const auto& shown = page->Shown ? page->Shown : page->Former) seen.push_back(shown);
    // Sent pages come before the layers here, which decides who is asked first in PressActionKey.
    for (const SLayerPlace& each : m_LayerPlaces)
        if (each.IsVisible && each.Layer->LocalPage) seen.push_back(each.Layer->LocalPage);
    return seen;
}

void CPlayerPages::OnInputEvent(const SInputValue& event, const CGameShownPages* sent)
{
    // Every seen page gets the event, whatever the others do with it.
    for (const CMwNodRef<CGameDrovalinkPage>& page : GetSeen(sent)) page->OnInputEvent(event);
}

bool CPlayerPages::PressActionKey(s32 actionKey, const CGameShownPages* sent)
{
    // Stops at the first page that has a button for the key, so a sent page wins over a layer with
    // the same key.
    return std::ranges::any_of(GetSeen(sent),
                               [actionKey](const auto& page) { return page->PressActionKey(actionKey); });
}
