/*
 * Declares the search dialog for lists of the master server. The caller describes a list with
 * `SSearchedList`, and the dialog works with any such list through its two callbacks.
 */
#pragma once

#include "game/cards/grid_card.h"
#include "game/menus/menus_part.h"

#include <functional>

// Searches a list of the master server: servers or players.
class CMasterServerSearch : public CGameMenusPart {
    MW_PART(CMasterServerSearch, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    // All that differs from one list to another. The dialog keeps it until it is cleaned.
    struct SSearchedList {
        CFastStringInt Title;
        CMwNodRef<CGameControlCardManager> Manager;
        CMwNodLink<CGameRemoteBufferPool> Pool = {};
        CGameMasterServerRequestParams Params = {};
        std::function<bool(CMwNod& item)> Select = {}; // gets the picked item; true: the dialog closes
        // Writes the typed text into `params`, which then go to the grid. If it is empty, the text
        // has no effect on the request.
        std::function<void(CGameMasterServerRequestParams& params, const CFastStringInt& text)> SetSearchText = {};
    };
    CGameCtnMenus::CAnswer ShowDialogRemoteBrowser(SSearchedList list);

private:
    void DialogRemoteBrowser_OnFind();
    void DialogRemoteBrowser_OnClose();
    void DialogRemoteBrowser_SetToFind(const CFastStringInt& text);
    void OnSelect();
    CGameControlGridCard* FindGrid() const;

    CFastStringInt DialogRemoteBrowser_ToFind;
    SSearchedList m_SearchedList;
};
