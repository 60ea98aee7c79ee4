/*
 * Connects a networked game with the running playground. The object enters itself in the session
 * for as long as it lives, and passes requests for messages, votes, cameras and replays on to the
 * playground or its interface.
 */
#include "game/playground/net_playground.h"

#include "game/application/ctn_app.h"
#include "game/players/terminal.h"
#include "game/playground/films.h"
#include "game/playground/interface.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"

CNetPlayground::CNetPlayground(CGamePlayground& playground) : m_Playground(playground)
{
    m_Session = playground.App ? GetSession(*playground.App) : nullptr;
    if (m_Session) m_Session->NetPlayground = this;
}

CNetPlayground::~CNetPlayground()
{
    // The session may already point to a newer object, whose entry must stay.
    if (m_Session && m_Session->NetPlayground == this) m_Session->NetPlayground = nullptr;
}

void CNetPlayground::ShowLine(const CFastStringInt& text)
{
    if (CGamePlaygroundInterface* const interface = m_Playground.GetInterface()) interface->ShowMessage(text);
}

// The outcome of the vote is shown as a usual message, which vanishes by itself.
void CNetPlayground::ShowVote(const CFastStringInt& line, bool isOver)
{
    if (isOver) ShowLine(line);
    if (CGamePlaygroundInterface* const interface = m_Playground.GetInterface())
        interface->ShowVoteLine(isOver ? CFastStringInt() : line);
}

void CNetPlayground::FollowPlayer(u8 id, u16 camera)
{
    std::optional<ESpectatorCameraType> wanted;
    // A number above Free leaves `wanted` empty, so the target is passed on without a choice of
    // camera.
    if (camera <= u16(ESpectatorCameraType::Free)) wanted = ESpectatorCameraType(camera);
    m_Playground.SetFirstTerminalTarget(id == SNetPlayerIdPool::kNone ? nullptr : m_Playground.FindPlayerByNumber(id),
                                        wanted);
}

u8 CNetPlayground::GetFollowedPlayer() const { return u8(m_Playground.GetWatchedPlayerNumber()); }

CMwNodRef<CGameCtnReplayRecord> CNetPlayground::GetReplay(bool ofPreviousRace)
{
    if (ofPreviousRace) return m_Playground.PrevReplayRecord;
    // The record exists before the films begin. Until then the caller gets null, not a replay that
    // is still waiting for its start.
    return m_Playground.GetFilms()->HasBegun() ? m_Playground.ReplayRecord : nullptr;
}
