#pragma once

#include "core/commands/routine.h"
#include "core/id.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameAvatar;
class CGameNetServerInfo;
struct SGameCtnMapOverrides;

// As what somebody comes into a game.
enum class EGameRole : u8 { Player = 1, Spectator, Referee };

// A networked game that somebody asks for: by a link, on the command line, on a page, with a tool, on the card of a
// friend. The menus see to its title, and the session goes there.
struct SGameServerRequest {
    enum EKind : u32 { None, Join, Start } Kind = None;
    bool IsLan = true;
    CFastString Server = {}, Password = {}; // to join: its login, its address, or "##BestServer##"
    EGameRole Role = EGameRole::Player;
    bool IsQuiet = true;                      // he has said how he comes
    CMwId Title = {};                         // unassigned: the server is asked for it
    CMwNodRef<CGameNetServerInfo> Found = {}; // where it is known already
    bool IsOfTool = false;                    // nobody may sit here

    bool operator==(const SGameServerRequest&) const = default;
};

struct SGameServerScriptSettings {
    bool IsThere = false, IsReceived = false; // a server whose mode is a script; its answer
    std::vector<CMwNodRef<CScriptSetting>> Settings = {};
};

// What the application asks of its session.
class SGameOnlineGame {
public:
    virtual bool HasMaps() const = 0; // that a server would play
    virtual bool HasMapsForSettings(CFastString* whyNot) const = 0;
    virtual CMwRoutineOf<SGameServerScriptSettings> GetScriptSettings() = 0; // of the server that the player is on
    virtual const CGameAvatar* FindAvatarOfPlayer(const CFastString& login) const = 0; // null: he has none
    virtual bool IsRunning() const { return false; } // from the first step of its set-up on
    virtual const SGameCtnMapOverrides* GetMapOverrides() const { return nullptr; } // of its server; null: none
    // What the map of its server needs. Null: he is nobody's guest.
    virtual const std::vector<CMwNodRef<CSystemPackDesc>>* GetToldContents() const { return nullptr; }

protected:
    ~SGameOnlineGame() = default;
};
