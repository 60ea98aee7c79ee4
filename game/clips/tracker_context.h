#pragma once

#include "core/buffer.h"
#include "core/nod.h"

// What the application gives the media tracker to edit, and how far.
class CGameCtnZizuzUzevedaContext : public CMwNod {
public:
    enum class EClipGroup { InGame, EndRace, GamePlay, None };
    enum class EClip { Intro, Podium, None };
    struct SSelection {
        s32 Clip = 0, Track = -1, Block = -1, Key = -1;
    };

    CMwNodRef<CGameCtnApp> App;
    CMwNodRef<CGameCtnChallenge> Map;
    CMwNodRef<CGameCtnReplayRecord> Replay;
    CMwNodRef<CGameCtnMediaClip> ClipWithScript; // set: its script may be edited
    EClipGroup ClipGroup = EClipGroup::None;     // of the map
    EClip Clip = EClip::None;
    SSelection Selection; // to begin with

    std::vector<u32> BlockClassIds; // what may be inserted
    s32 SafeFrame[2] = { -1, -1 };  // -1: none
    bool IsReadOnly = false;
    bool AllowsImport = true;
    CMwNodRef<CGamePopUp> PopUp; // hears the user before the editor
    CMwNodRef<CGameCtnMediaShootParams> ShootParamsVideo, ShootParamsPicture;
};
