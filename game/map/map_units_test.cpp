/*
 * Checks the "MapUnits" library from the script side: each case is compiled as a small script,
 * run, and judged by the text it logs.
 */
#include "game/map/map_units.h"

#include "script/engine.h"

#include <gtest/gtest.h>

TEST(MapUnits, ScriptsComputeDirectionsAndNeighbourCells)
{
    // The directions count North 0, East 1, South 2, West 3, modulo 4: West + South is 5, thus
    // East. A step East lowers x, and from x = 0 the unsigned cell wraps, which the script shows
    // as -1.
    const struct {
        const char *Call, *Result;
    } cases[] = {
        { "GetNextDir(D::West)", "CardinalDirections::North" },
        { "GetPreviousDir(D::North)", "CardinalDirections::West" },
        { "GetOpposedDir(D::East)", "CardinalDirections::West" },
        { "AddDirs(D::West, D::South)", "CardinalDirections::East" },
        { "SubDirs(D::North, D::West)", "CardinalDirections::East" },
        { "GetNeighbourCoord(<5, 1, 5>, D::East)", "<4, 1, 5>" },
        { "GetNeighbourCoord(<0, 1, 5>, D::East)", "<-1, 1, 5>" },
        { "GetRotatedOffset(<0, 2, 1>, D::East)", "<-1, 2, 0>" },
        { "GetRotatedOffset(<3, 2, 1>, D::South)", "<-3, 2, -1>" },
        { "GetRotatedOffset(<3, 2, 1>, D::West)", "<1, 2, -3>" },
        { "GetRotatedOffsetPositive(<0, 0, 0>, D::East, <3, 1, 2>)", "<1, 0, 0>" },
        { "GetRotatedOffsetPositive(<0, 0, 0>, D::South, <3, 1, 2>)", "<2, 0, 1>" },
        { "GetRotatedOffsetPositive(<0, 0, 1>, D::West, <3, 1, 2>)", "<1, 0, 2>" },
    };
    CScriptEngine engine;
    // The library must be registered before a script that includes it is compiled.
    engine.RegisterLibrary(MapUnitsLibrary());
    for (auto [call, result] : cases) {
        SCOPED_TRACE(call);
        CFastString text = CFastString("#Include \"MapUnits\" as Units\nmain() { log(Units::") + call + "); }";
        // Writes out the short "D::" of the table. The loop ends because the replacement does not
        // contain "D::" itself.
        for (size_t at; (at = text.find("D::")) != text.npos;)
            text.replace(at, 3, "CGameCtnBlock::CardinalDirections::");
        SScriptCompilationLog log;
        CScript* const script = engine.CompileScript(text, { .EngineLibraries = { "MapUnits" } }, &log);
        // Stops the test here, since the next line dereferences the script.
        ASSERT_TRUE(script) << log.GetText();
        CScriptExecutionContext* const context = engine.CreateContext(*script, nullptr);
        engine.ExecuteContext(*context, 0);
        EXPECT_EQ(ToUtf8(context->TakeLog()), CFastString(result) + "\n");
    }
}
