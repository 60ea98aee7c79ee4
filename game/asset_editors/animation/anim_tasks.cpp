/*
 * Carries out the editor's questions, file dialogs, loads and saves as coroutines that take the
 * place of the editor's normal loop while they wait for the user. PostTask stores a task, and
 * RunEditor awaits it and then goes back into the base routine if the result is Running; of the
 * tasks here, only the two that leave the editor can return anything else. The tasks take the
 * editor reference by value, so the coroutine frame keeps the editor alive across waits. When
 * saving, outdated tracks are remade first, then Save writes the file, and the editor is marked as
 * saved only after that succeeds.
 */
#include "game/asset_editors/animation/anim_tasks.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/translated.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/asset_editors/animation/spots/edited_item.h"
#include "game/asset_editors/animation/spots/spots.h"
#include "game/menus/dialog_answers.h"
#include "game/user_folders.h"
#include "plug/anim/import/bvh.h"
#include "system/archive_nod.h"
#include "system/paths.h"

#include <algorithm>

using FEnd = SAnimTasks::FEnd;
using ELayer = SPlugAnimEditionClip::ELayer;
using enum SGameEditorNotices::EColor;

// There is room for one task: a second call before RunEditor has picked up the first one
// overwrites m_Task.
void CGameEditorAnim::PostTask(FTask task)
{
    SetStatus(EEditorStatus::NeverRun);
    // After SetStatus, CGameCtnEditor::RunEditor returns, and RunEditor below starts the task. But while recorded
    // inputs are played, SetStatus changes nothing, so the task is dropped.
    m_Task = GetStatus() == EEditorStatus::Running ? nullptr : task;
}

CMwRoutineOf<EEditorStatus> CGameEditorAnim::RunEditor()
{
    // Keeps the editor alive while this routine is suspended, and is also the reference handed to
    // the task.
    const CMwNodRef<CGameEditorAnim> held = this;
    for (;;) {
        // Cleared before each round, so that a finished task does not run again when the base
        // routine next returns.
        m_Task = nullptr;
        EEditorStatus status = co_await CGameCtnEditor::RunEditor();
        // The result of the task replaces the status that PostTask set only to get here. Without a
        // task, the status of the base routine stands and ends the loop unless it is Running.
        if (m_Task) status = co_await m_Task(held);
        if (status != EEditorStatus::Running) co_return status;
    }
}

CMwRoutineOf<bool> SAnimTasks::AskIfSure(FEditor editor, const char16_t* question)
{
    return AskConsent(editor->App->BasicDialogs, { .Message = Translated(question) });
}

// Leaving the editor.

FEnd SAnimTasks::ReturnToMenu(FEditor editor)
{
    co_return co_await AskIfSure(editor, u"Return to menu?") ? EEditorStatus::Quit : EEditorStatus::Running;
}

// Returns what the user is asked before the return to the map. The question warns if a clip has no keys for the root
// motion or for the camera.
static const char16_t* GetReturnQuestion(CGameEditorAnim& editor)
{
    // The file is dereferenced only when a spot is selected, so IsSpotSelected must imply that
    // there is one.
    CPlugAnimFile* const file = editor.AnimFile.Get();
    const bool isSpotSelected = editor.IsSpotSelected();
    // Without a selected spot, the single clip in the clip editor is tested, hence 1.
    const u32 count = isSpotSelected ? GetPhaseCount(file->PhasedClips[editor.GetSpot()]) : 1;
    // True as soon as one phase has a clip without keys in the layer. A phase without a clip is
    // skipped and does not count as empty. With three phases of which only the second lacks camera
    // keys, the result is true and the question says "One of".
    const auto isEmpty = [&](ELayer layer) {
        for (u32 phase = 0; phase < count; ++phase) {
            const SPlugAnimEditionClip* const clip = isSpotSelected      ? FindPhaseClip(*file, editor.GetSpot(), phase)
                                                     : editor.ClipEditor ? editor.ClipEditor->GetClip()
                                                                         : nullptr;
            if (clip && clip->GetKeyTimes(layer).empty()) return true;
        }
        return false;
    };
    // Root motion is tested first, so if both layers are empty, the question names only the root
    // motion.
    if (isEmpty(ELayer::RootMotionLayer))
        return count == 1 ? u"RootMotion is empty.\nAre you sure you want to return to map editor?"
                          : u"One of the RootMotions is empty.\nAre you sure you want to return to map editor?";
    if (isEmpty(ELayer::CameraLayer))
        return count == 1 ? u"FirstPersonCamera is empty.\nAre you sure you want to return to map editor?"
                          : u"One of the FirstPersonCameras is empty.\nAre you sure you want to return to map editor?";
    return u"Return to map editor?";
}

FEnd SAnimTasks::ReturnToMap(FEditor editor)
{
    // The question is a string literal chosen before the wait, so the pointer stays valid while
    // the dialog is open.
    const bool isSure = co_await AskIfSure(editor, GetReturnQuestion(*editor));
    co_return isSure ? CGameEditorAnim::kBackToMap : EEditorStatus::Running;
}

// Files.

CMwRoutineOf<CMwNodRef<CSystemFid>> SAnimTasks::ChooseFile(FEditor editor, s32 kind, u32 classId, const char16_t* title,
                                                           const char16_t* name)
{
    // Held in a reference of its own, because the chosen folder and name are read from it after
    // the wait.
    const CMwNodRef<CGameDialogs> dialogs = editor->App->BasicDialogs;
    const auto answer =
        dialogs->DoDialogOpen({ .Kind = kind, .ClassId = classId }, { .Message = Translated(title), .Name = name });
    // Any answer but Yes gives null, which callers must treat as a cancelled dialog.
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return nullptr;
    co_return UserFolders().FindFid(kind, PathCanonical(dialogs->GetChosenFolder(), true) + dialogs->GetChosenName());
}

CMwRoutineOf<bool> SAnimTasks::ConfirmDiscardAnimations(FEditor editor)
{
    // Matching digests mean that there is nothing to lose, so the user is not asked.
    if (editor->ComputeDigest() == editor->m_SavedDigest) co_return true;
    co_return co_await AskIfSure(
        editor, u"You have modified these animations.\nDo you really want to open others without saving?");
}

// Loads a new object from `file`, for the editor alone. If the game has loaded an object from the file before, that one
// stays attached to the file, because other code may show it.
template <class T> static SMwNodResult<T> LoadOwn(CSystemFid& file)
{
    // This reference keeps the earlier object alive while it is detached from the file.
    const CMwNodRef<CMwNod> shown = file.Nod;
    const CSystemFidParameters parameters = file.Parameters;
    // With no object attached, the load below has to make a new one instead of handing out the one
    // that others may show.
    file.UnlinkNod();
    SMwNodResult<T> own = LoadNodRefFromFid<T>(file);
    // Detaches the new object, so that later edits do not reach other code through the file.
    file.UnlinkNod();
    // If nothing was attached before, the file is left without an object. Otherwise the earlier
    // object and its parameters are put back, even if the load failed.
    if (!shown) return own;
    file.AttachNod(*shown);
    file.Parameters = parameters;
    return own;
}

// Saves `nod`. If the file is read-only, asks the user whether to make it writable. A file in an archive cannot be
// saved, but the user is asked all the same, about the archive.
CMwRoutineOf<bool> SAnimTasks::Save(FEditor editor, CMwNodRef<CSystemFid> file, CMwNodRef<CMwNod> nod)
{
    // Must start out as success: for a file that is not write-protected, nothing else sets it
    // before the test that allows saving.
    SResult saved;
    if (IsWriteProtected(*file) && file->Exists()) {
        const CMwNodRef<CSystemFid> onDisk = &file->GetFidOnDisk();
        const CFastStringInt question = FormatArgs(Translated(u"Make writable?\n%1"), { onDisk->GetFullFileName() });
        if (!co_await AskYesNo(editor->App->BasicDialogs, { .Message = question })) {
            editor->Notice(u"Failed to save. Read-only file.", Red);
            co_return false;
        }
        // If this fails, the save is skipped and the reason is reported by the same code as a
        // failed save.
        saved = onDisk->CanWrite();
    }
    if (saved) saved = CSystemArchiveNod::SaveNodToFid(*file, *nod);
    if (!saved) {
        editor->Notice(u"Could not save file.", Red);
        editor->Notice(saved.Why, Red);
        co_return false;
    }
    file->UnlinkNod(); // the editor may change `nod` further, but code that opens the file must get what was saved
    editor->Notice(u"Saved", Green);
    co_return true;
}

FEnd SAnimTasks::OpenModel(FEditor editor)
{
    const auto file = co_await ChooseFile(editor, kSkinsFolder, ClassIdOf<CPlugFileZip>, u"Open a model...", u"");
    // The question about unsaved changes is skipped if m_HasOwnFile is set, because that is tested
    // first.
    if (file && (editor->m_HasOwnFile || co_await ConfirmDiscardAnimations(editor))) editor->LoadCharacter(file.Get());
    co_return EEditorStatus::Running;
}

static bool HaveSameJoints(const CPlugAnimFile& file, const CPlugAnimFile* character)
{
    // Compares the joint names of the first skeletons only. Names and order must both agree: the
    // same joints in another order do not fit. A missing character or an empty skeleton list
    // counts as not fitting.
    return character && !character->Skels.empty() && !file.Skels.empty() &&
           file.Skels[0]->JointNames == character->Skels[0]->JointNames;
}

FEnd SAnimTasks::OpenAnimations(FEditor editor)
{
    const auto file = co_await ChooseFile(editor, kMediaFolder, ClassIdOf<CPlugAnimFile>, u"Import anims...", u"Anim");
    if (!file) co_return EEditorStatus::Running;
    const auto animations = LoadOwn<CPlugAnimFile>(*file);
    // Loading and the skeleton test come before the question about unsaved changes, so the user is
    // asked only if the file can really be used.
    if (!animations) {
        editor->Notice(u"Could not load file.", Red);
        editor->Notice(animations.Why, Red);
    } else if (!HaveSameJoints(*animations, editor->m_Character.Animations.Get()))
        editor->Notice(u"The motion does not fit the skeleton of the character.", Red);
    else if (co_await ConfirmDiscardAnimations(editor))
        editor->OpenAnimations(animations, PathStripExtensions(file->FileName, ".Anim.Kvz"));
    co_return EEditorStatus::Running;
}

FEnd SAnimTasks::SaveAnimationsAs(FEditor editor)
{
    const CMwNodRef<CGameDialogs> dialogs = editor->App->BasicDialogs;
    const auto answer =
        dialogs->DoDialogSave({ .Kind = kMediaFolder, .ClassId = ClassIdOf<CPlugAnimFile> },
                              { .Message = Translated(u"Save animation file as..."),
                                .Name = editor->m_ItemOrAnimName.empty() ? u"Anim" : editor->m_ItemOrAnimName });
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return EEditorStatus::Running;
    // Stripping before appending leaves exactly one extension: "Walk" and "Walk.Anim.Kvz" both
    // become "Walk.Anim.Kvz".
    const CFastStringInt name =
        PathStripExtensions(PathSanitize(dialogs->GetChosenName(), 0), ".Anim.Kvz") + u".Anim.Kvz";
    const CMwNodRef<CSystemFid> file =
        UserFolders().FindFid(kMediaFolder, PathCanonical(dialogs->GetChosenFolder(), true) + name, true);
    if (!file || !editor->AnimFile) co_return EEditorStatus::Running;
    // For a write-protected file the overwrite question is left out, because Save asks its own
    // question if the file exists.
    if (!IsWriteProtected(*file) && !co_await ConfirmOverwrite(dialogs, file, name)) co_return EEditorStatus::Running;
    // Must come before the save, or the file would get root motion and camera tracks that no
    // longer match the poses.
    if (editor->ClipEditor) editor->ClipEditor->RemakeOutdatedTracks();
    // While an item is edited, this only writes a copy of its animations: the name and the saved
    // mark stay, so unsaved changes to the item are still noticed.
    if (!co_await Save(editor, file, editor->AnimFile.Get()) || editor->m_Item) co_return EEditorStatus::Running;
    editor->m_ItemOrAnimName = PathStripExtensions(name, ".Anim.Kvz");
    editor->MarkAsSaved();
    co_return EEditorStatus::Running;
}

FEnd SAnimTasks::ImportMotionIntoClip(FEditor editor)
{
    const auto file = co_await ChooseFile(editor, kSkinsFolder, 0xFFFFFFFF, u"Import AnimClip...", u"Anim");
    // Tested after the dialog, because the clip editor is needed only from here on.
    if (!file || !editor->ClipEditor) co_return EEditorStatus::Running;
    // Owns the clip and the skeleton that are referenced below, so it must outlive the
    // retargeting.
    const CMwNodRef<CPlugAnimFile> imported = new CPlugAnimFile;
    CFastStringInt log;
    const u32 clip = AnimBvhRead(*file, *imported, &log);
    // Logged before the result is tested, so messages of a failed import are kept, too.
    if (!log.empty()) Log(ToUtf8(log));
    if (clip == kNoAnimIndex) {
        editor->Notice(u"Could not load file.", Red);
        co_return EEditorStatus::Running;
    }
    const SPlugAnimBakedClip& source = imported->BakedClips[clip];
    // The clip names its joint group, and the group names the skeleton that the motion was made
    // for.
    const CPlugSkel& skel = *imported->Skels[imported->JointGroups[source.JointGroup].Skel];
    // On failure it returns before taking an undo state, so the edited clip is unchanged.
    if (!editor->ClipEditor->RetargetImportedClip(source, skel))
        editor->Notice(u"The motion does not fit the skeleton of the character.", Red);
    co_return EEditorStatus::Running;
}

// Items.

FEnd SAnimTasks::OpenItem(FEditor editor)
{
    const auto file =
        co_await ChooseFile(editor, kBlocksFolder, ClassIdOf<CGameCtnObjectInfo>, u"Import object...", u"Object");
    if (!file || !co_await ConfirmDiscardAnimations(editor)) co_return EEditorStatus::Running;
    // The item stays in scope in the else branch, which reads the reason of the failure from it.
    if (const auto item = LoadOwn<CGameCtnObjectInfo>(*file))
        editor->ImportItem(item, *file);
    else {
        editor->Notice(u"Could not load file.", Red);
        editor->Notice(item.Why, Red);
    }
    co_return EEditorStatus::Running;
}

FEnd SAnimTasks::SaveItem(FEditor editor)
{
    // Local references, so that the item and file checked here are the ones saved after the waits,
    // even if the members change meanwhile.
    const CMwNodRef<CGameCtnObjectInfo> item = editor->m_Item;
    const CMwNodRef<CSystemFid> file = editor->m_ItemFile;
    if (!item || !editor->AnimFile) co_return EEditorStatus::Running;
    // A different file time means that the file has changed since the editor last noted it, so the
    // user must agree to overwrite it.
    if (GetTimeOfFile(*file) != editor->m_ItemFileTime &&
        !co_await AskToOverwriteExternalChanges(editor->App->BasicDialogs, file->FileName))
        co_return EEditorStatus::Running;
    if (editor->ClipEditor) editor->ClipEditor->RemakeOutdatedTracks();
    // Needs the remade tracks from the step before. The item in memory keeps these animations even
    // if the save then fails.
    CopyAnimationsToItem(*item, *editor->AnimFile);
    if (!co_await Save(editor, file, item.Get())) co_return EEditorStatus::Running;
    // Noted again after saving. Otherwise the next save would take the editor's own write for an
    // external change.
    editor->m_ItemFileTime = GetTimeOfFile(*file);
    editor->MarkAsSaved();
    co_return EEditorStatus::Running;
}

// Not a coroutine itself, so the reference to the editor is used only during the call and need not
// outlive a wait.
static CMwRoutineOf<bool> MayDelete(const CGameEditorAnim& editor, const char16_t* question)
{
    return AskConsent(editor.App->BasicDialogs, { .Message = Translated(question) });
}

FEnd SAnimTasks::RemoveSpot(FEditor editor)
{
    // While phases are listed, the last remaining spot cannot be removed: the task then ends
    // without a question.
    const bool isOnly = editor->ListsPhases() && editor->AnimFile->PhasedClips.size() == 1;
    if (editor->IsSpotSelected() && !isOnly &&
        co_await MayDelete(*editor, u"This will delete the spot and its animations. Are you sure?"))
        editor->RemoveSelectedSpot();
    co_return EEditorStatus::Running;
}

constexpr const char16_t* kLosesPhases = u"This will delete your \"Idle\" and \"Turn\" animations. Are you sure?";

FEnd SAnimTasks::MakeSpotSingleClip(FEditor editor)
{
    // Asked before ChangeSpot is called, so a refusal leaves the file as it is.
    if (co_await MayDelete(*editor, kLosesPhases))
        editor->ChangeSpot([](CPlugAnimFile& file, u32 spot) { SetSingleClip(file, spot, true); });
    co_return EEditorStatus::Running;
}

FEnd SAnimTasks::ConcatClips(FEditor editor)
{
    // ConcatPhases is passed directly, so it must accept the same arguments as the lambda in
    // MakeSpotSingleClip: the file and the index of the spot.
    if (co_await MayDelete(*editor, kLosesPhases)) editor->ChangeSpot(ConcatPhases);
    co_return EEditorStatus::Running;
}
