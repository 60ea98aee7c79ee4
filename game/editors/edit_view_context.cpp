/*
 * Turns screen positions into view coordinates and then into world rays, and works out how large a
 * gizmo must be in the world to keep its size on screen. A camera decides the view's rectangle
 * before an overlay does, and without either the whole of `kView` counts. Picking and drawing both
 * build on GetFrustum and GetViewIso, which need no camera in 2D, so a ray and a drawn gizmo
 * agree.
 */
#include "game/editors/edit_view_context.h"

#include "hms/zone_overlay.h"
#include "input/device.h"
#include "input/port.h"
#include "scene/pocs/camera.h"

constexpr GmRect kView{ -1, -1, 1, 1 };

static GmVec2 RemapPoint(const GmRect& from, const GmRect& to, GmVec2 point)
{
    // Linear on each axis, so `from` must have a width and a height other than 0.
    return { to.XMin + (to.XMax - to.XMin) * (point.x - from.XMin) / (from.XMax - from.XMin),
             to.YMin + (to.YMax - to.YMin) * (point.y - from.YMin) / (from.YMax - from.YMin) };
}

GmRect SGameEditViewContext::GetViewRect() const
{
    if (Camera) return Camera->GetHmsCamera().DrawRect;
    if (!Overlay) return kView;
    return { Overlay->DrawRectMin.x, Overlay->DrawRectMin.y, Overlay->DrawRectMax.x, Overlay->DrawRectMax.y };
}

GmVec2 SGameEditViewContext::ScreenToNormalized(GmVec2 point) const { return RemapPoint(GetViewRect(), kView, point); }

bool SGameEditViewContext::IsCursorInView(GmVec2* point) const
{
    // Without a mouse `point` stays unwritten, but a cursor outside the view still writes it.
    if (!InputPort || !InputPort->Mouse) return false;
    *point = ScreenToNormalized(InputPort->Mouse->PosInViewport);
    return std::fabs(point->x) <= 1 && std::fabs(point->y) <= 1;
}

GmFrustum SGameEditViewContext::GetFrustum() const
{
    return Is2D ? GmFrustum{ true, -1, -1, -1, 1, 1, 1 } : Camera->GetHmsCamera().Projection;
}

GmIso4 SGameEditViewContext::GetViewIso() const { return Is2D ? GmIso4() : Camera->GetLocation().Invert(); }

SGameEditViewContext::SRay SGameEditViewContext::GetPickRay(GmVec2 point) const
{
    const GmFrustum frustum = GetFrustum();
    const GmVec2 at = RemapPoint(kView, frustum.GetWindowAtDepth(frustum.ZNear), point);
    if (Is2D) return { { at.x, at.y, frustum.ZNear }, { 0, 0, 1 } };
    const GmIso4 camera = Camera->GetLocation();
    // Rays of an orthographic view are parallel.
    if (frustum.IsOrtho) return { GmVec3{ at.x, at.y, 0 }.MultIso4(camera), camera.GetAxisZ() };
    // The eye is the ray's origin, so a point on the near plane is also the direction towards it.
    GmVec3 direction{ at.x, at.y, frustum.ZNear };
    direction.Normalize();
    return { camera.Transl, direction.MultMat3(camera) };
}

std::optional<SGameEditViewContext::SRay> SGameEditViewContext::GetCursorRay() const
{
    GmVec2 pointer;
    // Must come first, because GetPickRay uses the camera unchecked outside 2D.
    if ((!Camera && !Is2D) || !IsCursorInView(&pointer)) return {};
    return GetPickRay(pointer);
}

GmMat4 SGameEditViewContext::GetViewProjectionMatrix() const
{
    return GmMat4().SetMultIso4(GmMat4().SetProjection(GetFrustum(), false), GetViewIso());
}

float SGameEditViewContext::GetWorldSizeForScreenSize(float size, const GmVec3& point) const
{
    const GmFrustum frustum = GetFrustum();
    const float depth = GmVec3(point).MultIso4(GetViewIso()).z;
    const GmVec2 window = frustum.GetWindowAtDepth(depth > frustum.ZNear ? depth : frustum.ZNear).GetSize();
    // The view is 2 units wide and high, so one unit is a quarter of the window's width plus
    // height: a 4 by 4 window gives 2.
    return size * (window.x + window.y) * 0.25f;
}

GmMat4 SGameEditViewContext::GetScreenSizedMatrix(const GmIso4& location, float size, float* worldSize) const
{
    *worldSize = GetWorldSizeForScreenSize(size, location.Transl);
    const GmIso4 scale = GmIso4().SetDiagTrans({ *worldSize, *worldSize, *worldSize }, {});
    // Scales before placing; the other way round, the translation would grow too.
    const GmIso4 scaled = GmIso4().SetMult(scale, location);
    return GmMat4().SetMultIso4(GetViewProjectionMatrix(), scaled);
}
