#include "game/media_tracker/tasks.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/light_maps.h"
#include "game/application/script_editor.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/clips/blocks/camera_map.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/image.h"
#include "game/clips/blocks/shoot.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/cameras/effect_script.h"
#include "game/clips/clip_viewer.h"
#include "game/clips/config_script.h"
#include "game/clips/replay_clip.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/media_tracker/cameras.h"
#include "game/media_tracker/clip_edits.h"
#include "game/media_tracker/editor.h"
#include "game/media_tracker/map_modes.h"
#include "game/media_tracker/shoot_dialog.h"
#include "game/media_tracker/video_shooter.h"
#include "game/menus/dialog_answers.h"
#include "game/profile/profile.h"
#include "game/replays/race_ghost.h"
#include "game/scene/stage/thumbnail.h"
#include "hms/view/viewport.h"
#include "plug/file/file_img.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

using Editor = CGameCtnZizuzUzeveda;
using FEditor = CMwNodRef<Editor>;

namespace {

// Clears the editor's clip player while something else uses the scene, such as a preview or a drive. The destructor
// restores the clip, the selection and the time, so that the user can go on from there.
class CRestingPlayer {
public:
    explicit CRestingPlayer(Editor& editor)
        : m_Editor(&editor), m_Selection(editor.GetSelection()), m_Time(editor.GetTime())
    {
        editor.StopPlaying();
        editor.MediaClipPlayer->UninstallAll();
    }
    CRestingPlayer(const CRestingPlayer&) = delete;
    ~CRestingPlayer()
    {
        if (m_Editor->MediaClipPlayer) m_Editor->ShowAgain(m_Selection, m_Time); // otherwise it is no longer active
    }

private:
    const FEditor m_Editor;
    const Editor::SSelection m_Selection;
    const float m_Time;
};

// While a CPreview exists, it plays a clip, and the clip player of the editor rests.
class CPreview {
public:
    // The preview of a group runs in the editor's view, between the controls. The preview of a single clip fills the
    // whole screen.
    CPreview(Editor& editor, CGameCtnMediaClip& clip, bool isOfGroup)
        : m_Editor(&editor), m_Resting(editor), m_Viewer(new CGameCtnMediaClipViewer)
    {
        editor.ClipViewer = m_Viewer;
        m_Viewer->EndMode =
            isOfGroup ? CGameCtnMediaClipViewer::EEndMode::Restart : CGameCtnMediaClipViewer::EEndMode::Next;
        if (isOfGroup) m_Viewer->InputMode = CGameCtnMediaClipViewer::EInputMode::None;
        m_Viewer->Init(editor.ZizuzUzevedaContext->MediaContext.Get(), &clip, nullptr, true);
        m_Viewer->SetViewportRect(isOfGroup ? editor.GetViewRect() : GmRect{ -1, -1, 1, 1 });
        m_Viewer->Start(1);
    }
    CPreview(const CPreview&) = delete;
    ~CPreview()
    {
        m_Viewer->Release();
        if (m_Editor->ClipViewer == m_Viewer) m_Editor->ClipViewer = {};
    }
    bool IsRunning() const { return m_Viewer->GetStatus() == CGameCtnMediaClipViewer::EStatus::Running; }

private:
    const FEditor m_Editor;
    const CRestingPlayer m_Resting;
    const CMwNodRef<CGameCtnMediaClipViewer> m_Viewer;
};

CMwRoutine PreviewClip(FEditor editor)
{
    const CMwNodRef<CGameCtnMediaClip> clip = editor->BuildShootClip();
    if (!clip) co_return;
    const CPreview preview(*editor, *clip, false);
    while (preview.IsRunning()) co_await NextFrame();
}

// Returns the settings of the edited clip or, if it has none, those that all clips without own settings share.
CMwNodRef<CGameCtnMediaShootParams> GetShootParams(const Editor& editor, bool isVideo)
{
    const CMwNodRef<CGameCtnMediaClip>& clip = editor.EditedClip;
    const auto ofClip = clip ? (isVideo ? clip->ShootParamsVideo : clip->ShootParamsPicture) : nullptr;
    if (ofClip) return ofClip;
    CGameCtnZizuzUzevedaContext& context = *editor.ZizuzUzevedaContext;
    auto& usual = isVideo ? context.DefaultVideoParams : context.DefaultPictureParams;
    if (!usual)
        usual = isVideo ? CGameCtnMediaShootParams::GetVideoParamsOfProfile(editor.App->Game.Profile.Get())
                        : CGameCtnMediaShootParams::NewForPictures();
    return usual;
}

CMwRoutine ShootEditedClip(FEditor editor)
{
    using enum CGameDialogShootParams::EKind;
    SMediaShot shot = { .Clip = editor->BuildShootClip(),
                        .Context = editor->ZizuzUzevedaContext->MediaContext,
                        .Params = GetShootParams(*editor, true) };
    if (!shot.Clip) co_return;
    const float duration = shot.Clip->GetDuration() - shot.Clip->PlayStartTime;
    if (!co_await CGameDialogShootParams::Ask(*editor->App, shot.Params, Video, duration)) co_return;
    const auto* const selected = editor->GetSelectedBlockOfKind<CGameCtnMediaBlockShoot>();
    shot.Ranges = GetShootRanges(*shot.Clip);
    if (selected) shot.Ranges = { { selected->StartTime, selected->EndTime } };
    const CRestingPlayer resting(*editor);
    co_await ShootClip(std::move(shot));
}

CMwRoutine ShootView(FEditor editor)
{
    using enum CGameDialogShootParams::EKind;
    const auto context = editor->ZizuzUzevedaContext->MediaContext;
    const auto params = GetShootParams(*editor, false);
    if (!co_await CGameDialogShootParams::Ask(*editor->App, params, Picture, 0)) co_return;
    if (params->IsPictureWithDuration() && params->HqMB && editor->EditedClip) {
        SMediaShot shot = { .Clip = editor->BuildShootClip(), .Context = context, .Params = params };
        shot.StartOffset = editor->GetTime() - shot.Clip->PlayStartTime;
        const CRestingPlayer resting(*editor);
        co_await ShootClip(std::move(shot));
    } else if (!co_await ShootPicture(context, params))
        co_await ShowMessage(editor->App->BasicDialogs, Translated(u"There is no display to take the picture from."));
}

CMwRoutine DestroyKeys(FEditor editor)
{
    const CMwNodRef<CGameCtnMediaBlock> block = editor->GetSelectedBlock();
    if (!block || !co_await AskConsent(editor->App->BasicDialogs, { Translated(u"Really destroy all keys?") }))
        co_return;
    if (editor->GetSelectedBlock() != block.Get()) co_return;
    RemoveInnerKeys(*block);
    editor->OnClipChanged();
    editor->Select(editor->GetSelection().Track, editor->GetSelection().Block);
}

CMwRoutine ComputeShadows(FEditor editor)
{
    CGameCtnApp& app = *editor->App;
    const auto quality = co_await app.DialogChooseShadowQuality();
    if (quality) co_await HmsLightMapComputeCurrent(app, { .Quality = quality });
}

// Records a ghost for the clip. Called twice for each ghost: the first call lets the user choose where to start, and
// the second one lets the user drive from there.
CMwRoutine RecordGhost(FEditor editor)
{
    if (editor->EditionMode != Editor::kRecordGhost) {
        editor->MapModes->EnterGhostRecording();
        co_return;
    }
    GmIso4 start;
    const bool isReady = editor->MapModes->TakeStart(&start);
    editor->MapModes->Leave();
    if (!isReady || !editor->RecordGhostHook) co_return;
    const CMwNodRef<CGameCtnMediaClip> clip = editor->EditedClip;
    const float time = editor->GetTime();
    // After the drive, the editor selects the same clip again.
    editor->ZizuzUzevedaContext->InitialSelection = { editor->GetSelection().Clip, -1, -1, -1 };
    editor->CurrentRecordingStart = start;
    CMwNodRef<CGameCtnGhost> ghost;
    {
        const CRestingPlayer resting(*editor);
        ghost = co_await editor->RecordGhostHook();
    }
    editor->CurrentRecordingStart = {};
    if (ghost && editor->EditedClip == clip) editor->AddTrack(CreateGhostTrack(MakeMediaRun(*ghost), time).Get());
}

// Lets the user edit the script `text`. Returns the new script once it compiles and the user is done, or nothing if the
// user gives up.
CMwRoutineOf<std::optional<CFastString>> EditText(FEditor editor, CFastString text, u32 contextClassId)
{
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    script->Text = std::move(text);
    if (!co_await EditScript(*editor->App, { .Script = script, .Params = GetClipScriptSettings(contextClassId) }))
        co_return std::nullopt;
    co_return script->Text;
}

CMwRoutine EditEffectScript(FEditor editor)
{
    using CBlock = CGameCtnMediaBlockCameraEffectScript;
    const CMwNodRef<CBlock> block = editor->GetSelectedBlockOfKind<CBlock>();
    if (!block) co_return;
    const auto text = co_await EditText(editor, block->ScriptText, ClassIdOf<CBlock>);
    if (!text) co_return;
    block->ScriptText = *text;
    block->Uninstall();
    editor->OnClipChanged(); // also installs the block again, now with the new script
}

CMwRoutine EditClipScript(FEditor editor)
{
    using CContext = CGameCtnMediaClipConfigScriptContext;
    const CMwNodRef<CGameCtnMediaClip> clip = editor->EditedClip;
    if (!clip) co_return;
    const CFastString former = clip->ConfigScript.empty() ? CFastString(CContext::kNewText) : clip->ConfigScript;
    const auto text = co_await EditText(editor, former, ClassIdOf<CContext>);
    if (!text) co_return;
    clip->ConfigScript = *text;
    editor->MarkMapAsModified();
    CContext context(editor->ZizuzUzevedaContext->MediaContext.Get());
    context.Reset();
    context.Run(*text);
}

template <class Block, class F>
CMwRoutine ChooseFileOf(FEditor editor, Editor::CFiles files, const char16_t* title, const char16_t* nothing, F set)
{
    const CMwNodRef<Block> block = editor->GetSelectedBlockOfKind<Block>();
    if (!block || !editor->ChooseFile) co_return;
    const Editor::CFileChoice choice = co_await editor->ChooseFile(files, title, nothing);
    if (!choice) co_return;
    set(*block, *choice < files.size() ? files[*choice].Get() : nullptr);
    editor->MarkMapAsModified();
}

CMwRoutine ChooseImage(FEditor editor)
{
    return ChooseFileOf<CGameCtnMediaBlockImage>(
        editor, editor->App->ImageFids.Get(), u"Select an image", u"Default image",
        [](CGameCtnMediaBlockImage& block, CSystemPackDesc* file) { block.SetImageFile(file); });
}

CMwRoutine ChooseSound(FEditor editor)
{
    return ChooseFileOf<CGameCtnMediaBlockSound>(
        editor, editor->App->SoundFids.Get(), u"Select a sound", u"Default sound",
        [editor](CGameCtnMediaBlockSound& block, CSystemPackDesc* file) {
            block.SoundFile = file;
            editor->GetSelectedBlock() == &block ? editor->FitSoundBlockLength() : block.OnParamsModified();
        });
}

// Lets the user choose a skin for the car that the ghost drives. The dialog stores the choice in the CurrentSkin of the
// car's article, which gets its former value back afterwards.
CMwRoutine ChooseSkin(FEditor editor)
{
    CGameCtnApp& app = *editor->App;
    const CMwNodRef<CGameCtnGhost> ghost = editor->GetSelectedGhost();
    CGameCtnArticle* const article =
        ghost && app.GlobalCatalog ? app.GlobalCatalog->FindArticle(ghost->Driver.Vehicle) : nullptr;
    if (!article) co_return;
    const struct SArticle {
        explicit SArticle(CGameCtnArticle* article) : Nod(article), Former(article->CurrentSkin) {}
        ~SArticle() { Nod->CurrentSkin = Former; }
        const CMwNodRef<CGameCtnArticle> Nod;
        const u32 Former;
    } car(article);
    const auto& skins = ghost->Driver.Skins;
    article->SetCurrentSkin(skins.empty() ? nullptr : skins[0].Get());
    if (!co_await app.DialogChooseSkin(car.Nod)) co_return;
    ghost->Driver.SetSkin(car.Nod->GetCurrentSkin());
    editor->RefreshSelectedGhost();
}

// Takes a picture of what the camera sees now, for the selected block. The block gives the picture to the renderer,
// together with the location and the lens of the camera.
CMwRoutine ShootCameraMap(FEditor editor)
{
    constexpr u32 kSize = 512;
    const CMwNodRef<CGameCtnMediaBlockFxCameraMap> block =
        editor->GetSelectedBlockOfKind<CGameCtnMediaBlockFxCameraMap>();
    const CMwNodRef<CGameCamera> camera = editor->GameCamera.Get();
    CHmsViewport* const viewport = editor->App->Viewport.Get();
    if (!block) co_return;
    const CMwNodRef<CPlugFileImg> picture =
        viewport && camera ? RenderPicture(*camera->SceneCamera, *viewport, kSize) : nullptr;
    if (!picture) {
        co_await ShowMessage(editor->App->BasicDialogs, Translated(u"There is no display to take the picture from."));
    } else if (const SResult stored = block->StorePicture(*picture, camera->GetCameraState().Desc); !stored) {
        co_await ShowMessage(editor->App->BasicDialogs, Translated(u"Could not save file.", stored.Why));
    } else {
        block->Uninstall();
        editor->OnClipChanged();
    }
}

// When the run of the editor ends with one of these statuses, RunEditor does the task, and then runs the editor again.
// If the status is in kEnds, RunEditor returns it. After any other status, the editor runs again at once.
constexpr struct SMediaTask {
    EEditorStatus Status;
    CMwRoutine (*Run)(FEditor);
} kTasks[] = {
    { MediaTask::DestroyKeys, DestroyKeys },
    { MediaTask::ComputeShadows, ComputeShadows },
    { MediaTask::ShootVideo, ShootEditedClip },
    { MediaTask::ShootPicture, ShootView },
    { MediaTask::Preview, PreviewClip },
    { MediaTask::RecordGhost, RecordGhost },
    { MediaTask::EditEffectScript, EditEffectScript },
    { MediaTask::EditClipScript, EditClipScript },
    { MediaTask::ChooseImage, ChooseImage },
    { MediaTask::ChooseSound, ChooseSound },
    { MediaTask::ChooseSkin, ChooseSkin },
    { MediaTask::ShootCameraMap, ShootCameraMap },
    { MediaTask::ExportClip, ExportClipToChosenFile },
};
constexpr EEditorStatus kEnds[] = { EEditorStatus::Quit, EEditorStatus::SaveSimple, EEditorStatus::LeaveCutScene };

} // namespace

CMwRoutineOf<EEditorStatus> CGameCtnZizuzUzeveda::RunEditor()
{
    const FEditor held = this;
    for (;; co_await NextFrame()) {
        const EEditorStatus status = co_await CGameCtnEditor::RunEditor();
        if (std::ranges::count(kEnds, status) != 0) co_return status;
        const SMediaTask* const task = std::ranges::find(kTasks, status, &SMediaTask::Status);
        if (task != std::end(kTasks)) co_await task->Run(held);
    }
}

// Returns a copy of the edited clip, for previews, videos and pictures. The copy also gets the tracks that the editor
// adds to the view: the ghosts of GhostList, and a camera that follows the local player. If there is no camera at all,
// the copy shows the view of the free camera.
CMwNodRef<CGameCtnMediaClip> CGameCtnZizuzUzeveda::BuildShootClip()
{
    const CMwNodRef<CGameCtnMediaClip> clip = EditedClip ? CloneNodViaArchive(*EditedClip) : nullptr;
    if (!clip) return {};
    const float own = EditedClip->GetDuration(), end = own > 0 ? own : std::max(GetUsualIntroOrPodiumLength(), 3.f);
    clip->PlayStartTime = EditedClip->PlayStartTime;
    clip->GameTimeAtStart = EditedClip->GameTimeAtStart;
    clip->StopTime = end;
    std::vector<CMwNodRef<CGameCtnMediaTrack>> beside;
    for (const auto& track : MediaClipPlayer->GetEdMediaTracks()) beside.push_back(CloneNodViaArchive(*track));
    const s32 count = s32(m_GhostBlocks.size()),
              ownCount = s32(clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockGhost>).size());
    // The new numbers by which the copy refers to the ghosts. The local player keeps number 0. The clip's own ghosts
    // come after those of the editor's tracks, because the editor's tracks come first in the copy.
    std::vector<s32> numbers = { 0 };
    for (s32 i = 0; i < count; ++i) numbers.push_back((i + count - ownCount) % count + 1);
    clip->RenumberGhosts(numbers);
    // The editor's tracks come first, so that the clip's own cameras prevail over the editor's camera.
    clip->Tracks.insert(clip->Tracks.begin(), beside.begin(), beside.end());
    if (!GhostList.empty() && clip->LocalPlayerGhostId == CGameCtnMediaClip::kNone) clip->LocalPlayerGhostId = 1;
    if (clip->HasCameraBlock()) return clip;

    const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
    camera->OnCreate();
    Cameras->SetKeysToFreeView(*camera);
    camera->SetStart(clip->PlayStartTime - 1);
    camera->SetEnd(end + 1);
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    track->InsertBlock(0, *camera);
    clip->AddTrack(track.Get());
    return clip;
}

void CGameCtnZizuzUzeveda::StartGroupPreview()
{
    if (IsModal() || !EditedClipGroup || GhostList.empty()) return;
    SMediaReplay replay = { .LocalRun = ZizuzUzevedaGhostRefIndex, .Group = EditedClipGroup.Get() };
    for (const auto& ghost : GhostList) {
        const SMediaRun& run = replay.Runs.emplace_back(MakeMediaRun(*ghost));
        replay.Duration = std::max(replay.Duration, run.StartInRace + run.Duration);
    }
    if (GetMap() && GetMap()->Grid)
        replay.Hits = FindTriggerHits(*EditedClipGroup, GhostList[replay.LocalRun]->GetSamples(), *GetMap()->Grid);
    m_GroupPreview = std::make_shared<CPreview>(*this, *CreateClipFromReplay(replay, { .WithCamera = true }), true);
    SetEditionMode(kGroupPreview);
}

void CGameCtnZizuzUzeveda::StopGroupPreview()
{
    if (!m_GroupPreview) return;
    EditionMode = kNoMode;
    m_GroupPreview = nullptr;
}
