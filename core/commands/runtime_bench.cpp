#include "core/commands/cmd_buffer_core.h"
#include "core/commands/routine.h"
#include "core/members/member_path.h"

#include <benchmark/benchmark.h>

// What scripts and controls do all the time: set and get a member by a path that was resolved once.
static void MemberByPath(benchmark::State& state)
{
    CMwCmdBufferCore nod;
    SMwMemberPath path;
    path.SetFromText(nod, "PeriodEstimated");
    SMwParamValue value;
    for (float written = 0; auto _ : state) {
        nod.ParamSetByPath(path, &++written);
        nod.ParamGetByPath(path, &value);
        benchmark::DoNotOptimize(value.Ptr);
    }
    state.SetItemsProcessed(2 * s64(state.iterations()));
}
BENCHMARK(MemberByPath);

static void FramesOf10000Commands(benchmark::State& state)
{
    struct SCounter {
        void Add() { ++Count; }
        u64 Count = 0;
    } counter;
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    for (int i = 0; i < 10000; ++i) core->GetBuffer(0).AddFastCall(MwBind<&SCounter::Add>(counter));
    for (auto _ : state) core->Frame();
    benchmark::DoNotOptimize(counter.Count);
    state.SetItemsProcessed(s64(state.iterations()));
}
BENCHMARK(FramesOf10000Commands);

static CMwRoutine Wait(s64 depth)
{
    if (depth > 1) co_await Wait(depth - 1);
    for (;;) co_await NextFrame();
}
// A frame in which nested routines only wait.
static void FramesOfWaiting(benchmark::State& state)
{
    CMwRoutine routine = Wait(state.range());
    for (auto _ : state) routine.Resume();
}
BENCHMARK(FramesOfWaiting)->Arg(1)->Arg(10);
