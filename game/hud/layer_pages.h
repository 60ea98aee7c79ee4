#pragma once

#include "game/drovalink/page_budget.h"
#include "game/drovalink/page_params.h"
#include "game/hud/ui_layer.h"

#include <optional>
#include <vector>

struct SLayerPlace {
    CMwNodRef<CGamePlaygroundUILayer> Layer;
    CControlFrame* Frame; // the frame that shows the layer's page; null: the layer gets no page
    bool IsVisible;
};

// The layers of a script as pages on the player's screen. While a layer is in use, its page is only made anew when the
// text changes.
class CLayerPages {
public:
    explicit CLayerPages(SGameDrovalinkPageParams params);
    CLayerPages(const CLayerPages&) = delete;
    ~CLayerPages() { Show({}); }

    void Show(const std::vector<SLayerPlace>& layers); // shows these layers, and no others any more

private:
    struct SPage {
        CMwNodRef<CGamePlaygroundUILayer> Layer;
        // The layer's counter of page changes, as it was when the text of this page was loaded.
        std::optional<u8> LoadedPageCounter = {};
    };
    // Returns false if the new text of the layer has to wait for a later frame, because pages take turns to be loaded.
    bool TryToUpdatePage(SPage& page, const SLayerPlace& shown) const;
    bool CanBeginPage() const;
    void Load(CGamePlaygroundUILayer& layer) const;

    const SGameDrovalinkPageParams m_Params;
    std::vector<SPage> m_Pages;
    CPageRotation m_LoadTurns;
};
