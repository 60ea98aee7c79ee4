#pragma once

#include "core/buffer.h"
#include "core/nod.h"

// How the game is shown, and how much it draws. Some default values depend on the graphics adapter; the user may choose
// a preset, or each value.
class CSystemConfigDisplay : public CMwNod {
    MW_CLASS(CSystemConfigDisplay, CMwNod)

    CSystemConfigDisplay();
    void OnArchiveRead() override;

    void ResetNormal();
    void InitSafe(u32 width, u32 height); // sets this resolution, and values that work on every machine
    // Takes the largest mode of the desktop's shape that is not too slow, or else the smallest one. If no mode has this
    // shape, takes 640 x 480.
    void ChooseResolution();
    void AutoPreset();
    void SetPreset(u32 level);
    u32 GetThreadCount() const;

    u32 Width = 0, Height = 0;
    u32 ColorDepth = 0;
    u32 Antialiasing = 0, DeferredAA = 0;
    u32 RefreshRate = 0; // 0: the default one
    u32 DisplaySync = 0, DisplayMode = 0, TripleBuffer = 0;
    bool StereoscopyByDefault = false, StereoscopyAdvanced = true;

    u32 AutoScale = 1;      // how the preset is computed: 0 for speed, 1 normal, 2 for looks
    bool Customize = false; // true: the user has chosen `Preset`; false: AutoPreset chooses it
    u32 Preset = 0;
    u32 TexturesQuality = 0, ShaderQuality = 0, FilterAnisoQ = 5, Shadows = 3;
    u32 PresetAnisoQ = 5; // the value that the preset proposes for FilterAnisoQ
    u32 LightMapSizeMax = 0, LightMapQuality = 1;
    bool LightMapQualityUltra = false, LightMapLightIndex = false;
    bool TextureDecals_3D = true, TextureDecals_2D = true;
    u32 WaterReflect = 0;
    bool WaterGeomArvenna = false;
    u32 VehicleReflect = 0, VehicleReflectMaxCount = 1;
    bool PostFxEnable = false;
    u32 FxBloomHdr = 0, FxMotionBlur = 0;
    float FxMotionBlurIntens = 0.25f;
    u32 ZClip = 0, ZClipAuto = 1, ZClipNbBlock = 10;
    float GeomLodScaleZ = 1;
    u32 LightFromMap = 2;

    u32 VertexProcess = 0, GpuSync = 0, GpuSyncTimeOut = 10000, MaxFps = 150;
    float AgpUseFactor = 0; // the part of GraphicsAdapter.SharedMemoryMB that counts as video memory, from 0 to 1
    bool EmulateCursorGDI = false, OptimizePartDyna = false, IgnoreDriverCrashes = true;
    bool DisableZBufferRange = false, DisableWindowedAntiAlias = false, DisableHdrCubeRenderMipMap = false;
    bool EnableFullscreenGDI = false, EnableCheckLags = true, EnableRenderReadBack = false, EnableD3D9Ex = true;
    bool MultiThreadEnable = true;
    u32 MultiThreadCountMax = 4;
    u32 FixupsVersion = 0; // which version of ApplyAdapterFixups has corrected the saved settings; 0: none

private:
    float GetUsableVideoMemoryMB() const;
    void ApplyPreset(u32 level);
    void ApplyWeakGpuOverrides();
    void ApplyAdapterFixups();
};
