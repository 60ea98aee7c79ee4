/*
 * Plays the master server for tests by turning the text of each web request into the text of an
 * answer. Downloads come from `Files`, while a POST carries XML with one or more requests, each of
 * which is recorded and then answered from the test's own answers, the usual ones or a general
 * error. A test can also order a mischief for a request by its name, which spoils the reply to the
 * whole POST. The web server's thread calls `Answer` while the test changes maps and takes
 * requests, so both sides share one mutex.
 */
#include "tests/master_server_stand_in.h"

#include "core/text/encode.h"
#include "core/text/xml_tree.h"
#include "system/crypto/digest.h"
#include "tests/fixtures.h"

// An answer may contain "%login", which `AnswerPost` replaces by the login of the player who asks.
static const std::map<std::string, std::string> kUsualAnswers = {
    { "GetConnectionAndGameParams", "<c><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>" },
    { "Connect", "<c><l>%login</l><s>S1</s><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>" },
    { "GetLeagues", "<c><z><i><n>World</n></i><i><p>World</p><n>Europe</n></i>"
                    "<i><p>World|Europe</p><n>France</n></i></z></c>" },
    { "GetOnlineProfile", "<c><rc>-1</rc></c>" },
    { "GetTitlePlayerInfos", "<c><rc>-1</rc></c>" },
    { "GetWaitingParams", "<c/>" },
    { "OpenSession", "<c/>" },
    { "Disconnect", "<c/>" },
    { "LiveUpdate", "<c/>" },
    { "ConfirmBuddiesAndGroups", "<c/>" },
    { "GetBuddies", "<c/>" },
    { "GetSubscribedGroups", "<c/>" },
    { "GetBannedCryptedChecksumsList", "<c/>" },
    { "UpdateOnlineProfile", "<c/>" },
    { "SendPlayerStats", "<c/>" },
    { "SendMedals", "<c/>" },
};

CStandInMasterServer::CStandInMasterServer() : Web([this](const std::string& request) { return Answer(request); }) {}

std::vector<CStandInMasterServer::SReceivedRequest> CStandInMasterServer::TakeRequests()
{
    const std::lock_guard lock(m_Mutex);
    // The exchange leaves an empty list behind, so each request is handed out once, and a later
    // call returns just what has arrived since.
    return std::exchange(m_Requests, {});
}

std::vector<std::string> CStandInMasterServer::TakeRequestNames()
{
    std::vector<std::string> names;
    for (const SReceivedRequest& asked : TakeRequests()) names.push_back(asked.Name);
    return names;
}

std::string CStandInMasterServer::Answer(const std::string& request)
{
    // The lock covers the whole answer, including `AnswerPost`, which reads the guarded maps and
    // adds to `m_Requests` without a lock of its own. The mutex is not recursive, so nothing
    // called from here may change a guarded map through its own methods.
    const std::lock_guard lock(m_Mutex);
    if (request.starts_with("POST")) return AnswerPost(request.substr(request.find("\r\n\r\n") + 4));
    // In "GET /a.zip HTTP/1.1" the path starts at 4 and the next space is at 10, so 6 characters
    // are taken: "/a.zip".
    const size_t path = request.find(' ') + 1;
    const auto file = Files.find(request.substr(path, request.find(' ', path) - path));
    if (file == Files.end()) return WebAnswer("404 Not Found", "");
    const std::string answer = WebAnswer("200 OK", file->second, "Last-Modified: Thu, 27 Dec 2012 10:05:09 GMT\r\n");
    // A HEAD request gets the same headers as a GET, up to and including the empty line, but no
    // content.
    return request.starts_with("HEAD") ? answer.substr(0, answer.find("\r\n\r\n") + 4) : answer;
}

// Reads attachments from a text such as ";2;Put;2;3;abc;0;;". The text begins with the number of all attachments. Then
// each request with attachments follows: its name, the number of its attachments, and the size and the bytes of each
// attachment.
static std::vector<std::string> ReadAttachments(std::string_view text)
{
    const auto take = [&] {
        const std::string_view word = text.substr(0, text.find(';'));
        // The last word may have no semicolon behind it; the minimum keeps the cut within the
        // text.
        text.remove_prefix(std::min(word.size() + 1, text.size()));
        return std::string(word);
    };
    std::vector<std::string> attachments;
    if (text.empty()) return attachments;
    // The text begins with a semicolon, so the first word is empty and is dropped before the total
    // is read.
    take();
    for (size_t total = std::stoul(take()); attachments.size() < total;) {
        take();
        for (size_t count = std::stoul(take()); count > 0; --count) {
            const size_t size = std::stoul(take());
            // Attachments are cut by their size, because their bytes may contain semicolons. With
            // "3;abc;0;;" the size 3 gives "abc", four characters go, and the size 0 then gives an
            // empty attachment.
            attachments.emplace_back(text.substr(0, size));
            text.remove_prefix(size + 1);
        }
    }
    return attachments;
}

std::string SignSha1(const CRsaKey& key, const std::string& data)
{
    const std::vector<u8> kind = Hex("30 21 30 09 06 05 2B 0E 03 02 1A 05 00 04 14");
    const SSha1 digest = ComputeSha1(data);
    std::string signature;
    key.EncryptString(std::string(kind.begin(), kind.end()) + std::string(digest.begin(), digest.end()),
                      CRsaKey::Private, &signature);
    return signature;
}

std::string CStandInMasterServer::SignLogin(const TiXmlElement& request) const
{
    std::string login;
    // The login arrives in Base64, but the signature covers the decoded bytes. The public key goes
    // back with the signature, so that it can be checked.
    Base64Decode(XmlReadElementText(request.FirstChildElement("params")->FirstChildElement("lc")), &login);
    return "<cs>" + Base64Encode(SignSha1(*Key, login)) + "</cs><ki>1</ki><ks><i><k>" +
           Key->Export(CRsaKey::PublicKey) + "</k><t>3600</t><i>1</i></i></ks>";
}

std::string CStandInMasterServer::AnswerPost(const std::string& body)
{
    // The 7 characters of "</root>" belong to the XML; everything behind them is attachments.
    const size_t end = body.find("</root>") + 7;
    CXmlTree xml;
    if (!xml.LoadFromMemory(std::string_view(body).substr(0, end))) return WebAnswer("400 Bad Request", "");
    const TiXmlElement& root = *xml.RootElement();
    const TiXmlElement* const author = root.FirstChildElement("author");
    const std::string login = XmlReadElementText(author->FirstChildElement("login"));
    std::string answers, attachments;
    for (auto* each = root.FirstChildElement("request"); each; each = each->NextSiblingElement("request")) {
        TiXmlPrinter printer;
        printer.SetStreamPrinting();
        each->Accept(&printer);
        const std::string name = XmlReadElementText(each->FirstChildElement("name"));
        // The request is recorded before any mischief, so a test sees it even if the reply fails.
        // Each request of a POST is recorded with the attachments of the whole POST.
        m_Requests.push_back({ name, printer.Str(), login, XmlReadElementText(author->FirstChildElement("session")),
                               ReadAttachments(std::string_view(body).substr(end)) });
        const auto mischief = Mischief.find(name);
        switch (mischief == Mischief.end() ? None : mischief->second) {
        case None:
            break;
        case Silence:
            // Returning here drops the answers already gathered for this POST, and the requests
            // after this one are not recorded.
            return std::string(CScriptedWebServer::kSilence);
        case Closes:
            return "";
        case Status500:
            return WebAnswer("500 Broken", "");
        case NoXml:
            return WebAnswer("200 OK", "<r><r>");
        case OtherName:
            return WebAnswer("200 OK", "<r><r><n>Other</n><c/></r></r>");
        }
        // The map is read through a const reference, because one `auto` declares both iterators
        // below and needs the same type for both.
        const std::map<std::string, std::string>& own = Answers;
        const auto special = own.find(name), usual = kUsualAnswers.find(name);
        std::string answer = special != own.end()           ? special->second
                             : usual != kUsualAnswers.end() ? usual->second
                                                            : "<e><v>3</v></e>";
        if (const size_t place = answer.find("%login"); place != answer.npos) answer.replace(place, 6, login);
        // Attachments follow the closing bracket: "<c/>;1;..." is split into the answer "<c/>" and
        // the attachments ";1;...", which must come after the XML of all answers.
        if (const size_t bytes = answer.find(">;"); bytes != answer.npos) {
            attachments = answer.substr(bytes + 1);
            answer.resize(bytes + 1);
        }
        // The signature goes inside the answer, so with a key set, a test's own answer to
        // "Connect" must contain a closing "</c>".
        if (Key && name == "Connect") answer.insert(answer.rfind("</c>"), SignLogin(*each));
        answers += "<r><n>" + name + "</n>" + answer + "</r>";
    }
    return WebAnswer("200 OK", "<r>" + answers + "</r>" + attachments);
}
