/*
 * Decides for one frame whether a label is drawn, where it stands and how opaque it is. Place
 * first rules out hidden, vanished and distant objects, then tests the line of sight if the
 * marker's mode needs it, and last projects the label's anchor to the screen. A marker remembers
 * its last sight test and when it was last seen, so calls to Place must continue from frame to
 * frame for fading to work.
 */
#include "game/hud/hud3d_marker.h"

#include "game/hud/hud3d.h"
#include "hms/item.h"
#include "scene/characters/solid_scenery.h"
#include "scene/vehicles/vehicle.h"
#include "scene/vehicles/visuals/vehicle_vis.h"

#include <algorithm>

// The result is not yet divided by w, because callers first need z and w to tell whether the point
// is behind the camera.
GmVec4 SHud3dView::Project(const GmVec3& point) const
{
    GmVec3 seen = point;
    seen.InverseTransform(Camera);
    GmVec4 projected;
    return projected.SetMultMat4({ seen.x, seen.y, seen.z, 1 }, Projection);
}

float Hud3dDistanceFade(float distance, float greatest)
{
    const float start = greatest * 0.8f;
    if (distance > greatest) return 0;
    // With a `greatest` of 500 the fade starts at 400, and 450 gives 0.5.
    return distance < start ? 1 : 1 - (distance - start) / (greatest - start);
}

// Also forgets the object, the look and the sight history, so anything else must be set
// afterwards.
void SHud3dMarker::Reset(const GmBoxAligned& box)
{
    *this = {};
    Position = box.Center;
    HalfSize = box.HalfDiag * 1.1f;
}

static GmVec2 ToScreen(const GmVec4& projected)
{
    // Behind the camera w is negative, and dividing by it would mirror the point to the other
    // side.
    const float w = std::fabs(projected.w);
    return { projected.x / w, projected.y / w };
}

static GmVec2 PinToEdge(GmVec4 projected)
{
    constexpr float kEdge = 0.95f, kBehind = 0.00001f;
    const auto clamp = [](float v) { return std::fabs(v) >= kEdge ? std::copysign(kEdge, v) : v; };
    // An object far to the side is moved down, by the amount that a quarter of |x| exceeds z: x =
    // 8 and z = 1 lower y by 1.
    projected.y -= std::max(0.f, std::fabs(projected.x / 4) - projected.z);
    // The added 0.1 keeps the divisor above 0 for points level with the camera.
    const float w = std::fabs(projected.w) + 0.1f;
    const GmVec2 place = { clamp(projected.x / w), clamp(projected.y / w) };
    // Behind the camera y goes fully to the upper or lower edge, so the label cannot end up in the
    // middle of the screen.
    return projected.z > kBehind ? place : GmVec2{ place.x, std::copysign(kEdge, projected.y) };
}

static float GetIconScale(const SHud3dSettings& settings, float distance)
{
    if (!settings.IconScaling) return 1;
    const auto& [nearScale, near, farScale, far] = *settings.IconScaling;
    // Equal distances would divide by zero below. Otherwise the scale is interpolated: 1 at 100
    // and 0.5 at 300 give 0.75 at 200.
    if (!(far > near)) return nearScale;
    return nearScale + (std::clamp(distance, near, far) - near) / (far - near) * (farScale - nearScale);
}

bool SHud3dMarker::IsInSight(const GmVec3& position, const SHud3dView& view, const SHud3dSettings& settings)
{
    // The ray is cast at most once per test period, and the last result serves in between. The
    // unsigned difference stays right when the clock wraps.
    if (m_LastTest && view.NowMs - *m_LastTest < settings.VisibilityTestPeriod) return m_IsInSight;
    m_LastTest = view.NowMs;
    const GmVec3 raised = position + GmVec3{ 0, settings.WorldCartoucheAltitude / 2, 0 };
    // Only the scenery hides objects, because the ray also meets the object itself.
    m_IsInSight =
        !view.Zone || !view.Zone->FindFirstContact(kSolidScenery, { view.Camera.Transl, raised - view.Camera.Transl });
    return m_IsInSight;
}

// Returns the opacity of a marker that is only shown while its object is in sight, or while the player aims at it.
// Afterwards, the marker fades out.
float SHud3dMarker::GetSightOpacity(u32 nowMs, const SHud3dSettings& settings) const
{
    if (!m_LastSeen) return 0;
    const u32 lost = nowMs - *m_LastSeen;
    // Full opacity lasts for one test period, so a gap between two tests does not start the fade.
    // With the defaults, 1000 ms after the last sighting gives 0.5 and 1500 ms gives 0.
    if (lost <= settings.VisibilityTestPeriod) return 1;
    if (settings.VisibilityFadeDuration == 0) return 0;
    return std::max(0.f, 1 - float(lost - settings.VisibilityTestPeriod) / float(settings.VisibilityFadeDuration));
}

static bool IsShown(const CSceneMobil& mobil)
{
    const auto* const vehicle = NodAs<CSceneVehicle>(&mobil);
    if (!vehicle) return mobil.GetSector() && mobil.Item->Groups.IsVisible;
    const SVehicleVis* const vis = vehicle->GetVis();
    return vis && vis->IsDisplayed;
}

std::optional<SHud3dMarker::SPlace> SHud3dMarker::Place(const SHud3dView& view, const SHud3dSettings& settings)
{
    using enum EHud3dVisibility;
    if (Visibility == Hidden || (VanishesIfMobilIsDestroyed && !Mobil)) return {};
    GmVec3 position = Position;
    if (Mobil) {
        if (!IsShown(*Mobil)) return {};
        position.MultIso4(Mobil->GetLocation());
    }
    const float distance = Length(position - view.Camera.Transl);
    SPlace place = { .IconScale = GetIconScale(settings, distance) };
    // The fade is assigned inside the condition. Without DoDistanceFade, Opacity stays 1 and
    // DistMax does not limit the label.
    if (settings.DoDistanceFade && (place.Opacity = Hud3dDistanceFade(distance, settings.DistMax)) == 0) return {};
    // The comparison relies on InSight and AimedAt being last in the enum. Pinned markers need the
    // ray only for dimming.
    const bool isTested = Visibility >= InSight || (Visibility == Pinned && settings.DimOccludedIcons);
    bool isSeen = !isTested || IsInSight(position, view, settings);
    if (settings.DimOccludedIcons && !isSeen) place.IconOpacityFactor = settings.OccludedIconAlpha;

    const GmVec3 up = view.Camera.GetAxisY(), raise = { 0, settings.WorldCartoucheAltitude, 0 };
    // The half size is weighted by the camera's up axis, so the label stays above the object on
    // the screen even when the camera looks straight down.
    const GmVec3 top = position + raise + GmVec3{ HalfSize.x * up.x, HalfSize.y * up.y, HalfSize.z * up.z };
    const GmVec4 projected = view.Project(top);
    // Must come before the test for points behind the camera, since a pinned label is shown for
    // those too.
    if (Visibility == Pinned) {
        place.Anchor = PinToEdge(projected);
        return place;
    }
    constexpr float kBehind = 0.00001f, kMargin = 1.1f;
    if (projected.z <= kBehind || projected.w <= kBehind) return {};
    place.Anchor = ToScreen(projected);
    if (Visibility == OnScreen) {
        if (std::fabs(place.Anchor.x) > kMargin || std::fabs(place.Anchor.y) > kMargin) return {};
        return place;
    }
    if (Visibility == AimedAt && isSeen) {
        const GmVec2 foot = ToScreen(view.Project(position)), head = ToScreen(view.Project(position + raise)),
                     middle = ToScreen(view.Project(position + raise * 0.5f));
        const auto length = [](GmVec2 v) { return std::sqrt(Dot(v, v)); };
        // The player aims at the object if the screen's centre is closer to `middle` than the
        // projected length of `raise` plus AimMargin. That length shrinks with distance, so far
        // objects need a more exact aim.
        isSeen = length(middle) < length(head - foot) + settings.AimMargin;
    }
    // Has to precede GetSightOpacity, which then returns 1 for an object seen in this frame.
    if (isSeen) m_LastSeen = view.NowMs;
    place.Opacity *= GetSightOpacity(view.NowMs, settings);
    if (place.Opacity == 0) return {};
    return place;
}
