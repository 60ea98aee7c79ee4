/*
 * Measures how the time that lists, card lists and grids need grows with their number of items.
 * The first three benchmarks run a function with few and with many items, on controls that are in
 * a scene, and report the quotient of the two times: a ratio near 1 means that the cost does not
 * depend on the number. The grid benchmark passes its drawing to TellGrowth instead.
 */
#include "control/lists/grid.h"
#include "control/lists/list.h"
#include "control/lists/list_card.h"
#include "control/lists/list_item.h"
#include "control/style/style.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/growth.h"

namespace {

struct CBenchRows : CMwNod {
    MW_CLASS(CBenchRows, CMwNod)

    CFastBuffer<CMwNodRef<CControlListItem>> Rows;
};

template <class T> struct SInScene {
    SInScene()
    {
        Scene->OnCreate();
        Scene->AddObject(*Control);
    }
    ~SInScene() { Control->RemoveFromScene(); }

    const CMwNodRef<CScene2d> Scene = new CScene2d;
    const CMwNodRef<T> Control = CreateControl<T>();
};

} // namespace

MW_CLASS_TABLE(CBenchRows) = { .ClassId = 0x07FFE000, .Members = { NODE(Rows, CControlListItem) } };

static double RefreshList(u32 rowCount)
{
    const CMwNodRef<CBenchRows> owner = new CBenchRows;
    const CMwNodRef<CControlListItem> row = new CControlListItem;
    // The same row object takes all places, so that a million rows cost no more than a million
    // references.
    owner->Rows.assign(rowCount, row);
    const SInScene<CControlList> list;
    list.Control->SetNbLinesPerPage(20);
    list.Control->BindMember(owner.Get(), "Rows");
    // The first drawing is kept out of the measurement, which then covers repeated drawing alone.
    list.Control->Draw();
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 200; ++i) list.Control->Draw();
    });
}

static void Fill(CControlListCard& list, u32 cardCount)
{
    list.SetListCards(cardCount, [](u32) { return CreateControl(ClassIdOf<CControlLabel>); });
    list.Draw();
}

static double FillPages(u32 cardCount)
{
    const SInScene<CControlListCard> list;
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 200; ++i) Fill(*list.Control, cardCount);
    });
}

static double TurnPages(u32 cardCount)
{
    const SInScene<CControlListCard> list;
    Fill(*list.Control, cardCount);
    const auto turn = [&](u32 count) {
        for (u32 i = 0; i < count; ++i) list.Control->SetCurrentPage(i % 20);
    };
    // Visits the 20 pages once, so that their cards exist before the measurement. Even 100 cards
    // fill 20 pages of 5, so both sizes turn the same pages.
    turn(20);
    return MeasureProcessorTime([&] { turn(2000); });
}

struct SGridOfQuads : SInScene<CControlGrid> {
    explicit SGridOfQuads(u32 count)
    {
        // Puts 20 quads in a row: quad 45 goes to column 5, row 2.
        for (u32 i = 0; i < count; ++i)
            Control->AddControl(*CreateControl(ClassIdOf<CControlQuad>), { float(i % 20), float(i / 20), 0 });
        Control->Draw();
    }
};

static void Compare(benchmark::State& state, double (*run)(u32), u32 few, u32 many)
{
    for (auto _ : state) {
        const double seconds = run(few);
        // Each iteration overwrites both counters, so the values of the last one are reported.
        state.counters["seconds"] = seconds;
        state.counters["ratio"] = run(many) / seconds;
    }
}
static void ListOfAMillionRows(benchmark::State& state) { Compare(state, RefreshList, 100, 1'000'000); }
static void CardsByTheHundredThousand(benchmark::State& state) { Compare(state, TurnPages, 100, 100'000); }
static void FillingOfTenThousandCards(benchmark::State& state) { Compare(state, FillPages, 100, 10'000); }
static void GridOfTenThousand(benchmark::State& state)
{
    TellGrowth<SGridOfQuads>(state, 10'000, 10, [](const auto& grids) {
        for (const SGridOfQuads& grid : grids) grid.Control->Draw();
    });
}
BENCHMARK(ListOfAMillionRows)->Iterations(5);
BENCHMARK(CardsByTheHundredThousand)->Iterations(3);
BENCHMARK(FillingOfTenThousandCards)->Iterations(5);
BENCHMARK(GridOfTenThousand)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
