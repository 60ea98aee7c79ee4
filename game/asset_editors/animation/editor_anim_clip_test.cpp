/*
 * Exercises the animation clip editor frame by frame and compares the clip's bytes, the edited
 * pose, the undo states and the drawn output with what is expected. SClipEditor joins the editor
 * to an undo stack whose callback archives the editor's state, and its Open hands the clip file
 * and that stack to the editor. SPosingStage adds a camera, a skinned body and a mouse, so that
 * joints and handles can be clicked and dragged in a scene. ClipTimeLine runs a time line control
 * beside the editor instead. Tests often write straight into the editor's State, and such a change
 * becomes an undo step only when the next frame runs.
 */
#include "game/asset_editors/animation/editor_anim_clip.h"

#include "control/button.h"
#include "control/editors/time_line.h"
#include "control/lists/list_card.h"
#include "control/lookup.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/edit_view_context.h"
#include "game/editors/editor.h"
#include "game/undo_stack.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/zone.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/pocs/camera.h"
#include "tests/camera_user.h"
#include "tests/collision_shapes.h"
#include "tests/controls.h"
#include "tests/edited_clip.h"
#include "tests/game_stage.h"
#include "tests/members.h"
#include "tests/nearly.h"
#include "tests/skinned_body.h"

namespace {

using Layer = SPlugAnimEditionClip::ELayer;

// Tests reach the clip, its file and its skeleton through the base, and the editor works on these
// same objects, so a key set in the editor can be read back at once with Clip().
struct SClipEditor : SEditedClip {
    // The option is cleared here and again after Setup, so that it is off both while Setup runs
    // and in the frames that follow.
    SClipEditor() { Editor->State.Options.JointLimits = false; }
    void Open(u32 clip = 0, CGameEditorAnimClip::SHost host = {}, const CGameEditorAnimClip::SScreen& screen = {},
              const CGameEditorAnimClip::SCharacter& character = {})
    {
        // The host is taken by value so that its stack can be replaced here. Opening another clip,
        // or the same one again, therefore goes on with the same undo stack and the same
        // StateCount.
        host.UndoStack = Undo;
        Editor->Setup(host, screen, character, *File, clip);
        Editor->State.Options.JointLimits = false; // so that the editor does not change poses to fit the limits
        // This frame must not write an undo state, because tests count their steps from zero after
        // opening.
        Frame();
    }
    // The edited clip lasts 1 s unless a test changes it, so at a play rate of 1 it takes about
    // ten of these default frames to play through. Tests that count frames rely on this.
    void Frame(float period = 0.1f) { Editor->Update(0, period); }
    // Gives the bytes of the current clip alone, not of the whole file. Comparing them also
    // catches changes in fields that a test does not name.
    std::vector<u8> SaveClip()
    {
        CClassicBufferMemory buffer;
        CClassicArchive archive(buffer, CClassicArchive::Writes);
        Clip().Archive(archive, 8, 5);
        return buffer.Bytes;
    }

    const CMwNodRef<CGameEditorAnimClip> Editor = new CGameEditorAnimClip;
    u32 StateCount = 0; // the number of undo states that were written
    // The stack uses this one callback both to save a state and to restore it. Adding the flag
    // IsWriting counts the saves and leaves out the restores. The callback holds a pointer to this
    // object, so the object must stay where it was built.
    const std::shared_ptr<SUndoStack> Undo = std::make_shared<SUndoStack>([this](CClassicArchive& archive) {
        StateCount += archive.IsWriting;
        Editor->ArchiveState(archive);
    });
};

// A user with a mouse, who looks at the character.
struct SPosingStage : SClipEditor {
    // The order matters: the joints are reversed before the body is made from File->Skels[0] and
    // before Open gives the file to the editor, so that both see the same joint indices.
    explicit SPosingStage(const GmIso4& place = {}, bool isReordered = false)
    {
        if (isReordered) ReverseJoints();
        Camera->GetHmsCamera().Projection.SetPerspectiveRect({ -1, -1, 1, 1 }, 0.1f, 100);
        Stage.MakeCollisionZone();
        Character = { MakeSkinnedBody(File->Skels[0], 0.012f), 0xFFFFFFFF, place, {}, {} };
        Open(0, { {}, Stage.Game.Get(), Camera.Get(), User.Port.Get(), {} }, {}, Character);
        // The camera looks at a point one unit above the character's origin, taken into the scene
        // by place. A frame follows, because Point projects with Camera and needs the view that
        // results from this orbit.
        Editor->OrbitalCamera->SetFromOrbitKey({ 3, 0, 0, GmVec3{ 0, 1, 0 }.MultIso4(place) });
        Frame();
    }
    // Replaces the skeleton with one whose joint i has become joint count - 1 - i, with the same
    // names, places and parents. With 20 joints, joint 0 becomes 19, and a joint whose parent was
    // 0 now has parent 19. Code that takes a standard joint number for an index of the skeleton
    // then picks the wrong joint.
    void ReverseJoints()
    {
        const CMwNodRef<CPlugSkel> skel = new CPlugSkel;
        const u32 count = Skel->GetJointCount();
        // Counts down to 0 without wrapping, since the unsigned index is compared before it is
        // decreased. The parent is named by its new index, although it may be added only later in
        // this loop.
        for (u32 joint = count; joint-- > 0;) {
            const u32 parent = Skel->JointParentIndexs[joint];
            skel->AddJoint(Skel->JointNames[joint], parent == kNoJoint ? kNoJoint : u16(count - 1 - parent),
                           Skel->RefGlobalJoints[joint]);
        }
        // Derived data can be made only when all joints are in, and the setup is built from the
        // finished skeleton. The map from standard joints has to be rebuilt because the indices
        // have changed.
        skel->UpdateDerived();
        skel->Setup = CPlugSkelSetup::CreateStd(*skel);
        skel->Setup->BuildStdJointMap(*skel);
        // The file and the base's own reference must name the same skeleton, or the poses and
        // joint indices that tests compute would not fit those of the editor.
        File->Skels[0] = Skel = skel;
    }
    void Send(SInputName input, u32 value) { Editor->OnInput({ Input(input), value }); }
    // A button is reported in two ways: as held in the user's port, for code that asks for the
    // present state, and as an event to the editor. The port comes first, so that it already
    // agrees when the event is handled.
    void Press(SInputName button, bool isPressed = true)
    {
        User.Hold(button, isPressed);
        Send(button, isPressed);
    }
    void Point(const GmVec3& place) // moves the pointer to a place in the scene
    {
        const GmMat4 projection = SGameEditViewContext{ .Camera = Camera.Get() }.GetViewProjectionMatrix();
        const GmVec3 seen = GmVec3().SetProjected(place, projection);
        User.Point({ seen.x, seen.y });
        // The value of this event is the bit pattern of the float, not a rounded number. Only x is
        // sent; the full position was given to the user's port just before.
        Send("_MouseX", std::bit_cast<u32>(seen.x));
    }
    // Reads the pose that is being edited, so the result follows a drag. The joint's place is
    // copied before it is taken from the character's space to the scene, which leaves the pose
    // itself as it was.
    GmVec3 GetPlace(u32 stdJoint) const
    {
        return GmVec3(Editor->State.Edited.Pose.Globals[Joint(stdJoint)].Trans).MultIso4(Character.Location);
    }

    SCameraUserStage User;
    SGameStage Stage;
    const CMwNodRef<CSceneCamera> Camera = new CSceneCamera;
    CGameEditorAnimClip::SCharacter Character;
};

} // namespace

// Opening, showing and closing clips must leave the file's bytes and the baked data as they were.
// The second half covers the one case in which switching clips does write: when poses have changed
// since the root motion was made.
TEST(ClipEditor, LookingAtClipsChangesNothing)
{
    SClipEditor stage;
    SGameStage scene;
    CHmsCollZone& zone = scene.MakeCollisionZone();
    zone.AddItem(Floor(50), 0, nullptr, EHmsCollCategory::Static, 1, {});
    stage.AddClip("Jump");
    for (u32 clip = 0; clip < 2; ++clip)
        stage.Clip(clip).AddPoseKeys(*stage.Skel, Layer::JointLayer, 0, stage.MakePose(clip));
    stage.Clip(1).AddRootMotionKey(0.5f, { {}, { 1, 2, 3 } });
    // Baking comes before the snapshot, so that the flags checked below can only be lost through
    // something the editor does.
    stage.File->BakeAllClips();
    const std::vector<u8> before = Save(*stage.File);
    const CGameEditorAnimClip::SHost host{ .GameScene = scene.Game.Get() };
    for (u32 clip = 0; clip < 2; ++clip) {
        stage.Open(clip, host);
        for (u32 i = 0; i < 5; ++i) stage.Frame();
    }
    // Released before the comparison, so that whatever the editor does on closing is covered too.
    stage.Editor->Release();
    EXPECT_EQ(ToHex(Save(*stage.File)), ToHex(before));
    EXPECT_TRUE(stage.Clip(0).IsBakingUpToDate && stage.Clip(1).IsBakingUpToDate);

    // Keys for the root motion that the user has set are not replaced until the poses change.
    stage.Open(1, host);
    // A key at 0.25 s is added next to the one at 0.5 s. Neither the explicit remake nor the
    // switch to the other clip may replace them, since no pose was keyed.
    stage.Editor->SetLayer(Layer::RootMotionLayer);
    stage.Editor->State.Time = 0.25f;
    stage.Frame();
    stage.Editor->KeySet();
    stage.Editor->RemakeOutdatedTracks();
    stage.Open(0, host);
    EXPECT_EQ(stage.Clip(1).GetKeyTimes(Layer::RootMotionLayer), (std::vector{ 0.25f, 0.5f }));
    stage.Open(1, host);
    EXPECT_TRUE(stage.Editor->State.Edited.Pose.Equals(stage.Sample(0, 1)));
    // Keys the pose, with the values it already has. This is enough to make the root motion
    // outdated, so opening the other clip remakes it: ten keys replace the two, and the height of
    // 2 that was keyed at 0.5 s gives way to about 0.
    stage.Editor->KeySet();
    stage.Open(0, host);
    EXPECT_EQ(stage.Clip(1).GetKeyTimes(Layer::RootMotionLayer).size(), 10u);
    EXPECT_NEAR(stage.Clip(1).EvalRootMotion(0.5f).Trans.y, 0, 0.01f) << "on the ground";
}

TEST(ClipEditor, PlaysClipsToTheirEnd)
{
    SClipEditor stage;
    stage.Open();
    CGameEditorAnimClip& editor = *stage.Editor;
    SGameEditorAnimClipState& state = editor.State;
    // The clip lasts 1 s and a frame 0.1 s. With RemoveRootMotion the time wraps: 2.3 becomes 0.3,
    // -0.2 becomes 0.8, and 1 becomes 0. Without it, playing from 0.95 would reach 1.05 and is
    // held at 1. That case has to be the last, because the checks after the loop read the state it
    // leaves.
    const struct {
        bool RemoveRootMotion;
        float Time, Rate, Expected;
    } cases[] = { { true, 2.3f, 0, 0.3f }, { true, -0.2f, 0, 0.8f }, { true, 1, 0, 0 }, { false, 0.95f, 1, 1 } };
    for (const auto& [removeRootMotion, time, rate, expected] : cases) {
        state.Options.RemoveRootMotion = removeRootMotion;
        state.Time = time;
        state.PlayRate = rate;
        stage.Frame();
        EXPECT_NEAR(state.Time, expected, 1e-6f) << time;
    }
    // Reaching the end also stops playback; the rate was 1 before that frame.
    EXPECT_EQ(state.PlayRate, 0);
    EXPECT_EQ(state.Time, 1.f) << "exactly";

    // No frame runs here, so the time may lie beyond the end of the clip. The member gives whole
    // milliseconds and drops the rest: 1.2345 s reads as 1234.
    state.Time = 1.2345f;
    EXPECT_EQ(Member<u32>(editor, "Time"), 1234u);
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(editor, "ClipDuration"), 0);
    // A duration must be finite and above zero. A refused value leaves the old one in place, which
    // the check after the loop confirms.
    for (const float wrong : { 0.f, -1.f, INFINITY, NAN })
        EXPECT_EQ(editor.ParamSetByPath(path, &wrong), kParamNotPossible);
    EXPECT_EQ(stage.Clip().Duration, 1);
    WriteMember(editor, "ClipDuration", 3.f);
    EXPECT_EQ(stage.Clip().Duration, 3);
    // No frame runs between the write and this undo, so writing the member must make an undo step
    // by itself.
    stage.Undo->Undo();
    EXPECT_EQ(stage.Clip().Duration, 1);
}

// A preview ends whatever its options are, and also when the clip is stopped, shortened or closed.
TEST(ClipEditor, EveryPreviewEnds)
{
    // Run 0 is the plain preview. Runs 1 and 2 set options under which the time could go round for
    // ever, and runs 3 to 5 interrupt the preview after its first frame by setting the time,
    // emptying the clip or releasing the editor.
    for (u32 i = 0; i < 6; ++i) {
        SClipEditor stage;
        stage.Open();
        CGameEditorAnimClip& editor = *stage.Editor;
        editor.State.Options.RemoveRootMotion = i == 1;
        editor.State.Options.PreviewLoop = i == 2;
        editor.PlayFromStart(true);
        EXPECT_FALSE(editor.HasEndedOrStopped());
        EXPECT_TRUE(editor.IsBusy());
        EXPECT_FALSE(editor.CanRunAction(0));
        stage.Frame();
        if (i == 3) editor.SetTime(0.5f);
        if (i == 4) stage.Clip().Duration = 0;
        if (i == 5) editor.Release();
        // After the frame above, a clip of 1 s needs about nine or ten more. The limit of 12 makes
        // a preview that does not end fail the test instead of hanging it.
        for (u32 frame = 0; frame < 12 && !editor.HasEndedOrStopped(); ++frame) stage.Frame();
        EXPECT_TRUE(editor.HasEndedOrStopped()) << i;
        // The editor may stay busy until the frame after the end. After Release there is no such
        // frame, so it must be free at once.
        if (i != 5) stage.Frame();
        EXPECT_FALSE(editor.IsBusy()) << i;
    }
}

TEST(ClipEditor, UndoRestoresKeysOptionsAndTime)
{
    SClipEditor stage;
    stage.Open();
    SGameEditorAnimClipState& state = stage.Editor->State;
    const std::vector<u8> empty = stage.SaveClip();
    state.Edited.Pose = stage.MakePose(5);
    const SPlugAnimPose posed = state.Edited.Pose;
    stage.Editor->KeySet();
    stage.Frame();
    state.Options.DrawGrid = true;
    stage.Frame();
    state.Time = 0.5f;
    stage.Frame();
    // Nothing has changed since the frame before, so this one must not add a state to the three
    // counted below.
    stage.Frame();
    EXPECT_EQ(stage.StateCount, 3u) << "a key, an option, a time";

    stage.Undo->Undo();
    EXPECT_EQ(state.Time, 0);
    // A frame after an undo must not record the restored state as a new change, or the redo steps
    // used further down would be lost.
    stage.Frame();
    EXPECT_TRUE(state.Options.DrawGrid);
    stage.Undo->Undo();
    EXPECT_FALSE(state.Options.DrawGrid);
    stage.Undo->Undo();
    stage.Frame();
    EXPECT_EQ(ToHex(stage.SaveClip()), ToHex(empty));
    // Undoing the key takes it out of the clip, but the edited pose stays as it was posed before
    // KeySet.
    EXPECT_TRUE(state.Edited.Pose.Equals(posed)) << "what was not a key yet is not lost";
    for (u32 i = 0; i < 3; ++i) stage.Undo->Redo();
    EXPECT_EQ(state.Time, 0.5f);
    EXPECT_EQ(stage.Clip().GetKeyTimes(Layer::JointLayer).size(), 1u);
    // The first undo saves the present state so that redo can come back to it: three steps and
    // this one make four. The later undos and redos only read.
    EXPECT_EQ(stage.StateCount, 4u) << "and what there was before the first undo";
}

// Undo steps that do not change the clip take little memory, because they share one copy of it.
TEST(ClipEditor, UndoStepsShareOneCopyOfTheClip)
{
    SClipEditor stage;
    for (u32 key = 0; key <= 10; ++key)
        stage.Clip().AddPoseKeys(*stage.Skel, Layer::JointLayer, float(key) / 10, stage.MakePose(key));
    stage.Open();
    const size_t clipSize = stage.SaveClip().size();
    for (u32 i = 0; i < 100; ++i) {
        // The option flips in each pass, so each frame has something to record. When the time
        // changes in the same frame, both go into one step, which makes 100 states for 100 frames.
        stage.Editor->State.Options.DrawGrid = i % 2 == 0;
        if (i % 3 == 0) stage.Editor->SetTime(float(i % 10) / 10);
        stage.Frame();
    }
    EXPECT_EQ(stage.StateCount, 100u);
    // A copy of the clip in each state would take at least 100 times clipSize; the limit allows
    // for ten.
    EXPECT_LT(stage.Undo->GetMemorySize(), 10 * clipSize);
    for (u32 i = 0; i < 100; ++i) stage.Undo->Undo();
    EXPECT_EQ(stage.Editor->State.Time, 0);
}

TEST(ClipEditor, ImportIsOneUndoStep)
{
    SClipEditor stage;
    stage.Clip().AddPoseKeys(*stage.Skel, Layer::JointLayer, 0, stage.MakePose(1));
    stage.Open();
    const std::vector<u8> before = stage.SaveClip();
    stage.Editor->SetTime(0.5f);
    stage.Frame();
    SPlugAnimBakedClip source;
    // The timing holds the number of keys and the milliseconds between them. Frames holds the
    // local joints of one frame after another, so its size must be the number of keys times the
    // number of joints.
    source.Timing = { 300, 33, false };
    for (u32 frame = 0; frame < 300; ++frame)
        source.Frames.insert(source.Frames.end(), stage.Skel->LocalJoints.begin(), stage.Skel->LocalJoints.end());
    ASSERT_TRUE(stage.Editor->RetargetImportedClip(source, *stage.Skel));
    // The import replaces the keys and the duration together, and this frame must not record any
    // of it a second time.
    stage.Frame();
    EXPECT_EQ(stage.StateCount, 2u) << "the time, and the import";
    EXPECT_EQ(stage.Clip().GetKeyTimes(Layer::JointLayer).size(), 300u);
    stage.Undo->Undo();
    EXPECT_EQ(ToHex(stage.SaveClip()), ToHex(before));

    stage.Clip().Looping = true;
    // The number of keys and the size of Frames have to change together. 31 keys have 30 gaps of
    // 33 ms between them, which gives the duration of 0.99 s expected below.
    source.Timing.KeyCount = 31;
    source.Frames.resize(31 * stage.Skel->GetJointCount());
    ASSERT_TRUE(stage.Editor->RetargetImportedClip(source, *stage.Skel));
    EXPECT_FLOAT_EQ(stage.Clip().Duration, 0.99f);
    EXPECT_TRUE(stage.Clip().Looping) << "who sits there goes on";
    // One key has no gap, which would give a duration of 0. The clip lasts one key period instead,
    // here 120 ms.
    source.Timing = { 1, 120, false };
    source.Frames.resize(stage.Skel->GetJointCount());
    ASSERT_TRUE(stage.Editor->RetargetImportedClip(source, *stage.Skel));
    EXPECT_FLOAT_EQ(stage.Clip().Duration, 0.12f) << "a pose is seen in the game, too";

    const std::vector<u8> imported = stage.SaveClip();
    const u32 stateCount = stage.StateCount;
    // A source skeleton without joints cannot be matched, so the import reports failure. It must
    // do so before it touches the clip or writes an undo state.
    EXPECT_FALSE(stage.Editor->RetargetImportedClip(source, CPlugSkel()));
    EXPECT_EQ(stage.SaveClip(), imported);
    EXPECT_EQ(stage.StateCount, stateCount);
}

// The name is set through its member path, where the editor can refuse it. A name that another
// clip of the file has leaves the old one, and an unused name is taken.
TEST(ClipEditor, NoTwoClipsHaveOneName)
{
    SClipEditor stage;
    stage.AddClip("Jump");
    stage.Open();
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*stage.Editor, "ClipName"), 0);
    const CMwId taken("Jump"), unused("Run");
    EXPECT_EQ(stage.Editor->ParamSetByPath(path, &taken), kParamNotPossible);
    EXPECT_EQ(stage.File->Clips[0].Name, CMwId("Walk"));
    EXPECT_EQ(stage.Editor->ParamSetByPath(path, &unused), kParamDone);
    EXPECT_EQ(stage.File->Clips[0].Name, unused);
}

// A click on a joint selects the joints that the skeleton's rule for it names, also if the skeleton has its joints in
// another order.
TEST(ClipEditor, ClickSelectsTheJointsThatTheBoneRuleNames)
{
    for (const bool isReordered : { false, true }) {
        // The character is turned and moved away from the origin, so a pick that mixes its space
        // with that of the scene would miss the joints.
        SPosingStage stage({ GmMat3().RotateY(0.3f), { 2, 0, 1 } }, isReordered);
        SGameEditorAnimClipState& state = stage.Editor->State;
        const auto click = [&](u32 stdJoint, SInputName button) {
            stage.Point(stage.GetPlace(stdJoint));
            stage.Press(button);
            // The selection is copied while the button is down, because it is empty again after
            // the release and the next frame.
            const std::vector<u32> selected(state.SelectedJoints.begin(), state.SelectedJoints.end());
            stage.Press(button, false);
            stage.Frame();
            EXPECT_TRUE(state.SelectedJoints.empty()) << "while the button is held";
            return selected;
        };
        // The left button turns on GlobalMode and the right one turns it off. On the hand both
        // select the hand itself, while a right click on the arm selects the joint numbered one
        // before it.
        EXPECT_EQ(click(kStdLeftHand, "_MouseButLeft"), (std::vector<u32>{ stage.Joint(kStdLeftHand) }));
        EXPECT_TRUE(state.Options.GlobalMode);
        EXPECT_EQ(click(kStdLeftHand, "_MouseButRight"), (std::vector<u32>{ stage.Joint(kStdLeftHand) }));
        EXPECT_FALSE(state.Options.GlobalMode);
        // The 1 is subtracted from the standard number, before Joint maps it to an index of the
        // skeleton. It therefore names the same joint in the reversed skeleton too.
        EXPECT_EQ(click(kStdLeftArm, "_MouseButRight"), (std::vector<u32>{ stage.Joint(kStdLeftArm - 1) }));
        // Clicks change the selection and GlobalMode, yet neither counts as an undo step.
        EXPECT_EQ(stage.StateCount, 0u);
    }
}

TEST(ClipEditor, DragIsOneUndoStepUnlessItIsCancelled)
{
    SPosingStage stage;
    SGameEditorAnimClipState& state = stage.Editor->State;
    const SPlugAnimPose before = state.Edited.Pose;
    const GmVec3 hand = stage.GetPlace(kStdLeftHand), target = hand + GmVec3{ -0.1f, 0.15f, 0 };
    // The cancelled drag goes first. It must put the pose back, so the second drag can start from
    // the same place of the hand, which was computed only once.
    for (const bool isCancelled : { true, false }) {
        stage.Point(hand);
        stage.Press("_MouseButLeft");
        // A move to the same place lets the drag begin where the joint was grabbed, before the
        // pointer travels to the target.
        stage.Point(hand);
        stage.Frame();
        stage.Point(target);
        stage.Frame();
        EXPECT_TRUE(stage.Editor->IsBusy());
        EXPECT_LT(Length(stage.GetPlace(kStdLeftHand) - target), 0.01f);
        if (isCancelled) stage.Send("_TextChar", 0x230000);
        stage.Press("_MouseButLeft", false);
        stage.Frame();
        if (!isCancelled) continue;
        EXPECT_TRUE(state.Edited.Pose.Equals(before));
        stage.Undo->Undo();
        EXPECT_EQ(stage.StateCount, 1u) << "nothing to undo";
    }
    // The drag took several frames, but this single undo must bring back the pose from before the
    // button was pressed.
    stage.Undo->Undo();
    EXPECT_TRUE(state.Edited.Pose.Equals(before));
}

// The shown model has the pose of the clip, and its box does not depend on how the character is turned.
TEST(ClipEditor, TheSceneShowsThePose)
{
    GmBoxAligned boxes[2];
    // The second pass turns the character by 45 degrees. A box measured along the axes of the
    // scene would come out different then, and the comparison after the loop allows no tolerance.
    for (const u32 i : { 0, 1 }) {
        SClipEditor stage;
        SGameStage scene;
        const GmIso4 place = GmIso4{ GmMat3().RotateY(float(i) * kPi / 4), { 5, 0, 0 } };
        const auto model = MakeSkinnedBody(stage.Skel);
        CHmsMgrVisDyna& models = scene.Game->GetZone()->GetMgrVisDyna();
        const u32 instance = models.AddInstance(models.AddModel(*model), place);
        stage.Clip().AddPoseKeys(*stage.Skel, Layer::JointLayer, 0, stage.MakePose(3));
        stage.Open(0, { .GameScene = scene.Game.Get() }, {}, { model, instance, place, {}, {} });
        const SHmsDynaVisual& visual = models.FindInstance(instance)->VisCst->Visual;
        boxes[i] = visual.Box;
        const u16 hand = stage.Joint(kStdLeftHand);
        // The joint data is compared with the pose in the character's own space. The place of the
        // instance, 5 units along x, must not be part of it.
        EXPECT_LT(Length(visual.JointData[hand].Transl - stage.MakePose(3).Globals[hand].Trans), 1e-5f);
    }
    EXPECT_EQ(boxes[0], boxes[1]);
    EXPECT_LT(boxes[0].HalfDiag.x, 1.2f);
}

// The handles of the root motion and of the camera can be dragged.
TEST(ClipEditor, HandlesFollowThePointer)
{
    const GmIso4 place{ GmMat3().SetRotYQuarterTurns(1), { 2, 0, 1 } };
    const GmVec3 way{ 0.3f, 0.2f, 0 }; // how far the handles are dragged, in the space of the camera
    // Drags a handle from a place given in the character's space and returns the way it went, in
    // that same space. It runs a frame first, so that a layer chosen just before is in effect.
    const auto drag = [&](SPosingStage& stage, const GmVec3& from, SInputName button) {
        stage.Frame();
        const GmVec3 start = GmVec3(from).MultIso4(place);
        // The way is a direction, so only the rotation of the camera is applied. Its z is 0, which
        // keeps the target at the same depth as the start.
        const GmVec3 target = start + GmVec3(way).MultMat3(stage.Camera->GetLocation());
        stage.Point(start);
        stage.Press(button);
        stage.Point(start);
        stage.Frame();
        stage.Point(target);
        stage.Frame();
        stage.Press(button, false);
        stage.Frame();
        // For a rotation the transpose is the inverse, so this takes the way from the scene back
        // to the character's space, where the editor keeps the values compared below.
        return GmVec3(target - start).MultMat3Transposed(place);
    };
    SPosingStage stage(place);
    SAnimClipMoment& edited = stage.Editor->State.Edited;
    stage.Editor->SetLayer(Layer::RootMotionLayer);
    EXPECT_LT(Length(drag(stage, { 0, 0.9f, 0 }, "_MouseButLeft") - edited.RootMotion.Trans), 0.02f);
    stage.Undo->Undo();
    EXPECT_EQ(edited.RootMotion, GmTransQuat());

    stage.Editor->SetLayer(Layer::CameraLayer);
    const GmVec3 ranges = drag(stage, { 0, 0.3f, 0 }, "_MouseButLeft");
    // A range has no direction, so the signs of the drag are dropped.
    EXPECT_NEAR(edited.Camera.LookRanges.x, std::fabs(ranges.x), 0.02f);
    EXPECT_NEAR(edited.Camera.LookRanges.y, std::fabs(ranges.y), 0.02f);
    // The same handle dragged with the right button turns the camera and must leave its position
    // alone.
    drag(stage, { 0, 0.3f, 0 }, "_MouseButRight");
    EXPECT_FALSE(edited.Camera.Pose.Rot == GmQuat());
    EXPECT_EQ(edited.Camera.Pose.Trans, GmVec3());
}

// The camera can look around the character wherever it stands on the map.
TEST(ClipEditor, CameraCanLookAroundTheCharacterAnywhere)
{
    for (const float place : { 0.f, 1500.f }) {
        SPosingStage stage({ {}, { place, 0, place } });
        CGameControlCameraEditorOrbital& view = *stage.Editor->OrbitalCamera;
        for (const float step : { -1.f, 1.f }) {
            // The target lies one unit to either side of the character along x and z. At 1500 it
            // would be cut off by limits that were set around the origin of the map.
            const GmVec3 wanted{ place + step, 1, place + step };
            view.SetTargetedPositionAndUpdate(wanted);
            EXPECT_NEARLY(view.GetOrbitKey().Target, wanted);
        }
    }
}

// Joints that were chosen in the list stay selected while the pointer moves back to the view.
TEST(ClipEditor, JointChosenInTheListStaysSelectedUntilAClick)
{
    SPosingStage stage;
    // A minimal copy of the joint panel: a list with one card model that holds a button. The
    // editor finds the parts by their ids, so these have to match, and the model must be in the
    // list before the editor opens with it.
    const auto list = CreateControl<CControlListCard>();
    list->Id = CMwId("ListJoints");
    const auto row = CreateControl<CControlFrame>();
    const auto button = CreateControl(ClassIdOf<CControlButton>);
    button->Id = CMwId("ButtonSelection");
    row->AddControl(*button);
    list->CardsModels.push_back(row.Get());
    const auto frame = CreateControl<CControlFrame>();
    frame->AddControl(*list);
    CGameEditorAnimClip::SScreen screen;
    screen.FrameJoints = frame.Get();
    // The stage has already opened the clip without controls. Opening it again with the same host
    // and character attaches the list.
    stage.Open(0, { {}, stage.Stage.Game.Get(), stage.Camera.Get(), stage.User.Port.Get(), {} }, screen,
               stage.Character);
    stage.Frame();
    const u32 hand = stage.Joint(kStdLeftHand);
    FindControlByName(list->GetListCard(hand), "ButtonSelection")->OnAction();
    const auto& selected = stage.Editor->State.SelectedJoints;
    // No button is pressed during these frames, so just having the pointer over the view must not
    // clear the selection.
    for (int i = 0; i < 3; ++i) {
        stage.Frame();
        EXPECT_EQ(selected.size(), 1u);
    }
    stage.Point(stage.GetPlace(kStdHead));
    stage.Press("_MouseButLeft");
    stage.Press("_MouseButLeft", false);
    stage.Frame();
    EXPECT_TRUE(selected.empty());
}

TEST(ClipEditor, RootMotionHangsBelowTheHipsWithoutGround)
{
    SClipEditor stage;
    SGameStage scene;
    scene.MakeCollisionZone();
    SPlugAnimPose pose = stage.MakePose(1);
    // Only the local joint is raised. The globals are derived from the locals and have to be
    // updated before they are used below.
    pose.Locals[0].Trans.y += 0.4f; // the character jumps
    pose.UpdateGlobals(*stage.Skel);
    stage.Clip().AddPoseKeys(*stage.Skel, Layer::JointLayer, 0, pose);
    stage.Open(0, { .GameScene = scene.Game.Get() }, {}, { .Location = { GmMat3().RotateY(1), { 5, 7, 0 } } });
    // The collision zone is empty, so no ground is found. The root motion then takes x and z from
    // the hips and its height from their rise, 0.4. The character's location, with its height of 7
    // and its turn, must not enter into it.
    stage.Editor->RootMotionAutoCreate();
    EXPECT_EQ(stage.Clip().GetKeyTimes(Layer::RootMotionLayer).size(), 10u);
    const GmVec3 hips = pose.Globals[0].Trans;
    EXPECT_LT(Length(stage.Clip().EvalRootMotion(0.5f).Trans - GmVec3{ hips.x, 0.4f, hips.z }), 1e-4f);
}

// Draws each layer with most display options on.
TEST(ClipEditor, ShowsEveryLayer)
{
    SPosingStage stage;
    SGameEditorAnimClipOptions& options = stage.Editor->State.Options;
    for (bool SGameEditorAnimClipOptions::*option :
         { &SGameEditorAnimClipOptions::DrawJointRefs, &SGameEditorAnimClipOptions::DrawSockets,
           &SGameEditorAnimClipOptions::DrawBoneLines, &SGameEditorAnimClipOptions::DrawBoneInfos,
           &SGameEditorAnimClipOptions::DrawRefFrame, &SGameEditorAnimClipOptions::DrawRefBox,
           &SGameEditorAnimClipOptions::DrawHelp, &SGameEditorAnimClipOptions::DrawOptionValues,
           &SGameEditorAnimClipOptions::DrawGrid, &SGameEditorAnimClipOptions::DrawJointWeights,
           &SGameEditorAnimClipOptions::Debug, &SGameEditorAnimClipOptions::DbgIKs,
           &SGameEditorAnimClipOptions::DbgDrawJointCurves })
        options.*option = true;
    const auto font = NewFont();
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    CSceneHelperDrawer picture(*scene), view(*scene), world(*scene);
    picture.SetFont(font.Get());
    stage.Point(stage.GetPlace(kStdLeftHand));
    for (const Layer layer :
         { Layer::JointLayer, Layer::EffectorLayer, Layer::RootMotionLayer, Layer::CameraLayer, Layer::AuxLayer }) {
        stage.Editor->SetLayer(layer);
        stage.Frame();
        // The button is held while the layer is drawn, so that what appears only during a grab is
        // covered as well. It is released before the next layer is chosen.
        stage.Press("_MouseButLeft");
        const SSceneHelperDrawSet &set = world.TakeDrawSet(), &texts = picture.TakeDrawSet();
        stage.Editor->Draw({ 0, 0.1f, texts, view.TakeDrawSet(), &set });
        // The bottom edge of the view is at -1, so the texts keep a margin of 0.1 above it.
        for (const auto& line : texts.TextTree->GetChilds())
            EXPECT_GE(line->Location.Transl.y, -0.9f) << "below the screen";
        EXPECT_GT(set.Lines0->GetVertexCount(), 100u) << "bones and axes";
        EXPECT_GT(set.Triangles1->GetVertexCount(), 6u) << "the skin, or a handle";
        stage.Press("_MouseButLeft", false);
    }
}

// There is nothing to compare here: the test passes if no call crashes. It uses one editor in four
// conditions: never set up, with a skeleton that has no setup, with a clip index that the file
// does not have, and after earlier setups.
TEST(ClipEditor, CommandsAreHarmlessWithoutAClip)
{
    const CMwNodRef<CGameEditorAnimClip> editor = new CGameEditorAnimClip;
    const auto useAll = [&] {
        // The loop includes kActionCount itself, one past the last action, to cover a number that
        // names no action.
        for (u32 action = 0; action <= CGameEditorAnimClip::kActionCount; ++action) editor->RunAction(action);
        for (const Layer layer :
             { Layer::AuxLayer, Layer::CameraLayer, Layer::RootMotionLayer, Layer::EffectorLayer, Layer::JointLayer }) {
            editor->SetLayer(layer);
            editor->Update(0, 0.1f);
            editor->KeySet();
            editor->KeyInsertIdentity();
            editor->KeyRemove();
            editor->KeysRemoveAll();
        }
        editor->RootMotionAutoCreate();
        editor->FirstPersonCameraAutoCreate();
        editor->MirrorClip();
        editor->RemakeOutdatedTracks();
        editor->CreateTimeLineIo();
        editor->OnInput({ Input("_X"), 1 });
        editor->ReleaseHeldInputs();
    };
    useAll();
    SEditedClip edited;
    edited.Skel->Setup = nullptr;
    editor->Setup({}, {}, {}, *edited.File, 0);
    useAll();
    editor->Setup({}, {}, {}, *edited.File, 7);
    useAll();
}

namespace {

// A clip editor with a time line, which the test clicks and drags.
struct ClipTimeLine : ControlScene {
    ClipTimeLine()
    {
        Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = Port.Get();
        Root->AddControl(*Line);
        // Both layers get keys at 1 s and 2 s on five channels. The duration of 4 s leaves room to
        // drag a key beyond its neighbour.
        for (const Layer layer : { Layer::JointLayer, Layer::EffectorLayer })
            for (u32 channel = 0; channel < 5; ++channel)
                for (const float time : { 1.f, 2.f }) Stage.Clip().AddChannelKey(layer, channel, time, {});
        Stage.Clip().Duration = 4;
        Stage.Open(0, {}, { .TimeLine = Line.Get() });
        Tick();
    }
    // The editor is updated before the line is drawn, so that the drawing shows the state of the
    // same tick.
    void Tick()
    {
        Frame();
        Stage.Frame();
        Line->Draw();
    }
    void Send(SInputName input, u32 value, float time, float y)
    {
        Point(Line.Get());
        // Places the pointer on the line at a given time. One unit of the line stands for 4.5 s
        // and x runs the other way, so 3 s lies at about -0.667. The place is then taken from the
        // line's space to the scene.
        CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ =
            GmVec3{ -time / 4.5f, y, 0 }.MultIso4(Line->GetLocation());
        // The event goes to the port's store and to the line itself. The clock rises with each
        // event, so that no two in the store have the same time.
        Port->EventStore.AddEvent({ Input(input), value }, ++m_Clock);
        Line->OnInputEvent({ Input(input), value });
        Tick();
    }

    SClipEditor Stage;
    const CMwNodRef<CInputPortNull> Port = new CInputPortNull;
    const CMwNodRef<CControlTimeLine2> Line = CreateControl<CControlTimeLine2>();

private:
    u32 m_Clock = 0;
};

} // namespace

TEST_F(ClipTimeLine, DraggedKeyStopsBeforeTheNextKey)
{
    for (const Layer layer : { Layer::JointLayer, Layer::EffectorLayer }) {
        Stage.Editor->SetLayer(layer);
        Tick();
        Tick();
        // Counted after the ticks, because choosing another layer is an undo step of its own.
        const u32 stateCount = Stage.StateCount;
        // The joint layer shows a single track. The effector layer has one per channel, each 0.008
        // high, so 3.5 tracks down is the middle of the fourth one, channel 3.
        const float y = layer == Layer::JointLayer ? -0.02f : -0.008f * 3.5f;
        Send("_MouseButLeft", 1, 1.01f, y);
        // The pointer passes the key at 2 s, comes back a little and moves on. The dragged key
        // must stay before that neighbour all the time, and ends 0.002 s short of it.
        for (const float time : { 1.5f, 3.f, 2.5f, 3.f }) Send("_MouseX", 0, time, y);
        Send("_MouseButLeft", 0, 3, y);
        Tick();
        EXPECT_EQ(Stage.StateCount, stateCount + 1) << "one drag, one step";
        const std::vector<float> times = Stage.Clip().GetKeyTimes(layer, 3);
        ASSERT_EQ(times.size(), 2u);
        EXPECT_NEAR(times[0], 1.998f, 1e-5f);
        // In the joint layer all channels share the track, so channel 0 moves along. In the
        // effector layer only channel 3 was grabbed, and channel 0 keeps its key at 1 s.
        EXPECT_EQ(Stage.Clip().GetKeyTimes(layer, 0)[0], layer == Layer::JointLayer ? times[0] : 1);
        EXPECT_EQ(Stage.Editor->State.Time, times[0]);
        Stage.Undo->Undo();
        EXPECT_EQ(Stage.Clip().GetKeyTimes(layer, 3), (std::vector{ 1.f, 2.f }));
        Tick();
    }
}

TEST_F(ClipTimeLine, TheOnlyKeyOfATrackCanBeClicked)
{
    Stage.Clip().RemoveKeysAt(Layer::JointLayer, 2);
    Stage.Editor->SetLayer(Layer::JointLayer);
    Tick();
    Tick();
    for (const float time : { 0.98f, 1.02f }) {
        // The time is moved away before each click, so that the result of the former click cannot
        // pass for this one.
        Stage.Editor->SetTime(3);
        Tick();
        Send("_MouseButLeft", 1, time, -0.02f);
        Send("_MouseButLeft", 0, time, -0.02f);
        // A click 0.02 s to either side of the key sets the time to the key's own, not to the
        // place that was clicked.
        EXPECT_EQ(Stage.Editor->State.Time, 1) << time;
    }
}

TEST_F(ClipTimeLine, ShowsTheFormerTracksAfterAnUndo)
{
    EXPECT_EQ(Member<u32>(*Line, "TrackCount"), 1u);
    Stage.Editor->SetLayer(Layer::EffectorLayer);
    Tick();
    EXPECT_EQ(Member<u32>(*Line, "TrackCount"), 5u);
    // No tick follows, so restoring the state must by itself give the line the tracks of the
    // former layer.
    Stage.Undo->Undo();
    EXPECT_EQ(Member<u32>(*Line, "TrackCount"), 1u);
}
