#pragma once

#include "core/commands/routine.h"
#include "core/id.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameAvatar;
class CGameNetServerInfo;
struct SGameCtnMapOverrides;

// The role in which somebody joins a game.
enum class EGameRole : u8 { Player = 1, Spectator, Referee };

// A request for a networked game. It comes, for example, from a link, the command line, a tool or the card of a friend.
// The menus load the title, then the session starts or joins the game.
struct SGameServerRequest {
    enum EKind : u32 { None, Join, Start } Kind = None;
    bool IsLan = true;
    CFastString Server = {}, Password = {}; // for Join: the server's login or address, or "##BestServer##"
    EGameRole Role = EGameRole::Player;
    bool SkipsRoleQuestion = true;
    // Unassigned: for Join, the server is asked for its title; for Start, the title is the one that is loaded.
    CMwId Title = {};
    CMwNodRef<CGameNetServerInfo> Found = {}; // the server, if it is already known
    bool IsOfTool = false; // a tool sent the request, so there may be nobody at this machine to answer questions

    bool operator==(const SGameServerRequest&) const = default;
};

struct SGameServerScriptSettings {
    // IsInNetworkGame: a networked game is running. IsReceived: its server has told the settings of the mode's script.
    bool IsInNetworkGame = false, IsReceived = false;
    std::vector<CMwNodRef<CScriptSetting>> Settings = {};
};

// What the application needs of the networked game.
class SNetworkGameServices {
public:
    // Fills the playlist of the server that this machine starts, unless somebody has chosen maps. Returns false if the
    // playlist stays empty.
    virtual bool TryToFillPlaylist() = 0;
    virtual bool HasMapsForSettings(CFastString* whyNot) const = 0;
    // Asks the server that the player is on for the settings of its mode's script.
    virtual CMwRoutineOf<SGameServerScriptSettings> GetScriptSettings() = 0;
    virtual const CGameAvatar* FindAvatarOfPlayer(const CFastString& login) const = 0; // null: the player has none
    virtual bool IsGameRunning() const { return false; } // also true while a game is being set up or joined
    // The mods and the music that the server has chosen for its maps. Null or empty if it has chosen none.
    virtual const SGameCtnMapOverrides* GetMapOverrides() const { return nullptr; }
    // The files that the map of the server needs. Null unless the player is a guest on a server, during a round.
    virtual const std::vector<CMwNodRef<CSystemPackDesc>>* GetFilesOfMapAsGuest() const { return nullptr; }

protected:
    ~SNetworkGameServices() = default;
};
