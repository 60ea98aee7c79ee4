/*
 * Keeps a short queue of messages stamped with the computer's clock; Draw passes over the old ones
 * but does not remove them.
 */
#include "game/editors/notices.h"

#include "core/commands/clock.h"
#include "scene/helpers/helper_drawer.h"

void SGameEditorNotices::Add(const CFastStringInt& text, EColor color)
{
    constexpr size_t kMaxNotices = 10;
    // The oldest notice makes room, so there are never more than ten.
    if (m_NoticesNewestFirst.size() == kMaxNotices) m_NoticesNewestFirst.pop_back();
    m_NoticesNewestFirst.push_front({ text, color, MwGetTime(EMwClock::Computer) });
}

void SGameEditorNotices::Draw(const SSceneHelperDrawSet& set) const
{
    constexpr GmVec4 kColors[] = { { 0, 1, 0, 1 }, { 1, 0, 0, 1 }, { 1, 1, 1, 1 } };
    constexpr u32 kDuration = 2000;
    constexpr float kHeight = 0.03f;
    const u32 now = MwGetTime(EMwClock::Computer);
    for (size_t row = 0; row < m_NoticesNewestFirst.size(); ++row) {
        const SNotice& notice = m_NoticesNewestFirst[row];
        // The unsigned difference stays right when the clock wraps round to 0.
        if (now - notice.Time > kDuration) continue;
        // The newest notice is in row 0 at -0.87; row 3 is at -0.78.
        set.DrawText(notice.Text, { -1.57f, -0.87f + kHeight * float(row), 0 },
                     { .TextHeight = kHeight,
                       .Color = kColors[notice.Color],
                       .HAlign = SSceneDebugTextStyle::Right,
                       .HasShadow = true });
    }
}
