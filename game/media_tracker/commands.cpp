/*
 * Defines the commands of the editor in one table and connects them with keys, with named members
 * of the class and with dialogs. A key press or a call of a member only queues the number of a
 * command, which is its row in kTable. RunCommand tests the row's condition again before it runs
 * the action, because the state of the editor may have changed in between. Removing a clip, track
 * or block takes a further step: the command only asks, and the matching _Ok method does the work
 * once the user agrees.
 */
#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/user_input.h"
#include "game/clips/block_kinds.h"
#include "game/editors/edit_view_context.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/media_tracker/block_editor.h"
#include "game/media_tracker/cameras.h"
#include "game/media_tracker/clip_edits.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/editor.h"
#include "game/media_tracker/film_undo.h"
#include "game/media_tracker/map_modes.h"
#include "game/media_tracker/screen.h"
#include "game/media_tracker/tasks.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/pop_up.h"
#include "game/menus/safe_frame.h"
#include "input/clicks.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

#include <algorithm>

using Editor = CGameCtnZizuzUzeveda;

namespace {

// Conditions for commands. Each returns whether a command may run now.
bool Always(const Editor&) { return true; }
bool WhileIdle(const Editor& editor) { return !editor.IsBusy(); }
bool Unmodal(const Editor& editor) { return !editor.IsModal(); }
bool InSimpleMode(const Editor& editor) { return !editor.IsModal() && editor.IsSimpleMode; }
// The fold compares the current mode with each listed one. OnMap thus means kRecordGhost or
// kTriggers.
template <u32... Modes> bool During(const Editor& editor) { return ((editor.EditionMode == Modes) || ...); }
bool WhileFlying(const Editor& editor)
{
    return !During<Editor::kRecordGhost, Editor::kGroupPreview, Editor::kFurtherModal>(editor);
}
constexpr auto OnMap = During<Editor::kRecordGhost, Editor::kTriggers>;
constexpr auto WithFlownKey = During<1, 2, 6, 13>; // the modes for custom cameras, camera paths, texts and images

// Which of Ctrl, Shift and Alt must be held so that another key runs a command. kNoCtrl: Ctrl must not be held.
enum EKeyCondition : u8 { kAny = 0, kCtrl = 1, kNoCtrl = 2, kShift = 4, kAlt = 8 };
// A key that runs a command.
struct SKey {
    // A default key has the input kNone, which IsPressed refuses, so a row without keys can't be
    // started by an input event.
    consteval SKey() = default;
    // The name is resolved during compilation, so that at run time only an index is needed to find
    // the input.
    consteval SKey(const char* name, u8 conditions = kAny)
        : Input(SInputName(name).IndexInInputs), Conditions(conditions)
    {
    }
    // Text commands all share the input _TextChar. Its value tells them apart, so `text` must not
    // be 0, which IsPressed takes as "no text".
    consteval SKey(u32 text) : Input(SInputName("_TextChar").IndexInInputs), Text(text) {}
    static consteval SKey Wheel(float vote) // `vote`: 1 if the wheel must turn towards the user, -1 for the other way
    {
        SKey key("_MouseZ");
        key.Vote = vote;
        return key;
    }
    // Each condition must be among the held bits. For kCtrl | kShift (5), holding only Ctrl (1)
    // leaves 5 & ~1 = 4, so the key is refused. For keys, an extra Ctrl or Alt also refuses, but
    // an extra Shift does not: a row with kCtrl accepts Ctrl+Shift too.
    bool IsPressed(const SInputValue& event, u8 held) const
    {
        if (Input == kNone || event.Input != &g_Inputs[Input] || (Conditions & ~held)) return false;
        if (IsKey(event.Input) && (held & ~Conditions & (kCtrl | kAlt))) return false; // Ctrl+A is another key than A
        // The first field that is set decides: the direction of the wheel, then the text value,
        // then any value but 0. An event with the value 0, such as a release, therefore runs no
        // ordinary key.
        return Vote != 0 ? GetWheelTurnToUser(event) == Vote : Text != 0 ? event.Value == Text : event.Value != 0;
    }

    static constexpr u32 kNone = 0xFFFFFFFF;
    u32 Input = kNone, Text = 0;
    float Vote = 0;
    u8 Conditions = kAny;
};
constexpr u32 kUndoText = 0x970000, kRedoText = 0x980000;

// Run may rely on IsAvailable, since RunCommand tests it directly before. Work that happens later,
// after an answer in a menu or dialog, can't rely on it and needs its own check.
struct SCommand {
    const char* Name;
    bool (*IsAvailable)(const Editor&);
    void (*Run)(Editor&);
    SKey Key = {}, OtherKey = {};
};

// Time.

void GoTo(Editor& editor, float time)
{
    editor.SetTime(time);
    // Shows the time read back from the editor, so that the screen agrees with what SetTime has
    // settled on.
    if (editor.Screen) editor.Screen->ShowTime(editor.GetTime());
}
void GoToFirstFrame(Editor& editor) { GoTo(editor, editor.EditedClip ? editor.EditedClip->PlayStartTime : 0); }
void GoToLastFrame(Editor& editor) { GoTo(editor, editor.EditedClip ? editor.EditedClip->GetDuration() : 0); }
void PlayAt(Editor& editor, float speed)
{
    editor.EntryPlaySpeed = speed;
    editor.Play();
}

// Commands for clips.

void InsertClip(Editor& editor)
{
    if (!editor.EditedClipGroup) return;
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    clip->Name = Translated(u"Clip");
    // AddClip tells where the clip went, and the selection must use that index.
    const u32 index = editor.EditedClipGroup->AddClip(clip.Get());
    editor.MarkMapAsModified();
    editor.SetSelection({ s32(index) });
    if (editor.ZizuzUzevedaContext->ClipGroup != EMapClipGroup::GamePlay) editor.MapModes->EnterTriggers();
}

// Works as a switch on a single index. If clip 5 is set and clip 2 is selected, 2 replaces 5, and
// running the command again clears the index to kNone. A clip group must be open.
void SetAsGlobalClip(Editor& editor)
{
    u32& global = editor.EditedClipGroup->ExcludedClipIndex;
    const u32 clip = u32(editor.GetSelection().Clip);
    global = global == clip ? CGameCtnMediaClipGroup::kNone : clip;
    editor.MarkMapAsModified();
    editor.Refresh();
}

// Tracks and blocks.

// Returns false if the scene lacks the effect that blocks of this kind need. Also returns false for each kind of
// CGameCtnMediaBlockFxBlur, because such blocks exist only in old clips.
bool HasEffect(const Editor& editor, u32 kind)
{
    // Blocks outside the CGameCtnMediaBlockFx family need nothing from the scene. Within the
    // family, a kind without an entry below gets 0 and is refused.
    if (!IsClassIdKindOf(kind, ClassIdOf<CGameCtnMediaBlockFx>)) return true;
    const u32 effect = kind == ClassIdOf<CGameCtnMediaBlockFxColors>  ? ClassIdOf<CSceneFxColors>
                       : kind == ClassIdOf<CGameCtnMediaBlockFxBloom> ? ClassIdOf<CSceneFxBloom>
                                                                      : 0;
    return effect != 0 && editor.MediaClipPlayer->GetBlockContext().FindFx(effect);
}

// Fills a menu with the kinds of block that can be created, are not hidden, fit the track and have
// their effect in the scene. It returns before the user has chosen, and `choose` runs from the
// menu's callback. `track` is -1 if the block is for a track that doesn't exist yet.
void ChooseBlockKind(Editor& editor, s32 track, std::u16string_view title, void (*choose)(Editor&, u32 kind))
{
    if (!editor.EditedClip || !editor.App || !editor.App->BasicDialogs) return;
    const CMwNodRef<CGamePopUp> menu =
        new CGamePopUp(*editor.App->BasicDialogs, [&editor, choose](s32 index, u32 kind) {
            // The menu may be answered much later than it was opened, so whether editing is
            // possible is asked again here.
            if (index != CGamePopUp::kCancelled && editor.CanEdit()) choose(editor, kind);
        });
    menu->SetMessage(Translated(title));
    bool isEmpty = true;
    for (const CMwClassInfo* const info : CollectCreatableClasses(CGameCtnMediaBlock::ClassInfo)) {
        const SMediaBlockKind& kind = GetMediaBlockKind(info->ClassId);
        if (kind.IsHidden || !editor.CanInsertBlockKind(track, info->ClassId) || !HasEffect(editor, info->ClassId))
            continue;
        menu->AddItem(Translated(kind.Name), info->ClassId);
        isEmpty = false;
    }
    // With nothing to choose from, no menu appears and the editor's current PopupMenu stays as it
    // is.
    if (isEmpty) return;
    // The local reference ends with this function, but the menu must last until the user answers,
    // so the editor keeps it.
    editor.PopupMenu = menu;
    menu->Show();
}

void AddNewTrack(Editor& editor, u32 kind)
{
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    track->IsKeepPlaying = bool(editor.EditedClipGroup);
    track->Name = Translated(GetMediaBlockKind(kind).Name);
    editor.AddTrack(track.Get());
    // The block goes into the selected track, so this relies on AddTrack having selected the new
    // one.
    editor.InsertNewBlock(editor.GetSelection().Track, kind);
}

// A single block whose kind sets OneTrackBlockClassId is enough to prevent the copy. A track
// without blocks can be duplicated, since all_of is true for an empty list.
void DuplicateTrack(Editor& editor)
{
    CGameCtnMediaTrack* const track = editor.GetSelectedTrack();
    const auto mayRepeat = [](const auto& block) {
        return GetMediaBlockKind(block->GetClassId()).OneTrackBlockClassId == SMediaBlockKind::kNone;
    };
    if (track && std::ranges::all_of(track->Blocks, mayRepeat)) editor.AddTrack(CloneNodViaArchive(*track).Get());
}

// Changes the selected block. The block stays selected, but none of its keys does.
template <class F> void ChangeBlock(Editor& editor, F change)
{
    // Copied before `change` and OnClipChanged run, so that the final Select names the same block
    // whatever they do to the selection.
    const auto [clip, track, block, key] = editor.GetSelection();
    if (!editor.GetSelectedBlock()) return;
    change(*editor.GetSelectedBlock());
    editor.OnClipChanged();
    editor.Select(track, block);
}

void RemoveKey(Editor& editor)
{
    const s32 key = editor.GetSelection().Key;
    // A negative key means that none is selected. It must be ruled out before the cast, which
    // would turn -1 into 4294967295.
    if (key >= 0 && CanRemoveKey(*editor.GetSelectedBlock(), u32(key)))
        ChangeBlock(editor, [key](CGameCtnMediaBlock& block) { block.RemoveKey(u32(key)); });
}

// `step` is GetNextKey or GetPreviousKey. It gets the time as well as the selected key, which may
// be negative if only the block is selected.
void StepKey(Editor& editor, u32 (*step)(const CGameCtnMediaBlock&, s32 key, float time))
{
    const auto [clip, track, block, key] = editor.GetSelection();
    if (block >= 0) editor.Select(track, block, s32(step(*editor.GetSelectedBlock(), key, editor.GetTime())));
}

// Moves the time on by half a second, and inserts a key there. The key gets the view to which the user has flown the
// camera, or the place to which the user has moved the text or image.
void FlyOn(Editor& editor)
{
    CEditedValues& values = *editor.Values;
    // Holds copies, not references, because moving the time can load other values into the
    // records. They are put back before InsertKey, so that the new key gets what the user has set
    // up. All four are kept, since the command runs in four modes and this saves asking which one
    // is active.
    const std::tuple moved(values.CamCustom, values.CamPath, values.Text, values.Image);
    GoTo(editor, editor.GetTime() + 0.5f);
    std::tie(values.CamCustom, values.CamPath, values.Text, values.Image) = moved;
    editor.InsertKey();
}

// `cut` gets the clip and the current time. Afterwards only the track is selected again, because
// indices of blocks and keys from before the cut may no longer fit.
template <class F> void CutClip(Editor& editor, F cut)
{
    if (!editor.EditedClip) return;
    cut(*editor.EditedClip, editor.GetTime());
    editor.OnClipChanged();
    editor.Select(editor.GetSelection().Track);
}

} // namespace

// clang-format off
struct SMediaTrackerCommands {
    static constexpr CMwClassInfo& ClassInfo = Editor::ClassInfo;
    static SMwPartInfo PartInfo;
    using Whole = Editor;
    // Only declared here, because its rows read kTable, which must be complete first.
    template <class Sequence> struct SMembers;
    // Returns at once, and `onYes` runs only if the user agrees. Without dialogs nothing is asked,
    // and so nothing is removed.
    static void Ask(Editor& editor, std::u16string_view question, void (Editor::*onYes)())
    {
        if (editor.App && editor.App->BasicDialogs)
            DoAskConsent(*editor.App->BasicDialogs, { .Message = Translated(question), .OnYes = { editor, onYes } });
    }

    // The position of a row is the number of its command. OnInputEvent queues every row that
    // matches, so rows with the same key need conditions that exclude each other. The left mouse
    // button without Ctrl, for example, serves TriggerModeValidate and RecordGhostModeStopWait,
    // which belong to different modes, while with Ctrl it sets the height.
    static constexpr SCommand kTable[] = {
        { "Undo", WhileIdle, [](Editor& e) { e.Undo->Undo(); }, kUndoText },
        { "Redo", WhileIdle, [](Editor& e) { e.Undo->Redo(); }, kRedoText },
        { "TimePlay", Unmodal, [](Editor& e) { e.Play(); } },
        { "TimeStop", Unmodal, [](Editor& e) { e.SetTime(e.GetTime()); } },
        { "TimePlayFromStart", Unmodal, [](Editor& e) { GoToFirstFrame(e); e.Play(); }, "_Back" },
        { "TimeSlowForward", Unmodal, [](Editor& e) { PlayAt(e, SCameraUser().IsDown(Input("_LShift")) ? 0.01f : 0.1f); } },
        { "TimeNormalForward", Unmodal, [](Editor& e) { PlayAt(e, 1); } },
        { "TimeFirstFrame", Unmodal, GoToFirstFrame, "_Home" },
        { "TimeLastFrame", Unmodal, GoToLastFrame, "_End" },
        { "ClipInsert", Unmodal, InsertClip },
        { "ClipRemove", Unmodal, [](Editor& e) { if (e.GetTrigger()) Ask(e, u"Really remove clip?", &Editor::ClipRemove_Ok); } },
        { "TrackInsert", Unmodal, [](Editor& e) { ChooseBlockKind(e, -1, u"New Track: Block type", AddNewTrack); } },
        { "TrackRemove", Unmodal, [](Editor& e) { if (e.GetSelectedTrack()) Ask(e, u"Really remove track?", &Editor::TrackRemove_Ok); } },
        { "TrackDuplicate", Unmodal, DuplicateTrack, { "_D", kCtrl } },
        { "BlockInsert", Unmodal, [](Editor& e) {
            // The inner lambda must not capture anything, because ChooseBlockKind takes a plain
            // function pointer. It therefore gets the editor as `it` and reads the selected track
            // anew when the user chooses.
            if (e.GetSelectedTrack()) ChooseBlockKind(e, e.GetSelection().Track, u"New block type", [](Editor& it, u32 kind) {
                it.InsertNewBlock(it.GetSelection().Track, kind); }); } },
        { "BlockRemove", Unmodal, [](Editor& e) { if (e.GetSelectedBlock()) Ask(e, u"Really remove block?", &Editor::BlockRemove_Ok); } },
        { "BlockCutBefore", Unmodal, [](Editor& e) { ChangeBlock(e, [&](auto& block) { CutBlockBefore(block, e.GetTime()); }); } },
        { "BlockCutAfter", Unmodal, [](Editor& e) { ChangeBlock(e, [&](auto& block) { CutBlockAfter(block, e.GetTime()); }); } },
        { "KeyInsert", Unmodal, [](Editor& e) { e.InsertKey(); } },
        { "KeyRemove", Unmodal, RemoveKey },
        { "KeyRemoveAll", Unmodal, [](Editor& e) { if (e.GetSelectedBlock() && e.GetSelectedBlock()->GetKeyCount() > 2) e.SetStatus(MediaTask::DestroyKeys); } },
        { "CameraKeyInsert", InSimpleMode, [](Editor& e) { CutClip(e, BeginNewCamera); } },
        { "CutBefore", InSimpleMode, [](Editor& e) { CutClip(e, CutClipBefore); GoTo(e, 0); } },
        { "CutAfter", InSimpleMode, [](Editor& e) { CutClip(e, CutClipAfter); } },
        { "IncTimeAndInsertKey", WithFlownKey, FlyOn, "_Return" },
        { "MoveFaster", WhileFlying, [](Editor& e) { e.Cameras->ChangeSpeed(1); }, "_NumpadAdd" },
        { "MoveSlower", WhileFlying, [](Editor& e) { e.Cameras->ChangeSpeed(-1); }, "_NumpadSubstract" },
        { "SafeFrameSwitch", Unmodal, [](Editor& e) { e.SafeFrame ? e.SafeFrameDestroy() : e.SafeFrameCreate(); }, { "_S", kCtrl | kShift } },
        { "SafeFrameVisibleSwitch", [](const Editor& e) { return !e.IsModal() && e.SafeFrame; },
          [](Editor& e) { e.SafeFrame->SetEnabled(!e.SafeFrame->IsEnabled()); }, { "_NumpadMultiply", kCtrl } },
        { "NextKey", WhileIdle, [](Editor& e) { StepKey(e, GetNextKey); }, { "_NumpadMultiply", kNoCtrl } },
        { "PrevKey", WhileIdle, [](Editor& e) { StepKey(e, GetPreviousKey); }, "_NumpadDivide" },
        { "FullScreenSwitch", Always, [](Editor& e) { e.SetUiVisible(!e.IsUiVisible); }, "_Tab" },
        { "ActionShootScreen", Unmodal, [](Editor& e) { e.SetStatus(MediaTask::ShootPicture); }, "_F10" },
        { "EditClipConfigScript", [](const Editor& e) { return !e.IsModal() && e.ZizuzUzevedaContext && e.ZizuzUzevedaContext->ClipOutsideMap; },
          [](Editor& e) { e.SetStatus(MediaTask::EditClipScript); }, { "_K", kCtrl } },
        { "BlockHelpersSwitch", Unmodal, [](Editor& e) {
            // Passes the opposite of the current state, so each press turns the helpers on or off.
            // Without a map or grid the key does nothing.
            if (const CGameCtnChallenge* const map = e.GetMap(); map && map->Grid) map->Grid->SetBlockHelpers(!map->IsBlockHelpers, false); }, "_H" },
        { "TriggerModeValidate", During<Editor::kTriggers>, [](Editor& e) { e.MapModes->BeginBox(); }, { "_MouseButLeft", kNoCtrl } },
        { "TriggerModeUpdateRef", During<Editor::kTriggers>, [](Editor& e) { e.MapModes->SetOrTurnReference(); }, { "_MouseButRight", kCtrl } },
        { "RecordGhostModeStopWait", During<Editor::kRecordGhost>, [](Editor& e) { e.MapModes->StartGhostRecording(); }, { "_MouseButLeft", kNoCtrl } },
        { "CursorUp", OnMap, [](Editor& e) { e.MapModes->ChangeLevel(1); }, "_Prior", SKey::Wheel(-1) },
        { "CursorDown", OnMap, [](Editor& e) { e.MapModes->ChangeLevel(-1); }, "_Next", SKey::Wheel(1) },
        { "CursorRotate", OnMap, [](Editor& e) { e.MapModes->TurnStart(); }, { "_MouseButRight", kNoCtrl } },
        { "CursorSetHeightFromPickedPoint", OnMap, [](Editor& e) { e.MapModes->TakePickedLevel(); }, { "_MouseButLeft", kCtrl } },
        { "ClipGroupPreviewStop", During<Editor::kGroupPreview>, [](Editor& e) { e.StopGroupPreview(); }, "_Escape" },
        { "ButExit", [](const Editor& e) { return !e.IsModal() && !e.BlockEditor; }, [](Editor& e) { e.SetStatus(EEditorStatus::LeaveCutScene); }, "_Escape" },
        { "SetAsGlobalClip", [](const Editor& e) { return !e.IsModal() && e.GetTrigger(); }, SetAsGlobalClip },
    };
};
// IsCommandAvailable and the loop in OnInputEvent use kCommandCount as the bound of the table. A
// row added or removed without changing the count stops the build here.
static_assert(std::size(SMediaTrackerCommands::kTable) == Editor::kCommandCount);

// Expands the sequence 0, 1, 2 and so on into one member for each row, named like the command.
template <u32... Index> struct SMediaTrackerCommands::SMembers<std::integer_sequence<u32, Index...>> {
    // The call receives only the nod and its arguments, so the number of the command has to be
    // part of the function itself. Each command gets its own instance.
    template <u32 Command> static int Queue(CMwNod& nod, std::span<const SMwArgValue>)
    {
        static_cast<Editor&>(nod).QueueCommand(Command);
        return 0;
    }
    static constexpr std::initializer_list<SMwMemberInfo> kRows = {
        { .Owner = &ClassInfo, .Name = kTable[Index].Name, .Type = EMwParam::Action, .Access = kWrite, .Call = { Queue<Index> } }...,
    };
};
MW_PART_TABLE(SMediaTrackerCommands, [](Editor& editor) { return &editor; }) = {
    8, SMediaTrackerCommands::SMembers<std::make_integer_sequence<u32, Editor::kCommandCount>>::kRows
};
// clang-format on

bool CGameCtnZizuzUzeveda::IsCommandAvailable(u32 command) const
{
    // The bound is tested first, so a number past the end never reaches the table.
    return command < kCommandCount && SMediaTrackerCommands::kTable[command].IsAvailable(*this);
}

void CGameCtnZizuzUzeveda::RunCommand(u32 command)
{
    if (IsCommandAvailable(command)) SMediaTrackerCommands::kTable[command].Run(*this);
}

// `command` must be below kCommandCount.
const char* CGameCtnZizuzUzeveda::GetCommandName(u32 command) { return SMediaTrackerCommands::kTable[command].Name; }

// Removals that the user has confirmed.

void CGameCtnZizuzUzeveda::ClipRemove_Ok()
{
    // Read before anything changes, because both the removal and the choice of the next clip need
    // the old index.
    const s32 clip = GetSelection().Clip;
    if (!CanEdit() || !GetTrigger()) return;
    StopPlaying();
    // Must come before RemoveClip, while EditedClip still refers to the clip that is about to go.
    if (Screen) Screen->ForgetCopyOf(*EditedClip);
    EditedClipGroup->RemoveClip(u32(clip));
    MarkMapAsModified();
    // Selecting nothing first makes the next call a real change even if the number is the same.
    // After clip 0 is removed, max(0 - 1, 0) is 0 again, but that index now means another clip.
    // After clip 3 it is 2.
    SetSelection({ -1 });
    SetSelection({ std::max(clip - 1, 0) });
}

void CGameCtnZizuzUzeveda::TrackRemove_Ok()
{
    if (CanEdit()) RemoveTrack(GetSelection().Track);
}

void CGameCtnZizuzUzeveda::BlockRemove_Ok()
{
    const auto [clip, track, block, key] = GetSelection();
    // The dialog may have been open for a while, so both the right to edit and the selection are
    // tested anew.
    if (!CanEdit() || block < 0) return;
    GetSelectedTrack()->RemoveBlock(u32(block));
    OnClipChanged();
    // The removed block's index is no longer valid, so only its track stays selected.
    Select(track);
}

// Inputs.

static bool IsPointerInPicture(const Editor& editor)
{
    // The pointer counts as inside if a ray through it can be found for the camera. Without a game
    // camera the view gets null.
    const SGameEditViewContext view{ .InputPort = editor.App->InputPort,
                                     .Camera = editor.GameCamera ? editor.GameCamera->SceneCamera.Get() : nullptr };
    return view.GetCursorRay().has_value();
}

// Offers an input to one receiver after another until one takes it: the screen, the block editor,
// a text or image being moved, the commands and finally the cameras. The order decides who wins if
// several could use the same input. Returns whether anyone used it.
bool CGameCtnZizuzUzeveda::OnInputEvent(const SInputValue& input)
{
    // Keeps the editor alive until the end of this method, even if a receiver drops the last other
    // reference to it.
    const auto held = Hold(this);
    if (Screen && Screen->OnInputEvent(input)) return true;
    // The screen has already had the input in its raw form. The receivers from here on get the
    // converted event.
    const SInputValue event = AsSingleClick(input);
    if (BlockEditor && !IsModal() && BlockEditor->OnInputEvent(event)) return true;
    if (Cameras->PassToTextOrImage(event)) return true;
    const SCameraUser user;
    // Exactly one of kCtrl and kNoCtrl is set, so a row can demand either state. With Ctrl and
    // Shift down the result is 1 | 4 = 5, and with nothing held it is 2.
    const u8 modifiers =
        u8((user.IsDown(Input("_LControl")) ? kCtrl : kNoCtrl) | (user.IsDown(Input("_LShift")) ? kShift : kAny) |
           (user.IsDown(Input("_LMenu")) ? kAlt : kAny));
    // Mouse buttons only have commands for the map, which is in the picture.
    const bool isBesideMap =
        (event.Input == Input("_MouseButLeft") || event.Input == Input("_MouseButRight")) && !IsPointerInPicture(*this);
    // The queue may still hold earlier commands, so only its growth tells whether this event has
    // started one.
    const size_t before = m_Queue.size();
    for (u32 command = 0; command < kCommandCount && !isBesideMap; ++command) {
        const SCommand& row = SMediaTrackerCommands::kTable[command];
        const bool isPressed = row.Key.IsPressed(event, modifiers) || row.OtherKey.IsPressed(event, modifiers);
        if (isPressed && row.IsAvailable(*this)) QueueCommand(command);
    }
    // The cameras also get the right mouse button if a command has used it, because it has two uses: a click turns the
    // place where a recording starts, and a drag turns the view.
    const bool isUsed = m_Queue.size() != before;
    // A used event stops here, unless it is the right mouse button, which goes on to the cameras.
    // The last `isUsed` then reports it as used even if the cameras ignore it.
    return (isUsed && event.Input != Input("_MouseButRight")) || Cameras->OnInputEvent(event) || isUsed;
}
