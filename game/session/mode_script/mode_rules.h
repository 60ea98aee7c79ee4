#pragma once

#include "core/commands/routine.h"
#include "game/session/mode_script/playground_script.h"
#include "script/setting.h"

#include <set>

class CGameCtnApp;
class CSystemFid;

// A game that goes by the script of its mode, from its first map to its last, and between them: on this machine, or on
// a server for all. Whoever runs it asks in each frame how it goes on.
class CModeRules {
public:
    explicit CModeRules(CGameCtnApp& app);
    CModeRules(const CModeRules&) = delete;
    ~CModeRules();

    // False: there is no script of that name. Whoever has broken it may mend it.
    CMwRoutineOf<bool> Begin(CFastStringInt name);
    bool HasBegun() const { return bool(m_Script); }
    CGamePlaygroundScript& GetScript() const { return *m_Script; }

    // Before a map is loaded. Scripts read the game time as a signed number: the match after 20 days begins at 0 again.
    void RenewTime();
    void BeginMap(); // which the script has asked for, or is about to
    void EndMatch(); // the next BeginMap starts the script anew
    enum class ENext : u32 {
        GoOn,
        NextMap, // the script wants it
        Over,    // it has ended
        NoRules, // without asking for a map: the game has its own
    };
    ENext Run();
    bool IsMapOver() const { return m_IsMapOver; } // the script has let go of it
    bool EndMap(); // for players who want another one. False: the script is still saying good-bye

private:
    void TakeServerSettings(const CFastStringInt& mode);
    void GiveMap();
    void LoadRuns();

    CGameCtnApp& m_App;
    const CMwNodLink<CGameCtnNetwork> m_Session; // that goes by them. Tools reach them there
    CMwNodRef<CGamePlaygroundScript> m_Script;
    std::optional<CScriptSettings> m_OfServer; // as long as somebody plays alone
    u32 m_LastRun = 0;                         // ms, of the game
    bool m_WantsMap = false, m_IsMapOver = false, m_HasEnded = false;
    std::optional<u32> m_EndTime;                           // ms: until then it may say good-bye
    std::set<std::pair<const CSystemFid*, u32>> m_ReadRuns; // with their times
};
