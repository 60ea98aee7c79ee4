/*
 * Asks for a login and repeats the question until an invitation succeeds or the player cancels.
 * The entry writes to a field of the menus part, and the routine passes that text to the caller's
 * function after each "Add".
 */
#include "game/dialogs/invite_to_group.h"

#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"

namespace {

class CGroupInvitation : public CGameMenusPart {
    MW_PART(CGroupInvitation, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    CFastString DialogManageGroup_Login;
};

// clang-format off
MW_PART_TABLE(CGroupInvitation, MenusPart<CGroupInvitation>) = { 0x224, {
    FIELD(DialogManageGroup_Login),
    ANSWER(DialogInviteToGroup_Add, CDialogLayer::kOk),
    ANSWER(DialogInviteToGroup_Cancel, CDialogLayer::kCancel),
} };
// clang-format on

} // namespace

CMwRoutineOf<bool> DialogInviteToGroup(CMwNodRef<CGameCtnMenus> menus, FInvite invite)
{
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogInviteToGroup");
    CFastString& login = menus->Part<CGroupInvitation>().DialogManageGroup_Login;
    // The field belongs to the menus and outlives this question, so a login typed earlier would
    // show up again.
    login.clear();
    BindMenuControls(*menus, frame,
                     { { "ButtonAdd", "DialogInviteToGroup_Add" },
                       { "ButtonCancel", "DialogInviteToGroup_Cancel" },
                       { "EntryLogin", "DialogManageGroup_Login" } });
    // The clearing stays outside the loop, so after a failed invitation the dialog returns with
    // the typed login, ready for correction.
    while (co_await WaitForAnswer(menus, menus->ShowDialog(frame)) == CDialogLayer::kOk)
        if (co_await invite(login)) co_return true;
    co_return false;
}
