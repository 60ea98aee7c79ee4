#pragma once

#include "net/form/infos.h"

// The contents of four messages of the handshake: request, answer, challenge and response. Games derive from these
// structures for kinds of their own.
struct CNetRequestData {
    virtual ~CNetRequestData() = default;

    static constexpr u8 kGameIdentity = 1, kAnonymous = 2;
    u8 Kind = 0;
    CNetClientInfo Client;
};
struct CNetAnswerData {
    virtual ~CNetAnswerData() = default;

    // The kind of the answer, which decides which fields are sent. Usually the Kind of the request; kAnonymous if
    // client and server have different versions of the protocol.
    u8 Kind = 0;
    bool Accepted = false;
    CFastString Message;
    // The client names this number in its UDP test, so that the server knows whose datagrams these are. 0xFFFFFFFF
    // stands for none.
    u32 ConnectionId = 0xFFFFFFFF;
};
struct CNetConnectChallengeData {
    virtual ~CNetConnectChallengeData() = default;
    u8 Kind = 0;
};
struct CNetConnectResponseData {
    virtual ~CNetConnectResponseData() = default;
    u8 Kind = 0;
};

// A function that writes or reads the data of a handshake message. When it reads data, it also creates the object.
template <class T> using FNetHandshakeArchiver = void (*)(std::shared_ptr<T>&, u8 kind, SNetFormCursor&, u32 version);
struct SNetHandshake {
    FNetHandshakeArchiver<CNetRequestData> ArchiveRequest;
    FNetHandshakeArchiver<CNetAnswerData> ArchiveAnswer;
    FNetHandshakeArchiver<CNetConnectChallengeData> ArchiveChallenge;
    FNetHandshakeArchiver<CNetConnectResponseData> ArchiveResponse;
};

enum class ENetAdmin : u32 {
    Request,
    Answer,
    UdpTest, // a datagram of nearly the greatest length, which shows whether long ones pass
    UdpTestReply,
    UdpResult,
    ServerDetails,
    Value,
    Connected,
    Challenge,
    Response,
};

// A message by which two ends make and test their connection. Players also ask servers for their details with it.
class CNetFormConnectionAdmin : public CNetNod {
    MW_CLASS(CNetFormConnectionAdmin, CNetNod)

    static constexpr u32 kVersion = 9;
    static SNetHandshake s_Handshake; // the game replaces these functions by its own

    explicit CNetFormConnectionAdmin(ENetAdmin type = ENetAdmin::Value) : Type(type) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return Type != ENetAdmin::UdpTest && Type != ENetAdmin::UdpTestReply; }
    bool IsCompressed() const override { return Type == ENetAdmin::ServerDetails; }

    u32 Version = kVersion;
    ENetAdmin Type;
    std::shared_ptr<CNetRequestData> Request;
    std::shared_ptr<CNetAnswerData> Answer;
    std::shared_ptr<CNetConnectChallengeData> Challenge;
    std::shared_ptr<CNetConnectResponseData> Response;
    u32 ConnectionId = 0;
    bool IsUdpWorking = false;
    u32 QueryTime = 0;
    std::vector<u8> ServerRecord;
};
