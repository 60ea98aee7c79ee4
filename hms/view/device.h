#pragma once

#include "hms/view/view_rect.h"

// How a renderer is asked to draw. The renderer may replace a setting by one that its device can do.
struct SHmsDeviceSettings {
    enum EDeviceKind : u32 { PC0, PC1, PC2, PC3 };
    enum class EQuality : u32 { VeryLow, Low, Medium, High, VeryHigh };
    enum class EDeferredAA : u32 { None, Fxaa, SuperSample2x2, SuperSample3x3 };
    enum class EFiltering : u32 { Point, Bilinear, Trilinear, Anisotropic, ForceAniso };
    enum class ETextureRender : u32 { None, CameraFx, All };
    enum class EShadows : u32 { Disable, Fake, Mask, Depth, Pssm, PssmAO };
    enum class ETnL : u32 { Hardware, Software };
    enum EOffer : u32 {}; // one of the choices that the device offers, for example a refresh rate

    EDeviceKind DeviceKind = PC3, BitmapQuality = PC3;
    u32 iSubDevice = 0;
    EQuality PC3_Quality = EQuality::High;
    ETnL SelectTnL = ETnL::Hardware;
    bool IsPureDevice = false, EmulateCursor = false, EnableTessellation = false;

    EOffer MultiSampleType = {};
    EDeferredAA DeferredAA = EDeferredAA::None;
    EFiltering MaxFiltering = EFiltering::Trilinear;
    u32 AnisotropicLevel = 1;
    float MinMipMapLodBias = 0, GlobalMipMapLodBias = 0, MipScaleZ = 1;
    ETextureRender TextureRender = ETextureRender::All;
    EShadows RenderShadows = EShadows::Disable;
    bool ShadowCastBack = false, Alpha01BlendEdges = false;
    u32 Alpha01ClipRef = 128;

    u32 DisplaySyncIntervalCount = 1;
    bool EnableTripleBuffer = false;
    EOffer FullScreenModeIndex = {}, FullScreenRefreshRate = {};
    float FullScreenBrightness = 0, FullScreenContrast = 0, FullScreenGamma = 1;
};
// clang-format off
template <> inline constexpr SMwEnum EnumOf<SHmsDeviceSettings::EDeviceKind> = { "", { "PC0", "PC1", "PC2", "PC3" } };
template <> inline constexpr SMwEnum EnumOf<SHmsDeviceSettings::EQuality> =
    { "", { "VeryLow", "Low", "Medium", "High", "VeryHigh" } };
template <> inline constexpr SMwEnum EnumOf<SHmsDeviceSettings::EDeferredAA> =
    { "", { "None", "FXAA", "SS 2x2", "SS 3x3" } };
template <> inline constexpr SMwEnum EnumOf<SHmsDeviceSettings::EFiltering> =
    { "", { "Point", "Bilinear", "Trilinear", "Anisotropic", "ForceAniso" } };
template <> inline constexpr SMwEnum EnumOf<SHmsDeviceSettings::ETextureRender> = { "", { "None", "CameraFx", "All" } };
template <> inline constexpr SMwEnum EnumOf<SHmsDeviceSettings::EShadows> =
    { "", { "Disable", "Fake", "Mask", "Depth", "Pssm", "PssmAO" } };
template <> inline constexpr SMwEnum EnumOf<SHmsDeviceSettings::ETnL> = { "", { "Hardware", "Software" } };
// clang-format on

// What a renderer tells of its device and of the window around it.
struct SHmsDeviceState {
    enum ECap : u32 {
        kDrawsFloats = 0x4,
        kDrawsSeveralBitmaps = 0x8, // can draw into several bitmaps at once
        kBlendsFloats = 0x200,
        kBlendsFloats32 = 0x400,
        kHdrScene = 0x40000,
        kKnowsMotion = 0x80000,
    };

    bool IsLost = false;
    bool IsTemporarilyUnavailable = false;
    bool IsResetPending = false;
    bool IsFullScreen = false;
    SHmsNat2 FullScreenSize, WindowSize;
    bool DisableZBufferRange = false; // renderers copy this from the display settings in use
    bool IsAdapterMeasured = false;   // MeasureDevice has measured the adapter in this run of the program
    u32 TimeTickToPresent = 0, TimeQueryIssueToFinish = 0;
    u32 EffectLevel = 0; // how capable the device is; some effects need a certain level
    u32 Caps = 0;
    bool IsOriginTop = false; // the first row of a texture that the device has drawn is its top
    SHmsPixelRect Window;     // the window's place on the desktop
    SHmsNat2 DesktopSize;
    // Where a device that watches the player sees the head: its x, then its y. If CSceneFxHeadTrack is in the mode
    // Distance, the second value tells the distance instead.
    GmVec2 HeadTrack;
};
