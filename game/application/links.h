#pragma once

#include "control/text/url_links.h"
#include "game/application/server_request.h"

class CGameApp;

// Reads where "#join=" leads: "10.0.0.5:pw:2350@Racing" is a server in the local network, its password and port, and
// its title. In place of the port, "yes" also says that the server is in the local network.
SGameServerRequest ParseJoinTarget(CFastString text);

// Follows links from texts on the screen, and links from outside, such as from the command line. One clicked link and
// one from outside can wait until the game is able to follow them.
class CGameLinkHandler {
public:
    // Addresses open in the web browser, or count as links from outside if they begin with "drovasphere://". The
    // application follows Page and Action links itself.
    enum EKind : u32 { Address, Page, Action };

    explicit CGameLinkHandler(CGameApp& app) : m_App(app) {}
    ~CGameLinkHandler() { Stop(); }

    void Start(); // from now on clicked links come here
    void Stop();
    void Update();

    void OpenLink(const CFastStringInt& url, u32 kind);
    // Returns whether links may open pages everywhere in the game. A connected master server decides this; without one,
    // returns true. No code calls this function.
    bool CanOpenDrovalinksAnywhere() const;

    // Keeps a link, such as "drovasphere://..." or "#join=...", until the game can follow it. Returns false if an
    // earlier link is still waiting.
    bool SetCmdLineUrl(std::string_view link);
    // to be called after the start, when the menus can follow a link
    void StartCmdLineUrlProcessing() { m_IsReady = true; }
    const CFastString& GetCmdLineUrl() const { return m_CmdLineUrl; }
    CFastStringInt PointedAddress;  // where the link under the pointer leads; empty if there is none
    CFastStringInt PendingWideLink; // the path of a file with which the program was started

private:
    void OpenLinkRecord(const SUrlLinkInfo& clicked);
    void NotePointedLink(const SUrlLinkInfo& pointed);
    bool FollowUnlessBusy(const SUrlLinkInfo& link); // returns false if the link has to wait
    void FollowLinksFromOutside();

    CGameApp& m_App;
    SUrlLinkInfo m_Pending;
    CFastString m_CmdLineUrl;
    bool m_IsReady = false;
    static inline const CGameLinkHandler* s_ClickReceiver = nullptr;
};
