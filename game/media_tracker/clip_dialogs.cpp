#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/translated.h"
#include "game/clips/replay_clip.h"
#include "game/map/document/challenge.h"
#include "game/media_tracker/clip_files.h"
#include "game/media_tracker/editor.h"
#include "game/media_tracker/tasks.h"
#include "game/menus/dialogs.h"
#include "game/replays/race_ghost.h"
#include "game/user_folders.h"
#include "system/fid.h"

// Dialogs in which the user chooses a file. The dialog that ButImportClip opens, for example, then calls
// ButImportClip_OnOk.

// Returns the place from which positions in the file of the clip count: the reference cell of the clip's trigger.
// Without such a cell, returns the first start block for the intro, and the map's only podium for the podium clip.
// Returns nothing if there is no such place.
static std::optional<SClipOrigin> GetClipOrigin(const CGameCtnZizuzUzeveda& editor)
{
    const CGameCtnChallenge* const map = editor.GetMap();
    const SGameCtnMediaClipTrigger* const trigger = editor.GetTrigger();
    const bool hasCell = trigger && trigger->HasReferenceCell();
    return hasCell ? FindClipOrigin(map, *trigger) : FindClipOrigin(map, editor.ZizuzUzevedaContext->Clip);
}

static CGameDialogs* GetDialogs(const CGameCtnZizuzUzeveda& editor)
{
    return editor.App ? editor.App->BasicDialogs.Get() : nullptr;
}

void CGameCtnZizuzUzeveda::ButExportClip()
{
    if (!CanEdit() || !GetDialogs(*this)) return;
    GetDialogs(*this)->DoDialogSave({ .Kind = kReplaysFolder, .ClassId = ClassIdOf<CGameCtnMediaClip> },
                                    { .Message = Translated(u"Export clip as..."),
                                      .Name = Translated(u"Clip"),
                                      .Path = u"Clips\\",
                                      .OnValidate = { *this, &CGameCtnZizuzUzeveda::ButExportClip_OnOk } });
}

void CGameCtnZizuzUzeveda::ButExportClip_OnOk()
{
    if (CanEdit()) SetStatus(MediaTask::ExportClip);
}

CMwRoutine ExportClipToChosenFile(CMwNodRef<CGameCtnZizuzUzeveda> editor)
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs(*editor);
    if (!editor->EditedClip || !dialogs) co_return;
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClipForFile(*editor->EditedClip, GetClipOrigin(*editor));
    const CMwNodRef<CSystemFid> file = GetClipFile(dialogs->GetChosenFolder(), dialogs->GetChosenName());
    if (file && !co_await ConfirmOverwrite(dialogs, file, file->FileName)) co_return;
    const SResult saved = clip && file ? SaveClipFile(*clip, *file) : SResult{ u"No file can have this name" };
    if (!saved) editor->ShowMessage(Translated(u"Could not export clip", saved.Why));
}

void CGameCtnZizuzUzeveda::ButImportClip()
{
    if (!CanEdit() || !ZizuzUzevedaContext->CanImport || !GetDialogs(*this)) return;
    UserFolders().Refresh(kReplaysFolder, true); // the user may just have put a file into this folder
    GetDialogs(*this)->DoDialogOpen({ .Kind = kReplaysFolder, .ClassId = ClassIdOf<CGameCtnMediaClip> },
                                    { .Message = Translated(u"Import clip as..."),
                                      .Path = u"Clips\\",
                                      .OnValidate = { *this, &CGameCtnZizuzUzeveda::ButImportClip_OnOk } });
}

void CGameCtnZizuzUzeveda::ButImportClip_OnOk()
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs(*this);
    if (!CanEdit() || !ZizuzUzevedaContext->CanImport || !dialogs) return;
    const SMwNodResult<CMwNod> nod = LoadClipFile(dialogs->GetChosenFolder(), dialogs->GetChosenName());
    auto* const clip = NodAs<CGameCtnMediaClip>(nod.Get());
    if (!clip) return ShowMessage(Translated(u"Could not import clip", nod.Why));
    const auto tracks = CopyTracksOfFile(*clip, GetClipOrigin(*this), GetMap());
    NumberGhostsOf(tracks);
    // Leaves out blocks that cannot be added to the clip. Checks all blocks before it adds the first track, because the
    // imported tracks do not exclude each other: a file may have several tracks of cameras.
    for (const auto& track : tracks)
        std::erase_if(track->Blocks, [&](const auto& block) { return !CanInsertBlockKind(-1, block->GetClassId()); });
    for (const auto& track : tracks)
        if (!track->Blocks.empty()) EditedClip->AddTrack(track.Get());
    EditedClip->SortTracks();
    OnClipChanged();
    Select(-1);
}

void CGameCtnZizuzUzeveda::ButImportGhosts()
{
    if (!CanEdit() || !ZizuzUzevedaContext->CanImport || !GetDialogs(*this)) return;
    UserFolders().Refresh(kReplaysFolder, true); // the user may just have put a file into this folder
    GetDialogs(*this)->DoDialogOpen({ .Kind = kReplaysFolder, .ClassId = ClassIdOf<CGameCtnReplayRecord> },
                                    { .Message = Translated(u"Import ghosts..."),
                                      .OnValidate = { *this, &CGameCtnZizuzUzeveda::ButImportGhosts_OnOk } });
}

void CGameCtnZizuzUzeveda::ButImportGhosts_OnOk()
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs(*this);
    if (!CanEdit() || !ZizuzUzevedaContext->CanImport || !dialogs) return;
    const SMwNodResult<CMwNod> nod = LoadClipFile(dialogs->GetChosenFolder(), dialogs->GetChosenName());
    if (!nod) return ShowMessage(Translated(u"Could not import replay tracks", nod.Why));
    for (const auto& ghost : CopyGhostsOfFile(*nod)) EditedClip->AddTrack(CreateGhostTrack(MakeMediaRun(*ghost)).Get());
    EditedClip->SortTracks();
    OnClipChanged();
    Select(-1);
}
