#include "script/execution_context.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <cstdio>

#include <malloc.h>

namespace {

// The same work as a script and as a Lua program. Lua itself measures how long its program takes.
struct SWork {
    const char *Name, *Script, *Lua;
};
constexpr SWork kWorks[] = {
    { "for", "declare S = 0; for (I, 1, 20000000) { S = S + I % 7; }",
      "local s = 0 for i = 1, 20000000 do s = s + i % 7 end" },
    { "while", "declare S = 0; declare I = 0; while (I < 10000000) { I = I + 1; S = S + I % 7; }",
      "local s, i = 0, 0 while i < 10000000 do i = i + 1 s = s + i % 7 end" },
    { "calls", "Integer F(Integer N) { if (N < 2) return N; return F(N - 1) + F(N - 2); } main() { log(F(32)); }",
      "local function f(n) if n < 2 then return n end return f(n - 1) + f(n - 2) end f(32)" },
    { "list",
      "declare Integer[] A; for (I, 0, 999) { A.add(I); }"
      "for (K, 1, 10000) { for (I, 1, 999) { A[I] = A[I - 1] + 1; } }",
      "local a = {} for i = 0, 999 do a[i] = i end "
      "for k = 1, 10000 do for i = 1, 999 do a[i] = a[i - 1] + 1 end end" },
    { "text",
      "declare N = 0; for (K, 1, 1000) { declare T = \"\"; for (I, 1, 1000) { T = T ^ \"ab\"; } if (T != \"\") { N += "
      "1; } }",
      "local n = 0 for k = 1, 1000 do local t = '' for i = 1, 1000 do t = t .. 'ab' end if t ~= '' then n = n + 1 end "
      "end" },
    { "keys",
      "declare Text[] T; declare Integer[Text] A; declare S = 0;"
      "for (I, 0, 999) { T.add(\"key\" ^ I); A[T[I]] = I; }"
      "for (K, 1, 2000) { for (I, 0, 999) { S = S + A[T[I]] % 7; A[T[I]] = I; } }",
      "local t, a, s = {}, {}, 0 for i = 0, 999 do t[i] = 'key' .. i a[t[i]] = i end "
      "for k = 1, 2000 do for i = 0, 999 do s = s + a[t[i]] % 7 a[t[i]] = i end end" },
};

// Returns the seconds that Lua takes for a program, or 0 if Lua is not installed.
double LuaTime(const char* program)
{
    const std::string command =
        std::string("lua5.4 -e \"local t0 = os.clock() ") + program + " print(os.clock() - t0)\" 2>/dev/null";
    double seconds = 0;
    if (FILE* pipe = popen(command.c_str(), "r")) {
        if (std::fscanf(pipe, "%lf", &seconds) != 1) seconds = 0;
        pclose(pipe);
    }
    return seconds;
}

// Runs the scripts with all checks, and with more instructions allowed than they need. The counter "lua" is the time of
// a script divided by that of its Lua program.
void RunScripts(benchmark::State& state)
{
    const SWork& work = kWorks[state.range(0)];
    SScriptCompilationLog log;
    const auto script = CompileScript(work.Script, { .MaxInstructions = 2'000'000'000 }, &log);
    if (!script) return state.SkipWithError(log.GetText().c_str());
    state.SetLabel(work.Name);
    for (auto _ : state) {
        CScriptExecutionContext context(*script, nullptr);
        const double seconds = MeasureProcessorTime([&] { context.Execute(0); });
        state.SetIterationTime(seconds);
        if (const double lua = LuaTime(work.Lua)) state.counters["lua"] = seconds / lua;
    }
}
BENCHMARK(RunScripts)
    ->DenseRange(0, std::size(kWorks) - 1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(9)
    ->ReportAggregatesOnly();

double CompileTime(u32 lines)
{
    std::string text;
    for (u32 i = 0; i < lines; ++i) {
        const std::string n = "N" + std::to_string(i);
        text += "declare " + n + " = 1; if (" + n + " < 5 && True) { " + n + " += 1; } log(\"x\" ^ " + n + ");\n";
    }
    SScriptCompilationLog log;
    malloc_trim(0); // otherwise freed memory of the last compilation would speed up short texts
    return MeasureProcessorTime([&] { CompileScript(text, {}, &log); });
}

// "growth" is how many times as long a text of ten times the length takes.
void CompileLongScript(benchmark::State& state)
{
    for (auto _ : state) {
        const double seconds = CompileTime(20'000);
        state.SetIterationTime(seconds);
        state.counters["growth"] = seconds / CompileTime(2'000);
    }
}
BENCHMARK(CompileLongScript)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();

} // namespace
