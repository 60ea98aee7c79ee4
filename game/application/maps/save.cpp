#include "game/application/maps/save.h"

#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/maps/course.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/light_maps.h"
#include "game/application/maps/load.h"
#include "game/application/maps/map_facts.h"
#include "game/application/module.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/translated.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialog_answers.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"
#include "hms/lightmap/light_map.h"
#include "plug/font/text_state.h"
#include "system/archive_nod.h"
#include "system/file_operations.h"
#include "system/paths.h"

namespace {

constexpr const char16_t *kFailed = u"Could not save the map!", *kEnding = u".Map.Kvz";
constexpr const char16_t* kGhostFailed = u"The map is saved, but not the ghost for its cut scenes!";

// Gives the map its former name and identity back, unless Forget is called. A save changes them before the map is in
// its file.
class CFormerIdentity {
public:
    explicit CFormerIdentity(CGameCtnChallenge& map)
        : m_Map(map), m_Name(map.MapName), m_Identity(map), m_IsOfSimpleEditor(map.CreatedWithEditorSimple)
    {
    }
    CFormerIdentity(const CFormerIdentity&) = delete;
    ~CFormerIdentity()
    {
        if (m_IsForgotten) return;
        m_Map.MapName = m_Name;
        m_Identity.ApplyTo(m_Map);
        m_Map.CreatedWithEditorSimple = m_IsOfSimpleEditor;
    }
    void Forget() { m_IsForgotten = true; }

private:
    CGameCtnChallenge& m_Map;
    const CFastStringInt m_Name;
    const SMapIdentity m_Identity;
    const bool m_IsOfSimpleEditor;
    bool m_IsForgotten = false;
};

// Copies the replay that is named after the map, so that there is one under the map's new name, too. A replay that
// already has this name stays.
void FollowNewName(const CGameCtnApp& app, const CFastStringInt& formerName, const CGameCtnChallenge& map)
{
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kAutosavesFolder);
    if (!folder || formerName.empty()) return;
    const CFastStringInt path = folder->GetFullDirName(), driven = path + GetDefaultReplayName(app, formerName);
    if (FileExists(driven)) CopyFileEnsuringFolder(driven, path + GetDefaultReplayName(app, map.MapName), true);
}

// Notes that the file now holds the present state of the map, and updates the lists of maps.
void NoteSaved(const CGameCtnApp& app, CGameCtnChallenge& map, CSystemFid& file)
{
    map.IsCourseModified = false;
    map.FileDigest = ComputeFileDigest(file);
    map.UpdateMapInfo(&file, true);
    GetChallengeInfoForFile(app, file);
}

// A map gets a new identity if it is renamed, if its course has changed, or if it is not validated. If the map is saved
// again in a file that already holds the same course, it gets the id that it had in that file, because players know
// that id.
void ChooseIdentity(const CGameCtnApp& app, CGameCtnChallenge& map, const CSystemFid& file, bool isRenamed)
{
    const bool isSame = map.Identifier.Id.IsAssigned() && map.IsValidated() && !map.IsCourseModified;
    if (isSame && !isRenamed) return;
    if (isSame && map.Fid) map.FilesWithSameCourse.push_back({ map.Fid, map.Identifier.Id });
    SetNewIdentity(app, map);
    const auto courseFile =
        std::ranges::find(map.FilesWithSameCourse, &file, [](const auto& each) { return each.File.Get(); });
    if (isSame && courseFile != map.FilesWithSameCourse.end()) map.Identifier.Id = courseFile->Id;
}

SResult WriteMap(CGameCtnApp& app, CGameCtnChallenge& map, CSystemFid& file, const SMapSave& save, SResult* ghost)
{
    const bool wasThere = file.Exists();
    if (wasThere && IsWriteProtected(file)) return { u"The file is read-only" };
    const CFastStringInt formerName = map.MapName, formerNameWithFolders = GetNameWithFolders(map);
    CFormerIdentity former(map);
    const bool isRenamed = !formerName.empty() && formerName != save.Name;
    map.MapName = save.Name;
    map.CreatedWithEditorSimple = app.IsEditorSimple; // so that ChooseEditorForChallenge can offer this editor again
    ChooseIdentity(app, map, file, isRenamed);
    if (SResult saved = CSystemArchiveNod::SaveNodToFid(file, map); !saved) return saved;
    former.Forget();
    *ghost = KeepDefaultGhosts(formerName, formerNameWithFolders, map);
    FollowNewName(app, formerName, map);
    if (!save.IsSilent) map.IsModified = false;
    NoteSaved(app, map, file);
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (!wasThere && profile && profile->GameStats) ++profile->GameStats->TotalNbChallenges;
    return {};
}

} // namespace

CMwRoutineOf<bool> SaveChallenge(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, SMapSave save)
{
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    const CFastStringInt fileName = PathSanitize(StripStyleCodes(save.Name) + kEnding, 0);
    const CFastStringInt path = (save.Folder.empty() ? save.Folder : PathCanonical(save.Folder, true)) + fileName;
    const bool isNamed = fileName.size() > CFastStringInt(kEnding).size();
    const CMwNodRef<CSystemFid> file = isNamed ? UserFolders().FindFid(kMapsFolder, path, true) : nullptr;
    const bool isOwnFile = file && file == map->Fid;
    // The file may have been changed since this program has last read or written it.
    const bool isNewer = isOwnFile && file->Exists() && ComputeFileDigest(*file) != map->FileDigest;
    if (isNewer && !co_await AskToOverwriteExternalChanges(dialogs, fileName)) co_return false;
    const bool needsNoQuestion = isNewer || (save.IsSilent && isOwnFile);
    if (file && !needsNoQuestion && !co_await ConfirmOverwrite(dialogs, file, fileName, isOwnFile)) co_return false;
    SResult ghost;
    const SResult saved = file ? WriteMap(app, *map, *file, save, &ghost) : SResult{ u"No file can have this name" };
    if (!ghost) co_await ShowMessage(dialogs, Translated(kGhostFailed, ghost.Why));
    if (saved) co_return true;
    if (file && file->Folder && !file->Nod && !file->Exists()) file->Folder->RemoveFid(*file);
    co_await ShowMessage(dialogs, Translated(kFailed, saved.Why));
    co_return false;
}

CMwRoutineOf<bool> SaveInOwnFile(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    if (!map || !map->Identifier.Id.IsAssigned() || !map->Fid) co_return co_await SaveEditorChallenge(app, false);
    map->CreatedWithEditorSimple = app.IsEditorSimple;
    const SResult saved = IsWriteProtected(*map->Fid) ? SResult{ u"The file is read-only" }
                                                      : CSystemArchiveNod::SaveNodToFid(*map->Fid, *map);
    SResult ghost;
    if (saved) {
        map->IsModified = false;
        ghost = KeepDefaultGhosts(map->MapName, GetNameWithFolders(*map), *map);
        NoteSaved(app, *map, *map->Fid);
    }
    co_await ShowMessage(app.BasicDialogs, !saved   ? Translated(kFailed, saved.Why)
                                           : !ghost ? Translated(kGhostFailed, ghost.Why)
                                                    : u"Saved with identical ID.");
    co_return bool(saved);
}

namespace {

CMwRoutine RemindOfWhatIsMissing(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map)
{
    const CMwNodRef<CHmsLightMap> lightMap = PrepareChallengeLightMap(app, *map);
    const bool isLit = !lightMap || !lightMap->CanComputeOnDevice(nullptr) || lightMap->GetStoredQuality();
    if (map->IsValidated() && isLit) co_return;
    const char16_t* const text =
        map->IsValidated() ? u"Reminder: You need to compute the shadows of a map to play with it."
        : isLit            ? u"Reminder: You need to validate a map to play with it."
                           : u"Reminder: You need to validate a map and to compute its shadows to play with it.";
    co_await ShowMessage(app.BasicDialogs, text, Translated(u"OK"));
    if (!map->IsValidated()) co_return;
    if (const auto quality = co_await app.DialogChooseShadowQuality())
        co_await HmsLightMapComputeCurrent(app, { .Quality = quality, .AcceptsSmallCache = false });
}

// Returns the folder below "Maps\" in which the map's file lies, or else the one where the list of maps has found the
// map. Without either, returns the folder "My Maps".
CFastStringInt GetDefaultFolder(const CGameCtnChallenge& map)
{
    CFastStringInt path;
    if (map.Fid && UserFolders().GetFidRelativePath(*map.Fid, kMapsFolder, &path)) return PathGetFolder(path);
    const CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(map.Identifier.Id);
    return info ? info->Path : u"My Maps\\";
}

CGameDialogs::CFiles ListMapsOfUser()
{
    CGameDialogs::CFiles maps;
    for (const CMwNodRef<CGameFid>& item : MapInfoCache().GetInfos()) {
        EMapKind& kind = static_cast<CGameCtnChallengeInfo&>(*item).Kind;
        if (kind < EMapKind::InProgress || kind > EMapKind::OtherCampaign) kind = EMapKind::Custom;
        if (kind == EMapKind::InProgress || kind == EMapKind::Custom) maps.push_back(item);
    }
    return maps;
}

} // namespace

CMwRoutineOf<bool> SaveEditorChallenge(CGameCtnApp& app, bool remindsOfWhatIsMissing)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    if (!map) co_return false;
    if (remindsOfWhatIsMissing) co_await RemindOfWhatIsMissing(app, map);
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    const CGameDialogs::CAnswer answer = dialogs->DoDialogSaveFromList(
        ListMapsOfUser(), { .Message = u"Save map", .Name = map->MapName, .Path = GetDefaultFolder(*map) });
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return false;

    const CMwNodRef<CHmsLightMap> lightMap = SetLightMapCacheLocation(app, *map);
    if (lightMap) lightMap->BuildSmallCache();
    if (!co_await SaveChallenge(app, map, { .Name = dialogs->GetChosenName(), .Folder = dialogs->GetChosenFolder() }))
        co_return false;
    if (lightMap) lightMap->SaveCacheIfReady();
    const CMwNodRef<CGameEditorModule> editor = static_cast<CGameEditorModule*>(app.Editor.Nod());
    if (editor) editor->OnMapSaved();
    map->FileDigest = ComputeFileDigest(*map->Fid); // the editor may have added the map's picture to the file
    co_await app.DialogDisplayChallengeCard();
    co_return true;
}
