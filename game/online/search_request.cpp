#include "game/online/search_request.h"

void CGameNetSearchRequest::FillParams(CGameMasterServerRequestParams& params) const
{
    params.Set("t", u32(m_Type));
    // The list of results sets "p", a page's number, and "c", its length, whenever it asks for a page.
    params.Set("p", -1);
    params.Set("c", 0);
    params.Set("f", FilterText);
    params.Set("r", LadderPoints);
    FillOwnParams(params);
    if (GameMode != 0xFFFFFFFF) params.Set("x", GameMode);
    params.Set("w", Environment);
}

void CGameNetSearchRequest_Servers::FillOwnParams(CGameMasterServerRequestParams& params) const
{
    params.Set("z", IsSuggested);
    params.Set("y", IsFavourite);
}

void CGameNetSearchRequest_Players::FillOwnParams(CGameMasterServerRequestParams& params) const
{
    if (Oo) params.Set("oo", true);
    if (Po) params.Set("po", true);
    if (Nfo) params.Set("nfo", true);
}
