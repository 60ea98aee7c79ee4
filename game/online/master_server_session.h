#pragma once

#include "core/text/text.h"

// What the master server knows of a player in the session.
struct SGamePlayerOnlineInfos {
    CFastString Login;
    CFastStringInt Name, ZonePath;
    u32 LadderRank = 0xFFFFFFFF, LadderPoints = 0;
    CFastString TagsUrl, TagsSignature;
    u8 TagsKeyId = 0;
};

// What CGameMasterServer asks and tells the game session (CGameNetwork).
class CGameMasterServerSession {
public:
    // Returns the logins of the players whose SGamePlayerOnlineInfos the master server is asked for.
    virtual std::vector<CFastString> GetPlayerLogins() const = 0;
    virtual void OnPlayerOnlineInfos(const SGamePlayerOnlineInfos& infos) = 0;
    virtual void OnNewMessages() = 0; // called when messages have come into the player's inbox
    // Called if the master server refuses to renew the player's session during a game. The game goes on.
    virtual void OnSessionRenewalRefused(const CFastStringInt& /*reason*/) {}

protected:
    ~CGameMasterServerSession() = default;
};
