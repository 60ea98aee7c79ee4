/*
 * Drives the skin chooser as a player would, with simulated key presses, and checks the current
 * skin, the chosen skins, the exported files and the state of the preview. A fixture sets up a
 * game with two vehicles. The tests add skins or characters first, then open a chooser on a shared
 * card, and then press keys or call the chooser directly. Each key press also runs one frame,
 * because a shortcut may do its work in Update and not in the input event.
 */
#include "game/asset_editors/skins/skin_chooser.h"

#include "control/lists/list_item.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "input/keys.h"
#include "plug/character/char_phy_model.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/scene3d.h"
#include "system/packs/pack_manager.h"
#include "tests/character_model.h"
#include "tests/game_menus.h"
#include "tests/skinned_vehicles.h"
#include "tests/tiny_picture.h"

namespace {

struct SkinChoosers : testing::Test, SGameMenus {
    SkinChoosers()
    {
        Cars.AddVehicle(*Game, "Car");
        Cars.AddVehicle(*Game, "Boat");
    }
    // Passes the vehicles without a chosen skin, in the order of the names, which is also the
    // order of the indices that the tests use. A second call builds the new chooser before the
    // reference lets go of the former one, so for a moment both work on the same card.
    CGameMenuSkinChooser& Open(std::vector<const char*> vehicles, bool isForPainter = true)
    {
        CGameMenuSkinChooser::SOptions options{ .IsForPainter = isForPainter };
        for (const char* name : vehicles) options.ChosenSkins.push_back({ Cars.GetIdent(name) });
        Chooser = new CGameMenuSkinChooser(*Game, {}, Card.Get(), options);
        return *Chooser;
    }
    // Needs an open chooser. The held key is released before Update runs, so a shortcut must be
    // recognised during OnInputEvent, even if it acts later. The key code travels in the upper 16
    // bits of the event's value.
    void Press(SInputKey key, SDL_Scancode with = SDL_SCANCODE_LCTRL)
    {
        Window.Keys[with] = true;
        Chooser->OnInputEvent({ ::Input("_TextChar"), key << 16 });
        Window.Keys[with] = false;
        Chooser->Update(Time += 10);
    }
    CFastString GetSkin() const { return Chooser->GetSkin() ? ToUtf8(Chooser->GetSkin()->Name) : "none"; }

    SSkinnedVehicles Cars;
    const CMwNodRef<CGameMenuFrame> Card = CreateControl<CGameMenuFrame>();
    CMwNodRef<CGameMenuSkinChooser> Chooser;
    // Starts above 0 because the preview takes a last time of 0 to mean that no frame has run yet.
    u32 Time = 1;
};

} // namespace

TEST_F(SkinChoosers, CycleThroughSkinsWithTheArrowKeys)
{
    for (const char* name : { "Blue.zip", "Red.zip" }) Cars.AddSkin("Car", name, { { "Readme.txt", name } });
    Open({ "Unknown", "Car", "Boat" });
    // "Unknown" is dropped, so index 0 is the car and index 1 is the boat.
    EXPECT_EQ(Chooser->GetChosenSkins().size(), 2u);
    EXPECT_EQ(GetSkin(), "Skins\\Blue.zip");
    Press(SInputKey("RIGHT"));
    EXPECT_EQ(GetSkin(), "Skins\\Red.zip");
    // With two skins, a step to the right from the last one wraps to the first, and a step to the
    // left from the first one wraps to the last.
    Press(SInputKey("RIGHT"));
    EXPECT_EQ(GetSkin(), "Skins\\Blue.zip");
    Press(SInputKey("LEFT"));
    EXPECT_EQ(GetSkin(), "Skins\\Red.zip");
    EXPECT_EQ(Chooser->GetChosenSkins()[0].Skin, Chooser->GetSkin());

    // The boat has no skins, index 7 is past the last vehicle, and the last chooser has no
    // vehicles at all. Stepping through skins must cope with an empty list in each case.
    Chooser->SelectVehicle(1);
    Press(SInputKey("RIGHT"));
    EXPECT_EQ(GetSkin(), "none");
    Chooser->SelectVehicle(7);
    Press(SInputKey("LEFT"));
    Open({});
    Press(SInputKey("RIGHT"));
    EXPECT_EQ(GetSkin(), "none");
}

TEST_F(SkinChoosers, ApplyASkinToAllVehiclesThatOfferIt)
{
    CSystemPackDesc& red = Cars.AddSkin("Car", "Red.zip", { { "Readme.txt", "red" } });
    Cars.AddSkin("Car", "Blue.zip", { { "Readme.txt", "blue" } });
    // Both vehicles now share the same red pack, while only the car offers the blue one. The
    // button for applying to all is therefore shown for red and hidden after the step to blue.
    Cars.GetArticle("Boat").AddSkin(red);
    const CMwNodRef<CControlFrame> button = CreateControl<CControlFrame>();
    button->Id = CMwId("CardApplyAll");
    Card->AddControl(*button);
    Open({ "Car", "Boat" }, false);
    EXPECT_TRUE(button->GetIsVisible());
    Chooser->ApplySkinToAll();
    EXPECT_EQ(Chooser->GetChosenSkins()[1].Skin.Get(), &red);
    Press(SInputKey("RIGHT"));
    EXPECT_FALSE(button->GetIsVisible());
}

TEST_F(SkinChoosers, ExportSkinDrafts)
{
    // Both names mark drafts, but only the first archive has a TGA picture. It is also the first
    // skin of the car, so it is the current one when the chooser opens.
    CSystemPackDesc& draft = Cars.AddSkin("Car", "#Red.zip", { { "Skin.tga", TinyPicture() } });
    CSystemPackDesc& empty = Cars.AddSkin("Car", "#Blue.zip", { { "Skin.dds", "" } });
    EXPECT_EQ(CGameMenuSkinChooser::CheckSkinArchive(&draft), u"");
    EXPECT_EQ(CGameMenuSkinChooser::CheckSkinArchive(&empty), u"Error. Skin starts with '#' but has no tga.");
    Open({ "Car" });
    Press(SInputKey("P"));
    EXPECT_TRUE(std::filesystem::exists(Disk.Host / "user/Skins/Red.zip"));
    // The two drafts and the exported copy, which comes last. The copy's name is that of the draft
    // without the '#'.
    ASSERT_EQ(Cars.GetArticle("Car").SkinPackDescs.size(), 3u);

    // When an artist exports a skin again, the vehicles that wear it get the new version.
    const CSystemPackDesc& copy = *Cars.GetArticle("Car").SkinPackDescs[2];
    // Taken by value, since the second export changes the checksum in the object that `copy`
    // refers to.
    const SSha256 former = copy.Checksum;
    auto& worn = Profile->VehiclesSettings->GetVehicle(Cars.GetIdent("Boat")).Skin;
    worn.Checksum = former;
    // The picture stays the same, so the added text file is what gives the archive another
    // checksum.
    draft.GetFid()->WriteContent(ZipOf({ { "Skin.tga", TinyPicture() }, { "Readme.txt", "new" } }));
    Press(SInputKey("P"));
    EXPECT_NE(copy.Checksum, former);
    EXPECT_EQ(worn.Checksum, copy.Checksum);
    // The second export renews the existing entry and does not add a fourth.
    EXPECT_EQ(Cars.GetArticle("Car").SkinPackDescs.size(), 3u);
    EXPECT_EQ(Chooser->TakeMessage(), u"");
}

TEST_F(SkinChoosers, KeysChangeTheVehiclePreview)
{
    Open({ "Car" });
    const SVehicleVis* const car = Chooser->Preview.GetVehicle()->GetVis();
    ASSERT_TRUE(car);
    Press(SInputKey("D"));
    EXPECT_EQ(car->CurState.DamageLevels[4], 1);
    CPlugVehiclePhyModel& model = *Chooser->Preview.GetVehicle()->PhyModel;
    ASSERT_TRUE(model.IsWheelSteering(0));
    // A wheel without a radius must still steer, but its rotation has to stay at 0 while wheel 1
    // rolls.
    model.Wheels[0].Radius = 0;
    Press(SInputKey("T"));
    // The steering swings between -30 and 30 degrees: it is at one end after 3000 ms, at the other
    // after 4500 ms, and back in the middle 750 ms later.
    for (const auto& [time, angle] : { std::pair(3000u, -kPi / 6), { 4500, kPi / 6 }, { 5250, 0.f } }) {
        Chooser->Update(time);
        EXPECT_NEAR(car->CurState.Wheels[0].SteerAngle, angle, 1e-5f);
    }
    EXPECT_EQ(car->CurState.Wheels[0].RotAngle, 0);
    EXPECT_GT(car->CurState.Wheels[1].RotAngle, 0);

    EXPECT_FALSE(Chooser->Preview.Settings.KeysHelp);
    Press(SInputKey("H"));
    EXPECT_FALSE(Chooser->Preview.Settings.KeysHelp);
    EXPECT_TRUE(Chooser->Preview.Settings.Helpers);
    Press(SInputKey("X"));
    EXPECT_NE(Chooser->Preview.GetText().find(u"cPrim="), CFastStringInt::npos);
}

TEST_F(SkinChoosers, PlayTheCharacterAnimationOnTheTurntable)
{
    Cars.AddCharacter(*Game, "Pilot");
    Open({ "Pilot" });
    ASSERT_TRUE(Chooser->Preview.Settings.Turntable);
    const SCharVisInstance& shown = *Chooser->Preview.GetCharacter()->GetCharVis();
    float latest = 0;
    for (u32 i = 0; i < 10; ++i) {
        Chooser->Update(Time += 10);
        ASSERT_TRUE(shown.GetAnimLink());
        // Keeps the highest time, so an animation that loops back to its start does not spoil the
        // result. Ten frames of 10 ms give about 90 ms, as the first frame counts no time. If
        // turning the character restarted the animation, the time would stay near one frame and
        // miss the 0.05 s.
        latest = std::max(latest, shown.GetAnimLink()->Layers[0].Node.Player.Time);
    }
    EXPECT_GT(latest, 0.05f);
    EXPECT_GT(shown.State.Yaw, 0);
}

TEST_F(SkinChoosers, KeysChangeTheCharacterPreview)
{
    Cars.AddCharacter(*Game, "Pilot");
    Open({ "Pilot" });
    ASSERT_TRUE(Chooser->Preview.GetCharacter());
    ASSERT_TRUE(Chooser->Preview.GetCharacter()->GetCharVis());
    // For a character the same key posts an event and leaves the damage setting alone.
    Press(SInputKey("D"));
    const auto& events = Chooser->Preview.GetScene()->GetManager<CSceneMgrCharVis>()->Events.Events;
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].Type, 7u);
    EXPECT_FALSE(Chooser->Preview.Settings.Damaged);
    for (u32 i = 0; i < 3; ++i) Press(SInputKey("T"));
    EXPECT_EQ(Chooser->Preview.Settings.Team, 0u);
    // The energy step must still be 0 when S is pressed with shift in place of control.
    Press(SInputKey("S"), SDL_SCANCODE_LSHIFT);
    EXPECT_EQ(Chooser->Preview.Settings.EnergyStep, 0u);
}
