/*
 * Measures how the cost of editing grows with the size of a map and of a macroblock. Measure times
 * three actions on one map, and EditLargeMaps divides the times of a large map by those of a small
 * one. MeasureFrame does the same service for ShowLargeMacroblocks with updates of the cursor. The
 * ratios are the main result, since they depend less on the speed of the machine than the times
 * do.
 */
#include "game/application/maps/undo_stack.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/cursor/cursor_update.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/selection/off_zone.h"
#include "game/map_editor/selection/selection.h"
#include "tests/map_placement.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

namespace {

// Processor time in seconds for one run of each action.
struct STimes {
    double SelectAll, OffZone, Undo;
};

// Calls the methods of CGameCtnEditorCommon directly, past those of CTestMapEditor, so that the
// benchmark times the editor's own saving and undoing.
class CUndoingEditor : public CTestMapEditor {
public:
    void AutoSave() override { CGameCtnEditorCommon::AutoSave(); }
    void UndoRedo(bool isUndo) override { CGameCtnEditorCommon::UndoRedo(isUndo); }
};

STimes Measure(u32 width)
{
    SPlacementStage stage({ width, 40, width });
    stage.Use(new CUndoingEditor);
    CGameCtnChallenge& map = *stage.Map;
    // One tower for every 4 x 4 cells: 576 at a width of 96 and 144 at 48. Blocks and cells both
    // grow by 4, so work that is proportional to them gives a ratio of about 4.
    for (u32 x = 0; x < width; x += 4)
        for (u32 z = 0; z < width; z += 4)
            stage.Grid().CreateBlock(*stage.Environment.Tower, { .Coord = { x, 10, z } });
    stage.Edit->SetPlaceMode(EPlaceMode::OffZone);
    STimes times;
    // The off-zone is still empty, so this marks the whole map. At a width of 96 that is 288 x 40
    // x 288 steps.
    times.OffZone = MeasureProcessorTime([&] {
        ToggleOffZoneInDraggedBox(*stage.Edit, {}, { { width - 1, 39, width - 1 }, { 2, 0, 2 } });
    });
    stage.Edit->SetPlaceMode(EPlaceMode::CopyPaste);
    // Runs while the off-zone covers the map, so SelectAll has to go through all its cells, not
    // just those with blocks.
    times.SelectAll = MeasureProcessorTime([&] { SelectAll(*stage.Edit); });
    // Clearing the boxes before the first AutoSave keeps the large off-zone out of the states that
    // the undo goes between. These differ by one house.
    map.OutOfZoneVolume.Boxes.clear();
    stage.App->UndoStack->Reset();
    stage.Edit->AutoSave();
    stage.Place(*stage.Environment.House, { 1, 2, 1 });
    stage.Edit->AutoSave();
    times.Undo = MeasureProcessorTime([&] { stage.Edit->UndoRedo(true); });
    return times;
}

// Returns how many seconds 1,000 updates of the cursor take while it stands still and holds a macroblock of
// `blockCount` blocks.
double MeasureFrame(u32 blockCount)
{
    SPlacementStage stage({ 96, 40, 96 });
    const CMwNodRef<CGameCtnMacroBlockInfo> town = new CGameCtnMacroBlockInfo;
    // Fills layers of 40 x 40 towers, two cells apart in x and y. Block 1650 is at { 20, 2, 1 }.
    // With 20,000 blocks the highest layer is at y = 24, which leaves room above the cursor's
    // level 8 in a map of 40 levels.
    for (u32 i = 0; i < blockCount; ++i)
        town->Blocks.push_back(
            { .Ident = stage.Environment.Tower->Ident, .Coord = { i % 40 * 2, i / 1600 * 2, i / 40 % 40 } });
    stage.Edit->SetPlaceMode(EPlaceMode::Macroblock);
    stage.Edit->SelectMacroblockModel(town.Get());
    stage.Edit->GetCursor()->Place.Coord = { 2, 8, 2 };
    // The first update is not timed, so that work done once for a new macroblock or place does not
    // count.
    UpdateCursor(*stage.Edit);
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 1000; ++i) UpdateCursor(*stage.Edit);
    });
}

} // namespace

// Shows how many times as long the editor takes on a map that is twice as wide and long.
static void EditLargeMaps(benchmark::State& state)
{
    for (auto _ : state) {
        const STimes large = Measure(96), small = Measure(48);
        // Only the undo on the large map is reported as a time. The counters hold ratios without a
        // unit.
        state.SetIterationTime(large.Undo);
        state.counters["select all"] = large.SelectAll / small.SelectAll;
        state.counters["off-zone"] = large.OffZone / small.OffZone;
        state.counters["undo"] = large.Undo / small.Undo;
    }
}
// Manual time keeps the building of the maps out of the result. One iteration is fixed because the
// library would otherwise repeat this costly setup until it had measured long enough; the five
// repetitions supply the spread.
BENCHMARK(EditLargeMaps)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();

static void ShowLargeMacroblocks(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = MeasureFrame(20'000);
        // The time is for 1,000 updates, so a result of 5 ms means 5 microseconds for each.
        state.SetIterationTime(large);
        // A value near 1 means that the number of blocks hardly matters to a cursor at rest. Cost
        // in proportion to the blocks would give about 1,000.
        state.counters["growth"] = large / MeasureFrame(20);
    }
}
BENCHMARK(ShowLargeMacroblocks)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
