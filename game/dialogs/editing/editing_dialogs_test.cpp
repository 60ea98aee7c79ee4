/*
 * Tests the map editor's menu and its dialogs for shadow quality and for the special properties of
 * blocks. Each test builds small menus from text, opens a dialog through its part, presses buttons
 * or runs actions by name, and then checks the answer, the controls or the edited object. The Show
 * methods of the editor menu return a pointer to the answer, so a test can hold it and watch the
 * value change when a button is pressed.
 */
#include "game/dialogs/editing/editor_menus.h"
#include "game/dialogs/editing/shadow_quality.h"
#include "game/dialogs/editing/special_property.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "hms/lightmap/light_map.h"
#include "plug/character/char_phy_special_property.h"
#include "system/config/config.h"
#include "system/config/config_display.h"
#include "tests/cards.h"
#include "tests/game_menus.h"

namespace {

struct EditorDialogs : testing::Test, SGameMenus {
    EditorDialogs()
    {
        Map->OnCreate();
        // Makes this the game's current map, so that changes to it, such as new shadows, affect
        // the dialogs under test.
        Game->Game.Map = Map.Get();
    }
    const CMwNodRef<CGameCtnChallenge> Map = new CGameCtnChallenge;
};

} // namespace

TEST_F(EditorDialogs, MenuButtonsReturnTheirAnswerCodes)
{
    constexpr std::pair<const char*, u32> kButtons[] = {
        { "ButtonEditComments", 38 },   { "ButtonChallengeType", 39 }, { "ButtonChallengeObjectives", 40 },
        { "ButtonEditSnapCamera", 41 }, { "ButtonSetDifficulty", 42 }, { "ButtonChooseMusic", 43 },
        { "ButtonPassword", 44 },       { "ButtonReturn", 46 },        { "ButtonPlayMapWithMode", 50 },
    };
    for (const auto& [button, code] : kButtons) {
        // Each menu has just the button under test, and is built anew because pressing the button
        // closes the dialog.
        Menus->Dialogs = NewMenu(std::string("FrameDialogEditorAdditionalMenu: Button ") + button);
        const auto answer = Menus->Part<CEditorMenus>().DialogEditorAdditionalMenu_Show();
        // The answer is 0 until a button is pressed; the same pointer then gives the button's
        // code.
        EXPECT_EQ(*answer, 0u);
        Press(Menus->Dialogs, button);
        EXPECT_EQ(*answer, code) << button;
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
    }
    Menus->Dialogs = NewMenu("FrameDialogEditorEraseAll: Button ButtonReturn");
    // Gives the code of ButtonReturn at once, without waiting for a button.
    EXPECT_EQ(*Menus->Part<CEditorMenus>().DialogEditorEraseAll_Show(), 46u) << "no map is edited";
    // The steps add up: three times up gives 3 for Z, and once left gives -1 for X.
    for (const char* key : { "Up", "Up", "Up", "Left" })
        Menus->RunAction(std::string("DialogEditorShiftTrack_On") + key);
    EXPECT_EQ(Menus->Part<CEditorMenus>().LastShiftZ, 3);
    EXPECT_EQ(Menus->Part<CEditorMenus>().LastShiftX, -1);
}

// The code that waits for the menu gets the answer of the dialog that was opened from the menu.
TEST_F(EditorDialogs, ShadowsAreChosenByTheirQuality)
{
    constexpr std::pair<const char*, EHmsLightMapQuality> kButtons[] = {
        { "ButtonVeryFast", EHmsLightMapQuality::VeryFast },  { "ButtonFast", EHmsLightMapQuality::Fast },
        { "ButtonDefault", EHmsLightMapQuality::Default },    { "ButtonHighQuality", EHmsLightMapQuality::High },
        { "ButtonUltraQuality", EHmsLightMapQuality::Ultra },
    };
    std::string frames = "FrameDialogEditorAdditionalMenu: Button ButtonReturn\nFrameDialogComputeShadowsQuality:";
    // Lists all the quality buttons in the second frame, so that one menu serves every round
    // below.
    for (const auto& [button, quality] : kButtons) frames += std::string(" Button ") + button + ',';
    Menus->Dialogs = NewMenu(frames);
    // Without this setting the button for ultra quality is hidden, as is checked further down.
    Config->Display->LightMapQualityUltra = true;
    auto& dialog = Menus->Part<CShadowQualityDialog>();
    for (const auto& [button, quality] : kButtons) {
        const auto answer = Menus->Part<CEditorMenus>().DialogEditorAdditionalMenu_Show();
        // Opens the second dialog from the menu while `answer` still belongs to the menu. The
        // button pressed there must set this answer to kShadows, and the quality itself is asked
        // of the dialog.
        Menus->RunAction("DialogEditorAdditionalMenu_OnComputeShadows");
        EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogComputeShadowsQuality");
        Press(Menus->Dialogs, button);
        EXPECT_EQ(*answer, CEditorMenus::kShadows);
        EXPECT_EQ(dialog.GetQuality(), quality);
    }
    auto question = Game->DialogChooseShadowQuality();
    EXPECT_TRUE(question.Resume());
    EXPECT_TRUE(Find(Menus->Dialogs, "ButtonVeryFast")->IsReadOnly) << "not when a map is saved";
    EXPECT_FALSE(Find(Menus->Dialogs, "ButtonFast")->IsReadOnly);

    // If the map has shadows already, only better ones can be chosen.
    Map->Decoration = new CGameCtnDecoration;
    Map->Decoration->OnCreate();
    // Gives the map shadows of high quality: a light map in the decoration's mood, with a cache
    // that is filled for the light map's own key and parameters.
    const CMwNodRef<CHmsLightMap> lightMap = new CHmsLightMap;
    Map->Decoration->DecoMood->HmsLightMap.Nod = lightMap;
    lightMap->LoadedCache = new CHmsLightMapCache;
    lightMap->Param.OutsideBlockMode = 1;
    lightMap->LoadedCache->Fill(lightMap->MapKey, lightMap->Param, EHmsLightMapQuality::High, {});
    // The checks below depend on this quality, so the test stops here if the map does not report
    // it.
    ASSERT_EQ(Map->GetLightMapQuality(), EHmsLightMapQuality::High);
    dialog.DialogComputeShadowsQuality_Show(true);
    // The present quality is locked too: with High computed, only Ultra is left to choose.
    for (const auto& [button, quality] : kButtons)
        EXPECT_EQ(Find(Menus->Dialogs, button)->IsReadOnly, quality != EHmsLightMapQuality::Ultra) << button;
    // Switching the setting off hides the button altogether, instead of making it read-only.
    Config->Display->LightMapQualityUltra = false;
    dialog.DialogComputeShadowsQuality_Show(true);
    EXPECT_FALSE(Find(Menus->Dialogs, "ButtonUltraQuality")->GetIsVisible());
    // Shadows of a changed map no longer count, so High can be chosen again although the cache
    // still holds it.
    Map->IsModified = true; // the map was changed after its shadows were computed
    dialog.DialogComputeShadowsQuality_Show(true);
    EXPECT_FALSE(Find(Menus->Dialogs, "ButtonHighQuality")->IsReadOnly);
}

TEST_F(EditorDialogs, EditsTheSpecialPropertyOfABlock)
{
    Menus->Dialogs = NewMenu(R"(
        FrameDialogEditWaypointSpecialProperty: Entry EntryOrder, Button ButtonCustom, Button ButtonDefault, Button ButtonOk, Button ButtonCancel
        FrameDialogEditCharPhySpecialProperty: Entry EntryTurboVal, Entry EntrySpeedUpCoef)");
    CMwNodRef<CGameCtnBlock> block = new CGameCtnBlock;
    auto& dialog = Menus->Part<CSpecialPropertyDialog>();
    // A block without a block info gets its answer at once.
    EXPECT_EQ(*dialog.DialogEditBlockSpecialProperty_Show(*block), 2u) << "it has no property at all";
    block->BlockInfo = new CGameCtnBlockInfoClassic;
    block->BlockInfo->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    // The numbers tell the sources apart: 5 is the default of the block info, 7 is what the player
    // enters, and 0 from `edit` means that the block has no property of its own.
    block->BlockInfo->WaypointSpecialProperty->Order = 5;
    // Opens the dialog, presses the buttons in order and returns the order number that the block
    // itself then has. The last button must close the dialog.
    const auto edit = [&](std::initializer_list<const char*> buttons) {
        dialog.DialogEditBlockSpecialProperty_Show(*block);
        for (const char* button : buttons) {
            Press(Menus->Dialogs, button);
            // The entry is written after the press, when the dialog shows the custom property. The
            // member owner is the object that the entry edits. Comparing with a std::string
            // compares the text, not the pointers.
            if (button == std::string("ButtonCustom"))
                WriteMember(*Find(Menus->Dialogs, "EntryOrder")->GetMemberOwner(), "Order", 7u);
        }
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
        return block->WaypointSpecialProperty ? block->WaypointSpecialProperty->Order : 0;
    };
    // The four calls build on each other: a cancelled edit leaves no property, a confirmed one
    // stores 7, cancelling the return to the default keeps 7, and confirming it removes the
    // block's property.
    EXPECT_EQ(edit({ "ButtonCustom", "ButtonCancel" }), 0u);
    EXPECT_EQ(edit({ "ButtonCustom", "ButtonOk" }), 7u);
    EXPECT_EQ(edit({ "ButtonDefault", "ButtonCancel" }), 7u);
    EXPECT_EQ(edit({ "ButtonDefault", "ButtonOk" }), 0u);
    // Editing one block must not change the block info, which holds the default.
    EXPECT_EQ(block->BlockInfo->WaypointSpecialProperty->Order, 5u);

    // Exchanges the kind of property, so that the same Show call now has to open the other frame.
    block->BlockInfo->WaypointSpecialProperty = {};
    block->BlockInfo->CharPhySpecialProperty = new CPlugCharPhySpecialProperty;
    block->BlockInfo->CharPhySpecialProperty->SpecialType = CPlugCharPhySpecialProperty::Turbo;
    dialog.DialogEditBlockSpecialProperty_Show(*block);
    // For Turbo, the entry for the turbo value is shown and the one for another type is hidden.
    EXPECT_TRUE(Find(Menus->Dialogs, "EntryTurboVal")->GetIsVisible());
    EXPECT_FALSE(Find(Menus->Dialogs, "EntrySpeedUpCoef")->GetIsVisible());
    block = {}; // the block is removed while the dialog is open
    // This frame was built without buttons, so the action is run by name. It must close the dialog
    // even though the block is gone.
    Menus->RunAction("DialogEditBlockSpecialProperty_OnOk");
    EXPECT_EQ(GetShown(Menus->Dialogs), "");
}
