#pragma once

#include "game/drovalink/page_container.h"
#include "game/menus/menus_part.h"

// Drovalink pages among the pages of the menus: the player's own page, and the home page of a title. Buttons on these
// pages send commands, which lead to other pages of the menus.
class CDrovalinkPages : public CGameMenusPart {
    MW_PART(CDrovalinkPages, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    enum EPage : u32 { kOfPlayer, kHome, kPageCount };
    // Returns false if the menus have no container for the page, or if there is no `SGameDrovalinkHost`.
    bool ShowDrovalinkPage(EPage page, const SPageAddress& address);
    // Loads `address` into `page`, and shows `page`. If another page has named the address, and not the player, only
    // loads it, and only if `page` is open already.
    void Follow(EPage page, const SPageAddress& address);
    // Gives up pages that are still loading, so that no message about them comes over the game.
    void StopLoading();
    void Update();                                         // called in each frame
    void OnInputEvent(const SInputValue& event) const;     // passes events of the menus on to the visible page
    bool RunCommand(EPage page, std::string_view command); // returns false if there is no such command

private:
    template <EPage Page> void OnAction(const SDrovalinkAction& action) { RunCommand(Page, action.Action); }
    void MenuPlayerPage_OnBack();

    std::shared_ptr<SGameDrovalinkPageContainer> m_Pages[kPageCount];
};
