#pragma once

#include "core/archive.h"

#include <deque>
#include <functional>

// The states of an editor to which Undo() and Redo() return. The editor's own archive function writes and reads them.
// While that function runs, the stack takes no new state, and does not undo or redo.
class SUndoStack {
public:
    using FArchive = std::function<void(CClassicArchive&)>;
    static constexpr size_t kMaxStates = 500; // beyond this number, the oldest state is removed

    explicit SUndoStack(FArchive archive) : m_Archive(std::move(archive)) {}

    void PushUndoState(); // to be called before each change
    void Undo();
    void Redo();
    void RemoveUndoState(); // removes the newest state; for callers that have changed nothing after all
    void DeleteAll();
    size_t GetMemorySize() const; // bytes that all states take

private:
    // The last bytes of a large state, packed. States in a row that end with the same bytes share them, which saves
    // memory: most changes are small, and the large parts of a state come last.
    struct SEnd {
        std::vector<u8> Packed;
        u32 Size;
    };
    struct SState {
        std::vector<u8> Start;
        std::shared_ptr<const SEnd> End; // null for a small state, which `Start` holds as a whole
    };
    SState Pack(std::vector<u8> bytes);
    static std::vector<u8> Unpack(const SState& state);

    bool CanRedo() const { return m_Position + 1 < m_States.size(); }
    void PushState();
    void Restore(size_t position);

    FArchive m_Archive;
    std::deque<SState> m_States;
    std::shared_ptr<const SEnd> m_LastEnd; // the last `End` that was made, which the next state may share
    std::vector<u8> m_LastEndBytes;
    // How many states come before the present one. The present state is stored only once the user undoes something.
    size_t m_Position = 0;
    bool m_IsBusy = false;
};

// Returns whether a time range has both a start and an end. A time of -1 stands for a missing one.
inline bool IsTimeRangeSet(float start, float end) { return start != -1 && end != -1; }
