#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameAvatar;
class CGameLeague;
class CSystemPackDesc;
class TiXmlElement;

// A friend, as the master server last told of him.
class CGameBuddy : public CMwNod {
    MW_CLASS(CGameBuddy, CMwNod)

    struct SLadder {
        CMwId Id; // of the campaign
        s32 Rank = -1;
        u32 Points = 0;
    };

    // His place in a profile: he is no object of its file.
    void ArchiveRecord(CClassicArchive& archive, u32 version = 5);
    void SetNickName(const CFastStringInt& name);
    void ReadFromXml(const TiXmlElement& entry); // all but the login
    SLadder* FindLadder(CMwId id);
    SLadder& GetOrAddLadder(CMwId id);

    CFastString Login;
    CFastStringInt NickName, Path;
    u32 SkillsRank = 0xFFFFFFFF, SkillsPoints = 0xFFFFFFFF, LadderRank = 0xFFFFFFFF, LadderPoints = 0xFFFFFFFF;
    CMwNodRef<CSystemPackDesc> PackRef;
    bool Invited = false, WaitingConfirmation = true, CanReceiveMessages = false;
    std::vector<SLadder> Ladders;
    static inline CMwNodRef<CMwNod> (*s_ReadServer)(const TiXmlElement& host) = nullptr; // set by the master server

    bool IsUsed = false; // by the newest list of friends
    bool IsOnline = false;
    CMwNodRef<CMwNod> Server; // that he plays on
    CMwNodRef<CGameAvatar> Avatar;
    CMwNodRef<CGameLeague> League;
};
