#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "net/master/server.h"
#include "net/socket/address.h"
#include "system/crypto/blowfish_key.h"

#include <algorithm>
#include <charconv>

namespace {

void AddText(TiXmlNode& parent, const char* name, const CFastString& text)
{
    auto* const element = new TiXmlElement(name);
    element->LinkEndChild(new TiXmlText(text));
    parent.LinkEndChild(element);
}

CFastString Print(const TiXmlNode& node)
{
    TiXmlPrinter printer;
    printer.SetIndent("");
    printer.SetLineBreak("");
    node.Accept(&printer);
    return printer.Str();
}

void SetCheck(TiXmlElement& request, bool onlyCheck)
{
    TiXmlElement element("check");
    element.LinkEndChild(new TiXmlText(onlyCheck ? "1" : "0"));
    if (TiXmlElement* const old = request.FirstChildElement("check"))
        request.ReplaceChild(old, element);
    else
        request.InsertEndChild(element);
}

// Writes all attachments as "2;Put;2;3;abc;0;;". The number of all attachments comes first. Each request that has
// attachments then adds its name, their number, and each of them behind its length.
CFastString PrintAttachments(std::span<const SNetMasterSubRequest> requests)
{
    size_t count = 0;
    CFastString text;
    for (const SNetMasterSubRequest& request : requests) {
        if (request.Attachments.empty()) continue;
        count += request.Attachments.size();
        text += request.Name + ';' + std::to_string(request.Attachments.size()) + ';';
        for (const CFastString& bytes : request.Attachments) text += std::to_string(bytes.size()) + ';' + bytes + ';';
    }
    return count == 0 ? CFastString() : std::to_string(count) + ';' + text;
}

// Reads attachments such as ";2;3;abc;4;wxyz;": their number, then the length and the text of each. Empty attachments
// are left out. Returns false if the text breaks off.
bool ReadAttachments(std::string_view text, std::vector<CFastString>* attachments)
{
    const auto takeNumber = [&](u32 number) { // returns `number` if `text` does not begin with a number
        const char* const end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
        text.remove_prefix(std::min(size_t(end - text.data()) + 1, text.size()));
        return number;
    };
    if (!text.starts_with(';')) return true;
    text.remove_prefix(1);
    std::vector<CFastString> read;
    for (u32 count = takeNumber(0); count > 0; --count) {
        const u32 size = takeNumber(0xFFFFFFFF);
        if (size > text.size()) return false;
        if (size > 0) read.emplace_back(text.substr(0, size));
        text.remove_prefix(std::min<size_t>(size + 1, text.size()));
    }
    *attachments = std::move(read);
    return true;
}

CFastString ToDigits(u32 number) { return Format("%08X", number); }

CFastString RandomDigits()
{
    u8 bytes[4];
    RandomBytes(bytes);
    return BytesToHex({ reinterpret_cast<const char*>(bytes), sizeof bytes });
}

CFastString DigestOf(std::string_view text)
{
    const auto digits = [](const auto& digest) {
        return BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() });
    };
    return CNetMasterServer::s_UsesSha256 ? digits(ComputeSha256(text)) : digits(ComputeMd5(text));
}

// Returns an error as the master server would send it: with its number as the text of the only element "v".
TiXmlElement ErrorElement(s32 code)
{
    TiXmlElement error("e");
    AddText(error, "v", std::to_string(u32(code)));
    return error;
}

} // namespace

CMwNodRef<CNetMasterServerRequest> CNetMasterServer::NewRequest(CFastString name)
{
    CMwNodRef<CNetMasterServerRequest> request = CreateRequest();
    request->Name = std::move(name);
    return request;
}

CMwNodRef<CNetMasterServerRequest> CNetMasterServer::SendRequestList(CFastString name,
                                                                     std::vector<SNetMasterSubRequest> requests,
                                                                     CNetMasterServerRequest::FHandler handler)
{
    CMwNodRef<CNetMasterServerRequest> request = NewRequest(std::move(name));
    request->SubRequests = std::move(requests);
    if (!SendRequests(*request, false, std::move(handler))) return nullptr;
    return request;
}

bool CNetMasterServer::ResendRequest(CNetMasterServerRequest& request, CNetMasterServerRequest::FHandler handler)
{
    return SendRequests(request, request.Check, std::move(handler));
}

bool CNetMasterServer::SendRequests(CNetMasterServerRequest& request, bool onlyCheck,
                                    CNetMasterServerRequest::FHandler handler)
{
    static const SNetMasterServerRoute kUsual;
    const SNetMasterServerRoute* const own = FindRoute(request.Name);
    const SNetMasterServerRoute& route = own ? *own : kUsual;
    const u32 port = route.Port != 0 ? route.Port : route.Secure ? ServerSecurePort : ServerNonSecurePort;
    const CFastString path = (route.UsePath ? route.Path : ServerPath) + (route.RawUrl ? "" : "/request.php");
    LastError = 0;
    const CFastString& server = route.Addr.empty() ? ServerAddr : route.Addr;
    const bool isSecure = route.Secure && !IsThisMachine(server);
    CNetHttpClient* const client = GetHttpClient(server, port, {}, isSecure);
    const CMwNodRef<CNetHttpResult> result =
        client ? client->RequestPost(path,
                                     BuildEnvelope(request.SubRequests, route.Session.empty() ? Session : route.Session,
                                                   onlyCheck, route.AuthMode))
               : nullptr;
    if (!result) {
        LastError = kNetNoInternet;
        return false;
    }
    constexpr u32 kMaxAnswer = 16 << 20;
    result->MaxSize = kMaxAnswer;
    request.ErrorCode = 0;
    request.HttpResult = result;
    request.Handler = handler ? std::move(handler) : m_DefaultHandler;
    result->OnFinished = [this, life = GetLifeUntilShutdown(),
                          held = CMwNodRef<CNetMasterServerRequest>(&request)](CNetHttpResult& finished) {
        if (!life.expired()) OnHttpResult(*held, finished);
    };
    return true;
}

CFastString CNetMasterServer::BuildEnvelope(std::span<const SNetMasterSubRequest> requests, const CFastString& session,
                                            bool onlyCheck, SNetMasterServerRoute::EAuth authMode)
{
    TiXmlDocument document;
    document.LinkEndChild(new TiXmlDeclaration("1.0", "utf-8", ""));
    auto* const root = new TiXmlElement("root");
    document.LinkEndChild(root);

    auto* const game = new TiXmlElement("game");
    root->LinkEndChild(game);
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    AddText(*game, "name", CSystemEngine::kProductName);
    AddText(*game, "version", CSystemEngine::s_Version);
    AddText(*game, "build", CSystemEngine::kBuildDate);
    AddText(*game, "distro", engine ? engine->GetDistribution() : CFastString());
    AddText(*game, "lang", CClassicI18n::s_Instance.GetLanguageCode());
    AddText(*game, "title", Title);
    AddText(*game, "network", Network);
    AddText(*game, "titlenetwork", TitleNetwork);
    AddText(*game, "dedicated", "0");

    auto* const author = new TiXmlElement("author");
    root->LinkEndChild(author);
    AddText(*author, "login", GetLogin());
    AddText(*author, "session", session);

    CFastString requestsXml;
    for (const SNetMasterSubRequest& request : requests) {
        SetCheck(*request.Element, onlyCheck);
        root->InsertEndChild(*request.Element);
        if (authMode != SNetMasterServerRoute::None) requestsXml += Print(*request.Element);
    }
    const CFastString attachments = PrintAttachments(requests);
    if (authMode != SNetMasterServerRoute::None && RequestCipher) {
        auto* const auth = new TiXmlElement("auth");
        AddText(
            *auth, "value",
            Sign(requestsXml, authMode == SNetMasterServerRoute::RequestsAndAttachments ? attachments : CFastString()));
        root->LinkEndChild(auth);
    }
    return Print(document) + (attachments.empty() ? "" : ";") + attachments;
}

CFastString CNetMasterServer::Sign(const CFastString& requestsXml, const CFastString& attachments)
{
    const CFastString requestSalt = RandomDigits(), digest = DigestOf(requestSalt + requestsXml);
    const CFastString salt = attachments.empty() ? ToDigits(0) : RandomDigits();
    const CFastString attachmentsDigest =
        attachments.empty() ? CFastString(digest.size(), '0') : DigestOf(salt + attachments);
    return RequestCipher->EncryptString(RandomDigits() + requestSalt + digest + salt + attachmentsDigest +
                                        ToDigits(m_EnvelopeCounter++));
}

void CNetMasterServer::OnHttpResult(CNetMasterServerRequest& request, CNetHttpResult& result)
{
    const std::weak_ptr<const void> life = GetLifeUntilShutdown();
    request.ErrorCode = GetHttpResultError(result);
    request.ErrorMessage.clear();
    request.Attachments.clear(); // attachments of an earlier answer do not belong to this one
    if (request.ErrorCode == 0) {
        const auto document = std::make_shared<CXmlTree>();
        const std::string_view body = result.Body;
        const size_t end = XmlFindEnd(body);
        if (end != body.npos && document->LoadFromMemory(body.substr(0, end)) && document->FirstChildElement("r") &&
            ReadAttachments(body.substr(end), &request.Attachments)) {
            request.Response = document;
            request.ResponseTime = GetLastChangeTimeOrNow(result);
        } else
            request.ErrorCode = kNetBadReply;
    }

    if (request.ErrorCode == 0)
        DispatchResponse(request);
    else if (const auto handler = request.Handler)
        handler(request, request.Name, ErrorElement(request.ErrorCode));
    // If the handler has sent the request again, the request is not finished: its new answer is still to come.
    if (!life.expired() && request.HttpResult.Get() == &result) OnRequestFinished(request);
}

void CNetMasterServer::DispatchResponse(CNetMasterServerRequest& request)
{
    const std::weak_ptr<const void> life = GetLifeUntilShutdown();
    // Keeps the response alive, because the handler may send the request again and wait for the new answer, which
    // replaces `request.Response`.
    const auto document = request.Response;
    const auto handler = request.Handler;
    if (!handler) return;
    const TiXmlElement* entry = document->FirstChildElement("r")->FirstChildElement("r");
    const TiXmlElement none = ErrorElement(kNetBadReply);
    if (!entry) handler(request, request.Name, none);
    for (; entry && !life.expired(); entry = entry->NextSiblingElement("r")) {
        const TiXmlElement* const name = entry->FirstChildElement("n");
        if (!name) continue;
        const TiXmlElement* answer = entry->FirstChildElement("e");
        if (!answer) answer = entry->FirstChildElement("c");
        handler(request, XmlReadElementText(name), answer ? *answer : none);
    }
}

void CNetMasterServer::OnResponse(CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& answer)
{
    if (!PreHandleResponse(request, name, answer)) {
        const bool isOfRequest = name.empty() || EqualsNoCase(name, request.Name);
        if (EqualsNoCase(answer.ValueStr(), "e") && isOfRequest) HandleError(request, name, answer);
        if (EqualsNoCase(answer.ValueStr(), "c")) HandleContent(request, name, answer);
    }
    AfterResponse(request);
}

void CNetMasterServer::HandleError(CNetMasterServerRequest& request, const CFastString&, const TiXmlElement& error)
{
    CFastStringInt message;
    s32 code = ParseError(error, &message);
    if (message.empty()) {
        if (code == 1) code = kNetBadReply;
        message = GetErrorText(code);
    }
    request.ErrorCode = code;
    request.ErrorMessage = std::move(message);
}

s32 CNetMasterServer::ParseError(const TiXmlElement& error, CFastStringInt* message) const
{
    u32 code = 0;
    if (!ParseNatural(XmlReadElementText(error.FirstChildElement("v")), &code)) return kNetBadReply;
    *message = XmlReadElementTextInt(error.FirstChildElement("m"));
    return s32(code);
}
