#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/drovalink/dictionary.h"

class CPageBudget;
class SGameDrovalinkHost;

// Where a page is shown, which decides what its links do. See SGameDrovalinkPageParams::HttpContext.
enum EPageContext : u32 {
    kPageInBrowser,
    kPageOfPlayer,
    kPageOfNews,
    kPageOfBulletin,
    kPageInGame, // a page over the game or an editor: its links cannot open other pages in its place
    kPageOfTitle = 6,
};

// What a click on an element of a page tells the code that shows the page.
struct SDrovalinkAction {
    CFastString Action;
    s32 ActionKey = 0;
    CGameDrovalinkPage* Page = nullptr;
};

// What a click on a player in a page's list does.
class SGameDrovalinkPlayerClicks {
public:
    virtual void OnPlayerSelected(CGamePlayerInfo& player) = 0;
    virtual void OnPlayerRightClick(CGamePlayerInfo& player) = 0;

protected:
    ~SGameDrovalinkPlayerClicks() = default;
};

// How a page is made. The code that fills this in decides what the page has: without `Host` no media, without
// `ScriptHandler` no script.
struct SGameDrovalinkPageParams {
    CFastString Url;
    CMwNodRef<CControlStyleSheet> StyleSheet = {};
    SGameDrovalinkHost* Host = nullptr;
    SGameDrovalinkPlayerClicks* PlaygroundInterface = nullptr; // must outlive the page
    CMwNodLink<CInputPort> InputPort = {};
    CMwNodCall<const SDrovalinkAction&> ActionCallback = {};
    GmVec2 DefaultPos = {};
    bool UseXmlPos = false;
    bool IsOldTableUncentred = false;
    bool CacheWithoutRefresh = false; // media that were downloaded before are used even if they are old
    // From this time on, in ms on EMwClock::Computer, pages download stored media again when they use them.
    u32 RefreshTime = 0xFFFFFFFF;
    float PosZ = 0, MinZOffset = -0.8f, MaxZOffset = 0.8f;
    CMwNodRef<CGameDrovalinkScriptHandler> ScriptHandler = {};
    bool UsePersistentTraits = false;
    // A game server in the local network has sent the page, so the page may use addresses in this network.
    bool IsFromPrivateHost = false;
    bool IsFromThisMachine = false; // this player hosts the game: the page may name addresses of this machine
    // A server of somebody else sent the page, so the page cannot include scripts that this player has written.
    bool IsFromRemoteServer = false;
    bool IsRedirectedToOtherHost = false; // another host than that of `Url` sent the page: it has no rights at `Url`
    u32 HttpContext = kPageInBrowser;
    u32 Version = 0;
    u8 ContentRevision = 0; // sent back to the author with the player's answer, to tell which text the player has seen
    SDrovalinkDictionary Dictionary = {};
    // The budget that all pages of the same author share. If it is null, the page gets a budget of its own.
    std::shared_ptr<CPageBudget> Budget = {};
};
