#pragma once

#include "core/text/text.h"

#include <deque>

struct SSceneHelperDrawSet;

// The last messages of an editor: "Saved" and the like, for two seconds each, in a column of the view.
class SGameEditorNotices {
public:
    enum EColor : u32 { Green, Red, White };

    void Add(const CFastStringInt& text, EColor color);
    void Draw(const SSceneHelperDrawSet& set) const; // `set` must be the `Picture` of the SEditorHelperDrawContext

private:
    struct SNotice {
        CFastStringInt Text;
        EColor Color;
        u32 Time;
    };
    std::deque<SNotice> m_NoticesNewestFirst;
};
