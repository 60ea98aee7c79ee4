#pragma once

#include "control/frame.h"
#include "core/nod_link.h"
#include "game/hud/layer_pages.h"

#include <span>

class CGameShownPages;

// The pages that the game mode and the server show over the player's screen.
class CPlayerPages {
public:
    // The pages are made with `params`, and shown in `frame`.
    CPlayerPages(const SGameDrovalinkPageParams& params, CControlFrame* frame)
        : m_Params(params), m_Frame(frame), m_Layers(params)
    {
    }

    struct SShown { // what is open now, as the player's keys and the mode decide
        bool Scores = false, AltMenu = false;
    };
    using FLayers = std::span<const CMwNodRef<CGamePlaygroundUILayer>>;
    // `sent` are the pages that the server's tools have sent.
    void Show(FLayers layers, const SShown& shown, const CGameShownPages* sent = nullptr);
    void OnInputEvent(const SInputValue& event, const CGameShownPages* sent);
    // Presses the button that a page has for a key: 1 is F5, 4 is F8. Returns false if there is no such button.
    bool PressActionKey(s32 actionKey, const CGameShownPages* sent);

private:
    void ShowLayers(FLayers layers, const SShown& shown);
    void ShowSent(const CGameShownPages& sent);
    std::vector<CMwNodRef<CGameDrovalinkPage>> GetSeen(const CGameShownPages* sent) const;
    // Updates the page. Returns false if it has to wait for a later frame, because the time for pages is limited.
    bool UpdateIfItsTurn(const CMwNodRef<CGameDrovalinkPage>& page, CPageBudget::EAuthor author, bool isVisible) const;

    const SGameDrovalinkPageParams m_Params;
    const CMwNodLink<CControlFrame> m_Frame;
    CLayerPages m_Layers;
    std::vector<SLayerPlace> m_LayerPlaces;
    CPageRotation m_LayerTurns, m_SentTurns;
};
