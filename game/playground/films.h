#pragma once

#include "core/nod_link.h"
#include "game/clips/trigger_hits.h"
#include "game/playground/traffic.h"

#include <optional>
#include <set>

class CGameMobil;
class CGamePlayground;
class CGameTerminal;
struct SGameCameraState;

// What goes on in the scene of a game beside its players:
//   - the traffic on the lanes of the map
//   - the run that the player drives against
//   - the in-game clips of the map, which start where the map's author wants them to. Each screen has its own
//   - the clip that the map has for the podium. Meanwhile, no in-game clips play
class CPlaygroundFilms {
public:
    explicit CPlaygroundFilms(CGamePlayground& playground);
    CPlaygroundFilms(const CPlaygroundFilms&) = delete;
    ~CPlaygroundFilms();

    bool HasBegun() const { return m_HasBegun; } // false while the player waits for the start of the round

    void PlayPodium();
    void StopPodium();
    bool IsPodiumOver() const; // also returns true if the map has no clip for the podium

    // The scene calls these functions in each frame. Update starts films and moves them on, Apply changes the scene as
    // they say, and ChangeView changes the view of a screen. ChangeView returns false if no film has a camera now.
    void Update(u32 gameTimeMs);
    void Apply();
    bool ChangeView(const CGameTerminal& screen, SGameCameraState* view) const;

private:
    enum EKind { kOpponent, kWholeRace, kTriggered, kPodium }; // the camera of a later kind goes before the others
    struct SFilm {
        bool IsOver() const;

        EKind Kind;
        CGameTerminal* Screen; // null: all screens show the film
        CMwNodRef<CGameCtnMediaClip> Clip;
        CMwNodRef<CGameCtnMediaClipPlayer> Player;
    };
    // How the player on a screen has come through the triggers of the map. Triggers have the numbers of their clips.
    struct SWay {
        u32 MobilId;
        GmVec3 Position = {};
        u32 Inside = kNoTriggeredClip; // the trigger that holds the player
        bool HasStarted = false;       // whether the clip of this trigger has started since the player came into it
        u32 Latest = kNoTriggeredClip; // the clip that has started last
        std::set<u32> Left = {};       // the triggers that the player has left
    };

    // Plays `clip` in place of the former film of this kind on this screen. `clip` must be a copy, because it changes
    // while it plays.
    void Play(EKind kind, CGameTerminal* screen, const CMwNodRef<CGameCtnMediaClip>& clip);
    void Stop(EKind kind, const CGameTerminal* screen);
    const CGameMobil* GetShownMobil(const CGameTerminal& screen) const;
    void PlayInGameClips(CGameTerminal& screen, SWay& way);
    void PlayOpponent();

    CGamePlayground& m_Playground;
    CPlaygroundTraffic m_Traffic;
    std::vector<SFilm> m_Films;    // in the order of their kinds
    std::vector<SWay> m_Ways;      // one for each screen
    std::optional<u32> m_LastTime; // when Update was last called, in ms of the game's clock
    bool m_HasBegun = false;
    double m_RaceTime = 0; // how long the round has gone on, in seconds
};
