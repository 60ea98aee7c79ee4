/*
 * Runs the port without hardware: CInputPortNull supplies the common logic, and CTestDevice plays
 * the part of a keyboard or a pad. Events are put straight into EventStore, or Held is set and a
 * resync reads it. The fixture makes a new port for each test, so no device, map or frame count is
 * left over. The tests of replays share kReplay as the expected output, as the input of a playback
 * and as the file to damage.
 */
#include "input/port.h"

#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/replay.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// A device for which the test sets which key is held.
class CTestDevice : public CInputDevice {
public:
    CTestDevice(CInputPort& port, EInputDeviceKind kind, const char* name) : CInputDevice(port), m_Kind(kind)
    {
        InstanceId = CMwId(name);
    }
    EInputDeviceKind GetKind() const override { return m_Kind; }
    u32 GetObjectCount() const override { return kKeyCount; }
    SInputObjectInfo GetObjectInfo(u32 index) const override { return { EInputObjectKind::Button, index }; }
    // Only the buttons 0 and 1 are found, so the default menu bindings of a pad come down to two.
    u32 FindObject(EInputObjectKind kind, u32 instance) const override
    {
        return kind == EInputObjectKind::Button && instance < 2 ? instance : kNone;
    }
    void ReadHardwareCurState() override {}
    // Gives 1 for the key in Held and 0 for the others. Setting Held sends no event.
    u32 GetObjectState(u32 index) const override { return Held == index; }
    bool Acquire() override { return InputNotAvailable = false, true; }
    void Release() override { InputNotAvailable = true; }
    bool PollHardware(u32, bool) override { return true; }

    u32 Held = kNone;

private:
    const EInputDeviceKind m_Kind;
};

struct InputPort : testing::Test {
    // ConnectedDevices holds the reference; the returned pointer owns nothing. The order of the
    // calls gives the device numbers, from 0. Existing maps learn of the device only through
    // SyncDeviceActionMaps().
    CTestDevice* Add(EInputDeviceKind kind, const char* name)
    {
        CTestDevice* const device = new CTestDevice(*Port, kind, name);
        Port->ConnectedDevices.emplace_back(device);
        return device;
    }
    const CMwNodRef<CInputPort> Port = new CInputPortNull;
    SInputEvent Event;
};

CFastString NamesOf(const SInputActionMap& map)
{
    CFastString names;
    for (const std::vector<SInputBinding>& ofDevice : map.Bindings)
        for (const SInputBinding& binding : ofDevice) names += binding.Input->Name;
    return names;
}

} // namespace

TEST_F(InputPort, MembersHaveTheirDefaultValues)
{
    // 256 events of 6 ms each make 1536 ms, and 1000 / 6 is cut to 166 per second.
    EXPECT_EQ(Member<u32>(*Port, "MinHistoryLength"), 1536u);
    EXPECT_EQ(Member<u32>(*Port, "MaxSampleRate"), 166u);
    EXPECT_EQ(Member<CFastString>(*Port, "CurrentActionMap"), "None");
    EXPECT_EQ(std::size(g_Inputs), 115u);
    EXPECT_EQ(Input("_MouseZ")->Kind, EInputValueKind::RelativeAxis);
}

TEST_F(InputPort, TheSecondPressOfADoubleClickHoldsTheButton)
{
    // The second press arrives as _MouseDoubleClick, without another _MouseButLeft, yet the state
    // of the left button must run 1, 0, 1, 0.
    const SInputValue events[] = { { Input("_MouseButLeft"), true },
                                   { Input("_MouseButLeft"), false },
                                   { Input("_MouseDoubleClick"), true },
                                   { Input("_MouseButLeft"), false } };
    u32 time = 0;
    for (const SInputValue& event : events) {
        Port->EventStore.AddEvent(event, ++time);
        EXPECT_EQ(Port->GetInputState(Input("_MouseButLeft")).Value, event.Value) << time;
    }
}

// Replays number the inputs in the order of the bindings, so this order must stay as it is.
TEST_F(InputPort, ActionMapKeepsTheBindingOrderOfReplays)
{
    SInputActionMap map("", 2);
    const SInputDesc inputs[] = { { .Name = "a" }, { .Name = "b" }, { .Name = "c" }, { .Name = "button " } };
    for (u32 key = 0; key < 3; ++key) map.Add(&inputs[key], 1, key);
    // Comes first although it is added last, because it belongs to device 0. SetupReplay would
    // number the button 0, then b, c and a 1 to 3; in another order, the numbers in saved replays
    // would mean other inputs.
    map.Add(&inputs[3], 0, 0);
    EXPECT_EQ(NamesOf(map), "button bca");
}

TEST_F(InputPort, KeysHaveTheirDefaultMeanings)
{
    Add(EInputDeviceKind::Keyboard, "Keyboard");
    const SInputActionMap& text = *Port->CreateActionMap(CInputPort::EActionMapKind::Text, "Text");
    // Several keys can share an input, as RMENU does with _LMenu; nullptr marks a key that the
    // text map leaves unbound.
    const std::map<u32, const SInputDesc*> cases = {
        { SInputKey("0"), Input("_0") },         { SInputKey("9"), Input("_9") },
        { SInputKey("A"), Input("_A") },         { SInputKey("F15"), Input("_F15") },
        { SInputKey("K"), Input("_K") },         { SInputKey("MINUS"), Input("_Minus") },
        { SInputKey("RMENU"), Input("_LMenu") }, { SInputKey("NUMPADENTER"), Input("_Return") },
        { SInputKey("U"), Input("_U") },         { SInputKey("XXXMouseMid"), Input("_MouseMid") },
        { SInputKey("APPS"), nullptr },
    };
    for (const auto& [key, input] : cases) EXPECT_EQ(text.FindInput(0, key), input) << kKeyNames[key];

    Port->Init(nullptr);
    EXPECT_EQ(Port->MenuInputsMap->FindInput(0, SInputKey("UP")), Input("_Up"));
    Add(EInputDeviceKind::Pad, "Pad");
    // The pad is new to the maps, so the first call reports a change, and the second finds nothing
    // left to do.
    EXPECT_TRUE(Port->SyncDeviceActionMaps());
    EXPECT_FALSE(Port->SyncDeviceActionMaps());
    EXPECT_EQ(Port->MenuInputsMap->Bindings[1].size(), 2u) << "only the buttons that it has";
    // The older text map must get a list for the pad too. The reference to it stays valid because
    // the port keeps its maps in unique_ptrs.
    EXPECT_EQ(text.Bindings.size(), 2u);
}

TEST_F(InputPort, KnowsHeldKeysAfterChangingTheActionMap)
{
    CTestDevice& keyboard = *Add(EInputDeviceKind::Keyboard, "Keyboard");
    SInputActionMap* const map = Port->CreateActionMap(CInputPort::EActionMapKind::Text, "Text");
    // The key is down before the map is set, and no event tells of it, so the store can learn it
    // only from the resync.
    keyboard.Held = SInputKey("LSHIFT");
    Port->SetActionMap(map, EInputsMode::NotTimed);
    keyboard.Acquire();
    Port->ResyncInputStates(false);
    EXPECT_EQ(Port->GetInputState(Input("_LShift")).Value, 1u);
    Port->DestroyActionMap(map);
    EXPECT_FALSE(Port->CurrentActionMap);
}

constexpr const char* kReplay = R"(
    00 D0 00 13  01 00 00 00  00 00 00 00
    01 00 00 00  03 00 00 00  00 00 00 40  06 00 00 00  4D 65 6E 75 55 70  // "MenuUp"
    02 00 00 00  00 00 00 00                                               // two events; the store has no limit
    01 00 00 00  00  01 00 00 00                                           // frame 1: pressed
    03 00 00 00  00  00 00 00 00                                           // frame 3: MenuUp is released
    01 DE CA FA)";

TEST_F(InputPort, RecordsAndPlaysBackInputs)
{
    // The map has no bindings; _Up is recorded because kRoles names it MenuUp.
    SInputActionMap* const map = Port->CreateActionMap(CInputPort::EActionMapKind::Empty, "Game");
    Port->SetActionMap(map, EInputsMode::NotTimed);
    EXPECT_FALSE(Port->InputsReplay_Playback()) << "there is nothing to play";
    Port->InputsReplay_Record();
    // The release in frame 12 is saved as frame 3: frame 1 moves the replay on to 2, the empty
    // frame 2 moves it to 3, and the frames 3 to 11 add nothing, because each follows an empty
    // one.
    for (u32 frame = 1; frame <= 13; ++frame) {
        if (frame == 1 || frame == 12) Port->EventStore.AddEvent({ Input("_Up"), frame == 1 }, frame);
        Port->NextFrameEvents();
    }
    EXPECT_EQ(ToHex(Save(*Port->InputsReplay_Replay)), ToHex(Hex(kReplay)));
    // Takes the inputs from the slots but must leave their names, which are what the file stores.
    Port->InputsReplay_Stop();
    EXPECT_EQ(ToHex(Save(*Port->InputsReplay_Replay)), ToHex(Hex(kReplay)));

    const CMwNodRef<CInputReplay> loaded = new CInputReplay;
    ASSERT_TRUE(Load(*loaded, kReplay));
    Port->InputsReplay_Replay = loaded;
    Port->InputsReplay_Playback();
    CFastString seen;
    // Writes a bar, the events with their values, then the state of _Up. Frame 1 gives "|_Up11",
    // and frame 2 only "|1", because the key stays held without an event.
    for (u32 frame = 1; frame <= 4; ++frame) {
        seen += '|';
        for (SInputEventIterator events = Port->NextFrameEvents(); events.Next(&Event);)
            seen += Event.Input->Name + char('0' + Event.Value);
        seen += char('0' + Port->GetInputState(Input("_Up")).Value);
    }
    EXPECT_EQ(seen, "|_Up11|1|_Up00|0");
}

TEST_F(InputPort, ReplayDropsInputsOfTheFormerActionMap)
{
    Add(EInputDeviceKind::Keyboard, "Keyboard");
    const SInputDesc jump = { .Name = "Jump" };
    SInputActionMap* const game = Port->CreateActionMap(CInputPort::EActionMapKind::Empty, "Game");
    game->Add(&jump, 0, 5);
    const auto hasJump = [&] {
        const std::vector<const SInputDesc*> inputs = Port->InputsReplay_Replay->EventStore.GetInputs();
        return std::ranges::find(inputs, &jump) != inputs.end();
    };
    Port->StartInputsRecord(game);
    EXPECT_TRUE(hasJump());
    // Plays the replay recorded above. Without a map, only the inputs in kRoles are bound again.
    Port->StartInputsPlayback(nullptr);
    EXPECT_FALSE(hasJump());
}

TEST(InputReplay, RefusesFilesWithInvalidEvents)
{
    std::vector<u8> file = Hex(kReplay);
    const u32 place = 42; // where the first event stands in the file: its time, then the number of its name
    // One damage at a time: the first event gets the time 4, later than the 3 of the second; its
    // name gets the number 1, though the only name is 0; the count of events becomes 200, though
    // two follow.
    for (const auto& [offset, value] : { std::pair(place, 4), { place + 4, 1 }, { place - 8, 200 } }) {
        std::vector<u8> damaged = file;
        damaged[offset] = u8(value);
        EXPECT_FALSE(Load(*CMwNodRef<CInputReplay>(new CInputReplay), damaged)) << offset;
    }
}

TEST_F(InputPort, KeyAssignmentsLoadBeforeTheirActions)
{
    CInputDevice& keyboard = *Add(EInputDeviceKind::Keyboard, "Keyboard");
    const SInputDesc jump = { .Name = "Jump", .ObjectIndex = 1 }, fire = { .Name = "Fire", .ObjectIndex = 2 };
    const CMwNodRef<CInputBindingsConfig> config = new CInputBindingsConfig, loaded = new CInputBindingsConfig;
    EXPECT_EQ(ToHex(Save(*config)), ToHex(Hex(R"(01 60 00 13 00 00 00 00
        02 60 00 13 50 49 4B 53 08 00 00 00 00 00 00 00 00 00 00 00
        03 60 00 13 01 00 00 00 00 00 00 00  01 DE CA FA)")));

    config->AddAction(&jump);
    config->AddAction(&fire);
    config->Bind(&jump, keyboard, 0, 5);
    config->Bind(&fire, keyboard, 0, 6);
    config->Bind(&fire, keyboard, 7, 5); // takes the key 5 away from `jump`
    // Now `fire` has the keys 6 and 5, and `jump` only 8.
    config->Bind(&jump, keyboard, 0, 8);
    const std::vector<u8> file = Save(*config);
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file)) << "before the actions are known";

    loaded->ResetActions();
    loaded->AddAction(&fire); // the game no longer has the action `jump`
    // Links the loaded assignments with the actions added so far, so it must come after
    // AddAction().
    loaded->ResolveLoadedActions();
    u32 param = 0;
    EXPECT_EQ(loaded->FindActionForObject(keyboard.InstanceId, 5, &param), &fire);
    EXPECT_EQ(param, 7u);
    EXPECT_EQ(loaded->GetBindings(&fire, CMwId(), 0).size(), 2u);
    EXPECT_EQ(loaded->FindActionForObject(keyboard.InstanceId, 8, &param), nullptr);
    loaded->RemoveDevice(keyboard.InstanceId);
    EXPECT_FALSE(loaded->HasDevice(keyboard.InstanceId));
}
