/*
 * Shows a picture, film or map behind the menus while the background is enabled and not hidden.
 * The setters store their value and call Update, which calls Start or Stop when visibility and
 * `m_IsRunning` disagree. A new source is preceded by Stop, so that Update loads it afresh. Start
 * prefers a map to a single picture, and that to a folder. While running, Update also sets the
 * flying speed and puts the current image into the label "QuadBg".
 */
#include "game/dialogs/editing/menu_background.h"

#include "control/label.h"
#include "control/lookup.h"
#include "core/commands/clock.h"
#include "core/gm/gm_random.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/light_maps.h"
#include "game/application/media_context.h"
#include "game/clips/clip_viewer.h"
#include "game/clips/replay_clip.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/replays/replay_record.h"
#include "platform/text.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_video.h"
#include "scene/effects/colour/bloom.h"
#include "scene/effects/fx_mgr.h"
#include "scene/effects/fx_nod.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/paths.h"

#include <algorithm>
#include <map>

MW_PART_TABLE(CMenuBackground, MenusPart<CMenuBackground>) = { 0x2C8, {} };

CMenuBackground::~CMenuBackground()
{
    Stop();
    // Another background may have been registered since, and that one must stay.
    if (Menus.Background == static_cast<SGameMenuBackground*>(this)) Menus.Background = nullptr;
}

// Choosing and showing the background.

std::vector<CMenuBackground::SPair> CMenuBackground::PairFiles(CSystemFids& folder)
{
    constexpr std::u16string_view kIntro = u"intro";
    // The pairs of an intro and the picture that follows it, by the name of the picture. A name has several pairs if
    // several files have the same name.
    std::map<std::u16string, std::vector<SPair>> pairs;
    // The class id of ".avi" and ".bik" films, which have no class in this engine.
    constexpr u32 kFilms[] = { 0x0905F000 };
    for (CSystemFid* const file : folder.GetAllChildFidByClassId(ClassIdOf<CPlugFileImg>, kFilms)) {
        const std::u16string name = FoldCase(PathGetFileNameNoExt(file->FileName));
        const bool isIntro = name.starts_with(kIntro);
        // The key is the folded name without "intro", so "IntroDawn" and "Dawn" meet under "dawn".
        std::vector<SPair>& ofName = pairs[isIntro ? name.substr(kIntro.size()) : name];
        const auto place = isIntro ? &SPair::Intro : &SPair::Loop;
        // Fills the first pair whose place is still free. Two pictures named "Dawn" and one
        // "IntroDawn" give two pairs, of which the first has the intro.
        const auto free = std::ranges::find_if(ofName, [&](const SPair& pair) { return !(pair.*place); });
        (free == ofName.end() ? ofName.emplace_back() : *free).*place = file;
    }
    std::vector<SPair> list;
    for (auto& [name, ofName] : pairs) std::ranges::move(ofName, std::back_inserter(list));
    return list;
}

void CMenuBackground::Start()
{
    // Set even if nothing can be loaded below, so that Update does not try again on every call.
    m_IsRunning = true;
    if (m_Map) return StartMap();
    std::vector<SPair> pairs;
    if (m_Picture)
        pairs.push_back({ .Loop = m_Picture.Get() });
    else if (m_Folder)
        pairs = PairFiles(*m_Folder);
    // Compares the same file that the loop below stores: the picture, or the intro if there is no
    // picture.
    const auto isShown = [&](const SPair& pair) {
        return m_LastShownFile && (pair.Loop ? pair.Loop : pair.Intro) == m_LastShownFile.Get();
    };
    // Takes another intro and picture than last time. The last ones come again only if no others can be loaded, for
    // example because these are films, which need a decoder.
    const auto former = std::ranges::stable_partition(pairs, std::not_fn(isShown)).begin();
    // `others` counts the pairs at the front that were not shown last time. Of three pairs with
    // one shown, it is 2, then 1, then 0; from 1 down, the first pair is taken, so the shown one
    // comes last. A pair is erased once tried, which ends the loop even if no file loads.
    for (s32 others = s32(former - pairs.begin()); !pairs.empty() && !m_Intro && !m_Loop; --others) {
        const auto pair = pairs.begin() + (others > 1 ? GmRandInt(0, others - 1) : 0);
        m_LastShownFile = pair->Loop ? pair->Loop.Get() : pair->Intro.Get();
        if (pair->Intro) m_Intro = LoadNodRefFromFid<CPlugFileImg>(*pair->Intro);
        if (pair->Loop) m_Loop = LoadNodRefFromFid<CPlugFileImg>(*pair->Loop);
        pairs.erase(pair);
    }
    if (auto* const intro = NodAs<CPlugFileVideo>(m_Intro.Get()))
        intro->IsLooping = Menus.App && Menus.App->MenuBackground_MustLoopIntro;
    if (auto* const loop = NodAs<CPlugFileVideo>(m_Loop.Get())) loop->IsLooping = true;
}

// Makes `m_Map` the current map of the application, so that any other map that starts takes its place.
void CMenuBackground::StartMap()
{
    CGameCtnApp* const app = Menus.App.Get();
    // If another map is loaded, `m_Viewer` stays empty and the menus' own image is shown. Update
    // does not try again until Stop has run.
    if (!app || app->Game.IsDedicatedServer || app->GetChallenge()) return;
    app->SetChallenge(m_Map.Get());
    app->CreateChallengeScene();
    // Without a scene nothing can play, so the map set above is taken out again.
    if (!app->GameScene) return app->UnloadChallenge();
    m_Lighting.Start(HmsLightMapComputeCurrent(*app));
    const auto film = m_Replay ? GetReplayClip(*m_Replay, { .WithCamera = true }) : nullptr;
    PlayClipInScene(*app, film ? film : m_Map->ClipIntro);
    m_Viewer = app->ClipViewer.Get();
}

void CMenuBackground::Stop()
{
    m_IsRunning = false;
    m_Lighting.Abort();
    // The link is empty once the viewer is gone, as when another map has taken over. That map must
    // not be unloaded here.
    if (m_Viewer) Menus.App->UnloadChallenge();
    m_Intro = m_Loop = {};
}

void CMenuBackground::Update()
{
    if (IsVisible() != m_IsRunning) m_IsRunning ? Stop() : Start();
    if (!m_IsRunning) return;
    if (IsMapShown()) {
        const u32 now = MwGetTime(EMwClock::Computer);
        // Without a warp, 100 seconds are passed, which gives the usual speed. The comparison also
        // keeps the unsigned difference from wrapping.
        m_Viewer->SetPlaySpeed(
            GetWarpSpeed(m_LastWarpStartMs && now > *m_LastWarpStartMs ? float(now - *m_LastWarpStartMs) / 1000 : 100));
    }
    const auto* const film = NodAs<CPlugFileVideo>(m_Intro.Get());
    const bool hasIntroEnded = film && !film->IsLooping && film->IsFinished();
    // The intro gives way only when it has ended and a picture exists. One that loops never ends,
    // and one without a picture stays.
    const CMwNodRef<CPlugFileImg>& image = m_Intro && (!m_Loop || !hasIntroEnded) ? m_Intro : m_Loop;
    // Only this label gets the picture, because the labels of all pages can share its bitmap.
    auto* const picture = FindNamed<CControlLabel>(Menus.FindPage("FrameTemplate"), "QuadBg");
    CPlugBitmap* const bitmap = picture ? picture->Bitmap.Get() : nullptr;
    if (!bitmap) return;
    // Saved once, before SetImage first replaces it. The optional tells "not saved yet" from a
    // saved null.
    if (!m_ImageOfMenus) m_ImageOfMenus = bitmap->Image;
    const CMwNodRef<CPlugFileImg>& shown = image ? image : *m_ImageOfMenus;
    if (bitmap->Image != shown) bitmap->SetImage(shown);
}

// Settings.

void CMenuBackground::SetEnabled(bool isEnabled)
{
    m_IsEnabled = isEnabled;
    Update();
}

void CMenuBackground::HideOrUndoHide(bool isHidden)
{
    // Calls are counted: after true, true, false the background is still hidden. A surplus false
    // is ignored at zero, where the count would wrap.
    if (isHidden)
        ++m_HideCount;
    else if (m_HideCount != 0)
        --m_HideCount;
    Update();
}

void CMenuBackground::SetFolder(CSystemFids* folder)
{
    if (folder == m_Folder.Get()) return;
    m_Folder = folder;
    Stop();
    Update();
}

void CMenuBackground::SetPicture(CSystemFid* picture)
{
    if (picture == m_Picture.Get()) return;
    m_Picture = picture;
    Stop();
    Update();
}

void CMenuBackground::SetMap(const CMwNodRef<CGameCtnChallenge>& map, const CMwNodRef<CGameCtnReplayRecord>& replay)
{
    if (map == m_Map && replay == m_Replay) return;
    m_Map = map;
    m_Replay = replay;
    // Relies on `m_Viewer` and not on `m_Map`, so the new map can be stored beforehand.
    Stop();
    Update();
}

bool CMenuBackground::IsMapShown() const
{
    return m_Viewer && m_Viewer->GetStatus() == CGameCtnMediaClipViewer::EStatus::Running;
}

static float SmoothStep(float x)
{
    x = std::clamp(x, 0.f, 1.f);
    // Rises from 0 to 1 with no slope at either end; 0.5 gives 0.5.
    return x * x * (3 - 2 * x);
}

float CMenuBackground::GetWarpSpeed(float seconds)
{
    constexpr float kFastest = 10, kRise = 0.1f, kHeld = 0.3f, kFall = 1.5f;
    // Rises within 0.1 s, holds until 0.3 s and falls until 1.8 s. At 0.05 s the share is 0.5 and
    // the speed 1 + 9 * 0.5 = 5.5. Both branches give 1 at 0.3 s, so the speed does not jump.
    const float share = seconds < kHeld ? SmoothStep(seconds / kRise) : 1 - SmoothStep((seconds - kHeld) / kFall);
    return 1 + (kFastest - 1) * share;
}

void CMenuBackground::SetupFrame(CGameMenuFrame& frame, EMenuPage page)
{
    // The exchange stands first so that the page is recorded even when it is a main page. Showing
    // the same page again starts no warp.
    if (std::exchange(m_LastPage, page) != page && !IsMainPage(page)) m_LastWarpStartMs = MwGetTime(EMwClock::Computer);
    CScene3d* const scene = Menus.Menus ? Menus.Menus->BackgroundScene.Nod.Get() : nullptr;
    CSceneFxNod* bloom = nullptr;
    if (const CSceneFxMgr* const effects = scene ? scene->GetSceneFxMgr() : nullptr)
        effects->FindFx(ClassIdOf<CSceneFxBloom>, &bloom);
    if (bloom) bloom->SetIsActive(frame.AllowBgCamera);
    // The picture gives way to a map that is playing or to the menus' own scene.
    SetControlVisible(FindControlByName(&frame, "QuadBg"), !IsMapShown() && !scene);
}
