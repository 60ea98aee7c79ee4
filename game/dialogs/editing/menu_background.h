#pragma once

#include "game/application/task.h"
#include "game/menus/menus_part.h"

#include <optional>

class CGameCtnMediaClipViewer;
class CPlugFileImg;

// The background of the menu pages: a picture, after an intro if it has one, or a map. The view flies faster through
// the map for a moment when a page opens for which IsMainPage is false.
class CMenuBackground : public CGameMenusPart, public SGameMenuBackground {
    MW_PART(CMenuBackground, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    ~CMenuBackground() override;

    void SetEnabled(bool isEnabled) override;
    void Update() override;
    void SetupFrame(CGameMenuFrame& frame, EMenuPage page) override;
    void HideOrUndoHide(bool isHidden); // true hides the background, false undoes one such call

    // Sets the folder of the pictures. If it is another one than before, the background begins anew.
    void SetFolder(CSystemFids* folder);
    // Shows only this picture, instead of those in the folder. Null shows the folder again.
    void SetPicture(CSystemFid* picture);
    // Shows `map` in place of pictures, and plays `replay` on it or else the map's intro. Null shows the pictures
    // again. If another map is already loaded, `map` is not shown.
    void SetMap(const CMwNodRef<CGameCtnChallenge>& map, const CMwNodRef<CGameCtnReplayRecord>& replay = {});
    // Returns how fast the view flies through the map, `seconds` after the page has changed: 1 is the usual speed.
    static float GetWarpSpeed(float seconds);

    struct SPair {
        // The intro "IntroDawn" is shown before the picture "Dawn". Either may be missing.
        CMwNodRef<CSystemFid> Intro, Loop;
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
    CMwNodRef<CGameCtnReplayRecord> m_Replay;
    CMwNodLink<CGameCtnMediaClipViewer> m_Viewer; // the viewer of the application, while it shows `m_Map`
    CGameTask m_Lighting;
    bool m_IsEnabled = false, m_IsRunning = false;
    u32 m_HideCount = 0;
    // The file of the picture that was shown last, or of its intro if there is no picture. Next time, another one is
    // shown if possible.
    CMwNodLink<CSystemFid> m_LastShownFile;
    CMwNodRef<CPlugFileImg> m_Intro, m_Loop;
    // The background from the file of the menus, which is shown when there is no other picture. Empty until Update has
    // found its control.
    std::optional<CMwNodRef<CPlugFileImg>> m_ImageOfMenus;
    EMenuPage m_LastPage = {};            // the page of the menus that was shown last; none at first
    std::optional<u32> m_LastWarpStartMs; // when the player last came to a page other than the main pages, in ms
};
