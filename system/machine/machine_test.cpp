/*
 * Checks the machine classes without real devices: the tests put made-up values into a source
 * structure, a table of functions or the shared GraphicsAdapter record, run one update or call,
 * and compare the members. Several steps build on the state that the previous update left, so
 * their order is part of the test. GraphicsAdapter outlives each test, which is why its fields are
 * cleared where old values could mislead.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "platform/audio_devices.h"
#include "system/config/config_display.h"
#include "system/machine/graphics_adapter.h"
#include "system/machine/memory_monitor.h"
#include "system/machine/nod_system.h"
#include "system/machine/system_info.h"
#include "system/nod_handles.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

static std::string TextOf(CMwNod& nod, const char* member)
{
    CFastStringInt text;
    nod.GetMemberText(member, &text);
    return ToUtf8(text);
}

TEST(GraphicsAdapter, MissingAdapterSetsAnErrorButPrintsNothing)
{
    // An error left by an earlier test would otherwise let the check below pass without any
    // detection.
    GraphicsAdapter.Error.clear();
    // Capturing starts before the installation is built, so that output during its start counts
    // too.
    testing::internal::CaptureStdout();
    const CInstallation files;
    CSystemConfigDisplay display;
    display.Width = display.Height = 1;
    display.ResetNormal();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_EQ(GraphicsAdapter.Error, u"Could not find DirectX9");
    EXPECT_EQ(std::pair(display.Width, display.Height), std::pair(640u, 480u));
}

TEST(SystemReport, SeparatesThousandsWithSpaces)
{
    GraphicsAdapter = {};
    GraphicsAdapter.DesktopWidth = 1920;
    GraphicsAdapter.DesktopHeight = 1080;
    GraphicsAdapter.DesktopBytesPerPixel = 4;
    const CLogCapture log;
    LogSystemReport();
    GraphicsAdapter = {};
    EXPECT_TRUE(log.Text.starts_with("[Sys] Os = ")) << log.Text;
    // The 4 bytes per pixel set above appear as 4 * 8 = 32 bits.
    EXPECT_NE(log.Text.find(" Mb\n[Sys] Windows GDI resolution = 1 920x1 080x32b\n[Sys] ---- "), log.Text.npos)
        << log.Text;
}

TEST(AudioDevices, ListTheDefaultDeviceFirstAndOnlyOnce)
{
    // This stands in for the audio library. In its lists each name ends with a zero byte, and an
    // empty name ends the list, for which the literal's own final zero serves.
    const SAudioLibrary library = {
        [](void*, const char* name) -> char { return name == std::string_view("ALC_ENUMERATION_EXT"); },
        [](void*, int what) -> const char* {
            return what == 0x1004 ? "B" : what == 0x1005 ? "A\0B\0" : what == 0x310 ? "Microphone\0A\0" : nullptr;
        },
        [](void*) { return 0; },
    };
    // B is the default, so it moves before A and is not repeated. A also occurs in the second
    // list, but is listed once. Without the first list, the second keeps its own order.
    EXPECT_EQ(ListAudioDevices(true, true, &library), (std::vector<std::string>{ "B", "A", "Microphone" }));
    EXPECT_EQ(ListAudioDevices(false, true, &library), (std::vector<std::string>{ "Microphone", "A" }));
    EXPECT_TRUE(ListAudioDevices(true, true, nullptr).empty());
}

TEST(SystemWindow, UpdateReportsEachSizeChangeOnce)
{
    CSystemWindow window;
    // A height of 0 allows no quotient of width and height, so a fixed ratio is expected instead.
    CSystemWindow::SSource source = { .Width = 800, .Height = 0, .HasSizeChanged = true };
    window.Source = &source;
    window.Update();
    EXPECT_TRUE(window.HasSizeChanged);
    EXPECT_EQ(window.Ratio, 0.12345679f);
    // The new height comes without a raised flag, so the window keeps its old SizeY of 0. Once the
    // position flag is raised, it takes in the size too, and the ratio becomes 800 / 400 = 2.
    source.Height = 400;
    window.Update();
    EXPECT_FALSE(window.HasSizeChanged || window.SizeY);
    source.HasPosChanged = true;
    window.Update();
    EXPECT_EQ(window.Ratio, 2);
}

TEST(SystemMouse, UpdateComputesMovementAndButtonChanges)
{
    CSystemMouse mouse;
    CSystemMouse::SSource source = {
        .CoordX = 0.5f, .Buttons = CSystemMouse::kRight, .Wheel = 2, .Clicks = CSystemMouse::kLeft
    };
    mouse.Source = &source;
    mouse.Update();
    EXPECT_EQ(std::pair(mouse.DeltaX, mouse.DeltaWheel), std::pair(0.5f, 2.f));
    EXPECT_TRUE(mouse.IsDownRight && mouse.IsClickedLeft && !mouse.IsReleasedRight);
    // Only the buttons change here. The position stays at 0.5, so the movement is 0, while the
    // wheel's total keeps the 2 from the first update.
    source.Buttons = 0;
    mouse.Update();
    EXPECT_EQ(std::tuple(mouse.DeltaX, mouse.DeltaWheel, mouse.TotalWheel), std::tuple(0.f, 0.f, 2.f));
    EXPECT_TRUE(!mouse.IsDownRight && !mouse.IsClickedLeft && mouse.IsReleasedRight);
}

TEST(SystemKeyboard, AStrokeLastsOneFrame)
{
    EXPECT_EQ(CSystemKeyboard::ClassInfo.FindMember("IsOnNumlock")->Id(), 0x0B0020BAu);
    CSystemKeyboard keyboard;
    CSystemKeyboard::SSource source;
    keyboard.Source = &source;
    source.IsDown[CSystemKeyboard::kKey7] = true;
    // The key stays down through both updates, but counts as a stroke only in the first.
    for (const char* expected : { "True True", "True False" }) {
        keyboard.Update();
        EXPECT_EQ(TextOf(keyboard, "IsDown7") + ' ' + TextOf(keyboard, "IsStroke7"), expected);
    }
}

TEST(MemoryMonitor, PublishesItsFiguresOncePerPeriod)
{
    const auto core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    {
        CSystemMemoryMonitor monitor;
        monitor.Start();
        // With a period of 0, a frame publishes nothing by itself, only after WantCheckpoint is
        // set.
        monitor.CheckpointPeriod = 0;
        core->Frame();
        EXPECT_EQ(monitor.TotalBytesAllocatedStr, "");
        monitor.WantCheckpoint = true;
        core->Frame();
        // The text is emptied while it is checked, so that a later publication would show. The
        // next frame comes long before the period of 1000 is over.
        EXPECT_NE(std::exchange(monitor.TotalBytesAllocatedStr, ""), "");
        monitor.CheckpointPeriod = 1000;
        core->Frame();
        EXPECT_EQ(monitor.TotalBytesAllocatedStr, "");
    }
    // The monitor is gone by now, and a further frame must run without it.
    core->Frame();
}

TEST(MemoryMonitor, FindsOnlyLivingObjects)
{
    CSystemMemoryMonitor monitor;
    // Both texts are the same number, since 0x00401000 is 4198400 in decimal, and it reads back as
    // hexadecimal either way.
    for (const char16_t* text : { u"0x00401000", u"4198400" }) {
        monitor.SetMemberText("Address", text);
        EXPECT_EQ(TextOf(monitor, "Address"), "0x00401000");
    }
    const auto found = [&] {
        SMwParamValue value;
        monitor.GetClassInfo().FindMember("NodFromAddress")->Get.Run(monitor, value);
        return value.Ptr;
    };
    EXPECT_EQ(found(), nullptr);
    {
        CMwNod nod;
        // The monitor gets the object's handle as a decimal number. When the object's scope ends,
        // the same number must find nothing.
        monitor.SetMemberText("Address", Widen(std::to_string(GetNodHandle(nod))));
        EXPECT_EQ(found(), &nod);
    }
    EXPECT_EQ(found(), nullptr);
}

TEST(MemoryMonitor, SwitchesItsTestAllocationsOnAndOff)
{
    CSystemMemoryMonitor monitor;
    monitor.FragmentedBufferSizeMb = 0;
    // Switching on twice must leave the test on, so the value is set and not toggled.
    for (const std::string value : { "True", "True", "False" }) {
        monitor.SetMemberText("FragmentedTest", Widen(value));
        EXPECT_EQ(TextOf(monitor, "FragmentedTest"), value);
    }
    // LockBigMem does toggle: the first call takes the block, and the second gives it back.
    for (const bool isHeld : { true, false }) {
        monitor.LockBigMem();
        EXPECT_EQ(monitor.HasBigBlock(), isHeld);
    }
}
