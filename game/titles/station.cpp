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
    Desc = std::move(desc);
    EventsUnread = u32(GmRandInt(0, 20));
    TotalInstalls = std::max(Desc->Installs, HasTitle() ? 1u : 0u);
    TotalCurrentPlayers = Desc->CurrentPlayers;
    CurMedals = Desc->CurrentMedals;
    TotalMedals = Desc->TotalMedals;
}

CFastStringInt CGameStation::GetTitleDisplayText(CGameDrovaTitle::List titles) const
{
    return CGameDrovaTitle::GetTitleDisplayText(Desc ? Desc->TitleId : CMwId(), titles);
}
