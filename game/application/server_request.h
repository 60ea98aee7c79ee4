#pragma once

#include "core/text/text.h"

// The network game that somebody asked for from outside. The main loop goes there next.
struct SGameServerRequest {
    enum EKind : u32 { None, Join, Start } Kind = None;
    bool IsLan = true;
    CFastString Server = {}, Password = {}; // to join
};

// The maps that a server would play, as the session knows them.
class SGameServerMaps {
public:
    virtual bool HasMaps() const = 0;
    virtual bool HasMapsForSettings(CFastString* whyNot) const = 0;

protected:
    ~SGameServerMaps() = default;
};
