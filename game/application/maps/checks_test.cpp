/*
 * Tests the checks on small maps that are built from a handful of block models. The first test
 * places blocks and compares the message of CheckChallengePlayable. The second one reports a
 * change to maps in different editors, then looks at the validation and at the dialog for the
 * player. CTestEditor stands for an editor there: it does nothing by itself and only reports the
 * kind it was given, on which OnChallengeModified bases its choice.
 */
#include "game/application/maps/checks.h"

#include "core/log.h"
#include "game/application/module.h"
#include "game/podium_info.h"
#include "tests/map_documents.h"

namespace {

class CTestEditor : public CGameEditorModule {
public:
    explicit CTestEditor(EMapEditor kind) : Kind(kind) {}
    void InitEditor(CGameCtnApp&) override {}
    void Activate() override {}
    void Suspend() override {}
    void Resume() override {}
    void Deactivate() override {}
    void UninitEditor() override {}
    EMapEditor GetMapEditor() const override { return Kind; }

    const EMapEditor Kind;
};

} // namespace

using MapChecks = MapDocuments;

TEST_F(MapChecks, SayWhyAMapCannotBeDriven)
{
    const CLogCapture quiet;
    const struct {
        const char* Name;
        EWayPointType Type;
    } models[] = { { "Begin", EWayPointType::Start },
                   { "Lap", EWayPointType::StartFinish },
                   { "End", EWayPointType::Finish },
                   { "Gate", EWayPointType::Checkpoint },
                   { "Podium", EWayPointType::None } };
    // Holds a reference to each model until the test ends.
    std::vector<CMwNodRef<CGameCtnBlockInfoClassic>> held;
    for (const auto& [name, type] : models) {
        const auto model = held.emplace_back(AddModel<CGameCtnBlockInfoClassic>(name));
        model->WayPointType = type;
        // A podium is marked by its PodiumInfo. Its way point type stays None, so it counts
        // neither as start nor as finish.
        if (std::string_view(name) == "Podium") model->PodiumInfo = new CGamePodiumInfo;
        // Comes after the type and the podium info are set, because the variants derive their data
        // from the model.
        for (CGameCtnBlockInfoVariant* variant : model->GetVariants()) variant->UpdateDerived(model->GetKind());
    }
    UpdateCatalog();
    // Some cases break two rules at once and expect the message of the later one: "Lap" with 0
    // laps lacks a checkpoint too, and the last case also has two starts. "Begin" with "End" may
    // have 0 laps, because laps count only for a start-finish block.
    const struct {
        std::vector<const char*> Blocks;
        u32 NbLaps;
        const char16_t* Message;
    } cases[] = {
        { {}, 3, u"You need to place a starting point!" },
        { { "Begin", "Lap" }, 3, u"You can place only one starting point!" },
        { { "Begin" }, 3, u"You must place at least one finish line!" },
        { { "Begin", "End" }, 0, u"" },
        { { "Lap" }, 3, u"You must place at least one checkpoint!" },
        { { "Lap" }, 0, u"The number of laps required must be higher than 0!" },
        { { "Lap", "Gate" }, 1, u"" },
        { { "Begin", "Begin", "Podium", "Podium" }, 3, u"You can place only one Podium!" },
    };
    for (const auto& [blocks, laps, message] : cases) {
        SCOPED_TRACE(ToUtf8(message));
        const CMwNodRef<CGameCtnChallenge> map = NewMap();
        map->NbLaps = laps;
        // The blocks get the x coordinates 0, 2, 4 and 6, so that none is placed on another.
        for (u32 i = 0; i < blocks.size(); ++i) AddBlock(*map, CMwId(blocks[i]), { 2 * i, 2, 3 });
        map->InitChallenge({}, false);
        EXPECT_EQ(ToUtf8(App->CheckChallengePlayable(*map)), ToUtf8(message));
    }
}

TEST_F(MapChecks, ChangesInvalidateTheMapExceptInThePuzzleEditor)
{
    using enum CGameEditorModule::EMapEditor;
    const struct {
        CGameEditorModule::EMapEditor Editor;
        bool IsValidated, IsTold;
    } cases[] = { { None, false, false }, { Free, false, false }, { Puzzle, true, false }, { Simple, false, true } };
    for (const auto& [editor, isValidated, isTold] : cases) {
        SCOPED_TRACE(u32(editor));
        const CMwNodRef<CGameCtnChallenge> map = NewMap();
        // The message in the simple editor is shown only for race maps.
        map->ChallengeParameters->MapType = u"Race";
        // An author time of one minute makes the map count as validated. Without it,
        // OnChallengeModified would clear the map even in the puzzle editor, and no validation
        // could be lost.
        map->SetAuthorResult(60000, 0);
        App->SetChallenge(map.Get());
        // A null editor makes OnChallengeModified use the kind None, which clears the map and
        // returns before any dialog.
        App->Editor.SetNod(editor == None ? nullptr : new CTestEditor(editor));
        OnChallengeModified(*App);
        EXPECT_TRUE(map->IsModified);
        EXPECT_EQ(map->IsValidated(), isValidated);
        EXPECT_EQ(App->BasicDialogs->IsDialogShown(), isTold);
        // Closes the first message, so that the last check sees only a new one.
        App->BasicDialogs->HideDialogs();
        // In the simple editor the map has lost its validation by now, so there is nothing left to
        // tell.
        OnChallengeModified(*App);
        EXPECT_FALSE(App->BasicDialogs->IsDialogShown()) << "once is enough";
    }
}
