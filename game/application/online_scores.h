#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "game/application/task.h"

#include <list>

class CGameCtnApp;
class CGameDownloads;
struct SGameMedalCount;

// Scores, ranks and zones, as the master server knows them. They are kept in files, and are requested again when they
// are old. The scores of each title have files of their own. Menus request what they show, and are told when it has
// changed. The functions are in game/flow/scores/.
class CGameOnlineScores {
public:
    explicit CGameOnlineScores(CGameCtnApp& app) : m_App(app) {}

    // SetUpTitle, RefreshForTitle, CloseTitleDependents and ReleaseTitle are called in this order while a title is
    // loaded, played and left.
    void SetUpTitle(const CFastString& title); // loads the scores that are known from earlier
    void RefreshForTitle();                    // to be called when the title and its campaigns are loaded
    void CloseTitleDependents();
    void ReleaseTitle();

    // Attaches the known official scores to the campaigns and their maps, with the results of the player who has signed
    // in. While online, also ranks this player in the ladder. Requests nothing.
    void BindToPlayer();

    // Counts the medals of `campaign` anew. Also updates the official results of the player who has signed in, unless
    // somebody else plays at this machine now.
    void RefreshCampaignPlayerScores(CGameCtnCampaign& campaign);

    // Requests for data of the master server. They are only sent if the known data is too old.
    void AddMapRecordsRequest(CGameCtnChallengeInfo& map);
    void RequestCampaignScores(CMwId campaign);
    void StartUpdateSoloScores();
    void StartUpdateScoresComputerScripts();
    void StartUpdateLadderScores();
    // Ranks the player anew by the known rankings. Call it when LadderScores has other ranks, or the player other
    // points.
    void RecomputeLadderRank();

    // SaveCampaignScores, SaveLadderScores and SaveLeagues write a file only if something has changed.
    bool SaveCampaignScores();
    // Returns false, and changes nothing, if there is no readable file of this title.
    bool LoadCampaignScores(const CFastString& title);
    bool SaveLadderScores();
    bool LoadLadderScores(const CFastString& title);
    bool SaveLeagues();
    bool LoadLeagues(); // returns false if the file cannot be read; then no zone is known
    bool LoadSkillScoreComputerScript();
    void StopScoreTasksAndSaveScores();

    std::vector<CMwNodRef<CGameCtnCampaign>> CollectCampaigns() const; // returns the campaigns, the official ones first
    std::vector<SGameMedalCount> CollectAllCampaignMedalCounters() const;
    CGameCtnCampaign& GetOrCreateExtraCampaign(const CFastStringInt& name, CMwId id);

    // CampaignsScoresManager and LadderScores are null without a title.
    CMwNodRef<CGameCampaignsScoresManager> CampaignsScoresManager;
    CMwNodRef<CGameLadderScores> LadderScores;
    CMwNodRef<CGameLeagueManager> LeagueManager; // the zones in which players are ranked
    CMwNodRef<CGameDownloads> Downloads;         // set by the session; without it nothing is downloaded

private:
    void StopTasks();
    void NotifyMenus() const; // tells the menus that scores have changed
    bool IsConnected() const;

    void PurgeUnusedCampaignScores();
    void EnsureCampaignPlayerScoresZones();
    void RankPlayerInLadder();
    void LinkCampaignScores(CGameCtnCampaign& campaign);
    void UnlinkCampaignScores(CGameCtnCampaign& campaign);

    CMwRoutine GetChallengesScoresAndPlayerRecordsRequester();
    CMwRoutine CampaignScoresRequestsCompleter();
    CMwRoutine UpdateCampaign(CMwId campaign);
    CMwRoutine UpdateSoloScores();
    CMwRoutineOf<bool> UpdatePlayerScores();
    CMwRoutine UpdateScoresComputerScripts();
    CMwRoutine UpdateLadderScores();

    CGameCtnApp& m_App;
    CGameTask ChallengesScoresRequesterTask, CampaignScoresCompleterTask, ScoresComputerScriptsTask, SoloScoresTask,
        LadderScoresTask;
    std::vector<CMwNodRef<CGameCtnChallengeInfo>> m_MapsAwaitingRecords; // the maps whose records will be requested
    struct SCampaignUpdate {
        CMwId Campaign;
        CMwRoutine Update;
    };
    // The campaigns that are being updated, all at the same time; an update may add another campaign.
    using FCampaignUpdates = std::list<SCampaignUpdate>;
    std::shared_ptr<FCampaignUpdates> m_CampaignUpdates = std::make_shared<FCampaignUpdates>();
    CFastBuffer<CMwNodRef<CGameCtnCampaign>> m_GroupCampaigns;
};
