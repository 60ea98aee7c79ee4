/*
 * Keeps the ghosts of a scene as copies, made when they are added and taken out of the scene when
 * they are removed, and hands out ids for their characters.
 */
#include "game/replays/scene_ghosts.h"

#include "game/scene/game_scene.h"
#include "scene/scene3d.h"

#include <algorithm>

CSceneGhosts& CSceneGhosts::Of(CGameScene& game)
{
    if (!game.Ghosts) game.Ghosts = std::make_shared<CSceneGhosts>(game);
    return *game.Ghosts;
}

CSceneGhosts::~CSceneGhosts()
{
    while (!m_Ghosts.empty()) Remove(*m_Ghosts.back());
}

CGameCtnGhost& CSceneGhosts::Add(const CGameCtnGhost& ghost, s32 usage)
{
    const CMwNodRef<CGameCtnGhost> shown = m_Ghosts.emplace_back(ghost.CloneForScene());
    shown->CreateSceneGhost(usage, m_Game);
    return *shown;
}

void CSceneGhosts::Remove(CGameCtnGhost& ghost)
{
    const auto found = std::ranges::find(m_Ghosts, &ghost, &CMwNodRef<CGameCtnGhost>::Get);
    if (found == m_Ghosts.end()) return;
    // The reference is taken out first, so that the ghost outlives its list entry and is no longer
    // listed when it leaves the scene.
    const CMwNodRef<CGameCtnGhost> held = std::exchange(*found, {});
    m_Ghosts.erase(found);
    held->RemoveFromScene();
}

u8 CSceneGhosts::ReservePlayerId()
{
    // Runs from 254 down to 0.
    for (u8 player = kNoPlayer; player-- > 0;)
        if (!m_Players[player]) {
            m_Players[player] = true;
            return player;
        }
    return kNoPlayer;
}

void CSceneGhosts::ReleasePlayerId(u8 player)
{
    if (player != kNoPlayer) m_Players[player] = false;
}
