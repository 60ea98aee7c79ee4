/*
 * Draws one frame from the layer set to the device and decides what is drawn in which order.
 * Update readies the device, the timing and the size, then draws one frame, or one for each tile
 * of a large screenshot. DrawFrame makes one pass, or two in stereo, and a pass draws underlays,
 * cameras and overlays in that order. Each camera goes through a texture if it has post effects
 * that can run, and straight onto the screen otherwise. m_Current holds the present view, and
 * scopes put it back, so code that draws may start another frame.
 */
#include "hms/view/viewport.h"

#include "core/gm/gm_real.h"
#include "core/gm/gm_rect_tree.h"
#include "core/scoped_value.h"
#include "hms/config.h"
#include "hms/view/camera_scope.h"
#include "hms/view/precalc_render.h"

#include <numeric>

namespace {

float SharedArea(const GmRect& a, const GmRect& b)
{
    // Each side is clamped to 0 by itself. Without that, two rectangles apart in both x and y
    // would multiply two negative sides into a positive area.
    return std::max(0.f, std::min(a.XMax, b.XMax) - std::max(a.XMin, b.XMin)) *
           std::max(0.f, std::min(a.YMax, b.YMax) - std::max(a.YMin, b.YMin));
}

// Returns the filter for what a camera itself sees: it also leaves out what has kVIdHideOnlyDirect.
SHmsVIdFilter ForDirectView(SHmsVIdFilter filter)
{
    // Ref is cut to the old mask, so a bit that is newly added to Mask is 0 in Ref. If the mask
    // had the bit already, Ref keeps its value.
    return { u16(filter.Mask | kVIdHideOnlyDirect), u16(filter.Ref & filter.Mask) };
}

} // namespace

void CHmsViewport::Update(u64 nowTicks)
{
    if (s_IsDrawingDisabled) return;
    const CScopedValue drawing(m_IsDrawing, true);
    if (Device.IsLost && !TryRestoreDevice()) return OnDeviceLost();
    // Comes after the device is restored, so a lost device also recovers while the viewport is
    // frozen. Frame number and timing stand still meanwhile.
    if (Config && Config->FreezeViewportRun) return;

    CountFrame(nowTicks);
    if (TargetFpsEnable) FollowTargetFps();
    if (NeedsResize()) OnDeviceResized();

    const auto hasEnded = [](const CMwNodLinkBase& layer) { return !layer; };
    // Only the current set is cleared of ended layers. Sets that were put aside keep their empty
    // links.
    std::erase_if(m_LayerSet->Underlays, hasEnded);
    std::erase_if(m_LayerSet->Cameras, hasEnded);
    std::erase_if(m_LayerSet->Overlays, hasEnded);
    Device.IsTemporarilyUnavailable ? RenderWhileUnavailable() : DrawFrameOrTiles();
    // Without this check, a height of 0 would divide by zero. s_Aspect then keeps its last value.
    if (m_Size.GetArea() != 0) s_Aspect = GetAspect();
}

void CHmsViewport::CountFrame(u64 nowTicks)
{
    ++FrameNumber;
    FrameTicks = nowTicks;
    const std::optional<u64> before = std::exchange(m_PrevTicks, nowTicks);
    // The first frame has no predecessor and so no duration.
    if (!before) return;
    m_LastFrameDurations[m_FrameRingIndex] = nowTicks - *before;
    m_FrameRingIndex = (m_FrameRingIndex + 1) % m_LastFrameDurations.size();
    const u64 sum = std::reduce(m_LastFrameDurations.begin(), m_LastFrameDurations.end());
    // Twenty durations of 20 ms add up to 0.4 s, which gives 50 frames per second. If the sum is
    // close to zero, the previous average stays.
    if (sum > 10) AverageFps = float(m_LastFrameDurations.size()) / TicksToSeconds(sum);
}

void CHmsViewport::FollowTargetFps()
{
    const float ratio = float(TargetFps) / AverageFps;
    // The negated comparison also rejects NaN, which 0 / 0 gives. Before there is an average, 30 /
    // 0 is infinite and is left to IsRealValid.
    if (!(ratio > 0) || !IsRealValid(ratio)) return;
    // Moves a part of the way in each frame. With a target of 30, an average of 20 and a speed of
    // 0.2, the ratio 1.5 makes models coarser by a factor of 1.1; at 60 frames per second, 0.5
    // gives 0.9.
    const float scale = ((ratio - 1) * TargetFpsSpeed + 1) * s_LodCoarseness;
    s_LodCoarseness = scale < TargetFpsMinScaleZ ? TargetFpsMinScaleZ : std::min(scale, TargetFpsMaxScaleZ);
}

bool CHmsViewport::NeedsResize() const
{
    constexpr u32 kSmallestMode = 16;
    // The order of these checks is their priority: a lock holds back even a pending reset, and a
    // forced screenshot size wins over full screen and window.
    if (ResizeLockCount != 0) return false;
    if (Device.IsResetPending) return true;
    if (ScreenShotForceRes) return m_Size != SHmsNat2{ ScreenShotWidth, ScreenShotHeight };
    const SHmsNat2 mode = Device.FullScreenSize;
    // A full-screen mode with a side below 16, such as 0 by 0, is not used, and the window's size
    // counts instead.
    return m_Size != (Device.IsFullScreen && std::min(mode.x, mode.y) >= kSmallestMode ? mode : Device.WindowSize);
}

void CHmsViewport::DrawFrameOrTiles()
{
    const SHmsNat2 tiles = GetScreenShotTiles();
    const auto drawTile = [&](SHmsNat2 tile) {
        m_TileCount = tiles;
        m_Tile = tile;
        DrawFrame();
        // Back to a single tile, so that frames drawn later are not cut into tiles.
        m_TileCount = { 1, 1 };
        m_Tile = {};
    };
    // Relies on the order of the enumerators: Bmp, Dds, Jpg and Png lie in this range, Exr and the
    // slots do not. All tiles belong to one Update and share its FrameNumber and FrameTicks.
    if (!ScreenShotTile && CaptureKind >= ECapture::Bmp && CaptureKind <= ECapture::Png) {
        for (u32 y = 0; y < tiles.y; ++y)
            for (u32 x = 0; x < tiles.x; ++x) drawTile({ x, y });
    } else if (ScreenShotForceRes && ScreenShotTile && ScreenShotTile->x < tiles.x && ScreenShotTile->y < tiles.y) {
        drawTile(*ScreenShotTile);
    } else {
        DrawFrame();
    }
}

void CHmsViewport::DrawFrame()
{
    // If another frame is being drawn, it gets its m_Current back at the end of this function.
    const CTraversalScope scope(*this);
    m_Current = {};
    m_StereoEye = EHmsEye::Both;
    // EndFrame is not called for a frame that did not begin.
    if (!BeginFrame()) return;
    DrawPass();
    if (m_StereoEye != EHmsEye::Both) DrawPass();
    m_StereoEye = EHmsEye::Both;
    EndFrame();
}

void CHmsViewport::DrawPass()
{
    if (BeginPass()) OnPassFlag();
    DrawUnderlaysOrOverlays(false);
    if (AreCamerasDrawn) DrawCameras();
    if (AreOverlaysDrawn) DrawUnderlaysOrOverlays(true);
}

void CHmsViewport::DrawUnderlaysOrOverlays(bool isOverlay)
{
    std::vector<CHmsZoneOverlay*> zones;
    for (const CMwNodLink<CHmsZoneOverlay>& zone : isOverlay ? m_LayerSet->Overlays : m_LayerSet->Underlays)
        if (zone && zone->IsVisible && (!isOverlay || zone->SortOrder <= MaxOverlaySortOrder))
            zones.push_back(zone.Get());
    // Added last to be in front. Neither its IsVisible nor MaxOverlaySortOrder is looked at.
    if (isOverlay && ExtraOverlay && s_IsExtraOverlayDrawn) zones.push_back(ExtraOverlay.Get());
    if (zones.empty()) return;
    const CTraversalScope scope(*this);
    RenderLayer(zones, isOverlay);
}

void CHmsViewport::DrawCameras()
{
    // Cameras overlap if they share more than 80% of the screen, which is 2 wide and 2 high.
    constexpr float kMaxScreenArea = 3.2f;
    std::optional<GmRect> covered;
    // The loop goes by index, because the list may change while a camera is drawn.
    for (size_t i = 0; i < m_LayerSet->Cameras.size(); ++i) {
        CHmsCamera* const camera = m_LayerSet->Cameras[i].Get();
        if (!camera || !camera->IsActive || !camera->Zone || camera == m_SoloCamera) continue;
        if (!camera->IsOverlay3d) {
            // `covered` is the rectangle around all earlier cameras. Two full-screen cameras share
            // 4, which is above 3.2; two halves side by side share 0. Once set, the flag holds for
            // the remaining cameras of the pass.
            if (covered && SharedArea(*covered, camera->DrawRect) > kMaxScreenArea) m_DoCamerasOverlap = true;
            covered = Union(covered.value_or(camera->DrawRect), camera->DrawRect);
        }
        DrawCamera(*camera);
    }
    m_DoCamerasOverlap = false;
}

void CHmsViewport::RenderCameraAlone(CHmsCamera& camera)
{
    // There is one m_SoloCamera, so a nested call returns at once; it would otherwise reset the
    // outer call's camera to null.
    if (s_IsDrawingDisabled || Device.IsTemporarilyUnavailable || m_SoloCamera) return;
    const CScopedValue drawing(m_IsDrawing, true);
    const bool wasActive = camera.IsActive;
    camera.SetIsActive(true);
    m_SoloCamera = &camera;
    DrawFrame();
    PresentSoloCamera(camera);
    m_SoloCamera = nullptr;
    camera.SetIsActive(wasActive);
}

void CHmsViewport::DrawCamera(CHmsCamera& camera)
{
    const CTraversalScope scope(*this);
    std::optional<CHmsCameraRestorer> restorer;
    const bool isTiled = m_TileCount.GetArea() > 1, isOneEye = m_StereoEye != EHmsEye::Both;
    if (isTiled || isOneEye) restorer.emplace(camera);
    // Must come before the stereo eye, which maps the FovRect that is set here.
    if (isTiled) ApplyTile(camera);
    if (isOneEye) ApplyStereoEye(camera);

    m_Current.Camera = &camera;
    m_Current.IsPickingWhileDrawing = IsPickingPossible && Picker->Result.IsEnable && camera.PickEnable;
    if (!DrawIntoTexture(camera)) DrawOntoScreen(camera);
}

// The projection covers all tiles, of which the screen shows one.
void CHmsViewport::ApplyTile(CHmsCamera& camera) const
{
    const GmVec2 size{ 2 * float(m_TileCount.x), 2 * float(m_TileCount.y) };
    // With two tiles in x, the projection is 4 wide. Tile 0 spans -3 to 1, tile 1 spans -1 to 3,
    // and the screen from -1 to 1 shows the upper half of the first and the lower half of the
    // second.
    const GmVec2 corner = GmVec2{ 2 * float(m_Tile.x) + 1, 2 * float(m_Tile.y) + 1 } - size;
    camera.FovRect = { corner.x, corner.y, corner.x + size.x, corner.y + size.y };
    camera.FovRectEnable = true;
}

void CHmsViewport::ApplyStereoEye(CHmsCamera& camera)
{
    if (Stereo.IsOutputEnabled && !Stereo.IsSuspended) {
        camera.DrawRect.Map(Stereo.EyeRect);
        camera.FovRect.Map(Stereo.EyeRect);
        if (Stereo.IsSideBySide) camera.Projection.XMin *= 0.5f, camera.Projection.XMax *= 0.5f;
    }
    const SHmsStereoView eye = CHmsCamera::GetStereoEye(
        { camera.Projection, camera.Location, Stereo.GetStereoSeparation(), Stereo.GetStereoConvergence(camera) },
        m_StereoEye == EHmsEye::Right);
    // Needs the location between the eyes, so it has to precede SetLocationNow, which overwrites
    // it.
    m_Current.CameraToEye = GmIso4(camera.Location).MultLeftInverse(eye.Location);
    camera.SetLocationNow(eye.Location);
    camera.Projection = eye.Frustum;
}

// Takes the view from the camera, or from `picture` if there is one.
void CHmsViewport::SetUpView(CHmsCamera& camera, const CHmsPrecalcRender* picture)
{
    if (picture) {
        m_Current.Transform = { GmIso4(picture->Location).Invert(), picture->Location };
        m_Current.Frustum = picture->Frustum;
        m_Current.CameraRect.SetRect(camera.DrawRect);
    } else {
        camera.UpdateTargetFpsZClip(AverageFps / float(TargetFps));
        m_Current.Transform = { camera.ViewIso, camera.Location };
        m_Current.Frustum = camera.BuildRenderProjection(&m_Current.CameraRect, true, true);
    }
    m_Current.CameraFrustum = m_Current.Frustum;
}

bool CHmsViewport::DrawIntoTexture(CHmsCamera& camera)
{
    // Each `return false` comes before anything is drawn, so that DrawCamera can still draw the
    // camera onto the screen.
    if (!camera.PostEffects || PixelOutput != EPixelOutput::Default) return false;
    if (GetDeviceSettings().TextureRender == SHmsDeviceSettings::ETextureRender::None) return false;
    if (!camera.TextureTarget) camera.TextureTarget = CreateTextureTarget(camera);
    if (!camera.TextureTarget) return false;

    SetUpView(camera, nullptr);
    CHmsTextureTarget& target = *camera.TextureTarget;
    target.Projection = m_Current.Frustum;
    target.PixelRect = m_Current.CameraRect.ToPixels(m_Size);
    target.ViewportSize = m_Size;
    SetCameraMatrices(target);
    target.Camera = &camera;
    target.IsPickingWhileDrawing = m_Current.IsPickingWhileDrawing;
    target.StereoEye = m_StereoEye;
    target.IsTiled = m_TileCount.GetArea() > 1;
    target.IsCapturing =
        CaptureKind == ECapture::Exr || CaptureKind == ECapture::SlotFloat || CaptureKind == ECapture::SlotOther;
    // The effects may free the target, so `target` must not be used after this call.
    camera.PostEffects->RenderEffects(target);
    m_Current.IsIntoTexture = true;
    // TextureTarget is null if the effects have removed the camera
    if (camera.TextureTarget) camera.TextureTarget->Render();
    return true;
}

void CHmsViewport::DrawOntoScreen(CHmsCamera& camera)
{
    SHmsClearDesc clear = CameraClearDesc;
    if (NeedsExtraClear(camera)) clear.IsClearDepthEnable = true;
    const CHmsPrecalcRender* picture = camera.GetPrecalcRender();
    // A precalculated picture needs both colour and depth; with one missing, the camera's own view
    // is used.
    SetUpView(camera, picture && picture->BitmapRGB && picture->BitmapDepth ? picture : nullptr);

    // DrawCameras skips cameras without a zone, so there is no check for null here.
    CHmsZone& zone = *camera.Zone;
    BeginCamera(camera, clear);
    m_Current.ItemFilter = ForDirectView(zone.ItemFilter);
    m_Current.StaticFilter = ForDirectView(zone.StaticFilter);
    WalkZone(zone);
    EndCamera(camera);
}
