#pragma once

#include "core/commands/cmd.h"
#include "hms/view/camera_desc.h"
#include "hms/view/picker.h"
#include "hms/view/texture_target.h"
#include "hms/zone_elem.h"

// How bright the picture is, in stops.
struct SHmsExposure {
    float GetStops() const { return IsAutomatic ? AddedStops : AddedStops + Manual; }

    float Manual = 0;        // only counts while IsAutomatic is off
    float AddedStops = 0;    // counts in any case, whether or not IsAutomatic is set
    bool IsAutomatic = true; // the exposure follows the brightness of what is seen
    u32 RestartCount = 0;    // a change of this number lets the automatic exposure adapt at once
};

// Tells how large things are on the screen, so that levels of detail can be chosen.
struct SHmsCameraLodInfo {
    float GetScreenSize(const GmVec3& position, float size) const; // in pixels

    GmVec3 Position;
    // HalfSlope is half the height of the view at the distance 1, and HalfPixelSlope is half the height of one pixel
    // there. Both are 0 in an orthographic view.
    float HalfPixelSlope = 0, HalfSlope = 0;
};

struct SHmsStereoView {
    GmFrustum Frustum;
    GmIso4 Location;
    float Separation = 0, Convergence = 1;
};

// A point of view in a zone, with its projection and the part of the screen that it draws into. While it is active,
// each frame moves it to its next location.
class CHmsCamera : public CHmsPoc {
    MW_CLASS(CHmsCamera, CHmsPoc)

    // Which field of view UpdateAspect() keeps. With None, it keeps the horizontal one.
    enum EViewportRatio : u32 { None, FovY, FovX };
    enum EDofLensMode : u32 { Focal, Size };        // which value of the lens is given; the other follows from it
    enum EPrecalcRender : u32 { kNoPrecalcRender }; // the values from 1 on stand for the zone's PrecalcRenders

    CHmsCamera();
    ~CHmsCamera() override;
    void PlaceInZone(CHmsZone* zone, const GmIso4& location) override;
    void Activate() override; // does nothing without a zone
    void Deactivate() override;
    const GmIso4& GetTargetLocation() const override { return NextLocation; }
    void SetTargetLocation(const GmIso4& location) override { NextLocation = location; }

    void SetLocationNow(const GmIso4& location);
    void ResetLocation() { NextLocation = {}; }
    void UpdateLocation();

    // The near plane stays in front of the far plane. The field of view is in degrees, and vertical unless
    // ViewportRatio is FovX.
    float GetNearZ() const { return Projection.ZNear; }
    float GetFarZ() const { return Projection.ZFar; }
    float GetFov() const;
    float GetRatioXY() const { return Projection.XMax / Projection.YMax; }
    void SetNearZ(float z);
    void SetFarZ(float z);
    void SetFov(float degrees);
    void SetRatioXY(float ratio) { Projection.SetAspectFromY(ratio); }
    void UpdateAspect(float viewportAspect);

    void SetScissorRect(const GmRect& partOfDrawRect); // keeps only the part between -1 and 1

    SHmsCameraDesc GetCameraDesc(bool withNear, bool withFar) const;
    void SetFromCameraDesc(const SHmsCameraDesc& desc, bool atOnce);

    // Returns the projection for drawing the camera's picture, and sets `rect` to the part of the screen and of the
    // depth buffer that the picture goes into.
    GmFrustum BuildRenderProjection(SHmsViewRect* rect, bool useDrawRect, bool useScissor);
    void ApplySubSampleJitter(GmFrustum* projection, SHmsNat2 pixelSize) const;
    // If TargetFpsEnable is set, lets the camera see less far when the frame rate is too low, and farther when it is
    // higher than wanted. `ratio` is the frame rate divided by the wanted one. A second call in the same frame does
    // nothing.
    void UpdateTargetFpsZClip(float ratio);
    SHmsCameraLodInfo GetLodInfo() const;
    CHmsPrecalcRender* GetPrecalcRender() const;
    static SHmsStereoView GetStereoEye(SHmsStereoView view, bool isRight);
    static GmScaleOffset2 GetSplitScreenRect(bool isRightEye, u32 stereoOutput);

    GmIso4 NextLocation;
    GmIso4 ViewIso; // turns points of the zone into points of the view
    // For motion blur: PrevViewIso is the ViewIso of the last frame. If that frame is more than s_AsyncPrevDeltaTimeMax
    // seconds ago, PrevViewIso is the interpolated view of that many seconds ago; 0 sets no limit. PrevViewRotIso is
    // the same view, but turned back only by the share s_AsyncPrevDeltaRotationScale.
    GmIso4 PrevViewIso, PrevViewRotIso;
    static inline float s_AsyncPrevDeltaTimeMax = 0.02f, s_AsyncPrevDeltaRotationScale = 1;

    GmFrustum Projection;
    EViewportRatio ViewportRatio = FovY;
    GmRect DrawRect = kWholeScreen;
    GmRect FovRect = kWholeScreen; // what the projection covers if FovRectEnable is set; otherwise it covers DrawRect
    bool FovRectEnable = false, ScissorEnable = true;

    bool PickEnable = true, UseViewDependantRendering = true, IsOverlay3d = false, UseZBuffer = true;
    EPrecalcRender iPrecalcRender = kNoPrecalcRender;
    CMwNodRef<CHmsPicker> Picker = new CHmsPicker;

    EDofLensMode DofLensMode = Size;
    float DofFocusZ = 100, DofLensFocal = 0, DofLensSize = 0;
    float StereoScreenDist = -1; // if negative, the distance set in the viewport's CHmsStereo applies
    float Desaturate01 = 0;
    SHmsExposure Exposure;

    // With ZClipEnable, the camera only sees as far as ZClipValue, not up to the far plane. With TargetFpsEnable, this
    // distance follows the frame rate.
    bool ZClipEnable = false, TargetFpsEnable = false;
    float ZClipValue = 200, ZClipMargin = 2, ZClipZBuffer1End = 0.95f, ZClipZBuffer2Start = 0.95f;
    float TargetFpsZClipSpeed = 0.2f, TargetFpsZClipMinValue = 150;

    bool SubSampleEnable = false, SubSampleRotated = true;
    SHmsNat2 SubSampleIndex, SubSampleGrid{ 1, 1 };

    CMwNodLink<CHmsViewport> Viewport; // the viewport that lists the camera
    // The effects that the camera's picture goes through. If the viewport can use them, it calls their RenderEffects(),
    // then the Render() of TextureTarget.
    CHmsPostEffects* PostEffects = nullptr;
    std::unique_ptr<CHmsTextureTarget> TextureTarget; // made by the viewport

private:
    SHmsNat2 GetViewportSize() const;

    // The functions for ClearColor and ClearZBuffer read and change the CameraClearDesc of the viewport, which all its
    // cameras share.
    bool GetClearColorEnable() const;
    void SetClearColorEnable(bool isEnabled);
    GmColor GetClearColor() const;
    void SetClearColor(GmColor color);
    bool GetClearZBuffer() const;
    void SetClearZBuffer(bool isEnabled);
    static inline bool s_ClearsColorWithoutViewport = false; // the setting of cameras without a viewport

    void SetDrawRect(const GmRect& rect) { DrawRect = rect; }
    void SetFovRect(const GmRect& rect) { FovRect = rect; }
    float GetPrevTimeMax() const { return s_AsyncPrevDeltaTimeMax; }
    void SetPrevTimeMax(float seconds) { s_AsyncPrevDeltaTimeMax = seconds; }
    float GetPrevRotationScale() const { return s_AsyncPrevDeltaRotationScale; }
    void SetPrevRotationScale(float scale) { s_AsyncPrevDeltaRotationScale = scale; }

    GmRect m_ScissorRect = kWholeScreen; // the part of the draw rectangle that is drawn if ScissorEnable is set
    u32 m_ZClipFrame = 0;
    CMwNodRef<CMwCmd> m_UpdateCommand;
};
template <> inline constexpr SMwEnum EnumOf<CHmsCamera::EViewportRatio> = { "", { "None", "FovY", "FovX" } };
template <> inline constexpr SMwEnum EnumOf<CHmsCamera::EDofLensMode> = { "", { "Focal", "Size" } };
