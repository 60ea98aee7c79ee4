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
class CPlugSound;
struct SGameUIValues;
struct SInputDesc;
struct SInputValue;
enum class ESpectatorCameraType : u32;

// One game from its start to its end: who plays, on which screens, and what keys do beside driving and walking. The
// application gives it its scene and its frames; each kind of game derives its own, with its players.
//
//   terminals.h    the screens of those who sit here
//   frames.h       its scene from frame to frame
//   spectating.cpp whom they watch
//   inputs.cpp     keys that hold in every game; debug_keys.h: those for its makers
//   interface.h    what they see of it
//   analyzer.h     how fast it is
class CGamePlayground : public CGamePlaygroundModule {
    MW_CLASS(CGamePlayground, CGamePlaygroundModule)

    CGamePlayground();
    ~CGamePlayground() override;

    void SetContext(CGameCtnApp& app) override;
    void Begin(const SStart& start) override;
    void End() override;
    void Clear() override;
    void Pause() override; // by the application, which has something else to show
    void Resume() override;
    void TogglePause(); // by the player: he still has his keys
    bool IsPaused() const { return m_IsSuspended || m_IsPausedByPlayer; }
    bool IsRunning() const { return m_IsRunning; } // from Begin to End

    virtual CGamePlaygroundInterface* GetInterface() const = 0;
    virtual void Update(); // each frame
    virtual bool OnInputEvent(const SInputValue& event);

    // What kinds of games add.
    virtual void OnMenuAction() {}
    virtual bool TakeQuitRequest() { return false; } // of the player, who may still change his mind
    virtual void OnStateChanged() {}                 // it is paused, or goes on
    virtual void OnReloadKey() {}
    virtual void OnScriptKey() {}
    virtual CMwNodRef<CGameTerminal> NewGameTerminal();
    virtual CMwNodRef<CGamePlayer> NewPlayer(CGamePlayerInfo&, const SStart&) { return {}; } // with his mobil in place
    virtual bool IsTargetValid(u32 mobilIdBase) const;                                       // may be watched

    // Players
    CGamePlayer* FindPlayerById(u32 mobilIdBase) const;
    CGamePlayer* FindPlayerByNumber(u32 number) const;
    CGamePlayer* FindPlayerByLogin(const CFastString& login) const;
    CGamePlayerInfo* GetLocalPlayerInfo() const;
    const CGameCtnNetServerInfo* GetTeams() const; // as its profiles have them; null: nobody plays for a team
    SInputValue GetInputState(const CGamePlayer& player, const SInputDesc* input) const; // on his own device

    // Whom a screen shows, and how: cameras, eyes and ears follow from it.
    struct STarget {
        static constexpr u32 kForcedFollow = 14, kOwnChoice = 15;
        bool IsWatched() const { return CameraType != kOwnChoice; }

        u32 CameraType; // ESpectatorCameraType, or kForcedFollow; kOwnChoice: he plays there himself
        CGamePlayer* Player = nullptr;
    };
    STarget GetTarget(const CGameTerminal& terminal) const;
    STarget ComputeSpectatorTarget(const CGameTerminal* terminal) const; // while its player watches
    void SetFirstTerminalTarget(CGamePlayer* player, std::optional<ESpectatorCameraType> camera = {}); // null: any
    bool IsSpectating(const CGameTerminal& terminal) const;
    bool AreAllTerminalsSpectating() const;
    u32 GetWatchedPlayerNumber() const; // 255: nobody

    void SetReplayRecord(CGameCtnReplayRecord* record); // the former one ends
    bool IsInterrupted() const;                         // by menus and the like
    bool IsOccupied() const;                            // or the player does something else than playing
    bool IsAltHeld() const { return m_IsAltHeld; }

    CGameCtnApp* App = nullptr; // from SetContext to Clear, which it calls at the latest when it ends
    CFastBuffer<CMwNodRef<CGamePlayer>> Players;
    CFastBuffer<CMwNodRef<CGameTerminal>> GameTerminals; // a screen each, in order
    CMwNodRef<CGameCtnReplayRecord> ReplayRecord, PrevReplayRecord;
    SPlayScreens Screens; // that Begin makes
    bool IsScriptKeyEnabled = false;

protected:
    virtual void ApplyPause() {}
    bool IsSuspended() const { return m_IsSuspended; }
    bool IsOnline() const; // others play elsewhere, and may come later
    void Record();         // what the players do from now on

private:
    const SGameUIValues& GetUIValues(size_t seat) const; // by who sits here, in their order
    const SGameUIValues& GetUIValues(const CGameTerminal& terminal) const;
    CGamePlayerInfo* GetUserOf(const CGameTerminal& terminal) const;
    void SeatPlayers();
    CGamePlayer* AddPlayer(CGamePlayerInfo* user);
    void FollowSession();
    void RenewFullReplay();
    void RemovePlayer(const CMwNodRef<CGamePlayer>& player);
    void UpdateSpectatedPlayer();
    bool IsInDialogs() const;
    bool Vote(bool isYes) const; // false: there is no vote
    bool EditModeScript() const;
    void SaveScreenshot();
    void ToggleAnalyzer();
    void ShowAnalyzer();
    void HideAnalyzer();
    void SetPaused(bool* reason, bool isPaused);

    CMwNod* GetSpectating() const { return nullptr; } // no kind of game has one
    // The editor of sounds, which the menus have.
    const CFastBuffer<CMwNodRef<CSystemFid>>& GetSoundsToEdit() const;
    void EditSoundInit();
    void EditSoundClose();
    void EditSoundSolo();
    void EditSoundOnLineSelected();

    SStart m_Start; // of all players
    CMwNodRef<CGameAnalyzer> Analyzer;
    std::unique_ptr<CNetPlayground> m_Online;     // from Begin to End
    static inline bool s_IsAnalyzerShown = false; // also in the next game
    bool m_IsRunning = false, m_IsSuspended = false, m_IsPausedByPlayer = false, m_IsAltHeld = false;
    SFrameRateWatch m_FrameRateWatch;
};
