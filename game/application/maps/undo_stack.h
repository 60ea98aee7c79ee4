#pragma once

#include "game/application/maps/course.h"

#include <deque>

class CGameCtnApp;
struct SLooseChange; // game/map_editor/tools/loose_parts.h

// The states of the map that is edited, with all that undo gives back of it. Its editor pushes one when it begins and
// after each change, and puts a restored map in the place of its own.
class SGameCtnChallengeUndoStack {
public:
    static constexpr size_t kMaxStates = 100; // the oldest goes

    explicit SGameCtnChallengeUndoStack(const CGameCtnApp& app) : m_App(app) {}

    void Reset();       // for the current map: states of another one go
    void ResetCounts(); // another editor begins; until it changes something, it can redo all that there is
    void Clear();

    using FChanges = std::vector<std::shared_ptr<const SLooseChange>>; // of a step, in their order
    bool PushState(FChanges changes = {});                             // in the place of all that could be redone
    const FChanges& GetChanges(bool back) const;                       // of the step that comes next that way
    CMwNodRef<CGameCtnChallenge> RestoreState(bool back);              // null, and nothing changes, when there is none
    void OnRestored();                                                 // the map is as that state by now

    // What has been reached on a course stays with its state, and comes back with it.
    void LeaveCourse();    // the map is about to forget that
    void ChangeRules();    // likewise, but it stands as it stood: until OnRestored it returns by other rules
    void ReturnToCourse(); // it has, but for what the restored state knows

    CMwNodRef<CGameCtnChallenge> LoadState(size_t index) const; // the oldest first; null when that fails

    bool CanUndo() const { return m_Position >= m_DroppedCount + 2; }
    bool CanRedo() const { return m_Position < m_DroppedCount + m_States.size(); }
    bool HasStates() const { return m_Position != 0; }
    size_t GetPosition() const { return m_Position; }
    size_t GetStateCount() const { return m_States.size(); }

private:
    const CGameCtnApp& m_App;
    CMwNodLink<CGameCtnChallenge> m_Map; // of the states
    struct SState {
        std::vector<u8> Bytes;
        std::vector<CMwNodRef<CSystemPackDesc>> Contents; // that it names
        FChanges Changes;                                 // that led to it
        std::shared_ptr<CCourseResults> Course;           // also of other states that differ in their looks alone
    };
    SState* GetPresent();
    void KeepCourse();

    std::deque<SState> m_States;
    size_t m_Position = 0, m_DroppedCount = 0; // states since the last reset: up to the present one, and those gone
    enum class EPlace { Here, Returning, Away } m_Place = EPlace::Away; // the map, seen from the present state
    SCourseRules m_Rules;                                               // by which the map has its results
};
