/*
 * Lets page scripts see the current map, player and title, change the buddy list and send events
 * to a plug-in. BuddyDo checks the call, starts RunBuddyDo as a routine and returns without
 * waiting for the answer; BeforeScriptRun then resumes the routine. Scripts watch BuddyDoResult
 * for the outcome, and the same member keeps a second operation from starting while one runs.
 */
#include "game/drovalink/script_handler_browser.h"

#include "core/members/member_path.h"
#include "game/current_game.h"
#include "game/drovalink/page.h"

// clang-format off
MW_CLASS_TABLE(CGameScriptHandlerBrowser) = {
    .ClassId = 0x03176000,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(CMwNod*, CurMap, .Target = ClassIdOf<CGameCtnChallenge>, .Access = kRead, GET(GetCurMap)),
        ACTION(ShowCurMapCard),
        VALUE(CMwNod*, LocalUser, .Target = ClassIdOf<CGamePlayerInfo>, .Access = kRead, GET(GetLocalUser)),
        VALUE(CMwNod*, LoadedTitle, .Target = ClassIdOf<CGameDrovaTitle>, .Access = kRead, GET(GetLoadedTitle)),
        METHOD(BuddyDo, "Action", "Login", "Silent"),
        FIELD(BuddyDoResult, .Access = kRead),
        FIELD(BuddyDoErrorMessage, .Access = kRead),
        METHOD(SendCustomEvent, "Type", "Params"),
    },
};
// clang-format on

CMwNod* CGameScriptHandlerBrowser::GetCurMap() const { return CurrentGame().Map.Nod(); }
CMwNod* CGameScriptHandlerBrowser::GetLocalUser() const { return CurrentGame().LocalPlayer.Nod(); }
CMwNod* CGameScriptHandlerBrowser::GetLoadedTitle() const { return CurrentGame().Title.Nod(); }

void CGameScriptHandlerBrowser::ShowCurMapCard()
{
    const bool isWanted = !GetPage() || GetPage()->TakeUserAction();
    if (isWanted && CurrentGame().Map) m_Host.ShowCurMapCard();
}

static EMwParamResult Refuse(const char* why)
{
    MwMethodErrorText = why;
    return kParamFailed;
}

EMwParamResult CGameScriptHandlerBrowser::BuddyDo(SGameDrovalinkHost::EBuddyAction action, const CFastString& login,
                                                  bool silent)
{
    // Comes first, so a refused call leaves the state of the running operation untouched.
    if (BuddyDoResult == EBuddyResult::NotFinished)
        return Refuse("Buddy operation not finished, you can not start a new one.");
    if (silent && !IsTrusted()) return Refuse("Silent must be false.");
    // The click is asked for after the other checks, so a refused call does not use it up. A
    // missing click is reported through BuddyDoResult and not as a failed call.
    if (GetPage() && !GetPage()->TakeUserAction()) {
        BuddyDoResult = EBuddyResult::Error;
        BuddyDoErrorMessage = u"This is only possible after the player has clicked or pressed a key.";
        return kParamDone;
    }
    // Set before the routine is made: if the routine ended at once, its result would otherwise be
    // overwritten.
    BuddyDoResult = EBuddyResult::NotFinished;
    BuddyDoErrorMessage.clear();
    m_BuddyDo = RunBuddyDo(action, login, silent, GetPage());
    return kParamDone;
}

// Returns whether the page may do `action`. The player's first answer about adding or inviting a friend holds for all
// friends whom the page wants to add or invite, but each removal needs an answer of its own.
CMwRoutineOf<bool> CGameScriptHandlerBrowser::MayDo(SGameDrovalinkHost::EBuddyAction action, CFastString login,
                                                    CMwNodLink<CGameDrovalinkPage> page)
{
    const bool isAddOrInvite = action != SGameDrovalinkHost::EBuddyAction::Remove;
    if (!page || IsTrusted()) co_return true;
    // A remembered refusal counts as much as a remembered consent, so the player is not asked
    // again.
    if (isAddOrInvite && page->MayAddOrInviteBuddies) co_return *page->MayAddOrInviteBuddies;
    const bool isAllowed = co_await m_Host.AskAboutBuddyAction(action, login);
    // The page may have gone while the player was deciding, so the link is tested again.
    if (isAddOrInvite && page) page->MayAddOrInviteBuddies = isAllowed;
    co_return isAllowed;
}

// Takes its arguments by value, because the routine can go on after BuddyDo has returned, when a
// reference to the caller's text could be dead.
CMwRoutine CGameScriptHandlerBrowser::RunBuddyDo(SGameDrovalinkHost::EBuddyAction action, CFastString login,
                                                 bool isSilent, CMwNodLink<CGameDrovalinkPage> page)
{
    // An empty login leads to the host's own dialog for adding a buddy, whatever `action` is, and
    // ends with Ok.
    if (login.empty()) {
        co_await m_Host.AskAndAddBuddy();
        BuddyDoResult = EBuddyResult::Ok;
        co_return;
    }
    SGameDrovalinkHost::SBuddyResult result;
    if (co_await MayDo(action, login, page)) result = co_await m_Host.BuddyDo(action, login, isSilent);
    BuddyDoErrorMessage = result.ErrorText;
    BuddyDoResult = result.IsDone ? EBuddyResult::Ok : EBuddyResult::Error;
}

void CGameScriptHandlerBrowser::BeforeScriptRun() { m_BuddyDo.Resume(); }

EMwParamResult CGameScriptHandlerBrowser::SendCustomEvent(const CFastStringInt& type,
                                                          const CFastBuffer<CFastStringInt>& paramsForPlugin)
{
    constexpr size_t kMaxParams = 10;
    // Ten texts pass, eleven are refused.
    if (paramsForPlugin.size() > kMaxParams) return Refuse("Too many parameters.");
    if (GetPage()) GetPage()->SendCustomEvent({ type, paramsForPlugin });
    return kParamDone;
}
