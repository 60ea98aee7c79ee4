#pragma once

#include "game/application/task.h"
#include "game/menus/menus_part.h"

#include <optional>

class CGameCtnMediaClipViewer;
class CPlugFileImg;

// A picture behind the pages, after an intro if it has one; or a map, through which the view flies faster whenever the
// page changes.
class CMenuBackground : public CGameMenusPart, public SGameMenuBackground {
    MW_PART(CMenuBackground, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    ~CMenuBackground() override;

    void SetEnabled(bool isEnabled) override;
    void Update() override;
    void SetupFrame(CGameMenuFrame& frame, EMenuPage page) override;
    void PushHidden(bool isHidden); // each who hides it shows it again

    void SetFolder(CSystemFids* folder);                  // of the pictures; another one is drawn at once
    void SetPicture(CSystemFid* picture);                 // the only one, in place of a folder
    // In their place, with a film or else the map's intro, unless one is played.
    void SetMap(const CMwNodRef<CGameCtnChallenge>& map, const CMwNodRef<CGameCtnMediaClip>& film = {});
    static float GetWarpSpeed(float seconds); // since the page has changed

    struct SPair {
        CMwNodRef<CSystemFid> Intro, Loop; // "IntroDawn" goes before "Dawn"; either may be missing
    };
    static std::vector<SPair> PairFiles(CSystemFids& folder);

private:
    bool IsVisible() const { return m_IsEnabled && m_HideCount == 0; }
    bool IsMapShown() const;
    void Start();
    void StartMap();
    void Stop();

    CMwNodLink<CSystemFids> m_Folder;
    CMwNodLink<CSystemFid> m_Picture;
    CMwNodRef<CGameCtnChallenge> m_Map;
    CMwNodRef<CGameCtnMediaClip> m_Film;
    CMwNodLink<CGameCtnMediaClipViewer> m_Viewer; // of the application, as long as it shows that map
    CGameTask m_Lighting;
    bool m_IsEnabled = false, m_IsRunning = false;
    u32 m_HideCount = 0;
    CMwNodLink<CSystemFid> m_Shown; // of the pair: another one comes next
    CMwNodRef<CPlugFileImg> m_Intro, m_Loop;
    EMenuPage m_LastPage = {};     // none yet
    std::optional<u32> m_PageTime; // ms
};
