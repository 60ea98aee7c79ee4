#pragma once

#include "game/menus/ctn_menus.h"

template <class V, class C> V MwValueOfField(V C::*);
template <class V, class C> C MwOwnerOfField(V C::*);
template <auto Field> using MwValueOf = decltype(MwValueOfField(Field));
template <auto Field> using MwOwnerOf = decltype(MwOwnerOfField(Field));

// A family of pages or dialogs: its state, its members and what its buttons do. A part lasts as long as the menus.
//   class CVoteDialog : public CGameMenusPart {
//       MW_PART(CVoteDialog, CGameCtnMenus)
//       using CGameMenusPart::CGameMenusPart;
// and in the source file
//   MW_PART_TABLE(CVoteDialog, MenusPart<CVoteDialog>) = { 0x0C8, {
//       MENUS_ACTION(DialogVote_OnVoteYes, OnVote<true>),
//       ANSWER(DialogVote_OnCancel, CDialogLayer::kCancel),
//   } };
// The number belongs to the first member, and the next members count on from it. No two parts may share a number: the
// test of all class tables checks that.
class CGameMenusPart : public CMwNod {
public:
    explicit CGameMenusPart(CGameCtnMenus& menus) : Menus(menus) {}
    virtual void Clean() {}           // releases the objects in the part's lists
    virtual void OnScoresChanged() {} // records, points or ranks have come: pages that show them are filled anew
    virtual void ForgetAccount() {}   // the player has signed out: the next one must not get anything of that player

    CGameCtnMenus& Menus;

protected:
    // Actions for buttons that only give an answer or close a dialog.
    template <u32 Code> void GiveAnswer() { Menus.Answer(Code); }
    template <u32 Code> void GiveAnswerAndClose() { Menus.AnswerAndClose(Code); }
    void CloseOpenDialog() { Menus.QuitMenus(); }
    template <u32 Code> void GiveSystemAnswer() { Menus.AnswerSystem(Code); }
    // Sets a member, and then calls `Then`.
    template <auto Field, auto Then> void StoreThen(const MwValueOf<Field>& value)
    {
        auto& self = static_cast<MwOwnerOf<Field>&>(*this);
        self.*Field = value;
        (self.*Then)();
    }
    template <EMenuResult Result> void SetResult() { Menus.MenuResult = Result; }
};

template <class T> CMwNod* MenusPart(CGameCtnMenus& menus) { return &menus.Part<T>(); }

// clang-format off
#define MENUS_ACTION(name, ...) ROW(name, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::__VA_ARGS__>(&Self::__VA_ARGS__))
#define ANSWER(name, code) MENUS_ACTION(name, GiveAnswer<code>) // gives the answer, but leaves the dialog open
#define ANSWER_AND_CLOSE(name, code) MENUS_ACTION(name, GiveAnswerAndClose<code>)
#define SYSTEM_ANSWER(name, code) MENUS_ACTION(name, GiveSystemAnswer<code>)
#define MENU_RESULT(name, result) MENUS_ACTION(name, SetResult<EMenuResult::result>)
#define FIELD_THEN(name, then, ...) FIELD(name, __VA_ARGS__ __VA_OPT__(,) \
    .Set = SetterOf<&Self::StoreThen<&Self::name, &Self::then>>(&Self::StoreThen<&Self::name, &Self::then>))
// clang-format on
