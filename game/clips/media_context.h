#pragma once

#include "core/nod_link.h"
#include "game/map/cells.h"

class CGamePlayerCameraSet;
class CGameScene;

// What the application gives to the clips and replays that it plays. The objects and the map may be missing.
class CGameCtnMediaContext : public CMwNod {
public:
    CGameCtnMediaContext();
    ~CGameCtnMediaContext() override;

    CScene3d* GetScene3d() const;
    bool HasMap() const { return MapSize != GmNat3(); }

    CMwNodLink<CInputPort> InputPort;
    CMwNodLink<CHmsViewport> Viewport;
    CMwNodLink<CAudioPort> AudioPort;
    CMwNodRef<CGameScene> GameScene;
    CMwNodRef<CGameCamera> Camera;
    CMwNodRef<CGamePlayerCameraSet> CameraSet; // the cameras through which clips show a run
    CMwNodRef<CPlugAudioBalance> AudioBalance;
    CMwNodLink<CGameDialogs> Dialogs;
    CMwNodLink<CGameCtnApp> App;

    // The grid and the size of the map that is shown.
    SCellGeometry Grid;
    GmNat3 MapSize;

    bool IsShooting = false, IsEditing = false; // while a video or a picture is made; while a clip is edited
    bool IsBenchmark = false;
};
