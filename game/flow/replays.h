#pragma once

#include "game/clips/clip_viewer.h"
#include "game/flow/main_loop.h"
#include "game/local_game.h"

// Merges the replays that the player has chosen into one, and lets the player watch it, edit it, race against it or do
// other things with it.
CMwRoutineOf<EMenuNext> OfferReplayActions(CGameCtnApp& app);
// Lets the player race against a replay or watch it. The replay was chosen outside the menus, such as by a link.
CMwRoutineOf<EMenuNext> OfferToRaceOrWatchReplay(CGameCtnApp& app);
CMwRoutine ShootReplaysAndQuit(CGameCtnApp& app); // makes videos of the replays named at the start, then quits
// Shows the run that has just ended, with the clips that the map has for the end of a race, until the player skips it.
// Does nothing if the map has no such clips. The map stays open.
CMwRoutine ShowEndOfRace(CGameCtnApp& app);
// Returns the SMapChoice for a race against `replay`, by the rules of the campaign that has its map. `Map` is null,
// because the game takes the map from the replay in CGameFlow::Opponent.
SMapChoice MakeRaceAgainstReplay(const CGameCtnApp& app, const CGameCtnReplayRecord& replay);

// Plays a clip in the scene of the current map. Meanwhile the keys do what they do in the menus. The destructor ends
// the clip and unloads the map, unless `keepsMap` was set.
class CSceneClipPlayback {
public:
    CSceneClipPlayback(CGameCtnApp& app, CGameCtnReplayRecord& replay, bool keepsMap = false);
    CSceneClipPlayback(const CSceneClipPlayback&) = delete;
    ~CSceneClipPlayback();

    // Starts the clip, which no key ends. It plays once if `isOnce` is set, and again and again if not.
    void Play(bool isOnce, SMediaViewerListener* listener = nullptr);
    void UseMenuKeys() const; // makes the keys do what they do in the menus, unless they already do
    bool IsPlaying() const { return m_Viewer->GetStatus() == CGameCtnMediaClipViewer::EStatus::Running; }

    const CMwNodRef<CGameCtnMediaClip> Clip;

private:
    CGameCtnApp& m_App;
    const bool m_KeepsMap;
    const CMwNodRef<CGameCtnMediaClipViewer> m_Viewer = new CGameCtnMediaClipViewer;
};
