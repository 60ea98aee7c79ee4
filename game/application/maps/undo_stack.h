#pragma once

#include "game/application/maps/course.h"

#include <deque>

class CGameCtnApp;
struct SMapExtrasChange; // defined in game/map_editor/tools/map_extras.h

// The states of the edited map, with all that undo restores. The map's editor pushes a state before its first change
// and after each change. For undo and redo, the editor changes its map into the restored state.
class SGameCtnChallengeUndoStack {
public:
    static constexpr size_t kMaxStates = 100; // the oldest state is dropped when there are more

    explicit SGameCtnChallengeUndoStack(const CGameCtnApp& app) : m_App(app) {}

    void Reset(); // call it for a new current map; drops the states of any other map
    // Call it when an editor begins that must not undo the steps of the former editor.
    void ResetCounts();
    void Clear();

    // What one step has changed of the decals, lanes and other SMapExtras, in the order of the changes.
    using FMapExtrasChanges = std::vector<std::shared_ptr<const SMapExtrasChange>>;
    // Adds the present state of the map, in place of all states that could be redone. Returns false if there is no map,
    // or if its state cannot be written.
    bool PushState(FMapExtrasChanges changes = {});
    // Returns the changes that the next undo takes back, or that the next redo makes again, in the order in which they
    // were first made.
    const FMapExtrasChanges& GetMapExtrasChanges(bool back) const;
    // Returns the state before the current one, or after it if `back` is false. Returns null, and changes nothing, if
    // there is no such state, or if it cannot be read.
    CMwNodRef<CGameCtnChallenge> RestoreState(bool back);
    void OnRestored(); // to be called when the map has taken over the restored state

    // Each state also keeps the map's results on its course, such as the times for medals. ClearValidation deletes
    // these results from the map, and undo brings them back.
    void KeepCourseResults(); // call it before ClearValidation
    // Call it when only the rules of the map have changed, before ClearValidation. If the former rules are set again,
    // the results come back. A call of OnRestored has to follow.
    void OnRulesChanged();
    // Gives the map the results that belong to the restored state. Call it after ClearValidation.
    void RestoreCourseResults();

    // `index` 0 is the oldest state; returns null if the state cannot be read.
    CMwNodRef<CGameCtnChallenge> LoadState(size_t index) const;

    bool CanUndo() const { return m_CurrentStateNumber >= m_DroppedCount + 2; }
    bool CanRedo() const { return m_CurrentStateNumber < m_DroppedCount + m_States.size(); }
    bool HasStates() const { return m_CurrentStateNumber != 0; }
    size_t GetCurrentStateNumber() const { return m_CurrentStateNumber; }
    size_t GetStateCount() const { return m_States.size(); }

private:
    const CGameCtnApp& m_App;
    CMwNodLink<CGameCtnChallenge> m_Map; // the map that the states belong to
    struct SState {
        std::vector<u8> Bytes;
        std::vector<CMwNodRef<CSystemPackDesc>> Contents; // the shared files that the map in `Bytes` refers to
        FMapExtrasChanges MapExtrasChanges;               // the changes that led to the state
        std::shared_ptr<CCourseResults> Course;           // the results; shared by states with the same course
    };
    SState* GetCurrentState();
    void StoreResults();

    std::deque<SState> m_States;
    // The number of the current state, and how many states were dropped because there were too many. Both numbers count
    // from the last reset.
    size_t m_CurrentStateNumber = 0, m_DroppedCount = 0;
    // Whether the map is in the state m_CurrentStateNumber, is on the way back to it, or was changed since.
    enum class EPlace { Here, Returning, Away } m_Place = EPlace::Away;
    SMapRules m_Rules; // the rules under which the map got its results
};
