#include "system/file.h"

#include "core/commands/cmd_buffer_core.h"
#include "system/file_operations.h"
#include "system/load_progress.h"

#include <algorithm>
#include <cstring>

static struct {
    CSystemFile::CReadCallback* Callback;
    u32 Step;
    u64 Total, Reported;
    bool IsTelling; // true while the callback runs: files that it reads must not call it again
} s_Progress;

void AddLoadProgress(u32 size)
{
    if (!s_Progress.Callback) return;
    s_Progress.Total += size;
    if (s_Progress.IsTelling || s_Progress.Total - s_Progress.Reported <= s_Progress.Step) return;
    s_Progress.Reported = s_Progress.Total;
    s_Progress.IsTelling = true;
    s_Progress.Callback->OnFileRead(s_Progress.Total);
    s_Progress.IsTelling = false;
}

// Counts the bytes that are read or written, and calls MwHighFreqTick after every 256 KiB, so that the engine stays
// responsive.
static void TickAfter(u32 size)
{
    static thread_local u32 t_Size = 0;
    t_Size += size;
    if (t_Size <= 0x40000) return;
    t_Size = 0;
    MwHighFreqTick(1);
}

void CSystemFile::SetReadCallback(CReadCallback* callback, u32 step)
{
    s_Progress = { callback, step, 0, 0, s_Progress.IsTelling };
}

void CSystemFile::RemoveReadCallback(const CReadCallback& callback)
{
    if (s_Progress.Callback == &callback) SetReadCallback(nullptr, 0);
}

bool CSystemFile::Open(std::u16string_view path, EMode mode)
{
    Close();
    m_FileName = path;
    if (IsHiddenFile(path))
        m_File.DiscardWrites(u"The file is hidden");
    else if (m_File.Open(path, mode) && m_File.GetSize() > 0xFFFFFFFF) {
        Close();
        m_File.DiscardWrites(u"The file is too large");
    }
    if (!IsOpen()) return false;
    if (mode == Appends) m_Position = GetSize();
    return true;
}

u32 CSystemFile::Read(void* data, u32 size)
{
    s_HasRead = true;
    u8* out = static_cast<u8*>(data);
    const auto takeAhead = [&] {
        const u32 taken = std::min(size, m_AheadSize);
        std::memcpy(out, m_Ahead + m_AheadOffset, taken);
        m_AheadOffset += taken;
        m_AheadSize -= taken;
        m_Position += taken;
        out += taken;
        size -= taken;
    };
    takeAhead();
    if (size > sizeof m_Ahead) {
        const u32 done = m_File.Read(out, size, m_Position);
        m_Position += done;
        out += done;
    } else if (size != 0) {
        m_AheadOffset = 0;
        m_AheadSize = m_File.Read(m_Ahead, sizeof m_Ahead, m_Position);
        takeAhead();
    }
    const u32 done = u32(out - static_cast<u8*>(data));
    AddLoadProgress(done);
    TickAfter(done);
    return done;
}

u32 CSystemFile::Write(const void* data, u32 size)
{
    s_HasWritten = true;
    // a file of 4 GiB or more could not be read again
    if (size > 0xFFFFFFFF - m_Position) m_File.DiscardWrites(u"The file is too large");
    const u32 done = m_File.Write(data, std::min(size, 0xFFFFFFFF - m_Position), m_Position);
    m_Position += done;
    TickAfter(done);
    return done;
}

SResult CSystemFile::Close()
{
    CancelPendingIO();
    m_Position = m_AheadSize = 0;
    return m_File.Close();
}

void CSystemFile::SetPosition(u32 position)
{
    position = std::min(position, GetSize());
    // For a step back, `forward` wraps around to a large number. Then none of the bytes that were read ahead are kept.
    const u32 forward = position - m_Position;
    const u32 kept = forward < m_AheadSize ? forward : m_AheadSize;
    m_AheadOffset += kept;
    m_AheadSize -= kept;
    m_Position = position;
}
