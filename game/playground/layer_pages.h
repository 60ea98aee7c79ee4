#pragma once

#include "control/frame.h"
#include "core/nod_link.h"
#include "game/drovalink/page_params.h"
#include "game/hud/ui_config.h"

#include <optional>

class CGameShownPages;
class TiXmlElement;

// The pages that a mode and its server lay over the player's screen. Each is made anew only when its text changes.
class CLayerPages {
public:
    // How pages are made, and where they are shown.
    CLayerPages(SGameDrovalinkPageParams params, CControlFrame* frame) : m_Params(std::move(params)), m_Frame(frame) {}
    CLayerPages(const CLayerPages&) = delete;
    ~CLayerPages() { Show({}, {}); }

    struct SShown { // what the player asks to see
        bool Scores = false, AltMenu = false;
    };
    void Show(std::span<const CMwNodRef<CGamePlaygroundUILayer>> layers, const SShown& shown);
    void Show(const CGameShownPages& sent); // by the server
    void OnInputEvent(const SInputValue& event, const CGameShownPages* sent);

private:
    struct SPage {
        CMwNodRef<CGamePlaygroundUILayer> Layer;
        std::optional<u8> Counter = {}; // of the text that was loaded
        bool IsVisible = false;
    };
    CMwNodRef<CGameDrovalinkPage> Make(const TiXmlElement* root) const;
    void Load(SPage& page) const;
    static void Drop(SPage& page);

    const SGameDrovalinkPageParams m_Params;
    const CMwNodLink<CControlFrame> m_Frame;
    std::vector<SPage> m_Pages;
};
