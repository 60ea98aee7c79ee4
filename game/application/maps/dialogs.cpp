/*
 * Opens the map dialogs of the menus and translates the number of the answer into a value for the
 * caller. The routines hold their own reference to the menus, because they are suspended until the
 * player answers. Without menus there is nobody to ask, which counts as cancelling.
 */
#include "game/application/ctn_app.h"
#include "game/menus/editing/editor_choice.h"
#include "game/menus/editing/map_dialogs.h"
#include "game/menus/menu_answers.h"

// Dialogs about maps.

CMwRoutineOf<std::optional<CFastStringInt>> CGameCtnApp::DialogAskPassword()
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return std::nullopt;
    const u32 answer = co_await WaitForAnswer(menus, menus->Part<CMapDialogs>().DialogAskPassword({}));
    // LastString must not keep the password, because other dialogs may show it
    const CFastStringInt password = std::exchange(menus->LastString, {});
    // Checked only after the text was taken out of LastString, so that a cancelled dialog leaves
    // no password behind either.
    if (answer != CDialogLayer::kOk) co_return std::nullopt;
    co_return password;
}

CMwRoutineOf<CGameCtnApp::EMapEditor> CGameCtnApp::DialogChooseMapEditor()
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return EMapEditor::None;
    const u32 answer = co_await WaitForAnswer(menus, menus->Part<CEditorChoice>().MenuLoadSimpleChallenge());
    if (answer == CEditorChoice::kSimple) co_return EMapEditor::Simple;
    // Any answer besides the two editors counts as cancelling.
    co_return answer == CEditorChoice::kAdvanced ? EMapEditor::Advanced : EMapEditor::None;
}

CMwRoutine CGameCtnApp::DialogDisplayChallengeCard()
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (menus) co_await WaitForAnswer(menus, menus->Part<CMapDialogs>().DialogDisplayChallengeCard());
}
