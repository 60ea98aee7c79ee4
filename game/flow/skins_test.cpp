#include "game/dialogs/player/profile_page.h"
#include "game/flow/main_loop.h"
#include "game/map/catalog/collection.h"
#include "game/menu_pages/platform/skin_pages.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/titles/title.h"
#include "tests/game_menus.h"
#include "tests/skinned_vehicles.h"

namespace {

// The menus of a title about one car, which has two skins.
struct Skins : testing::Test, SGameMenus {
    Skins()
    {
        Menus->Menus = NewMenu(R"(FrameEditors: Button CardSkinEditor
            FrameVehicleProfile: Button CardPaint, Button CardApplyAll, Button CardBack
            FramePaintVehicle: Button ButtonBack
            FrameProfile2: Button CardSkins)");
        Cars.AddVehicle(*Game, "Car");
        for (const char* name : { "Blue.zip", "Red.zip" }) Cars.AddSkin("Car", name, { { "Readme.txt", name } });
        const CMwNodRef<CGameCtnCollection> collection = new CGameCtnCollection;
        collection->CollectionId = CMwId("Moon");
        collection->VehicleIdent = Cars.GetIdent("Car");
        CSystemFid& file = *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Moon.Collection.Kvz");
        CSystemArchiveNod::SaveNodToFid(file, *collection);
        Title->CollectionFids.emplace_back();
        Title->CollectionFids[0].Fid = &file;
        Game->Game.Title = Title.Get();
    }
    void Run(u32 result)
    {
        EXPECT_EQ(Menus->MenuResult, result);
        Routine = RunMenuResult(*Game, result);
        Step();
    }
    bool Step() // false: it has ended
    {
        bool isRunning = true;
        for (int i = 0; i < 3 && isRunning; ++i) {
            isRunning = Routine.Resume();
            Frame();
        }
        return isRunning;
    }
    CGameMenuSkinChooser* GetChooser() const { return Menus->Part<CSkinPages>().GetChooser(); }
    CFastString GetSkin() const { return ToUtf8(GetChooser()->GetSkin()->Name); }

    SSkinnedVehicles Cars;
    const CMwNodRef<CGameDrovaTitle> Title = new CGameDrovaTitle;
    CMwRoutineOf<EMenuNext> Routine;
};

} // namespace

TEST_F(Skins, AreChosenAndPaintedFromTheEditorsPage)
{
    Menus->RunAction("MenuEditors");
    Press(Menus->Menus, "CardSkinEditor");
    Run(16);
    ASSERT_EQ(GetShown(Menus->Menus), "FrameVehicleProfile");
    ASSERT_TRUE(GetChooser() && GetChooser()->GetArticle());
    EXPECT_TRUE(Find(Menus->Menus, "CardPaint")->GetIsVisible());
    GetChooser()->SelectSkin(Cars.Skins[1].Get());

    // Nothing can be painted on this screen.
    Press(Menus->Menus, "CardPaint");
    EXPECT_TRUE(Step());
    EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "FrameMessage");
    Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    EXPECT_TRUE(Step());
    EXPECT_EQ(GetSkin(), "Skins\\Red.zip");

    Press(Menus->Menus, "CardBack");
    EXPECT_FALSE(Step());
    EXPECT_EQ(GetShown(Menus->Menus), "FrameEditors");
    EXPECT_FALSE(GetChooser());
}

TEST_F(Skins, OfTheProfileAreKept)
{
    Menus->RunAction("MenuProfile_ChooseSkin");
    Run(15);
    ASSERT_TRUE(GetChooser());
    EXPECT_FALSE(Find(Menus->Menus, "CardPaint")->GetIsVisible());
    GetChooser()->SelectSkin(Cars.Skins[1].Get());
    Press(Menus->Menus, "CardBack");
    EXPECT_FALSE(Step());
    EXPECT_EQ(GetShown(Menus->Menus), "FrameProfile2");
    const auto* const car = Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->FindVehicle(Cars.GetIdent("Car"));
    ASSERT_TRUE(car);
    EXPECT_EQ(car->Skin.Name, u"Skins\\Red.zip");

    Menus->RunAction("MenuProfile_ChooseSkin");
    Run(15);
    EXPECT_EQ(GetSkin(), "Skins\\Red.zip");
}
