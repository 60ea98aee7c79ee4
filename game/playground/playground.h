#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "game/application/module.h"
#include "game/frame_rate_watch.h"
#include "game/players/play_screens.h"

#include <optional>

class CGameAnalyzer;
class CGameCtnApp;
class CGameCtnNetServerInfo;
class CGamePlayerInfo;
class CGamePlayer;
class CGamePlaygroundInterface;
class CGameTerminal;
class CNetPlayground;
class CPlaygroundFilms;
class CPlugSound;
struct SGameUIValues;
struct SInputDesc;
struct SInputValue;
enum class ESpectatorCameraType : u32;

// The game while it is played: who plays, on which screens, and what keys do beside driving and walking. The
// application provides the scene. Each kind of game derives a playground of its own, which makes the players.
//
//   terminals.h    the screens of the players at this machine
//   frames.h       the scene from frame to frame
//   films.h        what goes on in the scene beside the players: films and traffic
//   spectating.cpp whom the players at this machine watch
//   inputs.cpp     keys that work in every game; debug_keys.h: keys for the game's developers
//   interface.h    what the players see over the scene
//   analyzer.h     how fast the game is
class CGamePlayground : public CGamePlaygroundModule {
    MW_CLASS(CGamePlayground, CGamePlaygroundModule)

    CGamePlayground();
    ~CGamePlayground() override;

    void SetContext(CGameCtnApp& app) override;
    void Begin(const SStart& start) override;
    void End() override;
    void Clear() override;
    void Pause() override; // called when a menu opens over the game
    void Resume() override;
    // Called when the player presses the Pause key: pauses the game, or ends this pause. During the pause, all keys
    // still work, and a game with other machines goes on.
    void TogglePauseByPlayer();
    bool IsPaused() const { return m_IsSuspended || m_IsPausedByPlayer; }
    bool IsRunning() const { return m_IsRunning; } // true from Begin to End

    virtual CGamePlaygroundInterface* GetInterface() const = 0;
    virtual void Update(); // called in each frame
    virtual bool OnInputEvent(const SInputValue& event);

    // Returns null before Begin and after End.
    CPlaygroundFilms* GetFilms() const { return m_Films.get(); }

    // Functions that kinds of games override.
    virtual void OnMenuAction() {}
    // Returns whether the player has asked to quit, and forgets the request, because the caller may show a menu in
    // which the player decides to go on.
    virtual bool TakeQuitRequest() { return false; }
    virtual void OnStateChanged() {} // called when the game is paused, or goes on
    virtual void OnReloadKey() {}
    virtual void OnScriptKey() {}
    virtual CMwNodRef<CGameTerminal> NewGameTerminal();
    // Makes a player, and puts the player's mobil into the scene.
    virtual CMwNodRef<CGamePlayer> NewPlayer(CGamePlayerInfo&, const SStart&) { return {}; }
    virtual bool IsTargetValid(u32 mobilIdBase) const; // whether this player may be watched

    // Players
    CGamePlayer* FindPlayerById(u32 mobilIdBase) const;
    CGamePlayer* FindPlayerByNumber(u32 number) const;
    CGamePlayer* FindPlayerByLogin(const CFastString& login) const;
    CGamePlayerInfo* GetLocalPlayerInfo() const;
    // Returns the server info, which has the profiles of the teams, or null unless players score for their teams.
    const CGameCtnNetServerInfo* GetTeams() const;
    // reads the input from the player's device; the value is 0 while the keys do not move this player
    SInputValue GetInputState(const CGamePlayer& player, const SInputDesc* input) const;

    // Which player a screen shows, and with which kind of camera.
    struct STarget {
        static constexpr u32 kForcedFollow = 14, kNotSpectating = 15;
        bool IsForSpectator() const { return CameraType != kNotSpectating; }

        u32 CameraType; // kNotSpectating if the screen's player plays, kForcedFollow, or an ESpectatorCameraType
        CGamePlayer* ShownPlayer = nullptr;
    };
    STarget GetTarget(const CGameTerminal& terminal) const;
    STarget ComputeSpectatorTarget(const CGameTerminal* terminal) const; // for a screen whose player watches
    // Chooses whom the first screen shows to a player who watches; without `player`, the game chooses. Without
    // `camera`, the kind of camera stays.
    void SetFirstTerminalTarget(CGamePlayer* player, std::optional<ESpectatorCameraType> camera = {});
    bool IsSpectating(const CGameTerminal& terminal) const;
    bool AreAllTerminalsSpectating() const;
    u32 GetWatchedPlayerNumber() const; // the number of the player whom the game mode proposes to watch; 255: nobody

    void SetReplayRecord(CGameCtnReplayRecord* record); // ends the former replay, which becomes PrevReplayRecord
    bool IsInterrupted() const;                         // true while a menu, a dialog or the system overlay is used
    bool IsOccupied() const;                            // like IsInterrupted, but also true while the player types
    bool IsAltHeld() const { return m_IsAltHeld; }

    // `App` is set by SetContext, and null again after Clear. The application calls Clear at the latest when it ends.
    CGameCtnApp* App = nullptr;
    CFastBuffer<CMwNodRef<CGamePlayer>> Players;
    CFastBuffer<CMwNodRef<CGameTerminal>> GameTerminals; // one for each screen, in order
    CMwNodRef<CGameCtnReplayRecord> ReplayRecord, PrevReplayRecord;
    SPlayScreens ScreenLayout; // how Begin divides the screen between the players
    bool IsScriptKeyEnabled = false;

protected:
    virtual void ApplyPause() {}
    bool IsSuspended() const { return m_IsSuspended; }
    bool IsOnline() const;       // others play at other machines, or may come later
    void StartNewReplayRecord(); // begins a replay of what the players do from now on

private:
    const SGameUIValues& GetUIValues(size_t seat) const; // `seat` is the index of a player at this machine
    const SGameUIValues& GetUIValues(const CGameTerminal& terminal) const;
    CGamePlayerInfo* GetUserOf(const CGameTerminal& terminal) const;
    void AddLocalPlayers();
    CGamePlayer* AddPlayer(CGamePlayerInfo* user);
    void SyncPlayersWithSession();
    void EndOrRestartReplayIfFull();
    void RemovePlayer(const CMwNodRef<CGamePlayer>& player);
    void UpdateSpectatedPlayer();
    bool IsInDialogs() const;
    bool Vote(bool isYes) const; // returns false if the player cannot vote now
    bool EditModeScript() const;
    void SaveScreenshot();
    void StepAnalyzerMode();
    void ShowAnalyzer();
    void HideAnalyzer();
    void SetPaused(bool* reason, bool isPaused);

    CMwNod* GetNoSpectatedObject() const { return nullptr; } // always null: no kind of game has such an object
    // Calls to the editor of sounds, which belongs to the menus.
    const CFastBuffer<CMwNodRef<CSystemFid>>& GetSoundsToEdit() const;
    void EditSoundInit();
    void EditSoundClose();
    void EditSoundSolo();
    void EditSoundOnLineSelected();

    SStart m_StartPlace; // where all players start
    CMwNodRef<CGameAnalyzer> Analyzer;
    // gives the session access to this playground; exists from Begin to End, also if nobody plays at another machine
    std::unique_ptr<CNetPlayground> m_AccessForSession;
    std::unique_ptr<CPlaygroundFilms> m_Films;
    static inline bool s_BeginsWithAnalyzer = false; // static, because the value counts for the next game
    bool m_IsRunning = false, m_IsSuspended = false, m_IsPausedByPlayer = false, m_IsAltHeld = false;
    SFrameRateWatch m_FrameRateWatch;
};
