/*
 * Asks a yes or no question and sends the answer through `cast`. DialogVote stores the call in the
 * part before it shows the dialog, since the buttons run OnVote, which takes the call from there.
 * Cancelling or waiting too long sends no vote.
 */
#include "game/menus/in_game/vote_dialog.h"

#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

// clang-format off
MW_PART_TABLE(CVoteDialog, MenusPart<CVoteDialog>) = { 0x0C8, {
    MENUS_ACTION(DialogVote_OnVoteYes, OnVote<true>),
    MENUS_ACTION(DialogVote_OnVoteNo, OnVote<false>),
    ANSWER(DialogVote_OnCancel, CDialogLayer::kCancel),
} };
// clang-format on

template <bool Vote> void CVoteDialog::OnVote()
{
    std::exchange(m_Cast, {})(Vote); // each vote is sent only once
    // The vote is sent first; this then gives DialogVote the answer it waits for.
    Menus.Answer(CDialogLayer::kOk);
}

CMwRoutine CVoteDialog::DialogVote(CMwNodRef<CGameCtnMenus> menus, CFastStringInt question, CCast cast)
{
    constexpr u32 kTimeLimit = 60000;
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogVote");
    SetControlText(FindControlByName(frame, "LabelCallVoteCmd"), question);
    BindMenuControls(*menus, frame,
                     { { "ButtonVoteYes", "DialogVote_OnVoteYes" },
                       { "ButtonVoteNo", "DialogVote_OnVoteNo" },
                       { "ButtonCancel", "DialogVote_OnCancel" } });
    menus->Part<CVoteDialog>().m_Cast = cast;
    co_await WaitForAnswer(menus, menus->ShowDialog(frame), kTimeLimit);
}
