#pragma once

#include "net/socket/sockets.h"
#include "xml/writer.h"

#include <deque>

struct SNetXmppSessionParams {
    CFastString User, Server, Password, Language;
    SSockAddr ServerAddress, BindAddress;
    u16 LocalPort = 0;
    bool NoDelay = true;
};

struct SNetXmppMessage {
    CFastString From, Type;
    CFastStringInt Body;
};

struct SNetXmppResource {
    CFastString Name, Show;
    CFastStringInt Status;
};

struct SNetXmppRosterItem {
    CFastString Node, Domain, BareJid;
    std::vector<SNetXmppResource> Resources; // one for each program in which the friend is signed in
    u32 ChangeCount = 0;
};

struct SNetXmppJid {
    CFastString Node, Domain, Resource;
};
CFastString MakeJid(const CFastString& node, const CFastString& domain);
bool SplitJid(std::string_view fullJid, SNetXmppJid* parts); // returns false if '@' or '/' is missing

struct SNetXmppStanza;

// The connection of a player to the chat server. It logs the player in, then keeps the list of friends, and the latest
// messages until PopMessage fetches them.
class CNetXmppSession {
public:
    CNetXmppSession(const SNetXmppSessionParams& params, CNetTcpConnectedSocket socket);

    bool IsConnected() const { return m_State == Connected; }
    bool GetError(CFastString* text) const; // returns false if there was no error
    void Disconnect();                      // the session ends within the next frames, and is deleted then
    bool PopMessage(SNetXmppMessage* message);
    const std::vector<SNetXmppRosterItem>& GetRoster() const { return m_Roster; }
    void SendPresence(const CFastString& show, const CFastStringInt& status);
    void SendMessage(const CFastString& to, const CFastString& type, const CFastStringInt& body);

    void Pump(); // moves bytes between the socket and m_Output and m_Input
    void Step();
    bool IsDisconnectDone() const { return m_State == Closed; }

private:
    enum EState : u32 {
        Closed,
        SendHeader,
        AwaitHeader,
        AwaitFeatures,
        SendLogin,
        AwaitLogin,
        SendNewHeader,
        AwaitNewHeader,
        AwaitNewFeatures,
        SendBinding,
        AwaitBinding,
        SendRosterRequest,
        AwaitRoster,
        Connected,
        SendEnd,
    };

    void WriteHeader();
    void WriteLogin();
    void WriteRequest(const char* type, const char* element, const char* xmlns);
    void OpenStanza(const char* name, const CFastString& to, const CFastString& type, const CFastString& id = {});
    void WriteText(const char* name, const CFastString& text);

    void Read();
    void Handle(const SNetXmppStanza& stanza);
    void HandleBinding(const SNetXmppStanza& stanza);
    void HandleMessage(const SNetXmppStanza& stanza);
    void HandlePresence(const SNetXmppStanza& stanza);
    void HandleRosterPush(const SNetXmppStanza& stanza);
    void RefuseRequest(const SNetXmppStanza& stanza);
    void AppendToRoster(const CFastString& jid);
    void SetError(const char* text) { m_Error = text; }

    const SNetXmppSessionParams m_Params;
    const CFastString m_BareJid;
    CFastString m_FullJid; // the address of this session; empty until the server has told it
    EState m_State = SendHeader;
    CFastString m_Error;
    u32 m_RequestId = 0;

    CNetTcpConnectedSocket m_Socket;
    CFastString m_Output, m_Input;
    XmlWriter m_Writer{ m_Output };
    bool m_IsConnectionLost = false;
    bool m_HasNewInput = false; // false if m_Input has nothing to read until more bytes arrive

    std::deque<SNetXmppMessage> m_Messages;
    std::vector<SNetXmppRosterItem> m_Roster;
};
