/*
 * Fills and shows the dialogs that ask for a larger cache, report money for medals, and confirm an
 * official run or a paid request. The methods that show a dialog look up its frame, write its
 * texts, bind its buttons to the actions in the table and return an answer that is still pending
 * while the dialog is open. A button's action later stores a code in that answer, and the code
 * that waits for it decides what happens next. The official run and the request use the layer of
 * system dialogs, the other two the normal one.
 */
#include "game/dialogs/confirmations.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cards/kinds/map.h"
#include "game/dialogs/byte_size.h"
#include "game/dialogs/card_leagues.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "system/fids.h"

// clang-format off
MW_PART_TABLE(CConfirmations, MenusPart<CConfirmations>) = { 0x208, {
    ANSWER(DialogAskIncreaseCacheSize_OnYes, kEnlarge),
    ACTION(DialogAskIncreaseCacheSize_OnNo),
    ACTION(DialogAskIncreaseCacheSize_OnNever),
    MENUS_ACTION(DialogConfirmOfficialRecord_OnPlayOfficial, AnswerOfficialRecord<kProceed>),
    MENUS_ACTION(DialogConfirmOfficialRecord_OnKeepTraining, AnswerOfficialRecord<kRefuse>),
    SYSTEM_ANSWER(DialogConfirmOfficial_OnOk, kProceed),
    SYSTEM_ANSWER(DialogConfirmOfficial_OnCancel, kRefuse),
    ANSWER(DialogGainMedalMoney_OnOk, 30),
} };
// clang-format on

// The question whether the cache may become larger.

CGameCtnMenus::CAnswer CConfirmations::ShowDialogAskIncreaseCacheSize(u64 limit, u64 freeBytes, u64 proposed)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogAskIncreaseCacheSize");
    SetControlText(FindControlByName(frame, "LabelMessage"),
                   Translated(u"Your cache is almost full.\nDo you want to increase the maximum size of your cache?"));
    SetControlText(FindControlByName(frame, "EntryCurrentCacheSize"), FormatByteSize(limit));
    SetControlText(FindControlByName(frame, "EntryDriveSpaceLeft"), FormatByteSize(freeBytes));
    SetControlText(FindControlByName(frame, "EntryNewCacheSize"), FormatByteSize(proposed));
    // The check box is bound to this field and "ButtonNeverAsk" toggles it, so a choice left from
    // an earlier dialog has to be cleared first. The flag takes effect when the player presses
    // "ButtonNo", which then answers kNeverAsk instead of kKeep.
    Menus.NeverAskAgain = false;
    BindMenuControls(Menus, frame,
                     { { "ButtonYes", "DialogAskIncreaseCacheSize_OnYes" },
                       { "ButtonNo", "DialogAskIncreaseCacheSize_OnNo" },
                       { "CheckNeverAsk", "NeverAskAgain" },
                       { "ButtonNeverAsk", "DialogAskIncreaseCacheSize_OnNever" } });
    return Menus.ShowDialog(frame);
}

CMwRoutineOf<CGameCtnApp::ELargerCache> CGameCtnApp::DialogAskIncreaseCacheSize(u64 limit, u64 freeBytes, u64 proposed)
{
    // The reference keeps the menus alive while the routine waits, even if the game drops its own.
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return ELargerCache::No;
    const u32 answer = co_await WaitForAnswer(
        menus, menus->Part<CConfirmations>().ShowDialogAskIncreaseCacheSize(limit, freeBytes, proposed));
    // Codes other than kEnlarge and kNeverAsk count as No, so an unexpected answer leaves the
    // cache as it is.
    co_return answer == CConfirmations::kEnlarge ? ELargerCache::Yes
    : answer == CConfirmations::kNeverAsk        ? ELargerCache::NeverAskAgain
                                                 : ELargerCache::No;
}

// The dialog that tells how much money the player has got for medals.

CGameCtnMenus::CAnswer CConfirmations::DialogGainMedalMoney_Show(const SMedalMoney& money)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogGainMedalMoney");
    const std::pair<const char*, u32> medals[] = { { "Gold", money.Gold },
                                                   { "Silver", money.Silver },
                                                   { "Bronze", money.Bronze } };
    for (const auto& [medal, amount] : medals) {
        // The medal's name is part of the names of its controls: "Gold" leads to "EntryGoldMoney"
        // and "FrameGold". A medal that brought nothing has its frame hidden.
        CControlBase* const entry = FindControlByName(frame, CFastString("Entry") + medal + "Money");
        SetControlReadOnly(entry, true);
        SetControlText(entry, Widen(Grouped(amount)));
        SetControlVisible(FindControlByName(frame, CFastString("Frame") + medal), amount != 0);
    }
    BindMenuControls(Menus, frame, { { "ButtonOk", "DialogGainMedalMoney_OnOk" } });
    // 30 is also the code of "ButtonOk", so the waiting code gets the same answer if the screen
    // lacks this dialog.
    const auto answer = Menus.ShowDialog(frame, { .AnswerIfNone = 30 });
    FocusControlOrCardContent(FindControlByName(frame, "ButtonOk"));
    return answer;
}

// The question whether a run is to count online.

CGameCtnMenus::CAnswer CConfirmations::ShowDialogConfirmOfficialRecord()
{
    CGameMenuFrame* const frame = Menus.FindSystemDialog("DialogConfirmOfficialRecord");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogConfirmOfficialRecord_OnPlayOfficial" },
                       { "ButtonCancel", "DialogConfirmOfficialRecord_OnKeepTraining" } });
    // The card is remembered so that it can be emptied once the question is answered or the menus
    // are cleaned. It may be missing from the screen, hence the checks for null.
    m_RecordCard = FindNamed<CGameControlCardCtnChallengeInfo>(frame, "CardPlayerRecord");
    CGameCtnChallengeInfo* const map = Menus.App ? Menus.App->LocalGame.Map.Get() : nullptr;
    if (m_RecordCard) m_RecordCard->SetDisplayedNod(map);
    // Without a map the title still gets a text, because MakeSkillpointsTitle accepts null.
    SetControlUserText(FindControlByName(frame, "LabelChallengeTitle"), MakeSkillpointsTitle(map));
    SetControlVisible(FindControlByName(frame, "FrameScoresSkillPoints"), false);
    return Menus.ShowSystemDialog(frame, { .AnswerIfNone = kRefuse });
}

void CConfirmations::EmptyRecordCard()
{
    if (m_RecordCard) m_RecordCard->SetDisplayedNod(nullptr);
}
template <u32 Code> void CConfirmations::AnswerOfficialRecord()
{
    // The card lets go of the map before the answer is given, so that the waiting code does not
    // find it still on display.
    EmptyRecordCard();
    Menus.AnswerSystem(Code);
}

// The question before a request to the master server, which may cost money.

static CFastStringInt GetCostText(const CConfirmations::SRequest& request)
{
    // A free request has no price to tell, so its text says whether it is allowed. A cost of 1
    // needs the singular, and a cost of 1500 is written as "1 500".
    if (request.Cost == 0)
        return Translated(request.IsAllowed ? u"You are allowed to perform this operation."
                                            : u"You are not allowed to perform this operation.");
    if (request.Cost == 1) return Translated(u"This operation will cost you 1 Quenzar.");
    return FormatArgs(Translated(u"This operation will cost you %1 Quenzars."), { Widen(Grouped(request.Cost)) });
}

static CFastStringInt GetQuestion(const CConfirmations::SRequest& request)
{
    if (request.IsAllowed) return Translated(u"Proceed?");
    // The prefix stays outside of Translated, so that the lookup gets the plain sentence. The
    // reason follows from the cost alone: a refused request with a price is put down to a lack of
    // money.
    return u"$f00" + Translated(request.Cost != 0 ? u"You do not have enough Quenzars!" : u"Request not permitted");
}

CGameCtnMenus::CAnswer CConfirmations::ShowDialogConfirmRequest(const SRequest& request)
{
    CGameMenuFrame* const frame = Menus.FindSystemDialog("FrameDialogConfirmRequest");
    const auto setText = [&](const char* control, const CFastStringInt& text) {
        SetControlText(FindControlByName(frame, control), text);
    };
    setText("LabelTitle", request.Title);
    // Texts given by the caller win over the usual ones, which are made from the cost and the
    // permission.
    setText("LabelMessage", request.Message.empty() ? GetCostText(request) : request.Message);
    setText("LabelQuestion", request.Question.empty() ? GetQuestion(request) : request.Question);
    setText("EntryCost", u"$0f0" + Widen(Grouped(request.Cost)));
    // Money equal to the cost is enough: 1 of 1 gives "$0f01", while 2 of 1500 gives "$f002".
    setText("EntryMoney", (request.Money < request.Cost ? u"$f00" : u"$0f0") + Widen(Grouped(request.Money)));
    for (const char* money : { "FrameMoney", "FrameCost" })
        SetControlVisible(FindControlByName(frame, money), request.Cost != 0);
    // A request that is not allowed can still be looked at, but its "ButtonOk" is disabled, which
    // leaves "ButtonCancel" to answer it.
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogConfirmOfficial_OnOk", { .IsDisabled = !request.IsAllowed } },
                       { "ButtonCancel", "DialogConfirmOfficial_OnCancel" } });
    const auto answer = Menus.ShowSystemDialog(frame, { .AnswerIfNone = kRefuse });
    // A player who is typing when the dialog opens may press Enter. "ButtonCancel" has the focus, so that this does not
    // accept the request.
    FocusControlOrCardContent(FindControlByName(frame, "ButtonCancel"));
    return answer;
}
