#pragma once

#include "core/nod_link.h"

class CGamePlaygroundBasic;
class CMwCmdFastCall;
struct SGameSceneEntry;
struct SHmsCollItem;

// The scene of a running game from frame to frame: its bodies move, the cameras follow those who sit here, and it is
// shown to them.
class CPlaygroundFrames {
public:
    explicit CPlaygroundFrames(CGamePlaygroundBasic& playground);
    CPlaygroundFrames(const CPlaygroundFrames&) = delete;
    ~CPlaygroundFrames();

private:
    void CloseOffZone();
    void StepBodies();
    void Move();
    void Show();
    SGameSceneEntry ShowTo(CGameTerminal& seat, const CGameScene& scene) const;

    CGamePlaygroundBasic& m_Playground;
    const CMwNodRef<CMwCmdFastCall> m_Commands[3];
    CMwNodLink<CHmsCollZone> m_CollZone; // that the off-zone is in
    SHmsCollItem* m_OffZone = nullptr;
};
