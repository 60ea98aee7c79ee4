#include "game/menus/menus_part.h"

namespace {

// Actions for the buttons of dialogs, such as "OK". Most of these actions leave the dialog open: the code that waits
// for the answer closes the dialog, or goes on with it.
class CDialogEvents : public CGameMenusPart {
    MW_PART(CDialogEvents, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

private:
    template <u32 Code> void AnswerSystemAndClose()
    {
        Menus.AnswerSystem(Code);
        Menus.HideSystemDialog();
    }
};

} // namespace

// clang-format off
MW_PART_TABLE(CDialogEvents, MenusPart<CDialogEvents>) = { 0x210, {
    ANSWER(DialogEventNonBlocking_OnOk, CDialogLayer::kOk),
    ANSWER(DialogEventNonBlocking_OnCancel, CDialogLayer::kCancel),
    ANSWER(DialogEventNonBlocking_OnSelect, 3),
    ANSWER(DialogEventNonBlocking_OnNextPage, 4),
    ANSWER(DialogEventNonBlocking_OnPrevPage, 5),
    ANSWER(DialogEventNonBlocking_OnRemove, CDialogLayer::kRemove),
    ANSWER(DialogEventNonBlocking_OnAdd, CDialogLayer::kAdd),
    MENUS_ACTION(DialogDrovaCodeActionsList_Ok, AnswerSystemAndClose<CDialogLayer::kOk>),
    MENUS_ACTION(DialogDrovaCodeActionsList_Cancel, AnswerSystemAndClose<CDialogLayer::kCancel>),
} };
// clang-format on
