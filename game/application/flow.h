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

#include <array>
#include <functional>
#include <optional>

class CGameCtnApp;
enum class EDialogAnswer : u32;

// The course of the game from one screen to the next, which game/flow/main_loop.cpp runs: the values on which it
// depends, and its steps. The core of a title can replace some of the steps: title_core.h
class CGameFlow {
public:
    explicit CGameFlow(CGameCtnApp& app) : App(app) {}
    virtual ~CGameFlow() = default;

    std::shared_ptr<const EDialogAnswer> ContentLoadingMessage; // the wait message while the game scans its content

    // What the game does in place of the main menu, before it quits. The code that creates the application has to set
    // these values, except LastAverageFps.
    CFastStringInt ReplaysForVideos; // replays to make videos of, separated by ";"
    struct SBench {
        bool IsWanted = false;
        CFastStringInt Replay, ReplayList; // the replay whose frame rate is measured, or a text file that lists several
        CFastStringInt ReportName;         // the name of the report's file; if empty, each report gets a new name
        CFastString LastAverageFps; // the frame rate of the last replay, to be written into the file `ReplayList`
    } Bench;

    // What comes after a choice in the menus. NotHandled: RunMenuResult has to carry out the choice.
    enum class EMenuNext : u32 { NextResult, NotHandled, MainMenu, LocalPlay };
    // Does what the player has chosen in the menus, or returns NotHandled.
    virtual CMwRoutineOf<EMenuNext> UpdateGame_ExecMenuResult(EMenuResult result);

    // The player's choices in the menus.
    CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>> Playlist;
    bool IsPlaylistOrdered = true;
    CMwNodRef<CGameCtnChapter> NewMapChapter; // the environment in which the player wants to build a new map
    struct SLocalPlayer {
        CMwNodRef<CGamePlayerInfo> User;
        CMwNodRef<CGamePlayerProfile> Profile; // the profile that gets the player's results
    };
    struct SSplitScreen {
        static constexpr u32 kPartyMode = 2, kAloneMode = 4;
        u32 Mode = kAloneMode;
        CFastStringInt ModeScriptName; // empty: `Mode` decides
        // The limits that the players have set, by the names of the settings that the mode's script may have for them.
        // Times are in ms.
        std::vector<std::pair<CFastString, u32>> Limits;
        // Each seat has a list with one entry: the profile of the player who sits there, or null if the seat is free.
        std::vector<std::vector<CMwNodRef<CGamePlayerProfile>>> ProfilesBySeat;
        std::vector<SPlayerDevice> Devices; // the input device of each player
        // For each player: a device that also drives this player's car, if any. It is the player's own pad, which may
        // have been asleep when the game was set up, or a device that nobody has chosen.
        std::vector<CMwId> SpareDevices;
        SPlayScreens ScreenLayout = {};
        std::vector<SLocalPlayer> Players = {}; // the players of the running game

        CFastStringInt GetScriptName() const
        {
            if (!ModeScriptName.empty()) return ModeScriptName;
            return Mode == kPartyMode ? u"SKSplitScreen_Party" : u"SKSplitScreen_Competition";
        }
    } SplitScreen;
    std::vector<SLocalPlayer> GetLocalPlayers() const; // the players of a split screen, or else the current player
    CMwNodRef<CGameCtnReplayRecord> Opponent;          // the replay that the player races against
    struct SOpponent {
        CFastStringInt Name;
        u32 Time = 0xFFFFFFFF;
    } OpponentResult;
    // Whether an editor records the user's inputs, or plays them back.
    enum class EInputsReplay : u32 { None, Record, Playback } InputsReplayMode = EInputsReplay::None;

    // The types of the cameras that each screen's player chose in the last game, for playing and for watching. They
    // also hold in the next game, because each restart begins a new one.
    std::vector<std::array<u32, 2>> ChosenCameraTypes;

    virtual void SetGameState(EGameState state); // sets the State of the local player, which other players see

    // Going online: game/flow/online.cpp, game/flow/account/. ConnectToInternet returns false if there is no master
    // server, or if the player gives up. RegisterAccount returns whether it has created an account. IdentifyOnInternet
    // returns false if ConnectToInternet has not reached the master server. These results do not tell whether the
    // player is online now: see CGameMasterServer::IsConnected.
    virtual CMwRoutineOf<bool> ConnectToInternet(std::function<bool()> isCancelled);
    virtual CMwRoutineOf<bool> RegisterAccount();
    virtual CMwRoutineOf<bool> IdentifyOnInternet();
    virtual CMwRoutine GetOnlineProfileFromInternet();
    virtual CMwRoutine GetInfosOnConnection();
    void OnSignedOut(const CFastStringInt& reason); // `reason` is given if the master server has ended the connection
    CGameTask SignedOutNotice;

    virtual CMwRoutineOf<bool> AfterStartUp() { return {}; } // true: the game quits
    // A run that another player shows off in a link. CheckScoreAllowed returns whether the claim can be true. Without
    // an override, the function refuses all claims.
    struct SScoreClaim {
        CFastStringInt NickName, MapUid;
        u32 Time = 0, Score = 0;
    };
    virtual bool CheckScoreAllowed(const SScoreClaim&, const CGameCtnChallenge&) const { return false; }

    // The steps of a game on this machine, from the choice of the map back to the menus. See game/flow/local_play.cpp.
    struct SPlaylistPlace {
        u32 Index = 0xFFFFFFFF; // the place in the playlist; 0xFFFFFFFF: none yet
        bool RepeatsMap = false;
    };
    virtual CMwRoutineOf<CMwNodRef<CGameCtnChallengeInfo>> ChooseNextPlaylistChallenge(SPlaylistPlace& place);
    virtual CMwRoutineOf<bool> LocalLoopPrepare() { return {}; } // returns true if nothing is to be played
    virtual CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> LocalLoopGetTestChallenge() { return {}; }
    virtual CMwRoutineOf<bool> LocalLoopPlay(); // starts the playground; returns true if there is none
    struct SPlayed {
        EGameState Next = kStateLocalEnd; // what comes next: the end, another map, or the same map again
        // For hot seats: the player has left the map by the menu, or without reaching the finish.
        bool HasGivenUp = false;
        bool HasRetired = false;         // the player has given up only the present turn, so HasGivenUp is also set
        bool RepeatsMap = false;         // if Next is kStateLocalInit, the playlist stays at its present map
        std::optional<u32> NextMap = {}; // the next map's place in the playlist, if the mode has chosen it
        u32 ResetCount = 0;              // how often the player has begun the map anew
    };
    virtual CMwRoutineOf<SPlayed> LocalLoopAfterPlay(); // waits until the player or the playground ends the game
    void LocalLoopClose();
    virtual CMwNodRef<CGamePlaygroundScript> CreateModeScript(); // creates the object that runs a mode's script
    // The title's mode for servers, and the mode that the user has chosen for the next test drive of an edited map.
    CFastStringInt NetworkModeScriptName, EditorModeScriptName;

    // Called before the player drives a run that the cut scenes will show as a ghost. If it returns false, the player
    // does not drive.
    virtual CMwRoutineOf<bool> PrepareToRecordCutSceneGhost() { co_return true; }

    // What a player can do with a replay. The dialogs are in game/menu_pages/local/replay_dialogs.cpp. Videos need a
    // renderer.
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
    virtual CMwRoutineOf<u32> DialogViewReplay(); // returns an EReplayAction for the current replay
    virtual CMwRoutineOf<u32> DialogReplayLoaded();
    // Downloads the replay of a player's online record on a map, and adds it to the downloaded replays. Does nothing
    // if the game has no master server.
    CMwRoutine FetchReplay(CMwId map, CFastString login);
    virtual CMwRoutine ValidateReplay(CMwNodRef<CGameCtnReplayRecord>) { return {}; }
    // asks how to make videos of replays; returns false if none shall be made
    virtual CMwRoutineOf<bool> AskShootParams();
    // Makes a video of the clip, in the scene of the current map.
    virtual CMwRoutine ShootClip(CMwNodRef<CGameCtnMediaClip> clip);

    CGameCtnApp& App;

    // Tells the player when the profile cannot be saved, as soon as no other dialog is shown.
    void WarnOfFullDisk(const SResult& saved); // call it after each save: it warns once, until a save succeeds again
    CMwRoutine WaitForDiskWarning();           // waits until the player has read the warning
    CGameTask DiskWarning;

private:
    void ShowSignedOut(const CFastStringInt& reason);

    bool m_IsWarned = false;
};
