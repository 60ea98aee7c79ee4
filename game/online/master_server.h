#pragma once

#include "core/commands/routine.h"
#include "game/map/medals.h"
#include "game/online/custom_files.h"
#include "game/online/downloaded_data.h"
#include "game/online/master_server_request.h"
#include "game/online/named_values.h"
#include "game/online/online_profile.h"
#include "game/profile/profile.h"
#include "net/master/server.h"

#include <optional>

class CGameLeague;
class CGameLeagueManager;
class CGameMasterServerSession;
class CGameNetServerInfo;
class CGameRemoteBufferPool;
class CGameSkillScoreComputer;
class CMwCmdFastCall;
struct SGameStationDesc;

// An invitation to the player, to be somebody's friend or to join a group.
struct SGameInvitation {
    CFastString InviterLogin;
    CFastStringInt GroupName = {};
    bool InvitesToInstall = false;
    bool IsHandled = false, IsAccepted = false;
};

// How long the player has read the pages of a site.
struct SGamePageTime {
    CFastStringInt SiteHome;
    u32 Seconds = 0;
    bool IsUnsent = false; // whether `Seconds` has changed since it was sent
};

struct SGameMedalCount {
    CFastString CampaignId;
    u32 MapTypeCode = 0;
    SMedalCounts Counts;
};

// The game's client of the master server. It signs the player in, and asks for friends, zones, rankings, prices and
// packs. Until a server has told what it offers, only the request that asks for this is sent. Once the session is
// closing, only the request that ends the session is sent.
class CGameMasterServer : public CNetMasterServer {
    MW_CLASS(CGameMasterServer, CNetMasterServer)

    CGameMasterServer();
    ~CGameMasterServer() override;
    void Shutdown() override;

    // Returns false, and sets LastError, if nothing is sent: OnFailed is not called then. Routines that wait for the
    // answer use AskMasterServer.
    bool SendRequest(CGameMasterServerRequest& request) { return Send(request, false); }
    // Only asks the master server whether the player may send the request, and what it would cost.
    bool CheckRequest(CGameMasterServerRequest& request);
    CFastStringInt GetErrorText(s32 code) const override;
    // Lets another server answer the requests with this name. The other server learns who the player is, but not the
    // player's session.
    void SetCustomServer(std::string_view requestName, std::string_view url);

    // What the server has told about itself: features, settings and addresses. The Find functions return null if
    // nothing has the given name.
    const SGameNamedValue* FindNamedUrl(std::string_view name) const { return m_NamedValues.Find(name); }
    const SGameNamedValue* FindOnlineSetting(std::string_view name) const { return m_NamedValues.Find(name); }
    const SGameNamedValue* FindLinkEntry(std::string_view name) const; // returns null also if the entry has no text
    const std::vector<SGameNamedValue>& GetNamedValues() const { return m_NamedValues.GetAll(); }
    bool HasFeature(std::string_view name) const { return m_NamedValues.IsOn(name); }
    CGameRemoteBufferPool* GetRemotePool(std::string_view name) const; // returns null if there is no such kind of list
    void ResetPools();

    // Most functions below only create a request, which the caller then sends. An FRequestFor also holds the answer.
    using FRequest = CMwNodRef<CGameMasterServerRequest>;
    template <class T> using FRequestFor = CMwNodRef<CGameMasterServerRequestFor<T>>;

    // The steps of going online, in their order. The first function asks the known servers in turn until one answers.
    // If all fail, it returns the text of the last error.
    CMwRoutineOf<CFastStringInt> GetMSConnectionAndGameParams(u32 downloadRate, u32 uploadRate,
                                                              std::function<bool()> isCancelled = {});
    FRequest RequestWaitingParams(bool isRegistration);
    // To be called when the player has waited in the master server's queue, or need not wait there. If the answer to
    // RequestWaitingParams named another server, that one is used from now on.
    void AcceptWaitingParams();
    // Goes on with another server. Returns the request by which that server tells about itself, which the caller sends,
    // or null if the server is used already.
    FRequest ChangeServer(const CFastString& address, const CFastString& path);
    // whether the server has not answered at the start, or SetFailed has noted that a sign-in there has failed
    bool HasFailed(const CFastString& address, const CFastString& path) const;
    void SetFailed(const CFastString& address, const CFastString& path, bool hasFailed);
    void ForgetFailures();
    FRequest RequestOpenSession();
    FRequest Connect(const CFastString& sessionToResume);
    struct SLiveUpdateWish {
        bool EvenIfSignedOut;
        bool IsImmediate; // the LiveUpdate is sent at once, and not when the next one is due
    };
    // Asks for a LiveUpdate, which tells the master server what the player hosts or has joined, and asks it about the
    // players there. Returns false, and asks for none, if the player is not signed in, unless `EvenIfSignedOut`.
    bool RequestLiveUpdate(SLiveUpdateWish wish = {});
    // Tells the master server that the session ends, and ends it on this machine whatever the server answers.
    CMwRoutine Disconnect();

    // Requests about the account and its profile.

    struct SLoginCheck {
        bool Exists = false, IsValid = false;
    };
    FRequestFor<SLoginCheck> CheckLogin(const CFastString& login); // null for an empty login
    FRequest Subscribe(); // the request to create an account with what the player has entered on the account pages
    FRequest MailAccount(const CFastString& login, const CFastString& eMail);
    FRequest GetLeagues();
    FRequest GetSubscribedGroups();
    FRequest MoveFromLeague(const CFastStringInt& path);
    using FChunkInfos = std::vector<SProfileChunkInfo>;
    FRequestFor<FChunkInfos> GetOnlineProfile(u32 lastOpenedStartPage);
    FRequestFor<FChunkInfos> GetTitlePlayerInfos(u32 lastOpenedStartPage);
    void CopyOnlineProfile(CGamePlayerProfile& profile) const; // copies what the server has told of player and friends
    FRequest UpdateOnlineProfile(CGamePlayerProfile& profile, const CGamePlayerProfile::SUpload& upload, u32 occasion,
                                 const SOnlineProfileChange& change = {});
    SOnlineProfile OnlineProfile;
    // Returns false if the server was asked which chunks of the player's profile it has for the title, but has not
    // told. The chunks on this machine may then be older than those of the server.
    bool AreChunksKnown(std::string_view title) const;

    // Requests about what the player has done, and about the player's stations.
    FRequest SendPlayerStats(CGamePlayerProfile& profile, std::vector<SGamePageTime>& pageTimes);
    FRequest SendMedals(std::span<const SGameMedalCount> medals);
    FRequest UpdateDrovaSphereStationInfos(std::shared_ptr<SGameStationDesc> station);

    // Matches on this machine's server that count for the ladder. SMatchResult is the result of one player.
    struct SMatchResult {
        CFastString Login;
        u8 PlayerId;
        u32 Rank; // 0: none
        float Points;
        bool IsConnected;
    };
    FRequest OpenLadderMatch(u32 refereesCount, const CGameCtnChallenge& map);
    FRequest AddLadderResults(u32 refereesCount, CMwId map, std::span<const SMatchResult> results);

    // Friends and groups
    FRequest AddBuddy(const CFastString& login);
    FRequest InviteAsBuddy(const CFastString& address);
    FRequest RemoveBuddy(const CFastString& login);
    FRequest GetBuddies();
    FRequest ConfirmBuddiesAndGroups(); // the request with the player's answers to the invitations
    FRequest SubscribeToGroup(const CFastString& login, const CFastString& password);
    FRequest InviteToGroup(const CFastString& login, const CGameLeague& group, bool invitesToInstall);
    FRequest CreateGroup(const CFastStringInt& name, const CFastString& login, const CFastString& password);
    FRequest UnsubscribeFromGroup(const CFastString& login);

    // Content whose signature no longer counts. The list is read before the player plays on the internet.
    FRequestFor<std::vector<SDownloadedData>> GetBannedCryptedChecksumsList();
    void BanChecksums(std::span<const SDownloadedData> checksumLists);

    static inline bool s_AreRequestsEnabled = true; // false: the program sends no requests

    bool IsEnabled = false;   // a master server has told what it offers
    bool IsConnected = false; // the player is signed in to the master server
    bool IsClosing = false;
    bool KnowsNoMasterServer = false; // the game knows no master server, so it does not look for one
    bool IsAdmitted = false, IsAdmissionRefused = false, MustStayOffline = false;
    bool IsOnlineAccount = false, IsPlayingOnline = false, KnowsBannedChecksums = false;
    bool IsLadderEnabled = false, MayHostLadderMatches = false;

    u32 WaitingTime = 0; // how long the player has to wait in the queue, in seconds; 0: not at all
    CFastStringInt QueueMessage, RefusalMessage, BeforeSignInMessage, ConnectionMessage, AfterInvitationsMessage;
    // ReturnedIP is this computer's address as the master server sees it. ReturnedProfileName is a name from the master
    // server, which the game adds to the setting ProfileNames.
    CFastString ReturnedIP, ReturnedProfileName;
    bool IsPublicAddressUnknown() const { return ReturnedIP.empty(); }
    // the master server's signature of LoginSignature, which proves the player's login to others
    CFastString CertificateSignature;
    u8 CertificateKeyId = 1;
    struct {
        CFastStringInt Url = {}; // empty: none
        // The page's number. Once the page was opened, later requests for the profile send this number to the master
        // server. If the page has no number, these requests go on sending that of an earlier page.
        std::optional<u32> PageNumber = {};
    } StartPage; // the page that the server wants the player to see
    std::vector<SGameInvitation> BuddyInvitations, GroupInvitations;
    std::vector<SGameCustomFile> CustomFiles;
    CFastStringInt CustomFilesNotice;
    CFastString UpdaterListXml; // lists files of the game and its titles; CGameUpdaterList reads it

    // Account pages
    CFastString SubscribeEMail, SubscribePassword, AccountLabel;
    CFastStringInt SubscribePath;
    bool AcceptsNews = false;
    CFastStringInt PlayerZonePath, InitialLadderZonePath, InitialBrowseZonePath;
    CFastStringInt ProfileMessage, ZoneMessage;
    bool MustChooseZone = false;

    // The master server's answer to the last request that it was only asked to check, not to carry out
    struct SCostCheckAnswer {
        struct SDetail {
            CFastStringInt Purpose;
            u32 Cost;
        };
        bool IsAllowed = false;
        u32 Cost = 0, Balance = 0;
        CFastStringInt Title = {}, Message = {};
        std::vector<SDetail> Details = {};
    };
    SCostCheckAnswer CostCheckAnswer;

    CMwNodRef<CGameLeagueManager> LeaguesManager, SubscribedGroupsManager;
    std::optional<u32> Quenzars;                      // the money on the account, as the server said last
    SPackedDateTime SoloScoresTime, LadderScoresTime; // the dates of the newest scores on the master server

    // The session and the application set these members.
    CGameMasterServerSession* GameSession = nullptr;
    CMwNodLink<CGameNetServerInfo> ServerInfo;
    CMwNodLink<CGameSkillScoreComputer> SkillScores;

protected:
    CMwNodRef<CNetMasterServerRequest> CreateRequest() const override;
    void HandleContent(CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& content) override;
    void OnRequestFinished(CNetMasterServerRequest& request) override;

    CFastBuffer<CMwNodRef<CGameRemoteBufferPool>> Pools;

private:
    bool Send(CGameMasterServerRequest& request, bool isCostCheck);
    bool Refuse(s32 error);
    void ReadUnrequestedData(const TiXmlElement& content);
    void ReadMessages(const TiXmlElement& mail);
    void ReadCostCheckAnswer(const CGameMasterAnswer& answer);
    void ReadNamedValues(const CGameMasterAnswer& answer);
    void ReadConnect(const CGameMasterAnswer& answer);
    void ReadCertificateAndPublicKeys(const CGameMasterAnswer& answer);
    void ReadPublicKeys(const CGameMasterAnswer& answer);
    bool IsHostOrOnlineGuest() const; // this machine hosts a game, or plays on a server of the internet
    void UseUsualPort();              // forgets the port that AcceptWaitingParams has set
    void StaySignedIn();
    void SignInAgain();
    void ReadOnlineProfile(const CGameMasterAnswer& answer);
    FRequestFor<FChunkInfos> AskForChunks(const char* request, CFastString title, u32 lastOpenedStartPage);
    void Update();
    void SendLiveUpdate();
    u32 GetLiveUpdatePeriod() const { return g_OnlineSettings.LiveUpdatePeriod * 1000; } // in ms
    void EndSession(const CFastStringInt& reason = {}); // `reason`: why the master server has ended the session
    // Returns the nickname on this machine if `OnlineProfile.HasOfflineChanges`, otherwise the one on the server.
    CFastStringInt GetNickNameToSend() const;
    u32 GetInboxMessagesCount() const;
    u32 GetOutboxMessagesCount() const;

    CGameNamedValues m_NamedValues;
    std::vector<CMwNodRef<CGameMasterServerRequest>> m_Running;
    CMwNodRef<CMwCmdFastCall> m_Update;
    bool LiveUpdate_Needed = false;
    // in ms: no LiveUpdate is sent until GetLiveUpdatePeriod has passed since this time; 0: the next one need not wait
    u32 LiveUpdate_Last = 0;
    FRequest m_ParamsRequest;        // the request by which servers tell about themselves; null until the first search
    u32 m_KeysDue = 0xFFFFFFFF;      // when new keys are asked for, in ms
    u64 m_KeysDueDate = ~0ull;       // the same as a file time: other clocks stand still while the computer sleeps
    u32 m_LastSignInAttempt = 0;     // when the player last signed in, or the game tried to renew the session, in ms
    CFastStringInt m_RenewalRefusal; // why the master server has refused to renew the session, which goes on
    struct {
        CFastString Address, Path;
        u32 Port = 0;
    } m_Offered;                          // the master server to use once the player has waited in the queue
    std::optional<u32> m_UsualSecurePort; // the former ServerSecurePort, if AcceptWaitingParams has changed it
    std::vector<CFastString> m_TitlesWithUnknownChunks;
};

// Returns whether the master server has offered this feature. The player need not be signed in.
bool IsOfferedOnline(std::string_view feature);

// How a request has ended, for the routine that waits for it. `Error` is also set if there is no client, or if nothing
// could be sent. Destroying the routine cancels the request.
struct SGameMasterResult {
    s32 Error = 0;
    CFastStringInt Text = {};
    explicit operator bool() const { return Error == 0; }
};
CMwRoutineOf<SGameMasterResult> AskMasterServer(CMwNodRef<CGameMasterServerRequest> request, bool isCostCheck = false);
template <class T>
CMwRoutineOf<SGameMasterResult> AskMasterServer(const CMwNodRef<CGameMasterServerRequestFor<T>>& request,
                                                bool isCostCheck = false)
{
    return AskMasterServer(CMwNodRef<CGameMasterServerRequest>(request.Get()), isCostCheck);
}
