#include "game/media_tracker/video_shooter.h"

#include "audio/port.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/scoped_value.h"
#include "game/application/translated.h"
#include "game/cameras/user_input.h"
#include "game/clips/clip_viewer.h"
#include "game/media_tracker/picture_preview.h"
#include "game/media_tracker/shot_look.h"
#include "game/menus/dialog_answers.h"
#include "game/user_folders.h"
#include "game/video_file.h"
#include "hms/view/viewport.h"
#include "plug/file/bitmap.h"
#include "system/file_operations.h"

#include <algorithm>
#include <cmath>

namespace {

CSystemFids* GetFolder() { return UserFolders().GetFolder(SSystemStdFolders::kOfUser, kScreenShotsFolder); }

// One part of a picture that may be too large to be drawn at once. ShootClip plays the clip again for each tile.
struct SShotTile {
    static u32 Count(const CGameCtnMediaShootParams& params)
    {
        const bool isPicture = params.FileFormat != CGameCtnMediaShootParams::EFormat::Video;
        return isPicture ? std::max(params.TileCountX, 1u) * std::max(params.TileCountY, 1u) : 1;
    }
    float GetProgress(float ofThis) const { return (float(Index) + ofThis) / float(All); }
    void Choose(CHmsViewport& viewport, const CGameCtnMediaShootParams& params) const
    {
        if (All == 1) return;
        viewport.ScreenShotTileX = std::max(params.TileCountX, 1u);
        viewport.ScreenShotTileY = std::max(params.TileCountY, 1u);
        viewport.ScreenShotTile = { Index % viewport.ScreenShotTileX, Index / viewport.ScreenShotTileX };
    }

    u32 Index, All;
};

// Gives the engine's frames and the sound the fixed rate of the shot. The destructor restores the normal time.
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
        while (const CMwNodRef<CPlugFileSnd> sound = m_Port->TakeCapturedSoFar()) output->AddVideoSound(*sound);
    }

private:
    const CMwNodLink<CAudioPort> m_Port;
    u32 m_Rate = 0;
    bool m_IsHeard = false;
    float m_SoundVolume = 1, m_MusicVolume = 1;
};

CHmsViewport::ECapture GetPictureKind(const CGameCtnMediaShootParams& params)
{
    using enum CGameCtnMediaShootParams::EFormat;
    return params.FileFormat == Png   ? CHmsViewport::ECapture::Png
           : params.FileFormat == Jpg ? CHmsViewport::ECapture::Jpg
           : params.FileFormat == Exr ? CHmsViewport::ECapture::Exr
                                      : CHmsViewport::ECapture::Bmp;
}

// Returns the full name for the file of a new picture, with the first number that is free. If all 99 numbers are taken,
// uses that of the oldest picture. If each tile gets its own file, the renderer adds the place of the tile to the name.
// A number is then free if the first tile has no file with this number.
CFastStringInt MakePictureName(const CSystemFids& folder, const CGameCtnMediaShootParams& params)
{
    using enum CGameCtnMediaShootParams::EFormat;
    const std::string_view suffix = params.TileSplit && SShotTile::Count(params) > 1 ? "_0_0" : "";
    const auto format = params.FileFormat;
    const char* const ending = format == Png ? "png" : format == Jpg ? "jpg" : format == Exr ? "exr" : "bmp";
    CFastStringInt name = folder.MakeNumberedFileName("ScreenShot", ending, suffix);
    name.erase(name.rfind(u'.') - suffix.size(), suffix.size());
    return folder.GetFullDirName() + name;
}

void RequestPicture(CHmsViewport& viewport, const CGameCtnMediaShootParams& params)
{
    // All tiles of a picture share one name, which is made for the first tile.
    const bool isFurtherTile = viewport.ScreenShotTile.value_or(SHmsNat2()) != SHmsNat2();
    if (const CSystemFids* const folder = isFurtherTile ? nullptr : GetFolder())
        viewport.ScreenShotFullName = MakePictureName(*folder, params);
    viewport.RequestCapture(GetPictureKind(params));
}

// Shows the picture to the user, and deletes its file if the user does not want it. Does nothing if each tile has its
// own file, because ScreenShotFullName is then the name of no tile, but perhaps of an older picture.
CMwRoutine LetUserKeepPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CGameCtnMediaShootParams> params)
{
    const bool isSplit = params->TileSplit && SShotTile::Count(*params) > 1;
    auto* const output = dynamic_cast<CVideoOutput*>(context->Viewport.Get());
    const CMwNodRef<CPlugBitmap> picture = output && !isSplit ? output->GetLastSavedPicture() : nullptr;
    if (!picture) co_return;
    const CFastStringInt file = context->Viewport->ScreenShotFullName;
    if (!co_await PreviewPicture(context, picture)) DeleteFileForced(file, false);
}

// The times of a shot, in nanoseconds, because a sum of floats would be inexact in long shots.
struct SSteps {
    SSteps(const SMediaShot::SRange& range, float skipped, u32 framesPerSecond)
        : Start(ToNs(double(range.Start) + skipped)), End(ToNs(range.End)), Now(Start)
    {
        SetRate(framesPerSecond);
    }
    void SetRate(u32 framesPerSecond) { Step = ToNs(1 / float(framesPerSecond)); }
    static s64 ToNs(double seconds) { return s64(seconds * 1e9); }
    float GetSeconds() const { return float(double(Now) * 1e-9); }
    // Moves the times on by one drawn frame. A frame of the video may be made of several drawn frames. With
    // `clipSpeed`, the clip runs slower or faster than the video.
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
    const bool isPicture = params.IsPictureWithDuration();
    std::optional<CVideoFile> file;
    if (!isPicture) {
        if (context.Viewport && context.Viewport->Device.IsFullScreen) {
            Log("You cannot run the video shooter in fullscreen mode.");
            co_return EShotEnd::Whole;
        }
        file.emplace(context.Viewport.Get(), "Video", SHmsNat2{ params.SizeX, params.SizeY }, params.GetFps(),
                     params.IsAudioStream);
        if (!file->Get()) co_return EShotEnd::Whole;
    }
    constexpr u32 kPicturesPerSecond = 24;
    const bool isProgressive = isPicture || (params.HqMB && params.HqSampleCountPerAxe >= 3);
    const u32 passes = isPicture ? std::max(u32(std::nearbyint(kPicturesPerSecond * params.Duration + 0.5f)), 1u) : 1;
    const u32 fps = isPicture ? std::max(u32(std::nearbyint(float(passes) / params.Duration)), 1u) : params.GetFps();
    const float skipped = isPicture ? shot.StartOffset : std::nearbyint(float(fps) * shot.StartOffset) / float(fps);
    if (!isPicture && params.Duration > 0) range.End = range.Start + skipped + params.Duration;

    const auto look = ShowAsShot(context, params, passes, isProgressive);
    if (isPicture) tile.Choose(*context.Viewport, params);
    std::optional<CShownDialog> wait;
    if (isPicture && context.Dialogs)
        wait.emplace(
            *context.Dialogs,
            context.Dialogs->DoWaitMessage(
                { .Message = Translated(u"Please wait, shooting..."), .HasProgress = true, .Abort = u"Cancel" }));
    CShotClock clock(context.AudioPort.Get(), !isPicture && params.IsAudioStream, fps * look->CountFramesPerMoment());
    viewer->Start(1);
    // `all`: how many drawn frames make up the picture, or the present frame of the video. `missing`: how many of them
    // are still to come.
    u32 missing = 0, all = 0, heardMs = 0;
    // A picture is drawn until its duration is over, even if the clip ends earlier.
    for (SSteps steps(range, skipped, fps * look->CountFramesPerMoment()); isPicture || steps.Now <= steps.End;) {
        if (wait && wait->IsWaitCancelled()) co_return EShotEnd::Cancelled;
        if (SCameraUser().IsDown(Input("_Escape"))) co_return EShotEnd::Escaped;
        viewer->Frame(steps.GetSeconds(), float(double(steps.Step) * 1e-9));
        if (missing == 0) {
            const u32 frames = look->CountFramesPerMoment();
            steps.SetRate(fps * frames);
            clock.SetRate(fps * frames);
            missing = all = passes * frames;
        }
        const bool isComplete = --missing == 0, isLast = isPicture && isComplete;
        if (!isPicture && isComplete) file->Get()->AddNextDrawnFrame();
        if (wait) wait->SetProgress(tile.GetProgress(1 - float(missing) / float(all)));
        if (isLast) {
            wait.reset(); // otherwise the picture would show this dialog
            RequestPicture(*context.Viewport, params);
        }
        co_await NextFrame();
        if (isLast || !context.Viewport) break;
        const SMediaBlockContext& clip = viewer->GetClipPlayer()->GetBlockContext();
        if (!isPicture && clip.HasStoppedForGood()) break;
        steps.Advance(std::max(clip.TimeSpeed, 0.f));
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
    if (shot.Params->IsPictureWithDuration() && !shot.Context->Viewport) {
        co_await ShowMessage(shot.Context->Dialogs.Get(), Translated(u"There is no display to take the picture from."));
        co_return true;
    }
    // IsShooting must be set before the viewer gets the clip, because the ghosts of the clip then choose how detailed
    // their cars are.
    const CScopedValue shooting(shot.Context->IsShooting, true);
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
            // Ends the clip before the message below is shown. Otherwise the clip would be heard, because time runs
            // normally again.
            playing.Viewer->Release();
            CGameDialogs* const dialogs = end == EShotEnd::Escaped ? shot.Context->Dialogs.Get() : nullptr;
            if (dialogs)
                co_await WaitForAnswer(dialogs, dialogs->DoMessage(Translated(u"Videoshoot cancelled"), u"OK"), 1000);
            co_return false;
        }
    if (shot.Params->IsPictureWithDuration()) co_await LetUserKeepPicture(shot.Context, shot.Params);
    co_return true;
}

CMwRoutineOf<bool> ShootPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CGameCtnMediaShootParams> params)
{
    if (!context->Viewport) co_return false;
    {
        const CScopedValue shooting(context->IsShooting, true);
        const auto details = ShowFinerDetails(context->Viewport.Get());
        const auto look = ShowAsShot(*context, *params, 1, false);
        for (SShotTile tile = { 0, SShotTile::Count(*params) }; tile.Index < tile.All && context->Viewport;
             ++tile.Index) {
            tile.Choose(*context->Viewport, *params);
            RequestPicture(*context->Viewport, *params);
            for (u32 i = 0; i < 2; ++i) co_await NextFrame(); // waits until the picture has been drawn
        }
    }
    co_await LetUserKeepPicture(context, params);
    co_return true;
}
