#include "game/application/maps/undo_stack.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"

#include <algorithm>

namespace {

// What an undo gives back. Nobody asks a state for all else, such as films, which may be large.
CMwNodRef<CGameCtnChallenge> TakeState(const CGameCtnChallenge& map)
{
    const CMwNodRef<CGameCtnChallenge> state = new CGameCtnChallenge;
    state->Identifier = map.Identifier;
    std::ranges::copy_if(map.Blocks, std::back_inserter(state->Blocks),
                         [&](const auto& block) { return map.IsBlockKeptWhenBaked(*block); });
    state->TerrainCells = map.TerrainCells;
    state->AnchoredObjects = map.AnchoredObjects;
    state->OutOfZoneVolume = map.OutOfZoneVolume;
    return state;
}

// Other files are named as seen from there.
CSystemFids* GetMapFolder() { return UserFolders().GetFolder(SSystemStdFolders::kOfUser, kMapsFolder); }

} // namespace

void SGameCtnChallengeUndoStack::Reset()
{
    if (m_App.GetChallenge() != m_Map.Get()) Clear();
    m_Map = m_App.GetChallenge();
    ResetCounts();
}

void SGameCtnChallengeUndoStack::ResetCounts() { m_Position = m_DroppedCount = 0; }

void SGameCtnChallengeUndoStack::Clear()
{
    m_Map = nullptr;
    m_States.clear();
    ResetCounts();
}

bool SGameCtnChallengeUndoStack::PushState(FChanges changes)
{
    if (m_App.GetChallenge() != m_Map.Get()) Reset();
    if (!m_Map) return false;
    m_States.resize(m_Position - m_DroppedCount);
    CClassicBufferMemory state;
    const CMwNodRef<CGameCtnChallenge> map = TakeState(*m_Map);
    if (!CSystemArchiveNod::SaveNodToBuffer(state, *map, kSaveForReading | kSaveCompressed, GetMapFolder()))
        return false;
    m_States.push_back({ std::move(state.Bytes), std::move(changes) });
    ++m_Position;
    if (m_States.size() > kMaxStates) {
        m_States.pop_front();
        ++m_DroppedCount;
    }
    return true;
}

const SGameCtnChallengeUndoStack::FChanges& SGameCtnChallengeUndoStack::GetChanges(bool back) const
{
    static const FChanges s_None;
    if (back ? !CanUndo() : !CanRedo()) return s_None;
    return m_States[m_Position - m_DroppedCount - (back ? 1 : 0)].Changes;
}

CMwNodRef<CGameCtnChallenge> SGameCtnChallengeUndoStack::LoadState(size_t index) const
{
    CClassicBufferMemory state(m_States[index].Bytes);
    const CSystemFidParameters::CPush none;
    const CMwNodRef<CMwNod> map = CSystemArchiveNod::LoadNodFromBuffer(state, GetMapFolder());
    return static_cast<CGameCtnChallenge*>(map.Get());
}

CMwNodRef<CGameCtnChallenge> SGameCtnChallengeUndoStack::RestoreState(bool back)
{
    if (back ? !CanUndo() : !CanRedo()) return nullptr;
    const size_t position = back ? m_Position - 1 : m_Position + 1;
    const CMwNodRef<CGameCtnChallenge> map = LoadState(position - m_DroppedCount - 1);
    if (map) m_Position = position;
    return map;
}
