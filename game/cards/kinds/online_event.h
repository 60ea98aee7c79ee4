#pragma once

#include "core/commands/clock.h"
#include "game/cards/card.h"
#include "game/online/online_event.h"

// Shows an event of the platform. If the event offers an action, its DrovaCode, the card has a button for it.
class CGameControlCardNetOnlineEvent : public CGameCardOf<CGameNetOnlineEvent> {
    MW_CLASS(CGameControlCardNetOnlineEvent, CGameControlCard)

    CGameControlCardNetOnlineEvent();

    CMwNodCall<CGameNetOnlineEvent*> DrovaCodeCallback;

protected:
    void UpdateFromDisplayedNod() override;

private:
    static const SChild kChilds[];
    void OnUseDrovaCode() { DrovaCodeCallback(GetDisplayed()); }
    bool HasDrovaCode() const { return !GetOf<&CGameNetOnlineEvent::DrovaCode>().empty(); }
};

// Shows a piece of news, and how many replies it has. The button for a reply is only seen if the news allows that.
class CGameControlCardNetOnlineNews : public CGameCardOf<CGameNetOnlineNews> {
    MW_CLASS(CGameControlCardNetOnlineNews, CGameControlCard)

    CGameControlCardNetOnlineNews();

    CMwNodCall<CGameNetOnlineNews*> ViewRepliesCallback, EditReplyCallback, DrovaCodeCallback;

protected:
    void UpdateFromDisplayedNod() override;

private:
    static const SChild kChilds[];
    void OnViewReplies() { ViewRepliesCallback(GetDisplayed()); }
    void OnEditReply() { EditReplyCallback(GetDisplayed()); }
    void OnUseDrovaCode() { DrovaCodeCallback(GetDisplayed()); }
    bool HasDrovaCode() const { return !GetOf<&CGameNetOnlineNews::DrovaCode>().empty(); }
    bool AllowsReplies() const { return GetOf<&CGameNetOnlineNews::AllowsReplies>(); }
    bool IsReplyTooEarly() const { return !IsTimeReached(GetTime(), GetOf<&CGameNetOnlineNews::EarliestReplyTime>()); }
    CFastString GetReplyCount() const;
    CPlugFileImg* GetIcon() const;
};
