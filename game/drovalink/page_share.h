#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/file_budget.h"
#include "core/pace.h"
#include "platform/processor_time.h"

#include <optional>

// Whoever finds no time left is the first in the next frame.
class CPageTurns {
public:
    template <class F> void ForEach(size_t count, F step) // false: it has to wait
    {
        const size_t first = std::exchange(m_First, 0);
        bool hasWaited = false;
        for (size_t i = 0; i < count; ++i) {
            const size_t index = (first + i) % count;
            if (!step(index) && !std::exchange(hasWaited, true)) m_First = index;
        }
    }

private:
    size_t m_First = 0;
};

// What all pages of one author have together, however many he sends, and however often he changes them. The server of a
// game has one such share of its guest's program. What a page has taken is free again once it is gone.
class CPageShare {
public:
    // The player's own pages are not timed: their scripts look at them at once.
    explicit CPageShare(bool isTimed = false) : IsTimed(isTimed) {}

    s64 Controls = 0;            // that are there
    s64 Text = 10'000'000;       // that may still come, beyond that of the documents, in characters
    CPace Requests{ 50, 1 };     // of scripts, to any web site
    CPace Downloads{ 2000, 10 }; // of pictures and sounds
    const std::shared_ptr<CFileBudget> Pictures = std::make_shared<CFileBudget>(0, CFileBudget::kFloor);
    s64 GetMostControls() const { return IsTimed ? 10'000 : 100'000; } // a table of scores with 128 players: 3,000

    // Half of the time is theirs, but little of it at once, so that no frame is long. Whoever finds none left waits for
    // a later one.
    bool HasTime()
    {
        constexpr s64 kAtOnce = 15'000'000; // ns
        const u32 frame = CMwCmdBufferCore::s_Instance ? CMwCmdBufferCore::s_Instance->FrameCount : 0;
        if (std::exchange(m_Frame, frame) != frame) {
            const u64 now = GetRoughClockNs();
            m_Time = std::min(m_Time + s64(now - std::exchange(m_LastLook, now)) / 2, kAtOnce);
        }
        if (m_Depth != 0) Charge();
        return m_Time > 0 || !IsTimed;
    }
    template <class F> void Spend(F work)
    {
        const SSpending spending(*this);
        work();
    }

    // The tools of a server and its mode: when the ones have taken the time that the others wait for, these are next.
    enum EAuthor { kTools, kMode };
    bool HasTurn(EAuthor author)
    {
        const bool hasTime = HasTime(); // in a new frame
        if (author == m_Latest) return hasTime && !(m_OthersWait && m_Frame - *m_OthersWait <= 1);
        if (hasTime) m_Latest = author;
        m_OthersWait = hasTime ? std::nullopt : std::optional(m_Frame);
        return hasTime;
    }
    bool IsTimed; // others have made them

private:
    struct SSpending {
        explicit SSpending(CPageShare& share) : Share(share)
        {
            if (Share.m_Depth++ == 0) Share.m_Start = GetThreadProcessorNs();
        }
        SSpending(const SSpending&) = delete;
        ~SSpending()
        {
            Share.Charge();
            --Share.m_Depth;
        }
        CPageShare& Share;
    };
    void Charge()
    {
        const u64 now = GetThreadProcessorNs();
        m_Time -= s64(now - std::exchange(m_Start, now));
    }

    s64 m_Time = 0;
    u64 m_LastLook = 0, m_Start = 0; // of the present work
    u32 m_Frame = 0, m_Depth = 0;
    EAuthor m_Latest = kTools;       // who has had time
    std::optional<u32> m_OthersWait; // the frame in which the others last had none
};
