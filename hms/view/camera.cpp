/*
 * Keeps a camera's location and projection, and prepares what renderers need from them for each
 * picture. Other code moves the camera by writing NextLocation; a command that runs while the
 * camera is active turns it into Location and derives the previous view for motion blur.
 * BuildRenderProjection() then works on a copy of the projection, narrowed to the visible part,
 * clipped in depth and jittered as the settings ask. The clear settings belong to the viewport, so
 * cameras of one viewport share them.
 */
#include "hms/view/camera.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_real.h"
#include "hms/view/camera_rect.h"
#include "hms/view/precalc_render.h"
#include "hms/view/viewport.h"

// The least gap that SetNearZ() and SetFarZ() keep between the two planes.
static constexpr float kSmallestDepth = 0.01f;
// A view with ZClipEnable ends at the distance ZClipValue, which is at most this share of the far distance.
static constexpr float kLastZClip = 0.99f;

// clang-format off
#define CORNER(name, field, corner) VALUE(GmVec2, name##corner, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        const GmRect& rect = static_cast<Self&>(nod).field; \
        out.Store(GmVec2{rect.X##corner, rect.Y##corner}); \
    }, EMwParam::Vec2}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        GmRect rect = static_cast<Self&>(nod).field; \
        rect.X##corner = static_cast<const GmVec2*>(value)->x; \
        rect.Y##corner = static_cast<const GmVec2*>(value)->y; \
        static_cast<Self&>(nod).Set##name(rect); \
    }, EMwParam::Vec2})
// Exposes a rectangle as two corners. Writing one corner goes through the rectangle's setter with
// the other corner unchanged, so the aspect or the limits are brought up to date too.
#define CORNERS(name, field) CORNER(name, field, Min), CORNER(name, field, Max)
#define COMPUTED(type, name) VALUE(type, name, GET(Get##name), SET(Set##name))

MW_CLASS_TABLE(CHmsCamera) = {
    .ClassId = 0x06001000,
    .Factory = MwNew<CHmsCamera>,
    .Members = {
        FIELD(PickEnable),
        FIELD(UseViewDependantRendering),
        FIELD(ViewportRatio),
        FIELD(iPrecalcRender),
        FIELD(NextLocation),
        ACTION(ResetLocation),
        FIELD(IsOverlay3d),
        COMPUTED(bool, ClearColorEnable),
        COMPUTED(GmColor, ClearColor),
        FIELD(UseZBuffer),
        FIELD(ScissorEnable),
        FIELD(FovRectEnable),
        COMPUTED(bool, ClearZBuffer),
        CORNERS(DrawRect, DrawRect),
        CORNERS(ScissorRect, m_ScissorRect),
        CORNERS(FovRect, FovRect),
        COMPUTED(float, NearZ),
        COMPUTED(float, FarZ),
        COMPUTED(float, Fov),
        COMPUTED(float, RatioXY),
        NODE(Picker, CHmsPicker, .Access = kRead),
        FIELD(DofFocusZ),
        FIELD(DofLensMode),
        FIELD(DofLensFocal),
        FIELD(DofLensSize),
        FIELD(StereoScreenDist),
        FIELD(Desaturate01, .Min = 0, .Max = 1),
        VALUE(float, AsyncPrevDeltaTimeMax, GET(GetPrevTimeMax), SET(SetPrevTimeMax)),
        VALUE(float, AsyncPrevDeltaRotationScale, .Min = 0, .Max = 1, GET(GetPrevRotationScale), SET(SetPrevRotationScale)),
        FIELD(ZClipEnable),
        FIELD(ZClipValue),
        FIELD(ZClipMargin),
        FIELD(ZClipZBuffer1End, .Min = 0, .Max = 1),
        FIELD(ZClipZBuffer2Start, .Min = 0, .Max = 1),
        FIELD(TargetFpsEnable),
        FIELD(TargetFpsZClipSpeed, .Min = 0.001, .Max = 1),
        FIELD(TargetFpsZClipMinValue),
    },
};
// clang-format on

static bool IsUsableRatio(float ratio) { return ratio > 0 && IsRealValid(ratio); }

CHmsCamera::CHmsCamera() : m_UpdateCommand(new CMwCmdFastCall(MwBind<&CHmsCamera::UpdateLocation>(*this)))
{
    Projection.SetPerspectiveFovY(60, 1, 0.5f, 1500);
}

// The command is bound to this object and must not run after it is gone.
CHmsCamera::~CHmsCamera() { m_UpdateCommand->Stop(); }

void CHmsCamera::PlaceInZone(CHmsZone* zone, const GmIso4& location)
{
    SetZone(zone);
    SetLocationNow(location);
}

// Does nothing without a zone, so PlaceInZone() has to come first.
void CHmsCamera::Activate()
{
    if (!Zone) return;
    CHmsPoc::Activate();
    if (!CMwCmdBufferCore::s_Instance) return; // without this object, nothing runs the command below
    m_UpdateCommand->SelectBuffer(kMomentCameras);
    m_UpdateCommand->Start();
}

void CHmsCamera::Deactivate()
{
    m_UpdateCommand->Stop();
    CHmsPoc::Deactivate();
}

// Makes the camera jump: with Location and NextLocation equal, the next update sees no movement
// unless NextLocation is written again. ViewIso is the inverse, from the world to the camera.
void CHmsCamera::SetLocationNow(const GmIso4& location)
{
    ViewIso = Location = NextLocation = location;
    ViewIso.Invert();
}

// Everything that compares the old and the new place must be computed before the last line, which
// overwrites Location.
void CHmsCamera::UpdateLocation()
{
    // Focal and size are tied by the window's height at depth 1. DofLensMode says which of the two
    // is given, and the other is computed anew here because the height changes with the field of
    // view.
    if (!Projection.IsOrtho) {
        const float height = Projection.YMax - Projection.YMin;
        if (DofLensMode == Size)
            DofLensFocal = DofLensSize / height;
        else
            DofLensSize = DofLensFocal * height;
    }
    // Only the end of a long frame counts for motion blur, otherwise the picture would smear.
    const float dt = Zone ? Zone->LightingState.DeltaTime : 0, longest = s_AsyncPrevDeltaTimeMax;
    // With a longest time of 0.02 and a frame of 0.05, the share is 0.4. A longest time of 0 turns
    // the limit off.
    const float share = 0 < longest && longest < dt ? longest / dt : 1;
    PrevViewRotIso = PrevViewIso.SetInterpolated(NextLocation, Location, share);
    // Replaces only the rotation and keeps the position from the line above. At a rotation scale
    // of 0, the camera's turning adds no blur. The inversions follow last, since the blending is
    // done on locations, not on views.
    PrevViewRotIso.GmMat3::SetInterpolated(NextLocation, Location, share * s_AsyncPrevDeltaRotationScale);
    PrevViewIso.Invert();
    PrevViewRotIso.Invert();
    // Movement per frame, not per second.
    Vel = (NextLocation.Transl - Location.Transl) * share;
    SetLocationNow(NextLocation);
}

// Each setter moves only its own plane and stops short of the other: with the far plane at 1500,
// asking for 2000 gives 1499.99.
void CHmsCamera::SetNearZ(float z) { Projection.ZNear = std::min(z, Projection.ZFar - kSmallestDepth); }
void CHmsCamera::SetFarZ(float z) { Projection.ZFar = std::max(z, Projection.ZNear + kSmallestDepth); }

// The window at depth 1 has a half size equal to the tangent of half the angle, so a size of 2
// gives 90 degrees. ViewportRatio chooses the axis that is measured, here and in SetFov().
float CHmsCamera::GetFov() const
{
    const GmVec2 size = Projection.GetWindowAtDepth(1).GetSize();
    return 2 * std::atan((ViewportRatio == FovX ? size.x : size.y) / 2) * 180 / kPi;
}

void CHmsCamera::SetFov(float degrees)
{
    degrees = ClampReal(degrees, 0.01f, 180);
    if (ViewportRatio == FovX)
        Projection.SetPerspectiveFovX(degrees, GetRatioXY(), GetNearZ(), GetFarZ());
    else
        Projection.SetPerspectiveFovY(degrees, GetRatioXY(), GetNearZ(), GetFarZ());
}

void CHmsCamera::UpdateAspect(float viewportAspect)
{
    const GmVec2 size = (FovRectEnable ? FovRect : DrawRect).GetSize();
    // A rectangle of half the width and the full height on a 16:9 viewport gives 1 / 2 * 16 / 9,
    // about 0.89.
    const float aspect = size.x / size.y * viewportAspect;
    if (!IsUsableRatio(aspect)) return; // the picture has no width or no height
    if (ViewportRatio == FovY)
        Projection.SetAspectFromY(aspect);
    else
        Projection.SetAspectFromX(aspect);
}

// Without a viewport the projection keeps its shape until UpdateAspect() is called.
static void FollowViewport(CHmsCamera& camera)
{
    if (camera.Viewport) camera.UpdateAspect(camera.Viewport->GetAspect());
}

void SetDrawRect(CHmsCamera& camera, const GmRect& rect)
{
    camera.DrawRect = rect;
    FollowViewport(camera);
}

// Has no effect on the aspect while FovRectEnable is off, because DrawRect is used then.
void SetFovRect(CHmsCamera& camera, const GmRect& rect)
{
    camera.FovRect = rect;
    FollowViewport(camera);
}

void CHmsCamera::SetScissorRect(const GmRect& partOfDrawRect)
{
    m_ScissorRect = { std::max(partOfDrawRect.XMin, -1.f), std::max(partOfDrawRect.YMin, -1.f),
                      std::min(partOfDrawRect.XMax, 1.f), std::min(partOfDrawRect.YMax, 1.f) };
}

// Takes NextLocation, so a move that the camera has not carried out yet is included.
SHmsCameraDesc CHmsCamera::GetCameraDesc(bool withNear, bool withFar) const
{
    SHmsCameraDesc desc{ NextLocation, GetFov(), DofFocusZ, DofLensSize, StereoScreenDist };
    if (withNear) desc.NearZ = GetNearZ();
    if (withFar) desc.FarZ = GetFarZ();
    return desc;
}

void CHmsCamera::SetFromCameraDesc(const SHmsCameraDesc& desc, bool atOnce)
{
    NextLocation = desc.Location;
    // Without this, UpdateLocation() makes the move later and counts it as motion.
    if (atOnce) SetLocationNow(desc.Location);
    SetFov(desc.Fov);
    DofFocusZ = desc.DofFocusZ;
    DofLensSize = desc.DofLensSize;
    StereoScreenDist = desc.StereoScreenDist; // also if it is negative, which stands for the distance set in CHmsStereo
    // Far goes first because near is limited by it. From 0.5 and 1500 to 2000 and 5000, the other
    // order would leave near at 1499.99.
    if (desc.FarZ != -1) SetFarZ(desc.FarZ);
    if (desc.NearZ != -1) SetNearZ(desc.NearZ);
}

// Leaves Projection alone, but may lower the stored ZClipValue.
GmFrustum CHmsCamera::BuildRenderProjection(SHmsViewRect* rect, bool useDrawRect, bool useScissor)
{
    *rect = {};
    if (useDrawRect) rect->SetRect(DrawRect);
    GmFrustum projection = Projection;
    // Cuts the window at depth 1 as `part` cuts `whole`: if x runs from -0.6 to 0.6 and the part
    // is the right half, 0 to 0.6 remains.
    const auto keepPart = [&](const GmRect& part, const GmRect& whole) {
        projection.SetRect(GmRect(part).Map(GmScaleOffset2().SetFromRects(whole, projection.GetWindowAtDepth(1))));
    };
    // Projection spans FovRect here, and only the piece under DrawRect is drawn.
    if (FovRectEnable) keepPart(DrawRect, FovRect);
    // The scissor is relative to DrawRect, so it can only be applied after the window has been cut
    // to DrawRect.
    if (useScissor && ScissorEnable && m_ScissorRect != kWholeScreen) {
        rect->SetScissor(m_ScissorRect);
        keepPart(m_ScissorRect, kWholeScreen);
    }
    if (ZClipEnable) {
        projection.ZFar = ZClipValue = std::min(ZClipValue, kLastZClip * GetFarZ());
        if (!Viewport || !Viewport->Device.DisableZBufferRange) rect->DepthEnd = ZClipZBuffer1End;
    }
    if (SubSampleEnable) ApplySubSampleJitter(&projection, GetViewportSize());
    return projection;
}

void CHmsCamera::ApplySubSampleJitter(GmFrustum* projection, SHmsNat2 pixelSize) const
{
    // Rectangles run from -1 to 1, so half their size is their share of the viewport.
    const GmVec2 half = DrawRect.GetSize() * 0.5f, pixels{ float(pixelSize.x) * half.x, float(pixelSize.y) * half.y };
    if (pixels.x == 0 || pixels.y == 0 || SubSampleGrid.GetArea() == 0) return;
    const GmVec2 offset = (SubSampleRotated ? SubSampleOffsetRotated : SubSampleOffset)(SubSampleIndex, SubSampleGrid);
    GmRect window = projection->GetWindowAtDepth(1);
    const GmVec2 size = window.GetSize();
    // Offsets count in pixels: 0.25 on a picture 1920 pixels wide shifts the window by 0.25 / 1920
    // of its width.
    projection->SetRect(window.Map({ .Offset = { size.x * (offset.x / pixels.x), size.y * (offset.y / pixels.y) } }));
}

void CHmsCamera::UpdateTargetFpsZClip(float ratio)
{
    const CMwCmdBufferCore* core = CMwCmdBufferCore::s_Instance;
    if (!TargetFpsEnable || !IsUsableRatio(ratio)) return;
    // Only the first call in a frame counts, so that several calls do not speed up the change.
    if (core && std::exchange(m_ZClipFrame, core->FrameCount) == core->FrameCount) return;
    // Moves part of the way only: a ratio of 0.8 at speed 0.1 multiplies the distance by 0.98.
    ZClipValue *= 1 + (ratio - 1) * TargetFpsZClipSpeed;
    if (ZClipValue < TargetFpsZClipMinValue)
        ZClipValue = TargetFpsZClipMinValue;
    else if (ZClipValue > kLastZClip * GetFarZ())
        // ZClipEnable goes off below. The value lies clearly beyond the far plane, so that a slightly lower frame rate
        // does not switch ZClipEnable on again at once.
        ZClipValue = 1.01f * GetFarZ();
    // With a far distance of 1000, clipping is on below 990. A value set to 1010 above has to
    // shrink by about 2 percent first.
    ZClipEnable = ZClipValue < kLastZClip * GetFarZ();
}

SHmsCameraLodInfo CHmsCamera::GetLodInfo() const
{
    // An orthographic view gets 0, which GetScreenSize() answers with a fixed 4096, whatever the
    // distance.
    const float halfSlope = Projection.IsOrtho ? 0 : (Projection.YMax - Projection.YMin) / 2;
    const float height = DrawRect.GetSize().y * float(GetViewportSize().y) * 0.5f;
    return { Location.Transl, halfSlope / std::max(1.f, height), halfSlope };
}

// Gives the size in pixels. A window of height 1 at depth 1 on 1000 pixels has a HalfPixelSlope of
// 0.0005, so an object of size 2 at distance 10 covers 1 / 0.005 = 200 pixels. The least distance
// avoids a division by 0.
float SHmsCameraLodInfo::GetScreenSize(const GmVec3& position, float size) const
{
    return HalfPixelSlope < 1e-15f ? 4096
                                   : size * 0.5f / (HalfPixelSlope * std::max(Length(position - Position), 0.001f));
}

CHmsPrecalcRender* CHmsCamera::GetPrecalcRender() const
{
    // Numbers start at 1. For 0 the subtraction wraps to the largest u32, which fails the range
    // check and gives null.
    const u32 index = iPrecalcRender - 1;
    return Zone && index < Zone->PrecalcRenders.size() ? Zone->PrecalcRenders[index].Get() : nullptr;
}

// Turns a view from between the eyes into that of one eye. The eye moves aside and its frustum the other way, so that
// both eyes see the same rectangle at the distance `view.Convergence`.
SHmsStereoView CHmsCamera::GetStereoEye(SHmsStereoView view, bool isRight)
{
    // At depth d, the frustum moves the window by d * shift and the eye moves it back by
    // Convergence * shift, so the two cancel where d equals Convergence.
    const float shift = (view.Frustum.XMax - view.Frustum.XMin) / 2 * (isRight ? view.Separation : -view.Separation);
    view.Location.Transl -= view.Location.GetAxisX() * (view.Convergence * shift);
    view.Frustum.XMin += shift;
    view.Frustum.XMax += shift;
    return view;
}

GmScaleOffset2 CHmsCamera::GetSplitScreenRect(bool isRightEye, u32 stereoOutput)
{
    // Outputs 1 and 4 give the right eye the positive side, the others that use `side` give it the
    // negative one. For 5 and 6 both eyes get the same half.
    const float side = (stereoOutput == 1 || stereoOutput == 4) == isRightEye ? 0.5f : -0.5f;
    if (stereoOutput <= 1) return { { 0.5f, 1 }, { side, 0 } };
    if (stereoOutput == 3 || stereoOutput == 4) return { { 1, 0.5f }, { 0, side } };
    if (stereoOutput == 5 || stereoOutput == 6) return { { 1, 0.5f }, { 0, 0.5f } };
    return {};
}

SHmsNat2 CHmsCamera::GetViewportSize() const { return Viewport ? Viewport->GetSize() : SHmsNat2(); }

bool CHmsCamera::GetClearColorEnable() const
{
    // The fallback is static, so cameras without a viewport share one value.
    return Viewport ? Viewport->CameraClearDesc.IsClearColorEnable : s_ClearsColorWithoutViewport;
}

void CHmsCamera::SetClearColorEnable(bool isEnabled)
{
    (Viewport ? Viewport->CameraClearDesc.IsClearColorEnable : s_ClearsColorWithoutViewport) = isEnabled;
}

GmColor CHmsCamera::GetClearColor() const
{
    return Viewport ? Viewport->CameraClearDesc.ClearColor : GmColor{ 1, 0, 0 };
}

void CHmsCamera::SetClearColor(GmColor color)
{
    // Without a viewport the colour is dropped, and GetClearColor() goes on returning its fixed
    // one.
    if (Viewport) Viewport->CameraClearDesc.ClearColor = color;
}

bool CHmsCamera::GetClearZBuffer() const
{
    // True if either buffer is cleared, while the setter changes both. Writing the value back can
    // therefore switch on the clearing of the other buffer.
    return Viewport && (Viewport->CameraClearDesc.IsClearDepthEnable || Viewport->CameraClearDesc.IsClearStencilEnable);
}

void CHmsCamera::SetClearZBuffer(bool isEnabled)
{
    if (Viewport)
        Viewport->CameraClearDesc.IsClearDepthEnable = Viewport->CameraClearDesc.IsClearStencilEnable = isEnabled;
}
