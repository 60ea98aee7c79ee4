/*
 * Lights the maps of each known title and packs their light maps into one zip archive per title.
 * Run first looks for settings that rule the work out, then hands the titles one by one to
 * LightTitle, which loads the title, lists its maps and passes each file to Light. Light loads the
 * map, computes its light where needed and gives back the stored light map for the archive. The
 * steps are coroutines that share one run object, which holds the stop flag, the count and the
 * report. Trouble with one map becomes a line of the report, shown once at the end, and the run
 * goes on.
 */
#include "game/flow/titles/compute_shadows.h"

#include "control/label.h"
#include "control/lookup.h"
#include "core/log.h"
#include "core/scoped_value.h"
#include "core/text/format.h"
#include "game/application/maps/light_maps.h"
#include "game/application/maps/load.h"
#include "game/application/maps/map_start.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/flow/main_loop.h"
#include "game/flow/titles/known_titles.h"
#include "game/flow/titles/load.h"
#include "game/map/collection_names.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/scene/stage/thumbnail.h"
#include "game/session/downloads/updater_list.h"
#include "hms/lightmap/cache/container.h"
#include "hms/lightmap/light_map.h"
#include "hms/view/viewport.h"
#include "platform/files.h"
#include "plug/container/file_zip.h"
#include "scene/pocs/camera.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file_operations.h"

#include <algorithm>

using FMapInfo = CMwNodRef<CGameCtnChallengeInfo>;

// Returns the first reason that rules out the computation, or null if there is none. Low quality
// is an obstacle only when the result is meant for everybody: with /user or /useronly, isForAll is
// false and the last check is skipped.
static const char16_t* FindObstacle(bool isForAll)
{
    const CHmsLightMap::SDisplayCaps caps = CHmsLightMap::GetDisplayCaps(true);
    if (!CHmsLightMap::CanUseLevel(3, true)) return u"Video caps are too low to compute LightMaps!";
    if (!caps.IsEnabled) return u"LightMaps are disabled. Please check in the launcher.";
    if (isForAll && caps.IsLowQuality)
        return u"LightMaps bumpTxTyTz is disabled. Please select VeryNice in the launcher.";
    return nullptr;
}

namespace {

class CShadowRun {
public:
    explicit CShadowRun(CGameDrovaSphere& app);
    CShadowRun(const CShadowRun&) = delete;
    // The run lives in the frame of the coroutine that created it, so this also cleans up if that
    // coroutine is destroyed while it waits. The map goes before the title it was loaded under.
    ~CShadowRun()
    {
        m_App.UnloadChallenge();
        UnloadTitle(m_App);
    }
    CMwRoutine Run();

private:
    bool Has(const char* option) const { return m_App.CommandLine.FindOption(option); }
    std::vector<FMapInfo> ListMaps(const CGameDrovaTitle& title) const;
    CMwRoutine LightTitle(FTitle title);
    // Returns the file with the light map of a map, and computes the light first if needed. If there is no light map in
    // the end, adds a line to the report and returns null.
    CMwRoutineOf<CMwNodRef<CSystemFid>> Light(CSystemFid& file);
    void UpdateMapFile(CSystemFid& file, CGameCtnChallenge& map, CHmsLightMap& lightMap);
    CMwRoutineOf<CFastStringInt> Compute();      // returns the reason if the computation fails
    CMwRoutine Pause(const CFastStringInt& map); // lets the user cancel before the next map
    void Report(const CSystemFid& file, std::u16string_view what);

    CGameDrovaSphere& m_App;
    const bool m_IsForAll; // true: leaves out the user's own maps, which others do not have
    // Light is computed with m_Wanted, while m_Accepted is the quality used to ask whether an
    // existing light map is valid. They differ for Ultra alone.
    EHmsLightMapQuality m_Wanted = EHmsLightMapQuality::Default, m_Accepted = m_Wanted;
    bool m_HasMaps = false;
    // The user has stopped the computation. Light maps that exist already are still packed.
    bool m_IsStopped = false;
    u32 m_Computed = 0;
    CFastStringInt m_Report;
};

// Has() reads m_App, so m_App must stay declared before m_IsForAll: members are initialized in the
// order of their declaration.
CShadowRun::CShadowRun(CGameDrovaSphere& app) : m_App(app), m_IsForAll(!Has("/user") && !Has("/useronly"))
{
    const CFastString text = ToUtf8(app.CommandLine.GetOptionText("/LmQuality"));
    u32 index = 0;
    for (const char* const name : EnumOf<EHmsLightMapQuality>.Values) {
        // A name matches either the whole text or its first word, so "high fast" selects a quality
        // named "High". If nothing matches, both qualities stay at Default.
        if (EqualsNoCase(text, name) || EqualsNoCase(text.substr(0, text.find_first_of(" \t")), name))
            m_Wanted = m_Accepted = EHmsLightMapQuality(index);
        ++index;
    }
    // Ultra is only asked for when computing. Validity is still checked against Default, before
    // and after the computation.
    if (m_Wanted == EHmsLightMapQuality::Ultra) m_Accepted = EHmsLightMapQuality::Default;
}

// Computes the light of the current map. Returns what the player would be told, for the report.
CMwRoutineOf<CFastStringInt> CShadowRun::Compute()
{
    CFastStringInt error;
    // The routine is resumed by hand instead of awaited, so that after each step a message it has
    // opened can be read and closed here. The text of the last such message is the error.
    CMwRoutine routine =
        HmsLightMapComputeCurrent(m_App, { .Quality = m_Wanted, .AcceptsSmallCache = false, .ChecksSolidTimes = true });
    while (routine.Resume()) {
        const CMwNodRef<CGameMenu>& menu = m_App.BasicDialogs->Dialogs;
        CGameMenuFrame* const frame = menu && menu->IsDisplayed ? menu->GetCurrentFrame() : nullptr;
        if (frame && frame->GetIdName() == "FrameMessage") {
            if (const auto* const label = FindNamed<CControlLabel>(frame, "LabelMessage")) error = label->GetText();
            m_App.BasicDialogs->HideDialogs();
        }
        co_await NextFrame();
    }
    co_return error;
}

void CShadowRun::Report(const CSystemFid& file, std::u16string_view what)
{
    // A line looks like "<full path>" No local cache found, and ends with CR LF. It goes to the
    // log at once and to the player when the run ends.
    const CFastStringInt line = FormatArgs(u"\"%1\" %2\r\n", { file.GetFullFileName(), what });
    Log(ToUtf8(line));
    m_Report += line;
}

std::vector<FMapInfo> CShadowRun::ListMaps(const CGameDrovaTitle& title) const
{
    const std::vector<CFastString> wanted = Split(ToUtf8(m_App.CommandLine.GetOptionText("/collections")), ",", true);
    std::vector<CMwId> collections;
    for (const auto& file : title.CollectionFids) {
        // A collection counts if its id is assigned and its name is in the list, whatever the case
        // or the blanks around it: "/collections=Moon, sun" selects Moon and Sun. An empty list
        // selects all collections of the title.
        const CMwId id = GetCollectionId(m_App, file);
        const CFastString name = GetCollectionName(id);
        if (id.IsAssigned() && (wanted.empty() || std::ranges::any_of(wanted, [&](const auto& each) {
                                    return EqualsNoCase(Trim(each), name);
                                })))
            collections.push_back(id);
    }
    std::vector<FMapInfo> maps;
    for (const auto& info : MapInfoCache().GetInfos()) {
        auto& map = static_cast<CGameCtnChallengeInfo&>(*info);
        // LightTitle dereferences the file of each map in the list, so entries without a file must
        // not get in.
        if (map.IsFolder() || !map.GetFid()) continue;
        const bool isOfUser = CSystemEngine::s_Instance->IsInUserFolders(*map.GetFid());
        // The user's maps are taken with /user or /useronly, the others unless /useronly is given.
        // With /user both kinds are taken.
        if (std::ranges::count(collections, map.MapIdent.Collection) != 0 &&
            (isOfUser ? !m_IsForAll : !Has("/useronly")))
            maps.emplace_back(&map);
    }
    return maps;
}

CMwRoutine CShadowRun::Pause(const CFastStringInt& map)
{
    const CFastStringInt message = u"Continue computing shadows?\n" + map + u"\n1s left...";
    // The question has one button and lasts 1000 ms. No answer in that time means to go on, and
    // the flag, once set, is not reset.
    const EDialogAnswer answer =
        co_await WaitForAnswer(m_App.BasicDialogs, m_App.BasicDialogs->DoMessage(message, Translated(u"Cancel")), 1000);
    m_IsStopped |= answer != EDialogAnswer::None;
}

// Saves the current map if the small light map in its file is outdated, or if it gets a new picture.
void CShadowRun::UpdateMapFile(CSystemFid& file, CGameCtnChallenge& map, CHmsLightMap& lightMap)
{
    const auto hasLight = [&] { return lightMap.IsSmallCacheValid(true, m_Accepted); };
    // Validity is asked before and after BuildSmallCache, because only a change from invalid to
    // valid makes the file worth saving. If it is still invalid after the build, there is nothing
    // new to write.
    const bool hadLight = hasLight();
    if (!hadLight) lightMap.BuildSmallCache();
    const bool hasPicture = Has("/thumbnail") && m_App.GameCamera &&
                            RenderChallengeThumbnail(*m_App.GameCamera->SceneCamera, map, m_App.Viewport.Get());
    if (hasLight() == hadLight && !hasPicture) return;
    if (file.HasBytesElsewhere()) return Report(file, u"Challenge uses virtual fid !! (in a zip ?)");
    const CFastStringInt path = file.GetFullFileName();
    const bool wasReadOnly = GetReadOnlyAttribute(path); // saving a file of the user removes this attribute
    const SResult saved = CSystemArchiveNod::SaveNodToFid(file, map, kSaveCompressed | kSaveWithoutEditorData);
    // Restored even if saving failed, because the attribute may be gone by then.
    if (wasReadOnly) SetReadOnly(path, true);
    if (!saved) Report(file, u"LightMap small update inside challenge failed !! " + saved.Why);
}

CMwRoutineOf<CMwNodRef<CSystemFid>> CShadowRun::Light(CSystemFid& file)
{
    // With `IsEditorSimple`, a map of the simple editor keeps its stock of blocks when it is loaded. Without it, the
    // map would then lose the stock in its file, too.
    const CScopedValue keepsStock(m_App.IsEditorSimple, true);
    const SLoadedChallenge loaded = LoadChallengeQuietly(m_App, &file);
    if (!loaded.Map) {
        Report(file, loaded.ErrorOrMissingContent);
        co_return nullptr;
    }
    const CMwNodRef<CGameCtnChallenge> map = loaded.Map;
    // Starts the map without computing its light. That waits until Pause has let the user cancel.
    co_await StartChallengeMinimal(m_App, map, false, { .Quality = m_Accepted, .MayCompute = false });
    const CMwNodRef<CHmsLightMap> lightMap = m_App.GameScene ? SetLightMapCacheLocation(m_App, *map) : nullptr;
    CFastStringInt error = u"No local cache found";
    bool isLit = lightMap && lightMap->IsCacheValid(true, m_Accepted);
    // With /fullcheck, a map with a valid light map is computed again, and it loses its place in
    // the archive if that fails.
    if (lightMap && (!isLit || Has("/fullcheck"))) {
        // The flag is checked again below, since Pause may have just set it.
        if (!m_IsStopped) co_await Pause(map->MapName);
        if (!m_IsStopped) {
            error = co_await Compute();
            isLit = SetLightMapCacheLocation(m_App, *map)->IsCacheValid(true, m_Accepted);
            // After a success the text goes back to the missing cache, because the lookup of the
            // stored file below can still find nothing and would report this text.
            error = isLit ? u"No local cache found" : u"LightMap compute failed : " + error;
            m_Computed += isLit;
        }
    }
    CMwNodRef<CSystemFid> stored;
    if (isLit) stored = CHmsLightMapContainer::FindInCacheOrTitle(*m_App.CacheFolder, lightMap->MapKey);
    if (!stored) Report(file, error);
    // A map that was loaded with missing content is not saved back to its file, and after a cancel
    // no map file is touched.
    if (isLit && !m_IsStopped && loaded.ErrorOrMissingContent.empty()) UpdateMapFile(file, *map, *lightMap);
    m_App.UnloadChallenge();
    co_return stored;
}

CMwRoutine CShadowRun::LightTitle(FTitle title)
{
    if (title->CollectionFids.empty() || !co_await LoadAndSetupDrovaTitle(m_App, title)) co_return;
    const std::vector<FMapInfo> maps = ListMaps(*title);
    if (maps.empty()) co_return;
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    // Archives of an earlier run are only deleted when a title has maps to make new ones from.
    if (!std::exchange(m_HasMaps, true)) DeleteFolder(user.GetFullDirName() + u"LightmapsCopy\\");
    const CFastStringInt name = Widen(title->GetTitleId()) + u"_Lightmaps.zip";
    CSystemFid* const target = user.GetOrCreateFolderByPath(u"LightmapsCopy\\").GetOrCreateFidByPath(name);
    CPlugFileZip zip;
    if (!target) co_return;
    if (const SResult opened = zip.OpenForWriting(*target); !opened)
        co_return Report(*target, u"Could not write: " + opened.Why);
    u32 done = 0;
    for (const FMapInfo& map : maps) {
        // The number includes the map that begins now, the count in brackets does not, and it runs
        // on over all titles: "   3/  12 (2 computed)" appears before the third map is loaded.
        Log(Format("%4u/%4u (%u computed)", ++done, u32(maps.size()), m_Computed));
        const CMwNodRef<CSystemFid> file = map->GetFid();
        const CMwNodRef<CSystemFid> stored = co_await Light(*file);
        if (stored && !zip.AddFile(*stored, u"LightmapsCache\\" + stored->FileName))
            Report(*file, u"Could not copy: " + stored->FileName);
    }
    // Only a completely written archive goes on to the updater.
    if (const SResult written = zip.CloseWriting(); !written)
        co_return Report(*target, u"Could not write: " + written.Why);
    PublishFileForUpdater(*target, { .Name = name, .Group = title->GetTitleId() },
                          user.GetOrCreateFolderByPath(u"UpdaterRoot\\"));
}

CMwRoutine CShadowRun::Run()
{
    if (const char16_t* const obstacle = FindObstacle(m_IsForAll)) co_return co_await Tell(m_App, obstacle);
    // A copy, so that the loop stays valid if the list of titles changes while LightTitle waits.
    const std::vector<FTitle> titles(m_App.DrovaTitles.begin(), m_App.DrovaTitles.end());
    for (const FTitle& title : titles) co_await LightTitle(title);
    // The report is an argument and not the format text, so that a percent sign in a path is not
    // taken for a placeholder.
    if (!m_Report.empty()) co_await Tell(m_App, u"%1", m_Report);
}

} // namespace

CMwRoutine ComputeAllChallengeShadowsByTitle(CGameDrovaSphere& app)
{
    CShadowRun run(app);
    co_await run.Run();
}
