/*
 * Checks that the common play actions enter a config once, keep their numbers, give way to actions
 * of a parent config, and get the expected default keys on each kind of device. The key test needs
 * no hardware: a small fake device reports which objects it has, and the test counts the bindings
 * that result.
 */
#include "game/play_actions.h"

#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"

#include <gtest/gtest.h>

static u32 CountActions(const CInputBindingsConfig& config)
{
    // Relies on GetAction returning null for the first index past the end.
    u32 count = 0;
    while (config.GetAction(count)) ++count;
    return count;
}

TEST(PlayActions, AreRegisteredOnce)
{
    const CMwNodRef<CInputBindingsConfig> config = new CInputBindingsConfig;
    AddCommonPlayButtons(*config);
    // The second call must change nothing, so the count stays at 20 and not 40.
    AddCommonPlayButtons(*config);
    EXPECT_EQ(CountActions(*config), 20u);
    AddCommonPlayAxes(*config);
    EXPECT_EQ(CountActions(*config), 22u);
    // "Chat" has index 7 in the list of names, and the config keeps that order.
    EXPECT_EQ(config->GetAction(7), GetCommonPlayAction("Chat"));
    EXPECT_EQ(GetCommonPlayAction("Camera free")->ObjectIndex, 20);
    EXPECT_EQ(GetCommonPlayAction("_CameraYAxis")->ObjectIndex, 0x102);
    EXPECT_EQ(GetCommonPlayAction("_CameraYAxis")->Kind, EInputValueKind::RelativeAxis);
}

TEST(PlayActions, AreNotAddedIfTheParentConfigHasThem)
{
    // Number 7 is also that of "Save Screenshot", which has index 6. The names differ on purpose,
    // so the action can't be recognized as present by its name.
    const SInputDesc other = { .Name = "Snapshot", .DeviceIndex = 0, .ObjectIndex = 7 };
    const CMwNodRef<CInputBindingsConfig> config = new CInputBindingsConfig;
    config->Parent = new CInputBindingsConfig;
    config->Parent->AddAction(&other);
    AddCommonPlayButtons(*config);
    EXPECT_EQ(CountActions(*config), 19u);
    // With "Save Screenshot" left out, "Chat" moves up from index 7 to 6.
    EXPECT_EQ(config->GetAction(6), GetCommonPlayAction("Chat"));
}

namespace {

// A device that has an object of every kind asked for, except that its buttons are limited.
class CPlayDevice : public CInputDevice {
public:
    CPlayDevice(CInputPort& port, EInputDeviceKind kind) : CInputDevice(port), m_Kind(kind)
    {
        InstanceId = CMwId("Device");
    }
    EInputDeviceKind GetKind() const override { return m_Kind; }
    u32 GetObjectCount() const override { return kKeyCount; }
    SInputObjectInfo GetObjectInfo(u32) const override { return { EInputObjectKind::Button }; }
    u32 FindObject(EInputObjectKind kind, u32 instance) const override
    {
        // Pads and mice have buttons 0 and 1 here, and a keyboard has none. So the pad's default
        // for "Menu", button 6, is not found, which tests that a missing object is skipped.
        const u32 buttonCount = m_Kind == EInputDeviceKind::Keyboard ? 0 : 2;
        return kind == EInputObjectKind::Button && instance >= buttonCount ? kNone : u32(kind) * 1000 + instance;
    }
    void ReadHardwareCurState() override {}
    u32 GetObjectState(u32) const override { return 0; }
    bool Acquire() override { return true; }
    void Release() override {}
    bool PollHardware(u32, bool) override { return true; }

private:
    const EInputDeviceKind m_Kind;
};

} // namespace

TEST(PlayActions, DevicesHaveDefaultKeys)
{
    const CMwNodRef<CInputPort> port = new CInputPortNull;
    // The keyboard gets one binding for each of the 24 rows of the key table. The pad gets button
    // 1 alone, and the mouse its two axes.
    for (const auto& [kind, count] : { std::pair{ EInputDeviceKind::Keyboard, 24u },
                                       { EInputDeviceKind::Pad, 1u },
                                       { EInputDeviceKind::Mouse, 2u } }) {
        const CMwNodRef<CInputBindingsConfig> config = new CInputBindingsConfig;
        AddCommonPlayButtons(*config);
        AddCommonPlayAxes(*config);
        const CMwNodRef<CInputDevice> device = new CPlayDevice(*port, kind);
        BindCommonPlayButtons(*config, *device);
        BindCommonPlayAxes(*config, *device);
        size_t bindings = 0;
        // The loop ends at the null that follows the last action.
        for (u32 i = 0; const SInputDesc* action = config->GetAction(i); ++i)
            bindings += config->GetBindings(action, device->InstanceId, 0).size();
        EXPECT_EQ(bindings, count);
        if (kind == EInputDeviceKind::Keyboard)
            EXPECT_EQ(config->GetBindings(GetCommonPlayAction("Camera 1"), device->InstanceId, 0).size(), 2u);
    }
}
