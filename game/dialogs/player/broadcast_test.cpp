/*
 * Runs `CGameBroadcast` with a kit that writes down each call, and compares the calls, states and
 * error texts with those expected. One `Poll` stands for one frame and answers at most one long
 * request, so login, server list and preparation take three frames. A kit has to exist before
 * `Init`, because its constructor installs it.
 */
#include "game/dialogs/player/broadcast.h"

#include "core/text/format.h"
#include "tests/installation.h"
#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

namespace {

// A broadcast service that notes what it is asked for. It answers long requests in the next frame.
struct SRecordedKit : CBroadcastKit {
    SRecordedKit() { s_Installed = this; }
    // Without this, a later test would find a kit that no longer exists, and
    // `SaysThatThereIsNoKit` depends on there being none.
    ~SRecordedKit() { s_Installed = nullptr; }

    s32 Init(const CFastString&, const CFastStringInt&) override { return Note("Init"), 0; }
    void Shutdown() override { Note("Shutdown"), Pending = nullptr; }
    void PollTasks() override
    {
        // The request is taken out before it is answered, because the answer may start the next
        // request, which is then stored in `Pending`. The error is used up as well, so it affects
        // one answer only.
        if (const auto done = std::exchange(Pending, {})) done(std::exchange(Error, 0));
    }
    void RequestAuthToken(const CFastString& login, const CFastString&, const CFastString&, CFastString* token,
                          FDone done) override
    {
        Note("Login:" + login);
        *token = "token";
        Pending = done;
    }
    void GetIngestServers(const CFastString&, FServers* servers, FDone done) override
    {
        Note("Servers");
        *servers = Servers;
        Pending = done;
    }
    void PrepareStream(const CFastString&, const SServer& server, FDone done) override
    {
        Note("Prepare:" + server.Name);
        Pending = done;
    }
    // The result shows which frame rate the service has passed on.
    void GetDefaultParams(SVideo& video) override { video.MaxKbps = 10 * video.FramesPerSecond; }
    s32 Start(const SVideo& video, bool) override
    {
        Note(Format("Start:%ux%u/%u", video.Width, video.Height, video.CpuUsageLevel));
        return StartResult;
    }
    void SubmitVideoFrame(std::span<const u8>) override { Note("Frame"); }
    void SetVolume(u32, float) override { Note("Volume"); }
    void PauseVideo() override { Note("Pause"); }
    s32 Stop() override { return Note("Stop"), 0; }
    void SetGameInfo(const CFastString&, const CFastString& text) override { Note("Info:" + text); }

    void Note(const std::string& call) { Calls += (Calls.empty() ? "" : " ") + call; }
    // Emptying the list means that each check sees only the calls since the one before.
    std::string Take() { return std::exchange(Calls, {}); }

    std::string Calls;
    FDone Pending;
    s32 Error = 0, StartResult = 0;
    // The second server is the default one, so the tests can tell it from a plain choice of the
    // first.
    FServers Servers = { { "a", "" }, { "b", "", true } };
};

struct Broadcast : testing::Test {
    Broadcast() { Files.Disk.Write("app/GameData/curl-ca-bundle.crt", "x"); }

    void Frames(u32 count)
    {
        while (count--) Service.Poll();
    }
    // The width of 1000 is no multiple of 16, and 5 is above the highest usage level. The tests
    // expect 1008x720 and level 2 to reach the kit.
    void Start(const char* login) { Service.Start({ login, "secret" }, { 1000, 720, 500, 30, 5 }, { true, 1, 1 }); }

    CInstallation Files;
    CRecordingViewport Viewport;
    CGameBroadcast Service{ &Viewport };
};

} // namespace

using enum CGameBroadcast::EState;

TEST_F(Broadcast, SaysThatThereIsNoKit)
{
    EXPECT_FALSE(Service.Init());
    EXPECT_EQ(Service.ErrorText, u"Twitch loading failed");
    Start("bob");
    EXPECT_EQ(Service.GetState(), None);
}

TEST_F(Broadcast, LogsInStreamsFramesAndStops)
{
    SRecordedKit kit;
    ASSERT_TRUE(Service.Init());
    // There is no token yet. The calls expected below show that the text is kept and sent after
    // the login has been answered.
    Service.SetGameInfo(u"Velkan");
    Start("bob");
    Frames(3);
    EXPECT_EQ(kit.Take(), "Init Login:bob Servers Info:Velkan Prepare:b Volume Volume Start:1008x720/2");
    ASSERT_TRUE(Viewport.FrameCapture.OnFrame);
    EXPECT_EQ(Viewport.FrameCapture.Size, (SHmsNat2{ 1008, 720 }));
    Viewport.FrameCapture.OnFrame({});
    // Two frames without drawing are to cause a single `Pause`. The flag is static, so it has to
    // be reset for the tests that follow.
    CHmsViewport::s_IsDrawingDisabled = true;
    Frames(2);
    CHmsViewport::s_IsDrawingDisabled = false;
    Service.Stop();
    EXPECT_FALSE(Viewport.FrameCapture.OnFrame);
    EXPECT_EQ(kit.Take(), "Frame Pause Stop");

    kit.StartResult = -998; // a warning: the broadcast goes on without the microphone
    Start("bob");
    // The account is the same as before, so the stream starts at once, without a login or a frame
    // in between. Another account, as below, has to log in first.
    EXPECT_EQ(kit.Take(), "Volume Volume Start:1008x720/2");
    EXPECT_EQ(Service.ErrorText, u"Cannot use microphone");
    Service.Stop();
    Start("ann");
    EXPECT_EQ(kit.Take(), "Stop Login:ann");
    // The kit answers with ten times the frame rate, so 100 means that the rate of 5 was raised to
    // 10.
    EXPECT_EQ(Service.GetDefaultParams(854, 480, 5).MaxKbps, 100u);
    // `kit` is destroyed before the `Service` of the fixture, so the service has to let go of it
    // here.
    Service.Shutdown();
    EXPECT_EQ(kit.Take(), "Shutdown");
}

// Whatever has failed, the player may try again.
TEST_F(Broadcast, CanBeStartedAgainAfterEachFailure)
{
    SRecordedKit kit;
    ASSERT_TRUE(Service.Init());
    const struct {
        // The number of requests that succeed before one fails: 0 fails the login, 1 the server
        // list and 2 the preparation.
        u32 Step;
        std::u16string_view Text;
    } failures[] = { { 0, u"Wrong login or password" }, { 1, u"No Twitch server found" }, { 2, u"" } };
    for (const auto& [step, text] : failures) {
        kit.Take();
        Start("bob");
        // The login is expected in each round, so a token from a failed attempt is not used again.
        EXPECT_EQ(kit.Take(), "Login:bob") << step;
        Frames(step);
        kit.Error = 1;
        Frames(1);
        EXPECT_EQ(Service.GetState(), Idle) << step;
        EXPECT_EQ(Service.ErrorText, text);
    }
    Service.Shutdown();
}

// The player may quit the game in any state of the service.
TEST_F(Broadcast, ShutsDownTheKitWhenDestroyed)
{
    SRecordedKit kit;
    // The counts from 0 to 4 end the service while it waits for each of the three answers, and
    // also while it streams.
    for (u32 frames = 0; frames < 5; ++frames) {
        {
            CGameBroadcast service(&Viewport);
            ASSERT_TRUE(service.Init());
            service.Start({ "bob", "secret" }, { 1000, 720, 500, 30, 5 }, { true, 1, 1 });
            for (u32 i = 0; i < frames; ++i) service.Poll();
            EXPECT_EQ(service.GetState() == Streaming, frames >= 3) << frames;
        }
        EXPECT_FALSE(Viewport.FrameCapture.OnFrame) << frames;
        EXPECT_TRUE(kit.Take().ends_with(frames < 3 ? "Shutdown" : "Stop Shutdown")) << frames;
    }
}

// The name of the game is found whatever its case, is put in front if the title lacks it, and is
// not repeated if it is the whole title.
TEST(BroadcastGameInfo, NamesGameAndTitle)
{
    EXPECT_EQ(MakeBroadcastGameInfo(u"VELKAN Night", u"Velkan"), u"Velkan: Night");
    EXPECT_EQ(MakeBroadcastGameInfo(u"velkan", u"Velkan"), u"velkan");
    EXPECT_EQ(MakeBroadcastGameInfo(u"Night", u"Velkan"), u"Velkan: Night");
}
