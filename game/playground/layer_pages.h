#pragma once

#include "control/frame.h"
#include "core/nod_link.h"
#include "game/drovalink/page_params.h"
#include "game/hud/ui_config.h"

#include <optional>

// The pages that a mode lays over the player's screen. Each is made anew only when its text changes.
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
    void OnInputEvent(const SInputValue& event);

private:
    struct SPage {
        CMwNodRef<CGamePlaygroundUILayer> Layer;
        std::optional<u8> Counter = {}; // of the text that was loaded
        bool IsVisible = false;
    };
    void Load(SPage& page) const;
    static void Drop(SPage& page);

    const SGameDrovalinkPageParams m_Params;
    const CMwNodLink<CControlFrame> m_Frame;
    std::vector<SPage> m_Pages;
};
