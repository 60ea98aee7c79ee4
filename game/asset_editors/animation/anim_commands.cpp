/*
 * Defines the commands of the animation editor in one table and derives everything else from it:
 * names, tool tips, the state of the buttons, keys, and the members that controls are bound to. A
 * button or key does not run its command at once but puts the command's index into a queue.
 * RunQueue later takes the queue, checks each command's conditions again and calls its function.
 * The conditions are bits that are computed anew from the editor for each question, so no state of
 * a button has to be kept up to date.
 */
#include "control/editors/time_line.h"
#include "game/asset_editors/animation/anim_screen.h"
#include "game/asset_editors/animation/anim_tasks.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/asset_editors/animation/spots/editor_trigger.h"
#include "game/asset_editors/animation/spots/spots.h"
#include "game/undo_stack.h"
#include "input/clicks.h"
#include "input/keys.h"
#include "input/port.h"

using Editor = CGameEditorAnim;
using ELayer = SPlugAnimEditionClip::ELayer;

namespace {

// What a command needs, as bits. 0: the command needs nothing.
enum ECondition : u32 {
    kFile = 1 << 0,
    kOwnFile = 1 << 1,
    // The opposite of kOwnFile: exactly one of the two is set at a time. Rows can only ask for
    // bits that are set, so a condition that something is absent needs a bit of its own. kTriggers
    // and kPoses form such a pair, too.
    kNoOwnFile = 1 << 2,
    kClip = 1 << 3,
    kSpot = 1 << 4,
    // Set while the list shows clips and not the phases of a spot.
    kAllClips = 1 << 5,
    kItem = 1 << 6,
    kTriggers = 1 << 7,
    kPoses = 1 << 8,
    kRootMotion = 1 << 9,
    kCamera = 1 << 10,
    // GetConditions does not set this bit, so a row that asks for it stays hidden and cannot be
    // used. This is why such rows may have a null Run.
    kNever = 1 << 11,
};

// One row of the table. The index of the row is the number of the command, which the queue, the
// bound members and the buttons of the screen use. Rows can be moved as long as nothing else
// relies on a fixed number.
struct SCommand {
    const char* Name;
    const char16_t* ToolTip;
    u32 Shown;     // the button is hidden unless all these conditions hold
    u32 Available; // the command can only be used while these conditions hold, too
    void (*Run)(Editor&);
    u32 Text = 0; // the key or character that runs the command, as a value of _TextChar; 0: none
};
// Puts the key into the upper 16 bits and leaves the lower ones zero. Being consteval, it turns
// the names of keys into numbers while the program is compiled, so comparing them with an event
// costs nothing more.
consteval u32 Key(SInputKey key) { return key << 16; }

} // namespace

struct SAnimCommands {
    using Self = Editor;
    using Whole = Editor;
    static constexpr CMwClassInfo& ClassInfo = Editor::ClassInfo;
    static SMwPartInfo PartInfo;
    template <class> struct SMembers;

    // Without an open clip editor, the layer counts as JointLayer, so kRootMotion and kCamera are
    // not set. For example, an own file without an open clip, item, spot or triggers gives kFile
    // (if AnimFile is set), kOwnFile and kPoses, and kAllClips if no phases are listed.
    static u32 GetConditions(const Editor& e)
    {
        const CGameEditorAnimClip* const clips = e.ClipEditor.Get();
        const ELayer layer = clips ? clips->State.Options.GetLayer() : ELayer::JointLayer;
        return (e.AnimFile ? kFile : 0) | (e.GetOwnFile() ? kOwnFile : kNoOwnFile) | (clips ? kClip : 0) |
               (e.IsSpotSelected() ? kSpot : 0) | (e.ListsPhases() ? 0 : kAllClips) | (e.m_Item ? kItem : 0) |
               (e.m_Triggers ? kTriggers : kPoses) | (layer == ELayer::RootMotionLayer ? kRootMotion : 0) |
               (layer == ELayer::CameraLayer ? kCamera : 0);
    }
    // Works on its own shared pointer, so the stack stays alive until `use` returns, even if
    // undoing makes the editor drop or replace m_UndoStack. Does nothing while there is no stack.
    template <class F> static void WithUndo(Editor& e, const F& use)
    {
        if (const std::shared_ptr<SUndoStack> stack = e.m_UndoStack) use(*stack);
    }
    // Steps through the clips in a circle. `by` is 1 or u32(-1), and adding `count` first keeps
    // the step back from wrapping wrongly: with 5 clips and index 0, 0 + 5 - 1 = 4 selects the
    // last one. An index outside the list, as when no clip is selected, leads to clip 0.
    static void StepClip(Editor& e, u32 by)
    {
        const u32 count = u32(e.AnimFile->Clips.size());
        if (count) e.SelectClip(e.ClipIndex < count ? (e.ClipIndex + count + by) % count : 0);
    }
    // Needs an open clip editor. Rows that use State or PlayAt must therefore ask for kClip.
    static SGameEditorAnimClipState& State(Editor& e) { return e.ClipEditor->State; }
    static void PlayAt(Editor& e, float rate) { State(e).PlayRate = rate; }
    // A template on the layer, so that each instance is a plain function that fits SCommand::Run
    // without a lambda.
    template <ELayer Layer> static void SetLayer(Editor& e) { e.ClipEditor->SetLayer(Layer); }

    // clang-format off
    static constexpr SCommand kTable[] = {
        { "Undo", u"", 0, 0, [](Editor& e) { WithUndo(e, [](SUndoStack& stack) { stack.Undo(); }); }, 0x970000 },
        { "Redo", u"", 0, 0, [](Editor& e) { WithUndo(e, [](SUndoStack& stack) { stack.Redo(); }); }, 0x980000 },
        { "Exit", u"Exit", 0, 0, [](Editor& e) { e.PostTask(e.m_Start.IsFromMapEditor ? SAnimTasks::ReturnToMap : SAnimTasks::ReturnToMenu); }, Key("ESCAPE") },
        { "ModelOpen", u"Open Model...", 0, 0, [](Editor& e) { e.PostTask(SAnimTasks::OpenModel); } },
        { "AnimNew", u"New animation file", kNever, 0, nullptr },
        { "AnimOpen", u"Open animation file", kNoOwnFile, kFile, [](Editor& e) { e.PostTask(SAnimTasks::OpenAnimations); } },
        { "AnimSave", u"Save animation file", kNever, 0, nullptr },
        { "AnimSaveAs", u"Save animation file as...", 0, kFile, [](Editor& e) { e.PostTask(SAnimTasks::SaveAnimationsAs); } },
        { "AnimSynchronizeClips_Player", u"Synchronize clips to player anim set", kNever, 0, nullptr },
        { "AnimReset", u"Reset all", kNever, 0, nullptr },
        { "AnimTest", u"Test anim", kNever, 0, nullptr },
        { "ObjectInfoOpen", u"Import custom object", 0, kFile, [](Editor& e) { e.PostTask(SAnimTasks::OpenItem); } },
        { "ObjectInfoSaveAs", u"Save custom object", kClip | kItem, kFile, [](Editor& e) { e.PostTask(SAnimTasks::SaveItem); } },
        { "SpotAdd", u"Add new spot", kOwnFile, kClip, [](Editor& e) { e.AddSpot(); } },
        { "SpotRemove", u"Remove spot", kOwnFile, kClip, [](Editor& e) { e.PostTask(SAnimTasks::RemoveSpot); } },
        { "SpotCopy", u"Copy spot", kNever, 0, nullptr },
        { "SpotPreviewStart", u"Start spot preview", kClip | kSpot, 0, [](Editor& e) { e.StartSpotPreview(); } },
        { "SpotPhaseClipSynchronize", u"Synchronize spot phase clip with previous phase clip", kClip | kSpot, 0, [](Editor& e) { e.CopyFormerPhaseEndPose(); } },
        { "SpotSwitchType", u"Switch spot type", kClip | kItem, kFile | kSpot, [](Editor& e) { e.SwitchSpotType(); } },
        { "ConcatClips", u"Concat 3 clips into 1", kClip | kItem, kFile | kSpot, [](Editor& e) { e.PostTask(SAnimTasks::ConcatClips); } },
        { "TriggerAdd", u"Add new trigger", kOwnFile, kClip | kTriggers, [](Editor& e) { e.AddTrigger(); } },
        { "SwitchToTrigger", u"Switch to trigger editor", kOwnFile, kClip, [](Editor& e) { e.ToggleTriggerEditing(); } },
        { "ClipNext", u"", kAllClips, kFile, [](Editor& e) { StepClip(e, 1); }, Key("MULTIPLY") },
        { "ClipPrev", u"", kAllClips, kFile, [](Editor& e) { StepClip(e, u32(-1)); }, Key("DIVIDE") },
        { "ClipAdd", u"Add new animation clip", kNever, 0, nullptr },
        { "ClipRemove", u"Remove animation clip", kNever, 0, nullptr },
        { "ClipImport", u"Import animation clip...", 0, kFile, [](Editor& e) { e.PostTask(SAnimTasks::ImportMotionIntoClip); } },
        { "ClipExport", u"Export animation clip as...", kNever, 0, nullptr },
        { "ClipConvertToEdition", u"Convert to edition clip", kNever, 0, nullptr },
        { "ClipPreviewStart", u"Start clip preview", kClip, 0, [](Editor& e) { State(e).Options.PreviewLoop = true; e.ClipEditor->PlayFromStart(); } },
        { "InverseAnim", u"Inverse the animation", 0, 0, [](Editor& e) { if (e.ClipEditor) e.ClipEditor->MirrorClip(); } },
        { "SwitchFullScreen", u"", 0, 0, [](Editor& e) { if (e.ClipEditor) e.ClipEditor->TakeUndoState(); e.SetFullScreen(!e.m_IsFullScreen); }, Key("TAB") },
        { "TimeStop", u"Stop", kClip, 0, [](Editor& e) { PlayAt(e, 0); } },
        { "TimeSlowForward", u"Play slowly", kClip, 0, [](Editor& e) { PlayAt(e, 0.2f); } },
        { "TimeNormalForward", u"Play (normal speed)", kClip, 0, [](Editor& e) { PlayAt(e, 1); } },
        { "TimeFirstFrame", u"Go to first frame", kClip, 0, [](Editor& e) { State(e).Time = 0; } },
        { "TimeLastFrame", u"Go to last frame", kClip, 0, [](Editor& e) { if (e.ClipEditor->GetClip()) State(e).Time = e.ClipEditor->GetClip()->Duration; } },
        { "TimeFirstFrameAndPlay", u"", kClip, 0, [](Editor& e) { e.ClipEditor->PlayFromStart(); }, Key("BACK") },
        { "TimeSwitchPlayPause", u"", kClip, 0, [](Editor& e) { PlayAt(e, State(e).PlayRate > 0 ? 0 : 1); }, Key("SPACE") },
        { "TimeLineShowFull", u"Show full time line", kClip, 0, [](Editor& e) { if (const auto& line = e.m_Screen->ForClips.TimeLine) line->FitTimeRange(); } },
        { "KeyInsert", u"Set Key", kClip, 0, [](Editor& e) { e.ClipEditor->KeySet(); }, Key("INSERT") },
        { "KeyRemove", u"Remove key", kClip, 0, [](Editor& e) { if (!e.m_Triggers) e.ClipEditor->KeyRemove(); }, Key("DELETE") },
        { "KeysRemoveAll", u"Remove All keys", kClip, 0, [](Editor& e) { e.ClipEditor->KeysRemoveAll(); } },
        { "PoseCopy", u"PoseCopy", kClip, 0, [](Editor& e) { e.CopyPose(); }, 0x950000 },
        { "PosePaste", u"PosePaste", kClip, 0, [](Editor& e) { e.PastePose(); }, 0x960000 },
        { "PoseListCopy", u"PoseCopy", kClip, 0, [](Editor& e) { e.StorePose(); } },
        { "PoseListRemove", u"PoseRemove", kClip, 0, [](Editor& e) { e.RemoveStoredPose(); } },
        { "PoseListPasteNoHips", u"PosePaste", kClip, 0, [](Editor& e) { e.PasteStoredPose(false); } },
        { "KeyInsertIdentity", u"Set Identity Key", kClip, 0, [](Editor& e) { e.ClipEditor->KeyInsertIdentity(); } },
        { "SwitchLayer0", u"Switch to base layer", kClip, kPoses, SetLayer<ELayer::JointLayer> },
        { "SwitchLayer1", u"Switch to delta layer", kClip, kPoses, SetLayer<ELayer::EffectorLayer> },
        { "SwitchLayer2", u"Switch to root motion layer", kClip, kPoses, SetLayer<ELayer::RootMotionLayer> },
        { "SwitchLayer3", u"Switch to camera layer", kClip, kPoses, SetLayer<ELayer::CameraLayer> },
        { "SwitchLayer4", u"Switch to physical force layer", kClip, kPoses, SetLayer<ELayer::AuxLayer> },
        { "RootMotionModeSwitch", u"Root Motion Mode Switch", kClip, 0, [](Editor& e) { e.ClipEditor->ToggleRootMotionLayer(); } },
        { "RootMotionAutoCreate", u"Automatically Create root motion", kClip | kRootMotion, 0, [](Editor& e) { e.ClipEditor->RootMotionAutoCreate(); } },
        { "FirstPersonCameraAutoCreate", u"Automatically Create First Person Camera", kClip | kCamera, 0, [](Editor& e) { e.ClipEditor->FirstPersonCameraAutoCreate(); } },
        { "FirstPersonCameraPreview", u"FPS Camera Preview", kClip | kCamera, 0, [](Editor& e) { bool& isOn = State(e).Options.FirstPersonCameraPreview; isOn = !isOn; } },
        { "SnapOnFrame", u"Snap On Frame", kClip, 0, [](Editor& e) { bool& isOn = State(e).Options.SnapOnFrame; isOn = !isOn; e.ClipEditor->CreateTimeLineIo(); } },
    };
};
// A row without a matching count would leave a command without a member or button, or make the
// functions below read past the table.
static_assert(std::size(SAnimCommands::kTable) == Editor::kCommandCount);

// Makes one member for each row. The index has to be a template argument, because Call holds a
// plain function that cannot carry the number of its command along.
template <u32... Index> struct SAnimCommands::SMembers<std::integer_sequence<u32, Index...>> {
    template <u32 Command> static int Queue(CMwNod& nod, std::span<const SMwArgValue>)
    {
        // The members are owned by the class info of the editor, so `nod` is an editor and the
        // cast needs no check. The command is only queued here, because running it could close
        // things that the calling control is still using.
        static_cast<Editor&>(nod).QueueCommand(Command);
        return 0;
    }
    static constexpr std::initializer_list<SMwMemberInfo> kRows = {
        { .Owner = &ClassInfo, .Name = kTable[Index].Name, .Type = EMwParam::Action, .Access = kWrite, .Call = { Queue<Index> } }...,
    };
};
MW_PART_TABLE(SAnimCommands, [](Editor& editor) { return &editor; }) = {
    3, SAnimCommands::SMembers<std::make_integer_sequence<u32, Editor::kCommandCount>>::kRows
};
// clang-format on

const char* CGameEditorAnim::GetCommandName(u32 command) { return SAnimCommands::kTable[command].Name; }
// Like GetCommandName, expects a number below kCommandCount. Only GetCommandState accepts larger
// ones.
const char16_t* CGameEditorAnim::GetCommandToolTip(u32 command) { return SAnimCommands::kTable[command].ToolTip; }

// A command is available only if the conditions for showing it hold as well. SpotAdd, for example,
// has kOwnFile in Shown and kClip in Available: with an own file but no open clip, only kClip is
// missing, so the button is shown but cannot be used. While the editor is busy, buttons stay
// visible but no command is available. An unknown number gives the default state.
CGameEditorAnim::SCommandState CGameEditorAnim::GetCommandState(u32 command) const
{
    if (command >= kCommandCount) return {};
    const SCommand& row = SAnimCommands::kTable[command];
    const u32 missing = (row.Shown | row.Available) & ~SAnimCommands::GetConditions(*this);
    return { !(missing & row.Shown), !missing && !IsBusy() };
}

void CGameEditorAnim::RunQueue()
{
    // Empties the queue before the loop, so commands that are queued by a running command wait for
    // the next call and do not change the list being read. The state is checked again for each
    // command, because an earlier one may have closed the clip editor or made the editor busy.
    for (const u32 command : std::exchange(m_Queue, {}))
        if (GetCommandState(command).IsAvailable) SAnimCommands::kTable[command].Run(*this);
}

// Keyboard and mouse.

bool CGameEditorAnim::OnInputEvent(const SInputValue& input)
{
    const auto held = Hold(this);
    // A hidden frame counts as no frame, so its controls neither take input nor block it.
    CControlContainer* const root = FrameRoot && FrameRoot->GetIsVisible() ? FrameRoot.Get() : nullptr;
    if (root && !IsBusy()) {
        if (root->HandleActionOrUrlLink(input)) return true;
        // While a control inside the frame has the focus, such as a text entry, it keeps the input
        // to itself. Otherwise typing or deleting text would also run commands like KeyRemove.
        if (const CControlBase* const focused = root->GetDeepestFocused(); focused && focused != root) return true;
    }
    const SInputValue event = AsSingleClick(input);
    // The triggers are asked before the clip editor, so that input they use does not reach the
    // pose or the camera too.
    if (m_Triggers && m_Triggers->OnInput(event)) return true;
    // While triggers are edited, clicks do not change the pose. The clip editor is still told when a button is
    // released, and of clicks with Alt, because the camera needs them.
    const bool isClick = event.Input == Input("_MouseButLeft") || event.Input == Input("_MouseButRight");
    const bool isForClip =
        !m_Triggers || !isClick || !event.Value || GetInputPort()->GetInputState(Input("_LMenu")).Value;
    if (ClipEditor && isForClip && ClipEditor->OnInput(event)) return true;
    // The trigger and clip editors have been told by now, even of releases and while the editor is
    // busy. Commands need a press. This also rules out the value 0, which would match every row
    // without a key.
    if (IsBusy() || !event.Value) return false;

    if (event.Input != Input("_TextChar")) return false;
    const size_t before = m_Queue.size();
    for (u32 command = 0; command < kCommandCount; ++command)
        if (SAnimCommands::kTable[command].Text == event.Value && GetCommandState(command).IsAvailable)
            QueueCommand(command);
    // Input counts as used only if a command was queued. The key of a command that is not
    // available now is left to others.
    return m_Queue.size() != before;
}
