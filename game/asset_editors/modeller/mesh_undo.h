#pragma once

#include "plug/crystal/crystal_state.h"

// The last states of a mesh. To be able to come back, the first undo after an edit keeps the mesh as it is now.
class CMeshUndo {
public:
    static constexpr size_t kMaxStates = 30;

    // A state to push later, in the memory of one that was given up.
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
    // The mesh to go on with; null when there is none.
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

    std::vector<std::unique_ptr<CCrystalState>> m_States; // what is shown after an undo stands at the place
    std::unique_ptr<CCrystalState> m_Spare;
    size_t m_Place = 0;
};
