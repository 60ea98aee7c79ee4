/*
 * Holds the display settings, works out defaults that suit the graphics adapter, and converts
 * settings between the archive format and the members. The member table gives each setting its
 * name and choices, while the chunk table maps stored data to the members, with converters for old
 * layouts. ResetNormal picks a resolution, sets plain defaults, lets AutoPreset rate the machine
 * and then applies adapter fixups. AutoPreset and SetPreset both go through ApplyPreset, which
 * ends with the overrides for weak hardware. Nearly all these decisions read the shared
 * GraphicsAdapter, so it must be filled before an object is constructed or reset.
 */
#include "system/config/config_display.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "core/members/member_tags.h"
#include "system/config/chunk_kinds.h"
#include "system/machine/graphics_adapter.h"
#include "system/machine/graphics_benchmark.h"
#include "system/machine/system_info.h"

#include <algorithm>
#include <cmath>

namespace {

// PCI vendor numbers, compared with GraphicsAdapter.VendorId.
constexpr u32 kNvidia = 0x10DE, kAmd = 0x1002, kIntel = 0x8086;

// Settings of the display that older programs stored in another form.
struct SOldScreen {
    bool Syncs = false, IsFull = false;
    // Apply leaves this out because only chunk 0x000 stores it next to the screen fields. That
    // chunk converts it itself.
    u32 Filter = 0;

    // Turns two flags into positions in the current choice lists. Syncs gives 0 (None) or 1 (1
    // Interval). IsFull is inverted because full screen is choice 0 and windowed is choice 1.
    void Apply(CSystemConfigDisplay& display) const
    {
        display.DisplaySync = Syncs;
        display.DisplayMode = !IsFull;
    }
};

// Old levels 3 and 4 become 1 and 2. Every other number, including ones out of range, falls back
// to 0, the fastest level.
u32 OldShaderLevel(u32 level) { return level == 3 || level == 4 ? level - 2 : 0; }
// Folds the old numbers 1 to 7 into the four current levels by integer division: 1 gives 1, 2 and
// 3 give 2, 4 and 5 give 3, 6 and 7 give 4. Zero and numbers above 7 give 0, no synchronisation.
u32 OldGpuSync(u32 sync) { return sync >= 1 && sync <= 7 ? sync / 2 + 1 : 0; }

// Chunks 0x007, 0x00C and 0x00D share this layout, so a change here alters how all three are read.
void ReadOldQuality(CSystemConfigDisplay& display, CClassicArchive& archive)
{
    u32 shader = 0, filter = 0, anisotropy = 0;
    // The order of the arguments is the stored layout. The bare u32() takes up a stored number
    // that no member uses, so that the anisotropy after it is read from the right place.
    DoFields(archive, display.TexturesQuality, shader, filter, display.Shadows, u32(), anisotropy);
    display.ShaderQuality = OldShaderLevel(shader);
    // The old format kept the filter and its anisotropy apart, and the current list joins them.
    // Filter 0 or 1 becomes 0 (Bilinear) and 2 becomes 1 (Trilinear). From 3 on the anisotropy
    // counts from entry 2, so filter 3 with anisotropy 1 becomes 3, which is 4x.
    display.FilterAnisoQ = filter >= 3 ? anisotropy + 2 : filter == 2;
}

// Reads quality settings that older programs stored. Returns the shader level as it was stored, because each kind of
// chunk numbers the levels in its own way.
u32 ReadOldPreset(CSystemConfigDisplay& display, CClassicArchive& archive)
{
    u32 shader = 0;
    // All fields but the shader level go straight into the members, since their numbers already
    // have the current meaning.
    DoFields(archive, display.AutoScale, display.Customize, display.Preset, display.TexturesQuality, shader,
             display.Shadows, display.FilterAnisoQ);
    return shader;
}

} // namespace

// The member holds the position of a text in the list, counted from 0, and files store that
// number. Inserting or reordering texts would therefore change the meaning of saved settings and
// of the numbers that the presets below assign.
#define CHOICE(name, ...) ROW(name, EMwParam::Enum, .Offset = offsetof(Self, name), .Values = { __VA_ARGS__ })

// Preset has a row of its own instead of CHOICE because it needs a setter: setting it through the
// table runs SetPreset, which changes the dependent settings too. In the chunks, the sequence of
// fields is the file format, and unnamed values such as u32() or bool() hold the place of data
// without a member. Chunks that convert through local variables work only for reading, because the
// locals are never filled from the members.
MW_CLASS_TABLE(CSystemConfigDisplay) = {
    .ClassId = 0x0B013000,
    .Factory = MwNew<CSystemConfigDisplay>,
    .Members = {
        CHOICE(DisplayMode, "|DisplayMode|FullScreen", "|DisplayMode|Windowed", "|DisplayMode|WindowedFull"),
        FIELD(StereoscopyByDefault),
        FIELD(StereoscopyAdvanced),
        FIELD(RefreshRate),
        CHOICE(DisplaySync, "|DisplaySync|None", "|DisplaySync|1 Interval", "|DisplaySync|2 Intervals",
            "|DisplaySync|3 Intervals"),
        CHOICE(TripleBuffer, "|TripleBuffering|Off", "|TripleBuffering|On"),
        CHOICE(AutoScale, "|GfxAuto|Faster", "|GfxAuto|Normal", "|GfxAuto|Nicer"),
        FIELD(Customize),
        ROW(Preset, EMwParam::Enum, .Offset = offsetof(Self, Preset), .Tags = kStartsGroup,
            .Values = { "|DisplayPreset|None", "|DisplayPreset|Very Fast", "|DisplayPreset|Fast",
                "|DisplayPreset|Nice", "|DisplayPreset|Very Nice" },
            .Set = { SetterOf<&Self::SetPreset>(&Self::SetPreset).Run, EMwParam::Enum }),
        CHOICE(Antialiasing, "|Antialiasing|None", "|Antialiasing| 2 samples", "|Antialiasing| 4 samples",
            "|Antialiasing| 6 samples", "|Antialiasing| 8 samples", "|Antialiasing|16 samples"),
        CHOICE(DeferredAA, "|DeferredAntialiasing|None", "|DeferredAntialiasing| FXAA"),
        CHOICE(ShaderQuality, "|ShaderQuality|Very Fast", "|ShaderQuality|Fast", "|ShaderQuality|Nice",
            "|ShaderQuality|Very Nice"),
        CHOICE(TexturesQuality, "|TexturesQuality|Very Low", "|TexturesQuality|Low", "|TexturesQuality|Medium",
            "|TexturesQuality|High"),
        CHOICE(FilterAnisoQ, "|MaxFiltering|Bilinear", "|MaxFiltering|Trilinear", "|MaxFiltering|Anisotropic  2x",
            "|MaxFiltering|Anisotropic  4x", "|MaxFiltering|Anisotropic  8x", "|MaxFiltering|Anisotropic 16x",
            "|MaxFiltering|Aniso 16x everywhere"),
        CHOICE(ZClip, "|ZClip|Disable", "|ZClip|Auto", "|ZClip|Fixed"),
        CHOICE(ZClipAuto, "|ZClipAuto|Near", "|ZClipAuto|Medium", "|ZClipAuto|Far"),
        FIELD(ZClipNbBlock),
        FIELD(GeomLodScaleZ),
        CHOICE(WaterReflect, "|WaterReflect|Low", "|WaterReflect|Medium", "|WaterReflect|High"),
        FIELD(WaterGeomArvenna),
        CHOICE(VehicleReflect, "|VehicleReflect|Low", "|VehicleReflect|HighInReplay", "|VehicleReflect|High"),
        FIELD(VehicleReflectMaxCount),
        FIELD(TextureDecals_3D),
        FIELD(TextureDecals_2D),
        FIELD(PostFxEnable),
        CHOICE(FxBloomHdr, "|FxBloomHdr|None", "|FxBloomHdr|Medium", "|FxBloomHdr|High"),
        CHOICE(FxMotionBlur, "|FxMotionBlur|Off", "|FxMotionBlur|On"),
        FIELD(FxMotionBlurIntens, .Max = 1),
        CHOICE(LightMapSizeMax, "|LightMapSizeMax|Auto", "|LightMapSizeMax|1k^2"),
        CHOICE(LightMapQuality, "|LightMapQuality|None", "|LightMapQuality|Very Fast", "|LightMapQuality|Fast",
            "|LightMapQuality|Default", "|LightMapQuality|High"),
        FIELD(LightMapQualityUltra),
        FIELD(LightMapLightIndex),
        ROW(Shadows, EMwParam::Enum, .Offset = offsetof(Self, Shadows), .Tags = kStartsGroup,
            .Values = { "|Shadows|None", "|Shadows|Minimum", "|Shadows|Medium", "|Shadows|High",
                "|Shadows|Very High" }),
        CHOICE(GpuSync, "|GpuSync|None", "|GpuSync|3 Frames", "|GpuSync|2 Frames", "|GpuSync|1 Frame",
            "|GpuSync|Immediate"),
        FIELD(GpuSyncTimeOut),
        FIELD(MaxFps),
        CHOICE(VertexProcess, "|VertexProcess|Hardware", "|VertexProcess|SoftwareVertexShader",
            "|VertexProcess|Software"),
        FIELD(EmulateCursorGDI),
        FIELD(OptimizePartDyna),
        FIELD(IgnoreDriverCrashes),
        FIELD(DisableZBufferRange),
        FIELD(DisableWindowedAntiAlias),
        FIELD(DisableHdrCubeRenderMipMap),
        FIELD(EnableFullscreenGDI),
        CHOICE(LightFromMap, "|LightFromMap|None", "|LightFromMap|My Vehicle", "|LightFromMap|All Vehicles"),
        FIELD(EnableCheckLags),
        FIELD(EnableRenderReadBack),
        FIELD(AgpUseFactor, .Max = 1),
        FIELD(EnableD3D9Ex),
        FIELD(MultiThreadEnable),
        FIELD(MultiThreadCountMax),
    },
    .Chunks = {
        {0x000, kLegacy, [](Self& display, CClassicArchive& archive) {
            // These locals take numbers in the old scale. They start at 0, which all the
            // conversions below map to the lowest choice.
            u32 shader = 0, sync = 0;
            SOldScreen screen;
            DoFields(archive, display.Width, display.Height, display.ColorDepth, display.TexturesQuality, u32(), shader,
                     display.Antialiasing, display.RefreshRate, screen.Syncs, screen.IsFull, screen.Filter,
                         display.Shadows,
                     u32(), bool(), sync, display.EmulateCursorGDI, display.VertexProcess, display.OptimizePartDyna);
            screen.Apply(display);
            // Only trilinear filtering survives from this layout: 2 becomes 1, and any other
            // number becomes 0, bilinear.
            display.FilterAnisoQ = screen.Filter == 2;
            display.ShaderQuality = OldShaderLevel(shader);
            display.GpuSync = OldGpuSync(sync);
        }},
        {0x001, kLegacy, [](Self& display, CClassicArchive& archive) {
            SOldScreen screen;
            DoFields(archive, display.Width, display.Height, display.ColorDepth, u32(), display.Antialiasing,
                     display.RefreshRate, screen.Syncs, screen.IsFull);
            screen.Apply(display);
        }},
        {0x002, kLegacy, [](Self& display, CClassicArchive& archive) {
            u32 shader = 0, filter = 0;
            DoFields(archive, display.TexturesQuality, shader, filter, display.Shadows, u32());
            display.FilterAnisoQ = filter == 2;
            display.ShaderQuality = OldShaderLevel(shader);
        }},
        {0x003, kLegacy, [](Self& display, CClassicArchive& archive) {
            u32 sync = 0;
            DoFields(archive, bool(), sync, display.EmulateCursorGDI, display.VertexProcess, display.OptimizePartDyna,
                     display.IgnoreDriverCrashes);
            display.GpuSync = OldGpuSync(sync);
        }},
        {0x004, kCurrent, STORES(bool())},
        {0x005, kCurrent, STORES(it.EnableFullscreenGDI)},
        {0x006, kLegacy, STORES(u32())},
        {0x007, kLegacy, [](Self& display, CClassicArchive& archive) { ReadOldQuality(display, archive); }},
        {0x008, kCurrent, STORES(it.ZClip, it.ZClipAuto, it.ZClipNbBlock)},
        {0x009, kCurrent, STORES(it.WaterReflect, u32(), it.PostFxEnable, bool())},
        {0x00A, kLegacy, STORES(bool(), bool())},
        {0x00B, kCurrent, STORES(it.DisableZBufferRange, it.AgpUseFactor)},
        {0x00C, kLegacy, [](Self& display, CClassicArchive& archive) {
            DoFields(archive, display.Customize, display.Preset);
            // What follows the two fields has the same layout as chunk 0x007.
            ReadOldQuality(display, archive);
        }},
        {0x00D, kLegacy, [](Self& display, CClassicArchive& archive) {
            DoFields(archive, display.AutoScale, display.Customize, display.Preset);
            ReadOldQuality(display, archive);
        }},
        {0x00E, kLegacy, STORES(bool())},
        {0x00F, kCurrent, STORES(bool())},
        {0x010, kCurrent, STORES(it.GeomLodScaleZ)},
        {0x011, kLegacy, STORES(bool())},
        {0x012, kLegacy, STORES(bool())},
        {0x013, kLegacy, STORES(u32())},
        {0x014, kLegacy, STORES(bool())},
        {0x015, kCurrent, STORES(it.DisableWindowedAntiAlias)},
        {0x016, kCurrent, STORES(it.EnableCheckLags)},
        {0x017, kCurrent, STORES(it.EnableRenderReadBack)},
        {0x018, kCurrent, STORES(u32(8))},
        {0x019, kCurrent, STORES(u32())},
        {0x01A, kLegacy, STORES(bool())},
        {0x01B, kCurrent, STORES(it.LightFromMap)},
        {0x01C, kCurrent, STORES(it.MultiThreadEnable, it.MultiThreadCountMax)},
        {0x01D, kLegacy, STORES(u32())},
        {0x01E, kLegacy, STORES(bool())},
        {0x01F, kLegacy, STORES(it.StereoscopyByDefault)},
        {0x020, kCurrent, STORES(it.StereoscopyByDefault, it.StereoscopyAdvanced)},
        {0x021, kCurrent, STORES(it.WaterGeomArvenna)},
        {0x022, kLegacy, [](Self& display, CClassicArchive& archive) {
            // This chunk still counts shader levels in the oldest way, so a stored 3 becomes 1 and
            // a stored 4 becomes 2.
            display.ShaderQuality = OldShaderLevel(ReadOldPreset(display, archive));
        }},
        {0x023, kLegacy, STORES(u32(), bool())},
        {0x024, kLegacy, STORES(u32(), bool(), it.LightMapLightIndex)},
        {0x025, kCurrent, STORES(it.DeferredAA, it.FxBloomHdr)},
        {0x026, kCurrent, STORES(bool(), it.GpuSync, it.EmulateCursorGDI, it.VertexProcess, it.OptimizePartDyna,
            it.IgnoreDriverCrashes)},
        {0x027, kLegacy, STORES(it.LightMapQuality)},
        {0x028, kLegacy, [](Self& display, CClassicArchive& archive) {
            const u32 shader = ReadOldPreset(display, archive);
            // The same fields as in chunk 0x022, but with another count of shader levels: 4, 5 and
            // 6 become 1, 2 and 3, and anything else becomes 0. A stored 4 therefore means 1 here
            // and 2 in chunk 0x022, so the two conversions can't be merged.
            display.ShaderQuality = shader >= 4 && shader <= 6 ? shader - 3 : 0;
        }},
        {0x029, kLegacy, [](Self& display, CClassicArchive& archive) {
            bool isFull = false;
            DoFields(archive, display.Width, display.Height, display.ColorDepth, u32(), display.Antialiasing,
                     display.RefreshRate, display.DisplaySync, isFull);
            // The flag says full screen, whereas choice 0 of DisplayMode is full screen, hence the
            // inversion. Chunk 0x034 stores DisplayMode itself and needs none.
            display.DisplayMode = !isFull;
        }},
        {0x02A, kCurrent, STORES(it.AutoScale, it.Customize, it.Preset, it.TexturesQuality, it.ShaderQuality,
            it.Shadows, it.FilterAnisoQ)},
        {0x02B, kLegacy},
        {0x02C, kCurrent, STORES(it.VehicleReflect)},
        {0x02D, kCurrent, STORES(it.FxMotionBlur)},
        {0x02E, kCurrent, STORES(it.EnableD3D9Ex)},
        {0x02F, kCurrent, STORES(it.MaxFps)},
        {0x030, kCurrent, STORES(it.LightMapSizeMax, it.LightMapQuality, it.LightMapQualityUltra,
            it.LightMapLightIndex)},
        {0x031, kCurrent, STORES(it.TextureDecals_3D, it.TextureDecals_2D)},
        {0x032, kCurrent, [](Self& display, CClassicArchive& archive) {
            // Writing marks the settings as having had the fixups, so that ApplyAdapterFixups
            // leaves them alone after the next read and a later choice of the user survives. A new
            // fixup needs a higher number both here and in its condition there.
            if (archive.IsWriting) display.FixupsVersion = 2;
            archive.DoNat32(&display.FixupsVersion);
        }},
        {0x033, kCurrent, STORES(it.DisableHdrCubeRenderMipMap)},
        {0x034, kLegacy, STORES(it.Width, it.Height, it.ColorDepth, u32(), it.Antialiasing, it.RefreshRate,
            it.DisplaySync, it.DisplayMode)},
        {0x035, kCurrent, STORES(it.FxMotionBlurIntens)},
        {0x036, kCurrent, [](Self& display, CClassicArchive& archive) {
            u32 version = 0;
            // The members are touched only if the version check succeeds. Otherwise they keep the
            // values they had.
            if (CheckChunkVersion(archive, &version)) DoFields(archive, display.Width, display.Height,
                display.ColorDepth, u32(), display.Antialiasing, display.RefreshRate, display.DisplaySync,
                display.DisplayMode, display.TripleBuffer);
        }},
    },
};

// The fixups run here as well as after reading, so an object that is never read from an archive
// also suits the adapter.
CSystemConfigDisplay::CSystemConfigDisplay() { ApplyAdapterFixups(); }

// Takes the size from the caller and fixed values for the rest, without looking at the adapter's
// modes or speeds.
void CSystemConfigDisplay::InitSafe(u32 width, u32 height)
{
    Width = width;
    Height = height;
    ColorDepth = Antialiasing = DeferredAA = RefreshRate = DisplaySync = DisplayMode = TripleBuffer = 0;
    StereoscopyByDefault = false;
    // Customize together with Preset 0 keeps the automatic choices away: AutoPreset returns at
    // once, and ApplyWeakGpuOverrides changes nothing.
    StereoscopyAdvanced = Customize = true;
    Preset = TexturesQuality = ShaderQuality = FilterAnisoQ = PresetAnisoQ = Shadows = 0;
    LightMapSizeMax = LightMapQuality = 1;
    LightMapQualityUltra = LightMapLightIndex = TextureDecals_3D = TextureDecals_2D = false;
    WaterReflect = FxBloomHdr = FxMotionBlur = ZClip = LightFromMap = 0;
    WaterGeomArvenna = PostFxEnable = false;
    GeomLodScaleZ = 1;
    AgpUseFactor = 0;
    // Choice 2 is vertex processing in software, and GpuSync 4 below is the immediate
    // synchronisation.
    VertexProcess = 2;
    GpuSync = 4;
    GpuSyncTimeOut = 50000;
    EmulateCursorGDI = IgnoreDriverCrashes = DisableZBufferRange = DisableWindowedAntiAlias = true;
    OptimizePartDyna = EnableFullscreenGDI = EnableCheckLags = EnableRenderReadBack = MultiThreadEnable = false;
    MultiThreadCountMax = 1;
}

void CSystemConfigDisplay::ResetNormal()
{
    // Relies only on GraphicsAdapter, not on the members set below.
    ChooseResolution();
    ColorDepth = Antialiasing = DeferredAA = RefreshRate = DisplaySync = DisplayMode = TripleBuffer = 0;
    StereoscopyByDefault = false;
    StereoscopyAdvanced = true;
    LightMapSizeMax = 0;
    LightMapQuality = 1;
    LightMapQualityUltra = LightMapLightIndex = false;
    TextureDecals_3D = TextureDecals_2D = PostFxEnable = true;
    WaterReflect = FxMotionBlur = ZClip = VertexProcess = 0;
    WaterGeomArvenna = false;
    FxMotionBlurIntens = 0.25f;
    ZClipAuto = 1;
    ZClipNbBlock = 10;
    GeomLodScaleZ = 1;
    // Must be set before AutoPreset, which measures memory through GetUsableVideoMemoryMB. With 0,
    // only the adapter's own memory counts.
    AgpUseFactor = 0;
    GpuSync = 3;
    GpuSyncTimeOut = 10000;
    EmulateCursorGDI = OptimizePartDyna = IgnoreDriverCrashes = DisableWindowedAntiAlias = false;
    EnableFullscreenGDI = EnableRenderReadBack = false;
    // A driver version has four parts of 16 bits with the most important on top, so that a plain
    // integer comparison orders versions correctly. This one is 6.14.10.6693, and 6.14.10.6692
    // compares as older.
    constexpr u64 kSoundDriver = 6ull << 48 | 14ull << 32 | 10ull << 16 | 6693;
    // For this vendor the range is disabled at shader level 2 with any driver, and above level 2
    // only with a driver older than the limit. Below level 2 it stays enabled.
    DisableZBufferRange = GraphicsAdapter.VendorId == kNvidia &&
                          (GraphicsAdapter.ShaderLevel == 2 ||
                           (GraphicsAdapter.ShaderLevel > 2 && GraphicsAdapter.DriverVersion < kSoundDriver));
    LightFromMap = 2;
    EnableCheckLags = MultiThreadEnable = true;
    MultiThreadCountMax = 4;
    // Comes after the plain defaults because it replaces several of them, such as PostFxEnable,
    // ZClip and GeomLodScaleZ. If Customize is set it does nothing, and the defaults above stand.
    AutoPreset();
    // Presets write their filtering level to PresetAnisoQ only, so it has to be copied to take
    // effect here. SetPreset makes no such copy and leaves FilterAnisoQ as it is.
    FilterAnisoQ = PresetAnisoQ;
    // Going back to 0 makes both fixups apply again, even if the settings came from a file that
    // was already marked with 2.
    FixupsVersion = 0;
    ApplyAdapterFixups();
}

// Picks the largest mode with about the desktop's shape that the adapter can be expected to fill
// quickly enough.
void CSystemConfigDisplay::ChooseResolution()
{
    using SMode = SGraphicsAdapter::SMode;
    const auto areaOf = [](const SMode& mode) { return float(mode.Width) * float(mode.Height); };
    const auto ratioOf = [](const SMode& mode) { return float(mode.Width) / float(mode.Height); };
    const SMode desktop = { GraphicsAdapter.DesktopWidth, GraphicsAdapter.DesktopHeight };
    std::vector<SMode> modes;
    // Without a known desktop height there is no ratio to compare with, and the division would be
    // by zero. The list then stays empty and 640 x 480 is chosen.
    if (desktop.Height != 0)
        for (const SMode& mode : GraphicsAdapter.Modes)
            if (RealsAreNearlyEqual(ratioOf(mode), ratioOf(desktop), 0.02f)) modes.push_back(mode);
    // Sorting by number of pixels puts near duplicates next to each other for the loop below and
    // lets the search at the end start from the largest. Modes of equal size keep the adapter's
    // order.
    std::ranges::stable_sort(modes, {}, areaOf);
    // Drops one of two modes that have nearly the same number of pixels: the one whose shape differs more from the
    // desktop's.
    for (size_t i = 1; i < modes.size();) {
        // The index moves on only when nothing is dropped. After a removal the survivor is
        // compared with its new neighbour, so a run of several similar modes shrinks to one.
        if (!RealsAreNearlyEqual(areaOf(modes[i - 1]), areaOf(modes[i]), 0.01f)) {
            ++i;
            continue;
        }
        const auto distance = [&](size_t at) { return std::abs(ratioOf(modes[at]) - ratioOf(desktop)); };
        // If both shapes are equally far from the desktop's, the earlier mode goes.
        modes.erase(modes.begin() + s64(distance(i - 1) < distance(i) ? i : i - 1));
    }
    const auto canFill = [&](const SMode& mode) {
        constexpr float kIntelLimit = 1468800;
        // The speed limit counts only if speeds have been measured. For 1280 x 1024, 1310720 * 0.8
        // / 786432 is about 1.33, so Speeds[2] must be above that. The second condition caps one
        // vendor's adapters whatever their speed: 1440 x 900 (1296000 pixels) passes, 1680 x 1050
        // (1764000) does not.
        return (!GraphicsAdapter.HasSpeeds || areaOf(mode) * 0.8f / 786432 < GraphicsAdapter.Speeds[2]) &&
               (GraphicsAdapter.VendorId != kIntel || areaOf(mode) < kIntelLimit);
    };
    const auto largest = std::find_if(modes.rbegin(), modes.rend(), canFill);
    // The empty list is tested first, because neither front nor the iterator may be used then. If
    // no mode passes the limits, the smallest one is taken.
    const SMode chosen = modes.empty() ? SMode{ 640, 480 } : largest == modes.rend() ? modes.front() : *largest;
    Width = chosen.Width;
    Height = chosen.Height;
}

float CSystemConfigDisplay::GetUsableVideoMemoryMB() const
{
    // AgpUseFactor is the share of the shared memory that counts, from 0 to 1. With 0.5, 256 MB
    // shared and 128 MB of its own, the result is 256.
    return AgpUseFactor * float(GraphicsAdapter.SharedMemoryMB) + float(GraphicsAdapter.VideoMemoryMB);
}

void CSystemConfigDisplay::AutoPreset()
{
    // Settings that the user has adjusted by hand are not replaced by automatic ones.
    if (Customize) return;
    const float memory = GraphicsAdapter.HasDxt ? GetUsableVideoMemoryMB() : GetUsableVideoMemoryMB() / 3;
    TexturesQuality = memory > 200 ? 3 : memory > 100 ? 2 : memory > 50 ? 1 : 0;
    WaterGeomArvenna = false;
    // Speeds are loaded only if there are none yet. If loading fails too, the shader level alone
    // decides, and the choice stays within the two fastest presets.
    if (!GraphicsAdapter.HasSpeeds && !LoadGfxDevicePerfs()) {
        ZClip = 0;
        Preset = GraphicsAdapter.ShaderLevel > 3 ? 2 : 1;
    } else {
        // The user's wish for faster or nicer graphics halves or doubles the measured speeds
        // before they are rated, which shifts the preset without a second set of limits.
        const float scale = AutoScale == 0 ? 0.5f : AutoScale == 2 ? 2.f : 1.f;
        const float vertices = scale * GraphicsAdapter.Speeds[0], pixels = scale * GraphicsAdapter.Speeds[1];
        // The weaker of the two speeds decides. With vertices 50 and pixels 30, the normal scale
        // gives preset 3. Faster makes them 25 and 15, which gives 2, and Nicer makes them 100 and
        // 60, which gives 4.
        Preset = pixels < 10 || vertices < 16   ? 1
                 : pixels < 20 || vertices < 32 ? 2
                 : pixels < 40 || vertices < 64 ? 3
                                                : 4;
        ApplyWeakGpuOverrides();
    }
    ApplyPreset(Preset);
}

// Level 0 means no preset and leaves the settings to the user, apart from the overrides at the
// end.
void CSystemConfigDisplay::ApplyPreset(u32 level)
{
    if (level != 0) {
        // Post effects need both a level of at least 2 and more than 196 MB, so a high preset can
        // still end up without them.
        PostFxEnable = level >= 2 && GetUsableVideoMemoryMB() > 196;
        WaterGeomArvenna = false;
        VehicleReflectMaxCount = 1;
        FxBloomHdr = level >= 2;
        TextureDecals_3D = level >= 2;
        TextureDecals_2D = level >= 3;
        FxMotionBlur = level >= 4;
        LightFromMap = level >= 2 ? 2 : 1;
    }
    if (level >= 1 && level <= 4) {
        constexpr struct {
            u32 Shader, Shadows;
            float LodScale;
            u32 ZClip, AnisoQ, Water, Vehicle;
        } kPresets[] = {
            { 0, 3, 4, 1, 3, 0, 0 }, { 1, 3, 2, 1, 4, 0, 0 }, { 2, 3, 1, 0, 5, 0, 1 }, { 3, 4, 1, 0, 5, 1, 2 }
        };
        // Level 1 uses row 0. The range check above keeps the index within the four rows.
        const auto& preset = kPresets[level - 1];
        ShaderQuality = preset.Shader;
        Shadows = preset.Shadows;
        TexturesQuality = 3;
        GeomLodScaleZ = preset.LodScale;
        ZClip = preset.ZClip;
        // Levels 1 and 2 have automatic clipping, at Near and Medium. Levels 3 and 4 turn ZClip
        // off, so the distance doesn't matter and keeps its value.
        if (level <= 2) ZClipAuto = level - 1;
        PresetAnisoQ = preset.AnisoQ;
        WaterReflect = preset.Water;
        VehicleReflect = preset.Vehicle;
    }
    // Has to come last, because it lowers values that the level has just set.
    ApplyWeakGpuOverrides();
}

void CSystemConfigDisplay::SetPreset(u32 level)
{
    // Stored before ApplyPreset runs, because ApplyWeakGpuOverrides looks at the member and not at
    // the level passed on.
    Preset = level;
    ApplyPreset(level);
    // These three checks follow ApplyPreset because they trim its results. Bloom and motion blur
    // go off with the post effects: level 4 with 128 MB first turns motion blur on and loses it
    // here.
    if (!PostFxEnable) FxBloomHdr = FxMotionBlur = 0;
    TextureDecals_2D = TextureDecals_2D && ShaderQuality >= 2;
    // Decals in 3D ask for more memory than the post effects do and for a texture format that the
    // adapter may lack. The check can only turn them off.
    TextureDecals_3D = TextureDecals_3D && GraphicsAdapter.HasHalfFloatVertexTextures && GetUsableVideoMemoryMB() > 300;
}

void CSystemConfigDisplay::ApplyWeakGpuOverrides()
{
    // Shifting out the last hexadecimal digit matches a family of sixteen devices, 0x240 to 0x24F.
    // Customize without a preset means that every value is the user's own, so nothing is forced.
    if (GraphicsAdapter.VendorId != kNvidia || GraphicsAdapter.DeviceId >> 4 != 0x24 || (Customize && Preset == 0))
        return;
    GpuSync = 3;
    // With a preset that the user has customised, only the synchronisation above is forced. The
    // quality settings stay as chosen.
    if (Customize) return;
    TexturesQuality = PresetAnisoQ = 3;
    GeomLodScaleZ = 4;
    ShaderQuality = ZClip = WaterReflect = 0;
    Shadows = 2;
    PostFxEnable = false;
}

// Corrects settings according to how far FixupsVersion says they have been treated. It doesn't
// raise the number itself, so it may run several times with the same result until the settings are
// written.
void CSystemConfigDisplay::ApplyAdapterFixups()
{
    const bool isAmd = GraphicsAdapter.VendorId == kAmd;
    if (FixupsVersion == 0 && isAmd && GraphicsAdapter.LinkedGpuCount > 1) EnableD3D9Ex = false;
    // Assigns the flag in both directions, so for settings below version 2 it replaces a value
    // that was read from the file.
    if (FixupsVersion < 2) DisableHdrCubeRenderMipMap = isAmd;
}

// Brings stored numbers into the ranges that the rest of the program is offered, since a file may
// hold anything.
void CSystemConfigDisplay::OnArchiveRead()
{
    Preset = std::min(Preset, 4u);
    DeferredAA = std::min(DeferredAA, 1u);
    // The three lowest choices are no longer accepted: a stored 1 (Minimum) becomes 3 (High).
    Shadows = std::clamp(Shadows, 3u, 4u);
    FxMotionBlurIntens = std::clamp(FxMotionBlurIntens, 0.01f, 1.f);
    // Whatever chunk 0x017 has stored, this option is off after reading.
    EnableRenderReadBack = false;
    LightMapQuality = std::max(LightMapQuality, 1u);
    // Runs after the chunks because only then is the stored FixupsVersion known, and because it
    // may have to replace values that they delivered.
    ApplyAdapterFixups();
}

u32 CSystemConfigDisplay::GetThreadCount() const
{
    // The setting is an upper limit, not a demand: a maximum of 4 gives 2 threads on two active
    // processors and 4 on eight.
    return MultiThreadEnable ? std::min(MultiThreadCountMax, GetSystemInfo().ActiveProcessorCount) : 1;
}
