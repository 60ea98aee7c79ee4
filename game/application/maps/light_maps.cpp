/*
 * Supplies the light map for a map's decoration, from the cache if possible and by computing it
 * otherwise. HmsLightMapCompute leads the way: it sets the place in the cache, tries to load from
 * there, lets Compute do the work over many frames if that fails, and finally renews the decals.
 * Compute shows a wait message with the progress and lets the user cancel. Apart from this,
 * IsMapLightMapUsable judges a decoration by the header of its file.
 */
#include "game/application/maps/light_maps.h"

#include "core/commands/clock.h"
#include "core/scoped_value.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/load_screen.h"
#include "game/application/translated.h"
#include "game/map/catalog/catalog.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/menus/dialog_answers.h"
#include "game/scene/game_scene.h"
#include "hms/lightmap/compute/renderer.h"
#include "hms/lightmap/light_map.h"
#include "hms/zone.h"
#include "hms/zone_overlay.h"
#include "scene/decals/decals_manager.h"
#include "scene/scene3d.h"
#include "system/read_header_chunk.h"

namespace {

// The key joins the map's content with its decoration and two settings of the light map. If one of
// them changes, the key changes too, and the lighting of the former state is no longer found under
// it.
SHmsLightMapCacheKey MakeCacheKey(CGameCtnChallenge& map, const CHmsLightMap& lightMap)
{
    const SGameCtnIdentifier& decoration = map.GetDecorationIdentifier();
    return { map.GetContentHash(), decoration.Collection, decoration.Id, lightMap.Param.IsBump,
             lightMap.Param.SkipTyTz };
}

// While this object lives, the scene shows no effects, and wait messages stay open even if the user answers them. The
// destructor restores the former state, however the computation ends.
class CWhileComputing {
public:
    // The former values are read in the initializers, before the body turns the effects off. The
    // scene may be null, and then only the dialogs are changed.
    CWhileComputing(CGameDialogs& dialogs, CScene3d* scene)
        : m_Dialogs(&dialogs), m_Scene(scene), m_HadFx(scene && scene->GetFxEnabled()),
          m_KeptAnsweredWaitMessages(std::exchange(dialogs.KeepsAnsweredWaitMessages, true))
    {
        if (scene) scene->SetFxEnabled(false);
    }
    // A copy would restore the former state a second time, and too early.
    CWhileComputing(const CWhileComputing&) = delete;
    ~CWhileComputing()
    {
        m_Dialogs->KeepsAnsweredWaitMessages = m_KeptAnsweredWaitMessages;
        if (m_Scene) m_Scene->SetFxEnabled(m_HadFx);
    }

private:
    // The references keep both objects alive until the destructor has used them, even though
    // frames pass in between.
    const CMwNodRef<CGameDialogs> m_Dialogs;
    const CMwNodRef<CScene3d> m_Scene;
    const bool m_HadFx, m_KeptAnsweredWaitMessages;
};

CFastStringInt GetQualityName(EHmsLightMapQuality quality)
{
    // Takes the name by its position, so the values of the enumeration must count up from 0
    // without gaps.
    return Translated(WidenLatin1(EnumOf<EHmsLightMapQuality>.Values.begin()[u32(quality)]));
}

// The first case that applies decides: an error, then cancelling, then a computation that has not
// named a step yet. Cancelling is recognized by a quality below the one that was wanted, because
// Compute lowers it for that purpose.
CFastStringInt DescribeProgress(const CHmsLightMap::SComputeOut& out, const CHmsLightMap& lightMap,
                                EHmsLightMapQuality wanted, EHmsLightMapQuality now, u32 elapsedMs)
{
    const CFastStringInt what = FormatArgs(u"%1 (%2)", { Translated(u"Computing shadows"), GetQualityName(wanted) });
    if (!out.ErrorText.empty()) return what + u" (" + out.ErrorText + u")...";
    if (now < wanted) return what + u" (" + Translated(u"Cancelling") + u")...";
    if (out.StepText.empty()) return what + u"...";
    // For example, 125000 ms are 125 seconds and appear as "02:05". There are no hours: 3700
    // seconds appear as "61:40".
    const u32 seconds = elapsedMs / 1000;
    return what + u" (" + out.StepText + u")...\n" +
           FormatArgs(Translated(u"%1 texel/m, time elapsed: %2"),
                      { Widen(Format("%.2f", lightMap.GetTexelDensity())),
                        Widen(Format("%02u:%02u", seconds / 60, seconds % 60)) });
}

// Takes its arguments by value, except for the application, because the routine goes on after its
// caller's statement may have ended. The application must outlive it.
CMwRoutine Compute(CGameCtnApp& app, CMwNodRef<CHmsLightMap> lightMap, CMwNodRef<CScene3d> scene,
                   SLightMapRequest request, EHmsLightMapQuality quality)
{
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    // Ends the progress of loading before a wait message with its own progress opens.
    if (app.LoadProgress) app.LoadProgress->Finish();
    // Stands outside the block, because its error text is needed after the wait message and the
    // guard are gone.
    CHmsLightMap::SComputeOut out;
    {
        // Keeps the quality that was asked for, since `quality` drops when the user cancels.
        const EHmsLightMapQuality wanted = quality;
        const u32 start = MwGetTime(EMwClock::Computer);
        const CShownDialog dialog(
            *dialogs, dialogs->DoWaitMessage({ .Message = DescribeProgress(out, *lightMap, wanted, quality, 0),
                                               .HasProgress = quality > EHmsLightMapQuality::VeryFast,
                                               .Abort = u"Cancel" }));
        // Is declared after the dialog and so destroyed before it: the former state of the dialogs
        // is back when the wait message ends.
        const CWhileComputing guard(*dialogs, scene.Get());
        const CScopedValue savesEachBounce(lightMap->SavesEachBounce, request.SavesEachBounce);
        CMwRoutine driver = lightMap->ComputeLighting_CancelByDisablingShadows(out, nullptr, request.ChecksSolidTimes,
                                                                               quality, request.AcceptsSmallCache);
        // Each Resume does a part of the work. The wait for the next frame at the end of the loop
        // lets the program go on in between.
        while (driver.Resume()) {
            // Cancelling does not leave the loop. It lowers the quality to the least one, and the
            // driver still runs to its own end.
            if (dialog.IsWaitCancelled()) quality = EHmsLightMapQuality::VeryFast;
            dialog.SetProgress(out.Progress);
            const u32 elapsedMs = MwGetTime(EMwClock::Computer) - start;
            dialog.SetMessage(DescribeProgress(out, *lightMap, wanted, quality, elapsedMs));
            co_await NextFrame();
        }
        // Turns the shadows on again if the computation has reduced them.
        if (CHmsLightMapRenderer* const renderer = CHmsLightMapRenderer::Get(); renderer && out.ShadowsReduced)
            renderer->EnableShadows(true);
    }
    if (!out.ErrorText.empty())
        co_await ShowMessage(dialogs, Translated(u"Shadow computation disabled") + u" (" + out.ErrorText + u")");
}

// Renews the decals after a change of the light map, because they are lit like the surfaces that they lie on.
CMwRoutine RenewDecals(CGameCtnApp& app, CMwNodRef<CSceneDecalsManager> decals)
{
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    // During loading no second dialog is opened over the load progress.
    const bool isLoading = app.LoadProgress && app.LoadProgress->GetState() != CGameLoadProgress::EState::Idle;
    // Lives until the routine ends, so the message stays open while the decals are renewed.
    std::optional<CShownDialog> dialog;
    if (!isLoading)
        dialog.emplace(*dialogs,
                       dialogs->DoWaitMessage({ .Message = Translated(u"Generating decals"), .Abort = u"Cancel" }));
    co_await decals->OnLightmapChange();
}

// The header chunk of a decoration that tells whether it has a light map, and whether that is made for HDR.
struct SLightMapHeader {
    // The byte before Level is read only to get past it, and its value is dropped.
    void Archive(CClassicArchive& archive) { DoFields(archive, u8(), Level); }
    u32 Level = 0;
};

} // namespace

bool IsMapLightMapUsable(const SGameCtnIdentifier& decoration)
{
    constexpr u32 kNoLightMap = 1, kHdr = 3;
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    const CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(decoration.Collection) : nullptr;
    const CGameCtnArticle* const article = chapter ? chapter->FindArticle(decoration) : nullptr;
    SLightMapHeader header;
    // In doubt the answer is true: an unknown decoration, one without a file or one without this
    // chunk is not ruled out.
    if (!article || !article->CollectorFid || !ReadHeaderChunk(*article->CollectorFid, 0x03038001, header)) return true;
    return header.Level != kNoLightMap && header.Level != kHdr;
}

// Returns the light map even if it is not ready for rendering; PrepareChallengeLightMap is
// stricter. The result is null if the map has no decoration, no mood or no light map.
CMwNodRef<CHmsLightMap> SetLightMapCacheLocation(const CGameCtnApp& app, CGameCtnChallenge& map)
{
    const CGameCtnDecorationMood* const mood = map.Decoration ? map.Decoration->DecoMood.Get() : nullptr;
    const CMwNodRef<CHmsLightMap> lightMap = mood ? mood->HmsLightMap.Nod : nullptr;
    if (!lightMap) return nullptr;
    const SHmsLightMapCacheKey key = MakeCacheKey(map, *lightMap);
    lightMap->SetCacheLocation(app.CacheFolder.Get(), &key, app.CacheFolder.Get(), map.LightMapCacheSmall);
    return lightMap;
}

CMwNodRef<CHmsLightMap> PrepareChallengeLightMap(const CGameCtnApp& app, CGameCtnChallenge& map)
{
    const CMwNodRef<CHmsLightMap> lightMap = SetLightMapCacheLocation(app, map);
    // The cache location has been set even if null is returned here.
    return lightMap && lightMap->IsRenderReady ? lightMap : nullptr;
}

CMwRoutine HmsLightMapCompute(CGameCtnApp& app, CMwNodRef<CGameScene> scene, CMwNodRef<CGameCtnChallenge> map,
                              SLightMapRequest request)
{
    const CMwNodRef<CHmsLightMap> lightMap = PrepareChallengeLightMap(app, *map);
    if (!lightMap) co_return;
    const CMwNodRef<CScene3d> scene3d = scene->GetScene();
    EHmsLightMapQuality quality = request.Quality.value_or(CHmsLightMap::QualityFromConfig());
    // Comes before the cache is asked, so the lookup also uses the lowered quality.
    if (!lightMap->CanComputeOnDevice(nullptr)) quality = EHmsLightMapQuality::VeryFast;
    const CMwNodRef<CSceneDecalsManager> decals = scene3d ? scene3d->GetManager<CSceneDecalsManager>() : nullptr;
    // If the cache has the lighting, the block is skipped and only the steps after it run. If it
    // has not, and the request forbids computing, the routine ends and leaves the decals as they
    // are.
    if (!lightMap->ComputeLightingFromCache(request.ChecksSolidTimes, quality, request.AcceptsSmallCache,
                                            request.MayCompute)) {
        if (!request.MayCompute) co_return;
        // Must come before Compute, because frames are shown while the light map changes.
        // RenewDecals makes up for it below.
        if (decals) decals->SetLightmapInvalid();
        co_await Compute(app, lightMap, scene3d, request, quality);
    }
    // Needed whether the lighting was loaded or computed, so it stands behind both paths.
    if (CHmsZone* const zone = scene->GetZone()) zone->PreparePackerPicking();
    if (decals) co_await RenewDecals(app, decals);
}

CMwRoutine HmsLightMapComputeCurrent(CGameCtnApp& app, SLightMapRequest request)
{
    // Does nothing unless both a scene and a map are loaded.
    if (app.GameScene && app.GetChallenge())
        co_await HmsLightMapCompute(app, app.GameScene, app.GetChallenge(), request);
}
