/*
 * Shows the pictures and replays of a folder one after another, full screen, as coroutines that
 * run alongside the game's frames. ListSlides sorts and pairs the files once at the start, and
 * ShowSlides then awaits ShowSlide for each entry, which loads its files only when its turn comes.
 * A skip ends the whole show, while a slide that cannot be shown is passed over. The overlay
 * picture and the hidden pointer are undone by destructors, so every early return restores the
 * screen.
 */
#include "game/flow/slide_show.h"

#include "core/commands/clock.h"
#include "core/gm/gm_random.h"
#include "game/application/ctn_app.h"
#include "game/application/input_routing.h"
#include "game/application/maps/map_start.h"
#include "game/application/menu_sounds.h"
#include "game/application/skip_request.h"
#include "game/flow/replays.h"
#include "game/image_overlay.h"
#include "game/map/document/challenge.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "hms/view/viewport.h"
#include "input/port.h"
#include "platform/text.h"
#include "plug/file/file_img.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/engine.h"

#include <algorithm>
#include <bit>

using FFiles = std::vector<CMwNodRef<CSystemFid>>;

// Cuts at the first dot, or keeps the whole name if there is none. Tags stay in: "a#Rand,Fr.dds"
// gives "a#Rand,Fr", so a replay and its picture must carry the same tags to match.
static CFastStringInt GetSlideName(const CSystemFid& file) { return file.FileName.substr(0, file.FileName.find(u'.')); }

static FFiles ListSlideFiles(CSystemFids& folder, u32 classId, std::u16string_view tag)
{
    FFiles files, candidates;
    for (CSystemFid* const file : folder.GetAllChildFidByClassId(classId)) {
        const CFastStringInt name = GetSlideName(*file);
        const size_t mark = name.find(u'#');
        bool isCandidate = false, isMeant = false, isOfOthers = false;
        if (mark != name.npos)
            for (const CFastStringInt& each : Split(name.substr(mark), u"#,", true)) {
                // An empty piece would equal the default empty `tag` and let a file through
                // despite its other tags.
                if (each.empty()) continue;
                (each == u"Rand" ? isCandidate : each == tag ? isMeant : isOfOthers) = true;
            }
        // One matching tag outweighs foreign ones: with `tag` "Fr", "a#Fr,De" is listed and
        // "a#Rand,Fr" joins the draw, while with "It" both are dropped.
        if (!isOfOthers || isMeant) (isCandidate ? candidates : files).push_back(file);
    }
    std::ranges::sort(files, [](const auto& a, const auto& b) { return CompareNoCase(a->FileName, b->FileName) < 0; });
    // Added after the sort, so the drawn file comes last whatever its name.
    if (!candidates.empty()) files.push_back(candidates[GmRandInt(0, s32(candidates.size()) - 1)]);
    return files;
}

std::vector<SGameSlide> ListSlides(CSystemFids& folder, std::u16string_view tag)
{
    folder.Browse(false);
    const FFiles replays = ListSlideFiles(folder, ClassIdOf<CGameCtnReplayRecord>, tag);
    const FFiles pictures = ListSlideFiles(folder, ClassIdOf<CPlugFileImg>, tag);
    std::vector<SGameSlide> slides;
    for (const auto& replay : replays) {
        const auto picture = std::ranges::find_if(
            pictures, [&](const auto& each) { return EqualsNoCase(GetSlideName(*each), GetSlideName(*replay)); });
        slides.push_back({ replay, picture == pictures.end() ? nullptr : *picture });
    }
    if (replays.empty())
        for (const auto& picture : pictures) slides.push_back({ .Picture = picture });
    return slides;
}

float GetSlideOpacity(u32 time, u32 duration, u32 fade)
{
    // Avoids the division by zero below, and gives full opacity at any time, even after
    // `duration`.
    if (fade == 0) return 1;
    // The subtraction is unsigned and would wrap to a huge value once `time` exceeds `duration`.
    const u32 left = time < duration ? duration - time : 0;
    const float shown = std::min({ float(time) / float(fade), float(left) / float(fade), 1.f });
    // The fourth power keeps the ends of the fade dark for longer. With a duration of 5000 and a
    // fade of 500, times 250 and 4750 both give 0.5, and so an opacity of 0.0625.
    return shown * shown * shown * shown;
}

namespace {

// A picture that fills the screen. It lies above the menus, but below the system overlay, system dialogs and basic
// dialogs.
class CSlidePicture {
public:
    CSlidePicture(CHmsViewport* viewport, CPlugFileImg& image) : m_Viewport(viewport)
    {
        constexpr u32 kPriority = 10;
        m_Scene->SetOverlayRect({ -1, -1 }, { 1, 1 });
        m_Mobil = CreateScene2dImageMobil(*m_Scene, image);
        if (viewport) viewport->AddOverlayZone(*m_Scene->GetZone(), kPriority);
    }
    // A copy would remove the same zone and mobil a second time in its destructor.
    CSlidePicture(const CSlidePicture&) = delete;
    ~CSlidePicture()
    {
        if (m_Viewport) m_Viewport->RemoveOverlayZone(*m_Scene->GetZone());
        m_Mobil->RemoveFromScene();
    }
    void SetOpacity(float opacity) const
    {
        CPlugShader* const shader = m_Mobil->GetTree()->GetShader();
        // `opacity` must lie between 0 and 1 to fit the byte, as the results of GetSlideOpacity
        // do; 0.0625 becomes 15.
        if (m_Viewport && shader) m_Viewport->SetShaderAlpha(*shader, u8(opacity * 255));
    }

private:
    const CMwNodLink<CHmsViewport> m_Viewport;
    const CMwNodRef<CScene2d> m_Scene = new CScene2d;
    CMwNodRef<CSceneMobil> m_Mobil;
};

CMwNodRef<CPlugFileImg> LoadSlidePicture(const CMwNodRef<CSystemFid>& file)
{
    const auto image = file ? LoadNodRefFromFid<CPlugFileImg>(*file) : nullptr;
    // Both sides must be powers of two: 1024 x 512 passes, 800 x 600 does not. A side of zero
    // fails as well.
    const bool canBeShown =
        image && std::has_single_bit(image->Layout().Width) && std::has_single_bit(image->Layout().Height);
    return canBeShown ? image : nullptr;
}

enum class ESlideEnd { WasShown, WasSkipped, CannotBeShown };

// `app` and `show` are references that must outlive the coroutine; ShowSlides keeps `show` in its
// own frame while it waits.
CMwRoutineOf<ESlideEnd> ShowSlide(CGameCtnApp& app, const SSlideShow& show, SGameSlide slide, bool isLast)
{
    const auto replay = slide.Replay ? LoadNodRefFromFid<CGameCtnReplayRecord>(*slide.Replay) : nullptr;
    // A replay without a map counts as none, so the slide falls back on its picture.
    const bool hasReplay = replay && replay->GetChallenge();
    const CMwNodRef<CPlugFileImg> image = LoadSlidePicture(slide.Picture);
    if (!image && !hasReplay) co_return ESlideEnd::CannotBeShown;
    std::optional<CSlidePicture> picture;
    if (image) picture.emplace(app.Viewport.Get(), *image);
    // Gives the picture a frame to appear before the map is loaded behind it.
    if (image && hasReplay) co_await NextFrame();

    std::optional<CSceneClipPlayback> stage;
    if (hasReplay) {
        // OnCmdLineReplay loads the title of the map, or else one that has the map's environment.
        if (!app.IsQuitting()) co_await app.OnCmdLineReplay(replay->GetChallenge());
        co_await StartChallengeMinimal(app, replay->GetChallenge(), false);
        if (!app.GetChallenge()) co_return ESlideEnd::CannotBeShown;
        stage.emplace(app, *replay);
        PlayChallengeMusic(app, CGameMenuSounds::Replay, true);
        stage->Play(true);
    }
    const bool isHeld = show.HoldsLast && isLast;
    // The clock starts after loading, so a slow map takes nothing from the time of the slide.
    for (const u32 start = MwGetTime(EMwClock::Computer);; co_await NextFrame()) {
        const u32 time = MwGetTime(EMwClock::Computer) - start;
        if ((!show.HoldsLast || isLast) && IsSkipRequested(app)) co_return ESlideEnd::WasSkipped;
        // The end of the replay ends the slide, whatever `DurationMs` says, and even if the slide
        // is the held last one.
        if (stage && !stage->IsPlaying()) co_return ESlideEnd::WasShown;
        if (!stage && !isHeld && time > show.DurationMs) co_return ESlideEnd::WasShown;
        if (stage && time > show.FadeMs) picture.reset();
        // A picture that is shown before a replay does not fade in, but only out.
        if (picture)
            picture->SetOpacity(GetSlideOpacity(stage ? time + show.FadeMs : time,
                                                stage ? 2 * show.FadeMs : show.DurationMs, show.FadeMs));
    }
}

// Hides the mouse pointer, which would lie over the pictures.
class CHiddenPointer {
public:
    explicit CHiddenPointer(CInputPort& port) : m_Port(&port) { port.SetMouseVisibility(EMouseVisibility::ForceHide); }
    CHiddenPointer(const CHiddenPointer&) = delete;
    ~CHiddenPointer() { m_Port->SetMouseVisibility(EMouseVisibility::Auto); }

private:
    const CMwNodRef<CInputPort> m_Port;
};

} // namespace

CMwRoutineOf<bool> ShowSlides(CGameCtnApp& app, SSlideShow show)
{
    if (!show.Folder || !app.InputPort || app.Game.IsDedicatedServer) co_return false;
    // No tag is passed, so files with any tag other than "Rand" are left out.
    const std::vector<SGameSlide> slides = ListSlides(*show.Folder);
    const CHiddenPointer hidden(*app.InputPort);
    // the keys of the menus work during the show, so that the player can end it
    const std::shared_ptr<void> keys = app.InputRouting->KeepMenuKeysActive();
    // `slide` must stay a reference into `slides`, because the last one is recognised by its
    // address.
    for (const SGameSlide& slide : slides)
        if (co_await ShowSlide(app, show, slide, &slide == &slides.back()) == ESlideEnd::WasSkipped) co_return true;
    co_return false;
}

// Returns a folder of the game's data, because the slides come with the game.
static CMwNodRef<CSystemFids> GetSlideFolder(s32 kind)
{
    return UserFolders().GetFolder(SSystemStdFolders::kInData, kind);
}

CMwRoutine ShowIntroSlides(CGameCtnApp& app)
{
    if (!app.Config || app.Config->IsSkipRollingDemo) co_return;
    co_await ShowSlides(app, { .Folder = GetSlideFolder(kIntroSlidesFolder) });
}

CMwRoutine CGameCtnApp::QuitGameInternal_DoOutro()
{
    // Without a fade the held picture keeps full opacity after `DurationMs` has passed.
    co_await ShowSlides(*this, { .Folder = GetSlideFolder(kExitSlidesFolder), .FadeMs = 0, .HoldsLast = true });
}
