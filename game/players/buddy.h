#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameAvatar;
class CGameLeague;
class CSystemPackDesc;
class TiXmlElement;

// A friend of the player, or a member of a group, as the master server has last described this person.
class CGameBuddy : public CMwNod {
    MW_CLASS(CGameBuddy, CMwNod)

    struct SLadder {
        CMwId Id; // the id of the campaign in which the friend has this rank and these points
        s32 Rank = -1;
        u32 Points = 0;
    };

    // Archives the friend as plain data, because the profile's file does not hold friends as objects.
    void ArchiveRecord(CClassicArchive& archive, u32 version = 5);
    void SetNickName(const CFastStringInt& name);
    void ReadFromXml(const TiXmlElement& entry); // reads all but the login
    SLadder* FindLadder(CMwId campaignId);
    SLadder& GetOrAddLadder(CMwId campaignId);

    CFastString Login;
    CFastStringInt NickName, Path;
    u32 SkillsRank = 0xFFFFFFFF, SkillsPoints = 0xFFFFFFFF, LadderRank = 0xFFFFFFFF, LadderPoints = 0xFFFFFFFF;
    CMwNodRef<CSystemPackDesc> PackRef;
    bool Invited = false, WaitingConfirmation = true, CanReceiveMessages = false;
    std::vector<SLadder> Ladders;
    // Reads the record of the server that a friend plays on; set by CGameCtnMasterServer.
    static inline CMwNodRef<CMwNod> (*s_ReadServer)(const TiXmlElement& host) = nullptr;

    bool IsUsed = false; // false: DeleteUnusedBuddies removes this friend
    bool IsOnline = false;
    CMwNodRef<CMwNod> Server; // the server that the friend plays on
    CMwNodRef<CGameAvatar> Avatar;
    CMwNodRef<CGameLeague> League;
};
