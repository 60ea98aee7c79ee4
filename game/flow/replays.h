#pragma once

#include "game/clips/clip_viewer.h"
#include "game/flow/main_loop.h"
#include "game/local_game.h"

CMwRoutineOf<EMenuNext> ShowReplays(CGameCtnApp& app); // which the player has chosen, as one
CMwRoutineOf<EMenuNext> OpenReplay(CGameCtnApp& app);  // that came from elsewhere
CMwRoutine ShootReplays(CGameCtnApp& app);             // those that the application was started with; then it quits
// A race on its map, by the rules of the campaign that has the map.
SMapChoice ChooseOpponent(const CGameCtnApp& app, const CGameCtnReplayRecord& replay);

// A clip that plays in the scene of the current map. The player has the keys of menus meanwhile. Both end with it, the
// map too.
class CClipOnStage {
public:
    CClipOnStage(CGameCtnApp& app, CGameCtnReplayRecord& replay);
    CClipOnStage(const CClipOnStage&) = delete;
    ~CClipOnStage();

    // It plays once, or until the player ends it.
    void Play(CGameCtnMediaClipViewer::EInputMode input, bool isOnce, SMediaViewerOwner* owner = nullptr);
    void TakeKeys() const; // again, when a dialog over the clip has closed
    bool IsPlaying() const { return m_Viewer->GetStatus() == CGameCtnMediaClipViewer::EStatus::Running; }

    const CMwNodRef<CGameCtnMediaClip> Clip;

private:
    CGameCtnApp& m_App;
    const CMwNodRef<CGameCtnMediaClipViewer> m_Viewer = new CGameCtnMediaClipViewer;
};
