/*
 * Measures how processor time grows with size for two actions: adding one cube to a large edited
 * block, and dragging a large macroblock with the cursor. Both functions build a new stage outside
 * the measured part and return seconds. Compare runs them with 2,000 and 20,000 cells, so a growth
 * near 10 means linear cost and one near 100 quadratic cost.
 */
#include "core/log.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/cursor/cursor_update.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/variants/edit_request.h"
#include "tests/map_placement.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

namespace {

// Runs each edit event as a CEditRequest at once, so that the measured drag includes that work.
class CUsedEditor : public CTestMapEditor {
public:
    void HandleEditEvent(SGameCtnEditEvent& event) override { CEditRequest(*this, event, {}).Run(); }
};

// Fills layers of 50 by 50 cells from the bottom up: number 2549 is at { 49, 1, 0 }.
GmNat3 GetCellOfCube(u32 i) { return { i % 50, i / 2500, i / 50 % 50 }; }

double MeasureCube(u32 count)
{
    SPlacementStage stage({ 64, 40, 64 });
    const CMwNodRef<CGameCtnBlockInfoClassic> model = new CGameCtnBlockInfoClassic;
    model->OnCreate();
    model->VariantBaseAir->ClearUnits();
    for (u32 i = 0; i < count; ++i) model->VariantBaseAir->AddUnit(GetCellOfCube(i));
    // The cubes are in the air variant, so the cursor must be at a cell without ground surface, or
    // EditBlockModel would take the ground variant.
    stage.Edit->GetCursor()->Place.Coord = { 4, 8, 4 };
    stage.Edit->EditBlockModel(model.Get());
    const auto [x, y, z] = GetCellOfCube(count);
    return MeasureProcessorTime([&] {
        // The next free cell, moved by the origin: for 20,000 cubes { 0, 8, 0 } becomes { 4, 16, 4
        // }. A refused toggle would be quick and spoil the result, hence the abort.
        if (!stage.Edit->BlockEditor->ToggleByPlaceMode({ x + 4, y + 8, z + 4 }, kNorth)) std::abort();
    });
}

// Returns how many seconds the cursor takes to carry a macroblock of `count` blocks over kCells cells, as if the mouse
// led it.
double MeasureMacroblockDrag(u32 count)
{
    constexpr u32 kCells = 1000;
    SPlacementStage stage({ 96, 40, 96 });
    stage.Use(new CUsedEditor);
    const CMwNodRef<CGameCtnMacroBlockInfo> city = new CGameCtnMacroBlockInfo;
    for (u32 i = 0; i < count; ++i)
        city->Blocks.push_back({ .Ident = stage.Environment.Road->Ident, .Coord = GetCellOfCube(i) });
    stage.Edit->SetPlaceMode(EPlaceMode::Macroblock);
    stage.Edit->SelectMacroblockModel(city.Get());
    if (!CanPlaceMacroblock(stage.Edit->Map, *city, { 2, 8, 2 }, kNorth).CanPlace) std::abort();
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < kCells; ++i) {
            SGameCtnEditEvent event = stage.Edit->GetInputs().NewEvent();
            event.CursorFollowsMouse = event.MovesCursor = true;
            // Goes along rows of 40 cells, so step 41 is at { 3, 8, 3 }. The largest x is 41 + 49
            // = 90, which is within the 96 cells of the map.
            event.CursorTo.Coord = { 2 + i % 40, 8, 2 + i / 40 };
            stage.Edit->HandleEditEvent(event);
            UpdateCursor(*stage.Edit);
        }
    });
}

// "growth" is how many times as long `measure` takes with 20,000 cells as with 2,000.
void Compare(benchmark::State& state, double (*measure)(u32 count))
{
    const CLogCapture quiet;
    for (auto _ : state) {
        const double time = measure(20000);
        state.SetIterationTime(time);
        // The smaller run counts only for the ratio, not for the reported time.
        state.counters["growth"] = time / measure(2000);
    }
}
void OneMoreCube(benchmark::State& state) { Compare(state, MeasureCube); }
void MacroblockDragged(benchmark::State& state) { Compare(state, MeasureMacroblockDrag); }
BENCHMARK(OneMoreCube)->UseManualTime()->Iterations(1)->Repetitions(3)->ReportAggregatesOnly();
BENCHMARK(MacroblockDragged)->UseManualTime()->Iterations(1);

} // namespace
