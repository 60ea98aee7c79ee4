/*
 * Manages what a viewport shows and how: its layers, the settings of its device, the names of
 * screenshots and the distances for levels of detail. One layer set is active, and PushLayerSet()
 * puts it aside in m_SavedLayerSets until PopLayerSet() brings it back. Cameras, underlays and new
 * overlays go into or out of the active set, while SetSize() and RemoveOverlayZone() also reach
 * the saved ones. Device settings are changed as a whole: code takes a copy from
 * GetDeviceSettings(), edits it and hands it to SetDeviceSettings().
 */
#include "hms/view/viewport.h"

#include "hms/config.h"
#include "hms/view/vision_engine.h"
#include "system/fids.h"
#include "system/machine/graphics_adapter.h"

// clang-format off
#define DEVICE(name, ...) VALUE(decltype(SHmsDeviceSettings::name), name, __VA_ARGS__ __VA_OPT__(,) \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        out.Store(static_cast<Self&>(nod).GetDeviceSettings().name); \
    }, ParamKind<decltype(SHmsDeviceSettings::name)>}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        SHmsDeviceSettings settings = static_cast<Self&>(nod).GetDeviceSettings(); \
        settings.name = *static_cast<const decltype(settings.name)*>(value); \
        static_cast<Self&>(nod).SetDeviceSettings(settings); \
    }, ParamKind<decltype(SHmsDeviceSettings::name)>})
// The comma operator drops what RequestCapture() gives and returns 0 as the result of the action.
#define CAPTURE(name, kind) ROW(ScreenShotDoCapture##name, EMwParam::Action, .Access = kWrite, \
    .Call = {[](CMwNod& nod, std::span<const SMwArgValue>) { \
        return static_cast<Self&>(nod).RequestCapture(ECapture::kind), 0; \
    }})
// Hands out a pointer into the set that is active at the time of the call, so the lists of saved
// sets do not appear here.
#define LAYERS(name) VALUE(decltype(SHmsLayerSet::name), name, .Access = kRead, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        out.Ptr = &static_cast<Self&>(nod).m_LayerSet->name; \
    }, ParamKind<decltype(SHmsLayerSet::name)>})

// Writing a DEVICE member goes through SetDeviceSettings() each time, while a FIELD is written
// straight into the viewport.
MW_CLASS_TABLE(CHmsViewport) = {
    .ClassId = 0x06010000,
    .Members = {
        DEVICE(DeviceKind),
        DEVICE(iSubDevice),
        DEVICE(PC3_Quality),
        DEVICE(BitmapQuality),
        DEVICE(MultiSampleType),
        DEVICE(DeferredAA),
        DEVICE(MaxFiltering),
        DEVICE(AnisotropicLevel),
        DEVICE(MinMipMapLodBias),
        DEVICE(GlobalMipMapLodBias),
        DEVICE(DisplaySyncIntervalCount),
        DEVICE(EnableTripleBuffer),
        FIELD(ArePortalsActive),
        FIELD(PortalMaxRecur),
        FIELD(IsPickingPossible),
        DEVICE(EmulateCursor),
        FIELD_AS(TimeTickToPresent, Device.TimeTickToPresent, .Access = kRead),
        FIELD_AS(TimeQueryIssueToFinish, Device.TimeQueryIssueToFinish, .Access = kRead),
        FIELD(TargetFpsEnable),
        FIELD(TargetFps),
        FIELD(TargetFpsMinScaleZ, .Min = 0.01, .Max = 1),
        FIELD(TargetFpsMaxScaleZ, .Min = 1, .Max = 10),
        FIELD(TargetFpsSpeed, .Min = 0, .Max = 1),
        FIELD(AverageFps, .Access = kRead),
        DEVICE(MipScaleZ),
        DEVICE(TextureRender),
        DEVICE(ShadowCastBack),
        DEVICE(RenderShadows),
        FIELD(RenderProjectors, .Values = {"Disable", "RenderCube", "2dNoClipZ"}),
        FIELD(PreLoadProjectors),
        FIELD(EnableLightFlares),
        FIELD(RenderZoneVPacker),
        DEVICE(SelectTnL),
        DEVICE(EnableTessellation),
        DEVICE(IsPureDevice),
        DEVICE(FullScreenModeIndex),
        DEVICE(FullScreenRefreshRate),
        FIELD(FullScreenMultiSample),
        DEVICE(FullScreenBrightness, .Min = -1, .Max = 1),
        DEVICE(FullScreenContrast, .Min = -1, .Max = 1),
        DEVICE(FullScreenGamma, .Min = 0.1, .Max = 4),
        FIELD(ScreenShotFullName, .Access = kRead),
        FIELD(ScreenShotForceRes),
        FIELD(ScreenShotWidth),
        FIELD(ScreenShotHeight),
        FIELD(ScreenShotUseAlpha),
        FIELD(ScreenShotTileX),
        FIELD(ScreenShotTileY),
        FIELD(PixelOutput, .Values = {"Default", "Depth", "Depth_DofBlur", "Depth_Motion_MotionLen",
                                      "ShadowDynaInAlpha", "SpecIntens", "FaceNormalInC", "MotionRbx"}),
        CAPTURE(BMP, Bmp),
        CAPTURE(JPG, Jpg),
        CAPTURE(PNG, Png),
        CAPTURE(DDS, Dds),
        ACTION(ShaderConstantLogBindedValues),
        LAYERS(Underlays),
        LAYERS(Cameras),
        LAYERS(Overlays),
        NODE(SystemWindow, CSystemWindow, .Access = kRead),
        NODE(Picker, CHmsPicker, .Access = kRead),
        NODE(Config, CHmsConfig, SET(SetConfig)),
        NODE(HmsAmbientOcc, CHmsAmbientOcc),
        FIELD(AmbientOcc, .Values = {"Off", "On"}),
        DEVICE(Alpha01BlendEdges),
        DEVICE(Alpha01ClipRef),
        FIELD(MgrParticle_UseCameraMotion),
        FIELD(MgrParticle_PauseKeepCameraMotion),
    },
};
// clang-format on

static auto FindLayer(auto& layers, const CMwNod& layer)
{
    // Compares by address and works for each kind of layer list. Returns the end of the list if
    // the layer is not in it.
    return std::ranges::find(layers, &layer, &CMwNodLinkBase::Nod);
}

bool CHmsViewport::RemoveUnderlay(const CHmsZoneOverlay& zone)
{
    auto& underlays = m_LayerSet->Underlays;
    const auto found = FindLayer(underlays, zone);
    if (found == underlays.end()) return false;
    underlays.erase(found);
    return true;
}

void CHmsViewport::AddCamera(CHmsCamera& camera)
{
    m_LayerSet->Cameras.push_back(&camera);
    // This check must come before the next line, which overwrites the viewport that it compares.
    if (camera.Viewport.Get() != this) camera.TextureTarget.reset(); // the target belongs to another viewport's device
    camera.Viewport = this;
    // SetSize() only reaches cameras that are already in a set, so a new one needs the present
    // ratio now.
    camera.UpdateAspect(GetAspect());
}

bool CHmsViewport::RemoveCamera(CHmsCamera& camera)
{
    auto& cameras = m_LayerSet->Cameras;
    const auto found = FindLayer(cameras, camera);
    // The last camera then fills the gap, so removing one can change the order of the others. A
    // camera in a saved set is not found.
    if (found == cameras.end()) return false;
    *found = cameras.back();
    cameras.pop_back();
    // The call comes while the camera still has its texture target and its viewport, which are
    // cleared right after it.
    OnCameraRemoved(camera);
    camera.TextureTarget.reset();
    camera.Viewport = nullptr;
    return true;
}

void CHmsViewport::AddOverlayZone(CHmsZoneOverlay& zone, u32 priority)
{
    zone.SortOrder = priority;
    auto& overlays = m_LayerSet->Overlays;
    // Overlays are sorted by rising priority, and a new one goes behind those of equal priority: a
    // 3 added to 1, 3, 5 lands between 3 and 5. Empty links are passed over.
    const auto isBefore = [&](const auto& other) { return other && other->SortOrder > priority; };
    overlays.insert(std::ranges::find_if(overlays, isBefore), &zone);
}

bool CHmsViewport::RemoveOverlayZone(const CHmsZoneOverlay& zone)
{
    // Counts over all sets, since the zone may be in a saved one or in several.
    size_t count = 0;
    for (SHmsLayerSet* set : GetLayerSets())
        count += std::erase_if(set->Overlays, [&](const auto& overlay) { return overlay.Get() == &zone; });
    return count != 0;
}

const SHmsLayerSet* CHmsViewport::FindOverlayZone(const CHmsZoneOverlay& zone) const
{
    // The active set comes first, so it is the one returned if several hold the zone.
    for (const SHmsLayerSet* set : GetLayerSets())
        if (FindLayer(set->Overlays, zone) != set->Overlays.end()) return set;
    return nullptr;
}

bool CHmsViewport::IsOverlayOnTop(const CHmsZoneOverlay& zone) const
{
    // While a set is saved, no overlay counts as being on top, not even one in the active set.
    if (!m_SavedLayerSets.empty()) return false;
    for (size_t i = m_LayerSet->Overlays.size(); i-- > 0;) {
        const CHmsZoneOverlay* overlay = m_LayerSet->Overlays[i].Get();
        if (overlay == &zone) return true;
        // Walking down from the top, only a visible overlay that can be picked hides those below
        // it. The zone itself is tested before this, so it may be invisible.
        if (overlay && overlay->IsVisible && overlay->PickEnableMode != CHmsZoneOverlay::Disabled) return false;
    }
    return false;
}

// Returns the active set first, then the saved ones from the oldest to the newest.
std::vector<SHmsLayerSet*> CHmsViewport::GetLayerSets() const
{
    std::vector<SHmsLayerSet*> sets = m_SavedLayerSets;
    sets.insert(sets.begin(), m_LayerSet);
    return sets;
}

void CHmsViewport::PushLayerSet(SHmsLayerSet& set)
{
    // A set is in one viewport at most and only once, so it leaves its former place first.
    if (set.m_Viewport) set.m_Viewport->PopLayerSet(set);
    set.m_Viewport = this;
    // The exchange makes `set` active and yields the set that was active until now.
    m_SavedLayerSets.push_back(std::exchange(m_LayerSet, &set));
}

void CHmsViewport::PopLayerSet(SHmsLayerSet& set)
{
    // Makes it harmless to pop a set twice or to pop one that is shown elsewhere.
    if (set.m_Viewport.Get() != this) return;
    set.m_Viewport = nullptr;
    // `place` refers to the slot that holds the set, which may be the active one or a saved one.
    // The newest saved set moves into that slot. Each push saves a set, so the list is not empty
    // here.
    SHmsLayerSet*& place = m_LayerSet == &set ? m_LayerSet : *std::ranges::find(m_SavedLayerSets, &set);
    place = m_SavedLayerSets.back();
    m_SavedLayerSets.pop_back();
}

SHmsLayerSet::~SHmsLayerSet()
{
    // The viewport keeps plain pointers to its sets, so a set must take itself out before it goes.
    if (m_Viewport) m_Viewport->PopLayerSet(*this);
}

void CHmsViewport::SetSize(SHmsNat2 size)
{
    m_Size = size;
    // Cameras in saved sets are updated as well, so that their ratio is right when their set comes
    // back.
    for (const SHmsLayerSet* set : GetLayerSets())
        for (const CMwNodLink<CHmsCamera>& camera : set->Cameras)
            if (camera) camera->UpdateAspect(GetAspect());
}

void CHmsViewport::SetFullScreen(bool isFullScreen)
{
    if (isFullScreen != Device.IsFullScreen) isFullScreen ? EnterFullScreen() : LeaveFullScreen();
}

void CHmsViewport::SetConfig(CHmsConfig* config)
{
    Config = config;
    if (Config)
        for (const CMwNodRef<CHmsShadowGroup>& group : Config->ShadowGroups)
            if (group) group->RendererData = 0;
    // Runs after Config and its groups have their new state, and also if the config is null.
    for (const CMwNodLink<CMwNod>& receiver : m_ShadowReceivers)
        if (receiver) RefreshShadowReceiver(*receiver);
}

void CHmsViewport::SetQualityOverride(bool isOn, bool withFiltering)
{
    // Remembers the usual value only once. A second call with `isOn` would otherwise store the 0.5
    // of the override.
    if (isOn && !m_UsualLodCoarseness) m_UsualLodCoarseness = s_LodCoarseness;
    // Compared with a coarseness of 1, 0.5 halves the results of ComputeLodDistances(). Switching
    // off without having switched on keeps the present value.
    s_LodCoarseness = isOn ? 0.5f : std::exchange(m_UsualLodCoarseness, {}).value_or(s_LodCoarseness);
    // An override that was switched on with filtering must also be switched off with it, or the
    // device keeps the raised settings.
    if (!withFiltering || (!isOn && !m_UsualSettings)) return;

    SHmsDeviceSettings settings = GetDeviceSettings();
    if (!m_UsualSettings) m_UsualSettings = settings;
    // Only the filtering and the anisotropy are put back. Other settings changed in the meantime
    // stay, because `settings` is a copy of the present ones.
    settings.MaxFiltering = isOn ? CaptureFiltering : m_UsualSettings->MaxFiltering;
    settings.AnisotropicLevel = isOn ? 16 : m_UsualSettings->AnisotropicLevel;
    // Must follow the two lines above, which still read the saved settings.
    if (!isOn) m_UsualSettings.reset();
    SetDeviceSettings(settings);
}

void CHmsViewport::RemeasureDevice(bool evenIfMeasured)
{
    constexpr u32 kMaxRepeats = 4, kBytesPutOut = 2;
    if (!Device.IsAdapterMeasured) MeasureDevice();
    // Repeats only on request, and only if the adapter has speeds to compare.
    for (u32 i = 0; evenIfMeasured && GraphicsAdapter.HasSpeeds && i < kMaxRepeats; ++i) {
        const float before = GraphicsAdapter.Speeds[kBytesPutOut];
        Device.IsAdapterMeasured = false;
        MeasureDevice();
        // Stops once a repeat gains less than a tenth: going from 100 to 125 leads to another try,
        // from 125 to 130 does not.
        if (GraphicsAdapter.Speeds[kBytesPutOut] / before < 1.1f) break;
    }
}

void CHmsViewport::MakeScreenShotName(const CSystemFids& folder, ECapture kind)
{
    // Other kinds leave ScreenShotFullName as it is.
    if (kind < ECapture::Bmp || kind > ECapture::Png) return;
    // The order must match that of ECapture from Bmp to Png, as the kind is the index.
    constexpr const char* kExtensions[] = { "bmp", "dds", "jpg", "png" };
    const std::string_view extension = kExtensions[u32(kind) - u32(ECapture::Bmp)];
    // A picture that is drawn in tiles has a file for each tile. Its number is free if there is no file for its first
    // tile, whose name ends in "_0_0".
    const std::string_view suffix = GetScreenShotTiles().GetArea() > 1 ? "_0_0" : "";
    CFastStringInt name = folder.MakeNumberedFileName("ScreenShot", extension, suffix);
    // Cuts the suffix out again, so a name that ends in "_0_0.bmp" keeps only ".bmp" after its
    // number. An empty suffix removes nothing.
    name.erase(name.rfind(u'.') - suffix.size(), suffix.size());
    ScreenShotFullName = folder.GetFullDirName() + name;
}

// Each sphere is a centre with its radius in the fourth value. `distances` needs at least as many
// elements as `spheres`.
bool CHmsViewport::ComputeLodDistances(const CHmsZone& zone, std::span<const GmVec4> spheres,
                                       std::span<float> distances) const
{
    // The largest float lets the first camera win the minimum below, and remains if no active
    // camera is in the zone.
    std::ranges::fill(distances, std::numeric_limits<float>::max());
    bool isSeen = false;
    for (const CMwNodLink<CHmsCamera>& camera : m_LayerSet->Cameras) {
        if (!camera || !camera->IsActive || camera->Zone != &zone) continue;
        isSeen = true;
        const SHmsCameraLodInfo eye = camera->GetLodInfo();
        for (size_t i = 0; i < spheres.size(); ++i) {
            const auto [x, y, z, radius] = spheres[i];
            // Measures to the surface of the sphere, and gives 0 if the eye is inside.
            const float gap = std::max(0.f, Length(GmVec3{ x, y, z } - eye.Position) - radius);
            // The nearest camera decides. A centre 12 away with radius 2 leaves a gap of 10, and a
            // half slope and a coarseness of 0.5 each turn that into 2.5.
            distances[i] = std::min(distances[i], eye.HalfSlope * s_LodCoarseness * gap);
        }
    }
    return isSeen;
}

// Returns null if the engines do not exist yet, if there is no vision engine, or if `index` is
// past the last viewport.
CHmsViewport* GetVisionViewport(u32 index)
{
    const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
    const CVisionEngine* const engine = engines ? static_cast<CVisionEngine*>(engines->GetEngine(0x0C)) : nullptr;
    return engine && index < engine->Viewports.size() ? engine->Viewports[index].Get() : nullptr;
}
