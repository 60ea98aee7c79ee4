#pragma once

#include "plug/crystal/crystal.h"

// The last states of a mesh. To be able to come back, the first undo after an edit keeps the mesh as it is now.
class CMeshUndo {
public:
    static constexpr size_t kMaxStates = 30;

    void Push(std::unique_ptr<const CCrystal> before)
    {
        m_States.resize(m_Place);
        if (m_Place == kMaxStates) m_States.erase(m_States.begin());
        m_States.push_back(std::move(before));
        m_Place = m_States.size();
    }
    // The mesh to go on with; null when there is none.
    std::unique_ptr<CCrystal> Undo(const CCrystal& now)
    {
        if (m_Place == 0) return nullptr;
        if (!CanRedo()) {
            Push(now.Clone());
            --m_Place;
        }
        return m_States[--m_Place]->Clone();
    }
    std::unique_ptr<CCrystal> Redo() { return CanRedo() ? m_States[++m_Place]->Clone() : nullptr; }
    void Clear()
    {
        m_States.clear();
        m_Place = 0;
    }

private:
    bool CanRedo() const { return m_Place + 1 < m_States.size(); }

    std::vector<std::unique_ptr<const CCrystal>> m_States; // what is shown after an undo stands at the place
    size_t m_Place = 0;
};
