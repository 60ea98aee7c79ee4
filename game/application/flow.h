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

// The course of the game from one screen to the next, which game/flow/main_loop.cpp runs: the values on which it
// depends, and the functions with which a kind of game can change it. Some of them ask the kind of game that the title
// has: title_core.h
class CGameFlow {
public:
    explicit CGameFlow(CGameCtnApp& app) : App(app) {}
    virtual ~CGameFlow() = default;

    std::shared_ptr<const EDialogAnswer> LoadingMessage; // that the player sees while the game looks for its content

    // A start without a player, set by the code that creates the application. The game quits afterwards.
    CFastStringInt Replays; // "a;b": a video of each
    struct SBench {
        bool IsWanted = false;
        CFastStringInt Replay, ReplayList; // what is measured, or a text file that names it line by line
        CFastStringInt ReportName;         // empty: a new one each time
        CFastString LastAverage;           // the last replay's average, written into `ReplayList`
    } Bench;

    // What the player has chosen in the menus.
    enum class EMenuNext : u32 { NextResult, NotHandled, MainMenu, LocalPlay };
    virtual CMwRoutineOf<EMenuNext> UpdateGame_ExecMenuResult(EMenuResult result);
    CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>> Playlist;
    bool IsPlaylistOrdered = true;
    CMwNodRef<CGameCtnChapter> NewMapChapter; // the environment of a map that does not exist yet
    struct SLocalPlayer {
        CMwNodRef<CGamePlayerInfo> User;
        CMwNodRef<CGamePlayerProfile> Profile; // gets the player's results
    };
    struct SSplitScreen {
        static constexpr u32 kParty = 2, kAlone = 4;
        u32 Mode = kAlone;
        CFastStringInt ModeScriptName;                                    // empty: `Mode` decides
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
    std::vector<SLocalPlayer> GetLocalPlayers() const; // those of a split screen, or the one player here
    CMwNodRef<CGameCtnReplayRecord> Opponent;          // to race against
    struct SOpponent {
        CFastStringInt Name;
        u32 Time = 0xFFFFFFFF;
    } OpponentResult;
    // Whether an editor records the user's inputs, or plays them back.
    enum class EInputsReplay : u32 { None, Record, Playback } InputsReplayMode = EInputsReplay::None;

    virtual void SetGameState(EGameState state); // as other players see it

    // Going online: game/flow/online.cpp, game/flow/account/. These functions return false if the player gives up, or
    // if there is no master server. The master server's object tells whether the player is online now.
    virtual CMwRoutineOf<bool> ConnectToInternet(std::function<bool()> isCancelled);
    virtual CMwRoutineOf<bool> RegisterAccount();
    virtual CMwRoutineOf<bool> IdentifyOnInternet();
    virtual CMwRoutine GetOnlineProfileFromInternet();
    virtual CMwRoutine GetInfosOnConnection();
    void OnSignedOut(const CFastStringInt& reason); // `reason` is given if the master server has ended the connection
    CGameTask SignedOutNotice;

    virtual CMwRoutineOf<bool> AfterStartUp() { return {}; } // true: quits
    // Returns whether a run that a player shows off can be the player's own.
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
    virtual CMwRoutineOf<bool> LocalLoopPrepare() { return {}; } // true: there will be no session
    virtual CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> LocalLoopGetTestChallenge() { return {}; }
    virtual CMwRoutineOf<bool> LocalLoopPlay(); // true: nothing is played
    struct SPlayed {
        EGameState Next = kStateLocalEnd; // or another map, or the editor
        bool HasLeft = false;             // the player has left the map by the menu, or without a finish
        bool Repeats = false;             // the same map of a playlist
        std::optional<u32> NextMap = {};  // the next map of a playlist, if the mode has chosen it
        u32 ResetCount = 0, FinishCount = 0;
    };
    virtual CMwRoutineOf<SPlayed> LocalLoopAfterPlay(); // when the player has finished
    void LocalLoopClose();
    virtual CMwNodRef<CGamePlaygroundScript> CreateModeRules(); // for a mode that is a script
    CFastStringInt NetworkModeScriptName, EditorModeScriptName; // the last server's mode; that for trying an edited map

    // Called before the player drives a ghost for the cut scenes.
    virtual CMwRoutineOf<bool> PrepareRecordZizuzUzevedaGhost() { co_return true; }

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

    // Tells the player when the profile cannot be saved, as soon as no other dialog is shown.
    void WarnOfFullDisk(bool isFull); // once, until there has been room again
    CMwRoutine WaitForWarning();      // until the player has read it
    CGameTask DiskWarning;

private:
    void TellSignedOut(const CFastStringInt& reason);

    bool m_IsWarned = false;
};
