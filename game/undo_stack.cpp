#include "game/undo_stack.h"

namespace {

struct SBusy {
    explicit SBusy(bool& isBusy) : IsBusy(isBusy) { IsBusy = true; }
    ~SBusy() { IsBusy = false; }
    bool& IsBusy;
};

} // namespace

// In place of all that could be redone.
void SUndoStack::PushState()
{
    CClassicBufferMemory buffer;
    {
        const SBusy busy(m_IsBusy);
        CClassicArchive archive(buffer, CClassicArchive::Writes);
        m_Archive(archive);
    }
    m_States.resize(m_Position);
    m_States.push_back(std::move(buffer.Bytes));
}

void SUndoStack::Restore(size_t position)
{
    const SBusy busy(m_IsBusy);
    CClassicBufferMemory buffer(m_States[position]);
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    m_Archive(archive);
    m_Position = position;
}

void SUndoStack::PushUndoState()
{
    if (m_IsBusy) return;
    PushState();
    if (m_States.size() > kMaxStates) m_States.pop_front();
    m_Position = m_States.size();
}

void SUndoStack::Undo()
{
    if (m_IsBusy || m_Position == 0) return;
    if (!CanRedo()) PushState(); // to come back to
    Restore(m_Position - 1);
}

void SUndoStack::Redo()
{
    if (!m_IsBusy && CanRedo()) Restore(m_Position + 1);
}

void SUndoStack::RemoveUndoState()
{
    if (!m_IsBusy && m_Position != 0) m_States.resize(--m_Position);
}

void SUndoStack::DeleteAll()
{
    m_States.clear();
    m_Position = 0;
}
