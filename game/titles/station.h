#pragma once

#include "game/nod.h"
#include "game/profile/chunks/stations.h"
#include "game/titles/title.h"

// A place on the player's start page, which can hold a title.
class CGameStation : public CGameNod {
    MW_CLASS(CGameStation, CGameNod)

    void InitFromDesc(std::shared_ptr<SGameStationDesc> desc);
    bool HasTitle() const { return ProfileRecord && ProfileRecord->TitleId.IsAssigned(); }
    // The user cannot unload the title of such a station.
    bool HasFixedTitle() const { return ProfileRecord && ProfileRecord->State == 1; }
    CFastStringInt GetTitleDisplayText(CGameDrovaTitle::List titles) const;

    std::shared_ptr<SGameStationDesc> ProfileRecord;
    // true if the newer pack of the title did not come, or the player has cancelled it: next time, the title is played
    // as it is here
    bool PlaysLocalPackNextTime = false;
    u32 EventsUnread = 0;
    u32 TotalInstalls = 0, TotalCurrentPlayers = 0, CurMedals = 0, TotalMedals = 0;
};
