#pragma once

#include "core/nod_link.h"

class CGamePlaygroundBasic;
class CMwCmdFastCall;
struct SScreenView;
struct SHmsCollItem;

// Runs the scene of a game in each frame: moves its bodies and cameras, and shows it to the players at this machine.
class CPlaygroundSceneLoop {
public:
    explicit CPlaygroundSceneLoop(CGamePlaygroundBasic& playground);
    CPlaygroundSceneLoop(const CPlaygroundSceneLoop&) = delete;
    ~CPlaygroundSceneLoop();

private:
    void AddOffZoneCollision();
    void StepBodies();
    void Move();
    void Show();
    SScreenView ShowTo(CGameTerminal& seat, const CGameScene& scene) const;

    CGamePlaygroundBasic& m_Playground;
    const CMwNodRef<CMwCmdFastCall> m_Commands[3];
    CMwNodLink<CHmsCollZone> m_CollZone; // the zone that holds m_OffZone, a body that players cannot enter
    SHmsCollItem* m_OffZone = nullptr;
};
