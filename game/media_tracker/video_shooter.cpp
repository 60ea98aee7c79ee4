#include "game/media_tracker/video_shooter.h"

#include "audio/port.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "game/application/maps/translated.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/user_input.h"
#include "game/clips/clip_viewer.h"
#include "game/media_tracker/picture_preview.h"
#include "game/media_tracker/video_output.h"
#include "game/menus/dialog_answers.h"
#include "game/user_folders.h"
#include "hms/view/viewport.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/stereoscopy.h"
#include "scene/effects/view/super_sample.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/file_operations.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr s32 kScreenShotsFolder = 28; // of the user

CSystemFids* GetFolder() { return UserFolders().GetFolder(SSystemStdFolders::kOfUser, kScreenShotsFolder); }

// An effect as the shot wants it; then as it was.
template <class Fx> class CShotEffect {
public:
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
    const u32 perAxis = std::max(params.HqSampleCountPerAxe, 1u), ofLens = std::max(params.DofSampleCount, 1u);
    return { .PassCount = passCount,
             .Grid = { perAxis, perAxis },
             .LensGrid = { ofLens, ofLens },
             .SoftLights = params.HqSoftShadows,
             .SphereLight = params.HqAmbientOcc,
             .Lens = params.HqDof && perAxis >= 3, // as the dialog offers them
             .Progressive = isProgressive,
             .FilterKind = params.Sharpen && perAxis >= 2 ? EGxFilter::CatmullRom : EGxFilter::Box };
}

// Whatever the clip shows is made for a picture: it must be known before.
class CShootingContext {
public:
    explicit CShootingContext(CGameCtnMediaContext& context)
        : m_Context(&context), m_WasShooting(std::exchange(context.IsShooting, true))
    {
    }
    CShootingContext(const CShootingContext&) = delete;
    ~CShootingContext() { m_Context->IsShooting = m_WasShooting; }

private:
    const CMwNodRef<CGameCtnMediaContext> m_Context;
    const bool m_WasShooting;
};

// As long as it lives, a renderer that can draw more finely does so.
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
        if (m_Output && m_Viewport) m_Output->ShotOptions = m_Former;
    }

private:
    const CMwNodLink<CHmsViewport> m_Viewport;
    CVideoOutput* const m_Output;
    CVideoOutput::SShotOptions m_Former;
};

// While anybody holds them.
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

// A picture may be larger than what is drawn at once. Its tiles are made one after the other, each as a whole.
struct SShotTile {
    static u32 Count(const CGameCtnMediaShootParams& params)
    {
        const bool isPicture = params.FileFormat != CGameCtnMediaShootParams::EFormat::Video;
        return isPicture ? std::max(params.TileCountX, 1u) * std::max(params.TileCountY, 1u) : 1;
    }
    float GetProgress(float ofThis) const { return (float(Index) + ofThis) / float(All); }

    u32 Index, All;
};

// How the scene is drawn for a shot. All of it ends with the shot, however that ends.
class CShotLook {
public:
    CShotLook(CGameCtnMediaContext& context, const CGameCtnMediaShootParams& params, u32 passCount, bool isProgressive)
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
            SetCapture({ true, params.SizeX * (isSplit ? 2 : 1), params.SizeY, 1, 1 });
        }
        if (CSceneFxStereoscopy* const stereo = m_Stereo.Get(); stereo && params.Stereo3d != EStereo::None) {
            m_FormerStereo = { stereo->GetOutput(), stereo->GetSplitRatio() };
            params.Stereo3d == EStereo::LeftRight ? stereo->SetOutputAndSplit(stereo->LeftRight, stereo->Split)
                                                  : stereo->SetOutputAndSplit(stereo->RedCyan, stereo->Screen);
        }
        m_Stereo.SetActive(params.Stereo3d != EStereo::None);
        if (!m_Sampling.Get()) return;
        m_FormerSampling = m_Sampling.Get()->GetSettings();
        const bool isOn = params.Hq && (params.HqSampleCountPerAxe >= 2 || passCount > 1);
        if (isOn) m_Sampling.Get()->SetSettings(GetSampling(params, passCount, isProgressive));
        m_Sampling.SetActive(isOn);
        m_IsProgressive = isOn && isProgressive;
    }
    CShotLook(const CShotLook&) = delete;
    ~CShotLook()
    {
        if (m_Sampling.Get()) m_Sampling.Get()->SetSettings(m_FormerSampling);
        if (m_FormerStereo) m_Stereo.Get()->SetOutputAndSplit(m_FormerStereo->Output, m_FormerStereo->Split);
        if (m_Context->Viewport) SetCapture(m_Capture);
        CHmsCamera::s_AsyncPrevDeltaTimeMax = m_PrevTimeMax;
    }
    // How many frames a pass takes, as the camera stands: its lens needs others.
    u32 CountFrames() const
    {
        if (!m_IsProgressive || !m_Context->Camera) return 1;
        const CHmsCamera& camera = m_Context->Camera->SceneCamera->GetHmsCamera();
        return SFxSampleGrid(m_Sampling.Get()->GetSettings().GetGridFor(camera)).GetCount();
    }
    void SetTile(const CGameCtnMediaShootParams& params, const SShotTile& tile) const
    {
        CHmsViewport& viewport = *m_Context->Viewport;
        if (tile.All == 1) return;
        viewport.ScreenShotTileX = std::max(params.TileCountX, 1u);
        viewport.ScreenShotTileY = std::max(params.TileCountY, 1u);
        viewport.ScreenShotTile = { tile.Index % viewport.ScreenShotTileX, tile.Index / viewport.ScreenShotTileX };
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
        CSceneFxStereoscopy::ESplitRatio Split;
    };
    std::optional<SStereo> m_FormerStereo; // of a stereo shot
    SCapture m_Capture;
    bool m_IsProgressive = false;
    const float m_PrevTimeMax;
};

// The engine's frames have the length of the shot's, and so has what is heard.
class CShotClock {
public:
    CShotClock(CAudioPort* port, bool isHeard, u32 framesPerSecond) : m_Port(port)
    {
        SetRate(framesPerSecond);
        if (!port) return;
        m_SoundVolume = port->SoundVolume, m_MusicVolume = port->MusicVolume;
        constexpr float kRecorded = 0.9f;
        port->SoundVolume = port->MusicVolume = isHeard ? kRecorded : 0;
        port->SetFixedTime(0);
        if (isHeard) port->StartCapture({});
        m_IsHeard = isHeard;
    }
    CShotClock(const CShotClock&) = delete;
    ~CShotClock()
    {
        CMwCmdBufferCore::s_Instance->SetFixedStep(false);
        if (!m_Port) return;
        if (m_IsHeard) m_Port->StopCapture();
        m_Port->SetFixedTime(CAudioPort::kNoFixedTime);
        m_Port->SoundVolume = m_SoundVolume, m_Port->MusicVolume = m_MusicVolume;
    }
    void SetRate(u32 framesPerSecond)
    {
        if (std::exchange(m_Rate, framesPerSecond) != framesPerSecond)
            CMwCmdBufferCore::s_Instance->SetFixedFrameRate(true, framesPerSecond);
    }
    void Advance(u32 ms, CVideoOutput* output) const
    {
        if (!m_Port) return;
        m_Port->AdvanceFixedTime(ms);
        if (!m_IsHeard || !output) return;
        while (const CMwNodRef<CPlugFileSnd> sound = m_Port->TakeCaptured()) output->AddVideoSound(*sound);
    }

private:
    const CMwNodLink<CAudioPort> m_Port;
    u32 m_Rate = 0;
    bool m_IsHeard = false;
    float m_SoundVolume = 1, m_MusicVolume = 1;
};

// A file that is being written.
class CVideoFile {
public:
    CVideoFile(CHmsViewport* viewport, const CGameCtnMediaShootParams& params)
        : m_Viewport(viewport), m_Output(dynamic_cast<CVideoOutput*>(viewport))
    {
        CSystemFids* const folder = GetFolder();
        m_Name = folder ? folder->GetFullDirName() + folder->MakeNumberedFileName("Video", "avi") : CFastStringInt();
        if (m_Name.empty() || !m_Output ||
            !m_Output->StartVideo({ m_Name, { params.SizeX, params.SizeY }, params.GetFps(), params.IsAudioStream }))
            m_Output = nullptr;
        if (!m_Output)
            Log("Error:\nCould not initialize the video codec.\n(Maybe this codec does not support the current "
                "resolution?)");
    }
    CVideoFile(const CVideoFile&) = delete;
    ~CVideoFile()
    {
        if (!m_Output || !m_Viewport) return;
        m_Output->EndVideo();
        Log("Video captured to\n\"" + ToUtf8(m_Name) + "\"");
    }
    CVideoOutput* Get() const { return m_Viewport ? m_Output : nullptr; } // null: it cannot be written

private:
    const CMwNodLink<CHmsViewport> m_Viewport;
    CVideoOutput* m_Output;
    CFastStringInt m_Name;
};

CHmsViewport::ECapture GetPictureKind(const CGameCtnMediaShootParams& params)
{
    using enum CGameCtnMediaShootParams::EFormat;
    return params.FileFormat == Png   ? CHmsViewport::ECapture::Png
           : params.FileFormat == Jpg ? CHmsViewport::ECapture::Jpg
           : params.FileFormat == Exr ? CHmsViewport::ECapture::Exr
                                      : CHmsViewport::ECapture::Bmp;
}

// Tiles with files of their own add their place to the name: the first one tells whether a number is taken.
CFastStringInt MakePictureName(const CSystemFids& folder, const CGameCtnMediaShootParams& params)
{
    using enum CGameCtnMediaShootParams::EFormat;
    const std::string_view suffix = params.TileSplit && SShotTile::Count(params) > 1 ? "_0_0" : "";
    const auto format = params.FileFormat;
    CFastStringInt name = folder.MakeNumberedFileName(
        "ScreenShot", format == Png ? "png" : format == Jpg ? "jpg" : format == Exr ? "exr" : "bmp", suffix);
    name.erase(name.rfind(u'.') - suffix.size(), suffix.size());
    return folder.GetFullDirName() + name;
}

void RequestPicture(CHmsViewport& viewport, const CGameCtnMediaShootParams& params)
{
    const bool isFurtherTile = viewport.ScreenShotTile.value_or(SHmsNat2()) != SHmsNat2(); // the first has named it
    if (const CSystemFids* const folder = isFurtherTile ? nullptr : GetFolder())
        viewport.ScreenShotFullName = MakePictureName(*folder, params);
    viewport.RequestCapture(GetPictureKind(params));
}

// Once its user has seen the picture he may do without it. Tiles with files of their own he looks at there, and
// whatever has the name without a tile is an older picture.
CMwRoutine LetUserKeepPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CGameCtnMediaShootParams> params)
{
    const bool isSplit = params->TileSplit && SShotTile::Count(*params) > 1;
    auto* const output = dynamic_cast<CVideoOutput*>(context->Viewport.Get());
    const CMwNodRef<CPlugBitmap> picture = output && !isSplit ? output->GetPicture() : nullptr;
    if (!picture) co_return;
    const CFastStringInt file = context->Viewport->ScreenShotFullName;
    if (!co_await PreviewPicture(context, picture)) DeleteFileForced(file, false);
}

// Whole moments of the shot, in nanoseconds: nothing adds up wrong, however long it is.
struct SSteps {
    SSteps(const SMediaShot::SRange& range, float offset, u32 framesPerSecond)
        : Start(ToNs(double(range.Start) + offset)), End(ToNs(range.End)), Now(Start)
    {
        SetRate(framesPerSecond);
    }
    void SetRate(u32 framesPerSecond) { Step = ToNs(1 / float(framesPerSecond)); }
    static s64 ToNs(double seconds) { return s64(seconds * 1e9); }
    float GetSeconds() const { return float(double(Now) * 1e-9); }
    // The clip may go slower or faster than what the viewer sees and hears of it.
    void Advance(float clipSpeed)
    {
        Now += s64(double(Step) * clipSpeed);
        Seen += Step;
    }
    u32 GetSeenMs() const { return u32((Seen + 500'000) / 1'000'000); }

    s64 Start, End, Now, Step = 0, Seen = 0;
};

enum class EShotEnd { Whole, Cancelled, Escaped };

CMwRoutineOf<EShotEnd> ShootRange(SMediaShot shot, SMediaShot::SRange range, CMwNodRef<CGameCtnMediaClipViewer> viewer,
                                  SShotTile tile)
{
    const CGameCtnMediaShootParams& params = *shot.Params;
    CGameCtnMediaContext& context = *shot.Context;
    const bool isPicture = params.IsAccumulated();
    std::optional<CVideoFile> file;
    if (!isPicture) {
        if (context.Viewport && context.Viewport->Device.IsFullScreen) {
            Log("You cannot run the video shooter in fullscreen mode.");
            co_return EShotEnd::Whole;
        }
        file.emplace(context.Viewport.Get(), params);
        if (!file->Get()) co_return EShotEnd::Whole;
    }
    constexpr u32 kPicturesPerSecond = 24;
    const bool isProgressive = isPicture || (params.HqMB && params.HqSampleCountPerAxe >= 3);
    const u32 passes = isPicture ? std::max(u32(std::nearbyint(kPicturesPerSecond * params.Duration + 0.5f)), 1u) : 1;
    const u32 fps = isPicture ? std::max(u32(std::nearbyint(float(passes) / params.Duration)), 1u) : params.GetFps();
    const float offset = isPicture ? shot.StartOffset : std::nearbyint(float(fps) * shot.StartOffset) / float(fps);
    if (!isPicture && params.Duration > 0) range.End = range.Start + offset + params.Duration;

    const CShotLook look(context, params, passes, isProgressive);
    if (isPicture) look.SetTile(params, tile);
    std::optional<CShownDialog> wait;
    if (isPicture && context.Dialogs)
        wait.emplace(
            *context.Dialogs,
            context.Dialogs->DoWaitMessage(
                { .Message = Translated(u"Please wait, shooting..."), .HasProgress = true, .Abort = u"Cancel" }));
    CShotClock clock(context.AudioPort.Get(), !isPicture && params.IsAudioStream, fps * look.CountFrames());
    viewer->Start(1);
    u32 missing = 0, all = 0, heardMs = 0; // frames of the picture that is being made
    // A picture takes all of its time, even beyond the end of the clip.
    for (SSteps steps(range, offset, fps * look.CountFrames()); isPicture || steps.Now <= steps.End;) {
        if (wait && wait->IsCancelled()) co_return EShotEnd::Cancelled;
        if (SCameraUser().IsDown(Input("_Escape"))) co_return EShotEnd::Escaped;
        viewer->Frame(steps.GetSeconds(), float(double(steps.Step) * 1e-9));
        if (missing == 0) {
            const u32 frames = look.CountFrames();
            steps.SetRate(fps * frames);
            clock.SetRate(fps * frames);
            missing = all = passes * frames;
        }
        const bool isComplete = --missing == 0, isLast = isPicture && isComplete;
        if (!isPicture && isComplete) file->Get()->AddVideoFrame();
        if (wait) wait->SetProgress(tile.GetProgress(1 - float(missing) / float(all)));
        if (isLast) {
            wait.reset(); // else it would be seen there
            RequestPicture(*context.Viewport, params);
        }
        co_await NextFrame();
        if (isLast || !context.Viewport) break;
        const float speed = viewer->GetClipPlayer()->GetBlockContext().TimeSpeed;
        if (!isPicture && speed <= 0) break; // it stands still for good
        steps.Advance(std::max(speed, 0.f));
        const u32 nowMs = steps.GetSeenMs();
        clock.Advance(nowMs - std::exchange(heardMs, nowMs), file ? file->Get() : nullptr);
    }
    viewer->Stop();
    co_return EShotEnd::Whole;
}

} // namespace

std::vector<SMediaShot::SRange> GetShootRanges(const CGameCtnMediaClip& clip)
{
    std::vector<SMediaShot::SRange> ranges;
    for (const CGameCtnMediaBlock* const block : clip.CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockShoot>))
        ranges.push_back({ block->GetStart(), block->GetEnd() });
    return ranges;
}

CMwRoutineOf<bool> ShootClip(SMediaShot shot)
{
    if (!shot.Clip) co_return true;
    if (!shot.Params) shot.Params = shot.Clip->ShootParamsVideo;
    if (!shot.Params) shot.Params = new CGameCtnMediaShootParams;
    if (shot.Params->IsAccumulated() && !shot.Context->Viewport) {
        co_await ShowMessage(shot.Context->Dialogs.Get(), Translated(u"There is no display to take the picture from."));
        co_return true;
    }
    const CShootingContext shooting(*shot.Context);
    if (shot.Ranges.empty()) shot.Ranges = { { shot.Clip->PlayStartTime, shot.Clip->GetDuration() } };
    const struct SPlaying {
        explicit SPlaying(const SMediaShot& shot) : Viewer(new CGameCtnMediaClipViewer)
        {
            Viewer->DoInputs = false;
            Viewer->EndMode = CGameCtnMediaClipViewer::EEndMode::None;
            Viewer->Init(shot.Context.Get(), shot.Clip.Get(), nullptr, false);
        }
        ~SPlaying() { Viewer->Release(); }
        const CMwNodRef<CGameCtnMediaClipViewer> Viewer;
    } playing(shot);
    for (SShotTile tile = { 0, SShotTile::Count(*shot.Params) }; tile.Index < tile.All; ++tile.Index)
        for (const SMediaShot::SRange range : shot.Ranges) {
            const EShotEnd end = co_await ShootRange(shot, range, playing.Viewer, tile);
            if (end == EShotEnd::Whole) continue;
            playing.Viewer->Release(); // time runs as ever again, and nothing is heard in it
            CGameDialogs* const dialogs = end == EShotEnd::Escaped ? shot.Context->Dialogs.Get() : nullptr;
            if (dialogs)
                co_await WaitForAnswer(dialogs, dialogs->DoMessage(Translated(u"Videoshoot cancelled"), u"OK"), 1000);
            co_return false;
        }
    if (shot.Params->IsAccumulated()) co_await LetUserKeepPicture(shot.Context, shot.Params);
    co_return true;
}

CMwRoutineOf<bool> ShootPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CGameCtnMediaShootParams> params)
{
    if (!context->Viewport) co_return false;
    {
        const CShootingContext shooting(*context);
        const auto details = ShowFinerDetails(context->Viewport.Get());
        const CShotLook look(*context, *params, 1, false);
        for (SShotTile tile = { 0, SShotTile::Count(*params) }; tile.Index < tile.All && context->Viewport;
             ++tile.Index) {
            look.SetTile(*params, tile);
            RequestPicture(*context->Viewport, *params);
            for (u32 i = 0; i < 2; ++i) co_await NextFrame(); // until it has been drawn
        }
    }
    co_await LetUserKeepPicture(context, params);
    co_return true;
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
            if (CSceneFxStereoscopy* const stereo = m_Stereo.Get())
                stereo->SetOutputAndSplit(output, stereo->GetSplitRatio());
        }

        CShotEffect<CSceneFxStereoscopy> m_Stereo;
        const CSceneFxStereoscopy::EOutput m_Former;
    };
    return std::make_shared<CShown>(context);
}
