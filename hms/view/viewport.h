#pragma once

#include "core/commands/timer.h"
#include "core/text/text.h"
#include "hms/view/device.h"
#include "hms/view/layer_set.h"
#include "hms/view/portal.h"
#include "hms/view/stereo.h"
#include "hms/zone_overlay.h"

#include <functional>

class CSystemFids;

// The scene graph's window onto a render device. It knows what makes up a frame and in which order that is drawn
// (viewport_frame.cpp), and walks zones, portals and trees (viewport_walk.cpp). The drawing itself is left to a
// renderer's kind of viewport.
class CHmsViewport : public CMwNod {
    MW_CLASS(CHmsViewport, CMwNod)

    enum class ECapture : u32 { None, Bmp = 2, Dds, Jpg, Png, Exr, Slot, SlotFloat, SlotOther };
    enum class EProjectors : u32 { Disable, RenderCube, FlatNoClipZ };
    enum class EPixelOutput : u32 { Default };
    enum class EAmbientOcc : u32 { Off, On };

    // What is being drawn at present, and from where it is seen.
    struct STraversal {
        SHmsViewTransform Transform;
        GmFrustum Frustum;
        CHmsCamera* Camera = nullptr;
        // The camera's whole view, which portals do not narrow; CameraRect is its place on the screen.
        GmFrustum CameraFrustum;
        SHmsViewRect CameraRect;
        GmIso4 CameraToEye;
        SHmsVIdFilter ItemFilter, StaticFilter;
        bool IsPickingWhileDrawing = false, IsIntoTexture = false;
        u32 PortalDepth = 0;
        CHmsZone *Zone = nullptr, *OuterZone = nullptr;
        // only set inside the ChildZone of an item: the traversal of the zone that the item is in
        const STraversal* TraversalAroundChildZone = nullptr;
        CHmsCorpus* Corpus = nullptr;
        CPlugTree* Tree = nullptr;
    };

    // The current set of layers, and functions that change it. Removing returns false if the layer was not there.
    const SHmsLayerSet& GetLayerSet() const { return *m_LayerSet; }
    void AddUnderlay(CHmsZoneOverlay& zone) { m_LayerSet->Underlays.push_back(&zone); }
    bool RemoveUnderlay(const CHmsZoneOverlay& zone);
    void AddCamera(CHmsCamera& camera);
    // In the order of drawing, the last camera takes the place of the removed one.
    bool RemoveCamera(CHmsCamera& camera);
    void AddOverlayZone(CHmsZoneOverlay& zone, u32 priority); // the zone comes behind those of a higher priority
    // Also removes the zone from sets that PushLayerSet() has put aside.
    bool RemoveOverlayZone(const CHmsZoneOverlay& zone);
    const SHmsLayerSet* FindOverlayZone(const CHmsZoneOverlay& zone) const;
    // Returns true if no overlay in front of `zone` takes the pointer. Returns false while a layer set is pushed.
    bool IsOverlayOnTop(const CHmsZoneOverlay& zone) const;

    // Shows the layers of `set` in place of the current ones, until `set` is popped.
    void PushLayerSet(SHmsLayerSet& set);
    void PopLayerSet(SHmsLayerSet& set);

    void Update(u64 nowTicks = GetPerfTicks()); // draws one frame
    void RenderCameraAlone(CHmsCamera& camera);
    bool IsDrawing() const { return m_IsDrawing; } // true during a frame, when Update() must not be called

    SHmsNat2 GetSize() const { return m_Size; }
    float GetAspect() const { return float(m_Size.x) / float(m_Size.y); }
    void SetFullScreen(bool isFullScreen);
    void SetConfig(CHmsConfig* config);
    // While this is on, models are drawn finer, as if they were nearer. With `withFiltering`, textures are also
    // filtered as CaptureFiltering says, not as the device settings say.
    void SetQualityOverride(bool isOn, bool withFiltering);
    // Measures the device if that was not done before. With `evenIfMeasured`, measures it up to four times more, until
    // it hardly gets faster, because a device needs time to reach its full speed.
    void RemeasureDevice(bool evenIfMeasured);
    void MakeScreenShotName(const CSystemFids& folder, ECapture kind);

    // Computes how far the spheres (centre, radius) are from the nearest camera. The distances are scaled by the
    // camera's field of view and by s_LodCoarseness, as levels of detail need them. Returns false if no camera looks at
    // the zone.
    bool ComputeLodDistances(const CHmsZone& zone, std::span<const GmVec4> spheres, std::span<float> distances) const;

    // For renderers, which decide what to draw of a zone. Without a `camera`, RenderTreeInZone() takes the first
    // active one, and without a `zone` that of the camera.
    void WalkZone(CHmsZone& zone);
    void RenderTree(CPlugTree& tree);
    void RenderTreeInZone(CPlugTree& tree, const CHmsItem* item, CHmsCamera* camera = nullptr,
                          CHmsZone* zone = nullptr);
    void RenderZoneItems(CHmsZone& zone);

    virtual const SHmsDeviceSettings& GetDeviceSettings() const = 0;
    virtual void SetDeviceSettings(const SHmsDeviceSettings& settings) = 0;
    virtual void RequestCapture(ECapture kind) = 0; // captures the next frame
    virtual void ShaderConstantLogBindedValues() = 0;

    // For code that has bitmaps and shaders of its own, such as post effects. Bitmaps and shaders that are not created
    // beforehand are created when they are first drawn. Creating them twice does no harm.
    virtual std::unique_ptr<CHmsTextureTarget> CreateTextureTarget(CHmsCamera& camera) = 0;
    // Creates `bitmap` on the graphics device. With a `sizeRatio` of { 1, 4 }, its sides are a quarter of the screen's.
    // With zeros, it has the size of `bitmap.Image`.
    virtual void CreateBitmap(CPlugBitmap& bitmap, SHmsNat2 sizeRatio = {}) = 0;
    virtual void CreateShader(CPlugShader& shader) = 0;
    virtual void ClearBitmap(CPlugBitmap& bitmap, const GmVec4& color, float depth) = 0;
    virtual void SwapBitmaps(CPlugBitmap& a, CPlugBitmap& b) = 0; // exchanges what was last drawn into `a` and `b`
    virtual std::vector<CPlugShader*> GetUsedShaders() = 0;
    virtual void SetShaderAlpha(CPlugShader& shader, u8 alpha) = 0;
    virtual void SetTextureLodBias(float bias) = 0;
    CMwNodRef<CPlugBitmap> SceneBitmaps[2]; // the scene is drawn into one of these: see IsSceneInFirstBitmap

    // RenderTree() calls this for each tree that shows something, just before it draws that tree.
    std::function<void(const STraversal&)> BeforeDrawingEachTree;

    // Called when a zone gets a new model for moving objects, so that a renderer can prepare its materials.
    virtual void OnMovingModelAdded(CPlugSolid2Model&) {}
    bool WantsCubeReflectVariant2 = false;

    static inline bool s_IsDrawingDisabled = false;
    static inline float s_LodCoarseness = 1; // below 1, models are drawn finer, as if they were nearer
    static inline float s_Aspect = 1;        // width divided by height, in the last frame

    SHmsDeviceState Device;
    u32 ResizeLockCount = 0; // while this is above 0, the viewport keeps its size
    CMwNodLink<CSystemWindow> SystemWindow;
    CMwNodRef<CHmsConfig> Config;
    CMwNodRef<CHmsPicker> Picker = new CHmsPicker;
    SHmsClearDesc CameraClearDesc{ .IsClearDepthEnable = true, .ClearColor = {} };
    CHmsStereo Stereo;

    bool AreCamerasDrawn = true, AreOverlaysDrawn = true, AreOtherZonesDrawn = true;
    u32 MaxOverlaySortOrder = 0xFFFFFFFF;     // overlays with a higher sort order are not drawn
    CMwNodLink<CHmsZoneOverlay> ExtraOverlay; // drawn in front of all other overlays, whatever the layer set
    static inline bool s_IsExtraOverlayDrawn = true;
    bool ArePortalsActive = true, IsPickingPossible = true;
    u32 PortalMaxRecur = 4;

    // While this is set, levels of detail change with the frame rate, to keep it near TargetFps.
    bool TargetFpsEnable = false;
    u32 TargetFps = 30;
    float TargetFpsMinScaleZ = 0.5f, TargetFpsMaxScaleZ = 4, TargetFpsSpeed = 0.2f;
    float AverageFps = 0;
    u32 FrameNumber = 0; // number of the present frame
    u64 FrameTicks = 0;  // when the present frame began

    // Screenshots and other captures. A picture larger than the screen can be drawn in tiles.
    ECapture CaptureKind = ECapture::None; // what RequestCapture has asked for
    CFastStringInt ScreenShotFullName;
    bool ScreenShotForceRes = false, ScreenShotUseAlpha = false;
    u32 ScreenShotWidth = 0, ScreenShotHeight = 0, ScreenShotTileX = 1, ScreenShotTileY = 1;
    // If this and ScreenShotForceRes are set, only this tile is drawn.
    std::optional<SHmsNat2> ScreenShotTile;
    SHmsDeviceSettings::EFiltering CaptureFiltering = SHmsDeviceSettings::EFiltering::Anisotropic;
    EPixelOutput PixelOutput = EPixelOutput::Default;

    // For code that broadcasts the game while it runs: OnFrame gets the frames in BGRA, if the renderer can read them
    // back.
    struct SFrameCapture {
        SHmsNat2 Size = {};
        u32 FramesPerSecond = 0;
        std::function<void(std::span<const u8> pixels)> OnFrame = {};
    } FrameCapture;

    // Settings for renderers.
    EProjectors RenderProjectors = EProjectors::Disable;
    bool PreLoadProjectors = false, EnableLightFlares = true, RenderZoneVPacker = true, AreDecals2dDrawn = true;
    SHmsDeviceSettings::EOffer FullScreenMultiSample = {};
    CMwNodRef<CHmsAmbientOcc> HmsAmbientOcc;
    EAmbientOcc AmbientOcc = EAmbientOcc::Off;
    bool MgrParticle_UseCameraMotion = true, MgrParticle_PauseKeepCameraMotion = false;

protected:
    // For renderers to implement: the device, shadow receivers and removed cameras.
    virtual bool TryRestoreDevice() = 0;
    virtual void OnDeviceLost() = 0;
    virtual void OnDeviceResized() = 0; // the renderer has to call SetSize() here
    virtual void EnterFullScreen() = 0;
    virtual void LeaveFullScreen() = 0;
    virtual void MeasureDevice() = 0;
    virtual void RefreshShadowReceiver(CMwNod& receiver) = 0;
    virtual void OnCameraRemoved(CHmsCamera& camera) = 0;
    // For renderers to implement: the frame.
    virtual void RenderWhileUnavailable() = 0;
    virtual bool BeginFrame() = 0;
    virtual bool BeginPass() = 0; // returns true if OnPassFlag() is to be called next
    virtual void OnPassFlag() = 0;
    virtual void RenderLayer(std::span<CHmsZoneOverlay* const> zones, bool isOverlay) = 0;
    virtual void EndFrame() = 0;
    // For renderers to implement: the camera.
    virtual void SetCameraMatrices(CHmsTextureTarget& target) = 0;
    virtual bool NeedsExtraClear(CHmsCamera& camera) = 0;
    virtual void BeginCamera(CHmsCamera& camera, const SHmsClearDesc& clear) = 0;
    virtual void EndCamera(CHmsCamera& camera) = 0;
    virtual void PresentSoloCamera(CHmsCamera& camera) = 0;
    // For renderers to implement: how a zone and its portals are drawn.
    virtual void RenderZone(CHmsZone& zone) = 0;
    virtual bool CanEnterPortal(CHmsPortal& portal) = 0;
    virtual void SetScissor(const SHmsPixelRect* pixels) = 0; // null removes the scissor rectangle
    virtual void AfterPortal(CHmsPortal& portal) = 0;
    virtual void AfterZone(CHmsZone& zone) = 0;
    virtual void AfterZoneLights(CHmsZone& zone) = 0;
    // For renderers to implement: what a zone contains. CMotionShader::Animate() moves the textures of a shader.
    virtual void RenderTreeVisual(CPlugTree& tree) = 0;
    virtual void RenderVisual(CPlugVisual& visual, CPlugShader* shader) = 0;
    virtual void AddLight(GxLight& light) = 0;
    virtual void AfterZoneItems() = 0;

    void SetSize(SHmsNat2 size); // also fits the projections of the cameras to this size

    STraversal m_Current;
    SHmsNat2 m_TileCount{ 1, 1 }, m_Tile;
    // The eye for which the present pass is drawn. If a renderer sets one eye during the first pass, there is a second
    // pass.
    EHmsEye m_StereoEye = EHmsEye::Both;
    bool m_DoCamerasOverlap = false;
    CHmsCamera* m_SoloCamera = nullptr;
    std::vector<CMwNodLink<CMwNod>> m_ShadowReceivers;

private:
    class CTraversalScope;

    std::vector<SHmsLayerSet*> GetLayerSets() const; // the current set of layers, then the saved ones
    SHmsNat2 GetScreenShotTiles() const { return { std::max(ScreenShotTileX, 1u), std::max(ScreenShotTileY, 1u) }; }
    bool CanDraw() const { return !Device.IsLost && !Device.IsTemporarilyUnavailable; }

    void CountFrame(u64 nowTicks);
    void FollowTargetFps();
    bool NeedsResize() const;
    void DrawFrameOrTiles();
    void DrawFrame();
    void DrawPass();
    void DrawUnderlaysOrOverlays(bool isOverlay);
    void DrawCameras();
    void DrawCamera(CHmsCamera& camera);
    void ApplyTile(CHmsCamera& camera) const;
    void ApplyStereoEye(CHmsCamera& camera);
    void SetUpView(CHmsCamera& camera, const CHmsPrecalcRender* picture);
    bool DrawIntoTexture(CHmsCamera& camera);
    void DrawOntoScreen(CHmsCamera& camera);

    void WalkChildZone(CHmsCorpus& corpus);
    bool WalkPortalsAndCheckEyeOutside(CHmsZone& zone);
    bool DrawPortalAndCheckEyeOutside(CHmsPortal& portal, CHmsCorpus& holder);
    void EnterPortal(CHmsPortal& portal, CHmsZone& beyond, const GmFrustum& frustum);

    SHmsLayerSet m_FirstLayerSet;
    SHmsLayerSet* m_LayerSet = &m_FirstLayerSet;
    std::vector<SHmsLayerSet*> m_SavedLayerSets; // the oldest first
    SHmsNat2 m_Size;
    bool m_IsDrawing = false;

    std::optional<u64> m_PrevTicks;
    std::array<u64, 20> m_LastFrameDurations = {}; // in ticks
    u32 m_FrameRingIndex = 0;

    // s_LodCoarseness as it was before SetQualityOverride(); only set while the override is on.
    std::optional<float> m_UsualLodCoarseness;
    std::optional<SHmsDeviceSettings> m_UsualSettings;
};

// Returns a viewport of the renderer's CVisionEngine. Returns null in programs without a renderer, such as
// TavokImporter.
CHmsViewport* GetVisionViewport(u32 index);

// Puts the traversal back as it was, when the scope ends.
class CHmsViewport::CTraversalScope {
public:
    explicit CTraversalScope(CHmsViewport& viewport) : Before(viewport.m_Current), m_Traversal(viewport.m_Current) {}
    CTraversalScope(const CTraversalScope&) = delete;
    ~CTraversalScope() { m_Traversal = Before; }

    const STraversal Before;

private:
    STraversal& m_Traversal;
};
