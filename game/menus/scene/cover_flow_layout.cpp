/*
 * Computes where an item stands from its distance to the middle, its focus and its zoom.
 * GetCoverFlowLocation calls the placing function of the arrangement and then adds the jump or
 * flight of the zoom, whichever arrangement it is. Nothing is remembered between calls: the caller
 * keeps the values that ApproachSpring and GetProgress yield. Smaller z is nearer to the camera.
 */
#include "game/menus/scene/cover_flow_layout.h"

#include <algorithm>

using SLayout = CGameCoverFlowDesc::SLayout;

float ApproachSpring(float speed, float seconds, float target, float value)
{
    const float way = target - value;
    if (std::fabs(way) < 0.001f) return target;
    // The speed follows the square root of the way left, but stops growing beyond 3.333 and stops
    // falling below 0.0625. With a speed of 3 and steps of 0.1 s, 0 moves towards 1 by 0.3, then
    // by sqrt(0.7) * 0.3 = 0.251.
    const float pull = std::max(std::sqrt(std::min(std::fabs(way), 3.333f)), 0.25f);
    const float step = std::max(pull * speed * seconds, 0.0f);
    return step >= std::fabs(way) ? target : value + std::copysign(step, way);
}

float EaseInOut(float t)
{
    t = std::clamp(t, 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

static float Cube(float x) { return x * x * x; }

float SCoverFlowZoom::GetProgress(const SLayout& layout, EKind kind, u32 elapsedMs)
{
    const u32 durations[] = { layout.TransitionDuration0, layout.TransitionDuration1, layout.TransitionDuration2 };
    // None has no entry in `durations`, so it must be tested before the index is used. A duration
    // of 0 ends here too, before the division.
    if (kind == None || elapsedMs >= durations[kind]) return 1;
    return float(elapsedMs) / float(durations[kind]);
}
float SCoverFlowZoom::GetShiftToCamera(const SLayout& layout) const
{
    return (Kind == In ? Cube(1 - Progress) : Kind == Out ? Cube(Progress) : 0) * layout.ZoomDistance;
}
float SCoverFlowZoom::GetBumpHeight(const SLayout& layout) const
{
    const float fromMiddle = 2 * Progress - 1;
    return Kind == Bump ? (1 - fromMiddle * fromMiddle) * layout.BumpY : 0;
}

namespace {
// Places items in a row that bends away on both sides.
GmIso4 PlaceInRow(const SLayout& layout, const SCoverFlowItem& item)
{
    const float x = std::clamp(item.XFromMiddle, -1.0f, 1.0f), y = std::clamp(item.YFromMiddle, -1.0f, 1.0f);
    GmIso4 place;
    place.RotateY(std::sin(-x * kPi / 2) * layout.AngleMax0).RotateX(std::sin(-y * kPi / 2) * layout.AngleMax1);
    // Adding the clamped distance to the full one doubles the gap next to the middle: distances 1
    // and 2 lead to 2 and 3 steps.
    place.Transl = { -(x + item.XFromMiddle) * layout.StepX, -(item.YFromMiddle + y) * layout.StepY,
                     (std::fabs(x) - 1) * layout.StepZ0 + std::fabs(y) * layout.StepZ1 };
    return place;
}

// Places items on a wall that is bent to the left and right of its middle, but straight from top to bottom. The item
// that has the focus moves towards the middle.
GmIso4 PlaceOnDish(const SLayout& layout, const SCoverFlowItem& item)
{
    const SCoverFlowZoom& zoom = item.Zoom;
    float opening = 0.45f;
    if (zoom.Kind == SCoverFlowZoom::In || zoom.Kind == SCoverFlowZoom::Out)
        opening +=
            0.55f * std::clamp(2 * Cube(zoom.Kind == SCoverFlowZoom::In ? 1 - zoom.Progress : zoom.Progress), 0.f, 1.f);
    const float scale = 1 - opening * item.Focus;
    // An item with a Focus of 1 reaches a scale of 0 at the start of In and the end of Out; the
    // 0.01 keeps the division defined then.
    const float x = -layout.StepX * item.XFromMiddle * scale, curve = -2 * layout.StepZ0 / (scale + 0.01f);
    const bool isFlat = curve == 0;
    GmIso4 place;
    // The wall is the parabola z = x * x / curve, and its slope 2 * x / curve gives the turn of
    // the item.
    if (!isFlat) place.RotateY(std::atan(-2 * x / curve));
    place.Transl = { x, -layout.StepY * item.YFromMiddle * scale,
                     (isFlat ? 0 : x * x / curve) - layout.ZoomDistance * item.Focus };
    return place;
}

// Places items on a wall. The item that has the focus turns to the camera.
GmIso4 PlaceInGrid(const SLayout& layout, const SCoverFlowItem& item)
{
    GmIso4 place;
    place.RotateY(layout.AngleMax0 * (1 - item.Focus));
    place.Transl = { -layout.StepX * item.XFromMiddle, -layout.StepY * item.YFromMiddle, -layout.StepZ1 * item.Focus };
    return place;
}

GmIso4 PlaceOnFan(const SLayout& layout, const SCoverFlowItem& item)
{
    // XFromMiddle counts rings around a centre, with radius 0 at -1. YFromMiddle counts steps of
    // angle, each as wide as a height of StepY looks from StepX away.
    const float radius = (layout.StepZ0 * item.Focus + 1) * (item.XFromMiddle + 1) * layout.StepX;
    const float angle = 2 * std::atan2(layout.StepY / 2, layout.StepX) * item.YFromMiddle + layout.AngleMax0;
    GmIso4 place;
    place.RotateZ(layout.AngleMax1 * angle);
    place.Transl = { std::cos(angle + kPi) * radius, std::sin(angle + kPi) * radius, -layout.StepZ1 * item.Focus };
    return place;
}

// Places items on a table. The item that has the focus first comes nearer, then turns to the camera.
GmIso4 PlaceOnTable(const SLayout& layout, const SCoverFlowItem& item)
{
    // At a Focus of 0.5 `way` is 1: the item is lifted fully but still lies flat. Only the second
    // half carries it to `before` and turns it.
    const float way = 2 * EaseInOut(item.Focus), lifted = std::min(way, 1.0f), held = std::max(way - 1, 0.0f);
    const GmVec3 onTable{ -layout.StepX * item.XFromMiddle, -layout.StepY * item.YFromMiddle, -2 * lifted };
    const GmVec3 before{ -layout.OffsetX, -layout.OffsetY + layout.StepZ0,
                         -layout.OffsetZ - item.GroupExtraDepth + layout.StepZ1 };
    GmIso4 place;
    place.RotateX((1 - held) * kPi / 2);
    place.Transl = onTable + (before - onTable) * held;
    return place;
}

GmIso4 PlaceFreely(const SLayout&, const SCoverFlowItem& item)
{
    GmIso4 place;
    place.Transl = { -item.XFromMiddle, -item.YFromMiddle, 0 };
    return place;
}

// The arrangement's number is the index, so the entries must keep the order of the enumerators,
// and callers must pass a number below ArrangementCount.
constexpr struct {
    GmIso4 (*Place)(const SLayout&, const SCoverFlowItem&);
    s32 RowCount;
} kArrangements[CGameCoverFlowDesc::ArrangementCount] = {
    { PlaceInRow, 1 }, { PlaceOnDish, 3 },  { PlaceInGrid, 3 },
    { PlaceOnFan, 6 }, { PlaceOnTable, 8 }, { PlaceFreely, 1 },
};
} // namespace

GmIso4 GetCoverFlowLocation(u32 arrangement, const SLayout& layout, const SCoverFlowItem& item)
{
    GmIso4 place = kArrangements[arrangement].Place(layout, item);
    place.Transl.y += item.Zoom.GetBumpHeight(layout);
    place.Transl.z -= item.Zoom.GetShiftToCamera(layout);
    return place;
}

s32 GetCoverFlowMiddleRow(u32 arrangement) { return kArrangements[arrangement].RowCount / 2; }

float GetExtraCameraDistance(float aspect, float distance)
{
    constexpr float kUsualAspect = 16.0f / 9;
    // For 4:3 and a distance of 2: (1.778 / 1.333 - 1) * 2 = 0.667.
    return aspect > 0 && aspect < kUsualAspect ? (kUsualAspect / aspect - 1) * distance : 0;
}
