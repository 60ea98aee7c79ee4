#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "game/application/task.h"

#include <list>

class CGameCtnApp;
class CGameDownloads;
struct SGameMedalCount;

// What the master server knows of the player and of all who compete with him. What has come lies in files, those of a
// title by its name, and is asked for again when it is old. Menus say what they show, and are told when it has changed.
// All of that is done in game/flow/scores/.
class CGameOnlineScores {
public:
    explicit CGameOnlineScores(CGameCtnApp& app) : m_App(app) {}

    // In this order.
    void SetUpTitle(const CFastString& title); // with what is known of it
    void RefreshForTitle();                    // it is loaded, with its campaigns
    void CloseTitleDependents();
    void ReleaseTitle();

    // Campaigns show the official results of who has signed in, and the ladder his place. It needs no network.
    void TieToPlayer();

    // Its medals have changed. So does the record of who has signed in, when it is his turn.
    void RefreshCampaignPlayerScores(CGameCtnCampaign& campaign);

    // Asked for as soon as it can be, unless it is new enough.
    void AddMapRecordsRequest(CGameCtnChallengeInfo& map);
    void RequestCampaignScores(CMwId campaign);
    void StartUpdateSoloScores();
    void StartUpdateScoresComputerScripts();
    void StartUpdateLadderScores();
    void OnLadderRankingsTold(); // other ranks are in LadderScores now, or the player has other points

    // Files are written only when something has changed.
    bool SaveCampaignScores();
    bool LoadCampaignScores(const CFastString& title); // false, and nothing changes, for the file of another one
    bool SaveLadderScores();
    bool LoadLadderScores(const CFastString& title);
    bool SaveLeagues();
    bool LoadLeagues(); // false: there was no file, and no zone is known
    bool LoadSkillScoreComputerScript();
    void StopScoreTasksAndSaveScores();

    std::vector<CMwNodRef<CGameCtnCampaign>> CollectCampaigns() const; // official ones first
    std::vector<SGameMedalCount> CollectAllCampaignMedalCounters() const;
    CGameCtnCampaign& GetOrCreateExtraCampaign(const CFastStringInt& name, CMwId id);

    CMwNodRef<CGameCampaignsScoresManager> CampaignsScoresManager; // both are null without a title
    CMwNodRef<CGameLadderScores> LadderScores;
    CMwNodRef<CGameLeagueManager> LeagueManager; // the zones in which players are ranked
    CMwNodRef<CGameDownloads> Downloads;         // set by the session; without it no files come

private:
    void StopTasks();
    void TellMenus() const; // something has changed
    bool IsConnected() const;

    void PurgeUnusedCampaignScores();
    void EnsureCampaignPlayerScoresZones();
    void RankPlayer();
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
    std::vector<CMwNodRef<CGameCtnChallengeInfo>> m_Maps; // to be asked for
    struct SCampaignUpdate {
        CMwId Campaign;
        CMwRoutine Update;
    };
    using FCampaigns = std::list<SCampaignUpdate>; // at once: each may bring another one
    std::shared_ptr<FCampaigns> m_Campaigns = std::make_shared<FCampaigns>();
    CFastBuffer<CMwNodRef<CGameCtnCampaign>> m_ExtraCampaigns;
};
