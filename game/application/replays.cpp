/*
 * Merges, checks and saves replays, and keeps the ghosts that belong to a map in files named after
 * it. LoadMergedReplay hands its merged replay to CheckMergedReplay and shows the reason if it
 * cannot be played. SaveReplay lets the player choose a file, writes it and then refreshes the
 * list of replay infos. Both are routines that pause while a dialog is open, so the application
 * must outlive them. Code that loads or writes a file here unlinks the nod from it afterwards, so
 * that later users of the file get an object of their own.
 */
#include "game/application/replays.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/maps/checks.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/load.h"
#include "game/application/translated.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menus/dialog_answers.h"
#include "game/replays/replay_merge.h"
#include "game/replays/replay_names.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/paths.h"

#include <algorithm>

using FReplay = CMwNodRef<CGameCtnReplayRecord>;

// Loading.

CFastStringInt CheckMergedReplay(const CGameCtnApp& app, const CGameCtnReplayRecord& replay)
{
    const auto nameOf = [](u32 version) { return Widen(FormatReplayVersion(version)); };
    const auto ghosts = replay.GetGhosts();
    // A replay without ghosts counts as one of the current format.
    u32 version = CGameCtnGhost::kCurrentFormat;
    for (size_t i = 0; i < ghosts.size(); ++i) {
        const u32 each = ghosts[i]->GhostFormat;
        // All ghosts so far share `version`, so comparing with the previous one is enough. Formats
        // 8 and 3 stop at the second ghost, and the message names 3 before 8.
        if (i > 0 && each != version)
            return FormatArgs(Translated(u"Cannot merge replays in versions %1 and %2."),
                              { nameOf(each), nameOf(version) });
        version = each;
    }
    const CGameCtnChallenge* const map = replay.GetChallenge();
    const CFastStringInt failed = Translated(u"Could not load replay!");
    if (!map) return failed;
    // Whether an older format can be played depends on the map's collection too, so the map must
    // be known to exist by now.
    if (!IsPlayableReplayFormat(version, map->Identifier.Collection))
        return FormatArgs(Translated(u"Replay version %1\nis not compatible with the current\ngame version %2."),
                          { nameOf(version), nameOf(CGameCtnGhost::kCurrentFormat) });
    CFastStringInt missing = CheckChallengeContent(app, *map);
    // Only the first problem is reported: vehicles are not looked at if the map lacks something,
    // and the loop ends at the first vehicle that is missing.
    for (const auto& ghost : ghosts) {
        if (!missing.empty()) break;
        missing = CheckVehicle(app, ghost->Driver.Vehicle);
        if (!missing.empty()) missing.insert(0, u"\n");
    }
    return missing.empty() ? missing : failed + missing;
}

// `infos` is taken by value because the routine may still be waiting when the caller's own list is
// gone.
CMwRoutineOf<FReplay> LoadMergedReplay(CGameCtnApp& app, std::vector<CMwNodRef<CGameCtnReplayRecordInfo>> infos)
{
    std::vector<CSystemFid*> files;
    for (const auto& info : infos) {
        CSystemFid* const file = info ? info->GetFid() : nullptr;
        // Skips infos without a file and repeated files, so a replay selected twice is merged
        // once: A, B, A becomes A, B.
        if (file && std::ranges::find(files, file) == files.end()) files.push_back(file);
    }
    const SMwNodResult<CGameCtnReplayRecord> replay = MergeReplays(files);
    // A merged replay can still be refused by the check. If the merge itself failed, the text says
    // whether it concerns one replay or the combination of several.
    const CFastStringInt error = replay              ? CheckMergedReplay(app, *replay)
                                 : files.size() == 1 ? Translated(u"Could not load the replay.", replay.Why)
                                                     : Translated(replay.Why);
    if (error.empty()) co_return replay;
    app.BasicDialogs->HideDialogs();
    co_await ShowMessage(app.BasicDialogs, error);
    co_return {};
}

// Saving.

namespace {

constexpr std::string_view kEnding = ".Replay.Kvz";

struct SProposal {
    CFastStringInt Name = {}, Folder = {};
};

// Proposes the file that the replay belongs to, or else its only source. A replay merged from
// several files has no such file, so it gets a built name and an empty folder.
SProposal ProposeFile(const CGameCtnReplayRecord& replay, bool isNew)
{
    SProposal proposal;
    const CSystemFid* const file = replay.Fid                       ? replay.Fid
                                   : replay.SourceFiles.size() == 1 ? replay.SourceFiles[0].Get()
                                                                    : nullptr;
    if (file) {
        CFastStringInt path;
        UserFolders().GetFidRelativePath(*file, kReplaysFolder, &path);
        proposal.Folder = PathGetFolder(path);
        proposal.Name = file->FileName;
        // The dialog shows the name without its ending: "Run.Replay.Kvz" becomes "Run". SaveReplay
        // adds the ending again.
        if (StringIntEndsWithNoCase(proposal.Name, kEnding))
            proposal.Name.resize(proposal.Name.size() - kEnding.size());
    }
    // For a new name only the name is replaced. The folder of the former file is kept.
    if (isNew || proposal.Name.empty())
        proposal.Name = BuildReplayName(replay, { .WithPlayerName = true, .WithMapName = true });
    return proposal;
}

} // namespace

void SetReplayAuthorAndTitle(const CGameCtnApp& app, CGameCtnReplayRecord& replay)
{
    replay.Author = GetAuthorIdentity(app);
    replay.TitleId = app.GetCurrentTitleId();
}

CMwRoutineOf<CMwNodRef<CSystemFid>> SaveReplay(CGameCtnApp& app, FReplay replay, CFastStringInt message,
                                               bool proposesNewName)
{
    if (!replay || !replay->GetChallenge()) co_return {};
    // Holds on to the dialogs for as long as the routine waits for answers.
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    SetReplayAuthorAndTitle(app, *replay);
    // During a game, the ghosts record the id of the playground, for example "<id>Rounds</id>".
    // Otherwise their settings stay as they are.
    if (const CMwNod* const playground = app.CurrentPlayground.Nod())
        for (const auto& ghost : replay->Ghosts)
            ghost->Events.RaceSettings = "<id>" + playground->GetId().GetText() + "</id>";
    const auto [proposedName, proposedFolder] = ProposeFile(*replay, proposesNewName);
    const auto answer = dialogs->DoDialogSaveFromList(
        ReplayRecordInfos().GetInfos(), { .Message = message, .Name = proposedName, .Path = proposedFolder });
    // Nothing has been written if the player declines, but the replay in memory already has its
    // new author and title.
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return {};

    // The folder and the name can be read only now, since the player may change them until the
    // dialog is answered.
    CFastStringInt path = PathCanonical(dialogs->GetChosenFolder(), true) + PathSanitize(dialogs->GetChosenName(), 0);
    // Case is ignored, so "x.REPLAY.KVZ" stays as typed while "Run" becomes "Run.Replay.Kvz".
    if (!StringIntEndsWithNoCase(path, kEnding)) path += Widen(kEnding);
    // Null means that no file can have this name. The routine goes on without asking about
    // overwriting and reports it like any failed save.
    const CMwNodRef<CSystemFid> file = UserFolders().FindFid(kReplaysFolder, path, true);
    const bool isOpenedFile = replay->SourceFiles.size() == 1 && replay->SourceFiles[0].Get() == file.Get();
    if (file && !co_await ConfirmOverwrite(dialogs, file, path, isOpenedFile)) co_return {};
    const SResult saved =
        file ? CSystemArchiveNod::SaveNodToFid(*file, *replay) : SResult{ u"No file can have this name" };
    if (file) file->UnlinkNod(); // so that the next code that opens the file gets a replay of its own
    if (saved) {
        // The list and the source change only after a success, so a failed save leaves the former
        // entry. The new source makes the next save propose this file.
        ReplayRecordInfos().UpdateReplayInfos(std::array{ file.Get() });
        replay->SourceFiles = { file.Get() };
    }
    co_await ShowMessage(dialogs, Translated(saved ? u"Replay saved" : u"Could not save the replay!", saved.Why));
    co_return saved ? file : nullptr;
}

// The ghosts that belong to a map.

static CMwNodRef<CMwNod> LoadFrom(s32 folder, std::u16string_view name)
{
    CSystemFid* const file = UserFolders().FindFid(folder, name);
    // A missing file is an ordinary case here and gives null.
    if (!file || !file->Exists()) return {};
    // The reference is taken before the file is unlinked, so the nod stays alive for the caller.
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(*file);
    file->UnlinkNod();
    return nod;
}

CMwNodRef<CGameCtnGhost> LoadDefaultGhost(const CGameCtnChallenge& map, bool isForEditedMap)
{
    // The name with folders goes first, being the more precise one. The bare map name is the
    // fallback.
    for (const CFastStringInt& name : { GetNameWithFolders(map), map.MapName }) {
        const CMwNodRef<CGameCtnGhost> ghost =
            NodAs<CGameCtnGhost>(LoadFrom(kDefaultGhostsFolder, GetDefaultGhostFileName(name, isForEditedMap)).Get());
        // A ghost without a tag is accepted for its file name alone. One with a tag must match
        // this map, and if it does not, the search goes on with the next name.
        if (ghost && (!ghost->GhostTag.IsAssigned() || ghost->GhostTag == GetCourseTag(map))) return ghost;
    }
    return nullptr;
}

// Used for both loading and saving, so that SaveCreatedGhost finds the runs it stored before.
static CFastStringInt GetCreatedGhostsFileName(const CGameCtnChallenge& map)
{
    return PathSanitize(map.MapName + u".Replay.kvz", 0);
}

FReplay LoadCreatedGhostsReplay(const CGameCtnChallenge& map)
{
    return NodAs<CGameCtnReplayRecord>(LoadFrom(kCreatedGhostsFolder, GetCreatedGhostsFileName(map)).Get());
}

SResult SaveCreatedGhost(const CGameCtnApp& app, CGameCtnChallenge& map, CMwNodRef<CGameCtnGhost> ghost)
{
    CSystemFid* const file = UserFolders().FindFid(kCreatedGhostsFolder, GetCreatedGhostsFileName(map), true);
    if (!file) return { u"No file can have this name" };
    FReplay replay = LoadCreatedGhostsReplay(map);
    // A file that exists but yields no replay is left alone. Going on would write a replay with
    // just the new ghost over it.
    if (!replay && file->Exists()) return { u"The former runs cannot be read, and would be lost" };
    if (!replay) replay = new CGameCtnReplayRecord;
    replay->SetChallenge(&map);
    // The new ghost goes behind the former ones, and the whole list is stored before
    // AddGhostsToClip works on the replay.
    auto ghosts = replay->GetGhosts();
    ghosts.push_back(std::move(ghost));
    replay->Ghosts.assign(ghosts.begin(), ghosts.end());
    replay->AddGhostsToClip();
    SetReplayAuthorAndTitle(app, *replay);
    const SResult saved = CSystemArchiveNod::SaveNodToFid(*file, *replay, kSaveCompressed | kSaveWithoutEditorData);
    file->UnlinkNod();
    if (saved) ReplayRecordInfos().UpdateReplayInfos(std::array{ file });
    return saved;
}
