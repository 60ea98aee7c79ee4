/*
 * Writes and reads the messages that open, test and describe a connection, with the same calls for
 * both directions. ArchiveFields handles the version first, then the type, and the type picks the
 * fields that follow. Handshake data takes a further step: DoData settles its kind, then calls the
 * function in s_Handshake. Whatever does not fit is refused by an exception, and the fields read
 * before it keep their new values.
 */
#include "net/form/connection_admin.h"

MW_CLASS_TABLE(CNetFormConnectionAdmin) = {
    .ClassId = 0x12010000,
};

namespace {

// When a message is read, creates the object for its data. Kind 0 stands for no data.
template <class T> void MakeData(std::shared_ptr<T>& data, u8 kind, const SNetFormCursor& fields)
{
    if (fields.IsWriting || kind == 0) return;
    data = std::make_shared<T>();
    data->Kind = kind;
}

void DoRequest(std::shared_ptr<CNetRequestData>& data, u8 kind, SNetFormCursor& fields, u32 version)
{
    // Kind 0 passes in any version, the game's identity from 6 on, the anonymous kind from 8 on.
    // DoData gives kAnonymous to what it reads from version 5 or older, so such a request ends
    // here, as 5 < 8.
    const u32 oldest = kind == CNetRequestData::kGameIdentity ? 6 : kind == CNetRequestData::kAnonymous ? 8 : 0;
    if (kind > CNetRequestData::kAnonymous || version < oldest) fields.Refuse("an unknown kind of request");
    MakeData(data, kind, fields);
    if (kind != CNetRequestData::kGameIdentity) return;
    fields.DoText(&data->Client.GameID, 4, 255);
    fields.DoText(&data->Client.GameVersion, 1, 255);
}

void DoAnswer(std::shared_ptr<CNetAnswerData>& data, u8 kind, SNetFormCursor& fields, u32)
{
    if (kind > CNetRequestData::kAnonymous) fields.Refuse("an unknown kind of answer");
    MakeData(data, kind, fields);
    if (kind == 0) return;
    fields.DoBool32(&data->Accepted);
    if (kind != CNetRequestData::kAnonymous) return;
    fields.DoText(&data->Message, 0, 65537);
    fields.DoNat32(&data->ConnectionId);
}

// DoData has already handled the kind. Reading creates no object here, so the message's pointer
// stays as it was.
template <class T> void DoNothing(std::shared_ptr<T>&, u8, SNetFormCursor&, u32) {}

template <class T>
void DoData(std::shared_ptr<T>& data, FNetHandshakeArchiver<T> function, SNetFormCursor& fields, u32 version)
{
    // Counts only when writing; a reader overwrites it in either branch below.
    u8 kind = data ? data->Kind : 0;
    if (version > 5)
        fields.DoNat8(&kind);
    else if (!fields.IsWriting)
        kind = CNetRequestData::kAnonymous;
    function(data, kind, fields, version);
}

// Writes or reads a test that is nearly as long as a datagram can be, because short datagrams may pass where long ones
// do not.
void DoTestBytes(SNetFormCursor& fields)
{
    u8 bytes[1383], expected[sizeof bytes];
    // The pattern starts again at 0 after 255. With four bytes each for version and connection and
    // one for the type, the fields of a test take 1392 bytes.
    for (u32 i = 0; i < sizeof bytes; ++i) bytes[i] = expected[i] = u8(i);
    fields.DoFixed(bytes, sizeof bytes);
    if (!std::equal(bytes, std::end(bytes), expected)) fields.Refuse("a damaged test");
}

} // namespace

SNetHandshake CNetFormConnectionAdmin::s_Handshake = { DoRequest, DoAnswer, DoNothing<CNetConnectChallengeData>,
                                                       DoNothing<CNetConnectResponseData> };

void CNetFormConnectionAdmin::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoNat32(&Version);
    u32 type = u32(Type);
    fields.DoNatSizedByMax(&type, 0, Version >= 8 ? 0xFF : 0xFFFFFFFF); // before version 8 the type took four bytes
    Type = ENetAdmin(type);
    // An answer is read in any version, because a server of any version may refuse this client.
    const bool isKnown = (Version >= 1 && Version <= kVersion) || Type == ENetAdmin::Answer;
    // Needs the type, so it cannot move up to the version: a request of version 10 is refused, an
    // answer of version 10 goes on.
    if (!isKnown) fields.Refuse("an unknown version");
    switch (Type) {
    case ENetAdmin::Request:
        return DoData(Request, s_Handshake.ArchiveRequest, fields, Version);
    case ENetAdmin::Answer:
        return DoData(Answer, s_Handshake.ArchiveAnswer, fields, Version);
    case ENetAdmin::UdpTest:
    case ENetAdmin::UdpTestReply:
        fields.DoNat32(&ConnectionId);
        return DoTestBytes(fields);
    case ENetAdmin::UdpResult:
        return fields.DoBool32(&IsUdpWorking);
    case ENetAdmin::ServerDetails:
        fields.DoNat32(&QueryTime);
        return fields.DoBytes(&ServerRecord, 65537);
    case ENetAdmin::Value:
        return fields.DoNat32(&QueryTime);
    case ENetAdmin::Connected:
        return;
    case ENetAdmin::Challenge:
        return DoData(Challenge, s_Handshake.ArchiveChallenge, fields, Version);
    case ENetAdmin::Response:
        return DoData(Response, s_Handshake.ArchiveResponse, fields, Version);
    }
    // The cast above lets any number into Type, so 10, one past Response, gets here.
    fields.Refuse("an unknown type");
}
