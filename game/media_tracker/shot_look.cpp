/*
 * Changes the effects of the scene and the capture settings of the viewport for a shot or a
 * preview, and puts them back when the returned object is destroyed. An effect is restored in two
 * steps: the destructor body puts back its settings, then the CShotEffect member switches it on or
 * off as before. Objects that overlap on the same effect must end in reverse order of creation,
 * because each restores what it found.
 */
#include "game/media_tracker/shot_look.h"

#include "game/cameras/game_camera.h"
#include "hms/view/video_output.h"
#include "hms/view/viewport.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/stereoscopy.h"
#include "scene/effects/view/super_sample.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>

namespace {

// Switches an effect of the scene on or off with SetActive, for a shot or a preview. The destructor switches it back,
// but does not restore its settings.
template <class Fx> class CShotEffect {
public:
    // Without a scene, or without this effect in it, m_Nod stays null: Get then returns null,
    // SetActive does nothing, and the owner goes on without the effect.
    explicit CShotEffect(const CGameCtnMediaContext& context)
    {
        CScene3d* const scene = context.GetScene3d();
        CSceneFxNod* nod = nullptr;
        m_Fx = scene ? static_cast<Fx*>(scene->GetSceneFx(ClassIdOf<Fx>, &nod)) : nullptr;
        m_Nod = nod;
        m_WasActive = nod && nod->GetIsActive();
    }
    CShotEffect(const CShotEffect&) = delete;
    ~CShotEffect() { SetActive(m_WasActive); }
    Fx* Get() const { return m_Nod ? m_Fx.Get() : nullptr; }
    void SetActive(bool isActive)
    {
        if (m_Nod) m_Nod->SetIsActive(isActive);
    }

private:
    CMwNodRef<Fx> m_Fx;
    CMwNodRef<CSceneFxNod> m_Nod;
    bool m_WasActive;
};

using EStereo = CGameCtnMediaShootParams::EStereo;

SSceneFxSuperSampleSettings GetSampling(const CGameCtnMediaShootParams& params, u32 passCount, bool isProgressive)
{
    // These counts are per axis: HqSampleCountPerAxe 3 gives a 3 x 3 grid, so 9 samples of a
    // pixel, and DofSampleCount 5 gives 25 for the lens. A 0 counts as 1, so that no grid is
    // empty.
    const u32 perAxis = std::max(params.HqSampleCountPerAxe, 1u), ofLens = std::max(params.DofSampleCount, 1u);
    return { .PassCount = passCount,
             .Grid = { perAxis, perAxis },
             .LensGrid = { ofLens, ofLens },
             .SoftLights = params.HqSoftShadows,
             .SphereLight = params.HqAmbientOcc,
             .Lens = params.HqDof && perAxis >= 3, // with fewer samples, HqDof has no effect, and the dialog hides it
             .Progressive = isProgressive,
             .FilterKind = params.Sharpen && perAxis >= 2 ? EGxFilter::CatmullRom : EGxFilter::Box };
}

// Sets the options with which a CVideoOutput draws a shot. Does nothing for other viewports. The destructor restores
// the former options.
class CShownOptions {
public:
    CShownOptions(CHmsViewport* viewport, const CVideoOutput::SShotOptions& options)
        : m_Viewport(viewport), m_Output(dynamic_cast<CVideoOutput*>(viewport))
    {
        if (m_Output) m_Former = std::exchange(m_Output->ShotOptions, options);
    }
    CShownOptions(const CShownOptions&) = delete;
    ~CShownOptions()
    {
        // m_Output is a bare pointer that cannot tell whether the viewport still exists, so the
        // link is checked as well.
        if (m_Output && m_Viewport) m_Output->ShotOptions = m_Former;
    }

private:
    const CMwNodLink<CHmsViewport> m_Viewport;
    CVideoOutput* const m_Output;
    CVideoOutput::SShotOptions m_Former;
};

class CShownShot : public CShotLook {
public:
    CShownShot(CGameCtnMediaContext& context, const CGameCtnMediaShootParams& params, u32 passCount, bool isProgressive)
        : m_Context(&context), m_Stereo(context), m_Sampling(context),
          m_Options(context.Viewport.Get(),
                    { params.HqCarReflects, params.ReflectSubSample, params.ReflectRayCast, params.TileSplit }),
          m_PrevTimeMax(CHmsCamera::s_AsyncPrevDeltaTimeMax)
    {
        CHmsCamera::s_AsyncPrevDeltaTimeMax = 0;
        if (CHmsViewport* const viewport = context.Viewport.Get()) {
            m_Capture = { viewport->ScreenShotForceRes, viewport->ScreenShotWidth, viewport->ScreenShotHeight,
                          viewport->ScreenShotTileX, viewport->ScreenShotTileY };
            const bool isSplit = params.Stereo3d == EStereo::LeftRight;
            // Left-Right puts both eyes side by side at full width: 1920 x 1080 is captured as
            // 3840 x 1080. The capture starts as a single tile; the tile counts of `params` are
            // not applied here.
            SetCapture({ true, params.SizeX * (isSplit ? 2 : 1), params.SizeY, 1, 1 });
        }
        if (CSceneFxStereoscopy* const stereo = m_Stereo.Get(); stereo && params.Stereo3d != EStereo::None) {
            m_FormerStereo = { stereo->GetOutput(), stereo->GetSplitRatio() };
            params.Stereo3d == EStereo::LeftRight ? stereo->SetOutputAndSplit(stereo->LeftRight, stereo->Split)
                                                  : stereo->SetOutputAndSplit(stereo->RedCyan, stereo->Screen);
        }
        // Also switches the effect off for a shot without stereo, in case a preview such as
        // ShowInStereo has it on.
        m_Stereo.SetActive(params.Stereo3d != EStereo::None);
        if (!m_Sampling.Get()) return;
        m_FormerSampling = m_Sampling.Get()->GetSettings();
        // One sample per axis in a single pass needs no supersampling. With a passCount of 8 the
        // effect is on even then, because the picture takes in several moments. Without Hq it is
        // off in both cases.
        const bool isOn = params.Hq && (params.HqSampleCountPerAxe >= 2 || passCount > 1);
        if (isOn) m_Sampling.Get()->SetSettings(GetSampling(params, passCount, isProgressive));
        m_Sampling.SetActive(isOn);
        m_IsProgressive = isOn && isProgressive;
    }
    CShownShot(const CShownShot&) = delete;
    ~CShownShot() override
    {
        // m_Sampling holds its effect, so Get is null here only if it was null in the constructor,
        // and m_FormerSampling is filled whenever it is used.
        if (m_Sampling.Get()) m_Sampling.Get()->SetSettings(m_FormerSampling);
        if (m_FormerStereo) m_Stereo.Get()->SetOutputAndSplit(m_FormerStereo->Output, m_FormerStereo->Split);
        if (m_Context->Viewport) SetCapture(m_Capture);
        CHmsCamera::s_AsyncPrevDeltaTimeMax = m_PrevTimeMax;
    }
    u32 CountFramesPerMoment() const override
    {
        // The grid is asked for at each call, because it depends on the camera. If the effect is
        // off or not progressive, or there is no camera, one frame makes one moment.
        if (!m_IsProgressive || !m_Context->Camera) return 1;
        const CHmsCamera& camera = m_Context->Camera->SceneCamera->GetHmsCamera();
        return SFxSampleGrid(m_Sampling.Get()->GetSettings().GetGridFor(camera)).GetCount();
    }

private:
    struct SCapture {
        bool IsForced = false;
        u32 Width = 0, Height = 0, TileX = 1, TileY = 1;
    };
    void SetCapture(const SCapture& capture) const
    {
        CHmsViewport& viewport = *m_Context->Viewport;
        viewport.ScreenShotForceRes = capture.IsForced;
        viewport.ScreenShotWidth = capture.Width, viewport.ScreenShotHeight = capture.Height;
        viewport.ScreenShotTileX = capture.TileX, viewport.ScreenShotTileY = capture.TileY;
        viewport.ScreenShotTile = {};
    }

    const CMwNodRef<CGameCtnMediaContext> m_Context;
    CShotEffect<CSceneFxStereoscopy> m_Stereo;
    CShotEffect<CSceneFxSuperSample> m_Sampling;
    const CShownOptions m_Options;
    SSceneFxSuperSampleSettings m_FormerSampling;
    struct SStereo {
        CSceneFxStereoscopy::EOutput Output;
        CSceneFxStereoscopy::EPictureAspectRatio Split;
    };
    std::optional<SStereo> m_FormerStereo; // only set for a stereo shot
    SCapture m_Capture;
    bool m_IsProgressive = false;
    const float m_PrevTimeMax;
};

} // namespace

// Reads `params` only now, so later changes to them do not affect a shot that has begun. The
// returned object keeps `context` alive.
std::unique_ptr<CShotLook> ShowAsShot(CGameCtnMediaContext& context, const CGameCtnMediaShootParams& params,
                                      u32 passCount, bool isProgressive)
{
    return std::make_unique<CShownShot>(context, params, passCount, isProgressive);
}

// Callers share one object through a static weak_ptr, which does not keep it alive: the details
// end when the last holder lets go. While the object exists, a further call ignores its `viewport`
// and gets the object made for the first one.
std::shared_ptr<void> ShowFinerDetails(CHmsViewport* viewport)
{
    class CShown {
    public:
        explicit CShown(CHmsViewport* viewport) : m_Viewport(viewport), m_Options(viewport, { .HqCarReflects = true })
        {
            if (m_Viewport) m_Viewport->SetQualityOverride(true, true);
        }
        CShown(const CShown&) = delete;
        ~CShown()
        {
            // Turns the override off instead of restoring a former state. If there were two
            // objects, the first to end would turn it off for the other.
            if (m_Viewport) m_Viewport->SetQualityOverride(false, true);
        }

    private:
        const CMwNodLink<CHmsViewport> m_Viewport;
        const CShownOptions m_Options;
    };
    static std::weak_ptr<CShown> s_Shown;
    std::shared_ptr<CShown> shown = s_Shown.lock();
    if (!shown) s_Shown = shown = std::make_shared<CShown>(viewport);
    return shown;
}

std::shared_ptr<void> ShowInHighQuality(const CGameCtnMediaContext& context)
{
    class CShown {
    public:
        explicit CShown(const CGameCtnMediaContext& context)
            : m_Sampling(context), m_Details(ShowFinerDetails(context.Viewport.Get()))
        {
            if (!m_Sampling.Get()) return;
            m_Former = m_Sampling.Get()->GetSettings();
            // 3 x 3 gives 9 samples of a pixel. The other settings take their defaults, whatever
            // the shoot parameters say.
            m_Sampling.Get()->SetSettings({ .Grid = { 3, 3 } });
            m_Sampling.SetActive(true);
        }
        CShown(const CShown&) = delete;
        ~CShown()
        {
            if (m_Sampling.Get()) m_Sampling.Get()->SetSettings(m_Former);
        }

    private:
        CShotEffect<CSceneFxSuperSample> m_Sampling;
        SSceneFxSuperSampleSettings m_Former;
        const std::shared_ptr<void> m_Details;
    };
    return std::make_shared<CShown>(context);
}

std::shared_ptr<void> ShowInStereo(const CGameCtnMediaContext& context)
{
    class CShown {
    public:
        // m_Former is read from m_Stereo, which must therefore be declared first. RedCyan only
        // fills the field if there is no effect, and SetOutput then does nothing.
        explicit CShown(const CGameCtnMediaContext& context)
            : m_Stereo(context), m_Former(m_Stereo.Get() ? m_Stereo.Get()->GetOutput() : CSceneFxStereoscopy::RedCyan)
        {
            SetOutput(CSceneFxStereoscopy::DbgBlend);
            m_Stereo.SetActive(true);
        }
        CShown(const CShown&) = delete;
        ~CShown() { SetOutput(m_Former); }

    private:
        void SetOutput(CSceneFxStereoscopy::EOutput output) const
        {
            // Passes the current split ratio back in, so that only the output changes.
            if (CSceneFxStereoscopy* const stereo = m_Stereo.Get())
                stereo->SetOutputAndSplit(output, stereo->GetSplitRatio());
        }

        CShotEffect<CSceneFxStereoscopy> m_Stereo;
        const CSceneFxStereoscopy::EOutput m_Former;
    };
    return std::make_shared<CShown>(context);
}
