/*
 * Keeps the states of the edited map for undo and redo, as compressed bytes, together with the
 * results reached on each course. States are numbered from 1, and number n is at index n -
 * m_DroppedCount - 1, because the oldest are dropped. PushState adds a state after the current
 * one. RestoreState only returns a state and sets the place to Returning; the results can then be
 * put back with RestoreCourseResults, and OnRestored ends the step. Results are stored only while
 * the place is Here, when map and state agree.
 */
#include "game/application/maps/undo_stack.h"

#include "core/archive_fields.h"
#include "core/compress.h"
#include "game/application/ctn_app.h"
#include "game/map/blocks/block.h"
#include "game/map/document/challenge_chunks.h"
#include "game/map/terrain/genealogy_relations.h"
#include "system/archive_nod.h"
#include "system/packs/copied_contents.h"

#include <algorithm>

namespace {

// Reads or writes what each state holds of the map. Cut scenes are left out, because they may be large.
void ArchiveState(CGameCtnChallenge& state, CClassicArchive& archive)
{
    // One function serves both directions, so the order of the fields cannot differ between
    // writing and reading.
    ArchiveMapIdentifierAndBlocks(state, archive, true);
    archive.DoUnversionedNodList(&state.TerrainCells);
    ArchiveMapItems(state, archive);
    DoFields(archive, state.OutOfZoneVolume);
}

// The copy shares blocks, columns and objects with the map, so it must be written before the map
// changes again.
CMwNodRef<CGameCtnChallenge> TakeState(const CGameCtnChallenge& map)
{
    const CMwNodRef<CGameCtnChallenge> state = new CGameCtnChallenge;
    state->Identifier = map.Identifier;
    std::ranges::copy_if(map.Blocks, std::back_inserter(state->Blocks),
                         [&](const auto& block) { return map.IsBlockKeptWhenBaked(*block); });
    for (const auto& column : map.TerrainCells) { // columns that are like the one before are stored only once
        // The first column is compared with itself. Of three columns where the second is like the
        // first, the list holds the first twice and then the third.
        const CMwNodRef<CGameCtnZoneGenealogy> last = state->TerrainCells.empty() ? column : state->TerrainCells.back();
        state->TerrainCells.push_back(column->HasZones() && IsSameGenealogy(*last, *column) ? last : column);
    }
    state->AnchoredObjects = map.AnchoredObjects;
    state->OutOfZoneVolume = map.OutOfZoneVolume;
    return state;
}

} // namespace

void SGameCtnChallengeUndoStack::Reset()
{
    // For the same map the states stay in the list, but with the count at 0 the next PushState
    // removes them.
    if (m_App.GetChallenge() != m_Map.Get()) Clear();
    m_Map = m_App.GetChallenge();
    m_Rules = m_Map ? SMapRules(*m_Map) : SMapRules();
    ResetCounts();
}

void SGameCtnChallengeUndoStack::ResetCounts()
{
    m_CurrentStateNumber = m_DroppedCount = 0;
    m_Place = EPlace::Away;
}

void SGameCtnChallengeUndoStack::Clear()
{
    m_Map = nullptr;
    m_States.clear();
    ResetCounts();
}

bool SGameCtnChallengeUndoStack::PushState(FMapExtrasChanges changes)
{
    if (m_App.GetChallenge() != m_Map.Get()) Reset();
    if (!m_Map) return false;
    // Must come before the number changes, so that the results go to the state that is being left.
    StoreResults();
    // While the place is Here the course is unchanged, so both states share one set of results.
    // Otherwise the new state begins with none.
    const auto course = m_Place == EPlace::Here ? GetCurrentState()->Course : std::make_shared<CCourseResults>();
    // Removes the states that could be redone: with 5 states, none dropped and number 3 current, 3
    // remain. They are gone even if writing fails below.
    m_States.resize(m_CurrentStateNumber - m_DroppedCount);
    CClassicBufferMemory state;
    CSystemArchiveNod writer(state, CClassicArchive::Writes);
    CMemoryCopyContents::FContents contents;
    {
        const CMemoryCopyContents ofMap(&contents);
        ArchiveState(*TakeState(*m_Map), writer);
    }
    if (writer.HasWriteFailed) return false;
    const SLzoBlock packed = MakeLzoBlock(state.Bytes);
    m_States.push_back(
        { { packed.Bytes().begin(), packed.Bytes().end() }, std::move(contents), std::move(changes), course });
    ++m_CurrentStateNumber;
    m_Place = EPlace::Here;
    if (m_States.size() > kMaxStates) {
        // The numbers go on counting; only m_DroppedCount makes up for the removed entry.
        m_States.pop_front();
        ++m_DroppedCount;
    }
    return true;
}

const SGameCtnChallengeUndoStack::FMapExtrasChanges& SGameCtnChallengeUndoStack::GetMapExtrasChanges(bool back) const
{
    static const FMapExtrasChanges s_None;
    if (back ? !CanUndo() : !CanRedo()) return s_None;
    // A state holds the changes that led to it. With number 3 current and 1 dropped, undo reads
    // index 1, which is state 3, and redo index 2, which is state 4.
    return m_States[m_CurrentStateNumber - m_DroppedCount - (back ? 1 : 0)].MapExtrasChanges;
}

CMwNodRef<CGameCtnChallenge> SGameCtnChallengeUndoStack::LoadState(size_t index) const
try {
    CClassicBufferMemory packed(m_States[index].Bytes);
    const std::unique_ptr<CClassicBufferMemory> bytes = ReadLzoBlock(packed);
    if (!bytes) return nullptr;
    CSystemArchiveNod reader(*bytes, CClassicArchive::Reads);
    CFileBudget unlimited = CFileBudget::Unlimited();
    reader.Budget = &unlimited;
    const CMwNodRef<CGameCtnChallenge> state = new CGameCtnChallenge;
    // A copy, because the same state may be loaded again later.
    CMemoryCopyContents::FContents contents = m_States[index].Contents;
    const CMemoryCopyContents ofMap(&contents);
    ArchiveState(*state, reader);
    return state;
} catch (const CClassicBufferException&) {
    return {};
}

CMwNodRef<CGameCtnChallenge> SGameCtnChallengeUndoStack::RestoreState(bool back)
{
    if (back ? !CanUndo() : !CanRedo()) return nullptr;
    const size_t stateNumber = back ? m_CurrentStateNumber - 1 : m_CurrentStateNumber + 1;
    const CMwNodRef<CGameCtnChallenge> map = LoadState(stateNumber - m_DroppedCount - 1);
    if (!map) return nullptr;
    // Only after the state is loaded, so a failure changes nothing, and before the number moves
    // on.
    StoreResults();
    m_CurrentStateNumber = stateNumber;
    m_Place = EPlace::Returning;
    return map;
}

SGameCtnChallengeUndoStack::SState* SGameCtnChallengeUndoStack::GetCurrentState()
{
    return m_CurrentStateNumber > m_DroppedCount ? &m_States[m_CurrentStateNumber - m_DroppedCount - 1] : nullptr;
}

void SGameCtnChallengeUndoStack::StoreResults()
{
    if (m_Map && m_Place == EPlace::Here) GetCurrentState()->Course->Keep(*m_Map, m_Rules);
}

// After this the map may leave the course of the current state, so the place becomes Away and no
// later results are stored for that state.
void SGameCtnChallengeUndoStack::KeepCourseResults()
{
    if (!m_Map || m_App.GetChallenge() != m_Map.Get()) return;
    SMapRules rules(*m_Map);
    if (rules == m_Rules) StoreResults(); // otherwise it is unknown by which rules the results were reached
    m_Rules = std::move(rules);
    if (m_Place == EPlace::Here) m_Place = EPlace::Away;
}

void SGameCtnChallengeUndoStack::OnRulesChanged()
{
    if (!m_Map || m_App.GetChallenge() != m_Map.Get()) return;
    // Still uses the former rules, under which these results were reached. Returning then lets
    // RestoreCourseResults fetch those for the new rules.
    StoreResults();
    m_Rules = SMapRules(*m_Map);
    if (m_Place == EPlace::Here) m_Place = EPlace::Returning;
}

void SGameCtnChallengeUndoStack::RestoreCourseResults()
{
    if (m_Map && m_Place == EPlace::Returning) GetCurrentState()->Course->RestoreTo(*m_Map);
}

void SGameCtnChallengeUndoStack::OnRestored()
{
    if (m_Place == EPlace::Returning) m_Place = EPlace::Here;
}
