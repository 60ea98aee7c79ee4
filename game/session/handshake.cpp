/*
 * Turns the messages for joining a game into bytes and back, and ties the bytes that a player
 * signs to one server. One function per message both reads and writes, as `fields.IsWriting`
 * directs, so the order of its calls is the layout of the message. Messages that are not about
 * joining go on to the functions that were installed before, which InstallGameHandshake has to
 * save first.
 */
#include "game/session/handshake.h"

#include "net/master/account_rules.h"

#include <algorithm>

namespace {

constexpr u32 kMaxText = 255, kMinBuild = 10, kMaxBuild = 30;

const SNetHandshake& PlainHandshake()
{
    // Keeps the functions that InstallGameHandshake replaces, because those of this file call them for connections that
    // do not ask to join a game.
    static const SNetHandshake s_Plain = CNetFormConnectionAdmin::s_Handshake;
    return s_Plain;
}

template <class T, class Base> T& Make(std::shared_ptr<Base>& data, const SNetFormCursor& fields)
{
    // Reading starts with a new object. Writing uses the caller's object, which must already be a
    // T, because the cast below does not check it.
    if (!fields.IsWriting) data = std::make_shared<T>();
    return static_cast<T&>(*data);
}

void DoRequest(std::shared_ptr<CNetRequestData>& data, u8 kind, SNetFormCursor& fields, u32 version)
{
    if (kind != SGameRequestData::kKind) return PlainHandshake().ArchiveRequest(data, kind, fields, version);
    if (version < 8) fields.Refuse("an unknown kind of request");
    SGameRequestData& request = Make<SGameRequestData>(data, fields);
    request.Client.ArchiveFields(fields);
    fields.DoText(&request.Login, 1, 46);
    fields.DoFixed(request.PasswordProof.data(), u32(request.PasswordProof.size()));
    // The role passes through a plain number, so that a received value meets both limits before it
    // becomes an EGameRole.
    u8 role = u8(request.Role);
    fields.DoNat8(&role, u8(EGameRole::Referee));
    if (role == 0) fields.Refuse("no role");
    request.Role = EGameRole(role);
    // Version 8 has no such field, so a reader gets "0" instead.
    if (version >= 9)
        fields.DoText(&request.NetVersion, 1, 10);
    else
        request.NetVersion = "0";
    fields.DoText(&request.ExeBuild, kMinBuild, kMaxBuild);
    // This text holds a place in the layout: it is written empty and dropped when read. Without
    // it, all later fields would shift.
    CFastString unused;
    fields.DoText(&unused, 0, kMaxText);
    fields.DoBytes(&request.PublicKey, 512);
    fields.DoBytes(&request.LoginCertificate, 256);
    fields.DoBytes(&request.CertificateSignature, 256);
    fields.DoFixed(request.PlayerUid.data(), u32(request.PlayerUid.size()));
    // Whether KeyId is there shows only in the bytes that are left, so it must remain the last
    // field. If it is absent, the default of 1 stays.
    const CClassicBuffer& body = *fields.Archive.Buffer;
    // requests of older programs end here, without a KeyId
    if (fields.IsWriting || body.GetPosition() < body.GetSize()) fields.DoNat8(&request.KeyId);
}

void DoAnswer(std::shared_ptr<CNetAnswerData>& data, u8 kind, SNetFormCursor& fields, u32 version)
{
    if (kind != SGameRequestData::kKind) return PlainHandshake().ArchiveAnswer(data, kind, fields, version);
    SGameAnswerData& answer = Make<SGameAnswerData>(data, fields);
    fields.DoBool32(&answer.Accepted);
    fields.DoText(&answer.Message, 0, 1024);
    fields.DoNat32(&answer.ConnectionId);
    // What an older version lacks keeps its default: at version 7, PlayerId is read, but ExeBuild
    // stays empty.
    if (version >= 6) fields.DoNat8(&answer.PlayerId);
    if (version >= 9) fields.DoText(&answer.ExeBuild, kMinBuild, kMaxBuild);
}

void DoChallenge(std::shared_ptr<CNetConnectChallengeData>& data, u8 kind, SNetFormCursor& fields, u32 version)
{
    if (kind == 0) return PlainHandshake().ArchiveChallenge(data, kind, fields, version);
    if (kind != SGameSignatureChallenge::kKind) fields.Refuse("an unknown kind of challenge");
    fields.DoBytes(&Make<SGameSignatureChallenge>(data, fields).Challenge, 256);
}

void DoResponse(std::shared_ptr<CNetConnectResponseData>& data, u8 kind, SNetFormCursor& fields, u32 version)
{
    if (kind == 0) return PlainHandshake().ArchiveResponse(data, kind, fields, version);
    if (kind != SGameSignatureChallenge::kKind) fields.Refuse("an unknown kind of response");
    fields.DoBytes(&Make<SGameResponseData>(data, fields).Response, 256);
}

} // namespace

void InstallGameHandshake()
{
    // This first call makes the copy. After the assignment below, it would copy the new functions,
    // and DoRequest would call itself endlessly for other kinds.
    PlainHandshake();
    CNetFormConnectionAdmin::s_Handshake = { DoRequest, DoAnswer, DoChallenge, DoResponse };
}

// SGameSignatureChallenge::Make begins each challenge with this mark and a part of the digest of the server's login.
// The other bytes are random.
static constexpr std::array<u8, 4> kMarkOfServer = { 'S', 'R', 'V', 1 };
// Counted from the start of the challenge: 4 bytes of mark, then 12 of the digest. Of 32 bytes,
// the last 16 stay random.
static constexpr size_t kDigestEnd = 16;

static SSha256 GetDigestOfServer(const CFastString& login) { return ComputeSha256(NormalizeLogin(login, false)); }

void SGameSignatureChallenge::Make(const CFastString& server)
{
    const SSha256 digest = GetDigestOfServer(server);
    Challenge.resize(kSize);
    // Fills the whole challenge, so it must come before the mark and the digest are copied over
    // its start.
    RandomBytes(Challenge);
    std::ranges::copy(kMarkOfServer, Challenge.begin());
    std::copy_n(digest.begin(), kDigestEnd - kMarkOfServer.size(), Challenge.begin() + kMarkOfServer.size());
}

bool SGameSignatureChallenge::MayBeOf(const CFastString& server) const
{
    const SSha256 digest = GetDigestOfServer(server);
    const bool isMarked = std::ranges::equal(kMarkOfServer, std::span(Challenge).first(kMarkOfServer.size()));
    // Only a marked challenge can fail, and only if a login is given to compare: bytes 4 to 15
    // must then equal the first 12 of the digest.
    return !isMarked || server.empty() ||
           std::equal(Challenge.begin() + kMarkOfServer.size(), Challenge.begin() + kDigestEnd, digest.begin());
}
