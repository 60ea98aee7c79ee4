#pragma once

#include "game/drovalink/page_container.h"
#include "game/menus/menus_part.h"

// Pages from the net that stand among those of the menus: a player's own, and the home of a title. Each says by a word
// where its buttons lead.
class CNetPages : public CGameMenusPart {
    MW_PART(CNetPages, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    enum EPage : u32 { kOfPlayer, kHome, kPageCount };
    bool ShowNetPage(EPage page, const SPageAddress& address); // false: there is no room for it, or no net
    void Follow(EPage page, const SPageAddress& address);      // a link in it
    void Update();                                             // each frame
    void OnInputEvent(const SInputValue& event) const;         // of the menus: for the page that is seen
    bool RunCommand(EPage page, std::string_view command);     // false for an unknown one

private:
    template <EPage Page> void OnAction(const SDrovalinkAction& action) { RunCommand(Page, action.Action); }
    void MenuPlayerPage_OnBack();

    std::shared_ptr<SGameDrovalinkPageContainer> m_Pages[kPageCount];
};
