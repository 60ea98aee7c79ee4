/*
 * Runs the client side of an XMPP session as a state machine that never waits for the network.
 * Pump moves bytes between the socket and the buffers m_Output and m_Input, and Step does one
 * piece of work per call: it writes what the current state has to send, or lets Read parse the
 * input and pass stanzas to Handle. During login, each step or expected answer moves m_State on by
 * one, so the order of EState is the order of the login. Afterwards messages are queued for
 * PopMessage, and presences and roster pushes change m_Roster. The first error stops the work,
 * except for a requested end of the stream.
 */
#include "net/chat/session.h"

#include "core/text/encode.h"
#include "net/chat/stanza.h"
#include "xml/reader.h"

#include <algorithm>

constexpr const char* kRosterNamespace = "jabber:iq:roster";

CFastString MakeJid(const CFastString& node, const CFastString& domain) { return node + '@' + domain; }

// Splits ann@localhost/x into ann, localhost and x. The parts are filled in any case, but the
// result is true only if there is both an @ and a slash. AppendToRoster uses the parts without the
// result, HandleBinding insists on it.
bool SplitJid(std::string_view fullJid, SNetXmppJid* parts)
{
    // A missing slash counts as one at the end of the text. The @ is searched only before the
    // slash, because a resource may contain one too.
    const size_t slash = std::min(fullJid.find('/'), fullJid.size()), at = fullJid.substr(0, slash).find('@');
    const size_t domain = at == fullJid.npos ? 0 : at + 1;
    parts->Node = fullJid.substr(0, at == fullJid.npos ? 0 : at);
    parts->Domain = fullJid.substr(domain, slash - domain);
    // Without a slash, slash + 1 would lie beyond the end, and substr would throw.
    parts->Resource = fullJid.substr(std::min(slash + 1, fullJid.size()));
    return at != fullJid.npos && slash < fullJid.size();
}

// Converts a text to UTF-8 without control characters other than tab and line ends, because servers close the
// connection when they get invalid text.
static CFastString ToCleanUtf8(std::u16string_view text) { return ToUtf8(FilterText(text)); }
// Goes through UTF-16 so that one filter serves both kinds of text.
static CFastString ToCleanUtf8(const CFastString& text) { return ToCleanUtf8(FromUtf8(text)); }

CNetXmppSession::CNetXmppSession(const SNetXmppSessionParams& params, CNetTcpConnectedSocket socket)
    : m_Params(params), m_BareJid(MakeJid(params.User, params.Server)), m_Socket(std::move(socket))
{
}

// Sets the text even if there is no error; it is then empty.
bool CNetXmppSession::GetError(CFastString* text) const
{
    *text = m_Error;
    return !m_Error.empty();
}

// Only asks for the end. A later Step writes the closing tag, and Pump has to run after that to
// send it.
void CNetXmppSession::Disconnect()
{
    if (m_State != Closed) m_State = SendEnd;
}

// Gives the oldest message first. If there is none, the caller's message stays as it was.
bool CNetXmppSession::PopMessage(SNetXmppMessage* message)
{
    if (m_Messages.empty()) return false;
    *message = std::move(m_Messages.front());
    m_Messages.pop_front();
    return true;
}

// Does nothing before the login is complete. The empty address and type are left out of the tag;
// in XMPP, a presence without a type says that the user is available.
void CNetXmppSession::SendPresence(const CFastString& show, const CFastStringInt& status)
{
    if (!IsConnected()) return;
    OpenStanza("presence", {}, {});
    WriteText("show", ToCleanUtf8(show));
    WriteText("status", ToCleanUtf8(status));
    m_Writer.EndElement(XmlWriter::NoInnerBreaks);
}

void CNetXmppSession::SendMessage(const CFastString& to, const CFastString& type, const CFastStringInt& body)
{
    if (!IsConnected()) return;
    OpenStanza("message", to, type);
    WriteText("body", ToCleanUtf8(body));
    m_Writer.EndElement(XmlWriter::NoInnerBreaks);
}

// Leaves the element open, so that the caller can add children and must end it. Needs m_FullJid,
// which is known once the resource is bound. Empty values are left out instead of being written as
// empty attributes.
void CNetXmppSession::OpenStanza(const char* name, const CFastString& to, const CFastString& type,
                                 const CFastString& id)
{
    m_Writer.OpenStartTag(name);
    if (!id.empty()) m_Writer.WriteAttribute("id", id);
    m_Writer.WriteAttribute("from", m_FullJid);
    if (!to.empty()) m_Writer.WriteAttribute("to", ToCleanUtf8(to));
    m_Writer.WriteAttribute("xml:lang", m_Params.Language);
    if (!type.empty()) m_Writer.WriteAttribute("type", ToCleanUtf8(type));
    m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
}

// Escapes markup but does not filter, so the text must already have gone through ToCleanUtf8.
void CNetXmppSession::WriteText(const char* name, const CFastString& text)
{
    m_Writer.StartElement(name, XmlWriter::NoInnerBreaks);
    m_Writer.WriteEscaped(text);
    m_Writer.EndElement(XmlWriter::NoInnerBreaks);
}

// The element stays open, because the whole session is written inside it; the SendEnd case of Step
// closes it. The header is sent a second time after the login, since XMPP then starts a new stream
// on the same connection.
void CNetXmppSession::WriteHeader()
{
    m_Writer.WriteDeclaration("1.0", "utf-8", true);
    m_Writer.OpenStartTag("stream:stream");
    m_Writer.WriteAttribute("from", m_BareJid);
    m_Writer.WriteAttribute("to", m_Params.Server);
    m_Writer.WriteAttribute("xml:lang", m_Params.Language);
    m_Writer.WriteAttribute("xmlns", "jabber:client");
    m_Writer.WriteAttribute("xmlns:stream", "http://etherx.jabber.org/streams");
    m_Writer.WriteAttribute("version", "1.0");
    m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
}

void CNetXmppSession::WriteLogin()
{
    m_Writer.OpenStartTag("auth");
    m_Writer.WriteAttribute("xmlns", "urn:ietf:params:xml:ns:xmpp-sasl");
    m_Writer.WriteAttribute("mechanism", "PLAIN");
    m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
    // PLAIN wants an empty identity, the user and the password, separated by zero bytes. User bob
    // with password pw gives 7 bytes before the encoding. The zeros are added as characters,
    // because a string literal would end at them.
    m_Writer.WriteEscaped(Base64Encode('\0' + m_Params.User + '\0' + m_Params.Password));
    m_Writer.EndElement(XmlWriter::NoInnerBreaks);
}

// Each request gets a new number, and Handle compares answers with the latest one. So there must
// be no second request before the first is answered.
void CNetXmppSession::WriteRequest(const char* type, const char* element, const char* xmlns)
{
    m_Writer.OpenStartTag("iq");
    // The binding request goes out before there is a full address; the roster request comes after
    // it and has one.
    if (!m_FullJid.empty()) m_Writer.WriteAttribute("from", m_FullJid);
    m_Writer.WriteAttribute("id", std::to_string(++m_RequestId));
    m_Writer.WriteAttribute("type", type);
    m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
    m_Writer.OpenStartTag(element);
    m_Writer.WriteAttribute("xmlns", xmlns);
    m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
    m_Writer.EndElement(XmlWriter::NoInnerBreaks);
    m_Writer.EndElement(XmlWriter::NoInnerBreaks);
}

// Never parses and never sets m_Error, but leaves that to Read.
void CNetXmppSession::Pump()
{
    if (!m_Error.empty() || m_IsConnectionLost) return;
    try {
        // A TCP socket becomes writable when its connection is made, so nothing is sent or
        // received before that.
        if (!m_Socket.Writable()) return;
        if (!m_Output.empty())
            m_Output.erase(0, m_Socket.Send({ reinterpret_cast<const u8*>(m_Output.data()), m_Output.size() }));
        u8 room[16384];
        // Reads at most 64 * 16384 bytes, 1 MiB, in one call, so that a busy server cannot hold up
        // the caller.
        for (int i = 0; i < 64; ++i) {
            const std::span<const u8> bytes = m_Socket.Receive(room);
            if (bytes.empty()) return;
            m_Input.append(bytes.begin(), bytes.end());
            m_HasNewInput = true;
        }
    } catch (const CNetSystemError&) {
        // Not an error yet: input that has already arrived is still handled first.
        m_IsConnectionLost = true;
    }
}

void CNetXmppSession::Step()
{
    // After an error only the closing tag may still be written.
    if (!m_Error.empty() && m_State != SendEnd) return;
    switch (m_State) {
    case Closed:
        return;
    case SendHeader:
    case SendNewHeader:
        WriteHeader();
        break;
    case SendLogin:
        WriteLogin();
        break;
    case SendBinding:
        WriteRequest("set", "bind", "urn:ietf:params:xml:ns:xmpp-bind");
        break;
    case SendRosterRequest:
        WriteRequest("get", "query", kRosterNamespace);
        break;
    // Returns early, because Closed is set directly and must not be moved on by the line after the
    // switch.
    case SendEnd:
        m_Writer.EndElement(XmlWriter::NoInnerBreaks);
        m_State = Closed;
        return;
    // The waiting states and the connected state read. There it is Handle that moves the state on,
    // once the right answer has come.
    default:
        return Read();
    }
    // Each sending state must stand directly before the state that awaits its answer. A state
    // inserted between them in EState would break the login.
    m_State = EState(m_State + 1);
}

void CNetXmppSession::Read()
{
    // The limit for a stanza that has begun but not ended: 1,048,576 bytes.
    constexpr size_t kMaxStanza = 1 << 20;
    // Without new bytes, an unfinished stanza would only be parsed again in vain.
    if (!m_HasNewInput) {
        // A lost connection is reported only when all input has been read, because the last stanza may give the reason.
        if (m_IsConnectionLost) SetError("Connection closed unexpectedly.");
        return;
    }
    XmlReader reader(m_Input);
    // Counts the bytes that are dealt with. It grows only after a successful read, so an
    // unfinished stanza stays in m_Input and is parsed from its beginning next time.
    size_t done = 0;
    try {
        do {
            SNetXmppStanza stanza;
            const bool isStanza = ReadStanzaIfBegun(reader, &stanza);
            done = reader.GetPosition(); // also skips the blanks that a server sends to keep the connection alive
            // Input that is left over must keep the flag set. A server may send its header and
            // features together; the loop handles the header and ends, and the next step has to
            // find the features without new bytes from the socket.
            m_HasNewInput = done < m_Input.size() || isStanza;
            if (!isStanza) break;
            Handle(stanza);
        } while (IsConnected() && m_Error.empty());
    } catch (const XML::ParseException& error) {
        m_HasNewInput = false;
        // Input that ends too early is normal for a stanza still on its way, and the session waits
        // for more. Other parse errors cannot be mended by more bytes, and neither can a stanza
        // above the limit.
        if (error.Code != XML::ParseException::PrematureEof || m_Input.size() - done > kMaxStanza)
            SetError("Unexpected answer.");
    }
    // Done last, because done counts from the beginning of the input that the reader was given.
    m_Input.erase(0, done);
}

void CNetXmppSession::Handle(const SNetXmppStanza& stanza)
{
    // Moves on if the stanza has the expected name. It returns only from itself, so callers with
    // more to do must look at m_Error first.
    const auto advanceOn = [&](const char* name) {
        if (stanza.Name != name) return SetError("Unexpected answer.");
        m_State = EState(m_State + 1);
    };
    // The number ties the answer to the latest WriteRequest; an answer of type error does not
    // count.
    const bool isAnswer = stanza.Id == std::to_string(m_RequestId) && stanza.Type == "result";
    switch (m_State) {
    case AwaitHeader:
    case AwaitNewHeader:
        return advanceOn("stream:stream");
    case AwaitFeatures:
        // A list without PLAIN ends the session before the password is written. A server that
        // lists nothing is still tried.
        if (!stanza.Mechanisms.empty() && std::ranges::find(stanza.Mechanisms, "PLAIN") == stanza.Mechanisms.end())
            return SetError("Sasl authentication failed.");
        return advanceOn("stream:features");
    case AwaitLogin:
        if (stanza.Name == "failure") return SetError("Sasl authentication failed.");
        return advanceOn("success");
    case AwaitNewFeatures:
        return advanceOn("stream:features");
    case AwaitBinding:
        advanceOn("iq");
        if (!m_Error.empty()) return;
        return isAnswer ? HandleBinding(stanza) : SetError("Unexpected ResourceBinding answer.");
    case AwaitRoster:
        advanceOn("iq");
        if (!m_Error.empty()) return;
        if (!isAnswer) return SetError("Unexpected RosterGet answer.");
        // Fills the roster before the first presence is handled, since HandlePresence ignores
        // contacts that are not in it.
        for (const SNetXmppStanza::SItem& item : stanza.Items) AppendToRoster(item.Jid);
        return;
    default:
        if (stanza.Name == "message") return HandleMessage(stanza);
        if (stanza.Name == "presence") return HandlePresence(stanza);
        // Roster stanzas go to HandleRosterPush whatever their type, so it has to check sender and
        // type itself.
        if (stanza.Name == "iq")
            return stanza.QueryNamespace == kRosterNamespace ? HandleRosterPush(stanza) : RefuseRequest(stanza);
        SetError("Unexpected answer.");
    }
}

// The server has the last word on the resource, but user and domain must be those of the login. If
// it binds bob@localhost/pc, pc becomes part of the sender address of later stanzas.
void CNetXmppSession::HandleBinding(const SNetXmppStanza& stanza)
{
    SNetXmppJid jid;
    if (!SplitJid(stanza.BoundJid, &jid) || jid.Node != m_Params.User || jid.Domain != m_Params.Server)
        return SetError("Malformed Jid.");
    m_FullJid = m_BareJid + '/' + jid.Resource;
}

void CNetXmppSession::HandleMessage(const SNetXmppStanza& stanza)
{
    // Many programs tell by a message without a text that their user is typing, or has read a message.
    if (!stanza.HasBody && stanza.Type != "error") return;
    constexpr size_t kMaxMessages = 1000;
    // At 1000 waiting messages the oldest makes room, so the queue stays bounded if nobody calls
    // PopMessage.
    if (m_Messages.size() == kMaxMessages) m_Messages.pop_front();
    m_Messages.push_back({ stanza.From, stanza.Type, FromUtf8(stanza.Body) });
}

void CNetXmppSession::HandlePresence(const SNetXmppStanza& stanza)
{
    // Presences of some types are ignored, and do not end the session. For example, strangers can ask for friendship,
    // and the server repeats their requests at each login.
    for (const char* type : { "unsubscribed", "unsubscribe", "subscribe", "subscribed", "probe", "error" })
        if (stanza.Type == type) return;
    const bool isAvailable = stanza.Type.empty();
    // An available presence has no type. A type that is neither known nor ignored above ends the
    // session.
    if (!isAvailable && stanza.Type != "unavailable") return SetError("Unexpected presence type");

    const size_t slash = stanza.From.find('/');
    const bool hasResource = slash != stanza.From.npos;
    if (isAvailable && !hasResource) return; // gateways to other networks say in this way that they are there
    // Without a slash, substr takes the whole address. The comparison is exact, so it relies on
    // the server writing an address as it did in the roster.
    const auto item = std::ranges::find(m_Roster, stanza.From.substr(0, slash), &SNetXmppRosterItem::BareJid);
    if (item == m_Roster.end()) return;
    // Counts each presence that reaches this point, even if it repeats what is already stored.
    ++item->ChangeCount;
    // Unavailable without a resource means that the contact is gone from every device.
    if (!hasResource) return item->Resources.clear();
    const CFastString name = stanza.From.substr(slash + 1);
    auto resource = std::ranges::find(item->Resources, name, &SNetXmppResource::Name);
    if (!isAvailable) {
        if (resource != item->Resources.end()) item->Resources.erase(resource);
        return;
    }
    // Continues with the iterator that insert returns, since the old one is invalid after the
    // insertion. A known resource is overwritten, so there is one entry per name.
    if (resource == item->Resources.end()) resource = item->Resources.insert(resource, { name, {}, {} });
    resource->Show = stanza.Show;
    resource->Status = FromUtf8(stanza.Status);
}

void CNetXmppSession::HandleRosterPush(const SNetXmppStanza& stanza)
{
    const bool isOwn = stanza.From.empty() || stanza.From == m_BareJid || stanza.From.starts_with(m_BareJid + '/');
    // anybody may send a change of the list of friends, but only one from the player's own account counts
    if (!isOwn) return;
    if (stanza.Type != "set") SetError("Unexpected roster push type");
    for (const SNetXmppStanza::SItem& item : stanza.Items) {
        if (item.Subscription == "remove")
            std::erase_if(m_Roster, [&](const SNetXmppRosterItem& each) { return each.BareJid == item.Jid; });
        else if (std::ranges::find(m_Roster, item.Jid, &SNetXmppRosterItem::BareJid) == m_Roster.end())
            AppendToRoster(item.Jid);
        // Confirms each item, so a push with two items is answered by two results with the same
        // id.
        m_Writer.OpenStartTag("iq");
        m_Writer.WriteAttribute("id", stanza.Id);
        m_Writer.WriteAttribute("from", m_FullJid);
        m_Writer.WriteAttribute("type", "result");
        m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
        m_Writer.EndElement(XmlWriter::NoInnerBreaks);
    }
}

// Answers a request that this client does not know. Servers ask whether their clients are still there, and may end the
// session of one that says nothing.
void CNetXmppSession::RefuseRequest(const SNetXmppStanza& stanza)
{
    // Results and errors must not be answered, or two programs could go on refusing each other's
    // answers forever.
    if (stanza.Type != "get" && stanza.Type != "set") return;
    // Repeats the id of the request, by which the sender recognizes the answer.
    OpenStanza("iq", stanza.From, "error", stanza.Id);
    m_Writer.OpenStartTag("error");
    m_Writer.WriteAttribute("type", "cancel");
    m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
    m_Writer.OpenStartTag("service-unavailable");
    m_Writer.WriteAttribute("xmlns", "urn:ietf:params:xml:ns:xmpp-stanzas");
    m_Writer.CloseStartTag(XmlWriter::NoInnerBreaks);
    // Ends service-unavailable, error and iq, from the inside out.
    for (int element = 0; element < 3; ++element) m_Writer.EndElement(XmlWriter::NoInnerBreaks);
}

// Does not look for duplicates; HandleRosterPush does so before it calls.
void CNetXmppSession::AppendToRoster(const CFastString& jid)
{
    SNetXmppJid parts;
    // The result is ignored, because a contact such as cid@localhost has no resource and gives
    // false, with node and domain filled in correctly.
    SplitJid(jid, &parts);
    m_Roster.push_back({ parts.Node, parts.Domain, jid, {}, 0 });
}
