#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "game/drovalink/players.h"
#include "game/drovalink/script_event.h"
#include "script/compilation.h"

class CNetScriptHttpManager;
class CXmlScriptManager;

// What the script of a page sees: the page, the time, the keys, and what has happened. Several pages can use the same
// handler, one after the other; each page has its own XML documents and web requests.
class CGameDrovalinkScriptHandler : public CMwNod {
    MW_CLASS(CGameDrovalinkScriptHandler, CMwNod)

    enum class ELink : u32 { ExternalBrowser, DrovalinkBrowser, Goto, ExternalFromId, DrovalinkFromId, GotoFromId };

    using FEvents = CFastBuffer<CMwNodRef<CGameDrovalinkScriptEvent>>;
    SScriptCompilationParams GetCompileSettings() const;
    void BeginRun(CGameDrovalinkPage& page, bool isVisible, FEvents events);
    virtual void BeforeScriptRun() {}
    virtual void AfterScriptRun() {}
    void EndRun();
    // Returns true for pages of CGameDrovaspherePlugin. Their scripts may open links without a click of the player, and
    // change the list of friends without asking.
    virtual bool IsTrusted() const { return false; }
    virtual u32 GetNow() const; // the time for scripts, in ms; on pages over a game, it is that of the game mode

    // GetPlayerListLayout and QueryPlayers make the lists of players on pages. Outside a game, these lists are empty.
    virtual SDrovalinkPlayerLayout GetPlayerListLayout(const CFastString& /*style*/, const CFastString& /*substyle*/,
                                                       EAlignHorizontal, EAlignVertical)
    {
        return {};
    }
    virtual std::vector<SDrovalinkPlayer> QueryPlayers(const SDrovalinkPlayerFilter&) { return {}; }

    EMwParamResult OpenLink(const CFastString& url, ELink linkType);

protected:
    CGameDrovalinkPage* GetPage() const;

private:
    CFastString GetCurrentTimeText() const;
    CFastString GetCurrentLocalDateText() const;
    CXmlScriptManager* GetXml() const;
    CNetScriptHttpManager* GetHttp() const;
    void ReadInput(const CInputPort* port);

    CMwNodLink<CGameDrovalinkPage> Page; // the page whose script runs; null between runs
    bool PageIsVisible = false;
    FEvents PendingEvents;
    float MouseX = 0, MouseY = 0;
    bool MouseLeftButton = false, MouseRightButton = false, MouseMiddleButton = false;
    bool KeyUp = false, KeyDown = false, KeyLeft = false, KeyRight = false;
    bool KeyReturn = false, KeySpace = false, KeyDelete = false;
};
template <>
inline constexpr SMwEnum EnumOf<CGameDrovalinkScriptHandler::ELink> = {
    "LinkType", { "ExternalBrowser", "DrovalinkBrowser", "Goto", "ExternalFromId", "DrovalinkFromId", "GotoFromId" }
};
