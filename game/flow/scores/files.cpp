// The files that scores lie in, and what is done with them when a title comes and goes.
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/flow/scores/official_records.h"
#include "game/map/lists/campaign.h"
#include "game/menus/ctn_menus.h"
#include "game/online/master_server.h"
#include "game/resources.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"
#include "game/scores/skill_score_computer.h"
#include "plug/file/file_text_script.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/paths.h"

constexpr const char16_t *kCampaignsFolder = u"CampaignsScores\\",
                         *kLeaguesFile = u"Leagues\\LeaguesManager.Manager.Kvz";

bool CGameOnlineScores::IsConnected() const
{
    const CGameMasterServer* const server = m_App.Game.MasterServer.Get();
    return server && server->IsConnected;
}

void CGameOnlineScores::NotifyMenus() const
{
    if (m_App.Menus) m_App.Menus->NotifyScoresChanged();
}

static CFastStringInt GetCampaignsFile(const CFastStringInt& title)
{
    return kCampaignsFolder + PathSanitize(title, 0) + u".CampaignScoresManager.Manager.Kvz";
}
static CFastStringInt GetLadderFile(const CFastStringInt& title)
{
    return u"LadderScores\\" + PathSanitize(title, 0) + u".LadderScores.LadderScores.Kvz";
}

static bool Save(const CFastStringInt& path, CMwNod* scores)
{
    CSystemFids* const shared = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetSharedFolder() : nullptr;
    return shared && scores && CSystemArchiveNod::SaveNodToFile(path, *scores, shared, kSaveWithoutEditorData, true);
}

// Loads the file anew, because it may have changed on the disk.
template <class T> static CMwNodRef<T> Load(const CFastStringInt& path)
{
    CSystemFids* const shared = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetSharedFolder() : nullptr;
    CSystemFid* const file = shared ? shared->GetFidByPath(path) : nullptr;
    if (!file || !file->Exists()) return {};
    file->UnlinkNod();
    return LoadNodRefFromFid<T>(*file);
}

template <class T>
static bool LoadOfTitle(CMwNodRef<T>& scores, const CFastStringInt& path, const CFastStringInt& title)
{
    const CMwNodRef<T> loaded = Load<T>(path);
    if (!loaded || loaded->Name != title) return false;
    scores = loaded;
    return true;
}

bool CGameOnlineScores::SaveCampaignScores()
{
    const CFastStringInt title = CampaignsScoresManager ? CampaignsScoresManager->Name : CFastStringInt();
    return !title.empty() && Save(GetCampaignsFile(title), CampaignsScoresManager.Get());
}
bool CGameOnlineScores::SaveLadderScores()
{
    const CFastStringInt title = LadderScores ? LadderScores->Name : CFastStringInt();
    return !title.empty() && Save(GetLadderFile(title), LadderScores.Get());
}
bool CGameOnlineScores::LoadCampaignScores(const CFastString& title)
{
    return LoadOfTitle(CampaignsScoresManager, GetCampaignsFile(Widen(title)), Widen(title));
}
bool CGameOnlineScores::LoadLadderScores(const CFastString& title)
{
    return LoadOfTitle(LadderScores, GetLadderFile(Widen(title)), Widen(title));
}

// The zones in which players are ranked. The client of the master server keeps them up to date.

bool CGameOnlineScores::SaveLeagues() { return Save(kLeaguesFile, m_App.Game.WorldZones.Get()); }

bool CGameOnlineScores::LoadLeagues()
{
    const CMwNodRef<CGameLeagueManager> known = Load<CGameLeagueManager>(kLeaguesFile);
    LeagueManager = known ? known : CMwNodRef(new CGameLeagueManager);
    m_App.Game.WorldZones = LeagueManager.Get();
    if (CGameMasterServer* const server = m_App.Game.MasterServer.Get()) server->LeaguesManager = LeagueManager;
    return bool(known);
}

// Loads the script that computes skill points: the one from the master server, or else the one that came with the game.
bool CGameOnlineScores::LoadSkillScoreComputerScript()
{
    if (!CampaignsScoresManager) return false;
    CMwNodRef<CPlugFileText> script =
        Load<CPlugFileText>(kCampaignsFolder + CFastStringInt(u"SkillScoreComputer.Script.txt"));
    if (!script && m_App.Resources) script = m_App.Resources->DefaultSkillScoreComputerFid.GetOrLoad();
    return script && CampaignsScoresManager->SkillComputer->CompileScript(script->Text);
}

// Changing to another title.

void CGameOnlineScores::SetUpTitle(const CFastString& title)
{
    ReleaseTitle();
    if (!LoadCampaignScores(title)) {
        CampaignsScoresManager = new CGameCampaignsScoresManager;
        CampaignsScoresManager->Name = Widen(title);
    }
    if (!LoadLadderScores(title)) {
        LadderScores = new CGameLadderScores;
        LadderScores->Name = Widen(title);
    }
    if (CGameMasterServer* const server = m_App.Game.MasterServer.Get())
        server->SkillScores = CampaignsScoresManager->SkillComputer.Get();
}

void CGameOnlineScores::RefreshForTitle()
{
    if (!CampaignsScoresManager) return;
    LoadSkillScoreComputerScript();
    RefreshCampaigns(m_App);
    PurgeUnusedCampaignScores();
    ApplyCurrentProfile(m_App);
    ChallengesScoresRequesterTask.Start(GetChallengesScoresAndPlayerRecordsRequester());
    CampaignScoresCompleterTask.Start(CampaignScoresRequestsCompleter());
    UpdateOfficialRecordsPeriod(m_App);
}

void CGameOnlineScores::CloseTitleDependents()
{
    for (const auto& campaign : CollectCampaigns()) UnlinkCampaignScores(*campaign);
    StopTasks();
}

void CGameOnlineScores::ReleaseTitle()
{
    StopTasks();
    SaveCampaignScores();
    SaveLadderScores();
    CampaignsScoresManager = {};
    LadderScores = {};
}

// Stops all tasks that fetch scores, and forgets the requests that still wait, because they belong to the title.
void CGameOnlineScores::StopTasks()
{
    for (CGameTask* const task : { &CampaignScoresCompleterTask, &ChallengesScoresRequesterTask, &SoloScoresTask,
                                   &ScoresComputerScriptsTask, &LadderScoresTask })
        task->Abort();
    // Begins a new list of updates instead of emptying the old one, because an update in the old list may still be
    // running.
    m_CampaignUpdates = std::make_shared<FCampaignUpdates>();
    m_MapsAwaitingRecords.clear();
}

void CGameOnlineScores::StopScoreTasksAndSaveScores()
{
    m_App.UpdateBuddiesTask.Abort();
    ReleaseTitle();
    SaveLeagues();
}
