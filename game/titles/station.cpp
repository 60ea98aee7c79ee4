/*
 * Copies the numbers of a station out of its shared description and builds the text that names its
 * title.
 */
#include "game/titles/station.h"

#include "core/gm/gm_random.h"

MW_CLASS_TABLE(CGameStation) = {
    .ClassId = 0x03014000,
    .Members = {
        FIELD(EventsUnread),
        FIELD(TotalInstalls),
        FIELD(TotalCurrentPlayers),
        FIELD(CurMedals),
        FIELD(TotalMedals),
    },
};

void CGameStation::InitFromDesc(std::shared_ptr<SGameStationDesc> desc)
{
    // Comes first, because HasTitle and the lines below read it. `desc` must not be null.
    ProfileRecord = std::move(desc);
    EventsUnread = u32(GmRandInt(0, 20));
    // A station with a title counts at least one install: 0 becomes 1, while 5 stays 5.
    TotalInstalls = std::max(ProfileRecord->Installs, HasTitle() ? 1u : 0u);
    TotalCurrentPlayers = ProfileRecord->CurrentPlayers;
    CurMedals = ProfileRecord->CurrentMedals;
    TotalMedals = ProfileRecord->TotalMedals;
}

CFastStringInt CGameStation::GetTitleDisplayText(CGameDrovaTitle::List titles) const
{
    return CGameDrovaTitle::GetTitleDisplayText(ProfileRecord ? ProfileRecord->TitleId : CMwId(), titles);
}
