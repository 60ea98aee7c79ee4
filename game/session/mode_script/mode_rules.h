#pragma once

#include "core/commands/routine.h"
#include "game/session/mode_script/playground_script.h"
#include "script/setting.h"

#include <set>

class CGameCtnApp;
class CSystemFid;

// Runs a game by the script of its mode, from the first map to the last: on this machine alone, or on a server for all
// players. The code that plays the game calls `Run` in each frame, and learns how the game goes on.
class CModeRules {
public:
    explicit CModeRules(CGameCtnApp& app);
    CModeRules(const CModeRules&) = delete;
    ~CModeRules();

    // Loads the script `name`. If it has errors, the player can correct them. Returns false if there is no such script,
    // or if the errors remain.
    CMwRoutineOf<bool> LoadScript(CFastStringInt name);
    bool HasScript() const { return bool(m_Script); }
    CGamePlaygroundScript& GetScript() const { return *m_Script; }

    // To be called before a map is loaded. After 20 days, a new match begins with the game time at 0 again, because
    // scripts read the time as a signed number.
    void ResetGameTimeIfTooHigh();
    void BeginMap(); // to be called once a map is loaded, before the first Run on it
    void EndMatch(); // the next BeginMap starts the script anew
    enum class ENext : u32 {
        GoOn,
        NextMap, // the script wants the next map
        Over,    // the script has ended
        NoRules, // the script has ended without asking for a map, so a local game goes on without a script
    };
    ENext Run();
    bool IsMapOver() const { return m_IsMapOver; } // the script has unloaded the map
    // asks the script to end the match; returns false while the script still has time to do so
    bool TryToEndMatch();

private:
    void PrepareModeSettings(const CFastStringInt& mode);
    void ShowMapToScript();
    void LoadReplayGhosts();

    CGameCtnApp& m_App;
    const CMwNodLink<CGameCtnNetwork> m_Session; // the session that goes by these rules. Tools find the script there
    CMwNodRef<CGamePlaygroundScript> m_Script;
    // the settings of the server's mode, to be restored after a local game
    std::optional<CScriptSettings> m_ServerSettingsBeforeLocalGame;
    u32 m_LastRun = 0; // in ms of game time
    bool m_WantsMap = false, m_IsMapOver = false, m_MustRestart = false;
    std::optional<u32> m_EndRequestTime; // when the script was first asked to end the match, in ms
    // the replays that LoadReplayGhosts has read, each with the best time that it had then
    std::set<std::pair<const CSystemFid*, u32>> m_LoadedReplays;
};
