#pragma once

#include "core/nod_link.h"
#include "game/online/request_params.h"

// A search for servers, players or zones. FillParams makes the parameters for GetRemotePool("Searchs")->GetBuffer,
// which returns the list of results.
class CGameNetSearchRequest : public CMwNod {
public:
    enum class EType : u32 { None, Leagues = 1, Servers = 2, Players = 6 };

    void FillParams(CGameMasterServerRequestParams& params) const;

    // Calls OnSuccess with what was found, or OnFailure with the error. No code calls Dispatch.
    void Dispatch(s32 error, CMwNod* found) const { error != 0 ? OnFailure(error) : OnSuccess(found); }

    CMwNodCall<CMwNod*> OnSuccess;
    CMwNodCall<s32> OnFailure;
    CFastStringInt FilterText; // the zone in which to search, as a path
    float LadderPoints = 0; // the player's points on the ladder, so that the master server can suggest fitting servers
    u32 GameMode = 0xFFFFFFFF; // 0xFFFFFFFF: any
    CFastString Environment = "All";

protected:
    explicit CGameNetSearchRequest(EType type) : m_Type(type) {}
    virtual void FillOwnParams(CGameMasterServerRequestParams&) const {}

private:
    const EType m_Type;
};

class CGameNetSearchRequest_Servers : public CGameNetSearchRequest {
public:
    CGameNetSearchRequest_Servers() : CGameNetSearchRequest(EType::Servers) {}

    bool IsSuggested = false, IsFavourite = false;

private:
    void FillOwnParams(CGameMasterServerRequestParams& params) const override;
};

class CGameNetSearchRequest_Players : public CGameNetSearchRequest {
public:
    CGameNetSearchRequest_Players() : CGameNetSearchRequest(EType::Players) {}

    bool Oo = false, Po = false, Nfo = false; // flags for the master server, sent as "oo", "po" and "nfo"

private:
    void FillOwnParams(CGameMasterServerRequestParams& params) const override;
};

class CGameNetSearchRequest_Leagues : public CGameNetSearchRequest {
public:
    CGameNetSearchRequest_Leagues() : CGameNetSearchRequest(EType::Leagues) {}
};
