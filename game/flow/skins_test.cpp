/*
 * Plays through the pages on which the player chooses and paints vehicle skins. SSkinPages builds
 * small menus and a title, starts the coroutine of the pages from a menu action, and runs it a few
 * frames after each press of a button. One fixture has a car with plain skin archives, the other a
 * car that can be painted. The tests then look at the page or dialog shown, the chooser, the
 * profile and the skin files.
 */
#include "game/dialogs/editing/menu_background.h"
#include "game/dialogs/player/profile_page.h"
#include "game/flow/main_loop.h"
#include "game/map/catalog/collection.h"
#include "game/menu_pages/platform/skin_pages.h"
#include "game/mobils/skins.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/titles/title.h"
#include "scene/vehicles/vehicle.h"
#include "scene/vehicles/visuals/vehicle_vis_model_handle.h"
#include "tests/painted_car.h"
#include "tests/skinned_vehicles.h"

namespace {

// The pages of skins in a title about one car.
struct SSkinPages {
    SSkinPages(SGameMenus& game, const SGameCtnIdentifier& car) : Game(game)
    {
        // The frames hold only the controls that the pages and the tests look up by name.
        Menus.Menus = NewMenu(R"(FrameEditors: Button CardSkinEditor
            FrameVehicleProfile: Button CardPaint, Button CardApplyAll, Button CardBack, Quad QuadBg
            FramePaintVehicle: Button ButtonBack, Button ButtonCustomColor0, Button ButtonCustomColor1, Button ButtonSave
            FrameProfile2: Button CardSkins)");
        AddEnvironment("Moon", car);
        // `Game` is the SGameMenus of the fixture, `Game.Game` the application, and the last
        // `Game` the state that belongs to it.
        Game.Game->Game.Title = Title.Get();
    }
    // The title refers to its collections by file, so the collection is saved first. The name
    // serves as both id and file name: "Moon" becomes Moon.Collection.Kvz, and a second
    // environment needs another name.
    void AddEnvironment(const char* name, const SGameCtnIdentifier& car)
    {
        const CMwNodRef<CGameCtnCollection> collection = new CGameCtnCollection;
        collection->CollectionId = CMwId(name);
        collection->VehicleIdent = car;
        CSystemFid& file =
            *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(Widen(name) + u".Collection.Kvz");
        CSystemArchiveNod::SaveNodToFid(file, *collection);
        Title->CollectionFids.emplace_back();
        Title->CollectionFids.back().Fid = &file;
    }
    // Does the work of the main loop: the action leaves a result in the menus, and that result
    // selects the coroutine to run. The new coroutine replaces the former one, so a test closes
    // its pages before it opens others.
    void Open(const char* action, EMenuResult result)
    {
        Menus.RunAction(action);
        EXPECT_EQ(Menus.MenuResult, result);
        Routine = RunMenuResult(*Game.Game, result);
        Step();
    }
    bool Step() // runs the pages for three frames; returns false when they have ended
    {
        bool isRunning = true;
        // One press may take several frames to have its effect. The loop stops at the end of the
        // coroutine, which must not be resumed again.
        for (int i = 0; i < 3 && isRunning; ++i) {
            isRunning = Routine.Resume();
            Game.Frame();
        }
        return isRunning;
    }
    // True means that the pages are still running, so a test that expects false from "CardBack"
    // checks that they have ended.
    bool Press(const char* button)
    {
        SGameMenus::Press(Menus.Menus, button);
        return Step();
    }
    // Dialogs live in menus of their own, where Press would not find their buttons.
    bool Answer(const char* button)
    {
        SGameMenus::Press(Game.Game->BasicDialogs->Dialogs, button);
        return Step();
    }
    CFastString GetPage() const { return SGameMenus::GetShown(Menus.Menus); }
    CFastString GetDialog() const { return SGameMenus::GetShown(Game.Game->BasicDialogs->Dialogs); }
    // Null while no chooser is open, for example in the painter. Each page gets its own chooser,
    // so fetch it again after a change of page.
    CGameMenuSkinChooser* GetChooser() const { return Menus.Part<CSkinPages>().GetChooser(); }
    CFastString GetSkin() const { return GetChooser() ? ToUtf8(GetChooser()->GetSkin()->Name) : ""; }

    SGameMenus& Game;
    // Initialized from `Game`, which therefore has to be declared first.
    CGameCtnMenus& Menus = *Game.Menus;
    const CMwNodRef<CGameDrovaTitle> Title = new CGameDrovaTitle;
    // Declared last, so that a coroutine that is still waiting is destroyed before the title it
    // works with.
    CMwRoutineOf<EMenuNext> Routine;
};

struct Skins : testing::Test, SGameMenus {
    Skins()
    {
        Cars.AddVehicle(*Game, "Car");
        // The order counts: the tests take `Cars.Skins[0]` for Blue and `Cars.Skins[1]` for Red.
        for (const char* name : { "Blue.zip", "Red.zip" }) Cars.AddSkin("Car", name, { { "Readme.txt", name } });
    }
    SSkinnedVehicles Cars;
    // Built before the body of the constructor runs, so the car's identifier is asked for before
    // the car is added.
    SSkinPages Pages{ *this, Cars.GetIdent("Car") };
};

struct PaintedSkins : testing::Test, SPaintedCar {
    // The base class is complete by now, so its `Car` can be used here.
    SSkinPages Pages{ *this, Car->Ident };
};

} // namespace

TEST_F(Skins, AreChosenFromTheEditorsPage)
{
    Menus->Background = &Menus->Part<CMenuBackground>();
    Pages.Open("MenuEditors_OnSkinEditor", EMenuResult::EditSkins);
    ASSERT_EQ(Pages.GetPage(), "FrameVehicleProfile");
    // The menus have a background of their own here, so the page hides its quad.
    EXPECT_FALSE(FindControlByName(Pages.Menus.FindPage("FrameVehicleProfile"), "QuadBg")->GetIsVisible());
    ASSERT_TRUE(Pages.GetChooser() && Pages.GetChooser()->GetArticle());
    Pages.GetChooser()->SelectSkin(Cars.Skins[1].Get());

    // Without a CHmsPaintDevice the painter cannot start, and the player gets a message.
    EXPECT_TRUE(Pages.Press("CardPaint"));
    EXPECT_EQ(Pages.GetDialog(), "FrameMessage");
    EXPECT_TRUE(Pages.Answer("ButtonOk"));
    EXPECT_EQ(Pages.GetSkin(), "Skins\\Red.zip");

    EXPECT_FALSE(Pages.Press("CardBack"));
    EXPECT_EQ(Pages.GetPage(), "FrameEditors");
    EXPECT_FALSE(Pages.GetChooser());
}

// Other players' skins with huge pictures are not worn, because the game would stand still while they are unpacked.
TEST_F(Skins, WithHugePicturesAreSlowToWear)
{
    // 25 << 20 is 26,214,400 bytes, or 25 MiB, for a single picture. The other skins hold only a
    // short text.
    Cars.AddSkin("Car", "Huge.zip", { { "Diffuse.dds", std::string(25 << 20, ' ') } });
    EXPECT_TRUE(IsSlowToWear(*Cars.Skins.back()));
    EXPECT_FALSE(IsSlowToWear(*Cars.Skins[0]));
}

TEST_F(Skins, ChosenOnTheProfilePageAreKept)
{
    Pages.Open("MenuProfile_ChooseSkin", EMenuResult::ChooseSkins);
    ASSERT_TRUE(Pages.GetChooser());
    // Painting is offered from the editors' page, not from the profile page.
    EXPECT_FALSE(Find(Menus->Menus, "CardPaint")->GetIsVisible());
    Pages.GetChooser()->SelectSkin(Cars.Skins[1].Get());
    // Leaving the page is what writes the choice to the profile.
    EXPECT_FALSE(Pages.Press("CardBack"));
    EXPECT_EQ(Pages.GetPage(), "FrameProfile2");
    const auto* const car = Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->FindVehicle(Cars.GetIdent("Car"));
    ASSERT_TRUE(car);
    EXPECT_EQ(car->Skin.Name, u"Skins\\Red.zip");

    std::filesystem::remove(Disk.Host / "user/Skins/Red.zip"); // it may come back
    Pages.Open("MenuProfile_ChooseSkin", EMenuResult::ChooseSkins);
    // The chooser still names the missing skin, so that opening and leaving the page does not lose
    // the choice.
    EXPECT_EQ(Pages.GetSkin(), "Skins\\Red.zip");

    // This `Press` is the one of SGameMenus, which runs no frames. Both presses therefore come
    // before the coroutine resumes, and it has to end although the page it returns to has already
    // been left.
    Press(Menus->Menus, "CardBack");
    Press(Menus->Menus, "CardSkins");
    EXPECT_FALSE(Pages.Step()) << "the next page has its result already";
}

// The player chooses skins for the vehicles that are driven: the vehicle of the title or, if the title has none, the
// vehicles of its environments.
TEST_F(Skins, AreOfferedForTheVehiclesOfTheTitle)
{
    Cars.AddVehicle(*Game, "Truck");
    Cars.AddSkin("Truck", "Rust.zip", { { "Readme.txt", "Rust" } });
    // The title's environment still names the car, but the default vehicle takes precedence over
    // it.
    Game->Game.DefaultVehicle = Cars.GetIdent("Truck");
    Pages.Open("MenuProfile_ChooseSkin", EMenuResult::ChooseSkins);
    ASSERT_TRUE(Pages.GetChooser() && Pages.GetChooser()->GetArticle());
    EXPECT_EQ(Pages.GetChooser()->GetArticle()->Ident, Cars.GetIdent("Truck"));
    Pages.Press("CardBack");

    Game->Game.DefaultVehicle = {};
    // With no default vehicle, the choices follow the order of the environments: Moon's car, then
    // Mars's truck.
    Pages.AddEnvironment("Mars", Cars.GetIdent("Truck"));
    Pages.Open("MenuProfile_ChooseSkin", EMenuResult::ChooseSkins);
    ASSERT_TRUE(Pages.GetChooser());
    const auto choices = Pages.GetChooser()->GetChosenSkins();
    ASSERT_EQ(choices.size(), 2u);
    EXPECT_EQ(choices[0].Vehicle, Cars.GetIdent("Car"));
    EXPECT_EQ(choices[1].Vehicle, Cars.GetIdent("Truck"));
    Pages.Press("CardBack");
}

TEST_F(PaintedSkins, AreSeenInTheChooserOnceTheyAreSaved)
{
    const CSystemPackDesc& red = WriteSkin("Red.zip", Skin(0xFFFF0000));
    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    Game->Game.LocalPlayer = player.Get();
    // Name and checksum together identify the skin, so the chooser opens with it and the player
    // wears it.
    Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(Car->Ident).Skin = { red.Name, red.Checksum };
    player->FillFromProfile(*Profile);
    ASSERT_EQ(player->Skins.size(), 1u);
    // A copy, because saving changes the checksum in place.
    const SSha256 former = player->Skins[0].Skin.Checksum;
    // Goes from the preview vehicle to the first pixel of its paint. It looks up the chooser on
    // each call, because the painter closes the old one, and may only be called while a chooser is
    // open.
    const auto getColor = [this] {
        const auto& look = *Pages.GetChooser()->Preview.GetVehicle()->VehicleVisModelhandle->GetModel();
        CPlugMaterial& paint = *look.InstanceQuality.Solid->Materials[0];
        return paint.GetShader()->BitmapApply[0]->Bitmap->Image->GetPixel(0, 0);
    };
    Pages.Open("MenuEditors_OnSkinEditor", EMenuResult::EditSkins);
    EXPECT_EQ(getColor(), 0xFFFF0000);
    Pages.Press("CardPaint");
    Pages.Press("ButtonCustomColor1");
    Pages.Press("ButtonSave");
    EXPECT_NE(player->Skins[0].Skin.Checksum, former) << "others look for what the player wears now";
    EXPECT_EQ(player->NetLevel, u32(kPlayerAll));
    // The painting has been saved, so leaving asks no question. If a dialog does come, its name is
    // printed by the next check.
    Pages.Press("ButtonBack");
    ASSERT_TRUE(Pages.GetChooser()) << Pages.GetDialog();
    // The preview must show the repainted file and not the red picture loaded before.
    EXPECT_EQ(getColor(), 0xA6FFFFFF);
    Pages.Press("CardBack");
}

TEST_F(PaintedSkins, LeavingThePainterReturnsToTheSkinChooser)
{
    WriteSkin("Blue.zip", Skin(0xFF0000FF));
    CSystemPackDesc& red = WriteSkin("Red.zip", Skin(0xFFFF0000));
    Pages.Open("MenuEditors_OnSkinEditor", EMenuResult::EditSkins);
    Pages.GetChooser()->SelectSkin(&red);
    EXPECT_TRUE(Pages.Press("CardPaint"));
    EXPECT_EQ(Pages.GetPage(), "FramePaintVehicle");
    EXPECT_FALSE(Pages.GetChooser());
    EXPECT_TRUE(Pages.Press("ButtonBack"));
    EXPECT_EQ(Pages.GetChooser()->GetSkin(), &red) << "nothing was painted";

    // This time something is painted and not saved, so leaving has to be confirmed.
    Pages.Press("CardPaint");
    Pages.Press("ButtonCustomColor0");
    Pages.Press("ButtonBack");
    EXPECT_EQ(Pages.GetDialog(), "FrameAskYesNo");
    Pages.Answer("ButtonNo");
    EXPECT_EQ(Pages.GetPage(), "FramePaintVehicle");
    EXPECT_FALSE(Menus->ResumeMenus()) << "a link does not throw the painting away";
    // No button was pressed since the "No": the attempt to resume the menus has brought the
    // question back, and this answers it.
    Pages.Answer("ButtonYes");
    EXPECT_EQ(Pages.GetPage(), "FrameVehicleProfile");
    // The unsaved paint is gone and the chooser is back at the skin it started from.
    EXPECT_EQ(Pages.GetChooser()->GetSkin(), &red);
    EXPECT_FALSE(Pages.Press("CardBack"));
}

TEST_F(PaintedSkins, TheChooserFollowsAddedAndDeletedSkinFiles)
{
    WriteSkin("Blue.zip", Skin(0xFF0000FF));
    CSystemPackDesc& red = WriteSkin("Red.zip", Skin(0xFFFF0000));
    Pages.Open("MenuEditors_OnSkinEditor", EMenuResult::EditSkins);
    Pages.GetChooser()->SelectSkin(&red);
    Pages.Press("CardPaint");
    // The files change while the painter is open, so the chooser has to read the folder again when
    // it returns.
    std::filesystem::remove(Disk.Host / "user/Skins/Vehicles/Car/Red.zip");
    Disk.Write("user/Skins/Vehicles/Car/Green.zip", Skin(0xFF00FF00));
    Pages.Press("ButtonBack");
    // The chosen skin no longer exists, and the choice falls back to the first one left.
    EXPECT_EQ(Pages.GetSkin(), "Skins\\Vehicles\\Car\\Blue.zip");
    // Blue and Red, less Red, plus Green.
    ASSERT_EQ(Car->SkinPackDescs.size(), 2u);
    EXPECT_EQ(Car->SkinPackDescs[1]->Name, u"Skins\\Vehicles\\Car\\Green.zip");
    Pages.Press("CardBack");
}
