// Runs the computation of a light map: how finely the light is computed, and what happens when the rendering engine
// fails.
#include "core/text/i18n.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/view/viewport.h"
#include "plug/file/bitmap.h"
#include "plug/shading/shader.h"
#include "system/config/config_display.h"
#include "system/fid.h"

#include <algorithm>

namespace {

using enum EHmsLightMapQuality;
using EQuality = EHmsLightMapQuality;

// Decides the quality and size of a light map and drives its computation slice by slice until it
// succeeds or is given up. ComputeLighting_CancelByDisablingShadows asks LimitSize for the limits,
// lets CReducedRenderer free memory for as long as it runs, and resumes the routine held by an
// SRun. After every slice it reads the errors that the slice left behind, and either goes on or
// starts a new run with lower demands. ComputeLightingFromCache runs the same computation without
// a renderer, and also serves to bring back an earlier result after a cancel.
constexpr u32 kSmallSize = 1024, kUsualSize = 2048;

struct SSize {
    EQuality Quality;
    u32 MaxSize;
};
// Little memory, or the user's setting, reduces the size but keeps the quality. In the range
// between the two limits the quality itself is lowered, step by step, until its size fits.
SSize LimitSize(EQuality quality, u64 videoMemory)
{
    constexpr u64 kLittle = 196 << 20, kUsual = 700 << 20;
    const auto sizeOf = [](EQuality of) { return SHmsLightMapSampling::Of(of).MaxSize; };
    const bool isSmallWanted = CHmsLightMap::s_Display && CHmsLightMap::s_Display->LightMapSizeMax == 1;
    if (isSmallWanted || videoMemory < kLittle) return { quality, kSmallSize };
    if (videoMemory >= kUsual || sizeOf(quality) <= kUsualSize) return { quality, sizeOf(quality) };
    while (quality > VeryFast && sizeOf(quality) > kUsualSize) quality = EQuality(u32(quality) - 1);
    // The size is capped even if VeryFast was reached and would still ask for more.
    return { quality, kUsualSize };
}

// Frees some of the targets that the renderer holds for its frames, to make room for the computation. The freed targets
// are created again at the end.
class CReducedRenderer {
public:
    CReducedRenderer(CHmsLightMapRenderer& renderer, bool isReduced) : m_Renderer(renderer), m_IsReduced(isReduced)
    {
        constexpr u32 kTargetUsages[] = { 3, 7, 15, 22, 29 };
        for (const CMwNodRef<CPlugBitmap>& target : renderer.GetFrameTargets()) {
            if (std::ranges::find(kTargetUsages, target->Usage) == std::end(kTargetUsages)) continue;
            // The reference keeps the bitmap alive after its release, so that the destructor can
            // create it again.
            m_Freed.push_back(target);
            renderer.ReleaseTarget(*target);
        }
        // VeryFast leaves the shadows and the use of several GPUs as they are.
        if (!isReduced) return;
        renderer.EnableShadows(false);
        renderer.UseSingleGpu(true);
    }
    CReducedRenderer(const CReducedRenderer&) = delete;
    ~CReducedRenderer()
    {
        if (m_IsReduced) m_Renderer.UseSingleGpu(false);
        m_Renderer.EnableShadows(!KeepsShadowsOff); // safe mode also switches them off
        m_Renderer.SetSafeMode(false);
        m_Renderer.RebuildRenderState();
        // Comes last, when safe mode is off and the render state has been rebuilt.
        for (const CMwNodRef<CPlugBitmap>& target : m_Freed) m_Renderer.CreateTarget(*target);
    }

    // Set when the computation has ended. If the coroutine is destroyed earlier, it is still false
    // and the shadows come back on.
    bool KeepsShadowsOff = false;

private:
    CHmsLightMapRenderer& m_Renderer;
    const bool m_IsReduced;
    std::vector<CMwNodRef<CPlugBitmap>> m_Freed;
};

// Keeps a computation together with the routine that runs on it. It has to be built in place, as
// `emplace` does, because the routine would still refer to the old `Computation` after a move.
struct SRun {
    SRun(CHmsLightMap& map, CHmsLightMapRenderer& renderer, const CHmsLightMapComputation::SRequest& request)
        : Computation(map, &renderer, request), Routine(Computation.ComputeLighting())
    {
    }
    CHmsLightMapComputation Computation;
    CMwRoutine Routine; // declared last, and so destroyed first, because it uses `Computation`
};

} // namespace

CHmsLightMap::~CHmsLightMap()
{
    // The entries are shared by all light maps. Only those that still point to files of this one
    // are reset, since another map may have set its own in the meantime.
    for (CSystemFid*& shared : CPlugShader::s_LightMapShaderFids)
        if (shared && (shared == SharedFile0.Get() || shared == SharedFile1.Get())) shared = nullptr;
}

// Sets IsRenderReady if the device can compute light maps, and this light map has all that its passes need.
void CHmsLightMap::PreparePasses()
{
    constexpr u32 kKindCount = 8, kLayerCount = 3;
    // Every early return below thus leaves the map marked as not ready.
    IsRenderReady = false;
    const CHmsLightMapRenderer* const renderer = CHmsLightMapRenderer::Get();
    if (!renderer || !CanUseLevel(GetLevel(), false) || !PointsInSphere || !LightMap || !PassResource0 ||
        !PassResource1)
        return;
    CHmsPassShaders shaders(*this);
    // Asks for up to 8 * 3 = 24 shaders and gives up at the first that is missing. Kinds without
    // an entry in PassShaders are skipped.
    for (u32 kind = 0; kind < kKindCount; ++kind)
        for (u32 layer = 0; layer < kLayerCount && PassShaders[kind]; ++layer)
            if (!shaders.Get(kind | layer << kPassLayerShift)) return;
    CPlugShader::s_LightMapShaderFids[CPlugShader::kLightFromMap] = SharedFile0.Get();
    CPlugShader::s_LightMapShaderFids[CPlugShader::kPeelDepthDiffuse] = SharedFile1.Get();
    CacheProvider = renderer->GetViewport();
    IsRenderReady = true;
}

bool CHmsLightMap::ComputeLightingFromCache(bool checksSolidTimes, EHmsLightMapQuality quality, bool acceptsSmallCache,
                                            bool callerCanCompute)
{
    if (!CanUseLevel(GetLevel(), false)) return false;
    Quality = quality;
    if (!IsCacheValid(checksSolidTimes, quality) &&
        !(acceptsSmallCache && IsSmallCacheValid(checksSolidTimes, quality)))
        return false;
    if (Param.ComputeLightIndex) {
        // A cache alone does not satisfy a request for the light index. A caller that can compute
        // is sent away to do so, and for others the index maps are prepared here.
        if (callerCanCompute) return false;
        PrepareLightIndexMaps();
    }
    const CScopedValue lightIndex(Param.ComputeLightIndex, false);
    const CScopedValue slice(YieldOnTimeOut, SHmsYieldOnTimeOut{ .IsSafeMode = true });
    CHmsLightMapComputation computation(
        *this, nullptr,
        { .ChecksSolidTimes = checksSolidTimes, .AcceptsSmallCache = acceptsSmallCache, .AllowCompute = false });
    // The routine is resumed once and destroyed at the end of this statement, so `Success` tells
    // what this single run achieved.
    computation.ComputeLighting().Resume();
    return computation.Success;
}

// The caller cancels by lowering the variable behind `qualityLoweredToCancel` while the coroutine
// is suspended. That variable and `out` must therefore outlive the coroutine.
CMwRoutine CHmsLightMap::ComputeLighting_CancelByDisablingShadows(SComputeOut& out, CMwNodRef<CHmsZoneOverlay> overlay,
                                                                  bool checksSolidTimes,
                                                                  const EHmsLightMapQuality& qualityLoweredToCancel,
                                                                  bool acceptsSmallCache)
{
    // Only failures in a row count for `kMaxFailures`. While the device is known to be lost, the loop waits without
    // counting.
    constexpr u32 kMaxRetries = 3, kMaxFailures = 10;
    out = {};
    CHmsLightMapRenderer* const renderer = CHmsLightMapRenderer::Get();
    const auto canUse = [&](EHmsLightMapQuality quality) {
        return renderer && CanUseLevel(GetLevel(), quality > VeryFast) &&
               CPlugRenderer::Get()->GetDevice().MaxTextureSize != 0;
    };
    EHmsLightMapQuality quality = qualityLoweredToCancel;
    if (!canUse(quality)) {
        // The text grows with each step down, up to "Video caps too low => VeryFast => Exit". At
        // the exit the renderer has not been touched yet.
        out.ErrorText = u"Video caps too low";
        if (quality > VeryFast) out.ErrorText += u" => VeryFast";
        quality = VeryFast;
        if (!canUse(quality)) {
            out.ErrorText += u" => Exit";
            co_return;
        }
    }

    const SSize size = LimitSize(quality, CPlugRenderer::Get()->GetDevice().VideoMemory);
    const std::optional<EHmsLightMapQuality> stored = GetStoredQuality();
    const bool isReduced = size.Quality > VeryFast;
    CReducedRenderer reduced(*renderer, isReduced);
    Quality = size.Quality;
    if (isReduced) {
        out.OverlaySet = std::make_unique<SHmsLayerSet>();
        if (overlay) out.OverlaySet->Overlays.push_back(overlay.Get());
        // `out` owns the set, so the set stays alive when this coroutine ends.
        if (CHmsViewport* const viewport = renderer->GetViewport()) viewport->PushLayerSet(*out.OverlaySet);
    }

    CHmsLightMapComputation::SRequest request = { .ChecksSolidTimes = checksSolidTimes,
                                                  .AcceptsSmallCache = acceptsSmallCache,
                                                  .MaxSize = size.MaxSize,
                                                  .StepText = &out.StepText };
    const CScopedValue slice(YieldOnTimeOut, SHmsYieldOnTimeOut());
    u32 retryCount = 0, failureCount = 0;
    // An empty `run` means that the next round starts the computation from the beginning.
    for (std::optional<SRun> run;;) {
        if (!renderer->CanDraw()) {
            run.reset();
            co_await NextFrame();
            continue;
        }
        // The caller has lowered the quality below the running one. An earlier result of at least
        // Fast is loaded if possible, and otherwise the map is computed again at VeryFast.
        if (qualityLoweredToCancel < Quality) {
            run.reset();
            const bool hadResult = stored && *stored >= Fast && !Param.ComputeLightIndex;
            if (hadResult && ComputeLightingFromCache(checksSolidTimes, Fast, acceptsSmallCache, true)) break;
            // Has to follow the attempt to load, which may have set Quality to Fast.
            Quality = VeryFast;
        }
        if (!run || run->Computation.IsOutdated()) {
            run.reset();
            out.Progress = 0;
            // The request is read anew here, so a size that was reduced after an error applies
            // from this run on.
            run.emplace(*this, *renderer, request);
        }

        // Both records are cleared before each slice, so that what they hold afterwards comes from
        // this slice alone.
        YieldOnTimeOut.RenderErrorCount = 0;
        run->Computation.Errors = {};
        const bool isRunning = run->Routine.Resume();
        out.Progress = Progress.GetShare();
        if (YieldOnTimeOut.RenderErrorCount == 0) {
            out.ErrorText.clear();
            failureCount = 0;
            if (!isRunning) break;
            // Higher qualities give way to a frame after each slice, while VeryFast goes straight
            // on to the next.
            if (Quality > VeryFast) co_await NextFrame();
            continue;
        }

        // Copied because the next line destroys the computation that holds them.
        const CHmsLightMapComputation::SErrors errors = run->Computation.Errors;
        run.reset();
        // A lost device is checked first, since it says nothing against the settings. The next run
        // repeats them unchanged.
        if (errors.DeviceLostCount != 0) {
            out.ErrorText = u"device lost";
        } else if (errors.OtherErrorCount != 0) {
            out.ErrorText = CClassicI18n::s_Instance.Translate(u"Safe Mode");
            renderer->SetSafeMode(true);
            renderer->EnableShadows(false);
            request.MaxSize = kSmallSize;
            if (++retryCount == kMaxRetries) break;
            // The first error makes retryCount 1, and the second makes it 2 and switches the
            // slices to safe mode for the last attempt. A third ends the loop. Successful slices
            // do not reset this count.
            YieldOnTimeOut.IsSafeMode = retryCount + 1 == kMaxRetries;
        } else {
            out.ErrorText = errors.BounceFailCount != 0 ? u"bounce failed => veryfast" : u"unknown render error";
            // A smaller size would not be tried here. The next run goes down to the lowest quality
            // at once.
            Quality = VeryFast;
        }
        if (++failureCount == kMaxFailures) break;
        co_await NextFrame();
    }
    // The destructor of `reduced` reads this when the coroutine ends, and leaves the shadows off
    // after a reduced run.
    reduced.KeepsShadowsOff = out.ShadowsReduced = isReduced;
    // DrawShadow draws no shadows while this is false, so it is set again for whatever comes next.
    AreTargetsSized = true;
    // Progress reaches 1 after giving up as well as after success.
    out.Progress = 1;
}
