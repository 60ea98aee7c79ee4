#pragma once

#include "core/buffer.h"
#include "game/profile/chunks/logins.h"
#include "game/tag_selection.h"

class CGameAvatar;
class CGameBuddy;
class CGameLeague;
class CGameNetOnlineMessage;
class TiXmlElement;

// The player's account and friends. Secrets that open the account are kept enciphered, and never go into the copy on
// the master server.
class CGamePlayerProfileChunk_AccountSettings : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_AccountSettings, CGamePlayerProfileChunk)

    // Secrets are passed in clear. The Get functions return an empty text if there is no such secret, or if another
    // user has enciphered it.
    void SetPassword(std::string_view password) { SetSecret(OnlinePassword, password); }
    CFastString GetPassword() const { return GetSecret(OnlinePassword); }
    bool MatchesPassword(std::string_view password) const;
    void SetPrivateAccountKey(std::string_view key) { SetSecret(RSAPrivateKey, key); }
    CFastString GetPrivateAccountKey() const { return GetSecret(RSAPrivateKey); }
    void SetLastSessionId(std::string_view id) { SetSecret(LastSessionId, id); }
    CFastString GetLastSessionId() const { return GetSecret(LastSessionId); }
    void SetValidationCode(std::string_view code) { SetSecret(m_OnlineValidationCode, code); }
    CFastString GetValidationCode() const { return GetSecret(m_OnlineValidationCode); }
    void SetBroadcastPassword(std::string_view password) { SetSecret(m_BroadcastPassword, password); }
    CFastString GetBroadcastPassword() const { return GetSecret(m_BroadcastPassword); }

    // Returns the login that stands for the player wherever a login is asked for; names are only shown. A player with
    // an account has the login of the account, even offline. Other players have a lasting login of this profile. On a
    // computer to which the user's folder was copied, the player has another login until signing in there.
    CFastString GetLogin();
    // Makes the login that is used without an account. GetLogin calls MakeLocalLogin by itself if there is no such
    // login yet. With `hasRandomSuffix` false, every start of the program makes the same login.
    void MakeLocalLogin(bool hasRandomSuffix);
    bool IsOwnLogin(std::string_view login);
    std::vector<CFastString> GetOwnLogins(); // includes former logins and those of other computers
    void NoteLogins();                       // adds the present logins to `Logins`
    // adds the logins that older programs used for this profile: `fileName`, which is the name of its file, and one
    // made from the nickname
    void AddLoginsOfOlderPrograms(const CFastString& fileName);
    void SetAccount(const CFastString& signedInLogin);

    void SetNickName(const CFastStringInt& name);
    // Called when the player has changed the nickname, or the choice to get news: notes what is still to be sent to the
    // account.
    void MarkUnsent(bool hasNickName, bool hasReceiveNews);
    // called when this profile and the account agree
    void MarkAccountSynchronized(const SPackedDateTime& accountChangeDate);
    // whether the player's changes are still to be sent to the account
    bool HasChangesToSend(const SPackedDateTime& accountChangeDate) const;
    void SetLeague(CGameLeague* league);
    void AddQuenzars(s64 amount); // the sum stays between 0 and 0xFFFFFFFF
    bool HasOnlineAccount() const { return !OnlineLogin.empty(); }

    struct SAuthorIdentity {
        CFastString Login;
        CFastStringInt NickName, Zone;
    };
    SAuthorIdentity GetAuthorIdentity(); // the author of what the player makes

    CGameBuddy* FindBuddy(std::string_view login) const;
    CGameBuddy& FindOrAddBuddy(const CFastString& login);
    bool RemoveBuddy(std::string_view login);
    // adds and updates the friends in the master server's list; DeleteUnusedBuddies removes the others
    void AddOrUpdateBuddies(const TiXmlElement& list);
    void DeleteUnusedBuddies();
    const std::vector<CMwNodRef<CGameBuddy>>& GetBuddies() const { return m_Buddies; }

    // the logins are stored as a chunk of their own
    CMwNodRef<CGamePlayerProfileChunk_Logins> Logins = new CGamePlayerProfileChunk_Logins;

    CFastString OnlineLogin;
    CFastStringInt NickName, Description;
    CFastString ClubLinkUrl;
    bool LoginValidated = false, RememberOnlinePassword = false, AutoConnect = false, ReceiveNews = false;
    s32 OnlineRemainingNickNamesChangesCount = -1; // -1: any number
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
    // LastProfileChangeLocalTime is in local time, as older programs have it. LastBuddiesUpdate is the date that came
    // with the master server's last list of friends.
    SPackedDateTime LastProfileChangeLocalTime, LastBuddiesUpdate;
    CFastString DefaultGroupLogin;
    SPlayerTagSelection TagSelection;

    struct SBroadcast {
        CFastString Login;
        u32 Width = 0, Height = 0, MaxKbps = 0, FramesPerSecond = 0, Cpu = 0;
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

    // Not saved: the values for the chat come anew whenever the player signs in.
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
