/*
 * Tests command buffers, clocks, containers, fibers and routines by what they write to a text. The
 * fixture creates the global core; commands and bound methods append signs to Log, and Frame
 * clears Log, runs one frame and returns what was written, so an expected string gives both which
 * calls ran and their order. For routines, objects that write a sign in their destructor show when
 * locals are released. Some routine tests call Resume or Run by hand and need no frames.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/cmd_container.h"
#include "core/commands/cmd_fiber.h"
#include "tests/allocations.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// Writes its sign first, then stops and then starts the commands it points to, so a test can
// change a buffer in the middle of a pass.
struct CNoting : CMwCmd {
    explicit CNoting(std::string& log, char sign) : Log(log), Sign(sign) {}
    void Run() override
    {
        Log += Sign;
        if (Stops) Stops->Stop();
        if (Starts) Starts->Start();
    }
    std::string& Log;
    const char Sign;
    CMwCmd *Stops = nullptr, *Starts = nullptr;
};

// Runs frames one by one, and notes in Log what they do.
class Commands : public testing::Test {
protected:
    Commands() { Core->IsEnabled = true; }

    CMwNodRef<CNoting> Add(char sign, u32 buffer = 0)
    {
        CMwNodRef<CNoting> cmd(new CNoting(Log, sign));
        cmd->SelectBuffer(buffer);
        return cmd;
    }
    std::string Frame()
    {
        Log.clear();
        Core->Frame();
        return Log;
    }
    void Note() { Log += '!'; }
    void End() { Core = nullptr; }
    void NoteTime() { Log += std::to_string(Core->SimulationTimeMs) + ' '; }
    void NoteSecondPart() { Log += "second part at " + std::to_string(Core->SimulationTimeMs) + ' '; }

    std::string Log;
    CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
};

} // namespace

TEST_F(Commands, StartAndStopDuringAPass)
{
    const auto first = Add('a'), second = Add('b'), third = Add('c'), added = Add('d');
    for (const auto& cmd : { first, second, third }) cmd->Start();
    EXPECT_EQ(Frame(), "abc");
    first->Stops = first.Get(); // the command stops itself
    first->Starts = added.Get();
    // `d` is started while the pass is under way and still runs in it. `a` has already written its
    // sign when it stops itself, so it is missing only from the next frame on.
    EXPECT_EQ(Frame(), "abcd");
    EXPECT_EQ(Frame(), "bcd");
    second->Stops = third.Get(); // stops a command that this pass has not reached yet
    EXPECT_EQ(Frame(), "bd");
    second->Stops = nullptr;
    third->Start();
    third->Stop();
    third->Start();
    // Start, Stop and Start again must leave one entry for `c`, placed behind `d`, because it was
    // started last.
    EXPECT_EQ(Frame(), "bdc");
    EXPECT_EQ(Core->GetBuffer(0).GetCmdCount(), 3u);
}

TEST_F(Commands, SimulationCatchesUpInSteps)
{
    Core->GetBuffer(128).AddFastCall(MwBind<&Commands_SimulationCatchesUpInSteps_Test::NoteTime>(*this));
    Core->GetBuffer(133).AddFastCall(MwBind<&Commands_SimulationCatchesUpInSteps_Test::Note>(*this));
    Core->StartSimulation(true);
    Core->IsSimulationEnabled = true;
    Core->SetFixedStep(true, 44); // the game's time then is 45 ms, because it began at 1 ms
    EXPECT_EQ(Frame(), "10 20 30 40 ");
    EXPECT_EQ(Core->GetGameTime(), 45u);
    Core->SetFixedStep(true, 60);
    // 45 + 60 = 105 ms: the steps from 50 to 100 are due, and the call in buffer 133, which has a
    // period of 100 ms, runs after buffer 128 in the last one.
    EXPECT_EQ(Frame(), "50 60 70 80 90 100 !");

    // SetRates refuses a period of 0 ms. { 10, 2 } spreads the calls of a buffer over two categories: in each period of
    // 10 ms, the second one runs 5 ms after the first.
    EXPECT_FALSE(Core->SetRates({ { { 0, 1 }, { 100, 1 } } }));
    EXPECT_TRUE(Core->SetRates({ { { 10, 2 }, { 100, 1 } } }));
    Core->GetBuffer(128).AddFastCall(MwBind<&Commands_SimulationCatchesUpInSteps_Test::NoteSecondPart>(*this));
    Core->InitSimulationSchedule(200);
    Core->SetFixedStep(true, 15);
    // The schedule goes from 200 to 215 ms. The first category is due at 200 and 210, the second
    // at 205 and 215, and buffer 133 only at 200.
    EXPECT_EQ(Frame(), "200 !second part at 205 210 second part at 215 ");
}

TEST_F(Commands, SimulationDropsStepsWhenTooFarBehind)
{
    Core->RegisterResyncCall(MwBind<&Commands_SimulationDropsStepsWhenTooFarBehind_Test::Note>(*this));
    Core->RegisterResyncCall(
        MwBind<&Commands_SimulationDropsStepsWhenTooFarBehind_Test::Note>(*this)); // registering it twice has no effect
    Core->RegisterResyncCall(MwBind<&Commands_SimulationDropsStepsWhenTooFarBehind_Test::NoteTime>(*this));
    Core->StartSimulation(true);
    EXPECT_EQ(Log, "!0 ");
    Core->IsSimulationEnabled = true;
    Core->SetFixedStep(true, 20000);
    // The clock would go from 1 to 20001 ms, but it is held at 10000, and the resync calls run
    // again with the new time.
    EXPECT_EQ(Frame(), "!10000 ");
    EXPECT_EQ(Core->GetGameTime(), 10000u);
    Core->UnregisterResyncCall(MwBind<&Commands_SimulationDropsStepsWhenTooFarBehind_Test::NoteTime>(*this));
    Log.clear();
    Core->InitSimulationSchedule(5);
    EXPECT_EQ(Log, "!");
}

TEST_F(Commands, TheGameClockRunsForWeeks)
{
    constexpr u32 kDay = 24 * 3600 * 1000;
    Core->StartSimulation(true);
    Core->SetFixedStep(true, kDay);
    // 48 days are 4,147,200,000 ms: beyond the 2,147,483,647 of an s32 and just below the
    // 4,294,967,296 where a u32 wraps.
    for (u32 day = 1; day <= 48; ++day) {
        Core->Frame();
        ASSERT_EQ(Core->GetGameTime(), 1 + day * kDay);
    }
}

TEST_F(Commands, PauseOutlastsAChangeOfTheTimeFactor)
{
    Core->StartSimulation(true);
    Core->SetFixedStep(true, 100);
    Core->SetGamePaused(true);
    // The new factor must not start the clock: it stays at 1 ms until the pause ends, and then a
    // frame of 100 ms adds 50.
    Core->SetSimulationTimeFactor(0.5f);
    Core->Frame();
    EXPECT_EQ(Core->GetGameTime(), 1u);
    EXPECT_EQ(Core->GetSimulationRelativeSpeed(), 0);
    Core->SetGamePaused(false);
    Core->Frame();
    EXPECT_EQ(Core->GetGameTime(), 51u);
}

TEST_F(Commands, FixedFrameRateLosesNoTime)
{
    const u32 start = Core->GetComputerTime();
    Core->SetFixedFrameRate(true, 60);
    // A frame lasts 16.67 ms. Cut to 16 ms each, 60 frames would make 960 ms, so the fractions
    // must be carried over to reach 1000.
    for (int i = 0; i < 60; ++i) Core->Frame();
    EXPECT_EQ(Core->GetComputerTime() - start, 1000u);
    Core->SetFixedFrameRate(true, 0);
    Core->Frame();
    EXPECT_EQ(Core->GetComputerTime() - start, 1000u);
}

TEST_F(Commands, HighFrequencyCallsAreLimited)
{
    const auto call = MwBind<&Commands_HighFrequencyCallsAreLimited_Test::Note>(*this);
    Core->AddHighFreqFastCall(call);
    const u64 start = GetPerfTicks();
    for (int i = 0; i < 1000; ++i) MwHighFreqTick(1);
    EXPECT_GE(Log.size(), 1u);
    EXPECT_LE(Log.size(), 1 + TicksToSeconds(GetPerfTicks() - start) * 100) << "at most once in 10 ms";
    Log.clear();
    MwHighFreqTick(0); // with 0, the calls run even if they have only just run
    EXPECT_EQ(Log, "!");
    Core->RemoveHighFreqFastCall(call);
    MwHighFreqTick(0);
    EXPECT_EQ(Log, "!");
}

TEST_F(Commands, HighFrequencyCallsMayEndTheEngine)
{
    // End drops the fixture's reference in the middle of Core->Frame(). The frame must still
    // finish, as the sign from buffer 0 shows, and afterwards no global core is left.
    Core->AddHighFreqFastCall(MwBind<&Commands_HighFrequencyCallsMayEndTheEngine_Test::End>(*this));
    Core->GetBuffer(0).AddFastCall(MwBind<&Commands_HighFrequencyCallsMayEndTheEngine_Test::Note>(*this));
    Core->Frame();
    EXPECT_EQ(Log, "!");
    EXPECT_FALSE(CMwCmdBufferCore::s_Instance);
}

TEST_F(Commands, HighFrequencyCallsRunWithinFrames)
{
    Core->AddHighFreqFastCall(MwBind<&Commands_HighFrequencyCallsRunWithinFrames_Test::Note>(*this));
    EXPECT_NE(Frame(), "");
    Log.clear();
    std::thread([] { MwHighFreqTick(0); }).join();
    EXPECT_EQ(Log, ""); // other threads do not run the calls
    struct CThrowing : CMwCmd {
        void Run() override { throw 5; }
    };
    const CMwNodRef<CMwCmd> throwing(new CThrowing);
    throwing->SelectBuffer(0);
    throwing->Start();
    // The exception leaves the frame early. High frequency calls must still work after it, so
    // nothing that a frame sets up may stay behind and block them.
    EXPECT_THROW(Frame(), int);
    Log.clear();
    MwHighFreqTick(0);
    EXPECT_EQ(Log, "!");
}

TEST_F(Commands, ContainersStartTheirCommandsTogether)
{
    {
        CMwCmdContainer container;
        container.AddCmd(Add('a').Get(), 0);
        EXPECT_EQ(Frame(), "");
        container.EnableCommands();
        container.AddFastCall(MwBind<&Commands_ContainersStartTheirCommandsTogether_Test::Note>(*this), 1);
        EXPECT_EQ(Frame(), "a!");
    }
    // The container has left its scope, and with it both commands have stopped.
    EXPECT_EQ(Frame(), "");
}

namespace {

struct SHeld {
    std::string& Log;
    char Sign;
    ~SHeld() { Log += Sign; }
};

struct SLoading {
    CMwRoutine Load()
    {
        const SHeld dialog{ Log, 'D' };
        co_await Download(2);
        if (IsDamaged) throw 5;
        Log += '.';
        // The abort takes effect at the next wait: the rest of this step still runs, but ':' is
        // not reached.
        if (Fiber && Fiber->IsRunning()) Fiber->AbortRun();
        co_await NextFrame();
        Log += ':';
    }
    CMwRoutine Download(int frames)
    {
        const SHeld file{ Log, 'F' };
        while (frames--) co_await NextFrame();
    }
    std::string& Log;
    bool IsDamaged = false;
    CMwCmdFiber* Fiber = nullptr;
};

} // namespace

TEST_F(Commands, RoutinesGoOnFromFrameToFrame)
{
    SLoading loading{ Log };
    const CMwNodRef<CMwCmdFiber> fiber(new CMwCmdFiber(MwBind<&SLoading::Load>(loading)));
    fiber->SelectBuffer(0);
    fiber->AbortRun(); // does nothing before the routine has begun
    EXPECT_EQ(fiber->GetState(), CMwCmdFiber::NotStarted);
    fiber->Start();
    // Download(2) waits in the first two frames. In the third it returns, which writes F, and Load
    // goes on to its own wait; the fourth writes ':' and releases the dialog.
    for (const char* log : { "", "", "F.", ":D", "" }) EXPECT_EQ(Frame(), log);
    EXPECT_EQ(fiber->GetState(), CMwCmdFiber::Finished);
    EXPECT_FALSE(fiber->IsStarted());

    fiber->Start(); // starts the finished routine again
    EXPECT_EQ(Frame(), "");
    fiber->AbortRun();
    EXPECT_EQ(Log, "FD"); // the inner routine ends first
    EXPECT_EQ(fiber->GetState(), CMwCmdFiber::Finished);

    fiber->Start();
    loading.Fiber = fiber.Get(); // lets the routine abort itself
    for (const char* log : { "", "", "F.D", "" }) EXPECT_EQ(Frame(), log);

    fiber->Start();
    loading.IsDamaged = true;
    Frame();
    Frame();
    // The exception passes through the fiber, so Frame returns no text and Log is read directly. F
    // was written when Download returned, D when Load was unwound.
    EXPECT_THROW(Frame(), int);
    EXPECT_EQ(Log, "FD");
    EXPECT_EQ(fiber->GetState(), CMwCmdFiber::Finished);
}

TEST_F(Commands, RoutinesMayWaitForOneThatHasBegun)
{
    struct SAwaiting {
        CMwRoutine Run(CMwRoutine other)
        {
            co_await std::move(other);
            co_await std::move(other); // `other` is empty by now, so this returns at once
            Log += '!';
        }
        std::string& Log;
    } awaiting{ Log };
    SLoading loading{ Log };
    CMwRoutine load = loading.Load();
    // Goes to the first of Download's two waits, so the routine that is handed over below has
    // another one waiting inside it.
    load.Resume();
    CMwRoutine routine = awaiting.Run(std::move(load));
    while (routine.Resume()) Log += '|';
    // The first '|' follows Download's second wait, the other one Load's own wait. The third call
    // of Resume lets Load and the awaiting routine finish.
    EXPECT_EQ(Log, "|F.|:D!");
}

TEST_F(Commands, RoutinesMayDestroyThemselves)
{
    struct SDialog {
        CMwRoutine Run()
        {
            const SHeld screen{ Log, 'S' };
            co_await Close();
            Log += '.';
            co_await NextFrame();
            Log += "never";
        }
        CMwRoutine Close()
        {
            const SHeld answer{ Log, 'A' };
            co_await NextFrame();
            Routine = {};
            Log += '!';
        }
        std::string& Log;
        CMwRoutine Routine = {};
    } dialog{ Log };
    dialog.Routine = dialog.Run();
    EXPECT_TRUE(dialog.Routine.Resume());
    EXPECT_FALSE(dialog.Routine.Resume());
    // Close runs on after it has dropped the routine it belongs to, and writes '!' and A. Back in
    // Resume, Run is destroyed where it waits, so S follows and '.' does not.
    EXPECT_EQ(Log, "!AS");
}

// In a template, some compilers do not destroy an argument that is made from {}. The assignment `routine = {}` must end
// the former routine at once all the same.
TEST_F(Commands, RoutinesEndWhenTheyAreReplaced)
{
    struct STask {
        static CMwRoutine Run(std::string& log)
        {
            const SHeld dialog{ log, 'D' };
            for (;;) co_await NextFrame();
        }
    };
    const auto replace = [](auto& log) {
        CMwRoutine routine = STask::Run(log);
        routine.Resume();
        routine = {};
        log += '.';
    };
    std::string log;
    replace(log);
    // The routine does not end by itself. Destroyed only at the end of the scope, it would give
    // ".D".
    EXPECT_EQ(log, "D.");
}

TEST_F(Commands, RoutinesMayAwaitManyThatReturnImmediately)
{
    struct SMany {
        CMwRoutine One() { co_return; }
        CMwRoutine Run()
        {
            for (int i = 0; i < 200'000; ++i) co_await One();
        }
    } many;
    const CMwNodRef<CMwCmdFiber> fiber(new CMwCmdFiber(MwBind<&SMany::Run>(many)));
    fiber->Run();
    EXPECT_EQ(fiber->GetState(), CMwCmdFiber::Finished);
}

TEST_F(Commands, RoutinesWaitWithoutTakingMemory)
{
    struct SDeep {
        static CMwRoutine Wait(int depth)
        {
            if (depth > 1) co_await Wait(depth - 1);
            for (;;) co_await NextFrame();
        }
    };
    CMwRoutine routine = SDeep::Wait(10);
    routine.Resume();
    // Counting begins after the first Resume, since that one creates the nested routines and their
    // frames.
    const CAllocations allocations;
    for (int i = 0; i < 100; ++i) routine.Resume();
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
}

TEST_F(Commands, RoutinesReturnResultsToTheAwaitingRoutine)
{
    struct SQuestion {
        static CMwRoutineOf<std::string> Ask(int frames)
        {
            while (frames--) co_await NextFrame();
            co_return "yes";
        }
        static CMwRoutine Store(std::string* answer) { *answer = co_await Ask(2); }
    };
    std::string answer;
    const CMwNodRef<CMwCmdFiber> fiber(new CMwCmdFiber(SQuestion::Store(&answer)));
    // Ask(2) waits twice, so the result arrives with the third Run.
    fiber->Run(), fiber->Run();
    EXPECT_EQ(answer, "");
    fiber->Run();
    EXPECT_EQ(answer, "yes");
}
