#pragma once

#include "plug/crystal/crystal_state.h"

// The last states of a mesh, for undo and redo. The first undo after an edit also keeps the current mesh, so that redo
// can return to it.
class CMeshUndo {
public:
    static constexpr size_t kMaxStates = 30;

    // Returns the state of `mesh` for a later `Push`. Reuses the memory of a state that was dropped.
    std::unique_ptr<CCrystalState> Keep(const CCrystal& mesh)
    {
        auto state = m_Spare ? std::move(m_Spare) : std::make_unique<CCrystalState>();
        state->Take(mesh);
        return state;
    }
    void Push(std::unique_ptr<CCrystalState> before)
    {
        m_States.resize(m_Place);
        if (m_Place == kMaxStates) {
            m_Spare = std::move(m_States.front());
            m_States.erase(m_States.begin());
        }
        m_States.push_back(std::move(before));
        m_Place = m_States.size();
    }
    // Returns the mesh as it was one step before, or null if there is no earlier step.
    std::unique_ptr<CCrystal> Undo(const CCrystal& now)
    {
        if (m_Place == 0) return nullptr;
        if (!CanRedo()) {
            Push(Keep(now));
            --m_Place;
        }
        return m_States[--m_Place]->Restore();
    }
    std::unique_ptr<CCrystal> Redo() { return CanRedo() ? m_States[++m_Place]->Restore() : nullptr; }
    void Clear()
    {
        m_States.clear();
        m_Spare = nullptr;
        m_Place = 0;
    }

private:
    bool CanRedo() const { return m_Place + 1 < m_States.size(); }

    // The stored states of the mesh. After an undo, the state at `m_Place` is shown.
    std::vector<std::unique_ptr<CCrystalState>> m_States;
    std::unique_ptr<CCrystalState> m_Spare;
    size_t m_Place = 0;
};
