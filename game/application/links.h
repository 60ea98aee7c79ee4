#pragma once

#include "control/text/url_links.h"
#include "game/application/server_request.h"

class CGameApp;

// Where "#join=" leads: "10.0.0.5:pw:2350@Racing" is a server in the local network, its password and port, and its
// title. Without a port "yes" says as much of the network.
SGameServerRequest ParseJoinTarget(CFastString text);

// Links come from texts on the screen and from outside: a web page that names the platform, the command line. One of
// each waits to be acted on.
class CGameLinks {
public:
    enum EKind : u32 { Address, Page, Action }; // the application goes where the latter lead

    explicit CGameLinks(CGameApp& app) : m_App(app) {}
    ~CGameLinks() { Stop(); }

    void Start(); // from now on clicked links come here
    void Stop();
    void Update();

    void OpenLink(const CFastStringInt& url, u32 kind);
    bool CanOpenDrovalinksAnywhere() const; // online the master server allows it

    // "drovasphere://..." or "#join=...". False: the last one still waits.
    bool SetCmdLineUrl(std::string_view link);
    void StartCmdLineUrlProcessing() { m_IsReady = true; } // once there is a player, and a menu to go on from
    const CFastString& GetCmdLineUrl() const { return m_CmdLineUrl; }
    CFastStringInt PendingWideLink; // of the application itself

private:
    void OpenLinkRecord(const SUrlLinkInfo& clicked);
    void ShowLinkText(const SUrlLinkInfo& hovered);
    bool Follow(const SUrlLinkInfo& link); // false: not yet
    void RunCmdLineUrl();

    CGameApp& m_App;
    SUrlLinkInfo m_Pending;
    CFastString m_CmdLineUrl;
    bool m_IsReady = false;
    static inline const CGameLinks* s_Clicked = nullptr; // those that clicked links come to
};
