#pragma once

#include "game/menus/menus_part.h"

class CGameControlCardCtnChallengeInfo;

// Dialogs about something that costs or brings money, needs more disk space, or counts online.
class CConfirmations : public CGameMenusPart {
    MW_PART(CConfirmations, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { EmptyRecordCard(); }

    enum ECacheAnswer : u32 { kEnlarge = CDialogLayer::kOk, kKeep = CDialogLayer::kCancel, kNeverAsk = 121 };
    CGameCtnMenus::CAnswer ShowDialogAskIncreaseCacheSize(u64 limit, u64 freeBytes, u64 proposed);

    struct SMedalMoney {
        u32 Bronze = 0, Silver = 0, Gold = 0;
    };
    CGameCtnMenus::CAnswer DialogGainMedalMoney_Show(const SMedalMoney& money);

    // The answers to ShowDialogConfirmOfficialRecord and ShowDialogConfirmRequest.
    enum ESystemAnswer : u32 { kProceed = 27, kRefuse = 30 };
    // Asks the player whether the next run on the current map is to count online.
    CGameCtnMenus::CAnswer ShowDialogConfirmOfficialRecord();
    struct SRequest {
        bool IsAllowed = false;
        u32 Cost = 0, Money = 0;
        CFastStringInt Title = {}, Message = {}, Question = {}; // if empty, Message and Question get the usual text
    };
    CGameCtnMenus::CAnswer ShowDialogConfirmRequest(const SRequest& request);

private:
    void DialogAskIncreaseCacheSize_OnNo() { Menus.Answer(Menus.NeverAskAgain ? kNeverAsk : kKeep); }
    void DialogAskIncreaseCacheSize_OnNever() { Menus.NeverAskAgain = !Menus.NeverAskAgain; }
    template <u32 Code> void AnswerOfficialRecord();
    void EmptyRecordCard();

    CMwNodLink<CGameControlCardCtnChallengeInfo> m_RecordCard;
};
