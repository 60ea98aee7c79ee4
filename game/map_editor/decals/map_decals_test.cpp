/*
 * Drives a running map editor through its decal mode with button clicks, held keys and mouse
 * events, and checks what ends up in the map, the inventory and the brush. The fixture builds an
 * environment with one decal model, a floor and a fake keyboard, and opens the editor last. A
 * typical test calls Enter to open the decal editor and Paint to click once with the brush, and
 * both run frames so that the editor can act on the input. A held key stays down until the test
 * changes it, so the order of key, frames and click matters.
 */
#include "game/map_editor/decals/map_decals.h"

#include "game/cameras/game_camera.h"
#include "game/map/blocks/block_info_mobil.h"
#include "game/map/catalog/collection.h"
#include "game/map/catalog/solid_decals.h"
#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/interface/editor_interface.h"
#include "game/map_editor/interface/inventory.h"
#include "game/scene/stage/map_stage.h"
#include "input/keys.h"
#include "tests/decals.h"
#include "tests/game_stage.h"
#include "tests/map_editor.h"
#include "tests/messages.h"
#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

namespace {

// A running editor of a map with a floor, in an environment that has decals.
struct MapDecals : testing::Test, SMapEditorStage {
    // An input port on which one key at a time can be held for as long as a test needs it.
    class CPort : public SMapEditorStage::CPort {
    public:
        bool IsKeyDown(u32 key) const override { return key == HeldKey; }
        // The initial value means that no key is held. Enter puts it back after its click.
        u32 HeldKey = 0xFFFFFFFF;
    };

    // The editor opens at the very end, when the port, the decal folders, the saved model, the
    // decals manager and the stage are already in place.
    MapDecals()
    {
        Keys->Mouse = Mouse.Get();
        App->InputPort = Keys.Get();
        CSystemFids* const folder = Environment.Files->GetDataFolder();
        Environment.Ground.Collection->FolderDecalModels = &folder->GetOrCreateFolderByPath(u"Decals\\");
        Environment.Ground.Collection->FolderMacroDecals = &folder->GetOrCreateFolderByPath(u"MacroDecals\\");
        // The model has to lie as a file in the folder that the collection was just given. The
        // file name also serves a test later, to recognise the model of a decal that was loaded
        // again.
        CSystemArchiveNod::SaveNodToFile(u"Decals\\Arrow.DecalModel.Kvz", *Arrow, folder);
        AddMessageFrame(*App->BasicDialogs);
        Scene.Scene->CreateManager(ClassIdOf<CSceneDecalsManager>);
        Mouse->IsInsideWindow = true;
        App->GameCamera = new CGameCamera;
        App->GameScene = Scene.Game;
        Show(*Map);
        Open(new CTestMapEditor);
    }
    // The stage was made from Scene.Game, and Scene is a member that dies after this body. So the
    // editor closes first, then the application and the scene let go of what they point to.
    ~MapDecals() override
    {
        Close();
        App->GameScene = nullptr;
        Scene.Game->Stage = nullptr;
    }

    // Puts a new stage in place of the current one and loads the map's decals into it. A test that
    // has replaced DecalsData calls this again, because the old stage still shows the former
    // decals.
    void Show(CGameCtnChallenge& map) const
    {
        Scene.Game->Stage = std::make_shared<CMapStage>(*Scene.Game, map);
        Scene.Game->Stage->LoadChallengeDecals();
    }
    // The control key makes the difference: with it the button leads to the map's own decals,
    // while without it a click on a block asks for that block's decals, as a test below shows. The
    // returned reference holds only until the mode is left, because EditorDecals is empty after
    // that.
    CGameCtnEditorDecals& Enter() // enters the editor of the map's decals
    {
        Keys->HeldKey = SInputKey("LCONTROL");
        Click("ButtonInventoryDecalsOnClick");
        Keys->HeldKey = 0xFFFFFFFF;
        Frames(2);
        return *Editor->EditorDecals;
    }
    // Sends a press and then a release of the left button, and lets the editor run two frames.
    // What the click does depends on the current mode: it places, erases or picks.
    void Paint()
    {
        for (const u32 isPressed : { 1, 0 }) Editor->OnInputEvent({ Input("_MouseButLeft"), isPressed });
        Frames(2);
    }
    CGameCtnEditorCommonInterface& GetScreen() const
    {
        return static_cast<CGameCtnEditorCommonInterface&>(*Editor->GetScreen());
    }

    const CLogCapture Quiet;
    const CMwNodRef<CPort> Keys = new CPort;
    const CMwNodRef<CPlugDecalModel> Arrow = NewDecalModel();
    SGameStage Scene;
    // Declared after Scene because members are initialized in the order of declaration, and the
    // floor is added to Scene.Scene.
    const CMwNodRef<CHmsItem> Ground = AddFloor(*Scene.Scene, 8);
};

} // namespace

// Takes one decal through its whole life: painted, stored when the mode is left, saved to a file,
// loaded, shown on a new stage, edited again and erased.
TEST_F(MapDecals, AreStoredInTheMapWhenDecalModeIsLeft)
{
    Enter();
    Paint();
    EXPECT_EQ(Editor->EditorDecals->GetNbDecals(), 1u);
    // While the mode is open, the painted decal exists only in the editor's set. The map receives
    // it when the mode ends.
    EXPECT_TRUE(Map->DecalsData.empty());
    // Painting may have set the flag already. Clearing it here makes the next check prove that
    // leaving the mode sets it.
    Map->IsModified = false;
    Editor->SetPlaceMode(EPlaceMode::Block);
    EXPECT_TRUE(Map->IsModified);
    EXPECT_FALSE(Editor->EditorDecals);

    CSystemFids* const folder = Environment.Files->GetDataFolder();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Painted.Map.Kvz", *Map, folder));
    const CMwNodRef<CMwNod> copy = CSystemArchiveNod::LoadNodFromPath(u"Painted.Map.Kvz", folder);
    ASSERT_TRUE(copy);
    // The running editor keeps its own map, so only the stored decals are taken from the loaded
    // copy.
    Map->DecalsData = static_cast<CGameCtnChallenge&>(*copy).DecalsData;
    Show(*Map);
    CGameCtnEditorDecals& decals = Enter();
    ASSERT_EQ(decals.GetNbDecals(), 1u);
    EXPECT_EQ(decals.GetDecalSet()->GetBitmapDecals()[0].Model->Fid->FileName, u"Arrow.DecalModel.Kvz");
    // Holding X turns the brush into an eraser. The frames let the editor notice the key before
    // the click comes.
    Keys->HeldKey = SInputKey("X");
    Frames(2);
    Paint();
    EXPECT_EQ(decals.GetNbDecals(), 0u);
    Editor->Quit();
    // The stored data came from the copy with one decal, so quitting has to replace it with
    // nothing rather than leave it alone.
    EXPECT_TRUE(Map->DecalsData.empty());
}

// Suspending stores the decals as leaving does, but the mode goes on, so the same decal is still
// in the set after Resume.
TEST_F(MapDecals, AreStoredInTheMapWhenTheEditorIsSuspended)
{
    Enter();
    Paint();
    Editor->Suspend();
    EXPECT_FALSE(Map->DecalsData.empty());
    Editor->Resume();
    ASSERT_TRUE(Editor->EditorDecals);
    EXPECT_EQ(Editor->EditorDecals->GetNbDecals(), 1u) << "they are still edited";
}

TEST_F(MapDecals, AreChosenInTheInventory)
{
    CGameCtnEditorDecals& decals = Enter();
    const auto& articles = Environment.Ground.Collection->ArticleDecalList;
    // The one model has two pictures, Left and Right, and each gets an article.
    ASSERT_EQ(articles.size(), 2u);
    EXPECT_EQ(articles[1]->PageName, "Arrow");
    EXPECT_EQ(decals.BrushPlace->Decal.Id, CMwId("Left"));
    ASSERT_TRUE(GetScreen().SelectArticle(EInventory::Decals, articles[1]->Ident));
    Editor->OnArticleChosen();
    EXPECT_EQ(decals.BrushPlace->Decal.Id, CMwId("Right"));
    Paint();
    ASSERT_EQ(decals.GetNbDecals(), 1u);
    // The brush goes back to Left first. Otherwise it would still hold Right from before, and the
    // last check would pass even if the pipette picked nothing.
    ASSERT_TRUE(GetScreen().SelectArticle(EInventory::Decals, articles[0]->Ident));
    Editor->OnArticleChosen();
    Keys->HeldKey = SInputKey("G");
    Frames(2);
    Paint();
    EXPECT_EQ(decals.BrushPlace->Decal.Id, CMwId("Right")) << "the pipette takes what is there";
}

// Two decal models have pictures of the same names. Picking a decal on the map chooses its own model.
TEST_F(MapDecals, PickingADecalChoosesItsOwnModel)
{
    const CMwNodRef<CPlugDecalModel> sign = NewDecalModel();
    CSystemArchiveNod::SaveNodToFile(u"Decals\\Sign.DecalModel.Kvz", *sign, Environment.Files->GetDataFolder());
    CGameCtnEditorDecals& decals = Enter();
    const auto& articles = Environment.Ground.Collection->ArticleDecalList;
    ASSERT_EQ(articles.size(), 4u);
    // Selects the article object itself instead of searching by identifier, and returns the model
    // that the brush holds afterwards.
    const auto choose = [&](CGameCtnArticle* article) {
        GetScreen().GetInventory()->SetSelected(EInventory::Decals, article);
        Editor->OnArticleChosen();
        return decals.BrushPlace->Decal.Model;
    };
    // Two models with two pictures each give four articles. Numbers 1 and 3 belong to different
    // models, which the ASSERT_NE below confirms.
    const auto placed = choose(articles[3].Get());
    Paint();
    ASSERT_NE(choose(articles[1].Get()), placed);
    Keys->HeldKey = SInputKey("G");
    Frames(2);
    Paint();
    EXPECT_EQ(decals.BrushPlace->Decal.Model, placed);
}

TEST_F(MapDecals, AreSavedTogetherAsAMacroDecal)
{
    // Returns the message of the first step that refuses, or an empty string if the decals were
    // saved. The name is typed only after the save button has accepted the group and the picture.
    const auto save = [this](const char16_t* name) {
        Click("ButtonMacroDecalsSave_OnClick");
        const std::string refusal = TakeMessage(*App->BasicDialogs);
        if (!refusal.empty()) return refusal;
        Editor->MacroDecalsEditor_Text = name;
        Click("MacroDecalsEditor_OnSave");
        return TakeMessage(*App->BasicDialogs);
    };
    CGameCtnEditorDecals& decals = Enter();
    EXPECT_EQ(save(u"Arrows"), "No decals selected!");
    const SBitmapDecal decal{ { Arrow, CMwId("Left") }, PlaceAt({ 1, 0, 0 }) };
    // With a group in the brush, the first refusal is gone and the missing picture is the next
    // one.
    decals.SetPlaceGroup({ decal, decal });
    EXPECT_EQ(save(u"Arrows"), "No screenshot available. Take one first!");
    const CMwNodRef<CPlugBitmap> picture = new CPlugBitmap;
    picture->SetGeneratedImage({ 1, 0, 0, 1 }, 128, 128);
    // The order of the rows matters: the first "Arrows" creates the file, so the second one meets
    // a name that is taken.
    for (const auto& [name, answer] : { std::pair(u"", "Invalid filename"),
                                        { u"..\\Arrows", "Invalid filename" },
                                        { u"Arrows", "" },
                                        { u"Arrows", "A MacroDecal with this filename already exists" } }) {
        // Set before each attempt, so that none of them is refused for want of a picture.
        Editor->MacroDecalsIconPicture = picture->Image;
        EXPECT_EQ(save(name), answer);
    }
    const auto& articles = Environment.Ground.Collection->ArticleMacroDecalsList;
    ASSERT_EQ(articles.size(), 1u);
    EXPECT_TRUE(articles[0]->HasIcon());

    // Emptied so that the two decals counted at the end can only come from the saved article.
    decals.BrushPlace->GroupDecals.clear();
    Click("ButtonMacroDecalsOnClick");
    ASSERT_TRUE(GetScreen().SelectArticle(EInventory::MacroDecals, articles[0]->Ident));
    Editor->OnArticleChosen();
    EXPECT_EQ(decals.BrushPlace->GroupDecals.size(), 2u);
}

// The free camera control has to appear and vanish together with the particle editor.
TEST_F(MapDecals, ParticleEditorUsesItsOwnFreeCamera)
{
    Click("PrecalcParticleEditor_Init");
    ASSERT_TRUE(Editor->PrecalcParticleEditor);
    EXPECT_TRUE(Editor->FreeCameraControl);
    Click("PrecalcParticleEditor.Simulate");
    Frames(2);
    Click("PrecalcParticleEditor_Destroy");
    EXPECT_FALSE(Editor->PrecalcParticleEditor || Editor->FreeCameraControl);
}

TEST_F(MapDecals, ClickOnABlockOpensTheChoiceOfItsDecals)
{
    // Records the block for which the editor asks the user to choose decals. The other dialogs do
    // nothing.
    struct SDialogs : SMapEditorDialogs {
        void ShowHelp() override {}
        void ChooseSkin(CGameCtnBlock&) override {}
        void ChooseEventCards(CGameCtnBlock&) override {}
        void ChooseDecals(CGameCtnBlock& block) override { Asked = &block; }
        void EditSpecialProperty(CGameCtnBlock&) override {}
        void EditEventCardDecks() override {}
        void Close() override {}
        CGameCtnBlock* Asked = nullptr;
    } dialogs;
    CGameCtnBlock* const house =
        Map->Grid->CreateBlock(*Environment.House, { .Coord = { 1, 2, 1 }, .Dir = kNorth, .IsGround = true });
    ASSERT_TRUE(house);
    CRecordingViewport viewport; // this viewport says that the mouse points at the house
    App->Viewport = &viewport;
    viewport.Picker->Result.Corpus = Scene.Mobil->Item->GetCorpora()[0];
    viewport.Picker->Result.PickPosZ = Map->Grid->CoordToWorld({ 1, 2, 1 });
    Editor->Dialogs = &dialogs;
    // No key is held here, unlike in Enter, so the click goes to the block under the mouse.
    Click("ButtonInventoryDecalsOnClick");
    Paint();
    EXPECT_EQ(dialogs.Asked, house);

    CGameCtnBlockInfoMobil& object = *house->GetVariant()->GetMobilEntry(0, 0);
    for (const char* type : { "Dust", "Moss" }) {
        const auto& decals = object.SolidDecals.emplace_back(new CGameCtnSolidDecals);
        decals->TypeId = CMwId(type);
        decals->TypeIntensity = 2;
    }
    Environment.Ground.Collection->DecalsTypesId = { CMwId("Dust"), CMwId("Moss") };
    // Density counts from 0 and TypeIntensity from 1, so a Density of 1 finds the sets of
    // intensity 2. Type 1 is Moss, and its set 0 is the second entry of SolidDecals, hence a
    // DecalIndex of 1. A Density of 0 would need an intensity of 1, which neither set has.
    SetBlockDecals(*Editor, *house, { .MobilVariantIndex = 0, .DecalsTypeIndex = 1, .Density = 1, .Set = 0 });
    EXPECT_EQ(house->DecalIndex, 1u);
    SetBlockDecals(*Editor, *house, { .MobilVariantIndex = 0, .DecalsTypeIndex = 1, .Density = 0, .Set = 0 });
    EXPECT_EQ(house->DecalIndex, CGameCtnBlock::kNone) << "there are none so sparse";
    // The viewport and the dialogs are locals of this test, while the fixture's destructor still
    // closes the editor after they are gone.
    App->Viewport = nullptr;
    Editor->Dialogs = nullptr;
}
