/*
 * Drives the editor of cut scenes the way a user would and checks what becomes of the clip, the
 * selection, the time and the scene. A test usually fills Clip with blocks through Add, calls
 * Open, acts through commands, controls, input events or direct calls, and then reads the blocks
 * or the members of the editor. Commands such as NextKey wait for the next frame, so many checks
 * come after Frame, Frames or Do. The editor itself is a resumable run held in EditorRun, which
 * some tests resume by hand, replace with a new run or drop. Tests of undo compare whole snapshots
 * of film, selection and time, taken between the changes.
 */
#include "control/editors/script_editor.h"
#include "core/class_registry.h"
#include "core/text/format.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/block_kinds.h"
#include "game/clips/blocks/camera_map.h"
#include "game/clips/blocks/coloring.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/blocks/text.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/cameras/camera_game.h"
#include "game/clips/cameras/camera_path.h"
#include "game/clips/cameras/effect_script.h"
#include "game/clips/cameras/effect_shake.h"
#include "game/clips/cameras/effect_tracking.h"
#include "game/clips/clip_viewer.h"
#include "game/hud/hud3d.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/grid/map_grid.h"
#include "game/media_tracker/cameras.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/map_modes.h"
#include "game/media_tracker/shoot_params.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/safe_frame.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/scene/game_scene.h"
#include "hms/view/camera.h"
#include "hms/zone.h"
#include "input/device.h"
#include "plug/file/file_gen.h"
#include "scene/engine.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/picker_manager.h"
#include "system/fid.h"
#include "system/packs/pack_desc.h"
#include "tests/fixtures.h"
#include "tests/media_tracker.h"
#include "tests/plain_codec.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// The fixture joins the test framework with the stage that owns the game, the map, the clip and
// the editor. Its own helpers turn typing and dragging into the events that the controls receive.
struct MediaTracker : testing::Test, SMediaTrackerStage {
    // Returns a reference to the editor's own selection, so a later call shows the selection as it
    // is by then. Code that wants to keep a moment has to copy the fields.
    const CGameCtnZizuzUzeveda::SSelection& Selected() const { return Editor->GetSelection(); }

    // One undoable step. Make must cause exactly one entry in the undo history, because
    // ChangeUndoAndRedo presses Ctrl+Z once for each change and expects to be back at the moment
    // before it.
    struct SChange {
        CGameCtnZizuzUzeveda::SSelection Place;
        float Time;
        std::function<void()> Make;
    };
    // Makes changes, each at its place and time. Then undoes all with Ctrl+Z, and makes them again with Ctrl+Y.
    void ChangeUndoAndRedo(CMwNod& film, const std::vector<SChange>& changes)
    {
        // Takes a snapshot as a tuple of values: the saved bytes of the film, the ghosts, the four
        // parts of the selection and the time. The tuple copies the parts of the selection, so
        // later clicks do not alter a stored moment.
        const auto look = [&] {
            std::vector<CMwNodRef<CGameGhost>> ghosts; // taken out while the film is saved, because their bytes vary
            for (auto* const block : Clip->CollectGhostBlocks())
                ghosts.push_back(std::exchange(block->GhostModel, nullptr));
            const std::vector<u8> bytes = Save(film);
            // Puts the ghosts back by position. This needs CollectGhostBlocks to return the same
            // blocks in the same order while their ghosts are gone.
            for (size_t i = 0; i < ghosts.size(); ++i) Clip->CollectGhostBlocks()[i]->GhostModel = ghosts[i];
            const auto& [clip, track, block, key] = Selected();
            return std::tuple(bytes, ghosts, clip, track, block, key, Editor->GetTime());
        };
        // Holds the moment before each change and, at the end, the one after the last. With 6
        // changes there are 7 entries: moments[i] is what undoing change i must bring back, and
        // moments[6] is the final state.
        std::vector<decltype(look())> moments;
        for (const auto& [place, time, make] : changes) {
            Editor->SetSelection(place);
            // A selected key determines the time by itself, and SetTime would deselect it again.
            // The time of a change is therefore used only where its place names no key.
            if (place.Key < 0) Editor->SetTime(time);
            // Lets the new selection and time settle first, so that the snapshot differs from the
            // next one by the change alone.
            Frames(2);
            moments.push_back(look());
            make();
            Frames(3);
            // A change that left the film untouched would make the comparisons after undo and redo
            // pass without proving anything. The number in the message counts from 1, since the
            // moment has already been pushed.
            EXPECT_TRUE(std::get<0>(look()) != std::get<0>(moments.back())) << moments.size();
        }
        moments.push_back(look());
        // Sends the code of one shortcut, waits until it has taken effect and compares the whole
        // snapshot with the expected moment. A failure names the index of that moment.
        const auto press = [&](u32 text, size_t moment) {
            Editor->OnInputEvent({ ::Input("_TextChar"), text });
            Frames(3);
            EXPECT_TRUE(look() == moments[moment]) << moment;
        };
        // With 6 changes, this presses undo 6 times and expects moments 5, 4, 3, 2, 1 and 0. The
        // decrement stands in the condition because an unsigned index cannot go below 0.
        for (size_t i = changes.size(); i-- > 0;) press(0x970000, i);
        // Redo then expects moments 1 to 6, and so ends in the state after the last change.
        // Callers can rely on the film being complete again.
        for (size_t i = 1; i <= changes.size(); ++i) press(0x980000, i);
    }

    // Types one character into the named entry. The entry keeps the focus afterwards, so a test
    // that wants the typing to end must call Unfocus or let a click do it.
    void Type(const char* entry, char16_t character)
    {
        // The character goes to the editor and not to the entry, so the entry must have the focus
        // first. A failed assertion leaves this helper but not the test that called it.
        ASSERT_TRUE(FocusControl(*Find(entry)));
        Editor->OnInputEvent({ ::Input("_TextChar"), character });
        Frames(2);
    }

    // Drags on the time line, with the left mouse button.
    void Drag(u32 track, float from, float to)
    {
        // Positions on the line depend on the range of time that it shows, so the range is read
        // anew for each drag. Both ends of the drag should lie within it, which is why tests widen
        // TimeMax first.
        auto& line = static_cast<CControlTimeLine2&>(*Find("TimeLine2"));
        const float min = Member<float>(line, "TimeMin"), max = Member<float>(line, "TimeMax");
        CScenePickerManager& picker = *CSceneEngine::FindPickerManager();
        // Makes the picker report a hit on the time line at the given time, in the row of `track`,
        // without any real ray being cast.
        const auto point = [&](float time) {
            constexpr float kTrackHeight = 0.05f;
            // In the line's own coordinates, x runs from 0 at TimeMin to -1 at TimeMax, and y goes
            // down by one row for each track. With a range of 0 to 20, time 2 on track 1 gives x =
            // -0.1 and y = -1.5 * 0.05 = -0.075, the middle of the second row.
            const GmVec3 place = { (min - time) / (max - min), -(float(track) + 0.5f) * kTrackHeight, 0 };
            picker.Picker->Result.Corpus = line.Item->GetCorpora()[0];
            picker.Picker->Result.Tree = line.GetDisplayTree();
            picker.SetInput({ .Position = { 0, 0 } });
            picker.ProcessHover();
            // Written after ProcessHover, so that the line reads this position whatever the hover
            // step has stored there. The location of the line turns the local point into a point
            // of the scene.
            picker.Picker->Result.PickPosZ = GmVec3(place).MultIso4(line.GetLocation());
        };
        // The event goes both into the store of the input port and to the line, so that the state
        // of the button and the handled event agree.
        const auto press = [&](bool isPressed) {
            const SInputValue event = { ::Input("_MouseButLeft"), isPressed };
            Game->InputPort->EventStore.AddEvent(event, 0); // 0 is the time of the event
            line.OnInputEvent(event);
        };
        // The order matters: the button goes down at the first place, a frame passes, and the
        // pointer is moved before the line hears of a mouse movement. The release comes last, and
        // no frame follows it, so a caller that needs one has to run it.
        point(from);
        press(true);
        Frame();
        point(to);
        line.OnInputEvent({ ::Input("_MouseX"), 0 });
        press(false);
    }
};

// Looks a member up by its name, as the files of the screens do, and returns its number. A result
// of 0 from SetFromText means that the name was found.
u32 GetMemberId(CMwNod& nod, const char* name)
{
    SMwMemberPath path;
    EXPECT_EQ(path.SetFromText(nod, name), 0u) << name;
    return path.GetTargetInfo().Member->Id();
}

} // namespace

TEST_F(MediaTracker, CommandsRunInTheNextFrameInTheirOrder)
{
    Add<CGameCtnMediaBlockTime>(0, 4).InsertKeyAt(2);
    Open();
    // Pins the numbers of two commands, so that a change in the table of members that shifts them
    // is noticed.
    EXPECT_EQ(GetMemberId(*Editor, "Undo"), 0x030B1008u);
    EXPECT_EQ(GetMemberId(*Editor, "SetAsGlobalClip"), 0x030B1034u);
    Editor->Select(0, 0, 0);
    // Both commands wait, so the key is still 0 before the frame. The frame then runs both: 0 to 1
    // to 2. With keys at 0, 2 and 4, the next step wraps from 2 to 0, and a step back wraps from 0
    // to 2.
    Set("NextKey"), Set("NextKey");
    EXPECT_EQ(Selected().Key, 0);
    Frame();
    EXPECT_EQ(Selected().Key, 2);
    Do({ "NextKey" });
    EXPECT_EQ(Selected().Key, 0);
    Do({ "PrevKey" });
    EXPECT_EQ(Selected().Key, 2);
}

// The view must have a size each time the editor opens, although the editor that was open before has hidden its screen.
TEST_F(MediaTracker, ReopenedEditorHasTheSameViewSize)
{
    Open();
    const GmRect first = Editor->GetViewRect();
    EXPECT_GT(first.XMax, first.XMin);
    // Opens the editor twice more without a Close in between, so that each new one takes over from
    // one that was still open.
    for (u32 i = 0; i < 2; ++i) {
        Open();
        EXPECT_EQ(Editor->GetViewRect().XMax, first.XMax);
        EXPECT_EQ(Editor->GetViewRect().YMin, first.YMin);
    }
}

TEST_F(MediaTracker, SetTimeSnapsToFramesAndDeselectsTheKey)
{
    Add<CGameCtnMediaBlockTime>(0, 4);
    Open();
    Editor->Select(0, 0, 1);
    EXPECT_EQ(Editor->GetTime(), 4);
    // The time is now that of the selected key, so there is no room for another key here, while
    // the selected one can be removed.
    EXPECT_TRUE(Find("ButtonInsertKey")->IsReadOnly);
    EXPECT_FALSE(Find("ButtonRemoveKey")->IsReadOnly);
    WriteMember(*Editor, "SnapTimeToFrames", true);
    Editor->SetTime(1.23f);
    // The step is 0.04 seconds: 1.23 / 0.04 = 30.75, which rounds to 31, and 31 * 0.04 = 1.24. The
    // block stays selected and only the key is dropped.
    EXPECT_FLOAT_EQ(Editor->GetTime(), 1.24f);
    EXPECT_EQ(Selected().Block, 0);
    EXPECT_EQ(Selected().Key, -1);
    EXPECT_FALSE(Find("ButtonInsertKey")->IsReadOnly);
    Editor->SetTime(2);
    // ReplayTime counts the steps of 0.04 seconds here: 2 / 0.04 = 50.
    EXPECT_EQ(Member<s32>(*Editor, "ReplayTime"), 50);
    // A time that is not a number must leave the old one in place. Once stored, it would make each
    // later comparison with it false.
    Editor->SetTime(std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(Editor->GetTime(), 2);
}

TEST_F(MediaTracker, ValuesKeepWithinTheirLimits)
{
    Open();
    // Each value is written through the member that the screen uses and read back from it. Values
    // outside the limits come back changed, while 180 is still allowed for TextRot.
    const struct {
        const char* Name;
        float Written, Read;
    } cases[] = { { "CamFovCamCustom", 200, 175 },
                  { "CamNearZCamPath", 0.1f, 0.2f },
                  { "CamWeightCamPath", 0, 1 },
                  { "TextRot", 180, 180 },
                  { "TextDepth", -1, 0 } };
    for (const auto& [name, written, read] : cases) {
        WriteMember(*Editor, name, written);
        EXPECT_FLOAT_EQ(Member<float>(*Editor, name), read) << name;
    }
    // The screen shows degrees but the value is kept in radians, so the 180 written in the loop is
    // stored as pi.
    EXPECT_FLOAT_EQ(Editor->Values->Text.Rot, 3.1415927f);
}

// Return in an entry writes the shown text back, even if the user has typed nothing. The entries show whole
// milliseconds.
TEST_F(MediaTracker, ReturnInAnUnchangedTimeDoesNotRoundIt)
{
    const auto& block = Add<CGameCtnMediaBlockText>(1.2345678f, 2.3456789f);
    Open();
    Editor->Select(0, 0);
    // Writes back exactly what was read. In whole milliseconds, a start of 1.2345678 can be shown
    // only as 1.234 or 1.235, so storing the written number would move the block. The checks below
    // compare exactly for this reason.
    for (const char* const name : { "BlockStart", "BlockEnd" }) WriteMember(*Editor, name, Member<s32>(*Editor, name));
    EXPECT_EQ(block.GetStart(), 1.2345678f);
    EXPECT_EQ(block.GetEnd(), 2.3456789f);
}

// A new kind of block needs rows in several tables. This test finds values that no block keeps, because a row is
// missing.
TEST_F(MediaTracker, EachValueIsStoredInTheKeysOfOneBlockKind)
{
    Open();
    std::vector<CMwNodRef<CGameCtnMediaBlock>> blocks;
    // Makes one block of each kind that has keys. Kinds whose class cannot be created by its
    // number give null and are passed over.
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        const CMwNodRef<CMwNod> block = kind.Panel.HasKeys ? CreateNodByClassId(kind.ClassId) : nullptr;
        if (!block) continue;
        blocks.emplace_back(static_cast<CGameCtnMediaBlock*>(block.Get()));
        // OnCreate sets up a new block, whose key 0 the loop below loads and stores.
        blocks.back()->OnCreate();
    }
    const SMwMemberInfo* const first = Editor->GetClassInfo().FindMember("TextPosX");
    ASSERT_TRUE(first);
    // TextPosX serves as a landmark: the part of the member table that contains it is taken as the
    // list of edited values, so a value added to that part is tested without a change here.
    for (const SMwMemberInfo& member : first->Owner->FindPartOf(*first)->Members) {
        SCOPED_TRACE(member.Name);
        const auto isKept = [&](const auto& block) {
            // Loads the key first, so that values left over from the block tried before do not
            // look like a change to this one.
            Editor->Values->LoadKey(*block, 0);
            switch (member.Type) {
            case EMwParam::Real:
                // The new number must differ from the loaded one, or StoreKey would have nothing
                // to report. A value that is already 0.5 becomes 0.75, and another one becomes
                // 0.5.
                WriteMember(*Editor, member.Name, Member<float>(*Editor, member.Name) == 0.5f ? 0.75f : 0.5f);
                break;
            case EMwParam::Bool:
                WriteMember(*Editor, member.Name, !Member<bool>(*Editor, member.Name));
                break;
            case EMwParam::Vec3:
                WriteMember(*Editor, member.Name, GmVec3{ 1, 2, 3 });
                break;
            default:
                WriteMember(*Editor, member.Name, Member<u32>(*Editor, member.Name) + 1);
            }
            return Editor->Values->StoreKey(*block, 0);
        };
        // A count of 0 means that no block kind keeps the value, and 2 means that two kinds claim
        // the same one.
        EXPECT_EQ(std::ranges::count_if(blocks, isKept), 1);
    }
}

TEST_F(MediaTracker, DragOnTheTimeLineDoesNotMoveTheCamera)
{
    auto& camera = Add<CGameCtnMediaBlockCameraCustom>(0, 4);
    Open();
    Editor->Select(0, 0, 0);
    Frame();
    // Events go through the queue of SDL, as real ones do, and are handled in the frames that
    // follow.
    const auto play = [this](SDL_Event event) {
        GetSdl()->PushEvent(&event);
        Frames(2);
    };
    const auto moveTo = [&](s32 x) {
        SDL_Event event = {};
        event.type = SDL_MOUSEMOTION;
        event.motion.x = x, event.motion.y = 300;
        play(event);
    };
    // Moves the pointer by 100 pixels to the right with the right button held, and returns the yaw
    // of the first key. The height stays at 300, so the movement is purely sideways.
    const auto dragWithRightButton = [&] {
        moveTo(400);
        SDL_Event event = {};
        event.button.button = SDL_BUTTON_RIGHT;
        event.type = SDL_MOUSEBUTTONDOWN, event.button.state = SDL_PRESSED;
        play(event);
        moveTo(500);
        event.type = SDL_MOUSEBUTTONUP, event.button.state = SDL_RELEASED;
        play(event);
        return camera.Keys.Keys[0].Value.Yaw;
    };
    // The case with the focus on the time line must come first, because it expects a yaw of 0,
    // which the second drag changes.
    ASSERT_TRUE(FocusControl(*Find("TimeLine2")));
    EXPECT_EQ(dragWithRightButton(), 0);
    Unfocus(Find("TimeLine2"));
    EXPECT_NE(dragWithRightButton(), 0);
}

TEST_F(MediaTracker, AnEditReachesTheSelectedKeyInTheSameFrame)
{
    auto& text = Add<CGameCtnMediaBlockText>(0, 4);
    auto& path = Add<CGameCtnMediaBlockCameraPath>(0, 4);
    Open();
    Editor->Select(0, 0, 1);
    WriteMember(*Editor, "TextPosX", 0.5f);
    Frame();
    EXPECT_EQ(text.GetEffect().Keys.Keys[1].Value.Pos.x, 0.5f);
    EXPECT_EQ(text.GetEffect().Keys.Keys[0].Value.Pos.x, 0);
    Editor->Select(1, 0, 0);
    // A copy, because the key itself is about to move.
    const GmVec3 before = path.Keys.Keys[0].Value.Pos;
    // The arrow key is held for 4 frames while a key of the path is selected, so flying the camera
    // edits that key. It is released before the selection changes, so that the flight does not go
    // on.
    Key(SDL_SCANCODE_UP, true);
    Frames(4);
    EXPECT_GT(Length(path.Keys.Keys[0].Value.Pos - before), 0) << "flown there";
    Key(SDL_SCANCODE_UP, false);
    Editor->Select(0, 0);
    WriteMember(*Editor, "TextPosX", 9.f); // changes nothing, because no key is selected
    Frame();
    EXPECT_EQ(text.GetEffect().Keys.Keys[1].Value.Pos.x, 0.5f);
}

TEST_F(MediaTracker, ANewCameraPathBeginsWithTheTiltedFreeView)
{
    Open();
    const SCameraFreeKey view{ {}, 0.3f, 0.5f, 0.35f };
    // Gives the free camera a view that is turned about more than one axis, so that a path key
    // that lost one of the angles would look elsewhere.
    Editor->Cameras->ControlCamFree->SetFromCameraKey({ view, {} });
    CGameCtnMediaBlockCameraPath path;
    path.OnCreate();
    Editor->Cameras->SetKeysToFreeView(path);
    SCameraPathKey& key = path.Keys.Keys[0];
    // The orientation of the key is brought up to date before its location is asked for. The two
    // views are then compared by their Z axes, within 0.001.
    key.UpdateOrientation();
    EXPECT_LT(Length(key.GetDesc(nullptr, nullptr).Location.GetAxisZ() - view.GetLocation().GetAxisZ()), 0.001f);
}

TEST_F(MediaTracker, IncTimeAndInsertKeyCopiesTheEditedValues)
{
    const auto& camera = Add<CGameCtnMediaBlockCameraCustom>(0, 4);
    auto& text = Add<CGameCtnMediaBlockText>(0, 4);
    Open();
    Editor->Select(0, 0, 0);
    WriteMember(*Editor, "CamPosXCamCustom", 7.f);
    Frame();
    // Steps from time 0 to 0.5 and inserts a key there, between those at 0 and 4. The new key must
    // hold the edited 7 itself. A linear blend towards 0 at time 4 would give 7 * (1 - 0.5 / 4) =
    // 6.125.
    Do({ "IncTimeAndInsertKey" });
    ASSERT_EQ(camera.Keys.Keys.size(), 3u);
    EXPECT_EQ(camera.Keys.Keys[1].Time, 0.5f);
    EXPECT_EQ(camera.Keys.Keys[1].Value.Pos.x, 7);

    // The same for a block of another kind, whose keys lie inside its effect. A blend towards 0
    // would give about 0.219 in place of 0.25.
    Editor->Select(1, 0, 0);
    WriteMember(*Editor, "TextPosX", 0.25f);
    Frame();
    Do({ "IncTimeAndInsertKey" });
    ASSERT_EQ(text.GetEffect().Keys.Keys.size(), 3u);
    EXPECT_EQ(text.GetEffect().Keys.Keys[1].Value.Pos.x, 0.25f);
}

TEST_F(MediaTracker, ValuesAreReadOnlyUnlessAKeyIsSelected)
{
    Add<CGameCtnMediaBlockText>(0, 4);
    Open();
    // Goes from no key to a key and back, so that the entry is seen both to open and to lock
    // again.
    for (const s32 key : { -1, 1, -1 }) {
        Editor->Select(0, 0, key);
        EXPECT_EQ(Find("EntryRot")->IsReadOnly, key < 0);
    }
}

TEST_F(MediaTracker, ADraggedBlockPlaysUpToItsNewEnd)
{
    const auto& block = Add<CGameCtnMediaBlockTime>(0, 4);
    Open();
    // Widens the line so that the target of the drag, 8, can be pointed at.
    WriteMember(*Find("TimeLine2"), "TimeMax", 20.f);
    Frames(2);
    // The block is grabbed at 2 and dropped at 8, so it moves by 6 and now lasts from 6 to 10.
    Drag(0, 2, 8);
    ASSERT_NEAR(block.GetEnd(), 10, 0.01f);
    // Time 7 lies in the moved block but after its old end at 4. With looping off, a player that
    // still used the old length would stop at once.
    Editor->SetTime(7);
    WriteMember(*Editor, "ButIsLooping", false);
    Do({ "TimePlay" });
    Frame();
    EXPECT_TRUE(Editor->MediaClipPlayer->IsPlaying());
}

TEST_F(MediaTracker, CameraMapStoresAScreenshotOfTheCurrentView)
{
    // A viewport that fills the bitmap with width * height * 4 zero bytes, so that the screenshot
    // has pixels to save. The viewport of the fixture draws nothing and leads to the message
    // instead.
    struct CDisplay : CRecordingViewport {
        void CreateBitmap(CPlugBitmap& bitmap, SHmsNat2) override
        {
            const auto [width, height] = std::pair(bitmap.Image->Layout().Width, bitmap.Image->Layout().Height);
            bitmap.Image->SetPixels({ EPlugImgFormat::Bgra, 4, width, height }, std::vector<u8>(width * height * 4));
        }
    } display;
    const CPlainCodec png(EImageCodec::Png);
    const auto& map = Add<CGameCtnMediaBlockFxCameraMap>(0, 4);
    auto& other = Add<CGameCtnMediaBlockFxCameraMap>(0, 4);
    Open();
    Editor->Select(0, 0);
    // Swaps the viewport for just the one step of the editor in which the picture is taken. It
    // must be put back at once, since `display` lives only as long as this test.
    const auto shoot = [&](CHmsViewport& viewport) {
        Set("ButFxCameraMapScreenShot");
        Game->Viewport = &viewport;
        EditorRun.Resume();
        Game->Viewport = &Viewport;
        Frames(2);
    };
    shoot(Viewport);
    Answer("ButtonOk"); // closes the message that there is no display, because this viewport draws nothing
    EXPECT_FALSE(map.ImageFile);
    shoot(display);
    ASSERT_TRUE(map.ImageFile);
    EXPECT_TRUE(map.ImageFile->GetFid()->OpenForReading());
    // The block remembers from where the picture was taken, because the map image is laid over the
    // scene from that view.
    EXPECT_EQ(map.Camera.Location, Game->GameCamera->GetCameraState().Desc.Location);
    EXPECT_TRUE(map.GetIsInstalled());

    Editor->Select(1, 0);
    shoot(display);
    ASSERT_TRUE(other.ImageFile);
    // Two blocks must not share a picture, or a new shot for one would change the other. The name
    // of the file also has to survive saving and loading.
    EXPECT_NE(other.ImageFile, map.ImageFile);
    EXPECT_EQ(CloneNodViaArchive(other)->FileName, other.FileName);
    // Keeps the old picture alive during the next shot. If it were freed, the new one could get
    // the same address and the comparison would fail by chance.
    const CMwNodRef<CSystemPackDesc> former = other.ImageFile;
    shoot(display);
    EXPECT_NE(other.ImageFile, former) << "undo may bring that picture back";
}

TEST_F(MediaTracker, APoleShowsTheEmblemThatItsBlockNames)
{
    // Holds the three pictures for the whole test, attached to the paths under which the emblems
    // are looked up, such as Teams\Emblem_Blue.dds.
    std::vector<CMwNodRef<CPlugFileGen>> pictures;
    for (const char16_t* const team : { u"Trelm", u"Blue", u"Red" }) {
        pictures.emplace_back(new CPlugFileGen(CPlugFileGen::kPlain, { EPlugImgFormat::Bgra, 4, 4, 4 }));
        const CFastStringInt path = CFastStringInt(u"Teams\\Emblem_") + team + u".dds";
        Environment.Files->GetDataFolder()->GetOrCreateFidByPath(path)->AttachNod(*pictures.back());
    }
    // Set before the block is created, so that the pole is built as a block that has this
    // property.
    Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    const CGameCtnBlock& pole = *Map->Grid->CreateBlock(*Environment.House, { .Coord = { 1, 3, 1 } });
    Add<CGameCtnMediaBlockColoringCapturable>(0, 3);
    Open();
    Editor->Select(0, 0, 0);
    std::set<std::pair<float, float>> places; // of the emblems in the picture that holds all three
    // Writes each index in turn, waits for the frames that pass it on, and reads the constant that
    // the pole is drawn with. Three different pairs of z and w show that each index selects a
    // place of its own.
    for (const u32 emblem : { 0, 1, 2 }) {
        WriteMember(*Editor, "ColoringCapturableEmblemIndex", emblem);
        Frames(2);
        const auto shown =
            pole.GetFirstMobil()->Item->GetCorpora()[0]->GetVisCst().FindConstant(EGpuConstant::BoPoleEmblemTcSxyTzw);
        ASSERT_FALSE(shown.empty());
        places.emplace(shown[0].z, shown[0].w);
    }
    EXPECT_EQ(places.size(), 3u);
}

TEST_F(MediaTracker, NamesOfPlayersAreShownOnDemand)
{
    Open();
    WriteMember(*Editor, "IsDisplayPlayerNames", true);
    ASSERT_TRUE(Game->GameScene->Hud3d);
    // The rectangle of the overlay is compared after a frame, so that the editor has had the
    // chance to set it.
    Frame();
    const CHmsZoneOverlay& names = *Game->GameScene->Hud3d->GetOverlay().GetZone();
    const auto& [min, max] = std::pair(names.DrawRectMin, names.DrawRectMax);
    EXPECT_EQ(Editor->GetViewRect(), (GmRect{ min.x, min.y, max.x, max.y })) << "beside the controls of the editor";
    // Switching the names off clears the setting but leaves the overlay there. It goes away when
    // the editor closes.
    WriteMember(*Editor, "IsDisplayPlayerNames", false);
    EXPECT_FALSE(Game->GameScene->Hud3d->Settings.Players);
    Close();
    EXPECT_FALSE(Game->GameScene->Hud3d) << "it was the editor's own";
}

TEST_F(MediaTracker, TheTimeLineGoesAlongWithTheListOfTracks)
{
    // Eight tracks are more than one page. If a page shows n tracks, the second starts with track
    // n, and track 7 lies on it for n from 4 to 7.
    for (u32 i = 0; i < 8; ++i) Add<CGameCtnMediaBlockText>(0, 4);
    Open();
    auto& list = static_cast<CControlListCard&>(*Find("ListCardTrack"));
    list.OnNextPage();
    EXPECT_EQ(Member<u32>(*Find("TimeLine2"), "TrackStart"), list.GetPageSize());
    Editor->Select(7, 0, 1);
    EXPECT_EQ(Member<u32>(*Find("TimeLine2"), "TrackStart"), list.GetPageSize()) << "it is on that page";
}

TEST_F(MediaTracker, AKeyIsSeenOnceItIsSelected)
{
    Add<CGameCtnMediaBlockTime>(0, 100);
    Open();
    // Shortens the shown range to 10, so that the key at 100 lies far outside. Selecting that key
    // has to widen the range up to it.
    WriteMember(*Find("TimeLine2"), "TimeMax", 10.f);
    Editor->Select(0, 0, 1);
    EXPECT_EQ(Member<float>(*Find("TimeLine2"), "TimeMax"), 100);
}

TEST_F(MediaTracker, CameraTargetsFollowGhostsWhenTracksChange)
{
    const auto addGhost = [this] { Add<CGameCtnMediaBlockGhost>(0, 4).GhostModel = NewGhost().Get(); };
    auto& camera = Add<CGameCtnMediaBlockCameraCustom>(0, 4);
    for (u32 i = 0; i < 3; ++i) addGhost();
    // Ghosts are numbered from 1 in the order of their tracks, so tracks 1, 2 and 3 hold ghosts 1,
    // 2 and 3. The camera in track 0 is none of them.
    camera.Keys.Keys[0].Anchor = 1, camera.Keys.Keys[0].Target = 3, camera.Keys.Keys[1].Target = 2;
    Clip->LocalPlayerGhostId = 3;
    Open();
    Editor->Select(0, 0, 1);
    // Removes ghost 1. What pointed to it becomes -1, and higher numbers move down by one: target
    // 3 becomes 2, target 2 becomes 1, and the ghost of the local player goes from 3 to 2.
    Editor->RemoveTrack(1);
    Frame();
    EXPECT_EQ(camera.Keys.Keys[0].Anchor, -1);
    EXPECT_EQ(camera.Keys.Keys[0].Target, 2);
    EXPECT_EQ(camera.Keys.Keys[1].Target, 1);
    EXPECT_EQ(Clip->LocalPlayerGhostId, 2u);

    Set("ButExportClip");
    Answer("ButtonSave");
    Editor->RemoveTrack(0); // a clip that already has a track of cameras would get none from the import
    Set("ButImportClip");
    Game->BasicDialogs->String = u"Clip.Clip.Kvz";
    Answer("ButtonSave");
    const auto cameras = Clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockCameraCustom>);
    ASSERT_EQ(cameras.size(), 1u);
    // The clip still has 2 ghosts when the import adds a camera and 2 more. The imported ghosts
    // become 3 and 4, so the stored target 2 must become 2 + 2 = 4.
    EXPECT_EQ(static_cast<CGameCtnMediaBlockCameraCustom*>(cameras[0])->Keys.Keys[0].Target, 4);
}

TEST_F(MediaTracker, UndoAndRedoGoThroughAllChanges)
{
    // Target 2 is the second ghost, Bob. A later change removes the track of the first ghost,
    // which must renumber this target, and undo must restore it.
    Add<CGameCtnMediaBlockCameraCustom>(0, 4).Keys.Keys[0].Target = 2;
    Add<CGameCtnMediaBlockText>(0, 10);
    const CMwNodRef<CGameCtnGhost> ghosts[] = { NewGhost(), NewGhost() };
    for (const auto& ghost : ghosts) Add<CGameCtnMediaBlockGhost>(0, 4).GhostModel = ghost.Get();
    ghosts[1]->Driver.Nickname = u"Bob";
    Add<CGameCtnMediaBlockCameraEffectInertialTracking>(0, 4);
    Open();
    WriteMember(*Find("TimeLine2"), "TimeMax", 20.f);
    // The view moves in each of several frames, yet the whole flight has to be a single undo step.
    const auto fly = [this] {
        Key(SDL_SCANCODE_UP, true);
        Frames(4);
        Key(SDL_SCANCODE_UP, false);
    };
    // The changes build on one another. The text block of 0 to 10 is cut at 6, then dragged by 6
    // to 6 to 12, and the new block at 15 fits behind it. The two switches of the full screen
    // cancel out and must not add undo steps of their own.
    const std::vector<SChange> changes = {
        { { 0, 4, 0 }, 0, [&] { Type("EntryMinDist", u'7'), Do({ "FullScreenSwitch" }), Do({ "FullScreenSwitch" }); } },
        { { 0, 1, 0 }, 6, [&] { Do({ "BlockCutAfter" }); } },
        { { 0, 1, 0 }, 1, [&] { Drag(1, 2, 8); } },
        { { 0, 1, 0 }, 15, [&] { Editor->InsertNewBlock(1, ClassIdOf<CGameCtnMediaBlockTriangles2D>); } },
        { { 0, 2 }, 3, [&] { Do({ "TrackRemove" }), Answer("ButtonYes"); } },
        { { 0, 0, 0, 0 }, 0, fly },
    };
    ChangeUndoAndRedo(*Clip, changes);
    // After the redo, the first ghost is gone and Bob is number 1. Two undo steps take back the
    // flight and the removal of the track, which makes him number 2 again.
    for (const char16_t* const seen : { u"1-Bob", u"2-Bob" }) {
        Editor->Select(0, 0, 0);
        EXPECT_EQ(Member<CFastStringInt>(*Editor, "CamTargetNameCamCustom"), seen);
        Do({ "Undo" }), Do({ "Undo" });
    }
}

// The name lives in the ghost and not in the clip, and the snapshots of ChangeUndoAndRedo leave
// the bytes of ghosts out. Undo has to change the very ghost that the test holds.
TEST_F(MediaTracker, UndoRestoresTheNameOfAGhost)
{
    const CMwNodRef<CGameCtnGhost> ghost = NewGhost();
    Add<CGameCtnMediaBlockGhost>(0, 4).GhostModel = ghost.Get();
    Open();
    Editor->Select(0, 0);
    WriteMember(*Editor, "GhostName", CFastStringInt(u"Zoe"));
    Frames(3);
    Do({ "Undo" });
    EXPECT_EQ(ghost->Driver.Nickname, u"Ann");
    Do({ "Redo" });
    EXPECT_EQ(ghost->Driver.Nickname, u"Zoe");
}

// The click that ends the typing of a value may already select another key, or start a task.
TEST_F(MediaTracker, ATypedValueIsKeptWhateverIsClickedNext)
{
    Add<CGameCtnMediaBlockText>(0, 4).InsertKeyAt(2);
    Open();
    // Looks the block up on each call and returns a copy of its keys. The answer stays right even
    // if undo puts other objects into the clip.
    const auto getKeys = [this] {
        return static_cast<const CGameCtnMediaBlockText&>(*Clip->Tracks[0]->Blocks[0]).GetEffect().Keys.Keys;
    };
    // The clicks are another key, a preview that a new run of the editor cuts short, a copy of the
    // track, and the removal of the inner keys after a question. The order matters for the undo
    // steps checked below.
    const std::function<void()> clicks[] = { [&] { Editor->Select(0, 0, 1); },
                                             [&] { Set("ButPreview"), Frames(3), EditorRun = Editor->RunEditor(); },
                                             [&] { Do({ "TrackDuplicate" }); },
                                             [&] { Do({ "KeyRemoveAll" }), Frames(2), Answer("ButtonYes"); } };
    for (const auto& click : clicks) {
        Editor->Select(0, 0, 0);
        Frames(2);
        // Compares with the value before the typing and not with 0, since each round starts from
        // what the former one left.
        const float before = getKeys()[0].Value.Rot;
        Type("EntryRot", u'1');
        Unfocus(Find("EntryRot"));
        click();
        Frames(3);
        EXPECT_NE(getKeys()[0].Value.Rot, before) << &click - clicks;
    }
    // The last two rounds left four steps: a value, the copy of the track, a value, the removal of
    // the keys. The first undo brings back the third key and keeps the value. The next two take
    // back that value and the copied track, while the value typed before the copy remains.
    const float last = getKeys()[0].Value.Rot;
    EXPECT_EQ(getKeys().size(), 2u);
    Do({ "Undo" });
    EXPECT_EQ(getKeys().size(), 3u);
    EXPECT_EQ(getKeys()[0].Value.Rot, last) << "the value was a step of its own";
    Do({ "Undo" }), Do({ "Undo" });
    EXPECT_EQ(Clip->Tracks.size(), 1u);
    EXPECT_NE(getKeys()[0].Value.Rot, 0) << "this value, too";
}

// The click that ends the typing of a value may begin a drag, without a frame between them.
TEST_F(MediaTracker, UndoOfADragKeepsTheValueTypedBefore)
{
    Add<CGameCtnMediaBlockText>(0, 4).InsertKeyAt(2);
    Open();
    WriteMember(*Find("TimeLine2"), "TimeMax", 20.f);
    Editor->Select(0, 0, 0);
    Frames(2);
    Type("EntryRot", u'1');
    Unfocus(Find("EntryRot"));
    // Grabs the key at time 2 and drops it at 3, directly after the entry has lost the focus. The
    // typed value must be stored before the drag starts, or both would end up in one undo step.
    Drag(0, 2, 3);
    Frames(3);
    const auto getKeyTime = [this] { return Clip->Tracks[0]->Blocks[0]->GetKeyTime(1); };
    ASSERT_NEAR(getKeyTime(), 3, 0.01f);
    // One step moves the key back to exactly 2. The rotation typed before belongs to an earlier
    // step and stays at 1.
    Do({ "Undo" });
    EXPECT_EQ(getKeyTime(), 2);
    Editor->Select(0, 0, 0);
    EXPECT_FLOAT_EQ(Member<float>(*Editor, "TextRot"), 1);
}

// In a slow frame, the user can press Ctrl+Z and then click on a button that lets them change a name.
TEST_F(MediaTracker, UndoWorksIfANameGetsTheFocusBeforeIt)
{
    Open();
    // The frames after each new track make it a step of its own.
    for (u32 i = 0; i < 3; ++i) Editor->AddTrack(new CGameCtnMediaTrack), Frames(3);
    // Both commands are given before the next frame. The undo must still act on the tracks and not
    // on the text of the entry that is about to get the focus, so 3 tracks become 2.
    Set("Undo");
    Set("TrackRename");
    Frames(3);
    EXPECT_EQ(Clip->Tracks.size(), 2u);
    EXPECT_EQ(Selected().Track, 1);
    Do({ "Undo" });
    EXPECT_EQ(Clip->Tracks.size(), 1u);
}

TEST_F(MediaTracker, UndoGoesBackToTheClipThatWasChanged)
{
    // A group of clips opens in the mode for triggers, so the switch below leaves that mode before
    // the changes start.
    Open([](auto& context) { context.ClipGroup = EMapClipGroup::InGame; });
    Set("ButTriggerMode");
    // Types a character into the name and ends it with Return. Frames pass before each event, so
    // that the entry is ready to receive it.
    const auto rename = [this] {
        Set("ClipRename");
        for (const SInputValue& event : { SInputValue{ ::Input("_TextChar"), u'2' }, { ::Input("_Return"), 1 } }) {
            Frames(2);
            Editor->OnInputEvent(event);
        }
    };
    // The changes alternate between two clips, so undo has to select the right clip as well as
    // restore it. Inserting a clip turns the trigger mode on again, hence the switch after it.
    const std::vector<SChange> changes = {
        { { 0 }, 0, [&] { Set("ButTriggerMode"), Do({ "TriggerModeValidate" }), Set("ButTriggerMode"); } },
        { { 0 }, 0, [&] { Editor->AddTrack(new CGameCtnMediaTrack); } },
        { { 0 }, 0, [&] { Do({ "ClipInsert" }), Set("ButTriggerMode"); } },
        { { 1 }, 0, rename },
        { { 1 }, 0, [&] { Editor->AddTrack(new CGameCtnMediaTrack); } },
        { { 0 }, 0, [&] { Do({ "ClipRemove" }), Answer("ButtonYes"); } },
    };
    // Passes the whole group as the film, because inserting and removing clips does not show in
    // the bytes of one clip.
    ChangeUndoAndRedo(*Map->ClipGroupInGame, changes);
}

// Old clips hold the number of a game camera, which the editor turns into a name.
TEST_F(MediaTracker, TheCameraOfAnImportedOldClipCanBeChanged)
{
    const CMwNodRef<CGameCtnMediaBlockCameraGame> old = new CGameCtnMediaBlockCameraGame;
    ASSERT_TRUE(Load(*old, "01 40 08 03  00 00 00 00  00 00 80 40  01 00 00 00  00 00 00 00  01 DE CA FA"));
    CSystemFids* const folder = CSystemEngine::s_Instance->GetUserFolder();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Replays\\Clips\\Old.Clip.Kvz", *MakeClip(*old), folder));
    Open();
    Set("ButImportClip");
    Game->BasicDialogs->String = u"Old.Clip.Kvz";
    Answer("ButtonSave");
    ASSERT_EQ(Clip->Tracks.size(), 1u);
    const auto& camera = static_cast<CGameCtnMediaBlockCameraGame&>(*Clip->Tracks[0]->Blocks[0]);
    const CGamePlayerCameraSet& cameras = *Editor->ZizuzUzevedaContext->MediaContext->CameraSet;
    // After the import the block names a camera by its id, here the one that the set finds under
    // number 1.
    EXPECT_EQ(camera.GameCamId, cameras.GetCam(1)->Id);
    Editor->Select(0, 0);
    Set("ButCamGameNext");
    // The preview runs the clip after the user has moved on to the next camera. It must not bring
    // back the camera that the old number meant.
    Set("ButPreview");
    Frames(3);
    Editor->ClipViewer->SetStatus(CGameCtnMediaClipViewer::EStatus::Exit);
    Frames(2);
    EXPECT_EQ(camera.GameCamId, cameras.GetCam(2)->Id);
}

// A replay that contains clips of its map may have several tracks of cameras. All these tracks can be edited further,
// exported and imported.
TEST_F(MediaTracker, SeveralCameraTracksCanBeEditedAndImported)
{
    // The clip gets two tracks of cameras and one of text. Either camera track accepts another
    // camera, but the text track does not, and -1, which stands for a new track, is refused as
    // well.
    constexpr u32 kCamera = ClassIdOf<CGameCtnMediaBlockCameraCustom>;
    for (u32 i = 0; i < 2; ++i) Add<CGameCtnMediaBlockCameraCustom>(0, 4);
    Add<CGameCtnMediaBlockText>(0, 4);
    Open();
    for (const auto& [track, takesCameras] : { std::pair(0, true), { 1, true }, { 2, false }, { -1, false } })
        EXPECT_EQ(Editor->CanInsertBlockKind(track, kCamera), takesCameras) << track;
    Set("ButExportClip");
    Answer("ButtonSave");
    // Removes track 0 three times, because the remaining tracks move down after each removal. The
    // import then has to bring back both camera tracks.
    for (u32 i = 0; i < 3; ++i) Editor->RemoveTrack(0);
    Set("ButImportClip");
    Game->BasicDialogs->String = u"Clip.Clip.Kvz";
    Answer("ButtonSave");
    EXPECT_EQ(Clip->CollectBlocksOfKind(kCamera).size(), 2u);
}

TEST_F(MediaTracker, AClipStopsWhicheverWayItPlays)
{
    Add<CGameCtnMediaBlockTime>(0, 4);
    Open();
    for (const float speed : { 1.f, -1.f }) {
        // Starts in the middle of the clip, so that one frame can go either way without reaching
        // an end.
        Editor->SetTime(2);
        WriteMember(*Editor, "EntryPlaySpeed", speed);
        Do({ "TimePlay" });
        Frame();
        ASSERT_EQ(Editor->GetTime() > 2, speed > 0);
        Do({ "TimeStop" });
        // The time is read after the stop and must still be the same three frames later, both
        // forwards and backwards.
        const float time = Editor->GetTime();
        Frames(3);
        EXPECT_EQ(Editor->GetTime(), time);
    }
}

// Engines must not roar for as long as the author looks at one moment of a race.
TEST_F(MediaTracker, TheSceneIsHeardOnlyWhileAClipPlays)
{
    Add<CGameCtnMediaBlockTime>(0, 4);
    Open();
    // Begins and ends with a stopped clip, so that the sound is seen to go on and off again. The
    // comparison uses a string_view because it has to compare the characters and not the
    // addresses.
    for (const char* const command : { "TimeStop", "TimePlay", "TimeStop" }) {
        Do({ command });
        Frames(5);
        EXPECT_EQ(Game->AudioPort->IsSceneMuted, command == std::string_view("TimeStop"));
    }
    // An editor that closes while the clip is stopped must not leave the scene silent for the rest
    // of the game.
    Editor->Deactivate();
    EXPECT_FALSE(Game->AudioPort->IsSceneMuted);
}

// A shaken view always looks the same at the same time of a clip, also after the clip has been played.
TEST_F(MediaTracker, ShakeEffectLooksTheSameAtTheSameTime)
{
    Add<CGameCtnMediaBlockCameraCustom>(0, 10);
    Add<CGameCtnMediaBlockCameraEffectShake>(0, 10);
    Open();
    // Jumps to a time and lets one frame place the camera, then returns a copy of its location.
    const auto seeAt = [this](float time) {
        Editor->SetTime(time);
        Frame();
        return Game->GameCamera->GetCameraState().Desc.Location;
    };
    const GmIso4 first = seeAt(5);
    // Frames go by while the time of the clip stands still. The shake must depend on that time
    // alone, so the view may not move.
    Frames(3);
    EXPECT_EQ(Game->GameCamera->GetCameraState().Desc.Location, first);
    EXPECT_NE(seeAt(6), first);
    Do({ "TimePlay" });
    Frames(3);
    EXPECT_EQ(seeAt(5), first);
}

TEST_F(MediaTracker, IntroEditorListsTheGhostThatValidatedTheMap)
{
    const auto open = [this] { Open([](auto& context) { context.Clip = EMapClip::Intro; }); };
    open();
    EXPECT_TRUE(Editor->GhostList.empty());
    Answer("ButtonOk"); // the message that the map must be validated
    // Goes through three states of the map: not validated, which brings up a message; validated
    // without a ghost, which brings up none; and validated with a ghost, which is then listed.
    Map->ChallengeParameters->IsValidatedForScriptModes = true;
    open();
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown()) << "its author has validated it, whose ghost is not in the file";
    Map->ChallengeParameters->RaceValidateGhost = NewGhost();
    open();
    EXPECT_EQ(Editor->GhostList.size(), 1u);
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
}

// A camera names its target by the number that a ghost has among the ghosts of the clip. The copy of the clip for a
// picture or a video also has the ghosts of GhostList, which come first, so its cameras get new numbers.
TEST_F(MediaTracker, BuildShootClipRenumbersTheTargetsOfCameras)
{
    Map->ChallengeParameters->RaceValidateGhost = NewGhost();
    const CMwNodRef<CGameCtnGhost> own = NewGhost();
    own->Driver.Nickname = u"Bob";
    Add<CGameCtnMediaBlockGhost>(0, 4).GhostModel = own.Get();
    Add<CGameCtnMediaBlockCameraCustom>(0, 4).Keys.Keys[0].Target = 1;
    // The clip becomes the intro of the map, so that opening the intro edits the clip filled
    // above.
    Map->ClipIntro = Clip;
    Open([](auto& context) { context.Clip = EMapClip::Intro; });
    ASSERT_EQ(Editor->GhostList.size(), 1u);
    Editor->Select(1, 0, 0);
    EXPECT_EQ(Member<CFastStringInt>(*Editor, "CamTargetNameCamCustom"), u"1-Bob");
    // In the editor, the camera sees Bob as ghost 1 of the clip. In the copy, the one ghost of
    // GhostList comes before him, so the target becomes 1 + 1 = 2.
    const CMwNodRef<CGameCtnMediaClip> shown = Editor->BuildShootClip();
    const auto cameras = shown->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockCameraCustom>);
    ASSERT_EQ(cameras.size(), 1u);
    EXPECT_EQ(static_cast<CGameCtnMediaBlockCameraCustom*>(cameras[0])->Keys.Keys[0].Target, 2);
}

TEST_F(MediaTracker, OffersNoShadowsWhereNothingComputesThem)
{
    Open();
    EXPECT_FALSE(Find("ButtonComputeShadows")->GetIsVisible());
}

TEST_F(MediaTracker, ExportAsksBeforeItOverwritesAClip)
{
    Add<CGameCtnMediaBlockTime>(0, 4);
    Open();
    // The first export finds no file and saves at once. The second finds the file of the first and
    // has to ask, so its dialog is still open when the loop ends.
    for (const bool isThere : { false, true }) {
        Set("ButExportClip");
        Answer("ButtonSave");
        EXPECT_EQ(Game->BasicDialogs->IsDialogShown(), isThere);
    }
    Answer("ButtonNo");
}

TEST_F(MediaTracker, EnumZModeSwitchesBetweenNearAndFarColors)
{
    Add<CGameCtnMediaBlockFxColors>(0, 4);
    Open();
    Editor->Select(0, 0, 0);
    EXPECT_TRUE(Find("FrameBlockFxColorsNearZ")->GetIsVisible());
    EXPECT_FALSE(Find("FrameBlockFxColorsFarZ")->GetIsVisible());
    // The choice is changed on the control itself, and the panels follow in the next frame.
    static_cast<CControlEnum*>(Find("EnumZMode"))->Incr();
    Frame();
    EXPECT_FALSE(Find("FrameBlockFxColorsNearZ")->GetIsVisible());
    EXPECT_TRUE(Find("FrameBlockFxColorsFarZ")->GetIsVisible());
}

TEST_F(MediaTracker, InsertsAndRemovesTracksBlocksAndKeys)
{
    Open();
    // A track of -1 asks whether the kind could go into a new track.
    EXPECT_TRUE(Editor->CanInsertBlockKind(-1, ClassIdOf<CGameCtnMediaBlockText>));
    EXPECT_FALSE(Editor->CanInsertBlockKind(-1, ClassIdOf<CGameCtnMediaBlockCameraOrbital>));
    Editor->AddTrack(new CGameCtnMediaTrack);
    Editor->SetTime(1);
    Editor->InsertNewBlock(0, ClassIdOf<CGameCtnMediaBlockTime>);
    ASSERT_EQ(Selected().Block, 0);
    // The new block starts at the current time 1 and lasts 3 seconds, so it ends at 4. It must
    // also be installed, as the blocks of an opened clip are.
    EXPECT_EQ(Editor->GetSelectedBlock()->GetEnd(), 4);
    EXPECT_TRUE(Editor->GetSelectedBlock()->GetIsInstalled());
    EXPECT_FALSE(Editor->CanInsertBlockKind(-1, ClassIdOf<CGameCtnMediaBlockTime>)) << "all of them in one track";
    EXPECT_TRUE(Editor->CanInsertBlockKind(0, ClassIdOf<CGameCtnMediaBlockTime>));

    // Time 2 lies between the keys at 1 and 4, so the inserted key gets index 1. Removing all keys
    // leaves two, since a block needs its start and its end.
    Editor->SetTime(2);
    Do({ "KeyInsert" });
    EXPECT_EQ(Editor->GetSelectedBlock()->GetKeyCount(), 3u);
    EXPECT_EQ(Selected().Key, 1);
    Do({ "KeyRemoveAll" });
    Frames(2);
    Answer("ButtonYes");
    EXPECT_EQ(Editor->GetSelectedBlock()->GetKeyCount(), 2u);
    // Keeps the block alive after its removal from the clip, so that it can still be asked whether
    // it was uninstalled.
    const CMwNodRef<CGameCtnMediaBlock> block = Editor->GetSelectedBlock();
    Do({ "BlockRemove" });
    Answer("ButtonYes");
    EXPECT_TRUE(Clip->Tracks[0]->Blocks.empty());
    EXPECT_FALSE(block->GetIsInstalled());
    Do({ "TrackRemove" });
    Answer("ButtonYes");
    EXPECT_TRUE(Clip->Tracks.empty());
    EXPECT_EQ(Selected().Track, -1);
}

TEST_F(MediaTracker, AButtonDoesWhatTheFileOfTheScreenNames)
{
    const CMwNodRef<CControlBase> cut = CreateControl(ClassIdOf<CControlButton>);
    cut->BindMember(nullptr, "BlockCutAfter"); // as the file does
    // Added before Open, so that the editor finds the button among the controls of its screen.
    static_cast<CControlContainer&>(*Find("FrameEditing")).AddControl(*cut);
    const auto& block = Add<CGameCtnMediaBlockText>(0, 10);
    Open();
    Editor->Select(0, 0);
    Editor->SetTime(4);
    // Presses the button itself, so the command has to be found through the bound name. At time 4,
    // the cut shortens the block of 0 to 10 to 0 to 4.
    cut->OnAction();
    Frame();
    EXPECT_EQ(block.GetEnd(), 4);
}

TEST_F(MediaTracker, ACopyOfATimeBlockStaysInItsTrack)
{
    Add<CGameCtnMediaBlockTime>(0, 4);
    Clip->AddTrack(new CGameCtnMediaTrack);
    Open();
    const auto press = [this](u32 command) { Find("TimeLine2")->OnInputEvent({ ::Input("_TextChar"), command }); };
    constexpr u32 kCopy = 0x950000, kPaste = 0x960000;
    // Tries the empty track first, which must refuse the copy, and then the track that already
    // holds the time block. Time 10 is behind the end of that block at 4, so a refusal there could
    // not come from an overlap.
    for (const u32 track : { 1u, 0u }) {
        Editor->Select(0, 0);
        press(kCopy);
        Editor->Select(s32(track));
        Editor->SetTime(10);
        press(kPaste);
        EXPECT_EQ(Clip->Tracks[track]->Blocks.size(), track == 0 ? 2u : 0u);
    }
}

TEST_F(MediaTracker, TriggerModeSetsTheTriggerCellsOfAClip)
{
    const auto open = [this] { Open([](auto& context) { context.ClipGroup = EMapClipGroup::InGame; }); };
    open();
    ASSERT_TRUE(Map->ClipGroupInGame);
    EXPECT_EQ(Map->ClipGroupInGame->Clips.size(), 1u) << "a first one";
    ASSERT_EQ(Editor->EditionMode, Editor->kTriggers);
    // In this mode just 9 of the editor's commands may be used, and most buttons for other work
    // are locked. Leaving the mode unlocks them.
    u32 count = 0;
    for (u32 command = 0; command < Editor->kCommandCount; ++command) count += Editor->IsCommandAvailable(command);
    EXPECT_EQ(count, 9u);
    const auto canUse = [this](const char* button) { return !Find(button)->IsReadOnly; };
    EXPECT_TRUE(canUse("ButtonTriggerMode") && !canUse("ButtonRecordGhost") && !canUse("ButtonPreviewClipGroup"));
    Frames(2);
    // Refers to the list and not to one of its entries, so that it remains valid when the list
    // grows with ClipInsert.
    const auto& triggers = Map->ClipGroupInGame->Triggers;
    // Moves the pointer sideways and then clicks. An x of 0 is the middle of the picture, and 0.9
    // lies outside the part that shows the map.
    const auto clickAt = [this](float x) {
        Game->InputPort->Mouse->PosInViewport.x = x;
        Editor->OnInputEvent({ ::Input("_MouseButLeft"), 1 });
        Frames(2);
    };
    clickAt(0.9f);
    EXPECT_TRUE(triggers[0].Coords.empty()) << "beside the picture are the controls";
    clickAt(0); // marks the cell under the pointer, even if no mouse button is held
    ASSERT_EQ(triggers[0].Coords.size(), 1u);
    EXPECT_EQ(triggers[0].Coords[0], Editor->MapModes->GetCell());
    Do({ "TriggerModeUpdateRef" });
    // The arrow is expected as the last object added to the scene, so this line has to follow the
    // command directly.
    const CPlugTree& arrow = *Game->GameScene->GetScene()->Mobils.back()->GetTree();
    EXPECT_FALSE(arrow.BBox.IsEmpty());
    EXPECT_GT(static_cast<CPlugVisualIndexedTriangles&>(*arrow.Visual).GetVertexArray()[0].Normal.y, 0)
        << "seen from above";
    EXPECT_TRUE(arrow.Visual->GetFlags().UseVertexColor) << "its shader shows the colours of the vertices";
    EXPECT_TRUE(Map->IsModified);
    // A copy of the cell, looked up in a group that went through saving and loading. The cell must
    // still lead to clip 0.
    const GmNat3 cell = triggers[0].Coords[0];
    EXPECT_EQ(CloneNodViaArchive(*Map->ClipGroupInGame)->FindTriggeredClip(cell), 0u) << "once it is saved";

    Set("ButTriggerMode");
    EXPECT_EQ(Editor->EditionMode, Editor->kNoMode);
    EXPECT_TRUE(canUse("ButtonTriggerMode") && canUse("ButtonRecordGhost") && canUse("ButtonPreviewClipGroup"));
    static_cast<CControlEnum*>(Find("EnumClipTriggerCond"))->Incr();
    EXPECT_EQ(triggers[0].Condition, 1u);
    EXPECT_EQ(Member<CFastString>(*Find("EnumClipTriggerCond"), "EnumString"), "RaceTime <");
    const auto isNameReadOnly = [this] { return Find("EntryName")->IsReadOnly; };
    EXPECT_TRUE(isNameReadOnly());
    Set("ClipRename");
    EXPECT_FALSE(isNameReadOnly());
    // The new clip becomes clip 1 and turns the trigger mode on again. The pointer has not moved,
    // so validating picks the cell that clip 0 already has, which is refused with a message.
    Do({ "ClipInsert" });
    ASSERT_EQ(Selected().Clip, 1);
    Do({ "TriggerModeValidate" });
    EXPECT_TRUE(triggers[1].Coords.empty()) << "it belongs to the other clip";
    auto* const label = FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
    ASSERT_TRUE(label);
    Map->ClipGroupInGame->Triggers[1].Coords = { { 99, 99, 99 } }; // a damaged file can contain cells outside the map
    // Leaves the mode and enters it again, so that the cells are shown anew with one of them far
    // outside the map.
    Set("ButTriggerMode"), Set("ButTriggerMode");
    EXPECT_EQ(Editor->EditionMode, Editor->kTriggers);
}

TEST_F(MediaTracker, ClosingWithoutEditsStoresNoClipInTheMap)
{
    const std::pair<EMapClip, EMapClipGroup> films[] = { { EMapClip::Intro, EMapClipGroup::None },
                                                         { EMapClip::Podium, EMapClipGroup::None },
                                                         { EMapClip::None, EMapClipGroup::InGame },
                                                         { EMapClip::None, EMapClipGroup::EndRace } };
    // Counts how many of the four films the map has, from 0 to 4.
    const auto countFilms = [this] {
        return bool(Map->ClipIntro) + bool(Map->ClipPodium) + bool(Map->ClipGroupInGame) + bool(Map->ClipGroupEndRace);
    };
    for (const bool isMade : { false, true }) {
        for (const auto& [clip, group] : films) {
            // The captures give the parts of the structured binding names of their own, since not
            // every compiler lets a lambda capture such parts directly.
            Open([&, &clip = clip, &group = group](auto& context) { context.Clip = clip, context.ClipGroup = group; });
            Frames(3);
            // The editor needs some clip to work on even if the map has none. Without an edit,
            // that clip must not remain in the map or mark it as modified.
            if (isMade) Editor->AddTrack(new CGameCtnMediaTrack);
            Close();
        }
        EXPECT_EQ(countFilms(), isMade ? 4 : 0);
        EXPECT_EQ(Map->IsModified, isMade);
    }
}

TEST_F(MediaTracker, ImportsClipsAndGhostsFromFiles)
{
    const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
    replay->SetChallenge(Map.Get());
    for (u32 i = 0; i < 3; ++i) replay->Ghosts.push_back(NewGhost());
    CSystemFids* const folder = CSystemEngine::s_Instance->GetUserFolder();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Replays\\Three.Replay.Kvz", *replay, folder));
    Add<CGameCtnMediaBlockTime>(0, 4);
    Open();
    Set("ButExportClip");
    Answer("ButtonSave"); // saves the clip under the name that the dialog proposes
    Set("ButImportGhosts");
    Game->BasicDialogs->String = u"Three.Replay.Kvz";
    Answer("ButtonSave");
    // The time track and one track for each of the 3 ghosts make 4. Each ghost starts at 0 and is
    // installed at once.
    ASSERT_EQ(Clip->Tracks.size(), 4u);
    for (u32 i = 1; i < 4; ++i) {
        EXPECT_TRUE(Clip->Tracks[i]->Blocks[0]->GetIsInstalled());
        EXPECT_EQ(Clip->Tracks[i]->Blocks[0]->GetStart(), 0);
    }
    Set("ButImportClip");
    Game->BasicDialogs->String = u"Clip.Clip.Kvz";
    Answer("ButtonSave");
    EXPECT_EQ(Clip->Tracks.size(), 4u) << "there is a time track already";
    Clip->Tracks.clear();
    // The tracks were removed behind the editor's back, so it has to be told before it uses the
    // clip again. Now that no time track is left, the same import adds one.
    Editor->OnClipChanged();
    Set("ButImportClip");
    Game->BasicDialogs->String = u"Clip.Clip.Kvz";
    Answer("ButtonSave");
    EXPECT_EQ(Clip->Tracks.size(), 1u);
}

TEST_F(MediaTracker, RunEditorEndsOnQuitSaveOrLeave)
{
    // Resume returns true as long as the run goes on. Of these four statuses, just 77 lets it
    // continue. Each one needs a fresh editor, because a run that has ended cannot be resumed.
    for (const u32 status : { 77u, 11u, 13u, 14u }) {
        Open();
        Editor->SetStatus(EEditorStatus(status));
        EXPECT_EQ(EditorRun.Resume(), status == 77) << status;
    }
}

TEST_F(MediaTracker, VideoSettingsAreKeptInTheProfile)
{
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    Game->Game.Profile = profile.Get();
    Add<CGameCtnMediaBlockText>(0, 4);
    Open();
    Set("ButShootVideo");
    Frame();
    Close();
    const CGameCtnMediaShootParams* const params = profile->GetGameSettings().ShootParamsVideo.Get();
    ASSERT_TRUE(params);
    Open();
    // Compares addresses: the second editor must use the very object that the first one left in
    // the profile.
    EXPECT_EQ(Editor->ZizuzUzevedaContext->DefaultVideoParams.Get(), params);
    Close();
    // Detaches the profile from the game before the local reference to it ends.
    Game->Game.Profile = {};
}

TEST_F(MediaTracker, APreviewLeavesAllAsItWas)
{
    Add<CGameCtnMediaBlockText>(0, 4);
    Clip->ConfigScript = "BoShieldSizeScale = 2.;";
    Open();
    // This and `shown` below are references, so each check reads the current state of the scene
    // and the camera.
    const float& shields = Game->GameScene->GetZone()->LightingState.BoShieldSizeScale;
    EXPECT_EQ(shields, 2);
    const GmRect whole = { -1, -1, 1, 1 };
    const GmRect& shown = Game->GameCamera->SceneCamera->GetHmsCamera().DrawRect;
    Do({ "SafeFrameSwitch" });
    Editor->SetTime(1);
    Editor->Select(0, 0);
    // The preview ends once by the exit of its viewer and once by dropping the whole run of the
    // editor. Both must remove the viewer and leave time, selection and blocks as before.
    for (const bool isAborted : { false, true }) {
        Set("ButPreview");
        Frames(3);
        ASSERT_TRUE(Editor->ClipViewer);
        EXPECT_TRUE(shown == whole && !Editor->SafeFrame->IsEnabled());
        if (isAborted)
            EditorRun = {};
        else
            Editor->ClipViewer->SetStatus(CGameCtnMediaClipViewer::EStatus::Exit);
        Frames(2);
        EXPECT_FALSE(Editor->ClipViewer);
        // The view of the editor is checked only after a normal exit, since after the drop no run
        // is left to set it up.
        if (!isAborted) EXPECT_TRUE(shown == Editor->GetViewRect() && shown != whole && Editor->SafeFrame->IsEnabled());
        EXPECT_EQ(Editor->GetTime(), 1);
        EXPECT_EQ(shields, 2);
        EXPECT_EQ(Selected().Block, 0);
        EXPECT_TRUE(Clip->Tracks[0]->Blocks[0]->GetIsInstalled());
    }
    Close();
    EXPECT_FALSE(Clip->Tracks[0]->Blocks[0]->GetContext());
}

TEST_F(MediaTracker, EditedScriptIsStoredOnlyAfterOk)
{
    using CMenus = CGameCtnMenusDrovaSphere;
    // Builds the menus with no more than the frames that the dialog for scripts needs, and gives
    // them to the game before the editor opens.
    const CMwNodRef<CMenus> menus = new CMenus;
    menus->App = Game.Get();
    menus->BasicDialogs = Game->BasicDialogs;
    menus->Menus = NewMenu("FrameMain:");
    menus->Dialogs = NewMenu("");
    menus->SystemDialogs = NewMenu("FrameDialogEditScript: Button ButtonOk, Button ButtonCancel");
    Game->Menus = menus.Get();
    const auto text = CreateControl<CControlScriptEditor>();
    text->Id = CMwId("ScriptEditor");
    menus->FindSystemDialog("FrameDialogEditScript")->AddControl(*text);

    auto& effect = Add<CGameCtnMediaBlockCameraEffectScript>(0, 4);
    Open();
    Editor->SetTime(1);
    Editor->Select(0, 0);
    // Text refers to the stored script, so it shows at once whether a dialog has changed it. One
    // script belongs to the clip and the other to the block.
    const struct {
        const char* Action;
        CFastString& Text;
    } cases[] = { { "EditClipConfigScript", Clip->ConfigScript },
                  { "ButtonEditCameraEffectScript", effect.ScriptText } };
    for (const auto& [action, script] : cases) {
        SCOPED_TRACE(action);
        const CFastString before = script;
        // The empty name stands for no button at all: a new run replaces the one that waits.
        // ButtonOk comes last because it alone changes the script, and `before` is taken once for
        // all three.
        for (const char* const button : { "", "ButtonCancel", "ButtonOk" }) {
            Set(action);
            Frames(3);
            CGameMenuFrame* const dialog = menus->SystemDialogs->GetCurrentFrame();
            ASSERT_TRUE(dialog);
            text->SetText(u"// mine\n");
            if (*button)
                FindControlByName(dialog, button)->OnAction();
            else
                // The new run of the editor ends the old one, which still waits for the text.
                EditorRun = Editor->RunEditor();
            Frames(3);
            if (button == std::string_view("ButtonCancel")) Answer("ButtonYes"); // agrees to lose the typed text
            EXPECT_FALSE(menus->SystemDialogs->IsDisplayed);
            // The script may differ from the former text after ButtonOk and in no other case.
            EXPECT_EQ(script == before, button != std::string_view("ButtonOk"));
            EXPECT_EQ(Editor->GetTime(), 1);
            EXPECT_EQ(Selected().Block, 0);
            EXPECT_TRUE(effect.GetIsInstalled());
        }
    }
}

// Runs commands, edits and jumps in time in random order.
TEST_F(MediaTracker, WhateverTheUserDoesBlocksStayInOrder)
{
    static constexpr u32 kKinds[] = { ClassIdOf<CGameCtnMediaBlockTime>, ClassIdOf<CGameCtnMediaBlockText>,
                                      ClassIdOf<CGameCtnMediaBlockCameraPath>, ClassIdOf<CGameCtnMediaBlockSound>,
                                      ClassIdOf<CGameCtnMediaBlockTriangles2D> };
    static constexpr SInputName kInputs[] = { "_Delete",       "_Escape",         "_MouseButLeft", "_MouseButRight",
                                              "_Return",       "_Back",           "_Home",         "_End",
                                              "_NumpadDivide", "_NumpadMultiply", "_Tab",          "_Prior" };
    static constexpr const char* kMembers[] = { "BlockStart", "BlockEnd", "ReplayTime" };
    static constexpr const char* kActions[] = { "BlockRemove_Ok", "TrackRemove_Ok", "ButSmoothSpeed",
                                                "ButNextFrame",   "ButPrevFrame",   "ButTriggerMode" };
    Open();
    // The seed is fixed and the generator is defined by the standard, so a failure comes back at
    // the same step. A distribution class could give other numbers in another library.
    std::mt19937 random(7);
    const auto draw = [&](size_t count) { return u32(random() % count); };
    // Checks that key times never decrease within a track, also from one block to the next. Equal
    // times are allowed, so blocks may touch. If a block has keys at 1 and 4 and the next starts
    // at 3, then 3 < 4 ends the check with false.
    const auto isInOrder = [&] {
        for (const auto& track : Clip->Tracks) {
            float end = -1e9f;
            for (const auto& block : track->Blocks)
                for (u32 key = 0; key < block->GetKeyCount(); end = block->GetKeyTime(key++))
                    if (block->GetKeyTime(key) < end) return false;
        }
        return true;
    };
    // Each step draws one of ten numbers: 0 to 7 select an edit, a jump or an input, and 8 and 9
    // run a random command.
    for (u32 step = 0; step < 4000; ++step) {
        const u32 what = draw(10);
        const std::string did = Format("step %u: %u", step, what);
        if (what == 0 && Clip->Tracks.size() < 6) Editor->AddTrack(new CGameCtnMediaTrack);
        if (what == 1) Editor->InsertNewBlock(Selected().Track, kKinds[draw(std::size(kKinds))]);
        // Times run from 0 to 199 / 7, about 28.4, and mostly fall between whole seconds.
        if (what == 2) Editor->SetTime(float(draw(200)) / 7);
        // Draws -1 to 5 for the track and -1 to 2 for block and key. Many of these do not exist,
        // and the editor has to cope with them.
        if (what == 3) Editor->Select(s32(draw(7)) - 1, s32(draw(4)) - 1, s32(draw(4)) - 1);
        if (what == 4) WriteMember(*Editor, kMembers[draw(std::size(kMembers))], s32(draw(30000)));
        if (what == 5 && draw(4) == 0) Set(kActions[draw(std::size(kActions))]);
        if (what == 6) Drag(draw(6), float(draw(30)), float(draw(30)));
        if (what == 7) Editor->OnInputEvent({ ::Input(kInputs[draw(std::size(kInputs))]), 1 });
        if (what >= 8) Editor->RunCommand(draw(Editor->kCommandCount));
        // A drawn command or input may ask the editor to end. The status is set back so that the
        // remaining steps still act on a running editor.
        if (Editor->GetStatus() != EEditorStatus::Running) Editor->SetStatus(EEditorStatus::Running);
        // A frame comes only once in ten steps, so that edits and waiting commands pile up between
        // frames.
        if (step % 10 == 0) SGameProgram::Frame();
        ASSERT_TRUE(isInOrder()) << did;
        // The selection must fit the clip after each step: a track index of 0 or more goes with an
        // existing track, and a key index lies below the number of keys of the selected block.
        const auto [clip, track, block, key] = Selected();
        ASSERT_EQ(track >= 0, bool(Editor->GetSelectedTrack())) << did;
        if (key >= 0) {
            ASSERT_LT(u32(key), Editor->GetSelectedBlock()->GetKeyCount()) << did;
        }
    }
}
