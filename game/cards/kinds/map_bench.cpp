#include "control/entry.h"
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"
#include "game/cards/kinds/map.h"
#include "game/scores/scores.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/fids.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

static CMwNodRef<CGameControlCardManager> NewManager(const char* type, CControlBase& card)
{
    const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
    manager->DataTypes.emplace_back(new CGameControlDataType);
    manager->DataTypes[0]->Name = type;
    manager->DataTypes[0]->CardTemplate = &card;
    manager->UseFirstAsDefault = true;
    return manager;
}

template <class T> static CMwNodRef<T> AddNew(CControlContainer& container, const char* name)
{
    const CMwNodRef<T> control = CreateControl<T>();
    control->Id = CMwId(name);
    container.AddControl(*control);
    return control;
}

// Each map has 25 records, and a card with ten of them.
static double ShowPagesOfMaps(u32 mapCount)
{
    const CMwNodRef<CGameControlCardGeneric> record = CreateControl<CGameControlCardGeneric>();
    AddNew<CControlEntry>(*record, "EntryNat1");
    const CMwNodRef<CGameControlCardCtnChallengeInfo> card = CreateControl<CGameControlCardCtnChallengeInfo>();
    AddNew<CControlEntry>(*card, "EntryName");
    AddNew<CGameControlGridCard>(*card, "GridAllOfficialRecords")->SetCardManager(NewManager("Record", *record).Get());

    std::vector<CMwNodRef<CGameCtnChallengeInfo>> maps;
    for (u32 i = 0; i < 2 * mapCount; ++i) {
        CGameCtnChallengeInfo& map = *maps.emplace_back(new CGameCtnChallengeInfo);
        map.GeneralOfficialScores = new CGameChallengeScores;
        map.GeneralOfficialScores->Zones.resize(1);
        for (u32 k = 0; k < 25; ++k) map.GeneralOfficialScores->Zones[0].Scores.emplace_back(new CGameHighScore);
    }
    const CMwNodRef<CScene2d> scene = new CScene2d;
    scene->OnCreate();
    const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
    scene->AddObject(*grid);
    grid->SetPageSize(mapCount, 1);
    grid->Setup(CGameControlGrid::kLocalItems, NewManager("Map", *card).Get(), maps);
    const double seconds = ProcessorTime([&] {
        for (u32 i = 1; i <= 10; ++i) grid->SetCurrentPage(i % 2);
    });
    grid->RemoveFromScene();
    return seconds;
}

static void PageOfAHundredMaps(benchmark::State& state)
{
    for (auto _ : state) {
        const double seconds = ShowPagesOfMaps(10);
        state.counters["seconds"] = seconds;
        state.counters["ratio"] = ShowPagesOfMaps(100) / seconds;
    }
}
BENCHMARK(PageOfAHundredMaps)->Iterations(5);
