/*
 * Saves an editor's state through its archive function and loads it back for undo and redo. The
 * entries of m_States before m_Position are the past, the entry at m_Position, if stored, is the
 * present, and those after it can be redone. Storing goes through PushState and Pack, loading
 * through Restore and Unpack. m_IsBusy turns away calls that come from within the archive
 * function.
 */
#include "game/undo_stack.h"

#include "core/compress.h"
#include "core/scoped_value.h"

#include <algorithm>
#include <cstring>

static bool EndsWith(std::span<const u8> bytes, std::span<const u8> end)
{
    return bytes.size() >= end.size() &&
           std::memcmp(bytes.data() + bytes.size() - end.size(), end.data(), end.size()) == 0;
}

SUndoStack::SState SUndoStack::Pack(std::vector<u8> bytes)
{
    constexpr size_t kSmall = 0x2000;
    // returns a copy without the spare capacity that `bytes` may have
    if (bytes.size() < kSmall) return { { bytes.begin(), bytes.end() }, nullptr };
    // Without a last end there is nothing to share, and the empty m_LastEndBytes would match any
    // state. If the ends differ, the longest common one is packed, provided that fewer than 0x2000
    // bytes precede it. If only the first 100 of 40,000 bytes differ, the last 39,900 are packed;
    // if byte 20,000 differs too, all are.
    if (!m_LastEnd || !EndsWith(bytes, m_LastEndBytes)) {
        const auto [mine, others] =
            std::mismatch(bytes.rbegin(), bytes.rend(), m_LastEndBytes.rbegin(), m_LastEndBytes.rend());
        const bool isNearStart = size_t(bytes.rend() - mine) < kSmall;
        m_LastEndBytes.assign(isNearStart ? mine.base() : bytes.begin(), bytes.end());
        // keeps a copy of `packed`, because `packed` itself has spare capacity
        const std::vector<u8> packed = Deflate(m_LastEndBytes, 1);
        m_LastEnd = std::make_shared<SEnd>(SEnd{ { packed.begin(), packed.end() }, u32(m_LastEndBytes.size()) });
    }
    bytes.resize(bytes.size() - m_LastEnd->Size);
    bytes.shrink_to_fit();
    return { std::move(bytes), m_LastEnd };
}

std::vector<u8> SUndoStack::Unpack(const SState& state)
{
    std::vector<u8> bytes = state.Start, end;
    if (state.End && Inflate(state.End->Packed, &end, state.End->Size))
        bytes.insert(bytes.end(), end.begin(), end.end());
    return bytes;
}

size_t SUndoStack::GetMemorySize() const
{
    size_t size = m_LastEndBytes.capacity();
    const SEnd* last = nullptr;
    for (const auto& [start, end] : m_States) {
        size += start.capacity();
        if (end.get() != last && end) size += end->Packed.capacity();
        last = end.get();
    }
    return size;
}

// Stores the present state, in place of all that could be redone.
void SUndoStack::PushState()
{
    CClassicBufferMemory buffer;
    {
        const CScopedValue busy(m_IsBusy, true);
        CClassicArchive archive(buffer, CClassicArchive::Writes);
        m_Archive(archive);
    }
    // Comes after the archive function, so that an exception from it leaves the states and the
    // position unchanged.
    m_States.resize(m_Position);
    m_States.push_back(Pack(std::move(buffer.Bytes)));
}

void SUndoStack::Restore(size_t position)
{
    const CScopedValue busy(m_IsBusy, true);
    CClassicBufferMemory buffer(Unpack(m_States[position]));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    m_Archive(archive);
    m_Position = position;
}

void SUndoStack::PushUndoState()
{
    if (m_IsBusy) return;
    PushState();
    // Undo does not apply this limit: with 500 past states, it stores the present as entry 501.
    if (m_States.size() > kMaxStates) m_States.pop_front();
    m_Position = m_States.size();
}

void SUndoStack::Undo()
{
    if (m_IsBusy || m_Position == 0) return;
    if (!CanRedo()) PushState(); // stores the present state, so that `Redo` can come back to it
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
    m_LastEnd = nullptr;
    m_LastEndBytes.clear();
    m_Position = 0;
}
