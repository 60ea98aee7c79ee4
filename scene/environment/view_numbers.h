#pragma once

#include "core/gm/gm.h"

#include <limits>

// Tells apart the views that are drawn in one frame, such as those of two players at one screen. An effect that is made
// anew wherever a camera looks keeps its state for each of them. Otherwise, each view would undo the others.
class CViewNumbers {
public:
    static constexpr u32 kCount = 4; // if there are more views, some share a number

    // Returns the number of the view that is now drawn from `eye`. `now` is the game time. A view is recognised by how
    // its camera moves, and not by the order of the views, because a renderer may leave some out in some frames.
    u32 GetNumber(const GmVec3& eye, u32 now)
    {
        constexpr float kNear = 1;       // nearer views are the same, such as those of a player's two eyes
        constexpr float kFastest = 0.5f; // in metres per millisecond; a faster camera has jumped
        u32 number = kCount - 1;
        float least = std::numeric_limits<float>::infinity();
        for (u32 i = 0; i < kCount; ++i) {
            const SView& view = m_Views[i];
            if (view.Time == now && Length(eye - view.Eye) > kNear) continue; // another view of this frame
            const float distance = Length(eye - view.Eye - view.Velocity * float(now - view.Time));
            if (distance < least) number = i, least = distance;
        }
        SView& view = m_Views[number];
        if (view.Time != now) view.Velocity = (eye - view.Eye) / float(now - view.Time);
        if (Length(view.Velocity) > kFastest) view.Velocity = {};
        view.Eye = eye;
        view.Time = now;
        return number;
    }

private:
    struct SView {
        GmVec3 Eye, Velocity;
        u32 Time = ~0u;
    };
    SView m_Views[kCount];
};
