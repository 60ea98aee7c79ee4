#pragma once

#include "game/menus/menus_part.h"

// Everywhere that a map is chosen: the browser opens with what fits the purpose, and leads back to where the player
// was.
class CMapChoosers : public CGameMenusPart {
    MW_PART(CMapChoosers, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum class EPurpose : u32 { Play, HotSeat, SplitScreen, Server, MoreForServer, Edit, Ghost, Any };
    // Whoever asks may narrow the choice.
    void MenuChooseChallenge_Open(EPurpose purpose, SMenuChooseChallengeParams choice = {});
    void MenuPlayChallenge();

    // The folders that maps are chosen from. A path that was stored for one holds over its own.
    enum ESource : u32 { kDefaultMaps, kMyMaps, kDownloadedMaps };
    void SetChallengeSource(ESource source);
    const CFastStringInt& GetChallengeFolder() const { return m_Folder; }
    CFastStringInt SourcePaths[4];

private:
    void MenuPlayChallenge_Edit();
    void MenuChooseChallenge_Leave(); // the browser closes
    void ShowBrowser(SMenuChooseChallengeParams choice);
    template <ESource Source> void PlayFrom() { SetChallengeSource(Source), MenuPlayChallenge(); }

    CFastStringInt m_Folder;
};
