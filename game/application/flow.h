#pragma once

#include "core/buffer.h"
#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"
#include "game/application/task.h"
#include "game/game_state.h"
#include "game/menus/pages.h"
#include "game/players/play_screens.h"
#include "game/players/player_inputs.h"

#include <functional>
#include <optional>

class CGameCtnApp;
enum class EDialogAnswer : u32;

// The course of the game from one screen to the next, which game/flow/main_loop.cpp runs: what it goes by, and the
// turns where it may go another way. The kind of game that a title has is asked at some of them: title_core.h
class CGameFlow {
public:
    explicit CGameFlow(CGameCtnApp& app) : App(app) {}
    virtual ~CGameFlow() = default;

    std::shared_ptr<const EDialogAnswer> LoadingMessage; // that the player sees while the game looks for its content

    // A start without anybody, set by whoever makes the application. Then the game quits.
    CFastStringInt Replays; // "a;b": a video of each
    struct SBench {
        bool IsWanted = false;
        CFastStringInt Replay, ReplayList; // what is measured, or a text file that names it line by line
        CFastStringInt ReportName;         // empty: a new one each time
        CFastString LastAverage;           // for the list
    } Bench;

    // What the player has chosen in the menus.
    enum class EMenuNext : u32 { NextResult, NotHandled, MainMenu, LocalPlay };
    virtual CMwRoutineOf<EMenuNext> UpdateGame_ExecMenuResult(EMenuResult result);
    CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>> Playlist;
    bool IsPlaylistOrdered = true;
    CMwNodRef<CGameCtnChapter> NewMapChapter; // where there is no map yet
    struct SLocalPlayer {
        CMwNodRef<CGamePlayerInfo> User;
        CMwNodRef<CGamePlayerProfile> Profile; // that his results go to
    };
    struct SSplitScreen {
        static constexpr u32 kParty = 2, kAlone = 4;
        u32 Mode = kAlone;
        CFastStringInt ModeScriptName;                                    // empty: by the mode
        std::vector<std::vector<CMwNodRef<CGamePlayerProfile>>> Profiles; // of each screen; null: nobody yet
        std::vector<SPlayerDevice> Devices;                               // of each player
        SPlayScreens Screens = {};
        std::vector<SLocalPlayer> Players = {}; // in the session, as long as the game lasts

        CFastStringInt GetScriptName() const
        {
            if (!ModeScriptName.empty()) return ModeScriptName;
            return Mode == kParty ? u"SKSplitScreen_Party" : u"SKSplitScreen_Competition";
        }
    } SplitScreen;
    std::vector<SLocalPlayer> GetLocalPlayers() const; // those before a shared screen, or the one who sits here
    CMwNodRef<CGameCtnReplayRecord> Opponent;          // to race against
    struct SOpponent {
        CFastStringInt Name;
        u32 Time = 0xFFFFFFFF;
    } OpponentResult;
    enum class EInputsReplay : u32 { None, Record, Playback } InputsReplayMode = EInputsReplay::None; // of an editor

    virtual void SetGameState(EGameState state); // as others see it

    // Going online: game/flow/online.cpp, game/flow/account/. False when the player gives up, or there is no master
    // server. Whether he has got there, that tells.
    virtual CMwRoutineOf<bool> ConnectToInternet(std::function<bool()> isCancelled);
    virtual CMwRoutineOf<bool> RegisterAccount();
    virtual CMwRoutineOf<bool> IdentifyOnInternet();
    virtual CMwRoutine GetOnlineProfileFromInternet();
    virtual CMwRoutine GetInfosOnConnection();
    void OnSignedOut(const CFastStringInt& reason); // also when the master server has ended it: then for that reason
    CGameTask SignedOutNotice;

    virtual CMwRoutineOf<bool> AfterStartUp() { return {}; } // true: quits
    // Whether the run of a player who shows it off can be his.
    struct SScoreClaim {
        CFastStringInt NickName, Map;
        u32 Time = 0, Score = 0;
    };
    virtual bool CheckScoreAllowed(const SScoreClaim&, const CGameCtnChallenge&) const { return false; }

    // A session on this machine, from its map to the menus: game/flow/local_play.cpp
    struct SPlaylistPlace {
        u32 Index = 0xFFFFFFFF; // none yet
        bool Repeats = false;
    };
    virtual CMwRoutineOf<CMwNodRef<CGameCtnChallengeInfo>> ChooseNextPlaylistChallenge(SPlaylistPlace& place);
    virtual CMwRoutineOf<bool> LocalLoopPrepare() { return {}; } // true: there will be none
    virtual CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> LocalLoopGetTestChallenge() { return {}; }
    virtual CMwRoutineOf<bool> LocalLoopPlay(); // true: nothing is played
    struct SPlayed {
        EGameState Next = kStateLocalEnd; // or another map, or the editor
        bool HasLeft = false;             // the player, by the menu or without a finish
        bool Repeats = false;             // the same map of a playlist
        std::optional<u32> NextMap = {};  // of it, where the mode has chosen
        u32 ResetCount = 0, FinishCount = 0;
    };
    virtual CMwRoutineOf<SPlayed> LocalLoopAfterPlay(); // when the player has finished
    void LocalLoopClose();
    virtual CMwNodRef<CGamePlaygroundScript> CreateModeRules(); // for a mode that is a script
    CFastStringInt NetworkModeScriptName, EditorModeScriptName; // of the last server; in which an edited map is tried

    virtual CMwRoutineOf<bool> PrepareRecordZizuzUzevedaGhost() { co_return true; } // it is driven for the cut scenes

    // Replays: game/menu_pages/local/replay_dialogs.cpp. Without a renderer there are no videos.
    enum EReplayAction : u32 {
        kBack = 30,
        kRace = 57,
        kWatch = 58,
        kExport = 59,
        kValidate = 60,
        kWatchAsBench = 61,
        kVideo = 63,
        kEdit = 64,
        kSimpleEdit = 65,
    };
    virtual CMwRoutineOf<u32> DialogViewReplay(); // an EReplayAction for the application's current one
    virtual CMwRoutineOf<u32> DialogReplayLoaded();
    virtual CMwRoutine ValidateReplay(CMwNodRef<CGameCtnReplayRecord>) { return {}; }
    virtual CMwRoutineOf<bool> AskShootParams();                     // once for all replays; false: no video
    virtual CMwRoutine ShootClip(CMwNodRef<CGameCtnMediaClip> clip); // in the scene of the current map

    CGameCtnApp& App;

    // The first time that the player cannot be saved he is told so, as soon as he sees it.
    void WarnOfFullDisk(bool isFull); // once, until there has been room again
    CMwRoutine WaitForWarning();      // until he has read it
    CGameTask DiskWarning;

private:
    void TellSignedOut(const CFastStringInt& reason);

    bool m_IsWarned = false;
};
