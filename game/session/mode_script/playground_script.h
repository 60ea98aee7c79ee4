#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/rate_limit.h"
#include "script/compilation.h"

#include <functional>
#include <optional>
#include <unordered_map>

class CGameCtnChallenge;
class CGameCtnChallengeInfo;
class CGameCtnGhost;
class CGameCtnNetwork;
class CGameCtnReplayRecord;
class CGamePlayerInfo;
class CGamePlaygroundScore;
class CGamePlaygroundScriptXmlRpc;
class CGamePlaygroundUIConfigMgr;
class CGameTeamProfile;
class CNetScriptHttpManager;
class CPlugFileTextScript;
class CScript;
class CScriptExecutionContext;
class CXmlScriptManager;
enum EMwParamResult : int;

// What a session does for the script of its mode. Answers about ladder matches come by
// CGamePlaygroundScript::OnLadderRequestDone.
class SGameModeServices {
public:
    virtual void OpenLadderMatch() = 0;
    virtual void AddLadderPlayer(CGamePlaygroundScore& score) = 0;
    virtual void CloseLadderMatch() = 0;
    virtual void CancelLadderMatch() = 0;
    virtual void BalanceTeams() = 0;
    virtual void EditModeScript() = 0;

protected:
    ~SGameModeServices() = default;
};

// Rules a game by a script, on its server, or on the one machine of a local game. Kinds of games may derive their own
// classes, with what their scripts see of the players. Scripts pass an element of `Scores` to the functions that give a
// medal, or add a player to a ladder match.
class CGamePlaygroundScript : public CMwNod {
    MW_CLASS(CGamePlaygroundScript, CMwNod)

    explicit CGamePlaygroundScript(CGameCtnNetwork* session); // null: nobody else plays
    ~CGamePlaygroundScript() override;

    enum class EMedal : u32 { None, Finished, Bronze, Silver, Gold, Author }; // scripts know the medals by these names

    // Replaces the script, or removes it if `script` has no text. Returns false if the new script has errors. The
    // former script then stays if `errors` is not null; otherwise, it is removed.
    bool SetScript(CPlugFileTextScript* script, CFastString* errors);
    // If the file has errors, there is no script until the player has corrected them.
    bool SetScriptFromFile(CPlugFileTextScript* script) { return SetScript(script, nullptr); }
    void Restart(); // the script begins again with the next run
    CPlugFileTextScript* GetScript() const;
    CScript* GetCompiledScript() const { return m_Compiled; }
    virtual SScriptCompilationParams GetCompileSettings() const;
    void ApplyServerSettings(); // gives the script the values that were set for the server

    // Called by CModeRules::Run, in each frame. The first call starts the script. Returns false when the script has
    // ended, or if there is none.
    bool Script_RunScript(u32 nowMs, u32 periodMs);
    // Called before the server closes. Runs the script a last time, so that it can end what it has begun.
    void OnServerShutdown();

    // What the script asks for, or that it has ended. CModeRules::Run takes the request and resets it.
    enum class ERequest : u32 { None, LoadMap, UnloadMap, ScriptEnded, SoloRecord } Request = ERequest::None;
    struct SSoloRecord {
        CMwNodRef<CGamePlaygroundScore> Score;
        EMedal Medal = EMedal::None;
    } SoloRecord;
    bool IsMapHiddenFromScript = false; // the script has not asked for the current map, or has let go of it
    bool MatchEndRequested = false, ServerShutdownRequested = false;
    mutable bool KnowsOfMatchEnd = false; // the script has read MatchEndRequested since the request
    struct SNextMap {
        u32 PlaylistIndex = 0;
        bool IsChosen = false;
    } NextMap;                    // not used while this machine hosts a game: servers have a list of their own
    bool HasCompileError = false; // the script's file has errors; reset when the editor is opened for it
    CFastStringInt GetRuntimeError() const; // the error that has ended the script; empty if there is none

    CGamePlaygroundScriptXmlRpc& GetXmlRpc() const;
    void OnLadderRequestDone(); // called when a request to open or close a ladder match is over
    void AddReplayGhosts(const CGameCtnReplayRecord& replay); // does nothing if the ghosts were driven on another map
    const std::vector<CMwNodRef<CGameCtnGhost>>& GetReplayGhosts()
    {
        if (LoadGhosts) std::exchange(LoadGhosts, {})();
        return m_ReplayGhosts;
    }
    std::function<void()> LoadGhosts; // loads the ghosts when they are first asked for, because a map may have hundreds

    u32 Synchro_AddBarrier();
    EMwParamResult Synchro_BarrierReached(bool& isReached, u32 barrier);

protected:
    virtual void TellPlayerOfNewBarrier(CGamePlayerInfo&, u32 /*barrier*/) {}
    // By default, only the players at this machine have reached the barriers.
    virtual bool HasReachedBarrier(const CGamePlayerInfo& player, u32 barrier) const;
    virtual void BeforeRun(u32 /*nowMs*/, u32 /*periodMs*/) {}
    virtual void AfterRun(u32 /*nowMs*/, u32 /*periodMs*/) {}
    virtual void OnMatchRestart() {} // called when the script of the mode begins again

    const CMwNodLink<CGameCtnNetwork> m_Session;

private:
    CGameCtnChallenge* GetMap() const;
    CFastStringInt GetMapName() const;
    bool IsMapLoaded() const { return GetMap(); }
    u32 GetNextMapIndex() const;
    void SetNextMapIndex(const u32& index);
    void SetNeutralEmblemUrl(const CFastString& url);
    CGamePlaygroundUIConfigMgr* GetUIManager() const;
    SGameModeServices* GetServices() const;
    bool IsLadderRequestInProgress() const;
    bool ReadMatchEndRequest() const { return KnowsOfMatchEnd = MatchEndRequested; }
    void SetMatchEndRequest(const bool& isRequested) { MatchEndRequested = isRequested; }
    bool IsTeamMode() const;
    void SetTeamMode(const bool& isTeamMode); // when the script ends, the team mode is switched off

    EMwParamResult RequestLoadMap() { return RequestMap(true); }
    EMwParamResult RequestUnloadMap() { return RequestMap(false); }
    EMwParamResult RequestMap(bool isLoaded);
    EMwParamResult Ladder_OpenMatch_Request();
    EMwParamResult Ladder_OpenMatch_BeginRequest() { return Ladder_OpenMatch_Request(); }
    EMwParamResult Ladder_AddPlayer(CGamePlaygroundScore* score);
    EMwParamResult Ladder_OpenMatch_AddPlayer(CGamePlaygroundScore* score) { return Ladder_AddPlayer(score); }
    void Ladder_OpenMatch_EndRequest() {}
    void Ladder_CloseMatchRequest();
    void Ladder_CancelMatchRequest();
    void AutoTeamBalance();
    EMwParamResult Solo_SetNewRecord(CGamePlaygroundScore* score, EMedal medal);

    void StartScript();
    void EndScript();
    void UpdateLists();
    void UpdateScores();
    void SendNewTeams(const std::vector<u32>& former) const;
    void RestartAfterRuntimeError();
    bool HasShortBarrierTimeOut(const CGamePlayerInfo& player) const;

    CMwNodRef<CPlugFileTextScript> Script;
    CFastStringInt m_ModeName;
    // the script engine makes `m_Compiled` and `m_Context`, and has to destroy them
    CScript* m_Compiled = nullptr;
    CScriptExecutionContext* m_Context = nullptr; // kept after the script's end, so that its error can be read
    bool m_IsRunning = false;

    u32 Now = 0, Period = 0;
    CFastString NeutralEmblemUrl;
    CFastBuffer<CMwNodRef<CGamePlayerInfo>> Users; // Users, Teams, MapList and Scores are renewed for each run
    // all of Users, and those who are still joining. They have no UI yet, but barriers wait for them
    std::vector<CMwNodRef<CGamePlayerInfo>> m_Players;
    CFastBuffer<CMwNodRef<CGameTeamProfile>> Teams;
    CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>> MapList;
    CFastBuffer<CMwNodRef<CGamePlaygroundScore>> Scores; // one for each of Users, in the same order
    // also holds the scores of players who have left, because they may come back
    std::unordered_map<const CGamePlayerInfo*, CMwNodRef<CGamePlaygroundScore>> m_ScoresOfAll;
    CMwNodRef<CGamePlaygroundScriptXmlRpc> XmlRpc;
    CMwNodRef<CXmlScriptManager> Xml;
    CMwNodRef<CNetScriptHttpManager> Http;
    // Limits the script's requests to the web. A script may send one whenever a player finishes, for weeks, and on a
    // full server many finish at once.
    const std::shared_ptr<CRateLimit> m_RequestLimit = std::make_shared<CRateLimit>(250, 10);

    enum class ELadder : u32 { None, Requested, Open, Closing } m_Ladder = ELadder::None;
    std::vector<CMwNodRef<CGameCtnGhost>> m_ReplayGhosts;
    u32 m_BarrierCount = 0, m_BarrierTime = 0;
    std::optional<u32> m_ErrorTime; // on a dedicated server: when the script failed, in ms; empty once it runs again
};

template <>
inline constexpr SMwEnum EnumOf<CGamePlaygroundScript::EMedal> = {
    "EMedal", { "None", "Finished", "Bronze", "Silver", "Gold", "Author" }
};

struct SGameModeHeader {
    CFastStringInt MapTypes, Description, Version;
};
SGameModeHeader ReadScriptHeader(const CScript* script); // empty if there is no script
