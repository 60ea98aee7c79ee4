#pragma once

#include "game/nod.h"
#include "game/profile/chunks/stations.h"
#include "game/titles/title.h"

// A place on the player's start page, which can hold a title.
class CGameStation : public CGameNod {
    MW_CLASS(CGameStation, CGameNod)

    void InitFromDesc(std::shared_ptr<SGameStationDesc> desc);
    bool HasTitle() const { return ProfileRecord && ProfileRecord->TitleId.IsAssigned(); }
    // Returns whether the user cannot unload the title of this station.
    bool HasFixedTitle() const { return ProfileRecord && ProfileRecord->State == 1; }
    CFastStringInt GetTitleDisplayText(CGameDrovaTitle::List titles) const;

    std::shared_ptr<SGameStationDesc> ProfileRecord;
    // true if the download of the title's newer pack has failed or was cancelled: next time, the title is played from
    // the pack on this computer
    bool PlaysLocalPackNextTime = false;
    u32 EventsUnread = 0;
    u32 TotalInstalls = 0, TotalCurrentPlayers = 0, CurMedals = 0, TotalMedals = 0;
};
