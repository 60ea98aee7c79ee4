#pragma once

#include "game/menus/ctn_menus.h"

// A family of pages or dialogs: its state, its members and what its buttons do. It lasts as long as the menus.
//   class CVoteDialog : public CGameMenusPart {
//       MW_PART(CVoteDialog, CGameCtnMenus)
//       using CGameMenusPart::CGameMenusPart;
// and in the source file
//   MW_PART_TABLE(CVoteDialog, MenusPart<CVoteDialog>) = { 0x1C0, {
//       ACTION(DialogVote_OnVoteYes),
//       ANSWER(DialogVote_OnCancel, 2),
//   } };
// The number is that of the first member: a range of which no other part has anything.
class CGameMenusPart : public CMwNod {
public:
    explicit CGameMenusPart(CGameCtnMenus& menus) : Menus(menus) {}
    virtual void Clean() {} // lets go of what was listed

    CGameCtnMenus& Menus;

protected:
    // Buttons that do no more.
    template <u32 Code> void GiveAnswer() { Menus.Answer(Code); }
    template <u32 Code> void GiveAnswerAndClose() { Menus.AnswerAndClose(Code); }
    void CloseDialog() { Menus.QuitMenus(); }
    template <u32 Code> void GiveSystemAnswer() { Menus.AnswerSystem(Code); }
    template <u32 Code> void SetResult() { Menus.MenuResult = Code; }
};

template <class T> CMwNod* MenusPart(CGameCtnMenus& menus) { return &menus.Part<T>(); }

// clang-format off
#define MENUS_ACTION(name, ...) ROW(name, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::__VA_ARGS__>(&Self::__VA_ARGS__))
#define ANSWER(name, code) MENUS_ACTION(name, GiveAnswer<code>)                // the dialog stays
#define ANSWER_AND_CLOSE(name, code) MENUS_ACTION(name, GiveAnswerAndClose<code>)
#define SYSTEM_ANSWER(name, code) MENUS_ACTION(name, GiveSystemAnswer<code>)
#define MENU_RESULT(name, code) MENUS_ACTION(name, SetResult<code>)            // for the application
// clang-format on
