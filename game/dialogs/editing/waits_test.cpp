/*
 * Checks one contract for many dialogs: the routine that waits for an answer owns the open dialog.
 * Each case runs twice, first against an empty menu, where the routine must end on its first step,
 * then against a menu with the named frame, where it must wait until it is destroyed. The browser
 * state is checked along the way, and the skin dialog must also leave the article and the preview
 * at the current skin.
 */
#include "game/application/ctn_app.h"
#include "game/application/script_editor.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/editing/choose_pack.h"
#include "game/dialogs/editing/choose_skin.h"
#include "game/dialogs/editing/map_choices.h"
#include "game/dialogs/editing/pack_choices.h"
#include "game/drovalink/browser.h"
#include "hms/lightmap/quality.h"
#include "plug/skin/game_skin.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/game_menus.h"
#include "tests/members.h"
#include "tests/pages.h"

// A dialog closes when the routine that waits for it is destroyed. A routine whose dialog is missing in the menu file
// ends at once.
TEST(DialogRoutines, CloseTheirDialogsWhenDestroyed)
{
    // The fixtures are built once and shared by the cases, and the loop replaces just the menu
    // under test.
    SGameMenus game;
    CSystemPackDesc& pack = CSystemPackManager::s_Instance->FindOrCreatePackDesc({ 5 }, u"Skins\\Red.zip", nullptr);
    const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
    article->GameSkin = new CPlugGameSkin;
    article->AddSkin(pack);
    article->CurrentSkin = 0;
    const CMwNodRef<CGameCtnMenus> menus = game.Menus.Get();
    // Starts at a value that is no skin index, so that the 0 expected at the end proves that the
    // callback ran.
    s32 preview = -1;
    const CSkinDialog::SQuestion skins{ .Article = article, .Preview = [&](u32 skin) { preview = s32(skin); } };
    SScriptToEdit script{ .Script = new CPlugFileTextScript };
    script.Params.KeepSource = true;

    const CTestPageHost web;
    const CMwNodRef<CControlFrame> browserFrame = CreateControl<CControlFrame>();
    game.Game->SystemOverlay->GetDrovalinkBrowser()->Attach(browserFrame.Get());
    // Reads the flag anew at each call, because the skin dialog changes it while it is open.
    const auto hasBrowser = [&] {
        return Member<bool>(*game.Game->SystemOverlay->GetDrovalinkBrowser(), "Drovalink_Enabled");
    };

    // Gives routines with different results one common type. The routine is taken by value, so the
    // wrapper owns it, and destroying the wrapper destroys the inner routine and closes its
    // dialog.
    const auto run = []<class T>(CMwRoutineOf<T> routine) -> CMwRoutine { co_await std::move(routine); };
    // Ask makes a new routine at each call, since each case needs two. IsOfSystem marks dialogs
    // that live in SystemDialogs instead of Dialogs.
    const struct {
        const char* Frame;
        std::function<CMwRoutine()> Ask;
        bool IsOfSystem = false;
    } cases[] = {
        { "FrameDialogCardGrid",
          [&] { return run(CCardGridDialog::DialogCardGridLocal(menus, { .Nods = { article.Get() } })); } },
        { "FrameDialogAskIncreaseCacheSize", [&] { return run(game.Game->DialogAskIncreaseCacheSize(1, 2, 3)); } },
        { "FrameDialogComputeShadowsQuality", [&] { return run(game.Game->DialogChooseShadowQuality()); } },
        { "FrameDialogChooseCollection", [&] { return run(game.Game->DialogChooseCollection()); } },
        { "FrameDialogChooseMapTypeForEditorSimple",
          [&] { return run(CNewMapDialogs::DialogChooseMapTypeForEditorSimple(menus)); } },
        { "FrameDialogChooseSkin", [&] { return run(CSkinDialog::DialogChooseSkin(menus, skins)); } },
        { "FrameDialogGrid", [&] { return run(CPackDialog::DialogChoosePackDesc(menus, { .Packs = { &pack } })); } },
        { "DialogPackDescSelect", [&] { return run(CPackChoices::DialogPackDescSelect(menus, { &pack }, true)); } },
        { "FrameDialogFilesListConfirm",
          [&] { return run(CPackChoices::DialogFilesListConfirm(menus, { pack.Checksum })); } },
        { "FrameDialogEditScript", [&] { return run(EditScript(*game.Game, script)); }, true },
        { "FrameDialogSetScriptConstants", [&] { return run(game.Game->DialogScriptSettings({})); }, true },
    };
    for (const auto& [frame, ask, isOfSystem] : cases) {
        SCOPED_TRACE(frame);
        // This must be a reference: the assignments below replace the menu inside the menus
        // object, where the dialogs look for their frame.
        CMwNodRef<CGameMenu>& menu = isOfSystem ? menus->SystemDialogs : menus->Dialogs;
        menu = NewMenu("");
        // Resume returns false once the routine has ended, so a missing frame must not leave a
        // caller waiting forever.
        EXPECT_FALSE(ask().Resume()) << "the screen lacks it";
        menu = NewMenu(std::string(frame) + ": Button ButtonOk");
        CMwRoutine routine = ask();
        EXPECT_TRUE(routine.Resume());
        EXPECT_EQ(SGameMenus::GetShown(menu), frame);
        // Of these dialogs, the skin dialog alone turns the browser off. The string_view makes
        // this a comparison of text, not of pointers.
        EXPECT_EQ(hasBrowser(), frame != std::string_view("FrameDialogChooseSkin"));
        // Destroys the waiting routine without an answer. The dialog must close and the browser
        // must be on again right after this, without another frame.
        routine = {};
        EXPECT_TRUE(hasBrowser());
        EXPECT_EQ(SGameMenus::GetShown(menu), "");
    }
    // The article began with skin 0, so an abandoned choice must neither change it nor leave
    // another skin in the preview.
    EXPECT_EQ(article->CurrentSkin, 0u);
    EXPECT_EQ(preview, 0);
}
