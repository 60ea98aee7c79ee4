/*
 * Turns each step of a session into a request: a method name, short-named parameters and, where
 * the answer matters, a function that reads it into CGameMasterServer, whose fields are the state
 * shared by all steps. GetMSConnectionAndGameParams looks for a server that answers.
 * RequestWaitingParams may bring the offer of another host, which takes effect in
 * AcceptWaitingParams. RequestOpenSession has to come before Connect, because its answer brings
 * the key for the cipher of later requests. Some methods return a request for the caller to send,
 * while SignInAgain and SendLiveUpdate send theirs at once.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/scoped_value.h"
#include "core/text/encode.h"
#include "game/current_game.h"
#include "game/online/master_server.h"
#include "game/online/master_server_session.h"
#include "game/online/server_info.h"
#include "game/player_name.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "net/master/account_rules.h"
#include "platform/files.h"
#include "system/crypto/blowfish_key.h"
#include "system/crypto/stored_string.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

// Requests that begin a session with the master server, keep it up to date, and end it.

CMwRoutineOf<CFastStringInt> CGameMasterServer::GetMSConnectionAndGameParams(u32 downloadRate, u32 uploadRate,
                                                                             std::function<bool()> isCancelled)
{
    // The object may be gone when the routine wakes up after a wait, so `self` is tested before
    // members are used again.
    const CMwNodLink<CGameMasterServer> self(this);
    IsEnabled = IsAdmitted = false;
    UseUsualPort();
    KnowsNoMasterServer = Servers.empty();
    ForgetFailures();
    // Kept in a member because ChangeServer hands out the same request for another server.
    // IsEnabled is set by the reader, so it stays false as long as no server has answered.
    m_ParamsRequest = new CGameMasterServerRequest(
        "GetConnectionAndGameParams", { { "dr", downloadRate }, { "ur", uploadRate } }, [](const auto& answer) {
            answer.Server.ReadNamedValues(answer);
            answer.Server.BeforeSignInMessage = answer.TextInt("m");
            answer.Server.IsEnabled = true;
        });
    CFastStringInt error;
    for (s32 index; self && (index = FindLastUnmarkedServer()) != -1;) {
        SNetMasterServerEntry& server = Servers[size_t(index)];
        // Marking comes before asking, so each pass leaves one server fewer to find and the loop
        // ends at -1. Without ForgetFailures above, servers that failed earlier would be skipped.
        server.IsMarkedAsTried = 1;
        SetServer(server.Address, server.Path);
        auto asking = AskMasterServer(m_ParamsRequest);
        while (asking.Resume()) {
            // Cancelling returns the same empty text as success or an empty list of servers. The
            // caller has to tell these cases apart by other means, such as IsEnabled.
            if (isCancelled && isCancelled()) co_return CFastStringInt();
            co_await NextFrame();
        }
        const SGameMasterResult end = co_await std::move(asking);
        if (end && self) Servers[size_t(index)].IsMarkedAsTried = 0; // only servers that have failed stay marked
        if (end) co_return CFastStringInt();
        // Each failure replaces the text of the one before: if three servers fail, the caller gets
        // the error of the third one asked.
        error = end.Text;
    }
    co_return error;
}

// m_UsualSecurePort holds the port to go back to while an offered one is in use. Going back
// empties it, so a second call changes nothing. With a usual port of 443 and an offered one of
// 8443, ServerSecurePort goes from 8443 to 443.
void CGameMasterServer::UseUsualPort()
{
    if (m_UsualSecurePort) ServerSecurePort = *std::exchange(m_UsualSecurePort, std::nullopt);
}

// Compares with the server in use now, which may be one that AcceptWaitingParams has moved to.
// Null means that nothing has changed. Otherwise the caller gets the request made by
// GetMSConnectionAndGameParams, to put it to the new server.
CGameMasterServer::FRequest CGameMasterServer::ChangeServer(const CFastString& address, const CFastString& path)
{
    if (address == ServerAddr && path == ServerPath) return nullptr;
    UseUsualPort(); // a port that the former server has offered does not count there
    SetServer(address, path);
    return m_ParamsRequest;
}

// A server that is not in the list counts as not failed. GetMSConnectionAndGameParams sets the
// same mark while it waits for a server, so true can also mean that the server is being asked
// right now.
bool CGameMasterServer::HasFailed(const CFastString& address, const CFastString& path) const
{
    const s32 index = FindServer(address, path);
    return index != -1 && Servers[size_t(index)].IsMarkedAsTried != 0;
}

// An empty address puts the usual port back and does no more. An unknown server joins the front of
// the list, even if `hasFailed` is false.
void CGameMasterServer::SetFailed(const CFastString& address, const CFastString& path, bool hasFailed)
{
    UseUsualPort(); // the one that the server has offered may be dead
    if (address.empty()) return;
    if (FindServer(address, path) == -1) Servers.insert(Servers.begin(), { address, path });
    // The index is looked up anew, because the insertion at the front shifts all the others.
    Servers[size_t(FindServer(address, path))].IsMarkedAsTried = hasFailed;
}

void CGameMasterServer::ForgetFailures()
{
    for (SNetMasterServerEntry& server : Servers) server.IsMarkedAsTried = 0;
}

// Serves both the answer with the game parameters and the one to Connect. The list is completed
// first and handed over in one call, even if it is empty.
void CGameMasterServer::ReadNamedValues(const CGameMasterAnswer& answer)
{
    std::vector<SGameNamedValue> values;
    for (const TiXmlElement* const entry : answer.List("nv")) {
        const CXmlShortNameChildFields value(*entry);
        values.push_back({ value.Text("n"), value.Number("v"), value.Text("t") });
    }
    m_NamedValues.ReplaceAndApply(std::move(values));
}

CGameMasterServer::FRequest CGameMasterServer::RequestWaitingParams(bool isRegistration)
{
    return new CGameMasterServerRequest("GetWaitingParams", { { "r", isRegistration } }, [](const auto& answer) {
        CGameMasterServer& server = answer.Server;
        server.WaitingTime = answer.Number("w");
        server.QueueMessage = answer.TextInt("m");
        server.IsAdmissionRefused = answer.Flag("x");
        server.RefusalMessage = answer.TextInt("xm");
        // The offer is just noted here. Requests keep going to the present server until
        // AcceptWaitingParams is called.
        server.m_Offered = { answer.Text("a"), answer.Text("p"), answer.Number("s") };
    });
}

// Tells whether `text` is a mere host name, without user, path or port.
static bool IsHostName(std::string_view text)
{
    CFastString host(text);
    return !host.empty() && KeepIdentifierChars(host, 0);
}

// Admits the player whether or not a server was offered. If the offered address is not a plain
// host name, the path and port that came with it are ignored too. An empty path keeps the present
// one.
void CGameMasterServer::AcceptWaitingParams()
{
    IsAdmitted = true;
    if (IsHostName(m_Offered.Address)) {
        ServerAddr = m_Offered.Address;
        if (!m_Offered.Path.empty()) ServerPath = m_Offered.Path;
        // Lets ports 1 to 65535 through with one comparison. In unsigned 32-bit arithmetic, 0 - 1
        // wraps to 0xFFFFFFFF and fails, and 65536 - 1 is 0xFFFF, which fails as well.
        if (m_Offered.Port - 1 < 0xFFFF) {
            // Stored at the first offer only. A second offer would otherwise save the first
            // offered port as the usual one.
            if (!m_UsualSecurePort) m_UsualSecurePort = ServerSecurePort;
            ServerSecurePort = m_Offered.Port;
        }
    }
    // Emptied so that another call does not apply the same offer again.
    m_Offered = {};
}

CGameMasterServer::FRequest CGameMasterServer::RequestOpenSession()
{
    IsAdmissionRefused = false; // an earlier attempt to sign in may have been refused
    return new CGameMasterServerRequest("OpenSession", { { "l", GetLogin() } }, [](const auto& answer) {
        CGameMasterServer& server = answer.Server;
        server.IsAdmissionRefused = answer.Flag("x");
        server.RefusalMessage = answer.TextInt("xm");
        std::array<u8, 16> key;
        CFastString bytes;
        // The former cipher goes first, so an answer without a usable key leaves none behind. The
        // test of the size also protects the copy, which has room for exactly 16 bytes.
        server.RequestCipher = nullptr;
        if (!Base64Decode(answer.Text("k"), &bytes) || bytes.size() != key.size()) return;
        std::ranges::copy(bytes, key.begin());
        server.RequestCipher = std::make_unique<CBlowfishKey>(key);
        WipeText(bytes);
    });
}

// The answer goes to ReadConnect, which replaces the signed-in state. SignInAgain passes its
// present session here and puts a narrower reader in place of that one.
CGameMasterServer::FRequest CGameMasterServer::Connect(const CFastString& sessionToResume)
{
    CFastString validationCode;
    DecipherStoredString(AccountTextCiphered, &validationCode);
    const FRequest request(new CGameMasterServerRequest("Connect",
                                                        { { "s", sessionToResume },
                                                          { "pw", Pass },
                                                          { "vc", validationCode },
                                                          { "pk", AccountKey.Export(CRsaKey::PublicKey) },
                                                          { "lc", Base64Encode(LoginSignature) } },
                                                        [](const auto& answer) { answer.Server.ReadConnect(answer); }));
    // The request has been built from the deciphered code by now, so the plain text need not stay
    // in this variable.
    WipeText(validationCode);
    return request;
}

// Signs in again. The answer brings new public keys, and tells this machine's address. Begins with OpenSession, because
// the master server may have lost the session and the key that signs the requests.
void CGameMasterServer::SignInAgain()
{
    m_LastSignInAttempt = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    // The two requests are chained through Read: the answer to OpenSession is what builds and
    // sends Connect.
    const FRequest opening = RequestOpenSession();
    opening->Read = [read = opening->Read](const CGameMasterAnswer& opened) {
        if (opened.Flag("x")) return; // the master server has no room for another session: the present one goes on
        // Replaces RequestCipher. This must come after the test for a refusal, or a refused
        // attempt would cost the present session its cipher.
        read(opened);
        // If "Connect" gets no answer, StaySignedIn tries again after a minute, because the present session may not
        // know the new key from OpenSession.
        opened.Server.m_KeysDue = opened.Server.m_LastSignInAttempt;
        // Built before Session is hidden by "1" below. In the other order, Connect would ask to
        // resume a session named "1".
        const FRequest request = opened.Server.Connect(opened.Server.Session);
        // Renews the session, the address and the keys. Messages, invitations and the signed-in
        // profile stay as they are, which ReadConnect would have replaced.
        request->Read = [](const CGameMasterAnswer& answer) {
            CGameMasterServer& server = answer.Server;
            const CFastString session = answer.Text("s");
            // The exchange stores the new session and returns the old one: going from "A" to "B"
            // asks for a live update, getting "A" again does not.
            if (!session.empty() && std::exchange(server.Session, session) != session)
                server.RequestLiveUpdate(); // the list of servers may have lost this host with the former session
            if (const CFastString address = answer.Text("ip"); !address.empty()) server.ReturnedIP = address;
            server.m_RenewalRefusal.clear();
            server.ReadCertificateAndPublicKeys(answer);
        };
        const CScopedValue session(opened.Server.Session, "1");
        opened.Server.SendRequest(*request);
    };
    const CScopedValue session(Session, "1");
    const CScopedValue cipher(RequestCipher, nullptr);
    SendRequest(*opening);
}

static std::vector<SGameInvitation> ReadInvitations(const CGameMasterAnswer& answer, const char* list)
{
    std::vector<SGameInvitation> invitations;
    for (const TiXmlElement* const entry : answer.List(list)) {
        const CXmlShortNameChildFields fields(*entry);
        invitations.push_back({ NormalizeLogin(fields.Text("l"), false), fields.TextInt("n"), fields.Flag("f") });
    }
    return invitations;
}

static std::vector<SGameCustomFile> ReadCustomFiles(const CGameMasterAnswer& answer)
{
    std::vector<SGameCustomFile> files;
    for (const TiXmlElement* const entry : answer.List("cf")) {
        const CXmlShortNameChildFields fields(*entry);
        const SGameCustomFile file{ fields.TextInt("p"), fields.TextInt("n"), fields.Text("u"),
                                    ChecksumFromText(fields.Text("h")), fields.Flag("q") };
        // Entries that are not acceptable are left out silently, so the result may be shorter than
        // the list in the answer.
        if (file.IsAcceptable()) files.push_back(file);
    }
    return files;
}

void CGameMasterServer::ReadCertificateAndPublicKeys(const CGameMasterAnswer& answer)
{
    Base64Decode(answer.Text("cs"), &CertificateSignature);
    // Key 1 is assumed if the answer names none. The number is cut to 8 bits, like the ones that
    // ReadPublicKeys gives to AddKey.
    CertificateKeyId = u8(answer.Number("ki", 1));
    ReadPublicKeys(answer);
}

void CGameMasterServer::ReadConnect(const CGameMasterAnswer& answer)
{
    // An answer without a login keeps the one in use. This comes early because the end of this
    // method derives IsOnlineAccount from GetLogin.
    if (const CFastString login = NormalizeLogin(answer.Text("l"), false); !login.empty()) SetLogin(login);
    Session = answer.Text("s");
    ReadCertificateAndPublicKeys(answer);
    ReadNamedValues(answer);
    ReturnedIP = answer.Text("ip");
    ReturnedProfileName = answer.Text("it");
    AccountLabel = answer.Text("al");
    if (const CFastString address = answer.Text("em"); !address.empty()) SubscribeEMail = address;
    PlayerZonePath = answer.TextInt("z");
    InitialLadderZonePath = answer.TextInt("zl");
    InitialBrowseZonePath = answer.TextInt("zb");
    IsLadderEnabled = answer.Flag("la");
    MayHostLadderMatches = answer.Flag("ls");
    ConnectionMessage = answer.TextInt("m1");
    AfterInvitationsMessage = answer.TextInt("m2");
    BuddyInvitations = ReadInvitations(answer, "bi");
    GroupInvitations = ReadInvitations(answer, "gi");
    CustomFiles = ReadCustomFiles(answer);
    CustomFilesNotice = answer.TextInt("cn");
    // Emptied if there is no attachment, so that a list from an earlier session does not linger.
    UpdaterListXml = answer.Request.Attachments.empty() ? CFastString() : answer.Request.Attachments[0];
    m_LastSignInAttempt = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    m_TitlesWithUnknownChunks.clear(); // forgets titles that the former session asked about without an answer

    // Done before the account is looked up, because the chat settings are written into the account
    // that the lookup returns. Without a "ch" element, the account keeps its former chat settings.
    SetSignedInProfile(CurrentGame().Profile.Get());
    const TiXmlElement* const chat = answer.Content.FirstChildElement("ch");
    if (auto* const account = GetSignedInOrCurrentAccount(); account && chat) {
        const CXmlShortNameChildFields fields(*chat);
        account->ChatDomain = fields.Text("d");
        account->ChatPassword = fields.Text("p");
        account->ChatServerAddress = fields.Text("a");
    }
    // Set once everything else has been read, because RequestLiveUpdate takes IsConnected as leave
    // to ask for an update.
    IsConnected = CurrentGame().IsConnectedToMasterServer = true;
    IsOnlineAccount = !GetLogin().empty();
}

// Reads the public keys that check what the master server has signed, such as the certificate that proves a player's
// login. Each key is valid for some time from now on.
void CGameMasterServer::ReadPublicKeys(const CGameMasterAnswer& answer)
{
    constexpr u32 kMaxKeys = 16, kSmallest = 128, kLargest = 256; // the sizes of keys are in bytes
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    ClearKeys();
    u32 count = 0;
    u64 shortest = 0xFFFFFFFF; // the shortest time for which one of the keys is valid, in ms
    for (const TiXmlElement* const entry : answer.List("ks")) {
        const CXmlShortNameChildFields fields(*entry);
        CRsaKey key;
        if (!key.Import(fields.Text("k"), CRsaKey::PublicKey)) continue;
        // The order of the tests matters: `count` goes up only for keys of a fitting size, so
        // unusable ones take up none of the 16 places.
        if (key.GetKeySizeInBytes() < kSmallest || key.GetKeySizeInBytes() > kLargest || ++count > kMaxKeys) continue;
        // Seconds become milliseconds in 64 bits, where even the largest 32-bit number of seconds
        // does not overflow.
        const u64 time = u64(fields.Number("t")) * 1000;
        shortest = std::min(shortest, time);
        AddKey(std::move(key), u32(std::min<u64>(now + time, 0xFFFFFFFF)), u8(fields.Number("i")));
    }
    constexpr u64 kLeastPause = 60000;
    // New keys are due after nine tenths of the shortest validity, but not within a minute. 3600 s
    // give 3,240,000 ms, or 54 minutes; 30 s give 27,000 ms, which is raised to 60,000.
    const u64 pause = std::max(shortest / 10 * 9, kLeastPause);
    // Capped, because a sum beyond 32 bits would wrap to a small value and look long overdue.
    m_KeysDue = u32(std::min<u64>(now + pause, 0xFFFFFFFF));
    m_KeysDueDate = CurrentFileTime() + pause * 10'000; // file times count 100 ns
}

CMwRoutine CGameMasterServer::Disconnect()
{
    // Ends the session however the routine is left: after an answer, after a failure, or when it
    // is destroyed while it waits. The link is tested because the server object may be gone by
    // then.
    struct SEnd {
        CMwNodLink<CGameMasterServer> Server;
        ~SEnd()
        {
            if (Server) Server->EndSession();
        }
    } const end{ this };
    IsClosing = true;
    co_await AskMasterServer(FRequest(new CGameMasterServerRequest("Disconnect")));
}

bool CGameMasterServer::RequestLiveUpdate(SLiveUpdateWish wish)
{
    if (!wish.EvenIfSignedOut && !(IsConnected && ServerInfo && ServerInfo->IsKindValid())) return false;
    const bool wasNeeded = std::exchange(LiveUpdate_Needed, true);
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    // An immediate wish dates the last update back by one period: at 100,000 ms with a period of
    // 60,000, it becomes 40,000. The minimum keeps the subtraction from wrapping soon after the
    // start. A wish made while signed out starts a new period, unless an update was already
    // needed, so repeated wishes do not put it off.
    if (wish.IsImmediate)
        LiveUpdate_Last = now - std::min(now, GetLiveUpdatePeriod());
    else if (wish.EvenIfSignedOut && !wasNeeded)
        LiveUpdate_Last = now;
    return true;
}

void CGameMasterServer::SendLiveUpdate()
{
    // Cleared before sending, so that a wish made while the request is under way counts for the
    // next update.
    LiveUpdate_Needed = false;
    LiveUpdate_Last = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    const FRequest request(new CGameMasterServerRequest("LiveUpdate", {}, [](const auto& answer) {
        // The game session may have ended before the answer arrives.
        if (!answer.Server.GameSession) return;
        for (const TiXmlElement* const entry : answer.List("pl")) {
            const CXmlShortNameChildFields fields(*entry);
            CFastStringInt name = fields.TextInt("n");
            NormalizePlayerName(name);
            answer.Server.GameSession->OnPlayerOnlineInfos(
                { NormalizeLogin(fields.Text("l"), false), name, fields.TextInt("z"), fields.Number("r", 0xFFFFFFFF),
                  fields.Number("v"), fields.Text("tu"), fields.Text("ts"), u8(fields.Number("ti")) });
        }
    }));
    if (ServerInfo) ServerInfo->WriteXml(request->AddElement("h"), IsPlayingOnline);
    if (GameSession)
        request->AddList("pl", GameSession->GetPlayerLogins(), [](const CFastString& login) {
            return CGameMasterServerRequestParams{ { "l", login } };
        });
    SendRequest(*request);
}
