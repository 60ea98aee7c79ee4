#pragma once

#include "core/buffer.h"
#include "game/profile/chunks/logins.h"
#include "game/tag_selection.h"

class CGameAvatar;
class CGameBuddy;
class CGameLeague;
class CGameNetOnlineMessage;
class TiXmlElement;

// Who the player is online, and his friends. What opens his account is held enciphered, and never part of what lies on
// the master server.
class CGamePlayerProfileChunk_AccountSettings : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_AccountSettings, CGamePlayerProfileChunk)

    // In clear; empty when there is none, or when it was another user's.
    void SetPassword(std::string_view password) { SetSecret(OnlinePassword, password); }
    CFastString GetPassword() const { return GetSecret(OnlinePassword); }
    bool MatchesPassword(std::string_view password) const;
    void SetAccountKey(std::string_view key) { SetSecret(RSAPrivateKey, key); }
    CFastString GetAccountKey() const { return GetSecret(RSAPrivateKey); }
    void SetSessionId(std::string_view id) { SetSecret(LastSessionId, id); }
    CFastString GetSessionId() const { return GetSecret(LastSessionId); }
    void SetValidationCode(std::string_view code) { SetSecret(m_OnlineValidationCode, code); }
    CFastString GetValidationCode() const { return GetSecret(m_OnlineValidationCode); }
    void SetBroadcastPassword(std::string_view password) { SetSecret(m_BroadcastPassword, password); }
    CFastString GetBroadcastPassword() const { return GetSecret(m_BroadcastPassword); }

    // Who he is, wherever that is asked; names are only shown. It is his account's, also offline, or else one of his
    // own that lasts. On a computer to which his folder was copied he is another one until he signs in there.
    CFastString GetLogin();
    void MakeLogin(bool isKept); // which is done by itself. Not kept: another start makes the same one
    bool IsOwnLogin(std::string_view login);
    std::vector<CFastString> GetOwnLogins();                      // also former ones, and those of his other computers
    void NoteLogins();                                            // before they are saved
    void TakeLoginsOfOlderPrograms(const CFastString& firstName); // which were made from his nicknames
    void SetAccount(const CFastString& login);                    // that he has signed in with

    void SetNickName(const CFastStringInt& name);
    void SetUnsent(bool hasNickName, bool hasNews);          // he has chosen another one offline
    void NoteSent(const SPackedDateTime& accountDate);       // the master server has all of that
    bool IsUnsent(const SPackedDateTime& accountDate) const; // something is to be sent, to an account of that date
    void SetLeague(CGameLeague* league);
    void AddQuenzars(s64 amount); // up to what the number holds
    bool HasOnlineAccount() const { return !OnlineLogin.empty(); }

    struct SAuthorIdentity {
        CFastString Login;
        CFastStringInt NickName, Zone;
    };
    SAuthorIdentity GetAuthorIdentity(); // for what he makes

    CGameBuddy* FindBuddy(std::string_view login) const;
    CGameBuddy& FindOrAddBuddy(const CFastString& login);
    bool RemoveBuddy(std::string_view login);
    void ApplyBuddies(const TiXmlElement& list); // of the master server
    void DeleteUnusedBuddies();
    const std::vector<CMwNodRef<CGameBuddy>>& GetBuddies() const { return m_Buddies; }

    CMwNodRef<CGamePlayerProfileChunk_Logins> Logins = new CGamePlayerProfileChunk_Logins; // stored beside this one

    CFastString OnlineLogin;
    CFastStringInt NickName, Description;
    CFastString ClubLinkUrl;
    bool LoginValidated = false, RememberOnlinePassword = false, AutoConnect = false, ReceiveNews = false;
    s32 OnlineRemainingNickNamesChangesCount = -1; // any number
    u32 OnlineQuenzars = 0;
    CFastString LastUsedMSAddress, LastUsedMSPath;
    CFastStringInt OnlinePath;
    CMwNodRef<CGameLeague> League;
    CFastBuffer<CFastStringInt> LeagueSteps;
    CFastStringInt AvatarName;
    CMwNodRef<CGameAvatar> Avatar;
    CFastBuffer<CMwNodRef<CGameNetOnlineMessage>> InboxMessages, ReadMessages, OutboxMessages;
    bool UnlockAllCheat = false, FriendsCheat = false;
    u32 EulaVersion = 0;
    bool AskForAccountConversion = false, IsQueueRequired = false, IsQueuePassed = false;
    SPackedDateTime LastProfileUpdate, LastBuddiesUpdate; // local time, as older programs have it
    CFastString DefaultGroupLogin;
    SPlayerTagSelection TagSelection;

    struct SBroadcast {
        CFastString Login;
        u32 Width = 0, Height = 0, TwiceTheBitRate = 0, Frames = 0, Cpu = 0;
        bool HasAudio = false;
        float PlaybackVolume = 1, RecordingVolume = 1;
    };
    SBroadcast Broadcast;

    struct SLadderResult {
        SPackedDateTime Date;
        float Change = 0;
        u8 Wins = 0, Draws = 0, Losses = 0;
    };
    std::vector<SLadderResult> LadderResults;

    // Come anew with each login.
    CFastString ChatDomain, ChatPassword, ChatServerAddress;
    bool GroupsWarningShown = false;

private:
    static void SetSecret(CFastString& cipher, std::string_view plain);
    static CFastString GetSecret(const CFastString& cipher);
    void ArchiveAccount(CClassicArchive& archive);
    void ArchiveBuddies(CClassicArchive& archive);
    CFastString GetLocalLogin();

    CFastString OnlinePassword, RSAPrivateKey, LastSessionId, m_OnlineValidationCode, m_BroadcastPassword; // enciphered
    std::vector<CMwNodRef<CGameBuddy>> m_Buddies;
};
