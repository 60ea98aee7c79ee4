#pragma once

#include "game/replays/race_ghost.h"
#include "game/scene/mobil_skin_desc.h"

#include <bitset>
#include <functional>

// What the application does for ghosts in scenes. Until the application sets `CreateMobil`, nothing of the ghosts can
// be seen.
struct SSceneGhostServices {
    std::function<CMwNodRef<CSceneMobil>(const SGameMobilSkinDesc&, CGameScene&)> CreateMobil = [](auto&&...) {
        return CMwNodRef<CSceneMobil>();
    };
};
inline SSceneGhostServices g_SceneGhostServices;

// The ghosts that a scene shows.
class CSceneGhosts {
public:
    static CSceneGhosts& Of(CGameScene& game);
    explicit CSceneGhosts(CGameScene& game) : m_Game(game) {}
    CSceneGhosts(const CSceneGhosts&) = delete;
    ~CSceneGhosts();

    CGameCtnGhost& Add(const CGameCtnGhost& ghost, s32 usage); // adds a copy, which is not seen before its `AddToScene`
    void Remove(CGameCtnGhost& ghost);
    std::span<const CMwNodRef<CGameCtnGhost>> GetGhosts() const { return m_Ghosts; }

    // ReservePlayerId returns an id for the character of a ghost: the highest one that no other ghost has. If none is
    // left, it returns kNoPlayer.
    static constexpr u8 kNoPlayer = 255;
    u8 ReservePlayerId();
    void ReleasePlayerId(u8 player);

private:
    CGameScene& m_Game;
    std::vector<CMwNodRef<CGameCtnGhost>> m_Ghosts;
    std::bitset<kNoPlayer> m_Players;
};
