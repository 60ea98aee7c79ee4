#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/drovalink/dictionary.h"

class CPageShare;
class SGameDrovalinkHost;

// Where a page stands, which decides what its links do: SGameDrovalinkPageParams::HttpContext.
enum EPageContext : u32 {
    kPageInBrowser,
    kPageOfPlayer,
    kPageOfNews,
    kPageOfBulletin,
    kPageInGame, // its links stay there
    kPageOfTitle = 6,
};

// What an element of a page tells whoever shows the page, when it is clicked.
struct SDrovalinkAction {
    CFastString Action;
    s32 ActionKey = 0;
    CGameDrovalinkPage* Page = nullptr;
};

// What a click on a player in a page's list does.
class SGameDrovalinkPlayground {
public:
    virtual void OnPlayerSelected(CGamePlayerInfo& player) = 0;
    virtual void OnPlayerCommand(CGamePlayerInfo& player) = 0; // with the other button

protected:
    ~SGameDrovalinkPlayground() = default;
};

// How a page is made. Whoever fills this in decides what the page has: without a host no media, without a handler no
// script.
struct SGameDrovalinkPageParams {
    CFastString Url;
    CMwNodRef<CControlStyleSheet> StyleSheet = {};
    SGameDrovalinkHost* Host = nullptr;
    SGameDrovalinkPlayground* PlaygroundInterface = nullptr; // outlives the page
    CMwNodLink<CInputPort> InputPort = {};
    CMwNodCall<const SDrovalinkAction&> ActionCallback = {};
    GmVec2 DefaultPos = {};
    bool UseXmlPos = false;
    bool HasPlainTable = false;       // old tables are not centred
    bool CacheWithoutRefresh = false; // media that are here are good enough
    u32 RefreshTime = 0xFFFFFFFF;     // engine time from which they are old, in ms
    float PosZ = 0, MinZOffset = -0.8f, MaxZOffset = 0.8f;
    CMwNodRef<CGameDrovalinkScriptHandler> ScriptHandler = {};
    bool UsePersistentTraits = false;
    bool IsFromPrivateHost = false; // a game server in this network sent it: it may name addresses there
    bool IsFromThisMachine = false; // whose player hosts the game: it may name that alone
    bool IsFromServer = false;      // of somebody else, who plays with its libraries
    bool IsFromOtherHost = false;   // than its address says: there it has no rights
    u32 HttpContext = kPageInBrowser;
    u32 Version = 0;
    u8 Number = 0; // of this text, for its author: who answers it has not seen the next one
    SDrovalinkDictionary Dictionary = {};
    std::shared_ptr<CPageShare> Share = {}; // with the other pages of its author; null: it is alone
};
