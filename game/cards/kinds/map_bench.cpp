/*
 * Times how long a grid of map cards takes to turn to its second page, where the cards on the page
 * must fill their own grids of records again. SPagesOfMaps builds the card templates, the maps and
 * the scene beforehand, and the timed lambda does nothing but change the page of finished grids.
 */
#include "control/entry.h"
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"
#include "game/cards/kinds/map.h"
#include "game/scores/scores.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/fids.h"
#include "tests/growth.h"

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

// Each map has 25 records, and its card shows ten of them.
struct SPagesOfMaps {
    explicit SPagesOfMaps(u32 mapCount)
    {
        const CMwNodRef<CGameControlCardGeneric> record = CreateControl<CGameControlCardGeneric>();
        AddNew<CControlEntry>(*record, "EntryNat1");
        const CMwNodRef<CGameControlCardCtnChallengeInfo> card = CreateControl<CGameControlCardCtnChallengeInfo>();
        AddNew<CControlEntry>(*card, "EntryName");
        AddNew<CGameControlGridCard>(*card, "GridAllOfficialRecords")
            ->SetCardManager(NewManager("Record", *record).Get());

        std::vector<CMwNodRef<CGameCtnChallengeInfo>> maps;
        // Twice as many maps as fit on a page: with a mapCount of 100 there are 200, so page 1
        // exists and is full.
        for (u32 i = 0; i < 2 * mapCount; ++i) {
            CGameCtnChallengeInfo& map = *maps.emplace_back(new CGameCtnChallengeInfo);
            map.GeneralOfficialScores = new CGameChallengeScores;
            map.GeneralOfficialScores->Zones.resize(1);
            // The cards get no league, so they show the first zone, and the zone can do without a
            // key.
            for (u32 k = 0; k < 25; ++k) map.GeneralOfficialScores->Zones[0].Scores.emplace_back(new CGameHighScore);
        }
        Scene->OnCreate();
        Scene->AddObject(*Grid);
        Grid->TryToSetPageSize(mapCount, 1);
        Grid->Setup(CGameControlGrid::kLocalItems, NewManager("Map", *card).Get(), maps);
    }
    // The grid leaves the scene while both still exist, because the members are destroyed after
    // this body has run.
    ~SPagesOfMaps() { Grid->RemoveFromScene(); }

    const CMwNodRef<CScene2d> Scene = new CScene2d;
    const CMwNodRef<CGameControlGridCard> Grid = CreateControl<CGameControlGridCard>();
};

static void PageOfAHundredMaps(benchmark::State& state)
{
    // Page 1 shows maps that were not on page 0, so the cards have to switch to other maps.
    TellGrowth<SPagesOfMaps>(state, 100, 10, [](const auto& pages) {
        for (const SPagesOfMaps& page : pages) page.Grid->SetCurrentPage(1);
    });
}
BENCHMARK(PageOfAHundredMaps)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
