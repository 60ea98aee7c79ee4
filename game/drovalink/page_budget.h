#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/file_budget.h"
#include "core/rate_limit.h"
#include "platform/processor_time.h"

#include <optional>

// Lets pages take turns: the first one that finds no time left begins in the next frame.
class CPageRotation {
public:
    template <class F> void ForEachFromFirstWaiting(size_t count, F step) // `step` returns false if it has to wait
    {
        const size_t first = std::exchange(m_First, 0);
        bool isNextFirstKnown = false;
        for (size_t i = 0; i < count; ++i) {
            const size_t index = (first + i) % count;
            if (!step(index) && !std::exchange(isNextFirstKnown, true)) m_First = index;
        }
    }

private:
    size_t m_First = 0;
};

// The limits that all pages of a game server or of a plug-in share, however many pages there are, and however often
// they change. A page from the web has a budget of its own. Once a page is gone, its controls, texts and pictures no
// longer count.
class CPageBudget {
public:
    // `isTimed` is set for pages from somebody else's server, which get little time. A game mode that runs here uses
    // the elements of its pages at once, so its pages cannot wait.
    explicit CPageBudget(bool isTimed = false) : IsTimed(isTimed) {}

    s64 ControlCount = 0;                // how many controls the open pages have
    s64 TextCharactersLeft = 10'000'000; // characters that may still be added to the texts of the documents
    CRateLimit Requests{ 50, 1 };        // web requests of scripts, to any site
    CRateLimit Downloads{ 2000, 10 };    // downloads of pictures, sounds and films
    const std::shared_ptr<CFileBudget> Pictures = std::make_shared<CFileBudget>(0, CFileBudget::kDefaultBaseBytes);
    // For comparison: the scores of 128 players take 3,000 controls.
    s64 GetMostControls() const { return IsTimed ? 10'000 : 100'000; }

    // Returns true if the pages have time left. Timed pages may work for half of the time that passes, but only for
    // about 15 ms in one frame, so that no frame gets long. A page that finds no time left waits for a later frame.
    bool HasTime()
    {
        constexpr s64 kAtOnce = 15'000'000; // in nanoseconds
        const u32 frame = CMwCmdBufferCore::s_Instance ? CMwCmdBufferCore::s_Instance->FrameCount : 0;
        if (std::exchange(m_Frame, frame) != frame) {
            const u64 now = GetRoughClockNs();
            m_Time = std::min(m_Time + s64(now - std::exchange(m_LastRefillTime, now)) / 2, kAtOnce);
        }
        if (m_Depth != 0) ChargeWorkTime();
        return m_Time > 0 || !IsTimed;
    }
    template <class F> void Spend(F work)
    {
        const SSpending spending(*this);
        work();
    }

    // The two kinds of pages that a game server sends: those of its tools and those of its game mode. HasTurn lets them
    // take turns: if one kind has used up the time, and the other finds none left, the other kind is next.
    enum EAuthor { kTools, kMode };
    bool HasTurn(EAuthor author)
    {
        const bool hasTime = HasTime(); // called in any case, because HasTime also notes that a new frame has begun
        if (author == m_Latest)
            return hasTime && !(m_OtherAuthorLastWaitFrame && m_Frame - *m_OtherAuthorLastWaitFrame <= 1);
        if (hasTime) m_Latest = author;
        m_OtherAuthorLastWaitFrame = hasTime ? std::nullopt : std::optional(m_Frame);
        return hasTime;
    }
    bool IsTimed; // true: the pages come from somebody else's server, so their time is limited

private:
    struct SSpending {
        explicit SSpending(CPageBudget& budget) : Budget(budget)
        {
            if (Budget.m_Depth++ == 0) Budget.m_Start = GetThreadProcessorNs();
        }
        SSpending(const SSpending&) = delete;
        ~SSpending()
        {
            Budget.ChargeWorkTime();
            --Budget.m_Depth;
        }
        CPageBudget& Budget;
    };
    void ChargeWorkTime()
    {
        const u64 now = GetThreadProcessorNs();
        m_Time -= s64(now - std::exchange(m_Start, now));
    }

    s64 m_Time = 0;
    u64 m_LastRefillTime = 0, m_Start = 0; // `m_Start`: the work since then is not yet subtracted from `m_Time`
    u32 m_Frame = 0, m_Depth = 0;
    EAuthor m_Latest = kTools; // the author whose pages last had time
    // the last frame in which pages of the other author than m_Latest found no time
    std::optional<u32> m_OtherAuthorLastWaitFrame;
};
