#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameAvatar;

// The network game that somebody asked for from outside. The main loop goes there next.
struct SGameServerRequest {
    enum EKind : u32 { None, Join, Start } Kind = None;
    bool IsLan = true;
    CFastString Server = {}, Password = {}; // to join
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

protected:
    ~SGameOnlineGame() = default;
};
